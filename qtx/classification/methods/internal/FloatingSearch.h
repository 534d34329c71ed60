#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX::internal {

// The sequential floating search through the subsets of some features. A main step makes the best
// change in the search's direction, adding a feature or removing one, and then undoes the best
// change of all if that leaves a better subset than before. Lone attempts to undo follow for as
// long as they improve it. The search ends when it meets a subset again or has passed the wanted
// size, or when there is nothing left to change.
class FloatingSearch {
 public:
  using Columns = std::vector<unsigned int>;
  using Subset = std::vector<bool>;                      // which features are included
  using Rating = std::function<double(const Columns&)>;  // larger is better

  FloatingSearch(Subset start, double ratingOfStart, bool isForward, std::size_t wantedSize,
                 Rating rate, Report log);

  // QTX_USER_ABORT after a stop. One that falls between two steps may still leave a result.
  CQTXError::ERRORCODES Run(const LongOperation& operation);
  // The first of the best subsets that a step has reached, or the start without any step.
  const std::optional<Columns>& Result() const { return m_result; }

  static Columns ColumnsOf(const Subset& subset);

 private:
  struct Change {
    unsigned int feature;
    double rating;
  };

  bool MainStep();
  bool LoneStep();
  std::optional<Change> FindBestCandidate(bool adds) const;
  bool IsImprovement(const Change& change) const;
  bool IsSearchFinished() const;
  std::size_t Included() const;
  void ChooseNextStep();
  void Log(const char* label, const Change& change, const char* verb) const;

  Subset m_subset;
  double m_rating;
  const bool m_isForward;
  const std::size_t m_wantedSize;
  const Rating m_rate;
  const Report m_log;
  bool m_isLoneStepNext = false;
  std::vector<Subset> m_visited;
  std::vector<double> m_ratings;
  std::optional<Columns> m_result;
};

}  // namespace ZELM::QTX::internal
