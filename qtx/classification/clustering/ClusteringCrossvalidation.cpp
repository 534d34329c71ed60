/*
 * Splits each class into training and test rows, fold after fold, trains the chosen kind of
 * clustering on the one part and counts how it judges the other. CrossValidate() checks data and
 * parameters first, takes each partition from CCrossvalidation, hands it to TestFold() and sums
 * the verdicts, from which DeriveRates() makes the shares. One generator, m_random, serves both
 * the splits and the centroid clustering, so a change in who draws first can change the results.
 */
#include "qtx/classification/clustering/ClusteringCrossvalidation.h"

#include <boost/make_shared.hpp>

#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/clustering/internal/NeighbourVote.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/classification/internal/Crossvalidation.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr const char* kPrefix = "cclustering crossvalidation: ";
constexpr const char* kStars = "****************************************************************";

// The three numbers share one type, so that whole counts and shares in percent go through the same
// layout.
template <class Number>
void PrintClass(const Report& report, std::size_t c, Number correct, Number wrong,
                Number unclassified, const char* unit = "") {
  report << kPrefix << "Class " << c << " : correct= " << correct << unit << "  Wrong= " << wrong
         << unit << "  Unclassified= " << unclassified << unit << std::endl;
}

void PrintFold(const Report& report, const Verdicts::IndexLists& training,
               const Verdicts::IndexLists& test, const Verdicts& fold) {
  for (const auto& [name, lists] : {std::pair{"Training ", &training}, {"Test ", &test}}) {
    for (std::size_t c = 0; c < lists->size(); ++c) {
      report << kPrefix << name << c << ": " << TextOf((*lists)[c]) << std::endl;
    }
  }
  for (std::size_t c = 0; c < test.size(); ++c) {
    PrintClass(report, c, fold.correct[c], fold.wrong[c], fold.unclassified[c]);
    report << kStars << std::endl;
  }
}

void DeriveRates(const Verdicts& total, std::vector<double>& correct, std::vector<double>& wrong,
                 std::vector<double>& unclassified, const Report& report) {
  report << " " << kStars << std::endl;
  for (std::size_t c = 0; c < correct.size(); ++c) {
    PrintClass(report, c, total.correct[c], total.wrong[c], total.unclassified[c]);
  }
  report << " " << kStars << std::endl;
  for (std::size_t c = 0; c < correct.size(); ++c) {
    // The divisor is at least 1, so a class that was never tested gets shares of 0; as a double it
    // also keeps the divisions below from being whole-number ones. With 3 correct, 1 wrong and
    // none unclassified, the shares are 0.75, 0.25 and 0.
    const double tested = std::max(total.correct[c] + total.wrong[c] + total.unclassified[c], 1u);
    correct[c] = total.correct[c] / tested;
    wrong[c] = total.wrong[c] / tested;
    unclassified[c] = total.unclassified[c] / tested;
    PrintClass(report, c, 100.0 * correct[c], 100.0 * wrong[c], 100.0 * unclassified[c], " %");
    report << " " << kStars << std::endl;
  }
}

}  // namespace

void CClusteringCrossvalidation::Set_DataClasses(const CClassificationDataContainer& data) {
  m_data = boost::make_shared<CClassificationDataContainer>(data);
}

std::vector<unsigned int> CClusteringCrossvalidation::CheckDataContainer() const {
  if (!m_data || m_columns.empty()) return {};
  const std::optional all = SelectedFeatures::OfAll(m_data->GetData(), m_columns);
  // One class without vectors is enough to refuse the data: sizes of 5, 0 and 4 give an empty
  // list, which CrossValidate() takes as failure.
  if (!all || std::ranges::count(all->Counts(), 0u) > 0) return {};
  return all->Counts();
}

Verdicts CClusteringCrossvalidation::TestFold(const IndexLists& training, const IndexLists& test) {
  Verdicts fold(test.size());
  if (const CClusteringParameterKNN* parameter = AsKnnParameter(m_clustering)) {
    // Both selections are dereferenced without a test. This rests on CheckDataContainer() having
    // accepted the columns and on partitions made from the class sizes of the same data, so
    // TestFold() may be called only after that check.
    const SelectedFeatures known = *SelectedFeatures::Of(m_data->GetData(), training, m_columns);
    const SelectedFeatures unknown = *SelectedFeatures::Of(m_data->GetData(), test, m_columns);
    // The test vectors are judged against separate training vectors, so the vote need not leave
    // one out.
    NeighbourVote vote(known, parameter, false);
    for (std::size_t p = 0; p < unknown.size(); ++p) {
      fold.Add(unknown.ClassOf(p), unknown.RowOf(p), vote.Judge(unknown[p]));
    }
  } else if (AsCentroidParameter(m_clustering) != nullptr) {
    CClusteringCentroid clustering(m_data, training, m_columns, *m_clustering, &m_random);
    clustering.Reclustering(m_data, training, m_columns);
    clustering.Classify(*m_data, test, m_columns, fold.wrongRows, fold.unclassifiedRows,
                        fold.correct, fold.wrong, fold.unclassified, fold.results);
  }
  return fold;
}

CQTXError::ERRORCODES CClusteringCrossvalidation::CrossValidate(
    IndexLists& wrongRows, IndexLists& unclassifiedRows, std::vector<double>& correctRates,
    std::vector<double>& wrongRates, std::vector<double>& unclassifiedRates,
    std::ostream* const stream, IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  const std::vector<unsigned int> sizes = CheckDataContainer();
  if (sizes.empty()) return CQTXError::CCROSSVALIDATION_SPECTRA_DATA;
  if (!m_clustering || !m_scheme) return CQTXError::CCROSSVALIDATION_INCORRECT_PARAMETER_SETTING;
  operation.Report(0.0);
  // The returns above leave the caller's lists and shares as they were. From here on they are
  // reset, so a failed first partition gives empty lists and shares of 0.
  wrongRows = unclassifiedRows = IndexLists(sizes.size());
  correctRates = wrongRates = unclassifiedRates = std::vector<double>(sizes.size());

  CCrossvalidation splits(&m_random);
  splits.SetParameter(*m_scheme);
  splits.SetClassSizes(sizes);
  IndexLists training, test;
  if (!splits.GetFirstPartition(training, test)) return CQTXError::CCROSSVALIDATION_SPECTRA_DATA;

  const Report report(stream);
  Verdicts total(sizes.size());
  unsigned int number = 0;
  bool goesOn = true;
  do {
    const Verdicts fold = TestFold(training, test);
    AddPerClass(total.correct, fold.correct);
    AddPerClass(total.wrong, fold.wrong);
    AddPerClass(total.unclassified, fold.unclassified);
    // Clearing before each append keeps the rows of the latest fold only, while the counts in
    // total still run over all folds.
    if (AsCentroidParameter(m_clustering)) wrongRows = unclassifiedRows = IndexLists();
    AppendPerClass(wrongRows, fold.wrongRows);
    AppendPerClass(unclassifiedRows, fold.unclassifiedRows);
    if (report) PrintFold(report, training, test, fold);
    // The first fold has number 0. The loop tests goesOn before it asks for the next partition, so
    // a stop draws no further one.
    goesOn = operation.Proceed(number++, splits.GetNumberOfIterations());
  } while (goesOn && splits.GetNextPartition(training, test));

  DeriveRates(total, correctRates, wrongRates, unclassifiedRates, report);
  return operation.Finish(goesOn ? CQTXError::QTX_OK : CQTXError::QTX_USER_ABORT);
}

}  // namespace ZELM::QTX
