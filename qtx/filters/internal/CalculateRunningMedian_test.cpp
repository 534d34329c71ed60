/*
 * Checks how CRunningMedianParameter limits its values and how the filter behind RUNNING_MEDIAN
 * uses them. The signal is the second argument and is replaced in place; the filter ignores
 * positions, hence the null.
 */
#include "qtx/filters/internal/CalculateRunningMedian.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/filters/FilterBase.h"
#include "qtx/filters/RunningMedianParameter.h"
#include "qtx/filters/SmoothingParameter.h"

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;

TEST(RunningMedianParameter, ClampsItsSettings) {
  CRunningMedianParameter parameter;
  double quantile = -1.0;
  unsigned int width = 0;
  EXPECT_TRUE(parameter.Set_Quantile(1.5) && parameter.Get_Quantile(quantile));
  EXPECT_EQ(quantile, 1.0);
  EXPECT_TRUE(parameter.Set_Quantile(-0.2) && parameter.Get_Quantile(quantile));
  EXPECT_EQ(quantile, 0.0);
  EXPECT_TRUE(parameter.Set_WindowWidth(2) && parameter.Get_WindowWidth(width));
  EXPECT_EQ(width, 3u);
  // Assigning settings of another class brings back the defaults, which the next lines read.
  parameter = CGaussParameter();
  EXPECT_TRUE(parameter.Get_Quantile(quantile) && parameter.Get_WindowWidth(width));
  EXPECT_EQ(quantile, 0.5);
  EXPECT_EQ(width, 10000u);
}

TEST(CalculateRunningMedian, ReadsTheSettingsOfItsCallerAtEveryRun) {
  CFilterBase filter(CFilterBase::RUNNING_MEDIAN);
  CRunningMedianParameter settings;
  int error = CQTXError::QTX_OK;
  filter.SetParameter(settings, error);
  // This comes after SetParameter and still reaches the filter, which keeps a pointer to the
  // settings and not a copy.
  settings.Set_WindowWidth(3);
  std::vector<double> signal{4.0, 9.0, 5.0, 1.0, 6.0};
  filter.Filter(nullptr, &signal, error);
  // The inner windows 4 9 5, 9 5 1 and 5 1 6 all have the median 5.
  EXPECT_THAT(signal, ElementsAre(5.0, 5.0, 5.0, 5.0, 5.0));
  EXPECT_EQ(error, CQTXError::QTX_OK);
}

TEST(CalculateRunningMedian, WindowIsNoLongerThanTheSignal) {
  CFilterBase filter(CFilterBase::RUNNING_MEDIAN);
  int error = CQTXError::QTX_OK;
  std::vector<double> few{4.0, 9.0, 5.0};
  filter.Filter(nullptr, &few, error);
  EXPECT_THAT(few, ElementsAre(5.0, 5.0, 5.0));
  // Signals of zeros and empty ones must come back unchanged.
  for (std::vector<double> signal : {std::vector{0.0, 0.0}, {}}) {
    const std::vector<double> before = signal;
    filter.Filter(nullptr, &signal, error);
    EXPECT_EQ(signal, before);
  }
}

}  // namespace
}  // namespace ZELM::QTX
