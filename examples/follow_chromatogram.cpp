// Follows a chromatogram as if it were being acquired.
//
//   follow_chromatogram chromatogram.txt
//
// The text file has the retention time and the intensity of one point a line. Events are printed
// as the finder sees them, the table of peaks at the end.
#include <cstdio>
#include <vector>

#include "Common.h"
#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"

using namespace ZELM::QTX;

namespace {

void PrintNewEvent(CChromPeakFinder& finder, double now) {
  bool isStart, isEnd, isApex;
  double time;
  if (!finder.Has_NewEvent(isStart, isEnd, isApex, time)) return;
  const char* what = isApex ? "apex" : isStart && isEnd ? "next peak" : isStart ? "start" : "end";
  std::printf("%8.2f: %s at %.2f\n", now, what, time);
}

void PrintPeaks(const CChromPeakFinderResult& result) {
  std::printf("\n%8s %10s %8s %10s %8s\n", "time", "height", "width", "area", "S/N");
  for (const tagChromPeakFinderResult& peak : result.GetResultRef()) {
    std::printf("%8.2f %10.6g %8.4g %10.6g %8.1f\n", peak.Get_RetTime(), peak.Get_Intensity(),
                peak.Get_Width(), peak.Get_Area(), peak.Get_SNRatio());
  }
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 2) {
    std::fprintf(stderr, "usage: follow_chromatogram chromatogram.txt\n");
    return 2;
  }
  CChromPeakFinderParameter settings;
  settings.Set_SmoothingWidth(3);
  settings.Set_ThreshSN(3.0);
  CChromPeakFinder finder(CChromPeakFinder::CHROM_FINDER_V2);
  CQTXError::ERRORCODES error;
  finder.SetParameter(settings, error);
  Check(error);
  finder.Initialize(error);
  Check(error);

  const Points points = ReadPoints(argv[1]);
  std::vector<double> times, intensities;
  for (std::size_t i = 0; i < points.x.size(); ++i) {
    times.push_back(points.x[i]);
    intensities.push_back(points.y[i]);
    finder.DetectEvents(&times, &intensities, error);
    Check(error);
    PrintNewEvent(finder, times.back());
  }

  CChromPeakFinderResult result;
  finder.Detect(&times, &intensities, error);
  Check(error);
  finder.GetResult(result, error);
  Check(error);
  PrintPeaks(result);
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
