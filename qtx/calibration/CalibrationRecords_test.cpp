/*
 * Checks the small value classes around calibration: optional peak values, the comparison and
 * finite check of vector fields, and the conditions under which CKWBData can be switched on.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/CalibPeak.h"
#include "qtx/calibration/CalibrationConstants.h"
#include "qtx/calibration/KWBData.h"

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
  // Mass and intensity are replaced, while the ratio and charge from the call before must survive.
  peak.Set_Data(1002.0, 52.0);
  double mass = 0.0;
  EXPECT_TRUE(peak.Get_Mass(mass) && mass == 1002.0);
  EXPECT_TRUE(peak.Get_SN(sn) && sn == 8.0);
  EXPECT_TRUE(peak.Get_Charge(charge) && charge == 2);
}

// The smallest class that ConstantsKind accepts. IsUsable refuses nothing, so a failed
// CheckCalibData can come only from the finite check.
class Polynomial : public ConstantsKind<Polynomial, CCalibrationConstants::VAUL> {
 public:
  explicit Polynomial(std::vector<double> coefficients) : m_coefficients(coefficients) {}
  void Write(std::ostream&) const override {}
  void Read(std::istream&) override {}
  bool IsUsable() const { return true; }
  static constexpr auto Fields() { return std::tuple(&Polynomial::m_coefficients); }

 private:
  std::vector<double> m_coefficients;
};

TEST(CalibrationConstants, CompareAndCheckTheElementsOfVectors) {
  const Polynomial constants({1.0, 2.0});
  EXPECT_TRUE(constants == Polynomial({1.0, 2.0 + 4e-16}));
  // The difference is about 5e-13 of the value, well above the tolerance of 1e-14.
  EXPECT_TRUE(constants != Polynomial({1.0, 2.0 + 1e-12}));
  EXPECT_TRUE(constants != Polynomial({1.0}));
  EXPECT_EQ(constants.CheckCalibData(), CQTXError::QTX_OK);
  EXPECT_EQ(Polynomial({1.0, std::nan("")}).CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
}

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
    // Data that are not in use pass the check whatever they hold, even NaN.
    EXPECT_EQ(data.CheckCalibData(), CQTXError::QTX_OK);
    // The setter takes effect only for usable data: equal limits such as 500 to 500 will do, but
    // reversed limits, NaN or missing coefficients leave the use off.
    data.SetKWBUse(true);
    EXPECT_EQ(data.GetKWBUse(), c.isUsable);
    const CKWBData used(c.coefficients, 0.0, 0.0, c.minimumMass, c.maximumMass, true);
    // The constructor does not refuse bad data, so the check has to report them. Empty
    // coefficients are the exception and pass.
    EXPECT_EQ(used.CheckCalibData() == CQTXError::QTX_OK, c.isUsable || c.coefficients.empty());
  }
}

}  // namespace
}  // namespace ZELM::QTX
