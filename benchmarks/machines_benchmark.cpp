// The decisions of the support vector machines beside their bare inner products, and the training
// of the QuickClassifier beside a sort of every column.

#include <benchmark/benchmark.h>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/ClassificationMethodQuickClassifier.h"
#include "qtx/classification/methods/ClassificationModelMethodSVMKernelized.h"
#include "qtx/classification/methods/ClassificationModelMethodSVMLinear.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/TrainedModels.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Rows = CClassificationModel::Rows;

// The support vector machines get vectors of kFeatures, the QuickClassifier and its sort
// kManyFeatures.
constexpr std::size_t kVectors = 10'000, kFeatures = 1'000, kManyFeatures = 10'000;

// A single class is asked for, and [0] takes its vectors.
Rows Vectors(std::size_t count) { return GaussianClouds(1, count, kFeatures, 0.0, count)[0]; }

// Puts the planes into a method of type Model and that into a model, then decides on all 10,000
// vectors in each pass. The model gets the address of trained, which is declared first and so
// destroyed last; keep that order.
template <class Model>
void Classify(benchmark::State& state, const CClassificationModelMethodSVM& planes) {
  Model trained;
  trained.Set_SVMClassifier(planes);
  CClassificationModel model;
  model.Set_ModelMethod(&trained);
  const Rows vectors = Vectors(kVectors);
  for (auto _ : state) {
    if (Decided(model, vectors).error != CQTXError::QTX_OK) state.SkipWithError("not classified");
  }
}

// The argument is the number of planes.
void LinearDecisions(benchmark::State& state) {
  CClassificationModelMethodSVM planes;
  // The round brackets make a list of zeros, one for each plane.
  planes.SetDataForLinearMode(Vectors(state.range(0)), std::vector<double>(state.range(0)));
  Classify<CClassificationModelMethodSVMLinear>(state, planes);
}
BENCHMARK(LinearDecisions)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);

// The argument is the number of support vectors.
void KernelDecisions(benchmark::State& state) {
  CClassificationKernelParameter radial;
  // A radial kernel has the squared distance in its exponent, and that grows with the number of
  // features. Dividing by this number, here a factor of 0.001, makes it a mean over the features.
  radial.SetRadialBasisFunctionKernel(1.0 / kFeatures);
  CClassificationModelMethodSVM planes;
  // Each outer pair of braces holds one entry, so there is a single plane, with a coefficient of 1
  // for each support vector.
  planes.SetDataForKernelMode({Vectors(state.range(0))}, {std::vector(state.range(0), 1.0)}, {0.0},
                              radial);
  Classify<CClassificationModelMethodSVMKernelized>(state, planes);
}
BENCHMARK(KernelDecisions)->Arg(50)->Unit(benchmark::kMillisecond);

void InnerProducts(benchmark::State& state) {
  const Rows vectors = Vectors(kVectors), others = Vectors(state.range(0));
  for (auto _ : state) {
    for (const std::vector<double>& x : vectors) {
      for (const std::vector<double>& y : others) benchmark::DoNotOptimize(FeatureProduct(x, y));
    }
  }
}
// The counts 1 and 4 belong to LinearDecisions and 50 to KernelDecisions. At 50 a pass makes
// 500,000 products.
BENCHMARK(InnerProducts)->Arg(1)->Arg(4)->Arg(50)->Unit(benchmark::kMillisecond);

// The argument is the size of both classes. Below 50 the rank test is exact.
void QuickTraining(benchmark::State& state) {
  const ClassVectors classes = GaussianClouds(2, state.range(0), kManyFeatures, 3.0);
  for (auto _ : state) {
    const TrainedModel trained(CClassificationMethodParameterQuickClassifier(), classes);
    if (trained.error != CQTXError::QTX_OK) state.SkipWithError("not trained");
  }
}
// The two sizes lie on either side of the limit, so nearly equal amounts of data show the cost of
// the exact test.
BENCHMARK(QuickTraining)->Arg(49)->Arg(50)->Unit(benchmark::kMillisecond);

void SortOfColumns(benchmark::State& state) {
  // Each vector plays a column here: 10,000 features with 100 values, as two classes of 50 have in
  // QuickTraining.
  const Rows columns = GaussianClouds(1, kManyFeatures, 100, 0.0)[0];
  std::vector<double> sorted;
  for (auto _ : state) {
    for (const std::vector<double>& column : columns) {
      // Sorting works on a copy, since a column sorted in place would already be in order in the
      // next pass.
      sorted = column;
      std::ranges::sort(sorted);
      benchmark::DoNotOptimize(sorted.data());
    }
  }
}
BENCHMARK(SortOfColumns)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
