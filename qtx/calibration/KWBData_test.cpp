/*
 * Runs a table of usable and unusable data through both ways of switching the use on, the setter
 * and the constructor.
 */
#include "qtx/calibration/KWBData.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

TEST(KWBData, AreUsedOnlyWithCoefficientsAndAnOrderedRange) {
  struct {
    std::vector<double> coefficients;
    double minimumMass, maximumMass;
    bool isUsable;
  } cases[] = {{{1.0, 2.0, 3.0}, 100.0, 2000.0, true}, {{1.0}, 500.0, 500.0, true},
               {{1.0}, 2000.0, 100.0, false},          {{1.0}, std::nan(""), 100.0, false},
               {{std::nan("")}, 100.0, 2000.0, false}, {{}, 100.0, 2000.0, false}};
  for (const auto& c : cases) {
    CKWBData data(c.coefficients, 0.0, 0.0, c.minimumMass, c.maximumMass, false);
    EXPECT_EQ(data.CheckCalibData(), CQTXError::QTX_OK);
    data.SetKWBUse(true);
    EXPECT_EQ(data.GetKWBUse(), c.isUsable);
    const CKWBData used(c.coefficients, 0.0, 0.0, c.minimumMass, c.maximumMass, true);
    // Without coefficients the constructor drops the flag, so nothing is in use and the check
    // passes; a bad range or a NaN keeps the flag and is reported.
    EXPECT_EQ(used.CheckCalibData() == CQTXError::QTX_OK, c.isUsable || c.coefficients.empty());
  }
}

}  // namespace
}  // namespace ZELM::QTX
