#pragma once

#include <vector>

#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

// The results of a peak finder, one for each spectrum, as a run of line spectra. T is a peak list
// such as CSumPeakFinderResult. No calibrators are kept: loads leave that argument as it is.
template <class T>
class CLineSSA : public ILineSpectraSeqAccess {
 public:
  // Keeps a copy of the peaks, sorted by mass.
  int Add_Spectrum(const double& time, const T& peaks) {
    Spectrum spectrum{time, peaks};
    spectrum.peaks.Sort(CPeakOrder::SORT_MASS_ASC);
    m_spectra.push_back(std::move(spectrum));
    return CQTXError::QTX_OK;
  }
  int Add_Spectrum(const double& time, const T& peaks, const CCalibrator&) {
    return Add_Spectrum(time, peaks);
  }

  ERRORCODES Load_tValues(std::vector<double>& times) const override {
    times.clear();
    for (const Spectrum& spectrum : m_spectra) times.push_back(spectrum.time);
    return CQTXError::QTX_OK;
  }

  using ILineSpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator&, E_TypeOfSpectrum& type) const override {
    if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
    m_spectra[i].peaks.Get_XValues(x);
    m_spectra[i].peaks.Get_Intensities(y);
    type = LINE_SPECTRUM;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& intensities,
                           std::vector<double>& areas, std::vector<double>& widths,
                           std::vector<double>& snRatios, std::vector<double>& extra,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override {
    CLineSSA::Load_SpectrumData(i, areas, widths, snRatios, extra);
    return CLineSSA::Load_Spectrum(i, x, intensities, calibrator, type);
  }
  ERRORCODES Load_SpectrumData(unsigned int i, std::vector<double>& areas,
                               std::vector<double>& widths, std::vector<double>& snRatios,
                               std::vector<double>& extra) const override {
    if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
    m_spectra[i].peaks.Get_Areas(areas);
    m_spectra[i].peaks.Get_Widths(widths);
    m_spectra[i].peaks.Get_SNRatios(snRatios);
    extra.clear();
    return CQTXError::QTX_OK;
  }

 private:
  struct Spectrum {
    double time;
    T peaks;
  };

  std::vector<Spectrum> m_spectra;
};

}  // namespace ZELM::QTX
