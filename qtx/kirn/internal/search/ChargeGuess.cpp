/*
 * Rates each charge from 1 to the limit by how many neighbours in a charge series it foretells
 * around one peak. Guess walks from the assumed charge first upwards and then downwards, and ends
 * each row at the first partner that is absent or that confirm rejects. The two public functions
 * differ only in confirm: one compares the sizes of the peaks, the other rejects none but rewards
 * isotope peaks.
 */
#include "qtx/kirn/internal/search/ChargeGuess.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

// confirm(candidate, partner, its charge, direction) gives a bonus, or nothing to end the row.
template <class Confirm>
ChargeGuess Guess(const KirnPeakList& peaks, const ChargeQuestion& question, Confirm confirm) {
  constexpr double kTolerance = 0.7;  // in m/z
  const tagKirnPeak& candidate = peaks[peaks.FindNearestPeak(question.mz)];
  const double massPerCharge = candidate.mass - question.carrierMass;
  ChargeGuess guess;
  guess.highestWithSinglyCharged = std::max(
      SaturatingCast<int>((question.highestMass - question.carrierMass) / massPerCharge), 1);

  double best = 0.0;
  for (int charge = 1; charge <= question.chargeLimit; ++charge) {
    double score = 0.0;
    for (const int direction : {1, -1}) {
      for (int other = charge + direction; 1 <= other && other <= question.chargeLimit;
           other += direction) {
        // A candidate at 501 with a carrier of 1 and charge 2 has a mass of 1000, so charge 3 is
        // expected at 334.33 and charge 1 at 1001.
        const double predicted = charge * massPerCharge / other + question.carrierMass;
        const tagKirnPeak& partner = peaks[peaks.FindNearestPeak(predicted)];
        if (!(std::abs(partner.mass - predicted) < kTolerance)) break;
        const std::optional<double> bonus = confirm(candidate, partner, other, direction);
        if (!bonus) break;
        // Without a bonus, one, two and three peaks score 1, 3 and 7. The score is carried from
        // the upward row into the downward one, so both count together.
        score = 2.0 * (score + *bonus) + 1.0;  // each further peak doubles it
      }
    }
    guess.scores.push_back(score);
    if (score >= best && score > 0.0) {
      guess.charge = charge;
      // Here best still belongs to the lower charges: a score of 7 after a best of 3 leads by 5.5.
      guess.lead = score - 0.5 * best;
      best = score;
    }
  }
  return guess;
}

}  // namespace

ChargeGuess GlobalChargeGuessTOF(const KirnPeakList& peaks, const ChargeQuestion& question) {
  return Guess(peaks, question,
               [](const tagKirnPeak& candidate, const tagKirnPeak& partner, int, int direction) {
                 const bool counts = direction > 0 ? partner.intensity * partner.width <
                                                         candidate.intensity * candidate.width
                                                   : partner.intensity > 0.3 * candidate.intensity;
                 return counts ? std::optional(0.0) : std::nullopt;
               });
}

ChargeGuess GlobalChargeGuess(const KirnPeakList& peaks, const ChargeQuestion& question) {
  return Guess(
      peaks, question, [&](const tagKirnPeak&, const tagKirnPeak& partner, int charge, int) {
        constexpr double kTolerance = 0.1, kBonusOfIsotope = 4.0;
        const double distance = 1.0 / charge;
        double bonus = 0.0;
        for (const double mass : {partner.mass + distance, partner.mass - distance}) {
          // For charge 2 the peak found must lie between 0.4 and 0.6 from the partner. One on each
          // side gives a bonus of 8, and a first partner then scores 17 instead of 1.
          const double found = std::abs(peaks[peaks.FindNearestPeak(mass)].mass - partner.mass);
          if (std::abs(found - distance) < kTolerance) bonus += kBonusOfIsotope;
        }
        return std::optional(bonus);
      });
}

}  // namespace ZELM::QTX::internal
