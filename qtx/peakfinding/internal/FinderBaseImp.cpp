#include "qtx/peakfinding/internal/FinderBaseImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/CentralService.h"
#include "qtx/numerics/internal/RoundedGaussian.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Index = std::int64_t;
using Values = std::vector<double>;

// A peak and the data points from `first` to before `end` that it is fitted to.
struct FittedPeak {
  double mass;
  double sigma;  // NaN when unknown
  double height;
  Index first = 0;
  Index end = 0;

  bool HasWindow() const { return first < end; }
  bool CanBeFitted() const { return height > 0.0 && sigma > 0.0 && HasWindow(); }
};
using Peaks = std::span<FittedPeak>;

// Moves a window that doesn't contain the mass there, in steps of ten points.
void SetWindow(FittedPeak& peak, const Values& x, double startIndex, double endIndex) {
  constexpr Index kStep = 10;
  const auto wholeSteps = [](Index points) {
    return points > 0 ? (points + kStep - 1) / kStep * kStep : 0;
  };
  const Index size = std::ssize(x);
  const Index lastBelow = std::ranges::upper_bound(x, peak.mass) - x.begin() - 1;
  const Index firstAbove = std::ranges::lower_bound(x, peak.mass) - x.begin();
  const Index start = SaturatingCast<std::int32_t>(startIndex);
  const Index end = SaturatingCast<std::int32_t>(endIndex);
  Index shift = -wholeSteps(start - lastBelow);
  shift += wholeSteps(firstAbove - (end + shift));
  peak.first = std::clamp<Index>(start + shift, 0, size);
  peak.end = std::clamp<Index>(end + shift, 0, size);
}

std::vector<FittedPeak> InAscendingOrder(CPeakFinderResult& list, const Values& x) {
  list.Sort(CPeakOrder::SORT_MASS_DESC);
  std::vector<FittedPeak> peaks;
  peaks.reserve(list.Size());
  const std::vector<tagPeakFinderResult>& records = list.GetResultRef();
  for (auto record = records.rbegin(); record != records.rend(); ++record) {
    const double sigma = record->m_bWidth ? record->m_dWidth * kRoundedSigmaOfWidth
                                          : std::numeric_limits<double>::quiet_NaN();
    FittedPeak& peak = peaks.emplace_back(record->m_dMass, sigma, record->m_dIntensity);
    if (record->m_bStartIdx && record->m_bEndIdx) {
      SetWindow(peak, x, record->m_dStartIdx, record->m_dEndIdx);
    }
  }
  return peaks;
}

// How many of the peaks, which are close to each other at the beginning, are fitted together: five,
// or more while their heights keep falling from the fifth on.
std::size_t CountGroup(Peaks peaks) {
  constexpr std::size_t kUsual = 5;
  constexpr std::size_t kMost = 101;
  constexpr double kLeastGap = 1.5;

  const std::size_t end = std::min(kMost, peaks.size()) - 1;
  std::size_t wanted = kUsual;
  while (wanted < end && peaks[wanted].height < peaks[wanted - 1].height) ++wanted;
  std::size_t count = 1;
  while (count < std::min(wanted, peaks.size()) &&
         peaks[count].mass - peaks[count - 1].mass < kLeastGap) {
    ++count;
  }
  return count;
}

// Fits sums of Gaussians to the data, for one group of peaks after the other. A peak gets the
// height 0 if the fit puts it outside the data, halves or doubles its width, or makes it over four
// times as high: then it has taken the place of another.
class Refit {
 public:
  Refit(const Values& x, const Values& y) : m_x(x), m_y(y) {}

  void Run(Peaks group);

 private:
  bool Fit();

  const Values& m_x;
  const Values& m_y;
  CCentralService m_service;
  Values m_masses, m_heights;  // the data of the group
  Values m_parameters;         // centre, sigma and height of every peak
};

void Refit::Run(Peaks group) {
  Index first = std::ssize(m_x);
  Index end = 0;
  m_parameters.clear();
  for (const FittedPeak& peak : group) {
    if (peak.HasWindow()) {
      first = std::min(first, peak.first);
      end = std::max(end, peak.end);
    }
    if (peak.CanBeFitted()) {
      m_parameters.insert(m_parameters.end(), {peak.mass, peak.sigma, peak.height});
    }
  }
  if (m_parameters.empty()) return;
  m_masses.assign(m_x.begin() + first, m_x.begin() + end);
  m_heights.assign(m_y.begin() + first, m_y.begin() + end);
  if (!Fit()) return;

  auto fitted = m_parameters.begin();
  for (FittedPeak& peak : group) {
    if (!peak.CanBeFitted()) continue;
    const double mass = *fitted++;
    const double sigma = std::abs(*fitted++);
    const double height = *fitted++;
    const double stretch = sigma / peak.sigma;
    if (m_masses.front() <= mass && mass <= m_masses.back() && 0.5 <= stretch && stretch <= 2.0 &&
        0.0 <= height && height <= 4.0 * peak.height) {
      peak.mass = mass;
      peak.sigma = sigma;
      peak.height = height;
    } else {
      peak.height = 0.0;
    }
  }
}

// False when the data allow no fit: too few points, or values that are no numbers.
bool Refit::Fit() {
  constexpr double kTolerance = 1e-8;
  constexpr int kMostIterations = 175;
  const int count = static_cast<int>(m_parameters.size() / 3);
  CParameterFunctor model(CParameterFunctor::MULTIPLE_GAUSS, count, 1);
  model.SetFreeParameters(m_parameters);
  int iterations, info;
  m_service.NonlinearLeastSquareFit(m_masses, m_heights, model, kTolerance, kMostIterations, 0,
                                    iterations, info);
  model.GetFreeParameters(m_parameters);
  return info != CLevMarFit::IMPROPER_INPUT;
}

}  // namespace

void CFinderBaseImp::LocEnhanceResult(const Values* x, const Values* y, Values& mass, Values& fwhm,
                                      Values& height, int& error) {
  if (x == nullptr || y == nullptr || x->size() != y->size()) {
    error = CQTXError::QTX_ARRAYSIZE;
    return;
  }
  CPeakFinderResult list;
  GetResult(list, error);
  std::vector<FittedPeak> peaks = InAscendingOrder(list, *x);

  Refit refit(*x, *y);
  for (Peaks rest = peaks; !rest.empty();) {
    const std::size_t count = CountGroup(rest);
    refit.Run(rest.first(count));
    rest = rest.subspan(count);
  }

  mass.clear();
  fwhm.clear();
  height.clear();
  for (const FittedPeak& peak : peaks) {
    mass.push_back(peak.mass);
    fwhm.push_back(std::isnan(peak.sigma) ? PeakValues::kWidth.Filler()
                                          : peak.sigma * kRoundedWidthOfSigma);
    height.push_back(peak.height);
  }
}

}  // namespace ZELM::QTX
