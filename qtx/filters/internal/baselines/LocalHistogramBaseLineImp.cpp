#include "qtx/filters/internal/baselines/LocalHistogramBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <numeric>
#include <optional>
#include <span>
#include <utility>

#include "qtx/filters/internal/baselines/BaseLineNoise.h"
#include "qtx/filters/internal/baselines/SegmentCount.h"
#include "qtx/filters/internal/smoothing/SavitskyGolayDerivativeImp.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/NoiseOverFloor.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

struct Level {
  double baseLine = 0.0, noise = 0.0;
};

// Finds the most frequent of many values. Its memory serves one window after the other.
class MostFrequentValue {
 public:
  explicit MostFrequentValue(const CLocalHistogramBaseLineParameter& settings) {
    using Settings = CLocalHistogramBaseLineParameter;
    const unsigned int smoothingWidth =
        SettingOr(settings, &Settings::Get_SmoothingWidth, Settings::kDefaultSmoothingWidth);
    m_numberOfBins =
        SettingOr(settings, &Settings::Get_NumberOfBins, Settings::kDefaultNumberOfBins);
    CSGDerivativeParameter derivative;
    derivative.Set_SmoothingWidth(SaturatingCast<int>(smoothingWidth));
    int error;
    m_derivative.SetParameter(derivative, error);
  }

  // Zeros when there are no finite values, or too few bins for the smoothing.
  Level Find(std::span<const double> values) {
    m_values.clear();
    std::ranges::copy_if(values, std::back_inserter(m_values),
                         [](double value) { return std::isfinite(value); });
    if (m_values.empty()) return {};
    auto [lowest, highest] = std::ranges::minmax(m_values);
    const double binWidth = BinWidth(highest - lowest);
    if (!(binWidth > 0.0)) return {Middle(), 0.0};
    if (m_numberOfBins == 0 && (highest - lowest) / binWidth > kMostBins) {
      lowest = std::max(lowest, Middle() - 0.5 * kMostBins * binWidth);
      highest = std::min(highest, lowest + kMostBins * binWidth);
    }
    const int bins = RoundedIndex((highest - lowest) / binWidth);
    CountUpTo(lowest, binWidth, bins);
    int error;
    m_derivative.Filter(nullptr, &m_histogram, error);
    return error == CQTXError::QTX_OK ? LevelOfPeak(lowest, binWidth) : Level{};
  }

 private:
  // A tall peak or a dropout beside fine noise would ask for bins in billions. Unless the settings
  // name their number, only so many around the median are kept.
  static constexpr double kMostBins = 10000.0;
  // Empty bins on either side of the histogram.
  static constexpr int kMargin = 3;

  // The k-th smallest value, k counted from 0.
  double Sorted(std::size_t k) {
    const auto place = m_values.begin() + static_cast<std::ptrdiff_t>(k);
    std::ranges::nth_element(m_values, place);
    return *place;
  }
  double Middle() { return Sorted(m_values.size() / 2); }

  // The mean without the tallest tenth of the values. Where peaks fill more than that, it may lie
  // above the noise, by over a standard deviation of what is below the median. Then it is the
  // median.
  double MiddleOfNoise() {
    const auto size = static_cast<double>(m_values.size());
    const auto withoutTallest = static_cast<std::size_t>(0.9 * size + 0.5);
    Sorted(withoutTallest);
    const auto end = m_values.begin() + static_cast<std::ptrdiff_t>(withoutTallest);
    const double mean =
        std::accumulate(m_values.begin(), end, 0.0) / static_cast<double>(withoutTallest);
    const double median = Middle();
    constexpr double kSigmaOfQuartile = 1.4826;
    const double sigma = kSigmaOfQuartile * (median - Sorted(m_values.size() / 4));
    return mean - median > sigma ? median : mean;
  }

  // 0 when there is nothing to tell apart.
  double BinWidth(double range) {
    const std::size_t size = m_values.size();
    if (m_numberOfBins > 0) return range / m_numberOfBins;
    constexpr std::size_t kFewValues = 5;
    if (size <= kFewValues) return range / static_cast<double>(size);

    // The range of the twentieth part of the values that lies around the middle of the noise.
    const auto twentieth = static_cast<std::size_t>(0.05 * static_cast<double>(size) + 0.5);
    const std::size_t half = std::max(kFewValues, twentieth) / 2;
    const double level = MiddleOfNoise();
    const auto below = static_cast<std::size_t>(
        std::ranges::count_if(m_values, [=](double value) { return value <= level; }));
    const std::size_t middle = std::clamp(below, half, size - half - 1);
    const double spread = Sorted(middle + half) - Sorted(middle - half);
    return spread > 0.0 ? range / std::floor(range / spread + 0.5) : 0.0;
  }

  // Makes the cumulative histogram: the number of values up to the end of every bin. Its smoothed
  // slope is a histogram again, with less scatter than one of single bins.
  void CountUpTo(double lowest, double binWidth, int bins) {
    m_histogram.assign(bins + 2 * kMargin, 0.0);
    const auto endOfBin = [&](int bin) { return lowest + (bin + 1) * binWidth; };
    for (const double value : m_values) {
      const double place = (value - lowest) / binWidth;
      if (!(0.0 <= place && place < bins + 1)) continue;
      int bin = static_cast<int>(place);
      if (bin > 0 && value <= endOfBin(bin - 1)) {
        --bin;
      } else if (value > endOfBin(bin)) {
        ++bin;
      }
      if (bin < bins) ++m_histogram[kMargin + bin];
    }
    std::partial_sum(m_histogram.begin(), m_histogram.end(), m_histogram.begin());
  }

  // Place and width of the highest peak in the histogram, where index 2 stands for the lowest
  // value. The summit counts half a bin lower, and the middle between the flanks a whole one.
  Level LevelOfPeak(double lowest, double binWidth) const {
    const std::vector<double>& h = m_histogram;
    const int last = static_cast<int>(h.size()) - 1;
    int left = static_cast<int>(std::ranges::max_element(h) - h.begin());
    const double summit = h[left];
    if (!(summit > 0.0)) return {};
    int right = left;
    while (right < last && h[right + 1] == summit) ++right;
    const double middle = 0.5 * (left + right);

    const double halfMaximum = 0.5 * summit;
    while (left > 0 && h[left] > halfMaximum) --left;
    while (right < last && h[right] > halfMaximum) ++right;
    const double leftEnd =
        h[left] > halfMaximum ? 0.0 : left + (halfMaximum - h[left]) / (h[left + 1] - h[left]);
    const double rightEnd = h[right] > halfMaximum
                                ? last
                                : right - (halfMaximum - h[right]) / (h[right - 1] - h[right]);
    const double place = std::max(middle - 2.5, 0.5 * (leftEnd + rightEnd) - 3.0);
    return {lowest + place * binWidth, (rightEnd - leftEnd) * binWidth};
  }

  CSavitskyGolayDerivativeImp m_derivative;
  unsigned int m_numberOfBins = 0;  // 0: as the values ask for
  std::vector<double> m_values, m_histogram;
};

// Whether one half of a window has no intensity at all.
bool IsHalfEmpty(std::span<const double> values) {
  const auto isZero = [](std::span<const double> part) {
    return std::accumulate(part.begin(), part.end(), 0.0) == 0.0;
  };
  const std::size_t middle = (values.size() + 1) / 2;
  return middle >= values.size() || isZero(values.first(middle)) ||
         isZero(values.subspan(middle, values.size() - 1 - middle));
}

// Baseline and noise over the mass.
struct Nodes {
  std::vector<double> masses, baseLine, noise;

  void Add(double mass, const Level& level) {
    masses.push_back(mass);
    baseLine.push_back(level.baseLine);
    noise.push_back(level.noise);
  }
};

// Places a window around the start, the end and every step between them. Masses x ascend.
Nodes FindLevels(std::span<const double> x, std::span<const double> y, double start, double end,
                 const CLocalHistogramBaseLineParameter& settings) {
  const double overlap = SettingOr(settings, &CLocalHistogramBaseLineParameter::Get_Overlap,
                                   CLocalHistogramBaseLineParameter::kDefaultOverlap);
  double width = 0.0;
  settings.Get_SegmentWidth(width);
  if (!(width > 0.0)) {
    // A peak would leave no noise in windows of fewer than 40 points. These get a few more.
    constexpr double kFewestPoints = 40.0, kEnoughPoints = 50.0;
    const double parts = CountSegmentsByFlatness(settings);
    const auto points = static_cast<double>(x.size());
    width = (end - start) /
            (points < kFewestPoints * parts ? std::max(points / kEnoughPoints, 1.0) : parts);
  }
  // Windows without a width would never end.
  const double mostWindows = std::max(1e5, static_cast<double>(x.size()));
  const double step = std::max((1.0 - overlap) * width, (end - start) / mostWindows);
  const auto moveOn = [&](double mass) {
    const double next = std::max(mass + step, std::nextafter(mass, end));
    return next < end ? next : end;
  };

  const std::optional<double> floor = FindFloor(y);
  MostFrequentValue mostFrequent(settings);
  Nodes nodes;
  for (double mass = start; nodes.masses.empty() || nodes.masses.back() < end;
       mass = moveOn(mass)) {
    const auto first = std::ranges::lower_bound(x, mass - 0.5 * width);
    const auto last = std::upper_bound(first, x.end(), mass + 0.5 * width);
    const std::span<const double> window = y.subspan(first - x.begin(), last - first);
    Level level = mostFrequent.Find(window);
    // The bins may be as wide as the noise is high that rises from the floor.
    if (floor && 2 * std::ranges::count(window, *floor) > std::ssize(window))
      level.baseLine = *floor;
    nodes.Add(mass, IsHalfEmpty(window) ? Level{} : level);
    if (mass == end) nodes.Add(end, level);
  }
  return nodes;
}

}  // namespace

void CLocalHistogramBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y,
                                        int& error) {
  error = CQTXError::FILTER_NOTINIT;
  if (x == nullptr || y == nullptr || x->size() != y->size() || x->size() < 2) return;
  double start = x->front(), end = x->back();
  m_parameter.Get_StartMass(start);
  if (m_parameter.Get_EndMass(end) && std::isinf(end)) end = x->back();
  const auto first = std::ranges::lower_bound(*x, start);
  const auto last = std::upper_bound(first, x->end(), end);
  const unsigned int bins =
      SettingOr(m_parameter, &CLocalHistogramBaseLineParameter::Get_NumberOfBins,
                CLocalHistogramBaseLineParameter::kDefaultNumberOfBins);
  error = CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  if (!std::isfinite(end - start) || first >= last) return;
  if (bins > CLocalHistogramBaseLineParameter::kLargestNumberOfBins) return;

  const std::ptrdiff_t begin = first - x->begin(), stop = last - x->begin();
  const Nodes nodes = FindLevels({first, last}, std::span(*y).subspan(begin, stop - begin), start,
                                 end, m_parameter);
  CFunction baseLine(CFunction::FM_LINEAR, nodes.masses, nodes.baseLine, error);
  CFunction noise(CFunction::FM_LINEAR, nodes.masses, nodes.noise, error);
  const std::optional<NoiseCurve> noiseOverFloor = FindNoiseOverFloor(*x, *y);
  if (m_parameter.Get_SubtractBaseline()) SubtractBaseLine(baseLine, *x, begin, stop - 1, *y);
  std::vector<double> levels;
  noise(*x, levels);
  double sumOfNoise = 0.0;
  for (std::ptrdiff_t i = begin; i < stop; ++i) sumOfNoise += std::abs(levels[i]);
  m_result.Set_BaseLineFunction(std::move(baseLine));
  m_result.Set_NoiseFunction(std::move(noise));
  m_result.Set_Noise(sumOfNoise / static_cast<double>(stop - begin));
  if (noiseOverFloor) error = SetNoise(*noiseOverFloor, {}, m_result);
}

}  // namespace ZELM::QTX
