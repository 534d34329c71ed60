/*
 * Checks the noise found over a floor against signals whose noise is known beforehand. A signal
 * has 20000 points as a rule, which are cut into four parts of 5000, so a check covers up to four
 * levels or their mean. Where the noise is normal, a level should be about three of its standard
 * deviations. The generators start from their default seed, so a test sees the same numbers each
 * time it runs.
 */
#include "qtx/noise/internal/NoiseOverFloor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <random>
#include <vector>

namespace ZELM::QTX {

using namespace internal;

namespace {

// Calls value once per index in ascending order. Signals that draw random numbers or keep their
// last points rely on that.
std::vector<double> Make(const std::function<double(int)>& value) {
  std::vector<double> values;
  for (int i = 0; i < 20000; ++i) values.push_back(value(i));
  return values;
}

// Seven points wide and 30 to 210 high, in every hundred points.
double Peaks(int i) {
  const double distance = i % 100 - 50.0;
  return 30.0 * (1 + i / 100 % 7) * std::exp(-distance * distance / 18.0);
}

TEST(NoiseOverFloor, IsThatOfNormalNoiseWhereverItWasCutOff) {
  for (const double cut : {0.0, 0.2, 0.5, 1.0, 2.0, 3.0}) {
    // The same noise on a floor of 128, or shrunk to 1e-5, has to give the same result in its own
    // unit. So no absolute height may enter the estimate.
    for (const auto& [floor, unit] : {std::pair(0.0, 1.0), {128.0, 10.0}, {0.0, 1e-5}}) {
      std::mt19937 random;
      std::normal_distribution<double> noise;
      const double found = MeanNoiseOverFloor(Make([&, floor = floor, unit = unit](int i) {
        const double value = Peaks(i) + noise(random);
        // The cut applies before scaling and thus counts standard deviations. At 3 only one in
        // about 740 points of pure noise is left.
        return floor + (value < cut ? 0.0 : unit * value);
      }));
      EXPECT_GT(found, 1.3 * unit) << cut;
      EXPECT_LT(found, 3.3 * unit) << cut;
    }
  }
}

TEST(NoiseOverFloor, IsThatOfSmoothedNoise) {
  std::mt19937 random;
  std::normal_distribution<double> noise;
  std::vector<double> last(9);
  const double found = MeanNoiseOverFloor(Make([&](int i) {
    std::ranges::rotate(last, last.begin() + 1);
    last.back() = Peaks(i) + noise(random);
    // The mean of nine independent points has a third of their standard deviation, hence the
    // bounds divided by 3. Neighbours share eight of their nine points, which widens the runs of
    // noise.
    return std::max(std::accumulate(last.begin(), last.end(), 0.0) / 9.0, 0.0);
  }));
  EXPECT_GT(found, 1.3 / 3.0);
  EXPECT_LT(found, 3.3 / 3.0);
}

TEST(NoiseOverFloor, IsThatOfIons) {
  for (const double ions : {0.001, 0.01, 0.1, 0.3, 0.5, 0.7, 1.0}) {
    std::mt19937 random;
    const double counted = MeanNoiseOverFloor(Make(
        [&](int i) -> double { return std::poisson_distribution<int>(ions + Peaks(i))(random); }));
    // One ion is the least that can be counted, so the noise is at least 1. For 0.01 ions per
    // point it has to lie between 1 and 1.5, and for 1.0 between 1.5 and 3.75.
    EXPECT_GE(counted, std::max(1.0, 1.5 * std::sqrt(ions))) << ions;
    EXPECT_LE(counted, std::max(1.5, 3.75 * std::sqrt(ions))) << ions;
  }
  // The isotopes of a molecule run into each other, and each is as narrow as two ions side by side.
  std::mt19937 random;
  EXPECT_LE(MeanNoiseOverFloor(Make([&](int i) -> double {
              const int point = i % 500;
              // Seven isotopes, six points apart: 1000 ions at the centre, then 100, 10 and 1
              // where two of them meet. So some valleys do not reach zero.
              const double signal =
                  point < 42 ? 1000.0 * std::pow(0.1, std::abs(point % 6 - 3)) : 0.0;
              return std::poisson_distribution<int>(0.003 + signal)(random);
            })),
            1.5);
  // Chemical noise that ends before the spectrum does.
  const std::vector<double> chemical = Make([&](int i) -> double {
    return std::poisson_distribution<int>(i < 7000 ? 100.0 : 0.05)(random);
  });
  // A mean of 100 ions scatters by 10, and three times that is 30. The first part ends at point
  // 5000 and holds nothing else; the zeros after point 7000 tell the floor.
  EXPECT_NEAR(FindNoiseOverFloor(chemical, chemical).value().levels.front(), 30.0, 3.0);
  // A detector answers each ion with a pulse of its own height, which is narrower than the peaks.
  // These may all lie in one place.
  for (const int endOfPeaks : {20000, 1000}) {
    // With peaks in the first 1000 points only, three of the four parts have none and depend on
    // the width found in the whole spectrum.
    std::vector<double> pulses = Make([=](int i) { return i < endOfPeaks ? Peaks(i) : 0.0; });
    for (int i = 10; i < 19990; i += 60 + static_cast<int>(random() % 80)) {
      const double height = 5.0 + static_cast<double>(random() % 11);
      for (const int k : {-1, 0, 1}) pulses[i + k] += k == 0 ? height : 0.6 * height;
    }
    // The tails of the peaks would stay above 0 everywhere. The flanks of the pulses remain, as
    // they are at least 0.6 * 5 = 3 high.
    for (double& value : pulses) value = value < 1.0 ? 0.0 : value;
    const std::vector<double> levels = FindNoiseOverFloor(pulses, pulses).value().levels;
    for (const double level : levels) {
      EXPECT_GE(level, 10.0) << endOfPeaks;
      EXPECT_LT(level, 30.0) << endOfPeaks;
    }
  }
}

// Ion traps that smooth their scans leave a row of them behind each ion.
TEST(NoiseOverFloor, IsNotThatOfEchoes) {
  constexpr double kPulse[] = {0.04, 1.0, 0.8, 0.1, 0.0, 0.0, 0.0};
  std::mt19937 random;
  std::vector<double> y = Make([](int i) { return i < 1000 ? Peaks(i) : 0.0; });
  for (int i = 10; i < 19900; i += 40 + static_cast<int>(random() % 80)) {
    double height = 5.0 + static_cast<double>(random() % 11);
    // The first round is the pulse itself. One of height 10 is followed seven points later by
    // 0.001, then by 1e-7.
    for (int echo = 0; echo < 10; ++echo, height *= 1e-4) {
      for (int k = 0; k < 7; ++k) y[i + 7 * echo + k] += height * kPulse[k];
    }
  }
  const std::vector<double> levels = FindNoiseOverFloor(y, y).value().levels;
  for (const double level : levels) EXPECT_NEAR(level, 15.0, 5.0);
}

TEST(NoiseOverFloor, CountsNeitherPeaksNorSlopes) {
  const std::pair<const char*, double (*)(int)> signals[] = {
      {"a protein", [](int i) { return 1000.0 * std::exp(-std::pow((i - 9000) / 3000.0, 2)); }},
      {"a background", [](int i) { return 60.0 * std::exp(-i / 2000.0); }},
      // As on the axis of a time of flight, they are two points wide at first and five at the end.
      {"crowded peaks",
       [](int i) {
         const double distance = (i % 80 - 40) / (0.85 + i * 6.5e-5);
         // 37 and 100 have no common factor, so a hundred peaks in a row take a hundred different
         // heights, from 15 to about 1430, in mixed order.
         return 15.0 * std::pow(10.0, i / 80 * 37 % 100 / 50.0) *
                std::exp(-0.5 * distance * distance);
       }},
      // In bins hardly narrower than the peaks.
      {"narrow peaks",
       [](int i) {
         // Shifts the centre by a tenth of a point from peak to peak, so that tops fall onto
         // points as well as between them.
         const double distance = i % 20 - 10 + 0.1 * (i / 20 % 10);
         return 15.0 * std::pow(10.0, i / 20 * 37 % 100 / 50.0) *
                std::exp(-0.5 * distance * distance);
       }},
      // Those of a quadrupole have steep flanks.
      {"flat peaks", [](int i) {
         return 15.0 * std::pow(10.0, i / 40 * 37 % 100 / 50.0) *
                std::exp(-std::pow((i % 40 - 20) / 4.5, 4));
       }}};
  for (const auto& [name, signal] : signals) {
    std::mt19937 random;
    std::normal_distribution<double> noise;
    const std::vector<double> y = Make([&, signal = signal](int i) {
      const double value = signal(i) + noise(random);
      // Nothing is left between 0 and 3, and hardly any pure noise exceeds 4. A higher level would
      // have counted peaks or slopes.
      return value < 3.0 ? 0.0 : value;
    });
    const std::vector<double> levels = FindNoiseOverFloor(y, y).value().levels;
    for (const double level : levels) {
      EXPECT_GT(level, 2.5) << name;
      EXPECT_LT(level, 4.0) << name;
    }
  }
}

TEST(NoiseOverFloor, IsTheSameFarFromTheOnlyPeak) {
  std::mt19937 random;
  std::normal_distribution<double> noise;
  const std::vector<double> y = Make([&](int i) {
    // The area of the peak is about 8000, as much as that of all the noise, 20000 * 0.4. So it
    // tells the width for the parts without a peak.
    return std::max(500.0 * std::exp(-std::pow((i - 19000) / 9.0, 2)) + noise(random), 0.0);
  });
  const std::vector<double> levels = FindNoiseOverFloor(y, y).value().levels;
  for (const double level : levels) EXPECT_NEAR(level, 3.0, 0.5);
}

TEST(NoiseOverFloor, IsNotTheHeightOfPeaksThatNeverReachTheFloor) {
  std::mt19937 random;
  std::normal_distribution<double> noise(6.0, 2.0);
  const std::vector<double> y = Make([&](int i) {
    const double distance = (i % 10 - 5) / 1.8;
    const double peak = 300.0 * (1 + i / 10 % 7) * std::exp(-distance * distance);
    // At least 1, so the first half never touches the floor, which only the zeros of the second
    // half tell.
    if (i < 10000) return peak + std::max(noise(random), 1.0);
    return i % 100 < 10 && peak > 1.0 ? peak : 0.0;
  });
  // Points a peak width apart differ by hundreds here. But those with i % 10 == 0 hold little more
  // than the mean noise of 6, and twice the height of this lowest tenth keeps the level below 20.
  const double level = FindNoiseOverFloor(y, y).value().levels.front();
  EXPECT_GT(level, 6.0);
  EXPECT_LT(level, 20.0);
}

TEST(NoiseOverFloor, IsNoneUnderCleanPeaks) {
  // Without the cut only 29 points would share the lowest value. No floor would be found, and the
  // result would be 0 for that reason alone.
  EXPECT_EQ(MeanNoiseOverFloor(Make([](int i) { return Peaks(i) < 1e-9 ? 0.0 : Peaks(i); })), 0.0);
  EXPECT_EQ(MeanNoiseOverFloor(std::vector(100, 5.0)), 0.0);  // all blank
  // Lines of one point, from 1 to 95 high.
  EXPECT_LE(MeanNoiseOverFloor(Make([](int i) {
              return i % 100 == 50 ? std::pow(10.0, i / 100 * 37 % 100 / 50.0) : 0.0;
            })),
            1.5);
  // Lines from 1 to 1000 high, in bins wider than they are.
  EXPECT_LT(MeanNoiseOverFloor(Make([](int i) {
              constexpr double kShares[][3] = {{0.05, 1.0, 0.6}, {0.0, 1.0, 0.0}, {0.0, 1.0, 0.0}};
              const double height = std::pow(10.0, i / 20 * 37 % 100 / 33.0);
              // Half of the lines are higher than about 32, and 2.5 times that is 79. Without this
              // limit the level would be hundreds high.
              return i % 20 < 3 ? height * kShares[i / 20 % 3][i % 20] : 0.0;
            })),
            100.0);
}

TEST(NoiseOverFloor, LeavesOtherSpectraToEstimators) {
  std::mt19937 random;
  std::normal_distribution<double> noise(300.0, 10.0);
  const auto isFound = [](const std::vector<double>& y) {
    return FindNoiseOverFloor(y, y).has_value();
  };
  EXPECT_FALSE(isFound({}));
  EXPECT_FALSE(isFound(Make([](int) { return 5.0; })));
  EXPECT_FALSE(isFound(Make([&](int) { return noise(random); })));
  // Here the zeros do make a floor, so the refusal has to come from the length of the runs above
  // it.
  EXPECT_FALSE(isFound(Make([&](int i) { return i < 9000 ? 0.0 : noise(random); })));
  EXPECT_FALSE(isFound(Make([&](int i) { return i / 2000 % 2 == 0 ? 0.0 : noise(random); })));
}

}  // namespace
}  // namespace ZELM::QTX
