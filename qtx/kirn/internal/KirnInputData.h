#pragma once

#include <boost/shared_ptr.hpp>
#include <optional>
#include <utility>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/kirn/internal/KirnPeakList.h"

namespace ZELM::QTX {

class CPerioTab;

// The isotope pattern that a candidate would have with one charge.
struct tagKirnPattern {
  int charge = 0;
  int peakIndexMonoIsotopicPeak = 0;  // among the measured peaks
  int indexMostIntensiveTheoryPeak = 0;
  std::vector<double> intensitiesTheory;  // the highest is 1
  std::vector<double> massesTheory;
  double globalScore = 0.0;  // how well other charge states confirm this one
  double localScore = 0.0;   // how well measured peaks match: the product of the next two
  double scoreMass = 0.0;
  double scoreIntensity = 0.0;
  double monoisotopicMassShift = 0.0;  // from the first peak that is high enough to be fitted
};

// A pattern fitted to the data. Positions, sigma and tau are in data points, and positions and
// amplitudes are those of the first peak. Names that start with sd are standard deviations.
struct tagKirnPatternFit {
  double position = 0.0, sdPosition = 0.0;
  double positionGaussian = 0.0, sdPositionGaussian = 0.0;
  // In ion traps the first peak lies apart from where the group of the others puts it; in m/z.
  double mzShift = 0.0, massM1 = 0.0, massGroup = 0.0;
  double amplitude = 0.0;
  double sigmaGaussian = 0.0, sdSigmaGaussian = 0.0;
  double sigma = 0.0, sdSigma = 0.0;
  double baselineOffset = 0.0;
  double chi2 = 0.0;                              // for each point
  double positionEMG = 0.0, sdPositionEMG = 0.0;  // the centre, which lies below the maximum
  double sdMaximumEMG = 0.0, sdWidthEMG = 0.0;    // of the maximum and of the width at half height
  double amplitudeEMG = 0.0;
  double sigmaEMG = 0.0, sdSigmaEMG = 0.0;
  double tauEMG = 0.0, sdTauEMG = 0.0;  // 0 without a fit of the tail
  double baselineOffsetEMG = 0.0;
  double chi2EMG = 0.0;
  double area = 0.0, areaEMG = 0.0;  // of all peaks, over m/z
  double resolution = 0.0;
  double width = 0.0;  // of the Gaussian at half maximum, in m/z
  double noise = 0.0;
  int startIndex = 0;
  int numPoints = 0;
  std::vector<double> fitCurve;  // its first numPoints values belong to the points from startIndex
};

// What the steps of the annotation share during one run.
class CKirnInputData {
 public:
  enum FitModel : int { FIT_GAUSSIAN = 0, FIT_TAILED_GAUSSIAN = 1, FIT_ION_TRAP = 2 };
  // How much of a pattern earlier ones may have explained already: four fifths, or half.
  enum SignificanceMode : int { SIGNIFICANCE_LENIENT = 0, SIGNIFICANCE_STRICT = 1 };

  static constexpr double kNominalIsotopeDistance = 1.0023;

  // The calibrator outlives this object. Its index limits are those of the data, which keeps every
  // index that it gives inside them.
  CKirnInputData(boost::shared_ptr<CPerioTab> perioTab, CCalibrator* calibrator)
      : m_pPerioTab(std::move(perioTab)), m_pCalibrator(calibrator) {}

  tagKirnPattern& WorkingPattern() { return patterns[iActualWorkingPattern]; }
  const tagKirnPattern& WorkingPattern() const { return patterns[iActualWorkingPattern]; }

  // The spectrum.
  boost::shared_ptr<CPerioTab> m_pPerioTab;
  CCalibrator* m_pCalibrator;
  int n_data_points = 0;
  std::vector<double> m_intensitiesData;      // above the baseline
  std::vector<double> m_intensitiesResidual;  // what no accepted pattern explains yet
  const std::vector<double>* m_pAverageDeviations = nullptr;  // the noise of each point

  // The measured peaks, three times with the same indices: as they were found; with the intensity 0
  // once they have been a candidate; and with the intensity that is still unexplained.
  internal::KirnPeakList peaks;
  internal::KirnPeakList peaksUnassigned;
  internal::KirnPeakList workingPeaks;

  // The methods of the run.
  FitModel m_nFitModel = FIT_GAUSSIAN;
  SignificanceMode m_nSignificanceMode = SIGNIFICANCE_LENIENT;
  double m_dThreshSN = 0.0;
  bool m_bUseFFT = false;         // a deconvolution checks the monoisotopic position
  bool m_bShiftTryRange = false;  // the centroid of the data suggests further positions to fit

  // The candidate. Its peak and its data point move to the monoisotopic peak when that is found.
  int peakIndexFirstOfSeries = 0;
  int clickIndex = 0;
  double m_dNoiseAtClick = 0.0;
  double m_dScatter = 0.0;  // the standard deviation of a data point around the candidate
  double ACSNRatio = 0.0;   // the signal-to-noise ratio of that peak
  double m_dIsotopeDistance = kNominalIsotopeDistance;
  std::vector<tagKirnPattern> patterns;  // one for each charge in question
  int iActualWorkingPattern = 0;

  // How the fit treats the width: it starts from a sigma in m/z that is given, instead of that of
  // the peak; and it stays near a width of m_dSigmaBoundFactor m/z, or in the variant below it.
  bool m_bFixedPeakWidth = false;
  double m_dFixedPeakWidth = 0.0;
  bool m_bBoundSigma = false;
  bool m_bBoundSigmaVariant = false;
  double m_dSigmaBoundFactor = 0.0;
};

namespace internal {

// The isotope peaks that a candidate belongs to.
struct IsotopeSeries {
  int firstPeak = 0;  // among the measured peaks; the candidate itself until a lower one is found
  int point = 0;      // the data point of the monoisotopic position, which may lie beside that peak
  std::optional<double> isotopeDistance = {};  // at charge 1, where the spectrum has its own
  std::vector<tagKirnPattern> patterns = {};   // one for each charge in question, or none
};

}  // namespace internal
}  // namespace ZELM::QTX
