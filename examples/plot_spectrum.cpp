// Finds the baseline and the peaks of a spectrum, and writes the three as files for a plotting
// program into the current folder. docs/spectrum.gnuplot draws them.
//
//   plot_spectrum spectrum.txt
#include <filesystem>
#include <iostream>
#include <vector>

#include "Common.h"
#include "qtx/datainput/ColumnDumps.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/PlotDumps_Peaks.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

using namespace ZELM::QTX;

int main(int argc, char** argv) try {
  if (argc != 2) {
    std::cerr << "usage: plot_spectrum spectrum.txt\n";
    return 2;
  }
  for (const std::string result : {"plot_spectrum.dat", "plot_baseline.dat", "plot_peaks.dat"}) {
    std::error_code isMissing;
    if (std::filesystem::equivalent(argv[1], result, isMissing))
      throw std::runtime_error(result + ": this program writes a result to that file");
  }
  auto [masses, intensities] = ReadPoints(argv[1]);
  CCalibrator calibrator = ExactAxisOf(masses);
  Check(dump_xydata("plot_spectrum.dat", masses, intensities));

  // A baseline filter leaves what stands above the baseline.
  CMedianBaseLineParameter median;
  median.Set_Calibrator(calibrator);
  int status;
  CFilterBase filter(CFilterBase::MEDIAN_BASELINE, median, status);
  Check(status);
  std::vector<double> rest = intensities;
  filter.Filter(&masses, &rest, status);
  Check(status);
  std::vector<double> baseline(masses.size());
  for (std::size_t i = 0; i < masses.size(); ++i) baseline[i] = intensities[i] - rest[i];
  Check(dump_xydata("plot_baseline.dat", masses, baseline));

  // A finder takes the baseline off by itself, and tells each peak how high it was there.
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_BaseLineParameter(&median);
  settings.Set_ThreshSN(3.0);
  settings.Set_Resolution(4000.0, 3);
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  finder.SetParameter(settings, status);
  Check(status);
  rest = intensities;
  finder.Detect(nullptr, &rest, status);
  Check(status);
  CPeakFinderResult peaks;
  finder.GetResult(peaks, status);
  Check(status);
  Check(dump_peakFinderResult("plot_peaks.dat", peaks, masses, intensities));

  std::cout << "plot_spectrum.dat, plot_baseline.dat and plot_peaks.dat hold " << masses.size()
            << " points and " << peaks.GetResultRef().size() << " peaks\n";
} catch (const std::exception& failure) {
  std::cerr << failure.what() << '\n';
  return 1;
}
