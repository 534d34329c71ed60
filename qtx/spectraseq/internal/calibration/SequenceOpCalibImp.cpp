/*
 * Recalibrates a run in one or two passes of the same filter and hands out the new calibrators as
 * a view on the reader. Filter settles the calibrants first, by a collecting pass if need be, and
 * then runs the pass that delivers. Pass::Run does the loading, filtering and progress for both,
 * and the visitor it is given decides what becomes of each spectrum. Written spectra are optional:
 * without a writer only the view and the summed result are filled.
 */
#include "qtx/spectraseq/internal/calibration/SequenceOpCalibImp.h"

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CSpectraSeqOpCalibParameter;

constexpr auto kFailure = CQTXError::SEQUENCEFILTER_ALGORITHMFAILURE;

// One pass over the run, with its share of the progress.
struct Pass {
  const ISpectraSeqAccess& reader;
  unsigned int count;
  const LongOperation& operation;
  // Fractions of the whole progress: where this pass begins and how much of it the pass takes up.
  double start, share;

  // Filters every spectrum that can be loaded, and then calls visit(i, spectrum, calibrator). That
  // calibrator is the new or the old one, or null when the spectrum has none.
  template <class Visit>
  CQTXError::ERRORCODES Run(const Settings& settings, const std::vector<double>& scalings,
                            CSpectraSeqFilterResult& sum, Visit visit) const {
    int status;
    CFilterBase filter(CFilterBase::SPECTRA_SEQ_OP_CALIB, settings, status);
    if (status != CQTXError::QTX_OK) return kFailure;
    RunSpectrum spectrum;
    for (unsigned int i = 0; i < count; ++i) {
      // A spectrum that fails to load is passed over without a visit, and the run goes on.
      if (spectrum.Load(reader, i) == CQTXError::QTX_OK) {
        CSpectrumDataParameter spectrumData;
        if (spectrum.calibrator.GetCalibrationStatus())
          spectrumData.Set_Calibrator(spectrum.calibrator);
        // The list may be shorter than the run or empty; the spectra beyond its end get no scaling
        // set.
        if (i < scalings.size()) spectrumData.Set_Scaling(scalings[i]);
        filter.Filter(&spectrum.x, &spectrum.y, spectrumData, status);
        CCalibrator* calibrator = nullptr;
        spectrumData.Get_Calibrator(calibrator);
        if (const auto error = visit(i, spectrum, calibrator); error != CQTXError::QTX_OK)
          return error;
      }
      if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
      // In a second pass with start and share 0.5 over 4 spectra, the last one reports 0.5 + 3 *
      // 0.5 / 5 = 0.8. The extra 1 keeps the loop below the end of its share.
      operation.Report(start + i * share / (count + 1.0));
    }
    filter.GetResult(sum, status);
    return status == CQTXError::QTX_OK ? CQTXError::QTX_OK : kFailure;
  }
};

// Converts the masses in place from the old calibrator to the new one, so that saved masses and
// saved calibrator belong together. With no new calibrator the spectrum is saved as it was loaded.
CQTXError::ERRORCODES Write(ISpectraSeqWrite& writer, unsigned int i, RunSpectrum& spectrum,
                            const CCalibrator* calibrator) {
  if (calibrator == nullptr)
    return writer.Save_Spectrum(i, spectrum.x, spectrum.y, spectrum.calibrator);
  if (CCalibrationTools().RecalibrateMass(spectrum.x, spectrum.calibrator, *calibrator) !=
      CQTXError::QTX_OK)
    return kFailure;
  return writer.Save_Spectrum(i, spectrum.x, spectrum.y, *calibrator);
}

}  // namespace

CQTXError::ERRORCODES CSequenceOpCalibImp::Filter(const ISpectraSeqAccess* reader,
                                                  ISpectraSeqWrite* writer,
                                                  const LongOperation& operation) {
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (reader == nullptr) return CQTXError::SEQUENCEFILTER_NODATAACCESS;
  std::vector<double> times, calibrants, scalings;
  if (const auto error = reader->Load_tValues(times); error != CQTXError::QTX_OK) return error;
  Settings settings;
  m_parameter.Get_SpectraSeqOpCalibParameter(settings);
  m_parameter.Get_Scaling(scalings);

  Pass pass{*reader, static_cast<unsigned int>(times.size()), operation, 0.0, 1.0};
  CSpectraSeqFilterResult sum;
  // The collecting pass is left out only if the mode says the calibrants are given and a list is
  // really there.
  if (SettingOr(settings, &Settings::Get_CalibListMode, Settings::NO_CALIBLIST_MODE) !=
          Settings::GIVEN_CALIBRANTS ||
      !settings.Get_CalibList(calibrants)) {
    settings.Set_CalibListMode(Settings::COLLECTED_CALIBRANTS);
    pass.share = 0.5;
    // This pass is run for its calibrants alone, so the visitor does nothing and no scalings are
    // passed.
    if (const auto error = pass.Run(settings, {}, sum, [](auto&&...) { return CQTXError::QTX_OK; });
        error != CQTXError::QTX_OK)
      return error;
    if (!sum.Get_CalibList(calibrants)) return kFailure;
    pass.start = 0.5;
  }

  settings.Set_CalibListMode(Settings::GIVEN_CALIBRANTS);
  settings.Set_CalibList(calibrants);
  // Owned here until everything has succeeded. An early return deletes the view and leaves
  // m_result as it was.
  auto view = std::make_unique<ICalibSSA>(reader);
  const auto deliver = [&](unsigned int i, RunSpectrum& spectrum, const CCalibrator* calibrator) {
    // Through a calibrator that cannot convert, the spectrum could not be loaded any more.
    if (calibrator != nullptr && calibrator->GetCalibrationError() == CQTXError::QTX_OK)
      view->Set_Calibrator(i, calibrator);
    return writer != nullptr ? Write(*writer, i, spectrum, calibrator) : CQTXError::QTX_OK;
  };
  if (const auto error = pass.Run(settings, scalings, sum, deliver); error != CQTXError::QTX_OK)
    return error;
  m_result.Set_ICalibSSA(view.release());
  m_result.Set_SpectraSeqResult(sum);
  return operation.Finish();
}

}  // namespace ZELM::QTX
