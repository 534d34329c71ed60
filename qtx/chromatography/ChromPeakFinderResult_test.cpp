/*
 * Checks sorting, averaging and printing of finder results with a few peaks made by hand, and the
 * flags of a single peak record. OfHeights numbers the peaks by position, so Indices shows after a
 * sort where each one went.
 */
#include "qtx/chromatography/ChromPeakFinderResult.h"

#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

namespace ZELM::QTX {
namespace {

using Parameter = CChromPeakFinderParameter;
using Peak = tagChromPeakFinderResult;
using testing::ElementsAre;

// Peaks with their positions as indices; a height of 0 stays unset.
CChromPeakFinderResult OfHeights(const std::vector<double>& heights) {
  CChromPeakFinderResult result;
  for (const double height : heights) {
    Peak peak;
    peak.Set_Index(result.GetCount());
    if (height != 0.0) peak.Set_Intensity(height);
    result.GetResultRef().push_back(peak);
  }
  return result;
}

std::vector<unsigned int> Indices(const CChromPeakFinderResult& result) {
  std::vector<unsigned int> indices;
  for (const Peak& peak : result.GetResultRef()) indices.push_back(peak.Get_Index());
  return indices;
}

TEST(ChromPeakFinderResult, SortsPeaksWithoutTheValueLast) {
  CChromPeakFinderResult result = OfHeights({5, 0, 9, NAN, 5, 7});
  // No peak has an area. Of the next two criteria, 9 / 2 = 4 lies behind the last of the four
  // keys, and -1 is negative.
  EXPECT_FALSE(result.Sort(Parameter::SORT_AREA_DESC));
  EXPECT_FALSE(result.Sort(Parameter::ENUM_SORTCRITERIA{9}));
  EXPECT_FALSE(result.Sort(Parameter::ENUM_SORTCRITERIA{-1}));
  EXPECT_FALSE(result.IsSorted());

  EXPECT_TRUE(result.Sort(Parameter::SORT_INTENSITY_ASC));
  // The two peaks of height 5, 0 and 4, keep their order. The unset height and the NaN come last,
  // also in their old order.
  EXPECT_THAT(Indices(result), ElementsAre(0, 4, 5, 2, 1, 3));
  EXPECT_TRUE(result.PartialSortResize(Parameter::SORT_INTENSITY_DESC, 3));
  // Descending order turns the values round but not the equal ones: 0 still precedes 4, which is
  // cut off with the peaks lacking a height.
  EXPECT_THAT(Indices(result), ElementsAre(2, 5, 0));
  EXPECT_TRUE(result.IsSorted());

  result.ClearResult();
  // Without peaks even a sort by area succeeds, and the criterion stays the one that clearing has
  // set.
  EXPECT_TRUE(result.Sort(Parameter::SORT_AREA_ASC));
  EXPECT_EQ(result.GetSortCriteria(), Parameter::SORT_RETTIME_ASC);
  EXPECT_TRUE(result.Get_LastEvent().Is_PeakMax());
}

TEST(ChromPeakFinderResult, AveragesTimesAndAddsHeights) {
  CChromPeakFinderResult result = OfHeights({10, 30});
  std::vector<Peak>& peaks = result.GetResultRef();
  peaks[0].Set_RetTime(1.0);
  peaks[1].Set_RetTime(3.0);
  peaks[0].Set_Area(4.0);
  peaks[0].Set_SNRatio(0.0);
  peaks[1].Set_SNRatio(0.0);

  // Times are averaged, (1 + 3) / 2, and heights added, 10 + 30. The index 0.5 is rounded up. Only
  // one peak has an area, and two ratios of 0 tell no noise, so both values stay unset.
  const Peak plain = result.Average({});
  EXPECT_EQ(plain.Get_RetTime(), 2.0);
  EXPECT_EQ(plain.Get_Intensity(), 40.0);
  EXPECT_EQ(plain.Get_Index(), 1u);
  EXPECT_FALSE(plain.Has_Area());
  EXPECT_FALSE(plain.Has_SNRatio());

  // One ratio above 0 is enough for a noise. With weights the heights are averaged too: (1 * 10 +
  // 3 * 30) / 4 = 25, and the ratio is (0 + 3 * 4) / 4 = 3.
  peaks[1].Set_SNRatio(4.0);
  const Peak weighted = result.Average({1, 3});
  EXPECT_EQ(weighted.Get_RetTime(), 2.5);
  EXPECT_EQ(weighted.Get_Intensity(), 25.0);
  EXPECT_EQ(weighted.Get_SNRatio(), 3.0);

  const Peak cancelling = result.Average({2, -2});
  // The weights add up to 0, so the sum 2 * 1 - 2 * 3 stays undivided. The index would be negative
  // and ends at 0.
  EXPECT_EQ(cancelling.Get_RetTime(), -4.0);
  EXPECT_EQ(cancelling.Get_Index(), 0u);
}

TEST(ChromPeakFinderResult, WritesTables) {
  std::ostringstream text;
  // Only index and height are known here. The other columns show the stored zeros, and xx is the
  // baseline type that was not set.
  OfHeights({1.5}).GetAsOstream(text, false);
  EXPECT_EQ(text.str(),
            "Events:\nPeakList:\n#Index\tRetTime\tIntensity\tSNRatio\tWidth\tArea\tBaseline\t"
            "Skewness\tRetTimeStart\tRetTimeEnd\tIntStart\tIntEnd\tBaseIntStart\tBaseIntEnd\t"
            "WidthStart\tWidthEnd\tWidthSignalStart\tWidthSignalEnd\tBaselineType\t\n"
            "0\t0\t1.5\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\t0\txx\n");
  text.str("");
  CDetectionEvent(7).GetAsOstream(text);
  EXPECT_EQ(text.str(), "0\t0\t0\t7\t 1\n");
}

TEST(ChromPeakRecord, KeepsItsValuesButNoLongerClaimsThem) {
  Peak early, late;
  early.Set_RetTime(1.0);
  late.Set_RetTime(2.0);
  EXPECT_TRUE(Peak::cmp_RetTimeAsc(early, late));
  // Both comparisons hold while the times are known. Afterwards the argument of the getter stays
  // untouched, the stored 2.0 can still be read, and neither order puts one record before the
  // other.
  late.Invalidate();
  double time = -1.0;
  EXPECT_FALSE(late.Get_RetTime(time));
  EXPECT_EQ(time, -1.0);
  EXPECT_EQ(late.Get_RetTime(), 2.0);
  EXPECT_FALSE(Peak::cmp_RetTimeAsc(early, late) || Peak::cmp_RetTimeDesc(late, early));
}

}  // namespace
}  // namespace ZELM::QTX
