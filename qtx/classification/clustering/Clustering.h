#pragma once

#include <boost/shared_ptr.hpp>
#include <iosfwd>
#include <limits>
#include <string>
#include <vector>

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/ClassificationResult.h"
#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX {

class CMarkupSTL;
class CRandom;

// What decides about the class of a vector in a few chosen features, called columns, and rates how
// well these tell the training classes apart. Its fitness is a cost: smaller is better.
//
// Distances are squared Euclidean ones. A vector that is too short for the columns, or not finite
// in them, stays unclassified. Training with a row or column that the data lack leaves the
// clustering empty, with kWorstFitness.
class CClustering {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using SharedData = boost::shared_ptr<CClassificationDataContainer>;
  using Columns = std::vector<unsigned int>;
  using Counts = std::vector<unsigned int>;  // one for each class
  using IndexLists = CClassificationDataContainer::IndexLists;
  using Description = CClassificationDataContainer::Description;
  using Result = boost::shared_ptr<CClassificationResult>;
  using ResultLists = std::vector<std::vector<Result>>;

  // By the nearest centre of a cluster, or by a vote of the k nearest training vectors.
  enum E_KORVANT_CLUSTERING_PARAMETER : int { CLUSTERING_CENTROID = 0, CLUSTERING_KNN = 1 };
  static constexpr double kWorstFitness = std::numeric_limits<double>::max();

  static constexpr const char* s_XML_Fitness = "FITNESS";
  static constexpr const char* s_XML_Clustering_Centroid = "CLUSTERING_CENTROID";
  static constexpr const char* s_XML_Clustering_KNN = "CLUSTERING_KNN";

  CClustering() = default;
  explicit CClustering(double fitness) : m_dFitness(fitness) {}
  explicit CClustering(const CClusteringParameter& parameter) : m_parameter(parameter) {}
  CClustering(const CClustering&) = default;
  CClustering& operator=(const CClustering&) = default;
  virtual ~CClustering() = default;

  virtual E_KORVANT_CLUSTERING_PARAMETER GetClassID() const = 0;
  // A new clustering of the same kind, owned by the caller; null for a kind that is neither.
  CClustering* Copy() const;

  // The clustering keeps a copy, for its next Initialize(). Null when it has none.
  void Set_ClusteringParameter(const CClusteringParameter& parameter) {
    m_parameter = internal::ClonePtr(parameter);
  }
  const CClusteringParameter* Get_ClusteringParameter() const { return m_parameter.get(); }

  // Trains. The generator may be null.
  virtual void Initialize(const SharedData& data, const Columns& columns, CRandom* random) = 0;

  double Get_Fitness() const { return m_dFitness; }
  // The fitness as a score: 1 for a fitness of 0, and falling towards 0.
  double Get_AtanFitness() const;

  // A line about the fitness, and the members of the clusters with the names of their sub-classes.
  virtual void PrintSolution(std::ostream& stream) const = 0;
  virtual void PrintCluster(std::ostream& stream, const Description& names) const = 0;
  virtual void CoutSolution() const = 0;
  virtual void CoutCluster(const Description& names) const = 0;
  virtual void CoutCluster(const std::vector<std::string>& names) const = 0;

  // Classifies vectors of known classes, the chosen rows or all. Each counts as correct, wrong or
  // unclassified in its true class. INTERNAL_OUT_OF_BOUND_EXCEPTION, with nothing changed, for a
  // row or column that the data lack.
  virtual ERRORCODES Classify(const CClassificationDataContainer& data, const IndexLists& rows,
                              const Columns& columns, IndexLists& wrongRows,
                              IndexLists& unclassifiedRows, Counts& correct, Counts& wrong,
                              Counts& unclassified, ResultLists& results) = 0;
  virtual ERRORCODES Classify(const CClassificationDataContainer& data, const Columns& columns,
                              IndexLists& wrongRows, IndexLists& unclassifiedRows, Counts& correct,
                              Counts& wrong, Counts& unclassified, ResultLists& results) = 0;
  // Gives a new result, which may be "unclassified". The columns are those of the training.
  virtual ERRORCODES ClassifySingleVector(const std::vector<double>& vector, const Columns& columns,
                                          Result& result) const = 0;

  // Adds its element to the current child of the document.
  virtual void GetAsXML(CMarkupSTL& document) const = 0;

  // Assigns training vectors anew to clusters that stay where they are.
  virtual void Reclustering(const SharedData& /*data*/, const Columns& /*columns*/) {}
  virtual void Reclustering(const SharedData& /*data*/, const IndexLists& /*rows*/,
                            const Columns& /*columns*/) {}

 protected:
  // As many swaps of two random entries as there are entries.
  static void GeneratePermutation(std::vector<unsigned int>& entries, CRandom& random);

  // These fill the entries that the result already has: result[k] = source[indices[k]]. An index
  // that the source lacks throws std::out_of_range. No rows of a matrix stand for all.
  using Matrix = CClassificationDataContainer::Rows;
  static void ExtractRows(const std::vector<unsigned int>& source,
                          const std::vector<unsigned int>& rows, std::vector<unsigned int>& result);
  static void ExtractColumns(const std::vector<double>& source, const Columns& columns,
                             std::vector<double>& result);
  static void ExtractColumns(const Matrix& source, const Columns& columns, Matrix& result);
  static void ExtractColumnsAndRows(const Matrix& source, const Columns& columns,
                                    const std::vector<unsigned int>& rows, Matrix& result);
  // Both go as far as the shorter vector.
  static double InnerProduct(const std::vector<double>& a, const std::vector<double>& b);
  static void SubtractVector(std::vector<double>& minuend, const std::vector<double>& subtrahend);

  double m_dFitness = 0.0;

 private:
  internal::ClonePtr<CClusteringParameter> m_parameter;
};

}  // namespace ZELM::QTX
