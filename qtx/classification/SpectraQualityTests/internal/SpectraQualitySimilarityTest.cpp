/*
 * Finds the spectrum that is most similar to all others. The masses shared by enough spectra form
 * an axis, each spectrum is reduced to a profile on it, and the squared distances between the
 * profiles give the scores. On request the spectra are first aligned on reference masses condensed
 * from the run itself; those that cannot be aligned stay out of the comparison and get
 * placeholders afterwards. The sequence is read several times, once for each of these steps, so it
 * has to deliver the same spectra each time.
 */
#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>
#include <numeric>

#include "qtx/classification/SpectraQualityTests/internal/SpectraQualityTest.h"
#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/spectraseq/PeaklistCondensation.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"
#include "qtx/spectraseq/VectorSSA.h"

namespace ZELM::QTX::internal {
namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Values = std::vector<double>;
using Result = CSpectraQualityTestSimilarityResult;
using Recalibration = CClassificationRecalibrationParameter;

// This is both the least number of spectra in a comparison and the least number of lines that must
// meet at a mass of the axis.
constexpr unsigned int kFewestSpectra = 3;

// Hands every spectrum to a filter, which may change what it gets.
ERRORCODES FeedFilter(const ISpectraSeqAccess& spectra, unsigned int count, CFilterBase& filter,
                      ERRORCODES ofFailure, ERRORCODES ofUnequalLengths) {
  // The filter's own error code is dropped for the one the caller chose, while failures to load a
  // spectrum are left to the loop.
  const auto feed = [&](LoadedSpectrum& spectrum) {
    int error;
    filter.Filter(&spectrum.x, &spectrum.y, error);
    return error == CQTXError::QTX_OK ? CQTXError::QTX_OK : ofFailure;
  };
  return ForEachSpectrum(spectra, count, feed, ofUnequalLengths);
}

// The masses at which the lines of enough spectra meet.
ERRORCODES FindCommonMasses(const ISpectraSeqAccess& spectra, unsigned int count, double tolerance,
                            Values& axis) {
  CSpectraSeqOpParameter settings;
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::LINE_LIST);
  settings.Set_MassWidth(tolerance);
  int status;
  CFilterBase filter(CFilterBase::SPECTRA_SEQ_OP, settings, status);
  if (status != CQTXError::QTX_OK) return CQTXError::CSPECTRAQUALITY;
  const ERRORCODES error =
      FeedFilter(spectra, count, filter, CQTXError::FILTER_EXCEPTION, kUnfitForTest);
  if (error != CQTXError::QTX_OK) return error;

  CSpectraSeqFilterResult combined;
  filter.GetResult(combined, status);
  Values masses;
  std::vector<unsigned int> lines;
  combined.Get_XValues(masses);
  combined.Get_SizeValuesUI(lines);
  // No more counts than masses may come back, since the loop below uses the index of a count to
  // read its mass.
  if (status != CQTXError::QTX_OK || masses.empty() || lines.size() > masses.size()) {
    return CQTXError::CSPECTRAQUALITY;
  }
  for (std::size_t i = 0; i < lines.size(); ++i) {
    // A mass found in three spectra stays, and one found in two is dropped. If none is left the
    // axis stays empty, which is no error here but makes CompareSpectra refuse the first spectrum.
    if (lines[i] >= kFewestSpectra) axis.push_back(masses[i]);
  }
  std::ranges::sort(axis, AscendingNaNLast());
  return CQTXError::QTX_OK;
}

// The profile of a spectrum: at every mass of the axis the mean of the lines that belong to it,
// relative to the highest line.
Values CalculateFinalListOfIntensities(const LoadedSpectrum& spectrum, const Values& axis,
                                       double tolerance) {
  // The spectrum needs at least one line and the axis at least one mass, which the caller checks.
  // Masses without a line keep the value zero.
  Values profile(axis.size()), counts(axis.size());
  const double scale = std::ranges::max(spectrum.y);
  // A spectrum of zeros keeps a profile of zeros instead of being divided by its maximum.
  if (scale == 0.0) return profile;
  for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
    const auto k = NearestIndex(axis, spectrum.x[i]);
    // A line counts only at its nearest mass, and only if it is closer than the tolerance, so it
    // enters the profile once at most.
    if (std::abs(spectrum.x[i] - axis[k]) < tolerance) {
      profile[k] += spectrum.y[i];
      ++counts[k];
    }
  }
  for (std::size_t k = 0; k < axis.size(); ++k) {
    // Lines of 4 and 8 at one mass, with a highest line of 12, give 12 / (2 * 12) = 0.5.
    if (counts[k] > 0.0) profile[k] /= counts[k] * scale;
  }
  return profile;
}

// Minus the sum of the squared distances from all other spectra. Every distance counts, so that a
// spectrum far from all others cannot win.
Values Scores(const std::vector<Values>& profiles) {
  Values scores(profiles.size());
  for (std::size_t a = 0; a < profiles.size(); ++a) {
    for (std::size_t b = a + 1; b < profiles.size(); ++b) {
      // Each pair is computed once and charged to both. Distances of 1.25, 1 and 1.25 for the
      // pairs 0-1, 0-2 and 1-2 give -2.25, -2.5 and -2.25.
      const double distance = SquaredFeatureDistance(profiles[a], profiles[b]);
      scores[a] -= distance;
      scores[b] -= distance;
    }
  }
  return scores;
}

// Works in two passes over the spectra, one for the axis and one for the profiles. Results are
// added only after both have succeeded, so the list stays empty on failure.
ERRORCODES CompareSpectra(const ISpectraSeqAccess& spectra, double tolerance,
                          CSpectraQualityTester::Results& results) {
  ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(spectra, error);
  if (error != CQTXError::QTX_OK) return error;
  if (count < kFewestSpectra) return CQTXError::CSPECTRAQUALITY;
  Values axis;
  error = FindCommonMasses(spectra, count, tolerance, axis);
  if (error != CQTXError::QTX_OK) return error;

  std::vector<Values> profiles;
  const auto reduce = [&](const LoadedSpectrum& spectrum) {
    if (axis.empty() || spectrum.y.empty() || !AllFinite(spectrum.y)) return kUnfitForTest;
    profiles.push_back(CalculateFinalListOfIntensities(spectrum, axis, tolerance));
    return CQTXError::QTX_OK;
  };
  error = ForEachSpectrum(spectra, count, reduce, kUnfitForTest);
  if (error != CQTXError::QTX_OK) return error;

  const Values scores = Scores(profiles);
  // The best score is known by its address, so that equal scores give one winner, the first. The
  // loop below must therefore go over references; copies would have other addresses.
  const double* best = &*std::ranges::max_element(scores);
  for (const double& score : scores) {
    const auto result = boost::make_shared<Result>();
    result->SetWeight(score);
    result->Set_IsMostSimilar(&score == best);
    results.push_back(result);
  }
  return CQTXError::QTX_OK;
}

// Condenses the lines of all spectra into one list of masses. The width within which lines belong
// together is either absolute or in ppm. Failures of the filter become UNKNOWN, and the masses are
// of use only after QTX_OK.
ERRORCODES BuildReferenceMasses(const Recalibration& recalibration,
                                const ISpectraSeqAccess& spectra, unsigned int count,
                                Values& masses) {
  CPeaklistCondensationParameter settings;
  if (recalibration.GetUseMaxPeakShift()) {
    settings.Set_MassWidth(recalibration.GetMaxPeakShift());
  } else {
    settings.Set_MassWidthPPM(recalibration.GetMassWidthPPM());
  }
  int status;
  CFilterBase filter(CFilterBase::PEAKLIST_CONDENSATION, settings, status);
  if (status != CQTXError::QTX_OK) return CQTXError::UNKNOWN;
  const ERRORCODES error =
      FeedFilter(spectra, count, filter, CQTXError::UNKNOWN, CQTXError::UNKNOWN);
  if (error != CQTXError::QTX_OK) return error;
  CPeaklistCondensationResult condensed;
  filter.GetResult(condensed, status);
  condensed.Get_XValues(masses);
  return status == CQTXError::QTX_OK ? CQTXError::QTX_OK : CQTXError::UNKNOWN;
}

// False without a positive mean of the reference masses.
bool SetUpControl(const Recalibration& recalibration, const Values& masses,
                  CReCalibrationControl& control) {
  const double mean = std::accumulate(masses.begin(), masses.end(), 0.0) / masses.size();
  // An empty list gives 0 / 0, and the negated comparison catches this NaN as well.
  if (!(mean > 0.0)) return false;
  // An absolute shift is turned into ppm at the mean mass: 0.5 at a mean of 2000 is 250 ppm, and
  // the iterations below then get 83.3.
  const double errorPPM = recalibration.GetUseMaxPeakShift()
                              ? recalibration.GetMaxPeakShift() * 1e6 / mean
                              : recalibration.GetMassWidthPPM();
  control.Set_DeltaM(500.0, 1000.0);
  control.Set_InitialMassErrorPPM(errorPPM);
  control.Set_NumberOfIterations(2, errorPPM / 3.0, errorPPM / 3.0);
  control.Set_ReferenceMasses(CReCalibrationControl::INTERNAL_LIST, masses);
  control.Set_ErrorMode(CReCalibrationControl::CHECK_MASS_SHIFT);
  control.Set_CalibMode(CCalibrator::CALIB_LINEAR);
  return true;
}

// Collects the spectra that could be aligned on their common masses, and tells which these are.
ERRORCODES RecalibrateTestSpectra(const Recalibration& recalibration,
                                  const ISpectraSeqAccess& spectra, CVectorSSA& aligned,
                                  std::vector<bool>& isAligned) {
  Values times, masses;
  ERRORCODES error = spectra.Load_tValues(times);
  if (error != CQTXError::QTX_OK) return error;
  error = BuildReferenceMasses(recalibration, spectra, times.size(), masses);
  if (error != CQTXError::QTX_OK) return error;
  CReCalibrationControl control;
  if (!SetUpControl(recalibration, masses, control)) return CQTXError::UNKNOWN;

  // The flags get an entry for every spectrum visited, aligned or not, because
  // InsertSkippedSpectraResults finds the gaps by their index. A failed alignment is no error and
  // does not end the loop.
  return ForEachSpectrum(spectra, times.size(), [&](LoadedSpectrum& spectrum) {
    isAligned.push_back(
        control.Recalibrate(CReCalibrationControl::REFERENCES, spectrum.x, spectrum.calibrator) ==
        CReCalibrationControl::kRecalibrated);
    if (!isAligned.back()) return CQTXError::QTX_OK;
    return aligned.Add_Spectrum(times[spectrum.index], spectrum.x, spectrum.y, spectrum.calibrator);
  });
}

// Goes from front to back, so that all places before i are final when i is filled. With the flags
// true, false, true, false and the results A, C, the list becomes A, gap, C and then A, gap, C,
// gap.
void InsertSkippedSpectraResults(const std::vector<bool>& isAligned,
                                 CSpectraQualityTester::Results& results) {
  for (std::size_t i = 0; i < isAligned.size(); ++i) {
    if (isAligned[i]) continue;
    const auto placeholder = boost::make_shared<Result>();
    placeholder->SetWeight(Result::kWeightWhenLeftOut);
    placeholder->SetTestState(CQTXError::UNKNOWN);
    results.insert(results.begin() + i, placeholder);
  }
}

}  // namespace

ERRORCODES ApplyTestOnSpectra(const CSpectraQualityTestSimilarityParameters& parameters,
                              const ISpectraSeqAccess& spectra,
                              CSpectraQualityTester::Results& results) {
  const Recalibration& recalibration = parameters.GetRecalibrationParameter();
  if (!recalibration.GetUseRecalibration()) {
    return CompareSpectra(spectra, parameters.GetMassTolerance(), results);
  }
  CVectorSSA aligned(ISpectraSeqAccess::LINE_SPECTRUM);
  std::vector<bool> isAligned;
  ERRORCODES error = RecalibrateTestSpectra(recalibration, spectra, aligned, isAligned);
  if (error != CQTXError::QTX_OK) return error;
  // Too few aligned spectra are caught here, since CompareSpectra would report them with another
  // code.
  if (std::ranges::count(isAligned, true) < kFewestSpectra) return CQTXError::UNKNOWN;
  error = CompareSpectra(aligned, parameters.GetMassTolerance(), results);
  // After a failure the list is empty, and the placeholders would have no places between results.
  if (error == CQTXError::QTX_OK) InsertSkippedSpectraResults(isAligned, results);
  return error;
}

}  // namespace ZELM::QTX::internal
