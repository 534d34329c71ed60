#include "qtx/filters/internal/baselines/VarianceNoise.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

#include "qtx/foundation/internal/Vectorized.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

using Levels = VarianceNoiseEstimator::Levels;
using Tally = VarianceNoiseEstimator::Tally;

// A value that is left out is 0 and counts 0 times. Which ones are cannot be predicted, so that a
// branch would cost more than adding them.
Tally TallyIf(bool counts, double value) { return {counts ? value : 0.0, counts ? 1.0 : 0.0}; }

double Variance(const Tally& squares) {
  return std::max(squares.sum, 0.0) / std::max(squares.count - 1.0, 1.0);
}

// Whether a residual lies more than two standard deviations above the baseline. For most of them a
// rough bound tells, without a division.
bool IsOutlier(double signedSquare, const Tally& squares) {
  return signedSquare * squares.count >= 3.9 * squares.sum &&
         signedSquare > 4.0 * Variance(squares);
}

// The sum of the values in a window that slides. What rounding leaves in it ends with the last
// value.
class WindowSum {
 public:
  // The entering value takes the place of the one that leaves. Gives what the window holds then.
  Tally Slide(Tally& oldest, const Tally& entering) {
    m_total -= std::bit_cast<Pair>(oldest);
    if (m_total[1] <= 0.0) [[unlikely]] {
      m_total = Pair{};
    }
    m_total += std::bit_cast<Pair>(entering);
    oldest = entering;
    return Total();
  }
  Tally Total() const { return std::bit_cast<Tally>(m_total); }

 private:
  // As a vector of the compiler, sum and count change at the same time.
  using Pair [[gnu::vector_size(16)]] = double;
  Pair m_total{};
};

QTX_VECTORIZED double LargestFinite(std::span<const double> values) {
  std::array<double, 64> largest;  // side by side
  largest.fill(std::numeric_limits<double>::lowest());
  for (std::size_t start = 0; start < values.size(); start += largest.size()) {
    for (std::size_t k = 0; k < std::min(largest.size(), values.size() - start); ++k) {
      const double value = values[start + k];
      largest[k] = (value > largest[k]) & (value < kInfinity) ? value : largest[k];
    }
  }
  return std::ranges::max(largest);
}

// Some steps of a round that follow one another, on their way through its stages.
struct Block {
  static constexpr std::int64_t kMostSteps = 64;

  std::int64_t first = 0;
  std::int64_t count = 0;
  std::array<Tally, kMostSteps> tallies;  // what enters a window, later what the window holds then
  std::array<double, kMostSteps> bounds;  // the largest residual that counts
  std::array<double, kMostSteps> signedSquares;
};

// One sweep of two windows over the spectrum, with the levels of the round before as the measure of
// what belongs to the baseline. In step i the point i may enter the window of intensities, which
// gives the baseline of the point i - width / 2. The residual there may enter the window of
// squares, which gives the noise of the point i - width.
//
// Only the two running sums have to go step by step. All else is done for a block of steps at once.
class Round {
 public:
  // The memory has a place for each step of both windows.
  Round(std::span<const double> y, std::int64_t width, double threshold, const Levels& before,
        Levels& levels, std::span<Tally> memory)
      : m_y(y),
        m_size(std::ssize(y)),
        m_width(width),
        m_threshold(threshold),
        m_before(before),
        m_levels(levels),
        m_intensities(memory.first(memory.size() / 2)),
        m_squares(memory.last(memory.size() / 2)) {
    std::ranges::fill(memory, Tally());
  }

  // Gives the mean distance between the two baselines.
  double Run() {
    std::array<Block, 2> blocks;
    Block *ahead = &blocks[0], *behind = &blocks[1];
    do {
      ahead->first = behind->first + behind->count;
      ahead->count = CountStepsAlike(ahead->first);
      ChooseIntensities(*ahead);
      SlideWindows(*ahead, *behind);
      WriteNoise(*behind);
      ChooseResiduals(*ahead);
      std::swap(ahead, behind);
    } while (behind->count > 0);
    return std::accumulate(m_changes.begin(), m_changes.end(), 0.0) / static_cast<double>(m_size);
  }

 private:
  std::int64_t PlaceInWindow(std::int64_t step) const { return step % std::ssize(m_squares); }

  // The steps of a block: they all do the same, and their places do not wrap around.
  std::int64_t CountStepsAlike(std::int64_t first) const {
    std::int64_t count = std::min({Block::kMostSteps, m_size + m_width - first,
                                   std::ssize(m_squares) - PlaceInWindow(first)});
    for (const std::int64_t turn : {m_width / 2, m_width + 1, m_size, m_size + m_width / 2}) {
      if (turn > first) count = std::min(count, turn - first);
    }
    return count;
  }

  static void ChooseNothing(Block& block) {
    for (std::int64_t k = 0; k < block.count; ++k) {
      block.tallies[k] = Tally();
      block.bounds[k] = block.signedSquares[k] = 0.0;
    }
  }

  QTX_VECTORIZED void ChooseIntensities(Block& __restrict block) const {
    constexpr double kTwoOfThreeSigma = 2.0 / 3.0;
    if (block.first >= m_size) return ChooseNothing(block);
    const double* const y = &m_y[block.first];
    const double* const baseLine = &m_before.baseLine[block.first];
    const double* const noise = &m_before.noise[block.first];
    for (std::int64_t k = 0; k < block.count; ++k) {
      const double bound = noise[k] * kTwoOfThreeSigma;
      const bool enters = (y[k] > m_threshold) & (y[k] - baseLine[k] <= bound);
      block.tallies[k] = TallyIf(enters, y[k]);
      block.bounds[k] = enters ? bound : -kInfinity;
    }
  }

  // Writes the baseline as well.
  QTX_VECTORIZED void ChooseResiduals(Block& __restrict block) {
    const std::int64_t middle = block.first - m_width / 2;
    if (middle < 0 || middle >= m_size) return ChooseNothing(block);
    const double* const y = &m_y[middle];
    const double* const before = &m_before.baseLine[middle];
    double* const baseLine = &m_levels.baseLine[middle];
    for (std::int64_t k = 0; k < block.count; ++k) {
      const double mean = block.tallies[k].sum / std::max(block.tallies[k].count, 1.0);
      const double residual = y[k] - mean;
      const double square = residual * residual;
      const bool enters = (residual <= block.bounds[k]) & (square < kInfinity);
      block.tallies[k] = TallyIf(enters, square);
      block.signedSquares[k] = enters ? std::copysign(square, residual) : 0.0;
      m_changes[k] += std::abs(mean - before[k]);
      baseLine[k] = mean;
    }
  }

  // The intensities of one block and the squares of the one before it. Each sum has to wait for its
  // last step; meanwhile the other can take one.
  void SlideWindows(Block& ahead, Block& behind) {
    Tally* const oldIntensities = &m_intensities[PlaceInWindow(ahead.first)];
    Tally* const oldSquares = &m_squares[PlaceInWindow(behind.first)];
    const bool dropsOutliers = behind.first > m_width;
    // Local copies stay in registers.
    WindowSum intensities = m_sumOfIntensities, squares = m_sumOfSquares;
    const auto slideIntensities = [&](std::int64_t k) {
      ahead.tallies[k] = intensities.Slide(oldIntensities[k], ahead.tallies[k]);
    };
    const auto slideSquares = [&](std::int64_t k) {
      if (dropsOutliers && IsOutlier(behind.signedSquares[k], squares.Total())) [[unlikely]] {
        behind.tallies[k] = Tally();
      }
      behind.tallies[k] = squares.Slide(oldSquares[k], behind.tallies[k]);
    };
    const std::int64_t together = std::min(ahead.count, behind.count);
    for (std::int64_t k = 0; k < together; ++k) {
      slideIntensities(k);
      slideSquares(k);
    }
    for (std::int64_t k = together; k < ahead.count; ++k) slideIntensities(k);
    for (std::int64_t k = together; k < behind.count; ++k) slideSquares(k);
    m_sumOfIntensities = intensities;
    m_sumOfSquares = squares;
  }

  QTX_VECTORIZED void WriteNoise(const Block& block) {
    if (block.first < m_width) return;
    double* const noise = &m_levels.noise[block.first - m_width];
    for (std::int64_t k = 0; k < block.count; ++k) {
      noise[k] = 3.0 * std::sqrt(Variance(block.tallies[k]));
    }
  }

  std::span<const double> m_y;
  std::int64_t m_size, m_width;
  double m_threshold;
  const Levels& m_before;
  Levels& m_levels;
  std::span<Tally> m_intensities, m_squares;  // what the last steps brought into the windows
  WindowSum m_sumOfIntensities, m_sumOfSquares;
  std::array<double, Block::kMostSteps> m_changes{};  // of the baseline, summed over the blocks
};

}  // namespace

double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n) {
  return 0.5 * (calibrator.IndexToMass(0) + calibrator.IndexToMass(static_cast<int>(n) - 1));
}

std::int64_t CountPointsAroundMiddle(const CCalibrator& calibrator, std::size_t n) {
  const double mass = MassInTheMiddle(calibrator, n);
  const double power = std::log10(mass) - 2.0;
  const double factor = std::pow(1.15, power > 1.0 ? power : 1.0);
  const std::int64_t last = calibrator.MassToIndex(mass * factor);
  return std::abs(last - calibrator.MassToIndex(mass / factor));
}

VarianceNoiseEstimator::Levels& VarianceNoiseEstimator::Estimate(
    const std::vector<double>& y, const CCalibrator& calibrator, double threshold,
    std::vector<std::vector<double>>* history) {
  constexpr int kMaxRounds = 20;
  constexpr double kSettled = 0.06;  // of the mean baseline

  // From twice the spectrum on the width makes no difference.
  const std::int64_t width =
      std::min<std::int64_t>(CountPointsAroundMiddle(calibrator, y.size()), 2 * std::ssize(y));
  m_before.baseLine.assign(y.size(), 0.0);
  m_before.noise.assign(y.size(), LargestFinite(y));
  m_levels.baseLine.resize(y.size());
  m_levels.noise.resize(y.size());
  // Nothing ever leaves a window without a width.
  m_windows.resize(2 * (width > 0 ? width : std::ssize(y)));
  double changeBefore = std::numeric_limits<double>::max();
  double scale = 1.0;
  for (int round = 0; round < kMaxRounds; ++round) {
    const double change = Round(y, width, threshold, m_before, m_levels, m_windows).Run();
    if (round == 0) scale = std::max(Mean(m_levels.baseLine), 1.0);
    if (change > changeBefore) return m_before;
    if (history != nullptr) {
      history->push_back(m_levels.baseLine);
      history->push_back(m_levels.noise);
    }
    if (change / scale < kSettled || round + 1 == kMaxRounds) break;
    std::swap(m_before, m_levels);
    changeBefore = change;
  }
  return m_levels;
}

std::vector<std::vector<double>> VarianceNoise(const std::vector<double>& y,
                                               const CCalibrator& calibrator, bool keepBaseline,
                                               bool keepHistory, bool positiveOnly,
                                               double threshold) {
  if (y.empty()) return {};
  std::vector<std::vector<double>> result;
  VarianceNoiseEstimator estimator;
  auto& levels = estimator.Estimate(
      y, calibrator, positiveOnly ? threshold : VarianceNoiseEstimator::kAnyIntensity,
      keepHistory ? &result : nullptr);
  if (keepHistory) return result;
  if (keepBaseline) result.push_back(std::move(levels.baseLine));
  result.push_back(std::move(levels.noise));
  return result;
}

}  // namespace ZELM::QTX::internal
