/*
 * Records the training of the linear model step by step and ends it with a clustering.
 * AddDirectionSVMForward and AddDirectionSVMBackward are alternatives: each stores what the planes
 * found, updates m_columnScores, which has an entry for each original feature, and changes the
 * caller's vectors in place for the next step. DoClustering then trains on the collected
 * coordinates or on the columns with the highest scores, so the steps have to come first.
 */
#include <boost/make_shared.hpp>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/methods/ClassificationModelMethodSVMLinear.h"
#include "qtx/classification/methods/internal/BestColumns.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Model = CClassificationModelMethodSVMLinear;

template <class T>
void AppendToEach(std::vector<std::vector<T>>& lists, const std::vector<T>& entries) {
  // A step brings one entry for each plane, while the model keeps one list for each plane: the
  // steps {2, 3} and {1, 4} give the lists {2, 1} and {3, 4}. The number of planes must stay the
  // same, since a smaller one would drop lists.
  lists.resize(entries.size());
  for (std::size_t i = 0; i < entries.size(); ++i) lists[i].push_back(entries[i]);
}

// How much a feature counts in one step: as much as in the plane where it counts most.
double StepScore(const Model::Rows& normals, const std::vector<double>& separations,
                 std::size_t feature) {
  double score = 0.0;
  for (std::size_t p = 0; p < normals.size(); ++p) {
    // With the entries 0.6 and -0.8 in two normals and the separations 2 and 1 the products are
    // 1.2 and 0.8, so the score is 1.2.
    score = std::max(score, std::abs(normals[p][feature]) * separations[p]);
  }
  return score;
}

}  // namespace

// Each step sees only what those before it have left, so that the scores of a feature add up.
void Model::AddDirectionSVMForward(const Rows& normals, std::vector<Rows>& classes,
                                   const std::vector<double>& separations) {
  AppendToEach(m_mDirectionsPerHyperplane, normals);
  AppendToEach(m_mSeparationValuesPerHyperplane, separations);
  // The first step creates the scores as zeros. The first class must have a vector, which gives
  // the number of features.
  m_columnScores.resize(classes[0][0].size());
  for (std::size_t column = 0; column < m_columnScores.size(); ++column) {
    m_columnScores[column] += StepScore(normals, separations, column);
  }

  const Projection projection(normals);
  m_coordinates.resize(classes.size());
  for (std::size_t c = 0; c < classes.size(); ++c) {
    m_coordinates[c].resize(classes[c].size());
    for (std::size_t row = 0; row < classes[c].size(); ++row) {
      projection.CalcCoordinatesAndModifyData(classes[c][row], m_coordinates[c][row]);
    }
  }
}

// Each step sees all features again but the weakest, so that the highest score of one counts.
void Model::AddDirectionSVMBackward(const Rows& normals, std::vector<Rows>& classes,
                                    const std::vector<double>& separations) {
  if (m_columnScores.empty()) {
    m_columnScores.resize(classes[0][0].size());
    m_remainingColumns = IndicesBelow(m_columnScores.size());
  }
  AppendToEach(m_mSeparationValuesPerHyperplane, separations);
  std::size_t weakest = 0;  // a position among the remaining columns, as in the normals
  for (std::size_t k = 0; k < m_remainingColumns.size(); ++k) {
    double& score = m_columnScores[m_remainingColumns[k]];
    score = std::max(score, StepScore(normals, separations, k));
    // Of equal scores the first stays the weakest. With the remaining columns 0, 2 and 5 and the
    // scores 0.9, 0.1 and 0.4 it is position 1, so column 2 goes.
    if (score < m_columnScores[m_remainingColumns[weakest]]) weakest = k;
  }

  // The same position must go from the columns and from each vector, or later normals would be
  // credited to the wrong features. The removed feature keeps its score and can still be ranked in
  // the end.
  m_remainingColumns.erase(m_remainingColumns.begin() + weakest);
  for (Rows& vectors : classes) {
    for (std::vector<double>& vector : vectors) vector.erase(vector.begin() + weakest);
  }
}

CQTXError::ERRORCODES Model::DoClustering(const Parameter& parameter,
                                          const CClustering::SharedData& data,
                                          std::ostream* stream) {
  m_clustering = {};
  const Basis basis = parameter.Get_BasisOfClustering();
  if (basis != Parameter::TRANSFORMED_DATA && basis != Parameter::BEST_COLUMNS) {
    return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  }
  const CClusteringParameter& clustering = *parameter.Get_ClusteringParameter();
  ERRORCODES error;

  // Transformed data need the coordinates, which backward steps do not record. With any type but
  // FIRST_N_DIRECTIONS the best columns are used instead, and m_basis is set to say so.
  if (basis == Parameter::TRANSFORMED_DATA &&
      parameter.Get_TypeOfSVM() == Parameter::FIRST_N_DIRECTIONS) {
    if (m_coordinates.empty()) return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
    m_basis = Parameter::TRANSFORMED_DATA;
    // The training data are shared, so the coordinates replace the vectors in a copy.
    const auto transformed = boost::make_shared<CClassificationDataContainer>(*data);
    transformed->SetData(m_coordinates);
    m_clustering = SharedClustering::TrainWithOptimalSize(
        transformed, IndicesBelow(m_coordinates[0][0].size()), clustering, stream, error);
    return error;
  }

  m_basis = Parameter::BEST_COLUMNS;
  const unsigned int count = parameter.Get_NumberOfBestColumns();
  m_bestColumns = ColumnsOfHighestScores(m_columnScores, count);
  m_bestWeights = GetWeightsOfColumns(m_bestColumns, m_columnScores);
  if (m_bestColumns.empty()) {
    Report(stream) << "Error in DoClustering\nempty best col vector\n";
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  error = AddFixedIndices2BestCols(parameter.Get_FixedIndices(), count);
  if (error != CQTXError::QTX_OK) return error;
  m_clustering =
      SharedClustering::TrainWithOptimalSize(data, m_bestColumns, clustering, stream, error);
  return error;
}

CQTXError::ERRORCODES Model::AddFixedIndices2BestCols(const std::vector<unsigned int>& fixed,
                                                      unsigned int count) {
  if (fixed.empty()) return CQTXError::QTX_OK;
  if (fixed.size() > m_columnScores.size()) {
    return CQTXError::CCLASSIFICATION_PARAMETER_TOO_MANY_FIXED_INDICES;
  }
  if (count > m_columnScores.size()) return CQTXError::CCLASSIFICATION_PARAMETER_MAX_TOO_LARGE;
  // Ranks by falling score, whatever order the columns came in: columns 1, 4 and 7 with the scores
  // 0.2, 0.9 and 0.5 become 4, 7 and 1.
  std::vector<unsigned int> ranked = m_bestColumns;
  std::ranges::stable_sort(ranked, std::greater(),
                           [&](unsigned int column) { return m_columnScores[column]; });
  m_bestColumns = CombineFixedAndRankedColumns(fixed, ranked, count);
  m_bestWeights = GetWeightsOfColumns(m_bestColumns, m_columnScores);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
