#pragma once

#include <vector>

#include "qtx/noise/HistogramNoiseParameter.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Estimates the noise of a spectrum from the values of its local maxima, as CHistogramNoise does:
// segment by segment, from where the dense band of noise ends among the sorted values. It finds the
// band more reliably, fills in segments that have none from their neighbours, and can correct the
// noise levels in several ways.
//
//   double average;
//   CFunction noise;  // of the mass
//   const int error = CHistogramNoiseV2().CalculateNoise(
//       masses, intensities, masses.front(), masses.back(), {}, average, noise);
//
// With the default options the noise is some three standard deviations.
class CHistogramNoiseV2 {
 public:
  struct Options {
    // The options that the settings of a baseline stand for; what is unset has its default. The
    // morphological baseline is subtracted unless the heights of the maxima are used. The intensity
    // of one count is that of the spectrum before its baseline went.
    static Options From(const CHistogramNoiseParameter& settings, double oneCount);

    // The values of the maxima are their heights above the neighbouring minima. Otherwise they are
    // their intensities, to which a baseline adds.
    bool useDiff = true;
    // Takes the morphological opening off the spectrum first.
    bool subtractMorphologicalBaseline = false;
    // Compares the logarithms of the values.
    bool logScaling = CHistogramNoiseParameter::kDefaultLogScalingForNoise;
    // Leaves out the maxima that have another one at the distance of isotopes.
    bool useDistanceBasedCleanup = false;

    unsigned int maxSegments = CHistogramNoiseParameter::kDefaultMaxSegmentsForNoise;
    double minimalNoise = CHistogramNoiseParameter::kDefaultMinimalNoise;
    // The quantile mode switches the next two off.
    CHistogramNoiseParameter::ENUM_HISTOGRAM_NOISE_MODE mode =
        CHistogramNoiseParameter::kDefaultHistogramNoiseMode;

    // Ties the levels to what a light smoothing takes away from the spectrum; see
    // CHistogramNoiseParameter::Set_LimitDynamic().
    bool limitDynamic = false;
    // Lowers the levels left of the largest one until they rise all the way there.
    bool monotoneNoiseFct = false;
    // The smallest level for the whole spectrum.
    bool noiseFromSmallestSegment = false;
    // A floor of four numbers; see CHistogramNoiseParameter::Set_ChemicalNoise().
    std::vector<double> chemicalNoise{};
    // With INSTRUMENT_FRAGMENT_TOF the range starts at mass 20 or later, and the levels of low
    // masses are raised.
    E_INSTRUMENTMODE instrumentMode{};
  };

  virtual ~CHistogramNoiseV2() = default;

  // Positions x ascend and belong to the intensities y. Gives the noise between two positions, as a
  // function of the position that is nowhere below the minimal noise, and its average. With less
  // than 30 points in the range the average alone is written.
  //
  // The answer is 1 (QTX_OK), CHISTOGRAMNOISE_ARRAYSIZE for vectors of different lengths, or the
  // status of the smoothing that limits the dynamic.
  int CalculateNoise(const std::vector<double>& x, const std::vector<double>& y, double startMass,
                     double endMass, const Options& options, double& averageNoise,
                     CFunction& noiseFunction) const;
  int CalculateNoise(const std::vector<double>& x, const std::vector<double>& y, double startMass,
                     double endMass, bool logScaling, bool useDiff, unsigned int maxSegments,
                     double minimalNoise, const std::vector<double>& chemicalNoise,
                     double& averageNoise, CFunction& noiseFunction,
                     CHistogramNoiseParameter::ENUM_HISTOGRAM_NOISE_MODE histogramNoiseMode,
                     bool subtractMorphologicalBaseline, bool limitDynamic, bool monotoneNoiseFct,
                     bool useDistanceBasedCleanup, bool noiseFromSmallestSegment,
                     E_INSTRUMENTMODE instrumentMode) const;
};

}  // namespace ZELM::QTX
