/*
 * Ranks two samples together and scores the Mann-Whitney count on the normal scale. RankSum does
 * the counting on construction, and Standardised() only scales the result. CWDiff builds a new
 * RankSum for every shift, so each evaluation ranks all values again.
 */
#include "qtx/numerics/statistics/internal/RankSum.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/numerics/statistics/Ranking.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/StatisticalTests.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

std::vector<double> Joined(std::vector<double> x, const std::vector<double>& y) {
  x.insert(x.end(), y.begin(), y.end());
  return x;
}

}  // namespace

bool internal::IsTestable(const std::vector<double>& sample) {
  return std::ranges::all_of(sample, CStatisticalFunctions::IsFinite);
}

MidRanks::MidRanks(const std::vector<double>& values) {
  double sumT, sumT3;
  CRanking<unsigned int, double>::RankByValueWithTies(ranks, sumT, sumT3, values);
  ties = sumT3 - sumT;
}

RankSum::RankSum(const std::vector<double>& x, const std::vector<double>& y) {
  const double nx = x.size();
  const double ny = y.size();
  const double n = nx + ny;
  const MidRanks all(Joined(x, y));
  const auto endOfX = all.ranks.begin() + x.size();
  // Joined() puts x first, so the first nx ranks are its own. Taking off their least possible sum
  // leaves the count of pairs: x = {1, 3} and y = {2} give 1 + 3 - 3 = 1.
  statistic = std::accumulate(all.ranks.begin(), endOfX, 0.0) - 0.5 * nx * (nx + 1.0);
  mean = 0.5 * nx * ny;
  hasTies = all.ties > 0.0;
  // Asked first because the root would be of zero, give or take rounding, and because a single
  // value would divide 0 by 0.
  sigma =
      all.AreAllTied() ? 0.0 : std::sqrt(nx * ny / 12.0 * (n + 1.0 - all.ties / (n * (n - 1.0))));
}

double RankSum::Standardised(int alternative, bool correct) const {
  const double deviation = statistic - mean;
  double correction = 0.0;
  if (correct) {
    // The clamp pulls the deviation towards zero but never past it: 0.3 becomes 0, and -2 becomes
    // -1.5.
    if (alternative == CStatisticalTests::TWO_SIDED) correction = std::clamp(deviation, -0.5, 0.5);
    if (alternative == CStatisticalTests::LESS) correction = -0.5;
    if (alternative == CStatisticalTests::GREATER) correction = 0.5;
  }
  return sigma > 0.0 ? (deviation - correction) / sigma : 0.0;
}

double CWDiff::operator()(double shift) const {
  std::vector<double> shifted(m_x.size());
  std::ranges::transform(m_x, shifted.begin(), SubtractValue<double>(shift));
  return RankSum(shifted, m_y).Standardised(m_alternative, m_correct) - m_quantile;
}

void CWDiff::operator()(const std::vector<double>& shifts, std::vector<double>& values) const {
  values.resize(shifts.size());
  std::ranges::transform(shifts, values.begin(), [this](double shift) { return (*this)(shift); });
}

}  // namespace ZELM::QTX
