#include "qtx/kirn/internal/fit/MrqKirn.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fits/BrentSolver.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/numerics/internal/RoundedGaussian.h"
#include "qtx/numerics/internal/TailedGaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A calibrator keeps its first error, so it is enough to ask for that at the end.
double WidthInPoints(const CCalibrator& calibrator, double mass, double massWidth) {
  double points = 0.0;
  calibrator.MassWidthToIndex(mass, massWidth, points);
  return points;
}

double WidthInMass(const CCalibrator& calibrator, double mass, double points) {
  double massWidth = 0.0;
  calibrator.IndexWidthToMass(mass, points, massWidth);
  return massWidth;
}

double Sum(std::span<const double> values) {
  return std::accumulate(values.begin(), values.end(), 0.0);
}

// The area of all peaks as a multiple of that of the first.
double PatternOverFirstPeak(const tagKirnPattern& pattern) {
  return Sum(pattern.intensitiesTheory) / pattern.intensitiesTheory.front();
}

// Keeps sigma between 0.7 and 1.2 times its start, which moves until the upper bound is a width
// that the kind of spectrum admits.
void BoundSigma(const KirnKind& kind, double pointsPerMass, BoundedFit& fit) {
  constexpr double kLeast = 0.7, kMost = 1.2;
  const auto sigmaOf = [&](double width) { return pointsPerMass * width / kRoundedWidthOfSigma; };
  double& sigma = fit.parameters[1];
  const double most =
      std::clamp(kMost * sigma, sigmaOf(kind.leastWidth), sigmaOf(kind.greatestWidth));
  sigma = most / kMost;
  fit.low = {fit.parameters[0] - pointsPerMass, kLeast * sigma};
  fit.high = {fit.parameters[0] + pointsPerMass, most};
}

// The maximum of a tailed peak of sigma 1, from the centre on, and its full width at half height.
struct TailedPeak {
  explicit TailedPeak(double tau) : shape{1.0, tau} {
    top = Root(0.0, tau, [&](double u) { return shape.WithSlopesAt(u).byCentre; });
    const double half = 0.5 * shape.At(top);
    const auto aboveHalf = [&](double u) { return shape.At(u) - half; };
    width = Root(top, top + 10.0 * (1.0 + tau), aboveHalf) - Root(top - 5.0, top, aboveHalf);
  }

  template <class Function>
  static double Root(double low, double high, Function function) {
    constexpr double kTolerance = 1e-12;
    double root = 0.0;
    int error = CQTXError::QTX_OK;
    CBrentSolver().FindRoot(low, high, FunctorOf(function), kTolerance, root, error);
    return root;
  }

  TailedGaussian shape;
  double top, width;
};

// What is reported of a tailed peak is its maximum and its width, which are far better known than
// centre, sigma and tau: their errors make up for each other. Both measures are sigma times a
// function of tau over sigma. A tail that may as well be none, but never less than that, leaves the
// maximum as well known as that of a Gaussian.
void FindTailedDeviations(const BoundedFit& fit, double noise, tagKirnPatternFit& result) {
  const double ratio =
      std::max(fit.parameters[2] / fit.parameters[1], CExpModGaussPatternV3::kShortestTail);
  const double step = 0.05 * ratio;
  const TailedPeak peak(ratio), below(ratio - step), above(ratio + step);
  const double topByTau = (above.top - below.top) / (2.0 * step);
  const double widthByTau = (above.width - below.width) / (2.0 * step);
  result.sdMaximumEMG = noise * fit.DeviationOf({1.0, peak.top - ratio * topByTau, topByTau});
  if (result.tauEMG < result.sdTauEMG) result.sdMaximumEMG = result.sdPosition;
  result.sdWidthEMG = noise * fit.DeviationOf({0.0, peak.width - ratio * widthByTau, widthByTau});
}

// The height of the first peak and the area of the pattern, from the curve with tails.
void MeasureTailedPeaks(const FitTask& task, tagKirnPatternFit& fit) {
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  const double centre = calibrator.DIndexToMass(fit.positionEMG);
  const double sigma = WidthInMass(calibrator, centre, fit.sigmaEMG);
  const double tau = WidthInMass(calibrator, centre, fit.tauEMG);
  const int point = RoundedIndex(fit.positionEMG);

  CSpectrumFunction shape;
  const double atPoint = shape.EMGaussian(calibrator.IndexToMass(point), centre, sigma, tau, 1.0);
  double top = 0.0, atTop = 0.0;
  shape.EMGMaximum(top, atTop, centre, sigma, tau, 1.0);

  fit.amplitude = fit.fitCurve[point - fit.startIndex];
  if (atPoint != 0.0) fit.amplitude *= atTop / atPoint;
  if (atTop != 0.0) fit.area = fit.amplitude / atTop * PatternOverFirstPeak(task.pattern);
}

}  // namespace

int CMrqKirn::KirnPattern(const FitTask& task, tagKirnPatternFit& fit) {
  if (task.pattern.massesTheory.empty()) return CQTXError::KIRN_NOPATTERN;
  const auto unlessCalibratorFailed = [&](int code) -> int {
    const int error = task.data.m_pCalibrator->GetCalibrationError();
    return error != CQTXError::QTX_OK ? error : code;
  };

  fit = {};
  if (!CutSegment(task)) return unlessCalibratorFailed(CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);

  const bool isIonTrap = task.kind.fitModel == KirnKind::FitModel::kIonTrap;
  if (!isIonTrap) StressFirstPeak(task, 0.5);
  const double spacing = m_indices0Theory.size() > 1 ? m_indices0Theory[1] : 0.0;
  // In points; a narrower fit explains nothing but a spike. Where the kind of spectrum bounds the
  // width, a single point may be wider than that.
  const double narrowestPeak = task.kind.greatestWidth > 0.0 ? 0.0 : 0.5;
  BoundedFit best;
  for (int isotopes = spacing != 0.0 && MayBeginLower(task) ? -2 : 0; isotopes <= 0; ++isotopes) {
    const double start = m_firstPeak + isotopes * spacing;
    const BoundedFit trial = isIonTrap ? TryIonTrap(task, start) : TryGaussian(task, start);
    if (trial.chi2 < best.chi2 && IsInSegment(trial.parameters[0]) &&
        trial.parameters[1] > kSigmaOfWidth * narrowestPeak) {
      best = trial;
    }
  }
  if (best.chi2 == BoundedFit::kNoFit)
    return unlessCalibratorFailed(CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);

  TakeGaussian(task, best, fit);
  if (task.kind.fitModel != KirnKind::FitModel::kTailedGaussian) {
    DrawCurve(CGaussPatternV3(m_segment), best, fit);
    fit.misfit = isIonTrap ? fit.chi2 : MisfitUpToSecondPeak(task, fit);
  } else if (!RefineWithTail(task, fit)) {
    return unlessCalibratorFailed(CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  }
  return unlessCalibratorFailed(fit.amplitude < 0.0 ? CQTXError::KIRN_MRQKIRN_NEGINTENSITY
                                                    : CQTXError::QTX_OK);
}

void CMrqKirn::CalcSegmentIndices(const CKirnInputData& data, const tagKirnPattern& pattern,
                                  double width, int& start, int& end) {
  const std::vector<double>& masses = pattern.massesTheory;
  const double margin = 6.0 * kRoundedSigmaOfWidth * width + 0.5;
  const int low = data.m_pCalibrator->MassToIndex(masses.front() - margin);
  const int high = data.m_pCalibrator->MassToIndex(masses.back() + margin);
  start = std::max(std::min(low, high), 0);
  end = std::min(std::max(low, high), data.n_data_points - 1);
}

// The calibrator would put all peaks beyond the data on their last point, so these are left out.
// False when even the first peak is not in the data.
bool CMrqKirn::CutSegment(const FitTask& task) {
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  const tagKirnPattern& pattern = task.pattern;
  int start = 0, end = 0;
  CalcSegmentIndices(task.data, pattern, task.peak.width + task.margin, start, end);
  if (start > end) return false;
  const auto [lowMass, highMass] =
      std::minmax({calibrator.IndexToMass(start), calibrator.IndexToMass(end)});

  m_firstPeak = calibrator.MassToDIndex(pattern.massesTheory.front());
  m_indices0Theory.clear();
  for (const double mass : pattern.massesTheory) {
    if (!(lowMass <= mass && mass <= highMass)) break;
    m_indices0Theory.push_back(calibrator.MassToDIndex(mass) - m_firstPeak);
  }
  m_segment = {start, std::span(task.data.m_intensitiesResidual).subspan(start, end - start + 1),
               m_indices0Theory,
               std::span(pattern.intensitiesTheory).first(m_indices0Theory.size())};
  m_weights.assign(m_segment.intensities.size(), 1.0);
  return !m_indices0Theory.empty();
}

bool CMrqKirn::IsInSegment(double position) const {
  return m_segment.first <= position && position <= m_segment.first + std::ssize(m_weights) - 1.0;
}

// The monoisotopic peak is what the fit is for: the points within reach of it, in m/z, weigh more.
void CMrqKirn::StressFirstPeak(const FitTask& task, double reach) {
  constexpr double kWeight = 16.0;
  const double mass = task.pattern.massesTheory.front();
  const auto pointAt = [&](double m) {
    const int point = RoundedIndex(task.data.m_pCalibrator->MassToDIndex(m) - m_segment.first);
    return std::clamp(point, 0, static_cast<int>(m_weights.size()) - 1);
  };
  const int end = pointAt(mass + reach);
  for (int j = pointAt(mass - reach) + 1; j < end; ++j) m_weights[j] = kWeight;
}

// What a pattern leaves of the second peak of charge 2 tells that charge from charge 1. The stress
// of the fit ends in the middle of that peak; here it takes in the peak down to half its height,
// and no more, as another ion may begin there.
double CMrqKirn::MisfitUpToSecondPeak(const FitTask& task, const tagKirnPatternFit& fit) {
  StressFirstPeak(task, 0.5 * (kPeptideIsotopeDistance + task.peak.width));
  double sum = 0.0;
  for (int j = 0; j < fit.numPoints; ++j) {
    const double residual = m_segment.intensities[j] - fit.fitCurve[j];
    sum += m_weights[j] * residual * residual;
  }
  return sum / fit.numPoints;
}

// Where no deconvolution has checked the theoretical position, and no other pattern has been
// subtracted there.
bool CMrqKirn::MayBeginLower(const FitTask& task) const {
  const int point = RoundedIndex(m_firstPeak);
  return !task.kind.UsesDeconvolution() &&
         task.data.m_intensitiesData[point] == task.data.m_intensitiesResidual[point];
}

BoundedFit CMrqKirn::NewFit(const FitTask& task) const {
  return {.tolerance = task.noise * task.noise * std::ssize(m_weights)};
}

// The standard deviation of a data point, as the residuals tell it.
double CMrqKirn::ScatterAround(const BoundedFit& fit) const {
  return std::sqrt(fit.chi2 / Sum(m_weights));
}

BoundedFit CMrqKirn::TryGaussian(const FitTask& task, double start) {
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  BoundedFit fit = NewFit(task);
  fit.parameters = {start, WidthInPoints(calibrator, task.peak.mass, task.sigma)};
  if (task.kind.greatestWidth > 0.0)
    BoundSigma(task.kind, WidthInPoints(calibrator, task.peak.mass, 1.0), fit);

  CGaussPatternV3 model(m_segment);
  m_minimizer.NLFit2(model, m_weights, fit);
  fit.parameters[1] = std::abs(fit.parameters[1]);  // the model does not see the sign
  return fit;
}

BoundedFit CMrqKirn::TryIonTrap(const FitTask& task, double start) {
  // In m/z: how far peaks may move, and their usual, least and greatest width.
  constexpr double kPlay = 0.2, kWidth = 0.2, kLeastWidth = 0.15, kGreatestWidth = 0.75;
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  const double mass = calibrator.DIndexToMass(start);
  const auto sigmaOf = [&](double width) {
    return WidthInPoints(calibrator, mass, kRoundedSigmaOfWidth * width);
  };
  const double lowest = calibrator.MassToDIndex(mass - kPlay);
  const double highest = calibrator.MassToDIndex(mass + kPlay);
  BoundedFit fit = NewFit(task);
  fit.parameters = {start, sigmaOf(kWidth), start};
  fit.low = {lowest, sigmaOf(kLeastWidth), lowest};
  fit.high = {highest, sigmaOf(kGreatestWidth), highest};

  CHalvornGaussPatternV2 model(m_segment);
  m_minimizer.NLFit3HalvornGaussian(model, m_weights, fit);
  if (!model.Depends(0)) fit.parameters[0] = fit.parameters[2];  // a lone peak is its own group
  return fit;
}

void CMrqKirn::TakeGaussian(const FitTask& task, const BoundedFit& best, tagKirnPatternFit& fit) {
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  const tagKirnPattern& pattern = task.pattern;
  const auto& found = best.parameters;
  const double scatter = ScatterAround(best);
  fit.noise = task.noise;
  fit.startIndex = m_segment.first;
  fit.numPoints = static_cast<int>(m_weights.size());
  fit.chi2 = best.chi2 / fit.numPoints;
  fit.sigma = found[1];
  fit.sdSigma = scatter * best.DeviationOf({0.0, 1.0, 0.0});

  if (task.kind.fitModel == KirnKind::FitModel::kIonTrap) {
    const double shareOfFirst = 1.0 / PatternOverFirstPeak(pattern);
    fit.position = std::lerp(found[0], found[2], shareOfFirst);
    fit.sdPosition = scatter * best.DeviationOf({1.0 - shareOfFirst, 0.0, shareOfFirst});
    fit.amplitude = found[4] / fit.sigma * pattern.intensitiesTheory.front();
    fit.massM1 = calibrator.DIndexToMass(found[2]);
    fit.massGroup = calibrator.DIndexToMass(found[0]);
    fit.mzShift = fit.massM1 - fit.massGroup;
  } else {
    fit.position = found[0];
    fit.sdPosition = scatter * best.DeviationOf({1.0, 0.0, 0.0});
    fit.amplitude = found[3] * pattern.intensitiesTheory.front();
  }

  const double mass = calibrator.DIndexToMass(fit.position);
  const double sigma = WidthInMass(calibrator, mass, fit.sigma);
  fit.width = kRoundedWidthOfSigma * sigma;
  fit.resolution = mass / fit.width;
  fit.area = kAreaOfUnitGaussian * sigma * fit.amplitude * PatternOverFirstPeak(pattern);
}

bool CMrqKirn::RefineWithTail(const FitTask& task, tagKirnPatternFit& fit) {
  constexpr double kPlayInSigma = 2.5, kPlayInMass = 0.4;
  constexpr double kShortestTail = 0.01;  // in points
  const CCalibrator& calibrator = *task.data.m_pCalibrator;
  const double mass = calibrator.DIndexToMass(fit.position);
  const double play = kPlayInSigma * fit.sigma;
  BoundedFit tailed = NewFit(task);
  tailed.parameters = {fit.position, fit.sigma, fit.sigma};
  tailed.low = {std::min(fit.position - play, calibrator.MassToDIndex(mass - kPlayInMass)),
                0.2 * fit.sigma, kShortestTail};
  tailed.high = {std::max(fit.position + play, calibrator.MassToDIndex(mass + kPlayInMass)),
                 1.5 * fit.sigma, 2.0 * fit.sigma};

  std::ranges::fill(m_weights, 1.0);
  CExpModGaussPatternV3 model(m_segment);
  if (m_minimizer.NLFit3ExpModGaussian(model, m_weights, tailed) != CQTXError::QTX_OK ||
      !IsInSegment(tailed.parameters[0])) {
    return false;
  }
  const double scatter = ScatterAround(tailed);
  fit.positionEMG = tailed.parameters[0];
  fit.sigmaEMG = tailed.parameters[1];
  fit.tauEMG = tailed.parameters[2];
  fit.sdPositionEMG = scatter * tailed.DeviationOf({1.0, 0.0, 0.0});
  fit.sdSigmaEMG = scatter * tailed.DeviationOf({0.0, 1.0, 0.0});
  fit.sdTauEMG = scatter * tailed.DeviationOf({0.0, 0.0, 1.0});
  FindTailedDeviations(tailed, scatter, fit);
  fit.chi2EMG = tailed.chi2 / fit.numPoints;
  DrawCurve(std::move(model), tailed, fit);
  MeasureTailedPeaks(task, fit);
  return true;
}

void CMrqKirn::DrawCurve(CGaussPattern&& model, BoundedFit from, tagKirnPatternFit& fit) {
  fit.fitCurve.assign(2 * m_weights.size(), 0.0);
  m_derivData.resize(3 * m_weights.size());
  tagPatternEval evaluation{from.parameters.data(), fit.fitCurve.data(), m_derivData.data()};
  model.Evaluate(&evaluation);
}

}  // namespace ZELM::QTX
