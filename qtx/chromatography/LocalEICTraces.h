#pragma once

#include <limits>
#include <vector>

namespace ZELM::QTX {

// A local chromatogram has points only where its mass was seen. These functions make regular traces
// of its intensities and the indices of their spectra. `times` are the retention times of the whole
// run. There is no trace when the indices fall, or differ in number from the intensities.

// One intensity for every spectrum from the first to the last: the highest that it has, or one on
// the straight line across a gap.
void BuildDenseTrace(const std::vector<double>& intensities,
                     const std::vector<unsigned int>& spectrumIndices, std::vector<double>& dense);

// Appends the dense trace to y and its times to x, with extra points on either side. These have the
// lowest intensity, but not less than 0, and the distance of the first two spectra. There is no
// trace of a single spectrum, or of spectra without times.
void BuildPaddedTrace(const std::vector<double>& intensities,
                      const std::vector<unsigned int>& spectrumIndices, std::vector<double>& y,
                      const std::vector<double>& times, std::vector<double>& x,
                      unsigned int padBefore, unsigned int padAfter);
void BuildPaddedTrace(const std::vector<double>& intensities,
                      const std::vector<unsigned int>& spectrumIndices, std::vector<double>& y,
                      const std::vector<double>& times, std::vector<double>& x, unsigned int pad);

// Two traces padded to the same spectra. Both are empty unless both exist.
void BuildAlignedTraces(const std::vector<double>& intensitiesA,
                        const std::vector<double>& intensitiesB,
                        const std::vector<unsigned int>& spectrumIndicesA,
                        const std::vector<unsigned int>& spectrumIndicesB,
                        const std::vector<double>& times, std::vector<double>& yA,
                        std::vector<double>& yB);

namespace internal {

// The numbers of extra points, and the times beyond which they are left out.
struct Padding {
  unsigned int before = 0, after = 0;
  double earliest = -std::numeric_limits<double>::infinity();
  double latest = std::numeric_limits<double>::infinity();
};

// As BuildPaddedTrace; a single spectrum is a trace without extra points.
void AppendPaddedTrace(const std::vector<double>& intensities,
                       const std::vector<unsigned int>& spectrumIndices,
                       const std::vector<double>& times, const Padding& padding,
                       std::vector<double>& x, std::vector<double>& y);

}  // namespace internal

}  // namespace ZELM::QTX
