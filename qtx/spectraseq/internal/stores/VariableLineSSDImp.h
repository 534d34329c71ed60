#pragma once

#include "qtx/spectraseq/internal/stores/VariableAxisStore.h"

namespace ZELM::QTX {

// The store of line spectra. Each point of its axis is a cluster of lines, or several that drifted
// together, and a spectrum has there the intensity of its strongest line in them, or 0. A spectrum
// that could not be loaded, or whose masses and intensities differ in number, is 0 throughout.
class CVariableLineSSDImp : public internal::VariableAxisStore {
 public:
  explicit CVariableLineSSDImp(const CSpectraSeqAccess* access) : VariableAxisStore(access) {}

 private:
  struct Lines {
    std::vector<unsigned int> points;  // of the axis
    std::vector<double> intensities;
  };

  CSpectraSeqDataImp* Copy() const override { return new CVariableLineSSDImp(*this); }
  ERRORCODES BuildAxis(double tolerance) override;
  ERRORCODES Load_yValues(unsigned int i, std::size_t first,
                          std::span<double> values) const override;

  std::vector<Lines> m_spectra;
};

}  // namespace ZELM::QTX
