#pragma once

#include <set>
#include <span>
#include <utility>
#include <vector>

namespace ZELM::QTX {

// Descriptive statistics of samples. The object holds nothing; any instance serves any thread.
//
// Variances and covariances are those of a sample, divided by n - 1, and 0 for fewer than two
// values. A data set is a vector of rows or of pointers to rows. Data that a function cannot use,
// such as no rows at all or rows of unequal length where columns are asked for, give empty results.
class CStatistics {
 public:
  using Rows = std::vector<std::vector<double>>;
  using RowPointers = std::span<const std::vector<double>* const>;
  static std::vector<const std::vector<double>*> PointersTo(const Rows& rows);

  // One sample.
  void Variance(const std::vector<double>& x, double& mean, double& variance) const;
  void Variance(const std::vector<double>& x, double& variance) const;
  void StdDev(const std::vector<double>& x, double& sd) const;
  void AverageAndStdDev(const std::vector<double>& x, double& mean, double& sd) const;
  // False when the lengths differ or the weights add up to 0.
  bool WeightedVariance(const std::vector<double>& values, const std::vector<double>& weights,
                        double& mean, double& variance) const;

  // Each row as a sample; a null pointer counts as an empty one.
  void StdDev(const Rows& rows, std::vector<double>& sds) const;
  void StdDev(RowPointers rows, std::vector<double>& sds) const;
  void AverageAndStdDev(const Rows& rows, std::vector<double>& means,
                        std::vector<double>& sds) const;
  void AverageAndStdDev(RowPointers rows, std::vector<double>& means,
                        std::vector<double>& sds) const;

  // Each column as a sample; the first row gives their number.
  void AverageAndStdDevWithTranspose(const Rows& rows, std::vector<double>& means,
                                     std::vector<double>& sds) const;
  void AverageAndStdDevWithTranspose(RowPointers rows, std::vector<double>& means,
                                     std::vector<double>& sds) const;
  // Gives every column mean 0 and standard deviation 1. Constant columns become 0.
  void StandardizeData(Rows& rows, std::vector<double>& means, std::vector<double>& sds) const;
  // Does the same to a further row.
  void StandardizeVector(const std::vector<double>& means, const std::vector<double>& sds,
                         std::vector<double>& data) const;

  // Two samples, as far as the shorter one goes; their means are those of all their values.
  void Covariance(const std::vector<double>& x, const std::vector<double>& y, const double& meanX,
                  const double& meanY, double& covariance) const;
  void Covariance(const std::vector<double>& x, const std::vector<double>& y,
                  double& covariance) const;
  // Pearson's r, and Kendall's tau-b. Both are 0 when a sample is constant.
  void Correlation(const std::vector<double>& x, const std::vector<double>& y, double& r,
                   double& sdX, double& sdY) const;
  void Correlation(const std::vector<double>& x, const std::vector<double>& y, double& r) const;
  void KendallsTau(const std::vector<double>& x, const std::vector<double>& y, double& tau) const;

  // The same for all pairs of rows.
  void CorrelationMatrix(const Rows& rows, Rows& matrix) const;
  void CovarianceMatrix(const Rows& rows, Rows& matrix) const;
  void KendallsTauMatrix(const Rows& rows, Rows& matrix) const;

  // The centre of a set of points and the distances of all their pairs; 0 for a single point, but
  // the largest distance is always positive.
  void CalculateCentroidAndDistances(const Rows& points, std::vector<double>& centroid,
                                     double& meanDistance, double& maxDistance,
                                     double& minDistance) const;
  // The squared differences of the coordinates, over the first entries of the result.
  void CalculateDistanceSquareDimWise(const std::vector<double>& a, const std::vector<double>& b,
                                      std::vector<double>& squares) const;

  // Principal components of two variables: the axes, longest first, each one standard deviation
  // long, and the factor by which Hotelling's T² stretches their ellipse so that it covers the
  // wanted confidence (0 for fewer than 3 points). Unequal lengths and a confidence outside (0, 1)
  // change nothing.
  void MiniPCA(const std::vector<double>& x, const std::vector<double>& y,
               std::pair<double, double>& mean, std::pair<double, double>& axis1,
               std::pair<double, double>& axis2, double& ellipseFactor, double confidence) const;

  // Receiver operating characteristic: how well a threshold on the scores separates samples with a
  // label from those with label 0. x is the fraction of the labelled samples above the threshold, y
  // that of the others. A curve below the diagonal is mirrored, x and y exchanged, so that the area
  // under it is at least one half. Empty, with area 0, unless both classes are present.
  struct Coord_t {
    double x = 0.0;
    double y = 0.0;
  };
  void MiniROC(const std::vector<double>& scores, const std::vector<unsigned int>& labels,
               std::vector<Coord_t>& curve, double& area) const;

  // The connected groups of at least two indices, where a value of the square matrix of at least
  // the threshold, whatever its sign, connects its row and its column.
  void FindGroupsOfCorrelatedColumns(const Rows& matrix, const double& threshold,
                                     std::vector<std::set<unsigned int>>& groups) const;
  // Appends what a group of A and a group of B share, if that is more than one index.
  void FindOverlappingGroups(const std::vector<std::set<unsigned int>>& groupsA,
                             const std::vector<std::set<unsigned int>>& groupsB,
                             std::vector<std::set<unsigned int>>& overlaps) const;

  // The z below which a standard normal value lies with probability p, or its absolute value.
  double QuantileNormalDistribution(double p, bool twoSided) const;
};

}  // namespace ZELM::QTX
