/*
 * Presents the spots of a grid as spectra: the grid turns an index into a folder, and the folder
 * gives masses, intensities and a calibrator of its own. The times are plain counts made from the
 * number of grid positions, with no file read. A folder that cannot be read gives one and the same
 * code, whatever the cause.
 */
#include "qtx/spectraseq/PPGSSA.h"

#include <memory>
#include <numeric>

#include "qtx/datainput/DataInput.h"

namespace ZELM::QTX {

CPPGSSA::CPPGSSA(const std::string& directory, const std::string& extension,
                 const std::string& chipPrefix, const std::string& processingNumber)
    : m_processingNumber(processingNumber) {
  m_grid.directory = directory;
  m_grid.extension = extension;
  m_grid.chipPrefix = chipPrefix;
}

CQTXError::ERRORCODES CPPGSSA::Load_tValues(std::vector<double>& times) const {
  times.resize(m_grid.positions.size());
  std::iota(times.begin(), times.end(), 0.0);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CPPGSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                             std::vector<double>& y, CCalibrator& calibrator,
                                             E_TypeOfSpectrum& type) const {
  type = PROFILE_SPECTRUM;
  if (!m_grid.Has(i)) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  x.clear();
  y.clear();
  CCalibrator* created = nullptr;
  const int result = get_TOFbyIoTOF(m_grid.Folder(i).c_str(), m_processingNumber.c_str(), &x, &y,
                                    &created, true, true);
  // Owns the calibrator before the first return below, so it is freed on failure too.
  const std::unique_ptr<CCalibrator> read(created);
  if (result != CQTXError::QTX_OK || !read) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  calibrator = *read;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CPPGSSA::Load_Flags(bool& constMassVector, bool& constCalibrator,
                                          bool& constTypeOfSpectrum) const {
  // Masses and calibrators come from each folder anew, while Load_Spectrum gives the same type for
  // every index.
  constMassVector = constCalibrator = false;
  constTypeOfSpectrum = true;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
