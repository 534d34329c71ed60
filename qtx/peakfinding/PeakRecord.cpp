#include "qtx/peakfinding/PeakRecord.h"

#include <functional>

#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Peak = tagPeakFinderResult;

template <class Compare>
bool Precedes(const PeakValue<double>& value, const Peak& a, const Peak& b) {
  return value.IsSet(a) && value.IsSet(b) && Compare()(value.Get(a), value.Get(b));
}
constexpr auto Descending = Precedes<std::greater<>>;
constexpr auto Ascending = Precedes<std::less<>>;

}  // namespace

bool Peak::cmp_MassDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kMass, a, b);
}
bool Peak::cmp_MassAsc(const Peak& a, const Peak& b) { return Ascending(PeakValues::kMass, a, b); }
bool Peak::cmp_AreaDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kArea, a, b);
}
bool Peak::cmp_AreaAsc(const Peak& a, const Peak& b) { return Ascending(PeakValues::kArea, a, b); }
bool Peak::cmp_IntensityDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kIntensity, a, b);
}
bool Peak::cmp_IntensityAsc(const Peak& a, const Peak& b) {
  return Ascending(PeakValues::kIntensity, a, b);
}
bool Peak::cmp_SNRatioDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kSNRatio, a, b);
}
bool Peak::cmp_SNRatioAsc(const Peak& a, const Peak& b) {
  return Ascending(PeakValues::kSNRatio, a, b);
}
bool Peak::cmp_GoodnessDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kGoodness, a, b);
}
bool Peak::cmp_GoodnessAsc(const Peak& a, const Peak& b) {
  return Ascending(PeakValues::kGoodness, a, b);
}
bool Peak::cmp_DoubleIndexDesc(const Peak& a, const Peak& b) {
  return Descending(PeakValues::kDoubleIndex, a, b);
}
bool Peak::cmp_DoubleIndexAsc(const Peak& a, const Peak& b) {
  return Ascending(PeakValues::kDoubleIndex, a, b);
}

bool tagPeakFinderResult::CheckEquivalence(const tagPeakFinderResult& other, double absMass,
                                           double absIndex, double absIntensity, double relMass,
                                           double relIndex, double relIntensity, double relWidth,
                                           double relArea, double relQuality) const {
  const PeakTolerances tolerances{absMass,      absIndex, absIntensity, relMass,   relIndex,
                                  relIntensity, relWidth, relArea,      relQuality};
  return PeakValues::All([&](const auto& value) {
    if (value.IsSet(*this) != value.IsSet(other)) return false;
    return !value.IsSet(*this) ||
           tolerances.Agree(value.quantity, value.Get(*this), value.Get(other));
  });
}

}  // namespace ZELM::QTX
