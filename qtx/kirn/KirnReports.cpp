/*
 * Writes finder results as text in three forms: an HTML page with settings and a table of peaks, a
 * Mascot query, and a list of ICAT ratios. Each public function passes WriteDump a callback that
 * fills the stream, and returns what WriteDump returns. The table is driven by a list of columns,
 * while the form of a query follows from the kind of spectrum and, for the remaining kinds, from
 * queryForm. Text from the caller is escaped for HTML or put on one line before it is written.
 */
#include "qtx/kirn/KirnReports.h"

#include <algorithm>
#include <optional>

#include "qtx/datainput/DataInput.h"
#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Peak = tagKirnFinderResult;
using Peaks = std::vector<Peak>;

// Building a std::string from a null pointer is undefined, so null becomes the empty string.
std::string TextOf(const char* text) { return text != nullptr ? text : ""; }

std::string ForHTML(std::string text) {
  // The ampersand has to come first. Replaced later, it would also hit the entities just made and
  // turn &lt; into &amp;lt;.
  for (const auto& [symbol, entity] :
       {std::pair("&", "&amp;"), {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}}) {
    ReplaceSymbolsInString(symbol, entity, text);
  }
  return text;
}

// A line break inside a value would start a new line of the query, which could be read as another
// entry. Each break character becomes one space, so a carriage return with a line feed gives two.
std::string OnOneLine(std::string text) {
  std::ranges::replace_if(
      text, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  return text;
}

// Each pair of value and flag makes a separate plain function, which is what lets the column list
// hold simple function pointers. Integers such as the charge are widened to double.
template <auto Value, auto IsSet>
std::optional<double> Field(const Peak& peak) {
  return peak.*IsSet ? std::optional<double>(peak.*Value) : std::nullopt;
}

// Also yields nothing when the list is shorter than the index asks for, so peaks with fewer stages
// are no special case.
template <std::size_t Index>
std::optional<double> OtherGoodness(const Peak& peak) {
  return peak.m_bGoodnessAlt && Index < peak.GoodnessAlt.size()
             ? std::optional(peak.GoodnessAlt[Index])
             : std::nullopt;
}

struct ReportColumn {
  const char* heading;
  std::optional<double> (*valueOf)(const Peak&);
  int decimals = 4;
};

// The order here is the order in the page. Headings are written as they stand, so they may hold
// entities and tags but must already be valid HTML. The charge asks for 0 decimals because it
// arrives as a double.
constexpr ReportColumn kColumns[] = {
    {"mMIso", Field<&Peak::MassMIso, &Peak::m_bMassMIso>},
    {"IMIso", Field<&Peak::m_dIntensity, &Peak::m_bIntensity>},
    {"Area", Field<&Peak::AreaPattern, &Peak::m_bAreaPattern>},
    {"z", Field<&Peak::Charge, &Peak::m_bCharge>, 0},
    {"Goodness", Field<&Peak::m_dGoodness, &Peak::m_bGoodness>},
    {"FWHM", Field<&Peak::m_dWidth, &Peak::m_bWidth>},
    {"SNRatio", Field<&Peak::m_dSNRatio, &Peak::m_bSNRatio>},
    {"ACSN", Field<&Peak::ACSNRatio, &Peak::m_bACSNRatio>},
    {"&sigma;<sub>G</sub>", Field<&Peak::SigmaGaussian, &Peak::m_bSigmaGaussian>},
    {"&sigma;<sub>EMG</sub>", Field<&Peak::SigmaEMG, &Peak::m_bSigmaEMG>},
    {"&tau;<sub>EMG</sub>", Field<&Peak::TauEMG, &Peak::m_bTauEMG>},
    {"&chi;<sup>2</sup>", Field<&Peak::Chi2r, &Peak::m_bChi2r>},
    {"Goodness 1", OtherGoodness<0>},
    {"Goodness 2", OtherGoodness<1>},
    {"Goodness 3", OtherGoodness<2>},
    {"Goodness 4", OtherGoodness<3>},
    {"Goodness 5", OtherGoodness<4>},
    {"Goodness 6", OtherGoodness<5>},
    {"&sigma;<sub>mG</sub>", Field<&Peak::VarMassMIsoGaussian, &Peak::m_bVarMassMIsoGaussian>},
    {"&sigma;<sub>mEMG</sub>", Field<&Peak::VarMassMIsoEMG, &Peak::m_bVarMassMIsoEMG>},
    {"&sigma;<sub>&sigma;G</sub>", Field<&Peak::VarSigmaGaussian, &Peak::m_bVarSigmaGaussian>},
    {"&sigma;<sub>&sigma;EMG</sub>", Field<&Peak::VarSigmaEMG, &Peak::m_bVarSigmaEMG>},
    {"&sigma;<sub>&tau;EMG</sub>", Field<&Peak::VarTauEMG, &Peak::m_bVarTauEMG>},
};

void WriteSettings(std::ostream& page, const CKirnParameter& settings) {
  const auto item = [&](const char* label, const auto& value) {
    page << "<li> " << label << value << "</li>\n";
  };
  page.precision(kFewDigits);
  page << "<h3>Parameter Settings:</h3>\n<ul>\n";
  // A setting appears only if its getter reports a value. This also keeps the shared variable
  // further down from showing what an earlier getter left in it.
  if (int charge; settings.Get_ChargeLimit(charge)) item("ChargeLimit:", charge);
  std::vector<std::string> blocks;
  settings.Get_BuildingBlockStrings(blocks);
  if (blocks.size() > 0) item("BuildingBlockString1: ", ForHTML(blocks[0]));
  if (blocks.size() > 1) item("BuildingBlockString2: ", ForHTML(blocks[1]));
  double value = 0.0;
  if (settings.Get_RelativeThresholdBasePeak(value)) item("RelativeThresholdBasePeak:", value);
  if (settings.Get_MinimumIntensity(value)) item("MinimumIntensity:", value);
  if (settings.Get_MaximumIntensity(value)) item("MaximumIntensity:", value);
  if (settings.Get_ThreshSN(value)) item("ThreshSN:", value);
  if (settings.Get_GoodnessThreshold(value)) item("GoodnessThreshold:", value);
  if (unsigned int count; settings.Get_MaxNumberOfPeaks(count)) item("MaxNumberOfPeaks:", count);
  page << "</ul>\n";
}

// Needs at least one peak, because the first one decides which columns appear. Headings and rows
// ask the same peak, which keeps them aligned.
void WriteTable(std::ostream& page, const Peaks& peaks) {
  page << "<table border style=\"font-size:smaller\">\n<tr>\n<th>i</th>\n";
  for (const ReportColumn& column : kColumns) {
    if (column.valueOf(peaks.front())) page << "<th>" << column.heading << "</th>\n";
  }
  // From here on precision means digits after the point: with 4 decimals 500.25 is written as
  // 500.2500, and with 0 a charge of 2 as 2.
  page << "</tr>\n" << std::fixed;
  for (std::size_t number = 1; const Peak& peak : peaks) {
    page << "<tr>\n<td>" << number++ << "</td>\n";
    for (const ReportColumn& column : kColumns) {
      if (!column.valueOf(peaks.front())) continue;
      page.precision(column.decimals);
      page << "<td>";
      // A peak without the value still gets its cell, left empty, or the following values would
      // move under the wrong headings.
      if (const auto value = column.valueOf(peak)) page << *value;
      page << "</td>\n";
    }
    page << "</tr>\n";
  }
  page << "</table>\n";
}

// The forms of a query, from the line after its comment on.
struct MascotQuery {
  static constexpr int kDigitsOfMonoisotopic = 8;

  // The stream and the peaks are only referred to, so a query must not outlive the callback that
  // makes it. User and email are written unchanged and must already be on one line.
  std::ostream& file;
  const Peaks& peaks;
  double precursorMass;
  std::string user, email;

  void WriteUser() const {
    file << "MASS=Monoisotopic\nUSERNAME=" << user << "\nUSEREMAIL=" << email << '\n';
  }
  void BeginIons() const { file << "BEGIN IONS\nTITLE=Peak 1\nPEPMASS=" << precursorMass << '\n'; }

  void WriteFragments() const {
    WriteUser();
    file << "CHARGE=1+\n";
    BeginIons();
    for (const Peak& peak : peaks) {
      // Keeps to the charge announced above. A peak of unknown charge holds 0 and is left out too.
      if (peak.Charge == 1) WriteLine(file, peak.m_dMass, peak.AreaPattern);
    }
    file << "END IONS\n";
  }

  void WriteIonTrap(bool isNegative) const {
    WriteUser();
    file << "CHARGE=2+ and 3+\n";
    BeginIons();
    file << "CHARGE=1+\n";
    for (const Peak& peak : peaks) {
      file << peak.m_dMass << ' ' << peak.m_dIntensity;
      // Both are needed: the flag says that there is a verdict, the value that it is favourable. A
      // trusted charge of 2 ends the line with +2, or with -2 for negative ions; other peaks get
      // no charge.
      if (peak.m_bTrustCharge && peak.TrustCharge)
        file << (isNegative ? " -" : " +") << peak.Charge;
      file << '\n';
    }
    file << "END IONS\n";
  }

  void WriteMonoisotopic(bool isIonBlock) const {
    file << "PFA=1\n# MODS\n";
    WriteUser();
    if (isIonBlock) BeginIons();
    if (!isIonBlock) file << "CHARGE=1+\n";
    // Set after BeginIons, so the precursor mass keeps the caller's precision. Nothing here asks
    // for fixed notation, so the 8 digits are significant ones: 1234.56789 becomes 1234.5679.
    file.precision(kDigitsOfMonoisotopic);
    for (const Peak& peak : peaks) {
      if (peak.Charge != 1) continue;
      file << peak.MassMIso;
      if (isIonBlock) file << "  " << peak.IntensityMIso;
      file << '\n';
    }
    if (isIonBlock) file << "END IONS\n";
  }
};

}  // namespace

int dump_KirnReportHTML(const char* fileName, const char* title, const CKirnResult& peaks,
                        const CKirnParameter& settings) {
  return WriteDump(fileName, [&](std::ostream& page) {
    const std::string heading = "KirnReport for " + ForHTML(TextOf(title));
    page << "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.01 Transitional//EN\">\n<html>\n<head>\n"
         << "<title>" << heading << "</title>\n</head>\n<body>\n<h1>" << heading << "</h1>\n";
    WriteSettings(page, settings);
    // WriteTable reads the first peak and must not be called without one.
    if (peaks.GetResultRef().empty()) {
      page << "No results obtained for your parameter\n";
    } else {
      WriteTable(page, peaks.GetResultRef());
    }
    page << "</body>\n</html>\n";
  });
}

int dump_KirnForMascot(const char* fileName, const char* comment, const CKirnResult& peaks,
                       const CKirnParameter& settings, double precursorMass, double, double,
                       std::string userName, std::string userEmail, std::string enzyme,
                       int queryForm) {
  return WriteDump(fileName, [&](std::ostream& file) {
    if (peaks.GetResultRef().empty()) return;
    // Gives the kind a defined value beforehand, as the result of the getter is not checked.
    auto kind = CKirnParameter::SPECTRUM_TOF;
    settings.Get_KindOfSpectrum(kind);
    const MascotQuery query{file, peaks.GetResultRef(), precursorMass, OnOneLine(userName),
                            OnOneLine(userEmail)};
    file.precision(kFewDigits);
    file << "COM=" << OnOneLine(TextOf(comment)) << '\n';
    if (kind == CKirnParameter::SPECTRUM_LINEAR || kind == CKirnParameter::SPECTRUM_FRAGMENTS) {
      query.WriteFragments();
    } else if (kind == CKirnParameter::SPECTRUM_ION_TRAP) {
      double carrier = 0.0;
      // A carrier mass below zero marks negative ions. If the mass is not known, the charges are
      // written as positive.
      query.WriteIonTrap(settings.Get_ChargeCarrierMass(carrier) && carrier < 0.0);
    } else {
      if (queryForm != kMascotIonBlock) file << "CLE=" << OnOneLine(enzyme) << '\n';
      query.WriteMonoisotopic(queryForm == kMascotIonBlock);
    }
  });
}

int dump_KirnICAT(const char* fileName, CKirnResult& peaks) {
  return WriteDump(fileName, [&](std::ostream& file) {
    constexpr std::size_t kForms = 3;
    // Reorders the caller's own result, which stays sorted by mass after the call.
    peaks.Sort(CPeakOrder::SORT_MASS_ASC);
    file.precision(kFewDigits);
    file << "# Mass, I(2*O-16), I(1*O-18), I(2*O-18), (I(1*O-18)+I(2*O-18))/I(2*O-16), "
            "A(2*O-16), A(1*O-18), A(2*O-18), (A(1*O-18)+A(2*O-18))/A(2*O-16)\n";
    for (const Peak& peak : peaks.GetResultRef()) {
      const std::vector<double>&i = peak.IntensitiesICATPatterns, &a = peak.AreasICATPatterns;
      // The columns need this pattern and exactly two partners. Peaks with other counts, or with
      // only one of the lists known, are skipped, so the indices below stay in range.
      if (peak.m_bIntensitiesICATPatterns && peak.m_bAreasICATPatterns && i.size() == kForms &&
          a.size() == kForms) {
        // Both partners are added and set against the first form: intensities of 100, 30 and 20
        // give (30 + 20) / 100 = 0.5.
        WriteLine(file, peak.m_dMass, i[0], i[1], i[2], (i[1] + i[2]) / i[0], a[0], a[1], a[2],
                  (a[1] + a[2]) / a[0]);
      }
    }
  });
}

}  // namespace ZELM::QTX
