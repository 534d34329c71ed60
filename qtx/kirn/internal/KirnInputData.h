#pragma once

#include <optional>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/kirn/internal/KirnPeakList.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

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

// A pattern fitted to the data. Positions, sigma and tau are in data points, and positions and the
// amplitude are those of the first peak. Names that start with sd are standard deviations, those
// that end in EMG belong to the fit with a tail, which has the last word on amplitude and area.
struct tagKirnPatternFit {
  double position = 0.0, sdPosition = 0.0;
  // In ion traps the first peak lies apart from where the group of the others puts it; in m/z.
  double mzShift = 0.0, massM1 = 0.0, massGroup = 0.0;
  double amplitude = 0.0;
  double sigma = 0.0, sdSigma = 0.0;
  double chi2 = 0.0;                              // for each point
  double misfit = 0.0;                            // the chi-square by which charges are compared
  double positionEMG = 0.0, sdPositionEMG = 0.0;  // the centre, which lies below the maximum
  double sdMaximumEMG = 0.0, sdWidthEMG = 0.0;    // of the maximum and of the width at half height
  double sigmaEMG = 0.0, sdSigmaEMG = 0.0;
  double tauEMG = 0.0, sdTauEMG = 0.0;  // 0 without a fit of the tail
  double chi2EMG = 0.0;
  double area = 0.0;  // of all peaks, over m/z
  double resolution = 0.0;
  double width = 0.0;  // of the Gaussian at half maximum, in m/z
  double noise = 0.0;
  int startIndex = 0;
  int numPoints = 0;
  std::vector<double> fitCurve;  // its first numPoints values belong to the points from startIndex
};

// The spectrum during a run, and how much of it patterns have explained. The searches and the fits
// only read it; CandidateQueue keeps the books.
class CKirnInputData {
 public:
  // The calibrator outlives this object. Its index limits are those of the data, which keeps every
  // index that it gives inside them.
  explicit CKirnInputData(CCalibrator* calibrator) : m_pCalibrator(calibrator) {}

  CCalibrator* m_pCalibrator;
  int n_data_points = 0;
  std::vector<double> m_intensitiesData;      // above the baseline
  std::vector<double> m_intensitiesResidual;  // what no accepted pattern explains yet
  const std::vector<double>* m_pAverageDeviations = nullptr;  // the noise of each point
  // Over the mass, of a spectrum that lay on its lowest value before its chemical noise went. 0 for
  // all others.
  CFunction m_noiseOverFloor;

  // The measured peaks, three times with the same indices: as they were found; with the intensity 0
  // once they have been a candidate; and with the intensity that is still unexplained.
  internal::KirnPeakList peaks;
  internal::KirnPeakList peaksUnassigned;
  internal::KirnPeakList workingPeaks;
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
