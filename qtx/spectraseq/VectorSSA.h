#pragma once

#include <vector>

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

// Runs that are held in memory and grow by one spectrum at a time. They keep copies of what they
// are given. Masses and intensities of different lengths are refused with
// SPECTRASEQACCESS_ARRAYSIZE, an index past the run with SPECTRASEQACCESS_TINDEXOUTOFRANGE. Threads
// may load at the same time.

namespace ZELM::QTX {

// Spectra of one type, each with its time and calibrator.
class CVectorSSA : public ISpectraSeqAccess {
 public:
  explicit CVectorSSA(E_TypeOfSpectrum type) : m_type(type) {}

  ERRORCODES Add_Spectrum(const double& time, const std::vector<double>& x,
                          const std::vector<double>& y);
  ERRORCODES Add_Spectrum(const double& time, const std::vector<double>& x,
                          const std::vector<double>& y, const CCalibrator& calibrator);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                           std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

 private:
  struct Spectrum {
    double time;
    std::vector<double> x, y;
    CCalibrator calibrator;
  };

  std::vector<Spectrum> m_spectra;
  E_TypeOfSpectrum m_type;
};

// Line spectra with the area, width and signal-to-noise ratio of every line.
class CVectorLineSSA : public ILineSpectraSeqAccess {
 public:
  // Mind the order: here the ratios come before the widths, in the loads after them.
  ERRORCODES Add_Spectrum(const double& time, const std::vector<double>& masses,
                          const std::vector<double>& intensities, const std::vector<double>& areas,
                          const std::vector<double>& snRatios, const std::vector<double>& widths,
                          const CCalibrator& calibrator);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ILineSpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& intensities,
                           std::vector<double>& areas, std::vector<double>& widths,
                           std::vector<double>& snRatios, std::vector<double>& extra,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

  virtual ERRORCODES Clear();

 private:
  struct Spectrum {
    double time;
    std::vector<double> x, y, areas, widths, snRatios;
    CCalibrator calibrator;
  };

  std::vector<Spectrum> m_spectra;
};

// Peak lists. They are loaded in the order of their masses, or as plain masses and intensities in
// the order in which they were given.
class CVectorPeakListSSA : public IPeakListSeqAccess {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using E_TypeOfSpectrum = ISpectraSeqAccess::E_TypeOfSpectrum;

  explicit CVectorPeakListSSA(E_TypeOfSpectrum type) : m_lines(type) {}

  ERRORCODES Add_Spectrum(const double& time, const CPeakFinderResult& peaks,
                          const CCalibrator& calibrator);
  ERRORCODES Add_Spectrum(const double& time, const CPeakFinderResult& peaks);

  ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks) const override;
  ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks, CCalibrator& calibrator,
                           E_TypeOfSpectrum& type) const override;

  virtual ERRORCODES Load_tValues(std::vector<double>& times) const {
    return m_lines.Load_tValues(times);
  }
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                                   CCalibrator& calibrator, E_TypeOfSpectrum& type) const {
    return m_lines.Load_Spectrum(i, x, y, calibrator, type);
  }
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                                   std::vector<double>& y) const {
    return m_lines.Load_Spectrum(i, x, y);
  }

 private:
  CVectorSSA m_lines;
  std::vector<CPeakFinderResult> m_peakLists;
};

}  // namespace ZELM::QTX
