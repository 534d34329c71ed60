#include "qtx/spectraseq/internal/SSPTraceDetect.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <set>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/numerics/CentralService.h"
#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/internal/RunLoop.h"

// The chromatogram at a mass where a compound elutes is smooth, and one of noise or of spikes is
// not. So, with the baseline taken off:
//
// 1. Every chromatogram is compared with its own running mean over five spectra. Its quality is the
//    correlation of the two: near 1 for a peak, near 0 for noise, whatever their heights.
// 2. Along the mass axis the quality has a maximum at each ion. These are found on a smoothed copy,
//    and the best point around each is a candidate, if it is above the threshold.
// 3. In each spectrum the strongest candidate is accepted, if it stands out of the noise of that
//    spectrum and out of the variation of its own chromatogram, and is not at the mere foot of its
//    peak. An ion that is never the strongest adds nothing.
// 4. Ions that peak together belong to one compound, of which the strongest stays. Its window ends
//    at the next minimum of the quality on both sides.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

// A run less its baseline, one spectrum at a time.
class CorrectedRun {
 public:
  // Keeps the first failure of a load in the error.
  CorrectedRun(const CSpectraSeqData& data, const CSpectraSeqData& baseLine,
               CQTXError::ERRORCODES& error)
      : x(data.Get_xValues(error)),
        times(data.Get_tValues(error)),
        m_data(data),
        m_baseLine(baseLine),
        m_error(error) {}

  const Values& x;
  const Values& times;
  Values raw, baseLine, corrected;  // of the spectrum that was loaded last

  int Size() const { return times.size(); }
  void Load(int i) {
    CQTXError::ERRORCODES status;
    raw = m_data.Get_yValues(i, status);
    raw.resize(x.size());
    KeepFirstError(m_error, status);
    m_baseLine.Add_yValues(times[i], x, baseLine, CSpectraSeqData::REPLACE, 1.0, 0.0);
    corrected.resize(x.size());
    std::ranges::transform(raw, baseLine, corrected.begin(), std::minus());
  }

  // Calls visit(i, corrected, mean) for every spectrum, with the mean over the five spectra around
  // it. The first and the last spectrum are repeated.
  template <class Visit>
  void ForEachWithMean(Visit visit) {
    constexpr int kReach = 2;
    constexpr double kShare = 1.0 / (2 * kReach + 1);
    Values mean(x.size());
    std::vector<Values> rows(2 * kReach + 1, mean);
    for (int i = -2 * kReach; i < Size(); ++i) {
      Load(std::clamp(i + kReach, 0, Size() - 1));
      std::ranges::rotate(rows, rows.begin() + 1);
      for (std::size_t k = 0; k < mean.size(); ++k)
        mean[k] = mean[k] - kShare * rows.back()[k] + kShare * corrected[k];
      rows.back().swap(corrected);
      if (i >= 0) visit(i, rows[kReach], mean);
    }
  }

 private:
  const CSpectraSeqData& m_data;
  const CSpectraSeqData& m_baseLine;
  CQTXError::ERRORCODES& m_error;
};

// What is known of the chromatogram at one point of the axis.
struct Chromatogram {
  double height = 0.0;
  int apex = 0;  // a spectrum
  double sumOfSquares = 0.0;
  // Of the running mean: its mean, its squared deviations and their products with the chromatogram.
  double mean = 0.0, variation = 0.0, covariation = 0.0;

  // 0 where the squares add up to no more than `nothing`.
  double Quality(double spectra, double nothing) const {
    if (!(std::min(sumOfSquares, variation) > nothing)) return 0.0;
    return covariation * std::sqrt((spectra - 1.0) / spectra) / std::sqrt(sumOfSquares * variation);
  }
};

std::vector<Chromatogram> Measure(CorrectedRun& run) {
  std::vector<Chromatogram> points(run.x.size());
  run.ForEachWithMean([&](int i, const Values& y, const Values& mean) {
    for (std::size_t k = 0; k < points.size(); ++k) {
      Chromatogram& point = points[k];
      if (point.height < y[k]) {
        point.height = y[k];
        point.apex = i;
      }
      point.sumOfSquares += y[k] * y[k];
      point.mean += mean[k];
    }
  });
  for (Chromatogram& point : points) point.mean *= 1.0 / run.Size();
  run.ForEachWithMean([&](int, const Values& y, const Values& mean) {
    for (std::size_t k = 0; k < points.size(); ++k) {
      const double deviation = mean[k] - points[k].mean;
      points[k].variation += deviation * deviation;
      points[k].covariation += deviation * y[k];
    }
  });
  return points;
}

// The quality along the axis, as it is and smoothed.
class QualityCurve {
 public:
  QualityCurve(const std::vector<Chromatogram>& points, int spectra)
      : m_last(std::ssize(points) - 1) {
    constexpr double kRounding = 1e-10;  // of the highest intensity of the run
    double highest = 0.0;
    for (const Chromatogram& point : points) highest = std::max(highest, point.height);
    const double nothing = spectra * kRounding * highest * kRounding * highest;
    for (const Chromatogram& point : points) m_quality.push_back(point.Quality(spectra, nothing));
    m_smooth = m_quality;
    const auto smooth = [&s = m_smooth](int k) {
      constexpr double kStrength = 0.66;
      s[k] += kStrength * (s[k - 1] - 2.0 * s[k] + s[k + 1]);
    };
    for (int k = 1; k < m_last; ++k) smooth(k);
    for (int k = m_last - 1; k >= 1; --k) smooth(k);
  }

  // The nearest minimum of the smoothed curve to the left (-1) or right (+1).
  std::optional<int> Minimum(int from, int direction) const {
    for (int k = from + direction; direction < 0 ? k > 1 : k < m_last; k += direction) {
      if (m_smooth[k - 1] > m_smooth[k] && m_smooth[k + 1] > m_smooth[k]) return k;
    }
    return std::nullopt;
  }

  // The best point around each maximum of the smoothed curve.
  std::set<int> Candidates(double threshold, const Values& x) const {
    std::set<int> candidates;
    Values masses, qualities;
    for (int k = 2; k <= m_last - 2; ++k) {
      const bool isMaximum = m_smooth[k - 1] < m_smooth[k] && m_smooth[k + 1] < m_smooth[k];
      if (!isMaximum || !(threshold < m_quality[k])) continue;
      masses.push_back(x[k]);
      qualities.push_back(m_quality[k]);
      int best = k;
      const int last = Minimum(k, +1).value_or(m_last - 1) + 1;
      for (int j = Minimum(k, -1).value_or(2) - 1; j <= last; ++j) {
        if (m_quality[j] > m_quality[best]) best = j;
      }
      candidates.insert(best);
    }
    dump_xydata("mcq1.dat", masses, qualities);
    return candidates;
  }

 private:
  int m_last;
  Values m_quality, m_smooth;
};

constexpr double kSigmasAboveNoise = 3.0;

double NoiseThreshold(const Values& spectrum) {
  double level = 0.0, noise = 0.0;
  CMedianNoiseEstimator().MedianNoiseEst(spectrum, spectrum.size(), level, noise);
  return std::max(level + kSigmasAboveNoise * noise, 0.0);
}

std::set<int> Accept(CorrectedRun& run, const std::vector<Chromatogram>& points,
                     const std::set<int>& candidates) {
  constexpr double kLeastShareOfApex = 0.1;
  std::set<int> accepted;
  for (int i = 0; i < run.Size() && !candidates.empty(); ++i) {
    run.Load(i);
    const int best =
        std::ranges::max(candidates, {}, [&](int k) { return std::max(0.0, run.corrected[k]); });
    const double intensity = run.corrected[best];
    const Chromatogram& point = points[best];
    if (kLeastShareOfApex * point.height < intensity && !accepted.contains(best) &&
        NoiseThreshold(run.corrected) < intensity &&
        run.baseLine[best] + kSigmasAboveNoise * std::sqrt(point.variation / run.Size()) <
            point.height) {
      accepted.insert(best);
    }
  }
  return accepted;
}

void DropCoeluting(std::set<int>& traces, const std::vector<Chromatogram>& points) {
  constexpr int kApart = 3;  // spectra
  for (auto a = traces.begin(); a != traces.end();) {
    const auto b = std::find_if(std::next(a), traces.end(), [&](int k) {
      return std::abs(points[k].apex - points[*a].apex) < kApart;
    });
    if (b == traces.end()) {
      ++a;
    } else if (points[*b].height < points[*a].height) {
      traces.erase(b);
    } else {
      a = traces.erase(a);
    }
  }
}

// Sums every window in every spectrum, and finds the mass of its highest point.
void SumWindows(CorrectedRun& run, const std::vector<Values>& massRanges,
                const std::vector<std::vector<unsigned int>>& indexRanges, Values& apexMasses,
                std::vector<Values>& traces) {
  const Values& x = run.x;
  const int end = std::ssize(x) - 2;
  Values heights(massRanges.size());
  apexMasses.assign(massRanges.size(), 0.0);
  traces.assign(massRanges.size(), {});
  for (int i = 0; i < run.Size(); ++i) {
    run.Load(i);
    int k = 0;
    for (std::size_t trace = 0; trace < traces.size(); ++trace) {
      while (x[k] < massRanges[trace][0] && k < end) ++k;
      do {
        if (heights[trace] < run.corrected[k]) {
          heights[trace] = run.corrected[k];
          apexMasses[trace] = x[k];
        }
        if (k < end) ++k;
      } while (x[k] < massRanges[trace][1] && k < end);
      traces[trace].push_back(std::accumulate(run.raw.begin() + indexRanges[trace][0],
                                              run.raw.begin() + indexRanges[trace][1] + 1, 0.0));
    }
  }
}

}  // namespace

void CSSPTraceDetect::DetectTraces(const CSpectraSeqData& data, double mcqThreshold,
                                   int buildTraces, std::vector<Values>& massRanges,
                                   std::vector<std::vector<unsigned int>>& indexRanges,
                                   ERRORCODES& errorCode) {
  constexpr double kFlatness = 0.1;
  constexpr double kHalfWidthWithoutMinimum = 0.01;
  if (&data == &m_Result) {
    return DetectTraces(CSpectraSeqData(data), mcqThreshold, buildTraces, massRanges, indexRanges,
                        errorCode);
  }
  massRanges.clear();
  indexRanges.clear();
  if (buildTraces > 0) m_Result = CSpectraSeqData();

  CSlidingBaseLineParameter settings;
  settings.Set_Flatness(kFlatness);
  const CSpectraSeqProc processor(CSpectraSeqProc::CONST_BASELINE, settings, errorCode);
  processor.ProcessData(data, errorCode);
  if (errorCode != CQTXError::QTX_OK) return;
  CorrectedRun run(data, processor.GetResult(errorCode), errorCode);

  const std::vector<Chromatogram> points = Measure(run);
  if (errorCode != CQTXError::QTX_OK) return;
  const QualityCurve quality(points, run.Size());
  std::set<int> accepted = Accept(run, points, quality.Candidates(mcqThreshold, run.x));
  DropCoeluting(accepted, points);
  for (const int k : accepted) {
    const std::optional<int> left = quality.Minimum(k, -1), right = quality.Minimum(k, +1);
    massRanges.push_back({left ? run.x[*left] : run.x[k] - kHalfWidthWithoutMinimum,
                          right ? run.x[*right] : run.x[k] + kHalfWidthWithoutMinimum});
    indexRanges.push_back({unsigned(left.value_or(k)), unsigned(right.value_or(k))});
  }
  if (buildTraces <= 0) return;

  Values apexMasses;
  std::vector<Values> traces;
  SumWindows(run, massRanges, indexRanges, apexMasses, traces);
  auto mode = CSpectraSeqData::LINEAR_INTERPOLATION;
  double massAccuracy = CSpectraSeqData::kDefaultMassAccuracy;
  data.Get_iParameter(mode, massAccuracy);
  m_Result.Set_Data(run.times, apexMasses, traces, mode, massAccuracy);
}

}  // namespace ZELM::QTX
