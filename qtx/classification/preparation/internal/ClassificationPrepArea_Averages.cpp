// Averages of spectra, each divided by its total ion current.

#include <algorithm>
#include <ranges>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"
#include "qtx/classification/preparation/internal/TotalIonCurrent.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Area = CClassificationPrepArea;

// The axis may begin and end with points that no spectrum reached. They take the nearest value,
// since a baseline would see a cliff.
void HoldEnds(const std::vector<double>& weights, std::vector<double>& y) {
  const auto isReached = [](double weight) { return weight > 0.0; };
  // With weights 0, 0, 3, 1, 0 the first reached point is 2 and the last is 3, so y[0] and y[1]
  // take y[2], and y[4] takes y[3]. Unreached points between these two keep their value.
  const auto first = std::ranges::find_if(weights, isReached) - weights.begin();
  const auto end = std::ranges::find_if(weights | std::views::reverse, isReached).base();
  // Without a reached point, first equals the number of weights and y[first] would lie beyond the
  // end. Empty weights leave here too.
  if (end == weights.begin()) return;
  const auto last = end - weights.begin() - 1;
  std::fill_n(y.begin(), first, y[first]);
  std::fill(y.begin() + last, y.end(), y[last]);
}

// The weighted mean of spectra, on the axis of one calibrator.
class MeanSpectrum {
 public:
  // Has to come before Add(), since it gives the filter its mode and the axis of the mean.
  ERRORCODES Start(const CCalibrator& axis) {
    CSpectraSeqOpParameter settings;
    // Towards its ends the mean is that of the spectra which reach there.
    settings.Set_AlgorithmMode(CSpectraSeqOpParameter::AVERAGE_OF_CONTRIBUTIONS);
    settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
    if (!settings.Set_Calibrator(axis)) return CQTXError::CCLASSIFICATION_INTERNAL;
    int error;
    m_filter.SetParameter(settings, error);
    return ERRORCODES(error);
  }

  // The filter reads the spectrum with the given calibrator, so x and y must already be on it.
  // Average() calls Standardize() first for that reason.
  ERRORCODES Add(LoadedSpectrum& spectrum, const CCalibrator& calibrator, double weight) {
    CSpectrumDataParameter data;
    data.Set_Scaling(weight);
    if (!data.Set_Calibrator(calibrator)) return CQTXError::CCLASSIFICATION_INTERNAL;
    int error;
    m_filter.Filter(&spectrum.x, &spectrum.y, data, error);
    return ERRORCODES(error);
  }

  ERRORCODES Get(CClassificationSpectrum& mean) const {
    CSpectraSeqFilterResult result;
    int error;
    m_filter.GetResult(result, error);
    result.Get_XValues(mean.m_x);
    result.Get_YValues(mean.m_y);
    result.Get_Calibrator(mean.m_calibrator);
    std::vector<double> weights;
    result.Get_WValues(weights);
    // The weights tell which points of the axis got a contribution, so the ends can be held only
    // after both y and the weights have been fetched.
    HoldEnds(weights, mean.m_y);
    return ERRORCODES(error);
  }

 private:
  CFilterBase m_filter{CFilterBase::SPECTRA_SEQ_OP};
};

// Brings a spectrum onto its calibrator and its total ion current, and writes it.
ERRORCODES Standardize(LoadedSpectrum& spectrum, const CCalibrator& calibrator,
                       ISpectraSeqWrite* writer) {
  // Works in place: x moves from the calibrator that the spectrum was loaded with to the given
  // one. The member spectrum.calibrator is not assigned here, so a caller goes on with the
  // calibrator it passed.
  const ERRORCODES error =
      CCalibrationTools().RecalibrateMass(spectrum.x, spectrum.calibrator, calibrator);
  if (error != CQTXError::QTX_OK) return error;
  // Changes y in place as well, so the writer and the mean get the same normalized intensities.
  if (!NormalizeToTIC(spectrum.y)) return CQTXError::CCLASSIFICATION_ZERO_TIC;
  if (writer == nullptr) return CQTXError::QTX_OK;
  return writer->Save_Spectrum(spectrum.index, spectrum.x, spectrum.y, calibrator);
}

// Every class weighs the same.
ERRORCODES Average(const Area::Sequences& classes, const Area::CalibratorTable& calibrators,
                   const CCalibrator* axis, const Area::Writers* writers, IProgressEvent* progress,
                   CClassificationSpectrum& average) {
  MeanSpectrum mean;
  // Loads a single spectrum, for the default axis. That is the calibrator the spectrum was loaded
  // with, not its entry in the table. The list of classes must not be empty, since classes[0] is
  // read here.
  ERRORCODES error = ForEachSpectrum(*classes[0], 1, [&](const LoadedSpectrum& first) {
    return mean.Start(axis != nullptr ? *axis : first.calibrator);
  });
  if (error != CQTXError::QTX_OK) return error;

  const auto calibratorsOf = [&](std::size_t c) {
    return c < calibrators.size() ? calibrators[c].size() : 0;
  };
  double total = 0.0, done = 0.0;
  // The total is taken from the calibrators. The check in the loop below makes sure that each
  // class has just as many spectra.
  for (std::size_t c = 0; c < classes.size(); ++c) total += calibratorsOf(c);

  const LongOperation operation(progress, nullptr);
  for (std::size_t c = 0; c < classes.size(); ++c) {
    const unsigned int count = GetNumberOfSpectra(*classes[c], error);
    if (error != CQTXError::QTX_OK) return error;
    if (count != calibratorsOf(c)) return CQTXError::CCLASSIFICATION_INTERNAL;
    // Two classes with 10 and 30 spectra have a total of 40. Their weights are 40 / 2 / 10 = 2 and
    // 40 / 2 / 30 = 0.67, so each class adds up to 20, and all the weights together to 40.
    const double weight = total / classes.size() / count;
    // The list of writers may be absent, shorter than that of the classes, or hold null. In each
    // case the class is averaged without being written.
    ISpectraSeqWrite* const writer =
        writers != nullptr && c < writers->size() ? (*writers)[c] : nullptr;
    const auto add = [&](LoadedSpectrum& spectrum, const CCalibrator& calibrator) {
      const bool isBlank = CalculateTIC(spectrum.y) < 0.0;
      ERRORCODES outcome = Standardize(spectrum, calibrator, writer);
      if (outcome == CQTXError::QTX_OK && !isBlank) {
        outcome = mean.Add(spectrum, calibrator, weight);
      }
      if (outcome == CQTXError::QTX_OK) operation.Report(++done / total);
      return outcome;
    };
    error = ForEachSpectrumOn(calibrators[c], *classes[c], add);
    if (error != CQTXError::QTX_OK) return error;
  }
  return mean.Get(average);
}

}  // namespace

ERRORCODES Area::CalculateAverageSpectrum(const Sequences& classes,
                                          const CalibratorTable& calibrators,
                                          const CCalibrator* axis, const Writers* writers,
                                          Result& result, IProgressEvent* progress,
                                          IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  CClassificationSpectrum average;
  // Goes through a local spectrum, so the result keeps its former average if a class fails.
  const ERRORCODES error = Average(classes, calibrators, axis, writers, progress, average);
  if (error != CQTXError::QTX_OK) return error;
  result.Set_AverageSpectrum(average.m_x, average.m_y, average.m_calibrator);
  return operation.Finish();
}

ERRORCODES Area::CalculateAverageSpectrumForSingleClass(unsigned int c,
                                                        const ISpectraSeqAccess& spectra,
                                                        const Calibrators& calibrators,
                                                        Result& result) {
  CClassificationSpectrum average;
  // One class alone gets the weight n / 1 / n = 1 for each of its n spectra. The axis is that of
  // its own first spectrum, and without writers nothing is saved a second time.
  const ERRORCODES error = Average({&spectra}, {calibrators}, nullptr, nullptr, nullptr, average);
  if (error != CQTXError::QTX_OK) return error;
  return result.Set_AverageSpectrum(c, average.m_x, average.m_y, average.m_calibrator);
}

}  // namespace ZELM::QTX
