/*
 * Tests the bucketing on small runs whose grids can be worked out by hand, and once against a
 * plain loop over random peaks. The fixture holds the run, the parameters, the bucketing and the
 * last result. A test changes the parameters, fills the run and calls Run, which passes the
 * parameters on, checks the returned code and fetches the grid.
 */
#include "qtx/classification/bucketing/LCMSBucketing.h"

#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "qtx/testing/Runs.h"

namespace ZELM::QTX {
namespace {

using Grid = LCMSBucketingResult::Grid;
using testing::ElementsAre;

// Three times three buckets over the times from 0 to 6 and the masses from 10 to 40.
class Bucketing : public testing::Test {
 protected:
  Bucketing() {
    parameters.SetInputSSA(&run);
    parameters.SetMaximalTime(6);
    parameters.SetSizeOfTimeInterval(2);
    parameters.SetMinimalMass(10);
    parameters.SetMaximalMass(40);
    parameters.SetMassIntervalWidth(10);
    // The default pivot scale would centre the columns on multiples of 10 instead of starting them
    // at 10, 20 and 30.
    parameters.SetMassScale(parameters.SIMPLE_SCALE);
  }

  const Grid& Run(CQTXError::ERRORCODES expected = CQTXError::QTX_OK) {
    // The bucketing completes its own copy, so the parameters here stay as the test set them until
    // it fetches the completed ones with GetParameters.
    bucketing.SetParameters(parameters);
    EXPECT_EQ(bucketing.DoBucketing(nullptr), expected);
    bucketing.GetBucketingResult(result);
    // The reference leads into result, so the next Run or normalization overwrites what it shows.
    return result.GetBucketingGrid();
  }

  internal::HostRun run{ISpectraSeqAccess::LINE_SPECTRUM};
  LCMSBucketingParameters parameters;
  LCMSBucketing bucketing;
  LCMSBucketingResult result;
};

TEST_F(Bucketing, AgreesWithAPlainLoop) {
  // The cells are not in the order of their times, the first two overlap, and the third lies
  // wholly within the second, which is why the plain loop tests only two.
  parameters.SetExclusionCells({{25, 35, 3, 5}, {12, 28, 0, 4}, {14, 15, 1, 2}});
  std::mt19937 random;
  std::uniform_real_distribution<double> uniform;
  Grid expected(3, std::vector<double>(3));
  for (double time = -0.7; time < 7; time += 0.4) {
    auto& spectrum = run.spectra.emplace_back(time);
    for (double mass = 5; mass < 45; mass += uniform(random)) {
      // Whole numbers from -2 to 7 add up without rounding, so the grids can be compared exactly
      // whatever the order of summing.
      const double intensity = static_cast<int>(random() % 10) - 2;
      spectrum.x.push_back(mass);
      spectrum.y.push_back(intensity);
      const bool isExcluded = (25 <= mass && mass <= 35 && 3 <= time && time <= 5) ||
                              (12 <= mass && mass <= 28 && time <= 4);
      if (isExcluded || intensity < 0 || time < 0 || time > 6 || mass < 10 || mass > 40) continue;
      // The conversion to an index cuts the fraction: time 5.3 and mass 25 give 2.65 and 1.5,
      // hence row 2 and column 1.
      expected[time / 2][mass / 10 - 1] += intensity;
    }
  }
  EXPECT_EQ(Run(), expected);
}

TEST_F(Bucketing, EachNominalMassHasAColumnOfItsOwn) {
  parameters.SetMinimalMass(73);
  parameters.SetMaximalMass(77);
  parameters.SetMassIntervalWidth(1);
  // The lower edges are 73, 74, 75 and 76, so each mass lies exactly on an edge and has to go to
  // the column that starts there.
  run.spectra = {{1.0, {73, 74, 75, 76}, {100, 10, 8, 4}}};
  EXPECT_THAT(Run()[0], ElementsAre(100, 10, 8, 4));
}

TEST_F(Bucketing, AKernelSharesAPeakAmongFourBuckets) {
  parameters.SetKernelizingUsage(true);
  // The kernel is one bucket in size, 10 by 2. The first peak covers masses 15 to 25 and times 1
  // to 3, a quarter in each of four buckets. The second fills the middle bucket exactly. The third
  // reaches to mass 42.5 and time 6.5, so 0.75 * 0.75 of its 16 stays, which is 9.
  run.spectra = {{2.0, {20.0}, {4.0}}, {3.0, {25.0}, {100.0}}, {5.5, {37.5}, {16.0}}};
  EXPECT_EQ(Run(), (Grid{{1, 1, 0}, {1, 101, 0}, {0, 0, 9}}));
  // Masses 37 to 38 now lie wholly in the last column, and only the loss over time remains: 16 *
  // 0.75 = 12.
  parameters.SetKernelMassWidth(1);
  EXPECT_EQ(Run()[2][2], 12);
}

TEST_F(Bucketing, ThePivotScaleCentresTheColumnsOnNominalMasses) {
  parameters = LCMSBucketingParameters();
  parameters.SetInputSSA(&run);
  // Time 10 is the upper bound and still belongs to the last row, 9. Mass 0.2 lies below the first
  // column, which starts at 0.50024, and is taken by it all the same.
  run.spectra = {{10.0, {0.2, 57.03, 100.0}, {1, 2, 4}}};
  const std::vector<double> last = Run().at(9);
  EXPECT_EQ(last.size(), 100u);
  EXPECT_EQ(last[0] + last[56], 3);
  EXPECT_EQ(last[99], 0);  // the cell beyond the bound takes the bound with it
  // The first column is centred on 1.00048, so the second starts at 1.5 * 1.00048.
  EXPECT_DOUBLE_EQ(result.GetMassSamplePoints()[1], 1.50072);

  bucketing.GetParameters(parameters);
  std::ostringstream text;
  text << parameters;
  EXPECT_THAT(text.str(), testing::HasSubstr("\t#Mass intervals: 100\n\tMass interval width: "
                                             "1.000480\n\tKernel mass width: 1.000480\n"));
  EXPECT_THAT(text.str(), testing::HasSubstr("\t max mass of exclusion window: 100.5482400000\n"));
}

TEST_F(Bucketing, ATooWideColumnIsCutOnce) {
  parameters.SetMassIntervalWidth(1000);
  // The scaling becomes 1/3, which makes a column 333.3 wide for a range of 30. The interval is
  // cut to 90, since 90 / 3 = 30, and a second run with the completed parameters must leave it
  // there.
  parameters.SetMassScaling(0.3);
  run.spectra = {{1.0, {11, 39}, {1, 2}}};
  for (int again = 0; again < 2; ++again) {
    EXPECT_EQ(Run(), (Grid{{3}, {0}, {0}}));
    bucketing.GetParameters(parameters);
    EXPECT_DOUBLE_EQ(parameters.GetMassIntervalWidth(), 90);
  }
}

TEST_F(Bucketing, SenselessGridsLeaveNone) {
  using Setter = void (LCMSBucketingParameters::*)(double);
  // Less plain are three of them: a width of 1e-7 asks for 3 * 10^8 columns, a scaling of -2 makes
  // the width negative, and 6 / 1e-320 overflows to infinity.
  const std::pair<Setter, double> kCases[] = {
      {&LCMSBucketingParameters::SetMaximalTime, INFINITY},
      {&LCMSBucketingParameters::SetMinimalTime, NAN},
      {&LCMSBucketingParameters::SetMinimalMass, 40},
      {&LCMSBucketingParameters::SetMassIntervalWidth, 0},
      {&LCMSBucketingParameters::SetMassIntervalWidth, 1e-7},
      {&LCMSBucketingParameters::SetMassScaling, -2},
      {&LCMSBucketingParameters::SetSizeOfTimeInterval, 1e-320}};
  const LCMSBucketingParameters sound = parameters;
  for (const auto& [set, value] : kCases) {
    parameters = sound;
    // A sound run comes first, so that the checks below show that a failing one removes the
    // earlier grid and its layout. Time 1 and mass 20 had a bucket before.
    Run();
    (parameters.*set)(value);
    EXPECT_TRUE(Run(CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING).empty());
    LCMSBucketing::tNormParameters at = {LCMSBucketing::BY_BUCKET_AT, 0, 0, 1.0, 20.0};
    EXPECT_EQ(bucketing.GetNormalizedBucketingResult(result, at),
              CQTXError::CCLASSIFICATION_PEAK_EXCLUDED);
  }
}

TEST_F(Bucketing, KeepsTheFirstFailureAndNormalizesWhatItHas) {
  // The first spectrum has a mass without an intensity, and the 64 of the second must not show up
  // either. Only the third counts; its time 6 and mass 40 are upper bounds and fall into the last
  // row and column.
  run.spectra = {{0.5, {15}, {}}, {1.0, {15}, {64}}, {6.0, {15, 25, 40}, {2, 4, 2}}};
  run.failing = {1};
  Run(CQTXError::CCLASSIFICATION_SPECTRA_DATA);
  // Taken by value because the call needs an object it can write the indices of the bucket into.
  const auto lastRow = [&](LCMSBucketing::tNormParameters normalization) {
    EXPECT_EQ(bucketing.GetNormalizedBucketingResult(result, normalization), CQTXError::QTX_OK);
    return result.GetBucketingGrid()[2];
  };
  // The last row is 2 4 2, the rest is 0. The divisors are 4, 8, 2 and finally 0, which leaves the
  // grid as it is and so gives the text below its plain numbers.
  EXPECT_THAT(lastRow({LCMSBucketing::BY_MAXIMUM}), ElementsAre(0.5, 1, 0.5));
  EXPECT_THAT(lastRow({LCMSBucketing::BY_SUM}), ElementsAre(0.25, 0.5, 0.25));
  EXPECT_THAT(lastRow({LCMSBucketing::BY_BUCKET_AT, 0, 0, 6, 40}), ElementsAre(1, 2, 1));
  EXPECT_THAT(lastRow({LCMSBucketing::BY_BUCKET_INDICES, 0, 0}), ElementsAre(2, 4, 2));

  std::ostringstream text;
  text << result;
  EXPECT_EQ(text.str(),
            "Grid:\n0 0 0 \n0 0 0 \n2 4 2 \nSample points for mass:\n10 20 30 \n"
            "Sample points for time:\n0 2 4 ");
}

}  // namespace
}  // namespace ZELM::QTX
