/*
 * Trains kernel machines on small made-up data and checks their decisions, their error codes and
 * what a stopped run leaves. TrainedModel runs the training and holds code, report and model;
 * Decided then classifies vectors with that model and holds classes, results and a code of its
 * own. The last test trains nothing: it puts hand-made planes into a model, so that the scores can
 * be worked out by hand.
 */
#include "qtx/classification/methods/ClassificationMethodSVMKernelized.h"

#include <gmock/gmock.h>

#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/Runs.h"
#include "qtx/testing/TrainedModels.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using namespace testing;
using Parameter = CClassificationMethodParameterSVMKernelized;
using Model = CClassificationModelMethodSVMKernelized;

// The kernel ends with this function, so the returned parameter must not depend on its address.
Parameter Radial(double gamma) {
  CClassificationKernelParameter kernel;
  kernel.SetRadialBasisFunctionKernel(gamma);
  Parameter parameter;
  parameter.Set_KernelParameter(&kernel);
  return parameter;
}

TEST(MethodSVMKernelized, ARadialKernelSolvesTheExclusiveOr) {
  TrainingHost host;
  // No straight line parts these corners: (0,0) and (1,1) are class 0, (0,1) and (1,0) class 1.
  const TrainedModel trained(Radial(1.0), {{{0, 0}, {1, 1}}, {{0, 1}, {1, 0}}}, &host, &host);
  EXPECT_THAT(Decided(trained.model, {{0.1, 0.2}, {0.9, 0.7}, {0.2, 0.8}, {1.1, 0.1}}).classes,
              ElementsAre(0, 0, 1, 1));
  EXPECT_THAT(trained.report, EndsWith("Set 1: true = 2  false = 0  unclassified = 0\n"));
  EXPECT_THAT(host.progress, ElementsAre(0, 0, 0, 0.8, 0.8, 0.95, 1));
  EXPECT_THAT(trained.As<Model>().Get_Directions(), IsEmpty());
}

// svm(kernel = "radial", gamma = 0.7, cost = 2, scale = FALSE) of e1071.
TEST(MethodSVMKernelized, MakesTheSameMistakesAsR) {
  Parameter parameter = Radial(0.7);
  parameter.Set_ConstantK(2.0);
  const auto data = OverlappingWaves();
  const TrainedModel trained(parameter, data);
  EXPECT_THAT(Decided(trained.model, data[0]).classes,
              ElementsAreArray({0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0}));
  EXPECT_THAT(Decided(trained.model, data[1]).classes, Each(1));
}

TEST(MethodSVMKernelized, PartsOverlappingClassesOfRawAreas) {
  auto data = GaussianClouds(2, 40, 5, 1.5);
  for (auto& vectors : data) {
    for (auto& vector : vectors) {
      // A factor of 1e5 makes dot products and squared distances 1e10 times larger.
      for (double& area : vector) area *= 1e5;
    }
  }
  const TrainedModel trained(Parameter(), data);
  EXPECT_EQ(trained.error, CQTXError::QTX_OK);
  for (int c = 0; c < 2; ++c) {
    EXPECT_GE(std::ranges::count(Decided(trained.model, data[c]).classes, c), 30);
  }
}

TEST(MethodSVMKernelized, AFailedTrainingKeepsItsCodeAndClassifiesNothing) {
  const auto data = GaussianClouds(3, 3, 3, 9.0);
  const auto expectFailure = [&](const TrainedModel& trained, int code) {
    EXPECT_EQ(trained.error, code);
    EXPECT_EQ(Decided(trained.model, data[0]).error, 3601);
  };
  Parameter parameter;
  WatchingHost once;  // stops the first plane, and would let the others be trained
  once.patience = 2;
  expectFailure({parameter, data, nullptr, &once}, CQTXError::QTX_USER_ABORT);
  parameter.Set_TypeOfSVMOptimization(Parameter::MULTI_CLASS);
  expectFailure({parameter, data}, 3626);
  // MULTI_CLASS is still set here, so 3620 also shows that a missing kernel is reported ahead of
  // that type.
  parameter.Set_KernelParameter(nullptr);
  expectFailure({parameter, data}, 3620);
  EXPECT_EQ(TrainedModel(Parameter(), {data[0]}).error, 3600);
}

TEST(ModelSVMKernelized, DecidesTiesToo) {
  CClassificationModelMethodSVM planes;
  Model model;
  planes.SetDataForKernelMode({{{1.0, 0.0}}}, {{1.0}}, {0.5}, {});
  model.Set_SVMClassifier(planes);
  // 0.6 - 0.5 = 0.1 gives class 0; 0.5 - 0.5 = 0 is a tie, which goes to class 1 instead of
  // staying unclassified.
  EXPECT_THAT(Decided(model, {{0.6, 0.0}, {0.5, 0.0}}).classes, ElementsAre(0, 1));
  EXPECT_EQ(Decided(model, {{0.6}}).error, 3600);
  // One consent is enough for the first vector, whose result is kept when the second is refused.
  TrainingHost host(1);
  const Decided stopped(model, {{0.6, 0.0}, {0.5, 0.0}}, nullptr, &host);
  EXPECT_EQ(stopped.error, CQTXError::QTX_USER_ABORT);
  EXPECT_THAT(stopped.results, SizeIs(1));

  // At 1.0 the planes score -0.3, 0.2 and 0.2; the first of the equal highest scores wins.
  planes.SetDataForKernelMode({{{1.0}}, {{1.0}}, {{1.0}}}, {{-0.3}, {0.2}, {0.2}}, {0, 0, 0}, {});
  model.Set_SVMClassifier(planes);
  EXPECT_THAT(Decided(model, {{1.0}}).classes, ElementsAre(1));
}

}  // namespace
}  // namespace ZELM::QTX
