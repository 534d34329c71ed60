#pragma once

#include <cmath>
#include <random>
#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX::internal {

// Feature vectors for the tests of classifiers, class by class. Every feature is normal noise of
// deviation 1, and class c lies `offset` further out in feature c.
inline std::vector<std::vector<std::vector<double>>> GaussianClouds(std::size_t classes,
                                                                    std::size_t perClass,
                                                                    std::size_t features,
                                                                    double offset,
                                                                    unsigned int seed = 1) {
  std::mt19937 random(seed);
  std::normal_distribution<double> noise;
  std::vector clouds(classes, std::vector(perClass, std::vector<double>(features)));
  for (std::size_t c = 0; c < classes; ++c) {
    for (std::vector<double>& vector : clouds[c]) {
      for (double& value : vector) value = noise(random);
      vector[c % features] += offset;
    }
  }
  return clouds;
}

// The vectors of two classes in one list, labelled +1 and -1.
struct LabelledVectors {
  LabelledVectors() = default;
  explicit LabelledVectors(const std::vector<std::vector<std::vector<double>>>& classes)
      : vectors(classes[0]), labels(classes[0].size(), 1.0) {
    vectors.insert(vectors.end(), classes[1].begin(), classes[1].end());
    labels.resize(vectors.size(), -1.0);
  }

  std::vector<std::vector<double>> vectors;
  std::vector<double> labels;
};

// Two overlapping classes that other programs can rebuild: for i from 0 to 39 and j from 0 to 2,
// feature j of vector i is sin(1.7 i (j + 1) + j), plus 0.3 in class 0 (even i), minus 0.3 in
// class 1 (odd i).
inline std::vector<std::vector<std::vector<double>>> OverlappingWaves() {
  std::vector<std::vector<std::vector<double>>> classes(2);
  for (int i = 0; i < 40; ++i) {
    std::vector<double>& vector = classes[i % 2].emplace_back();
    for (int j = 0; j < 3; ++j) {
      vector.push_back(std::sin(1.7 * i * (j + 1) + j) + (i % 2 == 0 ? 0.3 : -0.3));
    }
  }
  return classes;
}

// A host that notes the progress of a training, and stops it after a number of questions.
struct TrainingHost : IProgressEvent, IRequest {
  explicit TrainingHost(long consents = -1) : consents(consents) {}

  void Set_ProgressValue(double fraction) override { progress.push_back(fraction); }
  bool ContinueCalculation() override { return consents < 0 || (consents > 0 && consents--); }

  long consents;  // negative for a host that never stops
  std::vector<double> progress;
};

}  // namespace ZELM::QTX::internal
