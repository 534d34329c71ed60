#pragma once

#include <optional>

#include "qtx/calibration/KWBData.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX::internal {

// The KWB correction at work: the function from precise mass to mass that the data describe, and
// its inverse. Beyond the mass range of the data the correction fades out. While it is off, or
// without coefficients, both directions are the identity.
class KWBCorrection {
 public:
  // Data without coefficients keep the function that was there.
  void SetData(const CKWBData& data);
  const CKWBData& Data() const { return m_data; }

  void SetUse(bool use) { m_data.SetKWBUse(use); }
  bool IsSet() const { return m_function.has_value(); }
  bool IsActive() const { return IsSet() && m_data.GetKWBUse(); }

  double PreciseMassToMass(double mass) const;
  // A mass without a precise mass near it stays as it is.
  double MassToPreciseMass(double mass) const;

 private:
  CKWBData m_data;
  std::optional<CFunction> m_function;
  double m_largestShift = 0.0;  // at the ends of the mass range
};

}  // namespace ZELM::QTX::internal
