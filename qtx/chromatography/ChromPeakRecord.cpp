/*
 * Compares, prints and stores a peak record by walking kValues, the table that ties each field to
 * its name, its XML tag and its flag. Printing shows every stored value, known or not, while XML
 * holds the known ones only. The two baseline types have no flag and are handled apart, after the
 * values.
 */
#include "qtx/chromatography/ChromPeakRecord.h"

#include <algorithm>
#include <ostream>
#include <string>

#include "qtx/chromatography/internal/ChromPeakValues.h"
#include "qtx/chromatography/internal/XmlNumbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

using namespace internal;
using namespace chrom_peak;

namespace {
constexpr const char* kBaselineTypeTag = "BASELINE_TYPE";
}

void Peak::Get_BaselineType(unsigned char* types) const {
  // The caller's array needs room for two characters; no terminating zero is written.
  if (types != nullptr) std::ranges::copy(m_cBaselineType, types);
}

void Peak::Invalidate() {
  ForEachField(kValues, [this](const auto& value) { value.Unset(*this); });
}

bool Peak::cmp_RetTimeDesc(const Peak& a, const Peak& b) { return kRetTime.IsGreater(a, b); }
bool Peak::cmp_RetTimeAsc(const Peak& a, const Peak& b) { return kRetTime.IsLess(a, b); }
bool Peak::cmp_IntensityDesc(const Peak& a, const Peak& b) { return kIntensity.IsGreater(a, b); }
bool Peak::cmp_IntensityAsc(const Peak& a, const Peak& b) { return kIntensity.IsLess(a, b); }
bool Peak::cmp_SNRatioDesc(const Peak& a, const Peak& b) { return kSNRatio.IsGreater(a, b); }
bool Peak::cmp_SNRatioAsc(const Peak& a, const Peak& b) { return kSNRatio.IsLess(a, b); }
bool Peak::cmp_AreaDesc(const Peak& a, const Peak& b) { return kArea.IsGreater(a, b); }
bool Peak::cmp_AreaAsc(const Peak& a, const Peak& b) { return kArea.IsLess(a, b); }

void Peak::GetNamesAsOstream(std::ostream& out) const {
  out << '#';
  // Walks the same table as GetAsOstream, which keeps the names above their columns.
  ForEachField(kValues, [&](const auto& value) { out << value.name << '\t'; });
  out << "BaselineType\t" << std::endl;
}

void Peak::GetAsOstream(std::ostream& out) const {
  // A named object, so that it lives until the whole line is written.
  const PlainNumbers plain(out);
  ForEachField(kValues, [&](const auto& value) { out << value.Get(*this) << '\t'; });
  out << m_cBaselineType[0] << m_cBaselineType[1] << std::endl;
}

tagChromPeakFinderResult::tagChromPeakFinderResult(CMarkupSTL& xml, CQTXError::ERRORCODES& error) {
  // After an earlier failure the record keeps its defaults, with no value known.
  if (error != CQTXError::QTX_OK) return;
  ForEachField(kValues, [&](const auto& value) {
    // The number takes its type from the field, so an index is read as an integer. Fields that
    // cannot be read stay unset.
    if (auto number = value.Get(*this); ReadXmlNumber(xml, value.tag, number))
      value.Set(*this, number);
  });
  if (xml.FindChildElem(kBaselineTypeTag)) {
    std::string types = xml.GetChildData();
    // Makes both characters exist before they are indexed: a shorter text is filled with zero
    // characters, a longer one cut. Without the element both sides stay at kTypeNotSet.
    types.resize(2);
    for (const int side : {0, 1}) Set_BaselineType(types[side], side);
  }
}

void Peak::GetAsXML(CMarkupSTL& xml) const {
  xml.AddChildElem(kChromPeakTag);
  xml.IntoElem();
  ForEachField(kValues, [&](const auto& value) {
    // Leaving out unknown values lets the reader find them missing and keep their flags off.
    if (value.IsSet(*this)) AddXmlNumber(xml, value.tag, value.Get(*this));
  });
  xml.AddChildElem(kBaselineTypeTag, std::string(m_cBaselineType, m_cBaselineType + 2).c_str());
  // Returns to the parent element, so that the caller can add the next peak beside this one.
  xml.OutOfElem();
}

}  // namespace ZELM::QTX
