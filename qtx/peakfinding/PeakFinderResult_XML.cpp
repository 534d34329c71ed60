/*
 * Writes a peak list as XML text and appends the peaks of such a text to a list. Writing goes
 * straight to the stream, tag by tag, and leaves out values whose flag is unset. Reading first
 * joins the lines, then walks through a CMarkupSTL document forward only, so the order in which
 * tags are written and the order in which they are looked up must stay in step.
 */
#include <boost/io/ios_state.hpp>
#include <istream>
#include <locale>
#include <optional>
#include <ostream>
#include <string>

#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/xml/MarkupSTL.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The lines joined to one text, so that broken numbers are whole again. In a tag, a blank takes the
// place of the line break.
std::string JoinLines(std::istream& in) {
  std::string text;
  bool isInTag = false;
  for (std::string line; std::getline(in, line);) {
    if (line.ends_with('\r')) line.pop_back();
    text += line;
    const std::size_t lastBracket = line.find_last_of("<>");
    // A line without brackets keeps the state of the one before. "<pklist" and "creator=" on two
    // lines get a blank between them, while "<mass>10" and "0.5" become "<mass>100.5".
    if (lastBracket != line.npos) isInTag = line[lastBracket] == '<';
    if (isInTag) text += ' ';
  }
  return text;
}

}  // namespace

void CPeakFinderResult::GetAsXML(std::ostream& out, bool withWidthAndSNRatio, unsigned int method,
                                 std::string creator) const {
  // A German locale, for one, would write a decimal comma. The saver gives the stream its own
  // locale back on return.
  const boost::io::ios_locale_saver locale(out, std::locale::classic());
  const auto write = [&](const char* tag, const auto& content) {
    out << '<' << tag << '>' << content << "</" << tag << ">\n";
  };
  const auto writeNumber = [&](const char* tag, bool isKnown, double number) {
    if (isKnown) write(tag, number);
  };

  out << "<?xml version=\"1.0\"?>\n";
  out << '<' << s_XML_Root << " creator=\"" << EscapeMarkup(creator.c_str(), true) << "\">\n";
  for (const tagPeakFinderResult& peak : m_peaks) {
    out.precision(12);
    out << '<' << s_XML_Peak << ">\n";
    write("meth", std::to_string(method));
    write("type", "0");
    writeNumber(s_XML_Mass, peak.m_bMass, peak.m_dMass);
    writeNumber("ind", peak.m_bDoubleIndex, peak.m_dDoubleIndex);
    writeNumber("lind", peak.m_bStartIdx, peak.m_dStartIdx);
    writeNumber("rind", peak.m_bEndIdx, peak.m_dEndIdx);
    writeNumber("ly", peak.m_bStartIntensity, peak.m_dStartIntensity);
    writeNumber("ry", peak.m_bEndIntensity, peak.m_dEndIntensity);
    writeNumber(s_XML_Intensity, peak.m_bIntensity, peak.m_dIntensity);
    writeNumber(s_XML_Area, peak.m_bArea, peak.m_dArea);
    // The quotient is computed even when the width is unknown and thus 0; the flags keep the
    // resulting infinity or NaN out of the text.
    writeNumber(s_XML_Resolution, peak.m_bWidth && peak.m_bMass, peak.m_dMass / peak.m_dWidth);
    writeNumber(s_XML_Width, withWidthAndSNRatio && peak.m_bWidth, peak.m_dWidth);
    writeNumber("sn", withWidthAndSNRatio && peak.m_bSNRatio, peak.m_dSNRatio);
    writeNumber("goodn", peak.m_bGoodness, peak.m_dGoodness);
    out << "</" << s_XML_Peak << ">\n";
  }
  out << "</" << s_XML_Root << ">\n" << std::flush;
}

CQTXError::ERRORCODES CPeakFinderResult::GetPeaksFromXML(std::istream& in) {
  CMarkupSTL document;
  if (!document.SetDoc(JoinLines(in).c_str())) return CQTXError::XML_CONVERSION_FAILED;
  if (!document.FindElem(s_XML_Root)) return CQTXError::XML_ELEMENT_MISSING;

  while (document.FindChildElem(s_XML_Peak)) {
    document.IntoElem();
    // Looks behind the element found last, so that the elements are found in their order only.
    const auto read = [&](const char* tag) -> std::optional<double> {
      // A failed search leaves the position alone, so a missing tag doesn't hide those behind it.
      if (!document.FindChildElem(tag)) return std::nullopt;
      return ParseLeadingDouble(document.GetChildData());
    };
    const std::optional<double> mass = read(s_XML_Mass);
    if (!mass) return CQTXError::XML_ELEMENT_MISSING;
    tagPeakFinderResult peak;
    peak.Set_Mass(*mass);
    if (const auto intensity = read(s_XML_Intensity)) peak.Set_Intensity(*intensity);
    if (const auto area = read(s_XML_Area)) peak.Set_Area(*area);
    // GetAsXML writes the resolution before the width. Without a width, the search still stands
    // before the resolution and can find it: mass 1500.25 and resolution 30005 give the width
    // 0.05.
    if (const auto width = read(s_XML_Width)) {
      peak.Set_Width(*width);
    } else if (const auto resolution = read(s_XML_Resolution)) {
      peak.Set_Width(*mass / *resolution);
    }
    push_back_PeakItem(peak);
    // Back at the level of the peaks, the next search goes on behind this one.
    document.OutOfElem();
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
