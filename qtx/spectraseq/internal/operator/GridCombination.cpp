/*
 * Sums spectra row by row on a mass grid that grows with them. Add first makes the grid and the
 * columns cover the spectrum, then gives its points to the nearest grid points, with or without
 * moving centroids, or interpolates between them. Row i of each column belongs to point i of the
 * grid, so points put in front shift all rows. Result averages a copy and delivers it with the
 * calibrator of the grid.
 */
#include "qtx/spectraseq/internal/operator/GridCombination.h"

#include "qtx/spectraseq/internal/Resampling.h"

namespace ZELM::QTX::internal {
namespace {

// Where only scattered ions are left, no two of them tell how far apart the points of a spectrum
// lie, but its calibrator does.
std::vector<AxisGap> GapsOf(const CheckedSpectrum& spectrum, std::span<const double> grid) {
  std::vector<AxisGap> gaps = FindGaps(spectrum.x, PositionCursor(grid));
  if (gaps.empty() || spectrum.calibrator == nullptr) return gaps;
  const CCalibrator axis = *spectrum.calibrator;  // remembers failed conversions
  axis.ClearCalibrationError();
  // Here the distances between neighbours are measured in indices of the spectrum's own
  // calibrator, not in points of the grid.
  std::vector<AxisGap> ofAxis =
      IntervalsOver(kLeastGap, spectrum.x, [&](double mass) { return axis.MassToDIndex(mass); });
  return axis.GetCalibrationError() == CQTXError::QTX_OK ? ofAxis : gaps;
}

}  // namespace

// The offset is estimated once, from the first spectrum, and used for all later ones. The grid
// stays empty until the first Add.
GridCombination::GridCombination(const OperatorSettings& settings, const CheckedSpectrum& first,
                                 SpectrumMode mode)
    : m_grid(settings, first.x),
      m_points(first.data.size()),
      m_meanMassOffset(mode == OperatorSettings::CENTROIDS_ON_GRID
                           ? EstimateMeanMassOffset(first.x, first.y)
                           : 0.0) {}

void GridCombination::Add(const CheckedSpectrum& spectrum, SpectrumMode mode,
                          AlgorithmMode algorithm) {
  // This comes before the test of the algorithm, so a run that accumulates nothing still has the
  // masses of its grid, with zeros in the other columns.
  Cover(spectrum);
  if (!Accumulates(algorithm)) return;
  if (mode == OperatorSettings::NEAREST_ON_GRID) {
    AddToNearest(spectrum);
  } else if (mode == OperatorSettings::CENTROIDS_ON_GRID) {
    AddCentroids(spectrum);
  } else if (mode == OperatorSettings::INTERPOLATED_ON_GRID) {
    m_grid.Carries(spectrum) ? AddPointByPoint(spectrum) : AddInterpolated(spectrum);
  }
  // A sum reports a scaling of 1 at each point, so what the calls above have gathered there is
  // overwritten after every spectrum.
  if (algorithm == OperatorSettings::SUM) std::ranges::fill(m_points.scalings, 1.0);
}

void GridCombination::Cover(const CheckedSpectrum& spectrum) {
  m_pointsOfRun += spectrum.x.size();
  const std::size_t inFront = m_grid.Cover({spectrum.x.front(), spectrum.x.back()}, m_pointsOfRun);
  const std::vector<double>& grid = m_grid.Masses();
  // With 5 old rows, 2 new points in front and 3 behind, the old rows become 2 to 6 and only the
  // masses of 0, 1 and 7 to 9 are filled in. Copying the whole grid would undo the centroids that
  // have already moved.
  const std::size_t endOfOld = inFront + m_points.masses.size();
  m_points.ForEach([&](std::vector<double>& column) {
    column.insert(column.begin(), inFront, 0.0);
    column.resize(grid.size());
  });
  std::copy_n(grid.begin(), inFront, m_points.masses.begin());
  std::copy(grid.begin() + endOfOld, grid.end(), m_points.masses.begin() + endOfOld);
}

void GridCombination::AddToNearest(const CheckedSpectrum& spectrum) {
  PositionCursor positionOf(m_grid.Masses());
  for (std::size_t k = 0; k < spectrum.x.size(); ++k) {
    // Several points of a spectrum can meet here. Each adds its scaling as well, so an average of
    // contributions divides by all of them.
    const int point = RoundedIndex(positionOf(spectrum.x[k]));
    m_points.Add(point, spectrum, k);
    m_points.weights[point] += spectrum.y[k];
    m_points.counts[point] += 1.0;
  }
}

void GridCombination::AddCentroids(const CheckedSpectrum& spectrum) {
  PositionCursor positionOf(m_grid.Masses());
  for (std::size_t k = 0; k < spectrum.x.size(); ++k) {
    // The offset only serves to find the row. The centroid below is formed from the measured mass.
    const int point = RoundedIndex(positionOf(spectrum.x[k] - m_meanMassOffset));
    m_points.Add(point, spectrum, k);
    m_points.counts[point] += 1.0;
    double& centroid = m_points.masses[point];
    double& weight = m_points.weights[point];
    // The weight starts at 0, so the first line replaces the grid's mass: 100.05 with intensity
    // 30. Another at 100.09 with 10 moves it to 100.06. If the sum cannot weigh, mass and weight
    // stay, though the line has been added and counted.
    if (const double sum = weight + spectrum.y[k]; CanWeigh(sum, spectrum.y[k])) {
      centroid = (centroid * weight + spectrum.y[k] * spectrum.x[k]) / sum;
      weight = sum;
    }
  }
}

// Needs a spectrum that the grid carries: point i is then row i, and nothing has to be looked up.
void GridCombination::AddPointByPoint(const CheckedSpectrum& spectrum) {
  const auto addTo = [](std::vector<double>& sums, std::span<const double> values, double factor) {
    for (std::size_t i = 0; i < sums.size(); ++i) sums[i] += factor * values[i];
  };
  addTo(m_points.intensities, spectrum.y, spectrum.scaling);
  for (std::size_t d = 0; d < spectrum.data.size(); ++d)
    addTo(m_points.data[d], spectrum.data[d], 1.0);
  for (const double scaling = spectrum.scaling; double& sum : m_points.scalings) sum += scaling;
}

// Outside the spectrum only the grid point nearest to its end gets anything: that end in full. In a
// gap the spectrum falls to zero.
void GridCombination::AddInterpolated(const CheckedSpectrum& spectrum) {
  const std::vector<double>& grid = m_grid.Masses();
  const std::span<const double> x = spectrum.x;
  const std::size_t first = NearestIndex(grid, x.front(), Tie::kUpper);
  // A single mass midway between two grid points rounds up for first and down for last. The
  // maximum keeps that one point from being lost.
  const std::size_t last = std::max<std::size_t>(first, NearestIndex(grid, x.back(), Tie::kLower));
  const std::vector<AxisGap> gaps = GapsOf(spectrum, grid);
  auto gap = gaps.begin();
  PositionCursor positionOf(x);
  for (std::size_t i = first; i <= last; ++i) {
    const double position = positionOf(grid[i]);
    const std::size_t below = position;
    double shareOfAbove = position - below, shareOfBelow = 1.0 - shareOfAbove;
    while (gap != gaps.end() && gap->next <= below) ++gap;
    if (gap != gaps.end() && gap->next == below + 1) {
      // Each side of a gap falls to zero over one spacing. Between points at 100 and 110 with a
      // spacing of 1, the grid point 100.25 gets 0.75 of the lower one, and 105 gets nothing.
      const auto shareAt = [&](double distance) {
        return std::clamp(1.0 - distance / gap->spacing, 0.0, 1.0);
      };
      shareOfBelow = shareAt(grid[i] - x[below]);
      shareOfAbove = shareAt(x[below + 1] - grid[i]);
      // Adds the rest of the scaling, 0.25 at 100.25, so that a gap counts as a measured zero in
      // an average and not as absent data.
      m_points.scalings[i] += (1.0 - shareOfBelow - shareOfAbove) * spectrum.scaling;
    }
    m_points.Add(i, spectrum, below, shareOfBelow);
    // At the last point of the spectrum the share above is 0, and there is no point below + 1 to
    // read.
    if (shareOfAbove > 0.0) m_points.Add(i, spectrum, below + 1, shareOfAbove);
    m_points.counts[i] += 1.0;
    m_points.weights[i] = m_points.intensities[i];
  }
}

CSpectraSeqFilterResult GridCombination::Result(AlgorithmMode algorithm, double allScalings) const {
  return m_points.Average(algorithm, allScalings).Deliver(m_grid.Calibrator());
}

}  // namespace ZELM::QTX::internal
