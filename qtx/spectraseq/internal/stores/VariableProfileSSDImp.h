#pragma once

#include "qtx/spectraseq/internal/stores/VariableAxisStore.h"

namespace ZELM::QTX {

// The store of profile spectra with masses of their own. Its axis is even and covers them all; a
// spectrum is brought onto it when it is asked for. Each point takes the strongest intensity within
// a step to either side, and where there is none that of the next point above, or 0 in a gap.
class CVariableProfileSSDImp : public internal::VariableAxisStore {
 public:
  explicit CVariableProfileSSDImp(const CSpectraSeqAccess* access) : VariableAxisStore(access) {}

 private:
  CSpectraSeqDataImp* Copy() const override { return new CVariableProfileSSDImp(*this); }
  ERRORCODES BuildAxis(double step) override;
  ERRORCODES Load_yValues(unsigned int i, std::size_t first,
                          std::span<double> values) const override;

  bool m_hasGaps = false;  // the run, known with the axis
};

}  // namespace ZELM::QTX
