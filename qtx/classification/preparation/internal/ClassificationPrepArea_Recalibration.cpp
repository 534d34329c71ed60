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
  // The thresholds of the parameter are replaced below, so the measured width does not depend on
  // how strictly the host selects peaks.
  AreaFinderSettings settings(parameter);
  settings.threshSN = kLeastSNRatio;
  settings.relativeThreshold = 0.0;
  settings.summationWidth = 2;
  for (int search = 1; search <= kSearches; ++search) {
    // A fresh list for each search, so that widths from an earlier one do not enter the mean.
    SpectrumPeaks peaks;
    const ERRORCODES error = ApplySumPeakFinder(settings, spectrum.calibrator, spectrum.y, peaks);
    if (error != CQTXError::QTX_OK) return error;
    std::vector<double>& widths = peaks.list.m_dWidth;
    std::erase_if(widths, [](double known) { return known < 0.0; });
    // Keeps the division below from a count of zero. StartModel() treats this error differently
    // from all others.
    if (widths.empty()) return CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR;
    width = std::accumulate(widths.begin(), widths.end(), 0.0) / widths.size();
    // The fixed summation of 2 holds for the first search only. From here on the finder goes by
    // the width just measured, and the last of the ten means is the result.
    settings.summationWidth = 0;
    settings.widthValue = width;
    operation.Report(static_cast<double>(search) / kSearches);
  }
  return CQTXError::QTX_OK;
}

// Divides the weight of every spectrum by its total ion current, if that is positive.
ERRORCODES FillScalingVector(const ISpectraSeqAccess& spectra, std::vector<double>& weights) {
  // The weights must come in with one starting value for each spectrum, as their number decides
  // how many spectra are read. A starting weight of 2 and a total ion current of 500 give 0.004.
  return ForEachSpectrum(spectra, weights.size(), [&](const LoadedSpectrum& spectrum) {
    const double tic = CalculateTIC(spectrum.y);
    // A current that is infinite or not a number would spoil the sum of all the spectra, so it is
    // an error. One that is zero or negative merely leaves the starting weight as it is.
    if (!std::isfinite(tic)) return CQTXError::CCLASSIFICATION_ZERO_TIC;
    if (tic > 0.0) weights[spectrum.index] /= tic;
    return CQTXError::QTX_OK;
  });
}

// A model without reference masses lets the calibration find them in the spectra.
CSequenceOpCalibParameter CalibrationSettings(const Model& model, const CCalibrator& axis,
                                              const std::vector<double>& scaling) {
  using Settings = CSpectraSeqOpCalibParameter;
  const double width = model.Get_PeakWidth();
  const double shift = model.Get_MaximalPeakShift();
  Settings settings;
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  // The width of a model is either a resolution or a width in mass, depending on its approach, and
  // the two go to different setters.
  if (Area::Parameter::IsResolution(model.Get_PeakWidthApproach())) {
    settings.Set_Resolution(width);
    // Without a maximal shift the tolerance follows from the resolution: 5000 gives 1e6 / 5000 =
    // 200 ppm. With a shift this is left out, and the shift set below is the tolerance.
    if (!(shift > 0.0)) settings.Set_MassWidthPPM(1e6 / width);
  } else {
    settings.Set_PeakWidth(width);
    // Serves as the tolerance only if there is no shift. The later call with a positive shift
    // replaces it, so the order of the two matters.
    settings.Set_MassWidth(width);
  }
  settings.Set_MassWidth(shift);  // refused when there is none
  settings.Set_Calibrator(axis);  // refused when there is no calibration
  // In the training the model has no reference masses yet, so they are collected.
  // RecalibrateSpectra() passes a trained model, and its spectra are then aligned on the same
  // masses as the training.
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

  // A failure here counts like that of a spectrum, since both go through Note().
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
  // Passes the error on unchanged, so the calibration behaves as it would without the watcher.
  // Later failures do not replace the first.
  ERRORCODES Note(ERRORCODES error) const {
    if (m_firstFailure == CQTXError::QTX_OK) m_firstFailure = error;
    return error;
  }

  // Only a reference, so the source has to outlive this object.
  const ISpectraSeqAccess& m_source;
  // Mutable because the loads are const in the interface but have to record their outcome.
  mutable ERRORCODES m_firstFailure = CQTXError::QTX_OK;
};

// The order of the members matters. They are destroyed from last to first, so the recalibrated
// spectra go before the source that they may still read from. The source is built in place, as its
// reference member rules out assignment.
struct Recalibration {
  std::optional<WatchedSequence> source;
  std::unique_ptr<const ISpectraSeqAccess> spectra;  // the same ones, with their new calibrators
  CCalibrator axis;                                  // that of their sum
  std::vector<double> referenceMasses;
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
  // Placed in the structure of the caller and not in a local variable, because the spectra are
  // read again after this function has returned.
  const WatchedSequence& source = recalibration.source.emplace(spectra);
  if (error == CQTXError::QTX_OK) filter.Filter(&source, nullptr, error, progress, request);
  // Asked before the filter's own error is looked at, since the filter can report success although
  // a load failed. If both failed, the cause from the source is the one returned.
  if (source.FirstFailure() != CQTXError::QTX_OK) return source.FirstFailure();
  if (error == CQTXError::QTX_OK) filter.GetResult(result, error);
  if (error != CQTXError::QTX_OK) return error;

  const ISpectraSeqAccess* reader = nullptr;
  if (!result.Get_IAccessResult(reader)) return CQTXError::CCLASSIFICATION_INTERNAL;
  // The reader is owned from here on and deleted with the structure.
  recalibration.spectra.reset(reader);
  CSpectraSeqFilterResult sum;
  result.Get_SpectraSeqResult(sum);
  // The axis and the reference masses both come from the sum of the aligned spectra, so they fit
  // the new calibrators and not the original ones.
  sum.Get_Calibrator(recalibration.axis);
  sum.Get_CalibList(recalibration.referenceMasses);
  return operation.Finish();
}

// Starts the preparation of a model, with the width that the peak finder is to expect. Only a
// recalibration cannot do without one, which a first spectrum without peaks does not tell.
ERRORCODES StartModel(const Area::Parameter& parameter, const LoadedSpectrum& first, Model& model,
                      const LongOperation& operation) {
  // This value stands unless the approach is automatic, in which case the measurement replaces it.
  double width = parameter.Get_PeakWidthValue();
  if (parameter.Get_PeakWidthApproach() == Area::Parameter::AUTOMATIC_PEAK_WIDTH) {
    const ERRORCODES error = CalculateAveragePeakWidth(first, parameter, width, operation);
    if (error == CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR && !parameter.Get_UseReCalibration()) {
      // A failed measurement may have left the mean of an earlier search in the width, so it is
      // set back to zero. The model then counts as having no width.
      width = 0.0;
    } else if (error != CQTXError::QTX_OK) {
      return error;
    }
  }
  // Replaces the whole model, so anything set on it before is lost. FindCalibrators() sets the
  // maximal shift only afterwards.
  model = Model({}, width, parameter.Get_PeakWidthApproach());
  return CQTXError::QTX_OK;
}

// Aligns the axis too, and gives the model its reference masses. Spectra of which none share a peak
// are refused.
ERRORCODES RecalibrateTrainingSpectra(const Area::Sequences& classes, CCalibrator& axis,
                                      Area::CalibratorTable& calibrators, Model& model,
                                      IProgressEvent* progress, IRequest* request) {
  ERRORCODES error;
  // Joins the classes into one sequence, so that they share one set of reference masses.
  // Calibrated one by one, each class could settle on different masses.
  const CConcatenationSSA all(classes, error);
  if (error != CQTXError::QTX_OK) return error;
  // Starts from the weights that the joined sequence has for its spectra. The copy is then divided
  // by the total ion currents.
  std::vector<double> scaling = all.Get_WeightsRef();
  error = FillScalingVector(all, scaling);
  if (error != CQTXError::QTX_OK) return error;

  Recalibration recalibration;
  error = RecalibrateSequence(all, CalibrationSettings(model, axis, scaling), recalibration,
                              progress, request);
  if (error != CQTXError::QTX_OK) return error;
  // Stops here because a model without reference masses would make a later recalibration collect
  // its own, unrelated to those of the training.
  if (recalibration.referenceMasses.empty()) return CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR;
  axis = recalibration.axis;
  Model aligned(recalibration.referenceMasses, model.Get_PeakWidth(),
                model.Get_PeakWidthApproach());
  // The new model takes only the masses, the width and its approach through the constructor. The
  // shift has to be carried over by hand, or new spectra would be aligned with another tolerance.
  aligned.Set_MaximalPeakShift(model.Get_MaximalPeakShift());
  model = aligned;

  return ForEachSpectrum(*recalibration.spectra, scaling.size(), [&](LoadedSpectrum& spectrum) {
    unsigned int c = 0, index = 0;
    // Leads from the position in the joined sequence back to the class. With classes of 3 and 2
    // spectra, position 3 is the first spectrum of the second class.
    const ERRORCODES outcome = all.Get_SourceIndex(spectrum.index, c, index);
    // Appends, so the table must come in with one empty list for each class. With entries left
    // from before, the number would no longer match the spectra, and Average() would refuse the
    // class.
    if (outcome == CQTXError::QTX_OK) calibrators[c].push_back(spectrum.calibrator);
    return outcome;
  });
}

}  // namespace

// Gives whatever calibrators the sequence delivers. For a recalibrated sequence these are the new
// ones, which RecalibrateSpectra() makes use of.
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
  // Builds the table from nothing, so unlike the recalibration this way needs no lists prepared by
  // the caller.
  calibrators.clear();
  for (const ISpectraSeqAccess* spectra : classes) {
    Calibrators ofClass;
    const ERRORCODES error = GetOriginalCalibrator(*spectra, ofClass);
    if (error != CQTXError::QTX_OK) return error;
    calibrators.push_back(std::move(ofClass));
  }
  return CQTXError::QTX_OK;
}

ERRORCODES Area::FindCalibrators(const Parameter& parameter, const Sequences& classes,
                                 CalibratorTable& calibrators, CCalibrator& axis,
                                 CClassificationModel& model, IProgressEvent* progress,
                                 IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  LoadedSpectrum first;
  Model preparation;
  CProgressEvent measuring = operation.Part(0.0, 0.1);
  ERRORCODES error = first.Load(*classes[0], 0);
  if (error != CQTXError::QTX_OK) return error;
  // The first spectrum gives the axis and, for an automatic width, the peaks to measure. Neither
  // is possible without a calibration.
  if (!first.calibrator.GetCalibrationStatus()) return CQTXError::CCLASSIFICATION_INTERNAL;
  error = first.CompleteFor(first.calibrator);
  if (error != CQTXError::QTX_OK) return error;
  axis = first.calibrator;
  error = StartModel(parameter, first, preparation, {&measuring, request});
  if (error != CQTXError::QTX_OK) return error;

  if (parameter.Get_UseReCalibration()) {
    // Has to come before the alignment, which reads the shift from the model for its tolerance.
    preparation.Set_MaximalPeakShift(parameter.Get_MaximalPeakShift());
    CProgressEvent aligning = operation.Part(0.1, 1.0);
    // Replaces both the axis and the preparation. The axis of the first spectrum is only what the
    // calibration starts from.
    error = RecalibrateTrainingSpectra(classes, axis, calibrators, preparation, &aligning, request);
  } else {
    error = GetOriginalCalibrator(classes, calibrators);
    operation.Report(0.5);
  }
  if (error != CQTXError::QTX_OK) return error;
  // The preparation is built in a local object and handed over last, so a failure above leaves the
  // model as it was.
  model.Set_ModelPrep(&preparation);
  return operation.Finish();
}

ERRORCODES Area::RecalibrateSpectra(const ISpectraSeqAccess& spectra, const Model& model,
                                    Calibrators& calibrators, IProgressEvent* progress,
                                    IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  ERRORCODES error;
  // All spectra start from the weight 1, as there are no classes to balance. An error in the count
  // is looked at in the next line, before the vector is used.
  std::vector<double> scaling(GetNumberOfSpectra(spectra, error), 1.0);
  if (error == CQTXError::QTX_OK) error = FillScalingVector(spectra, scaling);
  if (error != CQTXError::QTX_OK) return error;

  Recalibration recalibration;
  // The empty calibrator is refused by the settings, so no axis is prescribed here. The axis and
  // reference masses that come back are dropped, since the model already has its own.
  error = RecalibrateSequence(spectra, CalibrationSettings(model, CCalibrator(), scaling),
                              recalibration, progress, request);
  if (error != CQTXError::QTX_OK) return error;
  // Reads the spectra once more through the recalibrated sequence, so these are the aligned
  // calibrators. It has to happen while the local structure with the source still exists.
  return GetOriginalCalibrator(*recalibration.spectra, calibrators);
}

}  // namespace ZELM::QTX
