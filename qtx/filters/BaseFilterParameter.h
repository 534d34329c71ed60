#pragma once

#include "qtx/filters/internal/CalibratedRange.h"
#include "qtx/foundation/internal/Kind.h"

namespace ZELM::QTX {

// What all filters can be told: the range of masses that they work on, and the calibrator of the
// spectrum.
//
// The range counts for the median, hierarchical, convex hull, top hat and local histogram
// baselines, the smoothing of chemical noise and the filter that gives the histogram noise. All
// others work on the whole signal.
class CBaseFilterParameter : public CParameter, public internal::CalibratedRange {
 public:
  using Family = CBaseFilterParameter;

  // A new object of the same class and contents, owned by the caller.
  CBaseFilterParameter* Copy() const { return DoCopy(); }

  // Takes over everything from an object of the same class, else range and calibrator alone.
  virtual CBaseFilterParameter& operator=(const CBaseFilterParameter& other) {
    SetVariables(other);
    return *this;
  }

 protected:
  CBaseFilterParameter() = default;
  CBaseFilterParameter(const CBaseFilterParameter&) = default;

  virtual CBaseFilterParameter* DoCopy() const = 0;
  virtual void InvalidateParameter() = 0;  // unsets everything
  void SetVariables(const CBaseFilterParameter& other) {
    internal::CalibratedRange::operator=(other);
  }
};

}  // namespace ZELM::QTX
