/*
 * Collects the peaks of single ions from spectra and describes how their areas depend on the mass.
 * AddSpectrum appends each peak with its index and area and keeps running sums; it can be called
 * for several spectra. ComputeAnalysis then turns the indices into masses, sorts the peaks,
 * divides them into buckets and fits lines through the medians, the quantiles and the deviations.
 * Where a slope is not significant, a constant level stands in for the line.
 */
#include "qtx/noise/IonNoiseAnalyzer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Signal = std::vector<double>;
using Peak = std::pair<double, double>;

// The first strict maximum behind a point; when there is none, an index from the last on.
std::int64_t NextMaximum(const Signal& y, std::int64_t from) {
  // Starting one behind the given point keeps y[i - 1] inside the signal.
  std::int64_t i = from + 1;
  while (i + 1 < std::ssize(y) && !(y[i - 1] < y[i] && y[i + 1] < y[i])) ++i;
  return i;
}

struct Line {
  double intercept;
  double slope;
};

struct AreasOverMass {
  void Add(const Peak& peak) {
    masses.push_back(peak.first);
    areas.push_back(peak.second);
  }

  // The sum over one less than their number.
  double Level() const {
    // The divisor is at least 1, so a single area is its own level. Areas of 2, 4 and 6 give 12 /
    // 2 = 6.
    return std::accumulate(areas.begin(), areas.end(), 0.0) /
           std::max(std::ssize(areas) - 1.0, 1.0);
  }

  // The least-squares line, or the level when its slope is not significant.
  Line FitOr(double level) const {
    Line line;
    double t, unused[6];
    const int status = CDistributions().LinearRegressionStatistics(
        masses, areas, line.intercept, line.slope, unused[0], t, unused[1], unused[2], unused[3],
        unused[4], unused[5]);
    if (status != CQTXError::QTX_OK) return {level, 0.0};
    auto code = CQTXError::QTX_OK;
    // The line has two parameters, which leaves two degrees of freedom less than there are points.
    const double leastT =
        CStatisticalFunctions::CumulativeTDistribution(code, 0.95, areas.size() - 2.0, true, false);
    return leastT > t ? Line{level, 0.0} : line;
  }

  Signal masses, areas;
};

}  // namespace

void CIonNoiseAnalyzer::AddSpectrum(const Signal& y) {
  const std::int64_t n = std::ssize(y);
  const std::int64_t left = m_parameters.Get_LeftSteps(), right = m_parameters.Get_RightSteps();
  const auto isValley = [&](std::int64_t i) {
    return i + 1 < n && y[i] < m_parameters.Get_MinCounts() && y[i - 1] > y[i] && y[i] < y[i + 1];
  };
  std::int64_t valley = 0;  // that ended the peak before
  // The search begins behind `left`, so the window never starts before index 1. The bound keeps
  // its right end inside the signal, and the 2 ends the loop when no maximum is left, as the index
  // returned is then the last one or beyond.
  for (std::int64_t top = NextMaximum(y, left); top + std::max<std::int64_t>(right, 2) <= n;) {
    // Must read the old valley before the loop below resets it. Points already added to the peak
    // before are thus not counted again.
    std::int64_t i = std::max(top - left, valley);
    double area = 0.0;
    for (valley = 0; valley == 0 && i < top + right;) {
      // With 2 steps to the left and 3 to the right, a top at 10 sums the points 8 to 12. A valley
      // at 12 stops the sum after 11, and point 12 is left to the next peak.
      area += y[i++];
      if (isValley(i)) valley = i;
    }
    m_peaks.emplace_back(static_cast<double>(top), area);
    m_sumOfAreas += area;
    m_sumOfHeights += y[top];
    m_maxArea = std::max(m_maxArea, area);
    // A valley before the top must not lead back to a maximum that has been passed.
    top = NextMaximum(y, valley > 0 ? std::max(valley, top - 1) : top + right);
  }
}

CSingleIonProperties CIonNoiseAnalyzer::ComputeAnalysis() {
  // Peaks before m_peaksWithMass already hold masses, those behind it still indices. This allows
  // spectra to be added after an analysis, but all must be converted before the sort mixes old and
  // new.
  for (; m_peaksWithMass < m_peaks.size(); ++m_peaksWithMass) {
    double& position = m_peaks[m_peaksWithMass].first;
    position = m_calibrator.IndexToMass(static_cast<int>(position));
  }
  std::ranges::stable_sort(m_peaks, AscendingNaNLast(), &Peak::first);
  const std::size_t count = m_peaks.size();
  // No more buckets than peaks, so none is empty. With 0 the function returns before it divides by
  // their number.
  const std::size_t buckets = std::min<std::size_t>(m_parameters.Get_NumOfBuckets(), count);
  if (buckets == 0) return {};

  AreasOverMass medians, quantiles, residuals;
  auto next = m_peaks.begin();
  for (std::size_t b = 0; b < buckets; ++b) {
    // The first buckets take the remainder: 10 peaks in 3 buckets give 4, 3 and 3.
    const std::size_t size = count / buckets + (b < count % buckets);
    // A copy, as sorting by area must not disturb the order by mass from which the next buckets
    // are cut.
    std::vector<Peak> bucket(next, next + size);
    next += size;
    std::ranges::stable_sort(bucket, AscendingNaNLast(), &Peak::second);
    // For a quantile of 0.5 and 10 peaks the rank is 4, the fifth smallest area. Small buckets can
    // give a negative number, which needs the saturating conversion to an unsigned type.
    const auto rank = SaturatingCast<std::size_t>(m_parameters.Get_QuantilValue() * size - 1.0);
    medians.Add(bucket[size / 2]);
    quantiles.Add(bucket[std::min(rank, size - 1)]);
  }

  // Falls back on the mean area of all peaks, not on the level of the medians.
  const Line mean = medians.FitOr(m_sumOfAreas / static_cast<double>(count));
  for (const auto& [mass, area] : m_peaks) {
    residuals.Add({mass, std::abs(area - (mean.intercept + mean.slope * mass))});
  }
  dump_xydata("ionSpectrumResiduals.dat", residuals.masses, residuals.areas);
  const Line residual = residuals.FitOr(residuals.Level());
  const Line quantile = quantiles.FitOr(quantiles.Level());
  return {mean.intercept,
          mean.slope,
          residual.intercept,
          residual.slope,
          quantile.intercept,
          quantile.slope,
          m_sumOfHeights / m_sumOfAreas,
          m_maxArea};
}

}  // namespace ZELM::QTX
