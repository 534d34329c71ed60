#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "qtx/precursorselection/PrecSelLineSpectrum.h"

namespace ZELM::QTX::internal {

// A line spectrum for tests of the precursor selection.
struct IonLines {
  void Add(double mass, double intensity) {
    const std::pair line(mass, intensity);
    lines.insert(std::ranges::upper_bound(lines, line), line);
  }

  // An isotope series from its monoisotopic m/z on; about one in 1800 mass units is a heavy atom.
  void AddPeptide(double mass, unsigned int charge, double largestIntensity) {
    const double heavy = mass * charge / 1800.0;
    const auto logShare = [&](double k) { return k * std::log(heavy) - std::lgamma(k + 1.0); };
    for (int k = 0; k < 40; ++k) {
      const double share = std::exp(logShare(k) - logShare(std::floor(heavy)));
      if (share > 0.01) Add(mass + k * 1.0028 / charge, share * largestIntensity);
    }
  }

  unsigned int Largest() const {
    return std::ranges::max_element(lines, {}, &std::pair<double, double>::second) - lines.begin();
  }

  template <class T>
  CPrecSelLineSpectrum<T> Spectrum() const {
    CPrecSelLineSpectrum<T> spectrum(lines.size());
    for (std::size_t i = 0; i < lines.size(); ++i) {
      spectrum.m_ptMass[i] = static_cast<T>(lines[i].first);
      spectrum.m_ptIntensity[i] = static_cast<T>(lines[i].second);
    }
    spectrum.SetUsedSize(lines.size());
    return spectrum;
  }

  std::vector<std::pair<double, double>> lines;  // m/z and intensity
};

}  // namespace ZELM::QTX::internal
