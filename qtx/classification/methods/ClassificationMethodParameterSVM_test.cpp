/*
 * Checks how the SVM settings print, compare, copy and assign. The tests mostly start from default
 * settings, change a few values and compare the text or the object with what is expected.
 */
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"

#include <gmock/gmock.h>

#include <sstream>

namespace ZELM::QTX {
namespace {

using Linear = CClassificationMethodParameterSVMLinear;
using Kernelized = CClassificationMethodParameterSVMKernelized;

// Prints to null first, so each caller also checks that a missing stream is passed over without a
// crash.
std::string Printed(const CClassificationMethodParameter& parameter) {
  std::ostringstream text;
  parameter.PrintParameters(nullptr);
  parameter.PrintParameters(&text);
  return text.str();
}

TEST(ParameterSVM, PrintsWhatAppliesToTheBasis) {
  Linear linear;
  EXPECT_THAT(Printed(linear),
              testing::StartsWith(
                  "\nMethod Parameters for SVM:\n\tMethod: first n directions\n"
                  "\tBreak condition: increasing separation value\n\tK: 0.00\n\tSigma: 2.50\n"
                  "\t Use data point weighting: true\n\tClassification: \n\t\tBasis: best columns\n"
                  "\t\tNumber of Directions: 1\n\t\tNumber of Columns: 3\n"
                  "\t\t Optimizer for SVM problem:\n\t\tQuadratic problem solver\n"));
  linear.Set_ClusteringParameter(nullptr, Linear::SVM_CLASSIFIER);
  linear.Set_TypeOfSolver(Linear::E_SVM_OPTIMIZER_TYPE{7});
  linear.Set_FixedIndices({2, 5});
  // Nothing stands between the optimizer heading and the fixed indices: 7 names no solver and
  // gives an empty text, and the null clustering prints nothing.
  EXPECT_THAT(Printed(linear),
              testing::EndsWith("\t\tBasis: SVM classifier\n\t\t Optimizer for SVM problem:\n"
                                "Fixed indices \n[2,5]\n"));
  EXPECT_EQ(Printed(Kernelized()),
            "\nMethod Parameters for SVM:\n\tOptimization: 1 vs rest (all) kernel mode\n"
            "\tK: 5.00\n\tSigma: 2.50\n\tClassification: \nKerneltype   : 0\n");
}

TEST(ParameterSVM, IgnoresUselessValuesAndTinyDifferences) {
  Linear linear;
  linear.Set_NumberOfDirections(0);
  linear.Set_Penalization({});
  linear.Set_Penalization({{1.0, 2.0, 3.0}});
  // The default is 0, so 5e-8 lies within the tolerance of 1e-7, while the 2e-7 below lies
  // outside.
  linear.Set_ConstantK(5e-8);
  linear.SetUseOutlierMode(true);
  // The settings receive their own clustering, so the copy has to be made before the old one is
  // released.
  linear.Set_ClusteringParameter(linear.Get_ClusteringParameter(), Linear::BEST_COLUMNS);
  EXPECT_TRUE(linear == Linear());
  linear.Set_ConstantK(2e-7);
  EXPECT_TRUE(linear != Linear());
  // Two entries in the first row are enough; the empty second row does not matter.
  linear.Set_Penalization({{1.0, 2.0}, {}});
  EXPECT_TRUE(linear.Get_UsePenalization());
}

TEST(ParameterSVM, AssignmentKeepsTheOptimisationTypeAndACopyTheOutlierMode) {
  Kernelized source, assigned;
  // Both values differ from the defaults, so it shows whether each one is carried over or dropped.
  source.Set_TypeOfSVMOptimization(Kernelized::MULTI_CLASS);
  source.SetUseOutlierMode(true);
  assigned = source;
  EXPECT_TRUE(assigned == source);
  // The equality above holds although the outlier modes differ, since the comparison passes over
  // them.
  EXPECT_FALSE(assigned.GetUseOutlierMode());
  const Kernelized copy(source);
  EXPECT_EQ(copy.Get_TypeOfSVMOptimization(), Kernelized::ONE_AGAINST_REST);
  EXPECT_TRUE(copy.GetUseOutlierMode());
}

}  // namespace
}  // namespace ZELM::QTX
