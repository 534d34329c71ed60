#pragma once

#include <vector>

#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"

namespace ZELM::QTX::internal {

// Thins an ascending peak list to about one peak in ten mass units: the first, unless a much
// stronger one follows. Weak peaks just before a strong one go as well; the last peak always stays.
void KeepDominantPeaks(std::vector<double>& masses, std::vector<double>& intensities);

struct RecurringPeak {
  double mass, intensity;  // means
  double count;
};

// Of ascending peaks that follow each other within three widths, leaves the strongest.
void KeepStrongestOfNeighbours(std::vector<RecurringPeak>& peaks, MassTolerance width);

// Counts how often each peak is seen in many peak lists.
class PeakCensus {
 public:
  // Of the settings only the widths matter.
  explicit PeakCensus(CSpectraSeqOpParameter widths);

  void Add(std::vector<double>& masses, std::vector<double>& intensities, int& error) {
    m_operator.Filter(&masses, &intensities, error);
  }
  std::vector<RecurringPeak> SeenAtLeast(double count, int& error) const;

 private:
  CFilterBase m_operator{CFilterBase::SPECTRA_SEQ_OP};
};

}  // namespace ZELM::QTX::internal
