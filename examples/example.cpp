// Finds the peaks of a spectrum.
//
//   example [--resolution R] spectrum.txt [peaks.xml]
//
// The spectrum is a text file with the mass and the intensity of one data point a line, by
// ascending mass, or the acquisition folder of a time-of-flight instrument. R is the resolving
// power of the instrument, mass over peak width; 4000 unless given. The peaks are printed and, when
// a second file is named, written to it as XML.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <numeric>
#include <stdexcept>
#include <string>
#include <vector>

#include "Common.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/datainput/DataInput.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/numerics/functions/Function.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

using namespace ZELM::QTX;

namespace {

struct Spectrum {
  std::vector<double> masses;
  std::vector<double> intensities;
  CCalibrator calibrator;
};

Spectrum ReadText(const std::string& fileName) {
  const Points points = ReadPoints(fileName);
  return {points.x, points.y, AxisLike(points.x)};
}

// The first processing of a time-of-flight acquisition.
Spectrum ReadFolder(const std::string& folder) {
  Spectrum spectrum;
  CCalibrator* calibrator = nullptr;
  const int status = get_TOFbyIoTOF(folder.c_str(), "1", &spectrum.masses, &spectrum.intensities,
                                    &calibrator, true, /*raw=*/false);
  CheckRead(status, folder, "an acquisition folder");
  spectrum.calibrator = *calibrator;
  delete calibrator;
  return spectrum;
}

// Between its ends the file's axis may differ from the calibrator's. The peaks know their indices,
// and the file has the last word on their masses.
void MoveToAxis(const std::vector<double>& masses, const CCalibrator& calibrator,
                CPeakFinderResult& peaks) {
  std::vector<double> indices(masses.size());
  std::iota(indices.begin(), indices.end(), 0.0);
  int status;
  const CFunction massAt(CFunction::FM_LINEAR, indices, masses, status);
  for (tagPeakFinderResult& peak : peaks.GetResultRef()) {
    peak.Set_Mass(massAt(peak.m_dDoubleIndex));
    const double start = peak.m_dStartIdx, end = peak.m_dEndIdx;
    if (!(start < end)) continue;
    const double stretch = (massAt(end) - massAt(start)) /
                           (calibrator.DIndexToMass(end) - calibrator.DIndexToMass(start));
    peak.m_dWidth *= stretch;
    peak.m_dArea *= stretch;
  }
}

int Detect(CFinderBase::STRATEGY_ID method, const CBaseFinderParameter& settings,
           Spectrum& spectrum, CPeakFinderResult& peaks) {
  CFinderBase finder(method);
  int status;
  finder.SetParameter(settings, status);
  Check(status);
  finder.Detect(&spectrum.masses, &spectrum.intensities, status);
  if (status == CQTXError::QTX_OK) finder.GetResult(peaks, status);
  return status;
}

// What counts as a peak: at least 3 times as high as the noise, which is estimated together with
// the baseline, and as wide as the resolving power of the instrument makes it.
CPeakFinderResult FindPeaks(Spectrum spectrum, double resolution) {
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(spectrum.calibrator);
  CMedianBaseLineParameter baseline;
  settings.Set_BaseLineParameter(&baseline);
  settings.Set_ThreshSN(3.0);
  settings.Set_Resolution(resolution, 3);

  CPeakFinderResult peaks;
  const int status = Detect(CFinderBase::SUM_PEAK_FINDER, settings, spectrum, peaks);
  if (status == CQTXError::QTX_ARRAYSIZE) {  // as for exports that leave out zeros
    std::cerr << "Points are missing, or lie on an unknown axis: the baseline is not taken off.\n";
    // The standard finder needs no calibrator. It measures how wide the peaks are.
    CStandardFinderParameter withoutAxis;
    withoutAxis.Set_ThreshSN(3.0);
    Check(Detect(CFinderBase::STANDARD_FINDER, withoutAxis, spectrum, peaks));
    return peaks;
  }
  Check(status);
  MoveToAxis(spectrum.masses, spectrum.calibrator, peaks);
  return peaks;
}

void Print(const CPeakFinderResult& peaks) {
  std::puts("      mass   intensity      S/N    width       area");
  for (const tagPeakFinderResult& peak : peaks.GetResultRef()) {
    std::printf("%10.4f %#11.6g %8.1f %8.4f %#10.5g\n", peak.m_dMass, peak.m_dIntensity,
                peak.m_dSNRatio, peak.m_dWidth, peak.m_dArea);
  }
}

}  // namespace

int main(int argc, char** argv) try {
  std::vector<std::string> arguments(argv + 1, argv + argc);
  double resolution = 4000.0;
  if (arguments.size() >= 2 && arguments[0] == "--resolution") {
    resolution = NumberIn(arguments[1]);
    arguments.erase(arguments.begin(), arguments.begin() + 2);
  }
  if (arguments.empty() || arguments.size() > 2 || !(resolution >= 1.0)) {
    std::cerr << "usage: example [--resolution R] spectrum.txt [peaks.xml]\n";
    return 2;
  }
  if (arguments.size() == 2) CheckResultFile(arguments[1]);

  const Spectrum spectrum = std::filesystem::is_directory(arguments[0]) ? ReadFolder(arguments[0])
                                                                        : ReadText(arguments[0]);
  CPeakFinderResult peaks = FindPeaks(spectrum, resolution);
  peaks.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  Print(peaks);

  if (arguments.size() == 2) {
    std::ofstream file(arguments[1]);
    peaks.GetAsXML(file, true, 1, "QTX example");
    if (!file.flush()) throw std::runtime_error(arguments[1] + ": cannot be written");
  }
} catch (const std::exception& failure) {
  std::cerr << failure.what() << '\n';
  return 1;
}
