/*
 * Compares peak records, either to order them by one value or to test whether they are equivalent.
 * The comparisons hand their work to the entries of PeakValues, which hold the rules for unknown
 * values in one place. The order functions suit std::sort only for records that have the value:
 * one without it ties with all others, even where these differ among themselves.
 */
#include "qtx/peakfinding/PeakRecord.h"

#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

using Peak = tagPeakFinderResult;

// Descending isn't the negation of ascending: for two masses of 100, both must be false.
bool Peak::cmp_MassDesc(const Peak& a, const Peak& b) { return PeakValues::kMass.IsGreater(a, b); }
bool Peak::cmp_MassAsc(const Peak& a, const Peak& b) { return PeakValues::kMass.IsLess(a, b); }
bool Peak::cmp_AreaDesc(const Peak& a, const Peak& b) { return PeakValues::kArea.IsGreater(a, b); }
bool Peak::cmp_AreaAsc(const Peak& a, const Peak& b) { return PeakValues::kArea.IsLess(a, b); }
bool Peak::cmp_IntensityDesc(const Peak& a, const Peak& b) {
  return PeakValues::kIntensity.IsGreater(a, b);
}
bool Peak::cmp_IntensityAsc(const Peak& a, const Peak& b) {
  return PeakValues::kIntensity.IsLess(a, b);
}
bool Peak::cmp_SNRatioDesc(const Peak& a, const Peak& b) {
  return PeakValues::kSNRatio.IsGreater(a, b);
}
bool Peak::cmp_SNRatioAsc(const Peak& a, const Peak& b) {
  return PeakValues::kSNRatio.IsLess(a, b);
}
bool Peak::cmp_GoodnessDesc(const Peak& a, const Peak& b) {
  return PeakValues::kGoodness.IsGreater(a, b);
}
bool Peak::cmp_GoodnessAsc(const Peak& a, const Peak& b) {
  return PeakValues::kGoodness.IsLess(a, b);
}
bool Peak::cmp_DoubleIndexDesc(const Peak& a, const Peak& b) {
  return PeakValues::kDoubleIndex.IsGreater(a, b);
}
bool Peak::cmp_DoubleIndexAsc(const Peak& a, const Peak& b) {
  return PeakValues::kDoubleIndex.IsLess(a, b);
}

bool tagPeakFinderResult::CheckEquivalence(const tagPeakFinderResult& other, double absMass,
                                           double absIndex, double absIntensity, double relMass,
                                           double relIndex, double relIntensity, double relWidth,
                                           double relArea, double relQuality) const {
  // The tolerances are matched by position and share one type, so a swapped pair would still
  // compile.
  const internal::PeakTolerances tolerances{absMass,  absIndex, absIntensity,
                                            relMass,  relIndex, relIntensity,
                                            relWidth, relArea,  relQuality};
  // Absolute and relative tolerances must both hold. Masses 100 and 101 agree with relMass 0.005,
  // since 1 <= 0.005 * 201 = 1.005, if absMass is negative.
  return PeakValues::All([&](const auto& value) { return value.Agree(*this, other, tolerances); });
}

}  // namespace ZELM::QTX
