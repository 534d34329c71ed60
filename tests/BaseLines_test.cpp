#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ScratchFolder.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr CFilterBase::E_FilterMode kBaseLines[] = {
    CFilterBase::SLIDING_BASELINE,        CFilterBase::MEDIAN_BASELINE,
    CFilterBase::CONVEX_HULL_BASELINE,    CFilterBase::TANGENTIAL_BASELINE,
    CFilterBase::HIERARCH_BASELINE,       CFilterBase::CONVEX_HULL_V2_BASELINE,
    CFilterBase::CONVEX_HULL_V3_BASELINE, CFilterBase::LOCAL_HISTOGRAM_BASELINE,
    CFilterBase::TOP_HAT_BASELINE,        CFilterBase::MEAN_BASELINE,
    CFilterBase::TOP_HAT2_BASELINE};

struct Corrected {
  std::vector<double> y;
  double noise = 0.0;  // where the baseline knows it
};

Corrected TakeOff(CFilterBase::E_FilterMode mode, std::vector<double> x, std::vector<double> y) {
  CFilterBase filter(mode);
  int error = 1;
  if (mode == CFilterBase::MEAN_BASELINE) {
    CMeanBaselineParameter settings;
    settings.Set_Calibrator(Linear(x[0], x[1] - x[0]));
    filter.SetParameter(settings, error);
  }
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, 1) << mode;
  CBaseLineResult result;
  filter.GetResult(result, error);
  Corrected corrected{std::move(y)};
  result.Get_Noise(corrected.noise);
  return corrected;
}

TEST(BaseLines, AreTheSameInEveryUnitOfIntensity) {
  const ScratchFolder folder;  // the third hull writes a file
  SpectrumWithBaseLine spectrum(20000, 20.0, 5000.0);
  std::vector<double> cut = spectrum.y;
  for (std::size_t i = 0; i < cut.size(); ++i) {
    spectrum.y[i] = std::round(spectrum.y[i]);
    const double height = cut[i] - spectrum.baseLine[i];
    cut[i] = height < 60.0 ? 0.0 : std::round(height);
  }
  for (const std::vector<double>& counts : {spectrum.y, cut}) {
    for (const auto mode : kBaseLines) {
      const Corrected expected = TakeOff(mode, spectrum.x, counts);
      for (const double unit : {0x1p-17, 0x1p17}) {  // keep all digits
        std::vector<double> y = counts;
        for (double& value : y) value *= unit;
        const Corrected corrected = TakeOff(mode, spectrum.x, y);
        EXPECT_NEAR(corrected.noise / unit, expected.noise, 0.01 * expected.noise + 1e-3) << mode;
        double change = 0.0;
        for (std::size_t i = 0; i < y.size(); ++i) {
          change = std::max(change, std::abs(corrected.y[i] / unit - expected.y[i]));
        }
        EXPECT_LT(change, 1.0) << mode;
      }
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
