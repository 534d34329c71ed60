/*
 * Tests CAreaWidth against Gaussians of known area and width and against small data whose results
 * can be worked out by hand. Spectrum holds the heights and the list of peaks that go in, and its
 * Complete() runs a fresh CAreaWidth over them and returns the error code. The results are then
 * read from the same list through operator[], in the order the call has left it in. Later tests
 * turn to the order of the list, to refused input and to random data with infinities and NaN.
 */
#include "qtx/peakfinding/AreaWidth.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Gaussians are described in data points, so expected areas and widths are multiplied by this
// before they are compared.
constexpr double kMassPerPoint = 0.01;
constexpr CAreaWidth::ENUM_STRATEGY kAllStrategies[] = {
    CAreaWidth::STEADY_FLANKS, CAreaWidth::SHOULDERED_FLANKS, CAreaWidth::LEVEL5_LIMITS};

// A spectrum with its peaks as a finder leaves them. Gaussians are given in data points.
struct Spectrum {
  CCalibrator calibrator{CLinearCalibrationConstants(500.0, kMassPerPoint)};
  std::vector<double> heights;
  CPeakFinderResult peaks;
  CArea::ENUM_LEVELBASELINE levels = CArea::NO_LEVELS;

  Spectrum(std::size_t size, double baseline, const std::vector<Gaussian>& gaussians)
      : heights(size, baseline) {
    // The heights add up where Gaussians overlap, but each peak notes only its own height, without
    // baseline or neighbours. A centre of 200.4 gives data point 200 and the fractional index
    // 200.4.
    for (const Gaussian& gaussian : gaussians) {
      gaussian.AddTo(heights);
      AddPeak(static_cast<int>(std::lround(gaussian.centre)), gaussian.centre, gaussian.height);
    }
  }

  void AddPeak(int index, double exactIndex, double height) {
    tagPeakFinderResult peak;
    peak.Set_PeakIndex(index);
    peak.Set_DoubleIndex(exactIndex);
    peak.Set_Mass(calibrator.DIndexToMass(exactIndex));
    peak.Set_Intensity(height);
    peaks.push_back_PeakItem(peak);
  }

  int Complete(CAreaWidth::ENUM_STRATEGY strategy, unsigned summationWidth = 3, bool areas = true,
               bool widths = true) {
    // Starts as 0, which is not QTX_OK, so that a call that forgot to set the error would not pass
    // for a success.
    int error = 0;
    // One segment with one summation width spans all the data. The heights must not be empty, or
    // size() - 1 would wrap around.
    const auto last = static_cast<unsigned>(heights.size() - 1);
    CAreaWidth(strategy).FindAreaAndWidth(calibrator, &heights, &peaks, error, {0, last},
                                          {summationWidth}, areas, widths, levels, CArea::CUBICS);
    return error;
  }

  const tagPeakFinderResult& operator[](std::size_t i) const { return peaks.GetResultRef()[i]; }
};

TEST(AreaWidth, MeasuresGaussians) {
  const std::vector<Gaussian> gaussians = {
      {60.0, 3.0, 100.0}, {200.4, 6.0, 4000.0}, {349.7, 9.0, 25.0}};
  for (const auto strategy : kAllStrategies) {
    for (const double baseline : {0.0, 40.0}) {
      Spectrum spectrum(450, baseline, gaussians);
      if (baseline != 0.0) spectrum.levels = CArea::LEVELS_AT_LIMITS;
      // The nearest peak is 58 points away, more than 19 times its sigma. A running sum carried on
      // from here would be NaN for every peak that follows.
      spectrum.heights[2] = std::nan("");  // far from all peaks
      ASSERT_EQ(spectrum.Complete(strategy), CQTXError::QTX_OK);
      for (std::size_t i = 0; i < gaussians.size(); ++i) {
        SCOPED_TRACE(testing::Message() << strategy << ' ' << baseline << ' ' << i);
        const double area = gaussians[i].Area() * kMassPerPoint;
        const double width = gaussians[i].Width() * kMassPerPoint;
        EXPECT_NEAR(spectrum[i].m_dArea, area, 0.03 * area);
        // Half the height is meant without baseline, which finders subtract before.
        if (baseline != 0.0) continue;
        EXPECT_NEAR(spectrum[i].m_dWidth, width, 0.01 * width);
      }
    }
  }
}

// The first two peaks are equally high, so their valley lies half way, at (100 + 122) / 2 = 111.
// The last two are only two sigma apart and merge into one maximum, so for them just the order of
// the limits is checked.
TEST(AreaWidth, OverlappingPeaksShareTheValley) {
  const std::vector<Gaussian> gaussians = {
      {100.0, 5.0, 1000.0}, {122.0, 5.0, 1000.0}, {132.0, 5.0, 400.0}};
  for (const auto strategy : kAllStrategies) {
    SCOPED_TRACE(strategy);
    Spectrum spectrum(230, 0.0, gaussians);
    ASSERT_EQ(spectrum.Complete(strategy), CQTXError::QTX_OK);
    EXPECT_NEAR(spectrum[0].m_dEndIdx, 111.0, 1.0);
    EXPECT_NEAR(spectrum[1].m_dStartIdx, 111.0, 1.0);
    EXPECT_LE(spectrum[0].m_dEndIdx, spectrum[1].m_dStartIdx);
    EXPECT_LE(spectrum[1].m_dEndIdx, spectrum[2].m_dStartIdx);
    // Only the first peak falls to half its height nearly undisturbed on both sides.
    EXPECT_NEAR(spectrum[0].m_dWidth, kWidthOfSigma * 5.0 * kMassPerPoint, 0.003);
    double sum = 0.0, expected = 0.0;
    for (std::size_t i = 0; i < 3; ++i) {
      sum += spectrum[i].m_dArea;
      expected += gaussians[i].Area() * kMassPerPoint;
    }
    // Where a limit falls between two peaks decides how they share the area but hardly changes the
    // sum, so the sum is what can be compared.
    EXPECT_NEAR(sum, expected, 0.1 * expected);
  }
}

TEST(AreaWidth, MeasuresFlatAndDentedTops) {
  // A detector that saturates, and two equal peaks that the finder took for one.
  const double sigma = 10.0;
  for (const auto strategy : kAllStrategies) {
    for (const double distance : {0.0, 1.0, 1.1}) {
      SCOPED_TRACE(testing::Message() << strategy << ' ' << distance);
      Spectrum spectrum(300, 0.0, {});
      // The distance is in units of the full width at half maximum. For 1.1 and sigma 10 the
      // centres lie about 26 points apart, 13 on each side of 150. From two sigma on the sum has a
      // dent at 150, which holds for 1.0 and 1.1.
      const double offset = 0.5 * distance * sigma * kWidthOfSigma;
      for (const double side : {-1.0, 1.0}) {
        Gaussian{150.0 + side * offset, sigma, 1000.0}.AddTo(spectrum.heights);
      }
      double area = 0.0;
      for (double& height : spectrum.heights) {
        // At distance 0 both Gaussians stand on 150 and reach 2000 together, so the cap leaves a
        // flat top.
        if (distance == 0.0) height = std::min(height, 600.0);
        area += height * kMassPerPoint;
      }
      const double half = 0.5 * spectrum.heights[150];
      // Counting points above half the height measures the width without any interpolation. The
      // count can be off by up to one point, hence the tolerance of 1.5 points below.
      const auto pointsAboveHalf =
          std::ranges::count_if(spectrum.heights, [=](double height) { return height > half; });
      spectrum.AddPeak(150, 150.0, spectrum.heights[150]);
      ASSERT_EQ(spectrum.Complete(strategy), CQTXError::QTX_OK);
      EXPECT_NEAR(spectrum[0].m_dArea, area, 0.02 * area);
      EXPECT_NEAR(spectrum[0].m_dWidth, pointsAboveHalf * kMassPerPoint, 1.5 * kMassPerPoint);
    }
  }
}

// Reversing the data turns point i into 229 - i, so the start of a peak has to come back as the
// end of its mirror image. This shows any preference of a strategy for one direction.
TEST(AreaWidth, MirroredDataGiveMirroredLimits) {
  std::mt19937 random(3);
  for (const auto strategy : kAllStrategies) {
    for (int run = 0; run < 50; ++run) {
      // Whole numbers, whose sums are exact.
      std::vector<Gaussian> gaussians;
      for (int i = 0; i < 6; ++i) {
        // Centres lie at least 25 - 17 = 8 points apart and at most at 182, so the peaks may
        // overlap but keep their order and stay inside the 230 points.
        gaussians.push_back(
            {40.0 + 25.0 * i + random() % 18, 3.0 + random() % 5, 100.0 + random() % 1000});
      }
      Spectrum spectrum(230, 0.0, gaussians);
      // Noise of 0 to 2 adds small local extremes. The sums of whole numbers do not depend on the
      // direction of adding, as those of fractions could.
      for (double& height : spectrum.heights) height = std::round(height) + random() % 3;
      Spectrum mirrored(230, 0.0, {});
      mirrored.heights.assign(spectrum.heights.rbegin(), spectrum.heights.rend());
      // Going backwards adds the mirrored peaks in ascending order, so that peak i of one list
      // belongs to peak 5 - i of the other.
      for (std::size_t i = 6; i-- > 0;) {
        const double centre = 229.0 - gaussians[i].centre;
        mirrored.AddPeak(static_cast<int>(centre), centre, gaussians[i].height);
      }
      ASSERT_EQ(spectrum.Complete(strategy), CQTXError::QTX_OK);
      ASSERT_EQ(mirrored.Complete(strategy), CQTXError::QTX_OK);
      for (std::size_t i = 0; i < 6; ++i) {
        // A half is rounded up on both sides.
        EXPECT_NEAR(spectrum[i].m_dStartIdx, 229.0 - mirrored[5 - i].m_dEndIdx, 1.0);
        EXPECT_NEAR(spectrum[i].m_dEndIdx, 229.0 - mirrored[5 - i].m_dStartIdx, 1.0);
      }
    }
  }
}

// With sigma 5 a flank reaches half its height about 5.9 points from the centre. The data end 3 to
// 5 points away, so the outer flank never gets there, and yet the full width is expected.
TEST(AreaWidth, MeasuresPeaksThatTheDataCutOff) {
  const double width = kWidthOfSigma * 5.0 * kMassPerPoint;
  for (const auto strategy : kAllStrategies) {
    for (const double distance : {3.0, 4.0, 5.0}) {
      SCOPED_TRACE(testing::Message() << strategy << ' ' << distance);
      Spectrum spectrum(100, 0.0, {{distance, 5.0, 1000.0}, {99.0 - distance, 5.0, 1000.0}});
      ASSERT_EQ(spectrum.Complete(strategy), CQTXError::QTX_OK);
      EXPECT_NEAR(spectrum[0].m_dWidth, width, 0.02 * width);
      EXPECT_NEAR(spectrum[1].m_dWidth, width, 0.02 * width);
    }
  }
}

TEST(AreaWidth, MeasuresWidthsAcrossDipsOnRequest) {
  // The flanks fall below half the height twice.
  Spectrum spectrum(40, 0.0, {});
  const double flank[] = {100.0, 95.0, 48.0, 55.0, 30.0, 2.0};
  // The flank is laid out on both sides of point 20, so each expected width is twice the distance
  // on one side.
  for (int i = 0; i < 6; ++i) spectrum.heights[20 + i] = spectrum.heights[20 - i] = flank[i];
  spectrum.AddPeak(20, 20.0, 100.0);
  ASSERT_EQ(spectrum.Complete(CAreaWidth::STEADY_FLANKS, 2, false), CQTXError::QTX_OK);
  // The first fall below 50 lies between 95 at distance 1 and 48 at distance 2: 2 - 2/47, or about
  // 1.96 points.
  EXPECT_NEAR(spectrum[0].m_dWidth, 2.0 * (2.0 - 2.0 / 47.0) * kMassPerPoint, 1e-9);
  EXPECT_FALSE(spectrum[0].m_bArea);
  ASSERT_EQ(spectrum.Complete(CAreaWidth::SHOULDERED_FLANKS, 2, false), CQTXError::QTX_OK);
  // The outermost crossing lies between 55 at distance 3 and 30 at distance 4: 3 + 5/25 = 3.2
  // points.
  EXPECT_NEAR(spectrum[0].m_dWidth, 2.0 * 3.2 * kMassPerPoint, 1e-9);

  // At half the intensity that the peak has by now, which lies between distant points.
  spectrum.peaks.GetResultRef()[0].Set_Intensity(150.0);
  ASSERT_EQ(spectrum.Complete(CAreaWidth::SHOULDERED_FLANKS, 2, false), CQTXError::QTX_OK);
  EXPECT_NEAR(spectrum[0].m_dWidth, 2.0 * 4.0 * kMassPerPoint, 1e-9);
}

TEST(AreaWidth, KeepsTheOrderOfTheList) {
  const std::vector<Gaussian> gaussians = {
      {150.0, 5.0, 300.0}, {50.0, 5.0, 100.0}, {100.0, 5.0, 200.0}};
  Spectrum unsorted(200, 0.0, gaussians);
  ASSERT_EQ(unsorted.Complete(CAreaWidth::STEADY_FLANKS), CQTXError::QTX_OK);
  // The peaks went in at 150, 50 and 100. This list was never sorted, so there is no order to
  // restore and the ascending one stays.
  EXPECT_EQ(unsorted[0].m_nPeakIndex, 50);
  EXPECT_EQ(unsorted[2].m_nPeakIndex, 150);

  Spectrum sorted(200, 0.0, gaussians);
  sorted.peaks.Sort(CPeakOrder::SORT_INTENSITY_DESC);
  ASSERT_EQ(sorted.Complete(CAreaWidth::STEADY_FLANKS), CQTXError::QTX_OK);
  EXPECT_EQ(sorted.peaks.GetSortCriteria(), CPeakOrder::SORT_INTENSITY_DESC);
  // Descending intensities put the peaks at 150, 100 and 50, the reverse of the ascending masses
  // used during the work. The widths show that the results survive sorting back.
  for (std::size_t i = 0; i < 3; ++i) {
    EXPECT_EQ(sorted[i].m_dIntensity, 300.0 - 100.0 * static_cast<double>(i));
    EXPECT_NEAR(sorted[i].m_dWidth, kWidthOfSigma * 5.0 * kMassPerPoint, 0.002);
  }
}

TEST(AreaWidth, RefusesWhatItCannotComplete) {
  int error;
  CPeakFinderResult empty;
  Spectrum spectrum(200, 0.0, {{50.0, 5.0, 100.0}});
  // No strategy has the number 5. The last call of this test shows that such an object still
  // completes peaks.
  CAreaWidth areaWidth(CAreaWidth::ENUM_STRATEGY(5));
  const auto complete = [&](const std::vector<double>* heights, CPeakFinderResult* peaks) {
    areaWidth.FindAreaAndWidth(spectrum.calibrator, heights, peaks, error, {0, 199}, {3}, true,
                               true, CArea::NO_LEVELS, CArea::CUBICS);
    return error;
  };
  // Without a list or with an empty one there is nothing to do, which counts as success even if
  // the intensities are missing.
  EXPECT_EQ(complete(&spectrum.heights, nullptr), CQTXError::QTX_OK);
  EXPECT_EQ(complete(nullptr, &empty), CQTXError::QTX_OK);
  EXPECT_EQ(complete(nullptr, &spectrum.peaks), CQTXError::AREAWIDTH_INIT);

  Spectrum outside = spectrum;
  // The data end at point 199, so 200 is the first index outside. The valid peak in the same list
  // must stay untouched too.
  outside.AddPeak(200, 200.0, 1.0);
  EXPECT_EQ(complete(&spectrum.heights, &outside.peaks), CQTXError::AREAWIDTH_INIT);

  Spectrum withoutMass = spectrum;
  // A peak without mass makes the ascending sort fail. Marking the list as sorted gives it an
  // order, and the refused call has to leave that criterion in place.
  withoutMass.peaks.GetResultRef()[0].m_bMass = false;
  withoutMass.peaks.SetSorted(true);
  EXPECT_EQ(complete(&spectrum.heights, &withoutMass.peaks), CQTXError::AREAWIDTH_INIT);
  EXPECT_EQ(withoutMass.peaks.GetSortCriteria(), CPeakOrder::SORT_GOODNESS_DESC);
  EXPECT_FALSE(withoutMass[0].m_bStartIdx || outside[0].m_bStartIdx || spectrum[0].m_bStartIdx);

  // With neither areas nor widths wanted the call returns at once, so not even the limits are set.
  EXPECT_EQ(spectrum.Complete(CAreaWidth::STEADY_FLANKS, 3, false, false), CQTXError::QTX_OK);
  EXPECT_FALSE(spectrum[0].m_bStartIdx);
  EXPECT_EQ(complete(&spectrum.heights, &spectrum.peaks), CQTXError::QTX_OK);
  EXPECT_TRUE(spectrum[0].m_bWidth);
}

// Checks no particular result, only that the calls return and that limits, where set, lie inside
// the data. The error code is ignored, since odd masses may well be refused.
TEST(AreaWidth, SurvivesAnyData) {
  const double infinity = std::numeric_limits<double>::infinity();
  // Two values of 1e308 already overflow to infinity when added, so sums can become infinite even
  // where all heights are finite.
  const double odd[] = {0.0, -1.0, infinity, -infinity, std::nan(""), 1e308, 5.0};
  std::mt19937 random(1);
  for (int run = 0; run < 3000; ++run) {
    Spectrum spectrum(1 + random() % 12, 0.0, {});
    for (double& height : spectrum.heights) {
      height = random() % 4 == 0 ? odd[random() % std::size(odd)] : random() % 20;
    }
    // The bound is drawn anew in each round, which gives between one and four peaks. Several may
    // share a data point.
    for (unsigned i = 0; i < 1 + random() % 4; ++i) {
      const int index = static_cast<int>(random() % spectrum.heights.size());
      // The fractional index may be infinite, NaN or far from its data point, and the mass is
      // derived from it.
      spectrum.AddPeak(index, index + odd[random() % std::size(odd)] / 8.0, random() % 20);
    }
    // Summation widths run from 0 to 4 and can exceed the size of the data, which may be a single
    // point.
    spectrum.Complete(kAllStrategies[run % 3], random() % 5);
    for (const tagPeakFinderResult& peak : spectrum.peaks.GetResultRef()) {
      if (!peak.m_bStartIdx) continue;
      EXPECT_GE(peak.m_dStartIdx, 0.0);
      EXPECT_LT(peak.m_dEndIdx, static_cast<double>(spectrum.heights.size()));
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
