#include "qtx/kirn/internal/search/KirnPatternScorer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace ZELM::QTX {
namespace {

constexpr int kUnmatched = CKirnPatternScorer::kUnmatched;
constexpr double kFactorOfMatch = std::numbers::sqrt2;
constexpr double kFactorOfFurtherMatch = 2.5;
const double kGainOfMatch = std::log(kFactorOfMatch * kFactorOfFurtherMatch);
constexpr double kStrongFirstPeak = 0.2;
constexpr double kPowerOfCoverage = 4.0;

// How often the mass score is halved for what lies between two consecutive matches.
int HalvingsOfGap(int theoreticalStep, int measuredStep) {
  return (measuredStep != 1 ? measuredStep : 0) + (theoreticalStep != 1 ? 1 : 0);
}

int HalvingsBeforeFirst(int first, const std::vector<double>& intensitiesTheory) {
  return first > 0 && intensitiesTheory[0] > kStrongFirstPeak ? 1 : 0;
}

int IndexOfHighest(const std::vector<double>& intensities, int first, int last) {
  int highest = 0;
  double height = 0.0;
  for (int i = first; i <= last; ++i) {
    if (intensities[i] > height) height = intensities[highest = i];
  }
  return highest;
}

struct Peaks {
  const std::vector<double>& masses;
  const std::vector<double>& intensities;
};

struct Scored {
  std::vector<int> assignment;
  double shift = 0.0;     // the mean distance of the measured masses from the theoretical ones
  double scale = 0.0;     // from theoretical to measured intensities, by least squares
  double coverage = 0.0;  // the share of the theoretical intensity that is matched
  double scoreMass = 0.0, scoreIntensity = 0.0, score = 0.0;
};

Scored ScoreOf(const std::vector<int>& assignment, const Peaks& theory, const Peaks& measured,
               double sigma) {
  const int size = static_cast<int>(assignment.size());
  int count = 0;
  double errorSum = 0.0, products = 0.0, squares = 0.0, matched = 0.0, total = 0.0;
  for (int k = 0; k < size; ++k) {
    total += theory.intensities[k];
    if (assignment[k] == kUnmatched) continue;
    ++count;
    errorSum += measured.masses[assignment[k]] - theory.masses[k];
    products += theory.intensities[k] * measured.intensities[assignment[k]];
    squares += theory.intensities[k] * theory.intensities[k];
    matched += theory.intensities[k];
  }
  Scored result = {assignment, errorSum / count, products / squares, matched / total};

  result.scoreIntensity = std::pow(result.coverage, kPowerOfCoverage);
  double squaredScatter = 0.0;
  int halvings = 0;
  for (int k = 0, before = kUnmatched; k < size; ++k) {
    if (assignment[k] == kUnmatched) continue;
    const double deviation = measured.masses[assignment[k]] - theory.masses[k] - result.shift;
    squaredScatter += deviation * deviation;
    const double ratio =
        measured.intensities[assignment[k]] / (theory.intensities[k] * result.scale);
    result.scoreIntensity *= std::abs(ratio) <= 1.0 ? ratio * ratio : 1.0 / (ratio * ratio);
    halvings += before == kUnmatched
                    ? HalvingsBeforeFirst(k, theory.intensities)
                    : HalvingsOfGap(k - before, assignment[k] - assignment[before]);
    before = k;
  }

  result.scoreMass = 1.0;
  if (count >= 2) {
    result.scoreMass = kFactorOfMatch *
                       std::pow(kFactorOfMatch * kFactorOfFurtherMatch, count - 1) *
                       std::exp(-squaredScatter / (2.0 * sigma * sigma));
  }
  result.scoreMass = std::ldexp(result.scoreMass, -halvings);
  result.score = result.scoreMass * result.scoreIntensity;
  return result;
}

// There can be billions of assignments. But with the mass errors e and the ratios r of measured to
// theoretical intensity, the logarithm of the score of two or more matches is
//
//   sum (gain - (e - shift)^2 / (2 sigma^2) - 2 |log r - log scale|)
//     + 4 log coverage - ln 2 (halvings of all gaps) + constant
//
// and only shift, scale and coverage depend on the assignment as a whole. With these three given,
// and the tangent in place of the logarithm of the coverage, each match and each gap adds a term of
// its own. Then one pass backwards over both lists finds for each match the others that best follow
// it, and so the best assignment. That has a shift, scale and coverage of its own, with which the
// next pass goes on, until the score no longer rises. Each single match is a start.
//
// This mostly ends at the best assignment. Branch and bound finds the others: assignments grow
// match by match, and are given up when they can no longer win. For further matches never lessen
// the scatter of the masses. Nor do the ratios cost less than the sum of the steps from each to the
// next, as that is at most twice their distances from any scale. The same pass, without masses and
// ratios, tells the most that further matches can add. In crowded patterns of high charge too many
// assignments are nearly as good as the best, so this search ends after some steps.
class AssignmentSearch {
 public:
  AssignmentSearch(const Peaks& theory, const Peaks& measured, double sigma)
      : m_theory(theory),
        m_measured(measured),
        m_sigma(sigma),
        m_size(static_cast<int>(theory.masses.size())) {}

  Scored Run(int first, int last, double tolerance) {
    if (!CollectMatches(first, last, tolerance)) return {};
    for (const std::vector<Match>& matches : m_matches) {
      for (const Match& match : matches) {
        if (match.measured != kUnmatched) ClimbFrom(match);
      }
    }
    LinkMatches([](const Match& match) { return kGainOfMatch + kPowerOfCoverage * match.share; });
    m_assignment.assign(m_size, kUnmatched);
    Extend({});

    // A single match stands for that of the highest peaks, and wins all ties.
    m_assignment[IndexOfHighest(m_theory.intensities, 0, m_size - 1)] =
        IndexOfHighest(m_measured.intensities, first, last);
    const Scored single = ScoreOf(m_assignment, m_theory, m_measured, m_sigma);
    return single.score >= m_best.score ? single : m_best;
  }

 private:
  struct Match;

  // A match with those that best follow it, and what they add to the logarithm of the score.
  struct Chain {
    double gain = -HUGE_VAL;
    const Match* first = nullptr;

    Chain Halved(int times) const { return {gain - times * std::numbers::ln2, first}; }
    bool operator<(const Chain& other) const { return gain < other.gain; }
  };

  struct Match {
    int theoretical = kUnmatched, measured = kUnmatched;
    double error = 0.0, logRatio = 0.0;
    double share = 0.0;  // of the theoretical intensity
    double gain = -HUGE_VAL;
    Chain rest = {};

    Chain FromHere() const { return {gain + rest.gain, this}; }
  };

  // An assignment that may still grow.
  struct Partial {
    Match last;
    int count = 0;
    double meanError = 0.0, squaredScatter = 0.0;
    // The first match earns less, and the tangent at full coverage is 4 coverage - 4.
    double gain = -std::log(kFactorOfFurtherMatch) - kPowerOfCoverage;
  };

  // Tells whether any measured peak is near enough to a theoretical one.
  bool CollectMatches(int first, int last, double tolerance) {
    const std::vector<double>& heights = m_theory.intensities;
    const double total = std::accumulate(heights.begin(), heights.end(), 0.0);
    m_matches.assign(m_size + 1, std::vector<Match>(last - first + 1));
    bool hasNeighbours = false;
    for (int k = 0; k < m_size; ++k) {
      for (int j = first; j <= last; ++j) {
        const double error = m_measured.masses[j] - m_theory.masses[k];
        if (!(std::abs(error) < tolerance)) continue;
        hasNeighbours = true;
        const double logRatio = std::log(std::abs(m_measured.intensities[j] / heights[k]));
        if (!std::isfinite(logRatio)) continue;  // would score nothing
        m_matches[k][j - first] = {k, j, error, logRatio, std::abs(heights[k] / total)};
      }
    }
    return hasNeighbours;
  }

  // Finds for each match the chain that best follows it, and returns the best chain of all. As in
  // HalvingsOfGap, passing over measured peaks costs 2 halvings for the first and 1 for each more,
  // and passing over theoretical ones costs 1 altogether.
  template <class GainOf>
  Chain LinkMatches(GainOf gainOf) {
    Chain best;
    // For each measured peak, the best chain that begins with it and skips a theoretical peak.
    std::vector<Chain> later(m_matches.back().size());
    for (int k = m_size - 1; k >= 0; --k) {
      Chain next, beyond;  // the best that begin with the next measured peak, and with a later one
      for (int j = std::ssize(later) - 1; j >= 0; --j) {
        Match& match = m_matches[k][j];
        if (match.measured != kUnmatched) {
          match.gain = gainOf(match);
          match.rest = std::max({Chain{0.0}, next, beyond});
          const int halvings = HalvingsBeforeFirst(k, m_theory.intensities);
          best = std::max(best, match.FromHere().Halved(halvings));
        }
        beyond = std::max(beyond.Halved(1), next.Halved(2));
        const Chain adjacent = m_matches[k + 1][j].FromHere();
        next = std::max(adjacent, later[j].Halved(1));
        later[j] = std::max(later[j], adjacent);
      }
    }
    return best;
  }

  void ClimbFrom(const Match& start) {
    Scored now = {{}, start.error, std::exp(start.logRatio), 1.0};
    for (double before = -1.0; now.score > before;) {
      before = now.score;
      const double logScale = std::log(std::abs(now.scale));
      const Chain best = LinkMatches([&](const Match& match) {
        const double deviation = (match.error - now.shift) / m_sigma;
        return kGainOfMatch + kPowerOfCoverage * match.share / now.coverage -
               0.5 * deviation * deviation - 2.0 * std::abs(match.logRatio - logScale);
      });
      if (!best.first || !best.first->rest.first) return;  // see Run for a single match
      m_assignment.assign(m_size, kUnmatched);
      for (const Match* match = best.first; match; match = match->rest.first) {
        m_assignment[match->theoretical] = match->measured;
      }
      now = Score();
    }
  }

  Partial With(Partial partial, const Match& match) const {
    int halvings = HalvingsBeforeFirst(match.theoretical, m_theory.intensities);
    if (partial.count > 0) {
      halvings = HalvingsOfGap(match.theoretical - partial.last.theoretical,
                               match.measured - partial.last.measured);
      partial.gain -= std::abs(match.logRatio - partial.last.logRatio);
    }
    partial.gain += match.gain - halvings * std::numbers::ln2;
    const double deviation = match.error - partial.meanError;
    partial.meanError += deviation / ++partial.count;
    partial.squaredScatter += deviation * (match.error - partial.meanError);
    partial.last = match;
    return partial;
  }

  // Whether the assignment can win if further matches add no more than this.
  bool MightWin(const Partial& partial, double furtherGain) const {
    constexpr double kRounding = 1e-9;
    const double scatter = partial.squaredScatter / (2.0 * m_sigma * m_sigma);
    return partial.gain - scatter + furtherGain + kRounding >= std::log(m_best.score);
  }

  void Extend(const Partial& partial) {
    if (--m_stepsLeft < 0) return;
    if (partial.count >= 2 && MightWin(partial, 0.0)) Score();
    for (int k = partial.last.theoretical + 1; k < m_size; ++k) {
      for (const Match& match : m_matches[k]) {
        if (match.measured <= partial.last.measured) continue;
        const Partial longer = With(partial, match);
        if (!MightWin(longer, match.rest.gain)) continue;
        m_assignment[k] = match.measured;
        Extend(longer);
      }
      m_assignment[k] = kUnmatched;
    }
  }

  // Of equals the one with the lowest indices stays.
  Scored Score() {
    const Scored scored = ScoreOf(m_assignment, m_theory, m_measured, m_sigma);
    const bool winsTie = scored.score == m_best.score && m_assignment < m_best.assignment;
    if (scored.score > m_best.score || winsTie) m_best = scored;
    return scored;
  }

  const Peaks m_theory, m_measured;
  double m_sigma;
  int m_size;
  // Each theoretical peak has a row with a place for each measured one, which stays without indices
  // where they cannot match. So does a last row, behind all theoretical peaks.
  std::vector<std::vector<Match>> m_matches;
  std::vector<int> m_assignment;
  int m_stepsLeft = 3000;  // ten times as many hardly find more
  Scored m_best;
};

}  // namespace

void CKirnPatternScorer::ScoreBestAssignment(
    const std::vector<double>& massesTheory, const std::vector<double>& intensitiesTheory,
    const std::vector<double>& measuredMasses, const std::vector<double>& measuredIntensities,
    int first, int last, double sigma, double tolerance, std::vector<int>& bestIndices,
    double& score, double& scoreMass, double& scoreIntensity, double& mzShift) const {
  score = scoreMass = scoreIntensity = 0.0;
  const int measured =
      static_cast<int>(std::min(measuredMasses.size(), measuredIntensities.size()));
  if (massesTheory.size() != intensitiesTheory.size() || first < 0 || first > last ||
      last >= measured) {
    return;
  }
  const Scored best = AssignmentSearch({massesTheory, intensitiesTheory},
                                       {measuredMasses, measuredIntensities}, sigma)
                          .Run(first, last, tolerance);
  if (!(best.score > 0.0)) return;
  bestIndices = best.assignment;
  score = best.score;
  scoreMass = best.scoreMass;
  scoreIntensity = best.scoreIntensity;
  mzShift = best.shift;
}

void CKirnPatternScorer::ScoreAssignment(const std::vector<double>& massesTheory,
                                         const std::vector<double>& intensitiesTheory,
                                         const std::vector<double>& measuredMasses,
                                         const std::vector<double>& measuredIntensities,
                                         const std::vector<int>& assignment, double sigma,
                                         double& scoreMass, double& scoreIntensity, double& shift) {
  const Scored result = ScoreOf(assignment, {massesTheory, intensitiesTheory},
                                {measuredMasses, measuredIntensities}, sigma);
  scoreMass = result.scoreMass;
  scoreIntensity = result.scoreIntensity;
  shift = result.shift;
}

}  // namespace ZELM::QTX
