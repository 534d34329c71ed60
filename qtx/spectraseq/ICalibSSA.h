#pragma once

#include <optional>
#include <vector>

#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

// A view of a run in which some spectra have a new calibration. Such a spectrum is loaded with the
// new calibrator and with the masses that this gives for the same raw positions; all others pass
// through, and so does what the source tells of its fragment spectra. One that tells nothing has
// none, and answers LOCKMASS_IREADACCESS_WRONG for their precursors. Make the view when the run is
// complete: spectra that it gains later take no calibrator. The source must outlive the view and
// its copies. Without one, every load answers SPECTRASEQACCESS_LOADFAILED.
class ICalibSSA final : public IMSnSpectraSeqAccess {
 public:
  explicit ICalibSSA(const ISpectraSeqAccess* source);

  // Keeps a copy; null takes the new calibration away. Tells whether spectrum i now has one.
  bool Set_Calibrator(unsigned int i, const CCalibrator* calibrator);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& y) const override;
  // When one of the two calibrators cannot convert, its code comes with the source's spectrum.
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

  ERRORCODES Load_MSMSIndex(unsigned int i, int& index) const override;
  ERRORCODES Load_MZPrecursor(unsigned int i, double& mz) const override;

 private:
  const ISpectraSeqAccess* m_source;
  std::vector<std::optional<CCalibrator>> m_calibrators;
};

}  // namespace ZELM::QTX
