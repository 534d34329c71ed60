/*
 * Tests the record together with the table of its values. One test walks the table to fill and
 * clear each field, one follows values from the pattern to the plain peak, and one finds out by
 * trial which tolerances a value obeys.
 */
#include "qtx/kirn/KirnRecord.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <set>

#include "qtx/kirn/internal/KirnValues.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Record = tagKirnFinderResult;

TEST(KirnRecord, TheTableHoldsEveryValueOnceAndResetsIt) {
  Record record;
  std::set<const void*> fields;
  ForEachField(KirnValues::kAll, [&]<class T>(const KirnValue<T>& value) {
    EXPECT_FALSE(value.IsSet(record));
    // Addresses tell the fields apart. A field entered twice would be counted once, and would
    // already be set at its second visit.
    fields.insert(&value.Get(record));
    // T(1) is 1 or true for single values, and for a vector a list with one zero, so each field
    // has something to clear.
    value.Set(record, T(1));
  });
  EXPECT_EQ(fields.size(), 61u);

  record.Set_Mass(500.0);
  record.m_nErrorCode = 403;
  // Calls through the base class to show that the override runs and clears the pattern's values as
  // well.
  static_cast<tagPeakFinderResult&>(record).Invalidate();
  EXPECT_TRUE(record.CheckEquivalence(Record(), 1, 1, 1, 1, 1, 1, 1, 1, 1));
  EXPECT_TRUE(record.MassesPattern.empty());
  EXPECT_EQ(record.m_nErrorCode, 403);
}

TEST(KirnRecord, ValuesOfThePatternReachThePlainPeak) {
  Record record;
  record.Set_IndexIso(7);
  record.Set_AreaPattern(3.5);
  record.Set_BaselinePattern(2.0);
  record.Set_StartIndexPattern(1.0);
  record.Set_EndIndexPattern(9.0);
  tagPeakFinderResult plain;
  plain.Set_PeakIndex(7);
  plain.Set_Area(3.5);
  plain.Set_Baseline(2.0);
  plain.Set_StartIdx(1.0);
  plain.Set_EndIdx(9.0);
  // With the absolute tolerances off and the relative ones at 0, the values have to match exactly.
  EXPECT_TRUE(record.CheckEquivalence(plain, -1, -1, -1, 0, 0, 0, 0, 0, 0));

  // Replaces the plain part alone: the flag of the area goes, while AreaPattern stays at 3.5.
  record = tagPeakFinderResult();
  EXPECT_FALSE(record.m_bArea);
  EXPECT_EQ(record.AreaPattern, 3.5);
}

TEST(KirnRecord, EachValueAnswersToItsOwnTolerances) {
  const struct {
    std::function<void(Record&, int)> set;
    std::set<int> tolerances;  // by their place among the arguments
  } cases[] = {
      {&Record::Set_MassMIso, {0, 3}},
      {&Record::Set_VarMassMIsoEMG, {0, 6}},
      {&Record::Set_StartIndexPattern, {1, 4}},
      {&Record::Set_IntensityMIso, {2, 5}},
      {&Record::Set_Resolution, {6}},
      {&Record::Set_AreaData, {7}},
      {&Record::Set_Chi2r, {8}},
      {&Record::Set_SigmaGaussian, {}},
      {&Record::Set_DeconvolutionIndex, {}},
      {&Record::Set_Charge, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
      {[](Record& r, int n) { r.Set_MassesPattern(std::vector(n, 1.0)); }, {0, 3}},
      {[](Record& r, int n) { r.Set_GoodnessAlt({1.0 * n}); }, {8}},
  };
  for (const auto& [set, tolerances] : cases) {
    Record a, b;
    set(a, 1);
    // Only one record has the value, and that difference must show even with all tolerances off.
    EXPECT_FALSE(a.CheckEquivalence(b, -1, -1, -1, -1, -1, -1, -1, -1, -1));
    set(b, 2);
    std::set<int> found;
    for (int i = 0; i < 9; ++i) {
      std::array<double, 9> t;
      t.fill(-1.0);
      // Turns on one tolerance at a time. The values 1 and 2 lie too far apart for 0.01, so the
      // comparison fails just where that tolerance applies. A charge fails in all nine rounds,
      // since it must be equal whatever the tolerances are.
      t[i] = 0.01;
      if (!a.CheckEquivalence(b, t[0], t[1], t[2], t[3], t[4], t[5], t[6], t[7], t[8]))
        found.insert(i);
    }
    EXPECT_EQ(found, tolerances);
  }
}

}  // namespace
}  // namespace ZELM::QTX
