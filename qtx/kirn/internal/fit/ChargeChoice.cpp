#include "qtx/kirn/internal/fit/ChargeChoice.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/kirn/FuzzyLogic.h"

// Residuals alone do not tell the charge: a pattern of twice the charge has a peak wherever there
// is one. So a charge that fits nearly as well as the closest one wins if the measured peaks match
// its pattern much better (local score), or if the molecule shows at other charges as well (global
// score). The better the scores, the worse its fit may be. The factors belong to the method.

namespace ZELM::QTX::internal {
namespace {

using Charges = std::span<const ChargeEvidence>;

// 0.5 at the mean of all charges, and 0.05 two root mean squares below.
double GradeOfScore(Charges charges, const ChargeEvidence& charge, double ChargeEvidence::*score) {
  double sum = 0.0, squares = 0.0;
  for (const ChargeEvidence& other : charges) {
    sum += other.*score;
    squares += other.*score * other.*score;
  }
  const double mean = sum / charges.size();
  return CFuzzyLogic::SigmoidMembership(mean, mean - 2.0 * std::sqrt(squares / charges.size()),
                                        charge.*score);
}

std::vector<int> WithShiftBetween(Charges charges, double low, double high) {
  std::vector<int> indices;
  for (int i = 0; i < std::ssize(charges); ++i) {
    if (!(charges[i].mzShift < low || charges[i].mzShift > high)) indices.push_back(i);
  }
  return indices;
}

// How a charge compares with the one that fits closest.
struct Contest {
  const ChargeEvidence& charge;
  const ChargeEvidence& closest;

  bool FitsWithin(double factor) const { return charge.chi2 < factor * closest.chi2; }
  bool MatchesBetterBy(double factor) const {
    return charge.localScore > factor * closest.localScore;
  }
  bool MakesUpByMatching() const {
    return (FitsWithin(1.25) && MatchesBetterBy(3.0)) || (FitsWithin(1.5) && MatchesBetterBy(10.0));
  }
  bool HasChargeSeries() const {
    return FitsWithin(2.5) && charge.globalScore > 2.5 * closest.globalScore &&
           charge.globalScore > 8.0;
  }
  bool IsRival(bool isLarge) const {
    if (isLarge) return FitsWithin(1.25) || HasChargeSeries();
    return (FitsWithin(1.15) && charge.localScore >= 0.8 * closest.localScore) ||
           MakesUpByMatching() || (HasChargeSeries() && MatchesBetterBy(3.0));
  }
};

ChargeChoice Select(Charges charges, const std::vector<int>& admitted, bool isLarge) {
  const int closest = std::ranges::min(admitted, {}, [&](int i) { return charges[i].chi2; });
  int best = closest;
  for (const int i : admitted) {
    const Contest contest{charges[i], charges[closest]};
    if ((contest.FitsWithin(1.15) && charges[i].localScore >= charges[best].localScore) ||
        (contest.MakesUpByMatching() && charges[i].localScore > charges[best].localScore)) {
      best = i;
    }
  }

  // A rival that other charge states confirm far better wins after all.
  int rivals = 0;
  double scoreToBeat = std::max(3.0 * charges[best].globalScore, 1.0);
  for (const int i : admitted) {
    if (!Contest{charges[i], charges[closest]}.IsRival(isLarge)) continue;
    ++rivals;
    if (charges[i].globalScore > scoreToBeat) scoreToBeat = charges[best = i].globalScore;
  }
  return {best, rivals <= 1};
}

}  // namespace

ChargeChoice SelectPatternFuzzy(Charges charges) {
  const double leastChi2 = std::ranges::min(charges, {}, &ChargeEvidence::chi2).chi2;
  ChargeChoice choice;
  double best = 0.0, second = 0.0;
  for (int i = 0; i < std::ssize(charges); ++i) {
    const ChargeEvidence& charge = charges[i];
    const double grade = CFuzzyLogic::CompensatoryAnd4(
        CFuzzyLogic::GaussTrapezoidMembership(-0.08499999999999999, -0.05, 0.2, 0.225,
                                              charge.mzShift),
        CFuzzyLogic::HalfGaussMembership(0.205, 0.0, charge.chi2 / leastChi2 - 1.0),
        GradeOfScore(charges, charge, &ChargeEvidence::localScore),
        GradeOfScore(charges, charge, &ChargeEvidence::globalScore), 0.8);
    if (grade > best) {
      second = best;
      best = grade;
      choice.index = i;
    } else if (grade > second) {
      second = grade;
    }
  }
  choice.isTrusted = best > 0.1 && second <= 0.7 * best;
  return choice;
}

// The shifts are in m/z. Where none is usual, larger ones are admitted, and then all.
ChargeChoice SelectPatternByShift(Charges charges) {
  std::vector<int> admitted = WithShiftBetween(charges, -0.12, 0.25);
  if (admitted.empty()) admitted = WithShiftBetween(charges, -0.2, 0.3);
  if (admitted.empty()) admitted = WithShiftBetween(charges, -HUGE_VAL, HUGE_VAL);
  return Select(charges, admitted, false);
}

ChargeChoice SelectPatternByMass(Charges charges) {
  constexpr double kLargeMass = 4000.0;
  const bool isLarge =
      std::ranges::max_element(charges, {}, &ChargeEvidence::globalScore)->mass > kLargeMass;
  return {Select(charges, WithShiftBetween(charges, -HUGE_VAL, HUGE_VAL), isLarge).index, true};
}

}  // namespace ZELM::QTX::internal
