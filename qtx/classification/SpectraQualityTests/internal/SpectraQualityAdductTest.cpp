/*
 * Finds adducts by correlating a spectrum with itself: an adduct repeats peaks at a fixed mass
 * distance, which shows as a maximum of the autocovariance at that lag. Each spectrum is scaled to
 * a sum of one and correlated; FindMaxima then picks the maxima, and FindArtefacts matches them
 * with the known shifts and has LevelOf grade them. The list of results gets its full size first
 * and is filled by index, so a run that stops early leaves null entries.
 */
#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>
#include <numeric>

#include "qtx/classification/SpectraQualityTests/internal/SpectraQualityTest.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/numerics/fft/FFT.h"

namespace ZELM::QTX::internal {
namespace {

using Parameters = CSpectraQualityTestAdductParameters;
using Result = CSpectraQualityTestAdductResult;

// The lag is a mass distance, and the height a share of the covariance at lag zero.
struct Maximum {
  double lag, height;
};

// The maxima among the first `count` lags that stand out from the valley behind them. The walk sees
// the covariance between two zeros, so that every height is that of the lag before.
std::vector<Maximum> FindMaxima(const std::vector<double>& lags,
                                const std::vector<double>& covariance, std::size_t count) {
  constexpr double kLeastDescent = 0.001;
  if (count < 2) return {};
  // For three covariances the curve is 0, c0, c1, c2, 0. The zero at the end is needed because the
  // walk looks two points ahead.
  std::vector<double> curve(count + 1);
  std::copy_n(covariance.begin(), std::min(count - 1, covariance.size()), curve.begin() + 1);
  const auto slopeBehind = [&](std::size_t k) {
    return (curve[k + 1] > curve[k]) - (curve[k + 1] < curve[k]);
  };

  std::vector<Maximum> maxima;
  std::size_t top = 0;
  bool isBehindTop = false;
  const auto endAt = [&](std::size_t valley) {
    if (std::abs(curve[valley] - curve[top]) / covariance[0] > kLeastDescent) {
      maxima.push_back({lags[top], std::abs(curve[top]) / covariance[0]});
    }
    isBehindTop = false;
  };
  for (std::size_t k = 0; k + 1 < count; ++k) {
    // A negative bend at k means that the curve turns down at k + 1. This point holds
    // covariance[k], so lags[k] is the lag of the maximum itself.
    const int bend = slopeBehind(k + 1) - slopeBehind(k);
    // A plateau bends down twice, at its start and at its end; the flag keeps the start.
    if (bend < 0 && !isBehindTop) {
      top = k;
      isBehindTop = true;
    }
    if (bend > 0 && isBehindTop) endAt(k);
  }
  // A maximum still open at the end is measured against the last point of the walk.
  if (isBehindTop) endAt(count - 2);
  return maxima;
}

// Larger distances are graded more strictly: the weight falls from 0.95 for the smallest to 0.26
// from 10,000 Da on.
int LevelOf(double height, double massShift, double baseSigma) {
  const double weight = 1.0 / std::log10(std::min(massShift / 1000.0, 10.0) + 2.0) / 3.5;
  // A shift of 22 has a weight of about 0.93. With a base sigma of 1, heights below 0.093 are then
  // weak, those up to 0.187 moderate and higher ones strong.
  const double threshold = std::clamp(weight, 0.05, 1.0) * baseSigma;
  if (height < 0.1 * threshold) return Result::kWeak;
  return height <= 0.2 * threshold ? Result::kModerate : Result::kStrong;
}

std::vector<Result::tAdductResult> FindArtefacts(const Parameters& parameters,
                                                 const std::vector<Maximum>& maxima) {
  std::vector<Parameters::tAdductParameters> adducts;
  parameters.GetAdductParameters(adducts);
  std::vector<Result::tAdductResult> artefacts;
  for (const auto& [shift, ownWindow, name] : adducts) {
    // A negative window stands for the general tolerance, which counts as zero if it is negative
    // too.
    const double window =
        ownWindow >= 0.0 ? ownWindow : std::max(parameters.GetMassTolerance(), 0.0);
    // The maxima ascend in lag, so the one with the smallest lag in the window is taken, even if a
    // higher one follows.
    const auto match = std::ranges::find_if(maxima, [&](const Maximum& maximum) {
      return shift - window <= maximum.lag && maximum.lag <= shift + window;
    });
    if (match == maxima.end()) continue;
    artefacts.push_back({shift, match->lag, name, match->height,
                         LevelOf(match->height, shift, parameters.GetBaseSigma())});
  }
  return artefacts;
}

}  // namespace

CQTXError::ERRORCODES ApplyTestOnSpectra(const Parameters& parameters,
                                         const ISpectraSeqAccess& spectra,
                                         CSpectraQualityTester::Results& results) {
  CQTXError::ERRORCODES error;
  results.resize(GetNumberOfSpectra(spectra, error));
  if (error != CQTXError::QTX_OK) return error;

  CFFT<double, double> fft;
  std::vector<double> lags, covariance, correlation;
  const auto visit = [&](LoadedSpectrum& spectrum) {
    const double sum = std::accumulate(spectrum.y.begin(), spectrum.y.end(), 0.0);
    // A single NaN or infinite intensity makes the sum non-finite, so the sum checks all of them.
    if (spectrum.y.empty() || !std::isfinite(sum)) return kUnfitForTest;
    if (sum != 0.0) {
      for (double& intensity : spectrum.y) intensity /= sum;
    }
    int outcome;
    fft.AutoCorrelationAndCovariance(spectrum.y, spectrum.calibrator, &lags, &covariance,
                                     &correlation, outcome);
    if (outcome != CQTXError::QTX_OK) return CQTXError::ERRORCODES(outcome);

    // Only lags below the upper mass bound are searched; the binary search needs them in ascending
    // order.
    const std::size_t count =
        std::ranges::lower_bound(lags, parameters.GetUpperMassBound()) - lags.begin();
    const auto result = boost::make_shared<Result>();
    result->SetArtefacts(FindArtefacts(parameters, FindMaxima(lags, covariance, count)));
    results[spectrum.index] = result;
    return CQTXError::QTX_OK;
  };
  // The calibrator gives the masses, whatever the sequence delivers as such.
  return ForEachSpectrum(spectra, results.size(), visit, CQTXError::QTX_OK);
}

}  // namespace ZELM::QTX::internal
