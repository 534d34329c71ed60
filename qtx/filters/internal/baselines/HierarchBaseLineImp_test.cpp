/*
 * Runs the hierarchical baseline filter on short series and made-up spectra and checks its nodes,
 * its noise, the range it changes and its error codes. RunHierarch goes through CFilterBase, lets
 * the filter change y in place and gathers both curves and the noise in an Outcome, from which
 * NodesOf reads the points that the lines join. WithSegments turns a wanted number of segments
 * into a width. A test that compares with the input keeps its own copy of y, since a run
 * overwrites it.
 */
#include "qtx/filters/internal/baselines/HierarchBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::Pointwise;

struct Nodes {
  std::vector<double> masses, values;
};

// The curve is linear between its nodes, so its values at its own masses are those of the nodes.
Nodes NodesOf(const CFunction& function) {
  Nodes nodes;
  function.GetXValues(nodes.masses);
  function(nodes.masses, nodes.values);
  return nodes;
}

struct Outcome {
  CFunction baseLine, noiseFunction;
  double noise = -1.0;
};

Outcome RunHierarch(const CHierarchBaseLineParameter& settings, std::vector<double>* x,
                    std::vector<double>& y, int expectedError = 1) {
  // Success is 1, so a call that left the error at 0 would fail the checks.
  int error = 0;
  CFilterBase filter(CFilterBase::HIERARCH_BASELINE, settings, error);
  EXPECT_EQ(error, 1);
  filter.Filter(x, &y, error);
  EXPECT_EQ(error, expectedError);
  CBaseLineResult result;
  filter.GetResult(result, error);
  Outcome outcome;
  result.Get_BaseLineFunction(outcome.baseLine);
  result.Get_NoiseFunction(outcome.noiseFunction);
  result.Get_Noise(outcome.noise);
  return outcome;
}

// Without masses and calibrator the middle of the range is (size - 1) / 2.
CHierarchBaseLineParameter WithSegments(int segments, std::size_t size) {
  CHierarchBaseLineParameter settings;
  const double middle = 0.5 * static_cast<double>(size - 1);
  // The middle of 20 points is 9.5, so 3 segments are 9.5 / 3 wide. Zero cannot divide, so the
  // width is then three times the middle.
  settings.Set_OldSegmentWidth(segments > 0 ? middle / segments : 3.0 * middle);
  return settings;
}

TEST(HierarchBaseLine, LeavesThePeaks) {
  SpectrumWithBaseLine spectrum(20000, 2.0, 500.0);
  std::vector<double> y = spectrum.y;
  const Outcome outcome = RunHierarch({}, &spectrum.x, y);
  double sumOfDeviations = 0.0;
  for (std::size_t i = 0; i < y.size(); ++i) {
    sumOfDeviations += std::abs(outcome.baseLine(spectrum.x[i], 1) - spectrum.baseLine[i]);
    // 20000 points are subtracted in five blocks of at most 4096, so this covers the joints
    // between blocks too.
    EXPECT_NEAR(y[i], spectrum.y[i] - outcome.baseLine(spectrum.x[i], 1), 1e-6);
  }
  EXPECT_LT(sumOfDeviations / 20000.0, 30.0);
  EXPECT_GT(outcome.noise, 2.0);
  EXPECT_LT(outcome.noise, 20.0);

  CHierarchBaseLineParameter twice;
  twice.Set_NoiseFactor(2.0);
  y = spectrum.y;
  EXPECT_NEAR(RunHierarch(twice, &spectrum.x, y).noise, 2.0 * outcome.noise, 1e-3);
}

TEST(HierarchBaseLine, NodesAreTheSpectrumSmoothedAndHalved) {
  // Three segments allow four nodes, so 7 and 8 points are halved once, and 20 points three times,
  // to 10, 5 and 3. Of 8 points the middle two count as one, which moves the later nodes from 2,
  // 4, 6 to 3, 5, 7. The node at 10 is the mean of 9 and 11, the masses of the middle pair after
  // the first halving.
  const struct {
    std::vector<double> y, masses, values;
  } cases[] = {
      {{4, 5, 9, 6, 5, 4, 7},
       {0, 2, 4, 6},
       {4.508754896975554, 4.7664642451856745, 4.559131947866809, 4.534332019456654}},
      {{4, 5, 9, 6, 5, 4, 7, 3},
       {0, 3, 5, 7},
       {4.508754913927733, 5.237947025784629, 5.495442998445078, 5.392297380270121}},
      {{4, 5, 9, 6, 5, 4, 7, 3, 2, 2, 8, 1, 9, 9, 30, 9, 5, 6, 7, 5},
       {0, 10, 19},
       {4.09690754532349, 4.605364109154217, 6.416476142843493}},
  };
  for (const auto& c : cases) {
    std::vector<double> y = c.y;
    const Nodes nodes = NodesOf(RunHierarch(WithSegments(3, y.size()), nullptr, y).baseLine);
    EXPECT_EQ(nodes.masses, c.masses);
    EXPECT_THAT(nodes.values, Pointwise(DoubleNear(1e-12), c.values));
  }
}

TEST(HierarchBaseLine, ReachesFromEndToEndWithAnyNumberOfSegments) {
  for (int segments = 0; segments < 30; ++segments) {
    for (std::size_t size = 2; size <= 260; ++size) {
      std::vector<double> y(size);
      for (std::size_t i = 0; i < size; ++i) y[i] = static_cast<double>(7 * i % 11);
      const std::vector<double> before = y;
      const Outcome outcome = RunHierarch(WithSegments(segments, size), nullptr, y);
      if (std::ssize(y) <= segments) {
        EXPECT_EQ(y, before);
        continue;
      }
      for (const CFunction* function : {&outcome.baseLine, &outcome.noiseFunction}) {
        const std::vector<double> masses = NodesOf(*function).masses;
        ASSERT_GE(masses.size(), 2) << segments << " " << size;
        // Halving stops at one node more than segments, but an even number counts as one less,
        // which allows another node.
        EXPECT_LE(masses.size(), std::max(segments, 2) + 2);
        EXPECT_EQ(masses.front(), 0.0);
        EXPECT_EQ(masses.back(), static_cast<double>(size - 1)) << segments << " " << size;
        // With less_equal, equal neighbours count as unsorted, so no two nodes may share a mass.
        EXPECT_TRUE(std::ranges::is_sorted(masses, std::less_equal())) << segments << " " << size;
      }
      // Too few points to be halved are all nodes.
      if (segments >= 3 && std::ssize(y) < segments + 3) {
        EXPECT_THAT(y, testing::Each(DoubleNear(0.0, 1e-12)));
      }
    }
  }
}

TEST(HierarchBaseLine, TakesAllOfAConstantSpectrum) {
  for (const std::size_t size : {2, 5, 6, 100, 1001}) {
    std::vector<double> y(size, 0.7);
    const Outcome outcome = RunHierarch(WithSegments(1, size), nullptr, y);
    EXPECT_THAT(y, testing::Each(DoubleNear(0.0, 1e-12)));
    // Below six points the roughness is the distance from what the averages take away, which is
    // nothing here, so the whole 0.7 remains.
    EXPECT_NEAR(outcome.noise, size < 6 ? 5.75 * 0.7 : 0.0, 1e-12);
  }
}

TEST(HierarchBaseLine, IsMissingForTooFewPoints) {
  std::vector<double> y(1000, 0.7);
  CHierarchBaseLineImp filter;
  CBaseLineResult result;
  CFunction baseLine;
  // The same filter runs each time, so the baseline of the 1000 points must be gone from the later
  // results.
  for (const std::size_t size : {1000, 10, 0}) {
    y.resize(size);
    int error = 0;
    filter.Filter(nullptr, &y, error);
    EXPECT_EQ(error, 1);
    filter.GetResult(result, error);
    EXPECT_EQ(result.Get_BaseLineFunction(baseLine), size == 1000);
  }
}

TEST(HierarchBaseLine, WorksInTheRangeOfMasses) {
  const SpectrumWithBaseLine spectrum(1001, 2.0, 0.0);
  const struct {
    double start, end;
    int first, last;  // that changed
    int error;
  } cases[] = {
      {300, 800, 200, 700, 1},
      {0, 5000, 0, 1000, 1},
      {800, 300, 0, -1, 1},
      {0, 50, 0, -1, 1},
      {2000, 3000, 0, -1, CQTXError::FILTER_INVALID_PARAMETER_VALUE},
  };
  for (const auto& c : cases) {
    CHierarchBaseLineParameter settings;
    // Point i has the mass 100 + i, so masses 300 to 800 are the points 200 to 700.
    settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 1.0)));
    settings.Set_StartMass(c.start);
    settings.Set_EndMass(c.end);
    settings.Set_SegmentWidth(50.0);
    std::vector<double> y = spectrum.y;
    const Outcome outcome = RunHierarch(settings, nullptr, y, c.error);
    for (int i = 0; i <= 1000; ++i) {
      EXPECT_EQ(y[i] != spectrum.y[i], c.first <= i && i <= c.last) << c.start << " " << i;
    }
    if (c.first == 200) {
      // The 501 points are halved to 251, 126, 63, 32, 16 and 8.
      EXPECT_EQ(NodesOf(outcome.baseLine).masses.size(), 8);
    }
  }

  std::vector<double> none, x(3), y(4);
  RunHierarch({}, nullptr, none);
  RunHierarch({}, &x, y, CQTXError::FILTER_ARRAYSIZE);
  int error = 0;
  CHierarchBaseLineImp().Filter(&x, nullptr, error);
  EXPECT_EQ(error, CQTXError::FILTER_POINTER);
}

}  // namespace
}  // namespace ZELM::QTX
