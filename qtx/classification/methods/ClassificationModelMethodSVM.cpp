/*
 * Holds the planes of a support vector machine in one of two forms and moves them to and from a
 * document. The linear form has a weight vector per bias term; the kernel form has a set of
 * support vectors with their alphas per bias term, and a kernel. The two setters store the data
 * unchecked along with the form. FeatureCount() judges whether the parts fit together, and
 * SetFromXML() uses it to refuse a document whose parts do not.
 */
#include "qtx/classification/methods/ClassificationModelMethodSVM.h"

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

void CClassificationModelMethodSVM::SetDataForLinearMode(const Rows& weightVectors,
                                                         const std::vector<double>& biasTerms) {
  m_weightVectors = weightVectors;
  m_biasTerms = biasTerms;
  m_form = LINEAR_FORM;
}

void CClassificationModelMethodSVM::SetDataForKernelMode(
    const std::vector<Rows>& supportVectors, const Rows& alphas,
    const std::vector<double>& biasTerms, const CClassificationKernelParameter& kernel) {
  m_supportVectors = supportVectors;
  m_alphas = alphas;
  m_biasTerms = biasTerms;
  m_kernel = kernel;
  m_form = KERNEL_FORM;
}

// Gives no value when the parts disagree or the form is neither of the two. Three bias terms need
// three weight vectors, or three rows of alphas and three sets of support vectors.
std::optional<std::size_t> CClassificationModelMethodSVM::FeatureCount() const {
  const std::size_t planes = m_biasTerms.size();
  if (m_form == LINEAR_FORM && m_weightVectors.size() == planes) {
    return CommonFeatureCount(m_weightVectors);
  }
  const auto fit = [](const std::vector<double>& alphas, const Rows& vectors) {
    return !vectors.empty() && alphas.size() == vectors.size();
  };
  // The comparison fails for unequal numbers of rows and sets. Within a pair, 40 support vectors
  // need 40 alphas, and an empty set does not fit.
  if (m_form == KERNEL_FORM && m_alphas.size() == planes &&
      std::ranges::equal(m_alphas, m_supportVectors, fit)) {
    return FeatureCountOf(m_supportVectors);
  }
  return std::nullopt;
}

void CClassificationModelMethodSVM::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  const auto writeRows = [&](const char* tag, const Rows& rows) {
    xml.Element(tag, [&] { xml.Lists(s_XML_Member, s_XML_Data, rows); });
  };
  if (!document.IntoElem()) return;
  xml.Element(s_XML_Classification_SVM, [&] {
    xml.Value(s_XML_Classifier, m_form);
    xml.List(s_XML_BiasTerms, s_XML_Data, m_biasTerms);
    writeRows(s_XML_SupportVectorAlphas, m_alphas);
    writeRows(s_XML_WeightVector, m_weightVectors);
    // One element per plane, in order, because the reader pairs the sets with the rows of alphas
    // by position.
    for (const Rows& vectors : m_supportVectors) writeRows(s_XML_SupportVectors, vectors);
  });
  m_kernel.GetAsXML(document);
  document.OutOfElem();
}

CQTXError::ERRORCODES CClassificationModelMethodSVM::SetFromXML(CMarkupSTL& document) {
  ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader xml(document, error);
  const auto readRows = [&] { return xml.Lists<double>(s_XML_Member, s_XML_Data); };
  // Without bias terms the size checks in FeatureCount() could match at 0 and 0, so an empty list
  // is refused here.
  if (!xml.Required(s_XML_Classifier, m_form) ||
      !xml.RequiredList(s_XML_BiasTerms, s_XML_Data, m_biasTerms) ||
      !xml.Require(!m_biasTerms.empty())) {
    return error;
  }
  if (m_form == LINEAR_FORM) {
    xml.RequiredElement(s_XML_WeightVector, [&] { m_weightVectors = readRows(); });
  } else if (m_form == KERNEL_FORM &&
             xml.RequiredElement(s_XML_SupportVectorAlphas, [&] { m_alphas = readRows(); })) {
    // The sets are appended one by one, so those of an earlier model must go first.
    m_supportVectors.clear();
    xml.ForEach(s_XML_SupportVectors, [&] { m_supportVectors.push_back(readRows()); });
  }
  xml.Require(FeatureCount().has_value());
  if (m_form == KERNEL_FORM && xml.IsSound()) {
    xml.RequiredElement(CClassificationKernelParameter::s_XML_Kernel,
                        [&] { error = m_kernel.SetFromXML(document); });
  }
  return error;
}

}  // namespace ZELM::QTX
