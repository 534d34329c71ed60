#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/SpectrumFunction.h"

namespace ZELM::QTX {

class CChromPeakFinderResult;

// Numbered spectra and chromatograms whose peaks are known, for trying peak finders:
//
//   0         no peaks
//   1 to 7    Gaussian peaks, which vary in width, area or distance
//   11, 12    peaks with a tail, and 15 with one on every second peak
//   16 to 19  after measured chromatograms
//
// Any other number gives CSIMUSPECTRUM_ID_WRONG, and an object whose operations do nothing.
class CSimuSpectrum {
 public:
  using Iterator = CSpectrumFunction::Iterator;
  using ConstIterator = CSpectrumFunction::ConstIterator;

  // A tau above 0 makes it an exponentially modified Gaussian.
  struct Peak {
    double centre, area, sigma, tau = 0.0;

    double Height() const;  // without the tail
  };

  // Success leaves the error as it is.
  CSimuSpectrum(int spectrumID, CQTXError::ERRORCODES& error);
  CSimuSpectrum(const CSimuSpectrum&) = default;
  CSimuSpectrum& operator=(const CSimuSpectrum&) = default;
  virtual ~CSimuSpectrum() = default;

  const char* GetDescription() const { return m_description; }
  // Takes the tails off.
  void ResetPeaks();

  // Adds the peaks to the pure spectrum, which starts at 0; or to any values at any positions.
  void CalculatePureSpectrum() { AddPeaks(m_x.begin(), m_pure.begin(), m_x.size()); }
  void AddPeaks(ConstIterator x, Iterator y, int count) const;
  // A smooth curve up to a tenth of the pure spectrum: a hill (1), a valley (2), an early (3) or
  // late hill (4), both (5), or a rise (6). Other types give 0.
  void CalculateBaseLine(int type);
  // The pure spectrum and the baseline, with the noise of CSpectrumFunction::NoiseToData.
  void CalculateNoisySpectrum(double sigmaAbs, double sigmaRel, double countFactor);
  double GetMaximumWithBaseLine() const;
  // Makes the axis uneven.
  void WarpXValues();

  void GetTruePeakList(std::vector<double>& x, std::vector<double>& pure,
                       std::vector<double>& noisy, CChromPeakFinderResult& result);

  // Write two columns to a file "sp_*.dat" in the working directory, and print its name. The
  // argument goes into that name.
  void WriteIndividualPeaks();
  void WritePureSpectrum() const;
  void WritePureBaseLine(int type) const;
  void WritePureNoise(const char* kind);
  void WriteSpectrumWithBaseLine(int type);
  void WriteSpectrumWithNoise(const char* kind) const;
  void WriteSpectrumWithBaseLineAndNoise(const char* kind);
  // The sum, difference or single peak that was written last.
  void WriteWorkVector(const char* fileName) const;
  void WriteColumns(std::ostream* out, const std::vector<double>& values) const;

 private:
  bool BuildTestCase();  // in SimuSpectrum_Cases.cpp
  std::vector<double> RegularAxis() const;
  std::string Announce(const char* label, const char* prefix, const std::string& suffix) const;
  void Write(const char* label, const char* prefix, const std::string& suffix,
             const std::vector<double>& values) const;

  int m_spectrumID;
  const char* m_description = "";
  double m_xStart = 0.0, m_xStep = 0.0;
  std::vector<double> m_x, m_pure, m_baseLine, m_noisy, m_work;
  std::vector<Peak> m_peaks;
  CSpectrumFunction m_functions;
};

}  // namespace ZELM::QTX
