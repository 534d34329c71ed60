#pragma once

#include <ranges>
#include <vector>

namespace ZELM::QTX {

// A measured peak that may turn out to belong to an isotope pattern.
struct tagKirnPeak {
  double doubleIndex = 0.0;
  double mass = 0.0;
  double width = 0.0;  // full, at half maximum, in m/z
  double intensity = 0.0;
  double snRatio = 0.0;
  bool active = true;  // may still be chosen
};

namespace internal {

// Peaks in the order of their masses, whose intensities change as they are explained. Every search
// and every change takes logarithmic time.
class KirnPeakList {
 public:
  using Indices = std::ranges::iota_view<int, int>;

  KirnPeakList() = default;
  explicit KirnPeakList(std::vector<tagKirnPeak> peaks);  // in any order, no mass NaN

  int Size() const { return static_cast<int>(m_peaks.size()); }
  const tagKirnPeak& operator[](int i) const { return m_peaks[i]; }

  void SetIntensity(int i, double intensity);
  void Deactivate(int i);

  // Of equally near or equally intense peaks the first is taken; -1 when there is none. Ranges
  // include their limits.
  int FindNearestPeak(double mass) const;
  Indices IndicesOfPeaksInMassRange(double lowMass, double highMass) const;
  int IndexOfMostIntensivePeakInRange(double lowMass, double highMass) const;  // of the active ones
  // Over all masses, where the first peak takes part even when it is not active.
  int IndexOfMostIntensivePeak() const;

 private:
  int CountBelow(double mass) const;
  int Stronger(int a, int b) const;
  int Contestant(int i) const;
  void Replay(int i);

  std::vector<tagKirnPeak> m_peaks;
  // A tournament: peak i enters at Size() + i, and node k holds the winner of 2k and 2k + 1.
  std::vector<int> m_winners;
};

}  // namespace internal
}  // namespace ZELM::QTX
