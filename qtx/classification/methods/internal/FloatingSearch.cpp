/*
 * Looks for a good subset of features by switching one feature at a time and rating each candidate
 * through the caller's function. Run carries out main steps and lone attempts to undo, records the
 * subset and its rating after each step that succeeds, and at the end picks the best record,
 * whatever its size. Both directions share the code, and m_isForward decides whether a step ahead
 * adds or removes. m_subset and m_rating belong together, but m_rating has to keep its old value
 * until a step has been compared and logged against it.
 */
#include "qtx/classification/methods/internal/FloatingSearch.h"

#include <algorithm>

namespace ZELM::QTX::internal {

FloatingSearch::FloatingSearch(Subset start, double ratingOfStart, bool isForward,
                               std::size_t wantedSize, Rating rate, Report log)
    : m_subset(std::move(start)),
      m_rating(ratingOfStart),
      m_isForward(isForward),
      m_wantedSize(wantedSize),
      m_rate(std::move(rate)),
      m_log(log) {}

FloatingSearch::Columns FloatingSearch::ColumnsOf(const Subset& subset) {
  Columns columns;
  for (unsigned int feature = 0; feature < subset.size(); ++feature) {
    if (subset[feature]) columns.push_back(feature);
  }
  return columns;
}

CQTXError::ERRORCODES FloatingSearch::Run(const LongOperation& operation) {
  const double n = m_subset.size();
  const double expectedSteps = m_wantedSize < n ? n - m_wantedSize : n - 1.0;
  const Subset start = m_subset;
  bool isStopped = false;
  while (true) {
    // The search can end with a chosen record only after two recorded steps, and only while the
    // size differs from the wanted one. At the wanted size a finished search takes another step,
    // whereas a stop returns without a result.
    const bool canFinish = m_visited.size() >= 2;
    isStopped = canFinish && !operation.Continues();
    if (canFinish && (isStopped || IsSearchFinished()) && Included() != m_wantedSize) break;
    if (isStopped || !operation.Continues()) return CQTXError::QTX_USER_ABORT;
    if (!(m_isLoneStepNext ? LoneStep() : MainStep())) break;
    m_visited.push_back(m_subset);
    m_ratings.push_back(m_rating);
    operation.Report(std::min(m_visited.size() / expectedSteps, 1.0));
  }
  // Of equal ratings the first wins. Without any record this gives 0, which is then not used as an
  // index.
  const std::size_t best = std::ranges::max_element(m_ratings) - m_ratings.begin();
  m_result = ColumnsOf(m_visited.empty() ? start : m_visited[best]);
  return isStopped ? CQTXError::QTX_USER_ABORT : CQTXError::QTX_OK;
}

bool FloatingSearch::IsSearchFinished() const {
  const bool hasArrived = m_isForward ? Included() >= m_wantedSize : Included() <= m_wantedSize;
  // The current subset is already the last record, so that a count of 1 is normal and 2 means a
  // repetition.
  return hasArrived || std::ranges::count(m_visited, m_subset) > 1;
}

bool FloatingSearch::MainStep() {
  const char* direction = m_isForward ? "[forward]" : "[backward]";
  const char* verb = m_isForward ? " added" : " removed";
  m_log << direction << std::endl;
  const std::optional<Change> ahead = FindBestCandidate(m_isForward);
  if (!ahead) return false;
  m_subset[ahead->feature].flip();

  // With a single feature included there is no candidate for removal. The change just made then
  // takes its place, and the step stands.
  const Change back = FindBestCandidate(!m_isForward).value_or(*ahead);
  if (back.feature == ahead->feature) {
    Log(direction, *ahead, verb);
    m_rating = ahead->rating;
    return true;
  }
  // m_rating is still the rating from before the whole step, so that both changes together have to
  // beat the old subset and not the one in between: going from 4 over 5 to 4.5 passes.
  if (IsImprovement(back)) {
    const char* label = m_isForward ? "[cond. exclusion]" : "[cond. inclusion]";
    Log(label, *ahead, m_isForward ? "  added" : " removed");
    Log(label, back, m_isForward ? " removed" : " added");
    m_subset[back.feature].flip();
    m_rating = back.rating;
  } else {
    Log(m_isForward ? "[cond. inclusion - remain forward]" : "[cond. inclusion - remain backward]",
        *ahead, verb);
    m_rating = ahead->rating;
  }
  ChooseNextStep();
  return true;
}

bool FloatingSearch::LoneStep() {
  m_log << (m_isForward ? "[backward]" : "[forward]") << std::endl;
  const std::optional<Change> back = FindBestCandidate(!m_isForward);
  if (!back) return false;
  m_isLoneStepNext = false;
  // The unchanged subset gets recorded a second time, which IsSearchFinished takes for a
  // repetition.
  if (!IsImprovement(*back)) return true;
  Log(m_isForward ? "[backward]" : "[forward] better", *back,
      m_isForward ? " removed" : " inserted");
  m_subset[back->feature].flip();
  m_rating = back->rating;
  ChooseNextStep();
  return true;
}

// The search never goes back behind the size that it started with.
void FloatingSearch::ChooseNextStep() {
  // Backward, the features left out count instead: with 2 of 5 still included, 3 > 2 brings a lone
  // step.
  m_isLoneStepNext = (m_isForward ? Included() : m_subset.size() - Included()) > 2;
}

std::optional<FloatingSearch::Change> FloatingSearch::FindBestCandidate(bool adds) const {
  const Columns included = ColumnsOf(m_subset);
  // The last feature stays in, so that m_rate never has to rate an empty subset.
  if (!adds && included.size() < 2) return std::nullopt;
  std::optional<Change> best;
  Columns candidate;
  for (unsigned int feature = 0; feature < m_subset.size(); ++feature) {
    if (m_subset[feature] == adds) continue;
    candidate = included;
    if (adds) {
      // The new feature goes to the end, so that m_rate may get columns that are not in ascending
      // order.
      candidate.push_back(feature);
    } else {
      std::erase(candidate, feature);
    }
    const double rating = m_rate(candidate);
    if (!best || rating > best->rating) best = {feature, rating};
  }
  return best;
}

bool FloatingSearch::IsImprovement(const Change& change) const {
  constexpr double kSmallestImprovement = 1e-7;
  // A gain of 1e-7 or less counts as none, which keeps tiny numerical differences from undoing a
  // step.
  return change.rating - kSmallestImprovement > m_rating;
}

std::size_t FloatingSearch::Included() const {
  return std::count(m_subset.begin(), m_subset.end(), true);
}

void FloatingSearch::Log(const char* label, const Change& change, const char* verb) const {
  m_log << label << " feature " << change.feature << verb << " - current fitness: " << change.rating
        << " dLastFitness: " << m_rating << std::endl;
}

}  // namespace ZELM::QTX::internal
