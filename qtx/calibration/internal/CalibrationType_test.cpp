/*
 * Defines a small calibration type on top of CalibrationType and checks through it the
 * conversions, the current and saved constants and the verdicts on them. FrequencyImp supplies the
 * single-value formulas and the fit, while the vector forms and the handling of both sets of
 * constants come from the base. Most cases start from Calibrated(), which puts a factor in force;
 * until constants are set or a fit succeeds, mass conversions are refused as CALIBRATOR_NOTINIT.
 */
#include "qtx/calibration/internal/CalibrationType.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <tuple>

#include "qtx/calibration/internal/ConstantsText.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::ElementsAre;
using Vector = std::vector<double>;

// A small calibration type: an ion of mass m circles at the frequency factor / m, and the raw value
// of a data point is its index, a frequency.
class FrequencyConstants : public ConstantsKind<FrequencyConstants, CCalibrationConstants::ICR> {
 public:
  FrequencyConstants() = default;
  explicit FrequencyConstants(double factor) : m_factor(factor) {}

  void Write(std::ostream& out) const override {
    WriteText(out, "V1.0FrequencyConstants", m_factor, m_nCalibMode);
  }
  // Takes the values in the order in which Write() puts them out, so a value added to one has to
  // be added to the other at the same place.
  void Read(std::istream& in) override {
    ReadVersion(in, {"FrequencyConstants"}, {10});
    ReadText(in, m_factor, m_nCalibMode);
    RequireComplete(in);
  }

  // The product of the raw value and the mass without KWB correction. The default of 0 fails
  // IsUsable().
  double m_factor = 0.0;

  static constexpr auto Fields() { return std::tuple(&FrequencyConstants::m_factor); }
  bool IsUsable() const { return m_factor > 0.0; }
};

// The single-value overrides would hide the vector forms of the same names, so the using
// declarations bring those back into view.
class FrequencyImp : public CalibrationType<FrequencyImp, FrequencyConstants> {
 public:
  using CalibrationType::DIndexToRaw;
  using CalibrationType::IndexToRaw;
  using CalibrationType::MassToRaw;
  using CalibrationType::RawToDIndex;
  using CalibrationType::RawToIndex;
  using CalibrationType::RawToMass;
  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override { return index + GetIndexOffset(); }
  int RawToIndex(double raw) const override { return SaturatingCast<int>(RawToDIndex(raw) + 0.5); }
  double RawToDIndex(double raw) const override { return raw - GetIndexOffset(); }
  double RawToMass(double raw) const override {
    // The comparison also turns NaN away, and it keeps a zero divisor out of the formula below.
    const ERRORCODES obstacle = Obstacle(m_current.IsUsable() && raw > 0.0);
    if (obstacle != CQTXError::QTX_OK) return Refuse(obstacle);
    return MassToPreciseMass(m_current.m_factor / raw);
  }
  double MassToRaw(double mass) const override {
    const ERRORCODES obstacle = Obstacle(m_current.IsUsable() && mass > 0.0);
    if (obstacle != CQTXError::QTX_OK) return Refuse(obstacle);
    return m_current.m_factor / PreciseMassToMass(mass);
  }

  using CalibrationType::Calibrate;
  bool Calibrate(const CCalibrator&, const Vector& raw, const Vector& mass) override {
    if (!HasReferencePairs(raw, mass)) return false;
    // The first pair alone decides the factor: raw value 10 and mass 200 give 2000 without a
    // correction. HasReferencePairs() has ensured that this pair exists.
    m_current.m_factor = raw[0] * PreciseMassToMass(mass[0]);
    return FinishFit(true);
  }

  void ApplyRawBounds(double, double) override {}
  void SetMainCalibConstants(double factor, double, double, int mode) override {
    m_current.m_factor = factor;
    m_current.m_nCalibMode = mode;
    RecheckMainConstants();
  }
  void GetMainCalibConstants(double& factor, double&, double&, int& mode) const override {
    factor = m_current.m_factor;
    mode = m_current.m_nCalibMode;
  }

 protected:
  void DoSerialize(Blob& blob) const override { m_current.AppendFields(blob); }
  void DoDeserialize(LittleEndianReader& record) override { m_current.ReadFields(record); }
};

FrequencyImp Calibrated(double factor) {
  FrequencyImp imp;
  imp.SetCalibConstants(FrequencyConstants(factor));
  return imp;
}

TEST(CalibrationType, ConvertsVectorsByItsSingleValues) {
  FrequencyImp imp = Calibrated(1000.0);
  // With offset 2, indices 8 and 18 become raw values 10 and 20, and a factor of 1000 makes them
  // masses 100 and 50.
  imp.SetIndexOffset(2);
  Vector values;
  EXPECT_EQ(imp.IndexToRaw({8, 18}, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(10.0, 20.0));
  EXPECT_EQ(imp.RawToMass(values, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(100.0, 50.0));
  EXPECT_EQ(imp.MassToRaw(values, values), CQTXError::QTX_OK);
  std::vector<int> indices;
  EXPECT_EQ(imp.RawToIndex(values, indices), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(8, 18));

  // The refused element becomes 0 and sets the error, while its neighbour is still converted.
  EXPECT_EQ(imp.RawToMass({10.0, -1.0}, values), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_THAT(values, ElementsAre(100.0, 0.0));
  EXPECT_EQ(FrequencyImp().RawToMass({10.0}, values), CQTXError::CALIBRATOR_NOTINIT);
}

TEST(CalibrationType, KeepsCurrentAndSavedConstants) {
  FrequencyImp imp = Calibrated(1000.0);
  imp.SaveCalibConstants();
  // Naming Vector selects the fit from raw values; a bare braced list could also stand for int
  // indices.
  ASSERT_TRUE(imp.Calibrate(CCalibrator(), Vector{10.0}, Vector{200.0}));
  EXPECT_EQ(imp.RawToMass(10.0), 200.0);
  imp.SwitchCalibConstants();
  EXPECT_EQ(imp.RawToMass(10.0), 100.0);
  imp.SwitchCalibConstants();
  EXPECT_EQ(imp.RawToMass(10.0), 200.0);
  // Restoring copies the saved factor of 1000 over the fitted 2000, whereas switching exchanges
  // the two.
  imp.RestoreCalibConstants();
  EXPECT_EQ(imp.RawToMass(10.0), 100.0);
}

TEST(CalibrationType, JudgesItsConstants) {
  EXPECT_EQ(Calibrated(1000.0).GetCalibrationError(), CQTXError::QTX_OK);
  FrequencyImp imp = Calibrated(-1.0);
  EXPECT_EQ(imp.GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);
  imp.SetMainCalibConstants(1000.0, 0.0, 0.0, 1);
  EXPECT_EQ(imp.GetCalibrationError(), CQTXError::QTX_OK);
  // Two raw values against one mass are refused before the factor is touched.
  EXPECT_FALSE(imp.Calibrate(CCalibrator(), Vector{1.0, 2.0}, Vector{1.0}));
  EXPECT_EQ(imp.GetCalibrationError(), CQTXError::CALIBRATOR_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
