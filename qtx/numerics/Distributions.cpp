/*
 * Computes regressions, moments, peak positions and noise estimates from plain arrays of values.
 * The methods keep no state between calls: results leave through pointers or references, and where
 * there is a status it tells whether they are defined. Helpers local to the file do the shared
 * work: FitParabola serves both quadratic regressions, WeightedPeakMoments both peak forms,
 * VisitQuietPairs both noise estimates and SignedPart the split by sign. The longer Moment builds
 * on the results of the shorter one. Many sums run over distances from a mean, a peak top or a
 * first sample, because large offsets would cost them their precision.
 */
#include "qtx/numerics/Distributions.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>
#include <optional>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/HeapSelection.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Of a start outside the data; it has no explanation among the status codes.
constexpr int kStartOutsideData = 2405;

template <class... Pointers>
bool AnyMissing(Pointers... outputs) {
  return (... || (outputs == nullptr));
}

// The coefficients of c0 + c1 * x + c2 * x^2. Their defaults of 0 are what the rPoint overload
// hands out when there is no fit.
struct Parabola {
  double c0 = 0.0;
  double c1 = 0.0;
  double c2 = 0.0;
};

// Fits deviations from the means, which keeps the precision of masses far from 0. Nothing when
// there are fewer than three different x.
std::optional<Parabola> FitParabola(std::span<const double> x, std::span<const double> y) {
  const double n = static_cast<double>(x.size());
  const double meanX = Mean(x);
  const double meanY = Mean(y);
  // Deviations from a mean add up to 0, so the plain sums of u and v drop out of the normal
  // equations and the rest can be solved by hand.
  double u2 = 0.0, u3 = 0.0, u4 = 0.0, uv = 0.0, u2v = 0.0;
  for (std::size_t i = 0; i < x.size(); ++i) {
    const double u = x[i] - meanX;
    const double v = y[i] - meanY;
    u2 += u * u;
    u3 += u * u * u;
    u4 += u * u * u * u;
    uv += u * v;
    u2v += u * u * v;
  }
  // What a line leaves of the spread of u^2.
  const double spread = u4 - u2 * u2 / n - u3 * u3 / u2;
  // The negated comparison also refuses NaN, which 0 / 0 yields for no points or for equal x. For
  // x of 0, 1, 2 the spread is 2 - 4 / 3 = 2 / 3; with two different x it is 0 but for rounding,
  // hence the relative threshold.
  if (!(spread > n * std::numeric_limits<double>::epsilon() * u4)) return std::nullopt;

  // With x of 0, 1, 2 and y of 0, 1, 4, uv is 4 and u2v is 2 / 3, so c2 is 1, the slope at the
  // mean 2 and the value there 1. Moved back from the mean to x = 0, that gives c0 = 0 and c1 = 0,
  // which is y = x^2.
  const double c2 = (u2v - u3 * uv / u2) / spread;
  const double slopeAtMean = (uv - c2 * u3) / u2;
  const double valueAtMean = meanY - c2 * u2 / n;
  return Parabola{valueAtMean - meanX * (slopeAtMean - c2 * meanX), slopeAtMean - 2.0 * c2 * meanX,
                  c2};
}

// Compares the two halves of the covariance of x and x^2. For -1, 0, 1 both sides are 0 and the
// answer is false; for 0, 1, 2 they are 27 and 15. The comparison is exact, so x that are nearly
// symmetric pass and are left to the threshold in FitParabola.
bool CorrelatesWithItsSquare(std::span<const double> x) {
  double sum = 0.0, sum2 = 0.0, sum3 = 0.0;
  for (double value : x) {
    sum += value;
    sum2 += value * value;
    sum3 += value * value * value;
  }
  return static_cast<double>(x.size()) * sum3 != sum2 * sum;
}

// Walks from the maximum to both sides until a value drops below half height or the range ends,
// then takes weighted moments of the indices between. The first value below half on each side
// still belongs to the region, and a second peak behind such a dip does not.
template <class Weight>
void WeightedPeakMoments(const double* y, unsigned int lo, unsigned int hi, Weight weightOfHeight,
                         double& centre, double& variance, double& stdDev) {
  centre = variance = stdDev = 0.0;
  if (y == nullptr || hi < lo) return;
  // Both ends are included. Widening before the + 1 keeps the length right even for the largest
  // unsigned hi.
  const std::span<const double> peak(y + lo, std::size_t{hi} - lo + 1);
  const double minimum = *std::ranges::min_element(peak);
  const auto top = std::ranges::max_element(peak);
  const double halfHeight = 0.5 * (*top - minimum);
  const auto isBelowHalf = [=](double value) { return value - minimum < halfHeight; };

  // In 0, 1, 4, 3, 0 half height is 2, so the region runs from index 1 to 4. Linear weights 1, 4,
  // 3, 0 put the centre 2 / 8 = 0.25 behind the top, at 2.25, with a variance of 3.5 / 8.
  auto first = top;
  while (first != peak.begin() && !isBelowHalf(*first)) --first;
  auto last = top;
  while (last != peak.end() - 1 && !isBelowHalf(*last)) ++last;

  // Relative to the top, so that a peak far out in a long array keeps its precision.
  const auto sum = [&](auto term) {
    double total = 0.0;
    for (auto p = first; p <= last; ++p) {
      total += weightOfHeight(*p - minimum) * term(static_cast<double>(p - top));
    }
    return total;
  };
  const double weights = sum([](double) { return 1.0; });
  // A flat range has only heights of 0 and thus no weight; the outputs keep the zeros set at the
  // start instead of becoming NaN.
  if (weights == 0.0) return;
  const double offset = sum([](double distance) { return distance; }) / weights;
  variance = sum([=](double distance) { return (distance - offset) * (distance - offset); });
  variance /= weights;
  stdDev = std::sqrt(variance);
  centre = static_cast<double>(lo) + static_cast<double>(top - peak.begin()) + offset;
}

// The mean difference of two values with normal noise, times this, is their standard deviation.
const double kSigmaOfMeanDifference = 0.5 * std::sqrt(std::numbers::pi);

// Calls visit(|difference|) for the pairs that the second pass of the noise estimate keeps, and
// gives their number.
template <class Visit>
std::int64_t VisitQuietPairs(const std::vector<double>& y, std::int64_t start, std::int64_t end,
                             std::int64_t lag, double valueFactor, double differenceFactor,
                             Visit visit) {
  // Signed 64-bit arithmetic lets end - lag go below 0 for a long lag, where unsigned values would
  // wrap to a huge limit.
  const std::int64_t size = static_cast<std::int64_t>(y.size());
  const std::int64_t last = std::min({end - lag, size - lag, size - start});
  const std::int64_t pairs = end - start - lag;
  // Also keeps the divisor of the first estimate above 0.
  if (pairs < 1) return 0;

  double sum = 0.0;
  for (std::int64_t j = start; j < last; ++j) {
    const double difference = std::abs(y[j + lag] - y[j]);
    // A NaN counts as 0 here, as it would otherwise turn sigma into NaN and make the comparisons
    // of the second pass fail for all pairs.
    sum += std::isnan(difference) ? 0.0 : difference;
  }
  // The mean magnitude of a normal difference is 2 * sigma / sqrt(pi). For 0, 1, 0, 1, 0 with a
  // lag of 1 the four differences average 1, which gives a sigma of about 0.886.
  const double sigma = kSigmaOfMeanDifference * sum / static_cast<double>(pairs);

  std::int64_t count = 0;
  for (std::int64_t j = start; j < last; ++j) {
    const double difference = std::abs(y[j + lag] - y[j]);
    // Values are compared with their sign, so a baseline high above 0 loses its pairs. Pairs with
    // a NaN fail the comparisons. A constant signal has a sigma of 0, and since no difference is
    // below 0, no pair remains.
    if (y[j + lag] < sigma * valueFactor && y[j] < sigma * valueFactor &&
        difference < sigma * differenceFactor) {
      visit(difference);
      ++count;
    }
  }
  return count;
}

// One sign's share of a signal.
class SignedPart {
 public:
  // Expects a magnitude: the caller negates values that are not positive before it adds them.
  void Add(double magnitude) {
    m_values.push_back(magnitude);
    m_sum += magnitude;
    m_squares += magnitude * magnitude;
  }

  double Sum() const { return m_sum; }
  double Mean() const { return Count() == 0 ? 0.0 : m_sum / Count(); }
  // Divides by the count of the whole signal, so the squares of both parts add up to its mean
  // square: 3 and -4 give 4.5 + 8 = 12.5.
  double RootMeanSquare(double countOfAll) const { return std::sqrt(m_squares / countOfAll); }

  // What 5 % exceed.
  double UpperQuantile() const {
    if (Count() == 0) return 0.0;
    // Of 100 values the sixth largest is wanted, as five lie above it. Below 20 values the rank is
    // 1, the largest itself.
    const unsigned int rank = Count() / 20 + 1;
    // One element more than the rank, because the heap is read from index 1 like m_values.
    std::vector<double> heap(rank + 1);
    hpsel(rank, Count(), m_values.data(), heap.data());
    return heap[1];
  }

 private:
  // Leaves out the unused entry at index 0, which is there from the start, so the subtraction
  // can't wrap.
  unsigned int Count() const { return static_cast<unsigned int>(m_values.size() - 1); }

  std::vector<double> m_values = {0.0};  // from index 1
  double m_sum = 0.0;
  double m_squares = 0.0;
};

}  // namespace

int CDistributions::DoLinearRegression(const std::vector<double>& x, const std::vector<double>& y,
                                       double* a, double* b, double* rab) const {
  if (x.size() != y.size() || AnyMissing(a, b, rab)) return CQTXError::CDISTRIBUTIONS_ARRAY;
  const LeastSquaresLine line(x, y);
  // With equal x there is no slope to divide out, and a and b become 0.
  const bool isDefined = line.sxx != 0.0;
  *a = isDefined ? line.Intercept() : 0.0;
  *b = isDefined ? line.Slope() : 0.0;

  const double n = static_cast<double>(x.size());
  // Rebuilds the sum of x^2 from the centred sum. For x of 1, 2, 3 that is 2 + 3 * 4 = 14, and rab
  // is -2 * sqrt(3 / 14), about -0.93.
  const double squares = line.sxx + n * line.meanX * line.meanX;
  *rab = squares == 0.0 ? 0.0 : -line.meanX * std::sqrt(n / squares);
  // Comes before the test of the coefficients, because x that are all 0 fail both and are to
  // report the correlation. Equal x other than 0 still get a rab of 1 or -1.
  if (squares == 0.0) return CQTXError::CDISTRIBUTIONS_CORRELATION_ILLDEFINED;
  return isDefined ? CQTXError::QTX_OK : CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
}

int CDistributions::DoQuadraticRegression(const std::vector<double>& x,
                                          const std::vector<double>& y, double* c0, double* c1,
                                          double* c2) const {
  // The pointers must be checked before the zeros are written, and the zeros written before the
  // other checks, so that the failures below leave defined outputs.
  if (AnyMissing(c0, c1, c2)) return CQTXError::CDISTRIBUTIONS_ARRAY;
  *c0 = *c1 = *c2 = 0.0;
  if (x.size() != y.size()) return CQTXError::CDISTRIBUTIONS_ARRAY;
  if (x.size() < 3) return CQTXError::CDISTRIBUTIONS_ARRAY_TOSMALL;
  if (!CorrelatesWithItsSquare(x)) return CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
  const std::optional<Parabola> parabola = FitParabola(x, y);
  // The check above does not cover this case: x of 0, 0, 1 correlate with their squares but have
  // just two different values.
  if (!parabola) return CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
  *c0 = parabola->c0;
  *c1 = parabola->c1;
  *c2 = parabola->c2;
  return CQTXError::QTX_OK;
}

int CDistributions::DoQuadraticRegression(const std::vector<rPoint>& points, double* c0, double* c1,
                                          double* c2) const {
  if (AnyMissing(c0, c1, c2)) return CQTXError::CDISTRIBUTIONS_ARRAY;
  std::vector<double> x(points.size());
  std::vector<double> y(points.size());
  std::ranges::transform(points, x.begin(), &rPoint::x);
  std::ranges::transform(points, y.begin(), &rPoint::y);
  // Goes straight to the fit, so x of -1, 0, 1, which the vector form refuses, get their parabola
  // here. The status does not show a missing fit; the coefficients are then 0.
  const Parabola parabola = FitParabola(x, y).value_or(Parabola());
  *c0 = parabola.c0;
  *c1 = parabola.c1;
  *c2 = parabola.c2;
  return CQTXError::QTX_OK;
}

int CDistributions::LinearRegressionStatistics(const std::vector<double>& x,
                                               const std::vector<double>& y, double& a, double& b,
                                               double& r, double& t, double& seA, double& seB,
                                               double& s, double& xMean, double& sxx) const {
  if (x.size() != y.size() || x.empty()) return CQTXError::CDISTRIBUTIONS_ARRAY;
  // This branch sets a and b and leaves the other outputs as the caller had them.
  if (x.size() < 3) {
    if (x.size() == 2 && x[0] != x[1]) {
      b = (y[1] - y[0]) / (x[1] - x[0]);
      a = y[0] - x[0] * b;
    } else {
      // One point, or two with equal x, gives the line through the origin and the first point: (2,
      // 6) has slope 3. At x = 0 that line would be vertical, so a horizontal one through y[0]
      // takes its place.
      b = x[0] != 0.0 ? y[0] / x[0] : 0.0;
      a = x[0] != 0.0 ? 0.0 : y[0];
    }
    return CQTXError::CDISTRIBUTIONS_ARRAY;
  }

  const LeastSquaresLine line(x, y);
  xMean = line.meanX;
  sxx = line.sxx;
  // By now xMean and sxx are written; r, t, s and the standard errors stay untouched on this path.
  if (sxx == 0.0) {
    a = b = 0.0;
    return CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
  }
  const double n = static_cast<double>(x.size());
  a = line.Intercept();
  b = line.Slope();
  // The clamp stops rounding from lifting r beyond 1, which would put a negative number under the
  // root for t. Constant y would divide by 0 and count as a perfect fit.
  r = line.syy == 0.0 ? 1.0 : std::clamp(line.sxy / std::sqrt(sxx * line.syy), -1.0, 1.0);
  // Carries no sign. An r of 0.8 from 11 points gives 0.8 * sqrt(9 / 0.36) = 4; an r of exactly 1
  // or -1 gives infinity.
  t = std::abs(r) * std::sqrt((n - 2.0) / (1.0 - r * r));
  // The two fitted coefficients take two degrees of freedom; with three points or more the divisor
  // is at least 1.
  s = std::sqrt(line.residuals / (n - 2.0));
  seB = s / std::sqrt(sxx);
  seA = s * std::sqrt(1.0 / n + xMean * xMean / sxx);
  return CQTXError::QTX_OK;
}

int CDistributions::InversePrediction(double y0, double& x0, double& se, double a, double b,
                                      int repeats, int points, double xMean, double s,
                                      double sxx) const {
  // x0 needs just the line, so it is set even if the values for its standard error are unusable
  // and the status reports that; se is then untouched.
  if (b != 0.0) x0 = (y0 - a) / b;
  if (b == 0.0 || repeats == 0 || points == 0 || sxx == 0.0) {
    return CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
  }
  // The terms under the root stand for the distance from the mean of x, the repeats and the
  // regression points. With a squared distance of sxx / 4, two repeats and four points they add up
  // to 1, so s = 0.2 and b = 2 give 0.1.
  se = s / b * std::sqrt((x0 - xMean) * (x0 - xMean) / sxx + 1.0 / repeats + 1.0 / points);
  return CQTXError::QTX_OK;
}

bool CDistributions::QuadraticThroughThreePoints(double x0, double y0, double x1, double y1,
                                                 double x2, double y2, double& a, double& b,
                                                 double& c) const {
  // The product covers all three pairs of x, whose differences are the divisors below. On false a,
  // b and c are not written.
  if ((x0 - x1) * (x0 - x2) * (x1 - x2) == 0.0) return false;
  const double slope01 = (y1 - y0) / (x1 - x0);
  const double slope12 = (y2 - y1) / (x2 - x1);
  // Divided differences: (0, 1), (1, 2), (2, 5) have slopes 1 and 3, so a = 2 / 2 = 1, b = 1 - 1 =
  // 0 and c = 1.
  a = (slope12 - slope01) / (x2 - x0);
  b = slope01 - a * (x0 + x1);
  c = y0 - x0 * (b + a * x0);
  return true;
}

int CDistributions::Moment(const std::vector<double>& y, int n, double* mean, double* absDev,
                           double* stdDev, double* variance, double* skewness, double* kurtosis,
                           bool* shapeValid) const {
  // Checks just the outputs of its own; the shorter overload checks the rest, and if it fails
  // these three stay unwritten.
  if (AnyMissing(skewness, kurtosis) || shapeValid == nullptr) {
    return CQTXError::CDISTRIBUTIONS_ARRAY;
  }
  const int status = Moment(y, n, mean, absDev, stdDev, variance);
  if (status != CQTXError::QTX_OK) return status;

  *skewness = *kurtosis = 0.0;
  *shapeValid = *variance * (*variance * n) != 0.0;
  // The test uses the product that divides the kurtosis, so a variance whose square underflows to
  // 0 ends here too.
  if (!*shapeValid) return status;
  // Values of -1 and 1 have a sample variance of 2 and fourth powers that add up to 2, so the
  // kurtosis is 2 / (2 * 2 * 2) - 3 = -2.75.
  double cubes = 0.0;
  double fourths = 0.0;
  for (int i = 0; i < n; ++i) {
    const double deviation = y[i] - *mean;
    cubes += deviation * deviation * deviation;
    fourths += deviation * deviation * deviation * deviation;
  }
  *skewness = cubes / (*stdDev * *variance * n);
  *kurtosis = fourths / (n * *variance * *variance) - 3.0;
  return status;
}

int CDistributions::Moment(const std::vector<double>& y, int n, double* mean, double* absDev,
                           double* stdDev, double* variance) const {
  if (n < 2) return CQTXError::CDISTRIBUTIONS_N_TOSMALL;
  // n is at least 2 here, so the cast can't turn a negative count into a huge one.
  if (static_cast<std::size_t>(n) > y.size() || AnyMissing(mean, absDev, stdDev, variance)) {
    return CQTXError::CDISTRIBUTIONS_ARRAY;
  }
  const std::span<const double> values(y.data(), n);
  *mean = Mean(values);
  double sum = 0.0;
  double magnitudes = 0.0;
  double squares = 0.0;
  for (double value : values) {
    const double deviation = value - *mean;
    sum += deviation;
    magnitudes += std::abs(deviation);
    squares += deviation * deviation;
  }
  *absDev = magnitudes / n;
  // The sum of the deviations is what rounding left in the mean.
  *variance = (squares - sum * sum / n) / (n - 1.0);
  // Rounding can push the corrected sum slightly below 0, and its root would be NaN.
  if (*variance < 0.0) *variance = 0.0;  // NaN stays
  *stdDev = std::sqrt(*variance);
  return CQTXError::QTX_OK;
}

void CDistributions::WeightedMoments(const double* values, const double* weights, unsigned int lo,
                                     unsigned int hi, double& mean, double& meanOfSquares,
                                     double& stdDev) const {
  mean = meanOfSquares = stdDev = 0.0;
  if (AnyMissing(values, weights)) return;
  double sumOfWeights = 0.0;
  double sum = 0.0;
  double squares = 0.0;
  // The wider index lets the loop end even when hi is the largest unsigned int. With lo above hi
  // nothing is summed and the zeros remain.
  for (std::size_t i = lo; i <= hi; ++i) {
    sumOfWeights += weights[i];
    sum += weights[i] * values[i];
    squares += weights[i] * values[i] * values[i];
  }
  if (sumOfWeights == 0.0) return;
  mean = sum / sumOfWeights;
  meanOfSquares = squares / sumOfWeights;
  // Far from zero the two means have lost the spread.
  double deviations = 0.0;
  for (std::size_t i = lo; i <= hi; ++i) {
    deviations += weights[i] * (values[i] - mean) * (values[i] - mean);
  }
  // Negative weights can make the quotient negative, so it is held at 0 before the root.
  stdDev = std::sqrt(std::max(deviations / sumOfWeights, 0.0));
}

int CDistributions::MeanOfStridedSamples(double& mean, const std::vector<double>& y,
                                         unsigned int start, unsigned int maxCount,
                                         unsigned int& count, unsigned int stride,
                                         int populationVariance) const {
  if (start >= y.size()) return kStartOutsideData;
  mean = y[start];
  // A negative stride wraps around, and so does an index before the first sample.
  unsigned int index = start + stride;
  // A lone sample is its own mean. Start 0 with a stride of -1 ends here, as the wrapped index
  // lies far beyond the data.
  if (index >= y.size()) return CQTXError::QTX_OK;
  if (stride == 0) maxCount = 2;  // the same sample again and again

  // Sums relative to the first sample: equal samples have a variance of exactly 0.
  const double origin = y[start];
  double sum = 0.0;
  double squares = 0.0;
  double varianceOfFirstTwo = 0.0;
  for (unsigned int k = 1; index < y.size() && (k == 1 || k < maxCount); ++k, index += stride) {
    const double sample = y[index] - origin;
    sum += sample;
    squares += sample * sample;
    const double samples = k + 1.0;
    double variance = VarianceFromMeans(squares / samples, sum / samples);
    if (k == 1) {
      varianceOfFirstTwo = variance;
    } else {
      if (populationVariance == 0) variance /= k;
      // A run that is too wide is passed over, but its samples stay in the sums, and a longer run
      // may qualify again. With population variance 0, 2, 1 goes from 1 to 2 / 3 and is taken with
      // count 3; 0, 2, 4 rises to 8 / 3 and leaves the mean at 1.
      if (!(variance < varianceOfFirstTwo)) continue;
    }
    mean = origin + sum / samples;
    count = k + 1;
  }
  return CQTXError::QTX_OK;
}

void CDistributions::PeakMomentsAboveHalfMaximum(const double* y, unsigned int lo, unsigned int hi,
                                                 double& centre, double& variance,
                                                 double& stdDev) const {
  // Squares favour the top over the flanks: 0, 1, 4, 3, 0 gets weights 1, 16, 9, 0 and a centre of
  // about 2.31, against 2.25 in the linear form.
  const auto square = [](double height) { return height * height; };
  WeightedPeakMoments(y, lo, hi, square, centre, variance, stdDev);
}

void CDistributions::PeakMomentsAboveHalfMaximumLinear(const double* y, unsigned int lo,
                                                       unsigned int hi, double& centre,
                                                       double& variance, double& stdDev) const {
  const auto itself = [](double height) { return height; };
  WeightedPeakMoments(y, lo, hi, itself, centre, variance, stdDev);
}

int CDistributions::NoiseFromLaggedDifferences(const std::vector<double>& y, unsigned int start,
                                               unsigned int end, unsigned int lag,
                                               double valueFactor, double differenceFactor,
                                               double& sigma) const {
  double sum = 0.0;
  const std::int64_t count = VisitQuietPairs(y, start, end, lag, valueFactor, differenceFactor,
                                             [&](double difference) { sum += difference; });
  // The count of kept pairs is the divisor here, and without one the result is 0 rather than 0 /
  // 0.
  sigma = count == 0 ? 0.0 : kSigmaOfMeanDifference * sum / static_cast<double>(count);
  return count == 0 ? CQTXError::CDISTRIBUTIONS_ARRAY_TOSMALL : CQTXError::QTX_OK;
}

int CDistributions::NoiseFromLaggedDifferencesMoments(const std::vector<double>& y,
                                                      unsigned int start, unsigned int end,
                                                      unsigned int lag, double valueFactor,
                                                      double differenceFactor, double& sigma,
                                                      double& sigmaOfSquares, double& sigmaOfCubes,
                                                      double& sigmaOfFourths) const {
  double sum = 0.0, squares = 0.0, cubes = 0.0, fourths = 0.0;
  const double count = static_cast<double>(
      VisitQuietPairs(y, start, end, lag, valueFactor, differenceFactor, [&](double difference) {
        const double square = difference * difference;
        sum += difference;
        squares += square;
        cubes += square * difference;
        fourths += square * square;
      }));
  sigma = sigmaOfSquares = sigmaOfCubes = sigmaOfFourths = 0.0;
  if (count == 0.0) return CQTXError::CDISTRIBUTIONS_ARRAY_TOSMALL;
  // The moments of a normal difference, whose variance is twice that of the values.
  sigma = kSigmaOfMeanDifference * sum / count;
  // Noise with a sigma of 3 has a mean squared difference of 18, whose half has the root 3.
  sigmaOfSquares = std::sqrt(squares / (2.0 * count));
  // For a sigma of 1 the mean cubed magnitude is 8 / sqrt(pi), about 4.51; times 0.886 and divided
  // by 4 it is 1 again.
  sigmaOfCubes = std::cbrt(cubes * kSigmaOfMeanDifference / (4.0 * count));
  // The fourth moment is 12 * sigma^4: 192 for a sigma of 2. Higher powers weigh large differences
  // more, so outliers pull these estimates apart.
  sigmaOfFourths = std::pow(fourths / (12.0 * count), 0.25);
  return CQTXError::QTX_OK;
}

void CDistributions::SignSplitStatistics(const std::vector<double>& y, unsigned int start,
                                         unsigned int end, double& meanAbs, double& meanPositive,
                                         double& meanNegative, double& stdDev, double& rmsPositive,
                                         double& rmsNegative, double& quantileSum,
                                         double& quantilePositive, double& quantileNegative) const {
  const std::size_t first = std::min<std::size_t>(start, y.size());
  // Adding 1 in the wider type can't overflow. The lower limit makes the span empty when end lies
  // before start, and the upper one cuts it at the end of the data.
  const std::size_t last = std::clamp<std::size_t>(std::size_t{end} + 1, first, y.size());
  const std::span<const double> values(y.data() + first, last - first);
  SignedPart positive, negative;
  for (double value : values) {
    if (value > 0.0) {
      positive.Add(value);
    } else {
      // Zeros land here and lower the negative mean: 2, 0, -4 gives a positive mean of 2 and a
      // negative one of 4 / 2 = 2.
      negative.Add(-value);
    }
  }
  // At least 1, so that an empty range yields zeros instead of 0 / 0.
  const double count = std::max(1.0, static_cast<double>(values.size()));
  const double mean = Mean(values);
  double squares = 0.0;
  for (double value : values) squares += (value - mean) * (value - mean);

  meanAbs = (positive.Sum() + negative.Sum()) / count;
  meanPositive = positive.Mean();
  meanNegative = negative.Mean();
  stdDev = std::sqrt(squares / count);
  rmsPositive = positive.RootMeanSquare(count);
  rmsNegative = negative.RootMeanSquare(count);
  quantilePositive = positive.UpperQuantile();
  quantileNegative = negative.UpperQuantile();
  quantileSum = quantilePositive + quantileNegative;
}

}  // namespace ZELM::QTX
