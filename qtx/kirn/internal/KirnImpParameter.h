#pragma once

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CKirnFinderImp;

// Base of the four steps of the annotation. A step works on the finder that owns it, and answers
// KIRNIMP_NOTME when it is asked for the work of another.
class CKirnImpParameter : public CParameter {
 public:
  virtual int Do_AbInitioBaseline(CKirnFinderImp*) { return CQTXError::KIRNIMP_NOTME; }
  virtual int Do_DetectPeaks(CKirnFinderImp*) { return CQTXError::KIRNIMP_NOTME; }
  virtual int Do_KirnPeak(CKirnFinderImp*) { return CQTXError::KIRNIMP_NOTME; }
  virtual int Do_PeakFit(CKirnFinderImp*) { return CQTXError::KIRNIMP_NOTME; }

  int GetStep() const { return m_nStep; }  // from 1 to 4, in the order above

 protected:
  explicit CKirnImpParameter(int step) : m_nStep(step) {}

 private:
  int m_nStep;
};

}  // namespace ZELM::QTX
