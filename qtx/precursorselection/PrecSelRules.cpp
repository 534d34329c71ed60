/*
 * Brings rule settings into the form in which they are stored: limits in ascending order, peak
 * pairs with their mirror images, and bins counted from a mass and a resolution. The charge-chain
 * constructor with sizes, the copy constructor and the assignment all get their bins from
 * AllocateWorkingArrays, whose failure leaves an object without bins.
 */
#include "qtx/precursorselection/PrecSelRules.h"

#include <limits>
#include <new>

namespace ZELM::QTX {
namespace {

template <class Range>
void OrderLimits(std::vector<Range>& ranges) {
  for (Range& range : ranges) {
    if (range.m_tUpperLimit < range.m_tLowerLimit) {
      std::swap(range.m_tLowerLimit, range.m_tUpperLimit);
    }
  }
}

}  // namespace

template <class T>
void CPrecSelNeutralLossConfigParam<T>::SetNeutralLossMassDistancesForCharge(
    const std::vector<CPrecSelMassRangeForCharge<T>>& distances) {
  m_distancesForCharge = distances;
  OrderLimits(m_distancesForCharge);
}

template <class T>
void CPrecSelPeakRatioConfigParam<T>::SetPeakRatioDefinition(const Definition& definition) {
  // Built apart from the argument, so that a caller may pass the rule's own stored list. A list
  // that is already doubled is doubled again.
  Definition bothSides = definition;
  for (const CPrecSelMassRangeForPeakRatio<T>& line : definition) {
    CPrecSelMassRangeForPeakRatio<T>& mirrored = bothSides.emplace_back(line);
    mirrored.m_tLowerLimit = -line.m_tUpperLimit;
    mirrored.m_tUpperLimit = -line.m_tLowerLimit;
  }
  // Mirroring keeps a reversed range reversed: {3, 2} becomes {-2, -3}, and both need the swap.
  OrderLimits(bothSides);
  m_definition = std::move(bothSides);
}

template <class T>
CPrecSelChargeChainConfigParam<T>::CPrecSelChargeChainConfigParam(T resolution, T maxMassMH)
    : CPrecSelChargeChainConfigParam() {
  m_resolution = resolution;
  m_maxMassMH = maxMassMH;
  AllocateWorkingArrays(resolution, maxMassMH);
}

template <class T>
CPrecSelChargeChainConfigParam<T>::CPrecSelChargeChainConfigParam(
    const CPrecSelChargeChainConfigParam& other)
    : CPrecSelChargeChainConfigParam(other.m_resolution, other.m_maxMassMH) {
  m_chargeLimit = other.m_chargeLimit;
}

template <class T>
CPrecSelChargeChainConfigParam<T>& CPrecSelChargeChainConfigParam<T>::operator=(
    const CPrecSelChargeChainConfigParam& other) {
  // Going on would replace the bins of the object itself by empty ones.
  if (&other == this) return *this;
  m_resolution = other.m_resolution;
  m_maxMassMH = other.m_maxMassMH;
  m_chargeLimit = other.m_chargeLimit;
  AllocateWorkingArrays(m_resolution, m_maxMassMH);
  return *this;
}

template <class T>
bool CPrecSelChargeChainConfigParam<T>::AllocateWorkingArrays(T resolution, T maxMassMH) {
  m_bins.Resize(0);
  m_binWidth = resolution;
  // Rounds to the nearest number: 100.2 / 0.25 + 0.5 = 401.3 gives 401 bins.
  const T bins = maxMassMH / resolution + T(0.5);
  // Must precede the cast, which is undefined outside the range of int. NaN, as from 0 / 0 in a
  // copy of a default object, fails both comparisons. As a float the maximum rounds up to 2^31, so
  // the bound itself is left out.
  m_isAllocated = bins > -1 && bins < T(std::numeric_limits<int>::max());
  try {
    if (m_isAllocated) m_bins.Resize(static_cast<int>(bins));
  } catch (const std::bad_alloc&) {
    m_bins.Resize(0);
    m_isAllocated = false;
  }
  return m_isAllocated;
}

template <class T>
void CPrecSelChargeChainConfigParam<T>::ClearWorkingArrays() {
  m_bins.Clear();
}

template class CPrecSelNeutralLossConfigParam<float>;
template class CPrecSelNeutralLossConfigParam<double>;
template class CPrecSelChargeChainConfigParam<float>;
template class CPrecSelChargeChainConfigParam<double>;
template class CPrecSelPeakRatioConfigParam<float>;
template class CPrecSelPeakRatioConfigParam<double>;

}  // namespace ZELM::QTX
