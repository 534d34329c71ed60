/*
 * Serves a run of profile spectra on one common mass axis by resampling their intensities onto the
 * masses a caller asks for. The constructor reads the axis once and tests its order, which decides
 * whether Resample can use it directly or has to order the points on each call. Both ways end in
 * ResampleAscending, which takes the window maximum or interpolates, depending on the mode.
 */
#include "qtx/spectraseq/internal/stores/AllConstProfileSSDImp.h"

#include "qtx/spectraseq/internal/CheckedSpectrum.h"
#include "qtx/spectraseq/internal/OrderedPoints.h"
#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CAllConstProfileSSDImp::CAllConstProfileSSDImp(const CSpectraSeqAccess* access)
    : CSpectraSeqDataImp(access, CSpectraSeqData::LINEAR_INTERPOLATION) {
  // The flags start as false, so a reader that does not set them counts as not constant.
  bool oneCalibrator = false, oneAxis = false;  // one axis implies one type
  access->IsConstCalibrator(oneCalibrator);
  access->IsConstMassVector(oneAxis);
  if (!oneCalibrator || !oneAxis) m_error = CQTXError::SPECTRASEQDATA_WRONGTYPEOFSSA;
  KeepFirstError(m_error, access->Get_xValues(0, m_x));
  m_ascends = AreFiniteAndAscending(m_x);
}

CQTXError::ERRORCODES CAllConstProfileSSDImp::Get_Trace(unsigned int k,
                                                        std::vector<double>& trace) {
  // An error of the store itself goes before one of the reader.
  ERRORCODES error = Error();
  KeepFirstError(error, m_access->Get_Trace(k, trace));
  return error;
}

void CAllConstProfileSSDImp::Resample(std::span<const double> values, const std::vector<double>& x,
                                      std::vector<double>& y, const Addition& addition) const {
  if (m_ascends) return ResampleAscending(m_x, values, x, y, addition);
  const CheckedSpectrum ordered(m_x, values);
  // The addition is applied even without any point, because it may also weigh or replace what y
  // holds.
  if (ordered.x.empty()) return addition.Apply(x.size(), y, [](std::size_t) { return 0.0; });
  ResampleAscending(ordered.x, ordered.y, x, y, addition);
}

void CAllConstProfileSSDImp::ResampleAscending(std::span<const double> axis,
                                               std::span<const double> values,
                                               const std::vector<double>& x, std::vector<double>& y,
                                               const Addition& addition) const {
  if (m_mode == CSpectraSeqData::WINDOW_MAXIMUM) {
    StrongestInWindow strongestAt(axis, values, m_massAccuracy);
    addition.Apply(x.size(), y, [&](std::size_t k) {
      const std::optional<double> strongest = strongestAt(x[k]);
      // Next takes no mass and relies on the call for x[k] just before it.
      return strongest ? *strongest : strongestAt.Next();
    });
    return;
  }
  PositionCursor positionOf(axis);
  addition.Apply(x.size(), y,
                 [&](std::size_t k) { return InterpolateAt(positionOf(x[k]), values); });
}

}  // namespace ZELM::QTX
