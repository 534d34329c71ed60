#pragma once

#include <cstddef>
#include <limits>
#include <vector>

#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/peakfinding/PeakRecord.h"

namespace ZELM::QTX::internal {

// The course of one mass through the spectra of a run: a point for each spectrum in which it was
// seen, and the chromatographic peak that these form. Local chromatograms and the traces of
// compound detection are such traces.
//
// `times` are always the retention times of the whole run, by the index of the spectrum. Ranges of
// time include their limits.
class MassTrace {
 public:
  virtual ~MassTrace() = default;

  // Points come in the order of their spectra. Of two in a row from one spectrum the more intense
  // one stays; both count for the maxima. A point that is not finite is dropped.
  void Add_Point(double mass, double intensity, double snRatio, unsigned int spectrumIndex);
  // A peak without mass or intensity is dropped. One without a signal-to-noise ratio has its
  // intensity times the factor.
  void Add_Peak(const tagPeakFinderResult& peak, double snFactor, unsigned int spectrumIndex);

  std::size_t Get_NumberOfPoints() const { return m_masses.size(); }
  const std::vector<double>& Get_Masses() const { return m_masses; }
  const std::vector<double>& Get_Intensities() const { return m_intensities; }
  const std::vector<unsigned int>& Get_SpectrumIndices() const { return m_spectra; }
  // NaN for a point whose spectrum has no time.
  double Get_TimeOfPoint(const std::vector<double>& times, std::size_t point) const {
    return m_spectra[point] < times.size() ? times[m_spectra[point]]
                                           : std::numeric_limits<double>::quiet_NaN();
  }

  // Without points, all of the following are 0.

  // The mean of the masses weighted by the intensities, or the plain mean when these add up to 0.
  double Get_Mass() const { return m_mass; }
  // The standard error of that mean.
  double Get_StdDevMass() const;
  double Get_SmallestMass() const;
  double Get_LargestMass() const;

  unsigned int Get_FirstSpectrumIndex() const { return m_spectra.empty() ? 0 : m_spectra.front(); }
  unsigned int Get_LastSpectrumIndex() const { return m_spectra.empty() ? 0 : m_spectra.back(); }

  double Get_SumIntensity() const;
  double Get_MaxIntensity() const { return m_maxIntensity; }
  double Get_MaxSNRatio() const { return m_maxSNRatio; }
  // The first of the most intense points.
  void Get_MaxIntensityPoint(double& intensity, unsigned int& spectrumIndex) const;
  // Never below 0.
  double Get_MaxIntensityInTimeRange(const std::vector<double>& times, double start,
                                     double end) const;
  // Appends the intensities of the points that have none beside them in the neighbouring spectra.
  void Get_IsolatedIntensities(std::vector<double>& intensities) const;

  // The peak. A trace is evaluated once its record is final, and has a peak if the record comes
  // from a peak finder.
  const tagChromPeakFinderResult& Get_ChromPeakFinderResult() const { return m_chromPeak; }
  bool Is_Evaluated() const { return m_isEvaluated; }
  bool Has_Peak() const { return m_hasPeak; }
  void Set_FoundPeak(const tagChromPeakFinderResult& peak);
  void Unset_Peak();
  // For a trace that its parts replace. The record stays.
  void Unset_Evaluated() { m_isEvaluated = false; }

  // Unless the trace has a peak, describes all of it by its highest point; that is final. False
  // without points. The area reaches from the apex down to a tenth of its height, in intensity
  // times spectra. The times stay unset when a spectrum has none, and so does the signal-to-noise
  // ratio unless the noise is positive.
  bool Define_ChromPeakFinderResult(double noise, const std::vector<double>& times);
  // The same for the part in a range of time, whose middle stands for the apex. Without points in
  // the range no value is set.
  tagChromPeakFinderResult Make_ChromPeakFinderResult(double noise,
                                                      const std::vector<double>& times,
                                                      double start, double end) const;

  // A peak of a spectrum that is kept for the caller.
  const tagPeakFinderResult& Get_PeakFinderResult() const { return m_spectrumPeak; }
  void Set_PeakFinderResult(const tagPeakFinderResult& peak) { m_spectrumPeak = peak; }

  // A mark, such as a charge; 0 is none. It is set and found only on a trace that has a peak with
  // its apex in the range of time.
  unsigned int Get_ChargeMark() const { return m_chargeMark; }
  bool Has_ChargeMark(unsigned int mark, double start, double end) const {
    return m_chargeMark == mark && HasApexIn(start, end);
  }
  void Set_ChargeMark(unsigned int mark, double start, double end) {
    if (HasApexIn(start, end)) m_chargeMark = mark;
  }

 protected:
  MassTrace() = default;
  MassTrace(const MassTrace&) = default;
  MassTrace& operator=(const MassTrace&) = default;

  // Gives an empty trace its first point. Mass and maxima are exactly those of the point.
  void Begin(double mass, double intensity, double snRatio, unsigned int spectrumIndex);
  // Makes the trace an empty one that keeps its memory.
  void Clear();
  // Takes the points first to last of the source, as far as it has them, and nothing else of it but
  // the best signal-to-noise ratio, scaled to their height. The charge mark stays.
  void TakeRange(const MassTrace& source, std::size_t first, std::size_t last);

  // The axis for the area of an apex.
  virtual double Get_PlaceOfPoint(const std::vector<double>& /*times*/, std::size_t point) const {
    return m_spectra[point];
  }

  double m_intensitySum = 0.0;
  unsigned int m_chargeMark = 0;
  bool m_hasPeak = false;
  tagChromPeakFinderResult m_chromPeak;

 private:
  bool HasApexIn(double start, double end) const {
    return m_hasPeak && start <= m_chromPeak.Get_RetTime() && m_chromPeak.Get_RetTime() <= end;
  }
  void ClearAllButPoints();
  void UpdateMass();
  template <class IsInRange>
  void DescribeApex(tagChromPeakFinderResult& peak, std::size_t apex, double noise,
                    const std::vector<double>& times, IsInRange isInRange) const;

  double m_mass = 0.0;
  double m_massSum = 0.0;
  double m_massIntensitySum = 0.0;
  double m_maxIntensity = 0.0;
  double m_maxSNRatio = 0.0;
  std::vector<double> m_masses;
  std::vector<double> m_intensities;
  std::vector<unsigned int> m_spectra;
  bool m_isEvaluated = false;
  tagPeakFinderResult m_spectrumPeak;
};

}  // namespace ZELM::QTX::internal
