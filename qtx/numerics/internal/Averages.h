#pragma once

#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// Where the values of a sample lie, and how far they spread around it.

// The arithmetic mean: 0 when there are no values, and exactly the common value when all are equal.
double Mean(std::span<const double> values);

// The value at a level between 0 (the smallest) and 1 (the largest); 0.5 gives the median, of an
// even number of values the lower of the middle two. NaN counts as the largest value, and no values
// give 0. The scratch vector is working memory: callers with many samples save its allocation.
double Quantile(std::span<const double> values, double level, std::vector<double>& scratch);

// The mean distance of the values from a centre; 0 when there are no values.
double MeanAbsoluteDeviation(std::span<const double> values, double centre);

}  // namespace ZELM::QTX::internal
