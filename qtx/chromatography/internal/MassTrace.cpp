/*
 * Collects the points of one mass and derives from them a mean mass, maxima and a chromatographic
 * peak. Add_Point keeps running sums beside the points, so the mean is current after each one, and
 * TakeRange rebuilds these sums for a part of a trace. DescribeApex does the work for both ways of
 * describing a peak: the whole trace, which is stored, or a range of time, which is returned. A
 * peak set from outside takes precedence over the stored description until it is unset.
 */
#include "qtx/chromatography/internal/MassTrace.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <optional>

namespace ZELM::QTX::internal {
namespace {

void SetTimes(tagChromPeakFinderResult& peak, double start, double apex, double end) {
  peak.Set_RetTimeStart(start);
  peak.Set_RetTime(apex);
  peak.Set_RetTimeEnd(end);
  // Half of the whole span: 1.5 to 4 gives 1.25.
  peak.Set_Width(0.5 * (end - start));
}

// The source may be the target.
template <class T>
void CopyRange(const std::vector<T>& source, std::size_t begin, std::size_t end,
               std::vector<T>& target) {
  // The new vector is complete before the old elements are released, which is what lets source and
  // target be the same.
  target = std::vector<T>(source.begin() + begin, source.begin() + end);
}

}  // namespace

void MassTrace::Begin(double mass, double intensity, double snRatio, unsigned int spectrumIndex) {
  Add_Point(mass, intensity, snRatio, spectrumIndex);
  // Add_Point has dropped a point that is not finite, and the trace stays empty.
  if (m_masses.empty()) return;
  // Overwrites what Add_Point derived: the weighted mean may differ from the mass by rounding, and
  // the maxima start at 0, which would hide a negative value.
  m_mass = mass;
  m_maxIntensity = intensity;
  if (!std::isnan(snRatio)) m_maxSNRatio = snRatio;
}

void MassTrace::Add_Point(double mass, double intensity, double snRatio,
                          unsigned int spectrumIndex) {
  // One test for both values: a NaN or an infinity in either makes the product not finite, and so
  // does a product too large for the sums. The ratio is not tested, but a NaN fails the comparison
  // below and changes nothing.
  if (!std::isfinite(mass * intensity)) return;
  if (intensity > m_maxIntensity) m_maxIntensity = intensity;
  if (snRatio > m_maxSNRatio) m_maxSNRatio = snRatio;

  // Looks at the last point only, so a spectrum that returns after another one gets a second
  // point.
  if (m_spectra.empty() || m_spectra.back() != spectrumIndex) {
    if (m_masses.size() == 1) {  // most traces are noise and never get a second point
      constexpr std::size_t kUsualPoints = 32;
      m_masses.reserve(kUsualPoints);
      m_intensities.reserve(kUsualPoints);
      m_spectra.reserve(kUsualPoints);
    }
    m_masses.push_back(mass);
    m_intensities.push_back(intensity);
    m_spectra.push_back(spectrumIndex);
    m_massSum += mass;
    m_intensitySum += intensity;
    m_massIntensitySum += mass * intensity;
  } else if (intensity > m_intensities.back()) {
    // The sums must change before the old point is overwritten. When 104 with intensity 3 replaces
    // 107 with 2, they change by -3, 1 and 312 - 214 = 98.
    m_massSum += mass - m_masses.back();
    m_intensitySum += intensity - m_intensities.back();
    m_massIntensitySum += mass * intensity - m_masses.back() * m_intensities.back();
    m_masses.back() = mass;
    m_intensities.back() = intensity;
  }
  UpdateMass();
}

void MassTrace::Add_Peak(const tagPeakFinderResult& peak, double snFactor,
                         unsigned int spectrumIndex) {
  if (!peak.m_bMass || !peak.m_bIntensity) return;
  Add_Point(peak.m_dMass, peak.m_dIntensity,
            peak.m_bSNRatio ? peak.m_dSNRatio : snFactor * peak.m_dIntensity, spectrumIndex);
}

// Needs at least one point, or the plain mean would be 0 / 0.
void MassTrace::UpdateMass() {
  m_mass = m_intensitySum != 0.0 ? m_massIntensitySum / m_intensitySum
                                 : m_massSum / static_cast<double>(m_masses.size());
}

// Leaves the charge mark as well as the points, which TakeRange relies on.
void MassTrace::ClearAllButPoints() {
  m_mass = m_massSum = m_intensitySum = m_massIntensitySum = m_maxIntensity = m_maxSNRatio = 0.0;
  Unset_Peak();
  m_spectrumPeak.Invalidate();
}

void MassTrace::Clear() {
  ClearAllButPoints();
  m_chargeMark = 0;
  m_masses.clear();
  m_intensities.clear();
  m_spectra.clear();
}

void MassTrace::TakeRange(const MassTrace& source, std::size_t first, std::size_t last) {
  // Read first, because the source may be this trace, whose maxima are reset below.
  const double bestSNRatio = source.m_maxSNRatio, height = source.m_maxIntensity;
  // Fixed before the first copy, which may already shorten the source. last must be less than the
  // largest size_t, or last + 1 would wrap to 0 and leave no points.
  const std::size_t end = std::min(last + 1, source.m_masses.size());
  // A start beyond the end gives an empty range.
  first = std::min(first, end);
  CopyRange(source.m_masses, first, end, m_masses);
  CopyRange(source.m_intensities, first, end, m_intensities);
  CopyRange(source.m_spectra, first, end, m_spectra);
  ClearAllButPoints();
  if (m_masses.empty()) return;

  m_massSum = std::accumulate(m_masses.begin(), m_masses.end(), 0.0);
  m_intensitySum = Get_SumIntensity();
  m_massIntensitySum =
      std::inner_product(m_masses.begin(), m_masses.end(), m_intensities.begin(), 0.0);
  UpdateMass();
  m_maxIntensity = std::ranges::max(m_intensities);
  // A best ratio of 16 at height 8 becomes 6 for a part of height 3. Without a height there is
  // nothing to scale by, and the ratio stays 0.
  if (height != 0.0) m_maxSNRatio = bestSNRatio * (m_maxIntensity / height);
}

double MassTrace::Get_StdDevMass() const {
  if (m_masses.size() < 2) return 0.0;
  double squares = 0.0;
  for (std::size_t k = 0; k < m_masses.size(); ++k) {
    squares += m_intensities[k] * (m_masses[k] - m_mass) * (m_masses[k] - m_mass);
  }
  if (const double weight = Get_SumIntensity(); weight > 0.0) squares /= weight;
  // Divides the weighted variance by the number of points less one. Masses 100 and 104 with
  // intensities 1 and 3 have the mean 103 and give sqrt(12 / 4 / 1) = sqrt(3).
  return std::sqrt(squares / static_cast<double>(m_masses.size() - 1));
}

double MassTrace::Get_SmallestMass() const {
  return m_masses.empty() ? 0.0 : std::ranges::min(m_masses);
}

double MassTrace::Get_LargestMass() const {
  return m_masses.empty() ? 0.0 : std::ranges::max(m_masses);
}

double MassTrace::Get_SumIntensity() const {
  return std::accumulate(m_intensities.begin(), m_intensities.end(), 0.0);
}

void MassTrace::Get_MaxIntensityPoint(double& intensity, unsigned int& spectrumIndex) const {
  const auto highest = std::ranges::max_element(m_intensities);
  // Without points, highest is the end iterator and must not be dereferenced.
  intensity = m_spectra.empty() ? 0.0 : *highest;
  spectrumIndex = m_spectra.empty() ? 0 : m_spectra[highest - m_intensities.begin()];
}

double MassTrace::Get_MaxIntensityInTimeRange(const std::vector<double>& times, double start,
                                              double end) const {
  double highest = 0.0;
  for (std::size_t k = 0; k < m_spectra.size(); ++k) {
    const double time = Get_TimeOfPoint(times, k);
    if (time < start) continue;
    // Written as a negation so that a NaN, the time of a spectrum without one, also ends the walk.
    if (!(time <= end)) break;
    highest = std::max(highest, m_intensities[k]);
  }
  return highest;
}

void MassTrace::Get_IsolatedIntensities(std::vector<double>& intensities) const {
  const auto isGapBefore = [this](std::size_t k) {
    // Both ends of the trace count as gaps, and testing them first keeps the indices valid. The
    // signed 64-bit difference makes a falling index negative instead of a huge gap.
    return k == 0 || k == m_spectra.size() || std::int64_t{m_spectra[k]} - m_spectra[k - 1] > 1;
  };
  for (std::size_t k = 0; k < m_spectra.size(); ++k) {
    if (isGapBefore(k) && isGapBefore(k + 1)) intensities.push_back(m_intensities[k]);
  }
}

void MassTrace::Set_FoundPeak(const tagChromPeakFinderResult& peak) {
  m_chromPeak = peak;
  m_isEvaluated = m_hasPeak = true;
}

void MassTrace::Unset_Peak() {
  m_chromPeak.Invalidate();
  m_isEvaluated = m_hasPeak = false;
}

// The area is that of the trapezoids from the apex outward, up to and including those that cross
// the threshold, above a level baseline between the lowest intensities beyond them. isInRange(k,
// side) tells whether the walk to the left (-1) may leave the point k, or that to the right (1)
// reach it.
template <class IsInRange>
void MassTrace::DescribeApex(tagChromPeakFinderResult& peak, std::size_t apex, double noise,
                             const std::vector<double>& times, IsInRange isInRange) const {
  const std::vector<double>& y = m_intensities;
  peak.Set_Intensity(y[apex]);
  if (noise > 0.0) peak.Set_SNRatio(y[apex] / noise);
  // The recorded baseline is 0; the floors found below lower the area alone.
  peak.Set_Baseline(0.0);
  peak.Set_BaseIntStart(0.0);
  peak.Set_BaseIntEnd(0.0);

  const double threshold = 0.1 * y[apex];
  double area = 0.0, width = 0.0;
  const auto addIntervalBefore = [&](std::size_t k) {
    // Counts spectra, unless a derived class supplies another axis.
    const double duration = Get_PlaceOfPoint(times, k) - Get_PlaceOfPoint(times, k - 1);
    area += 0.5 * (y[k] + y[k - 1]) * duration;
    width += duration;
  };
  // left is the last point reached, but right is one past it. The loops test the height of the
  // point they leave, so the interval that crosses the threshold is still added.
  std::size_t left = apex, right = apex + 1;
  for (; left > 0 && isInRange(left, -1) && y[left] > threshold; --left) addIntervalBefore(left);
  for (; right < y.size() && isInRange(right, 1) && y[right - 1] > threshold; ++right) {
    addIntervalBefore(right);
  }
  // A walk that reached the end of the trace has a floor of 0. For 1, 5, 10, 5, 1, 0.5 the right
  // walk stops at the second 1, so the floors are 0 and 0.5, and the area is 21 - 0.25 * 4 = 20.
  const double leftFloor = left == 0 ? 0.0 : *std::min_element(y.begin(), y.begin() + left + 1);
  const double rightFloor = right == y.size() ? 0.0 : *std::min_element(y.begin() + right, y.end());
  peak.Set_Area(area - 0.5 * (leftFloor + rightFloor) * width);
}

bool MassTrace::Define_ChromPeakFinderResult(double noise, const std::vector<double>& times) {
  if (m_hasPeak) return true;
  m_chromPeak.Invalidate();
  if (m_spectra.empty()) return false;

  const std::size_t apex = std::ranges::max_element(m_intensities) - m_intensities.begin();
  DescribeApex(m_chromPeak, apex, noise, times, [](std::size_t, int) { return true; });
  m_chromPeak.Set_Index(m_spectra[apex]);
  // Tests the largest index and not the last one, so all three lookups are valid even if the
  // indices do not rise.
  if (std::ranges::max(m_spectra) < times.size()) {
    SetTimes(m_chromPeak, times[m_spectra.front()], times[m_spectra[apex]],
             times[m_spectra.back()]);
  }
  // m_hasPeak stays false, so a later call computes the description anew and a charge mark is
  // still refused.
  m_isEvaluated = true;
  return true;
}

tagChromPeakFinderResult MassTrace::Make_ChromPeakFinderResult(double noise,
                                                               const std::vector<double>& times,
                                                               double start, double end) const {
  const double middle = 0.5 * (start + end);
  std::optional<std::size_t> apex;
  std::size_t beforeMiddle = 0;
  for (std::size_t k = 0; k < m_spectra.size(); ++k) {
    const double time = Get_TimeOfPoint(times, k);
    // Points before the range are passed over; the first one after it, or without a time, ends the
    // walk.
    if (!(time < start || time <= end)) break;
    if (time < middle) beforeMiddle = k;
    // The strict comparison keeps the first of equally high points.
    if (time >= start && (!apex || m_intensities[k] > m_intensities[*apex])) apex = k;
  }
  tagChromPeakFinderResult peak;
  if (!apex) return peak;
  DescribeApex(peak, *apex, noise, times, [&](std::size_t k, int side) {
    // The left walk may leave any point inside the range, so it can take in the interval across
    // the start. The right walk must not reach a point after the end.
    return side < 0 ? Get_TimeOfPoint(times, k) >= start : Get_TimeOfPoint(times, k) <= end;
  });
  // The last point before the middle, even one before the start, or the first point if there is
  // none. It need not be the apex that gave the intensity.
  peak.Set_Index(m_spectra[beforeMiddle]);
  SetTimes(peak, start, middle, end);
  return peak;
}

}  // namespace ZELM::QTX::internal
