#include "qtx/isotopes/internal/PatternScores.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/numerics/fits/MedFit.h"

namespace ZELM::QTX::internal {
namespace {

using Lines = std::span<const MatchedLine>;

double Square(double x) { return x * x; }

// The weighted root mean square; 0 without weight.
class RootMeanSquare {
 public:
  void Add(double value, double weight) {
    m_sum += std::abs(weight) * Square(value);
    m_weight += weight;
  }
  double Value() const { return m_weight > 0.0 ? std::sqrt(m_sum / m_weight) : 0.0; }

 private:
  double m_sum = 0.0, m_weight = 0.0;
};

// Compares both patterns with their strongest lines at 1. Lines without a peak count as 0.
void CalculateSigma(Lines lines, PatternScores& scores) {
  const auto measured = [](const MatchedLine& line) {
    return line.matched ? line.measuredIntensity : 0.0;
  };
  const double largestMeasured = measured(std::ranges::max(lines, {}, measured));
  const double largest = std::ranges::max(lines, {}, &MatchedLine::intensity).intensity;
  RootMeanSquare intensity, mass;
  for (const MatchedLine& line : lines) {
    const double height = measured(line) / largestMeasured;
    intensity.Add(height - line.intensity / largest, 1.0);
    mass.Add(line.Error() * height, 1.0);
  }
  scores.sigmaIntensity = intensity.Value();
  scores.sigmaMass = mass.Value();
  scores.sigma = std::hypot(scores.sigmaIntensity, scores.sigmaMass);
}

// A line's share of the matched intensity, in the calculated and in the measured pattern.
struct Shares {
  double calculated, measured;
};

// Adds the constant to all measured shares that fits them best to the calculated ones, and scales
// them back. What is larger than a tenth of the strongest line is no error of the baseline. Two
// lines get no constant, since one would fit any ratio of them.
//
// A constant t turns a measured share m into (m + t) / (1 + n t). The squared errors against the
// calculated shares p are least where the sum of (p - m + t (n p - 1)) (1 - n m) is 0. Lines
// without a match have no share in either pattern here.
void CorrectBaseline(Lines lines, std::span<Shares> shares) {
  constexpr double kLargestOffset = 0.1;
  if (lines.size() <= 2) return;
  const double n = static_cast<double>(lines.size());
  double atZero = 0.0, slope = 0.0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const auto [p, m] = lines[i].matched ? shares[i] : Shares{};
    atZero += (p - m) * (1.0 - n * m);
    slope += (n * p - 1.0) * (1.0 - n * m);
  }
  const double offset = -atZero / slope;
  const double largest = std::ranges::max(shares, {}, &Shares::measured).measured;
  if (!(std::abs(offset) <= kLargestOffset * largest) || 1.0 + n * offset <= 0.0) return;
  for (Shares& share : shares) share.measured = (share.measured + offset) / (1.0 + n * offset);
}

// Over the distances to the next line and the one after it; the last line takes no part.
double SpacingDeviation(Lines lines, std::span<const Shares> shares) {
  RootMeanSquare deviation;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    for (std::size_t j = i + 1; j <= i + 2 && j + 1 < lines.size(); ++j) {
      deviation.Add(lines[j].Error() - lines[i].Error(),
                    std::sqrt(std::max(shares[i].measured * shares[j].measured, 0.0)));
    }
  }
  return deviation.Value();
}

void CalculateStdDev(Lines lines, std::span<const Shares> shares, PatternScores& scores) {
  constexpr double kWeightFloor = 0.05;
  RootMeanSquare weightedResidual, massDeviation;
  double squaredResidual = 0.0, meanMass = 0.0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const auto [calculated, measured] = shares[i];
    squaredResidual += Square(calculated - measured);
    weightedResidual.Add(calculated - measured,
                         1.0 / std::sqrt(std::max(lines[i].intensity, kWeightFloor)));
    massDeviation.Add(lines[i].Error(), measured);
    scores.meanErrorDa += measured * lines[i].Error();
    meanMass += measured * lines[i].measuredMass;
  }
  scores.intensityResidual = std::sqrt(squaredResidual);
  scores.weightedResidual = weightedResidual.Value();
  scores.massDeviation = massDeviation.Value();
  scores.spacingDeviation = SpacingDeviation(lines, shares);
  scores.meanErrorPPM = scores.meanErrorDa / meanMass * MassTolerance::kPPM;
  scores.firstErrorDa = lines[0].Error();
  scores.firstErrorPPM = lines[0].Error() / lines[0].measuredMass * MassTolerance::kPPM;
}

double MedianOfMatched(std::span<const PatternScores> formulas, double PatternScores::*score) {
  std::vector<double> values;
  for (const PatternScores& formula : formulas) {
    if (formula.matched) values.push_back(formula.*score);
  }
  double median = 0.0;
  CMedFit().medfit(values, static_cast<int>(values.size()), &median, 0.5);
  return median;
}

}  // namespace

PatternScores ScorePattern(Lines lines) {
  double calculated = 0.0, measured = 0.0;
  for (const MatchedLine& line : lines) {
    if (!line.matched) continue;
    calculated += line.intensity;
    measured += line.measuredIntensity;
  }
  PatternScores scores;
  if (calculated <= 0.0) return scores;
  scores.matched = true;
  scores.firstLineFound = lines[0].matched;
  scores.scale = measured / calculated;

  std::vector<Shares> shares;
  shares.reserve(lines.size());
  for (const MatchedLine& line : lines) {
    shares.push_back({line.intensity / calculated, line.measuredIntensity / measured});
  }
  CorrectBaseline(lines, shares);
  CalculateSigma(lines, scores);
  CalculateStdDev(lines, shares, scores);
  return scores;
}

// What is usual among the candidates is the unit, so that intensities and masses weigh the same. A
// formula that is usual in both gets erf(1), which is 0.84.
void CalculateCombinedScore(std::span<PatternScores> formulas, double PatternScores::*deviation) {
  const double usualResidual = MedianOfMatched(formulas, &PatternScores::weightedResidual);
  const double usualDeviation = MedianOfMatched(formulas, deviation);
  const auto against = [](double score, double usual) {
    return usual == 0.0 ? 0.0 : std::sqrt(score / usual);
  };
  for (PatternScores& formula : formulas) {
    if (!formula.matched) continue;
    formula.combined = std::erf(0.5 * (against(formula.weightedResidual, usualResidual) +
                                       against(formula.*deviation, usualDeviation)));
  }
}

}  // namespace ZELM::QTX::internal
