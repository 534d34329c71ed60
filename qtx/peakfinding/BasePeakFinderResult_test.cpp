/*
 * Checks erasing by index and the three peak filters on small lists whose outcome can be worked
 * out by hand. The tests build a list sorted by mass, run a filter on it, and compare the masses
 * or the number of peaks left. Erasing and the plain threshold run on both kinds of list. The FTMS
 * filters refuse other instruments, so a small ICR calibrator is defined here for them. Some tests
 * run the same peaks in ascending and descending order, since a filter must leave the order of the
 * list alone.
 */
#include "qtx/peakfinding/BasePeakFinderResult.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;

// With the default width of 0.01, side peaks may follow one another at up to 5 * 0.01 = 0.05.
struct Peak {
  double mass, intensity, width = 0.01;
};

CPeakFinderResult List(const std::vector<Peak>& peaks) {
  CPeakFinderResult list;
  for (const Peak& peak : peaks) {
    tagPeakFinderResult record;
    record.Set_DoubleIndex(peak.mass);
    record.Set_Mass(peak.mass);
    record.Set_Intensity(peak.intensity);
    record.Set_Width(peak.width);
    list.push_back_PeakItem(record);
  }
  // The sort also notes the order in the list, so the filters take it as it is instead of sorting
  // again.
  list.Sort(CPeakOrder::SORT_MASS_ASC);
  return list;
}

std::vector<double> Masses(const CBasePeakFinderResult& list) {
  std::vector<double> masses;
  // The error is not looked at: a list without masses just gives an empty vector.
  list.Get_XValues(masses);
  return masses;
}

// An ICR calibrator in small: the frequency falls with the mass.
class IcrCalibrator : public CCalibrator {
 public:
  using CCalibrator::MassToRaw;
  using CCalibrator::RawToMass;
  IcrCalibrator() : CCalibrator(CCalibrationConstants::ICR) {}
  // Three times the frequency is a third of the mass: 900 gives 300, which the test of the
  // harmonics relies on.
  double MassToRaw(double mass) const override { return 1e8 / mass; }
  double RawToMass(double raw) const override { return 1e8 / raw; }
};

// Runs the same tests on records and on columns, because the base class reaches both only through
// virtual functions.
template <class List>
class PeakListTest : public ::testing::Test {};
using Lists = ::testing::Types<CPeakFinderResult, CSumPeakFinderResult>;
TYPED_TEST_SUITE(PeakListTest, Lists);

TYPED_TEST(PeakListTest, ErasesPeaksByIndex) {
  TypeParam list(List({{1, 1}, {2, 1}, {3, 1}, {4, 1}, {5, 1}}));
  // Index 5 is one past the end. The largest index is checked before anything moves, so the valid
  // 0 and 1 are not erased either.
  std::vector<unsigned int> indices{0, 5, 1};
  EXPECT_EQ(list.EraseIndexedPeaks(indices), CQTXError::PEAKFINDERRESULT_INVALIDINDEX);
  EXPECT_EQ(list.Size(), 5u);
  indices = {2, 0, 2};
  EXPECT_EQ(list.EraseIndexedPeaks(indices), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(0, 2));
  EXPECT_THAT(Masses(list), ElementsAre(2.0, 4.0, 5.0));
  // Every peak is named, one of them twice: nothing is moved and the list is cut to 0.
  indices = {2, 1, 0, 1};
  EXPECT_EQ(list.EraseIndexedPeaks(indices), CQTXError::QTX_OK);
  EXPECT_EQ(list.Size(), 0u);
}

TYPED_TEST(PeakListTest, ThinsOutWeakPeaksBesideStrongOnes) {
  const TypeParam list(List({{100.0, 10}, {100.2, 1000}, {100.4, 5}, {107.0, 5}}));
  const struct {
    double halfWindow, percent, neighbourFactor;
    std::vector<double> left;
  } cases[] = {
      {0.5, 2.0, 0.0, {100.2, 107.0}},
      {0.1, 2.0, 0.0, {100.0, 100.2, 100.4, 107.0}},
      {0.5, 0.7, 0.0, {100.0, 100.2, 107.0}},
      // With the falling threshold: 10 (4/3 - 0.2) = 11.3 and 10 (1 - 0.4) = 6.
      {0.5, 1.0, 2.0, {100.2, 107.0}},
      {0.7, 1.0, 2.0, {100.0, 100.2, 107.0}},
  };
  for (const auto& c : cases) {
    // Each case starts from a fresh copy, as the filter erases in place.
    TypeParam thinned = list;
    EXPECT_EQ(thinned.ApplyLocalRelativeThreshold(c.halfWindow, c.percent, c.neighbourFactor),
              CQTXError::QTX_OK);
    EXPECT_EQ(Masses(thinned), c.left) << c.halfWindow << ' ' << c.percent;
  }
}

// The threshold at 100.2 is 50 * (4/3 - 0.2) = 57, yet the peak of 8 stands, being four times as
// high as both its neighbours. The equally high peak at 100.4 goes: it is the last of the list and
// lacks a second neighbour to stand out against.
TEST(LocalRelativeThreshold, SparesPeaksThatStandOut) {
  CPeakFinderResult list = List({{100.0, 1000}, {100.1, 2}, {100.2, 8}, {100.3, 2}, {100.4, 8}});
  EXPECT_EQ(list.ApplyLocalRelativeThreshold(0.5, 5.0, 2.0), CQTXError::QTX_OK);
  EXPECT_THAT(Masses(list), ElementsAre(100.0, 100.2));
}

// One added peak has a height of 1e6 but no mass, the other a mass but no height. Neither gets
// into strongestFirst, so neither sets a threshold for the peak at 300.0. They may be erased
// themselves, so only the first two places are checked.
TEST(LocalRelativeThreshold, PeaksWithoutAPlaceOrAHeightThreatenNoOther) {
  CPeakFinderResult list = List({{100.0, 10}, {100.2, 1000}, {300.0, 5}});
  list.push_back_PeakItem({});
  list.Set_Intensity(3, 1e6);
  list.push_back_PeakItem({});
  list.Set_XValue(4, 300.1);
  for (const double neighbourFactor : {0.0, 2.0}) {
    CPeakFinderResult thinned = list;
    thinned.Sort(CPeakOrder::SORT_MASS_ASC);
    EXPECT_EQ(thinned.ApplyLocalRelativeThreshold(0.5, 2.0, neighbourFactor), CQTXError::QTX_OK);
    ASSERT_GE(thinned.Size(), 2u);
    EXPECT_EQ(thinned.Get_XValue(0), 100.2);
    EXPECT_EQ(thinned.Get_XValue(1), 300.0);
  }
}

TEST(LocalRelativeThreshold, SortsByMassUnlessTheListIs) {
  CPeakFinderResult list = List({{100.0, 10}, {100.2, 1000}, {100.4, 500}});
  list.Sort(CPeakOrder::SORT_INTENSITY_DESC);
  // Copied before the filter runs, so that the second half starts from three peaks again.
  CPeakFinderResult copy = list;
  EXPECT_EQ(list.ApplyLocalRelativeThreshold(0.5, 2.0, 0.0), CQTXError::QTX_OK);
  EXPECT_THAT(Masses(list), ElementsAre(100.2, 100.4));
  copy.Sort(CPeakOrder::SORT_MASS_DESC);
  EXPECT_EQ(copy.ApplyLocalRelativeThreshold(0.5, 2.0, 0.0), CQTXError::QTX_OK);
  // A list sorted by descending mass counts as sorted and stays that way, while the one sorted by
  // intensity came back ascending.
  EXPECT_THAT(Masses(copy), ElementsAre(100.4, 100.2));

  CPeakFinderResult withoutMasses;
  withoutMasses.Resize(2);
  EXPECT_EQ(withoutMasses.ApplyLocalRelativeThreshold(0.5, 2.0, 0.0),
            CQTXError::PEAKLIST_SORTING_PROBLEM);
}

// Two strong peaks with side peaks on both sides, a chain of them above the second, and small peaks
// of their own far away from both.
std::vector<Peak> SidePeaks() {
  return {{499.98, 20},  {500.0, 1000}, {500.02, 25}, {600.0, 30},  {650.0, 30}, {699.98, 20},
          {700.0, 1000}, {700.02, 25},  {700.05, 15}, {700.09, 10}, {700.2, 15}, {800.0, 30}};
}
const std::vector<double> kWithoutSidePeaks{500.0, 600.0, 650.0, 700.0, 700.2, 800.0};

// Above 700 the learned level is 25 / 1000, so the threshold starts at 1.05 * 25 = 26.25. At
// 700.02 it is 26.25 * 0.96 = 25.2 and 25 goes; at 700.05 15 goes and lowers it to 1.4 * 15 = 21;
// at 700.09 it is 21 * 0.82 = 17.2 and 10 goes. The next peak, 700.2, is 0.11 away from the last
// one erased, more than 0.05, so the chain ends and it stands.
TEST(FTMSPeakFilter, RemovesChainsOfSidePeaksInBothOrders) {
  CPeakFinderResult ascending = List(SidePeaks());
  CPeakFinderResult descending = ascending;
  descending.Sort(CPeakOrder::SORT_MASS_DESC);
  EXPECT_EQ(ascending.ApplyFTMSPeakFilter(IcrCalibrator(), 0.5), CQTXError::QTX_OK);
  EXPECT_EQ(Masses(ascending), kWithoutSidePeaks);
  EXPECT_EQ(descending.ApplyFTMSPeakFilter(IcrCalibrator(), 0.5), CQTXError::QTX_OK);
  EXPECT_THAT(Masses(descending), ElementsAre(800.0, 700.2, 700.0, 650.0, 600.0, 500.0));
  EXPECT_TRUE(descending.IsSorted());
}

TEST(FTMSPeakFilter, LearnsTheHeightOfSidePeaksFromTenPeaksOn) {
  // Side peaks at 20 percent: above the level of 3 percent that holds without learning.
  std::vector<Peak> peaks{{500.0, 1000}, {500.02, 200}};
  for (int i = 0; i < 7; ++i) peaks.push_back({600.0 + i, 900});
  CPeakFinderResult nine = List(peaks);
  EXPECT_EQ(nine.ApplyFTMSPeakFilter(IcrCalibrator(), 0.5), CQTXError::QTX_OK);
  EXPECT_EQ(nine.Size(), 9u);
  // The tenth peak turns learning on: the level becomes 200 / 1000, and the threshold 210 * 0.96 =
  // 201.6 is just above the side peak of 200. With nine peaks it was 31.5 * 0.96 = 30.
  peaks.push_back({610.0, 900});
  CPeakFinderResult ten = List(peaks);
  EXPECT_EQ(ten.ApplyFTMSPeakFilter(IcrCalibrator(), 0.5), CQTXError::QTX_OK);
  EXPECT_EQ(ten.Size(), 9u);
}

TEST(FTMSPeakFilter, TheSecondGenerationSweepsAwaySmallPeaksInBothOrders) {
  CPeakFinderResult ascending = List(SidePeaks());
  CPeakFinderResult descending = ascending;
  descending.Sort(CPeakOrder::SORT_MASS_DESC);
  EXPECT_EQ(ascending.ApplyFTMSPeakFilterV2(IcrCalibrator(), 0, 1, 0, 0, 0, 0, 0),
            CQTXError::QTX_OK);
  // Preset 0 replaces the window of 0 by 1.5. Unlike in the first generation 700.2 goes too: the
  // sweep needs no chain, and 15 is below 3.5 percent of 1000 within 0.5.
  EXPECT_THAT(Masses(ascending), ElementsAre(500.0, 600.0, 650.0, 700.0, 800.0));
  EXPECT_EQ(descending.ApplyFTMSPeakFilterV2(IcrCalibrator(), 0, 1, 0, 0, 0, 0, 0),
            CQTXError::QTX_OK);
  EXPECT_THAT(Masses(descending), ElementsAre(800.0, 700.0, 650.0, 600.0, 500.0));
}

// The harmonic of 900 is expected at 300, give or take 0.003, and goes only when three times its
// height is below 1000: 900 is, 1002 is not. Stage 0 keeps the side peak filter out, so the peak
// at 900.05 stays.
TEST(FTMSPeakFilter, RemovesThirdHarmonics) {
  const struct {
    double mass, intensity;
    bool stands;
  } cases[] = {
      {300.0, 300, false}, {300.0, 334, true}, {300.002, 300, false}, {300.006, 300, true}};
  for (const auto& c : cases) {
    CPeakFinderResult list = List({{c.mass, c.intensity}, {900.0, 1000}, {900.05, 10}});
    EXPECT_EQ(list.ApplyFTMSPeakFilterV2(IcrCalibrator(), 0, 0, 0, 0, 0, 0, 0), CQTXError::QTX_OK);
    EXPECT_EQ(list.Size(), c.stands ? 3u : 2u) << c.mass << ' ' << c.intensity;
  }
}

TEST(FTMSPeakFilter, WantsAnIcrCalibratorAndAcceptsAnEmptyList) {
  const CCalibrator timeOfFlight(CCalibrationConstants::TOF);
  // An ICR calibrator would cost this list its second peak, so a size of 2 shows that the refusal
  // comes before any erasing.
  CPeakFinderResult list = List({{500.0, 1000}, {500.03, 25}});
  EXPECT_EQ(list.ApplyFTMSPeakFilter(timeOfFlight, 0.5), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(list.ApplyFTMSPeakFilterV2(timeOfFlight, 0.5, 1, 0, 0, 0, 0, 0),
            CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(list.Size(), 2u);

  CSumPeakFinderResult empty;
  EXPECT_EQ(empty.ApplyLocalRelativeThreshold(0.5, 2.0, 0.0), CQTXError::QTX_OK);
  EXPECT_EQ(empty.ApplyFTMSPeakFilter(IcrCalibrator(), 0.5), CQTXError::QTX_OK);
  EXPECT_EQ(empty.ApplyFTMSPeakFilterV2(IcrCalibrator(), 0.5, 1, 0, 0, 0, 0, 0), CQTXError::QTX_OK);
}

}  // namespace
}  // namespace ZELM::QTX
