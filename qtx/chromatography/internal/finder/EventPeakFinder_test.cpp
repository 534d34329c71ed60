/*
 * Runs the public finder with its strategies 1, 2 and 3 on made-up chromatograms and compares
 * peaks, borders, events and signal to noise with what the profiles put in. Find is the way in for
 * the tests: it takes a strategy, a parameter set and a trace and hands back a complete result.
 * Types and Codes reduce such a result to something short enough to write down as an expectation,
 * and Shape gives the true figures of a profile. The tests go from peaks on backgrounds of many
 * kinds through noise, zeros and cut windows to valleys, thresholds and random input. Traces are
 * modified after construction where the simulation alone does not give the wanted case.
 */
#include <gmock/gmock.h>

#include <random>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/chromatography/internal/ChromPeakValues.h"
#include "qtx/chromatography/internal/TracePeakPicker.h"
#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX::internal {
namespace {

using Parameter = CChromPeakFinderParameter;
using Peak = tagChromPeakFinderResult;
using testing::ElementsAre;

// Uses a new finder for each call, so that no points, events or noise pass from one run to the
// next. The parameters must be set before Detect, and the result can be fetched only after it. The
// check is an EXPECT because an ASSERT cannot stand in a function that returns a value; after a
// failure the result is still read and returned.
CChromPeakFinderResult Find(int strategy, const Parameter& parameter, const SimulatedTrace& trace) {
  CChromPeakFinder finder(static_cast<CChromPeakFinder::STRATEGY_ID>(strategy));
  CQTXError::ERRORCODES error;
  finder.SetParameter(parameter, error);
  finder.Detect(&trace.times, &trace.intensities, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  CChromPeakFinderResult result;
  finder.GetResult(result, error);
  return result;
}

// Writes two letters for each peak, the kind of border at its start and then at its end, with a
// space between peaks. Two peaks that share a valley read "BV VB". No peaks give an empty string.
std::string Types(const CChromPeakFinderResult& result) {
  std::string types;
  for (const Peak& peak : result.GetResultRef()) {
    if (!types.empty()) types += ' ';
    // The pair of pointers takes exactly two characters, so the array needs no terminating zero.
    types.append(peak.m_cBaselineType, peak.m_cBaselineType + 2);
  }
  return types;
}

// Lists the codes of the events in the order in which the result holds them, so that a test
// compares the sequence and not just the set.
std::vector<int> Codes(const CChromPeakFinderResult& result) {
  std::vector<int> codes;
  for (const CDetectionEvent& event : result.GetEvents()) codes.push_back(event.Get_Code());
  return codes;
}

Parameter WithSlope(double threshold) {
  Parameter parameter;
  parameter.Set_SlopeThreshold(threshold);
  parameter.Set_UseLinearRegression(true);
  return parameter;
}

// Apex, height and width at half height, from a fine grid.
struct Shape {
  // The first pass finds the highest grid value and its time, the second adds up the steps above
  // half of it. They cannot be merged, as the second needs the final height. The grid reaches
  // further behind the centre than before it, because a tail lies there. The width is right to
  // about a step, 0.01.
  explicit Shape(const ElutionProfile& peak) {
    constexpr double kStep = 0.01;
    for (double t = peak.centre - 50; t < peak.centre + 80; t += kStep) {
      // The assignment inside the call keeps time and height together. Only a larger value
      // replaces them, so the first of equal maxima stays.
      if (peak.At(t) > height) height = peak.At(time = t);
    }
    for (double t = peak.centre - 50; t < peak.centre + 80; t += kStep) {
      if (peak.At(t) > 0.5 * height) width += kStep;
    }
  }
  // These initialisers run before the body of the constructor, though they stand below it, so the
  // search for the maximum begins at zero.
  double time = 0.0, height = 0.0, width = 0.0;
};

// Two profiles, three backgrounds, three strategies and three parameter sets make 54 runs. The
// Gaussian with an area of 5e4 and a sigma of 5 is 3989 high over a noise of 2, so the tolerances
// measure the baseline and the borders much more than the noise.
TEST(EventPeakFinder, RecoversPeaksOnAnyBackground) {
  Parameter byHull, byRegression, forMassTraces;
  byRegression.Set_UseLinearRegression(true);
  FitToMassTraces(forMassTraces, 6.0);
  const ElutionProfile peaks[] = {{150.3, 5.0, 5e4}, {150.3, 4.0, 5e4, 5.0}};
  const SimulatedTrace::Background backgrounds[] = {{200}, {200, 0.5}, {200, -0.6, 0.003}};

  for (const ElutionProfile& peak : peaks) {
    const Shape shape(peak);
    for (const auto& background : backgrounds) {
      const SimulatedTrace trace(600, {peak}, background, 2.0);
      for (const int strategy : {1, 2, 3}) {
        for (Parameter parameter : {byHull, byRegression, forMassTraces}) {
          SCOPED_TRACE(testing::Message()
                       << strategy << " " << peak.tail << " " << background.slope);
          // Set on the loop's own copy, after FitToMassTraces has filled the third set, so that
          // all three run with the same threshold.
          parameter.Set_ThreshSN(5.0);
          const auto found = Find(strategy, parameter, trace).GetResult();
          // Must be an ASSERT: the lines below read found[0], which does not exist in an empty
          // result.
          ASSERT_EQ(found.size(), 1u);
          // Borders lie a few times the noise off the background, over some fifty points. The
          // height is taken on a chord.
          EXPECT_NEAR(found[0].Get_Area(), peak.area, 0.015 * peak.area);
          EXPECT_NEAR(found[0].Get_Intensity(), shape.height, 0.01 * shape.height);
          EXPECT_NEAR(found[0].Get_RetTime(), shape.time, 0.15);
          EXPECT_NEAR(found[0].Get_Width(), shape.width, 0.015 * shape.width);
        }
      }
    }
  }
}

// Eight peaks of height 100 over noise of 3.
SimulatedTrace RowOfPeaks(unsigned int seed) {
  std::vector<ElutionProfile> peaks;
  // The spacing of 100.4 moves the apexes against the grid of points: 60.0, 160.4, 260.8, 361.2
  // and so on to 762.8. Peaks are thus sampled at different offsets, and not all with a point on
  // the apex.
  for (int k = 0; k < 8; ++k) peaks.push_back(ElutionProfile::OfHeight(60.0 + 100.4 * k, 3, 100));
  return {860, peaks, {1000}, 3.0, seed};
}

// No noise is given, so the finder has to estimate it from the trace. The expected area is that of
// a Gaussian, 100 * 3 * 2.5066 = 752. The wide tolerance of a quarter allows for peaks only some
// thirty times as high as the noise.
TEST(EventPeakFinder, PointByPointItKnowsTheNoiseAsWell) {
  for (const int strategy : {1, 2, 3}) {
    for (const unsigned int seed : {1, 2, 3, 4, 5}) {
      const auto found = Find(strategy, Parameter(), RowOfPeaks(seed)).GetResult();
      EXPECT_EQ(found.size(), 8u) << strategy << " " << seed;
      for (const Peak& peak : found) EXPECT_NEAR(peak.Get_Area(), 752.0, 0.25 * 752.0);
    }
  }
}

TEST(EventPeakFinder, APeakAtTheBeginningIsFoundOnAnyBaseline) {
  Parameter unaided, withNoise;
  withNoise.Set_Noise(100.0);
  for (const int strategy : {1, 2, 3}) {
    for (const double level : {0.0, 1e5}) {
      // With a sigma of 3 the apex at 9 leaves just three sigma, nine points, ahead of it. There
      // is hardly any baseline from which a noise could be learnt before the rise, and the case
      // without a given noise depends on that.
      for (const double apex : {9.0, 13.0, 18.0}) {
        const SimulatedTrace trace(200, {ElutionProfile::OfHeight(apex, 3, 2e4)}, {level}, 100.0);
        for (const Parameter& parameter : {unaided, withNoise}) {
          const auto found = Find(strategy, parameter, trace).GetResult();
          ASSERT_EQ(found.size(), 1u) << strategy << " " << level << " " << apex;
          EXPECT_NEAR(found[0].Get_RetTime(), apex, 0.5);
        }
      }
    }
  }
}

TEST(EventPeakFinder, FindsWidePeaksWhenTheSmoothingIsWide) {
  std::vector<ElutionProfile> peaks;
  for (int k = 0; k < 8; ++k) peaks.push_back(ElutionProfile::OfHeight(200 + 300 * k, 10, 100));
  Parameter parameter;
  parameter.Set_SmoothingWidth(8);
  for (const int strategy : {1, 2, 3}) {
    const SimulatedTrace trace(2500, peaks, {1000}, 3.0);
    EXPECT_EQ(Find(strategy, parameter, trace).GetCount(), 8u) << strategy;
  }
}

TEST(EventPeakFinder, ASegmentDoesNotFeelTheLevelBeforeIt) {
  SimulatedTrace trace(300, {ElutionProfile::OfHeight(160, 5, 500)}, {30}, 3.0);
  // Raises points 0 to 99 from 30 to 3000. The step down to point 100 is nearly six times the
  // height of the peak at 160, so anything carried over from the first part would hide that peak.
  for (int i = 0; i < 100; ++i) trace.intensities[i] += 2970.0;
  Parameter parameter;
  // Index 99 is the last raised point. A border placed elsewhere would leave part of the step
  // inside one of the segments.
  parameter.Set_Segments({99});
  for (const int strategy : {1, 2, 3}) {
    EXPECT_EQ(Find(strategy, parameter, trace).GetCount(), 1u) << strategy;
  }
}

// The estimate for ion traps depends a little on where the edges of its bins lie.
TEST(EventPeakFinder, TheUnitsDoNotMatter) {
  Parameter byRegression, forIonTraps;
  byRegression.Set_UseLinearRegression(true);
  forIonTraps.Set_UseHalvornHistNoise(true);
  for (const auto& [parameter, tolerance] :
       {std::pair(byRegression, 1e-6), std::pair(forIonTraps, 0.1)}) {
    for (const int strategy : {1, 2, 3}) {
      const auto expected = Find(strategy, parameter, RowOfPeaks(1)).GetResult();
      ASSERT_EQ(expected.size(), 8u);
      // The factors are for time and intensity. Areas scale with both, so they are divided by both
      // before the comparison: at 1/60 an area of 752 becomes 12.5 and is brought back. Times are
      // divided by their own factor, and the ratio has no unit and is compared as it is. The tiny
      // intensities reveal any absolute limit in the calculation.
      for (const auto& [ofTime, ofIntensity] :
           {std::pair(1.0 / 60.0, 1.0), {0.1, 1.0}, {1.0, 1e5}, {1.0, 1e-5}, {1.0, 1e-12}}) {
        SCOPED_TRACE(testing::Message() << strategy << " " << ofTime << " " << ofIntensity);
        SimulatedTrace trace = RowOfPeaks(1);
        for (double& time : trace.times) time *= ofTime;
        for (double& intensity : trace.intensities) intensity *= ofIntensity;
        const auto found = Find(strategy, parameter, trace).GetResult();
        ASSERT_EQ(found.size(), expected.size());
        for (std::size_t i = 0; i < found.size(); ++i) {
          const double area = expected[i].Get_Area(), ratio = expected[i].Get_SNRatio();
          EXPECT_NEAR(found[i].Get_Area() / (ofTime * ofIntensity), area, tolerance * area);
          EXPECT_NEAR(found[i].Get_SNRatio(), ratio, tolerance * ratio);
          EXPECT_NEAR(found[i].Get_RetTime() / ofTime, expected[i].Get_RetTime(), 1e-6);
        }
      }
    }
  }
}

// The borders stand where the noise around the hull begins, and take next to nothing off the area.
TEST(EventPeakFinder, TheHullTakesNoMoreThanTheNoiseOffAPeak) {
  std::vector<ElutionProfile> peaks;
  double area = 0.0;
  for (int k = 0; k < 8; ++k) {
    peaks.push_back(ElutionProfile::OfHeight(60.0 + 100.4 * k, 4, 600.0 * (k + 1)));
    area += peaks.back().area;
  }
  // The loss is a share of the summed area. The heights run from 600 to 4800 and add up to 21600,
  // which gives 216574 for a sigma of 4. Strategy 2 may miss that by 5400 and strategy 3 by 13000.
  // A small peak alone may lose a larger share without failing here.
  for (const auto& [strategy, loss] : {std::pair(2, 0.025), std::pair(3, 0.06)}) {
    for (const unsigned int width : {2, 3, 5}) {
      Parameter parameter;
      parameter.Set_SmoothingWidth(width);
      double found = 0.0;
      const SimulatedTrace trace(860, peaks, {1000, 1.0}, 20.0);
      for (const Peak& peak : Find(strategy, parameter, trace).GetResult())
        found += peak.Get_Area();
      EXPECT_NEAR(found, area, loss * area) << strategy << " " << width;
    }
    Parameter parameter;
    parameter.Set_Noise(30.0);  // which the peak reaches at 39.7 and 60.9
    const auto found =
        Find(strategy, parameter, {100, {ElutionProfile::OfHeight(50.3, 4, 1000)}, {100}, 0.0});
    // The profile stands 36 above the background at 40 and 18 at 39, so 40 is the first point
    // above the noise of 30. At 61 it is down to 28, the first point below it again. The times are
    // exact because borders lie on points here.
    EXPECT_EQ(found.GetResultRef().at(0).Get_RetTimeStart(), 40.0);
    EXPECT_EQ(found.GetResultRef().at(0).Get_RetTimeEnd(), 61.0);
  }
}

TEST(EventPeakFinder, TheHullStaysBeneathAPeakThatFillsMuchOfTheTrace) {
  for (const int strategy : {2, 3}) {
    for (const int points : {100, 200, 300, 400}) {
      const SimulatedTrace trace(points, {{0.5 * points, 5.0, 5e4}}, {200, 0.5}, 2.0);
      Parameter parameter;
      parameter.Set_ThreshSN(5.0);
      const auto found = Find(strategy, parameter, trace).GetResult();
      ASSERT_EQ(found.size(), 1u);
      EXPECT_NEAR(found[0].Get_Area(), 5e4, 0.015 * 5e4) << strategy << " " << points;
    }
  }
}

TEST(EventPeakFinder, ATailingPeakThatFillsItsWindowHasItsWholeArea) {
  for (const double sigma : {4.0, 6.0}) {
    // The window is ten sigma long, 40 or 60 points with the apex in the middle, so that the tail
    // leaves little or no free baseline behind it.
    const SimulatedTrace trace(std::lround(10 * sigma), {{5 * sigma, sigma, 1e5, sigma}}, {100},
                               2.0);
    for (const int strategy : {2, 3}) {
      const auto found = Find(strategy, Parameter(), trace).GetResult();
      ASSERT_EQ(found.size(), 1u);
      EXPECT_NEAR(found[0].Get_Area(), 1e5, 0.03 * 1e5) << strategy << " " << sigma;
    }
  }
}

// Acquisition is often scheduled for some time around each peak, which may come late or early.
TEST(EventPeakFinder, APeakThatItsWindowCutsOffHasTheAreaInside) {
  // The first peak is cut one sigma behind its apex, where 6065 of its 10000 remain, and the
  // second 1.5 sigma before it, where 3247 remain. The signal at the edge is therefore no
  // baseline, and taking it for one would cost a large part of the area.
  for (const auto& [apex, sigma] : {std::pair(94.0, 5.0), std::pair(4.5, 3.0)}) {
    const ElutionProfile peak = ElutionProfile::OfHeight(apex, sigma, 1e4);
    // Together with the loop this is the trapezoidal rule over points 0 to 99: the values are
    // summed, and the first and last count half. The whole area of the profile would be wrong, as
    // part of it lies outside the trace.
    double area = -0.5 * (peak.At(0.0) + peak.At(99.0));
    for (int t = 0; t < 100; ++t) area += peak.At(t);
    for (const int strategy : {2, 3}) {
      const auto found = Find(strategy, Parameter(), {100, {peak}, {100}, 2.0}).GetResult();
      ASSERT_EQ(found.size(), 1u);
      EXPECT_NEAR(found[0].Get_Area(), area, 0.04 * area) << strategy << " " << apex;
    }
  }
}

// The rise never lets the slope come to rest, so that start and end are first put far out.
TEST(EventPeakFinder, TheHullFollowsABaselineThatRisesFasterThanTheNoise) {
  for (const int strategy : {2, 3}) {
    for (const int points : {300, 1000}) {
      // The baseline climbs a hundred times the noise from one point to the next. Over 1000 points
      // it gains as much as the peak is high, 997, so a level baseline from either end would miss
      // badly.
      const SimulatedTrace trace(points, {{0.5 * points, 5.0, 12500.0}}, {400, 1.0}, 0.01);
      const auto found = Find(strategy, Parameter(), trace).GetResult();
      ASSERT_EQ(found.size(), 1u);
      EXPECT_NEAR(found[0].Get_Area(), 12500.0, 0.03 * 12500.0) << strategy << " " << points;
    }
  }
}

// Detectors are set to zero and drift from there, and blanks are subtracted.
TEST(EventPeakFinder, ABaselineMayDriftBelowZero) {
  std::vector<ElutionProfile> peaks;
  for (int k = 0; k < 7; ++k) peaks.push_back(ElutionProfile::OfHeight(100 + 115 * k, 5, 100));
  for (const double level : {1000.0, 0.0, -1000.0}) {
    // From level 0 the slope of -0.1 ends near -90, almost the height of a peak below zero. Level
    // 1000 stays positive throughout and serves for comparison.
    for (const double slope : {-0.1, -0.02, 0.02, 0.1}) {
      const SimulatedTrace trace(900, peaks, {level, slope}, 0.7);
      for (const int strategy : {2, 3}) {
        const auto found = Find(strategy, Parameter(), trace).GetResult();
        ASSERT_EQ(found.size(), 7u);
        for (const Peak& peak : found) {
          EXPECT_NEAR(peak.Get_Area(), peaks[0].area, 0.06 * peaks[0].area)
              << strategy << " " << level << " " << slope;
        }
      }
    }
  }
}

TEST(EventPeakFinder, PeaksBelowZeroHaveTheAreasThatTheyHaveAboveIt) {
  Parameter parameter;
  parameter.Set_Noise(9.0);  // an estimate begins with a guess from the level
  const SimulatedTrace above = RowOfPeaks(1);
  SimulatedTrace below = above;
  // The baseline moves from 1000 to -1000 and even the apexes stay below zero. The noise is the
  // same in both traces because one is a copy of the other, so a difference in area can come only
  // from the level.
  for (double& y : below.intensities) y -= 2000.0;
  for (const int strategy : {2, 3}) {
    const auto expected = Find(strategy, parameter, above).GetResult();
    const auto found = Find(strategy, parameter, below).GetResult();
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) {
      EXPECT_NEAR(found[i].Get_Area(), expected[i].Get_Area(), 0.01 * 752.0) << strategy;
    }
  }
}

// The seeds belong to the cases, since the first two rows differ in nothing else. Should the
// random numbers behind SimulatedTrace change, the situations named beside the rows may no longer
// occur, and new seeds have to be looked for.
TEST(EventPeakFinder, ARisingBaselineIsNoPeakAndNoPartOfOne) {
  const struct {
    int points;
    double slope, noise;
    unsigned int seed;
  } cases[] = {
      {1000, 1.0, 1.0, 71},  // the noise makes shoulders in front of the peak
      {1000, 1.0, 1.0, 80},  // the hull is level far above the start
      {100, 3.0, 0.1, 1},    // and far below the end
  };
  for (const auto& [points, slope, noise, seed] : cases) {
    const SimulatedTrace trace(points, {{0.5 * points, 5.0, 12500.0}}, {2000, slope}, noise, seed);
    for (const int strategy : {2, 3}) {
      SCOPED_TRACE(testing::Message() << strategy << " " << seed);
      const auto found = Find(strategy, Parameter(), trace).GetResult();
      ASSERT_EQ(found.size(), 1u);
      EXPECT_NEAR(found[0].Get_Area(), 12500.0, 0.06 * 12500.0);
    }
  }
}

TEST(EventPeakFinder, ARisingBackgroundOfIonsIsNoRowOfPeaks) {
  Parameter parameter;
  parameter.Set_SmoothingWidth(4);
  parameter.Set_ThreshSN(5.0);
  std::mt19937 random;
  for (int trial = 0; trial < 50; ++trial) {
    SimulatedTrace trace(800, {}, {1, 0.625}, 0.0);
    // Each point is replaced by a count drawn with its own value as the mean. The mean must be
    // above zero, which the level of 1 ensures. It climbs to 500, so the scatter grows from 1 to
    // about 22. The generator starts from its default seed, but the distribution may give other
    // counts with another standard library.
    for (double& y : trace.intensities) y = std::poisson_distribution<int>(y)(random);
    EXPECT_EQ(Find(2, parameter, trace).GetCount(), 0u) << trial;
  }
}

TEST(EventPeakFinder, ASlopeThatReachesTheEdgeIsNoPeakThatWasCutOff) {
  Parameter parameter;
  parameter.Set_SmoothingWidth(8);
  parameter.Set_UseLinearRegression(true);
  // The two cases mirror each other: one peak stands about thirty points, less than four sigma,
  // from the edge at which the baseline is highest. There the slope meets the edge at a high
  // level, much as the flank of a cut peak would.
  for (const auto& [first, slope] : {std::pair(30, -2.5), std::pair(170, 2.5)}) {
    std::vector<ElutionProfile> peaks;
    for (int k = 0; k < 4; ++k) peaks.push_back({first + 200.0 * k, 8, 2e4});
    const auto found = Find(2, parameter, {800, peaks, {2200, slope}, 5.0}).GetResult();
    ASSERT_EQ(found.size(), 4u);
    for (const Peak& peak : found) EXPECT_NEAR(peak.Get_Area(), 2e4, 0.15 * 2e4) << slope;
  }
}

// The traces of an ultraviolet detector during a gradient and behind an injection, which never come
// to rest.
TEST(EventPeakFinder, EveryPeakOnACurvedBaselineHasItsOwn) {
  std::vector<ElutionProfile> peaks;
  for (int k = 0; k < 9; ++k) peaks.push_back(ElutionProfile::OfHeight(100 + 100 * k, 6, 20));
  // The copy is made before either trace gets its curve, so both have the same peaks and the same
  // noise.
  SimulatedTrace onHump(1000, peaks, {5}, 0.05), onDecay = onHump;
  for (int i = 0; i < 1000; ++i) {
    // Half a sine wave, 60 high in the middle of the trace and so three times the height of a
    // peak. The decay below falls from 60 to 0.4 over the same points.
    onHump.intensities[i] += 60.0 * std::sin(0.001 * std::numbers::pi * i);
    onDecay.intensities[i] += 60.0 * std::exp(-0.005 * i);
  }
  Parameter parameter;
  parameter.Set_SmoothingWidth(5);
  for (const SimulatedTrace& trace : {onHump, onDecay}) {
    for (const int strategy : {1, 2, 3}) {
      for (const bool byRegression : {false, true}) {
        parameter.Set_UseLinearRegression(byRegression);
        const auto found = Find(strategy, parameter, trace).GetResult();
        ASSERT_EQ(found.size(), 9u);
        for (const Peak& peak : found) {
          EXPECT_NEAR(peak.Get_Area(), peaks[0].area, 0.2 * peaks[0].area) << peak.Get_RetTime();
        }
      }
    }
  }
}

// Beside a wide peak the trace bends as it does where it comes to rest, however high it stands.
TEST(EventPeakFinder, PeaksThatOverlapStandOnOneBaseline) {
  const std::vector<ElutionProfile> pairs[] = {
      {ElutionProfile::OfHeight(200, 5, 1e5), ElutionProfile::OfHeight(216, 10, 8e4)},
      {{200, 5, 1.25e6, 5}, ElutionProfile::OfHeight(225, 15, 8e4)},
  };
  for (const auto& pair : pairs) {
    // Only the sum is compared. Where the border between the two falls shifts area from one to the
    // other, but a baseline that rose to the valley would take it from both.
    const double area = pair[0].area + pair[1].area;
    for (const int strategy : {1, 2, 3}) {
      const auto found = Find(strategy, Parameter(), {400, pair, {1000}, 2.0}).GetResult();
      ASSERT_EQ(found.size(), 2u);
      EXPECT_NEAR(found[0].Get_Area() + found[1].Get_Area(), area, 0.03 * area) << strategy;
    }
  }
}

TEST(EventPeakFinder, ATailKeepsItsAreaBeneathASmallPeak) {
  for (const double slope : {0.0, -5.0}) {  // of a baseline that falls on to the next peak
    // The small peak rides four tail lengths behind the large one, at 90 for a tail of 7.5 and at
    // 130 for 17.5. Its own area is 1128, under six percent of the large one. With the slope of -5
    // the baseline ends at 255, still above zero.
    for (const double tail : {7.5, 10.0, 12.5, 17.5}) {
      const SimulatedTrace trace(350,
                                 {{60, 2.5, 2e4, tail},
                                  ElutionProfile::OfHeight(60 + 4 * tail, 1.8, 250),
                                  {250, 2.5, 2e4, tail}},
                                 {2000, slope}, 3.0);
      for (const int strategy : {1, 2, 3}) {
        const auto found = Find(strategy, Parameter(), trace).GetResult();
        ASSERT_EQ(found.size(), 3u) << strategy << " " << tail << " " << slope;
        EXPECT_NEAR(found[0].Get_Area(), 2e4, 0.12 * 2e4)
            << strategy << " " << tail << " " << slope;
      }
    }
  }
}

// Noise makes several apexes on a wide peak, and lets the trace rest nowhere between them.
TEST(EventPeakFinder, AWidePeakKeepsItsAreaWhenItScatters) {
  for (const unsigned int seed : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}) {
    SimulatedTrace trace(300, {{150, 25, 1e5}}, {20}, 2.0, seed);
    std::mt19937 random(seed);
    // The factor makes the scatter proportional to the signal: about 160 at the apex of 1596,
    // against a noise of 2 on the baseline. An estimate from the baseline is therefore far too
    // small for the top.
    std::normal_distribution<double> factor(1.0, 0.1);
    for (double& y : trace.intensities) y *= factor(random);
    double area = 0.0;
    // Adds up however many peaks are found, as the scatter may split the wide one. Their number is
    // not tested.
    for (const Peak& peak : Find(2, Parameter(), trace).GetResult()) area += peak.Get_Area();
    EXPECT_NEAR(area, 1e5, 0.15 * 1e5) << seed;
  }
}

TEST(EventPeakFinder, ATraceWithoutNoiseHasItsPeakOnAnyLevel) {
  for (const int strategy : {1, 2, 3}) {
    for (const double level : {0.0, 100.0, 400.1, 5000.0}) {
      SimulatedTrace trace(300, {{150.0, 5.0, 12500.0}}, {level}, 0.0);
      for (const bool isCounted : {false, true}) {
        // Rounds the trace in place, so the run with whole counts has to come second. The level of
        // 400.1 then becomes a flat 400.
        if (isCounted) {
          for (double& y : trace.intensities) y = std::round(y);
        }
        SCOPED_TRACE(testing::Message() << strategy << " " << level << " " << isCounted);
        const auto found = Find(strategy, Parameter(), trace).GetResult();
        ASSERT_EQ(found.size(), 1u);
        EXPECT_NEAR(found[0].Get_Area(), 12500.0, 0.01 * 12500.0);
      }
    }
  }
}

TEST(EventPeakFinder, ZerosUpToAPeakAreItsBaseline) {
  SimulatedTrace trace(300, {{150.0, 5.0, 250000.0}}, {}, 0.0);
  for (double& y : trace.intensities) y = std::round(y);
  // The profile has 0.5 here and 1.2 in the next point, which round to 1 and 1. With the 2 the
  // counts go 2, 1, 3, a tiny maximum just in front of the real rise.
  trace.intensities[127] = 2.0;  // a stray ion at the foot, and a single one in the next point
  for (const int strategy : {1, 2, 3}) {
    const auto found = Find(strategy, Parameter(), trace).GetResult();
    ASSERT_EQ(found.size(), 1u);
    EXPECT_NEAR(found[0].Get_Area(), 250000.0, 0.01 * 250000.0) << strategy;
  }
}

TEST(EventPeakFinder, APeakAmongZerosIsNoNoiseAndNoiseBehindZerosIsNoPeak) {
  for (const int strategy : {1, 2, 3}) {
    for (const double sigma : {0.7, 1.0, 1.5}) {
      SimulatedTrace trace(200, {ElutionProfile::OfHeight(100.3, sigma, 1e4)}, {}, 0.0);
      for (double& y : trace.intensities) y = std::round(y);
      EXPECT_EQ(Find(strategy, Parameter(), trace).GetCount(), 1u) << strategy << " " << sigma;
    }
    SimulatedTrace late(500, {}, {}, 10.0);
    for (int i = 0; i < 500; ++i) {
      // After 300 exact zeros comes noise of 10 with its negative half set to zero. A noise learnt
      // from the zeros alone would make peaks of what follows.
      late.intensities[i] = i < 300 ? 0.0 : std::max(late.intensities[i], 0.0);
    }
    EXPECT_EQ(Find(strategy, Parameter(), late).GetCount(), 0u) << strategy;
  }
}

TEST(EventPeakFinder, LittleNoiseBehindManyZerosIsNoRowOfPeaks) {
  Parameter parameter;
  parameter.Set_SmoothingWidth(8);
  unsigned int found = 0;
  for (unsigned int seed = 1; seed <= 20; ++seed) {
    SimulatedTrace late(250, {}, {}, 10.0, seed);
    for (int i = 0; i < 250; ++i) {
      late.intensities[i] = i < 150 ? 0.0 : std::max(late.intensities[i], 0.0);
    }
    found += Find(3, parameter, late).GetCount();
  }
  // Counts over all twenty seeds together, so a chance find now and then is allowed but not a row
  // of them in any one trace.
  EXPECT_LE(found, 5u);
}

TEST(EventPeakFinder, TheNoiseAroundAPeakThatIsAloneAmongZerosIsOneCount) {
  SimulatedTrace lone(200, {ElutionProfile::OfHeight(100, 2, 100)}, {}, 0.0);
  for (double& y : lone.intensities) y = std::round(y);
  const Peak peak = Find(3, Parameter(), lone).GetResult().at(0);
  // The ratio is the height over twice the noise, so dividing by 2 says that the noise is one
  // count.
  EXPECT_EQ(peak.Get_SNRatio(), peak.Get_Intensity() / 2.0);
}

TEST(EventPeakFinder, AMillionCountsAmongZerosAreOnePeakAtTheNarrowestSmoothing) {
  Parameter parameter;
  parameter.Set_SmoothingWidth(1);
  // At five sigma from the apex a peak of a million still has 3.7 counts, so after rounding its
  // foot reaches about five points to either side.
  SimulatedTrace trace(200, {ElutionProfile::OfHeight(100.3, 1.0, 1e6)}, {}, 0.0);
  for (double& y : trace.intensities) y = std::round(y);
  for (const int strategy : {1, 2, 3}) {
    EXPECT_EQ(Find(strategy, parameter, trace).GetCount(), 1u) << strategy;
  }
}

// With a noise of 1 the two lone points would have ratios of 6000 and 7500. They must be turned
// down for another reason than their size.
TEST(EventPeakFinder, ALowMinimalNoiseMakesNoPeaksOfScatteredIons) {
  Parameter parameter;
  parameter.Set_MinimalNoise(1.0);
  SimulatedTrace ions(100, {}, {}, 0.0);
  ions.intensities[30] = 12000.0;
  ions.intensities[70] = 15000.0;
  EXPECT_EQ(Find(3, parameter, ions).GetCount(), 0u);
}

TEST(EventPeakFinder, OneCountIsTheNoiseWhereMostPointsHaveNone) {
  std::mt19937 random;
  SimulatedTrace ions(900, {ElutionProfile::OfHeight(450, 4, 100)}, {}, 0.0);
  // The tiny addend is needed because far from the peak the profile underflows to exactly zero,
  // which is no valid mean for a Poisson distribution.
  for (double& y : ions.intensities) y = std::poisson_distribution<int>(y + 1e-12)(random);
  for (const int strategy : {1, 2}) {
    for (const bool isForIonTrap : {false, true}) {
      for (const double gain : {0.01, 1.0, 50.0}) {
        SimulatedTrace trace = ions;
        for (double& y : trace.intensities) y *= gain;
        Parameter parameter;
        parameter.Set_UseHalvornHistNoise(isForIonTrap);
        const auto found = Find(strategy, parameter, trace).GetResult();
        ASSERT_EQ(found.size(), 1u) << strategy << " " << isForIonTrap << " " << gain;
        // After scaling, one count is as large as the gain, and the ratio is the height over twice
        // that. For a gain of 50 the divisor is 100.
        EXPECT_NEAR(found[0].Get_SNRatio(), found[0].Get_Intensity() / (2.0 * gain), 1e-6);
      }
    }
  }
}

TEST(EventPeakFinder, ABaselineThatWasCutOffAtZeroHasItsNoise) {
  for (const int strategy : {1, 2, 3}) {
    std::size_t found = 0;
    for (const unsigned int seed : {1, 2, 3, 4, 5}) {
      // With the mean at -5 and a noise of 10, about 69 percent of the background points end up as
      // zero. The noise has to be judged from the remaining third.
      SimulatedTrace trace(400, {ElutionProfile::OfHeight(200.3, 4, 1000)}, {-5}, 10.0, seed);
      for (double& y : trace.intensities) y = std::max(y, 0.0);
      for (const Peak& peak : Find(strategy, Parameter(), trace).GetResult()) {
        // For a height near 1000 a ratio below 200 means a noise above 2.5. An estimate misled by
        // the zeros would be smaller and give a larger ratio.
        EXPECT_LT(peak.Get_SNRatio(), 200.0) << strategy;
        ++found;
      }
    }
    // Five traces hold one peak each, and between two and eight finds are accepted in total.
    EXPECT_NEAR(found, 5, 3) << strategy;
  }
}

TEST(EventPeakFinder, AShortTraceIsNotItsOwnNoise) {
  std::size_t inNoise = 0;
  for (unsigned int seed = 1; seed <= 100; ++seed) {
    // Nineteen points of pure noise with a different seed each time. A hundred such traces may
    // give ten false peaks at most.
    inNoise += Find(3, Parameter(), {19, {}, {100}, 5.0, seed}).GetCount();
    const auto found =
        Find(3, Parameter(), {19, {ElutionProfile::OfHeight(9.3, 2, 1000)}, {100}, 5.0, seed});
    ASSERT_EQ(found.GetCount(), 1u);
    EXPECT_LT(found.GetResultRef()[0].Get_SNRatio(), 200.0);
  }
  EXPECT_LE(inNoise, 10u);

  Parameter parameter;
  FitToMassTraces(parameter, 50.0);
  const auto narrow = Find(3, parameter, {9, {ElutionProfile::OfHeight(4.3, 1, 1000)}, {50}, 0.0});
  ASSERT_EQ(narrow.GetCount(), 1u);
  // The divisor is twice the 50 handed to FitToMassTraces, so that value has served as the noise
  // of these nine points.
  EXPECT_EQ(narrow.GetResultRef()[0].Get_SNRatio(), narrow.GetResultRef()[0].Get_Intensity() / 100);
}

TEST(EventPeakFinder, DropsAPerpendicularOrTakesTheLineThroughAValley) {
  const auto first = ElutionProfile::OfHeight(60, 4, 1000);
  const auto second = ElutionProfile::OfHeight(72, 4, 1000);
  for (const int strategy : {1, 2, 3}) {
    // The apexes are three sigma apart, and at 66 the two flanks add up to 649 above the
    // background. The valley lies well above the baseline, so the peaks are parted by a
    // perpendicular.
    const auto result = Find(strategy, WithSlope(0.2), {140, {first, second}, {100}, 0.0});
    ASSERT_EQ(Types(result), "BV VB");
    const auto peaks = result.GetResult();
    EXPECT_EQ(peaks[0].Get_RetTimeEnd(), peaks[1].Get_RetTimeStart());
    EXPECT_NEAR(peaks[0].Get_Area(), first.area, 0.04 * first.area);
    EXPECT_NEAR(peaks[1].Get_Area(), second.area, 0.04 * second.area);
  }
  // The later strategies part the group at such a valley, and join it again.
  const auto dip = ElutionProfile::OfHeight(66, 2, -900);
  // The dip takes 900 from the 649 that the flanks have at 66, so the valley lies about 251 below
  // the background. A level of 500 instead of 100 keeps the trace above zero there.
  for (const int strategy : {1, 2, 3}) {
    EXPECT_EQ(Types(Find(strategy, WithSlope(0.2), {140, {first, second, dip}, {500}, 0.0})),
              "BP PB");
  }
}

TEST(EventPeakFinder, SkimsASmallPeakOffATail) {
  const ElutionProfile large{60, 3, 4e4, 8}, small{88, 2, 900};
  const SimulatedTrace trace(200, {large, small}, {100}, 0.0);
  for (const int strategy : {1, 2, 3}) {
    Parameter parameter = WithSlope(0.1);
    const auto result = Find(strategy, parameter, trace);
    ASSERT_EQ(Types(result), "BB SB");
    EXPECT_THAT(Codes(result), ElementsAre(0, 1, 6, 1, 8, 2));
    const auto peaks = result.GetResult();
    EXPECT_NEAR(peaks[1].Get_RetTime(), 88.0, 1.0);
    // Skimming moves area between the two peaks but must not lose any, so the sum is held to 150
    // of 40900.
    EXPECT_NEAR(peaks[0].Get_Area() + peaks[1].Get_Area(), large.area + small.area, 150.0);

    parameter.Set_FACMode(true);
    EXPECT_EQ(Types(Find(strategy, parameter, trace)), strategy == 1 ? "BB SB" : "BV VB");

    // Switched off again so that the next types depend on the skim ratio alone.
    parameter.Set_FACMode(false);
    parameter.Set_SkimRatio(1000.0);  // more than the large peak has over the valley
    EXPECT_EQ(Types(Find(strategy, parameter, trace)), "BV VB");
  }
}

TEST(EventPeakFinder, SkimsAShoulderOffAFront) {
  // The trace rises, rests for three points and rises again.
  SimulatedTrace trace(0, {}, {}, 0.0);
  // Replaces the empty intensities of a trace built with no points. The times are filled to the
  // same length afterwards, as the finder takes the two together.
  trace.intensities = {5,   5,   5,   5,   5,   5,  30, 60, 90, 90, 90, 90, 94,
                       200, 400, 600, 400, 200, 50, 5,  5,  5,  5,  5,  5,  5};
  for (double t = 0; t < trace.intensities.size(); ++t) trace.times.push_back(t);
  Parameter parameter = WithSlope(1.0);
  // The rest at 90 is only a few points long, and wide smoothing could blur it into the rise.
  parameter.Set_SmoothingWidth(1);
  parameter.Set_Noise(1.0);
  for (const int strategy : {1, 2, 3}) {
    const auto result = Find(strategy, parameter, trace);
    EXPECT_EQ(Types(result), "BS BB");
    EXPECT_THAT(Codes(result), ElementsAre(0, 5, 1, 7, 1, 2));
  }
}

TEST(EventPeakFinder, AStepOfTheBaselineIsNoPeakAndASegmentEndsOne) {
  SimulatedTrace step(100, {}, {10}, 0.0);
  // Climbs from 10 to 25 in five steps of 3 at points 50 to 54 and stays there. The slope passes
  // the threshold of 1, but the trace never comes back down.
  for (int i = 50; i < 100; ++i) step.intensities[i] += std::min(i - 49, 5) * 3.0;
  Parameter parameter = WithSlope(1.0);
  EXPECT_THAT(Codes(Find(2, parameter, step)), ElementsAre());

  // The segment ends 1.75 sigma behind the apex, where the peak is still 216 high. Its end must
  // not be carried past that point.
  parameter.Set_Segments({57});
  const auto cut = Find(2, parameter, {100, {ElutionProfile::OfHeight(50, 4, 1000)}, {10}, 0.0});
  ASSERT_EQ(cut.GetCount(), 1u);
  EXPECT_LE(cut.GetResultRef()[0].Get_RetTimeEnd(), 57.0);
}

TEST(EventPeakFinder, KeepsThePeaksThatPassAllThresholds) {
  // The figures behind the table, in order of time: heights 1000, 500 and 50, areas 7520, 10026
  // and 501, widths at half height 7.1, 18.8 and 9.4. All stand on a background of 100.
  const SimulatedTrace trace(
      400,
      {ElutionProfile::OfHeight(100, 3, 1000), ElutionProfile::OfHeight(200, 8, 500),
       ElutionProfile::OfHeight(300, 4, 50)},
      {100}, 0.0);
  // Each row changes one setting and names the peaks that stay. Relative limits are percentages of
  // the largest: 70 percent of 10026 is 7018, which 7520 passes. The limit on the signal counts
  // the background, so at 550 the peak of 500 fails with 600, though it passes the same limit on
  // the intensity.
  const struct {
    void (Parameter::*set)(double);
    double value;
    std::vector<int> times;
  } cases[] = {
      {&Parameter::Set_ThreshSN, 124, {100, 200, 300}},
      {&Parameter::Set_ThreshSN, 126, {100, 200}},
      {&Parameter::Set_PeakWidthThreshold, 8, {200, 300}},
      {&Parameter::Set_PeakWidthMaxThreshold, 10, {100, 300}},
      {&Parameter::Set_AreaThresholdAbs, 8000, {200}},
      {&Parameter::Set_AreaThresholdRel, 70, {100, 200}},
      {&Parameter::Set_IntensityThresholdAbs, 600, {100}},
      {&Parameter::Set_IntensityThresholdRel, 10, {100, 200}},
      {&Parameter::Set_IntensityMaximumAbs, 550, {200, 300}},
      {&Parameter::Set_SignalMaximumAbs, 550, {300}},
      {&Parameter::Set_StartTime, 150, {200, 300}},
      {&Parameter::Set_EndTime, 250, {100, 200}},
  };
  const auto timesOf = [&](int strategy, const Parameter& parameter) {
    std::vector<int> times;
    for (const Peak& peak : Find(strategy, parameter, trace).GetResult()) {
      times.push_back(std::lround(peak.Get_RetTime()));
    }
    return times;
  };
  for (const auto& [set, value, times] : cases) {
    Parameter parameter = WithSlope(0.1);
    // Gives the smallest peak a ratio of 50 / (2 * 0.2) = 125, just between the two ratio limits
    // in the table, 124 and 126.
    parameter.Set_Noise(0.2);
    (parameter.*set)(value);
    EXPECT_EQ(timesOf(2, parameter), times) << value;
    if (set != &Parameter::Set_PeakWidthMaxThreshold) {
      EXPECT_EQ(timesOf(1, parameter), times) << value;
    }
  }
  Parameter parameter = WithSlope(0.1);
  parameter.Set_MaxNumberOfPeaks(2);
  parameter.Set_MaxNumberOfPeaksCriteria(Parameter::SORT_AREA_DESC);
  // The order is that of the criterion and not of time: the peak at 200 has the larger area and
  // comes first.
  EXPECT_THAT(timesOf(2, parameter), ElementsAre(200, 100));
}

TEST(EventPeakFinder, EveryEstimateOfTheNoiseIsOfItsSize) {
  const SimulatedTrace trace(2000, {ElutionProfile::OfHeight(1000, 5, 1e4)}, {500}, 10.0);
  for (const int strategy : {1, 2, 3}) {
    for (const int type : {1, 2, 3, 4}) {
      Parameter parameter;
      parameter.Set_NoiseType(static_cast<Parameter::ENUM_NOISE_TYPE>(type));
      parameter.Set_UseLinearRegression(true);
      // Drops what is less than half as high as the largest peak, so that at(0) is the simulated
      // peak and not a bump in the noise before it.
      parameter.Set_IntensityThresholdRel(50.0);
      SimulatedTrace late = trace;  // whose times are no indices
      for (double& time : late.times) time += 5000.0;
      const Peak peak = Find(strategy, parameter, late).GetResult().at(0);
      // Solves the ratio, height over twice the noise, for the noise. The trace has 10, and
      // estimates between 5 and 35 pass.
      const double noise = peak.Get_Intensity() / (2.0 * peak.Get_SNRatio());
      EXPECT_TRUE(5.0 < noise && noise < 35.0) << strategy << " " << type << ": " << noise;
    }
  }
}

TEST(EventPeakFinder, AShoulderAtTheEndIsNotFoundForEver) {
  SimulatedTrace trace(12, {}, {}, 0.0);
  trace.intensities = {3, 1, 11, 9, 12, 12, 0, 6, 10, 4, 0, 0};
  // Twelve points must give fewer than ten events, so a shoulder that is added again and again
  // fails here even if the peaks look right.
  EXPECT_LT(Find(2, WithSlope(1.0), trace).Get_NumberOfEvents(), 10u);
}

// Draws one parameter set, with odd values such as a smoothing width of 0 among them. Each draw
// moves the shared generator on, so a setting added or moved here changes all later sets and
// traces of the test.
Parameter RandomParameter(std::mt19937& random) {
  const auto oneIn = [&](unsigned int n) { return random() % n == 0; };
  Parameter parameter;
  parameter.Set_SmoothingWidth(random() % 5);
  // No ratio falls below this, so poor peaks also reach the checks.
  parameter.Set_ThreshSN(-1e300);
  parameter.Set_Iterative(!oneIn(3));
  parameter.Set_UseLinearRegression(oneIn(2));
  parameter.Set_InterpolateEndpoints(oneIn(2));
  parameter.Set_FACMode(oneIn(2));
  parameter.Set_UseHalvornHistNoise(oneIn(8));
  parameter.Set_NoiseType(static_cast<Parameter::ENUM_NOISE_TYPE>(random() % 6));
  if (oneIn(2)) parameter.Set_SlopeThreshold(0.5 * (random() % 5));
  if (oneIn(4)) parameter.Set_MinimalNoise(random() % 3);
  if (oneIn(4)) parameter.Set_Noise(1.0);
  if (oneIn(8)) parameter.Set_StartTime(random() % 30);
  // Half of the sets get no segment. Further ones come with a chance of one half and lie at least
  // one point beyond the one before, so they ascend without duplicates. They may lie behind the
  // end of a short trace.
  for (unsigned int last = random() % 30; oneIn(2); last += 1 + random() % 30) {
    parameter.Add_Segment(last);
  }
  return parameter;
}

TEST(EventPeakFinder, AnyTraceGivesOrderedEventsAndNumbers) {
  std::mt19937 random;
  // Gives each strategy a thousand trials and stops after the first that fails. The default seed
  // and plain remainders yield the same numbers on any platform, so a reported trial can be
  // repeated by running up to it.
  for (int trial = 0; trial < 3000 && !HasFailure(); ++trial) {
    const int strategy = 1 + trial % 3;
    const Parameter parameter = RandomParameter(random);
    SimulatedTrace trace(1 + random() % 80, {}, {}, 0.0);
    const double memory = (random() % 3) * 0.45, offset = random() % 10 == 0 ? -200.0 : 0.0;
    double level = 0.0;
    // The offset stays out of the level that is carried on. With a memory of 0.9 the level remains
    // below 12 / 0.1 = 120, so an offset of -200 keeps the whole trace negative.
    for (double& y : trace.intensities) y = offset + (level = memory * level + random() % 13);
    if (trial % 10 == 0) {
      // Every tenth trial has awkward times: by turns three equal ones in a row, or random ones in
      // no order with repeats. Differences of time may then be zero or negative.
      for (double& time : trace.times)
        time = trial % 20 == 0 ? std::floor(time / 3) : random() % 50;
    }

    SCOPED_TRACE(trial);
    const CChromPeakFinderResult result = Find(strategy, parameter, trace);
    // Events that compare equal may follow each other; only a step backwards fails.
    EXPECT_TRUE(std::ranges::is_sorted(result.GetEvents(), CDetectionEvent::cmp_IndexAsc));
    for (const Peak& peak : result.GetResultRef()) {
      ForEachField(chrom_peak::kValues, [&](const auto& value) {
        // Catches a NaN or an infinity, such as a division by a zero width or noise would leave,
        // in any of the listed values of a peak.
        EXPECT_TRUE(std::isfinite(value.Get(peak))) << value.name;
      });
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
