#pragma once

#include <string>
#include <vector>

#include "qtx/recalibration/internal/kwb/SpotGrid.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

// The spots of a sample target as a sequence of profile spectra, whose times count them from 0.
// Each is read from its acquisition folder, directory/<chip prefix><row><column><extension>; one
// that cannot be read is SPECTRASEQACCESS_LOADFAILED.
class CPPGSSA : public ISpectraSeqAccess {
 public:
  // All spots from A1 to P24, row by row.
  CPPGSSA(const std::string& directory, const std::string& extension, const std::string& chipPrefix,
          const std::string& processingNumber);

  // Only these spots. Letters that are no row are skipped; lists of different lengths change
  // nothing.
  void Set_SpotData(const std::vector<char>& rows, const std::vector<int>& columns) {
    m_grid.Select(rows, columns);
  }

  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  ERRORCODES Load_Flags(bool& constMassVector, bool& constCalibrator,
                        bool& constTypeOfSpectrum) const override;

 private:
  friend class CKWBPolynomial;

  internal::SpotGrid m_grid;
  std::string m_processingNumber;
};

}  // namespace ZELM::QTX
