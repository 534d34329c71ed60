#include "qtx/spectraseq/internal/stores/AllConstProfileSSDImp.h"

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CAllConstProfileSSDImp::CAllConstProfileSSDImp(const CSpectraSeqAccess* access)
    : CSpectraSeqDataImp(access, CSpectraSeqData::LINEAR_INTERPOLATION) {
  bool oneCalibrator = false, oneAxis = false;  // one axis implies one type
  access->IsConstCalibrator(oneCalibrator);
  access->IsConstMassVector(oneAxis);
  if (!oneCalibrator || !oneAxis) m_error = CQTXError::SPECTRASEQDATA_WRONGTYPEOFSSA;
  KeepFirstError(m_error, access->Get_xValues(0, m_x));
}

CQTXError::ERRORCODES CAllConstProfileSSDImp::Get_Trace(unsigned int k,
                                                        std::vector<double>& trace) {
  ERRORCODES error = Error();
  KeepFirstError(error, m_access->Get_Trace(k, trace));
  return error;
}

void CAllConstProfileSSDImp::Resample(std::span<const double> values, const std::vector<double>& x,
                                      std::vector<double>& y, const Addition& addition) const {
  if (m_mode == CSpectraSeqData::WINDOW_MAXIMUM) {
    StrongestInWindow strongestAt(m_x, values, m_massAccuracy);
    addition.Apply(x.size(), y, [&](std::size_t k) { return strongestAt(x[k]); });
    return;
  }
  PositionCursor positionOf(m_x);
  addition.Apply(x.size(), y, [&](std::size_t k) {
    const double position = positionOf(x[k]);
    const std::size_t below = PointBelow(position);
    const double part = position - below;
    if (below + 1 == values.size() || part == 0.0) return values[below];
    return (1.0 - part) * values[below] + part * values[below + 1];
  });
}

}  // namespace ZELM::QTX
