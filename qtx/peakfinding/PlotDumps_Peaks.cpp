/*
 * Writes each peak as up to two line segments, every one closed by an empty line: first its
 * borders, then its stick.
 */
#include "qtx/peakfinding/PlotDumps_Peaks.h"

#include <algorithm>

#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {

using namespace internal;

int dump_peakFinderResult(const char* fileName, const CPeakFinderResult& peaks,
                          const std::vector<double>& x, const std::vector<double>& y) {
  // The borders become array indices by cutting off the fraction, so anything above -1 ends up at
  // 0 or higher. With three points, 2.9 reads point 2, while 3.0 is outside.
  const auto isInside = [&](bool isSet, double index) {
    return isSet && index > -1.0 && index < std::min(x.size(), y.size()) && !x.empty() &&
           !y.empty();
  };
  return WriteDump(fileName, [&](std::ostream& file) {
    for (const tagPeakFinderResult& peak : peaks.GetResultRef()) {
      if (isInside(peak.m_bStartIdx, peak.m_dStartIdx) &&
          isInside(peak.m_bEndIdx, peak.m_dEndIdx)) {
        for (const std::size_t border : {peak.m_dStartIdx, peak.m_dEndIdx})
          WriteLine(file, x[border], y[border]);
        file << '\n';
      }
      if (!peak.m_bMass || !peak.m_bIntensity) continue;
      // The intensity counts from the baseline, so both ends of the stick are raised by it:
      // baseline 20 and intensity 100 give a line from 20 to 120.
      peak.m_bBaseline ? WriteLine(file, peak.m_dMass, peak.m_dBaseline)
                       : WriteLine(file, peak.m_dMass, "0.0");
      WriteLine(file, peak.m_dMass,
                peak.m_dIntensity + (peak.m_bBaseline ? peak.m_dBaseline : 0.0));
      file << '\n';
    }
  });
}

}  // namespace ZELM::QTX
