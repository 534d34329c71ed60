#pragma once

#include <algorithm>
#include <boost/make_shared.hpp>
#include <random>
#include <utility>
#include <vector>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/spectraseq/VectorSSA.h"
#include "qtx/testing/ElutionProfile.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX::internal {

// An LC-MS run of average peptides, with a spectrum at every whole second from 0 on.
struct SimulatedRun {
  struct Peptide {
    double mass;  // neutral and monoisotopic
    double time;
    // Of the strongest isotope at the first charge; each further charge has half as much.
    double height;
    std::vector<int> charges;
  };

  std::vector<Peptide> peptides;
  int spectra = 100;
  double peakSigma = 3.0;  // in seconds
  double lowestMass = 300.0, highestMass = 1500.0;
  double massScatter = 1e-6;       // relative, as a standard deviation
  double intensityScatter = 0.02;  // likewise
  double noise = 100.0;            // lines below it are lost, and those of the noise lie above it
  int noiseLines = 20;             // in each spectrum

  // Calls visit(time, lines) for every spectrum, with the lines in ascending mass. They are the
  // same at every call.
  template <class Visit>
  void ForEachSpectrum(Visit visit) const {
    std::mt19937 random;
    std::normal_distribution<double> normal;
    std::uniform_real_distribution<double> uniform;
    const std::vector<Ion> ions = Ions();
    for (double time = 0.0; time < spectra; ++time) {
      std::vector<std::pair<double, double>> points;
      for (const Ion& ion : ions) {
        if (std::abs(time - ion.elution.centre) > 6.0 * peakSigma) continue;
        const double intensity = ion.elution.At(time) * (1.0 + intensityScatter * normal(random));
        if (intensity < noise) continue;
        points.emplace_back(ion.mass * (1.0 + massScatter * normal(random)), intensity);
      }
      for (int k = 0; k < noiseLines; ++k) {
        const double mass = lowestMass + (highestMass - lowestMass) * uniform(random);
        points.emplace_back(mass, noise * (1.0 + uniform(random)));
      }
      std::ranges::sort(points);
      LineList lines;
      for (const auto& [mass, intensity] : points) lines.Add(mass, intensity);
      visit(time, lines);
    }
  }

  boost::shared_ptr<CVectorSSA> Lines() const {
    const auto run = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
    ForEachSpectrum([&](double time, const LineList& lines) {
      run->Add_Spectrum(time, lines.masses, lines.intensities);
    });
    return run;
  }

  // The lines as peaks of the resolution m / dm, on an even axis with the step.
  boost::shared_ptr<CVectorSSA> Profiles(double resolution, double step) const {
    const CCalibrator calibrator(CLinearCalibrationConstants(lowestMass, step));
    std::vector<double> masses;
    calibrator.IndexToMass(0, static_cast<int>((highestMass - lowestMass) / step), masses);
    const auto run = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::PROFILE_SPECTRUM);
    ForEachSpectrum([&](double time, const LineList& lines) {
      std::vector<double> intensities(masses.size());
      AddProfile(lines, 1.0, resolution, masses, intensities);
      run->Add_Spectrum(time, masses, intensities, calibrator);
    });
    return run;
  }

 private:
  struct Ion {
    double mass;
    ElutionProfile elution;
  };

  std::vector<Ion> Ions() const {
    std::vector<Ion> ions;
    for (const Peptide& peptide : peptides) {
      double height = peptide.height;
      for (const int charge : peptide.charges) {
        const LineList pattern = PeptidePattern(peptide.mass, charge);
        for (std::size_t k = 0; k < pattern.size(); ++k) {
          ions.push_back(
              {pattern.masses[k],
               ElutionProfile::OfHeight(peptide.time, peakSigma, height * pattern.intensities[k])});
        }
        height /= 2.0;
      }
    }
    return ions;
  }
};

// A dozen peptides at the charges 1 to 5. Two have the same mass, and several elute together.
inline SimulatedRun DozenPeptides() {
  return {.peptides = {{927.4861, 25.0, 2e5, {1, 2}},
                       {1045.5345, 40.3, 5e4, {2, 1}},
                       {1295.6775, 41.0, 8e5, {2, 3, 1}},
                       {1346.7281, 70.6, 3e4, {2}},
                       {1618.8150, 85.2, 1e5, {3, 2}},
                       {1618.8150, 150.4, 2e5, {2, 3}},
                       {1757.9253, 110.0, 6e4, {3}},
                       {2092.0789, 112.7, 4e5, {3, 4, 2}},
                       {2464.1910, 135.1, 9e4, {4, 3}},
                       {2931.5806, 190.5, 3e5, {4, 5, 3}},
                       {3146.4637, 198.8, 7e4, {5, 4}},
                       {1182.6033, 225.2, 1e5, {1}}},
          .spectra = 250};
}

}  // namespace ZELM::QTX::internal
