#pragma once

#include <algorithm>

#include "qtx/foundation/internal/Kind.h"

namespace ZELM::QTX {

// Settings of the running quantile. All of them always have a value.
class CRunningMedianParameter : public CParameter {
 public:
  using IdentifiedClass = CRunningMedianParameter;
  static constexpr E_PARAMETER_CLASSES kClassID = RUNNING_MEDIAN_PARAMETER;
  static constexpr double kDefaultQuantile = 0.5;
  static constexpr unsigned int kDefaultWindowWidth = 10000;
  static constexpr bool kDefaultDataMasking = true;

  E_PARAMETER_CLASSES GetClassID() const override { return kClassID; }
  // A new object, owned by the caller.
  virtual CRunningMedianParameter* Copy() const { return new CRunningMedianParameter(*this); }
  // Takes over the settings of an object of the same class; any other gives the defaults.
  virtual CRunningMedianParameter& operator=(const CParameter& other) {
    const auto* same = internal::AsExactly<CRunningMedianParameter>(other);
    return *this = same != nullptr ? *same : CRunningMedianParameter();
  }
  virtual void Set_Defaults() { m_own = {}; }

  // 0 for the minimum, 0.5 for the median, which is the default, 1 for the maximum; clamped.
  bool Set_Quantile(double quantile) {
    return Store(m_own.quantile, quantile > 0.0 ? std::min(quantile, 1.0) : 0.0);
  }
  bool Get_Quantile(double& quantile) const { return Store(quantile, m_own.quantile); }
  // In points; at least 3, and 10000 by default.
  bool Set_WindowWidth(unsigned int width) { return Store(m_own.windowWidth, std::max(width, 3u)); }
  bool Get_WindowWidth(unsigned int& width) const { return Store(width, m_own.windowWidth); }
  // Leaves out the points without intensity, unless it is switched off.
  bool Set_DataMasking(bool use) { return Store(m_own.dataMasking, use); }
  bool Get_DataMasking(bool& use) const { return Store(use, m_own.dataMasking); }

 private:
  template <class T>
  static bool Store(T& target, T value) {
    target = value;
    return true;
  }

  struct {
    double quantile = kDefaultQuantile;
    unsigned int windowWidth = kDefaultWindowWidth;
    bool dataMasking = kDefaultDataMasking;
  } m_own;
};

}  // namespace ZELM::QTX
