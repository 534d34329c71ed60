/*
 * Runs whole jobs of mass spectrometry on the library classes, from reading an acquisition to
 * peaks, isotope patterns, formulas, compounds, precursors and classification. The usual path is
 * to fill a settings object, hand it to the worker, run it and fetch the result. Check follows the
 * library calls that report a status and turns a failure into an exception, so later steps need
 * not test for it. Peak and pattern finding share Detect; the two compound searches share
 * DetectCompounds.
 */
#include "tests/Jobs.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <numeric>
#include <sstream>
#include <stdexcept>

#include "qtx/classification/Classification.h"
#include "qtx/classification/SpectraQualityTests/SpectraQualityTester.h"
#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/methods/ClassificationMethodParameterSBFS.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/compounds/CompoundDetection.h"
#include "qtx/datainput/DataInput.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/isotopepatterns/IsotopePatternsContainer.h"
#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/isotopes/FormulaScoring.h"
#include "qtx/isotopes/MassAnalyzer.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/spectraseq/ICalibSSA.h"
#include "qtx/spectraseq/SequenceFilter.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"
#include "qtx/spectraseq/YXNetCDFSSA.h"

namespace ZELM::QTX::internal {
namespace {

// Common path of all finders: SetParameter, Detect, GetResult, in that order, each checked before
// the next. The calibrator and the threshold are written into the caller's settings and replace
// what was there. The finder gets plain pointers to the spectrum's arrays; FindPeaks and
// FindPatterns take their Profile by value, so the data of their callers is out of its reach.
template <class Result>
Result Detect(CFinderBase::STRATEGY_ID id, CBaseFinderParameter& settings, Profile& spectrum) {
  settings.Set_Calibrator(spectrum.calibrator);
  settings.Set_ThreshSN(6.0);
  CFinderBase finder(id);
  Result result;
  int status;
  finder.SetParameter(settings, status);
  Check(status);
  finder.Detect(&spectrum.masses, &spectrum.intensities, status);
  Check(status);
  finder.GetResult(result, status);
  Check(status);
  result.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  return result;
}

template <class Settings>
CPeakFinderResult DetectPeaks(CFinderBase::STRATEGY_ID id, Profile& spectrum) {
  Settings settings;
  const CMedianBaseLineParameter baseline;
  settings.Set_BaseLineParameter(&baseline);
  // Width of a peak at the middle point of the axis: at mass 2000 and resolution 10000 it is 0.2.
  // The spectrum must not be empty.
  settings.Set_PeakWidth(spectrum.masses[spectrum.masses.size() / 2] / spectrum.resolution);
  return Detect<CPeakFinderResult>(id, settings, spectrum);
}

// The table has to be initialised before the settings and the generator use it. The tolerance of
// 10 ppm means 0.005 at m/z 500.
CMassAnalyzerResult CandidateFormulas(double mz) {
  const auto table = boost::make_shared<CPerioTab>();
  Check(table->InitPerioTab());
  CMassAnalyzerParameter settings;
  Check(settings.Set_Constraints("", "C40H80N10O10S2Cl2", 1, {}, table,
                                 SUMFORMULA::CHEMICAL_FORMULA));
  settings.Add_Mass(mz);
  settings.Set_TolerancePPM(10.0);
  settings.Set_ElectronConfiguration(CMassAnalyzerParameter::EVEN);

  CMassAnalyzer generator(table);
  CQTXError::ERRORCODES status;
  generator.SetParameter(settings, status);
  Check(status);
  generator.CalculateFormula(status);
  Check(status);
  CMassAnalyzerResult candidates;
  generator.GetResult(candidates);
  return candidates;
}

// An ANDI-MS file does not tell which of its scans are fragment spectra; the host does.
class SurveyScans : public CYXNetCDFSSA, public IMSMSInfoSeqAccess {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using CYXNetCDFSSA::CYXNetCDFSSA;

  // Answers the same for every scan, -1 with success, and Load_MZPrecursor does likewise with 0.0,
  // so no scan of the run is given out as a fragment spectrum.
  ERRORCODES Load_MSMSIndex(unsigned int, int& index) const override {
    index = -1;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Load_MZPrecursor(unsigned int, double& mz) const override {
    mz = 0.0;
    return CQTXError::QTX_OK;
  }
};

// The caller sets the mass accuracy, this function what both searches have in common. Of profiles
// and lines each caller supplies one and leaves the other null.
CCompoundDetectionResult DetectCompounds(CCompoundDetectionParameter& settings,
                                         const boost::shared_ptr<ISpectraSeqAccess>& profiles,
                                         const boost::shared_ptr<ISpectraSeqAccess>& lines) {
  settings.Set_MaxNumOfCharges(4);
  settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, {});
  CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V1);
  detection.SetParameter(settings);
  CQTXError::ERRORCODES status;
  detection.Detect(status, profiles, lines, nullptr, nullptr);
  Check(status);
  return detection.GetResult();
}

CClassificationMethodParameterGA SmallGeneticSearch() {
  CClassificationMethodParameterGA settings;
  settings.Set_MinimalModelSize(2);
  settings.Set_MaximalModelSize(3);
  settings.Set_NumberOfModels(10);
  settings.Set_NumberOfGenerations(3);
  settings.Set_MutationRate(0.2);
  settings.Set_CrossOverRate(0.5);
  settings.Set_MutationWeightMethod(settings.WEIGHT_CENTROID);
  return settings;
}

}  // namespace

// Takes an int because some library calls report their status as int and others as ERRORCODES,
// which converts. Everything but QTX_OK throws, whatever its severity. The text joins the name of
// the error with the file and line held in where.
void Check(int status, std::source_location where) {
  if (status == CQTXError::QTX_OK) return;
  CQTXError::ERRORTYPE severity;
  std::string name, message, internalMessage;
  CQTXError::ErrorExplanation(status, severity, name, message, internalMessage);
  throw std::runtime_error(name + " at " + where.file_name() + ':' + std::to_string(where.line()));
}

// The resolution is not read from the data but fixed at 10000; DetectPeaks derives its peak width
// from it.
Profile ReadAcquisition(const std::string& folder) {
  Profile spectrum{{}, {}, {}, 10000.0};
  CCalibrator* calibrator = nullptr;
  Check(get_TOFbyIoTOF(folder.c_str(), "1", &spectrum.masses, &spectrum.intensities, &calibrator,
                       true, /*raw=*/false));
  // The reader hands over a calibrator that this function has to delete, so it is copied into the
  // profile first.
  spectrum.calibrator = *calibrator;
  delete calibrator;
  return spectrum;
}

// The case picks the type of the settings, the id the finder itself. An id not listed, such as
// SUM_PEAK_FINDER, gets the settings of the sum finder.
CPeakFinderResult FindPeaks(CFinderBase::STRATEGY_ID id, Profile spectrum) {
  switch (id) {
    case CFinderBase::STANDARD_FINDER:
      return DetectPeaks<CStandardFinderParameter>(id, spectrum);
    case CFinderBase::ENH_SUM_PEAK_FINDER:
      return DetectPeaks<CEnhSumPeakFinderParameter>(id, spectrum);
    case CFinderBase::MURVEK_FINDER:
      return DetectPeaks<CMurvekPeakFinderParameter>(id, spectrum);
    case CFinderBase::CORR_ENH_PEAK_FINDER:
      return DetectPeaks<CCorrEnhPeakFinderParameter>(id, spectrum);
    default:
      return DetectPeaks<CSumPeakFinderParameter>(id, spectrum);
  }
}

CKirnResult FindPatterns(CFinderBase::STRATEGY_ID id, Profile spectrum) {
  const auto detect = [&](auto settings) {
    settings.Set_ChargeLimit(3);
    return Detect<CKirnResult>(id, settings, spectrum);
  };
  // Every other id is served with CKirn2Parameter, which also gets the shared container of isotope
  // patterns.
  if (id == CFinderBase::KIRN_FINDER) return detect(CKirnParameter());
  CKirn2Parameter settings;
  settings.Set_IsotopePatternsContainer(
      CIsotopePatternsContainerSingleton::Get_IsotopePatternsContainer());
  return detect(settings);
}

// Changes calibrator and patterns together. The constants are saved before Recalibrate alters
// them, and the patterns are converted last, with the new calibration. If the recalibration does
// not succeed, it throws before the patterns are touched.
void Recalibrate(CKirnResult& patterns, CCalibrator& calibrator,
                 const std::vector<double>& references) {
  std::vector<double> masses;
  Check(patterns.Get_XValues(masses));
  CReCalibrationControl control;
  control.Set_ReferenceMasses(control.INTERNAL_LIST, references);
  control.Set_InitialMassErrorPPM(200.0);
  calibrator.SaveCalibConstants();
  if (control.Recalibrate(control.REFERENCES, masses, calibrator) != control.kRecalibrated) {
    throw std::runtime_error("not recalibrated: " + control.ReCalibLog());
  }
  Check(calibrator.RecalibrateResult(patterns));
}

std::string AsXML(const CKirnResult& patterns) {
  std::ostringstream document;
  patterns.GetAsXML(document, true);
  return document.str();
}

// Returns the candidate formulas for mz, best rank first. Ranks count from 1 and stand in the
// order of the candidates, so ranks 2, 3, 1 put the third candidate first. Each rank from 1 to
// count has to occur once for the list to be full; one outside that range makes at throw.
std::vector<std::string> RankFormulas(CPeakFinderResult peaks, double mz) {
  const CMassAnalyzerResult candidates = CandidateFormulas(mz);
  const std::size_t count = candidates.Get_Formulas().size();
  CFormulaScoring::Scores residual, weighted, massDeviation, spacing, combined, meanError;
  CFormulaScoring::Indices ranks, otherRanks;
  CFormulaScoring::Patterns masses, intensities;
  std::vector<CFormulaScoring::Indices> assigned;
  Check(CFormulaScoring().CalculateScores(peaks, candidates, std::vector<int>(count, 1), false,
                                          residual, weighted, massDeviation, spacing, combined,
                                          meanError, otherRanks, otherRanks, otherRanks, otherRanks,
                                          ranks, otherRanks, masses, intensities, assigned));
  std::vector<std::string> formulas(count);
  for (unsigned int f = 0; f < count; ++f) {
    formulas.at(ranks[f] - 1) = candidates.Get_FormulaString(f, false);
  }
  return formulas;
}

boost::shared_ptr<ISpectraSeqAccess> OpenRun(const RunFiles& files) {
  CQTXError::ERRORCODES status;
  const auto run =
      boost::make_shared<SurveyScans>(status, files.andi.c_str(), ISpectraSeqAccess::LINE_SPECTRUM,
                                      files.calibrators.c_str(), CYXNetCDFSSA::kAllScans);
  Check(status);
  return run;
}

// Lets the filter derive calibrators from the lock masses and returns a view of the run that
// carries them, calibrator i for spectrum i. The view gets the bare address of run, which must
// therefore outlive it.
boost::shared_ptr<ISpectraSeqAccess> LockToMasses(const ISpectraSeqAccess& run,
                                                  const std::vector<double>& lockMasses) {
  std::vector<CLockMass> locks;
  // The window is 100 ppm: 0.1 at m/z 1000.
  for (const double mz : lockMasses) locks.emplace_back(mz, 100e-6 * mz, true);
  CSpectraSeqLockMassParameter settings;
  settings.Set_LockMasses(locks);
  CQTXError::ERRORCODES status;
  CSequenceFilter filter(CSequenceFilter::LOCK_MASS_CALIBRATION, settings, status);
  Check(status);
  filter.Filter(&run, nullptr, status, nullptr, nullptr);
  Check(status);
  CSequenceLockMassResult result;
  filter.GetResult(result, status);
  Check(status);

  const auto locked = boost::make_shared<ICalibSSA>(&run);
  for (unsigned int i = 0; i < result.Get_Calibrators().size(); ++i) {
    locked->Set_Calibrator(i, result.Get_Calibrators()[i].get());
  }
  return locked;
}

CCompoundDetectionResult FindCompounds(const boost::shared_ptr<ISpectraSeqAccess>& run) {
  CCompoundDetectionParameter settings;
  settings.Set_MassAccuracy(10.0, true);
  return DetectCompounds(settings, nullptr, run);
}

CCompoundDetectionResult FindCompoundsOfProfiles(const boost::shared_ptr<ISpectraSeqAccess>& run,
                                                 double resolution) {
  constexpr int kLeastPoints = 3;
  CSumPeakFinderParameter finder;
  finder.Set_Resolution(resolution, kLeastPoints);
  CCompoundDetectionParameter settings;
  // Half a peak width in parts per million: 50 at resolution 10000.
  settings.Set_MassAccuracy(0.5e6 / resolution, true);
  settings.Set_PeakFinderParameter(CFinderBase::SUM_PEAK_FINDER, finder);
  return DetectCompounds(settings, run, nullptr);
}

// Adds up all spectra of a run on one grid. The filter gathers them over its Filter calls, so the
// result is fetched once, after the loop. The run needs at least one spectrum, as the calibrator
// comes from the first.
Profile SumOfProfiles(const ISpectraSeqAccess& run, double resolution) {
  Profile sum{{}, {}, {}, resolution};
  ISpectraSeqAccess::E_TypeOfSpectrum type;
  // Loaded here for its calibrator, which the settings need before the filter is made; this first
  // spectrum does not enter the sum until the loop loads it again.
  Check(run.Load_Spectrum(0, sum.masses, sum.intensities, sum.calibrator, type));
  CSpectraSeqOpParameter settings;
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_Calibrator(sum.calibrator);
  int status;
  CFilterBase filter(CFilterBase::SPECTRA_SEQ_OP, settings, status);
  Check(status);
  unsigned int count;
  Check(run.Get_NrSpectra(count));
  for (unsigned int i = 0; i < count; ++i) {
    Check(run.Load_Spectrum(i, sum.masses, sum.intensities));
    filter.Filter(&sum.masses, &sum.intensities, status);
    Check(status);
  }
  CSpectraSeqFilterResult result;
  filter.GetResult(result, status);
  Check(status);
  result.Get_XValues(sum.masses);
  result.Get_YValues(sum.intensities);
  result.Get_Calibrator(sum.calibrator);
  return sum;
}

double TotalInStore(const ISpectraSeqAccess& run, double step) {
  CSpectraSeqData data(&run, 0);
  data.Set_MassAccuracy(step);
  unsigned int count;
  Check(data.Get_NumOfSpectra(count));
  double total = 0.0;
  std::vector<double> y;
  for (unsigned int i = 0; i < count; ++i) {
    Check(data.Get_yValues(i, y));
    total = std::accumulate(y.begin(), y.end(), total);
  }
  return total;
}

CPrecursorSelection<double>::Precursors ChoosePrecursors(const CPeakFinderResult& lines,
                                                         unsigned int count) {
  using Selection = CPrecursorSelection<double>;
  CPrecSelConfigParam<double> settings;
  settings.SetPrecursorIonCount(count);
  settings.SetMassSorting(true);
  settings.SetUseStrictGroupLength(true);
  settings.SetGroupLength(7);
  settings.SetAlwaysCalculateCharge(true);

  std::vector<double> masses, intensities;
  Check(lines.Get_XValues(masses));
  Check(lines.Get_Intensities(intensities));
  // The arrays are sized for all lines here and filled through plain pointers; SetUsedSize then
  // tells how many entries are valid. There must not be more intensities than masses.
  CPrecSelLineSpectrum<double> spectrum(masses.size());
  std::ranges::copy(masses, spectrum.m_ptMass);
  std::ranges::copy(intensities, spectrum.m_ptIntensity);
  spectrum.SetUsedSize(masses.size());

  Selection selection(1, 2000, 1.0, 500, masses.size(), Selection::OSTREL_V1, 50);
  Selection::Precursors heldBack, precursors;
  CPrecSelAdditionalResults<double> additional;
  Check(selection.GetPrecursors(spectrum, settings, 0, heldBack, precursors, additional));
  return precursors;
}

// Returns the index of the spot with the lowest similarity weight, the first one if several tie.
// Each spot yields one peak list in the same order, so an index into the results is also one into
// the spots.
std::size_t FindOddSpot(const HostRun& spots) {
  constexpr double kResolution = 350.0;
  HostRun peakLists(ISpectraSeqAccess::LINE_SPECTRUM);
  for (const HostRun::Spectrum& spot : spots.spectra) {
    const CPeakFinderResult peaks =
        FindPeaks(CFinderBase::SUM_PEAK_FINDER, {spot.x, spot.y, spot.calibrator, kResolution});
    HostRun::Spectrum& list = peakLists.spectra.emplace_back(spot.time);
    peaks.Get_XValues(list.x);
    peaks.Get_Intensities(list.y);
  }
  const CSpectraQualityTestSimilarityParameters settings;
  std::vector<CSpectraQualityTester::Results> results;
  Check(CSpectraQualityTester().ApplyTestsOnSpectra({&settings}, &peakLists, results));
  const auto weight = [](const auto& result) {
    return dynamic_cast<const CSpectraQualityTestSimilarityResult&>(*result).GetWeight();
  };
  return std::ranges::min_element(results[0], {}, weight) - results[0].begin();
}

// Each HostRun forms one class. The data is prepared once and serves all five methods; each model
// is written to XML before the next training, since Get_Model is asked of the same object every
// time. The braces evaluate from left to right, so the documents come in the order listed.
std::vector<std::string> TrainEveryMethod(const std::vector<HostRun>& classes) {
  CClassification classification;
  for (const HostRun& spectra : classes) {
    Check(classification.Add_TrainingDataClass(&spectra, nullptr));
  }
  Check(classification.Set_PreparationParameter(CClassificationPrepParameterArea()));
  Check(classification.PrepareData(nullptr, nullptr, nullptr));

  const auto train = [&](const CClassificationMethodParameter& method) {
    Check(classification.Set_MethodParameter(method));
    Check(classification.ApplyMethod(nullptr, nullptr, nullptr));
    std::string document;
    Check(classification.Get_Model().GetAsXML(document));
    return document;
  };
  return {train(SmallGeneticSearch()), train(CClassificationMethodParameterSVMLinear()),
          train(CClassificationMethodParameterSVMKernelized()),
          train(CClassificationMethodParameterSBFS()),
          train(CClassificationMethodParameterQuickClassifier())};
}

// Takes a document such as TrainEveryMethod returns. The model restored from it prepares the
// spectra itself, and decision i belongs to result i.
std::vector<int> Decide(const std::string& storedModel, const ISpectraSeqAccess& spectra) {
  CQTXError::ERRORCODES status;
  const CClassificationModel model(storedModel, status);
  Check(status);
  CClassificationModel::Rows vectors;
  Check(model.PrepareData(&spectra, true, vectors, nullptr, nullptr, nullptr, nullptr));
  CClassificationModel::Results results;
  std::vector<unsigned int> counts;
  unsigned int unclassified;
  Check(model.Classify(vectors, results, counts, unclassified, nullptr, nullptr));
  std::vector<int> decisions;
  for (const auto& result : results) {
    // The cast makes both branches int, so a negative marker would not be turned into a large
    // unsigned number.
    decisions.push_back(result->Get_IsClassified() ? int(result->Get_Class()) : kUnclassified);
  }
  return decisions;
}

}  // namespace ZELM::QTX::internal
