/*
 * Reads, writes, copies and applies a trained model. The model owns its preparation and its method
 * through base pointers, so copying picks the concrete type by GetClassID(), while reading picks
 * it by the XML element found. Classify() does no classification of its own: it resets the outputs
 * and passes them to the function of the method's kind. Methods come from a list of kinds,
 * preparations are named here one by one.
 */
#include "qtx/classification/ClassificationModel.h"

#include <new>

#include "qtx/classification/internal/MethodKinds.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {
namespace {

constexpr unsigned int kUsualNumberOfClasses = 2;
constexpr unsigned int kMostClasses = 65535;

// A new kind of preparation needs a case here and a branch in Read(). Without the case, copying a
// model silently drops the part.
std::unique_ptr<CClassificationModelPrep> CopyModelPrep(const CClassificationModelPrep& model) {
  switch (model.GetClassID()) {
    case CClassificationModelPrep::MODEL_AREA:
      return internal::CopyAs<CClassificationModelPrepArea>(model);
    case CClassificationModelPrep::MODEL_SIMPLE:
      return internal::CopyAs<CClassificationModelPrepSimple>(model);
    default:
      return nullptr;
  }
}

std::unique_ptr<CClassificationModelMethod> CopyModelMethod(
    const CClassificationModelMethod& model) {
  const internal::MethodKind* kind = internal::FindMethodKind(model.GetClassID());
  return kind != nullptr ? kind->copyModel(model) : nullptr;
}

}  // namespace

CClassificationModel::CClassificationModel(const std::string& xml, ERRORCODES& error)
    : m_numberOfClasses(kUsualNumberOfClasses) {
  error = CQTXError::QTX_OK;
  try {
    CMarkupSTL document;
    if (!document.SetDoc(xml.c_str())) {
      error = CQTXError::CCLASSIFICATION_XML_CONVERSION_FAILED;
    } else if (!document.FindElem(s_XML_Root)) {
      error = CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING;
    } else {
      Read(document, error);
    }
  } catch (const std::bad_alloc&) {
    // The exception leaves the caller without a model, but the code is still readable through the
    // reference.
    error = CQTXError::QTX_ALLOC;
    throw;
  }
}

void CClassificationModel::Read(CMarkupSTL& document, ERRORCODES& error) {
  const internal::XmlReader xml(document, error);
  const bool hasAreas = xml.OptionalElement(CClassificationModelPrep::s_XML_AREA, [&] {
    m_preparation = std::make_unique<CClassificationModelPrepArea>(document, error);
  });
  if (!hasAreas) {
    xml.OptionalElement(CClassificationModelPrep::s_XML_SIMPLE, [&] {
      m_preparation = std::make_unique<CClassificationModelPrepSimple>(document, error);
    });
  }

  for (const internal::MethodKind& kind : internal::MethodKinds()) {
    // Each kind reports into a variable of its own, so it cannot overwrite a failure that `error`
    // already holds.
    ERRORCODES outcome = CQTXError::QTX_OK;
    xml.OptionalElement(kind.tag, [&] { m_method = kind.readModel(document, outcome); });
    xml.Note(outcome);
    // The first kind that yields a method wins; later elements are not read.
    if (m_method) break;
  }
  xml.Require(m_method != nullptr);

  // Read into a local variable so that a number out of range leaves the member at 2: 65535 is
  // taken, 65536 is noted as a failure.
  unsigned int classes = kUsualNumberOfClasses;
  xml.Optional(s_XML_NUM_OF_CLASSES, classes);
  if (classes <= kMostClasses) {
    m_numberOfClasses = classes;
  } else {
    xml.Note(CQTXError::CCLASSIFICATION_XML_CONVERSION_FAILED);
  }
}

CClassificationModel::CClassificationModel(const CClassificationModel& other)
    : m_numberOfClasses(other.m_numberOfClasses) {
  Set_ModelPrep(other.Get_PreparationModel());
  Set_ModelMethod(other.Get_MethodModel());
}

// The argument is copied or moved before the body runs. A copy that throws therefore leaves this
// model as it was, and assigning a model to itself works.
CClassificationModel& CClassificationModel::operator=(CClassificationModel other) noexcept {
  m_numberOfClasses = other.m_numberOfClasses;
  m_preparation = std::move(other.m_preparation);
  m_method = std::move(other.m_method);
  return *this;
}

void CClassificationModel::Set_ModelPrep(const CClassificationModelPrep* const preparation) {
  // The copy is made before the old part is released, so the model's own preparation may be passed
  // in.
  m_preparation = preparation != nullptr ? CopyModelPrep(*preparation) : nullptr;
}

void CClassificationModel::Set_ModelMethod(const CClassificationModelMethod* const method) {
  m_method = method != nullptr ? CopyModelMethod(*method) : nullptr;
}

CQTXError::ERRORCODES CClassificationModel::Classify(const Rows& vectors, Results& results,
                                                     std::vector<unsigned int>& classCounts,
                                                     unsigned int& unclassified,
                                                     IProgressEvent* progress,
                                                     IRequest* request) const {
  const internal::LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (!m_method) return CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;
  // The outputs are reset only from here on; the returns above leave them as the caller had them.
  results.clear();
  classCounts.assign(m_numberOfClasses, 0);
  unclassified = 0;
  // Used without a null test because Set_ModelMethod() keeps only methods whose kind is found, and
  // Read() builds its method from a listed kind.
  const internal::MethodKind& kind = *internal::FindMethodKind(m_method->GetClassID());
  return operation.Finish(
      kind.classify(vectors, *m_method, results, classCounts, unclassified, progress, request));
}

// Parts that are absent are left out. A model without a method can thus be written, but reading it
// back reports a missing element.
CQTXError::ERRORCODES CClassificationModel::GetAsXML(std::string& xml) const {
  CMarkupSTL document;
  document.AddElem(s_XML_Root);
  if (m_preparation) m_preparation->GetAsXML(document);
  if (m_method) m_method->GetAsXML(document);
  internal::XmlWriter(document).Value(s_XML_NUM_OF_CLASSES, m_numberOfClasses);
  xml = document.GetDoc();
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
