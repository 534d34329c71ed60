#pragma once

#include <vector>

#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

// A run that is given as chromatograms, one for each mass of a common axis, and read as spectra or
// as chromatograms. It has no calibration. An index past the times or the masses is answered with
// SPECTRASEQACCESS_LOADFAILED.
class CTraceArraySSA : public ISpectraSeqAccess, public IChromSeqAccess {
 public:
  // traces[k][i] is the intensity at x[k] and times[i]. Missing values are 0, surplus ones ignored.
  CTraceArraySSA(const std::vector<double>& times, const std::vector<double>& x,
                 const std::vector<std::vector<double>>& traces);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  ERRORCODES Load_Flags(bool& constMassVector, bool& constCalibrator,
                        bool& constTypeOfSpectrum) const override;
  // A new object, owned by the caller.
  virtual CTraceArraySSA* Clone() const { return new CTraceArraySSA(*this); }

  ERRORCODES Load_xValues(std::vector<double>& x) const override;
  ERRORCODES Load_Trace(unsigned int k, std::vector<double>& times,
                        std::vector<double>& trace) const override;

 private:
  std::vector<double> m_times;
  std::vector<double> m_x;
  std::vector<std::vector<double>> m_spectra;  // which are asked for far more often than traces
};

}  // namespace ZELM::QTX
