/*
 * Turns the sparse points of a chromatogram into traces with one value for each spectrum. IsTrace
 * admits the input, AppendDenseTrace fills the gaps, and the functions around them add times and
 * padding. The padded functions append to x and y, so a caller that wants a fresh trace clears
 * both first, while the dense and aligned ones clear their outputs themselves.
 */
#include "qtx/chromatography/LocalEICTraces.h"

#include <algorithm>

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;
using Indices = std::vector<unsigned int>;

// Equal neighbours pass, so a spectrum may have several points. A fall must not get through:
// AppendDenseTrace would wrap the unsigned difference to a huge step.
bool IsTrace(const Values& intensities, const Indices& spectra) {
  return !spectra.empty() && intensities.size() == spectra.size() &&
         std::ranges::is_sorted(spectra);
}

void AppendDenseTrace(const Values& intensities, const Indices& spectra, Values& dense) {
  for (std::size_t k = 0; k < spectra.size();) {
    const unsigned int step = k == 0 ? 1 : spectra[k] - spectra[k - 1];
    double highest = intensities[k];
    while (++k < spectra.size() && spectra[k] == spectra[k - 1]) {
      highest = std::max(highest, intensities[k]);
    }
    // Read before the loop below appends, as back() is still the value of the previous spectrum
    // here. Intensities 2 and 8 at spectra 6 and 9 give step 3 and the values 4, 6 and 8.
    const double left = step > 1 ? dense.back() : 0.0;
    for (unsigned int i = 1; i < step; ++i) dense.push_back(left + i * (highest - left) / step);
    dense.push_back(highest);
  }
}

}  // namespace

void BuildDenseTrace(const Values& intensities, const Indices& spectrumIndices, Values& dense) {
  dense.clear();
  if (IsTrace(intensities, spectrumIndices)) AppendDenseTrace(intensities, spectrumIndices, dense);
}

void internal::AppendPaddedTrace(const Values& intensities, const Indices& spectrumIndices,
                                 const Values& times, const Padding& padding, Values& x,
                                 Values& y) {
  // The indices are sorted, so the last one bounds all the accesses to times, including first + 1
  // when first < last.
  if (!IsTrace(intensities, spectrumIndices) || spectrumIndices.back() >= times.size()) return;
  const std::size_t first = spectrumIndices.front(), last = spectrumIndices.back();
  const double floor = std::max(std::ranges::min(intensities), 0.0);
  const double step = first < last ? times[first + 1] - times[first] : 0.0;
  const auto pad = [&](double time) {
    // A single spectrum, falling times or a NaN step get no extra points.
    if (first < last && step >= 0.0 && padding.earliest <= time && time <= padding.latest) {
      x.push_back(time);
      y.push_back(floor);
    }
  };

  const double start = times[first] - padding.before * step;
  for (unsigned int i = 0; i < padding.before; ++i) pad(start + i * step);
  AppendDenseTrace(intensities, spectrumIndices, y);
  // Adds last - first + 1 times, as many as the values just added to y, which keeps x and y
  // parallel.
  x.insert(x.end(), times.begin() + first, times.begin() + last + 1);
  for (unsigned int i = 0; i < padding.after; ++i) pad(times[last] + (i + 1) * step);
}

void BuildPaddedTrace(const Values& intensities, const Indices& spectrumIndices, Values& y,
                      const Values& times, Values& x, unsigned int padBefore,
                      unsigned int padAfter) {
  if (spectrumIndices.empty() || spectrumIndices.front() == spectrumIndices.back()) return;
  AppendPaddedTrace(intensities, spectrumIndices, times, {padBefore, padAfter}, x, y);
}

void BuildPaddedTrace(const Values& intensities, const Indices& spectrumIndices, Values& y,
                      const Values& times, Values& x, unsigned int pad) {
  BuildPaddedTrace(intensities, spectrumIndices, y, times, x, pad, pad);
}

void BuildAlignedTraces(const Values& intensitiesA, const Values& intensitiesB,
                        const Indices& spectrumIndicesA, const Indices& spectrumIndicesB,
                        const Values& times, Values& yA, Values& yB) {
  yA.clear();
  yB.clear();
  if (spectrumIndicesA.empty() || spectrumIndicesB.empty()) return;
  const unsigned int first = std::min(spectrumIndicesA.front(), spectrumIndicesB.front());
  const unsigned int last = std::max(spectrumIndicesA.back(), spectrumIndicesB.back());
  // Each trace is checked against its own last spectrum only, so the common end is checked here.
  if (last >= times.size()) return;

  // Takes the times of both traces and is then discarded.
  Values x;
  // Spectra 1 to 3 and 3 to 5 share the range 1 to 5: A gets two points after it, B two before it.
  BuildPaddedTrace(intensitiesA, spectrumIndicesA, yA, times, x, spectrumIndicesA.front() - first,
                   last - spectrumIndicesA.back());
  BuildPaddedTrace(intensitiesB, spectrumIndicesB, yB, times, x, spectrumIndicesB.front() - first,
                   last - spectrumIndicesB.back());
  if (yA.empty()) yB.clear();
  if (yB.empty()) yA.clear();
}

}  // namespace ZELM::QTX
