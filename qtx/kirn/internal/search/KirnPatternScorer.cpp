#include "qtx/kirn/internal/search/KirnPatternScorer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>

namespace ZELM::QTX {
namespace {

constexpr int kUnmatched = CKirnPatternScorer::kUnmatched;
constexpr double kFactorOfMatch = std::numbers::sqrt2;
constexpr double kFactorOfFurtherMatch = 2.5;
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

// Branch and bound over the assignments, which grow match by match. There can be hundreds of
// millions, but a further match never lessens the scatter of the masses or of the intensity ratios.
// That limits what any continuation can score, and most are given up after two or three matches.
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
    for (int k = m_size - 1; k >= 0; --k) m_shareFrom[k] = m_shareFrom[k + 1] + ShareOf(k);
  }

  Scored Run(int first, int last, double tolerance) {
    m_last = last;
    m_matches.resize(m_size);
    for (int k = 0; k < m_size; ++k) {
      for (int j = first; j <= last; ++j) {
        const double error = m_masses[j] - m_massesTheory[k];
        if (!(std::abs(error) < tolerance)) continue;
        m_matches[k].push_back(
            {k, j, error, std::log(std::abs(m_intensities[j] / m_intensitiesTheory[k]))});
      }
    }
    if (std::ranges::all_of(m_matches, &std::vector<Match>::empty)) return {};

    int& single = m_assignment[IndexOfHighest(m_intensitiesTheory, 0, m_size - 1)];
    single = IndexOfHighest(m_intensities, first, last);
    Score();
    single = kUnmatched;
    m_isSingleBest = true;
    Extend({});
    return m_best;
  }

 private:
  struct Match {
    int theoretical = -1, measured = -1;
    double error = 0.0, logRatio = 0.0;
  };

  struct Partial {
    Match last;
    int count = 0;
    double meanError = 0.0, squaredScatter = 0.0;
    double ratioScatter = 0.0;  // at most twice the distance of all log ratios from any one value
    double share = 0.0;         // of the theoretical intensity
    int halvings = 0;
  };

  double ShareOf(int k) const { return std::abs(m_intensitiesTheory[k]) / m_total; }

  Partial With(Partial partial, const Match& match) const {
    if (partial.count > 0) {
      partial.halvings += HalvingsOfGap(match.theoretical - partial.last.theoretical,
                                        match.measured - partial.last.measured);
      partial.ratioScatter += std::abs(match.logRatio - partial.last.logRatio);
    } else if (match.theoretical > 0 && m_intensitiesTheory[0] > kStrongFirstPeak) {
      partial.halvings = 1;
    }
    const double deviation = match.error - partial.meanError;
    partial.meanError += deviation / ++partial.count;
    partial.squaredScatter += deviation * (match.error - partial.meanError);
    partial.share += ShareOf(match.theoretical);
    partial.last = match;
    return partial;
  }

  // The logarithm of the score if all further peaks matched perfectly.
  double LogOfBound(const Partial& partial) const {
    const int next = partial.last.theoretical + 1;
    const int count = partial.count + std::min(m_size - next, m_last - partial.last.measured);
    return count * std::log(kFactorOfMatch) + (count - 1) * std::log(kFactorOfFurtherMatch) -
           partial.halvings * std::numbers::ln2 -
           partial.squaredScatter / (2.0 * m_sigma * m_sigma) - partial.ratioScatter +
           kPowerOfCoverage * std::log(partial.share + m_shareFrom[next]);
  }

  void Extend(const Partial& partial) {
    constexpr double kRounding = 1e-9;
    if (partial.count >= 2) Score();
    for (int k = partial.last.theoretical + 1; k < m_size; ++k) {
      for (const Match& match : m_matches[k]) {
        if (match.measured <= partial.last.measured) continue;
        const Partial longer = With(partial, match);
        if (!(LogOfBound(longer) + kRounding >= m_logOfBest)) continue;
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
  int m_last = 0;
  double m_total = 0.0;
  std::vector<int> m_assignment;
  std::vector<double> m_shareFrom;            // of the theoretical peaks from each one on
  std::vector<std::vector<Match>> m_matches;  // that each theoretical peak can have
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
