/*
 * Checks CIsoDist against reference patterns from IsoSpec and against values worked out by hand.
 * The reference helpers turn single isotopologues into lines scaled to the strongest, so that both
 * sides can be cut at the same relative threshold and compared point by point. The IsoDist tests
 * take the two grid modes through fractional and negative counts, charges, unusual isotope records
 * and failures. The FineStructure tests cover the separate isotopologues, their merging, and the
 * fall back to the exact mode. A CIsoDist keeps only a pointer to its composition, so each test
 * keeps that alive, and some change it between calculations.
 */
#include "qtx/isotopes/internal/IsoDist.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>
#include <map>

#include "qtx/testing/IsoSpec.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

constexpr const char* kInsulin = "C257H383N65O77S6";

// IsoSpec's isotopologues, summed by nominal mass and scaled to the strongest.
LineList ReferenceByNominalMass(const AC& composition) {
  // By nominal mass, the sum of probability times mass and the sum of probability. Their quotient
  // is the mean mass at which the exact mode puts its line, and the map's order makes the lines
  // ascend.
  std::map<int, std::pair<double, double>> bins;
  ForEachIsotopologue(composition, 1e-10, [&](double mass, int nominalMass, double probability) {
    bins[nominalMass].first += probability * mass;
    bins[nominalMass].second += probability;
  });
  LineList lines;
  for (const auto& [nominalMass, sums] : bins) lines.Add(sums.first / sums.second, sums.second);
  lines.ScaleToStrongest();
  return lines;
}

// The comparison is strict, as in CalculateOnGrid, so a line that equals the threshold drops out
// on both sides.
LineList Above(double threshold, const LineList& lines) {
  LineList strong;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (lines.intensities[i] > threshold) strong.Add(lines.masses[i], lines.intensities[i]);
  }
  return strong;
}

// Divides by the total intensity, so the scale of the lines does not matter, but there must be at
// least one.
double MeanMass(const LineList& lines) {
  return std::inner_product(lines.masses.begin(), lines.masses.end(), lines.intensities.begin(),
                            0.0) /
         std::reduce(lines.intensities.begin(), lines.intensities.end());
}

TEST(IsoDist, BothModesAgreeWithIsoSpecAtEveryNominalMass) {
  for (const char* formula : {"C", "C50H71N13O12S", kInsulin, "Ct60H95Nt16O18", "C12H10Se2", "Sn5",
                              "C6Br3Cl3", "C{13,50}20D4^18O2"}) {
    SCOPED_TRACE(formula);
    const AC composition = CompositionOf(formula);
    const LineList expected = Above(0.002, ReferenceByNominalMass(composition));
    CIsoDist distribution(&composition, 0);
    ASSERT_EQ(distribution.Calculate(0.002), CQTXError::QTX_OK);
    EXPECT_THAT(distribution.Lines().masses, Pointwise(DoubleNear(1e-6), expected.masses));
    EXPECT_THAT(distribution.Lines().intensities,
                Pointwise(DoubleNear(1e-7), expected.intensities));
    EXPECT_EQ(distribution.GetIndexOfLargestPeak(), expected.IndexOfLargest());

    ASSERT_EQ(distribution.CalculateNominal(0.002), CQTXError::QTX_OK);
    // The intensities come from the same transforms in both modes and keep their tolerance. The
    // masses are evenly spaced here and match the true pattern only in mean and variance, hence
    // 0.012 Da instead of 1e-6.
    EXPECT_THAT(distribution.Lines().masses, Pointwise(DoubleNear(0.012), expected.masses));
    EXPECT_THAT(distribution.Lines().intensities,
                Pointwise(DoubleNear(1e-7), expected.intensities));
  }
}

// Power has two ways for a fraction, and both must give the count times the mean of one atom.
// S0.417 is a true fractional power, as the lightest isotope prevails. Se0.3 has a rare lightest
// isotope, so 0.7 of no atom is mixed with 0.3 of one.
TEST(IsoDist, TheMeanOfAFractionalCompositionIsItsAverageWeight) {
  for (const char* formula : {"C49.384H77.583N13.577O14.773S0.417", "Ct24.7H38.8Nt6.8O7.4Se0.3"}) {
    const AC composition = CompositionOf(formula);
    const double average = CSumFormulaProperties().AveMolecularWeight(composition);
    CIsoDist distribution(&composition, 0);
    // The cut must be this low, since any tail left out would shift the mean. The nominal mode
    // below raises its 0.0 to 0.001 and loses more of the tail, so it is held to 0.01 only.
    distribution.Calculate(1e-11);
    EXPECT_NEAR(MeanMass(distribution.Lines()), average, 1e-6) << formula;
    distribution.CalculateNominal(0.0);
    EXPECT_NEAR(MeanMass(distribution.Lines()), average, 0.01) << formula;
  }
}

TEST(IsoDist, ChargesMoveElectronsOnly) {
  EXPECT_NEAR(PatternOf("C", 1).masses[0], 12.0 - 0.000548579911, 1e-12);
  // Two electrons are added and the sum is divided by two, which leaves half the 13C mass plus one
  // electron mass.
  EXPECT_NEAR(PatternOf("C", -2).masses[1], 13.0033548378 / 2 + 0.000548579911, 1e-12);
}

// At the threshold 0 even bins of mere rounding noise are kept. Their mean defect means nothing,
// so below a probability of 1e-12 the evenly spaced mass is used, and the change from one to the
// other must not break the order.
TEST(IsoDist, LinesAscendDownToTheRoundingOfTheTransforms) {
  for (const char* formula : {kInsulin, "C20000H31000N5500O6000S170", "Ct600", "P4"}) {
    EXPECT_TRUE(std::ranges::is_sorted(PatternOf(formula, 0, 0.0).masses)) << formula;
  }
  // The strongest line has the intensity 1 and must exceed the threshold, so nothing is left.
  EXPECT_TRUE(PatternOf("C", 0, 1.0).empty());
}

// The heavy isotope is inserted first, so offsets must count from the lightest, not from the
// first. Of 100 atoms, one heavy one gives 99 + 500 = 599 at about 0.01, and two give 1098 at
// about 5e-5. Three come to about 1.6e-7, below the threshold.
TEST(IsoDist, IsotopesMayComeInAnyOrderAndFarApart) {
  const auto wide = boost::make_shared<CAtoms>("X");
  wide->InsertMass(500.0, 1e-4, 1);
  wide->InsertMass(1.0, 1.0 - 1e-4, 1);
  const AC composition = {{wide, 100.0}};
  CIsoDist distribution(&composition, 0);
  const auto expected = Pointwise(DoubleNear(1e-6), {100.0, 599.0, 1098.0});
  ASSERT_EQ(distribution.Calculate(1e-5), CQTXError::QTX_OK);
  EXPECT_THAT(distribution.Lines().masses, expected);
  distribution.CalculateFineStructure(1e-5, 100.0);
  EXPECT_THAT(distribution.Lines().masses, expected);
}

// The spectrum to the power 60 times that to the power -10 is the one of 50 atoms. Carbon has two
// isotopes, so its lines really are evenly spaced and can agree to 1e-9.
TEST(IsoDist, NominalModeSubtractsNegativeCounts) {
  AC composition = CompositionOf("C60");
  composition.emplace_back(composition[0].first, -10.0);
  CIsoDist distribution(&composition, 0);
  distribution.CalculateNominal(0.001);
  EXPECT_THAT(distribution.Lines().masses, Pointwise(DoubleNear(1e-9), PatternOf("C50", 0).masses));
}

// The negative entry is kept out of the convolution but counts in the monoisotopic mass:
// 180.063388 - 1.007825 + 0.000549 for the electron gives 179.056112.
TEST(IsoDist, ExactModeTakesOffTheMassOfNegativeCounts) {
  AC composition = CompositionOf("C6H12O6");
  composition.emplace_back(composition[1].first, -1.0);
  CIsoDist distribution(&composition, -1);
  distribution.Calculate(0.001);
  EXPECT_NEAR(distribution.Lines().masses.at(0), 179.056112, 1e-6);
}

// Both records have the ratio 2e-5 between their usable isotopes, so one heavy atom in 1000 gives
// 0.02. The mean offset is 2 and the variance about 200, which asks for 284 bins and gets 512.
TEST(IsoDist, TheGridHoldsRecordsWithNegativeOrUnscaledAbundances) {
  for (const auto& isotopes : std::vector<std::vector<CAtoms::Isotope>>{
           {{10.0, 1.0}, {110.0, 2e-5}, {210.0, -1e-5}}, {{10.0, 1e-9}, {110.0, 2e-14}}}) {
    const AC composition = {{boost::make_shared<CAtoms>("X", 0, isotopes, 1), 1000.0}};
    CIsoDist distribution(&composition, 0);
    ASSERT_EQ(distribution.Calculate(0.001), CQTXError::QTX_OK);
    EXPECT_THAT(distribution.Lines().masses, Pointwise(DoubleNear(1e-6), {10000.0, 10100.0}));
    EXPECT_NEAR(distribution.Lines().intensities.at(1), 0.02, 1e-9);
  }
}

TEST(IsoDist, AFailureKeepsTheLines) {
  AC composition;
  CIsoDist distribution(&composition, 0);
  EXPECT_EQ(distribution.Calculate(0.01), CQTXError::QTX_OK);
  EXPECT_TRUE(distribution.Lines().empty());
  // Unlike the exact mode, this one gives a line at mass 0 for no atoms. The failures below must
  // leave just that line in place.
  EXPECT_EQ(distribution.CalculateNominal(0.01), CQTXError::QTX_OK);
  const auto carbon = CompositionOf("C")[0].first;
  for (const auto& [entry, code] :
       std::vector<std::pair<AC::value_type, int>>{{{nullptr, 1.0}, CQTXError::UNKNOWN},
                                                   {{carbon, NAN}, CQTXError::FFT_ARRAYSIZE},
                                                   {{carbon, 1e9}, CQTXError::FFT_ARRAYSIZE}}) {
    // The distribution sees the new entry through its pointer. For NAN and 1e9 the fine structure
    // hands over to Calculate, whose code it returns.
    composition = {entry};
    EXPECT_EQ(distribution.Calculate(0.01), code);
    EXPECT_EQ(distribution.CalculateNominal(0.01), code);
    EXPECT_EQ(distribution.CalculateFineStructure(0.01, 100.0), code);
    EXPECT_THAT(distribution.Lines().masses, ElementsAre(0.0));
  }
}

LineList FineStructure(const std::string& formula, double threshold, double resolution) {
  const AC composition = CompositionOf(formula);
  CIsoDist distribution(&composition, 0);
  EXPECT_EQ(distribution.CalculateFineStructure(threshold, resolution), CQTXError::QTX_OK);
  return distribution.Lines();
}

TEST(FineStructure, AgreesWithIsoSpecLineByLine) {
  for (const auto& [formula, threshold] :
       std::vector<std::pair<std::string, double>>{{"C2", 0.0},
                                                   {"C5H11NO2Se", 0.0},
                                                   {"Sn3", 0.0},
                                                   {"Ct6H12Ot6", 0.0},
                                                   {"C50H71N13O12S", 1e-9},
                                                   {kInsulin, 1e-6}}) {
    SCOPED_TRACE(formula);
    std::map<double, double> sorted;
    ForEachIsotopologue(CompositionOf(formula), 0.005,
                        [&](double mass, int, double probability) { sorted[mass] = probability; });
    LineList expected;
    for (const auto& [mass, probability] : sorted) expected.Add(mass, probability);
    expected.ScaleToStrongest();
    // The resolution 1e8 merges only lines within 1e-8 Da, so the isotopologues stay apart.
    const LineList lines = Above(0.005, FineStructure(formula, threshold, 1e8));
    EXPECT_THAT(lines.masses, Pointwise(DoubleNear(1e-9), expected.masses));
    // What is pruned goes to the other lines of its nominal mass.
    EXPECT_THAT(lines.intensities,
                Pointwise(DoubleNear(1e-12 + 100.0 * threshold), expected.intensities));
  }
}

// The resolution is raised to 4, so lines within 0.25 Da merge, which joins the isotopologues of
// one nominal mass.
TEST(FineStructure, AtLowResolutionIsThePatternOverNominalMasses) {
  const LineList lines = Above(0.01, FineStructure(kInsulin, 1e-6, 1.0));
  const LineList expected = PatternOf(kInsulin, 0, 0.01);
  EXPECT_THAT(lines.masses, Pointwise(DoubleNear(1e-4), expected.masses));
  EXPECT_THAT(lines.intensities, Pointwise(DoubleNear(1e-4), expected.intensities));
}

// For glucose, six carbons give 6 * 0.0107 / 0.9893 = 0.06489 and six oxygens 0.01233 from 18O.
// Two 13C reach only about 0.0018.
TEST(FineStructure, WhatIsTooWeakAloneCountsInItsNominalMass) {
  const LineList lines = FineStructure(kInsulin, 0.01, 4.0),
                 expected = PatternOf(kInsulin, 0, 0.01);
  EXPECT_THAT(lines.masses, Pointwise(DoubleNear(0.02), expected.masses));
  EXPECT_THAT(lines.intensities, Pointwise(DoubleNear(0.02), expected.intensities));
  // The 13C and the 18O of glucose reach the threshold, its 2H and 17O do not.
  EXPECT_THAT(FineStructure("C6H12O6", 0.01, 1000.0).intensities,
              Pointwise(DoubleNear(5e-6), {1.0, 0.06489, 0.01233}));
}

// Each formula meets another limit: more than 1000 atoms, too many lines of one element, too many
// isotopes, and too many lines of the whole molecule.
TEST(FineStructure, LeavesWhatIsTooLargeToTheExactMode) {
  for (const char* formula : {"C1001", "Sn100", "Tc2", kInsulin}) {
    EXPECT_EQ(FineStructure(formula, 0.0, 1000.0).masses, PatternOf(formula, 0, 0.0).masses);
  }
}

// C2.9 is cut to two atoms and H0.5 is left out. The line of two 13C, about 1e-4 of the strongest,
// is erased, so two remain. No line can reach 1.5, yet the result is still QTX_OK.
TEST(FineStructure, CountsWholeAtomsAndReportsItsSteps) {
  testing::internal::CaptureStdout();
  EXPECT_EQ(FineStructure("C2.9H0.5", 0.01, 1000.0).size(), 2u);
  EXPECT_TRUE(FineStructure("C2", 1.5, 1000.0).empty());
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "CalcProperties, Size 2\n"
            "CIsotopeCluster::erase, dMinMass 24.000000 dMaxMass 25.003355\n"
            "CIsotopeCluster::erase, dMax 0.978714 ProbabilityThreshold 0.010000\n"
            "CElementalIsotopomer::erase, Index 2 nEntries 2\n"
            "CalcProperties, Size 0\n");
}

TEST(PeptidePattern, StartsAtTheProtonatedMass) {
  // Here the charge comes from protons, not from electrons as in CIsoDist: (1295.6775 + 2 *
  // 1.00728) / 2 = 648.8460.
  EXPECT_NEAR(PeptidePattern(1295.6775, 2).masses[0], 648.8460, 1e-4);
}

}  // namespace
}  // namespace ZELM::QTX
