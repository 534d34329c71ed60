/*
 * Takes a mass trace from its points to a rated peak. Restarting it or cutting it from another
 * trace also resets its number and mark. The picker then looks for peaks in it, and background may
 * be refused. Rating works on the peak found before, and the trace can finally be condensed into
 * one spectrum peak, measured against a reference trace.
 */
#include "qtx/compounds/internal/CompoundCluster.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>

#include "qtx/compounds/internal/CompoundDetectionImp.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

void CCompoundCluster::ClearMarks() { m_chargeMark = m_clusterID = 0; }

void CCompoundCluster::Restart(double mass, double intensity, double snRatio,
                               unsigned int spectrumIndex) {
  Clear();
  ClearMarks();
  Begin(mass, intensity, snRatio, spectrumIndex);
}

void CCompoundCluster::Restart(const tagPeakFinderResult& peak, double snFactor,
                               unsigned int spectrumIndex) {
  // A peak without mass or intensity starts the trace with NaN as its mass; its intensity is still
  // passed on.
  const bool isPoint = peak.m_bMass && peak.m_bIntensity;
  Restart(isPoint ? peak.m_dMass : NAN, peak.m_dIntensity, snFactor * peak.m_dIntensity,
          spectrumIndex);
}

void CCompoundCluster::Assign_Range(const CCompoundCluster* source, unsigned int first,
                                    unsigned int last) {
  if (source == nullptr) return;
  TakeRange(*source, first, last);
  ClearMarks();
}

void CCompoundCluster::EvaluateChromPeaks(TracePeakPicker& picker, bool mayBeBackground,
                                          unsigned int extension, double noise,
                                          const std::vector<double>& times, unsigned int minPoints,
                                          const CCompoundDetectionInternalImp& strategy,
                                          std::vector<boost::shared_ptr<CCompoundCluster>>& parts) {
  const auto makeTrace = [&](std::vector<double>& x, std::vector<double>& y) {
    strategy.ExtendTrace(Get_Intensities(), Get_SpectrumIndices(), y, times, x, extension);
  };
  picker.Pick(*this, times, minPoints, makeTrace);
  // Background lies as high as the ends of the trace, for all of its duration.
  const auto outweighsBackground = [&](const tagChromPeakFinderResult& peak) {
    // With ends of 10 and 30 over a duration of 60, the background counts 30 * 60 = 1800. A
    // highest point of 100 outweighs it over a peak of 20 (2000), but not of 15 (1500). Parts are
    // measured by the highest point of the whole trace too.
    const double level = std::max(Get_Intensities().front(), Get_Intensities().back());
    const double duration = times[Get_LastSpectrumIndex()] - times[Get_FirstSpectrumIndex()];
    const double ofPeak = peak.Get_RetTimeEnd() - peak.Get_RetTimeStart();
    return !mayBeBackground || Get_MaxIntensity() * ofPeak >= level * duration;
  };
  if (m_hasPeak && outweighsBackground(m_chromPeak)) return;
  // Without parts this holds as well, so a trace in which nothing was found ends here. A single
  // part that outweighs the background is enough to keep all of them.
  if (std::ranges::none_of(picker.Parts(), outweighsBackground, &TracePart::peak)) {
    Unset_Peak();
    Define_ChromPeakFinderResult(noise, times);
    return;
  }
  for (const auto& [first, last, peak] : picker.Parts()) {
    const auto& part = parts.emplace_back(boost::make_shared<CCompoundCluster>());
    part->Assign_Range(this, first, last);
    part->Set_FoundPeak(peak);
  }
}

void CCompoundCluster::Rate(double noise, double threshold) {
  // Starts from the intensity, so it can be repeated with another noise. A peak once dropped does
  // not come back, however low the next noise is.
  m_chromPeak.Set_SNRatio(m_chromPeak.Get_Intensity() / noise);
  if (m_chromPeak.Get_SNRatio() < threshold) m_hasPeak = false;
}

// NaN when the points have no weight.
double CCompoundCluster::MeanMass(unsigned int first, unsigned int last) const {
  double sum = 0.0, weights = 0.0;
  for (std::size_t k = 0; k < Get_NumberOfPoints(); ++k) {
    if (Get_SpectrumIndices()[k] < first || Get_SpectrumIndices()[k] > last) continue;
    sum += std::abs(Get_Intensities()[k]) * Get_Masses()[k];
    weights += std::abs(Get_Intensities()[k]);
  }
  return sum / weights;
}

bool CCompoundCluster::Define_PeakFinderResult(const CCompoundCluster* reference, double scale,
                                               unsigned int first, unsigned int last,
                                               double noise) {
  double mass = MeanMass(first, last);
  // Without weight in the wanted spectra all points count, and if these have none either, their
  // plain mean.
  if (std::isnan(mass)) mass = MeanMass(0, Get_LastSpectrumIndex());
  if (std::isnan(mass)) mass = Mean(Get_Masses());

  const std::vector<unsigned int>&own = Get_SpectrumIndices(),
                             &other = reference->Get_SpectrumIndices();
  double products = 0.0, squares = 0.0;
  // Walks both traces in step, which needs ascending spectrum indices. Spectra 4, 5, 7 against 5,
  // 6, 7 pair up at 5 and 7.
  for (std::size_t k = 0, r = 0; k < own.size() && own[k] <= last; ++k) {
    while (r < other.size() && other[r] < own[k]) ++r;
    if (own[k] < first || r == other.size() || other[r] != own[k]) continue;
    products += Get_Intensities()[k] * reference->Get_Intensities()[r];
    squares += reference->Get_Intensities()[r] * reference->Get_Intensities()[r];
  }

  tagPeakFinderResult peak;
  if (!own.empty()) {
    peak.Set_Mass(mass);
    // Heights 10 and 20 over 20 and 40 in the reference give 1000 / 2000 = 0.5, so a scale of 100
    // becomes 50. The fallback takes the highest point of the whole trace and ignores the scale.
    peak.Set_Intensity(squares > 0.0 ? scale * products / squares
                                     : std::ranges::max(Get_Intensities()));
    peak.Set_SNRatio(peak.m_dIntensity / noise);
  }
  Set_PeakFinderResult(peak);
  return true;
}

}  // namespace ZELM::QTX
