#pragma once

// The small values that go into a precursor selection and come out of it. Like all of its classes
// they exist for T = float and T = double. Masses are m/z.

namespace ZELM::QTX {

// A range of masses, or of distances between masses.
template <class T>
struct CPrecSelMassRange {
  CPrecSelMassRange() = default;
  CPrecSelMassRange(T lowerLimit, T upperLimit)
      : m_tLowerLimit(lowerLimit), m_tUpperLimit(upperLimit) {}

  T m_tLowerLimit = 0;
  T m_tUpperLimit = 0;
};

// A range that holds for one charge, or with charge 0 for all.
template <class T>
struct CPrecSelMassRangeForCharge {
  CPrecSelMassRangeForCharge() = default;
  CPrecSelMassRangeForCharge(T lowerLimit, T upperLimit, unsigned int charge)
      : m_tLowerLimit(lowerLimit), m_tUpperLimit(upperLimit), m_nCharge(charge) {}

  T m_tLowerLimit = 0;
  T m_tUpperLimit = 0;
  unsigned int m_nCharge = 0;
};

// What makes two peaks a pair: their distance, the charge (0 for all), and the ratio of the heavier
// one's intensity to the lighter one's. It is enough that the ratio or its inverse lies within its
// bounds, which are included. A negative bound is none; a maximum of 0 lets nothing pass.
template <class T>
struct CPrecSelMassRangeForPeakRatio {
  CPrecSelMassRangeForPeakRatio() = default;
  CPrecSelMassRangeForPeakRatio(T lowerLimit, T upperLimit, unsigned int charge, T minRatio,
                                T maxRatio, T minInverseRatio, T maxInverseRatio)
      : m_tLowerLimit(lowerLimit),
        m_tUpperLimit(upperLimit),
        m_nCharge(charge),
        m_tMinRatio(minRatio),
        m_tMaxRatio(maxRatio),
        m_tMinInverseRatio(minInverseRatio),
        m_tMaxInverseRatio(maxInverseRatio) {}

  T m_tLowerLimit = 0;
  T m_tUpperLimit = 0;
  unsigned int m_nCharge = 0;
  T m_tMinRatio = 0;
  T m_tMaxRatio = 0;
  T m_tMinInverseRatio = 0;
  T m_tMaxInverseRatio = 0;
};

// A precursor.
template <class T>
struct CPrecSelMassListElement {
  CPrecSelMassListElement() = default;
  CPrecSelMassListElement(T mass, T lowestMass, T intensity, T ruleDistance, unsigned int charge)
      : m_tMass(mass),
        m_tLowestMass(lowestMass),
        m_tIntensity(intensity),
        m_tRuleDistance(ruleDistance),
        m_nCharge(charge) {}

  // Both are the mass of its line; with a strict group length, the weighted mean and the lowest
  // mass of its group.
  T m_tMass = 0;
  T m_tLowestMass = 0;
  T m_tIntensity = 0;
  T m_tRuleDistance = 0;       // to its partner, as the peak-ratio rule defines it; else 0
  unsigned int m_nCharge = 0;  // 0 when it is unknown
};

// A bin of mass that has become excluded, and the intensity of the precursor in it.
template <class T>
struct CPrecSelExclusionListElement {
  CPrecSelExclusionListElement() = default;
  CPrecSelExclusionListElement(unsigned int bin, T intensity)
      : m_nBin(bin), m_tIntensity(intensity) {}

  unsigned int m_nBin = 0;
  T m_tIntensity = 0;
};

// What else a selection tells.
template <class T>
struct CPrecSelAdditionalResults {
  T m_tIntensityThreshold = 0;  // the absolute one, or the relative one where that was higher
};

// Names that hosts may mention. They hold nothing; lists are std::vector.
template <class T>
class QTXVecCPrecSelMassRange {};
template <class T>
class QTXVecCPrecSelMassRangeForCharge {};
template <class T>
class QTXVecCPrecSelMassRangeForPeakRatio {};
template <class T>
class QTXVecCPrecSelMassListElement {};
template <class T>
class QTXVecCPrecSelExclusionListElement {};

}  // namespace ZELM::QTX
