#include "qtx/spectraseq/internal/operator/LineListCombination.h"

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/operator/MassGrid.h"

// Each line of a spectrum is compared with the nearest line of the list. Within the width it is
// merged: the listed mass moves to the mean of its members, plain or weighted by intensity. Any
// other line becomes a new one.
//
// A mean that moves with every merger could wander along a row of close lines and swallow them all.
// So each listed line remembers its lowest and highest member, and its mass never moves further
// than the width from either. What happens to the line that would push it there depends on the
// mode: a plain mean stays and counts the line, a weighted one turns it away to start a line of its
// own.
//
// The positions of all lines are taken before the first merger, and new lines are inserted after
// the last. So two lines of one spectrum never meet, and a spectrum costs one pass over both lists.

namespace ZELM::QTX::internal {

// The list starts with an empty line, into which the very first one is merged.
LineListCombination::LineListCombination(const OperatorSettings& settings,
                                         const CheckedSpectrum& first, AlgorithmMode algorithm)
    : m_width(WidthOf(settings)),
      m_lines(first.data.size()),
      m_lowest{first.x[0]},
      m_highest{first.x[0]} {
  if (first.calibrator != nullptr)
    m_calibrator = WithAxisOver(*first.calibrator, MassGrid(settings, first.x).FirstEnds());
  m_lines.ForEach([](std::vector<double>& column) { column = {0.0}; });
  m_lines.masses[0] = first.x[0];
  m_lines.counts[0] = Accumulates(algorithm) ? 0.0 : 1.0;
}

void LineListCombination::Add(const CheckedSpectrum& spectrum, SpectrumMode mode,
                              AlgorithmMode algorithm) {
  if (!Accumulates(algorithm)) return;
  FractionalPositions(m_lines.masses, spectrum.x, m_positions);
  m_newLines.clear();
  std::size_t before = 0;
  for (std::size_t k = 0; k < spectrum.x.size(); ++k) {
    const std::size_t nearest = RoundedIndex(m_positions[k]);
    if (TryToMerge(nearest, spectrum, k, mode == OperatorSettings::WEIGHTED_LINE_LIST)) continue;
    before = std::max(before, m_lines.masses[nearest] < spectrum.x[k] ? nearest + 1 : nearest);
    m_newLines.push_back({k, before});
  }
  Insert(spectrum);
  if (algorithm == OperatorSettings::SUM) std::ranges::fill(m_lines.scalings, 1.0);
}

bool LineListCombination::TryToMerge(std::size_t row, const CheckedSpectrum& spectrum,
                                     std::size_t k, bool isWeighted) {
  const double x = spectrum.x[k];
  double& mass = m_lines.masses[row];
  if (m_width.Distance(x, mass) >= m_width.Value()) return false;

  const double weightOfRow = isWeighted ? m_lines.weights[row] : m_lines.counts[row];
  const double weightOfLine = isWeighted ? spectrum.y[k] : 1.0;
  const double weight = weightOfRow + weightOfLine;
  const bool moves = CanWeigh(weight, weightOfLine);
  const double mean = moves ? (mass * weightOfRow + x * weightOfLine) / weight : mass;
  if (!m_width.AreApart(m_lowest[row], mean) &&
      !(m_width.Offset(m_highest[row], mean) > m_width.Value())) {
    mass = mean;
  } else if (isWeighted) {
    return false;
  }
  if (moves) m_lines.weights[row] = isWeighted ? weight : 1.0;
  m_lines.counts[row] += 1.0;
  m_lines.Add(row, spectrum, k);
  m_lowest[row] = std::min(m_lowest[row], x);
  m_highest[row] = std::max(m_highest[row], x);
  return true;
}

void LineListCombination::Insert(const CheckedSpectrum& spectrum) {
  // From the back, so that every old value moves once.
  const auto openRows = [&](std::vector<double>& column) {
    std::size_t end = column.size();
    column.resize(end + m_newLines.size());
    for (std::size_t count = m_newLines.size(); count > 0; --count) {
      const std::size_t before = m_newLines[count - 1].before;
      std::copy_backward(column.begin() + before, column.begin() + end,
                         column.begin() + end + count);
      column[before + count - 1] = 0.0;
      end = before;
    }
  };
  m_lines.ForEach(openRows);
  openRows(m_lowest);
  openRows(m_highest);
  for (std::size_t inserted = 0; const auto [k, before] : m_newLines) {
    const std::size_t row = before + inserted++;
    m_lines.masses[row] = m_lowest[row] = m_highest[row] = spectrum.x[k];
    m_lines.weights[row] = spectrum.y[k];
    m_lines.counts[row] = 1.0;
    m_lines.Add(row, spectrum, k);
  }
}

CSpectraSeqFilterResult LineListCombination::Result(AlgorithmMode algorithm,
                                                    double allScalings) const {
  return m_lines.Average(algorithm, allScalings).Deliver(m_calibrator);
}

}  // namespace ZELM::QTX::internal
