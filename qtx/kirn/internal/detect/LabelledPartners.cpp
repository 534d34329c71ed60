/*
 * Relates records whose masses lie apart by given label distances. The matching goes through
 * RecordsByMass, whose entries carry positions in the records, so records must not be reordered
 * while an index or a family is in use; new ones are only appended. Without multiplexing, records
 * are compared pair by pair. With it, MatchLabelPatterns builds families with one slot per label,
 * which then serve both to add missing members and to mark records.
 */
#include "qtx/kirn/internal/detect/LabelledPartners.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace ZELM::QTX::internal {
namespace {

using Record = tagKirnFinderResult;
using Entry = RecordsByMass::Entry;

// Lower than every real position, so the maximum over a family is a member that is there.
// MatchLabelPatterns relies on this.
constexpr int kMissing = -1;

// Looks on both sides, as the record may be the lighter or the heavier partner. Equal
// signal-to-noise ratios do not count as stronger, so a record never beats itself.
bool HasStrongerAt(const Record& record, const RecordsByMass& others, double distance) {
  const auto isStronger = [&](const Entry& other) {
    return other.snRatio > record.m_dSNRatio &&
           std::abs(distance - std::abs(other.mass - record.m_dMass)) < kLabelTolerance;
  };
  return others.AnyNear(record.m_dMass - distance, kLabelTolerance, isStronger) ||
         others.AnyNear(record.m_dMass + distance, kLabelTolerance, isStronger);
}

// The unlabelled form comes first: distances of 4 and 8 give the offsets 0, 4 and 8, and a family
// has its slots in the same order.
std::vector<double> OffsetsOf(const LabelSettings& labels) {
  std::vector<double> offsets = {0.0};
  offsets.insert(offsets.end(), labels.distances.begin(), labels.distances.end());
  return offsets;
}

// Of the records near a mass a strong one if there is any, and then the nearest.
int BestMemberAt(const RecordsByMass& byMass, double mass, double threshSN) {
  // False sorts before true, so strength goes before distance: with a threshold of 3, a ratio of 5
  // at 0.03 off beats a ratio of 2 at 0.01 off.
  const auto rank = [&](const Entry& entry) {
    return std::pair(!(entry.snRatio >= threshSN), std::abs(entry.mass - mass));
  };
  const Entry* best = nullptr;
  byMass.ForEachNear(mass, kLabelTolerance, [&](const Entry& entry) {
    // The address is used after the callback has returned, so ForEachNear has to pass the stored
    // entries themselves.
    if (best == nullptr || rank(entry) < rank(*best)) best = &entry;
  });
  return best != nullptr ? best->position : kMissing;
}

// Holds if the part differs from the whole only by missing slots: {4, -1, 9} is part of {4, 6, 9}
// but not of {4, 6, -1}.
bool IsPartOf(const LabelFamily& part, const LabelFamily& whole) {
  return part != whole &&
         std::ranges::equal(part, whole, [](int a, int b) { return a == b || a == kMissing; });
}

class PartnerAdder {
 public:
  PartnerAdder(KirnRecords& records, const CCalibrator& calibrator, int points)
      : m_records(records),
        m_calibrator(calibrator),
        m_firstMass(calibrator.IndexToMass(0)),
        m_lastMass(calibrator.IndexToMass(points - 1)) {}

  // A record that is the partner of a lighter one starts no family, and nothing is added beyond the
  // heaviest record.
  void AddToSingles(std::vector<double> distances) {
    std::erase(distances, 0.0);
    // Index and flags cover the original records only. Copies appended in the loop are neither
    // found as partners nor given partners of their own.
    const RecordsByMass byMass(m_records);
    // Takes the last record as the heaviest, so the records must come in ascending order of mass.
    // That order also lets a lighter record mark its partners before their turn comes.
    const double heaviest = m_records.back().m_dMass;
    std::vector<bool> isPartner(m_records.size());
    for (std::size_t i = 0; i < isPartner.size(); ++i) {
      if (isPartner[i]) continue;
      for (const double distance : distances) {
        const double mass = m_records[i].m_dMass + distance;
        // Further distances are skipped as well, which requires them to ascend.
        if (heaviest <= mass - kLabelTolerance) break;
        bool isThere = false;
        // The chained assignment flags every record near that mass, not just the nearest, and
        // notes that there was one.
        byMass.ForEachNear(mass, kLabelTolerance,
                           [&](const Entry& entry) { isThere = isPartner[entry.position] = true; });
        if (!isThere) AddMoved(i, distance);
      }
    }
  }

  // Missing members are copies of the highest one.
  void AddToFamilies(const std::vector<LabelFamily>& families, const std::vector<double>& offsets) {
    // Remembers the copies made here, so that families expecting a member at the same mass do not
    // add it twice.
    RecordsByMass added;
    for (const LabelFamily& family : families) {
      const auto highest = std::ranges::max_element(family, {}, [&](int member) {
        return member == kMissing ? -HUGE_VAL : m_records[member].m_dIntensity;
      });
      for (std::size_t k = 0; k < family.size(); ++k) {
        // With offsets 0, 4 and 8 and the highest member in slot 1 at mass 504, a missing slot 0
        // is placed at 500 and a missing slot 2 at 508.
        const double distance = offsets[k] - offsets[highest - family.begin()];
        const double mass = m_records[*highest].m_dMass + distance;
        if (family[k] != kMissing ||
            added.AnyNear(mass, kLabelTolerance, [](const Entry&) { return true; }))
          continue;
        if (AddMoved(*highest, distance)) added.Add(m_records.back());
      }
    }
  }

 private:
  bool AddMoved(std::size_t source, double distance) {
    // Works on a copy, because the push_back below may move all records. Callers pass a position
    // rather than a reference for the same reason.
    Record record = m_records[source];
    record.m_dMass += distance;
    if (!(m_firstMass <= record.m_dMass && record.m_dMass <= m_lastMass)) return false;

    for (double Record::*mass :
         {&Record::MassMIso, &Record::MassMIsoGaussian, &Record::MassCentroid,
          &Record::StartMassPattern, &Record::EndMassPattern}) {
      record.*mass += distance;
    }
    if (record.m_bMassMIsoEMG) record.MassMIsoEMG += distance;
    for (double& mass : record.MassesPattern) mass += distance;
    for (double& mass : record.PatternMasses) mass += distance;
    record.Resolution = record.m_dMass / record.m_dWidth;
    // Indices are derived anew from the shifted masses, since one distance in mass need not span
    // the same number of points everywhere. The masses must therefore be moved first.
    record.StartIndexPattern = m_calibrator.MassToDIndex(record.StartMassPattern);
    record.EndIndexPattern = m_calibrator.MassToDIndex(record.EndMassPattern);
    for (int* index : {&record.LimitedStartIndexPattern, &record.LimitedEndIndexPattern}) {
      *index = m_calibrator.MassToIndex(m_calibrator.IndexToMass(*index) + distance);
    }
    m_records.push_back(std::move(record));
    return true;
  }

  KirnRecords& m_records;
  const CCalibrator& m_calibrator;
  double m_firstMass, m_lastMass;
};

}  // namespace

bool PeakHasICATPartner(const Record& record, const RecordsByMass& others,
                        const LabelSettings& labels) {
  constexpr double kSameDistance = 0.02;
  const std::vector<double>& distances = labels.distances;
  for (std::size_t i = 0; i < distances.size(); ++i) {
    if (HasStrongerAt(record, others, distances[i])) return true;
    for (std::size_t j = 0; labels.isMultiplex && j < i; ++j) {
      const double between = distances[i] - distances[j];
      // A difference close to a given distance is tested as that distance anyway. Of the distances
      // 4, 8 and 9, the difference 8 - 4 is skipped, while 9 - 4 = 5 and 9 - 8 = 1 are tried.
      const bool isNew = std::ranges::none_of(
          distances, [&](double given) { return std::abs(between - given) < kSameDistance; });
      if (isNew && HasStrongerAt(record, others, between)) return true;
    }
  }
  return false;
}

// Every record is tried as every label; the others then have their places.
std::vector<LabelFamily> MatchLabelPatterns(const KirnRecords& records, const LabelSettings& labels,
                                            double threshSN) {
  const std::vector<double> offsets = OffsetsOf(labels);
  const RecordsByMass byMass(records);
  // The same family turns up from several of its members; the set keeps it once.
  std::set<LabelFamily> found;
  LabelFamily family(offsets.size());
  for (int anchor = 0; anchor < std::ssize(records); ++anchor) {
    for (std::size_t label = 0; label < offsets.size(); ++label) {
      unsigned int strong = 0;
      for (std::size_t k = 0; k < offsets.size(); ++k) {
        // With offsets 0, 4 and 8, an anchor tried as slot 1 expects partners 4 below and 4 above
        // itself.
        family[k] =
            k == label ? anchor
                       : BestMemberAt(byMass, records[anchor].m_dMass + offsets[k] - offsets[label],
                                      threshSN);
        if (k != label && family[k] != kMissing && records[family[k]].m_dSNRatio >= threshSN)
          ++strong;
      }
      // The anchor itself is not counted, so at least one other strong member is needed even if
      // strongCount is 0.
      if (strong >= std::max(labels.strongCount, 1u)) found.insert(family);
    }
  }

  std::vector<std::vector<const LabelFamily*>> familiesOf(records.size());
  for (const LabelFamily& candidate : found) {
    for (const int member : candidate) {
      if (member != kMissing) familiesOf[member].push_back(&candidate);
    }
  }
  std::vector<LabelFamily> families;
  for (const LabelFamily& candidate : found) {
    const auto completes = [&](const LabelFamily* other) { return IsPartOf(candidate, *other); };
    // A family that completes the candidate contains all of its members, so looking through the
    // families of a single member is enough. The pointers stay valid because the set no longer
    // changes.
    if (std::ranges::none_of(familiesOf[std::ranges::max(candidate)], completes))
      families.push_back(candidate);
  }
  return families;
}

void AddLabelledPartners(KirnRecords& records, const LabelSettings& labels, double threshSN,
                         const CCalibrator& calibrator, int points) {
  if (records.empty() || labels.distances.empty()) return;
  PartnerAdder adder(records, calibrator, points);
  if (!labels.isMultiplex) {
    adder.AddToSingles(labels.distances);
  } else if (labels.distances.front() > 0.0) {
    // The families are complete before the adder appends anything, so their positions refer to the
    // original records.
    adder.AddToFamilies(MatchLabelPatterns(records, labels, threshSN), OffsetsOf(labels));
  }
}

void CalcIntensitiesAreasICATPatterns(KirnRecords& records, const std::vector<double>& distances) {
  if (distances.empty() || !(distances.front() > 0.0)) return;
  const RecordsByMass byMass(records);
  for (int i = 0; i < std::ssize(records); ++i) {
    // Slot 0 is the record itself and slot k + 1 its partner at distance k. A partner found only
    // at the second of two distances leaves 0 in slot 1.
    std::vector<double> intensities(distances.size() + 1), areas(distances.size() + 1);
    intensities[0] = records[i].m_dIntensity;
    areas[0] = records[i].AreaPattern;
    for (std::size_t k = 0; k < distances.size(); ++k) {
      byMass.ForEachNear(records[i].m_dMass + distances[k], kLabelTolerance,
                         [&](const Entry& partner) {
                           // Only records later in the list count as partners. If several lie near
                           // one mass, the last one visited stays. A record without partners keeps
                           // its former values.
                           if (partner.position <= i) return;
                           intensities[k + 1] = partner.intensity;
                           areas[k + 1] = records[partner.position].AreaPattern;
                           records[i].Set_IntensitiesICATPatterns(intensities);
                           records[i].Set_AreasICATPatterns(areas);
                         });
    }
  }
}

void MarkLargerICATPartners(KirnRecords& records, const LabelSettings& labels, double threshSN) {
  if (!labels.isMultiplex) {
    const RecordsByMass byMass(records);
    for (Record& record : records)
      record.Set_HasLargerICATPartner(PeakHasICATPartner(record, byMass, labels));
    return;
  }
  // Flags are cleared first, since the loop below only sets them. It sets them for all members of
  // a family, the strongest included.
  for (Record& record : records) record.Set_HasLargerICATPartner(false);
  for (LabelFamily family : MatchLabelPatterns(records, labels, threshSN)) {
    // Missing slots have to go before the members are used as positions. The loop takes each
    // family by value for this.
    std::erase(family, kMissing);
    if (std::ranges::count_if(family, [&](int member) {
          return records[member].m_dSNRatio > threshSN;
        }) < labels.strongCount)
      continue;
    for (const int member : family) records[member].Set_HasLargerICATPartner(true);
  }
}

}  // namespace ZELM::QTX::internal
