// The second stage of the area preparation: windows from peaks, features from windows.

#include <algorithm>
#include <limits>

#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"
#include "qtx/classification/preparation/internal/PeakGroups.h"
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"
#include "qtx/classification/preparation/internal/WindowAreas.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Area = CClassificationPrepArea;
using Model = CClassificationModelPrepArea;

// The training takes its settings from the model, as new spectra will. A width that the model has
// for the chosen approach stays: it was measured, or the host has adjusted it.
void StoreFinderSettings(const Area::Parameter& parameter, Model& model) {
  const auto approach = parameter.Get_PeakWidthApproach();
  // If the model already holds a width of 0.3 for the same approach, a value of 0.5 in the
  // parameter is not taken over. It is taken if the approaches differ or the model's width is zero
  // or not a number. An automatic width never gets here, so the model keeps what StartModel()
  // measured, even a zero.
  if (approach != Area::Parameter::AUTOMATIC_PEAK_WIDTH &&
      (approach != model.Get_PeakWidthApproach() || !(model.Get_PeakWidth() > 0.0))) {
    model.Set_PeakWidthApproach(approach, parameter.Get_PeakWidthValue());
  }
  model.Set_SegmentWidth(parameter.Get_SegmentWidth());
  model.Set_BaselineType(parameter.Get_BaselineType());
  model.Set_CentroidMultiplePeaks(parameter.Get_CentroidMultiplePeaks());

  const bool isSingle = parameter.Get_SinglePeakApproach();
  model.Set_SinglePeakApproach(isSingle);
  // Peak areas need the peak list of each single spectrum, so the flag is cleared for the common
  // approach. CalculateFeatures() then integrates the spectrum over the windows.
  model.Set_UsePeakAreas(isSingle && parameter.Get_SPA_UsePeakAreas());
  // The common approach applies the thresholds of the parameter to the average only, in
  // DetectPeaksOnAverage(). The model gets zeros, so they do not carry over to the search in
  // single spectra.
  model.Set_ThresholdSignal2Noise(isSingle ? parameter.Get_ThreshSN() : 0.0);
  model.Set_RelativeThresholdBasePeak(isSingle ? parameter.Get_RelativeThresholdBasePeak() : 0.0);
}

ERRORCODES DetectPeaksOnAverage(const Area::Parameter& parameter, Model& model,
                                Area::Result& result) {
  AreaFinderSettings settings(model);
  // The model holds zeros for both thresholds at this point, as only the common approach comes
  // here. So they are taken from the parameter.
  settings.threshSN = parameter.Get_ThreshSN();
  settings.relativeThreshold = parameter.Get_RelativeThresholdBasePeak();
  // Needs the average in the result, so CalculateAverageSpectrum() has to run before this stage.
  const CCalibrator& calibrator = result.Get_CalibratorAverage();
  SpectrumPeaks peaks;
  const ERRORCODES error =
      ApplySumPeakFinder(settings, calibrator, result.Get_YValuesAverage(), peaks);
  if (error != CQTXError::QTX_OK) return error;

  const CSumPeakFinderResult& list = peaks.list;
  // The loop reads the three lists by one index, so it stops at the shortest of them.
  const std::size_t count =
      std::min({list.m_dStartIdx.size(), list.m_dEndIdx.size(), list.m_dMass.size()});
  // Without a peak there would be no window, and so no feature. That ends the preparation instead
  // of giving empty rows.
  if (count == 0) return CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR;
  std::vector<double> starts, ends, masses;
  for (std::size_t i = 0; i < count; ++i) {
    // Starts and ends are fractional indices on the axis of the average and become masses through
    // its calibrator. The peak masses are masses already and are copied.
    starts.push_back(calibrator.DIndexToMass(list.m_dStartIdx[i]));
    ends.push_back(calibrator.DIndexToMass(list.m_dEndIdx[i]));
    masses.push_back(list.m_dMass[i]);
  }
  model.Set_Masses(starts, ends, masses, parameter.Get_IntegrationType());
  result.Set_PeaksOnAverage(list);
  // Asked only after the conversions above, so that an error which the calibrator met in them
  // reaches the caller.
  return calibrator.GetCalibrationError();
}

ERRORCODES CalculatePeakCharacteristics(const Area::Sequences& classes,
                                        const Area::CalibratorTable& calibrators, Model& model,
                                        Area::Result& result, const LongOperation& operation) {
  std::size_t total = 0;
  for (const Area::Calibrators& list : calibrators) total += list.size();
  std::vector<std::vector<double>> noiseSpectra;
  for (unsigned int c = 0; c < classes.size(); ++c) {
    const auto match = [&](const LoadedSpectrum& spectrum, const CCalibrator& calibrator) {
      // The number of noise spectra so far is also the number of spectra done, over all classes,
      // so it serves as the progress.
      if (!operation.Proceed(noiseSpectra.size(), total)) return CQTXError::QTX_USER_ABORT;
      CPeakFinderResult matches;
      CFunction noise;
      const ERRORCODES error = FindAndMatchPeaks(model, calibrator, spectrum.y, matches, noise);
      if (error != CQTXError::QTX_OK) return error;
      // The noise comes as a function of mass. It is evaluated at the points of this spectrum, so
      // each row is as long as the spectrum it belongs to.
      noise(spectrum.x, noiseSpectra.emplace_back());
      result.Add_PeaksClass(c, matches);
      return CQTXError::QTX_OK;
    };
    const ERRORCODES error = ForEachSpectrumOn(calibrators[c], *classes[c], match);
    if (error != CQTXError::QTX_OK) return error;
  }
  // The rows follow the order of the classes, and of the spectra in them. The model gets them only
  // when every class has succeeded.
  model.Set_IntensitiesForNoiseSpectrum(std::move(noiseSpectra));
  return operation.Finish();
}

// The peaks of new spectra lie further apart than those of the training. So each window widens to
// half the width of a group on either side of its middle, but not beyond the middle between
// neighbours.
void WidenWindows(double widthPPM, PeakGroups& groups) {
  std::vector<double>&lower = groups.lowerMasses, &upper = groups.upperMasses;
  // The limits below need the neighbours as they were. The loop has already changed window i - 1
  // when it comes to window i, so reading from the groups themselves would let the limits drift.
  const PeakGroups narrow = groups;
  for (std::size_t i = 0; i < lower.size(); ++i) {
    const double middle = (lower[i] + upper[i]) / 2.0;
    // The factor 2e6 takes half of the width in ppm. For 1000 ppm at mass 2000 the reach is 2000 *
    // 1000 / 2e6 = 1, a full width of 2.
    const double reach = middle * widthPPM / 2e6;
    // Neighbours are found by index, so the groups must come in ascending order of mass. With
    // windows 1999.9 to 2000.1 and 2001.1 to 2001.3 the limit between them is (2000.1 + 2001.1) /
    // 2 = 2000.6.
    const double least = i > 0 ? (narrow.upperMasses[i - 1] + lower[i]) / 2.0 : 0.0;
    const double most = i + 1 < lower.size() ? (upper[i] + narrow.lowerMasses[i + 1]) / 2.0
                                             : std::numeric_limits<double>::infinity();
    // The outer minimum and maximum keep a window from shrinking when it is already wider than the
    // reach. In the example the first window becomes 1999 to 2000.6 at 1000 ppm, and the second
    // starts at 2000.6, so the two meet but do not overlap.
    lower[i] = std::min(lower[i], std::max(middle - reach, least));
    upper[i] = std::max(upper[i], std::min(middle + reach, most));
  }
}

// Appends one list for each spectrum.
ERRORCODES FindPeaks(const Model& model, const ISpectraSeqAccess& spectra,
                     const Area::Calibrators& calibrators,
                     std::vector<CSumPeakFinderResult>& peakLists) {
  const auto find = [&](const LoadedSpectrum& spectrum, const CCalibrator& calibrator) {
    SpectrumPeaks peaks;
    const ERRORCODES error =
        ApplySumPeakFinder(AreaFinderSettings(model), calibrator, spectrum.y, peaks);
    // A failed search appends nothing. The lists match the spectra by position only as long as no
    // error is returned.
    if (error == CQTXError::QTX_OK) peakLists.push_back(std::move(peaks.list));
    return error;
  };
  return ForEachSpectrumOn(calibrators, spectra, find);
}

}  // namespace

ERRORCODES Area::DeterminePeaksAndCharacteristics(const Parameter& parameter,
                                                  const Sequences& classes,
                                                  const CalibratorTable& calibrators,
                                                  CClassificationModel& model, Result& result,
                                                  FeatureData& data, IProgressEvent* progress,
                                                  IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  // Both approaches read calibrators[c] for each class, so a shorter table is refused before that.
  // A longer one is accepted.
  if (calibrators.size() < classes.size()) {
    return CQTXError::CCLASSIFICATION_PARAMETER_CALIBRATORS_MISSING;
  }
  // Tells a model whose preparation was never started from one that was prepared in another way,
  // which the cast below finds.
  if (PrepModelOf(model) == nullptr) return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  auto* preparation = dynamic_cast<Model*>(PrepModelOf(model));
  if (preparation == nullptr) return CQTXError::CCLASSIFICATION_PARAMETER_WRONG_OBJECT;

  data.clear();
  // Has to come before either approach, since the peak finder, the matching and the features all
  // read their settings from the model.
  StoreFinderSettings(parameter, *preparation);
  const ERRORCODES error =
      parameter.Get_SinglePeakApproach()
          ? ApplySinglePeakApproach(parameter, classes, calibrators, *preparation, data)
          : ApplyCommonPeakApproach(parameter, classes, calibrators, *preparation, result, data,
                                    progress, request);
  if (error != CQTXError::QTX_OK) return error;
  CProgressEvent scaling = operation.Part(0.8, 0.9);
  // Runs once over the rows of all classes together, so it has to wait until the last class has
  // its features.
  NormalizeTrainingData(parameter.Get_NormalizationMethod(), data, *preparation, scaling);
  return operation.Finish();
}

ERRORCODES Area::ApplyCommonPeakApproach(const Parameter& parameter, const Sequences& classes,
                                         const CalibratorTable& calibrators, Model& model,
                                         Result& result, FeatureData& data,
                                         IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  // Sets the windows of the model, which both the matching and the integration below depend on.
  ERRORCODES error = DetectPeaksOnAverage(parameter, model, result);
  if (error == CQTXError::QTX_OK && parameter.Get_CalcPeakCharacteristics()) {
    CProgressEvent matching = operation.Part(0.05, 0.6);
    // The spectra are read here for the matching and again below for the areas. Only the first
    // pass can be left out by the parameter.
    error = CalculatePeakCharacteristics(classes, calibrators, model, result, {&matching, request});
  }
  if (error != CQTXError::QTX_OK) return error;
  operation.Report(0.6);

  CProgressEvent integrating = operation.Part(0.6, 0.8);
  for (std::size_t c = 0; c < classes.size(); ++c) {
    // The rows are appended before they are filled, so entry c of the data belongs to class c.
    // After an error the data may end with an incomplete class.
    error = CalculateFeatures(model, *classes[c], calibrators[c], data.emplace_back());
    if (error != CQTXError::QTX_OK) return error;
    integrating.Set_ProgressValue((c + 1.0) / classes.size());
  }
  return CQTXError::QTX_OK;
}

ERRORCODES Area::ApplySinglePeakApproach(const Parameter& parameter, const Sequences& classes,
                                         const CalibratorTable& calibrators, Model& model,
                                         FeatureData& data) {
  // The lists of all classes stand in one row, because the groups have to be common to all of
  // them. Classes with 3 and 2 spectra give the ends 3 and 5, so lists 0 to 2 belong to the first
  // class and 3 to 4 to the second.
  std::vector<CSumPeakFinderResult> peakLists;
  std::vector<std::size_t> endOfClass;
  for (std::size_t c = 0; c < classes.size(); ++c) {
    const ERRORCODES error = FindPeaks(model, *classes[c], calibrators[c], peakLists);
    if (error != CQTXError::QTX_OK) return error;
    endOfClass.push_back(peakLists.size());
  }
  PeakGroups groups = parameter.Get_Binning() ? BinSinglePeaks(peakLists, parameter.Get_PPM())
                                              : ClusterSinglePeaks(peakLists, parameter.Get_PPM());
  WidenWindows(parameter.Get_PPM(), groups);
  // The windows come from groups and not from peaks on an average, so there are no peak masses to
  // pass.
  model.Set_Masses(groups.lowerMasses, groups.upperMasses, {}, parameter.Get_IntegrationType());

  ERRORCODES error = CQTXError::QTX_OK;
  // The index i is not reset between classes. It runs on through the common row of lists up to the
  // end of each class.
  for (std::size_t c = 0, i = 0; c < classes.size() && error == CQTXError::QTX_OK; ++c) {
    FeatureRows& rows = data.emplace_back();
    if (model.Get_UsePeakAreas()) {
      // Uses the lists from the search above, which saves reading the spectra again.
      // CalculateFeatures() has the same branch for callers that have no lists yet.
      for (; i < endOfClass[c]; ++i) rows.push_back(SumPeakAreasInWindows(model, peakLists[i]));
    } else {
      error = CalculateFeatures(model, *classes[c], calibrators[c], rows);
    }
  }
  return error;
}

ERRORCODES Area::CalculateFeatures(const Model& model, const ISpectraSeqAccess& spectra,
                                   const Calibrators& calibrators, FeatureRows& rows) {
  rows.clear();
  // Finds the peaks with the settings stored in the model, as the training did, so that the sums
  // over the windows are comparable with those of the training.
  if (model.Get_SinglePeakApproach() && model.Get_UsePeakAreas()) {
    std::vector<CSumPeakFinderResult> peakLists;
    const ERRORCODES error = FindPeaks(model, spectra, calibrators, peakLists);
    for (const auto& peaks : peakLists) rows.push_back(SumPeakAreasInWindows(model, peaks));
    return error;
  }
  const auto integrate = [&](const LoadedSpectrum& spectrum, const CCalibrator& calibrator) {
    std::vector<double> areas;
    const ERRORCODES error = CalculateAreas(model, spectrum, calibrator, areas);
    if (error == CQTXError::QTX_OK) rows.push_back(std::move(areas));
    return error;
  };
  // Gives one row for each spectrum, in their order. After an error the rows hold only the spectra
  // before it.
  return ForEachSpectrumOn(calibrators, spectra, integrate);
}

}  // namespace ZELM::QTX
