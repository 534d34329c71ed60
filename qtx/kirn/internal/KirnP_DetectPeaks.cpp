#include "qtx/kirn/internal/KirnP_DetectPeaks.h"

#include <algorithm>
#include <cstdint>

#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/kirn/internal/detect/CandidateQueue.h"
#include "qtx/kirn/internal/detect/Candidates.h"
#include "qtx/kirn/internal/detect/Goodness.h"
#include "qtx/kirn/internal/detect/LabelledPartners.h"
#include "qtx/kirn/internal/detect/PatternChecks.h"
#include "qtx/kirn/internal/detect/Refit.h"

// Isotope patterns overlap, so each is fitted to what the stronger ones have left:
//
//   1. The strongest peak that nothing explains yet is the next candidate. The curve of its pattern
//      is taken off the residual intensities. Where there is none, its surroundings are cleared.
//   2. A strong pattern that was fitted first has taken its share of weaker ones that overlap with
//      it. So the heights of all are fitted once more, together and to the measured intensities.
//   3. Only now is the goodness known, which needs the sum of all patterns and what is usual among
//      them. Patterns that are poor, or poor beside a neighbour, go.

namespace ZELM::QTX {

using namespace internal;

namespace {

// The fit knows the first peak that is high enough to matter, which for large molecules is not the
// monoisotopic one.
void ApplyMonoisotopicMassShift(KirnRecords& records) {
  for (tagKirnFinderResult& record : records) {
    record.m_dMass += record.ShiftMonoIsoMass;
    record.MassMIso += record.ShiftMonoIsoMass;
    if (record.m_bMassMIsoEMG) record.MassMIsoEMG += record.ShiftMonoIsoMass;
  }
}

}  // namespace

int CKirnP_DetectPeaks::Do_DetectPeaks(CKirnFinderImp* finder) {
  KirnSettings& settings = finder->m_runSettings;
  CKirnInputData& data = *finder->InputData;
  data.n_data_points = static_cast<int>(data.m_intensitiesData.size());
  data.m_intensitiesResidual = data.m_intensitiesData;

  Candidates candidates = BuildPeakList(data, settings, finder->m_parameter);
  settings.minimumIntensity = candidates.minimumIntensity;
  data.peaksUnassigned = data.workingPeaks = data.peaks = KirnPeakList(std::move(candidates.peaks));

  AnnotateCandidates(*finder);
  RefitAndGrade(*finder);
  ThinOut(*finder);
  RecalculateSimPeaks(finder->m_result.GetResultRef(), data.n_data_points, m_simPeaks);
  ApplyMonoisotopicMassShift(finder->m_result.GetResultRef());
  return data.m_pCalibrator->GetCalibrationError();
}

void CKirnP_DetectPeaks::AnnotateCandidates(CKirnFinderImp& finder) {
  // More are accepted than wanted, since many will not survive the grading.
  constexpr std::int64_t kSurplus = 4;
  const KirnSettings& settings = finder.m_runSettings;
  IRequest* const request = SettingOr(finder.m_parameter, &CKirnParameter::Get_IRequest, nullptr);
  tagKirnFinderResult& record = finder.m_actualPeak;
  finder.m_accepted = {};
  m_maxPeakIntensity = 0.0;

  CandidateQueue queue(*finder.InputData, settings);
  while (const std::optional<int> candidate = queue.FindMostIntensivePeak()) {
    finder.m_series = {.firstPeak = *candidate};
    record = tagKirnFinderResult();
    if (finder.m_kirnPeak.Do_KirnPeak(&finder) == CQTXError::QTX_OK &&
        finder.m_peakFit.Do_PeakFit(&finder) == CQTXError::QTX_OK &&
        CheckPeak(record, finder.m_accepted, settings, m_maxPeakIntensity)) {
      m_maxPeakIntensity = std::max(m_maxPeakIntensity, record.m_dIntensity);
      queue.CorrectPeakIntensities(record);
      finder.m_accepted.Add(record);
      finder.m_result.push_back_PeakItem(record);
    } else {
      queue.ClearPeakRange(finder.m_series.firstPeak);
    }
    if (finder.m_result.Size() >= kSurplus * settings.maxNumberOfPeaks) break;
    if (request != nullptr && !request->ContinueCalculation()) break;
  }
}

void CKirnP_DetectPeaks::RefitAndGrade(CKirnFinderImp& finder) {
  const KirnSettings& settings = finder.m_runSettings;
  const CKirnInputData& data = *finder.InputData;
  KirnRecords& records = finder.m_result.GetResultRef();
  const bool hasLabels = settings.labels && settings.kind.addsLabelledPartners;
  const auto refit = [&] {
    EnhanceResults(records, *data.m_pCalibrator, data.m_intensitiesData);
    RecalculateSimPeaks(records, data.n_data_points, m_simPeaks);
  };

  finder.m_result.Sort(CPeakOrder::SORT_MASS_ASC);
  if (hasLabels) {
    AddLabelledPartners(records, *settings.labels, settings.threshSN, *data.m_pCalibrator,
                        data.n_data_points);
    finder.m_result.Sort(CPeakOrder::SORT_MASS_ASC);
  }
  refit();
  if (settings.kind.IsIonTrap()) {
    CalcGoodnessHalvorn(records, data.m_intensitiesData, m_simPeaks);
    RemoveCrazyPatterns(records);
    refit();
  }
  if (hasLabels && !settings.labels->isMultiplex)
    CalcIntensitiesAreasICATPatterns(records, settings.labels->distances);

  if (settings.kind.IsIonTrap()) {
    CalcGoodnessHalvorn(records, data.m_intensitiesData, m_simPeaks);
  } else {
    CalcGoodness(records, data.m_intensitiesData, m_simPeaks, settings);
  }
}

// A pattern may owe its place to a labelled partner that the first pass removes: hence a second.
void CKirnP_DetectPeaks::ThinOut(CKirnFinderImp& finder) {
  const KirnSettings& settings = finder.m_runSettings;
  KirnRecords& records = finder.m_result.GetResultRef();
  const auto markPartners = [&] {
    if (settings.labels) MarkLargerICATPartners(records, *settings.labels, settings.threshSN);
  };

  markPartners();
  std::erase_if(records, [&](const tagKirnFinderResult& record) {
    return !record.HasLargerICATPartner && record.m_dGoodness < settings.goodnessThreshold;
  });
  ApplyFinalFilter(records, settings, m_maxPeakIntensity, Neighbours::kDominate);
  markPartners();
  ApplyFinalFilter(records, settings, m_maxPeakIntensity, Neighbours::kIgnored);

  finder.m_result.SetSorted(false);
  finder.m_result.SetSortCriteria(CPeakOrder::SORT_GOODNESS_DESC);
  finder.m_result.PartialSortResize(settings.order, settings.maxNumberOfPeaks);
}

}  // namespace ZELM::QTX
