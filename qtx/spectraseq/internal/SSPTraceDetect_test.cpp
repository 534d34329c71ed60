/*
 * Runs the detector on a synthetic run with a rising, noisy background and three compounds, two of
 * which elute almost together. The same data is then scaled down, cut to one spectrum and finally
 * left empty, always with the same detector and output vectors, so that leftovers of an earlier
 * call would show.
 */
#include "qtx/spectraseq/internal/SSPTraceDetect.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "qtx/testing/Axis.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Values = std::vector<double>;

TEST(TraceDetection, FindsCompoundsOverARisingBackground) {
  const ScratchFolder folder;
  const Values times = Axis(0, 1, 300), x = Axis(100, 0.25, 120);
  struct Compound {
    double mass, time, height;
  };
  // The default seed gives the same noise in every test run.
  std::mt19937 random;
  std::normal_distribution<double> noise;
  std::vector<Values> traces(x.size());
  for (std::size_t k = 0; k < x.size(); ++k) {
    for (const double time : times) traces[k].push_back(20 + 0.05 * time + noise(random));
    for (const auto [mass, time, height] :
         {Compound{105, 230, 900}, {115, 70, 500}, {125, 71, 300}}) {
      // The inner Gaussian gives the height at this mass, the outer one spreads it over time.
      Gaussian{time, 3, Gaussian{mass, 0.25, height}.At(x[k])}.AddTo(traces[k]);
    }
  }
  CSSPTraceDetect detector;
  std::vector<Values> masses;
  // Stale entries that the call has to clear.
  std::vector<std::vector<unsigned int>> indices(5, {9999, 9999});
  CQTXError::ERRORCODES error;
  detector.DetectTraces({times, x, traces, CSpectraSeqData::LINEAR_INTERPOLATION, 0.1}, 0.8, 1,
                        masses, indices, error);
  EXPECT_EQ(error, 1);
  ASSERT_EQ(indices.size(), 2u);  // the third elutes with the second
  const CSpectraSeqData& result = detector.GetResult(error);
  EXPECT_EQ(result.Get_xValues(error), (Values{105, 115}));
  // The expected sum includes the background, since windows are summed over the raw intensities.
  double sum = 0;
  for (unsigned int k = indices[1][0]; k <= indices[1][1]; ++k) sum += traces[k][70];
  EXPECT_EQ(result.Get_yValues(70, error).at(1), sum);
  EXPECT_EQ(masses[1], (Values{x[indices[1][0]], x[indices[1][1]]}));
  EXPECT_FALSE(folder.Read("mcq1.dat").empty());

  // The limit below which squares count as nothing follows the highest intensity, so the unit must
  // not change the windows.
  for (Values& trace : traces) {
    for (double& intensity : trace) intensity *= 1e-9;
  }
  std::vector<Values> ofOtherUnit;
  detector.DetectTraces({times, x, traces, CSpectraSeqData::LINEAR_INTERPOLATION, 0.1}, 0.8, 1,
                        ofOtherUnit, indices, error);
  EXPECT_EQ(ofOtherUnit, masses);

  // In a single spectrum the running mean has no variation, so every quality is 0 and not above
  // the threshold of 0.
  detector.DetectTraces({{1}, x, traces, CSpectraSeqData::LINEAR_INTERPOLATION, 0.1}, 0.0, 0,
                        masses, indices, error);
  EXPECT_EQ(error, 1);
  EXPECT_TRUE(masses.empty() && folder.Read("mcq1.dat").empty());
  detector.DetectTraces({}, 0.8, 1, masses, indices, error);
  EXPECT_EQ(error, 3031);
}

}  // namespace
}  // namespace ZELM::QTX
