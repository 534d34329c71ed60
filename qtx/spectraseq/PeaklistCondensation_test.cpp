/*
 * Feeds short peak lists to the filter and checks both of its stages: what comes back of each
 * list, and which peaks recur often enough to reach the result. The lists are passed in place, so
 * a call overwrites its input. The result is asked for after the last list.
 */
#include "qtx/spectraseq/PeaklistCondensation.h"

#include <gtest/gtest.h>

#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SpectrumDataParameter.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

TEST(PeaklistCondensation, ThinsAndScalesEachList) {
  struct Case {
    Values x, y, keptX, keptY;
  };
  CFilterBase filter(CFilterBase::PEAKLIST_CONDENSATION);
  CSpectrumDataParameter doubled;
  doubled.Set_Scaling(2);
  int error;
  // A second peak within ten mass units replaces the first at 5 times its intensity, but not at 3
  // times. The last peak of a list stays: 105 goes when 200 follows it, and is kept where it ends
  // the list.
  for (Case c : {Case{{100, 101}, {10, 100}, {101}, {200}},
                 Case{{100, 105, 200}, {10, 50, 5}, {105, 200}, {100, 10}},
                 Case{{100, 105, 200}, {10, 30, 5}, {100, 200}, {20, 10}},
                 Case{{100, 105}, {10, 30}, {100, 105}, {20, 60}}, Case{}}) {
    filter.Filter(&c.x, &c.y, doubled, error);
    EXPECT_EQ(error, 1);
    EXPECT_EQ(c.x, c.keptX);
    EXPECT_EQ(c.y, c.keptY);
  }
}

TEST(PeaklistCondensation, KeepsWhatRecurs) {
  CPeaklistCondensationParameter settings;
  settings.Set_LocalCondensationMode(CPeaklistCondensationParameter::NO_LOCAL_CONDENSATION);
  int error;
  CFilterBase filter(CFilterBase::PEAKLIST_CONDENSATION, settings, error);
  CPeaklistCondensationResult result;
  Values x = {1}, y;
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, 3073);
  filter.Filter(&x, &x, settings, error);
  EXPECT_EQ(error, 3074);
  filter.GetResult(result, error);
  EXPECT_EQ(error, 3075);

  for (int list = 0; list < 10; ++list) {
    // 200 is in 3 of 10 lists and just reaches the default share of 0.3; 300 is in 2 and drops
    // out. 100 and 100.5 are nearer than three widths, 0.6, so the stronger one remains.
    x = {100, 100.5, list < 3 ? 200.0 : list < 5 ? 300.0 : 400.0};
    y = {1, 2, 3};
    filter.Filter(&x, &y, error);
  }
  filter.GetResult(result, error);
  result.Get_XValues(x);
  result.Get_ProbabilityValues(y);
  EXPECT_EQ(x, (Values{100.5, 200, 400}));
  EXPECT_EQ(y, (Values{1, 3 * 0.1, 0.5}));
}

TEST(PeaklistCondensation, KeepsAPeakOfExactlyTheLeastProbability) {
  CPeaklistCondensationParameter settings;
  // 7 of 25 lists are exactly 0.28, but 0.28 * 25 is slightly above 7 in floating point, so a
  // plain comparison of counts would lose the peak at 200.
  settings.Set_Probability(0.28);
  int error;
  CFilterBase filter(CFilterBase::PEAKLIST_CONDENSATION, settings, error);
  Values x, y = {1};
  for (int list = 0; list < 25; ++list) {
    x = {list < 6 ? 100.0 : list < 13 ? 200.0 : 300.0};
    filter.Filter(&x, &y, error);
  }
  CPeaklistCondensationResult result;
  filter.GetResult(result, error);
  result.Get_XValues(x);
  EXPECT_EQ(x, (Values{200, 300}));
}

}  // namespace
}  // namespace ZELM::QTX
