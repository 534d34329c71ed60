/*
 * Evaluates a pattern as the sum of its peaks, at one x or at a whole axis. The base class keeps
 * the position of the first peak and the distances of the others from it, so moving the pattern
 * changes one number. Derived classes supply the shape of a single peak, once as a value and once
 * as an addition to y.
 */
#include "qtx/numerics/fits/PatternFunctor.h"

#include "qtx/numerics/SpectrumFunction.h"

namespace ZELM::QTX {

CPatternFunctor::CPatternFunctor(const std::vector<double>& positions,
                                 const std::vector<double>& intensities)
    : m_distances(positions), m_intensities(intensities) {
  // Gives every position an intensity: {1.0, 0.5} for three positions becomes {1.0, 0.5, 0.0}, and
  // surplus values are dropped. The evaluations rely on equal lengths when they index both vectors
  // with k.
  m_intensities.resize(positions.size());
  if (positions.empty()) {
    SetErrorCode(CQTXError::PARAMETERFUNCTOR_EXCEPTION);
    return;
  }
  m_position = positions.front();
  for (double& distance : m_distances) distance -= m_position;
}

double CPatternFunctor::operator()(double x) const {
  double sum = 0.0;
  for (std::size_t k = 0; k < m_distances.size(); ++k) {
    sum += PeakAt(x, m_position + m_distances[k], m_intensities[k]);
  }
  return sum;
}

void CPatternFunctor::operator()(const std::vector<double>& x, std::vector<double>& y) const {
  // AddPeak adds to what is there, so y has to start at 0 with one value for each x. For this
  // reason y must not be the same vector as x.
  y.assign(x.size(), 0.0);
  for (std::size_t k = 0; k < m_distances.size(); ++k) {
    AddPeak(x, y, m_position + m_distances[k], m_intensities[k]);
  }
}

double CGaussPatternFunctor::PeakAt(double x, double position, double intensity) const {
  return CSpectrumFunction::Gaussian(x, position, m_sigma, intensity, 1);
}

void CGaussPatternFunctor::AddPeak(const std::vector<double>& x, std::vector<double>& y,
                                   double position, double intensity) const {
  CSpectrumFunction::Gaussian(x.begin(), y.begin(), static_cast<int>(x.size()), position, m_sigma,
                              intensity, true, 1);
}

CEMGPatternFunctor::CEMGPatternFunctor(const std::vector<double>& positions, double sigma,
                                       double tau, const std::vector<double>& intensities)
    : CPatternFunctor(positions, intensities), m_sigma(sigma), m_tau(tau) {
  CSpectrumFunction shape;
  double xMax, yMax;
  shape.EMGMaximum(xMax, yMax, 0.0, sigma, tau, 1.0);
  // The shape is the same for all peaks, so one maximum is enough. A peak of area 1 has the height
  // yMax, so the area 1 / yMax gives the height 1, and an intensity of 3 becomes the area 3 /
  // yMax. On failure the factor stays 0 and the error code tells why.
  if (shape.GetErrorCode() == CQTXError::QTX_OK) {
    m_areaOfUnitHeight = 1.0 / yMax;
  } else {
    SetErrorCode(shape.GetErrorCode());
  }
}

double CEMGPatternFunctor::PeakAt(double x, double position, double intensity) const {
  return CSpectrumFunction::EMGaussian(x, position, m_sigma, m_tau, m_areaOfUnitHeight * intensity);
}

void CEMGPatternFunctor::AddPeak(const std::vector<double>& x, std::vector<double>& y,
                                 double position, double intensity) const {
  CSpectrumFunction::EMGaussian(x.begin(), y.begin(), static_cast<int>(x.size()), position, m_sigma,
                                m_tau, m_areaOfUnitHeight * intensity, true, 0);
}

}  // namespace ZELM::QTX
