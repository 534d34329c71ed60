#include "qtx/recalibration/internal/kwb/PPGSignals.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/recalibration/internal/PolymerSeries.h"

// Polypropylene glycol gives a series of peaks one repeat unit apart. The most intense peak near
// each member may still be a foreign one. Their errors tell: those of the true peaks change little
// from member to member. So a peak that certainly belongs to the series, one with both neighbours
// in place, is the anchor, and from there the error is followed up and down. A peak that breaks it
// gives way to a weaker one that does not.

namespace ZELM::QTX::internal {
namespace {

using Vector = std::vector<double>;

constexpr PolymerSeries kPPG = kPolypropyleneGlycol;
constexpr double kUsualRange = 4000.0;

struct Signal {
  double mass;
  double intensity;
};
using Signals = std::vector<Signal>;

double HighestMass(const KWBSettings& settings, double heaviestPeak) {
  return std::min(std::max(kUsualRange, heaviestPeak + kPPG.repeatUnit), settings.maxMass);
}

// The members reach one or two units beyond the range, since their peaks may lie within it.
Signals MostIntenseOfEachMember(const KWBSettings& settings, const Signals& peaks) {
  // Intensities are in counts, unless none is above 1.
  constexpr double kOneCount = 1.0, kLeastShare = 1e-3;
  double heaviest = 0.0, strongest = 0.0;
  for (const Signal& peak : peaks) {
    heaviest = std::max(heaviest, peak.mass);
    strongest = std::max(strongest, peak.intensity);
  }
  const double weakest = strongest > kOneCount ? kOneCount : kLeastShare * strongest;

  Signals selected;
  for (const double member :
       kPPG.Members(settings.minMass - 2.0 * kPPG.repeatUnit,
                    HighestMass(settings, heaviest) + 1.5 * kPPG.repeatUnit)) {
    Signal best = {0.0, weakest};
    for (const Signal& peak : peaks) {
      const double window = settings.massWindow * std::max(1.0, peak.mass / 1000.0);
      if (std::abs(peak.mass - member) < window && peak.intensity > best.intensity) best = peak;
    }
    if (best.intensity > weakest) selected.push_back(best);
  }
  return selected;
}

// The first signal that lies one repeat unit from both neighbours, and has no stronger one beside
// it.
std::int64_t Anchor(const Signals& signals, double massWindow) {
  constexpr double kTolerance = 0.2;
  const auto isStep = [&](std::int64_t i) {
    return std::abs(signals[i + 1].mass - signals[i].mass - kPPG.repeatUnit) < kTolerance;
  };
  for (std::int64_t i = 1; i + 1 < std::ssize(signals); ++i) {
    const auto overshadows = [&](const Signal& other) {
      return std::abs(other.mass - signals[i].mass) < massWindow * signals[i].mass / 1000.0 &&
             other.intensity > signals[i].intensity;
    };
    if (isStep(i - 1) && isStep(i) && std::ranges::none_of(signals, overshadows)) return i;
  }
  return std::max<std::int64_t>(std::ssize(signals) - 2, 0);
}

double OffsetOf(double mass) { return mass - kPPG.NearestMember(mass); }

// From the anchor to one end. A signal that cannot be repaired gets the mass 0.
void FollowOffset(Signals& signals, std::int64_t anchor, int direction, const Signals& peaks) {
  constexpr double kTolerance = 0.3;
  constexpr double kWeakestShare = 0.25;
  double offset = OffsetOf(signals[anchor].mass);
  for (std::int64_t i = anchor + direction; 0 <= i && i < std::ssize(signals); i += direction) {
    Signal& signal = signals[i];
    const double expected = kPPG.NearestMember(signal.mass) + offset;
    if (std::abs(signal.mass - expected) > kTolerance) {
      const auto better = std::ranges::find_if(peaks, [&](const Signal& peak) {
        return std::abs(peak.mass - expected) < kTolerance &&
               peak.intensity > kWeakestShare * signal.intensity;
      });
      signal = better != peaks.end() ? *better : Signal{0.0, 0.0};
    }
    if (signal.mass > 0.0) offset = OffsetOf(signal.mass);
  }
}

}  // namespace

Vector PPGReferenceMasses(const KWBSettings& settings, double heaviestPeak) {
  return kPPG.Members(settings.minMass, HighestMass(settings, heaviestPeak));
}

void ReduceToPPGSignals(const KWBSettings& settings, Vector& masses, Vector& intensities) {
  Signals peaks;
  for (std::size_t i = 0; i < masses.size(); ++i) peaks.push_back({masses[i], intensities[i]});
  Signals signals = MostIntenseOfEachMember(settings, peaks);
  if (!signals.empty()) {
    const std::int64_t anchor = Anchor(signals, settings.massWindow);
    for (const int direction : {1, -1}) FollowOffset(signals, anchor, direction, peaks);
  }
  masses.clear();
  intensities.clear();
  for (const Signal& signal : signals) {
    if (signal.mass <= 0.0) continue;
    masses.push_back(signal.mass);
    intensities.push_back(signal.intensity);
  }
}

}  // namespace ZELM::QTX::internal
