/*
 * Scales feature vectors by one of three methods or leaves them as they are. NormalizeTrainingData
 * fits two constants per feature over the rows of all classes, stores them in the model and then
 * applies Normalize to each class. Later rows go through the same Normalize and so are scaled by
 * the constants of the training. Scaling a vector to its own range needs no constants.
 */
#include "qtx/classification/preparation/internal/Normalization.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

namespace ZELM::QTX::internal {
namespace {

using Methods = CClassificationPrepParameter;
using Values = std::vector<double>;

constexpr double kLargest = std::numeric_limits<double>::max();
constexpr double kLeastSpread = 1e-50;  // of a feature; with less it is only shifted
constexpr double kRounding = 1e-12;     // relative to values that should be the same

// The first vector tells how many features there are.
std::size_t CountFeatures(const FeatureData& data) {
  return data.empty() || data[0].empty() ? 0 : data[0][0].size();
}

// Calls visit(feature, value) for the first `count` features of every vector.
template <class Visit>
void ForEachValue(const FeatureData& data, std::size_t count, Visit visit) {
  for (const Values& row : data | std::views::join) {
    // A shorter row adds nothing to the features it lacks, and values beyond the count are
    // skipped.
    for (std::size_t f = 0; f < std::min(count, row.size()); ++f) visit(f, row[f]);
  }
}

void DetermineMinMax(const FeatureData& data, Values& minimum, Values& maximum) {
  minimum.assign(CountFeatures(data), kLargest);
  maximum.assign(minimum.size(), -kLargest);
  ForEachValue(data, minimum.size(), [&](std::size_t f, double value) {
    // The running value comes first so that a NaN, which compares as false, leaves it unchanged.
    minimum[f] = std::min(minimum[f], value);
    maximum[f] = std::max(maximum[f], value);
  });
}

void DetermineAverageStdDev(const FeatureData& data, Values& average, Values& deviation) {
  const auto count = static_cast<double>(std::ranges::distance(data | std::views::join));
  average.assign(CountFeatures(data), 0.0);
  ForEachValue(data, average.size(), [&](std::size_t f, double value) { average[f] += value; });
  for (double& sum : average) sum /= count;

  deviation.assign(average.size(), 0.0);
  // A single row has no spread, and count - 1 would divide by 0.
  if (count < 2) return;
  ForEachValue(data, average.size(), [&](std::size_t f, double value) {
    deviation[f] += (value - average[f]) * (value - average[f]);
  });
  for (std::size_t f = 0; f < deviation.size(); ++f) {
    deviation[f] = std::sqrt(deviation[f] / (count - 1.0));
    // The average of equal values can be off in the last digits, and the tiny deviation left by
    // this would blow up the feature as a divisor. The values 0, 2 and 4 give sqrt(8 / 2) = 2 and
    // keep it.
    if (deviation[f] < kRounding * std::abs(average[f])) deviation[f] = 0.0;
  }
}

void NormalizeZeroOneSpectrum(Values& row) {
  double minimum = kLargest, maximum = -kLargest;
  for (const double value : row) {
    minimum = std::min(minimum, value);
    maximum = std::max(maximum, value);
  }
  const double rounding = kRounding * std::max(std::abs(minimum), std::abs(maximum));
  // A row that is constant but for rounding is only shifted, since 1 / range would stretch the
  // rounding error to the full 0 to 1.
  const double scale = maximum - minimum > rounding ? 1.0 / (maximum - minimum) : 1.0;
  for (double& value : row) value = (value - minimum) * scale;
}

void NormalizeZeroOnePeak(const Values& minimum, const Values& maximum, Values& row) {
  for (std::size_t f = 0; f < std::min({row.size(), minimum.size(), maximum.size()}); ++f) {
    const double range = maximum[f] - minimum[f];
    // New values are not clipped: with a training range of 0 to 4, an 8 becomes 2.
    row[f] = (row[f] - minimum[f]) * (std::abs(range) > kLeastSpread ? 1.0 / range : 1.0);
  }
}

void NormalizeAutoScaling(const Values& average, const Values& deviation, Values& row) {
  for (std::size_t f = 0; f < std::min({row.size(), average.size(), deviation.size()}); ++f) {
    row[f] = (row[f] - average[f]) / (std::abs(deviation[f]) > kLeastSpread ? deviation[f] : 1.0);
  }
}

}  // namespace

void Normalize(const CClassificationModelPrep& model, FeatureRows& rows) {
  for (Values& row : rows) {
    switch (model.Get_Normalization()) {
      case Methods::ZERO_ONE_SPECTRUM:
        NormalizeZeroOneSpectrum(row);
        break;
      case Methods::ZERO_ONE_PEAK:
        NormalizeZeroOnePeak(model.Get_MinimumVector(), model.Get_MaximumVector(), row);
        break;
      case Methods::AUTO_SCALING:
        NormalizeAutoScaling(model.Get_AverageVector(), model.Get_StdDevVector(), row);
        break;
      default:
        return;
    }
  }
}

void NormalizeTrainingData(Methods::NORMALIZATION_METHOD method, FeatureData& data,
                           CClassificationModelPrep& model, IProgressEvent& progress) {
  Values first, second;
  if (method == Methods::ZERO_ONE_PEAK) {
    DetermineMinMax(data, first, second);
  } else if (method == Methods::AUTO_SCALING) {
    DetermineAverageStdDev(data, first, second);
  } else if (method != Methods::ZERO_ONE_SPECTRUM) {
    model.Set_Normalization({}, {}, Methods::NO_NORMALIZATION);
    return;
  }
  // Has to come before the loop, as Normalize reads the method and the constants from the model.
  model.Set_Normalization(first, second, method);
  if (!first.empty()) progress.Set_ProgressValue(0.0);  // the constants are found
  for (std::size_t c = 0; c < data.size(); ++c) {
    Normalize(model, data[c]);
    // Adding 1.0 makes this a division of doubles; two classes report 0.5 and 1.
    progress.Set_ProgressValue((c + 1.0) / data.size());
  }
}

}  // namespace ZELM::QTX::internal
