#include "qtx/peakfinding/internal/PeakListMerge.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;
using ::testing::Pointwise;

struct Peak {
  double start, top, end;
};

// The mass is half of the index. Areas of -2 tell which peaks were not integrated anew.
CSumPeakFinderResult List(const std::vector<Peak>& peaks) {
  CSumPeakFinderResult list;
  list.m_bDoubleIndex = list.m_bMass = list.m_bStartIdx = list.m_bEndIdx = list.m_bArea = true;
  list.m_bStartIntensity = list.m_bEndIntensity = true;
  for (const auto& [start, top, end] : peaks) {
    list.m_dDoubleIndex.push_back(top);
    list.m_dMass.push_back(0.5 * top);
    list.m_dStartIdx.push_back(start);
    list.m_dEndIdx.push_back(end);
    list.m_dStartIntensity.push_back(start);
    list.m_dEndIntensity.push_back(end);
    list.m_dArea.push_back(-2.0);
  }
  return list;
}

CSumPeakFinderResult Merged(CSumPeakFinderResult peaks, const std::vector<Peak>& latest) {
  const std::vector<double> intensities(200, 10.0);
  MergePeakList(peaks, List(latest), CCalibrator(CLinearCalibrationConstants(0.0, 0.5)),
                intensities, CArea::NO_LEVELS);
  return peaks;
}

TEST(PeakListMerge, AddsPeaksWhereThereIsNone) {
  const std::vector<Peak> known = {{10, 15, 20}, {50, 55, 60}, {90, 95, 100}};
  const auto tops = [&](const std::vector<Peak>& latest) {
    return Merged(List(known), latest).m_dDoubleIndex;
  };
  EXPECT_THAT(tops({{2, 5, 8}, {22, 25, 28}, {30, 35, 40}}), ElementsAre(5, 15, 25, 35, 55, 95));
  EXPECT_THAT(tops({{102, 105, 108}, {110, 115, 120}}), ElementsAre(15, 55, 95, 105, 115));
  // Its top within a known peak, and a known top within it; both limits are outside.
  EXPECT_THAT(tops({{51, 52, 53}, {80, 101, 110}}), ElementsAre(15, 55, 95));
  EXPECT_THAT(tops({{17, 20, 23}, {95, 100, 105}}), ElementsAre(15, 20, 55, 95, 100));
  EXPECT_THAT(tops({}), ElementsAre(15, 55, 95));
}

TEST(PeakListMerge, KeepsAListThatThereIsAlone) {
  CSumPeakFinderResult descending = List({{50, 55, 60}, {10, 15, 20}});
  EXPECT_THAT(Merged(descending, {}).m_dDoubleIndex, ElementsAre(55, 15));
  EXPECT_THAT(Merged({}, {{50, 55, 60}, {10, 15, 20}}).m_dDoubleIndex, ElementsAre(55, 15));
  // A list that lacks something cannot be merged.
  descending.m_dEndIdx.pop_back();
  EXPECT_THAT(Merged(descending, {{30, 35, 40}}).m_dDoubleIndex, ElementsAre(55, 15));
}

TEST(PeakListMerge, CutsPeaksThatOverlap) {
  // The peak before a new one ends where it starts; a known peak starts where the one before ends.
  const CSumPeakFinderResult list =
      Merged(List({{10, 15, 30}, {50, 55, 60}, {58, 65, 70}}), {{26, 32, 52}});
  EXPECT_THAT(list.m_dDoubleIndex, ElementsAre(15, 32, 55, 65));
  EXPECT_THAT(list.m_dStartIdx, ElementsAre(10, 26, 52, 60));
  EXPECT_THAT(list.m_dEndIdx, ElementsAre(26, 52, 60, 70));
  EXPECT_THAT(list.m_dStartIntensity, ElementsAre(10, 26, 52, 60));
  EXPECT_THAT(list.m_dEndIntensity, ElementsAre(26, 52, 60, 70));
  // Ten high, with half a unit of mass for each point.
  EXPECT_THAT(list.m_dArea, Pointwise(::testing::DoubleNear(1e-9), {80.0, -2.0, 40.0, 50.0}));
}

}  // namespace
}  // namespace ZELM::QTX
