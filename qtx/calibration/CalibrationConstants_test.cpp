/*
 * Checks how ConstantsKind compares and validates a field that is a vector, using a small
 * constants class with one such field.
 */
#include "qtx/calibration/CalibrationConstants.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {

using namespace internal;

namespace {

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
  // The relative tolerance is 1e-14: a last-digit change in 2.0 passes, while 1e-12 is about 5e-13
  // of it and counts as different.
  EXPECT_TRUE(constants == Polynomial({1.0, 2.0 + 4e-16}));
  EXPECT_TRUE(constants != Polynomial({1.0, 2.0 + 1e-12}));
  EXPECT_TRUE(constants != Polynomial({1.0}));
  EXPECT_EQ(constants.CheckCalibData(), CQTXError::QTX_OK);
  // IsUsable accepts everything here, so only the finite check can refuse the NaN.
  EXPECT_EQ(Polynomial({1.0, std::nan("")}).CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
}

}  // namespace
}  // namespace ZELM::QTX
