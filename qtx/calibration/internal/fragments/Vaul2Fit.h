#pragma once

#include <optional>
#include <ostream>
#include <vector>

#include "qtx/calibration/CalibrateData.h"
#include "qtx/calibration/Vaul2CalibrationConstants.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"

namespace ZELM::QTX::internal {

// Finds the local, the global and the C0 polynomial of a VAUL2 calibration from the fragments of
// several parents.
//
// Simple local polynomials leave errors that are alike for all parents when the masses are scaled
// to one parent. The global polynomial takes these out, after which the constant terms of the local
// polynomials show how they depend on the parent mass. With that term known, the final local
// polynomials can have a high degree.
class Vaul2Fit {
 public:
  // Of the data, the CVaul2CalibrateData count that have a parent mass and a flight time for every
  // fragment. The first of their class has the settings. The strategy has the KWB correction.
  Vaul2Fit(const std::vector<CBaseCalibrateData*>& data, const CCalibratorImp& strategy);

  // Replaces the three kinds of polynomials. False, without a change, when no parent can be fitted.
  bool Run(CVaul2CalibrationConstants& constants);
  void TraceOutcome(int code) const;

 private:
  using Vector = std::vector<double>;

  // With its fragments that are heavy enough to count.
  struct Parent {
    double mass;
    double vaulTime;
    Vector fragmentMasses;
    Vector times;
  };
  struct LocalFit {
    CCalibPolynomial polynomial;
    CFunction function;
  };

  void ReadSettings(const std::vector<unsigned int>& degrees);
  std::optional<LocalFit> FitParent(const Parent& parent, const CFunction& correction,
                                    unsigned int order, const char* title) const;
  double FragmentMassAt(const LocalFit& local, double time) const;
  Vector EvalGlobalPolynomial() const;
  Vector FitC0Polynomial(const CFunction& correction) const;
  std::vector<CCalibPolynomial> FitFinalPolynomials(const CFunction& correction);
  CFunction Correction(const Vector& coefficients) const;

  template <class... Values>
  void Trace(const Values&... values) const;
  void TraceRow(const Vector& values) const;

  unsigned int m_globalOrder = 6;
  unsigned int m_stageOrder = 2;
  unsigned int m_finalOrder = 6;
  bool m_fitsGlobal = true;
  bool m_keepsGlobal = false;
  bool m_fitsC0 = true;
  bool m_isC0ThroughOrigin = true;
  std::ostream* m_trace = nullptr;

  std::vector<Parent> m_parents;               // by ascending mass
  SearchInterval m_scaledMasses = {1e6, 0.0};  // of the fragments
  SearchInterval m_roots;                      // of their masses, with a margin
  std::optional<CFunction> m_c0;               // once it is known
  double m_statisticalError = 0.0;
};

}  // namespace ZELM::QTX::internal
