/*
 * Tests the peak list that keeps one record for each peak: access to single values and whole
 * columns, sorting, intensities from the data, areas, averages and the conversion to columns and
 * back. Peak and List build the input, and Masses reads the order of the peaks back, since the
 * masses serve as their names. NaN from a getter means that the value is unknown or the peak
 * doesn't exist.
 */
#include "qtx/peakfinding/PeakFinderResult.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

tagPeakFinderResult Peak(double mass, double intensity) {
  tagPeakFinderResult peak;
  peak.Set_Mass(mass);
  peak.Set_Intensity(intensity);
  return peak;
}

CPeakFinderResult List(std::vector<tagPeakFinderResult> peaks) {
  CPeakFinderResult list;
  list.SetResult(peaks);
  return list;
}

std::vector<double> Masses(const CPeakFinderResult& list) {
  std::vector<double> masses;
  EXPECT_EQ(list.Get_XValues(masses), CQTXError::QTX_OK);
  return masses;
}

TEST(PeakFinderResult, GivesAndTakesSingleValues) {
  CPeakFinderResult list = List({Peak(100.0, 5.0), Peak(200.0, 7.0)});
  EXPECT_EQ(list.Get_XValue(1), 200.0);
  EXPECT_TRUE(std::isnan(list.Get_XValue(2)));
  EXPECT_TRUE(std::isnan(list.Get_Area(0)));
  list.Set_Area(1, 3.0);
  // There is no peak 2, so this call must neither fail nor lengthen the list.
  list.Set_Area(2, 4.0);
  EXPECT_EQ(list.Get_Area(1), 3.0);
  EXPECT_EQ(list.Size(), 2u);
}

TEST(PeakFinderResult, TheFirstPeakTellsWhetherThereIsAColumn) {
  CPeakFinderResult list = List({Peak(100.0, 5.0), Peak(200.0, 7.0)});
  // The old content shows that the vector is emptied when the first peak has no area, although the
  // second has one. Once the first peak has an area, the unknown one of the second is given as 0.
  std::vector<double> areas{1.0};
  list.Set_Area(1, 3.0);
  EXPECT_EQ(list.Get_Areas(areas), CQTXError::QTX_OK);
  EXPECT_THAT(areas, IsEmpty());
  list.Set_Area(0, 2.0);
  list.GetResultRef()[1].Unset_Area();
  list.Get_Areas(areas);
  EXPECT_THAT(areas, ElementsAre(2.0, 0.0));

  // Peak 1, whose area was unset above, stays without one although a number is offered to it.
  list.Set_Areas({4.0, 5.0, 6.0});
  EXPECT_EQ(list.Get_Area(0), 4.0);
  EXPECT_TRUE(std::isnan(list.Get_Area(1)));
}

TEST(PeakFinderResult, SortsUnknownValuesToTheEndAndKeepsTies) {
  tagPeakFinderResult unknown;
  unknown.Set_Mass(3.0);
  // The masses 1 and 5 share the intensity 5 and must keep their order in both directions. Mass 2
  // has NaN and mass 3 no intensity at all; both go to the end. Each sort starts from a fresh
  // copy, because an earlier one would have changed the order of ties.
  const CPeakFinderResult list =
      List({Peak(1.0, 5.0), Peak(2.0, std::nan("")), unknown, Peak(4.0, 9.0), Peak(5.0, 5.0)});
  CPeakFinderResult sorted = list;
  EXPECT_TRUE(sorted.Sort(CPeakOrder::SORT_INTENSITY_DESC));
  EXPECT_THAT(Masses(sorted), ElementsAre(4.0, 1.0, 5.0, 2.0, 3.0));
  EXPECT_TRUE(sorted.IsSorted());
  sorted = list;
  EXPECT_TRUE(sorted.Sort(CPeakOrder::SORT_INTENSITY_ASC));
  EXPECT_THAT(Masses(sorted), ElementsAre(1.0, 5.0, 4.0, 2.0, 3.0));

  sorted = list;
  EXPECT_TRUE(sorted.PartialSortResize(CPeakOrder::SORT_INTENSITY_DESC, 2));
  EXPECT_THAT(Masses(sorted), ElementsAre(4.0, 1.0));
  // A count above the size sorts all peaks and adds none.
  EXPECT_TRUE(sorted.PartialSortResize(CPeakOrder::SORT_MASS_ASC, 20));
  EXPECT_THAT(Masses(sorted), ElementsAre(1.0, 4.0));
  EXPECT_TRUE(sorted.PartialSortResize(CPeakOrder::SORT_MASS_ASC, 0));
  EXPECT_EQ(sorted.Size(), 0u);
}

TEST(PeakFinderResult, RefusesAnOrderWithoutValues) {
  CPeakFinderResult list;
  // Sorting an empty list succeeds, but the order noted afterwards isn't the requested one.
  EXPECT_TRUE(list.Sort(CPeakOrder::SORT_MASS_ASC));
  EXPECT_EQ(list.GetSortCriteria(), CPeakOrder::SORT_GOODNESS_DESC);
  list = List({Peak(1.0, 5.0)});
  // 3 is SORT_AREA_ASC, and the peak has no area; 12 and -1 lie just outside the enumeration. The
  // refused order is noted all the same, and the list then doesn't count as sorted.
  for (const int order : {3, 12, -1}) {
    const auto criteria = static_cast<CPeakOrder::ENUM_SORTCRITERIA>(order);
    EXPECT_FALSE(list.Sort(criteria));
    EXPECT_EQ(list.GetSortCriteria(), criteria);
    EXPECT_FALSE(list.IsSorted());
  }
}

TEST(PeakFinderResult, AppendsItsOwnPeaks) {
  CPeakFinderResult list = List({Peak(1.0, 5.0)});
  // The argument refers to an element of the vector that grows, whose storage may move during the
  // call.
  for (int i = 0; i < 10; ++i) list.push_back_PeakItem(list.GetResultRef().front());
  EXPECT_EQ(list.Size(), 11u);
  EXPECT_EQ(list.Get_XValue(10), 1.0);
}

TEST(PeakFinderResult, ReadsIntensitiesAtTheNearestDataPoint) {
  const std::vector<double> data{10.0, 11.0, 12.0, 13.0, 14.0, 15.0, 16.0};
  // The data point i has the intensity 10 + i, and -1 marks a value left as it was. 3.5 is rounded
  // up to point 4, while -0.7 still counts as point 0. 6.5 would be point 7, behind the last one.
  // 1e300 and NaN fit no integer, so they must be refused before a conversion.
  const struct {
    double index, intensity;
  } cases[] = {{3.5, 14.0}, {3.49, 13.0},  {-0.7, 10.0},        {-1.5, -1.0},
               {6.5, -1.0}, {1e300, -1.0}, {std::nan(""), -1.0}};
  for (const auto& c : cases) {
    tagPeakFinderResult peak;
    peak.Set_DoubleIndex(c.index);
    peak.Set_StartIdx(c.index);
    peak.Set_Intensity(-1.0);
    peak.Set_StartIntensity(-1.0);
    CPeakFinderResult list = List({peak});
    list.SetIntensityFromData(&data);
    list.SetEndPointIntensity(&data);
    EXPECT_EQ(list.Get_Intensity(0), c.intensity) << c.index;
    EXPECT_EQ(list.GetResultRef()[0].m_dStartIntensity, c.intensity) << c.index;
    EXPECT_FALSE(list.GetResultRef()[0].m_bEndIntensity);
  }
  tagPeakFinderResult peak;
  // The peak index goes before the fractional one: point 2 gives 12, where point 5 would give 15.
  // The second peak has no position and gets no intensity.
  peak.Set_PeakIndex(2);
  peak.Set_DoubleIndex(5.0);
  CPeakFinderResult list = List({peak, tagPeakFinderResult()});
  list.SetIntensityFromData(&data);
  list.SetIntensityFromData(nullptr);
  list.SetEndPointIntensity(nullptr);
  EXPECT_EQ(list.Get_Intensity(0), 12.0);
  EXPECT_TRUE(std::isnan(list.Get_Intensity(1)));
  // An index outside the data keeps the old intensity, without falling back on the fractional
  // index.
  list.GetResultRef()[0].Set_PeakIndex(-1);
  list.SetIntensityFromData(&data);
  EXPECT_EQ(list.Get_Intensity(0), 12.0);
}

TEST(PeakFinderResult, TakesPeaksForGaussiansToGetTheirAreas) {
  CPeakFinderResult list = List({Peak(100.0, 10.0), Peak(200.0, 10.0)});
  // With height 10 and width 2, sigma is about 0.849 and the area about 21.29. The second peak has
  // no width, so its area is a known 0 and not NaN.
  list.Set_Width(0, 2.0);
  list.CalcAreaFromIntensityWidth();
  // height * sigma * sqrt(2 pi)
  const double sigma = 2.0 / (2.0 * std::sqrt(2.0 * std::log(2.0)));
  EXPECT_DOUBLE_EQ(list.Get_Area(0), 10.0 * sigma * std::sqrt(2.0 * std::acos(-1.0)));
  EXPECT_EQ(list.Get_Area(1), 0.0);
}

TEST(PeakFinderResult, AveragesWhatAllPeaksKnow) {
  CPeakFinderResult list = List({Peak(100.0, 100.0), Peak(200.0, 100.0), Peak(600.0, 100.0)});
  for (unsigned int i = 0; i < 3; ++i) list.Set_SNRatio(i, 10.0);
  list.Set_Width(0, 1.0);
  for (auto& peak : list.GetResultRef()) peak.Set_PeakIndex(static_cast<int>(peak.m_dMass));

  const tagPeakFinderResult mean = list.Average({});
  EXPECT_EQ(mean.m_dMass, 300.0);
  EXPECT_EQ(mean.m_nPeakIndex, 300);
  EXPECT_FALSE(mean.m_bWidth);
  // The third weight is needed because the weights must match the whole list, though only two
  // peaks are averaged: (1 * 100 + 3 * 200) / 4 = 175. Each peak has the noise 100 / 10 = 10,
  // together 20, which leaves the ratio 100 / 20 = 5.
  const tagPeakFinderResult weighted = list.Average({1.0, 3.0, 100.0}, 0, 1);
  EXPECT_EQ(weighted.m_dMass, 175.0);
  EXPECT_EQ(weighted.m_dIntensity, 100.0);
  EXPECT_EQ(weighted.m_dSNRatio, 5.0);

  // A ratio of 0 gives no finite noise, so the mean has no ratio either.
  list.Set_SNRatio(1, 0.0);
  EXPECT_FALSE(list.Average({}).m_bSNRatio);
  EXPECT_FALSE(CPeakFinderResult().Average({}).m_bMass);
  EXPECT_EQ(list.Average({}, 2, 1).m_dMass, 0.0);
}

TEST(PeakFinderResult, SurvivesTheWayThroughColumns) {
  CPeakFinderResult list = List({Peak(100.0, 5.0), Peak(200.0, 7.0)});
  for (auto& peak : list.GetResultRef()) peak.Set_DoubleIndex(peak.m_dMass);
  list.Set_Width(0, 0.5);
  list.Sort(CPeakOrder::SORT_MASS_DESC);

  const CSumPeakFinderResult columns(list);
  // Mass 200 comes first and has no width, which its column shows as -1; a missing baseline shows
  // as 0. One peak with a width is enough for the column to count as known.
  EXPECT_THAT(columns.m_dWidth, ElementsAre(-1.0, 0.5));
  EXPECT_THAT(columns.m_dBaseline, ElementsAre(0.0, 0.0));
  EXPECT_TRUE(columns.m_bWidth);
  EXPECT_FALSE(columns.m_bArea);
  EXPECT_TRUE(columns.IsSorted());

  const CPeakFinderResult back(columns);
  EXPECT_EQ(back.GetSortCriteria(), CPeakOrder::SORT_MASS_DESC);
  // Relative tolerances of 0 demand equal values. The absolute ones must be negative here, because
  // |a - b| < 0 would fail even for equal values.
  EXPECT_TRUE(back.CheckEquivalence(list, -1, -1, -1, 0, 0, 0, 0, 0, 0));
  EXPECT_FALSE(back.CheckEquivalence(CPeakFinderResult(), -1, -1, -1, -1, -1, -1, -1, -1, -1));
}

}  // namespace
}  // namespace ZELM::QTX
