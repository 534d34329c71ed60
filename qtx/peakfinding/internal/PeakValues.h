#pragma once

#include <cstddef>
#include <tuple>
#include <type_traits>
#include <vector>

#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/peakfinding/PeakRecord.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX::internal {

// What a column holds for a peak that lacks the value: -1 or 0, which read as numbers, or -1 as a
// marker, which never does.
enum class PeakGap { kMinusOne, kZero, kMarker };

// One of the values that describe a peak, and where a record and a column list keep it.
template <class T>
class PeakValue : public RecordField<tagPeakFinderResult, T> {
 public:
  constexpr PeakValue(T tagPeakFinderResult::*value, bool tagPeakFinderResult::*isSet,
                      std::vector<T> CSumPeakFinderResult::*column,
                      bool CSumPeakFinderResult::*isPresent, PeakQuantity quantity,
                      PeakGap gap = PeakGap::kMinusOne)
      : RecordField<tagPeakFinderResult, T>(value, isSet, quantity),
        m_column(column),
        m_isPresent(isPresent),
        m_gap(gap) {}

  bool IsPresent(const CSumPeakFinderResult& peaks) const { return peaks.*m_isPresent; }
  void SetPresent(CSumPeakFinderResult& peaks, bool present) const { peaks.*m_isPresent = present; }
  std::vector<T>& Column(CSumPeakFinderResult& peaks) const { return peaks.*m_column; }
  const std::vector<T>& Column(const CSumPeakFinderResult& peaks) const { return peaks.*m_column; }

  // What a column holds for a peak without the value, and whether a number says just that.
  constexpr T Filler() const { return m_gap == PeakGap::kZero ? T(0) : T(-1); }
  constexpr bool IsMarker(T number) const { return m_gap == PeakGap::kMarker && number == T(-1); }

  template <class U>
  constexpr bool operator==(const PeakValue<U>& other) const {
    if constexpr (std::is_same_v<T, U>) return m_column == other.m_column;
    return false;
  }

 private:
  std::vector<T> CSumPeakFinderResult::*m_column;
  bool CSumPeakFinderResult::*m_isPresent;
  PeakGap m_gap;
};

// All values of a peak, in the order of the columns. What happens to each of them alike is written
// once, as a loop over this table:
//
//   PeakValues::ForEach([&](const auto& value) { value.Column(peaks).reserve(count); });
class PeakValues {
  using R = tagPeakFinderResult;
  using L = CSumPeakFinderResult;
  using Int = PeakValue<int>;
  using Double = PeakValue<double>;
  using Quantity = PeakQuantity;
  using Gap = PeakGap;

 public:
  static constexpr auto kPeakIndex =
      Int(&R::m_nPeakIndex, &R::m_bPeakIndex, &L::m_nPeakIndex, &L::m_bPeakIndex, Quantity::kIndex);
  static constexpr auto kDoubleIndex =
      Double(&R::m_dDoubleIndex, &R::m_bDoubleIndex, &L::m_dDoubleIndex, &L::m_bDoubleIndex,
             Quantity::kIndex);
  static constexpr auto kMass =
      Double(&R::m_dMass, &R::m_bMass, &L::m_dMass, &L::m_bMass, Quantity::kMass);
  static constexpr auto kIntensity = Double(&R::m_dIntensity, &R::m_bIntensity, &L::m_dIntensity,
                                            &L::m_bIntensity, Quantity::kIntensity);
  static constexpr auto kWidth = Double(&R::m_dWidth, &R::m_bWidth, &L::m_dWidth, &L::m_bWidth,
                                        Quantity::kWidth, Gap::kMarker);
  static constexpr auto kArea =
      Double(&R::m_dArea, &R::m_bArea, &L::m_dArea, &L::m_bArea, Quantity::kArea, Gap::kMarker);
  static constexpr auto kStartIdx = Double(&R::m_dStartIdx, &R::m_bStartIdx, &L::m_dStartIdx,
                                           &L::m_bStartIdx, Quantity::kIndex, Gap::kMarker);
  static constexpr auto kEndIdx = Double(&R::m_dEndIdx, &R::m_bEndIdx, &L::m_dEndIdx, &L::m_bEndIdx,
                                         Quantity::kIndex, Gap::kMarker);
  static constexpr auto kSNRatio = Double(&R::m_dSNRatio, &R::m_bSNRatio, &L::m_dSNRatio,
                                          &L::m_bSNRatio, Quantity::kQuality, Gap::kMarker);
  static constexpr auto kGoodness = Double(&R::m_dGoodness, &R::m_bGoodness, &L::m_dGoodness,
                                           &L::m_bGoodness, Quantity::kQuality, Gap::kMarker);
  static constexpr auto kBaseline = Double(&R::m_dBaseline, &R::m_bBaseline, &L::m_dBaseline,
                                           &L::m_bBaseline, Quantity::kIntensity, Gap::kZero);
  static constexpr auto kStartIntensity =
      Double(&R::m_dStartIntensity, &R::m_bStartIntensity, &L::m_dStartIntensity,
             &L::m_bStartIntensity, Quantity::kIntensity);
  static constexpr auto kEndIntensity =
      Double(&R::m_dEndIntensity, &R::m_bEndIntensity, &L::m_dEndIntensity, &L::m_bEndIntensity,
             Quantity::kIntensity);
  static constexpr std::tuple kAll{kPeakIndex, kDoubleIndex,    kMass,        kIntensity, kWidth,
                                   kArea,      kStartIdx,       kEndIdx,      kSNRatio,   kGoodness,
                                   kBaseline,  kStartIntensity, kEndIntensity};

  template <class Action>
  static void ForEach(Action action) {
    ForEachField(kAll, action);
  }
  // Whether the test holds for every value.
  template <class Test>
  static bool All(Test test) {
    return AllFields(kAll, test);
  }
};

// Gives the record what a row of the list holds; the record keeps its other values. A value is
// missing when the list lacks the column or the row, or when isMissing(value, number) says so.
template <class IsMissing>
void CopyRow(const CSumPeakFinderResult& from, std::size_t row, tagPeakFinderResult& to,
             IsMissing isMissing) {
  PeakValues::ForEach([&](const auto& value) {
    const auto& column = value.Column(from);
    if (value.IsPresent(from) && row < column.size() && !isMissing(value, column[row])) {
      value.Set(to, column[row]);
    }
  });
}

}  // namespace ZELM::QTX::internal
