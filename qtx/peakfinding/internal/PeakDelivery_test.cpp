/*
 * Checks how peaks go from a column list into a result of the caller's, either as records or as
 * columns. The tests deliver ranges of one small sample and look at the flags, values and order
 * that arrive. Some targets are filled or flagged beforehand, so that anything left of their
 * former content would show.
 */
#include "qtx/peakfinding/internal/PeakDelivery.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "qtx/filters/BaseLineResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

// Far behind the last row, so a delivery up to here has to stop at the end of the list.
constexpr int kLast = std::numeric_limits<int>::max();

// Three peaks by mass; the second lacks its width, and the intensity of the third is -1.
CSumPeakFinderResult Sample() {
  CSumPeakFinderResult peaks;
  peaks.m_bPeakIndex = peaks.m_bDoubleIndex = peaks.m_bMass = peaks.m_bIntensity = true;
  peaks.m_bWidth = true;
  peaks.m_nPeakIndex = {10, 20, 30};
  peaks.m_dDoubleIndex = {10.2, 20.0, 29.9};
  peaks.m_dMass = {1.0, 2.0, 3.0};
  peaks.m_dIntensity = {5.0, 6.0, -1.0};
  peaks.m_dWidth = {0.1, -1.0, 0.3};
  // The column has numbers but m_bArea stays unset, and the flag decides: a column list must
  // receive no areas at all.
  peaks.m_dArea = {-1.0, -1.0, -1.0};
  peaks.SetSorted(true);
  peaks.SetSortCriteria(CPeakOrder::SORT_MASS_ASC);
  return peaks;
}

TEST(PeakDelivery, GivesRecordsWhatIsKnown) {
  CPeakFinderResult records;
  ASSERT_TRUE(DeliverPeaks(Sample(), 0, kLast, records));
  ASSERT_THAT(records.GetResultRef(), SizeIs(3));
  EXPECT_TRUE(records.IsSorted());
  EXPECT_EQ(records.GetSortCriteria(), CPeakOrder::SORT_MASS_ASC);
  const std::vector<tagPeakFinderResult>& peaks = records.GetResultRef();
  EXPECT_TRUE(peaks[0].m_bWidth && peaks[0].m_dWidth == 0.1 && !peaks[0].m_bArea);
  EXPECT_FALSE(peaks[1].m_bWidth);
  EXPECT_TRUE(peaks[2].m_bIntensity && peaks[2].m_dIntensity == -1.0);
  EXPECT_EQ(peaks[2].m_nPeakIndex, 30);
}

TEST(PeakDelivery, GivesColumnsAsTheyAre) {
  CSumPeakFinderResult columns;
  columns.m_bGoodness = true;
  // Both ends count, so rows 1 and 2 arrive, the peaks with the masses 2.0 and 3.0.
  ASSERT_TRUE(DeliverPeaks(Sample(), 1, 2, columns));
  EXPECT_THAT(columns.m_dMass, ElementsAre(2.0, 3.0));
  EXPECT_THAT(columns.m_dWidth, ElementsAre(-1.0, 0.3));
  EXPECT_FALSE(columns.m_bArea || columns.m_bGoodness);
  EXPECT_THAT(columns.m_dArea, IsEmpty());
  EXPECT_TRUE(columns.IsSorted());
}

TEST(PeakDelivery, TakesThePeaksThatThereAre) {
  const auto masses = [](int first, int last) {
    CSumPeakFinderResult columns = Sample();
    // Both targets hold three peaks beforehand, so an empty range has to clear them and not merely
    // add nothing.
    CPeakFinderResult records = Sample();
    EXPECT_TRUE(DeliverPeaks(Sample(), first, last, columns));
    EXPECT_TRUE(DeliverPeaks(Sample(), first, last, records));
    EXPECT_EQ(records.Size(), columns.Size());
    return columns.m_dMass;
  };
  // A start before the first row counts as row 0, so -5 to 0 gives one peak.
  EXPECT_THAT(masses(-5, 0), ElementsAre(1.0));
  EXPECT_THAT(masses(2, 5), ElementsAre(3.0));
  EXPECT_THAT(masses(2, 1), IsEmpty());
  EXPECT_THAT(masses(0, -1), IsEmpty());
  EXPECT_THAT(masses(7, 9), IsEmpty());

  // A row that a column lacks is a value that is not known.
  CSumPeakFinderResult columns, ragged = Sample();
  // m_bPeakIndex is still set, so the delivered column needs a -1 for each of the three peaks.
  ragged.m_nPeakIndex.clear();
  EXPECT_TRUE(DeliverPeaks(ragged, 0, kLast, columns));
  EXPECT_THAT(columns.m_nPeakIndex, ElementsAre(-1, -1, -1));

  // Without peaks nothing of an earlier spectrum is left.
  CPeakFinderResult records = Sample();
  EXPECT_TRUE(DeliverPeaks(CSumPeakFinderResult(), 0, kLast, records));
  EXPECT_EQ(records.Size(), 0u);
}

TEST(PeakDelivery, RefusesResultsThatAreNoPeakLists) {
  CBaseLineResult baseLine;
  EXPECT_FALSE(DeliverPeaks(Sample(), 0, kLast, baseLine));

  // A list that derives from one of records has an identifier of its own.
  struct CAnnotatedPeaks : CPeakFinderResult {
    // A cast to the base would succeed here, so the identifier has to decide whether the list is
    // accepted.
    E_RESULT_CLASSES GetClassID() const override { return KIRN_RESULT; }
  } annotated;
  EXPECT_FALSE(DeliverPeaks(Sample(), 0, kLast, annotated));
  EXPECT_EQ(annotated.Size(), 0u);
}

}  // namespace
}  // namespace ZELM::QTX
