#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/chromatography/internal/MassTrace.h"
#include "qtx/chromatography/internal/TracePeakPicker.h"

namespace ZELM::QTX {

class CCompoundDetectionInternalImp;

// A mass trace of compound detection.
class CCompoundCluster : public internal::MassTrace {
 public:
  CCompoundCluster() = default;
  CCompoundCluster(double mass, double intensity, double snRatio, unsigned int spectrumIndex) {
    Begin(mass, intensity, snRatio, spectrumIndex);
  }
  // The signal-to-noise ratio of the first point is its intensity times the factor in any case.
  CCompoundCluster(const tagPeakFinderResult& peak, double snFactor, unsigned int spectrumIndex) {
    Restart(peak, snFactor, spectrumIndex);
  }

  // As the constructors, in the memory of the points before.
  void Restart(double mass, double intensity, double snRatio, unsigned int spectrumIndex);
  void Restart(const tagPeakFinderResult& peak, double snFactor, unsigned int spectrumIndex);
  // Becomes the points first to last of the source, without peak, mark and number.
  void Assign_Range(const CCompoundCluster* source, unsigned int first, unsigned int last);

  unsigned int Get_ClusterID() const { return m_clusterID; }
  void Set_ClusterID(unsigned int id) { m_clusterID = id; }

  // Gives the trace its peak, or leaves it unevaluated and appends its parts. Describes it by its
  // highest point when there is no peak or, if it may be background, none that outweighs this. The
  // strategy extends it for the finder.
  void EvaluateChromPeaks(internal::TracePeakPicker& picker, bool mayBeBackground,
                          unsigned int extension, double noise, const std::vector<double>& times,
                          unsigned int minPoints, const CCompoundDetectionInternalImp& strategy,
                          std::vector<boost::shared_ptr<CCompoundCluster>>& parts);

  // Takes the signal-to-noise ratio against this noise. Below the threshold it is no peak any more.
  void Rate(double noise, double threshold);

  // Makes the peak of a spectrum that stands for the spectra first to last. Its intensity is
  // `scale` times the factor that takes the reference there to this trace, by least squares;
  // without common points, the height of this trace. Always true.
  bool Define_PeakFinderResult(const CCompoundCluster* reference, double scale, unsigned int first,
                               unsigned int last, double noise);

 private:
  // The area of a compound adds this one to those of peak finders, which are areas over time.
  double Get_PlaceOfPoint(const std::vector<double>& times, std::size_t point) const override {
    return Get_TimeOfPoint(times, point);
  }
  void ClearMarks();
  double MeanMass(unsigned int first, unsigned int last) const;

  unsigned int m_clusterID = 0;
};

}  // namespace ZELM::QTX
