#pragma once

#include <vector>

#include "qtx/classification/clustering/Clustering.h"
#include "qtx/classification/clustering/internal/SelectedFeatures.h"

namespace ZELM::QTX {

// Gives a vector the class of its k nearest training vectors: of all of them, or of their majority.
// k is cut down to the size of the smallest class, and vectors that tie with the k-th vote too. The
// fitness comes from classifying every training vector among the others.
//
// A clustering is either bound to a container, whose sub-classes and spectrum indices it can tell,
// or it came from a document or from values, and knows the training vectors in its columns alone.
// No columns stand for all.
class CClusteringKNN : public CClustering {
 public:
  using Rows = CClassificationDataContainer::Rows;

  static constexpr const char* s_XML_NumberOfNeighbors = "NUM_OF_NEIGHBORS";
  static constexpr const char* s_XML_StrictClassification = "STRICT_CLASSIFICATION";
  static constexpr const char* s_XML_ListOfMembers = "LIST_OF_MEMBERS";
  static constexpr const char* s_XML_Member = "MEMBER";
  static constexpr const char* s_XML_Coord = "COORDINATE";
  // Of documents that knew two classes only.
  static constexpr const char* s_XML_Members1 = "LIST_OF_MEMBERS_1";
  static constexpr const char* s_XML_Members2 = "LIST_OF_MEMBERS_2";

  CClusteringKNN() = default;
  // Train, if the parameter is a CClusteringParameterKNN.
  CClusteringKNN(const SharedData& data, const Columns& columns,
                 const CClusteringParameter& parameter)
      : CClusteringKNN(data, IndexLists(), columns, parameter) {}
  CClusteringKNN(const SharedData& data, const IndexLists& rows, const Columns& columns,
                 const CClusteringParameter& parameter);
  // From the vectors of each class. Too few lists, a null one, or vectors of unequal length give
  // CCLASSIFICATION_SPECTRA_DATA and no vectors; further lists are ignored.
  CClusteringKNN(double fitness, const CClusteringParameterKNN& parameter,
                 unsigned int numberOfClasses, const std::vector<Rows*>& members,
                 ERRORCODES& error);
  // Reads the current element. The error is written only for a gap or vectors of unequal length.
  CClusteringKNN(CMarkupSTL& document, ERRORCODES& error);

  E_KORVANT_CLUSTERING_PARAMETER GetClassID() const override { return CLUSTERING_KNN; }

  // Rows count only when there is a list for each class; otherwise all are taken. Initialize()
  // keeps the rows chosen before, and draws no random numbers.
  void Initialize(const SharedData& data, const Columns& columns, CRandom* random) override;
  void InitializeWithRows(const SharedData& data, const IndexLists& rows, const Columns& columns);

  // These two bind a copy of the data in place of the training vectors, and let its vectors
  // classify each other; the fitness stays. With rows, each is one of its own k neighbours.
  // Without, the rows chosen before are taken, and each is judged by k others. The counts are
  // replaced, the lists are appended to. Results are CClassificationResultKNN.
  ERRORCODES Classify(const CClassificationDataContainer& data, const IndexLists& rows,
                      const Columns& columns, IndexLists& wrongRows, IndexLists& unclassifiedRows,
                      Counts& correct, Counts& wrong, Counts& unclassified,
                      ResultLists& results) override;
  ERRORCODES Classify(const CClassificationDataContainer& data, const Columns& columns,
                      IndexLists& wrongRows, IndexLists& unclassifiedRows, Counts& correct,
                      Counts& wrong, Counts& unclassified, ResultLists& results) override;
  ERRORCODES ClassifySingleVector(const std::vector<double>& vector, const Columns& columns,
                                  Result& result) const override;

  // The training vectors of a class in the columns. A class that is not there gives
  // CCLASSIFICATION_SPECTRA_DATA and the whole vectors of the first class.
  Rows Get_MembersPerClass(unsigned int c, ERRORCODES& error) const;
  // What the bound container knows of these vectors, or CCLASSIFICATION_SPECTRA_DATA.
  void Get_SubClassesPerClass(unsigned int c, std::vector<unsigned int>& subClasses,
                              ERRORCODES& error) const;
  void Get_IndexOfSpectraPerClass(unsigned int c, std::vector<unsigned int>& indices,
                                  ERRORCODES& error) const;

  // Chooses other columns and rows of the bound container, and gives the squared distances between
  // these vectors, class after class; the fitness stays. INTERNAL_OUT_OF_BOUND_EXCEPTION, with
  // nothing changed, without a container or for a row or column that it lacks.
  ERRORCODES CreateReducedDistanceMatrix(const Columns& columns, const IndexLists& rows,
                                         Rows& distances);
  // Sets the fitness from such a matrix, in which missing entries count as infinitely far. The
  // training does without one, as it would take 3.2 GB for 20,000 vectors.
  void CalculateFitness(const Rows& distances);

  // The terms of the fitness. Every training vector is classified by the others: `correct` counts
  // for each class those that get their own, confusion[c][a] those of c that get another class a.
  void CheckClassMemberships(const Rows& distances, Counts& correct, IndexLists& confusion) const;
  // What these mistakes cost under the parameter's penalties and class weighting.
  void CalculateDiffForCorrectClassifiedFitness(const IndexLists& confusion, double& penalty) const;
  // How close the borders of the classes come: from 0.5 for far apart to 1 for touching.
  void CalculateDistancesForCorrectClassifiedFitness(const Rows& distances,
                                                     double& closeness) const;
  // How much the classes overlap, from 0 to 1.
  void CalculateDiffForBetweenClassFitness(const Rows& distances, double& similarity) const;

  void GetAsXML(CMarkupSTL& document) const override;
  void PrintSolution(std::ostream& stream) const override;
  void CoutSolution() const override;
  // There are no clusters to show.
  void PrintCluster(std::ostream&, const Description&) const override {}
  void CoutCluster(const Description&) const override {}
  void CoutCluster(const std::vector<std::string>&) const override {}
  // One line, unless there are no numbers or no stream.
  static void PrintVector(std::ostream* stream, const std::string& label,
                          const std::vector<unsigned int>& numbers);

 private:
  bool Bind(const SharedData& data, IndexLists rows, const Columns& columns);
  bool HoldMembers(const CClassificationDataContainer::Data& members);
  const CClusteringParameterKNN* OwnParameter() const;
  CClusteringParameterKNN ParameterOrDefault() const;
  ERRORCODES ClassifyAmongThemselves(const CClassificationDataContainer& data,
                                     const IndexLists& rows, const Columns& columns,
                                     bool leavesOneOut, IndexLists& wrongRows,
                                     IndexLists& unclassifiedRows, Counts& correct, Counts& wrong,
                                     Counts& unclassified, ResultLists& results);
  void KeepChosenRows(unsigned int c, std::vector<unsigned int>& entries, ERRORCODES& error) const;

  SharedData m_cDataContainer;  // null unless bound
  IndexLists m_vRowsPerClass;
  internal::SelectedFeatures m_members;
};

}  // namespace ZELM::QTX
