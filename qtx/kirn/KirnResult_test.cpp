/*
 * Checks the pattern list on records built by one helper: sorting, cell access, copying and
 * clearing, both text forms, and the change of masses by a new calibration. Most tests fill a
 * list, run it through one operation and compare it with a second list or with fixed numbers. The
 * sorting test takes the comparison functions of the record as its measure, so list and record
 * must agree on each order. The XML test reads its own output back through the plain peak list.
 */
#include "qtx/kirn/KirnResult.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <sstream>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {
namespace {

using Record = tagKirnFinderResult;
using Order = CPeakOrder::ENUM_SORTCRITERIA;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

// The index is the whole part of the mass, and only charge 2 is trusted, so both cases come from
// one argument. The intensity is the same for all, which leaves mass and index to tell records
// apart.
Record Pattern(double mass, int charge = 2) {
  Record record;
  record.Set_Mass(mass);
  record.Set_IndexIso(static_cast<int>(mass));
  record.Set_Intensity(1000.0);
  record.Set_SNRatio(50.0);
  record.Set_AreaPattern(120.0);
  record.Set_Width(0.125);
  record.Set_Goodness(7.0);
  record.Set_Charge(charge);
  record.Set_TrustCharge(charge == 2);
  record.Set_ChargeFuzzy(1);
  record.Set_MzShift(0.01);
  return record;
}

// With the relative tolerances at 0, the signals are compared by the absolute one alone.
bool AreEquivalent(const CKirnResult& a, const CKirnResult& b) {
  return a.CheckEquivalence(b, 1e-9, 1e-9, 1e-9, 0, 0, 0, 0, 0, 0);
}

TEST(KirnResult, SortsByTheOrdersOfItsRecords) {
  // The position in this array is the number of the order, as the loop below casts its counter to
  // the enumeration.
  Record::Order* const orders[] = {
      Record::cmp_MassDesc,    Record::cmp_MassAsc,         Record::cmp_AreaDesc,
      Record::cmp_AreaAsc,     Record::cmp_IntensityDesc,   Record::cmp_IntensityAsc,
      Record::cmp_SNRatioDesc, Record::cmp_SNRatioAsc,      Record::cmp_GoodnessDesc,
      Record::cmp_GoodnessAsc, Record::cmp_DoubleIndexDesc, Record::cmp_DoubleIndexAsc};
  // The default seed gives the same numbers in each run.
  std::mt19937 random;
  CKirnResult list;
  for (int i = 0; i < 40; ++i) {
    Record record = Pattern(random() % 1000);
    record.Set_IndexIso(random() % 1000);
    record.Set_Intensity(random() % 1000);
    record.Set_SNRatio(random() % 1000);
    record.Set_AreaPattern(random() % 1000);
    // A plain area that is equal for all shows that sorting by area uses the area of the pattern.
    record.Set_Area(1.0);
    // Four possible values for 40 records force ties, which the area has to break.
    record.Set_Goodness(random() % 4);
    list.push_back_PeakItem(record);
  }
  for (int order = 0; order < 12; ++order) {
    CKirnResult all = list, first = list;
    ASSERT_TRUE(all.Sort(Order(order)) && first.PartialSortResize(Order(order), 7));
    EXPECT_TRUE(std::ranges::is_sorted(all.GetResultRef(), orders[order])) << order;
    // A list of equal keys would pass the check above; this one asks that the first record truly
    // comes before the last.
    EXPECT_TRUE(orders[order](all.GetResultRef().front(), all.GetResultRef().back()));
    all.Resize(7);
    EXPECT_TRUE(AreEquivalent(all, first)) << order;
  }
  // Numbers just outside the enumeration, on either side, have no key and are refused.
  EXPECT_FALSE(list.Sort(Order(12)));
  EXPECT_FALSE(list.Sort(Order(-1)));
}

TEST(KirnResult, RecordsWithoutTheKeyComeLast) {
  CKirnResult list;
  Record nan = Pattern(1.0);
  nan.Set_Mass(std::nan(""));
  list.SetResult({Pattern(300.0), Record(), Pattern(100.0), nan, Pattern(200.0)});
  ASSERT_TRUE(list.Sort(Order::SORT_MASS_ASC));
  std::vector<double> masses;
  list.Get_XValues(masses);
  // The unset record and the one with NaN end up last in their old sequence. The getter for all
  // values shows the 0.0 that the unset field holds, while the one for a single value gives NaN.
  EXPECT_THAT(masses, ElementsAre(100.0, 200.0, 300.0, 0.0, testing::IsNan()));
  EXPECT_TRUE(std::isnan(list.Get_XValue(3)) && std::isnan(list.Get_XValue(5)));

  // The rows are 100, 200, 300, unset and NaN by now, so 200 and 300 stay. The third width then
  // has no record and is dropped.
  std::vector<unsigned int> gone = {0, 3, 4};
  list.EraseIndexedPeaks(gone);
  list.Set_Widths({0.5, 0.25, 9.0});
  EXPECT_EQ(list.GetCount(), 2u);
  EXPECT_EQ(list.GetResultRef()[1].IndexIso, 300);
  EXPECT_EQ(list.Get_Width(1), 0.25);
}

TEST(KirnResult, CopiesCarryEverythingAndClearingKeepsTheCompounds) {
  CKirnDeconvolutionResults compound;
  compound.Set_PeakIndices({0});
  compound.Set_MassM(998.0);
  compound.Set_MeanIsotopeDistributionM({{998.0, 1.0}});
  const std::vector<double> signal = {1.0, 2.0};
  CKirnResult list, copy;
  list.push_back_PeakItem(Pattern(500.0));
  list.Sort(Order::SORT_MASS_ASC);
  list.SetDeconvolutionResults({compound});
  list.SetNewCalibrator(CCalibrator(CLinearCalibrationConstants(0.0, 1.0)));
  list.SetResult(&signal, nullptr, &signal);
  copy = list;
  EXPECT_TRUE(AreEquivalent(list, copy));

  // Without its own fitted signal, the copy agrees with the list, but the list, which still has
  // one, does not agree with the copy.
  copy.SetResultSimPeaks(nullptr);
  EXPECT_TRUE(AreEquivalent(copy, list));
  EXPECT_FALSE(AreEquivalent(list, copy));
  copy.GetDeconvolutionResultsRef()[0].Set_MeanIsotopeDistributionM({{998.0, 2.0}});
  EXPECT_FALSE(AreEquivalent(copy, list));

  // Clearing takes the records and signals but leaves the compounds and the calibrator.
  copy.ClearResult();
  CCalibrator calibrator;
  std::vector<CKirnDeconvolutionResults> compounds;
  EXPECT_TRUE(copy.GetNewCalibrator(calibrator) && copy.GetDeconvolutionResults(compounds));
  EXPECT_TRUE(copy.Size() == 0 && copy.GetAbInitioBaseline().empty());

  // The plain list takes the pattern area 120 and the index 500, but not the order, although the
  // source is sorted.
  const CPeakFinderResult plain = list;
  ASSERT_EQ(plain.Size(), 1u);
  EXPECT_EQ(plain.Get_Area(0), 120.0);
  EXPECT_EQ(plain.GetResultRef()[0].m_nPeakIndex, 500);
  EXPECT_FALSE(plain.IsSorted());
}

TEST(KirnResult, ItsXMLReadsBackAsAPeakList) {
  CKirnResult list;
  list.SetResult({Pattern(500.25), Pattern(700.5, 3)});
  std::stringstream text;
  list.GetAsXML(text, "1.0", "", "A & \"B\"", "1", true);
  EXPECT_THAT(text.str(), HasSubstr("<pklist date=\"\"  creator=\"A &amp; &quot;B&quot;\"  "));
  // The resolution is 500.25 / 0.125 = 4002.
  EXPECT_THAT(text.str(), HasSubstr("<area>120</area>\n<charge>2</charge>\n<reso>4002</reso>\n"));
  EXPECT_THAT(text.str(), testing::Not(HasSubstr("<charge>3")));

  CPeakFinderResult peaks;
  ASSERT_EQ(peaks.GetPeaksFromXML(text), CQTXError::QTX_OK);
  // The second pattern was written with the resolution 700.5 / 0.125 = 5604, from which the width
  // 0.125 comes back.
  EXPECT_THAT((std::vector{peaks.Get_XValue(1), peaks.Get_Intensity(1), peaks.Get_Area(1),
                           peaks.Get_Width(1)}),
              ElementsAre(700.5, 1000.0, 120.0, 0.125));
}

TEST(KirnResult, AllLinesOfATableAreEquallyWide) {
  CKirnResult list;
  // The charges alternate between 1 and 2, so rows with and without the mark must have the same
  // width.
  for (int i = 0; i < 6; ++i) list.push_back_PeakItem(Pattern(500.0 + i, 1 + i % 2));
  const struct {
    // Layout 77 has no name and must give the same table as 1.
    unsigned int layout, width, lines;
  } cases[] = {{9, 88, 11}, {10, 97, 11}, {1, 98, 11}, {77, 98, 11}, {0, 73, 6}};
  for (const auto& [layout, width, lines] : cases) {
    std::stringstream text;
    list.GetAsAscii(text, layout);
    EXPECT_THAT(text.str(), HasSubstr(layout == 0 ? " 501.0000 1002.0000 " : "| (*) 1 |"));
    unsigned int count = 0;
    for (std::string line; std::getline(text, line); ++count) EXPECT_EQ(line.size(), width) << line;
    EXPECT_EQ(count, lines);
  }
}

TEST(KirnResult, ADoubledMassScaleDoublesMassesWidthsAndAreas) {
  Record windowed = Pattern(500.0);
  windowed.Set_MassMIso(500.0);
  // The copy is taken before the index window is set, so one record has a window and the other has
  // none. Both must give the same numbers.
  windowed.Set_VarWidth(0.01);
  windowed.Set_MassesPattern({500.0, 500.5});
  Record bare = windowed;
  windowed.Set_StartIndexPattern(4900.0);
  windowed.Set_EndIndexPattern(5100.0);
  CKirnResult byTools;
  byTools.SetResult({windowed, bare});
  CKirnResult byCalibrator = byTools;

  // The mass of a point doubles from 0.1 to 0.2 times its index: 500 lies at index 5000, which
  // becomes 1000. MzShift is expected to stay at 0.01.
  const CLinearCalibrationConstants before(0.0, 0.1), after(0.0, 0.2);
  EXPECT_EQ(CCalibrationTools().Recalibrate(byTools, CCalibrator(before), CCalibrator(after)),
            CQTXError::QTX_OK);
  CCalibrator calibrator(before);
  // The old constants are saved before the new ones replace them, because the masses in the list
  // still belong to the old ones.
  calibrator.SaveCalibConstants();
  calibrator.SetCalibConstants(after);
  EXPECT_EQ(calibrator.RecalibrateResult(byCalibrator), CQTXError::QTX_OK);

  for (const CKirnResult* list : {&byTools, &byCalibrator}) {
    for (const Record& r : list->GetResultRef()) {
      EXPECT_THAT(
          (std::vector{r.m_dMass, r.MassMIso, r.MassesPattern[1], r.m_dWidth, r.VarWidth,
                       r.AreaPattern, r.MzShift}),
          testing::Pointwise(DoubleNear(1e-6), {1000.0, 1000.0, 1001.0, 0.25, 0.02, 240.0, 0.01}));
    }
  }
  Record empty;
  EXPECT_EQ(calibrator.RecalibrateResultTags(empty), CQTXError::CALIBRATOR_EMPTYTAG);
}

}  // namespace
}  // namespace ZELM::QTX
