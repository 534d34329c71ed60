#include "qtx/noise/IonNoiseEstimator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/ExtendedLinearHistogram.h"
#include "qtx/noise/internal/VarianceNoise.h"

namespace ZELM::QTX {

using namespace internal;

// The noise at a point is a multiple of the mean distance between the intensities around it and
// their median. Peaks would rule that mean, so that only intensities in a band between two
// quantiles of their window count:
//
//   1. Every skip-th point becomes a sample, to save time.
//   2. A window slides over the samples. A histogram of what it holds has a cursor at each of three
//      quantiles. A value that comes or goes moves them by a step or two, so that the time does not
//      depend on the width of the window. Bins as wide as a step of the digitizer lose nothing.
//   3. Each sample in the band gives its distance from the median, and a second window their mean.
//   4. The method turns mean and median into the noise, which is at least the area of an ion.
//
// The band and the factors belong to the methods, which stand at the end. Strong peaks would need
// millions of bins, so that the histogram only grows while a quantile lies above it.

namespace {

using Status = CQTXError::ERRORCODES;
using Signal = std::vector<double>;
using Histogram = CExtendedLinearHistogram<double>;

constexpr unsigned int kMostBins = 1 << 24;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

double DigitizerStep(const CIonNoiseParameter& parameter) {
  return std::max(parameter.Get_DigitizerMultiplier(), 1.0);
}

// Quantiles are counted in steps of the digitizer. Intensities that usually change by less from
// point to point are not in its units, and get an eighth of that change; whole numbers never do.
double BinWidth(const Signal& data, const CIonNoiseParameter& parameter) {
  constexpr std::size_t kPairs = 4096;
  constexpr double kPartOfChange = 0.125, kPartOfHighest = 0x1p-20;
  const double step = DigitizerStep(parameter);
  Signal changes;
  double highest = 0.0;
  for (std::size_t i = 1; i < data.size(); i += 1 + data.size() / kPairs) {
    const double change = std::abs(data[i] - data[i - 1]);
    if (!(change > 0.0 && std::isfinite(change))) continue;
    changes.push_back(change);
    highest = std::max(highest, std::abs(data[i]));
  }
  if (changes.empty()) return step;
  const auto middle = changes.begin() + changes.size() / 2;
  std::ranges::nth_element(changes, middle);
  if (*middle >= step) return step;
  return std::min(std::max(kPartOfChange * *middle, kPartOfHighest * highest), step);
}

// Between which quantiles of a window values count, and by how many times their distance the band
// is wider on each side.
struct Band {
  double lowerFraction;
  double upperFraction;
  double widening;
};

// The lower, middle and upper quantile of a window over samples, which first grows and then slides.
class RunningQuantiles {
 public:
  // No sample lies below the lower bound.
  RunningQuantiles(std::span<const double> samples, const Band& band, double binWidth,
                   double lowerBound, std::size_t bins)
      : m_samples(samples),
        m_fractions{band.lowerFraction, 0.5, band.upperFraction},
        m_binWidth(binWidth),
        m_histogram(lowerBound, binWidth, bins) {}

  // Neither end moves back. False when the histogram cannot hold the quantiles.
  bool MoveTo(std::size_t first, std::size_t end) {
    for (; m_first < first; ++m_first) Note(m_histogram.RemoveValue(m_samples[m_first]), -1);
    for (; m_end < end; ++m_end) Note(m_histogram.AddValue(m_samples[m_end]), 1);
    const auto count = static_cast<std::int64_t>(end - first);
    while (m_histogram.GetOverflowCount() >= count - Rank(kUpper, count)) {
      if (!DoubleHistogram()) return false;
    }
    if (m_isLowerAtStart) LeaveStart(Rank(kLower, count), first > 0);
    if (!m_isLowerAtStart)
      m_histogram.MoveCursor(m_cursors[kLower], Rank(kLower, count) - m_lowerLag);
    m_histogram.MoveCursor(m_cursors[kMedian], Rank(kMedian, count));
    m_histogram.MoveCursor(m_cursors[kUpper], Rank(kUpper, count));
    return true;
  }

  double Lower() const { return m_histogram.GetBinValue(m_cursors[kLower].bin); }
  double Median() const { return m_histogram.GetBinValue(m_cursors[kMedian].bin); }
  double Upper() const { return m_histogram.GetBinValue(m_cursors[kUpper].bin); }

  // A value of the window as the quantiles see it, which are the centres of bins.
  double Binned(double value) const {
    const std::int64_t bin = m_histogram.BinOf(value);
    return bin < m_histogram.GetNumberOfBins() ? m_histogram.GetBinValue(bin) : value;
  }

 private:
  enum Quantile { kLower, kMedian, kUpper };

  std::int64_t Rank(Quantile quantile, std::int64_t count) const {
    return static_cast<std::int64_t>(m_fractions[quantile] * static_cast<double>(count));
  }

  void Note(std::int64_t bin, int change) {
    for (Histogram::Cursor& cursor : m_cursors) cursor.Note(bin, change);
  }

  // The lower quantile starts at the lower bound as if a value stood there, so that the first few
  // intensities are all in the band. When it has to rise from there without one, this value still
  // counts, and the quantile stands one rank low from then on: next to nothing in a wide window.
  void LeaveStart(std::int64_t rank, bool slides) {
    const Histogram::Cursor& cursor = m_cursors[kLower];
    const bool isEmpty = m_histogram.GetCount(cursor.bin) == 0 && !slides;
    m_isLowerAtStart = isEmpty && cursor.below == rank;
    m_lowerLag = isEmpty && cursor.below < rank ? 1 : 0;
  }

  // The cursors stay, as values that were overflow lie above them.
  bool DoubleHistogram() {
    const std::size_t bins = 2 * m_histogram.GetNumberOfBins();
    if (bins > kMostBins) return false;
    m_histogram = Histogram(m_histogram.GetLowerBound(), m_binWidth, bins);
    for (std::size_t i = m_first; i < m_end; ++i) m_histogram.AddValue(m_samples[i]);
    return true;
  }

  std::span<const double> m_samples;
  std::array<double, 3> m_fractions;
  double m_binWidth;
  Histogram m_histogram;
  std::array<Histogram::Cursor, 3> m_cursors{};
  std::size_t m_first = 0, m_end = 0;
  bool m_isLowerAtStart = true;
  int m_lowerLag = 0;
};

// Every skip-th point of a spectrum, each standing for the block that it begins.
class Samples {
 public:
  Samples(const Signal& data, const CIonNoiseParameter& parameter, unsigned int windowWidth)
      : m_binWidth(BinWidth(data, parameter)),
        m_points(data.size()),
        m_skip(std::max(parameter.Get_Skip(), 1u)),
        m_values(data) {
    if (m_skip > 1) {
      for (std::size_t i = 0; i < m_points; i += m_skip) m_thinned.push_back(data[i]);
      m_values = m_thinned;
    }
    m_half = std::min(windowWidth / m_skip / 2, (m_values.size() - 1) / 2);
  }

  std::size_t Skip() const { return m_skip; }

  // For each sample the median around it and its distance from that, NaN outside the band. At the
  // start the window is as wide as it can be on both sides; at the end the last one serves.
  bool FindDeviations(const Band& band, unsigned int bins, Signal& medians,
                      Signal& deviations) const {
    double lowest = 0.0;
    for (const double value : m_values) lowest = std::min(lowest, value);
    const double binsBelowZero = lowest < 0.0 ? std::ceil(-lowest / m_binWidth) + 1.0 : 0.0;
    if (!(binsBelowZero < kMostBins)) return false;
    RunningQuantiles window(
        m_values, band, m_binWidth, -binsBelowZero * m_binWidth,
        static_cast<std::size_t>(binsBelowZero) + std::clamp(bins, 1u, kMostBins));
    medians.resize(m_values.size());
    deviations.resize(m_values.size());
    for (std::size_t i = 0; i < m_values.size(); ++i) {
      const std::size_t reach = std::min(i, m_half);
      if (i + reach < m_values.size() && !window.MoveTo(i - reach, i + reach + 1)) return false;
      const double y = m_values[i], binned = window.Binned(y);
      const double margin = band.widening * (window.Upper() - window.Lower());
      const bool counts =
          i == 0 ? std::isfinite(y)
                 : window.Lower() - margin <= binned && binned <= window.Upper() + margin;
      medians[i] = i == 0 && counts ? y : window.Median();
      deviations[i] = counts ? std::abs(y - medians[i]) : kNaN;
    }
    return true;
  }

  // The sample of a last block that is not full counts for that block alone.
  void MeansAround(const Signal& deviations, Signal& means) const {
    const std::size_t size = deviations.size(), fullBlocks = m_points / m_skip;
    double sum = 0.0, count = 0.0;
    const auto change = [&](std::size_t i, double sign) {
      if (std::isnan(deviations[i])) return;
      count += sign;
      sum = count > 0.0 ? sum + sign * deviations[i] : 0.0;
    };
    means.resize(size);
    for (std::size_t i = 0, end = 0; i < size; ++i) {
      while (end < std::min(i + m_half + 1, i < fullBlocks ? fullBlocks : size)) change(end++, 1.0);
      if (i > m_half) change(i - m_half - 1, -1.0);
      means[i] = sum / count;
    }
  }

  // From a value for each sample to one for each point.
  void Spread(Signal& values) const {
    values.resize(m_points);
    for (std::size_t i = m_points; m_skip > 1 && i-- > 0;) values[i] = values[i / m_skip];
  }

 private:
  double m_binWidth;
  std::size_t m_points, m_skip;
  std::size_t m_half;  // of the window, in samples
  std::span<const double> m_values;
  Signal m_thinned;
};

// noiseOf(mean deviation, median, ion area) is the method's own.
template <class NoiseOf>
Status Estimate(const Signal& data, const CCalibrator& calibrator,
                const CIonNoiseParameter& parameter, unsigned int windowWidth, unsigned int bins,
                const Band& band, NoiseOf noiseOf, Signal& noise, Signal& median) {
  const Samples samples(data, parameter, windowWidth);
  Signal deviations;
  if (!samples.FindDeviations(band, bins, median, deviations)) {
    noise.clear();
    median.clear();
    return CQTXError::QTX_ALLOC;
  }
  samples.MeansAround(deviations, noise);
  const CSingleIonProperties& ion = parameter.Get_NoiseCharacteristica();
  const bool variesWithMass = ion.Get_SlopeMeanArea() != 0.0;
  for (std::size_t i = 0; i < noise.size(); ++i) {
    const int point = static_cast<int>(i * samples.Skip());
    const double ionArea =
        ion.Get_MeanAreaForMass(variesWithMass ? calibrator.IndexToMass(point) : 0.0);
    noise[i] = std::max(noiseOf(noise[i], median[i], ionArea), ionArea);
  }
  samples.Spread(noise);
  samples.Spread(median);
  return CQTXError::QTX_OK;
}

auto TimesDeviation(const CIonNoiseParameter& parameter) {
  return [factor = parameter.Get_AADFactor()](double deviation, double, double) {
    return factor * deviation;
  };
}

}  // namespace

void CIonNoiseEstimator::CalculateNoise(const Signal& data, const CCalibrator& calibrator,
                                        const CIonNoiseParameter& parameter,
                                        CNoiseResultByVector& result) const {
  Signal noise, median;
  CalculateNoise(data, calibrator, parameter, noise, median);
  double lowest = std::numeric_limits<double>::max();
  for (const double level : noise) lowest = std::min(lowest, level);
  const double sum = std::accumulate(noise.begin(), noise.end(), 0.0);
  const double average = sum / static_cast<double>(noise.size());
  result.Set_NoiseResults(std::move(noise), average, lowest);
}

Status CIonNoiseEstimator::CalculateNoise(const Signal& data, const CCalibrator& calibrator,
                                          const CIonNoiseParameter& parameter, Signal& noise,
                                          Signal& median) const {
  constexpr std::array kMethods = {&CIonNoiseEstimator::CalculateMedianIonNoisePoisson,
                                   &CIonNoiseEstimator::CalculateMedianNoiseAAD,
                                   &CIonNoiseEstimator::CalculateMedianNoiseRobustAAD};
  const int method = parameter.Get_CalculationMethod();
  if (method < 0 || method >= std::ssize(kMethods)) return CQTXError::QTX_NO_IMPLEMENTATION;
  return (this->*kMethods[method])(data, calibrator, parameter, noise, median,
                                   CalculateWindowWidth(calibrator, data),
                                   EstimateNumOfBins(data, parameter));
}

unsigned int CIonNoiseEstimator::CalculateWindowWidth(const CCalibrator& calibrator,
                                                      const Signal& data) const {
  const double lastMass = calibrator.IndexToMass(static_cast<int>(data.size()) - 1);
  return static_cast<unsigned int>(
      CountPointsAround(calibrator, calibrator.IndexToMass(0) + 0.5 * lastMass));
}

unsigned int CIonNoiseEstimator::EstimateNumOfBins(const Signal& data,
                                                   const CIonNoiseParameter& parameter) const {
  constexpr unsigned int kLeastBins = 1000;
  double highest = 0.0;
  for (const double value : data) {
    if (value > highest && std::isfinite(value)) highest = value;
  }
  return std::clamp(SaturatingCast<unsigned int>(highest / DigitizerStep(parameter)) / 100,
                    kLeastBins, kMostBins / 4);
}

Status CIonNoiseEstimator::CalculateMedianIonNoisePoisson(
    const Signal& data, const CCalibrator& calibrator, const CIonNoiseParameter& parameter,
    Signal& noise, Signal& median, unsigned int windowWidth, unsigned int bins) const {
  const auto noiseOf = [&](double, double level, double ionArea) {
    const double ion = std::max(ionArea, DigitizerStep(parameter));
    return parameter.Get_PoissonFactor() * std::sqrt(std::max(level, ion) * ion);
  };
  return Estimate(data, calibrator, parameter, windowWidth, bins, {0.5, 0.5, 0.0}, noiseOf, noise,
                  median);
}

Status CIonNoiseEstimator::CalculateMedianNoiseAAD(
    const Signal& data, const CCalibrator& calibrator, const CIonNoiseParameter& parameter,
    Signal& noise, Signal& median, unsigned int windowWidth, unsigned int bins) const {
  return Estimate(data, calibrator, parameter, windowWidth, bins, {0.0, 0.9, 0.0},
                  TimesDeviation(parameter), noise, median);
}

Status CIonNoiseEstimator::CalculateMedianNoiseRobustAAD(
    const Signal& data, const CCalibrator& calibrator, const CIonNoiseParameter& parameter,
    Signal& noise, Signal& median, unsigned int windowWidth, unsigned int bins) const {
  return Estimate(data, calibrator, parameter, windowWidth, bins,
                  {0.25, 0.75, parameter.Get_ODFactor()}, TimesDeviation(parameter), noise, median);
}

}  // namespace ZELM::QTX
