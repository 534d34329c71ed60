/*
 * Models data by Gaussian peaks and supplies a fit with residuals and derivatives. Parameters come
 * from start and relative values through UpdateParameters(), which has to run after a change of
 * m_relative. In modes 2 to 4 m_heights solves for the heights whenever residuals are formed, so
 * derivatives are taken numerically; otherwise they are analytic. LinOptResiduum() forgets the
 * stored shapes before solving, while NumericDerivatives() keeps them between its steps to
 * evaluate fewer profiles.
 */
#include "qtx/numerics/fits/internal/MultipleGaussParameterFunctorImp.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/numerics/SpectrumFunction.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kCentreUnit = 0.1;   // of a centre's offset, in x units
constexpr double kDifference = 1e-8;  // of a parameter, for numeric derivatives
constexpr int kCut = 1;               // profiles end at 7 sigma

std::vector<double> RelativeStart(int count) {
  std::vector<double> relative;
  for (int k = 0; k < count; ++k) relative.insert(relative.end(), {0.0, 1.0, 0.5});
  return relative;
}

}  // namespace

CMultipleGaussParameterFunctorImp::CMultipleGaussParameterFunctorImp(int count, int mode)
    : RelativeParameterFunctorImp(RelativeStart(count)),
      m_count(std::max(count, 0)),
      m_mode(mode),
      m_heights(m_count) {
  // The common width comes first and once. For two peaks, mode 3 lists the indices 1, 0, 3, mode 2
  // lists 0, 1, 3, 4 and mode 5 lists 1, 2, 4, 5.
  if (HasCommonWidth() && count > 0) m_nonlinear.push_back(WIDTH);
  for (std::size_t first = 0; first < kValues * m_count; first += kValues) {
    if (1 <= mode && mode <= 3) m_nonlinear.push_back(first + CENTRE);
    if (mode == 1 || mode == 2 || mode == 5) m_nonlinear.push_back(first + WIDTH);
    if (mode == 1 || mode == 5) m_nonlinear.push_back(first + HEIGHT);
  }
}

void CMultipleGaussParameterFunctorImp::UpdateParameters() {
  for (std::size_t first = 0; first < m_parameters.size(); first += kValues) {
    const std::size_t centre = first + CENTRE;
    // With start widths 2 and 5 and a common factor of 1.5, both peaks get the width 3.
    const std::size_t width = HasCommonWidth() ? WIDTH : first + WIDTH;
    const std::size_t height = first + HEIGHT;
    m_parameters[centre] = m_start[centre] + kCentreUnit * m_relative[centre];
    m_parameters[first + WIDTH] = m_start[width] * m_relative[width];
    m_parameters[height] = m_start[height] * m_relative[height];
  }
}

double CMultipleGaussParameterFunctorImp::Sum(double x, int mode) const {
  double sum = 0.0;
  for (std::size_t first = 0; first < m_parameters.size(); first += kValues) {
    if (!HasLinearHeights(mode) && !IsValid(first / kValues)) continue;
    const double* peak = &m_parameters[first];
    sum += CSpectrumFunction::Gaussian(x, peak[CENTRE], peak[WIDTH], peak[HEIGHT], kCut);
  }
  return sum;
}

int CMultipleGaussParameterFunctorImp::LinOptResiduum(const std::vector<double>& x,
                                                      std::vector<double>& y, int mode) {
  if (m_parameters.empty()) return 0;
  if (mode < 1) mode = m_mode;
  if (!HasLinearHeights(mode)) {
    for (std::size_t i = 0; i < x.size(); ++i) y[i] = Sum(x[i], mode) - y[i];
    return 0;
  }
  // x may differ from the last call, and an unchanged shape would then keep a profile of the old
  // points.
  m_profiled.clear();
  return SolveHeights(x, y) ? 1 : 0;
}

void CMultipleGaussParameterFunctorImp::EvaluateProfile(const std::vector<double>& x,
                                                        std::size_t peak, double height) {
  const double* values = &m_parameters[kValues * peak];
  m_profile.resize(x.size());
  CSpectrumFunction::Gaussian(x.begin(), m_profile.begin(), static_cast<int>(x.size()),
                              values[CENTRE], values[WIDTH], height, false, kCut);
}

// Evaluates the profiles of those peaks alone that have another shape than in the last call.
bool CMultipleGaussParameterFunctorImp::SolveHeights(const std::vector<double>& x,
                                                     std::vector<double>& y) {
  const bool isNewData = m_profiled.empty();
  m_profiled.resize(m_count);
  for (std::size_t k = 0; k < m_count; ++k) {
    const Shape shape{m_parameters[kValues * k + CENTRE], m_parameters[kValues * k + WIDTH]};
    if (!isNewData && m_profiled[k] == shape) continue;
    // Evaluated at the start height, the profile gets an amplitude that is directly the relative
    // factor of the height.
    const double height = m_start[kValues * k + HEIGHT];
    EvaluateProfile(x, k, height);
    m_heights.SetProfile(k, 0, m_profile, height);
    m_profiled[k] = shape;
  }
  if (!m_heights.Fit(std::span(y).first(x.size()))) return false;
  for (std::size_t k = 0; k < m_count; ++k) {
    m_relative[kValues * k + HEIGHT] = m_heights.Amplitudes()[k];
  }
  UpdateParameters();
  return true;
}

int CMultipleGaussParameterFunctorImp::CalcDerivMat(const std::vector<double>& x,
                                                    const std::vector<double>& y,
                                                    double* jacobian) {
  if (m_parameters.empty()) return 0;
  return HasLinearHeights(m_mode) ? NumericDerivatives(x, y, jacobian)
                                  : AnalyticDerivatives(x, jacobian);
}

int CMultipleGaussParameterFunctorImp::AnalyticDerivatives(const std::vector<double>& x,
                                                           double* jacobian) {
  std::size_t written = 0;
  std::size_t profiled = m_count;
  for (const std::size_t index : m_nonlinear) {
    const std::size_t k = index / kValues;
    // The indices of a peak are adjacent in m_nonlinear, so one profile of unit height serves all
    // its derivatives; m_count stands for no peak yet. Excluded peaks give zeros.
    if (k != profiled) EvaluateProfile(x, k, IsValid(k) ? 1.0 : 0.0);
    profiled = k;

    const double* start = &m_start[kValues * k];
    const double* peak = &m_parameters[kValues * k];
    for (std::size_t i = 0; i < x.size(); ++i) {
      const double z = (x[i] - peak[CENTRE]) / peak[WIDTH];
      // The derivative of h * exp(-z * z / 2) by the centre, which times z is that by the width.
      // The factors below convert to relative values. With h = 10, a profile of 0.6, z = 1 and
      // width 2 it is 3, and 0.3 per unit of the centre's offset.
      const double slope = peak[HEIGHT] * m_profile[i] * z / peak[WIDTH];
      switch (index % kValues) {
        case CENTRE:
          *jacobian++ = kCentreUnit * slope;
          break;
        case WIDTH:
          *jacobian++ = start[WIDTH] * slope * z;
          break;
        default:
          *jacobian++ = start[HEIGHT] * m_profile[i];
      }
    }
    // With all centres fixed, the zeros of excluded peaks count as well.
    if (m_mode == 5 || IsValid(k)) written += x.size();
  }
  // Zeros of excluded peaks are written in mode 1 but not counted: two peaks, one of them
  // excluded, at 100 points write 600 values and return 300.
  return static_cast<int>(written);
}

int CMultipleGaussParameterFunctorImp::NumericDerivatives(const std::vector<double>& x,
                                                          const std::vector<double>& y,
                                                          double* jacobian) {
  std::vector<double> base = y;
  if (LinOptResiduum(x, base, m_mode) == 0) return 0;
  // Taken after the solution, so that it includes the heights belonging to the base.
  const std::vector<double> relative = m_relative;
  std::vector<double> moved;
  for (const std::size_t index : m_nonlinear) {
    const double value = relative[index];
    double difference = value == 0.0 ? kDifference : kDifference * std::abs(value);
    const double before = m_parameters[index];
    if (index % kValues == CENTRE) {
      // Far from zero a centre moves by whole roundings: at least by a few, and by what they make.
      constexpr double kFewRoundings = 4.0 * std::numeric_limits<double>::epsilon();
      // At a centre of 1e7, a difference of 1e-8 becomes about 8.9e-8, a move of 8.9e-9 in x.
      difference = std::max(difference, kFewRoundings * std::abs(before) / kCentreUnit);
    }
    m_relative[index] = value + difference;
    UpdateParameters();
    if (index % kValues == CENTRE) difference = (m_parameters[index] - before) / kCentreUnit;
    moved = y;
    // Without a solution the derivatives by this parameter become 0.
    if (!SolveHeights(x, moved)) moved = base;
    for (std::size_t i = 0; i < x.size(); ++i) {
      *jacobian++ = (moved[i] - base[i]) / difference;
    }
    // SolveHeights() can have overwritten the height factors too, so the whole vector is restored.
    m_relative = relative;
  }
  // Until here m_parameters still belongs to the last moved value.
  UpdateParameters();
  return static_cast<int>(m_nonlinear.size() * x.size());
}

}  // namespace ZELM::QTX
