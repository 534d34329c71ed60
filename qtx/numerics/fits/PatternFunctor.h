#pragma once

#include <vector>

#include "qtx/numerics/fits/DoubleFunctor.h"

namespace ZELM::QTX {

// A pattern of peaks of one shape, such as the isotope peaks of an ion: a position and an intensity
// for each peak. It moves as a whole, and its own position is that of its first peak.
//
// Evaluate it at many positions in ascending order. A model of several patterns reads the range of
// a pattern as the indices of the first and the last data point that it covers.
class CPatternFunctor : public CDoubleFunctor {
 public:
  double operator()(double x) const override;
  void operator()(const std::vector<double>& x, std::vector<double>& y) const override;

  // Moves the first peak to the position, and the others with it.
  void SetPosition(double position) { m_position = position; }

 protected:
  CPatternFunctor() = default;
  // Missing intensities are 0. Without positions the pattern is empty, and its error code says so.
  CPatternFunctor(const std::vector<double>& positions, const std::vector<double>& intensities);

  // The value of a single peak, and its values added to those of y.
  virtual double PeakAt(double x, double position, double intensity) const = 0;
  virtual void AddPeak(const std::vector<double>& x, std::vector<double>& y, double position,
                       double intensity) const = 0;

 private:
  double m_position = 0.0;
  std::vector<double> m_distances;    // of the peaks from the first one
  std::vector<double> m_intensities;  // one for each peak
};

// Gaussian peaks that end at 7 sigma; the intensities are their heights.
class CGaussPatternFunctor : public CPatternFunctor {
 public:
  CGaussPatternFunctor() = default;
  CGaussPatternFunctor(const std::vector<double>& positions, double sigma,
                       const std::vector<double>& intensities)
      : CPatternFunctor(positions, intensities), m_sigma(sigma) {}

 private:
  double PeakAt(double x, double position, double intensity) const override;
  void AddPeak(const std::vector<double>& x, std::vector<double>& y, double position,
               double intensity) const override;

  double m_sigma = 0.0;
};

// Exponentially modified Gaussian peaks; the intensities are the heights of their maxima.
class CEMGPatternFunctor : public CPatternFunctor {
 public:
  CEMGPatternFunctor() = default;
  CEMGPatternFunctor(const std::vector<double>& positions, double sigma, double tau,
                     const std::vector<double>& intensities);

 private:
  double PeakAt(double x, double position, double intensity) const override;
  void AddPeak(const std::vector<double>& x, std::vector<double>& y, double position,
               double intensity) const override;

  double m_sigma = 0.0;
  double m_tau = 0.0;
  double m_areaOfUnitHeight = 0.0;
};

}  // namespace ZELM::QTX
