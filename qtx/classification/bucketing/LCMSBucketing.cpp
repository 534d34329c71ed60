/*
 * Sums the peaks of a run into a grid with a row for each time interval and a column for each mass
 * interval. Initialize lays out both axes, builds an empty grid and writes the values it settled
 * on back to the parameters; DoBucketing then loads the spectra within the time bounds, and
 * Collect adds each to the grid. The lookup of indices and the normalization rest on the axes and
 * the grid of the last run, so they come after DoBucketing. Normalizing changes a copy and leaves
 * the stored grid as it is.
 */
#include "qtx/classification/bucketing/LCMSBucketing.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/internal/Numbers.h"

// The kernel spreads a peak evenly over a rectangle, and each bucket gets what lies over it. That
// is a share in mass times a share in time, and the latter is the same for a whole spectrum. So the
// peaks of a column are summed first, and enter its rows together.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Grid = LCMSBucketingResult::Grid;

// A NaN in either bound fails the comparisons and is refused as well.
bool AreBounds(double lowest, double highest) {
  return 0.0 <= lowest && lowest < highest && std::isfinite(highest);
}

// The masses that are excluded at one time, asked for in ascending order.
class ExcludedMasses {
 public:
  // Keeps the ranges of those cells that cover the time, both ends included. Cells with reversed
  // bounds are skipped.
  ExcludedMasses(const std::vector<tExclusionCell>& cells, double time) {
    for (const tExclusionCell& cell : cells) {
      if (cell.GetMinTime() <= time && time <= cell.GetMaxTime() &&
          cell.GetMinMass() <= cell.GetMaxMass()) {
        m_ranges.emplace_back(cell.GetMinMass(), cell.GetMaxMass());
      }
    }
    std::ranges::sort(m_ranges);
  }

  // Ranges that end before the mass are passed for good, which is why masses must not descend. Of
  // the rest, the first has the smallest lower bound, so if it does not hold the mass, no later
  // one does.
  bool Contains(double mass) {
    while (m_next < m_ranges.size() && m_ranges[m_next].second < mass) ++m_next;
    return m_next < m_ranges.size() && m_ranges[m_next].first <= mass;
  }

 private:
  std::vector<std::pair<double, double>> m_ranges;
  std::size_t m_next = 0;
};

// What kernels around values in one interval leave to it and to its two neighbours. They are no
// wider than an interval, and so each reaches only the nearer neighbour.
struct Spread {
  // The distances from the edges are in widths of the kernel.
  void Add(double amount, double fromLower, double fromUpper) {
    // The kernel reaches half its width to either side. A value 0.2 widths above the lower edge
    // leaves 0.5 - 0.2 = 0.3 to the interval below and keeps 0.7; from 0.5 widths on it keeps
    // everything.
    const double share = std::clamp(0.5 - std::min(fromLower, fromUpper), 0.0, 1.0);
    (fromLower < fromUpper ? below : above) += share * amount;
    own += (1.0 - share) * amount;
  }

  // Calls visit(index, amount) for the interval and for those neighbours that exist.
  template <class Visit>
  void Around(std::size_t index, std::size_t intervals, Visit visit) const {
    // What reaches past the first or last interval is lost and not folded back.
    visit(index, own);
    if (below > 0.0 && index > 0) visit(index - 1, below);
    if (above > 0.0 && index + 1 < intervals) visit(index + 1, above);
  }

  double below = 0.0, own = 0.0, above = 0.0;
};

// Zero means that there is nothing to divide by, and the caller then leaves the grid as it is.
double DivisorOf(const Grid& grid, const LCMSBucketing::tNormParameters& normalization) {
  double divisor = 0.0;
  switch (normalization.type) {
    case LCMSBucketing::BY_MAXIMUM:
      for (const double value : grid | std::views::join) divisor = std::max(divisor, value);
      break;
    case LCMSBucketing::BY_SUM:
      for (const double value : grid | std::views::join) divisor += value;
      break;
    case LCMSBucketing::BY_BUCKET_INDICES:
    case LCMSBucketing::BY_BUCKET_AT:
      // The test of the row comes first, so that grid[0] is not touched in an empty grid.
      if (normalization.timeIndex < grid.size() && normalization.massIndex < grid[0].size()) {
        divisor = grid[normalization.timeIndex][normalization.massIndex];
      }
  }
  return divisor;
}

}  // namespace

// Needs an axis with at least one bucket. With a start of 100, a step of 50 and four buckets, 175
// gives 1.5 and so bucket 1, while the upper bound of 300 would give 4 and is put into bucket 3.
// Values before the start, possible on the pivot scale, go to bucket 0.
unsigned int LCMSBucketing::Axis::IndexOf(double value) const {
  constexpr double kAtTheBound = 1e-9;
  const double last = count - 1.0;
  const double index = highest - value <= kAtTheBound ? last : (value - start) / step;
  return static_cast<unsigned int>(std::clamp(index, 0.0, last));
}

LCMSBucketing::Axis LCMSBucketing::LayOutTimes() const {
  const auto& grid = m_parameters.m_grid;
  if (!AreBounds(grid.minimalTime, grid.maximalTime)) return {};
  const double range = grid.maximalTime - grid.minimalTime;
  Axis axis = {.lowest = grid.minimalTime, .highest = grid.maximalTime, .start = grid.minimalTime};
  // A given interval size takes precedence over a number of intervals. A range of 10 with a size
  // of 3 gives four rows, the last of which reaches beyond the upper bound.
  if (grid.timeIntervalSize > 0.0) {
    axis.step = std::min(grid.timeIntervalSize, range);
    axis.count = std::trunc(range / axis.step);
    if (axis.count * axis.step < range) ++axis.count;
  } else {
    // With zero intervals the count stays zero, and Initialize refuses the layout.
    axis.count = grid.timeIntervals;
    axis.step = range / axis.count;
  }
  return axis;
}

LCMSBucketing::Axis LCMSBucketing::LayOutMasses() const {
  const auto& grid = m_parameters.m_grid;
  const double width = grid.massIntervalWidth * grid.massScaling;
  if (!AreBounds(grid.minimalMass, grid.maximalMass) || !(width > 0.0)) return {};
  const double range = grid.maximalMass - grid.minimalMass;
  Axis axis = {.lowest = grid.minimalMass, .highest = grid.maximalMass, .start = grid.minimalMass};
  // The second condition knows a width that an earlier run has cut.
  axis.step = width > range || grid.massIntervalWidth == range / grid.massScaling ? range : width;
  if (grid.massScale == LCMSBucketingParameters::PIVOT_SCALE) {
    // Buckets are centred on multiples of the step. With a step of 1, lowest masses of 100.2 and
    // 100.7 both give a start of 100.5, once above the bound and once below it.
    axis.start = (std::trunc(axis.lowest / axis.step) + 1.0) * axis.step - axis.step / 2.0;
  } else if (grid.massScale != LCMSBucketingParameters::SIMPLE_SCALE) {
    return {};
  }
  axis.count = std::trunc((axis.highest - axis.start) / axis.step);
  // A remainder gets a bucket of its own only if at least one whole bucket fits; otherwise the
  // count stays below one and the layout is refused.
  if (axis.count >= 1.0 && axis.start + axis.count * axis.step < axis.highest) ++axis.count;
  return axis;
}

// Writes the layout in use back to the parameters and excludes the parts of the outer columns that
// lie beyond the mass bounds. Collect reads the kernel widths and the cells from there, so this
// has to come before it.
void LCMSBucketing::StoreLayout() {
  auto& grid = m_parameters.m_grid;
  grid.timeIntervals = static_cast<unsigned int>(m_rows.count);
  grid.timeIntervalSize = m_rows.step;
  grid.massIntervals = static_cast<unsigned int>(m_columns.count);
  if (grid.massIntervalWidth * grid.massScaling > m_columns.step) {
    grid.massIntervalWidth = m_columns.step / grid.massScaling;
  }
  // A kernel width that is zero, negative, NaN or wider than a bucket becomes that of the bucket.
  // Spread relies on this, as it serves only the nearer neighbour.
  const auto limit = [](double& width, double ofBucket) {
    if (!(0.0 < width && width <= ofBucket)) width = ofBucket;
  };
  limit(grid.kernelMassWidth, m_columns.step);
  limit(grid.kernelTimeWidth, m_rows.step);

  std::vector<tExclusionCell>& cells = m_parameters.m_cells;
  const double end = m_columns.start + m_columns.count * m_columns.step;
  // With a start of 100.5 and a lowest mass of 100.7, the cell covers 100.5 to 100.7 for the whole
  // range of times.
  if (m_columns.start < m_columns.lowest) {
    cells.emplace_back(m_columns.start, m_columns.lowest, m_rows.lowest, m_rows.highest);
  }
  if (end > m_columns.highest) {
    cells.emplace_back(m_columns.highest, end, m_rows.lowest, m_rows.highest);
  }
  std::ranges::stable_sort(cells, AscendingNaNLast(),
                           [](const tExclusionCell& cell) { return cell.GetMinTime(); });
}

// The old result and axes are cleared first, and the new axes are stored only once they have
// passed, so a refused layout leaves nothing of an earlier run.
bool LCMSBucketing::Initialize() {
  constexpr double kMostBuckets = 1e8;
  m_result = LCMSBucketingResult();
  m_rows = m_columns = {};
  const Axis rows = LayOutTimes(), columns = LayOutMasses();
  // The conditions are stated positively, so that a NaN fails them too. The limit on the buckets
  // is checked before memory is taken for the grid.
  if (!(rows.count >= 1.0 && rows.step > 0.0 && columns.count >= 1.0 &&
        rows.count * columns.count <= kMostBuckets)) {
    return false;
  }

  const auto edgesOf = [](const Axis& axis) {
    std::vector<double> edges(static_cast<std::size_t>(axis.count));
    // Each lower edge is computed from the start, so that rounding errors do not add up along the
    // axis.
    for (std::size_t i = 0; i < edges.size(); ++i) edges[i] = axis.start + i * axis.step;
    return edges;
  };
  m_result.m_times = edgesOf(rows);
  m_result.m_masses = edgesOf(columns);
  m_result.m_grid.assign(m_result.m_times.size(), std::vector<double>(m_result.m_masses.size()));
  m_rows = rows;
  m_columns = columns;
  StoreLayout();
  return true;
}

// A spectrum that cannot be loaded is skipped and the others are still collected. The first error
// is returned at the end, so the grid may hold data even when the code is not QTX_OK.
CQTXError::ERRORCODES LCMSBucketing::DoBucketing(IProgressEvent* progress) {
  if (!Initialize()) return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  const ISpectraSeqAccess* run = m_parameters.m_run;
  if (run == nullptr) return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  std::vector<double> times;
  ERRORCODES firstError = run->Load_tValues(times);
  if (firstError != CQTXError::QTX_OK) return firstError;
  LongOperation(progress, nullptr).Report(0.0);

  LoadedSpectrum spectrum;
  for (unsigned int i = 0; i < times.size(); ++i) {
    // Spectra outside the time bounds are not loaded, and so cannot cause an error.
    if (!m_rows.Admits(times[i])) continue;
    const ERRORCODES error = spectrum.Load(*run, i);
    if (error == CQTXError::QTX_OK) Collect(times[i], spectrum.x, spectrum.y);
    if (firstError == CQTXError::QTX_OK) firstError = error;
  }
  return firstError;
}

// Adds one spectrum to the grid. The masses must ascend for the excluded ranges to be found; this
// order also lets each column be written once.
void LCMSBucketing::Collect(double time, const std::vector<double>& masses,
                            const std::vector<double>& intensities) {
  const auto settings = m_parameters.m_grid;
  const Axis columns = m_columns;
  Grid& grid = m_result.m_grid;
  const std::vector<double>& edges = m_result.m_masses;
  const unsigned int row = m_rows.IndexOf(time);
  // Without a kernel the row gets everything. With one, the share starts at zero and Add splits
  // 1.0 between the row and its nearer neighbour.
  Spread inTime = {.own = settings.useKernel ? 0.0 : 1.0};
  if (settings.useKernel) {
    const double inRow = time - m_result.m_times[row];
    inTime.Add(1.0, inRow / settings.kernelTimeWidth,
               (m_rows.step - inRow) / settings.kernelTimeWidth);
  }
  ExcludedMasses excluded(m_parameters.m_cells, time);

  // The peaks of a column enter the grid together.
  unsigned int column = 0;
  Spread inMass;
  // Each bucket gets its share in time times the amount in mass: shares of 0.7 and 0.3 turn an
  // amount of 10 into 7 and 3. The sums are then cleared for the next column.
  const auto leaveColumn = [&] {
    inTime.Around(row, grid.size(), [&](std::size_t r, double share) {
      inMass.Around(column, edges.size(),
                    [&](std::size_t c, double amount) { grid[r][c] += share * amount; });
    });
    inMass = {};
  };
  const double kernelsPerMass = 1.0 / settings.kernelMassWidth;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    const double mass = masses[i], intensity = intensities[i];
    // The negated comparison drops NaN along with zero and negative intensities.
    if (!(intensity > 0.0) || !columns.Admits(mass) || excluded.Contains(mass)) continue;
    if (const unsigned int next = columns.IndexOf(mass); next != column) {
      leaveColumn();
      column = next;
    }
    if (settings.useKernel) {
      const double lowerEdge = edges[column];
      inMass.Add(intensity, (mass - lowerEdge) * kernelsPerMass,
                 (lowerEdge + columns.step - mass) * kernelsPerMass);
    } else {
      inMass.own += intensity;
    }
  }
  // The loop writes a column only when the next one begins, so the last is still pending.
  leaveColumn();
}

// Only the bounds of the axes are checked, not the excluded cells. The indices stay unchanged if
// the point lies outside.
CQTXError::ERRORCODES LCMSBucketing::GetBucketIndices(const double& mass, const double& time,
                                                      unsigned int& massIndex,
                                                      unsigned int& timeIndex) const {
  if (!m_columns.Admits(mass) || !m_rows.Admits(time)) {
    return CQTXError::CCLASSIFICATION_PEAK_EXCLUDED;
  }
  massIndex = m_columns.IndexOf(mass);
  timeIndex = m_rows.IndexOf(time);
  return CQTXError::QTX_OK;
}

// For BY_BUCKET_AT the indices found are also handed back in the normalization. If the point lies
// outside the axes, the result holds the values as they were summed.
CQTXError::ERRORCODES LCMSBucketing::GetNormalizedBucketingResult(
    LCMSBucketingResult& result, tNormParameters& normalization) const {
  result = m_result;
  if (normalization.type == BY_BUCKET_AT) {
    const ERRORCODES error = GetBucketIndices(normalization.mass, normalization.time,
                                              normalization.massIndex, normalization.timeIndex);
    if (error != CQTXError::QTX_OK) return error;
  }
  // A divisor of zero leaves the values as they are. By maximum, values of 2 and 8 become 0.25 and
  // 1.
  if (const double divisor = DivisorOf(result.m_grid, normalization); divisor != 0.0) {
    for (double& value : result.m_grid | std::views::join) value /= divisor;
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
