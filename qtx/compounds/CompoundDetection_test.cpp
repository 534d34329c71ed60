/*
 * Runs the detection on simulated measurements whose ions are known and compares what it finds
 * with them. A test builds spectra, from a SimulatedRun, from a few ions through RunOf or line by
 * line, passes them with settings to Detect and checks the compounds, often through
 * ExpectPeptides. Detect also watches the error code and the progress of each run that goes
 * through it. Tests that need the detection object itself, for a background from the host, for
 * stopping or for error codes, call it directly.
 */
#include "qtx/compounds/CompoundDetection.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <random>
#include <ranges>

#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/spectraseq/SequenceViews.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/testing/Runs.h"
#include "qtx/testing/SimulatedRun.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Spectra = boost::shared_ptr<ISpectraSeqAccess>;

// The base on which tests change single settings. It names no peak finder for profiles, so a test
// that detects in profiles has to add one.
CCompoundDetectionParameter Settings() {
  CCompoundDetectionParameter settings;
  settings.Set_MassAccuracy(10.0, true);
  settings.Set_MaxNumOfCharges(6);
  settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, {});
  return settings;
}

std::list<CCompound> Detect(const CCompoundDetectionParameter& settings, const Spectra& profiles,
                            const Spectra& lines) {
  CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V2);
  detection.SetParameter(settings);
  CQTXError::ERRORCODES error;
  WatchingHost host;
  detection.Detect(error, profiles, lines, &host, &host);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // Progress may fall back by no more than rounding. It must end at 1 when compounds are found,
  // but nothing is asked of it when the result is empty.
  for (std::size_t i = 1; i < host.progress.size(); ++i)
    EXPECT_GE(host.progress[i], host.progress[i - 1] - 1e-12);
  const std::list<CCompound>& compounds = detection.GetResult().Get_Compounds();
  if (!compounds.empty()) {
    EXPECT_NEAR(host.progress.back(), 1.0, 1e-12);
  }
  // compounds refers into detection, so returning by value makes a copy before that object ends.
  return compounds;
}

// Equal numbers and a match for each peptide together rule out missing and surplus compounds, as
// long as no two peptides lie within the tolerances of each other. These are 1e-5 of the mass and
// one unit of time, so isomers are told apart by time alone.
void ExpectPeptides(const std::list<CCompound>& compounds, const SimulatedRun& run) {
  EXPECT_EQ(compounds.size(), run.peptides.size());
  for (const auto& [mass, time, height, charges] : run.peptides) {
    const auto found = std::ranges::find_if(compounds, [&](const CCompound& compound) {
      double neutral = 0.0;
      compound.Get_MassM(neutral);
      return std::abs(neutral - mass) < 1e-5 * mass && std::abs(compound.Get_Time() - time) < 1.0;
    });
    // A failed ASSERT leaves this function, so found is not dereferenced below when it is the end
    // of the list.
    ASSERT_NE(found, compounds.end()) << mass;
    std::vector<int> seen;
    for (const CCompoundChargeState& state : found->Get_CompoundChargeStates()) {
      // The charges of a simulated peptide carry their sign. For mass 1000.5 and charge 2 the line
      // lies at (1000.5 + 2 * 1.00728) / 2 = 501.257; a negative charge takes protons away
      // instead.
      seen.push_back(state.Get_Polarity() * static_cast<int>(state.Get_Charge()));
      const double mz = (mass + seen.back() * kSimulatedProtonMass) / state.Get_Charge();
      EXPECT_NEAR(state.Get_MonoIsotopicMass(), mz, 1e-5 * mz);
      EXPECT_GE(state.Get_NumberOfIsotopes(), 3u);
    }
    EXPECT_THAT(seen, testing::UnorderedElementsAreArray(charges)) << mass;
  }
}

// Two peptides within a narrow range of masses.
SimulatedRun SmallRun() {
  // At their charges the two appear at 501.257 and 505.274, inside the range from 500 to 510.
  return {.peptides = {{1000.5, 20.0, 1e5, {2}}, {1512.8, 30.0, 2e5, {3}}},
          .spectra = 50,
          .lowestMass = 500.0,
          .highestMass = 510.0,
          .noiseLines = 1};
}

TEST(CompoundDetection, FindsEveryPeptideOnce) {
  const SimulatedRun run = DozenPeptides();
  const Spectra lines = run.Lines();
  CCompoundDetectionParameter settings = Settings();
  ExpectPeptides(Detect(settings, nullptr, lines), run);

  // Smoothing and a higher limit for the charge must not change what is found.
  settings.Set_SmoothData(true);
  settings.Set_MaxNumOfCharges(8);
  ExpectPeptides(Detect(settings, nullptr, lines), run);
}

TEST(CompoundDetection, EveryStrategyFindsThemInEveryUnit) {
  // Six isomers elute one after the other.
  SimulatedRun isomers = SmallRun();
  isomers.spectra = 140;
  isomers.peptides.clear();
  // The tops lie at 20, 40 and so on up to 120, and all have the same mass, so only time separates
  // them.
  for (double time = 20.0; time < 140.0; time += 20.0) {
    isomers.peptides.push_back({1000.5, time, 1e5, {2}});
  }
  for (const double unit : {1.0, 1e-5, 1e-12}) {
    SimulatedRun run = DozenPeptides();
    // Noise and signal shrink by the same factor, so the result must not depend on an absolute
    // height: at 1e-12 a peptide of height 1e5 is only 1e-7 high.
    run.noise *= unit;
    for (SimulatedRun::Peptide& peptide : run.peptides) peptide.height *= unit;
    for (const int strategy : {1, 2, 3}) {
      SCOPED_TRACE(testing::Message() << strategy << " " << unit);
      CCompoundDetectionParameter settings = Settings();
      settings.Set_ChromPeakFinderParameter(CChromPeakFinder::STRATEGY_ID(strategy), {});
      ExpectPeptides(Detect(settings, nullptr, run.Lines()), run);
      ExpectPeptides(Detect(settings, nullptr, isomers.Lines()), isomers);
    }
  }
}

TEST(CompoundDetection, FindsNegativeIonsWithoutALimitToTheCharge) {
  SimulatedRun run = SmallRun();
  run.peptides = {{1500.7, 25.0, 1e5, {-2, -3}}};
  CCompoundDetectionParameter settings = Settings();
  settings.Set_Polarity(-1);
  // -1u is the largest unsigned value, 4294967295, so the detection must cope with a limit that no
  // real charge reaches.
  settings.Set_MaxNumOfCharges(-1u);
  CChromPeakFinderParameter unsmoothed;
  unsmoothed.Set_SmoothingWidth(0);
  settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, unsmoothed);
  ExpectPeptides(Detect(settings, nullptr, run.Lines()), run);
}

// Serves the lines of a run as finished peak lists, each peak with a mass, a height and a signal
// to noise ratio. It holds its own copy of the run it is given.
struct PeakListRun : CVectorSSA, IPeakListSeqAccess {
  explicit PeakListRun(const CVectorSSA& lines) : CVectorSSA(lines) {}

  using CVectorSSA::Load_Spectrum;
  using IPeakListSeqAccess::Load_Spectrum;
  // This override would hide the other overloads of both bases. The using declarations bring them
  // back, and the call with x and y below needs that.
  ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks, CCalibrator&,
                           E_TypeOfSpectrum&) const override {
    std::vector<double> x, y;
    Load_Spectrum(i, x, y);
    peaks.Resize(x.size());
    for (std::size_t k = 0; k < x.size(); ++k) {
      peaks.GetResultRef()[k].Set_Mass(x[k]);
      peaks.GetResultRef()[k].Set_Intensity(y[k]);
      // The noise is taken as 50 everywhere, so a line of height 1e5 gets a ratio of 2000.
      peaks.GetResultRef()[k].Set_SNRatio(y[k] / 50.0);
    }
    return CQTXError::QTX_OK;
  }
};

TEST(CompoundDetection, ProfilesLinesAndPeakListsGiveTheSameCompounds) {
  const SimulatedRun run = SmallRun();
  const Spectra profiles = run.Profiles(20000.0, 0.005);
  CSumPeakFinderParameter finder;
  finder.Set_PeakWidth(0.025);
  finder.Set_Noise(10.0);
  finder.Set_MaxNumberOfPeaks(100);
  finder.Set_MaxNumberOfPeaksCriteria(CBaseFinderParameter::SORT_INTENSITY_DESC);
  CCompoundDetectionParameter settings = Settings();
  // Only the calls with profiles need this finder. The others get the same settings, so that the
  // kind of input is all that differs.
  settings.Set_PeakFinderParameter(CFinderBase::SUM_PEAK_FINDER, finder);

  ExpectPeptides(Detect(settings, profiles, nullptr), run);
  ExpectPeptides(Detect(settings, nullptr, run.Lines()), run);
  ExpectPeptides(Detect(settings, nullptr, boost::make_shared<PeakListRun>(*run.Lines())), run);

  // Exports leave out the points that are zero.
  const auto withoutZeros = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::PROFILE_SPECTRUM);
  ForEachSpectrum(*profiles, {nullptr, nullptr}, [&](const RunSpectrum& all) {
    LineList points;
    for (std::size_t k = 0; k < all.x.size(); ++k) {
      // Points at or below 0.001 go, which leaves gaps in the mass axis and lets its length differ
      // from spectrum to spectrum.
      if (all.y[k] > 0.001) points.Add(all.x[k], all.y[k]);
    }
    return withoutZeros->Add_Spectrum(all.time, points.masses, points.intensities, all.calibrator);
  });
  ExpectPeptides(Detect(settings, withoutZeros, nullptr), run);

  SimulatedRun longer = run;
  // The longer run adds spectra but no peptides, so run still tells what to expect. The switches
  // below pile up: the second call has both on, and so has the last one, which gets lines instead
  // of profiles.
  longer.spectra = 140;
  settings.Set_BackgroundSubtraction(true);
  ExpectPeptides(Detect(settings, longer.Profiles(20000.0, 0.005), nullptr), run);
  settings.Set_BackgroundSubtractionFromProfile(true);
  ExpectPeptides(Detect(settings, longer.Profiles(20000.0, 0.005), nullptr), run);
  ExpectPeptides(Detect(settings, nullptr, longer.Lines()), run);
}

TEST(CompoundDetection, FindsPeaksOfAFewSpectraButNoBackground) {
  SimulatedRun run = DozenPeptides();
  run.peakSigma = 1.2;
  for (SimulatedRun::Peptide& peptide : run.peptides) peptide.height *= 10.0;
  const auto lines = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  std::mt19937 random;
  // A pair of lines one isotope apart stays at about 20000 through the whole run and varies by
  // about 1000. It looks like an ion in each single spectrum but never elutes, so it must not be
  // reported.
  std::normal_distribution<double> background(2e4, 1e3);
  // The spectrum is taken by value, so lines can be added to it before it is stored.
  run.ForEachSpectrum([&](double time, LineList spectrum) {
    const double height = background(random);
    spectrum.Add(1600.0, height);
    spectrum.Add(1601.003, 0.8 * height);
    lines->Add_Spectrum(time, spectrum.masses, spectrum.intensities);
  });
  CCompoundDetectionParameter settings = Settings();
  // The narrow peaks cover few spectra, so five points have to be enough for one.
  settings.Set_MinTimePoints(5);
  ExpectPeptides(Detect(settings, nullptr, lines), run);
}

TEST(CompoundDetection, ASpectrumThatIsTooStrongRepeatsNoIon) {
  const SimulatedRun run = SmallRun();
  for (double strong = 10.0; strong < 40.0; ++strong) {
    const auto lines = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
    run.ForEachSpectrum([&](double time, LineList spectrum) {
      // One spectrum after another from 10 to 39 is tripled, which puts the spike on the flanks
      // and tops of both peptides. The comparison is exact, so it matches only spectra at whole
      // times.
      for (double& height : spectrum.intensities) height *= time == strong ? 3.0 : 1.0;
      lines->Add_Spectrum(time, spectrum.masses, spectrum.intensities);
    });
    EXPECT_EQ(Detect(Settings(), nullptr, lines).size(), run.peptides.size()) << strong;
  }
}

TEST(CompoundDetection, ARippleOfItsHeavierIsotopesRepeatsNoIon) {
  SimulatedRun run = SmallRun();
  run.peptides = {{1000.5, 50.0, 1e5, {2}}};
  run.peakSigma = 8.0;
  run.spectra = 100;
  // Mass 1000.5 with charge 2 shows at 501.257. Other compounds may turn up, but this ion must be
  // there exactly once.
  const auto isIon = [](const CCompound& found) {
    return std::abs(found.Get_Mass() - 501.257) < 0.01;
  };
  for (double weak = 40.0; weak < 60.0; ++weak) {
    const auto lines = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
    run.ForEachSpectrum([&](double time, LineList spectrum) {
      for (std::size_t k = 0; k < spectrum.size(); ++k) {
        // The bound lies between the first isotope at 501.257 and the second near 501.76, so the
        // first keeps its height while the heavier ones get a dent at this time.
        if (time == weak && spectrum.masses[k] > 501.5) spectrum.intensities[k] *= 0.5;
      }
      lines->Add_Spectrum(time, spectrum.masses, spectrum.intensities);
    });
    EXPECT_EQ(std::ranges::count_if(Detect(Settings(), nullptr, lines), isIon), 1) << weak;
  }
}

// The finder leaves the trace of their first isotope in one piece.
TEST(CompoundDetection, IsomersWithAValleyBetweenThemAreTwo) {
  SimulatedRun run = SmallRun();
  // The tops are 11 apart and the second is 0.4 times as high as the first. As the finder does not
  // split them, the detection itself has to.
  run.peptides = {{1000.5, 20.0, 1e5, {2}}, {1000.5, 31.0, 4e4, {2}}};
  CCompoundDetectionParameter settings = Settings();
  settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V1, {});
  EXPECT_EQ(Detect(settings, nullptr, run.Lines()).size(), run.peptides.size());
}

// Two isomers elute three minutes apart.
TEST(CompoundDetection, TheUnitOfTimeDoesNotMatter) {
  SimulatedRun run = SmallRun();
  run.peptides = {{1512.8, 30.0, 2e5, {3, 2}}, {1512.8, 210.0, 2e5, {2, 3}}};
  run.spectra = 240;
  const auto inMinutes = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  run.ForEachSpectrum([&](double time, const LineList& lines) {
    // Only the times change, so a limit in the detection that is fixed in seconds would show up
    // here as a different result.
    inMinutes->Add_Spectrum(time / 60.0, lines.masses, lines.intensities);
  });
  const std::list<CCompound> expected = Detect(Settings(), nullptr, run.Lines());
  const std::list<CCompound> found = Detect(Settings(), nullptr, inMinutes);
  ExpectPeptides(expected, run);
  ASSERT_EQ(found.size(), expected.size());
  // The lists are walked side by side, so both runs must give the compounds in the same order. An
  // area is height times time and is therefore 60 times smaller in minutes.
  for (auto a = found.begin(), b = expected.begin(); a != found.end(); ++a, ++b) {
    EXPECT_EQ(a->Get_NumberOfChargeStates(), 2u);
    EXPECT_NEAR(60.0 * a->Get_Area(), b->Get_Area(), 1e-3 * b->Get_Area());
  }
}

// Protonated alanine with its 13C and 15N peaks, and a spectrum of its fragments after each.
TEST(CompoundDetection, ASmallMoleculeIsOneCompound) {
  // Each mass comes with its share of the height. The two heavier lines differ by just 0.0063,
  // about 70 parts per million, and both have to end up in the compound of the first.
  const std::pair<double, double> ions[] = {{90.0550, 1.0}, {91.0520, 0.0037}, {91.0583, 0.0324}};
  const auto spectra = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  const auto msmsIndices = boost::make_shared<std::vector<int>>();
  for (double time = 0.0; time < 100.0; ++time) {
    const double height = ElutionProfile::OfHeight(50.0, 4.0, 1e6).At(time);
    LineList lines, fragments;
    // A background line that jumps with each spectrum: 80.0, 80.35, 80.7 and so on. As 7 and 100
    // have no common factor, no place repeats within the 100 spectra, so the line forms no trace.
    lines.Add(80.0 + 0.05 * std::fmod(7.0 * time, 100.0), 100.0);
    for (const auto& [mass, share] : ions) {
      if (share * height > 100.0) lines.Add(mass, share * height);
    }
    fragments.Add(44.0495, 100.0 + 0.5 * height);
    // The fragment spectra contain a line almost at the mass of the ion itself, so mixing them
    // with the others would disturb its trace.
    fragments.Add(90.0552, 100.0 + 0.1 * height);
    spectra->Add_Spectrum(time, lines.masses, lines.intensities);
    spectra->Add_Spectrum(time + 0.5, fragments.masses, fragments.intensities);
    // There is one entry for each spectrum, in the order of adding: -1 for the one with the ions,
    // 0 for the fragments after it.
    msmsIndices->insert(msmsIndices->end(), {-1, 0});
  }
  CQTXError::ERRORCODES error;
  const auto precursors = boost::make_shared<std::vector<double>>(msmsIndices->size());
  const auto run = boost::make_shared<CMSnSSA>(spectra, msmsIndices, precursors, error);
  CCompoundDetectionParameter settings = Settings();
  // With singletons kept, a heavier isotope that was left over would be counted and break the
  // expected size of 1.
  settings.Set_RemoveSingletons(false);
  const std::list<CCompound> compounds = Detect(settings, nullptr, run);
  ASSERT_EQ(compounds.size(), 1u);
  double mass = 0.0;
  compounds.front().Get_MassM(mass);
  // This is 90.0550 less one proton of 1.0073.
  EXPECT_NEAR(mass, 89.0477, 0.001);

  msmsIndices->assign(msmsIndices->size(), 0);  // nothing but fragments is taken whole
  EXPECT_FALSE(Detect(settings, nullptr, run).empty());
}

TEST(CompoundDetection, ForProteomicsThePatternMustBeThatOfAPeptide) {
  // The second isotope of the pair at 600 is six times the first.
  SimulatedRun run = SmallRun();
  // The peptide of mass 1000.5 is the only one left in the run.
  run.peptides.pop_back();
  const auto lines = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  run.ForEachSpectrum([&](double time, LineList spectrum) {
    const double height = 200.0 + ElutionProfile::OfHeight(25.0, 3.0, 1e4).At(time);
    spectrum.Add(600.0, height);
    spectrum.Add(601.003, 6.0 * height);
    lines->Add_Spectrum(time, spectrum.masses, spectrum.intensities);
  });
  CCompoundDetectionParameter settings = Settings();
  // By default the pair passes as well, so it is its pattern and not its trace that rules it out
  // below.
  EXPECT_EQ(Detect(settings, nullptr, lines).size(), 2u);
  settings.Set_Proteomics(true);
  ExpectPeptides(Detect(settings, nullptr, lines), run);
}

struct Ion {
  double mass, height;
  double time = 50.0;
  int gap = 0;  // so many spectra lack it after every two that have it
};

// A run of 100 spectra, a second apart, in which each ion elutes over some twenty of them.
Spectra RunOf(const std::vector<Ion>& ions) {
  const auto run = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  for (int i = 0; i < 100; ++i) {
    LineList lines;
    // The background line visits 100 different places between 400 and 405, one for each spectrum,
    // and so forms no trace.
    lines.Add(400.0 + 0.05 * (7 * i % 100), 100.0);
    for (const Ion& ion : ions) {
      const double height = ElutionProfile::OfHeight(ion.time, 4.0, ion.height).At(i);
      // With a gap of 2 the spectra 0, 1, 4 and 5 have the ion while 2, 3, 6 and 7 lack it; with 0
      // the condition always holds. Heights up to 100 are left out, so a weaker ion covers fewer
      // spectra, and the test of the weak first isotope relies on that.
      if (height > 100.0 && i % (ion.gap + 2) < 2) lines.Add(ion.mass, height);
    }
    run->Add_Spectrum(i, lines.masses, lines.intensities);
  }
  return run;
}

TEST(CompoundDetection, EachSettingDecidesWhatIsOneCompound) {
  using P = CCompoundDetectionParameter;
  // The charge and the number of isotopes of each compound, by mass; a trace alone has charge 0.
  using Found = std::vector<std::pair<int, int>>;
  // In each case one setting tips the result. Isotopes lie 1.00235 apart at charge 1, so 503.00705
  // is the fourth with the third missing, and 501.03 misses its place by 0.02765, just within the
  // offset of 0.03. Steps of 0.33412 mean charge 3, which a limit of 2 forbids. The intensity
  // cases have ratios of 10, too steep for a factor of 3, and of 100, which passes only with the
  // check off.
  const struct {
    const char* setting;
    std::vector<Ion> ions;  // in ascending mass
    std::function<void(P&)> set;
    Found byDefault, found;
  } cases[] = {
      {"MinimalCorrelation",
       {{500.0, 1e5}, {501.00235, 6e4, 53.0}},
       [](P& p) { p.Set_MinimalCorrelation(0.95); },
       {{1, 2}},
       {{0, 1}, {0, 1}}},
      {"MinTimePoints",
       {{500.0, 1e5}, {501.00235, 6e4}},
       [](P& p) { p.Set_MinTimePoints(40); },
       {{1, 2}},
       {}},
      {"TimePointGaps",
       {{500.0, 1e5, 50.0, 2}, {501.00235, 6e4, 50.0, 2}},
       [](P& p) { p.Set_TimePointGaps(2); },
       {},
       {{1, 2}}},
      {"IsotopeGaps",
       {{500.0, 1e5}, {501.00235, 6e4}, {503.00705, 2e4}},
       [](P& p) { p.Set_IsotopeGaps(1); },
       {{1, 2}, {0, 1}},
       {{1, 3}}},
      {"DistanceOfIsotopes",
       {{500.0, 1e5}, {501.997, 6e4}},
       [](P& p) { p.Set_DistanceOfIsotopes(1.997); },
       {{0, 1}, {0, 1}},
       {{1, 2}}},
      {"DistanceOfIsotopes_RangeOffset",
       {{500.0, 1e5}, {501.03, 6e4}},
       [](P& p) { p.Set_DistanceOfIsotopes_RangeOffset(0.03); },
       {{0, 1}, {0, 1}},
       {{1, 2}}},
      {"MaxIntensityIncreaseFactor",
       {{500.0, 1e5}, {501.00235, 1e4}},
       [](P& p) { p.Set_MaxIntensityIncreaseFactor(true, 3.0); },
       {{1, 2}},
       {{0, 1}, {0, 1}}},
      {"MaxIntensityIncreaseFactor off",
       {{500.0, 1e6}, {501.00235, 1e4}},
       [](P& p) { p.Set_MaxIntensityIncreaseFactor(false, 5.0); },
       {{0, 1}, {0, 1}},
       {{1, 2}}},
      {"MaxNumOfCharges",
       {{500.0, 1e5}, {500.33412, 8e4}, {500.66823, 4e4}},
       [](P& p) { p.Set_MaxNumOfCharges(2); },
       {{3, 3}},
       {{0, 1}, {0, 1}, {0, 1}}},
  };
  for (const auto& [name, ions, set, byDefault, expected] : cases) {
    CCompoundDetectionParameter settings = Settings();
    // Traces without a partner would otherwise be dropped, and no case could show them as {0, 1}.
    settings.Set_RemoveSingletons(false);
    // settings is captured by reference, so the same lambda gives the result before and after the
    // change.
    const auto detect = [&] {
      std::map<double, std::pair<int, int>> byMass;
      for (const CCompound& compound : Detect(settings, nullptr, RunOf(ions))) {
        const CCompoundChargeState& state = compound.Get_CompoundChargeStates().front();
        // The map sorts by mass, so the order in which the detection lists its compounds does not
        // matter. Only the first charge state of each is compared.
        byMass[compound.Get_Mass()] = {state.Get_Charge(), state.Get_NumberOfIsotopes()};
      }
      const auto values = std::views::values(byMass);
      return Found(values.begin(), values.end());
    };
    EXPECT_EQ(detect(), byDefault) << name;
    set(settings);
    EXPECT_EQ(detect(), expected) << name;
  }
}

TEST(CompoundDetection, AnIonBesideAStrongerOneIsNotItsFineStructure) {
  // The weaker ion lies 0.008 above the stronger, 27 parts per million, and has an isotope of its
  // own at 0.18 times its height. Even at a share of 0.03 the two must stay separate compounds.
  for (const double share : {0.03, 0.1, 0.2}) {
    std::vector<Ion> ions;
    for (const auto& [distance, ofIsotope] : {std::pair(0.0, 1.0), {1.00335, 0.18}}) {
      ions.push_back({300.100 + distance, 1e6 * ofIsotope});
      ions.push_back({300.108 + distance, 1e6 * ofIsotope * share});
    }
    EXPECT_EQ(Detect(Settings(), nullptr, RunOf(ions)).size(), 2u) << share;
  }
}

// The lightest line has too few points for a peak of its own. In a peptide of this mass the first
// isotope is 0.6 times as high as the second.
TEST(CompoundDetection, AWeakLineIsTheFirstIsotopeOnlyWhenItIsHighEnough) {
  CCompoundDetectionParameter settings = Settings();
  settings.Set_MinTimePoints(20);
  // With 0.6 the second line is 3333 high and the pattern starts at 1500.0. With 0.2 it is 10000
  // high, which makes the line at 1500.0 too low for a first isotope, so the compound starts at
  // 1500.50117. The spacing of 0.50117 means charge 2.
  for (const auto& [share, first] : {std::pair(0.6, 1500.0), {0.2, 1500.50117}}) {
    const double second = 2000.0 / share;
    const Spectra lines =
        RunOf({{1500.0, 2000.0}, {1500.50117, second}, {1501.00235, second}, {1501.50352, second}});
    const std::list<CCompound> compounds = Detect(settings, nullptr, lines);
    ASSERT_EQ(compounds.size(), 1u);
    EXPECT_NEAR(compounds.front().Get_Mass(), first, 0.001) << share;
  }
}

TEST(CompoundDetection, LinesBelowTheBackgroundOfTheHostArePassedOver) {
  const Spectra lines = RunOf({{500.0, 1e5}, {501.00235, 6e4}, {600.0, 1e5}, {601.00235, 6e4}});
  const auto background = boost::make_shared<CSpectraSeqData>();
  // Rows go with the four masses, columns with the two times. The background is 0 from 400 to 550
  // and 2e5 from 551 to 700, so the pair at 600, at most 1e5 high, lies below it and the pair at
  // 500 above.
  background->Set_Data({0.0, 99.0}, {400.0, 550.0, 551.0, 700.0},
                       {{0.0, 0.0}, {0.0, 0.0}, {2e5, 2e5}, {2e5, 2e5}},
                       CSpectraSeqData::LINEAR_INTERPOLATION, 0.22);
  CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V1);
  detection.SetParameter(Settings());
  CQTXError::ERRORCODES error;
  detection.Detect(error, nullptr, lines, nullptr, background, nullptr, nullptr);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  ASSERT_EQ(detection.GetResult().Get_Compounds().size(), 1u);
  EXPECT_NEAR(detection.GetResult().Get_Compounds().front().Get_Mass(), 500.0, 0.001);
}

// Results pile up in a detection that runs more than once, so tests look at the end of the list.
// count must not exceed its length, or std::prev would go past the beginning.
std::string TextOfLast(const CCompoundDetection& detection, std::size_t count) {
  CCompoundDetectionResult last;
  const std::list<CCompound>& all = detection.GetResult().Get_Compounds();
  for (auto compound = std::prev(all.end(), count); compound != all.end(); ++compound)
    last.Add_Compound(*compound);
  std::string text;
  last.GetAsXML(text);
  return text;
}

TEST(CompoundDetection, StopsAtAnyPollAndIsAsGoodAsNewAfterwards) {
  SimulatedRun run = SmallRun();
  run.peptides.pop_back();
  run.spectra = 35;
  const Spectra lines = run.Lines();
  CQTXError::ERRORCODES error;
  CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V1);
  detection.SetParameter(Settings());
  // This run is not stopped. It only counts how often the detection asks, and one run for each of
  // these questions follows, stopped at a different one each time.
  WatchingHost counter;
  detection.Detect(error, nullptr, lines, nullptr, &counter);
  ASSERT_EQ(detection.GetResult().Get_Compounds().size(), 1u);
  const std::string expected = TextOfLast(detection, 1);

  for (int poll = 0; poll < counter.asked; ++poll) {
    WatchingHost host;
    host.patience = poll;
    detection.Detect(error, nullptr, lines, &host, &host);
    EXPECT_EQ(error, CQTXError::QTX_USER_ABORT) << poll;
    // The list still holds the compounds of earlier rounds, so the check is on its growth: exactly
    // one more, with the same text as from the undisturbed run.
    const std::size_t before = detection.GetResult().Get_Compounds().size();
    detection.Detect(error, nullptr, lines, nullptr, nullptr);
    EXPECT_EQ(detection.GetResult().Get_Compounds().size(), before + 1);
    EXPECT_EQ(TextOfLast(detection, 1), expected);
  }

  // Copy construction leaves the results behind, while assignment takes them along.
  CCompoundDetection copy(detection);
  EXPECT_TRUE(copy.GetResult().Get_Compounds().empty());
  copy = detection;
  EXPECT_EQ(TextOfLast(copy, 1), expected);
}

TEST(CompoundDetection, TellsWhatIsMissingOrBroken) {
  // Lines may all lie on one axis.
  const auto broken =
      boost::make_shared<HostRun>(ISpectraSeqAccess::CONST_PROFILE_SPECTRUM,
                                  std::vector<HostRun::Spectrum>(3, {0.0, {500.0}, {1.0}}));
  // The third spectrum fails to load, yet unsuitable settings have to be reported in preference to
  // that failure.
  broken->failing = {2};
  const Spectra profiles = SmallRun().Profiles(20000.0, 0.005);
  const auto codeOf = [](int strategy, const Spectra& profiles, const Spectra& lines,
                         const CCompoundDetectionParameter& settings = Settings()) {
    // The code starts as QTX_ALLOC, so any other value that comes back was set by Detect. No case
    // may leave a compound behind.
    CQTXError::ERRORCODES error = CQTXError::QTX_ALLOC;
    CCompoundDetection detection(static_cast<CCompoundDetection::STRATEGY_ID>(strategy));
    detection.SetParameter(settings);
    detection.Detect(error, profiles, lines, nullptr, nullptr);
    EXPECT_TRUE(detection.GetResult().Get_Compounds().empty());
    return error;
  };
  EXPECT_EQ(codeOf(1, nullptr, nullptr), CQTXError::CCOMPOUNDDETECTION_DATACONTAINER);
  // Profiles offered as lines are turned down, whereas broken, whose type has one constant axis,
  // gets as far as loading.
  EXPECT_EQ(codeOf(1, nullptr, profiles), CQTXError::CCOMPOUNDDETECTION_DATACONTAINER);
  // Settings gives no peak finder for profiles; in the next case the default settings lack what
  // Settings adds.
  EXPECT_EQ(codeOf(1, broken, nullptr), CQTXError::CCOMPOUNDDETECTION_MISSING_PARAMETER);
  EXPECT_EQ(codeOf(1, nullptr, broken, {}), CQTXError::CCOMPOUNDDETECTION_MISSING_PARAMETER);
  EXPECT_EQ(codeOf(1, nullptr, broken), CQTXError::SPECTRASEQACCESS_LOADFAILED);
  // For strategy 3 the code that was passed in comes back, while 0 is answered as having no
  // implementation.
  EXPECT_EQ(codeOf(3, nullptr, broken), CQTXError::QTX_ALLOC);
  EXPECT_EQ(codeOf(0, nullptr, broken), CQTXError::QTX_NO_IMPLEMENTATION);
}

}  // namespace
}  // namespace ZELM::QTX
