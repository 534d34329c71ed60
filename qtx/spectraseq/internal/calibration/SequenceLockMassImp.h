#pragma once

#include "qtx/spectraseq/internal/calibration/SequenceFilterImp.h"

namespace ZELM::QTX {

// Finds the lock peaks of a run and gives every spectrum a calibrator without their drift. A run
// that fails leaves an empty result.
class CSequenceLockMassImp
    : public internal::SequenceStrategy<CSpectraSeqLockMassParameter, CSequenceLockMassResult> {
 public:
  ERRORCODES Filter(const ISpectraSeqAccess* reader, ISpectraSeqWrite*,
                    const internal::LongOperation& operation) override;
};

}  // namespace ZELM::QTX
