#pragma once

#include <optional>
#include <vector>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/foundation/WidthDefinition.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/FinderBase.h"

namespace ZELM::QTX {

// The settings of CCompoundDetection. It owns copies of the settings of other algorithms; their
// getters give null, and leave their argument alone, while there are none. Switches are off unless
// their text says otherwise.
class CCompoundDetectionParameter {
 public:
  // How the chromatographic peaks of isotopes, or of charge states, become one. Any other number
  // means MERGE_MOST_INTENSE.
  enum ENUM_CHROMPEAK_MERGE : int {
    MERGE_MOST_INTENSE = 0,
    MERGE_AVERAGE = 1,           // times are averaged, heights and areas added
    MERGE_WEIGHTED_AVERAGE = 2,  // everything is averaged, weighted by the heights
  };

  static constexpr double kDefaultMassAccuracyPPM = 100.0;
  static constexpr double kDefaultDistanceOfIsotopes = 1.00235;
  static constexpr double kDefaultRangeOffset = 0.01;
  static constexpr double kDefaultMinimalCorrelation = 0.7;
  static constexpr double kDefaultMaxIntensityIncreaseFactor = 20.0;
  static constexpr unsigned int kDefaultTimePointGaps = 1;
  static constexpr unsigned int kDefaultMaxNumOfCharges = 30;
  static constexpr unsigned int kDefaultMinTimePoints = 10;

  // Spectra

  // Whether the background of the run is computed and subtracted; for a run of profiles either from
  // these or from the lines found in them.
  void Set_BackgroundSubtraction(bool use) { m_backgroundSubtraction = use; }
  bool Get_BackgroundSubtraction() const { return m_backgroundSubtraction; }
  void Set_BackgroundSubtractionFromProfile(bool use) { m_backgroundFromProfile = use; }
  bool Get_BackgroundSubtractionFromProfile() const { return m_backgroundFromProfile; }

  // The finder that turns profile spectra into lines. Profiles cannot do without.
  void Set_PeakFinderParameter(CFinderBase::STRATEGY_ID strategy,
                               const CBaseFinderParameter& parameter);
  CBaseFinderParameter* Get_PeakFinderParameter(CFinderBase::STRATEGY_ID& strategy) const;
  bool Has_PeakFinderParameter() const { return static_cast<bool>(m_peakFinder); }

  // How far the points of one trace lie from its mass, 100 ppm by default. Lines of unit resolution
  // want 0.2 Da. The getters tell whether it was set; the first one also fails for a mode that is
  // neither absolute nor in ppm.
  void Set_MassAccuracy(double accuracy, bool isInPPM);
  bool Get_MassAccuracy(double& accuracy, bool& isInPPM) const;
  bool Has_MassAccuracyInPPM() const { return m_accuracy.m_mode == Width::WIDTH_PPM; }
  // Refuses a width that is not defined.
  bool Set_WidthDefinition(const WidthDefinition<double>& accuracy);
  bool Get_WidthDefinition(WidthDefinition<double>& accuracy) const;
  // In units of mass.
  double Get_MassAccuracyAtMass(double mass) const { return m_accuracy.AtMass(mass); }
  void Get_MassAccuracyAtMass(const std::vector<double>& masses,
                              std::vector<double>& accuracies) const;

  // Mass traces

  // So many spectra in a row may lack a point before a trace ends; 1 by default.
  void Set_TimePointGaps(unsigned int spectra) { m_timePointGaps = spectra; }
  unsigned int Get_TimePointGaps() const { return m_timePointGaps; }
  // The fewest points of a trace with a peak; 10 by default. A trace of less than half as many
  // spectra is noise. Choose less where peaks last only a few spectra, as with alternating
  // polarity: 5 finds most peaks that are eight spectra wide. Those of gas chromatography, three
  // wide at half height, want 4 and a smoothing width of 1.
  void Set_MinTimePoints(unsigned int points) { m_minTimePoints = points; }
  unsigned int Get_MinTimePoints() const { return m_minTimePoints; }

  // The finder of chromatographic peaks, which the detection cannot do without. The noise, the
  // baseline and the thresholds of heights and areas are chosen by the detection, the smoothing
  // width is not: peaks with a standard deviation of 5 spectra and more want one as wide as that.
  void Set_ChromPeakFinderParameter(CChromPeakFinder::STRATEGY_ID strategy,
                                    const CChromPeakFinderParameter& parameter);
  CChromPeakFinderParameter* Get_ChromPeakFinderParameter(
      CChromPeakFinder::STRATEGY_ID& strategy) const;
  bool Has_ChromPeakFinderParameter() const { return m_chromFinder.has_value(); }

  // Whether traces are smoothed for that finder, by parabolas over seven points.
  void Set_SmoothData(bool use);
  bool Get_SmoothData() const { return Has_SmoothingParameter(); }
  CBaseFilterParameter* Get_SmoothingParameter(CFilterBase::E_FilterMode& mode) const;
  bool Has_SmoothingParameter() const { return static_cast<bool>(m_smoothing); }

  // Isotopes and charges

  // The difference in mass between neighbouring isotopes, and what is added to the mass accuracy
  // when traces are tested for it; 1.00235 and 0.01 Da by default. At an accuracy of 5 ppm or
  // better, adding 0.002 Da keeps ions apart that differ by two hydrogen atoms, as lipids do, but
  // cuts the patterns of chlorine and bromine.
  void Set_DistanceOfIsotopes(double mass) { m_distanceOfIsotopes = mass; }
  double Get_DistanceOfIsotopes() const { return m_distanceOfIsotopes; }
  void Set_DistanceOfIsotopes_RangeOffset(double mass) { m_rangeOffset = mass; }
  double Get_DistanceOfIsotopes_RangeOffset() const { return m_rangeOffset; }
  // So many isotopes in a row may be missing from a pattern; none by default. More have a price:
  // with 1, a doubly charged ion that lacks its second isotope passes for one of charge 4, and a
  // single charge may be lost.
  void Set_IsotopeGaps(unsigned int isotopes) { m_isotopeGaps = isotopes; }
  unsigned int Get_IsotopeGaps() const { return m_isotopeGaps; }
  // The traces of neighbouring isotopes correlate better than this, 0.7 by default; weak ones half
  // as well.
  void Set_MinimalCorrelation(double correlation) { m_minimalCorrelation = correlation; }
  double Get_MinimalCorrelation() const { return m_minimalCorrelation; }
  // Their heights differ by no more than the factor, if that is used, as it is by default; 20 by
  // default. At charge 1 they may fall by 2.5 times as much towards the heavier isotope, as those
  // of a molecule with few carbon atoms do.
  void Set_MaxIntensityIncreaseFactor(bool use, double factor) {
    m_limitsIncrease = use;
    m_increaseFactor = factor;
  }
  void Get_MaxIntensityIncreaseFactor(bool& use, double& factor) const {
    use = m_limitsIncrease;
    factor = m_increaseFactor;
  }
  // Their ratio lies within a factor of three of that in an average peptide. This is for peptides,
  // labelled ones above all: without it the heavy partner of a pair can pass for isotopes of the
  // light one. It cuts the patterns of chlorine and bromine.
  void Set_Proteomics(bool use) { m_proteomics = use; }
  bool Get_Proteomics() const { return m_proteomics; }

  // The highest charge that is tried, 30 by default, and its sign, 1 (the default) or -1.
  void Set_MaxNumOfCharges(unsigned int charge) { m_maxNumOfCharges = charge; }
  unsigned int Get_MaxNumOfCharges() const { return m_maxNumOfCharges; }
  void Set_Polarity(int sign) { m_polarity = sign; }
  int Get_Polarity() const { return m_polarity; }

  // Whether compounds of a single trace are dropped, as they are by default.
  void Set_RemoveSingletons(bool use) { m_removeSingletons = use; }
  void Get_RemoveSingletons(bool& use) const { use = m_removeSingletons; }

 private:
  using Width = WidthDefinition<double>;

  void Set_SmoothingParameter(CFilterBase::E_FilterMode mode, const CSmoothingParameter& parameter);

  bool m_backgroundSubtraction = false;
  bool m_backgroundFromProfile = false;
  CFinderBase::STRATEGY_ID m_peakFinderStrategy = CFinderBase::SUM_PEAK_FINDER;
  internal::ClonePtr<CBaseFinderParameter> m_peakFinder;
  CChromPeakFinder::STRATEGY_ID m_chromFinderStrategy = CChromPeakFinder::CHROM_FINDER_V2;
  mutable std::optional<CChromPeakFinderParameter> m_chromFinder;
  CFilterBase::E_FilterMode m_smoothingMode = CFilterBase::SAVITSKY_GOLAY_SMOOTHING;
  internal::ClonePtr<CBaseFilterParameter> m_smoothing;
  Width m_accuracy{Width::WIDTH_PPM, kDefaultMassAccuracyPPM};
  bool m_isAccuracySet = false;
  double m_distanceOfIsotopes = kDefaultDistanceOfIsotopes;
  double m_rangeOffset = kDefaultRangeOffset;
  double m_minimalCorrelation = kDefaultMinimalCorrelation;
  unsigned int m_timePointGaps = kDefaultTimePointGaps;
  unsigned int m_isotopeGaps = 0;
  unsigned int m_maxNumOfCharges = kDefaultMaxNumOfCharges;
  unsigned int m_minTimePoints = kDefaultMinTimePoints;
  int m_polarity = 1;
  bool m_removeSingletons = true;
  bool m_limitsIncrease = true;
  double m_increaseFactor = kDefaultMaxIntensityIncreaseFactor;
  bool m_proteomics = false;
};

}  // namespace ZELM::QTX
