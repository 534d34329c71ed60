/*
 * Holds the features chosen by a floating search and classifies vectors with a clustering in those
 * features. Set_BestColumns() has to come before DoClustering(), which trains on the columns set
 * at that time. Classify() then runs each vector of each true class through the clustering and
 * gathers the verdicts. Both constructor and GetAsXML() treat the columns first and the clustering
 * second.
 */
#include "qtx/classification/methods/ClassificationModelMethodSBFS.h"

#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

CClassificationModelMethodSBFS::CClassificationModelMethodSBFS(CMarkupSTL& document,
                                                               ERRORCODES& error) {
  const XmlReader xml(document, error);
  std::vector<unsigned int> columns;
  xml.RequiredList(s_XML_BEST_COLUMNS, s_XML_INDEX, columns);
  Set_BestColumns(columns);
  m_cClustering = SharedClustering::Read(document, error);
  xml.Require(Get_Clustering() != nullptr);
}

void CClassificationModelMethodSBFS::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_SBFS, [&] { xml.List(s_XML_BEST_COLUMNS, s_XML_INDEX, m_vBestColumns); });
  m_cClustering.Write(document);
}

CClassificationModelMethodSBFS& CClassificationModelMethodSBFS::operator=(
    const CClassificationModelMethodSBFS& other) {
  Set_BestColumns(other.m_vBestColumns);
  m_cClustering = other.m_cClustering;
  return *this;
}

void CClassificationModelMethodSBFS::Set_BestColumns(const std::vector<unsigned int>& columns) {
  m_vBestColumns = columns;
  // Keeps one weight per column, so that both lists can be walked with the same index.
  m_vBestColumnsWeights.assign(columns.size(), 0.0);
}

CQTXError::ERRORCODES CClassificationModelMethodSBFS::DoClustering(
    unsigned int, const CClustering::SharedData& data, const CClusteringParameter& parameter,
    std::ostream* const stream) {
  // The order of the tests matters: a null pointer must not be followed, and at() throws when a
  // class is missing.
  if (!data || data->size() < 2 || data->at(0).empty() || data->at(1).empty() ||
      m_vBestColumns.empty()) {
    // Drops an earlier clustering too, so that a failed call cannot leave one behind that
    // classifies with old data.
    m_cClustering = {};
    Report(stream) << "Error in DoClustering\n";
    return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  }
  ERRORCODES error;
  m_cClustering =
      SharedClustering::TrainWithOptimalSize(data, m_vBestColumns, parameter, stream, error);
  return error;
}

CQTXError::ERRORCODES CClassificationModelMethodSBFS::Classify(
    const CClassificationDataContainer& data, CClustering::Counts& correct,
    CClustering::Counts& wrong, CClustering::Counts& unclassified,
    CClustering::ResultLists& results, IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  // The counts are sized and zeroed before the first exit, so the caller finds one entry per class
  // even after an abort.
  correct = wrong = unclassified = CClustering::Counts(data.size());
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (!m_cClustering) return CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;

  double all = 0.0, done = 0.0;
  for (const auto& vectors : data) all += vectors.size();
  Verdicts verdicts(data.size());
  for (unsigned int c = 0; c < data.size(); ++c) {
    for (unsigned int row = 0; row < data[c].size(); ++row) {
      CClustering::Result result;
      const ERRORCODES error =
          m_cClustering->ClassifySingleVector(data[c][row], m_vBestColumns, result);
      // The verdicts are still local here, so a failure leaves the counts at 0 and the caller's
      // results untouched.
      if (error != CQTXError::QTX_OK) return error;
      verdicts.Add(c, row, result);
      // The total cannot be 0 at this point, since the loop has a vector at hand. The third of ten
      // vectors reports 0.3.
      operation.Report(++done / all);
    }
  }
  correct = verdicts.correct;
  wrong = verdicts.wrong;
  unclassified = verdicts.unclassified;
  results = std::move(verdicts.results);
  return operation.Finish();
}

}  // namespace ZELM::QTX
