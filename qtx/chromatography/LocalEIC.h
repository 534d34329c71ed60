#pragma once

#include <vector>

#include "qtx/chromatography/internal/MassTrace.h"

namespace ZELM::QTX {

// A local extracted-ion chromatogram: the peaks that consecutive spectra of a run have at nearly
// one mass. A host builds it point by point and hands it to EvaluateChromPeaks (LocalEICPeaks.h).
//
//   CLocalEIC chromatogram;
//   for (unsigned int spectrum = first; spectrum <= last; ++spectrum) {
//     chromatogram.Add_Peak(peakOf[spectrum], 1.0 / noise, spectrum);
//   }
//   Define_ChromPeakFinderResult(chromatogram, noise, times);
//   const double area = chromatogram.Get_ChromPeakFinderResult().Get_Area();
//
// These members come from the base:
//
//   Add_Point, Add_Peak          take points in the order of their spectra; of two in a row from
//                                one spectrum the more intense one stays
//   Get_Masses, Get_Intensities, Get_SpectrumIndices    the points
//   Get_Mass, Get_StdDevMass     the mean mass weighted by the intensities, and its standard error
//   Get_SumIntensity, Get_MaxIntensity, Get_MaxSNRatio
//   Get_ChromPeakFinderResult    the peak; Has_Peak tells whether a peak finder saw it
//   Get_ChargeMark, Set_ChargeMark    a mark of the caller's for a trace with a peak; 0 is none
//
// Ranges of time include their limits, and without points all numbers are 0.
class CLocalEIC : public internal::MassTrace {
 public:
  CLocalEIC() = default;
  CLocalEIC(double mass, double intensity, double snRatio, unsigned int spectrumIndex) {
    Begin(mass, intensity, snRatio, spectrumIndex);
  }

  // Begins anew with one point, in the memory of the points before.
  void Restart(double mass, double intensity, double snRatio, unsigned int spectrumIndex) {
    Clear();
    Add_Point(mass, intensity, snRatio, spectrumIndex);
  }
  void Restart(const tagPeakFinderResult& peak, double snFactor, unsigned int spectrumIndex) {
    Clear();
    Add_Peak(peak, snFactor, spectrumIndex);
  }

  // Becomes the points first to last of the source, which may be this chromatogram, without a peak.
  // The charge mark stays.
  void Assign_Range(const CLocalEIC& source, unsigned int first, unsigned int last) {
    TakeRange(source, first, last);
  }

  // Whether the other one is greater in mass, height, signal-to-noise ratio and summed intensity.
  bool IsBelow(const CLocalEIC& other) const {
    return Get_Mass() < other.Get_Mass() && Get_MaxIntensity() < other.Get_MaxIntensity() &&
           Get_MaxSNRatio() < other.Get_MaxSNRatio() && m_intensitySum < other.m_intensitySum;
  }
};

// Describe a chromatogram, or its part in a range of time, by the highest point and without a peak
// finder; as the members of the same names.
inline bool Define_ChromPeakFinderResult(CLocalEIC& chromatogram, double noise,
                                         const std::vector<double>& times) {
  return chromatogram.Define_ChromPeakFinderResult(noise, times);
}
inline tagChromPeakFinderResult Make_ChromPeakFinderResult(const CLocalEIC& chromatogram,
                                                           double noise,
                                                           const std::vector<double>& times,
                                                           double start, double end) {
  return chromatogram.Make_ChromPeakFinderResult(noise, times, start, end);
}

}  // namespace ZELM::QTX
