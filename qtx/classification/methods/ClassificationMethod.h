#pragma once

#include <iosfwd>

namespace ZELM::QTX {

class CClusteringParameter;

// Every way to classify comes as three classes that share one number: its settings, the method
// itself, and the model that a training leaves behind (CClassificationModelMethod). A host fills in
// the settings and hands them to CClassification, which runs the method.

// Base of the settings of all methods.
class CClassificationMethodParameter {
 public:
  enum E_KORVANT_METHOD_PARAMETER : int {
    PARAMETER_GA = 0,               // the genetic algorithm
    PARAMETER_SVM_LINEAR = 1,       // the support vector machine
    PARAMETER_SVM_KERNELIZED = 2,   // the same with curved surfaces
    PARAMETER_SBFS = 3,             // the sequential floating search for features
    PARAMETER_QUICKCLASSIFIER = 4,  // a vote of single features
  };

  CClassificationMethodParameter() = default;
  CClassificationMethodParameter(const CClassificationMethodParameter&) = default;
  virtual ~CClassificationMethodParameter() = default;

  virtual E_KORVANT_METHOD_PARAMETER GetClassID() const = 0;
  // The stream may be null.
  virtual void PrintParameters(std::ostream* const stream) const = 0;
  // The clustering that decides about the class; null when the method has none.
  virtual const CClusteringParameter* Get_ClusteringParameter() const { return nullptr; }

  // In the outlier mode the model notes where the training vectors lie, and leaves vectors far from
  // them unclassified. Off by default. The kernel machine and the floating search ignore it.
  bool GetUseOutlierMode() const { return m_useOutlierMode; }
  void SetUseOutlierMode(bool use) { m_useOutlierMode = use; }

 protected:
  // Takes over the settings of this base.
  void SetVariables(const CClassificationMethodParameter& other) {
    m_useOutlierMode = other.m_useOutlierMode;
  }

 private:
  CClassificationMethodParameter& operator=(const CClassificationMethodParameter&) = delete;

  bool m_useOutlierMode = false;
};

// Base of the methods. Each has an ApplyMethod() that trains and a Classify() that decides, for its
// own settings and model.
class CClassificationMethod {
 public:
  // In the order of the settings above.
  enum E_KORVANT_METHOD : int {
    METHOD_GA = 0,
    METHOD_SVM_LINEAR = 1,
    METHOD_SVM_KERNELIZED = 2,
    METHOD_SBFS = 3,
    METHOD_QUICKCLASSIFIER = 4,
  };

  virtual ~CClassificationMethod() = default;
  virtual E_KORVANT_METHOD GetClassID() const = 0;
};

}  // namespace ZELM::QTX
