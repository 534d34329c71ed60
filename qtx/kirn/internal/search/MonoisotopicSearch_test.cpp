/*
 * These tests pin down how the start and the charge of an isotope pattern are found. The first
 * feeds hand-made evidence to the choice between charge 1 and a higher charge, and the second lets
 * peaks of one compound vote for its charge. The third builds a small spectrum whose true start is
 * known, and lets correlation and deconvolution look for it from wrong starting points.
 */
#include "qtx/kirn/internal/search/MonoisotopicSearch.h"

#include <gtest/gtest.h>

#include "qtx/kirn/internal/search/ChargeGuess.h"
#include "qtx/kirn/internal/search/PatternPlacement.h"
#include "qtx/testing/PatternToFit.h"

namespace ZELM::QTX::internal {
namespace {

TEST(MonoisotopicSearch, HeightsAndSpacingDecideOnAHigherCharge) {
  // The values follow the field order of SpacingEvidence, and shares left out stay at 1. The last
  // three rows differ in the shares alone: one share of 0.4, whichever of the two, is enough to
  // confirm the charge, while 0.9 for both is not.
  const std::pair<SpacingEvidence, bool> cases[] = {
      {{1.0, 0.5, true, 0.15}, true},        // the heights speak for it
      {{1.0, 0.5, false, 0.15}, false},      // the spacing is poor
      {{0.5, 1.0, true, 0.01}, false},       // the heights speak against it
      {{0.55, 1.0, true, 0.08, 0.9}, true},  // but mean less under another pattern
      {{0.1, 1.0, true, 0.04, 0.9}, true},   // and yield to a very good spacing
      {{0.1, 1.0, true, 0.08, 0.4}, true},      {{0.1, 1.0, true, 0.08, 0.9, 0.9}, false},
      {{0.1, 1.0, true, 0.08, 0.9, 0.4}, true},
  };
  for (int i = 0; const auto& [evidence, confirms] : cases)
    EXPECT_EQ(evidence.ConfirmsCharge(), confirms) << i++;
}

TEST(MonoisotopicSearch, OtherChargeStatesVoteForACharge) {
  const auto peak = [](double mass, double intensity) {
    return tagKirnPeak{0.0, mass, 0.1, intensity};
  };
  // With a proton taken as 1, a mass of 600 shows at 601, at 600 / 2 + 1 = 301 and at 600 / 3 + 1
  // = 201, so these three peaks are charge states of one compound.
  const KirnPeakList peaks(
      {peak(601, 9), peak(301, 5), peak(300.5, 1), peak(301.5, 1), peak(201, 2)});
  EXPECT_EQ(GlobalChargeGuessTOF(peaks, {601.0, 3, 1.0, 2000.0}).scores,
            (std::vector{3.0, 0.0, 0.0}));
  EXPECT_EQ(GlobalChargeGuess(peaks, {601.0, 2, 1.0, 2000.0}).scores, (std::vector{17.0, 0.0}));
  const ChargeGuess guess = GlobalChargeGuessTOF(peaks, {201.0, 4, 1.0, 2000.0});
  EXPECT_EQ(guess.charge, 3);
  // The singly charged partner of the peak at 201 is the one at 601, whose intensity is 9.
  EXPECT_EQ(guess.highestWithSinglyCharged, 9);
}

TEST(MonoisotopicSearch, CorrelationAndDeconvolutionFindTheStartOfAPattern) {
  const std::vector<double> heights = {0.6, 1.0, 0.8, 0.3};
  PatternToFit problem(heights, 100.0);
  CKirnInputData& data = problem.data;
  std::vector<tagKirnPeak> peaks;
  for (int k = 0; k < 4; ++k) peaks.push_back({500.0 + 50 * k, 1000.0 + k, 0.12, heights[k]});
  data.workingPeaks = data.peaks = KirnPeakList(peaks);
  problem.DrawNoise(1.0);
  data.m_intensitiesData = data.m_intensitiesResidual;

  // The true start is point 500, so 550 is one isotope too late.
  IsotopeSeries series{.point = 550, .patterns = {problem.pattern}};
  tagKirnPattern& pattern = series.patterns[0];
  AlignTheoryToMonoPeak(pattern, data.peaks, 1);
  EXPECT_NEAR(CrossCorrelationShift(pattern, data.peaks, 1, 0.12), -1.0, 1e-9);

  CKirnFFTMethods deconvolution;
  EXPECT_EQ(deconvolution.RefineMonoisotopicIndex(data, series), 550);
  const auto refined = deconvolution.RefineMonoisotopicIndexChargeOne(data, series, 1.1);
  EXPECT_NEAR(refined.value_or(0), 500, 1);
  series.point = 450;
  EXPECT_NEAR(deconvolution.RefineMonoisotopicIndex(data, series).value_or(0), 500, 1);

  // Equal masses leave no isotope spacing to step by, so the answer is exactly 0.
  pattern.massesTheory = {1000.0, 1000.0};
  EXPECT_EQ(CrossCorrelationShift(pattern, data.peaks, 1, 0.12), 0.0);
  problem.calibrator.SetIndexLimits(0, 10);
  series.point = 10;
  EXPECT_FALSE(deconvolution.RefineMonoisotopicIndex(data, series));
}

}  // namespace
}  // namespace ZELM::QTX::internal
