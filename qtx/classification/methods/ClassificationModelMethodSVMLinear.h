#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/clustering/internal/SharedClustering.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/classification/methods/ClassificationModelMethodSVM.h"
#include "qtx/classification/methods/internal/Directions.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

// The trained linear support vector machine. If it has a clustering, that decides: in the best
// columns, or in the coordinates along the directions that the training found. Otherwise the planes
// decide. A single plane then needs a score beyond ±0.01; of several the highest has to lead by
// more than 1 % of the sum of all magnitudes. Outliers stay unclassified, except in coordinates.
class CClassificationModelMethodSVMLinear : public CClassificationModelMethod {
 public:
  using Parameter = CClassificationMethodParameterSVMLinear;
  using Basis = Parameter::E_KORVANT_BASIS_OF_CLUSTERING;
  using Rows = std::vector<std::vector<double>>;
  using Counts = std::vector<unsigned int>;  // one for each class

  static constexpr const char* s_XML_SEPARATION_VALUES = "SEPARATION";
  static constexpr const char* s_XML_VALUE = "VALUE";
  static constexpr const char* s_XML_DIRECTIONS = "DIRECTIONS";
  static constexpr const char* s_XML_DIRECTION = "DIRECTION";
  static constexpr const char* s_XML_COORD = "COORDINATE";
  static constexpr const char* s_XML_BEST_COLUMNS = "BEST_COLUMNS";
  static constexpr const char* s_XML_BEST_COLUMNS_WEIGHTS = "BEST_COLUMNS_WEIGHTS";
  static constexpr const char* s_XML_INDEX = "COLUMN";
  static constexpr const char* s_XML_BASIS_CLUSTERING = "BASIS_CLUSTERING";

  CClassificationModelMethodSVMLinear() = default;
  // Keeps a copy of the clustering unless the basis is SVM_CLASSIFIER; null then gives
  // CCLASSIFICATION_PARAMETER_OBJECT_MISSING. Unless there is one weight for each column, all
  // are 1.
  CClassificationModelMethodSVMLinear(Basis basis, const std::vector<Rows>& directions,
                                      const std::vector<unsigned int>& bestColumns,
                                      const std::vector<double>& weights,
                                      const CClustering* clustering, ERRORCODES& error);
  CClassificationModelMethodSVMLinear(CMarkupSTL& document, ERRORCODES& error);

  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_SVM_LINEAR; }

  // The coordinates of the training vectors are not written.
  void GetAsXML(CMarkupSTL& document) const override;
  // Reads all that it can of the current element. The error is QTX_OK or the first failure, which
  // is CCLASSIFICATION_XML_ELEMENT_MISSING for a gap; a missing clustering is none.
  virtual void SetFromXML(CMarkupSTL& document, ERRORCODES& error);

  // In ascending order. A weight tells how much the feature counts in the planes' normals, each
  // taken times its separation.
  const std::vector<unsigned int>& Get_BestColumns() const override { return m_bestColumns; }
  const std::vector<double>& Get_BestColumnsWeights() const override { return m_bestWeights; }

  // Where the clustering decides. It means nothing without one.
  Basis Get_BasisForClustering() const { return m_basis; }
  // Without a clustering: null, the largest double, and 0.
  const CClustering* Get_Clustering() const { return m_clustering.get(); }
  double Get_Fitness() const { return m_clustering.Fitness(); }
  double Get_AtanFitness() const { return m_clustering.AtanFitness(); }

  // The planes that were trained last.
  const CClassificationModelMethodSVM& Get_SVMClassifier() const { return m_planes; }
  void Set_SVMClassifier(const CClassificationModelMethodSVM& planes) { m_planes = planes; }

  // For each plane and each step of the training the unit normal, which significance scores do not
  // keep, and the separation: the width of the margin.
  const std::vector<Rows>& Get_Directions() const { return m_mDirectionsPerHyperplane; }
  const Rows& Get_SeparationValues() const { return m_mSeparationValuesPerHyperplane; }
  // Whether no two directions of one plane have an inner product beyond ±tolerance.
  bool CheckOrthogonality(double tolerance) const {
    return internal::AreOrthogonal(m_mDirectionsPerHyperplane, tolerance);
  }
  // Whether no plane's last direction has an inner product above +tolerance with an earlier one. If
  // it has, `index` names that one and `product` tells how much.
  bool CheckOrthogonalityOfLastDirection(double tolerance, unsigned int& index,
                                         double& product) const {
    return internal::IsLastOrthogonal(m_mDirectionsPerHyperplane, tolerance, index, product);
  }

  // For each class and training vector the coordinates: step after step, and within a step plane
  // after plane. A class that is not there gives null and INTERNAL_OUT_OF_BOUND_EXCEPTION.
  const std::vector<Rows>* Get_Coordinates() const { return &m_coordinates; }
  const Rows* Get_CoordinatesPerClass(unsigned int classIndex, ERRORCODES& error) const {
    return internal::CoordinatesOfClass(m_coordinates, classIndex, error);
  }

  // Appends a result for each vector, adds to the class counts, and sets the number of unclassified
  // vectors. Progress and request may be null. Nothing is classified with the codes
  //   CCLASSIFICATION_SPECTRA_DATA                  a vector differs in length from the planes or
  //                                                 directions that are to decide
  //   CCLASSIFICATION_UNSUPPORTED_METHOD_PARAMETER  neither a clustering nor linear planes
  ERRORCODES Classify(const Rows& vectors, std::vector<CClustering::Result>& results,
                      Counts& classCounts, unsigned int& unclassified, IProgressEvent* progress,
                      IRequest* request) const;
  // The same for vectors of known classes. For each true class it adds to the correct and the wrong
  // ones, and sets the unclassified ones.
  ERRORCODES Classify(const CClassificationDataContainer& data, Counts& correct, Counts& wrong,
                      Counts& unclassified, IProgressEvent* progress, IRequest* request) const;

 private:
  friend class CClassificationMethodSVMLinear;

  // One step of the training, with a unit normal and a separation for each plane. The first takes
  // these directions out of the data, the second the feature that has counted least so far.
  void AddDirectionSVMForward(const Rows& normals, std::vector<Rows>& classes,
                              const std::vector<double>& separations);
  void AddDirectionSVMBackward(const Rows& normals, std::vector<Rows>& classes,
                               const std::vector<double>& separations);

  // The end of the training. The parameter has a clustering, and the data are complete.
  ERRORCODES DoClustering(const Parameter& parameter, const CClustering::SharedData& data,
                          std::ostream* stream);
  ERRORCODES AddFixedIndices2BestCols(const std::vector<unsigned int>& fixed, unsigned int count);

  ERRORCODES ClassifyByClustering(const Rows& vectors, std::vector<CClustering::Result>& results,
                                  Counts& classCounts, unsigned int& unclassified,
                                  const internal::LongOperation& operation) const;

  Basis m_basis = Parameter::BEST_COLUMNS;
  std::vector<Rows> m_mDirectionsPerHyperplane;
  std::vector<unsigned int> m_bestColumns;
  std::vector<double> m_bestWeights;
  internal::SharedClustering m_clustering;
  CClassificationModelMethodSVM m_planes;
  Rows m_mSeparationValuesPerHyperplane;

  // Of the training alone.
  std::vector<double> m_columnScores;
  std::vector<Rows> m_coordinates;
  std::vector<unsigned int> m_remainingColumns;
};

}  // namespace ZELM::QTX
