#include "qtx/calibration/internal/fragments/Vaul2Fit.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/Vaul2CalibrateData.h"
#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/RobustPolynomFit.h"

// The flight time of a fragment, less the VAUL time, is nearly a polynomial in the root of its
// mass, with coefficients that differ from parent to parent (a local polynomial). What is known are
// the fragments of some parents, and what is wanted holds for any parent.
//
// All times scale with the root of the parent mass, so the fragments of all parents can be laid
// over each other by scaling their masses to one reference parent. The steps:
//
//   1. Simple local polynomials are fitted, and the mass errors that they leave are collected over
//      the scaled mass. One polynomial through all of them, the global one, gives corrected masses,
//      to which the local polynomials are fitted again; ten turns are ample.
//   2. The constant terms of the local polynomials depend smoothly on the root of the parent mass:
//      the C0 polynomial. With it they are no longer free, which step 1 repeated makes use of.
//   3. The final local polynomials have a high degree, since their constant terms are known. The
//      global polynomial enters them only if the settings keep it.
//
// The mass of the reference parent is that of a common calibrant; any other would do. No polynomial
// has more coefficients than its data determine.

namespace ZELM::QTX::internal {
namespace {

using Vector = std::vector<double>;

constexpr double kLightestFragment = 60.0;  // exclusive
constexpr double kReferenceParent = 2465.0;

// A least-squares polynomial, with a given constant term if there is one; empty when there is none.
Vector FitPolynomial(const Vector& x, const Vector& y, std::size_t degree,
                     std::optional<double> constant = {}) {
  CRobustPolynomFit fit;
  Vector coefficients;
  if (fit.Init(x, y, static_cast<int>(degree)) != CQTXError::QTX_OK) return {};
  if (constant) {
    fit.SetCoefficientFlag(0, 0);
    fit.SetCoefficient(*constant, 0);
  }
  fit.FitAndGetCoefficients(coefficients);
  return coefficients;
}

// What is left of a scaled mass when the correction is undone on that which a local fit gives.
double Residual(const CFunction& correction, double scaledMass, double scaledFittedMass) {
  constexpr double kReach = 50.0;
  const SearchInterval masses = {scaledFittedMass - kReach, scaledFittedMass + kReach};
  return scaledMass - masses.Inverse(correction, scaledFittedMass, scaledFittedMass);
}

}  // namespace

template <class... Values>
void Vaul2Fit::Trace(const Values&... values) const {
  if (m_trace != nullptr) (*m_trace << ... << values) << '\n';
}

void Vaul2Fit::TraceRow(const Vector& values) const {
  if (m_trace == nullptr) return;
  for (const double value : values) *m_trace << value << ';';
  *m_trace << '\n';
}

void Vaul2Fit::TraceOutcome(int code) const {
  Trace("VAUL2 calibration Done. ErrorCode:", code, "\nStatistical Error:", m_statisticalError);
}

Vaul2Fit::Vaul2Fit(const std::vector<CBaseCalibrateData*>& data, const CCalibratorImp& strategy) {
  constexpr double kMarginOfRoots = 5.0;
  bool hasSettings = false;
  double lightest = 1e6, heaviest = 0.0;
  Vector times, masses;
  for (CBaseCalibrateData* element : data) {
    auto* fragments = dynamic_cast<CVaul2CalibrateData*>(element);
    if (fragments == nullptr) continue;
    if (!hasSettings) {
      ReadSettings(fragments->Get_PolynomialDegrees());
      if (fragments->Get_DebugMode() != 0) m_trace = &fragments->Get_DebugInfo();
      hasSettings = true;
    }
    fragments->Get_RawData(times);
    fragments->Get_RefData(masses);
    Parent parent = {fragments->Get_ParentMass(), fragments->Get_VAULTime(), {}, {}};
    if (times.size() != masses.size() || !(parent.mass > 0.0) || !AllFinite(times) ||
        !AllFinite(masses) || !std::isfinite(parent.mass + parent.vaulTime)) {
      continue;
    }
    for (std::size_t i = 0; i < masses.size(); ++i) {
      const double scaled = masses[i] / parent.mass * kReferenceParent;
      lightest = std::min(lightest, masses[i]);
      heaviest = std::max(heaviest, masses[i]);
      m_scaledMasses.high = std::max(m_scaledMasses.high, scaled);
      if (masses[i] <= kLightestFragment) continue;
      m_scaledMasses.low = std::min(m_scaledMasses.low, scaled);
      parent.fragmentMasses.push_back(strategy.PreciseMassToMass(masses[i]));
      parent.times.push_back(times[i]);
    }
    if (DistinctCount(parent.fragmentMasses) >= 2) m_parents.push_back(parent);
  }
  std::ranges::stable_sort(m_parents, {}, &Parent::mass);
  m_roots = {std::sqrt(std::max(lightest, 0.0)) - kMarginOfRoots,
             std::sqrt(heaviest) + kMarginOfRoots};
  if (m_trace != nullptr) m_trace->clear();
}

void Vaul2Fit::ReadSettings(const std::vector<unsigned int>& degrees) {
  if (degrees.empty() || degrees.size() > 4) return;
  m_globalOrder = degrees[0];
  if (degrees.size() >= 2) m_stageOrder = degrees[1];
  m_finalOrder = degrees[degrees.size() >= 3 ? 2 : 0];

  const int fullCode = degrees.size() == 4 ? static_cast<int>(degrees[3]) : 0;
  m_keepsGlobal = fullCode > 10;
  const int code = m_keepsGlobal ? fullCode % 10 : fullCode;
  m_fitsGlobal = code < 1 || code > 3;
  m_fitsC0 = code != 3 && code != 5;
  m_isC0ThroughOrigin = code != 2 && code != 4;
}

CFunction Vaul2Fit::Correction(const Vector& coefficients) const {
  return PowerSeries(coefficients, m_scaledMasses.low, m_scaledMasses.high);
}

// The flight times of one parent over the roots of its corrected fragment masses.
std::optional<Vaul2Fit::LocalFit> Vaul2Fit::FitParent(const Parent& parent,
                                                      const CFunction& correction,
                                                      unsigned int order, const char* title) const {
  Trace("Parent;TVaul;");
  TraceRow({parent.mass, parent.vaulTime});
  Trace("Fitting local polynomial order:", order);
  Trace("FragmentMass;TOF;CorrectedFragmentMass;TOF-TVaul;sqrt(CorrectedFragmentMass);");
  const double scale = kReferenceParent / parent.mass;
  Vector roots, times;
  for (std::size_t i = 0; i < parent.times.size(); ++i) {
    const double corrected = correction(parent.fragmentMasses[i] * scale) / scale;
    if (!(corrected > 0.0)) continue;
    roots.push_back(std::sqrt(corrected));
    times.push_back(parent.times[i] - parent.vaulTime);
    TraceRow({parent.fragmentMasses[i], parent.times[i], corrected, times.back(), roots.back()});
  }
  Trace("");
  if (roots.empty()) return std::nullopt;

  std::optional<double> constant;
  if (m_c0) {
    constant = (*m_c0)(std::sqrt(parent.mass));
    Trace("Presetting c(0)=", *constant);
  }
  const Vector coefficients =
      FitPolynomial(roots, times, DistinctCount(roots, std::size_t{order} + 1) - 1, constant);
  if (coefficients.empty()) return std::nullopt;
  Trace(title);
  TraceRow(coefficients);
  const auto [low, high] = std::ranges::minmax(roots);
  return LocalFit{{coefficients, parent.mass, low, high}, PowerSeries(coefficients, low, high)};
}

// A time that the fit does not reach counts as the middle of the range.
double Vaul2Fit::FragmentMassAt(const LocalFit& local, double time) const {
  return std::pow(m_roots.Inverse(local.function, time, 0.5 * (m_roots.low + m_roots.high)), 2);
}

// Fits the local polynomials and the correction of the masses in turn.
Vector Vaul2Fit::EvalGlobalPolynomial() const {
  constexpr int kIterations = 10;
  constexpr double kOutlierFactor = 10.0;
  Trace("EvalGlobalPolynomial");
  Vector coefficients = {0.0, 1.0};
  double errorBefore = 1e6;
  for (int iteration = 0; iteration < kIterations; ++iteration) {
    Trace("Loop:", iteration);
    const CFunction correction = Correction(coefficients);
    Vector masses, massDifferences, times, timeDifferences;
    double sumOfSquares = 0.0;
    for (const Parent& parent : m_parents) {
      const auto local =
          FitParent(parent, correction, m_stageOrder, "Local polynomial coefficients:");
      const double scale = kReferenceParent / parent.mass;
      for (std::size_t i = 0; local && i < parent.times.size(); ++i) {
        const double mass = parent.fragmentMasses[i];
        const double time = parent.times[i] - parent.vaulTime;
        const double fitted = FragmentMassAt(*local, time);
        masses.push_back(mass * scale);
        massDifferences.push_back((mass - fitted) * scale);
        times.push_back(time * std::sqrt(scale));
        timeDifferences.push_back((local->function(std::sqrt(mass)) - time) * std::sqrt(scale));
        const double residual = Residual(correction, mass * scale, fitted * scale);
        if (std::abs(residual) < kOutlierFactor * errorBefore) sumOfSquares += residual * residual;
      }
    }
    if (masses.empty()) break;
    Trace("Input Data for global polynomial order:", m_globalOrder);
    Trace("Global Polynomial is calculated from Mass and MassDiff.\nMass;MassDiff;Time;TimeDiff;");
    for (std::size_t i = 0; i < masses.size(); ++i) {
      TraceRow({masses[i], massDifferences[i], times[i], timeDifferences[i]});
    }
    const double error = std::sqrt(sumOfSquares / masses.size());
    Trace("Error:", error, "ErrorOld:", errorBefore);
    errorBefore = error;

    coefficients = FitPolynomial(masses, massDifferences,
                                 DistinctCount(masses, std::size_t{m_globalOrder} + 1) - 1);
    coefficients.resize(std::max<std::size_t>(coefficients.size(), 2));
    for (double& coefficient : coefficients) coefficient = -coefficient;
    coefficients[1] += 1.0;
    Trace("Global polynomial coefficients:");
    TraceRow(coefficients);
  }
  Trace("Global polynomial finished.\n\n");
  return coefficients;
}

// A parabola, as far as the parents determine one; a single parent gives a line through the origin.
Vector Vaul2Fit::FitC0Polynomial(const CFunction& correction) const {
  constexpr std::size_t kDegree = 2;
  Trace(
      "\nCalculateC0Polynomial\nFor each parent mass calculate a polynomial.\n"
      "Collect the C0 values of these polynomials.");
  Vector roots, constants;
  for (const Parent& parent : m_parents) {
    const auto local =
        FitParent(parent, correction, m_stageOrder, "Local polynomial coefficients:");
    if (!local) continue;
    roots.push_back(std::sqrt(parent.mass));
    constants.push_back(local->polynomial.m_vdCoefficients[0]);
  }
  const std::size_t parents = DistinctCount(roots);
  Vector coefficients = m_isC0ThroughOrigin || parents <= 1
                            ? FitPolynomial(roots, constants, std::min(kDegree, parents), 0.0)
                            : FitPolynomial(roots, constants, std::min(kDegree, parents - 1));
  coefficients.resize(kDegree + 1);

  Trace("Fitting c0 polynomial from:\nParentMass;sqrt(ParentMass);C0;");
  for (std::size_t i = 0; i < roots.size(); ++i)
    TraceRow({roots[i] * roots[i], roots[i], constants[i]});
  Trace("C0 polynomial order:", kDegree, "\nC0 polynomial coefficients:");
  TraceRow(coefficients);
  Trace("\nC0 polynomial finished.\n\n");
  return coefficients;
}

std::vector<CCalibPolynomial> Vaul2Fit::FitFinalPolynomials(const CFunction& correction) {
  std::vector<CCalibPolynomial> polynomials;
  Vector residuals;
  for (const Parent& parent : m_parents) {
    Trace("");
    const auto local =
        FitParent(parent, correction, m_finalOrder, "Parent Polynomial coefficients:");
    if (!local) continue;
    polynomials.push_back(local->polynomial);
    const double scale = kReferenceParent / parent.mass;
    for (std::size_t i = 0; i < parent.times.size(); ++i) {
      const double fitted = FragmentMassAt(*local, parent.times[i] - parent.vaulTime);
      residuals.push_back(Residual(correction, parent.fragmentMasses[i] * scale, fitted * scale));
    }
  }
  m_statisticalError =
      residuals.empty() ? 0.0 : std::sqrt(SumOfSquares(residuals) / residuals.size());
  return polynomials;
}

bool Vaul2Fit::Run(CVaul2CalibrationConstants& constants) {
  if (m_parents.empty()) return false;
  Vector global = {0.0, 1.0}, c0;
  if (m_fitsGlobal) {
    Trace("Compute global polynomial initially.\n");
    global = EvalGlobalPolynomial();
  }
  if (m_fitsC0) {
    c0 = FitC0Polynomial(Correction(global));
    m_c0 = PowerSeries(c0, m_roots.low, m_roots.high);
    if (m_fitsGlobal) {
      Trace("Compute global polynomial again with C0 fixed.\n");
      global = EvalGlobalPolynomial();
    }
  }
  Trace("Now Computing local polynomials.\n");
  if (m_keepsGlobal) {
    Trace("Take the global polynomial into account.\n");
  } else {
    Trace("Ignoring the global polynomial from here on.\n");
    std::ranges::fill(global, 0.0);
    global[1] = 1.0;
  }
  const std::vector<CCalibPolynomial> locals = FitFinalPolynomials(Correction(global));
  if (locals.empty()) return false;
  constants.m_vLocalPolynomials = locals;
  constants.m_GlobalPolynomialRef = {global, kReferenceParent, m_scaledMasses.low,
                                     m_scaledMasses.high};
  constants.m_vdC0Coefficients = c0;
  return true;
}

}  // namespace ZELM::QTX::internal
