/*
 * Checks the peak search on simulated chromatograms of 150 spectra whose peaks are known
 * beforehand. The tests cover where pairs of peaks are cut, what stands in when no trace can be
 * built, how a filter affects the height, and what a collection holds after a stop and after a
 * full pass. The fixture sets up the finder and plays the host itself, recording the progress and
 * asking for a stop.
 */
#include "qtx/chromatography/LocalEICPeaks.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>

#include "qtx/chromatography/internal/TracePeakPicker.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Peak = tagChromPeakFinderResult;

const std::vector<double> kTimes = SimulatedTrace(150, {}, {}, 0.0).times;

// A trace with the given peaks on a level of 10. The mass rises by 1e-5 with each spectrum, so
// parts cut from different stretches have different mean masses.
boost::shared_ptr<CLocalEIC> Chromatogram(double mass, const std::vector<ElutionProfile>& peaks) {
  auto chromatogram = boost::make_shared<CLocalEIC>();
  const SimulatedTrace trace(150, peaks, {10.0}, 0.0);
  for (unsigned int k = 0; k < 150; ++k)
    chromatogram->Add_Point(mass + 1e-5 * k, trace.intensities[k], 1, k);
  return chromatogram;
}

class LocalEICPeaks : public testing::Test, public IRequest, public IProgressEvent {
 protected:
  LocalEICPeaks() { EXPECT_EQ(SetupLocalEICFinder(2.0, parameter, finder), CQTXError::QTX_OK); }

  // Progress is reported before the question whether to go on, so there is at least one report by
  // then and a stopAt of 0 lets the run finish.
  bool ContinueCalculation() override { return reports.size() != stopAt; }
  void Set_ProgressValue(double value) override { reports.push_back(value); }

  CChromPeakFinderParameter parameter;
  CChromPeakFinder finder{CChromPeakFinder::CHROM_FINDER_V2};
  std::vector<boost::shared_ptr<CLocalEIC>> parts;
  std::vector<double> reports;
  std::size_t stopAt = 0;
};

TEST_F(LocalEICPeaks, PairsAreCutWhereTheValleyIsBelowHalfTheFirstPeak) {
  for (const double sigma : {2.5, 4.0}) {
    for (const double distance : {3.0, 3.5, 4.0, 5.0, 7.0, 14.0}) {
      for (const double height : {500.0, 1000.0, 1500.0}) {
        SCOPED_TRACE(testing::Message() << sigma << " " << distance << " " << height);
        const auto first = ElutionProfile::OfHeight(40, sigma, 1000);
        const auto second = ElutionProfile::OfHeight(40 + distance * sigma, sigma, height);
        const auto whole = Chromatogram(500, {first, second});
        ASSERT_TRUE(EvaluateChromPeaks(*whole, finder, parameter, nullptr, kTimes, parts, 5));
        if (whole->Has_Peak()) continue;  // the second is a shoulder without a top

        // The valley is the lowest point after the first apex at 40 and before the second centre,
        // measured above the level of 10. If y[40] is 1010, the limit is 500 above the level: a
        // valley 400 above it gives two parts, one 600 above it a single part with the merged
        // peaks.
        const std::vector<double>& y = whole->Get_Intensities();
        const double valley = *std::min_element(&y[41], &y[std::lround(second.centre)]);
        EXPECT_EQ(parts.size(), valley - 10.0 < 0.5 * (y[40] - 10.0) ? 2u : 1u);
        double area = 0.0;
        std::vector<unsigned int> spectra;
        for (const auto& part : parts) {
          EXPECT_TRUE(part->Has_Peak());
          area += part->Get_ChromPeakFinderResult().Get_Area();
          std::ranges::copy(part->Get_SpectrumIndices(), std::back_inserter(spectra));
        }
        // Joined in order, the parts must give back each spectrum once, so a cut neither loses nor
        // doubles a point.
        EXPECT_EQ(spectra, whole->Get_SpectrumIndices());
        EXPECT_NEAR(area, first.area + second.area, 0.01 * area);
        EXPECT_FALSE(whole->Is_Evaluated());
      }
    }
  }
}

// The first peak runs from 30 to 50. On the level trace there is no valley, so the gap alone
// decides: 10 keeps the peaks together, 10.5 cuts. The deep trace has its valley near 50 and is
// still cut at an overlap of 0.4, but no longer at 0.6.
TEST(SplitAtValleys, AWideGapCutsAndAnOverlapNever) {
  const auto split = [](const CLocalEIC& trace, double endOfFirst, double startOfSecond) {
    std::vector<Peak> peaks(2);
    peaks[0].Set_RetTimeStart(30.0);
    peaks[0].Set_RetTimeEnd(endOfFirst);
    peaks[1].Set_RetTimeStart(startOfSecond);
    std::vector<TracePart> parts;
    SplitAtValleys(trace, kTimes, peaks, parts);
    return parts.size();
  };
  const auto level = Chromatogram(500, {}), deep = Chromatogram(500, {{40, 2, 1e3}, {60, 2, 1e3}});
  EXPECT_EQ(split(*level, 50.0, 60.0), 1u);
  EXPECT_EQ(split(*level, 50.0, 60.5), 2u);
  EXPECT_EQ(split(*deep, 50.0, 49.6), 2u);
  EXPECT_EQ(split(*deep, 50.0, 49.4), 1u);
}

TEST_F(LocalEICPeaks, WithoutATraceTheApexStandsIn) {
  const auto chromatogram = Chromatogram(500, {{70, 4, 1e4}});
  // The calls share one chromatogram, so a peak found by an earlier call must be gone when a later
  // one finds no trace.
  const auto evaluate = [&](const std::vector<double>& times, unsigned int minPoints) {
    EXPECT_TRUE(
        EvaluateChromPeaks(*chromatogram, finder, parameter, nullptr, times, parts, minPoints));
    EXPECT_TRUE(chromatogram->Is_Evaluated());
    return chromatogram->Has_Peak();
  };
  // The trace has exactly 150 points, so 150 is the largest minimum that it meets.
  EXPECT_TRUE(evaluate(kTimes, 150));
  EXPECT_FALSE(evaluate(kTimes, 151));
  EXPECT_FALSE(evaluate({}, 0));
  // Three times are too few for spectrum indices up to 149.
  EXPECT_FALSE(evaluate({0, 1, 2}, 0));
  // With equal times the test leaves open whether a peak is found; the call must only succeed and
  // leave a description.
  evaluate(std::vector(150, 1.0), 0);
  EXPECT_FALSE(EvaluateChromPeaks(*chromatogram, finder, parameter, nullptr,
                                  std::vector<double>(150, NAN), parts, 0));
  // Spectrum 3 after spectrum 149 breaks the rising order, so the points no longer form a regular
  // trace.
  chromatogram->Add_Point(500, 1, 1, 3);
  EXPECT_FALSE(evaluate(kTimes, 0));
}

TEST_F(LocalEICPeaks, AFilterSmoothesForTheFinderUnlessItFails) {
  CSquareParameter square;
  CSavitskyGolayParameter tooWide;
  square.Set_SmoothingWidth(6);
  tooWide.Set_SmoothingWidth(1000);
  EXPECT_EQ(CreateFilter(nullptr, CFilterBase::SQUARE_SMOOTHING), nullptr);
  EXPECT_EQ(CreateFilter(&tooWide, CFilterBase::SQUARE_SMOOTHING), nullptr);
  const auto heightWith = [&](CFilterBase* filter) {
    // CreateFilter hands over ownership, so the filter is freed here after use; null is fine for
    // the run without a filter.
    const std::unique_ptr<CFilterBase> owned(filter);
    const auto chromatogram = Chromatogram(500, {ElutionProfile::OfHeight(70, 4, 1000)});
    EvaluateChromPeaks(*chromatogram, finder, parameter, filter, kTimes, parts, 5);
    return chromatogram->Get_ChromPeakFinderResult().Get_Intensity();
  };
  EXPECT_LT(heightWith(CreateFilter(&square, CFilterBase::SQUARE_SMOOTHING)), 900.0);
  // Whether the filter is refused when created or fails on the 150 points, the height must be
  // exactly that without a filter.
  EXPECT_EQ(heightWith(CreateFilter(&tooWide, CFilterBase::SAVITSKY_GOLAY_SMOOTHING)),
            heightWith(nullptr));
}

TEST_F(LocalEICPeaks, ACollectionEndsWithOneRecordAnEntry) {
  // One entry of each kind: two peaks to cut, a single point at spectrum 7, no points, and a null
  // pointer.
  std::multimap<double, boost::shared_ptr<CLocalEIC>> all{
      {300, Chromatogram(300, {{40, 3, 1e4}, {100, 3, 1e4}})},
      {400, boost::make_shared<CLocalEIC>(400, 5, 1, 7)},
      {500, boost::make_shared<CLocalEIC>()},
      {600, nullptr}};
  const auto evaluate = [&] {
    reports.clear();
    return EvaluateLocalEICs(all, kTimes, nullptr, finder, parameter, 5, 0.5, 0.5, this, this);
  };
  // The stop comes after the third report, when the first entry has already been cut; its parts
  // are dropped with the call, and the next call cuts it again.
  stopAt = 3;
  EXPECT_EQ(evaluate(), CQTXError::QTX_USER_ABORT);
  EXPECT_EQ(all.size(), 4u);
  stopAt = 0;
  EXPECT_EQ(evaluate(), CQTXError::QTX_OK);
  EXPECT_THAT(reports, testing::ElementsAre(0.625, 0.75, 0.875, 1.0));

  std::vector<long> times;
  for (const auto& [mass, chromatogram] : all) {
    EXPECT_EQ(mass, chromatogram->Get_Mass());
    times.push_back(std::lround(chromatogram->Get_ChromPeakFinderResult().Get_RetTime()));
  }
  // The two parts near mass 300 come first, in the order of their rising masses, then the single
  // point; the empty and the null entry are gone.
  EXPECT_THAT(times, testing::ElementsAre(40, 100, 7));
}

}  // namespace
}  // namespace ZELM::QTX
