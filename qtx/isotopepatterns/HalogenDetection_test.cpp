/*
 * Checks the halogen search at two levels: TestPatterns on bare intensities at unit steps, and
 * AnalyzeLineSpectrum on whole peak lists. ExpectHalogens runs a line list through a default
 * detection and compares the hit with the formula. The formulas come from GetFormulas itself, so
 * the list test follows the table of combinations.
 */
#include "qtx/isotopepatterns/HalogenDetection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

TEST(HalogenDetection, ClassifiesIntensitiesAtUnitSteps) {
  // At m/z 300 carbon-13 is reckoned for 25 atoms, which takes 0.48 off the 97 of the first case.
  // In {10, 1, 60, 6} M+2 stays near 6 times M, above the limit of 5.5: hence "X" and both flags,
  // but no pattern fits and two positions remain. Br4Cl would explain 12 positions, but 11 are
  // given.
  const struct {
    std::vector<double> intensities;
    std::string assignment;
    bool bromine, chlorine;
    unsigned int positions;
  } cases[] = {{{100, 10, 97, 9.7}, "Br", true, false, 4},
               {{100, 15, 33, 5}, "Cl", false, true, 4},
               {{100, 10, 5, 0.5}, "", false, false, 2},
               {{10, 1, 60, 6}, "X", true, true, 2},
               {{50, 0, 216, 0, 330, 0, 262, 0, 103, 0, 14}, "Br4Cl", true, true, 11},
               {{}, "", false, false, 0}};
  // Copies each case, since TestPatterns overwrites the intensities with its model.
  for (auto [intensities, assignment, bromine, chlorine, positions] : cases) {
    unsigned int foundPositions;
    std::string found;
    bool mightHaveBr, mightHaveCl;
    CHalogenDetection().TestPatterns(300.0, intensities, foundPositions, found, mightHaveBr,
                                     mightHaveCl);
    EXPECT_EQ(std::tie(found, mightHaveBr, mightHaveCl, foundPositions),
              std::tie(assignment, bromine, chlorine, positions));
    EXPECT_EQ(intensities.size(), 14u);
  }
}

TEST(HalogenDetection, ItsModelsAreTheProductsOfTheAbundances) {
  const std::vector<double> br2Cl = {
      0.194714898858, 0, 0.441060553426, 0, 0.305334196574, 0, 0.058890351142, 0, 0, 0, 0, 0, 0, 0};
  // With nothing at M+1 no carbon-13 is taken off or added, and the heights sum to 1, so the input
  // must come back. Its first is 0.5069 * 0.5069 * 0.7578.
  std::vector<double> model = br2Cl;
  unsigned int positions;
  std::string assignment;
  bool bromine, chlorine;
  CHalogenDetection().TestPatterns(300.0, model, positions, assignment, bromine, chlorine);
  EXPECT_EQ(assignment, "Br2Cl");
  EXPECT_THAT(model, testing::Pointwise(testing::DoubleNear(1e-12), br2Cl));
}

// One pattern from the first line on, or none without halogens.
void ExpectHalogens(const std::string& halogens, const internal::LineList& lines) {
  CPeakFinderResult peaks;
  for (std::size_t k = lines.size(); k-- > 0;) {
    tagPeakFinderResult& peak = peaks.GetResultRef().emplace_back();
    peak.Set_Mass(lines.masses[k]);
    peak.Set_Intensity(lines.intensities[k]);
  }
  std::vector<CHalogenHits> hits;
  ASSERT_EQ(CHalogenDetection().AnalyzeLineSpectrum(peaks, hits, 0), CQTXError::QTX_OK);
  ASSERT_EQ(hits.size(), halogens.empty() ? 0u : 1u) << halogens;
  if (hits.empty()) return;
  std::string assignment;
  std::vector<double> masses;
  hits[0].Get_Assignment(assignment);
  hits[0].Get_Masses(masses);
  EXPECT_EQ(assignment, halogens);
  // An exact match, as the mass is passed on unchanged; the lines must start with the monoisotopic
  // peak.
  EXPECT_EQ(masses[0], lines.masses[0]);
}

TEST(HalogenDetection, NamesTheHalogensOfCompoundsInAListOfAnyOrder) {
  std::vector<std::string> formulas;
  CHalogenDetection().GetFormulas(formulas);
  ASSERT_EQ(formulas.size(), 21u);
  formulas.push_back("Cl6");
  for (const std::string& halogens : formulas) {
    const internal::LineList lines = internal::PatternOf("C18H12" + halogens, 1);
    internal::LineList crowded = lines;  // by side lobes, and by another ion below M+2
    for (std::size_t k = 0; k < lines.size(); ++k) {
      for (const double offset : {-0.004, 0.004})
        crowded.Add(lines.masses[k] + offset, 0.01 * lines.intensities[k]);
    }
    // The default tolerance of 0.06 admits two steps from 1.934 on, so this line is a candidate
    // and must lose to the true M+2, which is nearer to 1.9975.
    crowded.Add(lines.masses[0] + 1.96, 0.3 * lines.intensities[0]);
    const std::string expected = halogens == "Cl6" ? "X" : halogens;
    ExpectHalogens(expected, lines);
    ExpectHalogens(expected, crowded);
  }
}

TEST(HalogenDetection, HeedsThresholdsAndRefusesShortColumns) {
  CSumPeakFinderResult peaks;
  peaks.m_dMass = {100.0, 300.0, 301.0, 302.0, 303.0};
  peaks.m_dIntensity = {1.0, 100.0, 10.0, 97.0, 9.7};
  // The strongest peak thus has a ratio of 100, between the two thresholds.
  peaks.m_dSNRatio = peaks.m_dIntensity;
  CHalogenDetection detection;
  std::vector<CHalogenHits> hits;
  for (const double threshold : {99.0, 101.0}) {
    CPatternDetectionParameter parameter;
    parameter.Set_SNThreshold(threshold);
    parameter.Set_MZTolerancePPM(4.0);
    detection.SetParameter(parameter);
    detection.AnalyzeLineSpectrum(peaks, hits, 0);
    EXPECT_EQ(hits.size(), threshold < 100.0 ? 1u : 0u);
  }
  // Shortened, not cleared: an empty column would count as a list without ratios.
  peaks.m_dSNRatio.resize(2);
  EXPECT_EQ(detection.AnalyzeLineSpectrum(peaks, hits, 0),
            CQTXError::HALOGENDETECTION_INVALIDINDICES);
}

}  // namespace
}  // namespace ZELM::QTX
