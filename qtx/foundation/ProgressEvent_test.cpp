/*
 * Checks how fractions are mapped, added up and printed; a Recorder serves as the parent and keeps
 * what reaches it.
 */
#include "qtx/foundation/ProgressEvent.h"

#include <gmock/gmock.h>

#include <sstream>
#include <vector>

namespace ZELM::QTX {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

class Recorder : public IProgressEvent {
 public:
  void Set_ProgressValue(double fraction) override { values.push_back(fraction); }
  std::vector<double> values;
};

TEST(ProgressEvent, MapsAPartOntoItsRange) {
  Recorder parent;
  CProgressEvent part(0.2, 0.6, &parent);
  // 1.5 is not held at the end of the range: 0.2 + 0.4 * 1.5 = 0.8.
  for (double fraction : {0.0, 0.5, 1.0, 1.5}) part.Set_ProgressValue(fraction);
  EXPECT_THAT(parent.values, ElementsAre(0.2, DoubleEq(0.4), DoubleEq(0.6), DoubleEq(0.8)));
  CProgressEvent(0.2, 0.6, nullptr).Set_ProgressValue(0.5);
}

TEST(RecursiveProgress, AddsUpTheStepsToOneMonotoneRange) {
  Recorder parent;
  CRecursiveProgress steps(&parent);
  steps.NextStep(0.2, 1.0);
  steps.Set_ProgressValue(0.5);
  steps.Set_ProgressValue(2.0);
  steps.NextStep(0.3, 2.0);
  steps.Set_ProgressValue(0.25);
  steps.Set_ProgressValue(-1.0);
  steps.NextStep(0.9, 1.0);
  steps.Set_ProgressValue(1.0);
  steps.NextStep(0.9, 1.0);
  // NextStep reports too, hence the 0.0 at the start. The scale of 2 makes 0.25 half of the second
  // step, 0.2 + 0.3 * 0.5 = 0.35; -1.0 counts as 0 and reports 0.2. The third step would lead to
  // 1.4 and is held at 1.0.
  EXPECT_THAT(parent.values, ElementsAre(0.0, DoubleEq(0.1), DoubleEq(0.2), DoubleEq(0.2),
                                         DoubleEq(0.35), DoubleEq(0.2), DoubleEq(0.5), 1.0, 1.0));
  CRecursiveProgress(nullptr).NextStep(0.5, 1.0);
}

TEST(SimpleProgress, PrintsALineForEachNewStep) {
  std::ostringstream tens, ones;
  CSimpleProgress byTens(&tens, 10.0), byOnes(&ones, 1.0);
  // 12.5 and 15 percent both lie in step 1, so only the first prints, rounded to 13; 25 opens step
  // 2.
  for (double fraction : {0.125, 0.15, 0.25}) byTens.Set_ProgressValue(fraction);
  EXPECT_EQ(tens.str(), "13% done \n25% done \n");
  // 0.4 percent is still step 0, where counting starts; 99.9 is step 99 but is printed as 100.
  for (double fraction : {0.004, 0.999}) byOnes.Set_ProgressValue(fraction);
  EXPECT_EQ(ones.str(), "100% done \n");
  CSimpleProgress(nullptr, 0.0).Set_ProgressValue(0.5);
}

}  // namespace
}  // namespace ZELM::QTX
