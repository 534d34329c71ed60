#pragma once

#include <span>
#include <vector>

#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/internal/PrecursorCandidate.h"

namespace ZELM::QTX::internal {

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

  // Takes up a spectrum, which has to outlive its use. Gives the threshold of the intensities.
  T Choose(const Lines<T>& lines, const CPrecSelConfigParam<T>& settings);

  const Lines<T>& AllLines() const { return m_lines; }
  std::span<const Ranked> Ranking() const { return m_ranking; }

  // The indices of the candidates within two masses, both included.
  std::span<const unsigned int> FindMassWindow(T lower, T upper) const;

  // How alike the candidates around a mass are to those a distance away, from 0 to 1. Lines meet
  // when their distance misses the given one by less than the tolerance.
  T CorrelateMassWindows(T mass, T distance, T tolerance) const;
  static constexpr T kHalfWindow = T(1.25);

 private:
  bool IsExcluded(T mass) const;
  void Rank();

  Ranges m_excluded;  // ascending and apart
  Ranges m_preferred;
  Lines<T> m_lines;
  std::vector<unsigned int> m_massOrderedIndex;
  std::vector<Ranked> m_ranking;
};

}  // namespace ZELM::QTX::internal
