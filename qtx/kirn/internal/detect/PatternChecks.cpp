/*
 * Decides which fitted patterns stay. CheckPeak judges one candidate against those already
 * accepted and leaves HasLargerICATPartner in it. ApplyFinalFilter judges a whole list by the full
 * threshold and reads that flag again, both for the threshold and for the comparison with
 * neighbours. RemoveCrazyPatterns compares records by mass, charge and goodness alone. Both list
 * functions first mark what goes and erase it in one step at the end, so that positions stay valid
 * meanwhile.
 */
#include "qtx/kirn/internal/detect/PatternChecks.h"

#include <cmath>

#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/kirn/internal/detect/LabelledPartners.h"

namespace ZELM::QTX::internal {
namespace {

using Record = tagKirnFinderResult;

bool MeetsThresholds(const Record& record, const KirnSettings& settings, double highestIntensity,
                     double shareOfThreshSN) {
  // The flag may be set while the settings hold no labels; the usual threshold then applies.
  const double threshSN = record.HasLargerICATPartner && settings.labels
                              ? settings.labels->partnerThreshSN
                              : settings.threshSN;
  return record.m_dIntensity >= settings.relativeThreshold * highestIntensity &&
         record.m_dIntensity >= settings.minimumIntensity &&
         record.m_dIntensity <= settings.maximumIntensity &&
         record.m_dSNRatio > shareOfThreshSN * threshSN;
}

bool IsExcluded(double mass, const std::vector<double>& ranges) {
  // The list holds lower and upper bounds in turn. The bounds themselves are not excluded, and a
  // last number without a partner is ignored.
  for (std::size_t i = 0; i + 1 < ranges.size(); i += 2) {
    if (ranges[i] < mass && mass < ranges[i + 1]) return true;
  }
  return false;
}

// In fragment spectra patterns are an isotope apart at least, and two from one twice as high.
bool IsCrowded(const Record& record, const RecordsByMass& accepted) {
  // Beside an accepted pattern of 300, one of 100 is crowded up to 2.2 away, since 150 exceeds
  // 100; beside one of equal height only below 1.2.
  return accepted.AnyNear(record.m_dMass, 2.2, [&](const RecordsByMass::Entry& other) {
    return std::abs(other.mass - record.m_dMass) < 1.2 ||
           0.5 * other.intensity > record.m_dIntensity;
  });
}

// Whether a record is a hundred times better within the span of the pattern, or some thirty times
// from an isotope below it to just above. Records that are gone do not count. Isotopes lie the
// closer the higher the charge is, if it can be relied on. A labelled partner may be that much
// weaker than its stronger form, but not than anything.
bool IsDominated(const KirnRecords& records, const std::vector<bool>& isGone, std::ptrdiff_t i) {
  constexpr double kMargin = 0.5, kMostOverPartner = 50.0;
  const Record& record = records[i];
  const double isotope = kPeptideIsotopeDistance / (record.TrustCharge ? record.Charge : 1);
  // Three peaks at charge 1 span about 3.5 m/z, at a trusted charge of 3 about 1.5.
  const double span = record.NumPeaksPattern * isotope + kMargin;
  const double leastHeight =
      record.HasLargerICATPartner ? kMostOverPartner * record.m_dIntensity : 0.0;
  for (const int direction : {-1, 1}) {
    const double near = direction < 0 ? isotope + kMargin : kMargin;
    // Starts at the record itself, which with a positive goodness cannot dominate itself. The
    // break relies on the order of the masses.
    for (std::ptrdiff_t k = i; 0 <= k && k < std::ssize(records); k += direction) {
      const double distance = std::abs(records[k].m_dMass - record.m_dMass);
      if (distance > std::max(span, near)) break;
      if (!isGone[k] && records[k].m_dIntensity >= leastHeight &&
          (distance <= near ? 0.03 : 0.01) * records[k].m_dGoodness > record.m_dGoodness)
        return true;
    }
  }
  return false;
}

void Erase(KirnRecords& records, const std::vector<bool>& isGone) {
  std::size_t i = 0;
  // Captured by reference, the counter is shared by any copies of the predicate that the library
  // makes.
  std::erase_if(records, [&](const Record&) { return isGone[i++]; });
}

}  // namespace

bool CheckPeak(Record& record, const RecordsByMass& accepted, const KirnSettings& settings,
               double highestIntensity) {
  constexpr double kShareOfThreshSN = 0.8;
  constexpr double kBroad = 0.8;  // in m/z
  // Has to come before the thresholds, which depend on the flag. Without labels it is cleared.
  record.Set_HasLargerICATPartner(settings.labels &&
                                  PeakHasICATPartner(record, accepted, *settings.labels));
  return MeetsThresholds(record, settings, highestIntensity, kShareOfThreshSN) &&
         record.m_dMass >= settings.startMass &&
         (record.m_dWidth <= kBroad || settings.kind.allowsBroadPeaks) &&
         record.Charge <= settings.chargeThreshold &&
         !IsExcluded(record.m_dMass, settings.exclusionMassRanges) &&
         !(settings.kind.IsFragmentSpectrum() && IsCrowded(record, accepted));
}

void ApplyFinalFilter(KirnRecords& records, const KirnSettings& settings, double highestIntensity,
                      Neighbours neighbours) {
  std::vector<bool> isGone(records.size());
  for (std::ptrdiff_t i = 0; i < std::ssize(records); ++i) {
    // Records below i are already judged; those above are not, and still count as neighbours.
    isGone[i] = !MeetsThresholds(records[i], settings, highestIntensity, 1.0) ||
                (neighbours == Neighbours::kDominate && IsDominated(records, isGone, i));
  }
  Erase(records, isGone);
}

void RemoveCrazyPatterns(KirnRecords& records) {
  constexpr double kSamePeak = 0.5, kNextIsotope = 1.1;
  const RecordsByMass byMass(records);
  std::vector<bool> isGone(records.size());
  // A record that is marked already still removes others, so what goes does not depend on the
  // order of the list.
  for (const Record& better : records) {
    byMass.ForEachNear(better.m_dMass, kNextIsotope, [&](const RecordsByMass::Entry& entry) {
      const Record& other = records[entry.position];
      const double distance = other.m_dMass - better.m_dMass;
      const bool isOnSamePeak =
          std::abs(distance) < kSamePeak && other.m_dGoodness < 0.2 * better.m_dGoodness;
      // This holds only for records above the better one; one m/z below it nothing is removed.
      const bool isOnIsotope =
          distance > 0.0 && better.Charge == 1 && other.m_dGoodness < 0.1 * better.m_dGoodness;
      if (&other != &better && (isOnSamePeak || isOnIsotope)) isGone[entry.position] = true;
    });
  }
  Erase(records, isGone);
}

}  // namespace ZELM::QTX::internal
