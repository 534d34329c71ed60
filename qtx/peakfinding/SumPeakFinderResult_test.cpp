/*
 * Checks a peak list that is stored as one vector per property, with a separate flag for whether
 * that column counts. The tests write the public vectors and flags directly and then call the
 * accessors or the sorting, erasing, appending and comparing methods. Sample() supplies a
 * consistent list of four rows, which several tests then shorten, extend or strip of flags to pin
 * down what happens to incomplete columns.
 */
#include "qtx/peakfinding/SumPeakFinderResult.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Four peaks with masses, intensities and widths; the third has no width.
CSumPeakFinderResult Sample() {
  CSumPeakFinderResult list;
  list.m_bDoubleIndex = list.m_bMass = list.m_bIntensity = list.m_bWidth = true;
  list.m_dDoubleIndex = {10.0, 20.0, 30.0, 40.0};
  list.m_dMass = {1.0, 2.0, 3.0, 4.0};
  // Intensity 5.0 occurs twice, so that sorting by intensity also shows what happens to ties.
  list.m_dIntensity = {5.0, 9.0, 5.0, 7.0};
  list.m_dWidth = {0.3, 0.1, -1.0, 0.2};
  return list;
}

TEST(SumPeakFinderResult, IsAsLongAsItsShortestColumn) {
  CSumPeakFinderResult list;
  EXPECT_EQ(list.Size(), 0u);
  list.m_dMass.resize(5);
  list.m_dIntensity.resize(7);
  // Filled vectors don't count without their flags. Once two are flagged, the smaller of 5 and 7
  // decides, and a flagged but empty area column brings the size back to 0.
  EXPECT_EQ(list.Size(), 0u);
  list.m_bMass = list.m_bIntensity = true;
  EXPECT_EQ(list.Size(), 5u);
  list.m_bDoubleIndex = true;
  EXPECT_EQ(list.Size(), 5u);
  list.m_bArea = true;
  EXPECT_EQ(list.Size(), 0u);
}

TEST(SumPeakFinderResult, AccessesTheRowsThatAreThere) {
  CSumPeakFinderResult list = Sample();
  EXPECT_EQ(list.Get_Width(2), -1.0);
  EXPECT_TRUE(std::isnan(list.Get_Width(4)));
  EXPECT_TRUE(std::isnan(list.Get_Area(0)));
  // Row 4 is one past the end and there is no area column, so both calls must change nothing. Of
  // the five widths set next, the last is dropped for lack of a row.
  list.Set_Width(4, 1.0);
  list.Set_Area(0, 1.0);
  list.Set_Widths({0.5, 0.6, 0.7, 0.8, 0.9});
  std::vector<double> column{1.0};
  EXPECT_EQ(list.Get_Widths(column), CQTXError::QTX_OK);
  EXPECT_THAT(column, ElementsAre(0.5, 0.6, 0.7, 0.8));
  EXPECT_EQ(list.Get_Areas(column), CQTXError::QTX_OK);
  EXPECT_THAT(column, IsEmpty());
}

TEST(SumPeakFinderResult, SortsWholeRowsWithUnknownValuesAtTheEnd) {
  CSumPeakFinderResult list = Sample();
  EXPECT_TRUE(list.Sort(CPeakOrder::SORT_INTENSITY_ASC));
  // Masses 1.0 and 3.0 share intensity 5.0 and keep their order; 7.0 and 9.0 follow.
  EXPECT_THAT(list.m_dMass, ElementsAre(1.0, 3.0, 4.0, 2.0));
  EXPECT_THAT(list.m_dWidth, ElementsAre(0.3, -1.0, 0.2, 0.1));

  list = Sample();
  list.m_bSNRatio = true;
  list.m_dSNRatio = {-1.0, 8.0, std::nan(""), 3.0};
  EXPECT_TRUE(list.Sort(CPeakOrder::SORT_SNRATIO_ASC));
  // The rows with -1.0 and NaN count as unknown and follow 3.0 and 8.0 in their old order,
  // although -1.0 is the smallest number.
  EXPECT_THAT(list.m_dMass, ElementsAre(4.0, 2.0, 1.0, 3.0));

  // A column without its flag is none, but doesn't bring back peaks that went.
  list = Sample();
  list.m_dArea = {1.0, 2.0, 3.0, 4.0};
  EXPECT_TRUE(list.Sort(CPeakOrder::SORT_MASS_DESC));
  EXPECT_THAT(list.m_dMass, ElementsAre(4.0, 3.0, 2.0, 1.0));
  EXPECT_THAT(list.m_dArea, ElementsAre(1.0, 2.0, 3.0, 4.0));
  list.m_bDoubleIndex = false;
  EXPECT_TRUE(list.PartialSortResize(CPeakOrder::SORT_MASS_ASC, 2));
  // The unflagged area and index vectors must not raise the number of records above 2.
  EXPECT_EQ(CPeakFinderResult(list).Size(), 2u);

  // The number of peaks doesn't depend on the fractional indices.
  list = Sample();
  list.m_bDoubleIndex = false;
  list.m_dDoubleIndex.clear();
  EXPECT_TRUE(list.PartialSortResize(CPeakOrder::SORT_MASS_DESC, 2));
  EXPECT_THAT(list.m_dMass, ElementsAre(4.0, 3.0));
  EXPECT_THAT(list.m_dIntensity, ElementsAre(7.0, 5.0));
}

TEST(SumPeakFinderResult, RefusesToSortBeforeItMovesAnything) {
  CSumPeakFinderResult list = Sample();
  EXPECT_FALSE(list.Sort(CPeakOrder::SORT_GOODNESS_ASC));
  EXPECT_FALSE(list.PartialSortResize(CPeakOrder::SORT_MASS_DESC, 0));
  // One short flagged column is enough for a refusal, even when it isn't the sort key.
  list.m_dWidth.pop_back();
  EXPECT_FALSE(list.Sort(CPeakOrder::SORT_MASS_DESC));
  EXPECT_FALSE(list.PartialSortResize(CPeakOrder::SORT_MASS_DESC, 2));
  EXPECT_THAT(list.m_dMass, ElementsAre(1.0, 2.0, 3.0, 4.0));
  // No refused call asked for this order, so a refusal doesn't record its own.
  EXPECT_EQ(list.GetSortCriteria(), CPeakOrder::SORT_GOODNESS_DESC);
}

TEST(SumPeakFinderResult, AMissingRowIsAValueThatIsNotSet) {
  CSumPeakFinderResult list = Sample();
  list.m_dWidth.resize(1);
  list.m_dIntensity.resize(3);
  const CPeakFinderResult records(list);
  // The longest columns set the number of records, whereas Size() of the list follows the shortest
  // flagged one.
  ASSERT_EQ(records.Size(), 4u);
  EXPECT_EQ(records.Get_Width(0), 0.3);
  EXPECT_TRUE(std::isnan(records.Get_Width(1)));
  EXPECT_TRUE(std::isnan(records.Get_Intensity(3)));
  EXPECT_EQ(records.Get_XValue(3), 4.0);
}

TEST(SumPeakFinderResult, ErasesAndAppendsRows) {
  CSumPeakFinderResult list = Sample();
  list.m_dWidth.resize(2);
  // The negative start counts as row 0 while the count stays 3, so masses 1.0 to 3.0 go. The width
  // column, with two rows, is left alone.
  list.Erase(-2, 3);
  EXPECT_THAT(list.m_dMass, ElementsAre(4.0));
  EXPECT_THAT(list.m_dWidth, ElementsAre(0.3, 0.1));
  list.Erase(1, 1);
  list.Erase(3, 1);
  EXPECT_THAT(list.m_dWidth, ElementsAre(0.3, 0.1));

  list = Sample();
  // Source and target are the same object, so appending must cope with a source that grows.
  list.Push_back(list);
  EXPECT_THAT(list.m_dMass, ElementsAre(1.0, 2.0, 3.0, 4.0, 1.0, 2.0, 3.0, 4.0));
  CSumPeakFinderResult other;
  other.Push_back(list);
  EXPECT_EQ(other.m_dMass.size(), 8u);
  EXPECT_FALSE(other.m_bMass);
}

TEST(SumPeakFinderResult, ReadsTheIntensitiesAtBothEnds) {
  const std::vector<double> data{10.0, 11.0, 12.0, 13.0, 14.0};
  CSumPeakFinderResult list = Sample();
  list.SetEndPointIntensity(&data);
  EXPECT_FALSE(list.m_bStartIntensity);
  list.m_bStartIdx = true;
  // 2.4 rounds to index 2 and 2.5 to index 3. -1.0 reads the first point, but 99.0 lies behind the
  // data and yields 0.0.
  list.m_dStartIdx = {2.4, 2.5, -1.0, 99.0};
  list.SetEndPointIntensity(&data);
  EXPECT_TRUE(list.m_bStartIntensity);
  EXPECT_FALSE(list.m_bEndIntensity);
  EXPECT_THAT(list.m_dStartIntensity, ElementsAre(12.0, 13.0, 10.0, 0.0));
}

TEST(SumPeakFinderResult, IsComparedColumnByColumn) {
  const CSumPeakFinderResult list = Sample();
  CSumPeakFinderResult other = Sample();
  const auto agree = [&](double absMass) {
    return list.CheckEquivalence(other, absMass, -1, -1, 0, 0, 0, 0, 0, 0);
  };
  EXPECT_TRUE(agree(-1.0));
  // Equal masses differ by 0, which doesn't pass a limit of 0.0 but passes 1e-9.
  EXPECT_FALSE(agree(0.0));
  EXPECT_TRUE(agree(1e-9));
  other.m_dWidth[3] = 0.21;
  EXPECT_FALSE(agree(-1.0));
  other = Sample();
  other.m_bArea = true;
  EXPECT_FALSE(agree(-1.0));
}

TEST(SumPeakFinderResult, KeepsNoRowsThatItLacks) {
  CSumPeakFinderResult peaks;
  peaks.m_bMass = true;
  peaks.m_dMass = {100.0, 200.0};
  // Rows 2 and 4000000000 don't exist and are skipped. The others come in the order asked for, row
  // 1 before row 0.
  peaks.KeepRows({1, 2, 4000000000u, 0});
  EXPECT_EQ(peaks.m_dMass, (std::vector<double>{200.0, 100.0}));
}

}  // namespace
}  // namespace ZELM::QTX
