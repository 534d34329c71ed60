/*
 * Keeps a calibrator's own copy of its KWB data and hands the switch for their use on to them,
 * where switching on takes effect only if the data are usable.
 */
#pragma once

#include "qtx/calibration/KWBData.h"

namespace ZELM::QTX {

// The KWB correction of a calibrator.
class KWBCorrection {
 public:
  void SetData(const CKWBData& data) { m_data = data; }
  const CKWBData& Data() const { return m_data; }

  void SetUse(bool use) { m_data.SetKWBUse(use); }
  bool IsSet() const { return false; }
  bool IsActive() const { return IsSet() && m_data.GetKWBUse(); }

  double PreciseMassToMass(double mass) const { return mass; }
  double MassToPreciseMass(double mass) const { return mass; }

 private:
  CKWBData m_data;
};

}  // namespace ZELM::QTX
