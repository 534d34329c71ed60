/*
 * Computes means, spreads, correlations, principal axes, threshold curves and index groups from
 * plain vectors, and hands the results back mostly through reference parameters. The work rests on
 * a few building blocks: single-sample results go through Variance, the overloads for rows of
 * values turn them into pointers first, and the three pairwise matrices share one symmetric
 * filler. Nothing is kept between calls, so the only order that matters lies inside the functions.
 * Input that cannot be used generally leaves results empty or zero, and a caller has to look for
 * that, since most functions return no status.
 */
#include "qtx/numerics/statistics/Statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/statistics/Ranking.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Rows = CStatistics::Rows;

// Subtracting 1.0 rather than 1 keeps the divisor in double. With one value or none the sum is
// returned undivided; around the sample's own mean it is already 0.
double OfSample(double sum, std::size_t n) { return n > 1 ? sum / (n - 1.0) : sum; }

// A deviation as a multiple of the standard deviation, which may be 0.
double Scaled(double deviation, double sd) { return sd == 0.0 ? deviation : deviation / sd; }

// A symmetric matrix of value(i, j) for all pairs i <= j of rows.
template <class Value>
void FillSymmetric(std::size_t size, Rows& matrix, Value&& value) {
  // The result is built aside and moved in at the end, because value may still read the rows the
  // caller passed as matrix too.
  Rows filled(size, std::vector<double>(size));
  for (std::size_t i = 0; i < size; ++i) {
    // Each value is computed once and stored on both sides of the diagonal, so 3 rows take 6 calls
    // instead of 9.
    for (std::size_t j = i; j < size; ++j) filled[i][j] = filled[j][i] = value(i, j);
  }
  matrix = std::move(filled);
}

// The pairs within runs of equal neighbours.
template <class Equal>
double TiedPairs(std::size_t n, Equal&& equalsNext) {
  double pairs = 0.0;
  double run = 0.0;
  for (std::size_t i = 0; i + 1 < n; ++i) {
    // run is the number of earlier neighbours equal to element i + 1, and each of them forms a
    // pair with it. Three equal values add 1 + 2 = 3 pairs. Equal elements must already be
    // adjacent, so callers sort first.
    run = equalsNext(i) ? run + 1.0 : 0.0;
    pairs += run;
  }
  return pairs;
}

// Sorts by merging and counts the pairs that stood in the wrong order.
double SortAndCountInversions(std::span<double> values, std::span<double> buffer) {
  // The buffer must be at least as long as values. All levels of the recursion can share it,
  // because each one copies its result back before it returns.
  if (values.size() < 2) return 0.0;
  const std::size_t middle = values.size() / 2;
  const auto left = values.first(middle);
  const auto right = values.subspan(middle);
  // The two calls may run in either order, but never interleaved, and the sum is the same.
  double inversions = SortAndCountInversions(left, buffer) + SortAndCountInversions(right, buffer);
  auto l = left.begin();
  auto r = right.begin();
  for (double& merged : buffer.first(values.size())) {
    // On a tie the left element goes first, so equal values never count as inversions.
    if (r == right.end() || (l != left.end() && !AscendingNaNLast()(*r, *l))) {
      merged = *l++;
    } else {
      merged = *r++;
      // The right element overtakes everything still waiting on the left, and each of those is one
      // inversion. For {3, 1, 2} the halves are {3} and {1, 2}; 1 and 2 both pass 3, which gives
      // 2.
      inversions += left.end() - l;
    }
  }
  std::ranges::copy(buffer.first(values.size()), values.begin());
  return inversions;
}

}  // namespace

// The pointers refer to the caller's rows and hold only while that vector lives and is not
// resized. The temporary passed on by the overloads below lasts until the call it is an argument
// of has returned.
std::vector<const std::vector<double>*> CStatistics::PointersTo(const Rows& rows) {
  std::vector<const std::vector<double>*> pointers;
  for (const auto& row : rows) pointers.push_back(&row);
  return pointers;
}

void CStatistics::Variance(const std::vector<double>& x, double& mean, double& variance) const {
  const double centre = Mean(x);
  double squares = 0.0;
  for (const double value : x) squares += (value - centre) * (value - centre);
  // The outputs are written after the last value of x has been read.
  mean = centre;
  variance = OfSample(squares, x.size());
}

void CStatistics::Variance(const std::vector<double>& x, double& variance) const {
  double mean;
  Variance(x, mean, variance);
}

void CStatistics::StdDev(const std::vector<double>& x, double& sd) const {
  double mean;
  AverageAndStdDev(x, mean, sd);
}

void CStatistics::AverageAndStdDev(const std::vector<double>& x, double& mean, double& sd) const {
  double variance;
  Variance(x, mean, variance);
  sd = std::sqrt(variance);
}

bool CStatistics::WeightedVariance(const std::vector<double>& values,
                                   const std::vector<double>& weights, double& mean,
                                   double& variance) const {
  mean = 0.0;
  variance = 0.0;
  const std::size_t n = values.size();
  if (weights.size() != n) return false;
  // Settled before the weights are added up, so n - 1.0 further down is at least 1.
  if (n < 2) return true;
  const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
  // Written as a negation so that a NaN sum is refused along with 0. A negative sum passes.
  if (!(std::abs(sum) > 0.0)) return false;
  mean = std::inner_product(values.begin(), values.end(), weights.begin(), 0.0) / sum;
  double deviations = 0.0;
  double squares = 0.0;
  for (std::size_t i = 0; i < n; ++i) {
    const double deviation = values[i] - mean;
    deviations += weights[i] * deviation;
    squares += weights[i] * deviation * deviation;
  }
  // The mean deviation is 0 in exact arithmetic, so it only carries what rounding left in the
  // mean. The factor counts values, not weights: scaling all weights alike leaves it as it is, and
  // for 2 values it is 2.
  variance = n / (n - 1.0) * VarianceFromMeans(squares / sum, deviations / sum);
  return true;
}

void CStatistics::StdDev(const Rows& rows, std::vector<double>& sds) const {
  StdDev(PointersTo(rows), sds);
}

void CStatistics::StdDev(RowPointers rows, std::vector<double>& sds) const {
  std::vector<double> means;
  AverageAndStdDev(rows, means, sds);
}

void CStatistics::AverageAndStdDev(const Rows& rows, std::vector<double>& means,
                                   std::vector<double>& sds) const {
  AverageAndStdDev(PointersTo(rows), means, sds);
}

void CStatistics::AverageAndStdDev(RowPointers rows, std::vector<double>& means,
                                   std::vector<double>& sds) const {
  // The outputs are overwritten before any row is read, so neither may be one of the rows. Entries
  // of null rows keep these zeros.
  means.assign(rows.size(), 0.0);
  sds.assign(rows.size(), 0.0);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (rows[i] != nullptr) AverageAndStdDev(*rows[i], means[i], sds[i]);
  }
}

void CStatistics::AverageAndStdDevWithTranspose(const Rows& rows, std::vector<double>& means,
                                                std::vector<double>& sds) const {
  AverageAndStdDevWithTranspose(PointersTo(rows), means, sds);
}

void CStatistics::AverageAndStdDevWithTranspose(RowPointers rows, std::vector<double>& means,
                                                std::vector<double>& sds) const {
  means.clear();
  sds.clear();
  if (rows.empty() || rows[0] == nullptr) return;
  const std::size_t columns = rows[0]->size();
  // Only shorter rows are refused. Longer ones pass, and their surplus values are ignored.
  const auto isTooShort = [&](const auto* row) { return row == nullptr || row->size() < columns; };
  if (std::ranges::any_of(rows, isTooShort)) return;

  means.assign(columns, 0.0);
  sds.assign(columns, 0.0);
  const std::vector<double>& first = *rows[0];  // sums relative to it make equal values exact
  for (const auto* row : rows) {
    for (std::size_t c = 0; c < columns; ++c) means[c] += (*row)[c] - first[c];
  }
  // For a column of 10, 12 and 17 the offsets 0, 2 and 7 average 3, so the mean is 13. Summing 0.1
  // three times directly and dividing by 3 would miss 0.1 by a rounding error, and the column
  // would seem to vary.
  for (std::size_t c = 0; c < columns; ++c) means[c] = first[c] + means[c] / rows.size();
  for (const auto* row : rows) {
    for (std::size_t c = 0; c < columns; ++c) sds[c] += std::pow((*row)[c] - means[c], 2);
  }
  // Up to here sds holds sums of squares. For 10, 12 and 17 that is 26, so the variance is 13.
  for (double& sd : sds) sd = std::sqrt(OfSample(sd, rows.size()));
}

void CStatistics::StandardizeData(Rows& rows, std::vector<double>& means,
                                  std::vector<double>& sds) const {
  means.clear();
  sds.clear();
  const auto isTooLong = [&](const auto& row) { return row.size() > rows[0].size(); };
  // The column statistics would accept longer rows, but StandardizeVector leaves such rows alone.
  // Checking here means that either all rows are changed or none.
  if (std::ranges::any_of(rows, isTooLong)) return;
  AverageAndStdDevWithTranspose(rows, means, sds);
  // Empty means signal that the rows were refused, or that they have no columns.
  if (means.empty()) return;
  for (auto& row : rows) StandardizeVector(means, sds, row);
}

void CStatistics::StandardizeVector(const std::vector<double>& means,
                                    const std::vector<double>& sds,
                                    std::vector<double>& data) const {
  // Too long a row is left unchanged as a whole, while a shorter one uses the first means and
  // deviations.
  if (data.size() > std::min(means.size(), sds.size())) return;
  // A column with deviation 0 is only shifted: with mean 5, a further row's 7 becomes 2.
  for (std::size_t i = 0; i < data.size(); ++i) data[i] = Scaled(data[i] - means[i], sds[i]);
}

void CStatistics::Covariance(const std::vector<double>& x, const std::vector<double>& y,
                             const double& meanX, const double& meanY, double& covariance) const {
  const std::size_t n = std::min(x.size(), y.size());
  double products = 0.0;
  for (std::size_t i = 0; i < n; ++i) products += (x[i] - meanX) * (y[i] - meanY);
  covariance = OfSample(products, n);
}

void CStatistics::Covariance(const std::vector<double>& x, const std::vector<double>& y,
                             double& covariance) const {
  Covariance(x, y, Mean(x), Mean(y), covariance);
}

void CStatistics::Correlation(const std::vector<double>& x, const std::vector<double>& y, double& r,
                              double& sdX, double& sdY) const {
  double meanX, meanY;
  AverageAndStdDev(x, meanX, sdX);
  AverageAndStdDev(y, meanY, sdY);
  double covariance;
  Covariance(x, y, meanX, meanY, covariance);
  // For x = 1, 2, 3 and y = 2, 4, 6 the covariance is 2 and the deviations are 1 and 2, so r is 1.
  // A constant sample has covariance 0, which Scaled passes on instead of dividing 0 by 0.
  r = Scaled(Scaled(covariance, sdX), sdY);
}

void CStatistics::Correlation(const std::vector<double>& x, const std::vector<double>& y,
                              double& r) const {
  double sdX, sdY;
  Correlation(x, y, r, sdX, sdY);
}

// W. R. Knight's method: in the order of x, the discordant pairs are the inversions of y.
void CStatistics::KendallsTau(const std::vector<double>& x, const std::vector<double>& y,
                              double& tau) const {
  const std::size_t n = std::min(x.size(), y.size());
  std::vector<std::pair<double, double>> points(n);
  for (std::size_t i = 0; i < n; ++i) points[i] = {x[i], y[i]};
  const AscendingNaNLast isLess;
  // Equality comes from the sorting order itself, so ties are judged as the sort judges them. The
  // operator == would never find a NaN equal to itself.
  const auto areEqual = [&](double a, double b) { return !isLess(a, b) && !isLess(b, a); };
  // Points with equal x are ordered by y, so a pair tied in x cannot show up as an inversion.
  std::ranges::sort(points, [&](const auto& a, const auto& b) {
    return isLess(a.first, b.first) || (!isLess(b.first, a.first) && isLess(a.second, b.second));
  });
  std::vector<double> ys(n), buffer(n);
  std::ranges::transform(points, ys.begin(), [](const auto& point) { return point.second; });
  // This also sorts ys, which the count of ties in y below depends on.
  const double inversions = SortAndCountInversions(ys, buffer);

  const double all = 0.5 * n * (n - 1.0);
  const auto equalX = [&](std::size_t i) { return areEqual(points[i].first, points[i + 1].first); };
  const auto equalBoth = [&](std::size_t i) {
    return equalX(i) && areEqual(points[i].second, points[i + 1].second);
  };
  const double untiedX = all - TiedPairs(n, equalX);
  const double tiedY = TiedPairs(n, [&](std::size_t i) { return areEqual(ys[i], ys[i + 1]); });
  const double untiedY = all - tiedY;
  // Pairs tied in both variables were subtracted twice, so they are added back once. What remains
  // is the concordant and discordant pairs together.
  const double untied = untiedX - tiedY + TiedPairs(n, equalBoth);
  const bool isConstant = n < 2 || untiedX == 0.0 || untiedY == 0.0;
  // Taking the inversions away twice turns that total into concordant minus discordant. For x = 1,
  // 1, 2 and y = 1, 2, 2 there are 3 pairs, one tied in x and another in y, which leaves 1 /
  // sqrt(2) / sqrt(2) = 0.5. Without two distinct values on each side the divisor would be 0.
  tau = isConstant ? 0.0 : (untied - 2.0 * inversions) / std::sqrt(untiedX) / std::sqrt(untiedY);
}

void CStatistics::CorrelationMatrix(const Rows& rows, Rows& matrix) const {
  std::vector<double> means, sds;
  AverageAndStdDev(rows, means, sds);
  FillSymmetric(rows.size(), matrix, [&](std::size_t i, std::size_t j) {
    // The diagonal is 1 even for a constant row, whose other entries are 0.
    if (i == j) return 1.0;
    double covariance;
    Covariance(rows[i], rows[j], means[i], means[j], covariance);
    return Scaled(Scaled(covariance, sds[i]), sds[j]);
  });
}

void CStatistics::CovarianceMatrix(const Rows& rows, Rows& matrix) const {
  std::vector<double> means, sds;
  AverageAndStdDev(rows, means, sds);
  FillSymmetric(rows.size(), matrix, [&](std::size_t i, std::size_t j) {
    double covariance;
    Covariance(rows[i], rows[j], means[i], means[j], covariance);
    return covariance;
  });
}

void CStatistics::KendallsTauMatrix(const Rows& rows, Rows& matrix) const {
  // The diagonal is computed like any other entry, so a constant row has 0 there, unlike in
  // CorrelationMatrix.
  FillSymmetric(rows.size(), matrix, [&](std::size_t i, std::size_t j) {
    double tau;
    KendallsTau(rows[i], rows[j], tau);
    return tau;
  });
}

void CStatistics::CalculateCentroidAndDistances(const Rows& points, std::vector<double>& centroid,
                                                double& meanDistance, double& maxDistance,
                                                double& minDistance) const {
  // Callers take what lies at the largest distance or beyond for an outlier, which the centre of
  // equal points is not.
  constexpr double kAboveZero = 0x0.3ffffffffffffp-1022;
  centroid.clear();
  meanDistance = minDistance = 0.0;
  maxDistance = kAboveZero;
  const auto differs = [&](const auto& point) { return point.size() != points[0].size(); };
  if (points.empty() || std::ranges::any_of(points, differs)) return;

  std::vector<double> sds, squares;
  AverageAndStdDevWithTranspose(points, centroid, sds);
  // A single point is its own centroid, and the distances keep their starting values.
  if (points.size() < 2) return;
  // Set only now that at least one pair is certain to replace it.
  minDistance = CStatisticalFunctions::kInfinity;
  for (std::size_t i = 0; i < points.size(); ++i) {
    for (std::size_t j = i + 1; j < points.size(); ++j) {
      CalculateDistanceSquareDimWise(points[i], points[j], squares);
      // Adding up the whole vector is right only because all points have the same length: squares
      // never shrinks, and shorter points would leave old entries at its end.
      const double distance = std::sqrt(std::accumulate(squares.begin(), squares.end(), 0.0));
      maxDistance = std::max(maxDistance, distance);
      minDistance = std::min(minDistance, distance);
      meanDistance += distance;
    }
  }
  // The divisor is the number of pairs, 6 for 4 points.
  meanDistance /= 0.5 * points.size() * (points.size() - 1.0);
}

void CStatistics::CalculateDistanceSquareDimWise(const std::vector<double>& a,
                                                 const std::vector<double>& b,
                                                 std::vector<double>& squares) const {
  const std::size_t n = std::min(a.size(), b.size());
  // The vector grows when needed but never shrinks, which lets a caller reuse it in a loop.
  // Entries past n keep their old values.
  if (squares.size() < n) squares.resize(n);
  for (std::size_t i = 0; i < n; ++i) squares[i] = (a[i] - b[i]) * (a[i] - b[i]);
}

void CStatistics::MiniPCA(const std::vector<double>& x, const std::vector<double>& y,
                          std::pair<double, double>& mean, std::pair<double, double>& axis1,
                          std::pair<double, double>& axis2, double& ellipseFactor,
                          double confidence) const {
  const double n = x.size();
  // The negated test refuses a NaN confidence too.
  if (x.size() != y.size() || !(confidence > 0.0 && confidence < 1.0)) return;
  double varianceX, varianceY, covariance;
  Variance(x, mean.first, varianceX);
  Variance(y, mean.second, varianceY);
  Covariance(x, y, mean.first, mean.second, covariance);

  // The eigenvalues are centre + radius and centre - radius.
  const double centre = 0.5 * (varianceX + varianceY);
  const double half = 0.5 * (varianceX - varianceY);
  const double radius = std::hypot(half, covariance);
  // Of the two forms of the first eigenvector, the one that does not cancel.
  double cosine = half >= 0.0 ? radius + half : std::abs(covariance);
  // Both forms add terms of equal sign. With half = 3 and covariance = 4 the radius is 5 and the
  // vector (8, 4); with half = -3 it is (4, 8). The cosine is never negative, and the sine takes
  // the sign of the covariance.
  double sine = half >= 0.0 ? covariance : std::copysign(radius - half, covariance);
  const double length = std::hypot(cosine, sine);
  // The length is 0 when the variances are equal and the covariance is 0. No direction stands out
  // then, so the x axis is taken.
  cosine = length > 0.0 ? cosine / length : 1.0;
  sine = length > 0.0 ? sine / length : 0.0;
  const double sd1 = std::sqrt(centre + radius);
  // For points on a line the smaller eigenvalue is 0, and rounding may push it just below, where
  // the root would be NaN.
  const double sd2 = std::sqrt(std::max(centre - radius, 0.0));
  axis1 = {sd1 * cosine, sd1 * sine};
  // Perpendicular to axis1, with the sign chosen so that its x is not negative either.
  axis2 = {sd2 * std::abs(sine), sine > 0.0 ? -sd2 * cosine : sd2 * cosine};

  ellipseFactor = 0.0;
  // The second degrees of freedom, n - 2, must be positive. The mean and the axes are already set
  // at this point.
  if (n < 3.0) return;
  auto status = CQTXError::QTX_OK;
  // For 10 points the quantile is multiplied by 2 * 9 / 8 = 2.25.
  ellipseFactor = CStatisticalFunctions::QuantileFDistribution(status, 1.0 - confidence, 2.0,
                                                               n - 2.0, false, false) *
                  2.0 * (n - 1.0) / (n - 2.0);
}

void CStatistics::MiniROC(const std::vector<double>& scores,
                          const std::vector<unsigned int>& labels, std::vector<Coord_t>& curve,
                          double& area) const {
  curve.clear();
  area = 0.0;
  std::vector<std::pair<double, unsigned int>> samples;
  const double positives = labels.size() - std::ranges::count(labels, 0u);
  const double negatives = labels.size() - positives;
  // Both counts are divisors below, so a missing class has to end the function here.
  if (positives == 0.0 || negatives == 0.0 ||
      CRanking<unsigned int, double>::SortIndexByValueWithPairs(
          labels, scores, samples, scores.size(), 0, false) != CQTXError::QTX_OK) {
    return;
  }
  double found = 0.0;  // positives above the threshold
  double wrong = 0.0;  // negatives above it
  curve.push_back({0.0, 0.0});
  // A sample counts as above the threshold from its turn on, so the walk relies on the order
  // running from the highest score down.
  for (const auto& [score, label] : samples) {
    (label != 0 ? found : wrong) += 1.0;
    const Coord_t point = {found / positives, wrong / negatives};
    // Each sample moves the curve either right or up, so only labelled ones add a strip, as high
    // as the share of the others already passed. If all labelled samples come first, the area is 0
    // and is mirrored to 1 below.
    area += (point.x - curve.back().x) * point.y;
    curve.push_back(point);
  }
  curve.push_back({1.0, 1.0});
  if (area < 0.5) {
    area = 1.0 - area;
    for (Coord_t& point : curve) std::swap(point.x, point.y);
  }
}

void CStatistics::FindGroupsOfCorrelatedColumns(const Rows& matrix, const double& threshold,
                                                std::vector<std::set<unsigned int>>& groups) const {
  groups.clear();
  const std::size_t size = matrix.size();
  if (std::ranges::any_of(matrix, [&](const auto& row) { return row.size() != size; })) return;
  std::vector<bool> isTaken(size, false);
  for (std::size_t first = 0; first < size; ++first) {
    if (isTaken[first]) continue;
    isTaken[first] = true;
    std::vector<std::size_t> group = {first};
    // The group grows while it is walked, so it is indexed; push_back could invalidate iterators.
    // With links 0-1 and 1-2 only, starting at 0 still collects all three.
    for (std::size_t i = 0; i < group.size(); ++i) {
      for (std::size_t j = 0; j < size; ++j) {
        // The negated comparison keeps a NaN from connecting anything. Marking an index as soon as
        // it is added keeps it out of every other group.
        if (isTaken[j] || !(std::abs(matrix[group[i]][j]) >= threshold)) continue;
        isTaken[j] = true;
        group.push_back(j);
      }
    }
    if (group.size() > 1) groups.emplace_back(group.begin(), group.end());
  }
}

void CStatistics::FindOverlappingGroups(const std::vector<std::set<unsigned int>>& groupsA,
                                        const std::vector<std::set<unsigned int>>& groupsB,
                                        std::vector<std::set<unsigned int>>& overlaps) const {
  for (const auto& a : groupsA) {
    for (const auto& b : groupsB) {
      std::set<unsigned int> shared;
      // The intersection needs both inputs in ascending order, which std::set provides.
      std::ranges::set_intersection(a, b, std::inserter(shared, shared.end()));
      // overlaps must be neither of the inputs, since appending could invalidate the loops over
      // them. The same indices shared by several pairs of groups are added each time.
      if (shared.size() > 1) overlaps.push_back(std::move(shared));
    }
  }
}

double CStatistics::QuantileNormalDistribution(double p, bool twoSided) const {
  auto status = CQTXError::QTX_OK;
  // The function is given the area beyond z. For p = 0.95 that is 0.05 and z is about 1.645;
  // two-sided, 0.025 remains at each end and z is about 1.96.
  return CStatisticalFunctions::QuantileNormalDistribution(
      status, twoSided ? 0.5 * (1.0 - p) : 1.0 - p, 0.0, 1.0, false, false);
}

}  // namespace ZELM::QTX
