#pragma once

#include "qtx/spectraseq/internal/LeftOutZeros.h"
#include "qtx/spectraseq/internal/stores/VariableAxisStore.h"

namespace ZELM::QTX {

// The store of profile spectra with masses of their own. Its axis is even and covers them all; a
// spectrum is brought onto it when it is asked for. Each point takes the strongest intensity within
// half a step, or is interpolated where there is none.
class CVariableProfileSSDImp : public internal::VariableAxisStore {
 public:
  explicit CVariableProfileSSDImp(const CSpectraSeqAccess* access) : VariableAxisStore(access) {}

  // Rounding must not put a mass midway between two points out of the reach of both.
  double ReachOfPoint() const override { return 0.500001 * m_massAccuracy; }

 private:
  CSpectraSeqDataImp* Copy() const override { return new CVariableProfileSSDImp(*this); }
  ERRORCODES BuildAxis(double step) override;
  ERRORCODES Load_yValues(unsigned int i, std::size_t first,
                          std::span<double> values) const override;

  internal::PointSpacing m_spacing{1.0};  // of the run, known with the axis
};

}  // namespace ZELM::QTX
