/*
 * Writes two gnuplot scripts, the data files they name and a table of the results. Useful records
 * with a pattern each get a page that shows profile, peaks and model together, and their patterns
 * are gathered into one combined pattern. This is written after the last page, although the pages
 * already name it, so the scripts can be run only when everything is done. The second script also
 * gets an overview of the whole profile. A write that is seen to fail ends the plotting.
 */
#include <algorithm>
#include <cmath>
#include <fstream>
#include <string>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/datainput/PlotDumps.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Records = std::vector<const CInternalResults*>;

std::string Fixed(double value) { return FormatFixed(value, 6); }
std::string Quoted(const std::string& name) { return '"' + name + '"'; }
// The pattern must not be empty, which RecordsToPlot sees to. The result is never below zero.
double HeightOf(const CInternalResults& record) {
  return std::max(std::ranges::max(record.m_PatternAttributes.Get_Intensities()), 0.0);
}

// The useful ones that have a pattern.
Records RecordsToPlot(const std::vector<CInternalResults>& results,
                      const std::vector<unsigned int>& order) {
  // The pointers lead into the caller's results, which must stay unchanged while the records are
  // in use.
  Records records;
  for (std::size_t k = 0; k < results.size(); ++k) {
    // The order is used only if it has one entry for each result; otherwise the results come as
    // they are stored. An index out of range is passed over.
    const std::size_t i = order.size() == results.size() ? order[k] : k;
    if (i >= results.size() || !results[i].m_bUseful) continue;
    const CIsotopePatternAttributes& pattern = results[i].m_PatternAttributes;
    // AddPage takes the first and the last mass, and HeightOf a maximum, so an empty pattern must
    // not get that far.
    if (!pattern.Get_Masses().empty() &&
        pattern.Get_Masses().size() == pattern.Get_Intensities().size())
      records.push_back(&results[i]);
  }
  return records;
}

struct Points {
  // Those from low to high.
  Points(std::span<const double> allX, std::span<const double> allY, double low, double high) {
    // Stops at the shorter of the two columns, so x and y always have the same length.
    for (std::size_t i = 0; i < std::min(allX.size(), allY.size()); ++i) {
      if (low <= allX[i] && allX[i] <= high) Add(allX[i], allY[i]);
    }
  }
  Points() = default;

  void Add(double atX, double atY) {
    x.push_back(atX);
    y.push_back(atY);
  }
  bool WriteSticks(const std::string& file) const {
    // With no points an empty file is still made, because the script names it anyway. The last
    // index below would wrap round.
    if (x.empty()) return OpenForWriting(file.c_str()).is_open();
    return dump_xylines(file.c_str(), x, y, 0, static_cast<unsigned int>(x.size() - 1)) ==
           CQTXError::QTX_OK;
  }

  std::vector<double> x, y;
};

// Every member tells whether its files were written.
struct Plot {
  bool Start() {
    // The head ends in an open "set output", which each script completes with its own name.
    const char* const head =
        "set mxtics 10\nset grid\nset tics out\nset term postscript color solid\nset output ";
    titled << head << Quoted("results.ps") << '\n';
    scaled << head << Quoted("results2.ps") << '\n';
    // Also false if a file could not be opened, as the streams are opened along with the plot.
    return titled && scaled;
  }

  bool AddPage(const CInternalResults& record, int number) {
    // Infinite limits let the whole pattern through.
    const Points pattern(record.m_PatternAttributes.Get_Masses(),
                         record.m_PatternAttributes.Get_Intensities(), -HUGE_VAL, HUGE_VAL);
    const double low = record.m_PatternAttributes.Get_Masses().front() - 0.5,
                 high = record.m_PatternAttributes.Get_Masses().back() + 0.5;
    const std::string range = Fixed(low) + '_' + Fixed(high) + ".dat";
    // The running number keeps the files of two records apart even if all their other values
    // agree.
    const std::string patternFile =
        "pattern_" + std::to_string(record.m_nCharge) + '_' + Fixed(record.m_dMZ) + '_' +
        Fixed(record.m_dSNRatio) + '_' + std::to_string(number) + '+' +
        std::to_string(record.m_nChargeAlgorithm) + '_' + Fixed(record.m_dRL) + ".dat";
    std::string files;
    if (!x.empty() && calibrator != nullptr) {
      // The margin of 0.5 may reach beyond the profile, so the index is held within it.
      const auto pointAt = [&](double mass) {
        return std::clamp(calibrator->MassToIndex(mass), 0, static_cast<int>(x.size()) - 1);
      };
      if (dump_xyidata(("spectrum_" + range).c_str(), x.data(), y.data(),
                       static_cast<unsigned int>(x.size()), pointAt(low),
                       pointAt(high)) != CQTXError::QTX_OK)
        return false;
      files = Quoted("spectrum_" + range) + " w l, ";
    }
    // The data come before the commands: if one write fails, the scripts get no line for this
    // page. All pages share patternComb.dat, so its last argument is false on the first page only.
    if (!Points(peakMZ, peakIntensity, low, high).WriteSticks("peaks_" + range) ||
        !pattern.WriteSticks(patternFile) ||
        dump_combForGnuPlot("patternComb.dat", pattern.x, pattern.y, number > 1) !=
            CQTXError::QTX_OK ||
        dump_combForGnuPlot(patternFile.c_str(), pattern.x, pattern.y, true) != CQTXError::QTX_OK) {
      return false;
    }
    for (std::size_t k = 0; k < pattern.x.size(); ++k) combined.Add(pattern.x[k], pattern.y[k]);

    // The minus sign draws the measured peaks downwards, as a mirror image below the model.
    files += Quoted("peaks_" + range) + " u 1:(-$2) w l, " + Quoted("combinedPattern.dat") +
             " w l 4, " + Quoted("patternComb.dat") + " w l 5, " + Quoted(patternFile) + " w l 3\n";
    titled << "set title \"rms " << record.m_dRMSChargeChain << "rel mzStdDev "
           << record.m_dMZStdDev / record.m_dWidth << " fraction " << record.m_dFractionSmallerPeaks
           << "\"\nplot [" << low << ':' << high << "] " << files;
    // The range is the same up and down, to make room for the mirrored peaks: a pattern of height
    // 200 is shown from -300 to 300.
    scaled << "plot [" << low << ':' << high << "][" << -1.5 * HeightOf(record) << ':'
           << 1.5 * HeightOf(record) << "] " << files;
    return true;
  }

  // The whole profile, a page for every ten m/z that have data.
  void AddOverview() {
    constexpr double kPage = 10.0;
    // Each round begins at the first point not yet shown, so stretches without data cost no page.
    // If x starts at 400 and has points up to 409 and then at 433, the pages are 400 to 410 and
    // 430 to 440, with the numbers 1 and 4.
    for (std::size_t begin = 0, end = 0; begin < x.size(); begin = end) {
      const double page = std::floor((x[begin] - x.front()) / kPage);
      const double low = x.front() + page * kPage;
      // Starting one past begin makes every round advance, even if rounding puts x[begin] at the
      // border of its page.
      for (end = begin + 1; end < x.size() && x[end] < low + kPage;) ++end;
      const int number = SaturatingCast<int>(page + 1.0);
      if (dump_xyndata("spectrumForDump", number, {x.begin() + begin, x.begin() + end},
                       {y.begin() + begin, y.begin() + end}) != CQTXError::QTX_OK)
        return;
      // The name must be the one under which dump_xyndata has stored this page.
      scaled << "plot [" << low << ':' << low + kPage << "] "
             << Quoted("spectrumForDump_" + std::to_string(number) + ".dat") << " w l, "
             << Quoted("combinedPattern.dat") << " w l\n";
    }
  }

  // Views of the caller's data, which are not copied. PlotResults fills these members by position,
  // so their order must not change.
  std::span<const double> x, y, peakMZ, peakIntensity;
  // May be null; the pages then leave out the profile.
  const CCalibrator* calibrator;
  std::ofstream titled = OpenForWriting("result.gnu"), scaled = OpenForWriting("result2.gnu");
  Points combined = {};
};

void WriteTable(const Records& records) {
  const ChargeCarrier proton;
  std::ofstream table = OpenForWriting("peaks.dat");
  table.precision(10);
  table << "mz        charge  intensity  S/N     mMH+     mM      RL\n";
  for (const CInternalResults* record : records) {
    // The mass without charge, from which the singly protonated one follows by adding one proton.
    // For m/z 500 and charge 2 these are about 997.985 and 998.993.
    const double mass = proton.NeutralMass(record->m_dMZ, record->m_nCharge);
    table << record->m_dMZ << ' ' << record->m_nCharge << ' ' << HeightOf(*record) << ' '
          << record->m_dSNRatio << ' ' << mass + proton.mass << ' ' << mass << ' ' << record->m_dRL
          << '\n';
  }
}

}  // namespace

void CDeisotoping<double, double>::PlotResults(const std::vector<CInternalResults>& results,
                                               const std::vector<unsigned int>& order,
                                               const double* pX, const double* pY,
                                               const std::vector<double>& vPeakMZ,
                                               const std::vector<double>& vPeakIntensity,
                                               const CCalibrator* pCalibrator,
                                               unsigned int nPoints) {
  // The profile counts only if both columns are there. Otherwise the views are empty, and pages
  // show peaks and patterns alone.
  const std::size_t points = pX != nullptr && pY != nullptr ? nPoints : 0;
  Plot plot{{pX, points}, {pY, points}, vPeakMZ, vPeakIntensity, pCalibrator};
  if (!plot.Start()) return;
  const Records records = RecordsToPlot(results, order);
  for (int number = 0; const CInternalResults* record : records) {
    if (!plot.AddPage(*record, ++number)) return;
  }
  // Only now is the combined pattern complete, since each page has added its own.
  if (!plot.combined.WriteSticks("combinedPattern.dat")) return;
  WriteTable(records);
  // Comes last, as its pages also draw the combined pattern.
  plot.AddOverview();
}

}  // namespace ZELM::QTX
