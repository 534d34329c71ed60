#include "qtx/classification/clustering/internal/NeighbourFitness.h"

#include <cmath>

#include "qtx/classification/clustering/internal/ClosenessTerm.h"
#include "qtx/classification/clustering/internal/NeighbourVote.h"

namespace ZELM::QTX::internal {
namespace {

using Parameter = CClusteringParameterKNN;

double PenaltyOfMistake(const Parameter& parameter, const SelectedFeatures& training,
                        unsigned int trueClass, unsigned int decidedClass) {
  if (parameter.Get_FitnessType() == Parameter::BETWEEN_CLASS_DISTANCES) return 1.0;
  const Parameter::Matrix& penalties = parameter.Get_PenaltyMatrix();
  double penalty = 1.0;
  if (!penalties.empty()) {
    if (trueClass >= penalties.size()) return 0.0;
    if (penalties.size() == training.Classes()) penalty = penalties[trueClass][decidedClass];
    if (std::isnan(penalty)) return 0.0;
  }
  return parameter.Get_Weighting() ? penalty / training.Counts()[trueClass] : penalty;
}

template <class Visit>
void ForOtherClasses(std::span<const double> distances, const SelectedFeatures& training,
                     unsigned int c, Visit visit) {
  std::ranges::for_each(distances.first(training.Start(c)), visit);
  std::ranges::for_each(distances.subspan(training.Start(c) + training.Counts()[c]), visit);
}

// How near the vectors of other classes lie, measured by the farthest vector of all.
double SumOfSimilarities(std::span<const double> distances, const SelectedFeatures& training,
                         unsigned int c) {
  double farthest = 0.0, sum = 0.0;
  for (const double distance : distances) {
    if (distance > farthest && std::isfinite(distance)) farthest = distance;
  }
  ForOtherClasses(distances, training, c, [&](double distance) {
    const double share = farthest > 0.0 ? distance / farthest : 0.0;
    if (share <= 1.0) sum += 1.0 - share * share;
  });
  return sum;
}

}  // namespace

double NeighbourFitness(const SelectedFeatures& training, const Parameter* parameter) {
  if (training.size() == 0 || parameter == nullptr) return 1.0;
  const Parameter::FITNESS_TYPE type = parameter->Get_FitnessType();

  NeighbourVote vote(training, parameter, true);
  SmallestFew<double> gaps;  // between one class and all others
  ClosenessTerm closeness;
  double failures = 0.0, similarities = 0.0;
  for (unsigned int c = 0; c < training.Classes(); ++c) {
    gaps.Restart(parameter->Get_NumberOfNeighbors());
    for (unsigned int i = 0; i < training.Counts()[c]; ++i) {
      const std::optional<unsigned int> decided = vote.Decide(training[training.Start(c) + i]);
      if (decided != c) {
        failures += decided ? PenaltyOfMistake(*parameter, training, c, *decided) : 1.0;
      }
      if (type == Parameter::CORRECT_WITH_DISTANCE) {
        ForOtherClasses(vote.Distances(), training, c, [&](double gap) { gaps.Offer(gap); });
      } else if (type == Parameter::BETWEEN_CLASS_DISTANCES) {
        similarities += SumOfSimilarities(vote.Distances(), training, c);
      }
    }
    const bool isLastClass = c + 1 == training.Classes();
    for (const double gap : gaps.Ascending()) {
      if (gap > 0.0 || !isLastClass) closeness.Add(gap);
    }
  }

  const double n = training.size(), share = failures / n;
  const double nearness = type == Parameter::CORRECT_WITH_DISTANCE
                              ? closeness.Value()
                              : similarities / std::max(n * (n - 1.0), 1.0);
  return share + (1.0 - share) * nearness;
}

}  // namespace ZELM::QTX::internal
