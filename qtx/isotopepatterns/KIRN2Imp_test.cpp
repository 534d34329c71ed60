/*
 * Simulates the peaks or profiles of ions with known mass and charge, detects them, and compares
 * the patterns and compounds found with that truth. Tests on peak lists go through Deisotope and
 * so use CKIRN2Imp directly, while tests on profiles go through CFinderBase as a host would.
 * SettingsFor gives them the container of the process, so that the slow computation of patterns is
 * shared between tests. The random generators have fixed default seeds, which makes each run see
 * the same data.
 */
#include "qtx/isotopepatterns/KIRN2Imp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <set>
#include <sstream>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ElectrosprayPeaks.h"
#include "qtx/testing/IsoSpec.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Compound = CKirnDeconvolutionResults;
using Engine = CDeisotoping<double, double>;
using Generator = CBuildingBlockIsotopePatternGenerator<double, double>;
using testing::HasSubstr;

// Tests that need other patterns replace the container afterwards, so that the shared one keeps
// its contents.
CKirn2Parameter SettingsFor(const CCalibrator& calibrator) {
  CKirn2Parameter settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_IsotopePatternsContainer(
      CIsotopePatternsContainerSingleton::Get_IsotopePatternsContainer());
  return settings;
}

// Runs one detection without a profile. The finder is a reference that is used in place: a caller
// that passes its own with std::move gets it back with its state and can go on with it. The error
// of SetParameter is not compared, so a test of refused settings sees the code of the detection.
// After a failure a fresh finder delivers an empty result.
CKirnResult Deisotope(Engine::PeakList list, const CKirn2Parameter& settings,
                      CQTXError::ERRORCODES expected = CQTXError::QTX_OK,
                      CKIRN2Imp&& finder = CKIRN2Imp()) {
  int error = 0;
  CQTXError::ERRORCODES code = CQTXError::QTX_OK;
  finder.SetParameter(settings, error);
  finder.Detect(nullptr, nullptr, 0, list, code);
  EXPECT_EQ(code, expected);
  CKirnResult result;
  finder.GetResult(result, error);
  return result;
}

// By IsoSpec: a line for each nominal mass.
LineList IndependentPattern(const AC& composition) {
  // The map is ordered by nominal mass, so the lines come out by ascending mass.
  std::map<int, std::pair<double, double>> sums;
  ForEachIsotopologue(composition, 1e-4, [&](double mass, int nominal, double probability) {
    sums[nominal].first += mass * probability;
    sums[nominal].second += probability;
  });
  LineList lines;
  for (const auto& [nominal, sum] : sums) {
    // The mean mass of the isotopologues, weighted by their probability. Those of one nominal mass
    // differ slightly, and an instrument that does not separate them shows this mean.
    lines.masses.push_back(sum.first / sum.second);
    lines.intensities.push_back(sum.second);
  }
  // The highest line becomes 1, so that the height given to AddIon is that of the highest peak.
  const double highest = std::ranges::max(lines.intensities);
  for (double& intensity : lines.intensities) intensity /= highest;
  return lines;
}

// Five ions of two compounds, at m/z 901.46 and 601.31 for the first and 1001.08, 876.07 and
// 778.84 for the second. Other tests rely on these counts, and on the first compound having no
// charge above 3.
ElectrosprayPeaks TwoCompounds() {
  ElectrosprayPeaks peaks;
  for (const int charge : {2, 3}) peaks.AddIon(PeptidePattern(1800.9, 0), charge, 300.0);
  for (const int charge : {7, 8, 9}) peaks.AddIon(PeptidePattern(7000.5, 0), charge, 100.0);
  return peaks;
}

// Each has C2H8 for O2 of the one before, which makes 1.02 Da in fourteen steps.
TEST(KIRN2, ARowOfIsobarsIsNotAnIonOfHighCharge) {
  ElectrosprayPeaks peaks;
  std::vector<double> truth;
  for (const auto& [formula, height] :
       {std::pair("C21 H16 O12", 300.0), std::pair("C23 H24 O10", 1300.0),
        std::pair("C25 H32 O8", 1800.0), std::pair("C27 H40 O6", 900.0)}) {
    const LineList neutral = PatternOf(formula, 0);
    peaks.AddIon(neutral, 1, height);
    truth.push_back(neutral.masses[0] + kSimulatedProtonMass);
  }
  CKirnResult found = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  // The formulas are listed by ascending mass, so sorting lets the two lists be compared by
  // position.
  found.Sort(CPeakOrder::SORT_MASS_ASC);
  ASSERT_EQ(found.Size(), truth.size());
  for (unsigned int i = 0; i < found.Size(); ++i) {
    EXPECT_EQ(found.GetResultRef()[i].Charge, 1);
    // Near m/z 461 this allows 0.0009, far less than the 0.073 between neighbouring ions. A match
    // with the wrong isobar would fail.
    EXPECT_NEAR(found.Get_XValue(i), truth[i], 2e-6 * truth[i]);
  }
}

// Their second peaks differ from those of peptides, which serve as models.
TEST(KIRN2, ASugarAndAHydrocarbonAreOnePatternEach) {
  for (const std::string formula : {"C24 H42 O21", "C41 H68 N2", "C53 H64 N2 O2"}) {
    ElectrosprayPeaks peaks;
    peaks.AddIon(PatternOf(formula, 0), 1, 2000.0);
    EXPECT_EQ(Deisotope(peaks.list, SettingsFor(SevenTesla())).Size(), 1u) << formula;
  }
}

// Its isotopes two units apart count as ions of their own. Each takes a few percent of the next.
TEST(KIRN2, ABrominatedIonKeepsItsHighestPeak) {
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  // The lightest of these ions lies near m/z 275.
  settings.Set_StartMass(200.0);
  for (const std::string formula : {"C7H2Br2NO", "C8H8BrCl2O3PS", "C10H10Br4Cl2N2O2"}) {
    ElectrosprayPeaks peaks;
    peaks.AddIon(PatternOf(formula, 0), 1, 10000.0);
    for (tagPeakFinderResult& peak : peaks.list->GetResultRef())
      peak.Set_Width(3e-5 * peak.m_dMass);
    std::vector<double> heights;
    Deisotope(peaks.list, settings).Get_Intensities(heights);
    // Only the highest answer counts here; how many ions the isotopes are split into is left open.
    // The tolerance of 3% covers what the pattern two units below takes away.
    EXPECT_NEAR(std::ranges::max(heights), 10000.0, 300.0) << formula;
  }
}

// A container of its own is filled with a nucleotide block before the detection. The patterns of
// the process stay out of it, so the other tests keep their models.
TEST(KIRN2, PatternsOfNucleotidesGiveOligonucleotidesTheirMass) {
  Generator generator;
  boost::shared_ptr<IIsotopePatternsContainer> container =
      boost::make_shared<CIsotopePatternsContainer>();
  boost::shared_ptr<IIsotopePatternsContainer::Patterns> patterns;
  // A single string is the block alone, without an extra formula.
  std::vector<std::string> nucleotide = {"C 9.75 H 12.25 N 3.75 O 6 P"};
  ASSERT_TRUE(
      generator.Setup_IsotopePatterns_Basic(&container, true, patterns, nullptr, nucleotide));
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  settings.Set_IsotopePatternsContainer(&container);
  // The first two have the carbon and nitrogen of 20 and 24 blocks: 20 * 9.75 = 195 and 20 * 3.75
  // = 75.
  for (const std::string formula : {"C195H247N75O119P19", "C234H297N90O143P23",
                                    "C378H629N105O118S"}) {  // the last is ubiquitin
    const double mass = CSumFormulaProperties().MonoisotopicMolecularWeight(CompositionOf(formula));
    ElectrosprayPeaks peaks;
    peaks.AddIon(PatternOf(formula, 0), 8, 500.0);
    const CKirnResult result = Deisotope(peaks.list, settings);
    ASSERT_EQ(result.Size(), 1u) << formula;
    // At charge 8 the isotopes are 0.125 apart, so a pattern that is placed one isotope off misses
    // this tolerance by far.
    EXPECT_NEAR(result.Get_XValue(0), mass / 8.0 + kSimulatedProtonMass, 0.01) << formula;
  }
}

// The masses grow by a factor of 1.175 from about 750 to about 16,000, each with three
// neighbouring charge states, among a thousand noise peaks. Besides the single patterns this
// checks that the charge states are joined to compounds.
TEST(KIRN2, TwentyCompoundsComeBackWithTheirChargesAndMasses) {
  ElectrosprayPeaks peaks;
  std::vector<std::pair<double, unsigned int>> truth;  // mass, number of charge states
  for (int i = 0; i < 20; ++i) {
    const AC composition = CompositionOf(
        CBuildingBlock(SharedTable()).GetCompStringForMass(750.0 * std::pow(1.175, i)));
    const double mass = CSumFormulaProperties().MonoisotopicMolecularWeight(composition);
    const LineList pattern = IndependentPattern(composition);
    // The lowest charge puts the ion at m/z 951 or below. A mass of 750 gets the charges 1 to 3,
    // at about 751, 376 and 251, which is why the start mass is lowered to 200.
    const int lowest = static_cast<int>(mass / 950.0) + 1;
    for (int charge = lowest; charge < lowest + 3; ++charge)
      peaks.AddIon(pattern, charge, 40.0 + 150.0 * (i % 5));
    truth.emplace_back(mass, 3);
  }
  peaks.AddNoise(1000, 250.0, 1000.0);
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  settings.Set_StartMass(200.0);
  settings.Set_ThreshSN(10.0);

  const CKirnResult result = Deisotope(peaks.list, settings);
  const std::vector<Compound>& compounds = result.GetDeconvolutionResultsRef();
  ASSERT_EQ(compounds.size(), truth.size());
  // Compared by position: the compounds are expected by ascending mass, as they were made.
  for (std::size_t i = 0; i < truth.size(); ++i) {
    EXPECT_NEAR(SettingOr(compounds[i], &Compound::Get_MassM, 0.0) / truth[i].first, 1.0, 1e-5)
        << i;
    EXPECT_EQ(compounds[i].Get_PeakIndicesSize(), truth[i].second) << i;
  }
  const CPeakFinderResult plain = result;
  EXPECT_GT(plain.Get_Area(0), 0.0);
  // Read as a plain peak list, a pattern must still name the data point that belongs to its m/z.
  EXPECT_EQ(plain.GetResultRef()[0].m_nPeakIndex, SevenTesla().MassToIndex(plain.Get_XValue(0)));
}

TEST(KIRN2, AWeakPatternIsFoundUnderAStrongOne) {
  ElectrosprayPeaks peaks;
  peaks.AddIon(PeptidePattern(2400.2, 0), 3, 2000.0);
  peaks.AddIon(PeptidePattern(1600.35, 0), 2, 100.0);
  peaks.AddPeak(900.0, 2.0);
  const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  ASSERT_EQ(result.Size(), 2u);
  // The strong pattern is taken first and so comes first in the result.
  EXPECT_EQ(result.GetResultRef()[1].Charge, 2);
  EXPECT_NEAR(result.Get_XValue(1), 801.1823, 0.003);
}

// The steps are 0.5043, 0.5041 and 0.5039, where carbon-13 at charge 2 gives 0.5017. The charge
// must survive such small errors of the m/z.
TEST(KIRN2, AWeakPeptideKeepsItsCharge) {
  ElectrosprayPeaks peaks;
  for (const auto& [mz, height] : {std::pair(1101.0029, 41.8), std::pair(1101.5072, 50.0),
                                   std::pair(1102.0113, 34.0), std::pair(1102.5152, 16.8)}) {
    peaks.AddPeak(mz, height);
  }
  const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  ASSERT_EQ(result.Size(), 1u);
  EXPECT_EQ(result.GetResultRef()[0].Charge, 2);
}

TEST(KIRN2, ASeedKeepsItsPatternWhenANeighbourFitsBetter) {
  const std::pair<double, double> lines[] = {{600.3, 500.0},   {600.8014, 210.0}, {601.3028, 65.0},
                                             {601.217, 300.0}, {601.7184, 195.0}, {602.2198, 70.0}};
  ElectrosprayPeaks peaks;
  for (const auto& [mz, height] : lines) peaks.AddPeak(mz, height);
  const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  ASSERT_EQ(result.Size(), 2u);
  EXPECT_NEAR(result.Get_XValue(0), 600.3, 0.003);
  EXPECT_NEAR(result.Get_XValue(1), 601.217, 0.003);
}

// Ringing of a Fourier transform stands there, and so do isotopes of a dimer.
TEST(KIRN2, WeakPeaksHalfWayBetweenIsotopesDoNotDoubleTheCharge) {
  for (const int charge : {1, 2, 3, 4}) {
    ElectrosprayPeaks peaks;
    LineList neutral = PeptidePattern(500.0 * charge, 0);
    peaks.AddIon(neutral, charge, 1000.0);
    // Half a unit of neutral mass is 0.5 / charge in m/z, exactly half way between isotopes for
    // each charge. The second series has 5% of the height.
    for (double& mass : neutral.masses) mass += 0.5;
    peaks.AddIon(neutral, charge, 50.0);
    const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
    // The weak series may or may not be an answer of its own. What counts is that the first answer
    // keeps charge and position.
    ASSERT_GE(result.Size(), 1u);
    EXPECT_EQ(result.GetResultRef()[0].Charge, charge);
    EXPECT_NEAR(result.Get_XValue(0), 500.0 + kSimulatedProtonMass, 0.002);
  }
}

// Two chlorines raise every second isotope, so that a pattern of half the charge fits, too.
TEST(KIRN2, ChlorineDoesNotHalveTheChargeInTimeOfFlightData) {
  const CCalibrator tof(CTOFCalibrationConstants(10.0, 1e-4, 0.0, 1e12, 0.0));
  for (const std::string formula : {"C22H30Cl2N10", "C26H29Cl2N5O3", "C26H28Cl2N4O4"}) {
    ElectrosprayPeaks peaks;
    peaks.AddIon(PatternOf(formula, 0), 2, 1000.0);
    const CKirnResult result = Deisotope(peaks.list, SettingsFor(tof));
    EXPECT_GE(result.Size(), 1u) << formula;
    // More than one answer is accepted, but none with a charge other than 2.
    for (const tagKirnFinderResult& ion : result.GetResultRef()) {
      EXPECT_EQ(ion.Charge, 2) << formula << ' ' << ion.m_dMass;
    }
  }
}

// Random formulas of known mass and charge fill a list so densely that patterns overlap. The same
// list is then deisotoped once for each way to state the precision.
TEST(KIRN2, AlmostEveryClearIonOfACrowdedListIsFound) {
  const struct {
    int ions, highestCharge;
    double lowMass, highMass, relativeWidth;
  } cases[] = {{400, 1, 150.0, 1000.0, 1e-5}, {200, 4, 800.0, 4000.0, 2.5e-6}};
  for (const auto& [ions, highestCharge, lowMass, highMass, relativeWidth] : cases) {
    ElectrosprayPeaks peaks;
    // The logarithm of the height is uniform, so heights run from about 20 to 2980 with as many
    // weak ions as strong ones on that scale.
    std::uniform_real_distribution<double> mass(lowMass, highMass), logHeight(3.0, 8.0);
    std::vector<std::pair<double, int>> truth;
    for (int i = 0; i < ions; ++i) {
      // With one carbon for each 20 Da and the other elements in proportion, the formula comes
      // near the mass drawn. At 300 Da this makes C15, H15 to H29, N3 and O5. The truth uses the
      // exact mass of the formula, not the one drawn.
      const int carbons = static_cast<int>(mass(peaks.random) / 20.0);
      const std::string formula = "C" + std::to_string(carbons) + "H" +
                                  std::to_string(carbons + peaks.random() % carbons) + "N" +
                                  std::to_string(carbons / 4) + "O" + std::to_string(carbons / 3) +
                                  (i % 4 == 0 ? "S" : "");
      const int charge = 1 + i % highestCharge;
      peaks.AddIon(PatternOf(formula, 0), charge, std::exp(logHeight(peaks.random)));
      truth.emplace_back(
          CSumFormulaProperties().MonoisotopicMolecularWeight(CompositionOf(formula)) / charge +
              kSimulatedProtonMass,
          charge);
    }
    for (tagPeakFinderResult& peak : peaks.list->GetResultRef()) {
      peak.Set_Width(relativeWidth * peak.m_dMass);
      // Each peak is shifted at random, with a standard deviation of 1 ppm.
      peak.Set_Mass(peak.m_dMass * (1.0 + 1e-6 * peaks.normal(peaks.random)));
    }

    // Without an instrument the precision of the m/z is stated, in each of the three ways.
    for (const WidthDefinition<double>& precision :
         {WidthDefinition<double>(), {1, 0.003}, {2, 1.0}, {3, 2e-9}}) {
      // The linear calibrator names no instrument and would be refused alone, as
      // RefusesWhatItCannotWorkWith shows. A stated precision makes up for it.
      CKirn2Parameter settings =
          SettingsFor(precision.IsDefined() ? Linear(0.0, 0.01) : SevenTesla());
      settings.Set_StartMass(100.0);
      settings.Set_ChargeLimit(20);
      settings.Set_MassPrecision(precision);
      const CKirnResult result = Deisotope(peaks.list, settings);
      const auto found = std::ranges::count_if(truth, [&](const auto& ion) {
        return std::ranges::any_of(result.GetResultRef(), [&](const tagKirnFinderResult& peak) {
          // The charge must be right and the m/z within 5 ppm, five times the scatter.
          return peak.Charge == ion.second && std::abs(peak.m_dMass / ion.first - 1.0) < 5e-6;
        });
      });
      // Of 400 ions at least 388 must be found, and no more than 440 answers may be given. The
      // second limit keeps a finder from passing by reporting everything.
      EXPECT_GE(found, 0.97 * ions) << precision.m_mode;
      EXPECT_LE(result.Size(), 1.1 * ions) << precision.m_mode;
    }
  }
}

// In such small ions little more than the first two isotopes can be seen. For C2H5NO2 the second
// has about 2.6% of the first, mostly 2 * 1.1% from carbon and 0.4% from nitrogen. Its ion at m/z
// 76.04 needs the low start mass.
TEST(KIRN2, IonsOfTwoIsotopesAreFound) {
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  settings.Set_StartMass(50.0);
  for (const auto& [formula, height] : {std::pair("C2H5NO2", 1000.0),
                                        {"C4H8N2", 1000.0},
                                        {"C6H7N", 1000.0},
                                        {"C4H5N3O", 20000.0}}) {
    ElectrosprayPeaks peaks;
    const LineList neutral = PatternOf(formula, 0);
    peaks.AddIon(neutral, 1, height);
    const CKirnResult result = Deisotope(peaks.list, settings);
    ASSERT_EQ(result.Size(), 1u) << formula;
    EXPECT_NEAR(result.Get_XValue(0), neutral.masses[0] + kSimulatedProtonMass, 5e-4);
  }
}

TEST(KIRN2, AStrongPatternLeavesNoSecondAnswer) {
  ElectrosprayPeaks peaks;  // sulfur, of which the model has less
  const LineList pattern = PatternOf("C60H95N15O18S", 0, 1e-4);
  peaks.AddIon(pattern, 2, 1000.0);
  // The model's heights are off for this ion, so its subtraction leaves remainders. They must not
  // be taken for a further ion.
  const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  EXPECT_EQ(result.Size(), 1u);
}

// At this mass the monoisotopic peak is vanishingly small, so an area taken from it alone would be
// far off. The area of the pattern must come within 10% of the sum over the whole list.
TEST(KIRN2, TheAreaCoversAllIsotopes) {
  ElectrosprayPeaks peaks;
  peaks.AddIon(PeptidePattern(20000.0, 0), 20, 500.0);
  double area = 0.0;
  for (const tagPeakFinderResult& peak : peaks.list->GetResultRef()) area += peak.m_dArea;
  const CKirnResult result = Deisotope(peaks.list, SettingsFor(SevenTesla()));
  ASSERT_EQ(result.Size(), 1u);
  EXPECT_NEAR(result.GetResultRef()[0].AreaPattern / area, 1.0, 0.1);
}

// Peaks of 2.5 stay below the limit of 3.0, so the segment that ends at 600.0 has nothing
// relevant. The one that ends at 601.5 also holds the peak of 500, and the search must not stop at
// the two weak ones before it.
TEST(KIRN2, WeakPeaksAtTheStartOfASegmentDoNotHideAStrongOne) {
  PeakColumns peaks;
  peaks.mz = {599.85, 599.92, 600.3};
  peaks.intensity = peaks.initialIntensity = peaks.snRatio = {2.5, 2.5, 500.0};
  EXPECT_TRUE(SegmentHasRelevantSignals(peaks, {599.7, 601.5, 0, 2, 2}, 2.0, 3.0));
  EXPECT_FALSE(SegmentHasRelevantSignals(peaks, {599.7, 600.0, 0, 1, 1}, 2.0, 3.0));
}

TEST(KIRN2, ProfilesOfBothInstrumentsArePickedAndLoseTheirPatterns) {
  // The root of the lowest m/z goes in, as time of flight grows with the root of m/z. The spectrum
  // starts at 780.
  const CCalibrator tof(CTOFCalibrationConstants(std::sqrt(780.0), 1e-4, 0.0, 1e12, 0.0));
  CCalibrator icr = SevenTesla(4.0, 1 << 19);
  // Moves the index so that point 0 lies at m/z 780 here as well.
  icr.SetIndexOffset(icr.MassToIndex(780.0));
  for (const CCalibrator& calibrator : {tof, icr}) {
    std::vector<double> x, y;
    calibrator.IndexToMass(0, 12000, x);
    std::mt19937 random;
    std::normal_distribution<double> noise(30.0, 3.0);
    while (y.size() < x.size()) y.push_back(noise(random));
    AddProfile(PeptidePattern(3160.6, 4), 2000.0, 40000.0, x, y);

    CKirn2Parameter settings = SettingsFor(calibrator);
    settings.Set_ChargeLimit(6);
    settings.Set_ThreshSN(10.0);
    CFinderBase finder(CFinderBase::KIRN2_FINDER);
    CKirnResult result;
    int error = 0;
    finder.SetParameter(settings, error);
    finder.Detect(&x, &y, error);
    ASSERT_EQ(error, CQTXError::QTX_OK);
    // Fetched through a copy, which shows that copies of a finder keep the result of the
    // detection.
    CFinderBase(finder).GetResult(result, error);
    ASSERT_EQ(result.Size(), 1u);
    EXPECT_NEAR(result.Get_XValue(0), 3160.6 / 4.0 + kSimulatedProtonMass, 0.004);
    // The ion stood 2000 above a background of 30. What is left shows that its pattern was
    // subtracted from the caller's intensities.
    EXPECT_LT(std::ranges::max(y), 400.0);

    // An export may leave out points that are zero.
    x.erase(x.begin() + 100, x.begin() + 150);
    // Fifty m/z values are gone from the middle, but the intensities are cut at the end. That does
    // no harm, as the gap is noticed before the intensities are used.
    y.resize(x.size());
    finder.Detect(&x, &y, error);
    EXPECT_EQ(error, CQTXError::QTX_ARRAYSIZE);
    // Now an intensity is missing, which is checked before the gaps and so gives the other error.
    y.pop_back();
    finder.Detect(&x, &y, error);
    EXPECT_EQ(error, CQTXError::KIRN_DATAVECTORS);
  }
}

// The standard finder takes the masses as they are, and finds the noise by itself.
TEST(KIRN2, AnExportWithoutItsZerosGoesThroughThePeakListOfTheStandardFinder) {
  const CCalibrator icr = SevenTesla();
  std::vector<double> all, x, y;
  icr.IndexToMass(0, (1 << 20) - 1, all);
  std::vector<double> signal(all.size());
  AddProfile(PeptidePattern(1900.9, 2), 500.0, 42000.0, all, signal);
  AddProfile(PeptidePattern(2700.2, 4), 2000.0, 60000.0, all, signal);
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 5.0);
  for (std::size_t i = 0; i < all.size(); ++i) {
    // Points of little signal are left out, which leaves islands around the isotopes and wide gaps
    // between them. A detection by point number would refuse these.
    if (signal[i] < 20.0) continue;
    x.push_back(all[i]);
    y.push_back(signal[i] + noise(random));
  }
  CStandardFinderParameter ofPeaks;
  ofPeaks.Set_Calibrator(icr);
  int error = 0;
  CFinderBase finder(CFinderBase::STANDARD_FINDER);
  finder.SetParameter(ofPeaks, error);
  finder.Detect(&x, &y, error);
  const auto list = boost::make_shared<CPeakFinderResult>();
  finder.GetResult(*list, error);
  // The list goes in without its profile, so the gaps no longer matter.
  CKirnResult result = Deisotope(list, SettingsFor(icr));
  ASSERT_EQ(result.Size(), 2u);
  result.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  EXPECT_NEAR(result.Get_XValue(0), 2700.2 / 4.0 + kSimulatedProtonMass, 0.002);
  EXPECT_NEAR(result.Get_XValue(1), 1900.9 / 2.0 + kSimulatedProtonMass, 0.002);
}

// The reliability of each pattern in turn becomes the threshold. The pattern itself must then drop
// out, as its value is equal and not greater, and the best one leaves an empty result.
TEST(KIRN2, OnlyPatternsOfMoreThanTheWantedReliabilityStay) {
  const auto list = TwoCompounds().list;
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  const CKirnResult all = Deisotope(list, settings);
  ASSERT_EQ(all.Size(), 5u);
  for (const tagKirnFinderResult& pattern : all.GetResultRef()) {
    settings.Set_QFThreshold(pattern.m_dGoodness);
    const auto better = std::ranges::count_if(all.GetResultRef(), [&](const auto& other) {
      return other.m_dGoodness > pattern.m_dGoodness;
    });
    EXPECT_EQ(Deisotope(list, settings).Size(), better);
  }
}

// The calibrator is linear, so the settings must say which instrument it was. The second ion, 40
// high at m/z 793.66, tells the cases apart: it is found as time-of-flight data and in a spectrum
// over neutral masses, but not in an ordinary Fourier transform spectrum.
TEST(KIRN2, TheHostNamesTheInstrumentThatItsCalibratorDoesNot) {
  const CCalibrator calibrator = Linear(780.0, 0.002);
  std::vector<double> x, y;
  calibrator.IndexToMass(0, 12000, x);
  std::mt19937 random;
  std::normal_distribution<double> noise;
  // The end of the spectrum is quiet, which counts in spectra over neutral masses.
  while (y.size() < x.size()) y.push_back(30.0 + (y.size() < 9000 ? 3.0 : 1.0) * noise(random));
  AddProfile(PeptidePattern(3160.6, 4), 2000.0, 40000.0, x, y);
  AddProfile(PeptidePattern(3170.6, 4), 40.0, 40000.0, x, y);

  using P = CKirn2Parameter;
  const struct {
    P::SUPPORTED_INSTRUMENTS instrument;
    bool hasNeutralMasses;
    int error;
    unsigned int patterns;
  } cases[] = {{P::INSTRUMENT_GENERIC, false, CQTXError::KIRN2_UNSUPPORTED_INSTRUMENT, 0},
               {P::INSTRUMENT_TOF, false, CQTXError::QTX_OK, 2},
               {P::INSTRUMENT_FTMS, false, CQTXError::QTX_OK, 1},
               {P::INSTRUMENT_FTMS, true, CQTXError::QTX_OK, 2}};
  for (const auto& c : cases) {
    P settings = SettingsFor(calibrator);
    settings.Set_ChargeLimit(6);
    settings.Set_ThreshSN(5.0);
    settings.Set_InstrumentType(c.instrument);
    settings.Set_IsADeconvolutedSpectrum(c.hasNeutralMasses);
    CFinderBase finder(CFinderBase::KIRN2_FINDER);
    // A detection subtracts patterns from the intensities it is given, so each case needs a fresh
    // copy.
    std::vector<double> intensities = y;
    int error = 0;
    finder.SetParameter(settings, error);
    finder.Detect(&x, &intensities, error);
    EXPECT_EQ(error, c.error) << c.instrument;
    CKirnResult result;
    finder.GetResult(result, error);
    // After a refusal the new finder has no earlier result to deliver, which makes 0 patterns.
    EXPECT_EQ(result.Size(), c.patterns) << c.instrument << c.hasNeutralMasses;
  }
}

// Isotopes are 1 / charge apart. At 30,000 Da and charge 20 that is 0.05, while a peak near m/z
// 1501 at resolution 20,000 is 0.075 wide, so no charge can be read. At 17,000 Da and charge 11 it
// is 0.091 against 0.070, and the charges must be found.
TEST(KIRN2, ProteinsGiveAPatternForEachChargeWhereIsotopesAreResolved) {
  const struct {
    double mass, resolution, pointsAWidth, height, level, noise;  // 0 for counted ions
    unsigned int charges, mostPatterns;
  } cases[] = {{30000.0, 20000.0, 4.0, 1000.0, 3.0, 0.0, 0, 1},
               {17000.0, 22000.0, 2.0, 150.0, 20.0, 2.0, 6, 12},
               {12000.0, 20000.0, 10.0, 30.0, 0.01, 0.0, 4, 12}};
  for (const auto& c : cases) {
    // The points are evenly spaced in the root of m/z, where a peak of width m/z / resolution
    // covers 0.5 * root / resolution. Divided by the points wanted for a width, the first case
    // gives 31.62 * 0.5 / 20000 / 4, or about 0.0002.
    const double first = std::sqrt(1000.0), interval = 0.5 * first / c.resolution / c.pointsAWidth;
    const CCalibrator tof(CTOFCalibrationConstants(first, interval, 0.0, 1e12, 0.0));
    std::vector<double> x;
    tof.IndexToMass(0, tof.MassToIndex(1600.0), x);
    std::vector<double> y(x.size(), c.level);
    const LineList neutral = PeptidePattern(c.mass, 0);
    const int lowest = static_cast<int>(c.mass / 1570.0) + 1;
    // These charges put the ions between m/z 1010 and 1572, inside the spectrum. For 17,000 Da
    // they are 11 to 16, the six that are expected.
    for (int charge = lowest; charge < c.mass / 1010.0; ++charge) {
      LineList ion = neutral;
      for (double& mass : ion.masses) mass = mass / charge + kSimulatedProtonMass;
      AddProfile(ion, c.height, c.resolution, x, y);
    }
    std::mt19937 random;
    std::normal_distribution<double> noise;
    for (double& value : y) {
      // Without a noise level the value is taken as the mean of a count, so weak signals become
      // scattered whole numbers.
      value = c.noise > 0.0 ? value + c.noise * noise(random)
                            : std::poisson_distribution<int>(value)(random);
    }

    CKirn2Parameter settings = SettingsFor(tof);
    settings.Set_ChargeLimit(50);
    CFinderBase finder(CFinderBase::KIRN2_FINDER);
    CKirnResult result;
    int error = 0;
    finder.SetParameter(settings, error);
    finder.Detect(&x, &y, error);
    ASSERT_EQ(error, CQTXError::QTX_OK);
    finder.GetResult(result, error);
    EXPECT_LE(result.Size(), c.mostPatterns) << c.mass;
    std::set<int> charges;
    for (const tagKirnFinderResult& pattern : result.GetResultRef()) {
      const double mass = (pattern.m_dMass - kSimulatedProtonMass) * pattern.Charge;
      // Allows an error of one isotope, about 1.003 Da, but not of two. The set counts a charge
      // once even if several patterns have it.
      if (std::abs(mass - c.mass) < 1.5) charges.insert(pattern.Charge);
    }
    EXPECT_EQ(charges.size(), c.charges) << c.mass;
  }
}

// One finder runs through lists and settings that differ in calibrator, charge limit and
// precision. After each run its result must equal that of a new finder, so nothing may be carried
// over in the engine.
TEST(KIRN2, ADetectionKnowsNothingOfThoseBefore) {
  CKirn2Parameter low = SettingsFor(SevenTesla()), high = SettingsFor(SevenTesla(7.0)),
                  other = SettingsFor(Linear(0.0, 0.01));
  low.Set_ChargeLimit(3);
  high.Set_RecalibrationMode(CDeconvolution::RECAL_DECAL);
  other.Set_ChargeLimit(10);
  other.Set_MassPrecision({WidthDefinition<double>::WIDTH_ABSOLUTE, 0.003});
  const Engine::PeakList full = TwoCompounds().list, empty = ElectrosprayPeaks().list;
  const struct {
    Engine::PeakList list;
    const CKirn2Parameter& settings;
    // The compounds are minimum numbers. With a charge limit of 3 only the compound with the
    // charges 2 and 3 is sure to be seen.
    std::size_t compounds;
  } runs[] = {{full, high, 2}, {empty, low, 0}, {full, low, 1}, {full, high, 2}, {full, other, 2}};

  CKIRN2Imp finder;
  for (const auto& [list, settings, compounds] : runs) {
    // Deisotope does not move the finder's contents away, so the same engine serves the next run.
    const CKirnResult result = Deisotope(list, settings, CQTXError::QTX_OK, std::move(finder));
    EXPECT_TRUE(result.CheckEquivalence(Deisotope(list, settings), -1, -1, -1, 0, 0, 0, 0, 0, 0));
    EXPECT_GE(result.GetDeconvolutionResultsRef().size(), compounds);
    CCalibrator calibrator;
    // The empty list comes after a run that did recalibrate, and must not deliver the calibrator
    // of that run.
    EXPECT_EQ(result.GetNewCalibrator(calibrator), compounds > 0);
  }
}

// The refusals build on each other: the list is shared and changed in place, and the later
// settings keep their earlier faults. The expected codes therefore also fix which check comes
// first.
TEST(KIRN2, RefusesWhatItCannotWorkWith) {
  const auto list = TwoCompounds().list;
  Deisotope(list, CKirn2Parameter(), CQTXError::KIRN2_CALIBRATOR_MISSING);
  Deisotope(list, SettingsFor(Linear(0.0, 0.01)), CQTXError::KIRN2_UNSUPPORTED_INSTRUMENT);
  // Without a list the peaks would be picked from the profile, and there is none either.
  Deisotope(nullptr, SettingsFor(SevenTesla()), CQTXError::KIRN2_INTERNAL_PEAK_PICKING_FAILED);
  CKirn2Parameter settings = SettingsFor(SevenTesla());
  settings.Set_MaxNumberOfPeaks(1);
  EXPECT_EQ(Deisotope(list, settings).Size(), 1u);
  settings.Set_EndMass(50.0);
  Deisotope(list, settings, CQTXError::KIRN2_MZRANGE_IS_NONSENSE);
  for (tagPeakFinderResult& peak : list->GetResultRef()) peak.Set_SNRatio(0.0);
  Deisotope(list, SettingsFor(SevenTesla()), CQTXError::KIRN2_PEAKLIST_SN_MISSING);
  for (tagPeakFinderResult& peak : list->GetResultRef()) peak.Set_Width(0.0);
  // The signal-to-noise ratios are still zero, so widths are checked before them.
  Deisotope(list, SettingsFor(SevenTesla()), CQTXError::KIRN2_PEAKLIST_WIDTH_MISSING);
  list->GetResultRef()[0].Unset_Width();
  // These settings still have the impossible range, so missing widths are reported before it.
  Deisotope(list, settings, CQTXError::KIRN2_PEAKLIST_WIDTH_MISSING);
  for (const int limit : {-1, 267}) {
    settings.Set_ChargeLimit(limit);
    // Widths and range are still wrong, and yet the charge limit is what gets reported.
    Deisotope(list, settings, CQTXError::KIRN2_CHARGE_DETERMINATION_FAILED);
  }

  CKIRN2Imp finder;
  CSumPeakFinderResult columns;
  int error = 0;
  finder.SetParameter(CKirnParameter(), error);
  // Settings of another class are refused even though they are parameters, too.
  EXPECT_EQ(error, CQTXError::KIRN_WRONG_PARAMETERCLASS);
  finder.SetParameter(SettingsFor(CCalibrator()), error);
  EXPECT_EQ(error, CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR);
  finder.GetResult(columns, error);
  EXPECT_EQ(error, CQTXError::KIRN_WRONG_RESULTCLASS);
}

TEST(KIRN2, DefaultsFollowTheCalibratorAndCopiesMakeTheirOwnTable) {
  const struct {
    int type, chargeLimit, chargeThreshold;
  } cases[] = {{1, 2, 1}, {2, 4, 4}, {3, 20, 20}, {4, 1, 1}, {11, 2, 2}, {13, 4, 4}};
  for (const auto& [type, limit, threshold] : cases) {
    CKirn2Parameter settings = SettingsFor(CCalibrator(type));
    ASSERT_TRUE(settings.Set_Defaults());
    EXPECT_EQ(SettingOr(settings, &CKirn2Parameter::Get_ChargeLimit, 0), limit);
    EXPECT_EQ(SettingOr(settings, &CKirn2Parameter::Get_ChargeThreshold, 0), threshold);
  }
  CKirn2Parameter settings, assigned;
  const auto tableOf = [](const CKirn2Parameter& p) {
    return SettingOr(p, &CKirn2Parameter::Get_PerioTab, nullptr);
  };
  EXPECT_FALSE(tableOf(settings));
  settings.Set_PerioTab(SharedTable());
  // Assignment shares the periodic table, whereas a copy made by the constructor gets a table of
  // its own. CKIRN2Imp::SetParameter assigns, and so works with the table of the host.
  EXPECT_EQ(tableOf(assigned = settings), SharedTable());
  EXPECT_THAT(tableOf(CKirn2Parameter(settings)),
              testing::AllOf(testing::NotNull(), testing::Ne(SharedTable())));
}

// Small lists with odd values must neither hang nor crash the engine. One engine serves all
// rounds, so leftovers of the round before are covered as well.
TEST(KIRN2, AnyListEndsAfterAFewVisitsOfEachPeak) {
  std::mt19937 random;
  Engine engine;
  for (int round = 0; round < 150; ++round) {
    const auto list = boost::make_shared<CPeakFinderResult>();
    const auto any = [&](double usual) {
      const double odd[] = {0.0, -1.0, 1e300, HUGE_VAL, std::nan("")};
      // About one value in twelve becomes zero, negative, huge, infinite or not a number, for each
      // property independently.
      return random() % 12 == 0 ? odd[random() % 5] : usual;
    };
    list->Resize(round % 40);
    for (tagPeakFinderResult& peak : list->GetResultRef()) {
      // Thirty places with steps of 0.25 make many equal masses, and distances that fit the
      // charges 1, 2 and 4 at once.
      peak.Set_Mass(any(500.0 + 0.25 * (random() % 30)));
      peak.Set_Intensity(any(10.0 * (1 + random() % 3)));
      peak.Set_SNRatio(any(10.0));
      peak.Set_Width(any(0.02));
    }
    Engine::PeakList peaks = list;
    CKirnResult result;
    engine.Detect(nullptr, nullptr, 0, peaks, SettingsFor(SevenTesla()), result);
    // The number of records is bounded by the size of the list. For an empty list it must be 0, so
    // the records of the round before have to be gone.
    EXPECT_LE(engine.GetInternalResults().size(), 3 * list->Size());
  }
}

TEST(KIRN2, ItsRecordsArePrintedAndPlotted) {
  Engine engine;
  Engine::PeakList list = TwoCompounds().list;
  CKirnResult result;
  const CCalibrator axis = Linear(595.0, 0.1);
  engine.Detect(nullptr, nullptr, 0, list, SettingsFor(SevenTesla()), result);
  std::vector<CInternalResults> records = engine.GetInternalResults();
  // Gives the first record one entry in its nested list, so that printing has something to show
  // there.
  records[0].m_vFOMFitResultsPeaks.resize(1);
  std::ostringstream labelled, compact;
  records[0].Print(labelled, 2, false);
  records[0].Print(compact, 2, true);
  EXPECT_THAT(labelled.str(), HasSubstr("\n  is useful result\n"));
  EXPECT_THAT(labelled.str(), HasSubstr("\n      RelativeN = 0\n"));
  // The compact form puts the values in one row, and the number of spaces fixes how many there
  // are.
  EXPECT_EQ(std::ranges::count(compact.str(), ' '), 39);

  const ScratchFolder folder;
  std::vector<double> x, mz, heights;
  // Both ends count, so this makes the 151 points passed below, from m/z 595 to 610. Of the five
  // ions only the one at 601.31 lies within them, and plotting must cope with the others.
  axis.IndexToMass(0, 150, x);
  list->Get_XValues(mz);
  list->Get_Intensities(heights);
  // A useful record without any data, which plotting must get through as well.
  records.emplace_back().m_bUseful = true;
  // The m/z values also serve as intensities, since the text of the files is checked and not the
  // curve.
  Engine::PlotResults(records, {}, x.data(), x.data(), mz, heights, &axis, 151);
  EXPECT_EQ(std::ranges::count(folder.Read("peaks.dat"), '\n'), 1 + 5);
  EXPECT_THAT(folder.Read("result.gnu"),
              HasSubstr("\"patternComb.dat\" w l 5, \"pattern_2_901.45"));
  EXPECT_THAT(folder.Read("result2.gnu"),
              HasSubstr("plot [605:615] \"spectrumForDump_2.dat\" w l"));
}

}  // namespace
}  // namespace ZELM::QTX
