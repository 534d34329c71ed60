/*
 * Checks how a filter picks its strategy, reports errors, takes over a calibrator and reuses
 * memory. Outputs are compared with a strategy called directly, with a freshly made filter or with
 * a value worked out by hand. One small strategy defined here writes a mass into the signal, which
 * makes visible whether a calibrator has arrived.
 */
#include "qtx/filters/FilterBase.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <new>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/filters/internal/smoothing/SavitskyGolaySmoothImp.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::ElementsAre;

std::vector<double> Spike(std::size_t size) {
  std::vector<double> signal(size);
  // The height 35 cancels the divisor of the parabola weights over five points, (-3, 12, 17, 12,
  // -3) / 35, so with a width of 2 the centre becomes 17.
  signal[size / 2] = 35.0;
  return signal;
}

TEST(FilterBase, UnknownModesSmoothByParabolas) {
  std::vector<double> expected = Spike(21);
  int error = 0;
  CSavitskyGolaySmoothImp().Filter(nullptr, &expected, error);
  // 1 is the named mode itself, 34 lies in the gap before TOP_HAT2_BASELINE, and the others lie
  // outside the range; GetStrategyID still returns the number as given.
  for (const int mode : {0, 1, 34, 36, -7}) {
    CFilterBase filter(static_cast<CFilterBase::E_FilterMode>(mode));
    EXPECT_EQ(filter.GetStrategyID(), mode);
    EXPECT_EQ(filter.Get_Error(), CQTXError::FILTER_NOTINIT);
    std::vector<double> signal = Spike(21);
    filter.Filter(nullptr, &signal, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_EQ(filter.Get_Error(), CQTXError::QTX_OK);
    EXPECT_EQ(signal, expected);
  }
}

TEST(FilterBase, KeepsItsSettingsWhenItIsGivenThoseOfAnotherFilter) {
  CSavitskyGolayParameter settings;
  settings.Set_SmoothingWidth(2);
  int error = 0;
  CFilterBase filter(CFilterBase::SAVITSKY_GOLAY_SMOOTHING, settings, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // The refusal replaces the last error, yet the width of 2 set above stays in force, as the run
  // below shows.
  filter.SetParameter(CGaussParameter(), error);
  EXPECT_EQ(error, CQTXError::SMOOTHINGFILTER_WRONG_PARAMETERCLASS);
  EXPECT_EQ(filter.Get_Error(), CQTXError::SMOOTHINGFILTER_WRONG_PARAMETERCLASS);

  std::vector<double> signal = Spike(21);
  filter.Filter(nullptr, &signal, error);
  EXPECT_DOUBLE_EQ(signal[10], 17.0);

  // An assigned filter has the mode, and its own settings.
  CFilterBase other(CFilterBase::GAUSS_SMOOTHING);
  // Assignment builds a new strategy without the width of 2, so the centre is no longer 17. The
  // error taken over is that of the last run of the source.
  other = filter;
  EXPECT_EQ(other.GetStrategyID(), CFilterBase::SAVITSKY_GOLAY_SMOOTHING);
  EXPECT_EQ(other.Get_Error(), CQTXError::QTX_OK);
  signal = Spike(21);
  other.Filter(nullptr, &signal, error);
  EXPECT_NE(signal[10], 17.0);
}

TEST(FilterBase, RefusesAMissingSignalAndAnotherClassOfResult) {
  CFilterBase filter(CFilterBase::SAVITSKY_GOLAY_SMOOTHING);
  int error = 0;
  filter.Filter(nullptr, nullptr, error);
  EXPECT_EQ(error, CQTXError::FILTER_POINTER);

  struct : ResultKind<CResult, CResult, CResult::BASELINE_RESULT> {
  } baseLine;
  filter.GetResult(baseLine, error);
  EXPECT_EQ(error, CQTXError::UNKNOWN);
  // Still the error of the failed run, because GetResult reports only through its argument.
  EXPECT_EQ(filter.Get_Error(), CQTXError::FILTER_POINTER);

  CSmoothingResult result;
  // Filled beforehand, so that an empty level afterwards proves that GetResult has overwritten it.
  result.Set_NoiseLevel({1.0});
  filter.GetResult(result, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_TRUE(result.Get_NoiseLevel().empty());
}

TEST(FilterBase, TurnsExceptionsIntoAnError) {
  struct : CParameter {
    E_PARAMETER_CLASSES GetClassID() const override { throw std::bad_alloc(); }
  } parameter;
  int error = 0;
  // The constructor passes the settings on at once, so the throw happens during construction,
  // which still completes and gives an error code.
  CFilterBase filter(CFilterBase::GAUSS_SMOOTHING, parameter, error);
  EXPECT_EQ(error, CQTXError::FILTER_EXCEPTION);
  EXPECT_EQ(filter.Get_Error(), CQTXError::FILTER_EXCEPTION);
}

// Replaces the first intensity by the mass of its point.
class CMassOfFirstPointImp : public SignalSmoothing<CSquareParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override {
    CCalibrator* calibrator = nullptr;
    if (m_parameter.Get_Calibrator(calibrator)) signal[0] = calibrator->IndexToMass(0);
    return CQTXError::QTX_OK;
  }
};

TEST(FilterBaseImp, TakesTheCalibratorOfTheSpectrum) {
  CMassOfFirstPointImp strategy;
  CFilterBaseImp& filter = strategy;
  std::vector<double> signal{0.0};
  int error = 0;
  CSquareParameter settings;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(900.0, 1.0)));
  // Settings in the place of the spectrum data do not count: their calibrator would give 900, but
  // the signal stays 0.
  filter.Filter(nullptr, &signal, settings, error);
  EXPECT_THAT(signal, ElementsAre(0.0));

  CSpectrumDataParameter spectrum;
  spectrum.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(300.0, 1.0)));
  filter.Filter(nullptr, &signal, spectrum, error);
  EXPECT_THAT(signal, ElementsAre(300.0));
}

TEST(SpectrumDataParameter, UnsetsItsVectorsWhenOneIsMissing) {
  CSpectrumDataParameter spectrum;
  CSpectrumDataParameter::DataVector data, held;
  EXPECT_TRUE(spectrum.Set_DataVector(data));
  EXPECT_TRUE(spectrum.Get_DataVector(held));
  data.emplace_back(new std::vector<double>{1.0});
  EXPECT_TRUE(spectrum.Set_DataVector(data));
  // A null entry makes the call fail and also discards the vector stored just before, whereas the
  // empty list above is accepted.
  data.emplace_back();
  EXPECT_FALSE(spectrum.Set_DataVector(data));
  EXPECT_FALSE(spectrum.Get_DataVector(held));
}

TEST(FilterBase, BaseLinesThatKeepTheirMemoryForgetTheSpectrumBefore) {
  const auto findings = [](CFilterBase& filter, std::size_t size) {
    SpectrumWithBaseLine spectrum(size, 5.0, 1e3);
    CSpectrumDataParameter data;
    data.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, spectrum.x[1] - 100.0)));
    int error = 0;
    filter.Filter(&spectrum.x, &spectrum.y, data, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    CBaseLineResult result;
    filter.GetResult(result, error);
    CFunction baseLine, noise;
    EXPECT_TRUE(result.Get_BaseLineFunction(baseLine) && result.Get_NoiseFunction(noise));
    std::vector<std::vector<double>> found{spectrum.y, {}, {}};
    baseLine(spectrum.x, found[1]);
    noise(spectrum.x, found[2]);
    return found;
  };
  for (const auto mode : {CFilterBase::MEAN_BASELINE, CFilterBase::TOP_HAT_BASELINE,
                          CFilterBase::TOP_HAT2_BASELINE}) {
    CFilterBase kept(mode);
    // After 3000 points, leftovers of the longer spectrum would show at 700; 4000 then asks for
    // more than was needed before.
    for (const std::size_t size : {3000, 700, 4000}) {
      CFilterBase fresh(mode);
      EXPECT_EQ(findings(kept, size), findings(fresh, size)) << mode << " " << size;
    }
  }
}

TEST(FilterBase, WritesIntoTheMemoryOfTheCaller) {
  for (const auto mode : {CFilterBase::SLIDING_SUM_DERIVATIVE, CFilterBase::RUNNING_MEDIAN}) {
    std::vector<double> signal(500, 1.0);
    const double* const memory = signal.data();
    // RUNNING_MEDIAN leaves the error untouched on success, so it has to start as QTX_OK.
    int error = CQTXError::QTX_OK;
    CFilterBase(mode).Filter(nullptr, &signal, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_EQ(signal.data(), memory) << mode;
  }
}

}  // namespace
}  // namespace ZELM::QTX
