// The clusterings, the solvers and the genetic algorithm, each beside the bare work that it needs.

#include <benchmark/benchmark.h>

#include <Eigen/Cholesky>
#include <boost/make_shared.hpp>
#include <limits>

#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/classification/clustering/internal/LeaderClusters.h"
#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulation.h"
#include "qtx/classification/methods/internal/solvers/SMOSolver.h"
#include "qtx/classification/methods/internal/solvers/SVMLinearSolver.h"
#include "qtx/numerics/statistics/Random.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// The clusterings that use these see five columns, however many features the vectors have.
// SubsetRating at 100 and 10,000 features thus shows what the unused columns cost.
const CClustering::Columns kColumns = {0, 1, 2, 3, 4};

// Half of the vectors go to each of two classes. The division is of integers, so an odd number
// loses one vector: 61 gives 60.
CClustering::SharedData Clouds(std::size_t vectors, std::size_t features) {
  return boost::make_shared<CClassificationDataContainer>(
      GaussianClouds(2, vectors / 2, features, 2.0));
}

// 60 vectors in five columns at all 80 sizes. The argument is the number of features.
void SubsetRating(benchmark::State& state) {
  const auto data = Clouds(60, state.range(0));
  CClusteringParameterCentroid parameter;
  for (auto _ : state) {
    // The chosen size is stored in the parameter first, and the training that follows reads it
    // from there.
    parameter.Set_MaximalClusterSize(parameter.CalculateOptimalClusterSize(
        *data, kColumns, nullptr, std::numeric_limits<double>::max()));
    benchmark::DoNotOptimize(SharedClustering::Train(data, kColumns, parameter).Fitness());
  }
}
BENCHMARK(SubsetRating)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

// In each of ten folds 54 vectors meet the clusters founded before them, and then 60 meet all.
void DistancesOfSubsetRating(benchmark::State& state) {
  const SelectedFeatures vectors = *SelectedFeatures::OfAll(Clouds(60, 100)->GetData(), kColumns);
  std::vector<std::size_t> clustersMet;
  LeaderClusters clusters;
  for (double size = 0.05; size <= 4.0; size += 0.05) {
    // Here done is the number of vectors that have founded clusters so far. Up to 53 it stands for
    // the vector about to join the 54 of a fold, so with done = 10 the eleventh vector meets the
    // clusters of ten. From 54 on it stays at 54 for the 60 vectors that meet them all.
    for (std::size_t done = 0; done < 54 + 60; ++done) {
      clusters.Found(vectors, IndicesBelow(std::min<std::size_t>(done, 54)),
                     SquaredClusterRadius(size, kColumns.size()));
      // One fold stands for all ten, so its count is entered ten times. With 114 meetings at each
      // of 80 sizes this makes 91,200 entries.
      clustersMet.insert(clustersMet.end(), 10, clusters.size());
    }
  }
  // Replays just the distances. The work depends on how many there are, not on which vectors are
  // compared, so the first ones stand in for the clusters. At most 54 vectors found clusters,
  // which keeps k within the 60 vectors.
  for (auto _ : state) {
    double sum = 0.0;
    for (std::size_t i = 0; i < clustersMet.size(); ++i) {
      for (std::size_t k = 0; k < clustersMet[i]; ++k) {
        sum += SquaredFeatureDistance(vectors[i % 60], vectors[k]);
      }
    }
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(DistancesOfSubsetRating)->Unit(benchmark::kMillisecond);

CClusteringParameterKNN ThreeNeighbours() {
  CClusteringParameterKNN parameter;
  parameter.Set_NumberOfNeighbors(3);
  return parameter;
}

void NeighbourRating(benchmark::State& state) {
  const auto data = Clouds(state.range(0), 100);
  for (auto _ : state) {
    // The clustering is built anew in each pass, so its construction is timed together with the
    // fitness.
    benchmark::DoNotOptimize(CClusteringKNN(data, kColumns, ThreeNeighbours()).Get_Fitness());
  }
}
BENCHMARK(NeighbourRating)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

void PairwiseDistances(benchmark::State& state) {
  const SelectedFeatures vectors = *SelectedFeatures::OfAll(Clouds(2000, 100)->GetData(), kColumns);
  for (auto _ : state) {
    double sum = 0.0;
    for (std::size_t i = 0; i < vectors.size(); ++i) {
      // Each pair is taken once: 2000 vectors make 1,999,000 distances, the measure for
      // NeighbourRating at 2000.
      for (std::size_t j = 0; j < i; ++j) sum += SquaredFeatureDistance(vectors[i], vectors[j]);
    }
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(PairwiseDistances)->Unit(benchmark::kMillisecond);

// Vectors of 10,000 features; the argument is their number.
void PairSteps(benchmark::State& state) {
  const LabelledVectors data(GaussianClouds(2, state.range(0) / 2, 10000, 2.0));
  CClassificationKernelParameter kernel;
  double bias;
  CSMOSolver::Rows supportVectors;
  std::vector<double> coefficients;
  CQTXError::ERRORCODES error;
  for (auto _ : state) {
    // A new solver in each pass starts without anything that an earlier one has worked out.
    CSMOSolver().Train(data.vectors, data.labels, kernel, bias, supportVectors, coefficients, error,
                       nullptr, nullptr);
    if (error != CQTXError::QTX_OK) state.SkipWithError("no solution");
  }
}
BENCHMARK(PairSteps)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void KernelMatrix(benchmark::State& state) {
  const Eigen::MatrixXd samples = Eigen::MatrixXd::Random(10000, 1000);
  Eigen::MatrixXd products;
  for (auto _ : state) {
    // Samples are columns here, so the result is the 1000 by 1000 matrix of all inner products, as
    // many samples and features as in PairSteps at 1000. With noalias, Eigen writes straight into
    // products instead of a temporary matrix.
    products.noalias() = samples.transpose() * samples;
    benchmark::DoNotOptimize(products.data());
  }
}
BENCHMARK(KernelMatrix)->Unit(benchmark::kMillisecond);

// 500 samples, so 1,000 constraints. The argument is the number of features.
void QuadraticProgram(benchmark::State& state) {
  const LabelledVectors data(GaussianClouds(2, 250, state.range(0), 2.0));
  double bias, margin;
  std::vector<double> w, normal;
  CQTXError::ERRORCODES error;
  for (auto _ : state) {
    CSVMLinearSolver(0.0, 2.5).Train(data.vectors, data.labels, bias, w, normal, margin, error,
                                     false, nullptr, nullptr);
    if (error != CQTXError::QTX_OK) state.SkipWithError("no solution");
  }
}
BENCHMARK(QuadraticProgram)->Arg(50)->Arg(5000)->Unit(benchmark::kMillisecond);

void Factorisation(benchmark::State& state) {
  // More columns than rows make the product with its own transpose positive definite for random
  // entries, as the Cholesky decomposition requires. Its 1000 rows match the number of constraints
  // in QuadraticProgram.
  const Eigen::MatrixXd root = Eigen::MatrixXd::Random(1000, 1200);
  const Eigen::MatrixXd matrix = root * root.transpose();
  for (auto _ : state) benchmark::DoNotOptimize(Eigen::LLT<Eigen::MatrixXd>(matrix).info());
}
BENCHMARK(Factorisation)->Unit(benchmark::kMillisecond);

// A generation of models that all mutate (first argument 1), against their clusterings (0). The
// second argument is the number of models.
void Generation(benchmark::State& state) {
  const auto data = Clouds(60, 1000);
  CClusteringParameterCentroid parameter;
  parameter.Set_MaximalClusterSize(1.0);
  CRandom random;
  CClassificationGAPopulation population;
  population.Initialize(data, state.range(1), 5, 5, {}, parameter, {}, random, 0);
  // One generation passes before the timing, so both variants start from a population that has
  // already been iterated.
  population.Iterate(data, 1.0, 0.0, parameter, {}, nullptr, nullptr);
  std::vector<SharedClustering> clusterings(population.Get_NumberOfModels());
  for (auto _ : state) {
    if (state.range(0) == 1) {
      // Iterate changes the population, so each pass works on a copy and starts from the same
      // models. The copying is part of the time.
      CClassificationGAPopulation next = population;
      benchmark::DoNotOptimize(next.Get_NumberOfDominantCombinations());
      next.Iterate(data, 1.0, 0.0, parameter, {}, nullptr, nullptr);
      continue;
    }
    // The yardstick trains one clustering for each model, on the columns that the model has
    // chosen. Storing it also frees the one of the pass before.
    for (unsigned int i = 0; i < clusterings.size(); ++i) {
      clusterings[i] =
          SharedClustering::Train(data, population.Get_Model(i).Get_ModelIndices(), parameter);
    }
  }
}
// Gives four cases, each number of models with and without the genetic algorithm around the
// clusterings.
BENCHMARK(Generation)->ArgsProduct({{1, 0}, {200, 2000}})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
