/*
 * Compares each signal with its background by the mean intensity of the points where the signal is
 * higher. Spectra come in pairs: an even index holds the signal, which is kept until the next
 * visit brings its background, and each pair gives one result. This relies on the spectra being
 * visited in order.
 */
#include <algorithm>
#include <boost/make_shared.hpp>

#include "qtx/classification/SpectraQualityTests/internal/SpectraQualityTest.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/numerics/statistics/Statistics.h"

namespace ZELM::QTX::internal {
namespace {

using Parameters = CSpectraQualityTestTICParameters;

// The first point that is compared, and the one behind the last.
std::pair<std::size_t, std::size_t> Window(const Parameters& parameters,
                                           const std::vector<double>& x) {
  std::size_t first = std::ranges::lower_bound(x, parameters.GetLowerBound()) - x.begin();
  if (first == x.size()) first = 0;
  const std::size_t end = std::ranges::lower_bound(x, parameters.GetUpperBound()) - x.begin();
  // If no point lies between the bounds, as when all masses are above the upper one, the whole
  // spectrum is compared.
  if (first >= end) return {0, x.size()};
  return {first, end};
}

// Points are paired by index and the window is taken from the masses of the background, so both
// spectra need the same length and the same axis.
CSpectraQualityTestTICResult Compare(const Parameters& parameters,
                                     const std::vector<double>& signal,
                                     const LoadedSpectrum& background) {
  constexpr double kLeeway = 0.2;
  constexpr double kMostSpread = 1.15;
  std::vector<double> above;
  double sumOfBackground = 0.0;
  const auto [first, end] = Window(parameters, background.x);
  for (std::size_t i = first; i < end; ++i) {
    if (signal[i] > background.y[i]) {
      above.push_back(signal[i]);
      sumOfBackground += background.y[i];
    }
  }
  double mean = 0.0, deviation = 0.0;
  CStatistics().AverageAndStdDev(above, mean, deviation);
  const double ratio = above.empty() ? 0.0 : mean / (sumOfBackground / above.size());

  const double threshold = parameters.GetNoiseThreshold();
  CSpectraQualityTestTICResult result;
  result.SetRatioValue(ratio);
  // A ratio at the threshold passes with any scatter. With a threshold of 2, ratios from 1.6 on
  // pass too if the deviation is small enough: 1.8 allows 2.07.
  result.SetTestResult(ratio >= threshold || (ratio >= threshold - kLeeway * threshold &&
                                              deviation <= kMostSpread * ratio));
  return result;
}

}  // namespace

CQTXError::ERRORCODES ApplyTestOnSpectra(const Parameters& parameters,
                                         const ISpectraSeqAccess& spectra,
                                         CSpectraQualityTester::Results& results) {
  CQTXError::ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(spectra, error);
  if (error != CQTXError::QTX_OK) return error;
  if (count == 0 || count % 2 != 0) return kUnfitForTest;
  results.resize(count / 2);

  std::vector<double> signal;
  const auto visit = [&](LoadedSpectrum& spectrum) {
    if (spectrum.index % 2 == 0) {
      signal.swap(spectrum.y);
      return CQTXError::QTX_OK;
    }
    // A shorter signal would be read beyond its end in Compare.
    if (signal.empty() || signal.size() != spectrum.y.size()) return kUnfitForTest;
    results[spectrum.index / 2] =
        boost::make_shared<CSpectraQualityTestTICResult>(Compare(parameters, signal, spectrum));
    return CQTXError::QTX_OK;
  };
  return ForEachSpectrum(spectra, count, visit, kUnfitForTest);
}

}  // namespace ZELM::QTX::internal
