// Every method with its default settings, on features in the units that laboratories have.

#include <gmock/gmock.h>

#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/methods/ClassificationMethodParameterSBFS.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/ScratchFolder.h"
#include "qtx/testing/TrainedModels.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Rows = CClassificationModel::Rows;

struct Method {
  std::string name;
  std::shared_ptr<const CClassificationMethodParameter> parameter;
};

// GoogleTest finds this function through the namespace of the type, and then shows a failing
// parameter by its name instead of its bytes.
void PrintTo(const Method& method, std::ostream* stream) { *stream << method.name; }

std::vector<Method> DefaultMethods() {
  const auto genetic = std::make_shared<CClassificationMethodParameterGA>();
  genetic->Set_MinimalModelSize(2);  // these have no defaults
  genetic->Set_MaximalModelSize(4);
  genetic->Set_NumberOfGenerations(10);
  genetic->Set_MutationRate(0.2);
  genetic->Set_CrossOverRate(0.5);
  genetic->Set_MutationWeightMethod(genetic->WEIGHT_CENTROID);
  const auto planes = std::make_shared<CClassificationMethodParameterSVMLinear>();
  planes->Set_ClusteringParameter(nullptr, planes->SVM_CLASSIFIER);
  // Copied after the clustering has been set, so that the two machines differ in their solver
  // alone.
  const auto pairs = std::make_shared<CClassificationMethodParameterSVMLinear>(*planes);
  pairs->Set_TypeOfSolver(pairs->SEQUENTIAL_MINIMAL_OPTIMIZATION);
  CClusteringParameterKNN neighbours;
  neighbours.Set_NumberOfNeighbors(3);
  const auto floating = std::make_shared<CClassificationMethodParameterSBFS>();
  floating->Set_ClusteringParameter(neighbours);
  // The names become parts of test names, so they must be unique and free of spaces and
  // punctuation.
  return {{"GeneticAlgorithm", genetic},
          {"LinearMachine", std::make_shared<CClassificationMethodParameterSVMLinear>()},
          {"PlanesOfProgram", planes},
          {"PlanesOfPairs", pairs},
          {"KernelMachine", std::make_shared<CClassificationMethodParameterSVMKernelized>()},
          {"FloatingSearch", std::make_shared<CClassificationMethodParameterSBFS>()},
          {"FloatingSearchByNeighbours", floating},
          {"QuickClassifier", std::make_shared<CClassificationMethodParameterQuickClassifier>()}};
}

enum Unit { SHARES_OF_ION_CURRENT, ZERO_TO_ONE, RAW, TINY };

// Spectra of eight peaks that vary by a tenth. Two of them have another height in each class.
Rows Spectra(int c, int classes, int count, Unit unit, std::mt19937& random) {
  std::normal_distribution<double> noise(1.0, 0.1);
  Rows spectra(count, std::vector<double>(8));
  for (std::vector<double>& peaks : spectra) {
    // The heights before the noise are 1, 2, 3, 4, 5, 1, 2, 3.
    for (int f = 0; f < 8; ++f) peaks[f] = (1 + f % 5) * noise(random);
    // Classes 0, 1 and 2 get the factors 1, 3 and 5.
    peaks[0] *= 1.0 + 2.0 * c;
    // Two classes get the factors 3 and 1 here, three get 3, 5 and 1. No class is therefore the
    // lowest in both peaks, or the highest in both.
    peaks[5] *= 1.0 + 2.0 * ((c + 1) % classes);
    // For a range, minmax returns copies of the values, so the loop below can overwrite the peaks
    // and still divide by the former extremes.
    const auto [lowest, highest] = std::ranges::minmax(peaks);
    const double sum = std::accumulate(peaks.begin(), peaks.end(), 0.0);
    for (double& peak : peaks) {
      peak = unit == ZERO_TO_ONE ? (peak - lowest) / (highest - lowest)
             : unit == RAW       ? 1e6 * peak
             : unit == TINY      ? 1e-6 * peak
                                 : peak / sum;
    }
  }
  return spectra;
}

class WithDefaults : public testing::TestWithParam<Method> {
 protected:
  // GoogleTest builds the fixture anew for each test, so no two tests share this object.
  ScratchFolder folder;
};
INSTANTIATE_TEST_SUITE_P(Methods, WithDefaults, testing::ValuesIn(DefaultMethods()),
                         [](const auto& info) { return info.param.name; });

TEST_P(WithDefaults, RecognisesFreshSpectraInAnyUnitAlsoFromItsDocument) {
  for (const Unit unit : {SHARES_OF_ION_CURRENT, ZERO_TO_ONE, RAW, TINY}) {
    for (const auto& sizes : {std::vector{10, 10}, {25, 5}, {10, 10, 10}, {25, 5, 5}}) {
      SCOPED_TRACE(testing::Message()
                   << "unit " << unit << ", classes " << sizes.size() << ", first " << sizes[0]);
      // The same seed for each unit gives the same spectra before scaling, so that a failure in
      // one unit alone points to the scale of the values.
      std::mt19937 random(1);
      const int classes = sizes.size();
      std::vector<Rows> training;
      for (int c = 0; c < classes; ++c) {
        training.push_back(Spectra(c, classes, sizes[c], unit, random));
      }
      const TrainedModel trained(*GetParam().parameter, training);
      ASSERT_EQ(trained.error, CQTXError::QTX_OK);
      CQTXError::ERRORCODES error;
      const CClassificationModel stored(trained.Document(), error);
      ASSERT_EQ(error, CQTXError::QTX_OK);

      double right = 0.0;
      for (int c = 0; c < classes; ++c) {
        // The generator runs on from the training, so these spectra are new to the model.
        const Rows fresh = Spectra(c, classes, 50, unit, random);
        const Decided decided(trained.model, fresh);
        // Each class weighs the same, whatever its size in the training. A model that always names
        // the larger of two classes gets 0.5 here, even with sizes 25 and 5.
        right += std::ranges::count(decided.classes, c) / 50.0 / classes;
        // The stored model has to repeat the wrong decisions too, not just reach a similar rate.
        EXPECT_EQ(Decided(stored, fresh).classes, decided.classes);
      }
      EXPECT_GE(right, 0.9);
    }
  }
}

// A first training with more consents than it can use counts how often the host is asked. Further
// trainings then get fewer consents than that, so each is refused somewhere and must report the
// abort. This relies on the training asking equally often in each run.
TEST_P(WithDefaults, TellsOfAStopAtAnyOfItsCalls) {
  constexpr long kAll = 1000000;
  const auto data = GaussianClouds(3, 5, 4, 9.0);
  TrainingHost patient(kAll);
  ASSERT_EQ(TrainedModel(*GetParam().parameter, data, &patient, &patient).error, 1);
  const long calls = kAll - patient.consents;
  // The step keeps the number of trainings at 50 or below: 120 calls give steps of 3 and 40
  // trainings, and fewer than 50 calls are all tried. The end is exclusive, since as many consents
  // as calls would stop nothing.
  for (long consents = 0; consents < calls; consents += 1 + calls / 50) {
    TrainingHost host(consents);
    EXPECT_EQ(TrainedModel(*GetParam().parameter, data, &host, &host).error,
              CQTXError::QTX_USER_ABORT)
        << consents << " of " << calls;
  }
}

}  // namespace
}  // namespace ZELM::QTX
