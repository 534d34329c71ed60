/*
 * Writes one trait as a TRAITDATA element and reads it back. GetAsXML adds that element itself,
 * whereas SetFromXML expects the caller to have entered it already. Both go through the same
 * fields in the same order.
 */
#include "qtx/classification/methods/ClassificationTrait.h"

#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

void CClassificationTrait::GetAsXML(CMarkupSTL& document) const {
  // With only six decimals a p-value of 1e-12 would be stored as zero.
  constexpr int kDecimals = 20;
  const internal::XmlWriter xml(document, kDecimals);
  xml.Element(s_XML_Traitdata, [&] {
    xml.Value(s_XML_Index, m_index);
    xml.Value(s_XML_PValueTTA, m_pValueTTA);
    xml.Value(s_XML_PValueWKW, m_pValueWKW);
    xml.Value(s_XML_Categorize, m_categorize);
    xml.Value(s_XML_DeltaAvgArith, m_deltaArithmetic);
    xml.Value(s_XML_DeltaAvgGeom, m_deltaGeometric);
    xml.List(s_XML_AvgData, s_XML_Data, m_average);
    xml.List(s_XML_StdData, s_XML_Data, m_stdDev);
  });
}

CQTXError::ERRORCODES CClassificationTrait::SetFromXML(CMarkupSTL& document) {
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const internal::XmlReader xml(document, error);
  // The chain stops at the first operand that is false. After an error the fields before it can
  // therefore hold new values, while the later ones keep their former values.
  xml.Require(xml.Optional(s_XML_Index, m_index) && xml.Optional(s_XML_PValueTTA, m_pValueTTA) &&
              xml.Optional(s_XML_PValueWKW, m_pValueWKW) &&
              xml.Optional(s_XML_Categorize, m_categorize) &&
              xml.Optional(s_XML_DeltaAvgArith, m_deltaArithmetic) &&
              xml.Optional(s_XML_DeltaAvgGeom, m_deltaGeometric) &&
              xml.OptionalList(s_XML_AvgData, s_XML_Data, m_average) && !m_average.empty() &&
              xml.OptionalList(s_XML_StdData, s_XML_Data, m_stdDev) && !m_stdDev.empty());
  return error;
}

}  // namespace ZELM::QTX
