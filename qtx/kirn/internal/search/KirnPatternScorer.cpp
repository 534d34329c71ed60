#include "qtx/kirn/internal/search/KirnPatternScorer.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>
#include <numeric>
#include <queue>
#include <tuple>
#include <utility>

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

int IndexOfHighest(const std::vector<double>& intensities, int first, int last) {
  int highest = 0;
  double height = 0.0;
  for (int i = first; i <= last; ++i) {
    if (intensities[i] > height) height = intensities[highest = i];
  }
  return highest;
}

struct Scored {
  std::vector<int> assignment;
  double score = 0.0, scoreMass = 0.0, scoreIntensity = 0.0, shift = 0.0;
};

// Branch and bound over the assignments, which grow match by match. There can be billions, but a
// further match never lessens the scatter of the masses or of the intensity ratios. That limits
// what any continuation can score, and most are given up after two or three matches.
//
// For long patterns among many peaks this is not enough. But once the scale between measured and
// theoretical intensities is known, each match and each gap adds a term of its own to the logarithm
// of the score, and one pass backwards tells the most that can follow any match. So a search that
// takes long is begun anew for either half of its range of scales.
//
// A resolved protein of a high charge has a peak for every isotope at almost every shift, and then
// too many assignments are nearly as good as the best. The search ends after so many steps with the
// best that it has found, which the order of the scales makes a good one.
class AssignmentSearch {
 public:
  AssignmentSearch(const std::vector<double>& massesTheory,
                   const std::vector<double>& intensitiesTheory, const std::vector<double>& masses,
                   const std::vector<double>& intensities, double sigma)
      : m_massesTheory(massesTheory),
        m_intensitiesTheory(intensitiesTheory),
        m_masses(masses),
        m_intensities(intensities),
        m_sigma(sigma),
        m_size(static_cast<int>(massesTheory.size())),
        m_assignment(m_size, kUnmatched),
        m_shareFrom(m_size + 1, 0.0) {
    m_total = std::abs(std::accumulate(intensitiesTheory.begin(), intensitiesTheory.end(), 0.0));
    for (int k = m_size - 1; k >= 0; --k) {
      m_shareFrom[k] = m_shareFrom[k + 1] + ShareOf(k);
      m_largestShare = std::max(m_largestShare, ShareOf(k));
    }
  }

  Scored Run(int first, int last, double tolerance) {
    m_first = first;
    m_last = last;
    m_matches.resize(m_size);
    bool hasNeighbours = false;
    double lowest = HUGE_VAL, highest = -HUGE_VAL;
    for (int k = 0; k < m_size; ++k) {
      for (int j = first; j <= last; ++j) {
        const double error = m_masses[j] - m_massesTheory[k];
        if (!(std::abs(error) < tolerance)) continue;
        hasNeighbours = true;
        const double logRatio = std::log(std::abs(m_intensities[j] / m_intensitiesTheory[k]));
        if (!std::isfinite(logRatio)) continue;  // would score nothing
        m_matches[k].push_back({k, j, error, logRatio});
        lowest = std::min(lowest, logRatio);
        highest = std::max(highest, logRatio);
      }
    }
    if (!hasNeighbours) return {};

    int& single = m_assignment[IndexOfHighest(m_intensitiesTheory, 0, m_size - 1)];
    single = IndexOfHighest(m_intensities, first, last);
    Score();
    single = kUnmatched;
    m_isSingleBest = true;
    if (lowest <= highest) SearchScales(lowest, highest);
    return m_best;
  }

 private:
  struct Match {
    int theoretical = -1, measured = -1;
    double error = 0.0, logRatio = 0.0;
    // In the logarithm of the score, at the scales in question: the least that its ratio costs, and
    // the most that further matches add.
    double misfit = 0.0, outlook = 0.0;

    double MostFromHere() const { return kGainOfMatch - misfit + outlook; }
  };

  struct Partial {
    Match last;
    int count = 0;
    double meanError = 0.0, squaredScatter = 0.0;
    double gain = -std::log(kFactorOfFurtherMatch);  // which the first match does not earn
    // Two lower limits of what the intensity ratios cost: by their distance from the scales, and
    // from each other.
    double misfit = 0.0, ratioScatter = 0.0;
    double share = 0.0;  // of the theoretical intensity
  };

  double ShareOf(int k) const { return std::abs(m_intensitiesTheory[k]) / m_total; }

  // Scales are logarithms. The most promising range of them comes first.
  void SearchScales(double lowest, double highest) {
    constexpr double kNarrow = 0.1;
    constexpr std::int64_t kStepsBeforeHalving = 3000;
    constexpr std::int64_t kMostSteps = 60000;
    std::priority_queue<std::tuple<double, double, double>> ranges;
    ranges.emplace(HUGE_VAL, lowest, highest);
    for (std::int64_t steps = 0; !ranges.empty() && steps < kMostSteps;) {
      const auto [bound, low, high] = ranges.top();
      ranges.pop();
      if (!MightWin(bound)) return;
      RateMatches(low, high);
      const std::int64_t allowed = high - low > kNarrow ? kStepsBeforeHalving : kMostSteps - steps;
      m_stepsLeft = allowed;
      Extend({});
      steps += allowed - std::max<std::int64_t>(m_stepsLeft, 0);
      if (m_stepsLeft >= 0) continue;
      const double middle = std::midpoint(low, high);
      ranges.emplace(RateMatches(low, middle), low, middle);
      ranges.emplace(RateMatches(middle, high), middle, high);
    }
  }

  // Sets misfit and outlook of all matches for a range of scales, and gives a bound on
  // the logarithm of any score in it.
  double RateMatches(double low, double high) {
    using std::numbers::ln2;
    // For each measured peak, the most that its match and those after it add, if it goes to the
    // next theoretical peak; to a later one; and if the best of the peaks from it on is taken.
    const int count = m_last - m_first + 1;
    m_toNext.assign(count + 2, -HUGE_VAL);
    m_toLater = m_fromHere = m_toNext;
    double bound = -HUGE_VAL;
    for (int k = m_size - 1; k >= 0; --k) {
      const auto best = [&](int j) { return std::max(m_toNext[j], m_toLater[j] - ln2); };
      for (int j = count - 1; j >= 0; --j) {
        m_fromHere[j] = std::max(best(j), m_fromHere[j + 1] - ln2);
      }
      for (Match& match : m_matches[k]) {
        const int j = match.measured - m_first;
        match.misfit = 2.0 * std::max({0.0, low - match.logRatio, match.logRatio - high});
        match.outlook = std::max({0.0, best(j + 1), m_fromHere[j + 2] - 2.0 * ln2});
        bound = std::max(bound, match.MostFromHere());
      }
      for (int j = 0; j < count; ++j) {
        m_toLater[j] = std::max(m_toLater[j], std::exchange(m_toNext[j], -HUGE_VAL));
      }
      for (const Match& match : m_matches[k]) {
        m_toNext[match.measured - m_first] = match.MostFromHere();
      }
    }
    return LogOfBound({}, bound, ShareAfter(-1, m_first - 1));
  }

  Partial With(Partial partial, const Match& match) const {
    int halvings = match.theoretical > 0 && m_intensitiesTheory[0] > kStrongFirstPeak ? 1 : 0;
    if (partial.count > 0) {
      halvings = HalvingsOfGap(match.theoretical - partial.last.theoretical,
                               match.measured - partial.last.measured);
      partial.ratioScatter += std::abs(match.logRatio - partial.last.logRatio);
    }
    partial.misfit += match.misfit;
    partial.gain += kGainOfMatch - halvings * std::numbers::ln2;
    const double deviation = match.error - partial.meanError;
    partial.meanError += deviation / ++partial.count;
    partial.squaredScatter += deviation * (match.error - partial.meanError);
    partial.share += ShareOf(match.theoretical);
    partial.last = match;
    return partial;
  }

  // The most of the theoretical intensity that matches after this one can cover.
  double ShareAfter(int theoretical, int measured) const {
    return std::min(m_shareFrom[theoretical + 1], (m_last - measured) * m_largestShare);
  }

  // The most that the logarithm of the score can be, if further matches add this gain and share.
  double LogOfBound(const Partial& partial, double gain, double share) const {
    return partial.gain + gain - std::max(partial.misfit, partial.ratioScatter) -
           partial.squaredScatter / (2.0 * m_sigma * m_sigma) +
           kPowerOfCoverage * std::log(partial.share + share);
  }

  bool MightWin(double logOfBound) const {
    constexpr double kRounding = 1e-9;
    return logOfBound + kRounding >= m_logOfBest;
  }

  void Extend(const Partial& partial) {
    if (--m_stepsLeft < 0) return;
    if (partial.count >= 2 && MightWin(LogOfBound(partial, 0.0, 0.0))) Score();
    for (int k = partial.last.theoretical + 1; k < m_size; ++k) {
      for (const Match& match : m_matches[k]) {
        if (match.measured <= partial.last.measured) continue;
        const Partial longer = With(partial, match);
        if (!MightWin(LogOfBound(longer, match.outlook, ShareAfter(k, match.measured)))) continue;
        m_assignment[k] = match.measured;
        Extend(longer);
      }
      m_assignment[k] = kUnmatched;
    }
  }

  void Score() {
    double scoreMass = 0.0, scoreIntensity = 0.0, shift = 0.0;
    CKirnPatternScorer::ScoreAssignment(m_massesTheory, m_intensitiesTheory, m_masses,
                                        m_intensities, m_assignment, m_sigma, scoreMass,
                                        scoreIntensity, shift);
    const double score = scoreMass * scoreIntensity;
    const bool winsTie =
        score == m_best.score && !m_isSingleBest && m_assignment < m_best.assignment;
    if (!(score > m_best.score || winsTie)) return;
    m_best = {m_assignment, score, scoreMass, scoreIntensity, shift};
    m_logOfBest = std::log(score);
    m_isSingleBest = false;
  }

  const std::vector<double>& m_massesTheory;
  const std::vector<double>& m_intensitiesTheory;
  const std::vector<double>& m_masses;
  const std::vector<double>& m_intensities;
  double m_sigma;
  int m_size;
  int m_first = 0, m_last = 0;
  double m_total = 0.0, m_largestShare = 0.0;
  std::vector<int> m_assignment;
  std::vector<double> m_shareFrom;                      // of the theoretical peaks from each one on
  std::vector<std::vector<Match>> m_matches;            // that each theoretical peak can have
  std::vector<double> m_toNext, m_toLater, m_fromHere;  // see RateMatches
  std::int64_t m_stepsLeft = 0;
  Scored m_best;
  double m_logOfBest = std::log(std::numeric_limits<double>::denorm_min());
  bool m_isSingleBest = false;  // the single match wins all ties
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
  if (massesTheory.size() != intensitiesTheory.size() || first < 0 || last >= measured) return;

  const Scored best =
      AssignmentSearch(massesTheory, intensitiesTheory, measuredMasses, measuredIntensities, sigma)
          .Run(first, last, tolerance);
  if (best.assignment.empty()) return;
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
  const int size = static_cast<int>(assignment.size());
  int count = 0;
  double errorSum = 0.0, products = 0.0, squares = 0.0, matched = 0.0, total = 0.0;
  for (int k = 0; k < size; ++k) {
    total += intensitiesTheory[k];
    if (assignment[k] == kUnmatched) continue;
    ++count;
    errorSum += measuredMasses[assignment[k]] - massesTheory[k];
    products += intensitiesTheory[k] * measuredIntensities[assignment[k]];
    squares += intensitiesTheory[k] * intensitiesTheory[k];
    matched += intensitiesTheory[k];
  }
  shift = errorSum / count;
  const double scale = products / squares;

  scoreIntensity = std::pow(matched / total, kPowerOfCoverage);
  double squaredScatter = 0.0;
  int halvings = 0;
  for (int k = 0, before = kUnmatched; k < size; ++k) {
    if (assignment[k] == kUnmatched) continue;
    const double deviation = measuredMasses[assignment[k]] - massesTheory[k] - shift;
    squaredScatter += deviation * deviation;
    const double ratio = measuredIntensities[assignment[k]] / (intensitiesTheory[k] * scale);
    scoreIntensity *= std::abs(ratio) <= 1.0 ? ratio * ratio : 1.0 / (ratio * ratio);
    if (before != kUnmatched) {
      halvings += HalvingsOfGap(k - before, assignment[k] - assignment[before]);
    } else if (k > 0 && intensitiesTheory[0] > kStrongFirstPeak) {
      ++halvings;
    }
    before = k;
  }

  scoreMass = 1.0;
  if (count >= 2) {
    scoreMass = kFactorOfMatch * std::pow(kFactorOfMatch * kFactorOfFurtherMatch, count - 1) *
                std::exp(-squaredScatter / (2.0 * sigma * sigma));
  }
  scoreMass = std::ldexp(scoreMass, -halvings);
}

}  // namespace ZELM::QTX
