#pragma once

#include <optional>
#include <vector>

#include "qtx/classification/methods/ClassificationKernelParameter.h"

namespace ZELM::QTX {

// The trained planes of a support vector machine, as both of its models hold them. A plane gives a
// vector x a score, which is positive on the side of the plane's own class:
//
//   linear form   w·x - bias
//   kernel form   Σ alpha_k K(supportVector_k, x) - bias
class CClassificationModelMethodSVM {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Rows = std::vector<std::vector<double>>;

  enum E_KORVANT_CLASSIFICATION_SVM_CLASSIFIER_TYPE : int {
    LINEAR_FORM = 0,
    KERNEL_FORM = 1,
    NOT_SET = 2,  // no planes yet
  };

  static constexpr const char* s_XML_Classification_SVM = "CLASSIFICATION_SVM";
  static constexpr const char* s_XML_Classifier = "CLASSIFIER_TYPE";
  static constexpr const char* s_XML_BiasTerms = "BIAS_TERMS";
  static constexpr const char* s_XML_SupportVectorAlphas = "LIST_OF_SUPPORTVECTORALPHAS";
  static constexpr const char* s_XML_WeightVector = "WEIGHTVECTOR";
  static constexpr const char* s_XML_SupportVectors = "LIST_OF_SUPPORTVECTORS";
  static constexpr const char* s_XML_Member = "MEMBER";
  static constexpr const char* s_XML_Data = "DATA";

  CClassificationModelMethodSVM() = default;
  CClassificationModelMethodSVM(CMarkupSTL& document, ERRORCODES& error) {
    error = SetFromXML(document);
  }
  // A new object with the same contents, owned by the caller.
  CClassificationModelMethodSVM* Copy() const { return new CClassificationModelMethodSVM(*this); }

  // Every list has an entry for each plane. What belongs to the other form stays as it is.
  void SetDataForLinearMode(const Rows& weightVectors, const std::vector<double>& biasTerms);
  void SetDataForKernelMode(const std::vector<Rows>& supportVectors, const Rows& alphas,
                            const std::vector<double>& biasTerms,
                            const CClassificationKernelParameter& kernel);
  void SetKernelParameters(const CClassificationKernelParameter& kernel) { m_kernel = kernel; }

  E_KORVANT_CLASSIFICATION_SVM_CLASSIFIER_TYPE GetClassID() const { return m_form; }
  const std::vector<double>& GetBiasTerms() const { return m_biasTerms; }
  const Rows& GetWeightVectors() const { return m_weightVectors; }
  // An alpha carries the sign of the side on which its support vector belongs.
  const Rows& GetSupportVectorAlphas() const { return m_alphas; }
  const std::vector<Rows>& GetSupportVectors() const { return m_supportVectors; }
  const CClassificationKernelParameter& GetKernelParameters() const { return m_kernel; }

  // The length of the vectors that the planes can score. There is none without planes, and when the
  // lists do not fit each other, as after a failed training or reading.
  std::optional<std::size_t> FeatureCount() const;

  // Adds its element to the current child of the document.
  void GetAsXML(CMarkupSTL& document) const;
  // Reads the current element up to the first fault. CCLASSIFICATION_XML_ELEMENT_MISSING for a gap,
  // an unknown form, or lists that do not fit each other; else the code of the kernel's reader.
  ERRORCODES SetFromXML(CMarkupSTL& document);

 private:
  std::vector<double> m_biasTerms;
  Rows m_alphas;
  std::vector<Rows> m_supportVectors;
  Rows m_weightVectors;
  CClassificationKernelParameter m_kernel;
  E_KORVANT_CLASSIFICATION_SVM_CLASSIFIER_TYPE m_form = NOT_SET;
};

}  // namespace ZELM::QTX
