/*
 * Writes the pattern list as text, once as XML for programs and once as a table for people. Both
 * writers go through the records in their present order and leave out what a record does not have,
 * by the flags beside its fields. For the table, the layout number is first turned into three
 * switches, which the head and the rows share so that their columns match. Widths and separators
 * in the head and in the rows depend on each other and have to be changed together.
 */
#include <iomanip>
#include <ostream>
#include <string>

#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/MarkupSTL.h"
#include "qtx/kirn/KirnResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kPatternFitMethod = 4;
constexpr std::size_t kRowsBetweenRules = 5;

// A charge whose trust was never set counts as not trusted.
bool IsChargeTrusted(const tagKirnFinderResult& peak) {
  return peak.m_bTrustCharge && peak.TrustCharge;
}

// Escapes quotation marks as well, since a bare one would end the attribute early.
std::string Quoted(const std::string& text) { return '"' + EscapeMarkup(text.c_str(), true) + '"'; }

// The values are worked out before the flag is looked at, so each expression here must be harmless
// for an unset field. Integers go in as text, which keeps number flags of the stream away from
// them.
void WritePeakAsXML(std::ostream& out, const tagKirnFinderResult& peak) {
  using Tags = CPeakFinderResult;
  const auto write = [&](const char* tag, bool isKnown, auto value) {
    if (isKnown) out << '<' << tag << '>' << value << "</" << tag << ">\n";
  };
  out.precision(12);
  out << '<' << Tags::s_XML_Peak << ">\n";
  write("meth", true, std::to_string(kPatternFitMethod));
  write("type", true, "0");
  write(Tags::s_XML_Mass, peak.m_bMass, peak.m_dMass);
  write("ind", peak.m_bIndexIso, std::to_string(peak.IndexIso));
  write("lind", peak.m_bStartIndexPattern, peak.StartIndexPattern);
  write("rind", peak.m_bEndIndexPattern, peak.EndIndexPattern);
  write(Tags::s_XML_Intensity, peak.m_bIntensity, peak.m_dIntensity);
  write(Tags::s_XML_Area, peak.m_bArea, peak.m_dArea);
  write("charge", peak.m_bCharge && IsChargeTrusted(peak), std::to_string(peak.Charge));
  // The width is stored as a resolution: mass 500.25 and width 0.125 give 4002. A reader gets the
  // width back by dividing the mass by it.
  write(Tags::s_XML_Resolution, peak.m_bWidth && peak.m_bMass, peak.m_dMass / peak.m_dWidth);
  write("chisq", peak.m_bChi2, peak.Chi2);
  write("s2n", peak.m_bSNRatio, peak.m_dSNRatio);
  write("ave_adev", peak.m_bAveAbsDev, peak.AveAbsDev);
  write("goodn", peak.m_bGoodness, peak.m_dGoodness);
  out << "</" << Tags::s_XML_Peak << ">\n";
}

struct TableLayout {
  explicit TableLayout(unsigned int layout)
      : isFramed(layout != CKirnResult::TABLE_BARE),
        hasFuzzyCharge(layout == CKirnResult::TABLE_WITH_FUZZY_CHARGE),
        hasShift(isFramed && !hasFuzzyCharge && layout != CKirnResult::TABLE_FRAMED) {}

  std::string Head() const {
    return std::string("|    m/z    | massMIso  |   Intensity   |       Area    |   z   |") +
           (hasFuzzyCharge ? " zFuzzy |" : "") + "  Goodness  |  Width  |" +
           (hasShift ? " mzShift |" : "");
  }

  // The order of these members matters: they are initialized in this order, and hasShift is
  // computed from the other two.
  bool isFramed, hasFuzzyCharge, hasShift;
};

// A missing value drops its whole cell with the separator, and later cells move to the left. A
// complete row is 88 characters wide in the plain frame, like the head; the fuzzy charge adds 9
// and the shift 10 to both.
void WriteRow(std::ostream& out, const tagKirnFinderResult& peak, const TableLayout& layout) {
  const char* const between = layout.isFramed ? " | " : " ";
  const char* const atEnd = layout.isFramed ? " |" : " ";
  const auto cell = [&](bool isKnown, int width, auto value, const char* after) {
    if (isKnown) out << std::setw(width) << value << after;
  };
  const auto chargeCell = [&](bool isKnown, int charge, bool isTrusted, const char* after) {
    // The mark and a charge of one digit fill the 5 characters exactly, as in "(*) 1"; a charge of
    // two digits makes the row wider.
    const bool isMarked = layout.isFramed && !isTrusted;
    cell(isKnown, 5, (isMarked ? "(*) " : "") + std::to_string(charge), after);
  };

  if (layout.isFramed && peak.m_bMass) out << "| ";
  cell(peak.m_bMass, 9, peak.m_dMass, between);
  // This is the bare product, without regard to the charge carrier: 501 with charge 2 gives 1002.
  cell(peak.m_bMass && peak.m_bCharge, 9, peak.Charge * peak.m_dMass, between);
  cell(peak.m_bIntensity, 13, peak.m_dIntensity, between);
  cell(peak.m_bArea, 13, peak.m_dArea, between);
  chargeCell(peak.m_bCharge, peak.Charge, IsChargeTrusted(peak), between);
  chargeCell(layout.hasFuzzyCharge && peak.m_bChargeFuzzy, peak.ChargeFuzzy,
             peak.m_bTrustChargeFuzzy && peak.TrustChargeFuzzy, "  | ");
  cell(peak.m_bGoodness, 10, peak.m_dGoodness, between);
  cell(peak.m_bWidth, 7, peak.m_dWidth, layout.hasShift ? between : atEnd);
  cell(layout.hasShift && peak.m_bMzShift, 7, peak.MzShift, atEnd);
  out << '\n';
}

}  // namespace

void CKirnResult::GetAsXML(std::ostream& out, bool withDeclaration) const {
  GetAsXML(out, "1.0", "", "QTX", "1_5_60_0", withDeclaration);
}

void CKirnResult::GetAsXML(std::ostream& out, const std::string& xmlVersion,
                           const std::string& date, const std::string& creator,
                           const std::string& version, bool withDeclaration) const {
  const PlainNumbers plain(out);
  if (withDeclaration) out << "<?xml version=" << Quoted(xmlVersion) << "?>\n";
  out << '<' << s_XML_Root << " date=" << Quoted(date) << "  creator=" << Quoted(creator)
      << "  version=" << Quoted(version) << ">\n";
  for (const tagKirnFinderResult& peak : m_vPeaks) WritePeakAsXML(out, peak);
  out << "</" << s_XML_Root << ">\n" << std::flush;
}

void CKirnResult::GetAsAscii(std::ostream& out, unsigned int layout) const {
  const PlainNumbers plain(out);
  out << std::fixed << std::right << std::setprecision(4);
  const TableLayout table(layout);
  const std::string head = table.Head();
  const std::string frame = std::string(head.size(), '-') + '\n';

  if (table.isFramed) out << frame << head << '\n';
  for (std::size_t i = 0; i < m_vPeaks.size(); ++i) {
    // A rule stands before rows 0, 5, 10 and so on, so the first one also closes the head. Six
    // rows give 11 lines: two frames, the head, two rules and the rows.
    if (table.isFramed && i % kRowsBetweenRules == 0) {
      out << '|' << std::string(head.size() - 2, '-') << "|\n";
    }
    WriteRow(out, m_vPeaks[i], table);
  }
  if (table.isFramed) out << frame;
  out.flush();
}

}  // namespace ZELM::QTX
