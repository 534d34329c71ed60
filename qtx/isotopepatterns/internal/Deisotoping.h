#pragma once

#include <algorithm>
#include <boost/shared_ptr.hpp>
#include <map>
#include <vector>

#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/isotopepatterns/PattersonFFTChargeDetection.h"
#include "qtx/isotopepatterns/internal/InternalResults.h"

namespace ZELM::QTX {

// How the deisotoping works on the data of an instrument; as it stands, on those of an unknown one.
class CInternalParameters {
 public:
  // The distances of isotopes differ by so much from one compound to the next, above all with
  // sulfur. Peaks more exact than that still need the room.
  static constexpr double kIsotopeScatterPPM = 5.0;

  // How far a peak may lie from an isotope, in m/z. The precision of a single m/z is a standard
  // deviation, and says nothing of how the distances differ between compounds.
  double ToleranceAt(double mz) const {
    constexpr double kStdDevs = 3.0, kIsotopeScatter = 0.002;
    const double precision = std::max(m_dMassPrecisionPPM * 1e-6 * mz, m_dMassPrecisionDa);
    return m_bPrecisionOfDistances ? precision : kStdDevs * precision + kIsotopeScatter;
  }

  // The one that an estimate from the data replaces, unless it is larger by the factor.
  double Precision() const {
    return m_bMassPrecisionRelative ? m_dMassPrecisionPPM : m_dMassPrecisionDa;
  }

  // A segment reaches so far around its seed, in m/z; a pattern is moved by so many isotopes.
  double m_dSegmentWidthBelow = 0.625, m_dSegmentWidthAbove = 1.25;
  double m_dPatternSpacingsBelow = 2.5, m_dPatternSpacingsAbove = 2.5;
  // The lead that a charge needs in the charge map.
  double m_dMinChargeQualityPeaks = 0.02;
  // The larger one counts. It is that of a single m/z, or of the distances between isotopes.
  double m_dMassPrecisionDa = 0.0, m_dMassPrecisionPPM = 30.0;
  bool m_bMassPrecisionRelative = true, m_bPrecisionOfDistances = false;
  double m_dMaxDeviationFactor = 1.5;
  // The figure of merit that a pattern needs: with the charge of the map, and in the scan of
  // charges.
  double m_dMinFOMPeaks = 2.0, m_dMinFOMFit = 2.0;
  // A peak of which less is left counts as explained.
  double m_dResidualIntensityFraction = 0.2;
  // Drops weak patterns right beside strong ones: the side peaks of a Fourier transform.
  bool m_bSuppressSatellites = false;
};

namespace internal {

// A peak list by ascending m/z. Intensity, area and signal-to-noise ratio fall as patterns are
// subtracted. There may be no areas.
struct PeakColumns {
  std::vector<double> mz, intensity, initialIntensity, area, width, snRatio, noise;

  unsigned int Size() const { return static_cast<unsigned int>(mz.size()); }
  double* Areas() { return area.empty() ? nullptr : area.data(); }
};

// The surroundings of a seed peak: limits in m/z, and the first and last peak within them.
struct PeakSegment {
  double mzStart, mzEnd;
  unsigned int first, last, seed;
};

// Whether a segment is worth a look: it has two peaks above minSN and one of them above highSN, or
// a third of its spacings are alike.
bool SegmentHasRelevantSignals(const PeakColumns& peaks, const PeakSegment& segment, double minSN,
                               double highSN);

}  // namespace internal

// The engine of CKIRN2Imp. A detection picks peaks unless it is given some, takes the largest as a
// seed, finds the charge and the pattern in a segment around it, subtracts that, and goes on. Then
// it gathers the compounds. Only the theoretical patterns are kept from one detection to the next.
template <>
class CDeisotoping<double, double> {
 public:
  enum E_ERRORCODES : int {
    DEISOTOPING_OK = 0,
    NO_ISOTOPE_PATTERN = 2,
    NO_CALIBRATOR = 3,
    PEAK_PICKING_FAILED = 4,
    PEAKLIST_UNREADABLE = 5,
    MZRANGE_EMPTY = 6,
    MZRANGE_TOO_SMALL = 7,
    CHARGE_DETERMINATION_FAILED = 8,  // also a charge limit that the maps cannot hold
    UNSUPPORTED_INSTRUMENT = 9,
    PEAKLIST_EMPTY = 10,
    INTENSITIES_MISSING = 11,
    WIDTHS_MISSING = 12,
    SNRATIOS_MISSING = 13,
  };
  using PeakList = boost::shared_ptr<CBasePeakFinderResult>;

  // For a parameter without its defaults.
  static constexpr int kChargeLimitUnlessSet = 30;

  // x and y are the profile of n points. A failure leaves the result as it is.
  E_ERRORCODES Detect(double* x, double* y, unsigned int n, PeakList& peakList,
                      const CKirn2Parameter& parameter, CKirnResult& result);

  // The stages of a detection.
  E_ERRORCODES Setup_IsotopePatterns_Basic(const CKirn2Parameter& parameter);
  static E_ERRORCODES Do_PeakPickingFTMS(double* pY, unsigned int nPoints, PeakList& spPeakList,
                                         const CKirn2Parameter& parameter);
  static E_ERRORCODES Do_PeakPickingTarsyn(double* pX, double* pY, unsigned int nPoints,
                                           PeakList& spPeakList, const CKirn2Parameter& parameter);
  E_ERRORCODES Do_IterativeDeisotopingLargestPeaksFirst(double* pX, double* pY,
                                                        unsigned int nPoints, PeakList& spPeakList,
                                                        const CKirn2Parameter& parameter);
  // Appends a record, useful or not, unless the segment is empty or its charge map fails.
  E_ERRORCODES Do_SegmentDeisotoping(const CCalibrator& calibrator, internal::PeakColumns& peaks,
                                     const internal::PeakSegment& segment,
                                     const CKirn2Parameter& parameter, bool& bUseful,
                                     bool& bStored);

  // One for each segment of the last detection, in the order in which they were looked at.
  const std::vector<CInternalResults>& GetInternalResults() const { return m_vInternalResults; }

  // Writes into the current directory the gnuplot scripts result.gnu and result2.gnu with their
  // data, a page for each useful record, and the table peaks.dat. The records come in the order
  // given, if that names as many. The profile may be null. It stops at a file that cannot be
  // written.
  static void PlotResults(const std::vector<CInternalResults>& results,
                          const std::vector<unsigned int>& order, const double* pX,
                          const double* pY, const std::vector<double>& vPeakMZ,
                          const std::vector<double>& vPeakIntensity, const CCalibrator* pCalibrator,
                          unsigned int nPoints);

 private:
  class Pass;
  class SegmentSearch;

  void ForgetRecords();
  // Whether the candidate is neither a repetition nor a satellite of an earlier record, nor what
  // the subtraction of one has left.
  bool CheckNewPattern(const CInternalResults& candidate) const;

  CBuildingBlockIsotopePatternGenerator<double, double> m_PatternGenerator;
  boost::shared_ptr<IIsotopePatternsContainer::Patterns> m_spIsotopePatterns;
  CInternalParameters m_InternalParameters;

  std::map<double, unsigned int> m_MassMap;  // from m/z to the index of the peak
  std::vector<CInternalResults> m_vInternalResults;
  std::multimap<double, std::size_t> m_recordsByMZ;
  unsigned int m_nUsefulResults = 0;

  // A charge map has three values for each charge.
  static constexpr unsigned int kMapSize = 800;
  static_assert(3 * CKirn2Parameter::kHighestChargeLimit < kMapSize);
  std::vector<double> m_mapCharges = std::vector<double>(kMapSize);
  std::vector<double> m_mapValues = std::vector<double>(kMapSize);
  CPattersonFFTChargeDetection<double, double> m_PattersonChargeDetection;
};

}  // namespace ZELM::QTX
