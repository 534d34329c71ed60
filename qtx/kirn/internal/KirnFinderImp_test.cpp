/*
 * Simulated spectra with known ions go through the finder, and the records that come back are
 * compared with those ions. Most tests build a PeptideSpectrum, derive settings from its
 * calibrator, and let a new finder take the settings, run and hand over its result. That result is
 * matched with the ions by position, so both sides must be in ascending mass. Other tests keep one
 * finder over several calls, to check what it carries over through copies, clicks, refused
 * settings and failed runs. The rest vary one limit, unit or defect of the data at a time.
 */
#include "qtx/kirn/internal/KirnFinderImp.h"

#include <gtest/gtest.h>

#include <climits>
#include <sstream>

#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/TailedGaussian.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/testing/ElectrosprayPeaks.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/PeptideSpectrum.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Ion = PeptideSpectrum::Ion;
using Kind = CKirnParameter::ENUM_SPECTRUMTYPE;

// The order by ascending mass is a precondition of ExpectIons, which pairs records and ions by
// index. The kind is an int so that tests can loop over kinds.
CKirnParameter SettingsFor(const PeptideSpectrum& spectrum, int kind) {
  CKirnParameter settings;
  settings.Set_Calibrator(spectrum.calibrator);
  settings.Set_KindOfSpectrum(Kind(kind));
  settings.Set_ThreshSN(6.0);
  settings.Set_MaxNumberOfPeaksCriteria(CKirnParameter::SORT_MASS_ASC);
  if (kind >= 5 && kind <= 7) settings.Set_HalvornAnalyticalNoise(2.0 * PeptideSpectrum::kNoise);
  return settings;
}

// The spectrum comes by value because the finder takes pointers to vectors that are not const;
// whatever a run does to them stays in this copy. The result is fetched after a failed run too, so
// a test can check that it is empty.
CKirnResult Detect(CFinderBase& finder, PeptideSpectrum spectrum,
                   int expected = CQTXError::QTX_OK) {
  int error = 0;
  finder.Detect(&spectrum.x, &spectrum.y, error);
  EXPECT_EQ(error, expected);
  CKirnResult result;
  finder.GetResult(result, error);
  return result;
}

// For settings that must be accepted. A function that returns a value cannot use ASSERT_EQ, so a
// refusal is recorded and the finder is still returned. Tests of refused settings call
// SetParameter themselves.
CFinderBase FinderWith(const CKirnParameter& settings) {
  CFinderBase finder(CFinderBase::KIRN_FINDER);
  int error = 0;
  finder.SetParameter(settings, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return finder;
}

// Each call makes its own finder, so the result can serve as the reference for a finder that has
// run before.
CKirnResult Annotate(const PeptideSpectrum& spectrum, const CKirnParameter& settings,
                     int expected = CQTXError::QTX_OK) {
  CFinderBase finder = FinderWith(settings);
  return Detect(finder, spectrum, expected);
}

// An empty list of ions demands an empty result. The ions are a copy because they are sorted here,
// while the records must already be in order. The mass tolerance is absolute, the one for height
// relative: an ion of 400 may come back between 300 and 500.
void ExpectIons(const CKirnResult& result, std::vector<Ion> ions, double tolerance = 0.02) {
  std::ostringstream table;
  result.GetAsAscii(table, CKirnResult::TABLE_BARE);
  std::ranges::sort(ions, {}, &Ion::mz);
  // Ends this function before the loop can index past the records. It does not end the calling
  // test, which has to guard its own indexing.
  ASSERT_EQ(result.Size(), ions.size()) << table.str();
  for (std::size_t i = 0; i < ions.size(); ++i) {
    const tagKirnFinderResult& found = result.GetResultRef()[i];
    EXPECT_NEAR(found.m_dMass, ions[i].mz, tolerance);
    EXPECT_EQ(found.Charge, ions[i].charge) << ions[i].mz;
    EXPECT_NEAR(found.m_dIntensity / ions[i].height, 1.0, 0.25) << ions[i].mz;
  }
}

// With a step of 0.02 and a width of 0.12 a peak has six points across its width. The point at
// mass m has the index (m - firstMass) / 0.02, which some tests rely on.
PeptideSpectrum WithIons(std::vector<Ion> ions, double firstMass = 1000.0,
                         double lastMass = 1100.0) {
  PeptideSpectrum spectrum(firstMass, lastMass, 0.02);
  for (const Ion& ion : ions) spectrum.Add(ion, 0.12);
  return spectrum;
}

// Takes the proton off, multiplies by the old charge to get the neutral mass, and divides by the
// new one. For 1400.7 with charge 1, charge 2 gives about 1399.693 / 2 + 1.007 = 700.85. The
// height of the ion plays no part.
double Partner(const Ion& ion, int charge) {
  return (ion.mz - kSimulatedProtonMass) * ion.charge / charge + kSimulatedProtonMass;
}

class KirnKinds : public testing::TestWithParam<int> {};

TEST_P(KirnKinds, EveryPatternComesBackOnceAndNoiseGivesNothing) {
  const int kind = GetParam();
  const bool isIonTrap = kind >= 5 && kind <= 7;
  // The grid follows from the width, so that every kind gets six points per width whatever its
  // resolution. The tolerance at the end scales too: 0.015 for a width of 0.1 and 0.0675 for 0.45.
  const double width = isIonTrap ? 0.27 : kind == 4 || kind == 10 ? 0.45 : 0.1;
  PeptideSpectrum spectrum(950.0, 1100.0, width / 6.0, isIonTrap ? 0.0 : 100.0);
  const CKirnParameter settings = SettingsFor(spectrum, kind);
  // Runs before any ion is added, so a record here would come from the background alone.
  ExpectIons(Annotate(spectrum, settings), {});

  std::vector<Ion> ions = {
      {962.48, 1, 400.0}, {985.52, 1, 20000.0}, {1010.55, 1, 3000.0}, {1013.56, 1, 1500.0}};
  // Kinds outside this condition are tested with single charges. Charge 4 and the weak ion of 300
  // are left to kind 8.
  if (kind == 5 || kind == 7 || kind == 8)
    ions.insert(ions.end(), {{1030.27, 2, 2000.0}, {1050.86, 3, 2500.0}});
  if (kind == 8) ions.insert(ions.end(), {{1070.53, 4, 1500.0}, {1085.1, 2, 300.0}});
  for (const Ion& ion : ions) spectrum.Add(ion, width);
  ExpectIons(Annotate(spectrum, settings), ions, 0.15 * width);
}

// Range leaves out its end, so the kinds are 1 to 10.
INSTANTIATE_TEST_SUITE_P(All, KirnKinds, testing::Range(1, 11));

TEST(KirnFinder, TOFSearchesBelieveAChargeThatAnotherChargeStateConfirms) {
  const Ion single{1400.7, 1, 8000.0};
  for (const int kind : {3, 6, 9}) {
    const double width = kind == 6 ? 0.22 : 0.1;
    PeptideSpectrum spectrum(340.0, 1420.0, width / 5.0, kind == 6 ? 0.0 : 100.0);
    // One neutral mass in four charge states, at about 1400.7, 700.85, 467.57 and 350.93, which is
    // why the spectrum has to begin as low as 340. The heights fall from 8000 to 2000, and each
    // state must come back as a record of its own.
    for (int z = 1; z <= 4; ++z) spectrum.Add({Partner(single, z), z, single.height / z}, width);
    CKirnParameter settings = SettingsFor(spectrum, kind);
    settings.Set_ChargeLimit(4);
    settings.Set_ChargeThreshold(4);
    ExpectIons(Annotate(spectrum, settings), spectrum.ions, 0.15 * width);
  }
}

TEST(KirnFinder, NarrowPatternsOfAnyChargeAreFoundAlone) {
  for (const Ion& ion :
       {Ion{816.4538, 2, 4400.0}, Ion{700.39, 3, 1000.0}, Ion{940.512, 5, 2000.0}}) {
    PeptideSpectrum spectrum(ion.mz - 12.0, ion.mz + 18.0, 0.0025);
    // The width is a 60000th of the mass, about 0.012 to 0.016 here, so the step of 0.0025 leaves
    // roughly five to six points across a peak.
    spectrum.Add(ion, ion.mz / 60000.0);
    CKirnParameter settings = SettingsFor(spectrum, CKirnParameter::SPECTRUM_TOF_HIGH_CHARGES);
    settings.Set_ChargeLimit(6);
    ExpectIons(Annotate(spectrum, settings), spectrum.ions, 0.001);
  }
}

TEST(KirnFinder, NarrowPatternsKeepTheirChargeBesideOthers) {
  // The patterns interleave. In the first pair the third peak of 365.23 lies near 366.23, only
  // 0.03 above the start of the other. In the second pair, peaks a third of an mz apart alternate
  // with peaks half an mz apart. At a width of mz / 60000 they are still separate.
  for (const auto& ions : {std::vector<Ion>{{365.23, 2, 10000.0}, {366.2, 2, 8000.0}},
                           {{854.08, 3, 26000.0}, {854.92, 2, 20000.0}}}) {
    const double mz = ions[0].mz;
    PeptideSpectrum spectrum(mz - 12.0, mz + 18.0, mz / 300000.0);
    for (const Ion& ion : ions) spectrum.Add(ion, mz / 60000.0);
    ExpectIons(Annotate(spectrum, SettingsFor(spectrum, CKirnParameter::SPECTRUM_TOF_HIGH_CHARGES)),
               ions, 0.001);
  }
}

TEST(KirnFinder, APatternIsFoundThoughAnotherBeginsHalfAnMzAbove) {
  PeptideSpectrum spectrum(780.0, 830.0, 0.02);
  // The third peak of the triply charged ion lies near 800.67, only 0.07 above the start of the
  // other pattern. That is less than the width of 0.12, so the two overlap.
  for (const Ion& ion : {Ion{800.0, 3, 10000.0}, Ion{800.6, 1, 20000.0}}) spectrum.Add(ion, 0.12);
  ExpectIons(Annotate(spectrum, SettingsFor(spectrum, CKirnParameter::SPECTRUM_TOF_HIGH_CHARGES)),
             spectrum.ions);
}

TEST(KirnFinder, NarrowPatternsComeBackOnceAndWithinATenthOfAPpm) {
  for (const double mz : {2500.2, 3800.9, 4200.1, 6000.0}) {
    PeptideSpectrum spectrum(mz - 10.0, mz + 20.0, 0.02 / 6.0);
    spectrum.Add({mz, 1, 50000.0}, 0.02);
    // The tolerance is absolute: 3e-4 is 0.12 ppm at 2500.2 and 0.05 ppm at 6000.
    ExpectIons(Annotate(spectrum, SettingsFor(spectrum, CKirnParameter::SPECTRUM_ICR)),
               spectrum.ions, 3e-4);
  }
}

TEST(KirnFinder, NarrowPeaksKeepTheirPlaceWhenAnotherPatternFeignsAChargeState) {
  PeptideSpectrum spectrum(900.0, 975.0, 0.02 / 6.0, 100.0, 3);
  spectrum.Add({912.71, 1, 5000.0}, 0.02);
  // If 912.71 had charge 20, its state with charge 19 would lie near 960.69. The singly charged
  // pattern begins 0.4 above that place, at about 961.09, and must not pull the first ion into a
  // false series of charges.
  spectrum.Add({Partner({912.71, 20, 0.0}, 19) + 0.4, 1, 2000.0}, 0.02);
  ExpectIons(Annotate(spectrum, SettingsFor(spectrum, CKirnParameter::SPECTRUM_ICR)), spectrum.ions,
             0.002);
}

TEST(KirnFinder, DeviationsAreThoseOfRepeats) {
  constexpr int kRepeats = 40;
  constexpr double kMZ = 1025.5;
  for (const int kind : {1, 5, 8}) {
    std::vector<double> masses, sigmas, sdMasses, sdSigmas;
    for (int seed = 1; seed <= kRepeats; ++seed) {
      // The seed is what differs between repeats, so the scatter of the fitted values comes from
      // the noise alone.
      PeptideSpectrum spectrum(1000.0, 1050.0, 0.03, kind == 5 ? 0.0 : 100.0, seed);
      spectrum.Add({kMZ, 1, 1000.0}, 0.25);
      const CKirnResult result = Annotate(spectrum, SettingsFor(spectrum, kind));
      ASSERT_EQ(result.Size(), 1u);
      const tagKirnFinderResult& found = result.GetResultRef()[0];
      masses.push_back(found.m_dMass);
      sigmas.push_back(found.Sigma);
      // Compared below with a standard deviation, not with its square, so VarMassMIso and VarSigma
      // have to hold standard deviations in spite of their names.
      sdMasses.push_back(found.VarMassMIso);
      sdSigmas.push_back(found.VarSigma);
    }
    for (const auto& [values, reported] : {std::pair(masses, sdMasses), {sigmas, sdSigmas}}) {
      double squares = 0.0;
      for (const double value : values) squares += std::pow(value - Mean(values), 2);
      // Mean of the reported deviations over the sample deviation of the repeats. With 40 repeats
      // the latter is itself uncertain by about 11 percent, well inside the allowed factor of 1.5.
      const double ratio = Mean(reported) / std::sqrt(squares / (kRepeats - 1));
      EXPECT_GT(ratio, 1.0 / 1.5) << kind;
      EXPECT_LT(ratio, 1.5) << kind;
    }
  }
}

// A spectrum of an ion trap in another unit of intensity, and its annotation with default settings.
struct TrapSpectrum : PeptideSpectrum {
  // Points and ion heights are scaled together, so ExpectIons can compare them in the new unit.
  TrapSpectrum(const PeptideSpectrum& counts, double unit) : PeptideSpectrum(counts) {
    for (double& value : y) value *= unit;
    for (Ion& ion : ions) ion.height *= unit;
  }
  // Sets neither a threshold nor a noise level, unlike SettingsFor: a fixed noise level would be
  // tied to one unit of intensity.
  CKirnResult Annotated() const {
    CKirnParameter settings;
    settings.Set_Calibrator(calibrator);
    settings.Set_KindOfSpectrum(CKirnParameter::SPECTRUM_ION_TRAP);
    settings.Set_MaxNumberOfPeaksCriteria(CKirnParameter::SORT_MASS_ASC);
    return Annotate(*this, settings);
  }
};

TEST(KirnFinder, IonTrapPatternsAreTheSameInAnyUnitOfIntensity) {
  constexpr double kWidth = 0.5;
  PeptideSpectrum ions(950.0, 1100.0, 0.1);
  // Overwrites what the constructor put there, so that the counting statistics below are the sole
  // noise. It has to come before the ions are added.
  std::ranges::fill(ions.y, 0.05);
  for (const Ion& ion : {Ion{962.48, 1, 400.0}, {1010.55, 1, 3000.0}, {1050.52, 2, 900.0}})
    ions.Add(ion, kWidth);
  std::mt19937 random;
  // Each point becomes a whole number of counts drawn around its expected value. With 0.05
  // expected, about 95 percent of the background points are zero. The generator has its default
  // seed, so the draws repeat from run to run.
  for (double& value : ions.y) value = std::poisson_distribution<int>(value)(random);

  for (const double unit : {1e-4, 1.0, 100.0}) {
    const TrapSpectrum spectrum(ions, unit);
    const CKirnResult result = spectrum.Annotated();
    ExpectIons(result, spectrum.ions, 0.05);
    for (const tagKirnFinderResult& found : result.GetResultRef())
      EXPECT_NEAR(found.m_dWidth / kWidth, 1.0, 0.05) << unit;
  }
}

TEST(KirnFinder, SingleIonsAreNoPatternsWithAnyBaseline) {
  constexpr double kHeightOfIon = 100.0;
  PeptideSpectrum spectrum(950.0, 1400.0, 0.02);
  std::ranges::fill(spectrum.y, 0.03);
  for (const double mz : {962.48, 1110.55, 1250.52}) spectrum.Add({mz, 1, 300.0}, 0.12);
  std::mt19937 random;
  // The draw is made in counts and scaled afterwards, so a single stray ion is a spike of 100.
  // About 22500 points with 0.03 expected give some 675 of them. The ion heights need the same
  // factor, which the next loop applies.
  for (double& value : spectrum.y)
    value = kHeightOfIon * std::poisson_distribution<int>(value)(random);
  for (Ion& ion : spectrum.ions) ion.height *= kHeightOfIon;
  for (int baseline = 0; baseline < 3; ++baseline) {
    CKirnParameter settings = SettingsFor(spectrum, CKirnParameter::SPECTRUM_TOF);
    // Replaces the 6.0 of SettingsFor, since the default threshold has to keep out the single ions
    // as well.
    settings.Set_ThreshSN(CKirnParameter::kDefaultThreshSN);
    settings.Set_UseTopHatBaseline(baseline == 1);
    settings.Set_UseMeanBaseline(baseline == 2);
    ExpectIons(Annotate(spectrum, settings), spectrum.ions);
  }
}

TEST(KirnFinder, IonTrapSpectraWithoutZerosAreMoreThanNoise) {
  PeptideSpectrum whole(950.0, 1100.0, 0.05, 50.0), zoom(1008.0, 1018.0, 0.02, 50.0);
  whole.Add({1010.55, 1, 3000.0}, 0.3);
  for (const Ion& ion : {Ion{1009.55, 1, 3000.0}, {1014.8, 1, 300.0}}) zoom.Add(ion, 0.2);
  for (const PeptideSpectrum& counts : {whole, zoom}) {
    for (const double highest : {3000.0, 100.0, 1.0}) {
      // The unit is chosen so that the highest point becomes 3000, 100 or 1.
      const TrapSpectrum spectrum(counts, highest / std::ranges::max(counts.y));
      ExpectIons(spectrum.Annotated(), spectrum.ions);
    }
  }
}

TEST(KirnFinder, HeavyPatternsAreReportedAtTheirMonoisotopicMass) {
  PeptideSpectrum spectrum(5700.0, 5780.0, 0.04);
  spectrum.Add({5730.6, 1, 5000.0}, 0.25);
  // At this mass the monoisotopic peak is much weaker than isotopes a few mz above it. A tolerance
  // of 0.03 fails any record that is off by even one isotope.
  ExpectIons(Annotate(spectrum, SettingsFor(spectrum, 3)), spectrum.ions, 0.03);
}

TEST(KirnFinder, NoPatternIsLostBetweenSegments) {
  // The masses put a different part of the pattern at 1100: for 1098.98 it is the second peak,
  // near 1099.98, and for the others the first, just below or just above.
  for (const double mz : {1098.98, 1099.9, 1099.99, 1100.03}) {
    const PeptideSpectrum spectrum = WithIons({{mz, 1, 1000.0}}, 1000.0, 1120.0);
    ExpectIons(Annotate(spectrum, SettingsFor(spectrum, 3)), spectrum.ions);
  }
}

TEST(KirnFinder, ARunKnowsNothingOfThoseBefore) {
  const PeptideSpectrum spectra[] = {WithIons({{1010.5, 1, 1e6}}, 1000.0, 1030.0),
                                     WithIons({{1020.5, 1, 500.0}, {1070.5, 1, 900.0}})};
  CKirnParameter settings = SettingsFor(spectra[0], 3);
  settings.Set_RelativeThresholdBasePeak(10.0);
  settings.Set_MaxNumberOfPeaks(UINT_MAX);
  CFinderBase finder = FinderWith(settings);
  // Goes from the strong spectrum to the weak one and back. A base peak of 1e6 left over from the
  // first run could push the ions of 500 and 900 below the relative threshold.
  for (const int i : {0, 1, 0}) {
    const CKirnResult result = Detect(finder, spectra[i]);
    ExpectIons(result, spectra[i].ions);
    EXPECT_TRUE(
        result.CheckEquivalence(Annotate(spectra[i], settings), -1, -1, -1, 0, 0, 1e-15, 0, 0, 0));
    // Copies the finder and assigns the copy back, so the next run also depends on the settings
    // surviving both operations.
    finder = CFinderBase(finder);
  }
}

TEST(KirnFinder, AClickOnAnyPeakGivesItsPatternAndChangesNoSetting) {
  PeptideSpectrum spectrum = WithIons({{1020.5, 1, 2000.0}, {1070.5, 1, 900.0}}),
                  other = WithIons({}, 1000.0, 1010.0);
  CFinderBase source = FinderWith(SettingsFor(spectrum, 3)), finder = source;
  int error = 0;
  CKirnResult result;
  // Without a prepared spectrum a click fails with an error, unlike a click that merely hits
  // nothing.
  EXPECT_FALSE(finder.PointDetect(1020.5, result, error));
  EXPECT_EQ(error, CQTXError::KIRN_OUT_OF_MEMORY);
  finder.PreparePointDetect(&other.x, &other.y, error);
  source.PreparePointDetect(&spectrum.x, &spectrum.y, error);
  // The assignment must replace the spectrum that finder had prepared. That one ends at 1010, so
  // the clicks near 1020 would find nothing in it.
  finder = source;

  // Clicks beside the first peak, on the second and 0.2 above the third. Each must give the whole
  // pattern, reported at 1020.5.
  for (const double mass : {1020.4, 1021.5, 1022.7}) {
    ASSERT_TRUE(finder.PointDetect(mass, result, error));
    ExpectIons(result, {spectrum.ions[0]});
  }
  // Between the patterns, outside the spectrum and not a number: nothing is found, and that is no
  // error.
  for (const double mass : {1045.0, 2000.0, std::nan("")}) {
    EXPECT_FALSE(finder.PointDetect(mass, result, error));
    EXPECT_EQ(error, CQTXError::QTX_OK);
  }
  // A full run after the clicks must still find both patterns, which it would not if a click had
  // narrowed the settings to its surroundings.
  ExpectIons(Detect(finder, spectrum), spectrum.ions);
}

TEST(KirnFinder, TheVectorsOfTheHostExplainTheSpectrum) {
  const PeptideSpectrum spectrum = WithIons({{1020.5, 1, 2000.0}});
  for (int variant = 0; variant < 3; ++variant) {
    // Three wrong sizes on purpose: the run has to fit the vectors to the spectrum. The settings
    // hold their addresses, so they must outlive the run.
    std::vector<double> baseline(3), noise, simulated(99999);
    CKirnParameter settings = SettingsFor(spectrum, 3);
    settings.Set_UseTopHatBaseline(variant == 1);
    settings.Set_UseMeanBaseline(variant == 2);
    settings.Set_AbInitioBaseline(&baseline);
    settings.Set_AverageDeviations(&noise);
    settings.Set_SimPeaks(&simulated);
    const CKirnResult result = Annotate(spectrum, settings);
    EXPECT_TRUE(result.GetSimPeaks().empty());
    ASSERT_EQ(simulated.size(), spectrum.y.size());
    // Index 1025 is the point at 1020.5, the top of the first peak, where baseline and simulated
    // peaks together must explain the measured value. Index 4000 lies at 1080, far from any peak.
    EXPECT_NEAR(baseline[1025] + simulated[1025], spectrum.y[1025], 100.0) << variant;
    EXPECT_GT(noise[4000], 0.0);
  }
}

TEST(KirnFinder, LimitsKeepPatternsOut) {
  struct Stop : IRequest {
    bool ContinueCalculation() override { return false; }
  } stop;
  const PeptideSpectrum spectrum =
      WithIons({{1020.5, 1, 5000.0}, {1045.5, 1, 400.0}, {1070.5, 1, 1500.0}});
  // Applies one setter to fresh settings and names the ions that must remain by their index. The
  // parameters are auto because the setters take different types.
  const auto expect = [&](auto set, auto value, std::vector<int> kept) {
    CKirnParameter settings = SettingsFor(spectrum, 3);
    (settings.*set)(value);
    std::vector<Ion> ions;
    for (const int i : kept) ions.push_back(spectrum.ions[i]);
    ExpectIons(Annotate(spectrum, settings), ions);
  };
  using P = CKirnParameter;
  expect(&P::Set_StartMass, 1030.0, {1, 2});
  expect(&P::Set_EndMass, 1060.0, {0, 1});
  expect(&P::Set_ExclusionMassRanges, std::vector{1060.0, 1080.0}, {0, 1});
  expect(&P::Set_MinimumIntensity, 1000.0, {0, 2});
  // Ion 0 is both the highest and the lightest, so it is the one expected whether the limit counts
  // by height or by mass.
  expect(&P::Set_MaxNumberOfPeaks, 1u, {0});
  expect(&P::Set_GoodnessThreshold, 1e30, {});
  expect(&P::Set_ChargeLimit, 0, {});
  // The request refuses to continue whenever it is asked. The run then ends without an error and
  // keeps the pattern it already has.
  expect(&P::Set_IRequest, &stop, {0});
}

TEST(KirnFinder, BroadPeaksAreFragmentsAndGo) {
  const PeptideSpectrum spectrum = WithIons({{1020.5, 1, 5000.0}, {1070.5, 1, 1500.0}});
  CKirnParameter settings = SettingsFor(spectrum, 1);
  for (const double width : {0.1, 0.15}) {
    settings.Set_WidthFragments(width);
    settings.Set_RemoveFragments(true);
    // The peaks are 0.12 wide: broader than a limit of 0.1, which makes them fragments, and
    // narrower than 0.15. Without removal they stay in the result and are merely marked.
    EXPECT_EQ(Annotate(spectrum, settings).Size(), width < 0.12 ? 0u : 2u);
    settings.Set_RemoveFragments(false);
    const CKirnResult all = Annotate(spectrum, settings);
    ExpectIons(all, spectrum.ions);
    for (const auto& pattern : all.GetResultRef()) EXPECT_EQ(pattern.IsPSD, width < 0.12);
  }
}

TEST(KirnFinder, PeaksOfLinearInstrumentsAreFoundWherePointsLieSomeMzApart) {
  constexpr double kStep = 3.0, kWidth = 18.0;
  for (const int kind : {CKirnParameter::SPECTRUM_LINEAR, CKirnParameter::SPECTRUM_FRAGMENTS}) {
    PeptideSpectrum spectrum(2000.0, 9000.0, kStep);
    for (const double mz : {3000.0, 5733.5, 8564.0}) spectrum.Add({mz, 1, 2000.0}, kWidth);
    const CKirnResult result = Annotate(spectrum, SettingsFor(spectrum, kind));
    ASSERT_EQ(result.Size(), 3u) << kind;
    // Checks count and mass but not charge, since peaks 18 wide show no isotopes. The tolerance is
    // half a width, 9.
    for (int i = 0; i < 3; ++i)
      EXPECT_NEAR(result.GetResultRef()[i].m_dMass, spectrum.ions[i].mz, 0.5 * kWidth) << kind;
  }
}

TEST(KirnFinder, CentroidsCountTheTailsOfPeaks) {
  constexpr double kTail = 0.06;
  PeptideSpectrum spectrum(1000.0, 1050.0, 0.02);
  const LineList lines = PeptidePattern(1020.5 - kSimulatedProtonMass, 1);
  // An exponential tail moves the mean of a peak up by its own length, so the expected centroid
  // starts at kTail and the weighted mean of the lines is added to it.
  double centroid = kTail, sum = 0.0;
  for (const double share : lines.intensities) sum += share;
  for (std::size_t k = 0; k < lines.size(); ++k) {
    centroid += lines.masses[k] * lines.intensities[k] / sum;
    for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
      spectrum.y[i] += 600.0 * lines.intensities[k] *
                       TailedGaussian{0.05, kTail}.At(spectrum.x[i] - lines.masses[k]);
    }
  }
  for (const bool fitsTails : {true, false}) {
    CKirnParameter settings = SettingsFor(spectrum, 1);
    settings.Set_UseEMGForTOF(fitsTails);
    const CKirnResult result = Annotate(spectrum, settings);
    ASSERT_EQ(result.Size(), 1u);
    const tagKirnFinderResult& pattern = result.GetResultRef()[0];
    EXPECT_NEAR(pattern.TauEMG, fitsTails ? kTail : 0.0, 0.002);
    // The same centroid is expected whether or not the fit has a tail. One that ignored the tail
    // would be 0.06 too low, more than the tolerance of 0.025.
    EXPECT_NEAR(pattern.MassCentroid, centroid, 0.025);
  }
}

TEST(KirnFinder, PeaksWithoutIsotopesHaveNoTrustedCharge) {
  for (const int kind : {1, 3, 8}) {
    for (const double width : {0.15, 0.4}) {
      PeptideSpectrum spectrum(1000.0, 1050.0, 0.02);
      // A bare Gaussian instead of an ion, so there are no isotopes whose spacing could prove a
      // charge. A record is still expected, with TrustCharge false.
      Gaussian{1025.5, width / kWidthOfSigma, 2000.0}.AddTo(spectrum.y, 1000.0, 0.02);
      const CKirnResult result = Annotate(spectrum, SettingsFor(spectrum, kind));
      ASSERT_EQ(result.Size(), 1u) << kind;
      EXPECT_FALSE(result.GetResultRef()[0].TrustCharge) << kind;
    }
  }
}

TEST(KirnFinder, PeaksCutOffByTheDetectorLeaveNoFalsePatterns) {
  PeptideSpectrum spectrum =
      WithIons({{1020.5, 1, 9000.0}, {1045.5, 1, 1000.0}, {1070.5, 1, 4000.0}});
  // Cuts the ions of 9000 and 4000 and leaves the one of 1000 whole. ExpectIons still compares
  // with the uncut heights, so 9000 must be recovered to within 25 percent though no point exceeds
  // 1500.
  for (double& value : spectrum.y) value = std::min(value, 1500.0);
  ExpectIons(Annotate(spectrum, SettingsFor(spectrum, 1)), spectrum.ions);
}

TEST(KirnFinder, IsotopesThatMergeBelowTheLimitOfTheDetectorKeepTheirHeight) {
  PeptideSpectrum spectrum(980.0, 1050.0, 0.05);
  spectrum.Add({1010.5, 1, 2e5}, 0.5);
  spectrum.Add({1030.5, 1, 5000.0}, 0.5);
  for (double& value : spectrum.y) value = std::min(value, 1e4);
  const CKirnResult result = Annotate(spectrum, SettingsFor(spectrum, 4));
  bool hasNeighbour = false;
  // The number of records from the cut pattern is left open. What counts is that none reaches the
  // true height of 2e5 and that the whole neighbour at 1030.5 is still found.
  for (const tagKirnFinderResult& found : result.GetResultRef()) {
    EXPECT_LT(found.m_dIntensity, 2e5);
    hasNeighbour |= std::abs(found.m_dMass - 1030.5) < 0.05;
  }
  EXPECT_TRUE(hasNeighbour);
}

TEST(KirnFinder, AnICRCalibratorIsEnoughToReadSeriesOfCharges) {
  const CCalibrator calibrator = SevenTesla(4.0, 1 << 17);
  PeptideSpectrum spectrum = WithIons({});
  spectrum.calibrator = calibrator;
  spectrum.y.assign(1 << 17, 100.0);
  // Takes the masses from the calibrator in place of the even grid of WithIons. Both vectors must
  // have their new content before the ions are added, so that the peaks lie on these points.
  calibrator.IndexToMass(0, (1 << 17) - 1, spectrum.x);
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, PeptideSpectrum::kNoise);
  for (double& value : spectrum.y) value += noise(random);
  for (int z = 1; z <= 4; ++z) spectrum.Add({Partner({1612.31, 1, 0.0}, z), z, 4000.0 / z}, 0.05);
  // No kind of spectrum is set here; the calibrator alone has to tell the finder what it deals
  // with.
  CKirnParameter settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_ThreshSN(6.0);
  settings.Set_MaxNumberOfPeaksCriteria(CKirnParameter::SORT_MASS_ASC);
  ExpectIons(Annotate(spectrum, settings), spectrum.ions);
}

TEST(KirnFinder, AWeakLabelledPartnerIsKept) {
  const PeptideSpectrum spectrum = WithIons({{1020.5, 1, 3000.0}, {1026.52, 1, 150.0}});
  CKirnParameter settings = SettingsFor(spectrum, 1);
  settings.Set_ThreshSN(3.0);
  // The partner lies exactly this difference above the first ion, with a twentieth of its height.
  settings.Set_ICATMassDifferences({6.02});
  ExpectIons(Annotate(spectrum, settings), spectrum.ions);
}

TEST(KirnFinder, LabelledPartnersAreFoundBelowTheThreshold) {
  const PeptideSpectrum spectrum =
      WithIons({{1020.5, 1, 5000.0}, {1029.5, 1, 200.0}, {1038.5, 1, 3000.0}});
  for (const bool isMultiplex : {false, true}) {
    CKirnParameter settings = SettingsFor(spectrum, 1);
    settings.Set_DoChemicalDenoising(false);
    settings.Set_ThreshSN(60.0);
    settings.Set_ICATMassDifferences({9.0, 18.0});
    settings.Set_ICATMultiplex(isMultiplex);
    const CKirnResult result = Annotate(spectrum, settings);
    ExpectIons(result, spectrum.ions);
    // ExpectIons returns to this test even when it fails, so at(0) guards against an empty result.
    // The record of the lightest ion lists its own height and those of its partners at 9 and 18 in
    // ascending order; in multiplex mode the list stays empty.
    const std::vector<double>& heights = result.GetResultRef().at(0).IntensitiesICATPatterns;
    ASSERT_EQ(heights.size(), isMultiplex ? 0u : 3u);
    for (std::size_t i = 0; i < heights.size(); ++i)
      EXPECT_NEAR(heights[i] / spectrum.ions[i].height, 1.0, 0.05);
  }
}

TEST(KirnFinder, RefusesWhatItCannotWorkWith) {
  PeptideSpectrum spectrum = WithIons({{1010.5, 1, 2000.0}}, 1000.0, 1030.0);
  CFinderBase finder(CFinderBase::KIRN_FINDER);
  int error = 0;
  const auto codeOf = [&](const CParameter& settings) {
    // The comma makes the call first and then returns the code that it left in error.
    return finder.SetParameter(settings, error), error;
  };
  CKirnParameter settings;
  EXPECT_EQ(codeOf(CSumPeakFinderParameter()), CQTXError::KIRN_WRONG_PARAMETERCLASS);
  EXPECT_EQ(codeOf(settings), CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR);
  // Refused settings are remembered: the run reports the same code as SetParameter did.
  Detect(finder, spectrum, CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR);
  // A calibrator that is present but default constructed counts as missing.
  settings.Set_Calibrator(CCalibrator());
  EXPECT_EQ(codeOf(settings), CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR);
  settings = SettingsFor(spectrum, 3);
  // The ranges are pairs of start and end, so a single value is refused. Unlike a missing
  // calibrator this does not block the run that follows, which still finds its pattern.
  settings.Set_ExclusionMassRanges({1.0});
  EXPECT_EQ(codeOf(settings), CQTXError::KIRN_PARAMETER_EXCLUSIONMASSRANGES);
  EXPECT_EQ(Detect(finder, spectrum).Size(), 1u);
  CSumPeakFinderResult columns;
  finder.GetResult(columns, error);
  EXPECT_EQ(error, CQTXError::KIRN_WRONG_RESULTCLASS);

  settings = SettingsFor(spectrum, 3);
  // SetParameter accepts this string; the parse error appears during the run.
  settings.Set_BuildingBlockStrings({"Xx 2"});
  Annotate(spectrum, settings, CQTXError::STOECHIOMETRY_PARSE);
  // The bad string is still set, so this also fixes an order: the start mass is checked before the
  // string is parsed.
  settings.Set_StartMass(10001.0);
  Annotate(spectrum, settings, CQTXError::KIRN_STARTMASS_TOOHIGH);
  spectrum.x.pop_back();
  // x is now one point shorter than y. The empty result also shows that the pattern of the earlier
  // run is not handed out again.
  EXPECT_EQ(Detect(finder, spectrum, CQTXError::KIRN_ABINITIOBASELINE_ARRAYSIZE).Size(), 0u);
  spectrum.y.clear();
  Detect(finder, spectrum, CQTXError::KIRN_DATAVECTORS);
  EXPECT_EQ(CKirnP_DetectPeaks().Do_KirnPeak(nullptr), CQTXError::KIRNIMP_NOTME);
}

TEST(KirnFinder, ASettingThatIsNaNDoesNotPassForAnEmptySpectrum) {
  using P = CKirnParameter;
  const PeptideSpectrum spectrum = WithIons({{1010.5, 1, 2000.0}}, 1000.0, 1030.0);
  void (P::*const setters[])(double) = {&P::Set_ThreshSN,
                                        &P::Set_StartMass,
                                        &P::Set_EndMass,
                                        &P::Set_MinimumIntensity,
                                        &P::Set_MaximumIntensity,
                                        &P::Set_IsoDistLevel,
                                        &P::Set_HalvornElectronicNoise};
  CFinderBase finder(CFinderBase::KIRN_FINDER);
  int error = 0;
  // Comparisons with NaN are false, so such a limit could quietly reject every candidate and look
  // like a spectrum without peaks. Each setter is tried alone and must lead to an error in both
  // calls.
  for (const auto set : setters) {
    P settings = SettingsFor(spectrum, 3);
    (settings.*set)(std::nan(""));
    finder.SetParameter(settings, error);
    EXPECT_EQ(error, CQTXError::KIRN_PARAMETERS_NOTSET);
    Detect(finder, spectrum, CQTXError::KIRN_PARAMETERS_NOTSET);
  }
  // The same finder must recover once it gets valid settings.
  finder.SetParameter(SettingsFor(spectrum, 3), error);
  ExpectIons(Detect(finder, spectrum), spectrum.ions);
}

TEST(KirnFinder, SurvivesSpectraThatAreNone) {
  std::mt19937 random;
  // 66 is 2 * 3 * 11, so every combination of start, step choice and kind occurs; round % 11 also
  // brings in kind 0.
  for (int round = 0; round < 66; ++round) {
    PeptideSpectrum spectrum(round % 2 == 0 ? 5.0 : 900.0, 1000.0, round % 3 == 0 ? 0.5 : 0.05);
    // The first 22 rounds have 1 to 6 points, the others 150.
    const std::size_t size = round < 22 ? 1 + round / 4 : 150;
    spectrum.x.resize(size);
    spectrum.y.resize(size);
    const double values[] = {0.0, 1e4, -1e4, 1e300, HUGE_VAL, std::nan("")};
    for (double& value : spectrum.y) {
      // About one point in six is replaced. The first 44 rounds draw from zero and plus or minus
      // 1e4, the later ones also from 1e300, infinity and NaN.
      if (random() % 6 == 0) value = values[random() % (round < 44 ? 3 : 6)];
    }
    CFinderBase finder = FinderWith(SettingsFor(spectrum, round % 11));
    int error = 0;
    // The error is left unchecked because a refusal is as good as a result here. Any record that
    // does come back must have a finite mass and goodness, and one sum tests both.
    finder.Detect(&spectrum.x, &spectrum.y, error);
    CKirnResult result;
    finder.GetResult(result, error);
    for (const auto& record : result.GetResultRef())
      EXPECT_TRUE(std::isfinite(record.m_dMass + record.m_dGoodness));
  }
}

}  // namespace
}  // namespace ZELM::QTX
