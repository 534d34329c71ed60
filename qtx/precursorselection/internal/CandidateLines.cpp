/*
 * Picks the lines of a spectrum that may become precursors and keeps them in two orders. Choose
 * filters by threshold, mass limit and excluded ranges into a list of indices by ascending mass,
 * and Rank derives from it the order of consideration. The window search and the correlation work
 * on the mass order, so they need a spectrum with ascending masses and see only the lines that
 * passed the filter.
 */
#include "qtx/precursorselection/internal/CandidateLines.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace ZELM::QTX::internal {

template <class T>
void CandidateLines<T>::Reserve(std::size_t lines) {
  m_massOrderedIndex.reserve(lines);
  m_ranking.reserve(lines);
}

// Ranges that only touch stay apart: their common limit is excluded by neither.
template <class T>
void CandidateLines<T>::SetExcluded(const Ranges& ranges) {
  Ranges sorted = ranges;
  // Empty and reversed ranges go, and so do those with a NaN limit, which would upset the sorting.
  std::erase_if(sorted,
                [](const auto& range) { return !(range.m_tLowerLimit < range.m_tUpperLimit); });
  std::ranges::sort(sorted, {}, &CPrecSelMassRange<T>::m_tLowerLimit);
  m_excluded.clear();
  for (const CPrecSelMassRange<T>& range : sorted) {
    // 200 to 400 takes in 250 to 260, while 400 to 450 starts a new entry.
    if (m_excluded.empty() || m_excluded.back().m_tUpperLimit <= range.m_tLowerLimit) {
      m_excluded.push_back(range);
    }
    m_excluded.back().m_tUpperLimit =
        std::max(m_excluded.back().m_tUpperLimit, range.m_tUpperLimit);
  }
}

template <class T>
bool CandidateLines<T>::IsExcluded(T mass) const {
  // Finds the first range that ends above the mass; as the ranges are apart, no other can hold it.
  // For 400 that is 400 to 450, whose lower limit is not below 400, so the mass is free.
  const auto range =
      std::ranges::upper_bound(m_excluded, mass, {}, &CPrecSelMassRange<T>::m_tUpperLimit);
  return range != m_excluded.end() && range->m_tLowerLimit < mass;
}

template <class T>
T CandidateLines<T>::Choose(const Lines<T>& lines, const CPrecSelConfigParam<T>& settings) {
  constexpr T kNoLimit = T(1e20);
  CPrecSelMassListElement<T> parent;
  settings.GetMZLimitFromPrecursor(parent);
  const T massLimit = parent.m_nCharge != 0 ? T(parent.m_nCharge) * parent.m_tMass : kNoLimit;

  m_lines = lines;
  m_massOrderedIndex.clear();
  T threshold = settings.GetAbsThreshold(), largest = threshold;
  for (unsigned int i = 0; i < lines.size(); ++i) {
    if (lines.intensity[i] > threshold && lines.mass[i] < massLimit && !IsExcluded(lines.mass[i])) {
      m_massOrderedIndex.push_back(i);
      largest = std::max(largest, lines.intensity[i]);
    }
  }
  // A relative threshold of 50 and a largest intensity of 1000 give 500. Only lines that passed
  // the filter count for the largest, so an excluded strong line does not raise the threshold.
  const T share = settings.GetRelThreshold() * largest * T(0.01);
  if (settings.GetRelThreshold() > 0 && !m_massOrderedIndex.empty() && share > threshold) {
    threshold = share;
    std::erase_if(m_massOrderedIndex, [&](unsigned int i) { return lines.intensity[i] < share; });
  }
  Rank();
  return threshold;
}

template <class T>
void CandidateLines<T>::Rank() {
  auto preference = static_cast<unsigned int>(m_preferred.size());
  m_ranking.clear();
  for (const unsigned int line : m_massOrderedIndex) {
    m_ranking.push_back({preference, line, m_lines.intensity[line]});
  }
  // Runs from the last range to the first, so that the first one that holds a line has the final
  // word.
  while (preference-- > 0) {
    const CPrecSelMassRange<T>& range = m_preferred[preference];
    // The reference is needed: its address gives the position in the mass order, which the ranking
    // shares until it is sorted.
    for (const unsigned int& line : FindMassWindow(range.m_tLowerLimit, range.m_tUpperLimit)) {
      m_ranking[&line - m_massOrderedIndex.data()].preference = preference;
    }
  }
  std::ranges::sort(m_ranking, [](const Ranked& a, const Ranked& b) {
    return std::tie(a.preference, b.intensity, a.line) <
           std::tie(b.preference, a.intensity, b.line);
  });
}

template <class T>
std::span<const unsigned int> CandidateLines<T>::FindMassWindow(T lower, T upper) const {
  // Also true for NaN limits. Reversed ones would put the end before the start.
  if (!(lower <= upper)) return {};
  const auto massOf = [this](unsigned int line) { return m_lines.mass[line]; };
  const auto first = std::ranges::lower_bound(m_massOrderedIndex, lower, {}, massOf);
  return {first, std::ranges::upper_bound(first, m_massOrderedIndex.end(), upper, {}, massOf)};
}

template <class T>
T CandidateLines<T>::CorrelateMassWindows(T mass, T distance, T tolerance) const {
  const auto here = FindMassWindow(mass - kHalfWindow, mass + kHalfWindow);
  const auto there = FindMassWindow(mass + distance - kHalfWindow, mass + distance + kHalfWindow);
  const auto sumOfSquares = [this](std::span<const unsigned int> window) {
    T sum = 0;
    for (const unsigned int line : window) sum += m_lines.intensity[line] * m_lines.intensity[line];
    return sum;
  };
  // Intensities 2 and 1 here against 4 and 2 there give products of 10 and sums of squares of 5
  // and 20, so the result is 10 / sqrt(100) = 1.
  T products = 0;
  for (const unsigned int p : here) {
    for (const unsigned int q : there) {
      if (std::abs(m_lines.mass[q] - m_lines.mass[p] - distance) < tolerance) {
        products += m_lines.intensity[p] * m_lines.intensity[q];
      }
    }
  }
  // The fourth power of an intensity is too much for a float.
  const double norms = static_cast<double>(sumOfSquares(here)) * sumOfSquares(there);
  // A window without lines has the sum 0 and would lead to 0 / 0.
  if (norms == 0.0) return 0;
  return static_cast<T>(std::sqrt(static_cast<double>(products) * products / norms));
}

template class CandidateLines<float>;
template class CandidateLines<double>;

}  // namespace ZELM::QTX::internal
