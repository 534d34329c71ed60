#pragma once

#include <array>
#include <span>

#include "qtx/precursorselection/internal/PrecSelInternalParameters.h"
#include "qtx/precursorselection/internal/PrecursorCandidate.h"

namespace ZELM::QTX::internal {

// The indices of some lines, from a candidate outward.
class Chain {
 public:
  static constexpr int kMostLines = 16;

  int size() const { return m_size; }
  unsigned int operator[](int i) const { return m_lines[i]; }
  std::span<const unsigned int> Lines() const { return std::span(m_lines).first(m_size); }

  // Keeps the first `position` lines and appends one.
  void EndWith(int position, unsigned int line) {
    m_lines[position] = line;
    m_size = position + 1;
  }

 private:
  std::array<unsigned int, kMostLines> m_lines{};
  int m_size = 0;
};

template <class T>
struct IsotopeChains {
  unsigned int charge = 0;  // when no chain convinces
  T score = CPrecSelInternalParameters<T>::kMinChainScore;
  Chain up;    // at least the candidate
  Chain down;  // empty, or the candidate and lower lines
};

// Finds the charge of a line: that of the chain of higher lines whose spacing and intensities look
// most like an isotope series. A convincing chain is then continued to lower masses.
template <class T>
IsotopeChains<T> DetermineCharge(const Lines<T>& lines, const CPrecSelInternalParameters<T>& tuning,
                                 unsigned int line);

}  // namespace ZELM::QTX::internal
