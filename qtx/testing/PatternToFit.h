/*
 * Builds the input of a fit whose right answer is known. The constructor sums one peak per height
 * into a noise-free curve, DrawNoise lays noise over it, and Task hands out the data with the
 * starting guess. Without a call of DrawNoise the data stay clean and the scatter is 0.
 */
#pragma once

#include <random>
#include <vector>

#include "qtx/kirn/internal/fit/MrqKirn.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX::internal {

// A spectrum with one simulated isotope pattern, and a guess at it that is a little off.
struct PatternToFit {
  static constexpr double kFirstMass = 990.0, kStep = 0.02;
  static constexpr double kMass = 1000.007, kSigma = 0.05;

  // The heights are relative, and `area` is that of a peak of height 1.
  PatternToFit(const std::vector<double>& heights, double area, double tau = 0.0, int points = 1300,
               double sigma = kSigma) {
    calibrator.SetIndexLimits(0, points - 1);
    pattern.charge = 1;
    pattern.intensitiesTheory = heights;
    clean.resize(points);
    for (std::size_t k = 0; k < heights.size(); ++k) {
      // The theory lies 0.012 above the simulated peaks, for the first one 1000.019 against
      // 1000.007, so the two do not coincide.
      pattern.massesTheory.push_back(kMass + k + 0.012);
      for (int i = 0; i < points; ++i) {
        clean[i] += CSpectrumFunction::EMGaussian(kFirstMass + kStep * i, kMass + k, sigma, tau,
                                                  area * heights[k]);
      }
    }
    data.n_data_points = points;
    data.m_intensitiesData = data.m_intensitiesResidual = clean;
    // For a sigma of 0.05 this guess is 0.14, while a Gaussian without a tail is about 2.355
    // sigma, or 0.118, wide at half maximum.
    peak = {.mass = kMass, .width = 2.8 * sigma};
  }
  // The member data is built with the address of this object's own calibrator, which a memberwise
  // copy would not replace.
  PatternToFit(const PatternToFit&) = delete;

  // Starts from the clean curve each time, so the noise of repeated calls does not add up. The
  // generator runs on between calls, and m_intensitiesData stays free of noise.
  void DrawNoise(double noise) {
    std::normal_distribution<double> normal(0.0, noise);
    for (std::size_t i = 0; i < clean.size(); ++i)
      data.m_intensitiesResidual[i] = clean[i] + normal(random);
    scatter = noise;
  }

  FitTask Task() const { return {data, kind, pattern, peak, kSigmaOfWidth * peak.width, scatter}; }

  CCalibrator calibrator = Linear(kFirstMass, kStep);
  CKirnInputData data{&calibrator};
  KirnKind kind;
  tagKirnPattern pattern;
  tagKirnPeak peak;  // the first
  double scatter = 0.0;
  std::vector<double> clean;
  std::mt19937 random;
};

}  // namespace ZELM::QTX::internal
