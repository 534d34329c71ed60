/*
 * Tests the refinement in LocEnhanceResult() on synthetic spectra whose true peaks are known.
 * DoneFinder::Add() draws the real peak into the spectrum and lists a detected one that may be
 * slightly off; Refine() then starts from the list and leaves its values in mass, fwhm and height.
 * The tests compare these with the real peaks where the fit should succeed, and with the detected
 * ones where a peak should be kept or rejected.
 */
#include "qtx/peakfinding/internal/FinderBaseImp.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "qtx/foundation/QTXError.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pointwise;
using Values = std::vector<double>;

// Point i lies at 500 + 0.02 * i, so the mass 510 used in many tests is point 500.
constexpr double kFirstMass = 500.0;
constexpr double kMassPerPoint = 0.02;

// A finder that has found given peaks in a spectrum.
class DoneFinder : public CFinderBaseImp {
 public:
  Values x, y;
  CPeakFinderResult peaks;
  Values mass, fwhm, height;

  explicit DoneFinder(std::size_t size) : x(size), y(size) {
    for (std::size_t i = 0; i < size; ++i) x[i] = kFirstMass + kMassPerPoint * double(i);
  }

  // Adds a peak to the spectrum, and what was detected of it to the list.
  tagPeakFinderResult& Add(const Gaussian& real, const Gaussian& detected) {
    real.AddTo(y, kFirstMass, kMassPerPoint);
    tagPeakFinderResult peak;
    peak.Set_Mass(detected.centre);
    peak.Set_Width(detected.Width());
    peak.Set_Intensity(detected.height);
    // Gives the data point at or below a distance from the detected centre, limited to the
    // spectrum. For a centre of 510.02 and a sigma of 0.2, the limits at three sigma are about 471
    // and 531.
    const auto index = [&](double distance) {
      const double i = (detected.centre + distance - kFirstMass) / kMassPerPoint;
      return std::clamp(std::floor(i), 0.0, double(x.size() - 1));
    };
    peak.Set_StartIdx(index(-3.0 * detected.sigma));
    // The end is exclusive, hence the added 1. At the right edge it becomes x.size().
    peak.Set_EndIdx(index(3.0 * detected.sigma) + 1.0);
    peaks.push_back_PeakItem(peak);
    // The reference lets a test alter the listed peak, but only until the next Add(), which may
    // move the records.
    return peaks.GetResultRef().back();
  }

  int Refine() {
    int error = CQTXError::QTX_OK;
    LocEnhanceResult(&x, &y, mass, fwhm, height, error);
    return error;
  }
  using CFinderBaseImp::LocEnhanceResult;

  // Of the virtual methods, LocEnhanceResult() calls only GetResult(), so the others need no
  // behaviour.
  CFinderBaseImp* Clone() const override { return new DoneFinder(*this); }
  void SetParameter(const CParameter&, int&) override {}
  void PreparePointDetect(Values*, Values*, int&) override {}
  void Detect(Values*, Values*, int&) override {}
  bool PointDetect(double, CResult&, int&) override { return false; }
  void GetResult(CResult& result, int& error) override {
    // The cast requires a CPeakFinderResult, which is what LocEnhanceResult() passes. It sorts its
    // own list, so `peaks` stays in the order of the Add() calls.
    static_cast<CPeakFinderResult&>(result) = peaks;
    error = CQTXError::QTX_OK;
  }
};

// The peaks are added out of order. Those near 510 overlap and are less than 1.5 apart, so they
// are fitted together, while the one near 530 forms a group of its own.
TEST(FinderBaseImp, RefinesPeaksInAscendingOrder) {
  DoneFinder finder(2000);
  finder.Add({530.0, 0.2, 50.0}, {530.1, 0.25, 45.0});
  finder.Add({510.0, 0.1, 1000.0}, {509.98, 0.09, 1200.0});
  finder.Add({510.3, 0.1, 400.0}, {510.35, 0.14, 500.0});
  ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);
  EXPECT_THAT(finder.mass, Pointwise(DoubleNear(1e-6), {510.0, 510.3, 530.0}));
  EXPECT_THAT(finder.height, Pointwise(DoubleNear(1e-3), {1000.0, 400.0, 50.0}));
  EXPECT_THAT(finder.fwhm, Pointwise(DoubleNear(1e-6), {0.1 * kWidthOfSigma, 0.1 * kWidthOfSigma,
                                                        0.2 * kWidthOfSigma}));
}

// With noise, the true peaks are no longer the best fit, so the test checks for the minimum
// itself. Five peaks at distances of 0.3 make up exactly one group.
TEST(FinderBaseImp, FindsTheLeastSquaresOfACrowdedGroup) {
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0.0, 5.0);
  DoneFinder finder(400);
  for (int i = 0; i < 5; ++i) {
    const Gaussian real{503.0 + 0.3 * i, 0.1, 300.0 + 100.0 * (i % 2)};
    finder.Add(real, {real.centre + 0.02, 0.12, real.height + 40.0});
  }
  for (double& height : finder.y) height += noise(random);
  ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);

  // No small change of a value brings the sum closer to the data that the peaks were detected in.
  const auto& detected = finder.peaks.GetResultRef();
  // The sum must cover the same points as the fit, or its minimum would lie elsewhere. The peaks
  // were added by ascending mass with equal widths, so the first has the lowest start and the last
  // the highest end.
  const auto first = static_cast<std::size_t>(detected.front().m_dStartIdx);
  const auto end = static_cast<std::size_t>(detected.back().m_dEndIdx);
  const auto sumOfSquares = [&] {
    double sum = 0.0;
    for (std::size_t i = first; i < end; ++i) {
      double difference = finder.y[i];
      for (std::size_t k = 0; k < 5; ++k) {
        difference -= Gaussian{finder.mass[k], finder.fwhm[k] / kWidthOfSigma, finder.height[k]}.At(
            finder.x[i]);
      }
      sum += difference * difference;
    }
    return sum;
  };
  const double least = sumOfSquares();
  for (Values* values : {&finder.mass, &finder.fwhm, &finder.height}) {
    for (double& value : *values) {
      const double fitted = value;
      // Near the minimum the sum behaves like a parabola, so a step to either side raises it only
      // if it is more than twice the error left by the fit. Heights are in the hundreds and get a
      // larger step than masses and widths.
      const double change = values == &finder.height ? 0.1 : 1e-4;
      for (const double moved : {fitted - change, fitted + change}) {
        value = moved;
        EXPECT_GT(sumOfSquares(), least);
      }
      // Restored so that only one value at a time is off its fitted place.
      value = fitted;
    }
  }
}

// The heights keep falling and the gaps are 0.4, so CountGroup() goes far beyond five: the 110
// peaks are fitted in groups of 100, 9 and 1.
TEST(FinderBaseImp, RefinesLongChains) {
  constexpr int kCount = 110;
  DoneFinder finder(2400);
  for (int i = 0; i < kCount; ++i) {
    const Gaussian real{502.0 + 0.4 * i, 0.05, 10000.0 - 70.0 * i};
    finder.Add(real, {real.centre + 0.01, 0.055, real.height + 10.0});
  }
  ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);
  for (int i = 0; i < kCount; ++i) {
    EXPECT_NEAR(finder.mass[i], 502.0 + 0.4 * i, 1e-5);
    EXPECT_NEAR(finder.height[i], 10000.0 - 70.0 * i, 1.0);
  }
}

TEST(FinderBaseImp, GivesImplausiblePeaksNoHeight) {
  const Gaussian real{510.0, 0.2, 100.0};
  // The fit finds the real peak each time, but against the detected one the width changes by 0.2 /
  // 0.08 = 2.5 or 0.2 / 0.45 = 0.44, outside 0.5 to 2, or the height by 100 / 20 = 5, above 4.
  const Gaussian detected[] = {{510.0, 0.08, 100.0},  // more than twice as wide
                               {510.0, 0.45, 100.0},
                               {510.0, 0.2, 20.0}};
  for (const Gaussian& peak : detected) {
    DoneFinder finder(1000);
    finder.Add(real, peak);
    ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);
    // A rejected fit changes nothing but the height, so the mass is exactly the detected one.
    EXPECT_THAT(finder.mass, ElementsAre(510.0));
    EXPECT_THAT(finder.height, ElementsAre(0.0));
    EXPECT_NEAR(finder.fwhm[0], peak.Width(), 1e-6);
  }
}

TEST(FinderBaseImp, KeepsPeaksThatCannotBeFitted) {
  const Gaussian peak{510.0, 0.2, 100.0};
  const auto expectKept = [](DoneFinder& finder, double height, double fwhm) {
    ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);
    EXPECT_THAT(finder.mass, ElementsAre(510.02));
    EXPECT_THAT(finder.height, ElementsAre(height));
    EXPECT_THAT(finder.fwhm, ElementsAre(DoubleNear(fwhm, 1e-6)));
  };
  // Differs from the real peak in mass and height, so that a fit that was accepted would show.
  const Gaussian detected{510.02, 0.2, 90.0};
  const double width = 0.2 * kWidthOfSigma;

  DoneFinder finder(1000);
  // Without a width sigma is NaN, which fails the test for sigma > 0, and the width comes back as
  // -1.
  finder.Add(peak, detected).Unset_Width();
  expectKept(finder, 90.0, -1.0);

  // Clear() empties only the list. The spectrum keeps what was drawn, and the next Add() draws on
  // top of it, which doesn't matter as long as no fit is accepted.
  finder.peaks.Clear();
  finder.Add(peak, detected).m_bStartIdx = false;
  expectKept(finder, 90.0, width);

  finder.peaks.Clear();
  tagPeakFinderResult& narrow = finder.Add(peak, detected);
  // Two points are too few for the three parameters of a Gaussian. SetWindow() moves this window
  // by 30 points to reach the mass, but its length stays.
  narrow.Set_EndIdx(narrow.m_dStartIdx + 2.0);
  expectKept(finder, 90.0, width);

  finder.peaks.Clear();
  finder.Add(peak, detected);
  // Point 500 is inside the window, so the fit gets a value that is no number. This case comes
  // last because the NaN stays in the spectrum.
  finder.y[500] = std::numeric_limits<double>::quiet_NaN();
  expectKept(finder, 90.0, width);
}

TEST(FinderBaseImp, MovesWindowsToTheMass) {
  // The window of about 471 to 532 is displaced to either side of the mass at point 501. From 34
  // to 95 it is moved up by 410, and from 771 to 832 down by 270, in both cases just far enough to
  // reach the mass.
  for (const double shift : {-437.0, 300.0, 0.0}) {
    DoneFinder finder(1000);
    tagPeakFinderResult& peak = finder.Add({510.0, 0.2, 100.0}, {510.02, 0.2, 90.0});
    peak.Set_StartIdx(peak.m_dStartIdx + shift);
    peak.Set_EndIdx(peak.m_dEndIdx + shift);
    ASSERT_EQ(finder.Refine(), CQTXError::QTX_OK);
    EXPECT_THAT(finder.mass, ElementsAre(DoubleNear(510.0, 1e-6)));
  }
  // The spectrum ends at 519.98, so both limits are clamped and leave a window of one point, too
  // little for a fit.
  DoneFinder outside(1000);
  outside.Add({700.0, 0.2, 100.0}, {700.0, 0.2, 90.0});
  ASSERT_EQ(outside.Refine(), CQTXError::QTX_OK);
  EXPECT_THAT(outside.height, ElementsAre(90.0));
}

TEST(FinderBaseImp, RefinesNothingWithoutPeaksOrData) {
  DoneFinder finder(10);
  // The 7 shows whether the values are touched: bad data must leave it, while a run without peaks
  // must clear it.
  finder.mass = finder.fwhm = finder.height = {7.0};
  int error = CQTXError::QTX_OK;
  const Values shorter(9);
  for (const Values* y : {static_cast<const Values*>(nullptr), &shorter}) {
    finder.LocEnhanceResult(&finder.x, y, finder.mass, finder.fwhm, finder.height, error);
    EXPECT_EQ(error, CQTXError::QTX_ARRAYSIZE);
    EXPECT_THAT(finder.mass, ElementsAre(7.0));
  }
  EXPECT_EQ(finder.Refine(), CQTXError::QTX_OK);
  EXPECT_THAT(finder.mass, IsEmpty());
  EXPECT_THAT(finder.fwhm, IsEmpty());
  EXPECT_THAT(finder.height, IsEmpty());
}

}  // namespace
}  // namespace ZELM::QTX
