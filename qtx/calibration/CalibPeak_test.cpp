/*
 * Checks that optional peak values are reported only once given, and that a failed getter leaves
 * its argument alone.
 */
#include "qtx/calibration/CalibPeak.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

TEST(CalibPeak, KnowsWhatWasGiven) {
  CCalibPeak peak(1000.0, 50.0);
  double sn = -1.0;
  int charge = -1;
  EXPECT_FALSE(peak.Get_SN(sn));
  EXPECT_FALSE(peak.Get_Charge(charge));
  EXPECT_EQ(sn, -1.0);

  peak.Set_Data(1001.0, 51.0, 8.0, 2);
  // The shorter call must keep the ratio 8.0 and charge 2.
  peak.Set_Data(1002.0, 52.0);
  double mass = 0.0;
  EXPECT_TRUE(peak.Get_Mass(mass) && mass == 1002.0);
  EXPECT_TRUE(peak.Get_SN(sn) && sn == 8.0);
  EXPECT_TRUE(peak.Get_Charge(charge) && charge == 2);
}

}  // namespace
}  // namespace ZELM::QTX
