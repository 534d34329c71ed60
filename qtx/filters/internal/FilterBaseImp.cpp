/*
 * Hands the spectrum's calibrator to the strategy's settings, then runs the plain Filter().
 */
#include "qtx/filters/internal/FilterBaseImp.h"

#include "qtx/filters/SpectrumDataParameter.h"

namespace ZELM::QTX {

using namespace internal;

void CFilterBaseImp::FilterSpectrum(std::vector<double>* in, std::vector<double>* out,
                                    CParameter& spectrumData, int& error) {
  CBaseFilterParameter* settings = Settings();
  const auto* spectrum = AsExactly<CSpectrumDataParameter>(spectrumData);
  CCalibrator* calibrator = nullptr;
  // Without settings, or with data of another class or no calibrator, filtering goes on with what
  // the strategy already holds.
  if (settings != nullptr && spectrum != nullptr && spectrum->Get_Calibrator(calibrator)) {
    settings->Set_Calibrator(*calibrator);
  }
  Filter(in, out, error);
}

}  // namespace ZELM::QTX
