/*
 * Takes the intensities of a found isotope pattern out of measured data in place, either from the
 * points of a profile or from a list of peaks. The positions of the pattern are worked off in
 * order on the same arrays, so a later one sees what the earlier ones have left. For peaks, the
 * map from intensity to index has to follow each change: an entry is taken out under the old
 * intensity and may return under the new one.
 */
#include "qtx/isotopepatterns/PatternCorrection.h"

#include <algorithm>
#include <utility>

#include "qtx/calibration/Calibrator.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Correction = CPatternCorrection<double, double>;

// From a point on in one direction, until the profile rises again or the limit is reached.
void ScaleFlank(double* profile, std::int64_t from, std::int64_t limit, int direction,
                double factor) {
  double before = profile[from];
  // Compares the values from before the scaling, as a neighbour that has already shrunk would make
  // a falling flank look like a rise. The limit stays unchanged, and so does the first point of
  // the rise.
  for (std::int64_t i = from; i != limit && !(before < profile[i]); i += direction) {
    before = std::exchange(profile[i], std::max(profile[i] * factor, 0.0));
  }
}

// The entry of a peak, or an empty node.
Correction::PeakMap::node_type TakeOut(Correction::PeakMap* peakMap, double intensity,
                                       unsigned int peak) {
  if (peakMap == nullptr) return {};
  const auto [first, end] = peakMap->equal_range(intensity);
  // Peaks of equal intensity share a key, so the index has to tell them apart.
  const auto entry = std::find_if(first, end, [=](const auto& e) { return e.second == peak; });
  return entry == end ? Correction::PeakMap::node_type() : peakMap->extract(entry);
}

}  // namespace

Correction::E_ERRORCODES Correction::CorrectProfil(double* profile, unsigned int first,
                                                   unsigned int last, const CCalibrator& calibrator,
                                                   const std::vector<double>& patternMZ,
                                                   const std::vector<double>& patternIntensity,
                                                   E_CORRECTION_MODE mode) const {
  if (profile == nullptr || mode != SCALE_FLANKS) return CORRECTION_OK;
  for (std::size_t k = 0; k < std::min(patternMZ.size(), patternIntensity.size()); ++k) {
    if (!(patternIntensity[k] > 0.0)) continue;
    const double index = calibrator.MassToDIndex(patternMZ[k]);
    const std::int64_t left = SaturatingCast<int>(index), right = left + 1;
    if (left <= first || right >= last) continue;
    const double height = (index - left) * profile[right] + (right - index) * profile[left];
    if (!(height > 0.0)) continue;
    // A height of 16 and a pattern of 12 leave 0.25. A pattern above the height makes this
    // negative, which ScaleFlank turns into 0.
    const double rest = 1.0 - patternIntensity[k] / height;
    ScaleFlank(profile, left, first, -1, rest);
    ScaleFlank(profile, right, last, 1, rest);
  }
  return CORRECTION_OK;
}

Correction::E_ERRORCODES Correction::CorrectPeaks(
    PeakMap* peakMap, const double* mz, double* intensity, double* area, double* snRatio,
    unsigned int first, unsigned int last, unsigned int start, const std::vector<double>& patternMZ,
    const std::vector<double>& patternIntensity, double tolerance, double shift) const {
  if (intensity == nullptr) return CORRECTION_NO_INTENSITIES;
  if (mz == nullptr) return CORRECTION_NO_MZ;
  const std::size_t positions = std::min(patternMZ.size(), patternIntensity.size());
  if (positions == 0 || first > last || start > last) return CORRECTION_OK;

  const std::span peaks(mz, std::size_t{last} + 1);
  std::int64_t next =
      std::max<std::int64_t>(LastPeakBelow(peaks, start, patternMZ[0] - shift - tolerance), first);
  for (std::size_t k = 0; k < positions; ++k) {
    const double target = patternMZ[k] - shift;
    const std::int64_t peak = NearestPeak(peaks, next, target, tolerance);
    // Moves on even when no peak was found, and past the whole window, so that no peak is reduced
    // for two positions.
    next = FirstPeakFrom(peaks, next, target + tolerance);
    if (peak < 0) continue;

    // Has to come before the subtraction, because the old intensity is the key.
    PeakMap::node_type entry = TakeOut(peakMap, intensity[peak], peak);
    const double before = intensity[peak];
    intensity[peak] = before > patternIntensity[k] ? before - patternIntensity[k] : 0.0;
    const double rest = before != 0.0 ? intensity[peak] / before : 0.0;
    if (area) area[peak] *= rest;
    if (snRatio) snRatio[peak] *= rest;
    // An entry that is not put back is dropped with its node, also when there are no ratios. A
    // peak that had no entry gets none.
    if (entry && snRatio && snRatio[peak] > 1.0) {
      entry.key() = intensity[peak];
      peakMap->insert(std::move(entry));
    }
  }
  return CORRECTION_OK;
}

void Correction::RemovePeakMapRange(PeakMap& peakMap, const std::vector<double>& mz, double centre,
                                    double halfWidth) const {
  // The map is ordered by intensity, so every entry has to be tested for its m/z. Indices beyond
  // mz stay in.
  std::erase_if(peakMap, [&](const auto& entry) {
    const unsigned int peak = entry.second;
    return peak < mz.size() && centre - halfWidth <= mz[peak] && mz[peak] <= centre + halfWidth;
  });
}

}  // namespace ZELM::QTX
