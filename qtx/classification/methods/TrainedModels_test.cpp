// What holds for every kind of support vector machine and for the QuickClassifier.

#include "qtx/testing/TrainedModels.h"

#include <gmock/gmock.h>

#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/testing/GarbledDocuments.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Linear = CClassificationMethodParameterSVMLinear;
using Quick = CClassificationMethodParameterQuickClassifier;
using testing::AnyOf;
using testing::Each;

struct Method {
  std::string name;
  std::shared_ptr<const CClassificationMethodParameter> parameter;
};

// Lets GoogleTest print the name of a failing parameter, not the bytes of its string and pointer.
void PrintTo(const Method& method, std::ostream* stream) { *stream << method.name; }

// Appends five machines for one solver and one type. They come from a single settings object that
// is changed between the calls of add, so a setting stays in force for the later machines until it
// is replaced.
void AddLinearMachines(std::vector<Method>& methods, Linear::E_SVM_OPTIMIZER_TYPE solver,
                       Linear::E_KORVANT_METHOD_SVM type) {
  const CClusteringParameterCentroid centroids;
  CClusteringParameterKNN neighbours;
  neighbours.Set_NumberOfNeighbors(3);
  Linear linear;
  linear.Set_TypeOfSolver(solver);
  linear.Set_TypeOfSVM(type);
  linear.Set_NumberOfDirections(2);
  linear.Set_ConditionForBreak(Linear::FIXED_NUMBER_OF_COLUMNS);
  // Clouds separates its classes in just four features, so a good choice of four columns needs
  // none of the noise.
  linear.Set_NumberOfBestColumns(4);
  const auto add = [&](const char* name, const CClusteringParameter* clustering,
                       Linear::E_KORVANT_BASIS_OF_CLUSTERING basis) {
    linear.Set_ClusteringParameter(clustering, basis);
    // The parts join to names such as ProgramForwardPlanes or PairsBackwardCentroidsOfColumns.
    // Each combination has to give another name, because GoogleTest refuses duplicates.
    methods.push_back({std::string(solver == Linear::QUADRATIC_PROGRAM ? "Program" : "Pairs") +
                           (type == Linear::FIRST_N_DIRECTIONS ? "Forward" : "Backward") + name,
                       std::make_shared<Linear>(linear)});
  };
  add("Planes", nullptr, Linear::SVM_CLASSIFIER);
  add("CentroidsOfCoordinates", &centroids, Linear::TRANSFORMED_DATA);
  add("NeighboursOfCoordinates", &neighbours, Linear::TRANSFORMED_DATA);
  // A second plane through mere noise has a wide margin, by which its columns would score highest.
  linear.Set_ConditionForBreak(Linear::INCREASING_SEPARATION);
  add("CentroidsOfColumns", &centroids, Linear::BEST_COLUMNS);
  add("NeighboursOfColumns", &neighbours, Linear::BEST_COLUMNS);
}

// Gives 28 methods: five linear machines for each of two solvers and two types, four kernels, and
// four sort modes of the QuickClassifier.
std::vector<Method> AllMethods() {
  std::vector<Method> methods;
  for (const auto solver : {Linear::QUADRATIC_PROGRAM, Linear::SEQUENTIAL_MINIMAL_OPTIMIZATION}) {
    AddLinearMachines(methods, solver, Linear::FIRST_N_DIRECTIONS);
    AddLinearMachines(methods, solver, Linear::SIGNIFICANCE_SCORES);
  }
  // The first kernel keeps its default settings, and the other three are set below.
  std::array<CClassificationKernelParameter, 4> kernels;
  kernels[1].SetPolynomialKernel(0.1, 1.0, 2.0);
  kernels[2].SetRadialBasisFunctionKernel(0.05);
  kernels[3].SetTanimotoKernel(true);
  for (const CClassificationKernelParameter& kernel : kernels) {
    const auto machine = std::make_shared<CClassificationMethodParameterSVMKernelized>();
    machine->Set_KernelParameter(&kernel);
    // The type is all that tells these names apart, so two kernels of one type would collide.
    methods.push_back({"Kernel" + std::to_string(kernel.GetKernelType()), machine});
  }
  for (const int mode : {2, 4, 5, 6}) {
    const auto quick = std::make_shared<Quick>();
    quick->SetSortMode(Quick::ESortMode{mode});
    quick->SetNumberOfUsedTraits(4);
    methods.push_back({"Quick" + std::to_string(mode), quick});
  }
  return methods;
}

// Tight clouds away from the origin, so that the bias of a plane matters. They differ in each of
// the first four features; five more are noise.
CClassificationDataContainer::Data Clouds(std::size_t classes, std::size_t perClass,
                                          unsigned int seed, double scale = 1.0) {
  auto clouds = GaussianClouds(classes, perClass, 9, 0.0, seed);
  for (std::size_t c = 0; c < classes; ++c) {
    for (std::vector<double>& vector : clouds[c]) {
      // Scaling comes before the shift, so it changes the width of the clouds and not their
      // centres. A scale of 0.7 turns the factor 0.2 into 0.14.
      for (double& value : vector) value *= 0.2 * scale;
      // Class 0 is shifted by 0, 2, 4, 6 and class 1 by 2, 4, 6, 0. The pattern repeats after four
      // classes, so a fifth would lie on top of the first.
      for (std::size_t f = 0; f < 4; ++f) vector[f] += 2.0 * ((c + f) % 4);
    }
  }
  return clouds;
}

class EveryMethod : public testing::TestWithParam<Method> {};
INSTANTIATE_TEST_SUITE_P(Trained, EveryMethod, testing::ValuesIn(AllMethods()),
                         [](const auto& info) { return info.param.name; });

TEST_P(EveryMethod, RecognisesTwoToFourClassesAlsoFromItsDocument) {
  for (const int classes : {2, 3, 4}) {
    const auto training = Clouds(classes, 6, 1);
    const TrainedModel trained(*GetParam().parameter, training);
    ASSERT_EQ(trained.error, CQTXError::QTX_OK) << classes;
    CQTXError::ERRORCODES error;
    const CClassificationModel stored(trained.Document(), error);
    ASSERT_EQ(error, CQTXError::QTX_OK) << classes;

    // The second set has another seed and tighter clouds around the same centres, so it tests
    // vectors that the training has not seen.
    for (const auto& data : {training, Clouds(classes, 6, 2, 0.7)}) {
      for (int c = 0; c < classes; ++c) {
        const Decided decided(trained.model, data[c]);
        EXPECT_THAT(decided.classes, Each(c)) << classes << " classes";
        EXPECT_EQ(decided.counts.at(c), data[c].size());
        EXPECT_EQ(decided.unclassified, 0u);
        EXPECT_EQ(Decided(stored, data[c]).classes, decided.classes);
      }
    }
    // A vector made of NaN alone must be left unclassified rather than fall to some class.
    const Decided unknown(stored, {std::vector<double>(9, std::nan(""))});
    EXPECT_EQ(unknown.unclassified, 1u);
  }
}

// Garbles the document of a trained model twice for each trial, then reads it and classifies with
// whatever came out. The model is used even when reading has failed, so a half-read one must
// answer with one of the listed codes too.
TEST_P(EveryMethod, ReadsAndUsesDamagedDocumentsSafely) {
  const auto data = Clouds(3, 3, 1);
  const std::string xml = TrainedModel(*GetParam().parameter, data).Document();
  // Seeded by the length of the document, so the same document is damaged in the same way in each
  // run.
  std::mt19937 random(xml.size());
  for (int trial = 0; trial < 25; ++trial) {
    CQTXError::ERRORCODES error;
    const CClassificationModel damaged(Garbled(Garbled(xml, random), random), error);
    EXPECT_THAT(error, AnyOf(1, 3605, 3606, 3642, CQTXError::RANKING_ARRAY));
    EXPECT_THAT(Decided(damaged, data[1]).error, AnyOf(1, 3600, 3601, 3604, 3620));
    // One value in place of the nine features of the training also has to end in a listed code.
    EXPECT_THAT(Decided(damaged, {{1.0}}).error, AnyOf(1, 3600, 3601, 3604, 3620));
  }
}

TEST_P(EveryMethod, RefusesDataWithoutACommonLength) {
  using Data = CClassificationDataContainer::Data;
  // In turn: no classes at all, a class without vectors, and a vector that is shorter than the
  // others.
  for (const Data& data : {Data{}, Data{{}, {{1.0}}}, Data{{{1.0, 2.0}}, {{1.0, 2.0}, {1.0}}}}) {
    const TrainedModel trained(*GetParam().parameter, data);
    EXPECT_EQ(trained.error, CQTXError::CCLASSIFICATION_SPECTRA_DATA);
    EXPECT_EQ(trained.model.Get_MethodModel(), nullptr);
  }
}

TEST(OutlierMode, PassesOverTrainingVectorsWithMissingValues) {
  Quick quick;
  quick.SetNumberOfUsedTraits(4);
  quick.SetUseOutlierMode(true);
  auto data = Clouds(2, 6, 1);
  // This feature is mere noise, but a NaN that entered the centroid of the outlier statistic would
  // make the distances to it NaN as well.
  data[1][0][8] = std::nan("");
  const TrainedModel trained(quick, data);
  EXPECT_THAT(Decided(trained.model, data[0]).classes, Each(0));
  // The centres of the clouds have coordinates from 0 to 6, so 50 in each feature lies far
  // outside.
  EXPECT_EQ(Decided(trained.model, {std::vector<double>(9, 50.0)}).unclassified, 1u);
}

}  // namespace
}  // namespace ZELM::QTX
