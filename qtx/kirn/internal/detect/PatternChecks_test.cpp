/*
 * Checks the acceptance, filtering, refit and labelled partners of patterns on small lists made by
 * hand. The records come from one helper and differ from each other in the few values that a test
 * sets, so each expected list of masses follows from the limits in the code. The search for label
 * families is compared with a general pattern search on random masses instead.
 */
#include "qtx/kirn/internal/detect/PatternChecks.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/kirn/internal/detect/Goodness.h"
#include "qtx/kirn/internal/detect/LabelledPartners.h"
#include "qtx/kirn/internal/detect/Refit.h"
#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX::internal {
namespace {

using Record = tagKirnFinderResult;

// A pattern of three peaks on an axis of ten points for each m/z.
Record Pattern(double mass, double goodness = 1.0) {
  Record record;
  record.Set_Mass(mass);
  record.Set_Intensity(100.0);
  record.Set_SNRatio(10.0);
  record.Set_Width(0.3);
  record.Set_Sigma(0.13);
  record.Set_AreaPattern(50.0);
  record.Set_AveAbsDev(10.0);
  record.Set_Charge(1);
  record.Set_Goodness(goodness);
  record.Set_NumPeaksPattern(3);
  record.Set_MassesPattern({mass, mass + 1.0, mass + 2.0});
  record.Set_IntensitiesPattern({100.0, 50.0, 20.0});
  // The profile reaches two m/z beyond the first and the last peak: for mass 20 from index 180 to
  // 240.
  record.Set_StartIndexPattern(10.0 * mass - 20.0);
  record.Set_EndIndexPattern(10.0 * mass + 40.0);
  return record;
}

KirnSettings SettingsOfKind(int kind) {
  CKirnParameter parameter;
  parameter.Set_KindOfSpectrum(CKirnParameter::ENUM_SPECTRUMTYPE(kind));
  return KirnSettings(parameter, Linear(0.0, 0.1));
}

std::vector<double> Masses(const KirnRecords& records) {
  std::vector<double> masses;
  for (const Record& record : records) masses.push_back(record.m_dMass);
  return masses;
}

TEST(PatternChecks, EveryReasonRejectsAPattern) {
  Record stronger = Pattern(59.0);
  stronger.Set_SNRatio(99.0);
  stronger.Set_Intensity(300.0);
  const RecordsByMass accepted({Pattern(30.0), stronger});
  using S = KirnSettings;
  // A signal-to-noise ratio of 10 passes a threshold of 12, since four fifths of it are 9.6, but
  // not 12.5, where it would have to exceed 10. At 50 only the stronger partner at a distance of 9
  // helps.
  const struct {
    int kind;
    std::function<void(Record&, S&)> change;
    bool passes;
  } cases[] = {
      {1, [](Record&, S&) {}, true},
      {1, [](Record&, S& s) { s.relativeThreshold = 0.4; }, false},
      {1, [](Record&, S& s) { s.minimumIntensity = 101.0; }, false},
      {1, [](Record&, S& s) { s.maximumIntensity = 99.0; }, false},
      {1, [](Record&, S& s) { s.threshSN = 12.0; }, true},
      {1, [](Record&, S& s) { s.threshSN = 12.5; }, false},
      {1, [](Record&, S& s) { s.threshSN = 50.0, s.labels = {{9.0}}; }, true},
      {1,
       [](Record&, S& s) {
         // The distance of 9 lies only between the two labels, 13 less 4, and counts only with
         // multiplexing, as in the next case.
         s.threshSN = 50.0, s.labels = {{4.0, 13.0}};
       },
       false},
      {1,
       [](Record&, S& s) {
         s.threshSN = 50.0, s.labels = {{4.0, 13.0}, true};
       },
       true},
      {1, [](Record&, S& s) { s.startMass = 50.1; }, false},
      {1,
       [](Record&, S& s) {
         // The pair 49 to 51 encloses the mass; the last number has no partner and is ignored.
         s.exclusionMassRanges = {1.0, 2.0, 49.0, 51.0, 3.0};
       },
       false},
      {1, [](Record& r, S&) { r.Charge = 2; }, false},
      {1, [](Record& r, S&) { r.m_dWidth = 0.9; }, true},
      {3, [](Record& r, S&) { r.m_dWidth = 0.9; }, false},
      {4, [](Record& r, S&) { r.m_dMass = 31.0; }, false},
      {4, [](Record& r, S&) { r.m_dMass = 32.0; }, true},
      {4, [](Record& r, S&) { r.m_dMass = 57.0; }, false},
  };
  for (int i = 0; const auto& [kind, change, passes] : cases) {
    Record record = Pattern(50.0);
    KirnSettings settings = SettingsOfKind(kind);
    change(record, settings);
    // With 300 as the highest intensity a relative threshold of 0.4 asks for 120. For kind 4, mass
    // 31 is too close to 30, 32 is two away from a pattern of equal height, and 57 two away from
    // one three times as high.
    EXPECT_EQ(CheckPeak(record, accepted, settings, 300.0), passes) << i;
    ++i;
  }
}

TEST(PatternChecks, FarBetterNeighboursRemoveAPattern) {
  KirnRecords records = {Pattern(18.8, 0.02), Pattern(20.0),        Pattern(20.3, 0.04),
                         Pattern(21.2, 0.02), Pattern(23.0, 0.005), Pattern(24.0, 0.005)};
  // The pattern at 21.2 goes, as it is 1.2 above 20.0 and 0.03 exceeds 0.02, while 0.04 saves the
  // one at 20.3. At 23.0 the distance of 3 is inside the span of about 3.5 and 0.01 exceeds 0.005;
  // 24.0 is outside. For 18.8 the better record is too far above for the factor 0.03.
  ApplyFinalFilter(records, SettingsOfKind(1), 100.0, Neighbours::kDominate);
  EXPECT_EQ(Masses(records), (std::vector{18.8, 20.0, 20.3, 24.0}));

  // At charge 3 the first pattern ends below 21.
  records = {Pattern(20.0, 0.005), Pattern(22.0)};
  records[0].Set_Charge(3);
  KirnRecords trusted = records;
  // Otherwise the charge is taken as 1, and the span of about 3.5 reaches 22.0.
  trusted[0].Set_TrustCharge(true);
  ApplyFinalFilter(records, SettingsOfKind(1), 100.0, Neighbours::kDominate);
  ApplyFinalFilter(trusted, SettingsOfKind(1), 100.0, Neighbours::kDominate);
  EXPECT_EQ(Masses(records), (std::vector{22.0}));
  EXPECT_EQ(Masses(trusted), (std::vector{20.0, 22.0}));

  // A labelled partner falls to what is fifty times as high.
  for (const double height : {4900.0, 5100.0}) {
    records = {Pattern(20.0), Pattern(20.3, 0.005)};
    records[0].Set_Intensity(height);
    // The partner has the intensity 100, so only records from 5000 on can remove it.
    records[1].Set_HasLargerICATPartner(true);
    ApplyFinalFilter(records, SettingsOfKind(1), height, Neighbours::kDominate);
    EXPECT_EQ(records.size(), height < 5000.0 ? 2u : 1u);
  }

  // 20.0 removes 19.7, as 0.15 is below a fifth, and 21.0, as 0.05 is below a tenth. 19.0 is just
  // as poor but lies an isotope below.
  records = {Pattern(19.0, 0.05), Pattern(19.7, 0.15), Pattern(20.0), Pattern(21.0, 0.05)};
  RemoveCrazyPatterns(records);
  EXPECT_EQ(Masses(records), (std::vector{19.0, 20.0}));
}

TEST(PatternChecks, TheRefitUntanglesAChainOfPatternsAndGradesThem) {
  const CCalibrator calibrator = Linear(0.0, 0.1);
  KirnRecords records, truth;
  for (int i = 0; i < 30; ++i) records.push_back(Pattern(10.0 + i));
  // This window now begins before those of all earlier records, so its overlap reaches back to the
  // first.
  records[7].StartIndexPattern = 0.0;
  for (int i = 0; Record record : records) {
    const double factor = 0.5 + i++ % 4;
    for (double& height : record.IntensitiesPattern) height *= factor;
    truth.push_back(record);
  }
  // Against data of NaN every factor becomes NaN and fails the comparison in EnhanceResults, so
  // the first call draws the true profiles without scaling them. Their sum then replaces the NaN
  // as the measured data.
  std::vector<double> measured(500, std::nan("")), simulated;
  EnhanceResults(truth, calibrator, measured);
  RecalculateSimPeaks(truth, 500, measured);
  EnhanceResults(records, calibrator, measured);
  for (int i = 0; i < 30; ++i) EXPECT_NEAR(records[i].m_dIntensity, 100.0 * (0.5 + i % 4), 1e-5);

  simulated = measured;
  // The data now exceed the simulation by 1 at every point, and Chi2 is expected to be 1.
  for (double& value : measured) value += 1.0;
  records[0].AveAbsDev = 0.0;
  records[10].m_dWidth = 0.8;
  CalcGoodness(records, measured, simulated, SettingsOfKind(1));
  ASSERT_EQ(records.size(), 28u);  // without the broad pattern, and the small one two above it
  EXPECT_EQ(records[0].m_dGoodness, 0.0);
  EXPECT_GT(records[1].m_dGoodness, 0.0);
  EXPECT_NEAR(records[1].Chi2, 1.0, 1e-9);
}

TEST(LabelledPartners, MissingOnesAreAddedInsideTheData) {
  const CCalibrator calibrator = Linear(0.0, 0.1);
  KirnRecords records = {Pattern(60.0), Pattern(66.1), Pattern(70.0), Pattern(76.3)};
  // 66.1 is within the tolerance of 0.2 around 66, but 76.3 is not around 76, so 76.0 is appended,
  // out of the order of masses.
  AddLabelledPartners(records, {{6.0}}, 3.0, calibrator, 1000);
  EXPECT_EQ(Masses(records), (std::vector{60.0, 66.1, 70.0, 76.3, 76.0}));

  records = {Pattern(90.0), Pattern(94.0)};
  // 90 and 94 can be the first two members of a family or the last two. The data end near 97, so
  // 98 is not added, but 86 is.
  AddLabelledPartners(records, {{4.0, 8.0}, true, 1}, 3.0, calibrator, 970);
  EXPECT_EQ(Masses(records), (std::vector{90.0, 94.0, 86.0}));
}

TEST(LabelledPartners, FamiliesAreThoseOfTheFullSearch) {
  const LabelSettings labels{{3.0, 7.0}, true, 1};
  const double offsets[] = {0.0, 3.0, 7.0};
  std::mt19937 random;
  for (int round = 0; round < 100; ++round) {
    KirnRecords records;
    for (double mass = 10.0; records.size() < 8;)
      records.push_back(Pattern(mass += 1.0 + random() % 4));
    std::vector<LabelFamily> all;
    CAlgorithmsForContainers<double, double>().MatchPattern(
        Masses(records).data(), nullptr, 8, offsets, 3, 0.0, kLabelTolerance, 1, all);
    // All records have a ratio of 10, so the threshold of 3 leaves none out.
    const std::vector<LabelFamily> families = MatchLabelPatterns(records, labels, 3.0);
    // The comparison needs both lists sorted; the families have to come in that order already.
    std::ranges::sort(all);
    EXPECT_TRUE(std::ranges::includes(families, all)) << round;
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
