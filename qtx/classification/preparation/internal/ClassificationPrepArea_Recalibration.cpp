// The calibrators that spectra are read with: their own, or those that align them on common peaks.

#include <memory>
#include <optional>

#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"
#include "qtx/classification/preparation/internal/TotalIonCurrent.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/spectraseq/SequenceFilter.h"
#include "qtx/spectraseq/SequenceViews.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Area = CClassificationPrepArea;
using Model = CClassificationModelPrepArea;

// The finder's first search sums the fewest points, and each further one expects the mean width
// that the one before has found.
ERRORCODES CalculateAveragePeakWidth(const LoadedSpectrum& spectrum,
                                     const Area::Parameter& parameter, double& width,
                                     const LongOperation& operation) {
  constexpr int kSearches = 10;
  constexpr double kLeastSNRatio = 5.0;
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  FinderSettings settings(parameter);
  settings.threshSN = kLeastSNRatio;
  settings.relativeThreshold = 0.0;
  settings.summationWidth = 2;
  for (int search = 1; search <= kSearches; ++search) {
    SpectrumPeaks peaks;
    const ERRORCODES error = ApplySumPeakFinder(settings, spectrum.calibrator, spectrum.y, peaks);
    if (error != CQTXError::QTX_OK) return error;
    std::vector<double>& widths = peaks.list.m_dWidth;
    std::erase_if(widths, [](double known) { return known < 0.0; });
    if (widths.empty()) return CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR;
    width = std::accumulate(widths.begin(), widths.end(), 0.0) / widths.size();
    settings.summationWidth = 0;
    settings.widthValue = width;
    operation.Report(static_cast<double>(search) / kSearches);
  }
  return CQTXError::QTX_OK;
}

// Divides the weight of every spectrum by its total ion current, if it has one.
ERRORCODES FillScalingVector(const ISpectraSeqAccess& spectra, std::vector<double>& weights) {
  return ForEachSpectrum(spectra, weights.size(), [&](const LoadedSpectrum& spectrum) {
    if (const double tic = CalculateTIC(spectrum.y); !IsZeroTIC(tic))
      weights[spectrum.index] /= tic;
    return CQTXError::QTX_OK;
  });
}

// A model without reference masses lets the calibration find them in the spectra.
CSequenceOpCalibParameter CalibrationSettings(const Model& model, const CCalibrator& axis,
                                              const std::vector<double>& scaling) {
  using Settings = CSpectraSeqOpCalibParameter;
  const double width = model.Get_RecalibrationPeakWidth();
  const double shift = model.Get_MaximalPeakShift();
  Settings settings;
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_PeakWidth(width);
  settings.Set_MassWidth(shift > 0.0 ? shift : width);
  settings.Set_Calibrator(axis);  // refused when there is no calibration
  if (model.Get_ReferencePeakMasses().empty()) {
    settings.Set_CalibListMode(Settings::COLLECTED_CALIBRANTS);
  } else {
    settings.Set_CalibListMode(Settings::GIVEN_CALIBRANTS);
    settings.Set_CalibList(model.Get_ReferencePeakMasses());
  }
  CSequenceOpCalibParameter ofSequence;
  ofSequence.Set_SpectraSeqOpCalibParameter(settings);
  ofSequence.Set_Scaling(scaling);
  return ofSequence;
}

// Remembers the first load that failed. The calibration passes over such a spectrum, which would
// then be read unaligned if a later load succeeds.
class WatchedSequence final : public ISpectraSeqAccess {
 public:
  explicit WatchedSequence(const ISpectraSeqAccess& source) : m_source(source) {}

  ERRORCODES Load_tValues(std::vector<double>& times) const override {
    return Note(m_source.Load_tValues(times));
  }
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override {
    return Note(m_source.Load_Spectrum(i, x, y, calibrator, type));
  }

  ERRORCODES FirstFailure() const { return m_firstFailure; }

 private:
  ERRORCODES Note(ERRORCODES error) const {
    if (m_firstFailure == CQTXError::QTX_OK) m_firstFailure = error;
    return error;
  }

  const ISpectraSeqAccess& m_source;
  mutable ERRORCODES m_firstFailure = CQTXError::QTX_OK;
};

struct Recalibration {
  std::optional<WatchedSequence> source;
  std::unique_ptr<const ISpectraSeqAccess> spectra;  // the same ones, with their new calibrators
  CSpectraSeqFilterResult average;                   // with the reference masses
};

ERRORCODES RecalibrateSequence(const ISpectraSeqAccess& spectra,
                               const CSequenceOpCalibParameter& settings,
                               Recalibration& recalibration, IProgressEvent* progress,
                               IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  CSequenceFilter filter(CSequenceFilter::OPERATOR_CALIBRATION);
  CSequenceOpCalibResult result;
  ERRORCODES error;
  filter.SetParameter(settings, error);
  const WatchedSequence& source = recalibration.source.emplace(spectra);
  if (error == CQTXError::QTX_OK) filter.Filter(&source, nullptr, error, progress, request);
  if (source.FirstFailure() != CQTXError::QTX_OK) return source.FirstFailure();
  if (error == CQTXError::QTX_OK) filter.GetResult(result, error);
  if (error != CQTXError::QTX_OK) return error;

  const ISpectraSeqAccess* reader = nullptr;
  if (!result.Get_IAccessResult(reader)) return CQTXError::CCLASSIFICATION_INTERNAL;
  recalibration.spectra.reset(reader);
  result.Get_SpectraSeqResult(recalibration.average);
  return operation.Finish();
}

// The settings of the recalibration, as a model that has no reference masses yet.
ERRORCODES ChooseWidths(const Area::Parameter& parameter, LoadedSpectrum& first, Model& model,
                        const LongOperation& operation) {
  double width = parameter.Get_PeakWidthValue();
  if (parameter.Get_PeakWidthApproach() == Area::Parameter::AUTOMATIC_PEAK_WIDTH) {
    NormalizeToTIC(first.y);
    const ERRORCODES error = CalculateAveragePeakWidth(first, parameter, width, operation);
    if (error != CQTXError::QTX_OK) return error;
  }
  model = Model({}, width, parameter.Get_PeakWidthApproach());
  model.Set_MaximalPeakShift(parameter.Get_MaximalPeakShift());
  return CQTXError::QTX_OK;
}

void StoreOutcome(const CSpectraSeqFilterResult& outcome, const Model& settings,
                  CClassificationModel& model, Area::Result& result) {
  CClassificationSpectrum average;
  outcome.Get_XValues(average.m_x);
  outcome.Get_YValues(average.m_y);
  outcome.Get_Calibrator(average.m_calibrator);
  result.Set_AverageSpectrum(average.m_x, average.m_y, average.m_calibrator);

  std::vector<double> referenceMasses;
  outcome.Get_CalibList(referenceMasses);
  Model preparation(referenceMasses, settings.Get_PeakWidth(), settings.Get_PeakWidthApproach());
  preparation.Set_MaximalPeakShift(settings.Get_MaximalPeakShift());
  model.Set_ModelPrep(&preparation);
}

}  // namespace

ERRORCODES Area::GetOriginalCalibrator(const ISpectraSeqAccess& spectra, Calibrators& calibrators) {
  calibrators.clear();
  ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(spectra, error);
  if (error != CQTXError::QTX_OK) return error;
  return ForEachSpectrum(spectra, count, [&](const LoadedSpectrum& spectrum) {
    calibrators.push_back(spectrum.calibrator);
    return CQTXError::QTX_OK;
  });
}

ERRORCODES Area::GetOriginalCalibrator(const Sequences& classes, CalibratorTable& calibrators) {
  calibrators.clear();
  for (const ISpectraSeqAccess* spectra : classes) {
    Calibrators ofClass;
    const ERRORCODES error = GetOriginalCalibrator(*spectra, ofClass);
    if (error != CQTXError::QTX_OK) return error;
    calibrators.push_back(std::move(ofClass));
  }
  return CQTXError::QTX_OK;
}

ERRORCODES Area::GetRecalibratedAverageSpectrum(const Parameter& parameter,
                                                const Sequences& classes,
                                                CalibratorTable& calibrators,
                                                const Writers* writers, CClassificationModel& model,
                                                Result& result, IProgressEvent* progress,
                                                IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  LoadedSpectrum first;
  Model settings;
  CProgressEvent measuring = operation.Part(0.0, 0.1);
  ERRORCODES error = first.Load(*classes[0], 0);
  if (error != CQTXError::QTX_OK) return error;
  error = ChooseWidths(parameter, first, settings, {&measuring, request});
  if (error != CQTXError::QTX_OK) return error;

  const CConcatenationSSA all(classes, error);
  if (error != CQTXError::QTX_OK) return error;
  std::vector<double> scaling = all.Get_WeightsRef();
  error = FillScalingVector(all, scaling);
  if (error != CQTXError::QTX_OK) return error;

  Recalibration recalibration;
  CProgressEvent aligning = operation.Part(0.1, 0.9);
  error = RecalibrateSequence(all, CalibrationSettings(settings, first.calibrator, scaling),
                              recalibration, &aligning, request);
  if (error != CQTXError::QTX_OK) return error;

  error = ForEachSpectrum(*recalibration.spectra, scaling.size(), [&](LoadedSpectrum& spectrum) {
    unsigned int c = 0, index = 0;
    const ERRORCODES outcome = all.Get_SourceIndex(spectrum.index, c, index);
    if (outcome != CQTXError::QTX_OK) return outcome;
    calibrators[c].push_back(spectrum.calibrator);
    ISpectraSeqWrite* writer = WriterOf(writers, c);
    if (writer == nullptr) return CQTXError::QTX_OK;
    NormalizeToTIC(spectrum.y);
    return writer->Save_Spectrum(index, spectrum.x, spectrum.y, spectrum.calibrator);
  });
  if (error != CQTXError::QTX_OK) return error;
  StoreOutcome(recalibration.average, settings, model, result);
  return operation.Finish();
}

ERRORCODES Area::RecalibrateSpectra(const ISpectraSeqAccess& spectra, const Model& model,
                                    Calibrators& calibrators, IProgressEvent* progress,
                                    IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  ERRORCODES error;
  std::vector<double> scaling(GetNumberOfSpectra(spectra, error), 1.0);
  if (error == CQTXError::QTX_OK) error = FillScalingVector(spectra, scaling);
  if (error != CQTXError::QTX_OK) return error;

  Recalibration recalibration;
  error = RecalibrateSequence(spectra, CalibrationSettings(model, CCalibrator(), scaling),
                              recalibration, progress, request);
  if (error != CQTXError::QTX_OK) return error;
  return GetOriginalCalibrator(*recalibration.spectra, calibrators);
}

}  // namespace ZELM::QTX
