#pragma once

#include <span>

#include "qtx/precursorselection/PrecSelRecords.h"

namespace ZELM::QTX {

// A line on its way to become a precursor, with the group of lines that belong to it.
template <class T>
struct tPrecursorCandidate {
  tPrecursorCandidate() = default;
  // A line alone.
  tPrecursorCandidate(T mass, T intensity)
      : m_tIntensity(intensity), m_tMass(mass), m_tPeakMass(mass), m_tLowestMass(mass) {}

  CPrecSelMassListElement<T> AsListElement() const {
    return {m_tMass, m_tLowestMass, m_tIntensity, m_tRuleDistance, m_nCharge};
  }

  T m_tIntensity = 0;
  T m_tMass = 0;      // to isolate: that of the line, or the weighted mean of a strict group
  T m_tPeakMass = 0;  // of the line
  T m_tLowestMass = 0;
  T m_tRuleDistance = 0;
  unsigned int m_nCharge = 0;
};

namespace internal {

// The used part of a line spectrum.
template <class T>
struct Lines {
  unsigned int size() const { return static_cast<unsigned int>(mass.size()); }

  std::span<const T> mass, intensity;
};

}  // namespace internal
}  // namespace ZELM::QTX
