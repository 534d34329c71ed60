#include "qtx/precursorselection/internal/IsotopeChains.h"

#include <algorithm>
#include <cmath>

// From a line, all chains of neighbouring lines are followed whose intensities could be those of
// isotopes: each has to lie near what the ratio before it and the mass lead to expect. A chain is
// rated for every charge, by how its masses miss evenly spaced places and its intensities what was
// expected. A line that fits well raises the score a little, and one that does not lowers it, so
// that chains grow as long as they are good.
//
// This has to be done while the instrument waits: chains that fall behind the best are given up,
// and none is followed without end.

namespace ZELM::QTX::internal {
namespace {

// The end of a chain, and what it expects of the next line.
template <class T>
struct Node {
  using Tuning = CPrecSelInternalParameters<T>;

  static Node Root(unsigned int line, T mass, T intensity, T massSum) {
    Node root = {line, massSum, 1, 0, 0, intensity * Tuning::kUpperIntensityFactor};
    if (mass < Tuning::kRatioLimit / Tuning::kRatioPerMass) {
      const T ratio = mass * Tuning::kRatioPerMass;
      root.lowest = intensity * Tuning::kLowerIntensityFactor * ratio;
      root.expected = (Tuning::kRatioLimit + 2 + ratio) * intensity * T(0.25);
    } else {
      root.lowest = intensity * Tuning::kLowerIntensityFactor * Tuning::kRatioLimit;
      root.expected = (Tuning::kRatioLimit + 1) * intensity * T(0.5);
    }
    return root;
  }

  bool Accepts(T intensity) const { return lowest <= intensity && intensity <= highest; }

  T IntensityScoreWith(T intensity) const {
    const auto [smaller, larger] = std::minmax(expected, intensity);
    if (smaller < Tuning::kMinRatioIntensity) return Tuning::kWeakPeakPenalty * intensityScore;
    return intensityScore / (Tuning::kRatioOffset + Tuning::kRatioWeight * larger / smaller);
  }

  // The next ratio is expected between the one just found and the one that was expected, and lower.
  Node Child(const Lines<T>& lines, unsigned int next) const {
    const T before = lines.intensity[line], intensity = lines.intensity[next];
    const T found = intensity / before, foreseen = expected / before;
    Node child = {next, massSum + lines.mass[next], IntensityScoreWith(intensity), 0, 0, 0};
    if (expected < intensity) {
      const T ratio = (found + foreseen) * Tuning::kRatioLimit * T(0.5);
      child.lowest = expected * Tuning::kLowerIntensityFactor * ratio;
      child.expected = ratio * intensity;
      child.highest = intensity * Tuning::kUpperIntensityFactor * found;
    } else {
      const T ratio = (found + foreseen) * T(0.5);
      child.lowest = intensity * Tuning::kLowerIntensityFactor * Tuning::kRatioLimit * found;
      child.expected = intensity * Tuning::kRatioLimit * ratio;
      child.highest = expected * Tuning::kUpperIntensityFactor * ratio;
    }
    return child;
  }

  unsigned int line;
  T massSum;
  T intensityScore;
  T lowest, expected, highest;  // intensities
};

template <class T>
struct Rating {
  T score;
  unsigned int charge;
};

// Depth first over the chains that leave a candidate in one direction. The chains that wait to be
// followed stand on a stack of fixed size, which bounds the work in dense spectra.
template <class T, class Rate>
class ChainSearch {
 public:
  using Tuning = CPrecSelInternalParameters<T>;

  // rate(chain, sum of masses, score of the intensities) gives a Rating.
  ChainSearch(const Lines<T>& lines, const Tuning& tuning, int direction, int longestFollowed,
              Rate rate)
      : m_lines(lines),
        m_tuning(tuning),
        m_direction(direction),
        m_longestFollowed(longestFollowed),
        m_rate(rate) {}

  // Replaces the best rating and its chain by better ones.
  void Run(const Node<T>& root, Rating<T>& best, Chain& bestChain) {
    m_stack[0] = root;
    Follow(0, 1, best, bestChain);
  }

 private:
  static constexpr int kStackSize = 100;

  void Follow(int position, int length, Rating<T>& best, Chain& bestChain) {
    const Node<T>& node = m_stack[position];
    m_chain.EndWith(length - 1, node.line);
    int top = position;
    // The index passes from 0 to the largest unsigned number, which ends the scan as well.
    for (unsigned int next = node.line + m_direction; next < m_lines.size(); next += m_direction) {
      if (!(std::abs(m_lines.mass[next] - m_lines.mass[node.line]) < Tuning::kMaxPeakSpacing))
        break;
      const T intensity = m_lines.intensity[next];
      if (!node.Accepts(intensity)) continue;

      m_chain.EndWith(length, next);
      const Rating<T> rating =
          m_rate(m_chain, node.massSum + m_lines.mass[next], node.IntensityScoreWith(intensity));
      if (rating.score > best.score) {
        best = rating;
        bestChain = m_chain;
      }
      if (intensity > m_tuning.minChainPeakIntensity &&
          rating.score > Tuning::kScoreFraction * best.score && top + 1 < kStackSize &&
          length < m_longestFollowed) {
        m_stack[++top] = node.Child(m_lines, next);
      }
    }
    for (; top > position; --top) Follow(top, length + 1, best, bestChain);
  }

  const Lines<T>& m_lines;
  const Tuning& m_tuning;
  int m_direction;
  int m_longestFollowed;
  Rate m_rate;
  std::array<Node<T>, kStackSize> m_stack;
  Chain m_chain;
};

// The best of all charges, for evenly spaced places that share the chain's mean mass.
template <class T>
Rating<T> RateUpward(const Lines<T>& lines, const CPrecSelInternalParameters<T>& tuning,
                     const Chain& chain, T massSum, T intensityScore) {
  const int steps = chain.size() - 1;
  const T mean = massSum / T(chain.size());
  Rating<T> best = {0, 0};
  for (int charge = 1; charge < tuning.chargeTrialLimit; ++charge) {
    const T halfSpan = T(steps) / T(2 * charge);
    T score = intensityScore / tuning.MassPenalty(lines.mass[chain[steps]] - (mean + halfSpan));
    for (int i = steps - 1; i >= 0; --i) {
      score /= tuning.MassPenalty(lines.mass[chain[i]] - (mean - halfSpan) - T(i) / T(charge));
    }
    if (score > best.score) best = {score, static_cast<unsigned int>(charge)};
  }
  return best;
}

// The masses of both chains count, the intensities of the lower one alone.
template <class T>
Rating<T> RateDownward(const Lines<T>& lines, const CPrecSelInternalParameters<T>& tuning,
                       const Chain& up, unsigned int charge, const Chain& down, T massSum,
                       T intensityScore) {
  const int steps = down.size() - 1;
  const T origin = massSum / T(up.size() + steps) + T(down.size() - up.size()) / T(2 * charge);
  T score = intensityScore;
  for (int i = steps; i >= 1; --i) {
    score /= tuning.MassPenalty(lines.mass[down[i]] - (origin - T(i) / T(charge)));
  }
  for (int i = 0; i < up.size(); ++i) {
    score /= tuning.MassPenalty(lines.mass[up[i]] - (origin + T(i) / T(charge)));
  }
  return {score, charge};
}

}  // namespace

template <class T>
IsotopeChains<T> DetermineCharge(const Lines<T>& lines, const CPrecSelInternalParameters<T>& tuning,
                                 unsigned int line) {
  constexpr int kLongestFollowedUpward = 10;
  IsotopeChains<T> chains;
  chains.up.EndWith(0, line);
  const T mass = lines.mass[line], intensity = lines.intensity[line];
  if (!(intensity > tuning.minChainPeakIntensity)) return chains;

  Rating<T> best = {chains.score, 0};
  const auto upward = [&](const Chain& chain, T massSum, T intensityScore) {
    return RateUpward(lines, tuning, chain, massSum, intensityScore);
  };
  ChainSearch(lines, tuning, +1, kLongestFollowedUpward, upward)
      .Run(Node<T>::Root(line, mass, intensity, mass), best, chains.up);
  chains.charge = best.charge;

  if (best.score > tuning.kScoreFraction) {
    T sumOfUp = 0;
    for (const unsigned int member : chains.up.Lines()) sumOfUp += lines.mass[member];
    const auto downward = [&](const Chain& chain, T massSum, T intensityScore) {
      return RateDownward(lines, tuning, chains.up, chains.charge, chain, massSum, intensityScore);
    };
    ChainSearch(lines, tuning, -1, tuning.chargeTrialLimit, downward)
        .Run(Node<T>::Root(line, mass, intensity, sumOfUp), best, chains.down);
  }
  chains.score = best.score;
  return chains;
}

template IsotopeChains<float> DetermineCharge(const Lines<float>&,
                                              const CPrecSelInternalParameters<float>&,
                                              unsigned int);
template IsotopeChains<double> DetermineCharge(const Lines<double>&,
                                               const CPrecSelInternalParameters<double>&,
                                               unsigned int);

}  // namespace ZELM::QTX::internal
