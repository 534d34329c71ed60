/*
 * Classifies vectors by their nearest training vectors and rates how well the training vectors
 * classify each other. They reach m_members in two ways: Bind() selects rows and columns of a
 * shared container and keeps it, while HoldMembers() takes plain vectors from a document or from
 * values. NeighbourFitness does the rating, with or without a distance matrix, and NeighbourVote
 * the judging. Container, rows and members have to change together, because the queries for
 * sub-classes and spectrum indices look up the chosen rows in the container.
 */
#include "qtx/classification/clustering/ClusteringKNN.h"

#include <boost/make_shared.hpp>
#include <iostream>

#include "qtx/classification/clustering/internal/NeighbourFitness.h"
#include "qtx/classification/clustering/internal/NeighbourVote.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The result refers to the vectors and the parameter.
NeighbourFitness RateMatrix(const SelectedFeatures& training,
                            const CClusteringParameterKNN& parameter,
                            const CClusteringKNN::Rows& distances) {
  NeighbourFitness fitness(training, parameter);
  for (std::size_t p = 0; p < training.size(); ++p) {
    fitness.Add(p, p < distances.size() ? distances[p] : std::span<const double>());
  }
  return fitness;
}

}  // namespace

CClusteringKNN::CClusteringKNN(const SharedData& data, const IndexLists& rows,
                               const Columns& columns, const CClusteringParameter& parameter)
    : CClustering(parameter) {
  // With a parameter of another kind nothing is bound, and the clustering holds no vectors until
  // it is initialized.
  if (OwnParameter() != nullptr) InitializeWithRows(data, rows, columns);
}

CClusteringKNN::CClusteringKNN(double fitness, const CClusteringParameterKNN& parameter,
                               unsigned int numberOfClasses, const std::vector<Rows*>& members,
                               ERRORCODES& error)
    : CClustering(parameter) {
  m_dFitness = fitness;
  // The error is set in advance, so that each way out but the last reports it. The null check
  // covers the whole list, even pointers beyond numberOfClasses.
  error = CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  if (members.size() < numberOfClasses || std::ranges::count(members, nullptr) > 0) return;
  CClassificationDataContainer::Data classes;
  for (unsigned int c = 0; c < numberOfClasses; ++c) classes.push_back(*members[c]);
  if (HoldMembers(classes)) error = CQTXError::QTX_OK;
}

const CClusteringParameterKNN* CClusteringKNN::OwnParameter() const {
  return AsKnnParameter(Get_ClusteringParameter());
}

CClusteringParameterKNN CClusteringKNN::ParameterOrDefault() const {
  // The copy lets callers change a setting without touching the stored parameter.
  return OwnParameter() != nullptr ? *OwnParameter() : CClusteringParameterKNN();
}

bool CClusteringKNN::HoldMembers(const CClassificationDataContainer::Data& members) {
  // Each vector of each class must have as many values as the whole set has columns. The check
  // comes before any assignment, so a refusal changes nothing. A set without classes passes and
  // empties the clustering, which InitializeWithRows() relies on.
  const Columns columns = SelectedFeatures::AllColumns(members);
  for (const Rows& vectors : members) {
    if (!AreAllOfLength(vectors, columns.size())) return false;
  }
  m_vRowsPerClass = SelectedFeatures::AllRows(members);
  m_members = *SelectedFeatures::Of(members, m_vRowsPerClass, columns);
  return true;
}

// Nothing changes when it fails.
bool CClusteringKNN::Bind(const SharedData& data, IndexLists rows, const Columns& columns) {
  if (!data) return false;
  const CClassificationDataContainer::Data& classes = data->GetData();
  // Lists that do not match the number of classes are dropped as a whole: two lists for three
  // classes select every row of all three. Since callers may pass m_vRowsPerClass itself, rows is
  // a copy.
  if (rows.size() != classes.size()) rows = SelectedFeatures::AllRows(classes);
  std::optional members = SelectedFeatures::Of(
      classes, rows, columns.empty() ? SelectedFeatures::AllColumns(classes) : columns);
  if (!members) return false;
  // The members change only now that the selection has succeeded, so rows and vectors keep
  // describing the same container.
  m_cDataContainer = data;
  m_vRowsPerClass = std::move(rows);
  m_members = std::move(*members);
  return true;
}

void CClusteringKNN::Initialize(const SharedData& data, const Columns& columns, CRandom*) {
  InitializeWithRows(data, m_vRowsPerClass, columns);
}

void CClusteringKNN::InitializeWithRows(const SharedData& data, const IndexLists& rows,
                                        const Columns& columns) {
  if (Bind(data, rows, columns)) {
    const CClusteringParameterKNN parameter = ParameterOrDefault();
    NeighbourFitness fitness(m_members, parameter);
    fitness.AddAll();
    m_dFitness = fitness.Value();
  } else {
    // A failed binding also discards the rows chosen earlier, so a later Initialize() with good
    // data takes all of its rows.
    m_cDataContainer.reset();
    HoldMembers({});
    m_dFitness = kWorstFitness;
  }
}

CQTXError::ERRORCODES CClusteringKNN::CreateReducedDistanceMatrix(const Columns& columns,
                                                                  const IndexLists& rows,
                                                                  Rows& distances) {
  if (!Bind(m_cDataContainer, rows, columns)) return CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
  // The diagonal keeps the 0 set here, and each pair is computed once and written to both halves:
  // 4 vectors need 6 distances for 16 entries.
  distances.assign(m_members.size(), std::vector<double>(m_members.size()));
  for (std::size_t p = 0; p < m_members.size(); ++p) {
    for (std::size_t q = 0; q < p; ++q) {
      distances[p][q] = distances[q][p] = SquaredFeatureDistance(m_members[p], m_members[q]);
    }
  }
  return CQTXError::QTX_OK;
}

void CClusteringKNN::CalculateFitness(const Rows& distances) {
  // The fitness refers to a temporary parameter, so its value must be taken within this statement.
  m_dFitness = RateMatrix(m_members, ParameterOrDefault(), distances).Value();
}

void CClusteringKNN::CheckClassMemberships(const Rows& distances, Counts& correct,
                                           IndexLists& confusion) const {
  const CClusteringParameterKNN parameter = ParameterOrDefault();
  const NeighbourFitness fitness = RateMatrix(m_members, parameter, distances);
  correct = fitness.Correct();
  confusion = fitness.Mistakes();
}

void CClusteringKNN::CalculateDiffForCorrectClassifiedFitness(const IndexLists& confusion,
                                                              double& penalty) const {
  penalty = PenaltyOfMistakes(confusion, m_members.Counts(), ParameterOrDefault());
}

void CClusteringKNN::CalculateDistancesForCorrectClassifiedFitness(const Rows& distances,
                                                                   double& closeness) const {
  CClusteringParameterKNN parameter = ParameterOrDefault();
  // The type is set in the copy, so this term can be had whatever fitness the stored parameter
  // asks for.
  parameter.Set_FitnessType(parameter.CORRECT_WITH_DISTANCE);
  closeness = RateMatrix(m_members, parameter, distances).Closeness();
}

void CClusteringKNN::CalculateDiffForBetweenClassFitness(const Rows& distances,
                                                         double& similarity) const {
  CClusteringParameterKNN parameter = ParameterOrDefault();
  parameter.Set_FitnessType(parameter.BETWEEN_CLASS_DISTANCES);
  similarity = RateMatrix(m_members, parameter, distances).Similarity();
}

CQTXError::ERRORCODES CClusteringKNN::ClassifySingleVector(const std::vector<double>& vector,
                                                           const Columns& columns,
                                                           Result& result) const {
  // Without columns the vector is taken as it is, so its values must already stand in the order of
  // the training columns. After training in 3 columns, a choice of 2 gives too few features and an
  // empty result, though the return value is still QTX_OK; a longer vector passes.
  const std::optional features = columns.empty() ? vector : FeaturesAt(vector, columns);
  if (features && features->size() >= m_members.Width()) {
    result = NeighbourVote(m_members, OwnParameter(), false).Judge(*features);
  } else {
    result = boost::make_shared<CClassificationResultKNN>();
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClusteringKNN::Classify(const CClassificationDataContainer& data,
                                               const IndexLists& rows, const Columns& columns,
                                               IndexLists& wrongRows, IndexLists& unclassifiedRows,
                                               Counts& correct, Counts& wrong, Counts& unclassified,
                                               ResultLists& results) {
  return ClassifyAmongThemselves(data, rows, columns, false, wrongRows, unclassifiedRows, correct,
                                 wrong, unclassified, results);
}

CQTXError::ERRORCODES CClusteringKNN::Classify(const CClassificationDataContainer& data,
                                               const Columns& columns, IndexLists& wrongRows,
                                               IndexLists& unclassifiedRows, Counts& correct,
                                               Counts& wrong, Counts& unclassified,
                                               ResultLists& results) {
  return ClassifyAmongThemselves(data, m_vRowsPerClass, columns, true, wrongRows, unclassifiedRows,
                                 correct, wrong, unclassified, results);
}

CQTXError::ERRORCODES CClusteringKNN::ClassifyAmongThemselves(
    const CClassificationDataContainer& data, const IndexLists& rows, const Columns& columns,
    bool leavesOneOut, IndexLists& wrongRows, IndexLists& unclassifiedRows, Counts& correct,
    Counts& wrong, Counts& unclassified, ResultLists& results) {
  // Bind() keeps the container beyond this call, so it gets a copy and not the caller's object.
  // The rows bound here are also those that a later call without rows starts from.
  if (!Bind(boost::make_shared<CClassificationDataContainer>(data), rows, columns)) {
    return CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
  }
  NeighbourVote vote(m_members, OwnParameter(), leavesOneOut);
  Verdicts verdicts(m_members.Classes());
  for (std::size_t p = 0; p < m_members.size(); ++p) {
    const Result result = vote.Judge(m_members[p]);
    // The result names the row in the container, not the position p: if rows 4 and 9 are chosen
    // from the first class, positions 0 and 1 stand for them.
    result->Set_ProtoTypeVector(m_members.RowOf(p));
    verdicts.Add(m_members.ClassOf(p), m_members.RowOf(p), result);
  }
  correct = verdicts.correct;
  wrong = verdicts.wrong;
  unclassified = verdicts.unclassified;
  AppendPerClass(wrongRows, verdicts.wrongRows);
  AppendPerClass(unclassifiedRows, verdicts.unclassifiedRows);
  AppendPerClass(results, verdicts.results);
  return CQTXError::QTX_OK;
}

CClusteringKNN::Rows CClusteringKNN::Get_MembersPerClass(unsigned int c, ERRORCODES& error) const {
  error = CQTXError::QTX_OK;
  if (c >= m_members.Classes()) {
    error = CQTXError::CCLASSIFICATION_SPECTRA_DATA;
    // An unknown class still yields vectors beside the error. A bound clustering returns them with
    // all their values; an unbound one knows its own columns only and goes on with class 0.
    if (m_cDataContainer && m_cDataContainer->size() > 0) return m_cDataContainer->at(0);
    if (m_members.Classes() == 0) return {};
    c = 0;
  }
  Rows vectors;
  // The classes lie one after the other: with 3 and 2 vectors, class 1 takes positions 3 and 4.
  for (unsigned int i = 0; i < m_members.Counts()[c]; ++i) {
    vectors.push_back(m_members.VectorAt(m_members.Start(c) + i));
  }
  return vectors;
}

void CClusteringKNN::Get_SubClassesPerClass(unsigned int c, std::vector<unsigned int>& subClasses,
                                            ERRORCODES& error) const {
  subClasses.clear();
  // KeepChosenRows() sets the error anew, so what the container writes here does not last. An
  // unbound clustering brings no entries and fails there.
  if (m_cDataContainer) m_cDataContainer->GetSubClassesPerClass(c, subClasses, error);
  KeepChosenRows(c, subClasses, error);
}

void CClusteringKNN::Get_IndexOfSpectraPerClass(unsigned int c, std::vector<unsigned int>& indices,
                                                ERRORCODES& error) const {
  indices.clear();
  if (m_cDataContainer) m_cDataContainer->GetIndexOfSpectraPerClass(c, indices, error);
  KeepChosenRows(c, indices, error);
}

// Takes one entry for each row of the class and keeps those of the chosen rows: 7, 8, 9 with rows
// 0 and 2 become 7 and 9. The entries are moved out first, so a failure leaves the list empty. A
// single chosen row without an entry fails the whole request, while a class with no chosen rows
// succeeds with an empty list.
void CClusteringKNN::KeepChosenRows(unsigned int c, std::vector<unsigned int>& entries,
                                    ERRORCODES& error) const {
  const std::vector<unsigned int> ofClass = std::exchange(entries, {});
  const auto hasEntry = [&](unsigned int row) { return row < ofClass.size(); };
  error = CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  if (ofClass.empty() || c >= m_vRowsPerClass.size()) return;
  if (!std::ranges::all_of(m_vRowsPerClass[c], hasEntry)) return;
  entries.resize(m_vRowsPerClass[c].size());
  ExtractRows(ofClass, m_vRowsPerClass[c], entries);
  error = CQTXError::QTX_OK;
}

CClusteringKNN::CClusteringKNN(CMarkupSTL& document, ERRORCODES& error) {
  const XmlReader xml(document, error);
  CClusteringParameterKNN parameter;
  unsigned int neighbours = parameter.Get_NumberOfNeighbors();
  bool isStrict = parameter.Get_StrictClassification();
  xml.Required(s_XML_Fitness, m_dFitness);
  xml.Required(s_XML_NumberOfNeighbors, neighbours);
  xml.Required(s_XML_StrictClassification, isStrict);
  parameter.Set_NumberOfNeighbors(neighbours);
  parameter.Set_StrictClassification(isStrict);
  Set_ClusteringParameter(parameter);

  CClassificationDataContainer::Data members;
  const auto readClass = [&] {
    Rows& vectors = members.emplace_back();
    xml.ForEach(s_XML_Member, [&] { vectors.push_back(xml.Values<double>(s_XML_Coord)); });
  };
  // A class is numbered by the order of reading, so the lists of LIST_OF_MEMBERS_1 must come
  // before those of LIST_OF_MEMBERS_2.
  for (const char* tag : {s_XML_Members1, s_XML_Members2, s_XML_ListOfMembers}) {
    xml.ForEach(tag, readClass);
  }
  // HoldMembers() accepts an empty set, so a document without classes has to be refused here.
  xml.Require(!members.empty() && HoldMembers(members));
}

void CClusteringKNN::GetAsXML(CMarkupSTL& document) const {
  const CClusteringParameterKNN parameter = ParameterOrDefault();
  const XmlWriter xml(document);
  if (!document.IntoElem()) return;
  xml.Element(s_XML_Clustering_KNN, [&] {
    xml.Value(s_XML_Fitness, m_dFitness);
    // Of the parameter only these two settings are stored; after reading, the others, such as the
    // fitness type, have their defaults.
    xml.Value(s_XML_NumberOfNeighbors, parameter.Get_NumberOfNeighbors());
    xml.Value(s_XML_StrictClassification, parameter.Get_StrictClassification());
    for (unsigned int c = 0; c < m_members.Classes(); ++c) {
      xml.Element(s_XML_ListOfMembers, [&] {
        for (unsigned int i = 0; i < m_members.Counts()[c]; ++i) {
          // The values are written without their column numbers, so after reading they count as
          // columns 0, 1 and so on.
          xml.List(s_XML_Member, s_XML_Coord, m_members[m_members.Start(c) + i]);
        }
      });
    }
  });
  document.OutOfElem();
}

void CClusteringKNN::PrintSolution(std::ostream& stream) const {
  const PlainNumbers plain(stream);
  stream << "Fitness= " << Get_AtanFitness() << " (" << m_dFitness << ")" << std::endl;
}

void CClusteringKNN::CoutSolution() const { PrintSolution(std::cout); }

void CClusteringKNN::PrintVector(std::ostream* stream, const std::string& label,
                                 const std::vector<unsigned int>& numbers) {
  if (stream == nullptr || numbers.empty()) return;
  const PlainNumbers plain(*stream);
  *stream << label;
  // The space goes before each number, so the label needs none at its end.
  for (const unsigned int number : numbers) *stream << " " << number;
  *stream << std::endl;
}

}  // namespace ZELM::QTX
