/*
 * Reads and writes the model of a genetic algorithm, followed by the outlier statistic of the
 * base.
 */
#include "qtx/classification/methods/ClassificationModelMethodGA.h"

#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

CClassificationModelMethodGA::CClassificationModelMethodGA(CMarkupSTL& document,
                                                           ERRORCODES& error) {
  // Cleared before the reader gets it, so that a code left there by the caller does not pass for a
  // failure of this reading.
  error = CQTXError::QTX_OK;
  const internal::XmlReader xml(document, error);
  const auto read = [&] { m_model = CClassificationGAModel(document, error); };
  if (xml.RequiredElement(CClassificationGAModel::s_XML_Model, read))
    xml.Note(SetFromXML(document));
}

void CClassificationModelMethodGA::GetAsXML(CMarkupSTL& document) const {
  internal::XmlWriter(document).Element(s_XML_GA, [&] {
    m_model.GetAsXML(document);
    CClassificationModelMethod::GetAsXML(document);
  });
}

}  // namespace ZELM::QTX
