#include "qtx/compounds/internal/CompoundDetector.h"

#include <boost/make_shared.hpp>

#include "qtx/chromatography/internal/RunPreparation.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/spectraseq/VectorSSA.h"
#include "qtx/spectraseq/internal/RestrictedPeakLists.h"
#include "qtx/spectraseq/internal/RunLoop.h"

// A molecule shows in a run as ions of one or more charges, each with its isotopes, all of which
// elute together. They are found from the bottom up:
//
//   1. The peaks of every spectrum, above the background of the run, are its lines.
//   2. Lines of nearly the same mass in successive spectra form a mass trace. Those with a
//      chromatographic peak stay, and those that could be an isotope of one.
//   3. Traces that lie at the distance of isotopes and rise and fall together are one ion. What has
//      been explained by two charges goes to the better pattern.
//   4. Ions that stand for the same neutral mass at the same time are one compound.

namespace ZELM::QTX::internal {
namespace {

// The shares of the stages in the progress. The traces get what the first two don't need.
constexpr double kBackgroundShare = 0.2;
constexpr double kPeakFindingShare = 0.2;
constexpr double kShareUpToTraces = 0.8;
constexpr double kIsotopeShare = 0.1;
constexpr double kChargeShare = 0.1;

double BackgroundShare(const CCompoundDetectionParameter& parameter) {
  const bool isPlanned =
      parameter.Get_BackgroundSubtraction() || parameter.Get_BackgroundSubtractionFromProfile();
  return isPlanned ? kBackgroundShare : 0.0;
}

// Leaves out the fragment spectra of a run that tells which they are, unless it has nothing else.
// Their ions would join the traces of molecules.
int TakeSurveyScans(boost::shared_ptr<ISpectraSeqAccess>& run) {
  const auto* info = dynamic_cast<const IMSMSInfoSeqAccess*>(run.get());
  if (info == nullptr) return CQTXError::QTX_OK;
  unsigned int count = 0;
  int error = run->Get_NrSpectra(count);
  std::vector<unsigned int> surveys;
  for (unsigned int i = 0; i < count && error == CQTXError::QTX_OK; ++i) {
    int index = -1;
    error = info->Load_MSMSIndex(i, index);
    if (index < 0) surveys.push_back(i);
  }
  const bool isMixed = !surveys.empty() && surveys.size() < count;
  if (error != CQTXError::QTX_OK || !isMixed) return error;
  if (const auto* peakLists = dynamic_cast<const IPeakListSeqAccess*>(run.get())) {
    run = boost::make_shared<RestrictedPeakLists>(run, *peakLists, surveys);
  } else {
    run = boost::make_shared<CRestrictedSSA>(run, surveys);
  }
  return error;
}

bool HoldsProfiles(const ISpectraSeqAccess& run) {
  RunSpectrum first;
  return first.Load(run, 0) == CQTXError::QTX_OK &&
         first.type == ISpectraSeqAccess::PROFILE_SPECTRUM;
}

}  // namespace

void CompoundDetector::Detect(CQTXError::ERRORCODES& error, const Run& profiles, const Run& lines,
                              const Background& profileBackground, const Background& lineBackground,
                              IProgressEvent* progress, IRequest* request) {
  if (lines ? HoldsProfiles(*lines) : !profiles) {
    error = CQTXError::CCOMPOUNDDETECTION_DATACONTAINER;
    return;
  }
  if (!m_parameter.Has_ChromPeakFinderParameter() ||
      (!lines && !m_parameter.Has_PeakFinderParameter())) {
    error = CQTXError::CCOMPOUNDDETECTION_MISSING_PARAMETER;
    return;
  }
  CRecursiveProgress steps(progress);
  Run run = lines, surveyProfiles = profiles;
  Background background = lineBackground;
  int status = TakeSurveyScans(lines ? run : surveyProfiles);
  if (status == CQTXError::QTX_OK)
    status = PrepareLines(run, background, surveyProfiles, profileBackground, steps, request);
  if (status == CQTXError::QTX_OK) {
    steps.NextStep(
        kShareUpToTraces - BackgroundShare(m_parameter) - (lines ? 0.0 : kPeakFindingShare), 1.0);
    // The stages see the compounds of this run alone: traces are numbered within a run.
    Compounds compounds;
    status = FindCompounds(run, background, compounds, steps, request);
    CompoundEditor::Append(m_result, compounds);
  }
  error = static_cast<CQTXError::ERRORCODES>(status);
}

// Makes the lines and their background, as far as they are missing and wanted.
int CompoundDetector::PrepareLines(Run& lines, Background& lineBackground, const Run& profiles,
                                   Background profileBackground, CRecursiveProgress& steps,
                                   IRequest* request) const {
  const bool subtracts = m_parameter.Get_BackgroundSubtraction();
  const bool isFromProfiles = !lines && m_parameter.Get_BackgroundSubtractionFromProfile();
  const bool startsWithBackground = subtracts && isFromProfiles && !profileBackground;
  int error = CQTXError::QTX_OK;
  if (startsWithBackground) {
    steps.NextStep(kBackgroundShare, 1.0);
    error = ComputeBackground(profiles, profileBackground, &steps, request);
  }
  if (!lines && error == CQTXError::QTX_OK) {
    steps.NextStep(kPeakFindingShare, 1.0);
    error = BuildLineSpectra(profiles, profileBackground, lines, {&steps, request});
  }
  if (error != CQTXError::QTX_OK || startsWithBackground) return error;

  steps.NextStep(BackgroundShare(m_parameter), 1.0);
  if (!subtracts || isFromProfiles || lineBackground) return error;
  return ComputeBackground(lines, lineBackground, &steps, request);
}

int CompoundDetector::FindCompounds(const Run& lines, const Background& background,
                                    Compounds& compounds, CRecursiveProgress& steps,
                                    IRequest* request) {
  const LongOperation operation(&steps, request);
  Times times;
  TraceMap traces;
  double noise = 0.0;
  int error = lines->Load_tValues(times);
  if (error == CQTXError::QTX_OK)
    error = BuildMassTraces(lines, background, times, traces, noise, operation);
  if (error != CQTXError::QTX_OK || traces.empty()) return error;

  unsigned int number = 0;
  for (const auto& [mass, trace] : traces) trace->Set_ClusterID(++number);
  steps.NextStep(kIsotopeShare, 1.0);
  error = GroupIsotopes(noise, times, traces, compounds, operation);
  if (error != CQTXError::QTX_OK) return error;
  ResolveChargeConflicts(compounds, traces, times);
  traces.clear();

  steps.NextStep(kChargeShare, 1.0);
  error = MergeChargeStates(compounds, operation);
  bool removesSingletons;
  m_parameter.Get_RemoveSingletons(removesSingletons);
  if (error == CQTXError::QTX_OK && removesSingletons)
    error = RemoveSingletons(compounds, operation);
  if (error == CQTXError::QTX_OK) steps.NextStep(0.0, 1.0);
  return error;
}

int CompoundDetector::ComputeBackground(const Run& run, Background& background,
                                        IProgressEvent* progress, IRequest* request) const {
  WidthDefinition<double> accuracy;
  m_parameter.Get_WidthDefinition(accuracy);
  const auto computed = boost::make_shared<CSpectraSeqData>();
  const int error = ComputeRunBackground(*run, accuracy, progress, request, *computed);
  if (error == CQTXError::QTX_OK) background = computed;
  return error;
}

int CompoundDetector::BuildLineSpectra(const Run& profiles, const Background& background,
                                       Run& lines, const LongOperation& operation) const {
  const auto built = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::LINE_SPECTRUM);
  lines = built;
  CFinderBase::STRATEGY_ID strategy;
  CBaseFinderParameter* settings = m_parameter.Get_PeakFinderParameter(strategy);
  if (settings == nullptr) return CQTXError::CCOMPOUNDDETECTION_MISSING_PARAMETER;

  CFinderBase finder(strategy);
  std::vector<double> masses, intensities;
  return ForEachSpectrum(*profiles, operation, [&](RunSpectrum& spectrum) -> int {
    int error = CQTXError::QTX_OK;
    if (background) error = SubtractBackground(*background, spectrum.time, spectrum.x, spectrum.y);
    CSumPeakFinderResult peaks;
    if (error == CQTXError::QTX_OK) {
      error = FindPeaksOfSpectrum(finder, spectrum.calibrator, *settings, &spectrum.x, &spectrum.y,
                                  peaks);
    }
    if (error != CQTXError::QTX_OK) return error;
    peaks.Sort(CBaseFinderParameter::SORT_MASS_ASC);  // a limited number comes by intensity
    peaks.Get_XValues(masses);
    peaks.Get_Intensities(intensities);
    return built->Add_Spectrum(spectrum.time, masses, intensities);
  });
}

int CompoundDetector::RemoveSingletons(Compounds& compounds, const LongOperation& operation) {
  for (auto compound = compounds.begin(); compound != compounds.end();) {
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    const bool isSingleton =
        compound->Get_NumberOfChargeStates() == 1 && compound->Get_NumberOfIsotopes() == 1;
    compound = isSingleton ? compounds.erase(compound) : std::next(compound);
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
