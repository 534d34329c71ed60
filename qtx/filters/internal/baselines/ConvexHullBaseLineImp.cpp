#include "qtx/filters/internal/baselines/ConvexHullBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/HullNodes.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/internal/EstimateHistogramNoise.h"
#include "qtx/numerics/functions/Akima.h"
#include "qtx/numerics/functions/Spline.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A range of points, the last one included.
struct Window {
  int first, last;
};

struct Nodes {
  std::vector<double> x, y;

  void Add(double mass, double intensity) {
    x.push_back(mass);
    y.push_back(intensity);
  }
};

// The smoothed copy of a spectrum beneath which a hull is stretched. Intensities that are not
// finite count as the one before.
class HullSpectrum {
 public:
  HullSpectrum(const std::vector<double>& masses, const std::vector<double>& intensities)
      : m_masses(masses) {
    m_intensities.reserve(intensities.size() + 2 * kMargin);
    m_intensities.resize(kMargin);
    m_intensities.insert(m_intensities.end(), intensities.begin(), intensities.end());
    m_intensities.resize(m_intensities.size() + kMargin);

    const auto isFinite = [](double value) { return std::isfinite(value); };
    const auto firstFinite = std::ranges::find_if(intensities, isFinite);
    double before = firstFinite != intensities.end() ? *firstFinite : 0.0;
    for (double& value : std::span(m_intensities).subspan(kMargin, intensities.size())) {
      if (!isFinite(value)) value = before;
      before = value;
    }
  }

  // Averages 2 * width + 1 points; false when the window is too short for that.
  bool Smooth(Window window, int width) {
    CSquareParameter settings;
    settings.Set_SmoothingWidth(width);
    settings.Set_StartIndex(kMargin + window.first);
    settings.Set_EndIndex(kMargin + window.last);
    int error;
    CFilterBase filter(CFilterBase::SQUARE_SMOOTHING, settings, error);
    filter.Filter(nullptr, &m_intensities, error);
    return error == CQTXError::QTX_OK;
  }

  // Moves the ends of a window that lie in a run of zeros.
  Window TrimZeros(Window window) const {
    window.first = TrimZeros(window.first, window.last, 1);
    window.last = TrimZeros(window.last, window.first, -1);
    return window;
  }

  // Searches nodes in the window and in a margin on either side. The margins have the level of the
  // first point of the window and of the point `end`, and go on in steps of the first distance of
  // the masses. The rest of the spectrum is lost.
  std::vector<int> FindNodes(Window window, int end, const HullNodeRules& rules) {
    m_window = window;
    m_end = end;
    const double levelOfEnd = m_intensities[kMargin + end];
    const auto first = m_intensities.begin() + window.first;
    const auto last = m_intensities.begin() + kMargin + window.last;
    std::fill_n(first, kMargin, first[kMargin]);
    std::fill_n(last + 1, kMargin, levelOfEnd);
    return FindHullNodes({first, last + 1 + kMargin}, rules);
  }

  // Mass and intensity of a node.
  double Mass(int place) const {
    const auto [first, last] = m_window;
    const int point = first + place - kMargin;
    const double step = m_masses[1] - m_masses[0];
    if (point < first) return m_masses[first] - (first - point) * step;
    if (point > last) return m_masses[m_end] + (point - last) * step;
    return m_masses[point];
  }
  double Intensity(int place) const { return m_intensities[m_window.first + place]; }

  // The nodes from the first mass of the window to the given one, and the ends of the window at the
  // level of the nodes beside them. The last node does not count.
  Nodes Select(std::span<const int> places, double lastMass) const {
    const double firstMass = m_masses[m_window.first];
    const double endMass = m_masses[m_end];
    Nodes nodes;
    for (const int place : places.first(places.size() - 1)) {
      const double mass = Mass(place);
      if (nodes.x.empty() && mass >= firstMass) nodes.Add(firstMass, Intensity(place));
      if (!nodes.x.empty() && firstMass < mass && mass <= lastMass) {
        nodes.Add(mass, Intensity(place));
      }
    }
    if (!nodes.x.empty() && nodes.x.back() != endMass) nodes.Add(endMass, nodes.y.back());
    return nodes;
  }

  // Memory for as many values as the spectrum has, which is lost.
  std::vector<double> Release() && { return std::move(m_intensities); }

 private:
  static constexpr int kMargin = 100;

  // Takes one end of a window off a run of zeros: past it to the second value that is not 0, a step
  // back, and up to the first top. The step leads into the window, which ends at the limit.
  int TrimZeros(int place, int limit, int step) const {
    const double* y = &m_intensities[kMargin];
    if (y[place] != 0.0) return place;
    int values = 0;
    while (place != limit && (y[place] == 0.0 || ++values < 2)) place += step;
    if (values == 2) place -= step;
    while (place != limit && !(y[place] > y[place + step])) place += step;
    return place;
  }

  const std::vector<double>& m_masses;
  std::vector<double> m_intensities;  // between two margins
  Window m_window{};
  int m_end = 0;
};

// FILTER_INVALID_PARAMETER_VALUE when the range has no points for the hull, which ends before the
// last one.
int CheckRange(const SpectrumAxis& axis) {
  return axis.First() < axis.Last() ? CQTXError::QTX_OK : CQTXError::FILTER_INVALID_PARAMETER_VALUE;
}

void ClipNegative(std::vector<double>& signal) {
  for (double& value : signal) value = value < 0.0 ? 0.0 : value;
}

}  // namespace

void CConvexHullBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return;
  SpectrumAxis axis(m_parameter, x, y->size());
  error = CheckRange(axis);
  if (error != CQTXError::QTX_OK) return;
  const Window window{axis.First(), axis.Last() - 1};
  const std::vector<double>& masses = axis.Masses();

  const double flatness = SettingOr(m_parameter, &CConvexHullBaseLineParameter::Get_Flatness,
                                    CConvexHullBaseLineParameter::kDefaultFlatness);
  HullSpectrum spectrum(masses, *y);
  const int lastPoint = static_cast<int>(y->size()) - 1;
  if (!spectrum.Smooth({0, lastPoint}, static_cast<int>(10.0 * flatness * flatness + 1.01))) return;

  std::vector<int> places =
      spectrum.FindNodes(window, window.last, {HullNodeRules::ArchWidth(flatness)});
  std::ranges::sort(places);
  const Nodes nodes = spectrum.Select(places, masses[window.last]);
  if (!nodes.x.empty()) {
    const CSpline spline;
    std::vector<double> secondDerivatives, baseLine = std::move(spectrum).Release();
    spline.xy_spline(nodes.x, nodes.y, CSpline::kNaturalEnd, CSpline::kNaturalEnd,
                     secondDerivatives);
    spline.xy_splint(nodes.x, nodes.y, secondDerivatives, masses.data(), baseLine.data(),
                     static_cast<unsigned int>(masses.size()));
    for (std::size_t i = 0; i < y->size(); ++i) {
      if (std::isfinite(baseLine[i])) (*y)[i] -= baseLine[i];
    }
  }
  ClipNegative(*y);
}

namespace {

enum class Generation { kSecond, kThird };

// It is no failure when the diagnostic file cannot be written.
void WriteNodes(const HullSpectrum& spectrum, const std::vector<int>& places) {
  Nodes nodes;
  for (const int place : places) nodes.Add(spectrum.Mass(place), spectrum.Intensity(place));
  dump_xydata("nodes.dat", nodes.x, nodes.y);
}

// Takes the baseline off the intensities y in the window and delivers it as a function. Spectra
// that are too short stay as they are.
void SubtractHull(const std::vector<double>& masses, std::vector<double>& y, Window range,
                  const ConvexHullNodesParameter& settings, Generation generation,
                  CBaseLineResult& result) {
  constexpr int kSmoothingWidth = 4;
  HullSpectrum spectrum(masses, y);
  const Window window = spectrum.TrimZeros(range);
  if (!spectrum.Smooth(window, kSmoothingWidth)) return;

  using Settings = ConvexHullNodesParameter;
  // The second generation has no flatness of its own.
  const double flatness = SettingOr(settings, &Settings::Get_Flatness, Settings::kDefaultFlatness);
  const int longestSegment = static_cast<int>(y.size()) / 8;
  std::vector<int> places = spectrum.FindNodes(
      window, window.last - 1, {HullNodeRules::ArchWidth(flatness), longestSegment});
  double tolerance = 1.0;
  if (generation == Generation::kThird) {
    tolerance = 0.99999999;
    WriteNodes(spectrum, places);
    std::ranges::stable_sort(places, AscendingNaNLast(),
                             [&](int place) { return spectrum.Mass(place); });
  } else {
    std::ranges::sort(places);
  }
  Nodes nodes = spectrum.Select(places, masses[range.last]);

  const bool positiveValuesOnly =
      SettingOr(settings, &Settings::Get_PositiveValuesOnly, Settings::kDefaultPositiveValuesOnly);
  double distance =
      SettingOr(settings, &Settings::Get_LowerDistanceLimit, Settings::kDefaultLowerDistanceLimit);
  distance = std::max({masses.back() / 400.0, distance, std::numeric_limits<double>::min()});
  JoinCloseNodes(nodes.x, nodes.y, distance, tolerance);

  int error;
  CFunction baseLine;
  if (nodes.x.empty()) {
    baseLine.Init(CFunction::FM_CONSTANT, {masses.front(), masses.back()}, {0.0, 0.0}, error);
  } else {
    constexpr double kFloor = 0.0;
    std::vector<double> slopes;
    CAkima().CalcAkimaDerivatives(nodes.x, nodes.y, slopes, error);
    nodes.y.insert(nodes.y.end(), slopes.begin(), slopes.end());
    nodes.y.push_back(kFloor);
    baseLine.Init(CFunction::FM_AKIMA, nodes.x, nodes.y, error);

    const int last = std::min(window.last + 1, static_cast<int>(y.size()) - 1);
    SubtractBaseLine(baseLine, masses, window.first, last, y);
  }
  if (positiveValuesOnly) ClipNegative(y);
  result.Set_BaseLineFunction(std::move(baseLine));
}

// Runs a later generation. The estimator takes the masses, the range and the two outputs.
template <class EstimateNoise>
int FilterWithNoise(const std::vector<double>* x, std::vector<double>* y,
                    const ConvexHullNodesParameter& settings, Generation generation,
                    const EstimateNoise& estimateNoise, CBaseLineResult& result) {
  int error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return error;
  SpectrumAxis axis(settings, x, y->size());
  error = CheckRange(axis);
  if (error != CQTXError::QTX_OK) return error;
  result.InvalidateResult();
  SubtractHull(axis.Masses(), *y, {axis.First(), axis.Last() - 1}, settings, generation, result);

  double noise = 0.0;
  CFunction noiseFunction;
  error = estimateNoise(axis, noise, noiseFunction);
  result.Set_NoiseFunction(std::move(noiseFunction));
  result.Set_Noise(noise);
  return error;
}

}  // namespace

void CConvexHullBaseLineV2Imp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  const auto estimateNoise = [&](SpectrumAxis& axis, double& noise, CFunction& noiseFunction) {
    constexpr double kMinimalNoise = 1.0;
    using Settings = CConvexHullV2BaseLineParameter;
    const bool logScaling = SettingOr(m_parameter, &Settings::Get_LogScalingForNoise,
                                      Settings::kDefaultLogScalingForNoise);
    const unsigned int maxSegments = SettingOr(m_parameter, &Settings::Get_MaxSegmentsForNoise,
                                               Settings::kDefaultMaxSegmentsForNoise);
    return CHistogramNoise().CalculateNoise(axis.Masses(), *y, axis.StartMass(), axis.EndMass(),
                                            logScaling, maxSegments, kMinimalNoise, noise,
                                            noiseFunction);
  };
  error = FilterWithNoise(x, y, m_parameter, Generation::kSecond, estimateNoise, m_result);
}

void CConvexHullBaseLineV3Imp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  const auto estimateNoise = [&](SpectrumAxis& axis, double& noise, CFunction& noiseFunction) {
    return EstimateHistogramNoise(axis.Masses(), *y, axis.StartMass(), axis.EndMass(), m_parameter,
                                  noise, noiseFunction);
  };
  error = FilterWithNoise(x, y, m_parameter, Generation::kThird, estimateNoise, m_result);
}

}  // namespace ZELM::QTX
