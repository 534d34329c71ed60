/*
 * Holds a CStoechiometry to known masses and to relations between its own results. The input is a
 * formula, or a mass to be filled with a building block, and it goes in through the constructor or
 * SetIonData. From there the tests read masses, isotope patterns and profiles drawn from those
 * patterns. The later tests change the element table under an existing object and check that its
 * results and error code follow, while copies and other objects keep theirs.
 */
#include "qtx/chemistry/Stoechiometry.h"

#include <gmock/gmock.h>

#include <numeric>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pointwise;

TEST(Stoechiometry, DescribesAFormula) {
  const CStoechiometry ferrocene("Fe(C5H5)2", -2, 0.001, 1.0, true);
  // Hill order puts carbon and hydrogen first, whereas GetAtomCount below keeps the order of the
  // formula.
  EXPECT_EQ(ferrocene.GetHillSortedString(false), "C 10 H 10 Fe");
  EXPECT_NEAR(ferrocene.GetMonoIsoMass(), 186.013192, 1e-6);
  // The ion is heavier by two electrons, 0.001098 Da, and is not divided by the charge. The
  // pattern is: its first mass is half the lowest ion mass.
  EXPECT_NEAR(ferrocene.GetMonoIsoIonMass(), 186.014290, 1e-6);
  // The lowest mass takes iron-54, the monoisotopic one the more abundant iron-56, hence the gap
  // of about 2 Da.
  EXPECT_NEAR(ferrocene.GetLowestMass(), 184.017865, 1e-6);
  EXPECT_NEAR(ferrocene.GetAveMass(), 186.03, 0.005);
  EXPECT_EQ(ferrocene.GetNomIonMass(), 186.0);
  std::vector<std::string> symbols;
  std::vector<double> values, masses;
  ferrocene.GetAtomCount(symbols, values);
  EXPECT_THAT(symbols, ElementsAre("Fe", "C", "H"));
  EXPECT_THAT(values, ElementsAre(1, 10, 10));
  ferrocene.GetMassFractions(symbols, values);
  EXPECT_NEAR(values[0], 0.3002, 1e-4);
  for (const bool exactMode : {true, false}) {
    ferrocene.GetPattern(masses, values, 1000.0, exactMode);
    EXPECT_NEAR(masses[0], ferrocene.GetLowestIonMass() / 2.0, 1e-9);
  }
}

TEST(Stoechiometry, TheMassesAreThoseOfThePattern) {
  // Covers a fractional count and a carbon that is 99 percent carbon-13: 6 * 12.9933 + 12.095 +
  // 95.996 gives 186.05.
  for (const auto& [formula, averageMass] :
       {std::pair{"CaSO4(H2O)0.5", 145.149}, {"C{13,99}6H12O6", 186.05}}) {
    const CStoechiometry molecule(formula, 0, 1e-7, 1.0, true);
    EXPECT_NEAR(molecule.GetAveMass(), averageMass, 0.01) << formula;
    std::vector<double> masses, intensities;
    molecule.GetPattern(masses, intensities, 1.0, true);
    ASSERT_EQ(molecule.GetErrorCode(), CQTXError::QTX_OK) << formula;
    const double weighted =
        std::inner_product(masses.begin(), masses.end(), intensities.begin(), 0.0);
    // Dividing by the sum makes the mean independent of how the intensities are scaled.
    EXPECT_NEAR(weighted / std::reduce(intensities.begin(), intensities.end()),
                molecule.GetAveMass(), 1e-3)
        << formula;
  }
}

TEST(Stoechiometry, AMassGivesThePatternOfItsFormulaAndTheMassesOfABlock) {
  CStoechiometry peptide(SharedTable());
  for (const int charge : {0, -2}) {
    // The mass is per charge, so 1000 neutral and 500 at charge -2 must lead to the same formula.
    // The monoisotopic mass stays that of one block.
    peptide.SetIonData(charge == 0 ? 1000.0 : 500.0, CBuildingBlock::kAveragine, charge, 0.001, 1.0,
                       true);
    std::vector<double> masses, intensities;
    peptide.GetPattern(masses, intensities, 1.0, true);
    EXPECT_THAT(masses, Pointwise(DoubleNear(1e-9), PatternOf("C45H83N12O13", charge).masses));
    EXPECT_NEAR(peptide.GetMonoIsoMass(), 111.0543, 1e-4);
  }
}

TEST(Stoechiometry, ProfilesHaveTheHeightOrTheAreaAskedFor) {
  const CStoechiometry chlorine("Cl2", 0, 0.001, 1.0, true);
  const double first = chlorine.GetLowestMass();
  std::vector<double> x, y;
  // Half a width of 0.2 away from a peak its height has dropped to one half, from 100 to 50.
  chlorine.GetSimulatedPattern({first, first + 0.1}, y, 0.2, 100.0, false);
  EXPECT_THAT(y, Pointwise(DoubleNear(1e-6), {100.0, 50.0}));
  chlorine.GetSimulatedPattern(x, y, 0.0, 0.0, 0.01, 0.2, 100.0, true);
  // With both limits at 0 the range follows from the pattern, with three widths of 0.2 on either
  // side. The last line lies 3.994 higher, two chlorine-37 for two chlorine-35.
  EXPECT_NEAR(x.front(), first - 0.6, 1e-9);
  EXPECT_NEAR(x.back(), first + 3.994 + 0.6, 0.006);
  // An end below the start is replaced rather than obeyed, here by a point 10 above the start.
  chlorine.GetSimulatedPattern(x, y, 100.0, 90.0, 0.5, 0.2, 100.0, true);
  EXPECT_EQ(x.back(), 110.0);
  for (const double tau : {0.01, 0.0}) {
    chlorine.GetSimulatedPatternEMG(x, y, 0.0, 0.0, 0.002, 0.01, tau, 100.0, true);
    EXPECT_NEAR(x.front(), first - 0.75, 1e-9);
    // The sum times the step approximates the area, which an exponential tail shifts but does not
    // change.
    EXPECT_NEAR(0.002 * std::reduce(y.begin(), y.end()), 100.0, 1e-4);
  }
  for (const auto& [step, fwhm] : {std::pair{0.0, 0.2}, {1e-12, 0.2}, {NAN, 0.2}, {0.01, 0.0}}) {
    // The old content shows that input which allows no profile empties both vectors. A step of
    // 1e-12 would need some 1e12 points.
    x = y = {1.0};
    chlorine.GetSimulatedPattern(x, y, 0.0, 0.0, step, fwhm, 1.0, true);
    EXPECT_TRUE(x.empty() && y.empty());
  }
  CStoechiometry("C", 0, 1.0, 1.0, true).GetSimulatedPattern(x, y, 0.0, 0.0, 0.1, 0.2, 1.0, true);
  EXPECT_THAT(x, IsEmpty());
}

TEST(Stoechiometry, FollowsItsTableAndRecoversFromFailures) {
  CStoechiometry molecule;
  EXPECT_EQ(molecule.GetErrorCode(), CQTXError::STOECHIOMETRY_NOTINIT);
  EXPECT_EQ(molecule.GetAveMass(), -1.0);
  molecule.SetIonData("CZz", 0, 0.01, 1.0, true);
  // A failed formula leaves the caller's masses as they were, so the 7.0 must survive.
  std::vector<double> masses = {7.0}, intensities;
  molecule.GetPattern(masses, intensities, 1.0, true);
  EXPECT_THAT(masses, ElementsAre(7.0));
  EXPECT_EQ(molecule.GetErrorCode(), CQTXError::STOECHIOMETRY_PARSE);
  EXPECT_EQ(molecule.GetMonoIsoMass(), 0.0);

  ASSERT_EQ(molecule.SetValuesForAtom("Zz", {30.0}, {1.0}, 1), CQTXError::QTX_OK);
  // Once Zz is known, the stored formula parses and weighs 12 + 30 = 42. The copy keeps that table
  // when the original goes back to one without Zz.
  const CStoechiometry copy = molecule;
  molecule.SetPerioTab(SharedTable());
  EXPECT_EQ(molecule.GetErrorCode(), CQTXError::STOECHIOMETRY_PARSE);
  EXPECT_EQ(copy.GetMonoIsoMass(), 42.0);

  const CStoechiometry caffeine("C8H10N4O2", 0, 0.01, 1.0, true);
  CStoechiometry labelled = caffeine;
  ASSERT_EQ(labelled.SetValuesForAtom("C", {13.0}, {1.0}, 4), CQTXError::QTX_OK);
  // Eight carbons, each 1 Da heavier. The fresh carbon below still weighs 12, so the change stayed
  // in one object.
  EXPECT_NEAR(labelled.GetMonoIsoMass() - caffeine.GetMonoIsoMass(), 8.0, 1e-9);
  EXPECT_EQ(CStoechiometry("C", 0, 0.01, 1.0, true).GetMonoIsoMass(), 12.0);

  molecule.SetIonData(1e12, "CH2", 1, 0.01, 1.0, true);
  molecule.GetPattern(masses, intensities, 1.0, true);
  EXPECT_EQ(molecule.GetErrorCode(), CQTXError::FFT_ARRAYSIZE);
  molecule.ResetErrorCode();
  EXPECT_EQ(molecule.GetErrorCode(), CQTXError::QTX_OK);
}

TEST(Stoechiometry, PrintsItsProfileCoarselyAndFinely) {
  testing::internal::CaptureStdout();
  CStoechiometry().PrintOut();
  CStoechiometry("F", 0, 0.01, 1.0, true).PrintOut();
  const std::string text = testing::internal::GetCapturedStdout();
  // Counts the lines of both objects, since the capture is read only after the second.
  EXPECT_EQ(std::ranges::count(text, '\n'), 200 + 5 + 401);
  EXPECT_THAT(text, testing::HasSubstr("\n\n\n\n\n\n17.9984 "));
  EXPECT_THAT(text, testing::HasSubstr("\n18.9984 1000\n"));
}

}  // namespace
}  // namespace ZELM::QTX
