// Finds the peaks of a spectrum.
//
//   example spectrum.txt [peaks.xml]
//
// The spectrum is a text file with the mass and the intensity of one data point a line, as a
// time-of-flight instrument records them. The peaks are printed and, when a second file is named,
// written to it as XML.
#include <cstdio>
#include <fstream>
#include <iostream>
#include <numeric>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

using namespace ZELM::QTX;

namespace {

struct Spectrum {
  std::vector<double> masses;
  std::vector<double> intensities;
};

Spectrum Read(const std::string& fileName) {
  Spectrum spectrum;
  std::ifstream file(fileName);
  for (double mass, intensity; file >> mass >> intensity;) {
    spectrum.masses.push_back(mass);
    spectrum.intensities.push_back(intensity);
  }
  return spectrum;
}

// The calibrator tells the mass of every data point. That of an acquisition comes with its
// constants; here it is fitted to the masses of the file.
CCalibrator CalibratorOf(const Spectrum& spectrum) {
  CTOFCalibrationConstants constants;
  constants.m_dSampleInterval = 1.0;
  constants.m_dMassFactor = 1.0;
  CCalibrator calibrator(constants);
  std::vector<int> indices(spectrum.masses.size());
  std::iota(indices.begin(), indices.end(), 0);
  calibrator.Calibrate(indices, spectrum.masses);
  return calibrator;
}

int Fail(int error) {
  CQTXError::ERRORTYPE severity;
  std::string name, message, internalMessage;
  CQTXError::ErrorExplanation(error, severity, name, message, internalMessage);
  std::cerr << name << ": " << message << '\n';
  return 1;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) {
    std::cerr << "usage: example spectrum.txt [peaks.xml]\n";
    return 2;
  }
  Spectrum spectrum = Read(argv[1]);
  CCalibrator calibrator = CalibratorOf(spectrum);
  if (const int error = calibrator.GetCalibrationError(); error != CQTXError::QTX_OK) {
    return Fail(error);
  }

  // What counts as a peak: at least 3 times as high as the noise, which is estimated together with
  // the baseline, and as wide as the resolving power of the instrument makes it.
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(calibrator);
  CMedianBaseLineParameter baseline;
  settings.Set_BaseLineParameter(&baseline);
  settings.Set_ThreshSN(3.0);
  settings.Set_Resolution(4000.0, 3);

  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  CPeakFinderResult peaks;
  int error;
  finder.SetParameter(settings, error);
  if (error == CQTXError::QTX_OK) finder.Detect(nullptr, &spectrum.intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  if (error != CQTXError::QTX_OK) return Fail(error);

  peaks.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  std::puts("      mass   intensity      S/N    width      area");
  for (unsigned int i = 0; i < peaks.Size(); ++i) {
    std::printf("%10.4f%12.1f%9.1f%9.4f%10.1f\n", peaks.Get_XValue(i), peaks.Get_Intensity(i),
                peaks.Get_SNRatio(i), peaks.Get_Width(i), peaks.Get_Area(i));
  }

  if (argc > 2) {
    std::ofstream file(argv[2]);
    peaks.GetAsXML(file, true, 1, "QTX example");
    if (!file.flush()) return Fail(CQTXError::IO_WRITE_EXCEPTION);
  }
}
