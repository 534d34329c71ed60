/*
 * Builds the trained linear support vector machine, classifies vectors with it, and stores it as
 * XML. Classify goes one of two ways: if there is a clustering, it hands over to
 * ClassifyByClustering, where m_basis chooses between the best columns and the coordinates along
 * the directions; otherwise the scores of the planes decide. Both ways pass a decide function to
 * DecideEach, which fills results and counts. The best columns and their weights belong together
 * entry by entry, so the constructor and the XML reader sort them as a pair.
 */
#include "qtx/classification/methods/ClassificationModelMethodSVMLinear.h"

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/Decisions.h"
#include "qtx/classification/methods/internal/Machines.h"
#include "qtx/classification/methods/internal/Scores.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Model = CClassificationModelMethodSVMLinear;

constexpr double kSmallestScore = 0.01;
constexpr double kSmallestRelativeLead = 0.01;

void DecideByScores(const std::vector<double>& scores, CClassificationResult& result) {
  if (!AllFinite(scores)) return;
  if (scores.size() == 1) {
    // A score of 0.005 leaves the result without a class, while -0.5 gives class 1.
    if (std::abs(scores[0]) > kSmallestScore) result.Set_Class(scores[0] > 0.0 ? 0 : 1);
    return;
  }
  // All planes but one usually vote against a vector, so that the signed sum is no scale.
  double magnitudes = 0.0;
  for (const double score : scores) magnitudes += std::abs(score);
  const Winner winner(scores);
  // The scores 0.5, -0.7 and -0.8 have magnitudes that add up to 2.0 and a lead of 1.2, a share of
  // 0.6, so class 0 wins. For 1.0, 0.99 and -1.0 the share is 0.01 / 2.99, about 0.003, and no
  // class is set. If all scores are 0, the quotient is not a number, the comparison fails, and the
  // vector stays unclassified too.
  if (winner.lead / magnitudes > kSmallestRelativeLead) result.Set_Class(winner.index);
}

bool FitDirections(const Model::Rows& vectors, const Directions& directions) {
  for (const Model::Rows& ofPlane : directions) {
    for (const std::vector<double>& direction : ofPlane) {
      if (!AreAllOfLength(vectors, direction.size())) return false;
    }
  }
  return true;
}

}  // namespace

Model::CClassificationModelMethodSVMLinear(Basis basis, const std::vector<Rows>& directions,
                                           const std::vector<unsigned int>& bestColumns,
                                           const std::vector<double>& weights,
                                           const CClustering* clustering, ERRORCODES& error)
    : m_basis(basis),
      m_mDirectionsPerHyperplane(directions),
      m_bestColumns(bestColumns),
      m_bestWeights(weights) {
  // This has to precede the sorting, which pairs each column with a weight. Three columns with two
  // weights get 1.0 three times.
  if (weights.size() != bestColumns.size()) m_bestWeights.assign(bestColumns.size(), 1.0);
  error = SortColsAndWeights(m_bestColumns, m_bestWeights, true);
  // Without a clustering Classify goes by the planes, which are not set here but through
  // Set_SVMClassifier.
  if (basis == Parameter::SVM_CLASSIFIER) return;
  if (clustering != nullptr) {
    m_clustering = SharedClustering(*clustering);
  } else {
    error = CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
}

Model::CClassificationModelMethodSVMLinear(CMarkupSTL& document, ERRORCODES& error)
    : m_basis(Parameter::SVM_CLASSIFIER) {
  Model::SetFromXML(document, error);
}

CQTXError::ERRORCODES Model::Classify(const Rows& vectors,
                                      std::vector<CClustering::Result>& results,
                                      Counts& classCounts, unsigned int& unclassified,
                                      IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  unclassified = 0;
  if (m_clustering) {
    return ClassifyByClustering(vectors, results, classCounts, unclassified, operation);
  }
  const ERRORCODES error = CheckPlanes(m_planes, m_planes.LINEAR_FORM, vectors);
  if (error != CQTXError::QTX_OK) return operation.Finish(error);

  std::vector<double> scores(m_planes.GetBiasTerms().size());
  const auto decide = [&](const std::vector<double>& vector, CClustering::Result& result) {
    for (std::size_t p = 0; p < scores.size(); ++p) {
      scores[p] =
          FeatureProduct(m_planes.GetWeightVectors()[p], vector) - m_planes.GetBiasTerms()[p];
    }
    DecideByScores(scores, *result);
    return CQTXError::QTX_OK;
  };
  // The request is not asked between the vectors but once after them, so on an abort the results
  // and counts have already been filled.
  DecideEach(vectors, this, results, classCounts, unclassified, decide,
             [](double) { return true; });
  return operation.Continues() ? operation.Finish() : CQTXError::QTX_USER_ABORT;
}

CQTXError::ERRORCODES Model::ClassifyByClustering(const Rows& vectors,
                                                  std::vector<CClustering::Result>& results,
                                                  Counts& classCounts, unsigned int& unclassified,
                                                  const LongOperation& operation) const {
  constexpr double kShareOfPreparing = 0.1;
  const bool usesColumns = m_basis == Parameter::BEST_COLUMNS;
  // Best columns are picked from the full vector, so the directions matter only when coordinates
  // decide. A model without directions passes this test for vectors of any length.
  if (!usesColumns && !FitDirections(vectors, m_mDirectionsPerHyperplane)) {
    return operation.Finish(CQTXError::CCLASSIFICATION_SPECTRA_DATA);
  }
  const Projection projection(m_mDirectionsPerHyperplane);
  const std::vector<unsigned int> allCoordinates = IndicesBelow(projection.size());
  operation.Report(kShareOfPreparing);
  if (!vectors.empty() && !operation.Continues()) return CQTXError::QTX_USER_ABORT;

  std::vector<double> rest, coordinates;
  const auto decide = [&](const std::vector<double>& vector, CClustering::Result& result) {
    if (usesColumns) return m_clustering->ClassifySingleVector(vector, m_bestColumns, result);
    // The projection takes the directions out of the vector it is given and appends to the
    // coordinates, so it works on a copy and starts from an empty list. Both buffers are kept
    // between vectors to save allocations.
    rest = vector;
    coordinates.clear();
    projection.CalcCoordinatesAndModifyData(rest, coordinates);
    return m_clustering->ClassifySingleVector(coordinates, allCoordinates, result);
  };
  const auto proceed = [&](double done) {
    // Preparing counts as the first tenth. After 50 of 200 vectors the report is 0.1 + 0.9 * 50 /
    // 200 = 0.325.
    operation.Report(kShareOfPreparing + (1.0 - kShareOfPreparing) * done / vectors.size());
    return operation.Continues();
  };
  const ERRORCODES error = DecideEach(vectors, usesColumns ? this : nullptr, results, classCounts,
                                      unclassified, decide, proceed);
  return error == CQTXError::QTX_USER_ABORT ? error : operation.Finish(error);
}

CQTXError::ERRORCODES Model::Classify(const CClassificationDataContainer& data, Counts& correct,
                                      Counts& wrong, Counts& unclassified, IProgressEvent* progress,
                                      IRequest* request) const {
  return ClassifyEachClass(*this, data.GetData(), correct, wrong, unclassified,
                           {progress, request});
}

void Model::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_SVMLinear, [&] {
    CClassificationModelMethod::GetAsXML(document);
    xml.Lists(s_XML_SEPARATION_VALUES, s_XML_VALUE, m_mSeparationValuesPerHyperplane);
    for (const Rows& ofPlane : m_mDirectionsPerHyperplane) {
      xml.Element(s_XML_DIRECTIONS, [&] { xml.Lists(s_XML_DIRECTION, s_XML_COORD, ofPlane); });
    }
    // Significance scores leave no directions, but readers insist on the element.
    for (std::size_t p = m_mDirectionsPerHyperplane.size();
         p < m_mSeparationValuesPerHyperplane.size(); ++p) {
      // A model of two planes with separations but no directions gets two empty elements, so that
      // SetFromXML finds what it requires.
      xml.Element(s_XML_DIRECTIONS, [] {});
    }
    xml.List(s_XML_BEST_COLUMNS, s_XML_INDEX, m_bestColumns);
    xml.List(s_XML_BEST_COLUMNS_WEIGHTS, s_XML_INDEX, m_bestWeights);
    xml.Value(s_XML_BASIS_CLUSTERING, m_basis);
  });
  m_planes.GetAsXML(document);
  m_clustering.Write(document);
}

void Model::SetFromXML(CMarkupSTL& document, ERRORCODES& error) {
  // The directions are appended plane by plane below, so the old ones must go first. Coordinates
  // are not stored, and those of an earlier training would not belong to the model that is read.
  m_mDirectionsPerHyperplane.clear();
  m_coordinates.clear();
  m_bestColumns.clear();
  m_bestWeights.clear();

  error = CClassificationModelMethod::SetFromXML(document);
  const XmlReader xml(document, error);
  m_mSeparationValuesPerHyperplane = xml.Lists<double>(s_XML_SEPARATION_VALUES, s_XML_VALUE);
  xml.ForEach(s_XML_DIRECTIONS, [&] {
    m_mDirectionsPerHyperplane.push_back(xml.Lists<double>(s_XML_DIRECTION, s_XML_COORD));
  });
  xml.Require(!m_mSeparationValuesPerHyperplane.empty() && !m_mDirectionsPerHyperplane.empty());
  xml.RequiredList(s_XML_BEST_COLUMNS, s_XML_INDEX, m_bestColumns);
  xml.RequiredList(s_XML_BEST_COLUMNS_WEIGHTS, s_XML_INDEX, m_bestWeights);
  xml.Required(s_XML_BASIS_CLUSTERING, m_basis);
  xml.RequiredElement(CClassificationModelMethodSVM::s_XML_Classification_SVM,
                      [&] { xml.Note(m_planes.SetFromXML(document)); });
  // Sorting has to wait until both lists are read, since each weight must move along with its
  // column.
  xml.Note(SortColsAndWeights(m_bestColumns, m_bestWeights, true));
  // A model stored without a clustering has none after this, and Classify then goes by its planes.
  m_clustering = SharedClustering::Read(document, error);
}

}  // namespace ZELM::QTX
