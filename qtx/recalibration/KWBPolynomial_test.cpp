/*
 * Generates polynomials from synthetic flight times and compares the corrected masses, the
 * reported errors, the mass range and the result codes with what was put in. A Target holds the
 * peak lists, the calibrator and the generator of one run; a test changes these first and then
 * calls Generate, which hands them over together. Peaks are addressed by position, so the tests
 * depend on the order in which AddSpot fills a list. The last test does without a Target and
 * checks on plain masses how peaks are reduced to members of the polymer series.
 */
#include "qtx/recalibration/KWBPolynomial.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "qtx/calibration/TemperatureCompensatedConstants.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/recalibration/internal/kwb/PPGSignals.h"
#include "qtx/testing/CalibrantSpots.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Generator = CKWBPolynomial;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using Vector = std::vector<double>;

// Goes with TARSYN; on a Brimmel device the same calibrator is refused with 3310.
CCalibrator Compensated() {
  CTOF2TemperatureCompensatedCalibrationConstants constants;
  constants.Init({kSpotConstants, 1e-6, 0.01}, {25.0}, constants.ALL_SENSORS);
  return CCalibrator(constants);
}

// Peak lists with a little noise, a foreign peak each, and in no order.
struct Target {
  explicit Target(int spots, const CCalibrator& given = CCalibrator(kSpotConstants))
      : calibrator(given) {
    // Keeps the tests from leaving files behind. The one that reads them switches writing on
    // again, inside a ScratchFolder.
    generator.Set_WriteFiles(false);
    for (int spot = 0; spot < spots; ++spot) AddSpot(0.3);
  }
  void AddSpot(double noisePPM) {
    // The noise is relative: 0.3 ppm shifts a mass of 2000 by about 0.0006.
    std::normal_distribution<double> noise(0.0, noisePPM * 1e-6);
    // The foreign peak takes position 0, so member k of SpotMasses() is at k + 1. The tests that
    // erase or cut peaks count on this.
    Vector list = {SpotFlightTime(2222.2, 0)};
    for (const double mass : SpotMasses()) {
      // The list is appended only after the loop, so times.size() is still the number of the spot
      // being made.
      list.push_back(SpotFlightTime(mass * (1.0 + noise(random)), static_cast<int>(times.size())));
    }
    intensities.emplace_back(list.size(), 100.0);
    times.push_back(list);
    // All spots share the one calibrator, so changing it after the spots were added changes every
    // spot. A copy of a Target would still point into the original.
    calibrators.push_back(&calibrator);
  }
  // Returns a plain int, which lets the table of refusals compare it with numbers.
  int Generate(Generator::ID_DEVICE device) {
    return generator.GenerateFromRawLists(device, times, intensities, calibrators, references, 0.0,
                                          message);
  }
  std::string Log() const {
    std::string text;
    generator.Get_LogString(text);
    return text;
  }

  // Default seeded, so each Target draws the same noise in each run.
  std::mt19937 random;
  CCalibrator calibrator;
  std::vector<Vector> times, intensities;
  std::vector<CCalibrator*> calibrators;
  Vector references = SpotMasses();
  Generator generator;
  std::string message;
};

TEST(KWBPolynomial, FortySpotsGiveTheErrorOfTheInstrument) {
  // Without a correction the error exceeds 20 ppm, so the limit of 1 ppm below can only be met
  // through the polynomial.
  EXPECT_GT(LargestErrorUnder({}), 20.0);
  Target target(40);
  target.calibrator.SetKWBData(
      {{0.0, 0.0, 0.0, 0.0, 1e-15}, 0.0, 0.0, 500.0, 4000.0, true});  // is replaced
  ASSERT_EQ(target.Generate(Generator::BRIMMEL_QZ), CQTXError::QTX_OK);
  EXPECT_EQ(target.message, "KWB OK !\n");
  EXPECT_LT(LargestErrorUnder(target.generator.Get_KWBData()), 1.0);
  // The spread around the polynomial should be the noise that went in, 0.3 ppm.
  EXPECT_NEAR(target.generator.Get_MeanSpotError(), 0.3, 0.1);
}

// A weak spot shows only the lightest members of the series.
TEST(KWBPolynomial, WeakSpotsSpoilNeitherThePolynomialNorItsConstants) {
  Target target(20);
  for (const int weak : {3, 7, 11, 15}) {
    // Keeps the foreign peak and the nine lightest members.
    target.times[weak].resize(1 + 9);
    target.intensities[weak].resize(1 + 9);
  }
  ASSERT_EQ(target.Generate(Generator::BRIMMEL_QZ), CQTXError::QTX_OK);
  const CKWBData correction = target.generator.Get_KWBData();
  EXPECT_LT(LargestErrorUnder(correction), 2.0);

  // Its quadratic term serves a further spot that is calibrated by a few references.
  double c0 = 0.0, c2 = 0.0;
  target.generator.Get_TOFCoefficients(c0, c2);
  CCalibrator calibrator(kSpotConstants);
  calibrator.SetKWBData(correction);
  const Vector references = SpotMasses();
  Vector times, masses, errors;
  // Spot 99 took no part in the generation, which used spots 0 to 19.
  for (const double mass : references) times.push_back(SpotFlightTime(mass, 99));
  calibrator.RawToMass(times, masses);
  CReCalibrationControl control;
  // With the third constant given and kept, three references have to settle only the others.
  control.Define_CalibData(control.THIRD_CONSTANT, c2);
  control.Define_CalibFlag(control.KEEP_THIRD_CONSTANT, true);
  // A light, a middle and a heavy member; the errors are then checked over the whole series.
  control.Set_ReferenceMasses(control.INTERNAL_LIST,
                              {references[5], references[20], references[45]});
  ASSERT_EQ(control.Recalibrate(control.REFERENCES, masses, calibrator), control.kRecalibrated);
  calibrator.CalcErrorInPPM(times, references, errors);
  // The errors are signed, so both ends need a limit.
  EXPECT_LT(std::ranges::max(errors), 5.0);
  EXPECT_GT(std::ranges::min(errors), -5.0);
}

TEST(KWBPolynomial, TheEndOfTheSeriesBehindAGapIsEnough) {
  const std::pair<Generator::ID_DEVICE, Generator::ITERATION_MODE> cases[] = {
      {Generator::BRIMMEL_ANY_SIGNALS, Generator::ALL_SPOTS},
      {Generator::BRIMMEL_QZ, Generator::BEST_SPOTS_OWN_CRITERIA}};
  for (const auto& [device, mode] : cases) {
    Target target(0);
    for (int spot = 0; spot < 20; ++spot) {
      // Much noisier than the 0.3 ppm of the other spots, as few members remain to average over.
      target.AddSpot(5.0);
      // Position 42 is member 41, so member 42 is the first behind the gap. The intensities keep
      // their length: a list longer than the times is accepted, a shorter one is refused with
      // 3306.
      target.times[spot].erase(target.times[spot].begin() + 42);
    }
    // Neighbours are about 58 apart and pass the limit of 60; the gap of about 116 does not. The
    // search starts at 3500, behind the gap.
    target.generator.Set_CheckMassDistance(true, 3500.0, 1000.0, 2000.0, 60.0, 60.0, 60.0);
    target.generator.Set_IterationMode(mode, 8);
    // Counts only for the second case. In the first, ChooseCriteria replaces these values because
    // of the device.
    target.generator.Set_Criteria(10, 300.0, 1.0, 8, 10, 5, true);
    ASSERT_EQ(target.Generate(device), CQTXError::QTX_OK);
    double low = 0.0, high = 0.0;
    unsigned int order = 0;
    Vector coefficients;
    target.generator.Get_KWBPolynomial(low, high, order, coefficients);
    EXPECT_EQ(low, SpotMasses()[42] - 1.0);
  }
}

TEST(KWBPolynomial, TheOtherCalibratorsAndTheHighestOrderDoAsWell) {
  // Each device accepts only its own kind of calibrator. Both have few calibrants, so their spots
  // are recalibrated roughly before the fit.
  const std::pair<Generator::ID_DEVICE, CCalibrator> cases[] = {
      {Generator::TARSYN, Compensated()},
      {Generator::BRIMMEL_FEW_SIGNALS,
       CCalibrator(CTOF2CalibrationConstants(kSpotConstants, 1e-6, 0.01))}};
  for (const auto& [device, calibrator] : cases) {
    Target target(6, calibrator);
    target.generator.Set_Order(device == Generator::TARSYN ? 25 : 10);
    ASSERT_EQ(target.Generate(device), CQTXError::QTX_OK);
    EXPECT_LT(LargestErrorUnder(target.generator.Get_KWBData()), 1.0);
  }
}

TEST(KWBPolynomial, ASecondGenerationLeavesNoisySpotsOut) {
  for (const auto mode : {Generator::BEST_SPOTS, Generator::BEST_SPOTS_OWN_CRITERIA}) {
    const ScratchFolder folder;
    Target target(5);
    // The sixth spot is fifty times as noisy as the first five and has to be left out for its
    // error.
    target.AddSpot(15.0);
    target.AddSpot(0.01);  // fits best, but shows the ends of the series only
    // Eight peaks stay at either end. One is the foreign peak, so 15 members remain, fewer than
    // the 40 signals asked for below.
    target.times[6].erase(target.times[6].begin() + 8, target.times[6].end() - 8);
    target.generator.Set_IterationMode(mode, 5);
    // Holds for BEST_SPOTS_OWN_CRITERIA only. BEST_SPOTS computes its own share, which for 5 spots
    // is 3 as well, but searches for the constants.
    target.generator.Set_Criteria(10, 300.0, 1.0, 5, 40, 3, false);
    target.generator.Set_WriteFiles(true);
    target.generator.Set_WriteLevel(mode == Generator::BEST_SPOTS ? 0 : 10);
    target.generator.Set_OFileExt("_x");
    ASSERT_EQ(target.Generate(Generator::BRIMMEL_KJ), CQTXError::QTX_OK);
    EXPECT_LT(LargestErrorUnder(target.generator.Get_KWBData()), 1.0);
    EXPECT_LT(target.generator.Get_MeanSpotError(), 0.4);
    // Without a search, the constants are those that the spots came with.
    double c0 = 0.0, c2 = 0.0;
    target.generator.Get_TOFCoefficients(c0, c2);
    EXPECT_EQ(c0 == 150.0 && c2 == 0.003, mode == Generator::BEST_SPOTS_OWN_CRITERIA);
    EXPECT_EQ(folder.Read("KWBPoly_x.log"), target.Log());
    EXPECT_THAT(folder.Read("KWBPoly_x.out"),
                EndsWith("ResultMessage: KWB OK !\nResultValue = 1  (OK)\n"));
    EXPECT_THAT(folder.Read("polResult_x.dat"), Not(HasSubstr("0_A6")));
    EXPECT_THAT(folder.Read("polResult_x.dat"), Not(HasSubstr("0_A7")));
    // The spot files are written only at the higher level. There the fifth spot is listed with its
    // 53 signals; in the BEST_SPOTS run nothing is found.
    EXPECT_EQ(folder.Read("polResult_x.dat").find("0_A5 53 ") == std::string::npos,
              mode == Generator::BEST_SPOTS);
  }
}

TEST(KWBPolynomial, ItsRangeEndsAtTheGapsOnBothSidesOfTheStart) {
  const Vector masses = SpotMasses();
  // The limits apply below 1500, between 1500 and 2500, and above. A missing member leaves about
  // 116, which 120 bridges and 100 does not. The last case changes nothing, since both gaps lie
  // outside the middle.
  const struct {
    double maxGapLow, maxGapMid, maxGapHigh;
    std::size_t first, last;
  } cases[] = {{100.0, 100.0, 100.0, 6, 39},
               {120.0, 100.0, 100.0, 0, 39},
               {100.0, 100.0, 120.0, 6, masses.size() - 1},
               {100.0, 120.0, 100.0, 6, 39}};
  for (const auto& c : cases) {
    Target target(1);
    // The later member goes first, or erasing member 5 would shift member 40 by one place.
    for (const int missing : {40, 5}) target.times[0].erase(target.times[0].begin() + 1 + missing);
    target.generator.Set_CheckMassDistance(true, 2000.0, 1500.0, 2500.0, c.maxGapLow, c.maxGapMid,
                                           c.maxGapHigh);
    ASSERT_EQ(target.Generate(Generator::BRIMMEL_FEW_SIGNALS), CQTXError::QTX_OK);
    double low = 0.0, high = 0.0;
    unsigned int order = 0;
    Vector coefficients;
    target.generator.Get_KWBPolynomial(low, high, order, coefficients);
    // The range reaches one unit beyond its outermost members.
    EXPECT_EQ(std::pair(low, high), std::pair(masses[c.first] - 1.0, masses[c.last] + 1.0));
  }
}

TEST(KWBPolynomial, ItsRangeEndsAtAGapAndWhereTooFewSpotsHaveSignals) {
  Target target(1);
  target.times[0].erase(target.times[0].begin() + 41);
  // The middle zone covers the whole series, so only the limit of 100 counts; the zeros on either
  // side would end the range at any step.
  target.generator.Set_CheckMassDistance(true, 0.0, 0.0, 1e4, 0.0, 100.0, 0.0);
  ASSERT_EQ(target.Generate(Generator::BRIMMEL_FEW_SIGNALS), CQTXError::QTX_OK);
  double low = 0.0, high = 0.0;
  unsigned int order = 0;
  Vector coefficients;
  target.generator.Get_KWBPolynomial(low, high, order, coefficients);
  EXPECT_EQ(std::pair(low, high), std::pair(SpotMasses()[0] - 1.0, SpotMasses()[39] + 1.0));
  // This device gets order 6, and a polynomial of order 6 has seven coefficients.
  EXPECT_EQ(coefficients.size(), 7u);
}

TEST(KWBPolynomial, EveryRefusalHasItsCode) {
  const struct {
    int code;
    int device;
    // Spoils a sound Target of two spots just before it generates.
    void (*spoil)(Target&);
  } cases[] = {
      {3303, 1, [](Target&) {}},
      {3303, 7, [](Target& t) { t.generator.Set_IterationMode(Generator::BEST_SPOTS, 3); }},
      {3304, 7, [](Target& t) { t.generator.Set_RMSLimit(0.01); }},
      {3305, 1, [](Target& t) { t.times.clear(); }},
      {3306, 1, [](Target& t) { t.calibrators.pop_back(); }},
      {3306, 1, [](Target& t) { t.intensities[1].pop_back(); }},
      {3307, 1, [](Target& t) { t.references = {NAN}; }},
      {3308, 1,
       [](Target& t) {
         // Two null pointers still match the number of spots, so this is a lack of calibrators and
         // not a difference in size.
         t.calibrators = {nullptr, nullptr};
       }},
      {3309, 1,
       [](Target& t) {
         // Static, because the Target keeps a pointer to it after the lambda has returned. The
         // first spot still has a valid type, so the types differ and the code is not 3308.
         static CCalibrator none;
         t.calibrators[1] = &none;
       }},
      {3310, 1, [](Target& t) { t.calibrator = Compensated(); }},
      {3311, 6, [](Target&) {}},
      {3312, 1, [](Target& t) { t.calibrator = Linear(0.0, 1.0); }},
      {3313, 7, [](Target& t) { t.times[1] = {5e4}; }},
  };
  for (const auto& [code, device, spoil] : cases) {
    Target target(2);
    spoil(target);
    EXPECT_EQ(target.Generate(Generator::ID_DEVICE(device)), code);
    // Codes up to 3304 are verdicts on a finished polynomial, which stays in use. The higher ones
    // end the generation before there is one.
    EXPECT_EQ(target.generator.Get_KWBData().GetKWBUse(), code <= 3304) << code;
  }
}

TEST(PPGSignals, OnePeakOfEachMemberRemains) {
  const auto m = [](int units) { return kPolypropyleneGlycol.Member(units); };
  KWBSettings settings;
  // Without an upper bound, the peak at 1e300 has to be rejected for not fitting the series.
  settings.maxMass = INFINITY;
  // The first list alternates mass and intensity; the second holds the masses that remain.
  const std::pair<Vector, Vector> cases[] = {
      {{1000.0, 500.0, 1e300, 5.0}, {}},
      {{m(12), 1.0, 900.0, 5000.0}, {}},
      {{m(12), 100, m(13), 100, m(13) + 0.5, 300, m(14), 100}, {m(13) + 0.5}},
      // One count is none, unless the spectrum is scaled to 1.
      {{m(12), 500, m(13), 500, m(14), 1.0, m(15), 500}, {m(12), m(13), m(15)}},
      {{m(12), 0.5, m(13), 1.0, m(14), 0.5}, {m(12), m(13), m(14)}},
      // A stronger neighbour gives way to the peak that continues the series, unless that is too
      // weak.
      {{m(12), 9, m(13), 9, m(14), 9, m(15), 9, m(15) + 0.6, 30, m(16), 9, m(16) + 0.6, 40},
       {m(12), m(13), m(14), m(15)}}};
  for (const auto& [peaks, expected] : cases) {
    Vector masses, intensities;
    for (std::size_t i = 0; i < peaks.size(); ++i)
      (i % 2 == 0 ? masses : intensities).push_back(peaks[i]);
    ReduceToPPGSignals(settings, masses, intensities);
    // Compared exactly: a peak keeps its measured mass, such as m(13) + 0.5, and is not moved to
    // the member.
    EXPECT_EQ(masses, expected);
  }
  // The list of references is finite even if maxMass is not.
  EXPECT_EQ(PPGReferenceMasses(settings, 0.0).size(), 69u);
  // Both bounds are members themselves and belong to the result.
  settings.minMass = m(12);
  settings.maxMass = m(14);
  EXPECT_THAT(PPGReferenceMasses(settings, 0.0), ElementsAre(m(12), m(13), m(14)));
}

}  // namespace
}  // namespace ZELM::QTX
