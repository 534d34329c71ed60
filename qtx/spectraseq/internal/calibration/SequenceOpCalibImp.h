#pragma once

#include "qtx/spectraseq/internal/calibration/SequenceFilterImp.h"

namespace ZELM::QTX {

// Leads a run through CFilterBase::SPECTRA_SEQ_OP_CALIB: once to collect calibrants, unless they
// are given, and once to recalibrate every spectrum against them.
class CSequenceOpCalibImp
    : public internal::SequenceStrategy<CSequenceOpCalibParameter, CSequenceOpCalibResult> {
 public:
  ERRORCODES Filter(const ISpectraSeqAccess* reader, ISpectraSeqWrite* writer,
                    const internal::LongOperation& operation) override;
};

}  // namespace ZELM::QTX
