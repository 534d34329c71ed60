/*
 * Checks CFormulaScoring against peak lists made from calculated isotope patterns or short
 * hand-written lists, so that expected scores can be worked out on paper. Scoring::Run turns a
 * LineList into peaks, scores singly charged formulas and keeps the outputs in arrays indexed by
 * Score. Its masses and heights are input as well as output: a test that fills them replaces the
 * calculated patterns, and a later Run on the same object starts from what the last one left
 * there. Scored avoids this with a fresh object. Candidates supplies rival formulas for a mass.
 */
#include "qtx/isotopes/FormulaScoring.h"

#include <gmock/gmock.h>

#include "qtx/isotopes/MassAnalyzer.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;

// The values are positions in Scoring::s and Scoring::r, so their order must follow the arguments
// in Run. The two first errors have no rank, which leaves r[7] and r[8] empty.
enum Score {
  kResidual,
  kWeighted,
  kMass,
  kSpacing,
  kCombined,
  kMeanPPM,
  kMeanDa,
  kFirstPPM,
  kFirstDa,
  kSigmaIntensity,
  kSigmaMass,
  kSigma
};

// All outputs, for singly charged ions.
struct Scoring : CFormulaScoring {
  static constexpr double kStrongest = 1e5;  // counts of a peak of intensity 1

  int Run(const LineList& measured, const std::vector<AC>& formulas, bool useAreas = false) {
    peaks.Clear();
    // An ascending list goes in from its heavy end, so the scoring has to sort the peaks before it
    // looks for the nearest one.
    for (std::size_t i = measured.size(); i-- > 0;) {
      tagPeakFinderResult peak;
      peak.Set_Mass(measured.masses[i]);
      peak.Set_Intensity(kStrongest * measured.intensities[i]);
      // Half of this, 0.05 m/z, becomes the tolerance once a test turns the peak width on.
      peak.Set_Width(0.1);
      peaks.push_back_PeakItem(peak);
    }
    return CalculateScores(peaks, formulas, std::vector<int>(formulas.size(), 1), useAreas, s[0],
                           s[1], s[2], s[3], s[4], s[5], s[6], s[7], s[8], found, s[9], s[10],
                           s[11], r[0], r[1], r[2], r[3], r[4], r[5], r[6], r[9], r[10], r[11],
                           masses, heights, assigned);
  }

  CPeakFinderResult peaks;
  Scores s[12];
  Indices r[12];
  Flags found;
  Patterns masses, heights;
  std::vector<Indices> assigned;
};

Scoring Scored(const LineList& measured, const std::vector<AC>& formulas) {
  Scoring scoring;
  // The function returns a value, so an ASSERT, which returns nothing, would not compile here.
  EXPECT_EQ(scoring.Run(measured, formulas), CQTXError::QTX_OK);
  return scoring;
}

// Even-electron ions of organic compounds.
CMassAnalyzerResult Candidates(double mass, double ppm) {
  CMassAnalyzerParameter parameter;
  parameter.Set_Constraints("", "C50H100N10O15S2", 5, {}, SharedTable(),
                            SUMFORMULA::CHEMICAL_FORMULA);
  parameter.Add_Mass(mass);
  parameter.Set_TolerancePPM(ppm);
  parameter.Set_ElectronConfiguration(CMassAnalyzerParameter::EVEN);
  CMassAnalyzer generator(SharedTable());
  CQTXError::ERRORCODES error;
  generator.SetParameter(parameter, error);
  generator.CalculateFormula(error);
  CMassAnalyzerResult result;
  generator.GetResult(result);
  return result;
}

TEST(FormulaScoring, TheTrueFormulaLeadsAllPlausibleOnes) {
  std::mt19937 random;
  std::normal_distribution<double> noise;
  int spectra = 0, leads = 0;
  while (spectra < 60) {
    const unsigned int c = 12 + random() % 20, n = random() % 5, o = 1 + random() % 8,
                       s = random() % 2;
    // A saturated neutral molecule has 2c + n + 2 hydrogens; the ion has one more, and each of the
    // 2 to 9 rings or double bonds takes two. The least is 2 * 12 + 0 + 3 - 2 * 9 = 9, so the
    // unsigned value cannot wrap.
    const unsigned int h = 2 * c + n + 3 - 2 * (2 + random() % 8);
    const std::string formula =
        (std::ostringstream() << 'C' << c << 'H' << h << 'N' << n << 'O' << o << 'S' << s).str();
    LineList measured = PatternOf(formula, 1);
    if (measured.masses[0] < 250.0 || measured.masses[0] > 600.0) continue;
    ++spectra;

    const CMassAnalyzerResult result = Candidates(measured.masses[0], 5.0);
    std::vector<AC> candidates;
    result.Get_FormulaAC(candidates);
    // The checks below read entry 0 of the ranks as that of the true formula.
    ASSERT_EQ(candidates.at(0), CompositionOf(formula));

    const Scoring perfect = Scored(measured, candidates);
    // The mean errors are left out because their ranks go by the signed value: a rival with a
    // negative error would come before the true formula's 0.
    for (const Score score :
         {kResidual, kWeighted, kMass, kSpacing, kCombined, kSigmaIntensity, kSigmaMass, kSigma}) {
      EXPECT_EQ(perfect.r[score][0], 1u) << formula << ' ' << score;
    }
    // The candidates stem from the exact mass, so this noise of 0.5 ppm and 1 % changes the scores
    // but not the list of rivals.
    for (double& mass : measured.masses) mass *= 1.0 + 0.5e-6 * noise(random);
    for (double& intensity : measured.intensities) intensity *= 1.0 + 0.01 * noise(random);
    leads += Scored(measured, candidates).r[kCombined][0] == 1;
  }
  EXPECT_GE(leads, 54);
}

TEST(FormulaScoring, TheShortFormsGiveTheScoresOfTheLongOne) {
  const CMassAnalyzerResult result = Candidates(195.0877, 100.0);
  std::vector<AC> formulas;
  result.Get_FormulaAC(formulas);
  ASSERT_GT(formulas.size(), 3u);
  Scoring all = Scored({{195.0878, 196.0901, 197.092}, {1.0, 0.11, 0.01}}, formulas);

  const std::vector<int> charges(formulas.size(), 1);
  // Generic, so that one body covers both overloads, the list of compositions and the analyzer
  // result. The local patterns start empty and are therefore calculated afresh.
  const auto compare = [&](const auto& candidates) {
    CFormulaScoring::Scores s[6], sigma[3];
    CFormulaScoring::Indices r[6];
    CFormulaScoring::Patterns masses, heights;
    std::vector<CFormulaScoring::Indices> assigned;
    ASSERT_EQ(
        all.CalculateScores(all.peaks, candidates, charges, false, s[0], s[1], s[2], s[3], s[4],
                            s[5], r[0], r[1], r[2], r[3], r[4], r[5], masses, heights, assigned),
        CQTXError::QTX_OK);
    for (int i = 0; i < 6; ++i) {
      EXPECT_EQ(s[i], all.s[i]) << i;
      EXPECT_EQ(r[i], all.r[i]) << i;
    }
    EXPECT_EQ(heights, all.heights);
    EXPECT_EQ(assigned, all.assigned);
    ASSERT_EQ(all.CalculateScores(all.peaks, candidates, charges, sigma[0], sigma[1], sigma[2]),
              CQTXError::QTX_OK);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(sigma[i], all.s[kSigmaIntensity + i]) << i;
  };
  compare(formulas);
  compare(result);
}

TEST(FormulaScoring, MassesAndIntensitiesAreJudgedApart) {
  const std::vector<AC> formula = {CompositionOf("C30H40Cl2N4O6")};
  LineList shifted = PatternOf("C30H40Cl2N4O6", 1), distorted = shifted;
  for (double& mass : shifted.masses) mass -= 0.01;
  const Scoring a = Scored(shifted, formula);
  for (const Score score : {kResidual, kWeighted, kSpacing, kSigmaIntensity}) {
    EXPECT_NEAR(a.s[score][0], 0.0, 1e-10) << score;
  }
  for (const Score score : {kMass, kMeanDa, kFirstDa}) EXPECT_NEAR(a.s[score][0], 0.01, 1e-10);
  // The error is relative to the measured mass: 0.01 / mass * 1e6 = 1e4 / mass. Dividing by the
  // calculated mass would miss the narrow tolerance.
  EXPECT_NEAR(a.s[kFirstPPM][0], 1e4 / shifted.masses[0], 1e-6);
  EXPECT_NEAR(a.heights[0][0], 1e5, 1e-6);

  distorted.intensities[1] *= 1.5;
  const Scoring b = Scored(distorted, formula);
  EXPECT_GT(b.s[kResidual][0], 0.05);
  EXPECT_NEAR(b.s[kSigma][0], distorted.intensities[1] / 3.0 / std::sqrt(b.masses[0].size()),
              1e-12);
  EXPECT_EQ(b.s[kMass][0], 0.0);
  EXPECT_EQ(b.s[kSpacing][0], 0.0);
  // Alone, a formula is its own median.
  EXPECT_NEAR(b.s[kCombined][0], std::erf(0.5), 1e-12);
}

TEST(FormulaScoring, AConstantUnderAllPeaksIsTakenAway) {
  LineList measured = PatternOf("C30H40Cl2N4O6", 1);
  for (double& intensity : measured.intensities) intensity += 0.03;
  EXPECT_NEAR(Scored(measured, {CompositionOf("C30H40Cl2N4O6")}).s[kResidual][0], 0.0, 1e-10);
}

TEST(FormulaScoring, TheRatioOfTwoLinesCounts) {
  Scoring scoring;
  scoring.masses = {{100.0, 101.0}};
  scoring.heights = {{0.95, 0.05}};
  // With two lines a free constant could fit any ratio, so none is allowed for. The differences
  // are 0.05 and -0.05.
  scoring.Run({{100.0, 101.0}, {0.9, 0.1}}, {AC()});
  EXPECT_NEAR(scoring.s[kResidual].at(0), std::hypot(0.05, 0.05), 1e-12);
}

TEST(FormulaScoring, PeaksCoalesceAndHaveToLieWithinTheTolerance) {
  Scoring scoring;
  // Refills the patterns before each run because Run overwrites the heights. The sign is turned to
  // measured minus calculated, and INFINITY stands for an unmatched line.
  const auto error = [&](const LineList& measured) {
    scoring.masses = {{1000.0}};
    scoring.heights = {{1.0}};
    scoring.Run(measured, {AC()});
    return scoring.found[0] ? -scoring.s[kFirstDa][0] : INFINITY;
  };
  // The peak at 999.97 is 0.03 from the nearest one and stays out, though it is the strongest. The
  // other two merge at (3 * 1000.0 + 1 * 1000.01) / 4 = 1000.0025.
  EXPECT_NEAR(error({{999.97, 1000.0, 1000.01}, {9.0, 3.0, 1.0}}), 0.0025, 1e-10);
  EXPECT_THAT(scoring.assigned, ElementsAre(ElementsAre(1u)));
  EXPECT_NEAR(error({{1000.19}, {1.0}}), 0.19, 1e-10);
  // 5 ppm of 1000 is only 0.005, so the least tolerance of 0.015 decides: 0.014 matches and 0.016
  // does not.
  scoring.Set_AcceptedMassDeviationPPM(5.0);
  EXPECT_NEAR(error({{1000.014}, {1.0}}), 0.014, 1e-10);
  EXPECT_EQ(error({{1000.016}, {1.0}}), INFINITY);
  scoring.Set_UsePeakWidth(true);
  EXPECT_NEAR(error({{1000.049}, {1.0}}), 0.049, 1e-10);
  EXPECT_EQ(error({{1000.051}, {1.0}}), INFINITY);
  // A peak without height matches nothing, even at the exact mass.
  EXPECT_EQ(error({{1000.0}, {0.0}}), INFINITY);
  // The patterns left by the last call have one entry, which does not fit two formulas.
  EXPECT_EQ(scoring.Run({}, {AC(), AC()}), CQTXError::CFORMULASCORING_ARRAYSIZE);
}

TEST(FormulaScoring, FormulasWithoutAMatchComeLastAndSpoilNothing) {
  LineList measured = PatternOf("C20H30O5", 1);
  // The distortion keeps the residual of the only matching formula above 0. Its combined score
  // shows that the two unmatched formulas stay out of the medians.
  measured.intensities[1] *= 1.1;
  const std::vector<AC> formulas = {AC(), CompositionOf("C60"), CompositionOf("C20H30O5")};
  Scoring scoring = Scored(measured, formulas);
  EXPECT_THAT(scoring.s[kCombined], ElementsAre(1.0, 1.0, DoubleNear(std::erf(0.5), 1e-12)));
  for (const Score score : {kResidual, kMass, kSpacing, kMeanPPM, kSigmaIntensity, kSigmaMass}) {
    EXPECT_THAT(scoring.r[score], ElementsAre(2u, 3u, 1u)) << score;
  }
  CFormulaScoring::Flags selection(3, 1);
  auto& s = scoring.s;
  auto& r = scoring.r;
  scoring.Select_BestFormulas(selection, CFormulaScoring::MASS_DEVIATION, 1, formulas, s[0], s[1],
                              s[2], s[3], s[4], s[5], r[0], r[1], r[2], r[3], r[4], r[5]);
  EXPECT_THAT(selection, ElementsAre(0, 0, 1));
  // No peak matched C60, so there is no measured scale and its strongest line stays at 1.
  EXPECT_EQ(scoring.heights[1][0], 1.0);
  for (const LineList& peaks : {LineList(), LineList{{5000.0}, {1.0}}, measured}) {
    ASSERT_EQ(scoring.Run(peaks, formulas, true), CQTXError::QTX_OK);  // the peaks have no areas
    EXPECT_THAT(scoring.s[kSigmaIntensity], Each(-1.0));
  }
  EXPECT_EQ(Scoring().Run(measured, {}), CQTXError::QTX_OK);
}

TEST(FormulaScoring, AMissingPeakCountsOneOrLittleInAnyUnit) {
  for (const auto& [strongest, residual] :
       {std::pair(1e4, 0.005965), std::pair(1e3, 0.005411), std::pair(1.0, 0.005411)}) {
    // Run multiplies by kStrongest, so the strongest peak ends up with exactly this many counts:
    // 1e4 / 1e5 * 1e5 = 1e4.
    const double unit = strongest / Scoring::kStrongest;
    const Scoring scoring =
        Scored({{195.0877, 196.0907}, {unit, 0.095 * unit}}, {CompositionOf("C8H11N4O2")});
    EXPECT_NEAR(scoring.s[kResidual][0], residual, 1e-6) << strongest;
  }
}

TEST(FormulaScoring, SelectsTheBestWithTheirTies) {
  const CFormulaScoring scoring;
  const CFormulaScoring::Scores errors = {4.0, -2.0, 1.0, 2.0, -3.0, 0.5}, same(6, 0.0);
  CFormulaScoring::Flags selection;
  // Only the last formula drops out, since 5.0 is not smaller than the limit. Its error of 0.5
  // would otherwise be the best below.
  scoring.Mark_TooLargeMassErrorPPM({0.0, 0.0, 0.0, -4.9, 0.0, 5.0}, 5.0, selection);
  std::vector<CFormulaScoring::Indices> r(6, CFormulaScoring::Indices(6));
  const auto select = [&](std::size_t formulas) {
    return scoring.Select_BestFormulas(selection, CFormulaScoring::MEAN_ERROR_PPM, 2,
                                       std::vector<AC>(formulas), same, same, same, same, same,
                                       errors, r[0], r[1], r[2], r[3], r[4], r[5]);
  };
  EXPECT_EQ(select(5), CQTXError::CFORMULASCORING_ARRAYSIZE);
  ASSERT_EQ(select(6), CQTXError::QTX_OK);
  // By size the best two are 1.0 and 2.0, and -2.0 ties with the latter, so three stay.
  EXPECT_THAT(selection, ElementsAre(0, 1, 1, 1, 0, 0));
  // The selected formulas rank by signed error, -2.0 before 1.0 before 2.0. The others follow in
  // list order, not by value: 4.0 comes before -3.0.
  EXPECT_THAT(r[5], ElementsAre(4u, 1u, 2u, 3u, 5u, 6u));
}

}  // namespace
}  // namespace ZELM::QTX
