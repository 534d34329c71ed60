#pragma once

#include <vector>

#include "qtx/classification/clustering/Clustering.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/classification/methods/ClassificationModelMethodSVM.h"
#include "qtx/classification/methods/internal/Directions.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

// The trained kernel machine. A single plane gives class 0 for a positive score and class 1 for any
// other; of several planes the first with the highest score gives its class. There are no close
// calls and no outliers: only a vector whose scores are not finite stays unclassified.
class CClassificationModelMethodSVMKernelized : public CClassificationModelMethod {
 public:
  using Rows = std::vector<std::vector<double>>;
  using Counts = std::vector<unsigned int>;  // one for each class

  static constexpr const char* s_XML_DIRECTIONS = "DIRECTIONS";
  static constexpr const char* s_XML_DIRECTION = "DIRECTION";
  static constexpr const char* s_XML_COORD = "COORDINATE";
  static constexpr const char* s_XML_VALUE = "VALUE";
  static constexpr const char* s_XML_INDEX = "COLUMN";

  CClassificationModelMethodSVMKernelized() = default;
  CClassificationModelMethodSVMKernelized(const std::vector<Rows>& directions, ERRORCODES& error)
      : m_directions(directions) {
    error = CQTXError::QTX_OK;
  }
  CClassificationModelMethodSVMKernelized(CMarkupSTL& document, ERRORCODES& error) {
    CClassificationModelMethodSVMKernelized::SetFromXML(document, error);
  }

  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_SVM_KERNELIZED; }

  void GetAsXML(CMarkupSTL& document) const override;
  // Reads the planes of the current element, and leaves no directions. The error is that of the
  // planes' reader, or CCLASSIFICATION_XML_ELEMENT_MISSING without them.
  virtual void SetFromXML(CMarkupSTL& document, ERRORCODES& error);

  void Set_SVMClassifier(const CClassificationModelMethodSVM& planes) { m_planes = planes; }
  const CClassificationModelMethodSVM& Get_SVMClassifier() const { return m_planes; }

  // Appends a result for each vector, adds to the class counts, and sets the number of unclassified
  // vectors. Progress and request may be null. Nothing is classified with the codes
  //   CCLASSIFICATION_SPECTRA_DATA                  a vector differs in length from the planes
  //   CCLASSIFICATION_UNSUPPORTED_METHOD_PARAMETER  no complete planes in kernel form
  ERRORCODES Classify(const Rows& vectors, std::vector<CClustering::Result>& results,
                      Counts& classCounts, unsigned int& unclassified, IProgressEvent* progress,
                      IRequest* request) const;
  // The same for vectors of known classes. For each true class it adds to the correct and the wrong
  // ones, and sets the unclassified ones.
  ERRORCODES Classify(const CClassificationDataContainer& data, Counts& correct, Counts& wrong,
                      Counts& unclassified, IProgressEvent* progress, IRequest* request) const;

  // This machine chooses no columns and has neither a clustering to rate nor coordinates. It
  // answers like a linear model that lacks them.
  const std::vector<unsigned int>& Get_BestColumns() const override;
  const std::vector<double>& Get_BestColumnsWeights() const override;
  double Get_Fitness() const { return CClustering::kWorstFitness; }
  double Get_AtanFitness() const { return 0.0; }
  unsigned int Get_NumberOfClasses() const { return 0; }
  const Rows* Get_CoordinatesPerClass(unsigned int classIndex, ERRORCODES& error) const {
    return internal::CoordinatesOfClass({}, classIndex, error);
  }

  // Lists of directions that a host keeps with the model; a training adds none. Get_Directions()
  // gives the first list, or an empty one. The checks are those of the linear model.
  void AddDirectionSVMKernelized(const Rows& directions) { m_directions.push_back(directions); }
  const Rows& Get_Directions() const;
  bool CheckOrthogonality(double tolerance) const {
    return internal::AreOrthogonal(m_directions, tolerance);
  }
  bool CheckOrthogonalityOfLastDirection(double tolerance, unsigned int& index,
                                         double& product) const {
    return internal::IsLastOrthogonal(m_directions, tolerance, index, product);
  }

 private:
  std::vector<Rows> m_directions;
  CClassificationModelMethodSVM m_planes;
};

}  // namespace ZELM::QTX
