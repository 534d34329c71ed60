#pragma once

#include <vector>

#include "qtx/calibration/CalibrationConstants.h"
#include "qtx/chemistry/Composition.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/isotopes/MassAnalyzerResult.h"

namespace ZELM::QTX {

class CBasePeakFinderResult;
class CCalibrator;
namespace internal {
struct MatchedLine;
struct PatternScores;
}  // namespace internal

// Judges candidate formulas by how well their isotope patterns fit a measured peak list. Each line
// of a pattern is given the nearest peak, together with the peaks that coalesce with it; it is
// matched if that lies within the tolerance. The scores, of which the smallest is the best:
//
//   intensityResidual   the distance of the two patterns, each scaled to a sum of 1
//   weightedResidual    their mean difference, in which weak lines count more
//   massDeviation       the root mean square of the mass errors, weighted by intensity, in Da
//   spacingDeviation    the same for the distances between lines, which a constant shift spares
//   combined            from 0 to 1: weighted residual and mass deviation against their medians
//                       over all matched formulas; for ICR instruments the spacing deviation
//   sigmaIntensity      the root mean square difference with the strongest lines at 1
//   sigmaMass           that of the mass errors times the measured heights
//   sigma               both together
//
// An error of the calibration spoils the combined score more than the intensity residual, which
// ignores masses within the tolerance.
//
// From three lines on, the residuals allow for a small constant under all peaks. The mean error is
// weighted by intensity, the first error is that of the first line; both are calculated minus
// measured. Mass errors come from matched lines only, so a formula without any has none; its
// residuals are infinite, its combined score is 1, its sigmas are -1, -1 and 9e307. In every rank
// and selection it comes last.
class CFormulaScoring {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  // These have one entry for each formula.
  using Scores = std::vector<double>;
  using Flags = std::vector<unsigned char>;
  using Patterns = std::vector<std::vector<double>>;
  using Indices = std::vector<unsigned int>;

  // By which score formulas are selected; the mean error counts by its size.
  enum SELECTION_CRITERIUM : int {
    INTENSITY_RESIDUAL = 0,
    WEIGHTED_RESIDUAL = 1,
    MASS_DEVIATION = 2,
    SPACING_DEVIATION = 3,
    COMBINED_SCORE = 4,
    MEAN_ERROR_PPM = 5,
  };

  static constexpr double kDefaultAcceptedMassDeviation = 0.2;
  static constexpr double kDefaultIsobaricCoalescenceDistance = 0.02;
  static constexpr int kDefaultCalibratorID = CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED;
  static constexpr double kLeastTolerance = 0.015;

  // How far a peak may lie from its line: half the peak's width if that is to be used and known;
  // else the tolerance in ppm if that is above 0; else the one in m/z. By default it is 0.2 m/z,
  // and it never is less than 0.015 m/z. Accurate masses want some 30 ppm, or neighbours stand in
  // for weak isotopes.
  void Set_AcceptedMassDeviation(double mass) { m_tolerance = mass; }
  void Set_AcceptedMassDeviationPPM(double ppm) { m_tolerancePPM = ppm; }
  void Set_UsePeakWidth(bool use) { m_usePeakWidth = use; }
  // Peaks closer than this to the nearest one are taken together with it; 0.02 m/z by default.
  void Set_IsobaricCoalescenceDistance(double mass) { m_coalescenceDistance = mass; }
  // Only the kind of instrument counts: ICR or, as by default, any other.
  void Set_Calibrator(const CCalibrator& calibrator);
  void Set_CalibratorID(int strategyID) { m_calibratorID = strategyID; }

  // Scores the formulas, each at its signed charge, against the intensities or the areas of the
  // peaks, and leaves the peaks sorted by mass. Rank 1 is the smallest value, also of a signed
  // error.
  //
  // If both lists of patterns are given, they stand for the formulas; otherwise they are calculated
  // down to 0.8 %. They come back on the scale of the measured intensities. assignedPeaks has the
  // index of the nearest peak for each line, matched or not, and is empty when no peak lies near
  // any pattern. CFORMULASCORING_ARRAYSIZE when charges or patterns do not fit the formulas.
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                             const std::vector<int>& charges, bool useAreas,
                             Scores& intensityResidual, Scores& weightedResidual,
                             Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
                             Scores& meanErrorPPM, Scores& meanErrorDa, Scores& firstErrorPPM,
                             Scores& firstErrorDa, Flags& firstLineFound, Scores& sigmaIntensity,
                             Scores& sigmaMass, Scores& sigma, Indices& rankIntensityResidual,
                             Indices& rankWeightedResidual, Indices& rankMassDeviation,
                             Indices& rankSpacingDeviation, Indices& rankCombined,
                             Indices& rankMeanErrorPPM, Indices& rankMeanErrorDa,
                             Indices& rankSigmaIntensity, Indices& rankSigmaMass,
                             Indices& rankSigma, Patterns& patternMZ, Patterns& patternIntensities,
                             std::vector<Indices>& assignedPeaks) const;
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const CMassAnalyzerResult& formulas,
                             const std::vector<int>& charges, bool useAreas,
                             Scores& intensityResidual, Scores& weightedResidual,
                             Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
                             Scores& meanErrorPPM, Scores& meanErrorDa, Scores& firstErrorPPM,
                             Scores& firstErrorDa, Flags& firstLineFound, Scores& sigmaIntensity,
                             Scores& sigmaMass, Scores& sigma, Indices& rankIntensityResidual,
                             Indices& rankWeightedResidual, Indices& rankMassDeviation,
                             Indices& rankSpacingDeviation, Indices& rankCombined,
                             Indices& rankMeanErrorPPM, Indices& rankMeanErrorDa,
                             Indices& rankSigmaIntensity, Indices& rankSigmaMass,
                             Indices& rankSigma, Patterns& patternMZ, Patterns& patternIntensities,
                             std::vector<Indices>& assignedPeaks) const;

  // The same with the first six scores alone.
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                             const std::vector<int>& charges, bool useAreas,
                             Scores& intensityResidual, Scores& weightedResidual,
                             Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
                             Scores& meanErrorPPM, Indices& rankIntensityResidual,
                             Indices& rankWeightedResidual, Indices& rankMassDeviation,
                             Indices& rankSpacingDeviation, Indices& rankCombined,
                             Indices& rankMeanErrorPPM, Patterns& patternMZ,
                             Patterns& patternIntensities,
                             std::vector<Indices>& assignedPeaks) const;
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const CMassAnalyzerResult& formulas,
                             const std::vector<int>& charges, bool useAreas,
                             Scores& intensityResidual, Scores& weightedResidual,
                             Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
                             Scores& meanErrorPPM, Indices& rankIntensityResidual,
                             Indices& rankWeightedResidual, Indices& rankMassDeviation,
                             Indices& rankSpacingDeviation, Indices& rankCombined,
                             Indices& rankMeanErrorPPM, Patterns& patternMZ,
                             Patterns& patternIntensities,
                             std::vector<Indices>& assignedPeaks) const;

  // The same with the sigmas alone, against the intensities.
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                             const std::vector<int>& charges, Scores& sigmaIntensity,
                             Scores& sigmaMass, Scores& sigma) const;
  ERRORCODES CalculateScores(CBasePeakFinderResult& peaks, const CMassAnalyzerResult& formulas,
                             const std::vector<int>& charges, Scores& sigmaIntensity,
                             Scores& sigmaMass, Scores& sigma) const;

  // Narrows a selection to the `keep` formulas whose score of the criterion is nearest to 0, and
  // those tied with the last. The ranks are made anew, with the formulas not selected last, unless
  // all formulas are selected and stay. CFORMULASCORING_ARRAYSIZE unless every list has an entry
  // for each formula.
  ERRORCODES Select_BestFormulas(Flags& selection, SELECTION_CRITERIUM criterion, unsigned int keep,
                                 const std::vector<AC>& formulas, const Scores& intensityResidual,
                                 const Scores& weightedResidual, const Scores& massDeviation,
                                 const Scores& spacingDeviation, const Scores& combined,
                                 const Scores& meanErrorPPM, Indices& rankIntensityResidual,
                                 Indices& rankWeightedResidual, Indices& rankMassDeviation,
                                 Indices& rankSpacingDeviation, Indices& rankCombined,
                                 Indices& rankMeanErrorPPM) const;

  // Selects the formulas whose error is smaller than the limit.
  void Mark_TooLargeMassErrorPPM(const Scores& errorsPPM, double limit, Flags& selection) const;

 private:
  ERRORCODES Score(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                   const std::vector<int>& charges, bool useAreas, Patterns& patternMZ,
                   Patterns& patternIntensities, std::vector<Indices>& assignedPeaks,
                   std::vector<internal::PatternScores>& scores) const;
  void Measure(const CBasePeakFinderResult& peaks, const std::vector<double>& masses,
               unsigned int nearest, bool useAreas, internal::MatchedLine& line) const;

  double m_tolerance = kDefaultAcceptedMassDeviation;
  double m_tolerancePPM = -1.0;
  double m_coalescenceDistance = kDefaultIsobaricCoalescenceDistance;
  int m_calibratorID = kDefaultCalibratorID;
  bool m_usePeakWidth = false;
};

}  // namespace ZELM::QTX
