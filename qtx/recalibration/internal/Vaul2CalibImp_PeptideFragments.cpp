// The calibration of a VAUL2 spectrum by its own peaks. The parent fixes the time correction, the
// small ions that most peptides give anchor the low end, and the fragments in between are taken to
// lie where the masses of peptides do.

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/recalibration/ReCalibrationControl.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

constexpr double kTolerance = 0.5;  // of the parent and the small ions

// Immonium ions and the smallest fragments of tryptic peptides.
constexpr double kSmallIons[] = {70.065,  72.081,  74.059,  84.081,  86.096, 87.092,
                                 101.107, 102.054, 110.071, 112.087, 120.08, 129.102,
                                 136.075, 147.113, 159.091, 175.119};

struct Peak {
  double time;
  double mass;
  double expectedMass;
};

// By how much the calibration is late, at the root of a mass.
struct Deviation {
  double root;
  double time;
};

// The masses of peptides that the masses stand for. A parent that was found stays what it is.
Vector ExpectedMasses(Vector masses, double parentMass) {
  const bool hasParent = std::abs(parentMass - masses.back()) < kTolerance;
  const auto scaleBy = [&](double factor) {
    for (double& mass : masses) mass *= factor;
  };
  if (hasParent) scaleBy(2.0 - parentMass / masses.back());
  CReCalibrationControl control;
  control.Set_ProteinProjectionMode(CReCalibrationControl::PROJECT_BY_WALK);
  control.Recalibrate(CReCalibrationControl::NEAREST_PROJECTIONS_ONLY, masses);
  if (hasParent) scaleBy(parentMass / masses.back());
  return masses;
}

// From the parent down, without the peaks whose error jumps against that of the one before.
std::vector<Peak> PlausiblePeaks(const Vector& times, const Vector& masses,
                                 const Vector& expected) {
  constexpr double kLightest = 69.0;
  constexpr double kLargestJump = 0.3;
  std::vector<Peak> peaks = {{times.back(), masses.back(), expected.back()}};
  for (std::size_t i = times.size() - 1; i-- > 0;) {
    const double error = expected[i] - masses[i];
    const double trend = peaks.back().expectedMass - peaks.back().mass;
    if (!(masses[i] > kLightest) || (std::abs(error) > kLargestJump && error * trend < 0.0))
      continue;
    peaks.push_back({times[i], masses[i], expected[i]});
  }
  return peaks;
}

// The deviation in the middle of the small ions that are there; none at the mass 100 without them.
Deviation Anchor(const std::vector<Peak>& peaks, const CVaul2CalibImp& calibration) {
  constexpr Deviation kNone = {10.0, 0.0};
  Vector masses, roots, deviations;
  for (const double ion : kSmallIons) {
    for (const Peak& peak : peaks) {
      if (!(std::abs(ion - peak.mass) < kTolerance)) continue;
      masses.push_back(ion);
      roots.push_back(std::sqrt(ion));
      deviations.push_back(calibration.MassToRaw(ion) - peak.time);
    }
  }
  if (masses.empty()) return kNone;
  if (masses.size() == 1) return {roots[0], deviations[0]};
  const LeastSquaresLine line(roots, deviations);
  const double root = std::sqrt(Mean(masses));
  return line.sxx * masses.size() > 1e-8 ? Deviation{root, line.Intercept() + line.Slope() * root}
                                         : kNone;
}

// The deviations of the peaks around half the parent mass, in a window that grows until it has ten.
std::vector<Deviation> MiddleDeviations(const std::vector<Peak>& peaks, double parentMass,
                                        const CVaul2CalibImp& calibration) {
  constexpr double kLightestParent = 600.0, kHeaviestParent = 1e5;
  constexpr double kLowestEdge = 300.0, kHighestLowerEdge = 400.0;
  constexpr int kEnoughPeaks = 10;
  if (!(kLightestParent < parentMass && parentMass < kHeaviestParent)) return {};
  double low = 0.0, high = 0.0;
  const auto isInside = [&](const Peak& peak) {
    return low <= peak.expectedMass && peak.expectedMass <= high;
  };
  for (double halfWidth = 150.0;; halfWidth += 50.0) {
    const bool isLast = 0.5 * parentMass - halfWidth < kLowestEdge;
    low = std::clamp(0.5 * parentMass - halfWidth, kLowestEdge, kHighestLowerEdge);
    high = isLast ? parentMass - kLowestEdge : 0.5 * parentMass + halfWidth;
    if (isLast || std::ranges::count_if(peaks, isInside) >= kEnoughPeaks) break;
  }
  std::vector<Deviation> deviations;
  for (const Peak& peak : peaks) {
    if (!isInside(peak)) continue;
    deviations.push_back(
        {std::sqrt(peak.expectedMass), calibration.MassToRaw(peak.expectedMass) - peak.time});
  }
  return deviations;
}

// The coefficients of the parabola that is 0 at the parent, meets the anchor, and comes closest to
// the deviations.
Vector CorrectionThrough(double parentRoot, Deviation anchor,
                         const std::vector<Deviation>& deviations) {
  const double slope = anchor.time / (anchor.root - parentRoot);
  double products = 0.0, squares = 0.0;
  for (const auto& [root, time] : deviations) {
    const double bow = (root - parentRoot) * (root - anchor.root);
    products += (time - slope * (root - parentRoot)) * bow;
    squares += bow * bow;
  }
  if (squares <= 1e-8 || products == 0.0) return {0.0, 0.0, 0.0};
  const double curvature = products / squares;
  return {(curvature * anchor.root - slope) * parentRoot,
          slope - curvature * (parentRoot + anchor.root), curvature};
}

}  // namespace

bool CVaul2CalibImp::CalibrateByPeptideFragments(const Vector& times) {
  constexpr std::size_t kFewestPeaks = 3;
  if (times.size() < kFewestPeaks || RefusalOfMass(false) != CQTXError::QTX_OK) return false;
  const double parentMass = m_current.m_dParentMass;
  const bool hasParent = std::abs(RawToMass(times.back()) - parentMass) < kTolerance;
  const double lateness = hasParent ? MassToRaw(parentMass) - times.back() : 0.0;
  CVaul2CalibImp shifted = *this;
  shifted.m_current.m_dTimeCorr -= lateness;
  shifted.ApplyConstants();

  Vector masses;
  shifted.RawToMass(times, masses);
  const std::vector<Peak> peaks = PlausiblePeaks(times, masses, ExpectedMasses(masses, parentMass));
  const std::vector<Deviation> deviations = MiddleDeviations(peaks, parentMass, shifted);
  if (deviations.size() < kFewestPeaks) return false;
  const Vector correction =
      CorrectionThrough(std::sqrt(parentMass), Anchor(peaks, shifted), deviations);
  if (!AllFinite(correction)) return false;

  Vector& coefficients = m_current.m_VaulPolynomial.m_vdCoefficients;
  coefficients.resize(std::max(coefficients.size(), correction.size()));
  for (std::size_t k = 0; k < correction.size(); ++k) coefficients[k] -= correction[k];
  coefficients[0] -= lateness;
  m_current.m_nInterpolationMode = m_current.kNearestWithOwnTerm;
  FileAmongLocalPolynomials();
  ApplyConstants();
  return true;
}

// In the order of the parent masses, and in place of one for nearly the same.
void CVaul2CalibImp::FileAmongLocalPolynomials() {
  constexpr double kSameParent = 1.0;
  CCalibPolynomial polynomial = m_current.m_VaulPolynomial;
  polynomial.m_dParentMass = m_current.m_dParentMass;
  std::vector<CCalibPolynomial>& locals = m_current.m_vLocalPolynomials;
  if (locals.empty()) return locals.push_back(polynomial);

  const auto nearest = locals.begin() + m_current.NearestLocalPolynomial();
  const double distance = nearest->m_dParentMass - polynomial.m_dParentMass;
  if (std::abs(distance) < kSameParent) {
    *nearest = polynomial;
  } else {
    locals.insert(distance > 0.0 ? nearest : nearest + 1, polynomial);
  }
}

}  // namespace ZELM::QTX
