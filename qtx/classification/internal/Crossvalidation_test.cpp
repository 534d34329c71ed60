/*
 * Runs whole sequences of splits and compares the test parts, with samples numbered through all
 * classes. TestParts() drives the loop from the first partition to the last and checks each split
 * on the way; the tests set the fixture's parameter and look at the lists it returns. The
 * generator lives in the fixture, so repeated runs within a test continue its sequence instead of
 * repeating it.
 */
#include "qtx/classification/internal/Crossvalidation.h"

#include <gmock/gmock.h>

#include <map>
#include <sstream>

namespace ZELM::QTX {
namespace {

using testing::Each;
using testing::ElementsAre;
using Indices = std::vector<unsigned int>;
using Lists = CCrossvalidation::IndexLists;

class Crossvalidation : public testing::Test {
 protected:
  // The samples tested by every split, counted through all classes. Checks that each split holds
  // every sample once.
  Lists TestParts(const Indices& sizes) {
    CCrossvalidation splits(&random);
    splits.SetParameter(parameter);
    splits.SetClassSizes(sizes);
    Lists parts, training, test;
    for (bool has = splits.GetFirstPartition(training, test); has;
         has = splits.GetNextPartition(training, test)) {
      Indices& part = parts.emplace_back();
      for (unsigned int c = 0, start = 0; c < sizes.size(); start += sizes[c++]) {
        Indices both, all(sizes[c]);
        std::iota(all.begin(), all.end(), 0);
        // The merge needs both lists ascending. Its equality with 0, 1, 2, ... shows that they are
        // sorted, share no sample and miss none.
        std::ranges::merge(training[c], test[c], std::back_inserter(both));
        EXPECT_EQ(both, all);
        // A fold may take a whole class into the test part, while the other methods leave each
        // class a training sample.
        EXPECT_TRUE(parameter.Is_K_Fold() || !training[c].empty());
        for (const unsigned int i : test[c]) part.push_back(start + i);
      }
    }
    // The count is asked for after the loop because the first partition may have lowered the
    // number of folds.
    EXPECT_TRUE(parts.empty() || parts.size() == splits.GetNumberOfIterations());
    return parts;
  }

  CRandom random{CRandom::SUBTRACTIVE};
  CCrossvalidationParameter parameter;
};

TEST_F(Crossvalidation, LeavesOutOneSampleAfterTheOther) {
  // The untouched parameter means leave one out. Samples 3 and 4 are the two of the second class.
  EXPECT_EQ(TestParts({3, 2}), (Lists{{0}, {1}, {2}, {3}, {4}}));
  EXPECT_TRUE(TestParts({3, 1}).empty());
  EXPECT_TRUE(TestParts({}).empty());
}

TEST_F(Crossvalidation, FoldsTestEverySampleOnce) {
  using testing::SizeIs;
  parameter.Set_K_Fold_CrossValidation(3);
  const Lists folds = TestParts({6, 4});
  EXPECT_THAT(folds, ElementsAre(SizeIs(4), SizeIs(3), SizeIs(3)));
  Indices tested;
  for (const Indices& fold : folds) tested.insert(tested.end(), fold.begin(), fold.end());
  EXPECT_THAT(tested, testing::UnorderedElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9));
  parameter.Set_K_Fold_CrossValidation(1);
  EXPECT_TRUE(TestParts({6, 4}).empty());
}

TEST_F(Crossvalidation, AllOrdersAreEquallyLikely) {
  // With one sample in each fold, the list of folds shows the whole order. Four samples have 24
  // orders, so 2400 runs should give about 100 of each.
  parameter.Set_K_Fold_CrossValidation(10);  // lowered to the four samples
  std::map<Lists, int> counts;
  for (int run = 0; run < 2400; ++run) ++counts[TestParts({2, 2})];
  ASSERT_EQ(counts.size(), 24u);
  double chiSquare = 0.0;
  for (const auto& [order, count] : counts) chiSquare += (count - 100) * (count - 100) / 100.0;
  EXPECT_LT(chiSquare, 49.7);  // 99.9% with 23 degrees of freedom
}

TEST_F(Crossvalidation, DrawsATenthWhenTheCountIsUseless) {
  // A count of 5 is used as it is. Zero, 29 of 30 samples and the largest unsigned number fall
  // back to 10 percent, which is 3. Classes of 15 are too large for a draw to be lost here, so the
  // sizes are exact.
  for (const auto& [asked, drawn] : {std::pair{5u, 5}, {0u, 3}, {29u, 3}, {4294967295u, 3}}) {
    parameter.Set_Leave_N_Out_Crossvalidation(asked, 4);
    EXPECT_THAT(TestParts({15, 15}),
                testing::AllOf(testing::SizeIs(4), Each(testing::SizeIs(drawn))));
  }
  parameter.Set_Leave_N_Out_Crossvalidation(25.0, 2);
  EXPECT_THAT(TestParts({15, 15}), Each(testing::SizeIs(8)));
  // Draws can be lost with a class of only two samples, so just the number of splits is compared;
  // TestParts() still checks that no class loses all its training samples.
  parameter.Set_Leave_N_Out_Crossvalidation(10u, 50);
  EXPECT_EQ(TestParts({2, 10}).size(), 50u);

  // Zero iterations give no split, and the printed text shows the 150 percent as 100.
  parameter.Set_Leave_N_Out_Crossvalidation(150.0, 0);
  EXPECT_TRUE(TestParts({15, 15}).empty());
  std::ostringstream text;
  parameter.PrintParameters(&text);
  EXPECT_EQ(text.str(),
            "\nCrossvalidation Parameter:\n\tMethod: leave n out\n\tNumber of iterations: 0\n"
            "\tPercentage of leave outs: 100.00%\n");
}

}  // namespace
}  // namespace ZELM::QTX
