/*
 * Turns a tree of results into XML and builds it again from that text. Each level writes its own
 * element and calls the level below, from the result through compounds and charge states to
 * isotopes, and the reading constructors go down the same way with one shared cursor and one error
 * code. The reader searches forwards from the cursor, so every constructor must ask for children
 * in the order in which its GetAsXML writes them.
 */
#include "qtx/chromatography/internal/ChromPeakValues.h"
#include "qtx/chromatography/internal/XmlNumbers.h"
#include "qtx/compounds/CompoundDetectionResult.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Documents already written carry these names, so values stored under a changed string could no
// longer be read.
constexpr const char* kRoot = "COMPOUND_DETECTION_RESULT";
constexpr const char* kCompound = "COMPOUND";
constexpr const char* kChargeState = "CHARGESTATE";
constexpr const char* kIsotopes = "ISOTOPES";
constexpr const char* kIsotope = "ISOTOPE";
constexpr const char* kAverageMass = "AVE_MASS";
constexpr const char* kStdDevMass = "STDDEV_MASS";
constexpr const char* kMonoIsotopicIndex = "IDX_MONOISOTOPIC_PEAK";
constexpr const char* kDistance = "DISTANCE_ISOTOPES";
constexpr const char* kCharge = "CHARGE";
constexpr const char* kHighestIndex = "HIGHEST_PEAK";
constexpr const char* kPolarity = "POLARITY";

}  // namespace

void CCompoundIsotope::GetAsXML(CMarkupSTL& xml) const {
  XmlWriter(xml).Element(kIsotope, [&] {
    AddXmlNumber(xml, kAverageMass, Get_AverageMass());
    AddXmlNumber(xml, kStdDevMass, Get_StdDevMass());
    m_chromPeak.GetAsXML(xml);
  });
}

CCompoundIsotope::CCompoundIsotope(CMarkupSTL& xml, CQTXError::ERRORCODES& error) {
  ReadXmlNumber(xml, kAverageMass, m_averageMass);
  ReadXmlNumber(xml, kStdDevMass, m_stdDevMass);
  const XmlReader reader(xml, error);
  reader.OptionalElement(kChromPeakTag,
                         [&] { m_chromPeak = tagChromPeakFinderResult(xml, error); });
  // The flag is not stored. A peak counts as present when at least one of its values was read, so
  // an empty peak element gives false.
  m_hasChromPeak =
      !AllFields(chrom_peak::kValues, [&](const auto& value) { return !value.IsSet(m_chromPeak); });
}

void CCompoundChargeState::GetAsXML(CMarkupSTL& xml) const {
  XmlWriter(xml).Element(kChargeState, [&] {
    XmlWriter(xml).Element(kIsotopes, [&] {
      for (const CCompoundIsotope& isotope : m_isotopes) isotope.GetAsXML(xml);
    });
    AddXmlNumber(xml, kMonoIsotopicIndex, m_monoIsotopicIndex);
    AddXmlNumber(xml, kDistance, Get_DistanceOfIsotopes());
    AddXmlNumber(xml, kCharge, m_charge);
    AddXmlNumber(xml, kHighestIndex, static_cast<unsigned int>(m_highestIndex));
    // Last, and only where it is needed: readers that don't know the element pass over it.
    if (m_polarity != 1) AddXmlNumber(xml, kPolarity, static_cast<unsigned int>(m_polarity));
  });
}

CCompoundChargeState::CCompoundChargeState(CMarkupSTL& xml, CQTXError::ERRORCODES& error) {
  const XmlReader reader(xml, error);
  reader.OptionalElement(kIsotopes, [&] {
    reader.ForEach(kIsotope, [&] { m_isotopes.push_back(CCompoundIsotope(xml, error)); });
  });
  ReadXmlNumber(xml, kMonoIsotopicIndex, m_monoIsotopicIndex);
  ReadXmlNumber(xml, kDistance, m_distanceOfIsotopes);
  ReadXmlNumber(xml, kCharge, m_charge);
  // index has no value until the read succeeds, so it is used only inside the branch.
  if (unsigned int index; ReadXmlNumber(xml, kHighestIndex, index)) {
    m_highestIndex = static_cast<int>(index);
  }
  // A polarity of -1 is written as 4294967295, and the cast turns it back into -1. Without the
  // element the member keeps its default, which has to be 1, because 1 is never written.
  if (unsigned int sign; ReadXmlNumber(xml, kPolarity, sign)) m_polarity = static_cast<int>(sign);
}

void CCompound::GetAsXML(CMarkupSTL& xml) const {
  XmlWriter(xml).Element(kCompound, [&] {
    for (const CCompoundChargeState& state : m_states) state.GetAsXML(xml);
    m_merged.mostIntense.GetAsXML(xml);
  });
}

CCompound::CCompound(CMarkupSTL& xml, CQTXError::ERRORCODES& error) {
  const XmlReader reader(xml, error);
  reader.ForEach(kChargeState, [&] { m_states.push_back(CCompoundChargeState(xml, error)); });
  // Of m_merged only this peak is stored, and it follows the charge states as in GetAsXML.
  reader.OptionalElement(kChromPeakTag,
                         [&] { m_merged.mostIntense = tagChromPeakFinderResult(xml, error); });
}

void CCompoundDetectionResult::GetAsXML(std::string& document) const {
  CMarkupSTL xml;
  xml.AddElem(kRoot);
  for (const CCompound& compound : m_compounds) compound.GetAsXML(xml);
  document = xml.GetDoc();
}

CCompoundDetectionResult::CCompoundDetectionResult(const std::string& document,
                                                   CQTXError::ERRORCODES& error) {
  // A code left by an earlier step stops the reading: the result stays empty and the code
  // unchanged.
  if (error != CQTXError::QTX_OK) return;
  CMarkupSTL xml(document.c_str());
  // With another root the result is empty too, and no error is set here.
  if (!xml.FindElem(kRoot)) return;
  XmlReader(xml, error).ForEach(kCompound, [&] { m_compounds.push_back(CCompound(xml, error)); });
}

}  // namespace ZELM::QTX
