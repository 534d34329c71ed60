#pragma once

#include <memory>
#include <string>
#include <vector>

#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

// Reads a run from an ANDI-MS file, the interchange format of mass spectrometry in classic netCDF.
// The file stays open while the reader lives, and a scan is read when it is asked for. It ends
// where the next one starts, even if the file counts more points, as it does after some programs
// have cropped the run. A scan that does not lie inside the file is answered with
// SPECTRASEQACCESS_LOADFAILED, and so is a calibrator text that cannot be read. The file tells no
// areas, widths or signal-to-noise ratios: these come back empty. Masses and intensities are
// multiplied by the "scale_factor" of their variable and raised by its "add_offset", where the file
// has these.
class CYXNetCDFSSA : public ILineSpectraSeqAccess {
 public:
  static constexpr int kAllScans = -1;

  // The type is what the caller knows of the spectra. The calibrator file, which may be null, is a
  // text with the calibrator of each scan on a line, as its operator << writes it. Without one, the
  // calibrators of PROFILE_SPECTRUM come from the variables "calibrators" and "calib_count", which
  // the exports of most instruments lack. Scans without a calibrator leave that argument as it is.
  // Stores, sums and baselines do without one, and so does the standard peak finder; others tell
  // that they need it.
  //
  // The error is TESTIO_FILEOPEN for what is no classic netCDF file, and
  // SPECTRASEQACCESS_INITIALIZATIONFAILED when the tables of the scans are missing or cut short.
  // The reader then offers no scans.
  CYXNetCDFSSA(ERRORCODES& error, const char* fileName, E_TypeOfSpectrum type,
               const char* calibratorFileName, int maxScans);
  ~CYXNetCDFSSA() override;

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ILineSpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                           std::vector<double>& y) const override;
  // A calibrator from the variables that is not usable gives its own code, with the spectrum.
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& intensities,
                           std::vector<double>& areas, std::vector<double>& widths,
                           std::vector<double>& snRatios, std::vector<double>& extra,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

 private:
  class File;

  bool ReadScanTables(unsigned int maxScans);
  ERRORCODES LoadCalibrator(unsigned int i, CCalibrator& calibrator) const;

  E_TypeOfSpectrum m_type;
  std::vector<double> m_times;
  std::vector<int> m_firstPoints, m_pointCounts;
  std::unique_ptr<File> m_file;
  std::vector<std::string> m_calibratorLines;
};

}  // namespace ZELM::QTX
