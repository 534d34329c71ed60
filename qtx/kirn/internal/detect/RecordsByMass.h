#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "qtx/kirn/KirnRecord.h"

namespace ZELM::QTX::internal {

using KirnRecords = std::vector<tagKirnFinderResult>;

// Finds the records of a list that lie near a mass. The list may be in any order, and may grow.
class RecordsByMass {
 public:
  // What a record was when it was added.
  struct Entry {
    int position;  // in the list
    double mass, width, intensity, snRatio;
  };

  RecordsByMass() = default;
  explicit RecordsByMass(const KirnRecords& records) {
    for (const tagKirnFinderResult& record : records) Add(record);
  }

  void Add(const tagKirnFinderResult& record) {
    const Entry entry{m_count++, record.m_dMass, record.m_dWidth, record.m_dIntensity,
                      record.m_dSNRatio};
    if (std::isnan(entry.mass)) return;
    m_entries.emplace_hint(m_entries.end(), entry.mass, entry);
    m_greatestWidth = std::max(m_greatestWidth, entry.width);
  }

  // Visits those nearer than the tolerance, in the order of their masses.
  template <class Visit>
  void ForEachNear(double mass, double tolerance, Visit visit) const {
    for (auto it = m_entries.lower_bound(mass - tolerance);
         it != m_entries.end() && it->first <= mass + tolerance; ++it) {
      if (std::abs(it->first - mass) < tolerance) visit(it->second);
    }
  }

  template <class Test>
  bool AnyNear(double mass, double tolerance, Test test) const {
    bool isFound = false;
    ForEachNear(mass, tolerance, [&](const Entry& entry) { isFound = isFound || test(entry); });
    return isFound;
  }

  // Whether the mass is nearer to a record than that record is wide.
  bool IsMonoisotopicMassAnalysed(double mass) const {
    return AnyNear(mass, m_greatestWidth,
                   [&](const Entry& entry) { return std::abs(entry.mass - mass) < entry.width; });
  }

 private:
  std::multimap<double, Entry> m_entries;
  int m_count = 0;
  double m_greatestWidth = 0.0;
};

}  // namespace ZELM::QTX::internal
