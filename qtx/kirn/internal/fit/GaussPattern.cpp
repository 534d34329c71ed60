/*
 * Computes three peak-shape models together with their derivatives. Each evaluation sums the peaks
 * at amplitude 1 into the caller's arrays, solves for the common amplitude against the data, and
 * then scales. The amplitude must be solved before the values are scaled, since the solver expects
 * the unscaled curve.
 */
#include "qtx/kirn/internal/fit/GaussPattern.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/TailedGaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A Gaussian has fallen to exp(-18), about 1.5e-8 of its height, at this distance.
constexpr double kGaussianReach = 6.0;  // in sigma
constexpr double kTailReach = 15.0;     // in tau

using Points = std::ranges::iota_view<int, int>;

// The points of the segment that lie strictly between two positions, counted from its first.
Points PointsBetween(const PatternSegment& segment, double low, double high) {
  const int size = static_cast<int>(segment.intensities.size());
  // Floor plus 1 excludes a point exactly at the low end, and the ceiling, as an exclusive end,
  // one at the high end: 2.0 to 5.0 gives points 3 and 4. Clamping the end to begin keeps the
  // range valid, and empty when the window misses the segment.
  const int begin = std::clamp(SaturatingCast<int>(std::floor(low - segment.first) + 1.0), 0, size);
  return Points(begin,
                std::clamp(SaturatingCast<int>(std::ceil(high - segment.first)), begin, size));
}

Points GaussianWindow(const PatternSegment& segment, double centre, double sigma) {
  // A negative sigma would otherwise swap the ends and empty the window.
  const double reach = kGaussianReach * std::abs(sigma);
  return PointsBetween(segment, centre - reach, centre + reach);
}

// Finds the factor that brings a curve closest to the data.
class AmplitudeSolver {
 public:
  // Minimising the weighted squares of intensity - a * curve gives a = projection / norm. Curve 1,
  // 2 against data 3, 6 gives 15 / 5 = 3.
  void Add(double curve, double intensity, double weight = 1.0) {
    m_projection += weight * curve * intensity;
    m_norm += weight * curve * curve;
  }
  // The norm vanishes when no peak reaches the segment; the amplitude is then 0 instead of 0 / 0.
  double Amplitude() const { return m_norm <= 1e-100 ? 0.0 : m_projection / m_norm; }

 private:
  double m_projection = 0.0;
  double m_norm = 0.0;
};

// The output of a model with N fitted parameters, in which the peaks are summed up.
template <int N>
struct Curve {
  // The caller's arrays must hold N + 2 parameters, one value per point and N slopes per point.
  // They are cleared because the peaks are added to them.
  Curve(const PatternSegment& segment, const tagPatternEval& evaluation)
      : intensities(segment.intensities),
        parameters(evaluation.pParams),
        values(evaluation.pModel, intensities.size()),
        slopes(evaluation.pDeriv, N * intensities.size()) {
    std::ranges::fill(values, 0.0);
    std::ranges::fill(slopes, 0.0);
  }

  int Size() const { return static_cast<int>(values.size()); }

  AmplitudeSolver AgainstData() const {
    AmplitudeSolver solver;
    for (int j = 0; j < Size(); ++j) solver.Add(values[j], intensities[j]);
    return solver;
  }

  // Scales the values only. The slopes are left to each model, as they need different factors.
  void SetAmplitude(double amplitude) {
    parameters[N] = 0.0;
    parameters[N + 1] = amplitude;
    for (double& value : values) value *= amplitude;
  }

  // Must stay ahead of the other spans, whose sizes are taken from it during construction.
  std::span<const double> intensities;
  double* parameters;
  std::span<double> values, slopes;
};

}  // namespace

int CGaussPatternV3::Evaluate(tagPatternEval* evaluation) {
  constexpr double kExtraWeightOfFirstPeak = 3.0;
  Curve<2> curve(m_segment, *evaluation);
  const double position = curve.parameters[0];
  const double sigma = curve.parameters[1];

  for (std::size_t k = 0; k < m_segment.offsets.size(); ++k) {
    const double centre = position + m_segment.offsets[k];
    const double height = m_segment.heights[k];
    for (const int j : GaussianWindow(m_segment, centre, sigma)) {
      const double t = (m_segment.first + j - centre) / sigma;
      const double value = height * std::exp(-0.5 * t * t);
      curve.values[j] += value;
      // The slopes by position and sigma are value * t / sigma and value * t * t / sigma. The
      // shared division waits for the final scaling.
      curve.slopes[2 * j] += value * t;
      curve.slopes[2 * j + 1] += value * t * t;
    }
  }

  AmplitudeSolver solver = curve.AgainstData();
  // These points have already counted once in AgainstData, so an extra weight of 3 makes four.
  for (const int j : GaussianWindow(m_segment, position, sigma)) {
    solver.Add(curve.values[j], curve.intensities[j], kExtraWeightOfFirstPeak);
  }
  curve.SetAmplitude(solver.Amplitude());
  const double scale = solver.Amplitude() / sigma;
  for (double& slope : curve.slopes) slope *= scale;
  return curve.Size();
}

int CHalvornGaussPatternV2::Evaluate(tagPatternEval* evaluation) {
  constexpr double kStep = 0.001;  // in points for positions, as a share for sigma
  Curve<3> curve(m_segment, *evaluation);
  const double sigma = curve.parameters[1];

  // At first the slopes hold three more curves, each with one parameter changed by the step.
  for (std::size_t k = 0; k < m_segment.offsets.size(); ++k) {
    // The first peak follows parameter 2 and the others follow parameter 0. Changing the other
    // position leaves this peak as it is, so its plain value enters that curve.
    const int ownPosition = k == 0 ? 2 : 0;
    const int otherPosition = 2 - ownPosition;
    const double centre = curve.parameters[ownPosition] + m_segment.offsets[k];
    const auto peak = [height = m_segment.heights[k] / sigma](double t) {
      return height * std::exp(-0.5 * t * t);
    };
    for (const int j : GaussianWindow(m_segment, centre, sigma)) {
      const double t = (m_segment.first + j - centre) / sigma;
      const double value = peak(t);
      curve.values[j] += value;
      curve.slopes[3 * j + otherPosition] += value;
      curve.slopes[3 * j + ownPosition] += peak(t - kStep / sigma);
      // A wider sigma would also lower the height, but that constant factor is left out: the
      // amplitude solved for this curve absorbs it.
      curve.slopes[3 * j + 1] += peak(t / (1.0 + kStep));
    }
  }

  // The values must be scaled before the loop below subtracts them from the changed curves, which
  // get amplitudes of their own. For a lone peak, the curve of parameter 0 equals the plain one
  // and its slope is 0.
  curve.SetAmplitude(curve.AgainstData().Amplitude());
  for (int parameter = 0; parameter < 3; ++parameter) {
    const double step = parameter == 1 ? kStep * sigma : kStep;
    AmplitudeSolver solver;
    for (int j = 0; j < curve.Size(); ++j)
      solver.Add(curve.slopes[3 * j + parameter], curve.intensities[j]);
    const double amplitude = solver.Amplitude();
    for (int j = 0; j < curve.Size(); ++j) {
      double& slope = curve.slopes[3 * j + parameter];
      slope = (amplitude * slope - curve.values[j]) / step;
    }
  }
  return curve.Size();
}

int CExpModGaussPatternV3::Evaluate(tagPatternEval* evaluation) {
  Curve<3> curve(m_segment, *evaluation);
  const double sigma = curve.parameters[1];
  // The least tail applies only here; the caller's parameter keeps its value.
  const TailedGaussian shape{sigma, std::max(curve.parameters[2], kShortestTail * sigma)};
  // With sigma 2 and tau 1 the window runs from 12 points before the centre to 15 + 2 = 17 after
  // it. With tau 0.02 the shift would be 100, and is capped at 12.
  const double before = kGaussianReach * sigma;
  // The tail falls as exp(-u / tau + sigma^2 / (2 tau^2)), so that a wide Gaussian moves its end.
  const double after = kTailReach * shape.tau + std::min(before, 0.5 * sigma * sigma / shape.tau);

  for (std::size_t k = 0; k < m_segment.offsets.size(); ++k) {
    const double centre = curve.parameters[0] + m_segment.offsets[k];
    const double area = m_segment.heights[k];
    for (const int j : PointsBetween(m_segment, centre - before, centre + after)) {
      const auto [value, byCentre, bySigma, byTau] =
          shape.WithSlopesAt(m_segment.first + j - centre);
      curve.values[j] += area * value;
      curve.slopes[3 * j] += area * byCentre;
      curve.slopes[3 * j + 1] += area * bySigma;
      curve.slopes[3 * j + 2] += area * byTau;
    }
  }

  // The slopes hold this amplitude fixed, unlike those of the ion trap model.
  const double amplitude = curve.AgainstData().Amplitude();
  curve.SetAmplitude(amplitude);
  for (double& slope : curve.slopes) slope *= amplitude;
  return curve.Size();
}

}  // namespace ZELM::QTX
