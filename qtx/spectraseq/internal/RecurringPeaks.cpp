/*
 * Thins ascending peak lists in place and finds the peaks that recur in many lists. Both thinning
 * functions move the peaks they keep to the front of the same vector and then cut off the rest.
 * The census feeds one operator list by list, and its result is filtered by count at the end.
 */
#include "qtx/spectraseq/internal/RecurringPeaks.h"

#include "qtx/spectraseq/SpectraSeqFilterResult.h"

namespace ZELM::QTX::internal {

void KeepDominantPeaks(std::vector<double>& masses, std::vector<double>& intensities) {
  constexpr double kNextIsotope = 1.5, kShareOfNextIsotope = 0.3;
  constexpr double kNeighbourhood = 10.0, kDominance = 4.0;
  std::size_t kept = 0;
  for (std::size_t k = 0; k < masses.size(); ++k) {
    if (k + 1 < masses.size()) {
      // A peak of 100 goes if one of 400 follows within 1.5, as 0.3 * 400 = 120 is at least 100.
      if (masses[k + 1] - masses[k] <= kNextIsotope &&
          kShareOfNextIsotope * intensities[k + 1] >= intensities[k])
        continue;
      if (kept > 0 && masses[k] - masses[kept - 1] <= kNeighbourhood) {
        // After a kept peak of 100, one of 400 is dropped and one of 401 takes its place.
        if (!(kDominance * intensities[kept - 1] < intensities[k])) continue;
        --kept;
      }
    }
    masses[kept] = masses[k];
    intensities[kept++] = intensities[k];
  }
  masses.resize(kept);
  intensities.resize(kept);
}

void KeepStrongestOfNeighbours(std::vector<RecurringPeak>& peaks, MassTolerance width) {
  const MassTolerance reach = width * 3.0;
  std::size_t kept = 0;
  for (const RecurringPeak& peak : peaks) {
    // The distance counts from the peak kept last, so a stronger one shifts the reach upwards. Of
    // equals the first stays.
    if (kept == 0 || reach.AreApart(peaks[kept - 1].mass, peak.mass)) {
      peaks[kept++] = peak;
    } else if (peaks[kept - 1].intensity < peak.intensity) {
      peaks[kept - 1] = peak;
    }
  }
  peaks.resize(kept);
}

PeakCensus::PeakCensus(CSpectraSeqOpParameter widths) {
  widths.Set_SpectrumMode(CSpectraSeqOpParameter::LINE_LIST);
  widths.Set_AlgorithmMode(CSpectraSeqOpParameter::AVERAGE_OF_CONTRIBUTIONS);
  int error;
  m_operator.SetParameter(widths, error);
}

std::vector<RecurringPeak> PeakCensus::SeenAtLeast(double count, int& error) const {
  CSpectraSeqFilterResult lines;
  m_operator.GetResult(lines, error);
  std::vector<double> masses, intensities, counts;
  lines.Get_XValues(masses);
  lines.Get_YValues(intensities);
  lines.Get_SizeValues(counts);
  std::vector<RecurringPeak> peaks;
  for (std::size_t k = 0; k < masses.size(); ++k) {
    if (counts[k] >= count) peaks.push_back({masses[k], intensities[k], counts[k]});
  }
  return peaks;
}

}  // namespace ZELM::QTX::internal
