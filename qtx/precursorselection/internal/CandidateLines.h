#pragma once

#include <span>
#include <vector>

#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/internal/PrecursorCandidate.h"

namespace ZELM::QTX::internal {

// Some lines of a spectrum, in the order of their masses.
template <class T>
struct MassOrderedLines {
  // The indices of those within two masses, both included.
  std::span<const unsigned int> FindMassWindow(T lower, T upper) const;

  // How alike the lines around a mass are to those a distance away, from 0 to 1. Lines meet when
  // their distance misses the given one by less than the tolerance.
  T CorrelateMassWindows(T mass, T distance, T tolerance) const;
  static constexpr T kHalfWindow = T(1.25);

  Lines<T> all;
  std::vector<unsigned int> indices;
};

// The lines of a spectrum that may become precursors: in the order of their masses for the rules to
// look into, and in the order in which they are considered.
template <class T>
class CandidateLines {
 public:
  using Ranges = std::vector<CPrecSelMassRange<T>>;

  struct Ranked {
    unsigned int preference;  // the first preferred range that holds the line, or behind the last
    unsigned int line;
    T intensity;
  };

  void Reserve(std::size_t lines);
  void SetExcluded(const Ranges& ranges);
  void SetPreferred(const Ranges& ranges) { m_preferred = ranges; }

  // Takes up a spectrum, which has to outlive its use.
  void Choose(const Lines<T>& lines, const CPrecSelConfigParam<T>& settings);

  const Lines<T>& AllLines() const { return m_candidates.all; }
  std::span<const Ranked> Ranking() const { return m_ranking; }
  const MassOrderedLines<T>& Candidates() const { return m_candidates; }

  // Whether a line passes the thresholds; such lines include those that the lists of masses bar.
  bool IsStrong(unsigned int line) const {
    const T intensity = AllLines().intensity[line];
    return intensity > m_absoluteThreshold && intensity >= m_threshold;
  }
  const MassOrderedLines<T>& StrongLines() const { return m_strongLines; }
  // The absolute one, or the relative one where that is higher.
  T Threshold() const { return m_threshold; }

 private:
  bool IsExcluded(T mass) const;
  void Rank();

  Ranges m_excluded;  // ascending and apart
  Ranges m_preferred;
  T m_absoluteThreshold = 0, m_threshold = 0;
  MassOrderedLines<T> m_candidates, m_strongLines;
  std::vector<Ranked> m_ranking;
};

}  // namespace ZELM::QTX::internal
