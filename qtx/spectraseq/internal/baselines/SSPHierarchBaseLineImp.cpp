/*
 * Finds baseline nodes by sending a run through a SpectrumPyramid. FindNodes chooses the number of
 * segments, then lets Feed make the input for one spectrum after another and adds it to the
 * pyramid. Feed holds only seven loaded spectra, so the indices must rise without gaps. Failed
 * reads are noted in the error while the loop goes on; an abort drops all nodes.
 */
#include "qtx/spectraseq/internal/baselines/SSPHierarchBaseLineImp.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "qtx/foundation/internal/Vectorized.h"
#include "qtx/numerics/CentralService.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/spectraseq/internal/baselines/SpectrumPyramid.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CHierarchBaseLineParameter;
using Spectrum = std::vector<double>;

constexpr int kReach = 3;  // of the roughness, in spectra to either side
constexpr int kWindow = 2 * kReach + 1;
// Makes three standard deviations of normal noise out of what the pyramid leaves of its roughness.
constexpr double kRoughnessOfNoise = 5.75;

// The distance of the middle spectrum from what three running means of three make of it.
QTX_VECTORIZED void Roughness(std::array<const double*, kWindow> y, double factor,
                              bool addsIntensity, double* __restrict out,
                              std::size_t size) noexcept {
  // Three running means weigh seven spectra with 1, 3, 6, 7, 6, 3, 1 over 27. Taking that from the
  // middle one leaves it 20 of 27, so a lone spike of 27 gives 20 times the factor.
  for (std::size_t k = 0; k < size; ++k) {
    const double before = y[0][k] + 3.0 * y[1][k] + 6.0 * y[2][k];
    const double after = 6.0 * y[4][k] + 3.0 * y[5][k] + y[6][k];
    const double roughness = factor * std::abs(20.0 * y[3][k] - before - after) / 27.0;
    out[k] = addsIntensity ? y[3][k] + roughness : roughness;
  }
}

// What goes into the pyramid for each spectrum. These are asked for in order and read once.
class Feed {
 public:
  Feed(const CSpectraSeqData& run, int count, std::size_t points, const Settings& settings,
       CQTXError::ERRORCODES& error)
      : m_run(run),
        m_count(count),
        m_points(points),
        m_error(error),
        m_mode(SettingOr(settings, &Settings::Get_CalcMode, Settings::INTENSITIES)),
        m_factor(kRoughnessOfNoise * SettingOr(settings, &Settings::Get_NoiseFactor, 1.0)) {}

  bool HasKnownMode() const { return m_mode <= Settings::INTENSITIES_AND_ROUGHNESS; }
  bool TakesShortRoute() const { return m_mode != Settings::INTENSITIES && m_count < 2 * kReach; }

  void Get(int i, Spectrum& out) {
    if (m_mode == Settings::INTENSITIES) return Load(i, out);
    const bool addsIntensity = m_mode == Settings::INTENSITIES_AND_ROUGHNESS;
    out.resize(m_points);
    if (TakesShortRoute()) {
      // Loads the whole run at the first call and nothing later. At most five spectra come this
      // way, so none overwrites another.
      LoadUpTo(m_count - 1);
      for (std::size_t k = 0; k < m_points; ++k) {
        out[k] = (addsIntensity ? At(i)[k] : 0.0) + m_factor * ShortRoughness(i, k);
      }
      return;
    }
    LoadUpTo(std::min(i + kReach, m_count - 1));
    std::array<const double*, kWindow> window;
    // Needs at least six spectra, so that one reflection leads back into the run. In a run of 10,
    // spectrum -2 is read as 2 and spectrum 10 as 8.
    for (int j = 0; j < kWindow; ++j) window[j] = At(i - kReach + j).data();
    Roughness(window, m_factor, addsIntensity, out.data(), m_points);
  }

 private:
  void Load(int i, Spectrum& out) {
    CQTXError::ERRORCODES status;
    out = m_run.Get_yValues(i, status);
    // A spectrum of another length is cut or filled with zeros, because the loops read m_points
    // values through bare pointers.
    out.resize(m_points);
    KeepFirstError(m_error, status);
  }
  void LoadUpTo(int last) {
    // Spectrum 7 takes the place of spectrum 0. That is first needed for the output at 4, which
    // reads 1 to 7.
    for (; m_loaded <= last; ++m_loaded) Load(m_loaded, m_window[m_loaded % kWindow]);
  }
  // Beyond its ends the run is mirrored.
  int Mirrored(int i) const { return i < m_count ? std::abs(i) : 2 * (m_count - 1) - i; }
  const Spectrum& At(int i) const { return m_window[Mirrored(i) % kWindow]; }

  double SecondDifference(int repeats, int i, std::size_t k) const {
    if (repeats == 0) return At(i)[k];
    // The neighbours are mirrored again at each step, so the indices stay in the run at every
    // depth.
    const auto inner = [&](int j) { return SecondDifference(repeats - 1, Mirrored(j), k); };
    return (2.0 * inner(i) - inner(i - 1) - inner(i + 1)) / 3.0;
  }
  double ShortRoughness(int i, std::size_t k) const {
    return std::abs(At(i)[k] - SecondDifference(kReach, i, k));
  }

  const CSpectraSeqData& m_run;
  int m_count;
  std::size_t m_points;
  CQTXError::ERRORCODES& m_error;
  Settings::ENUM_HIERARCH_BASELINE_CALC_MODUS m_mode;
  double m_factor;
  std::array<Spectrum, kWindow> m_window;
  int m_loaded = 0;
};

// An end of the straight line that stands for a baseline of one or two segments.
BaseLineNode EndOfLine(BaseLineNode end, const BaseLineNode& neighbour) {
  // The end keeps two thirds of its own value: 0 beside a neighbour of 3 becomes 1.
  for (std::size_t k = 0; k < end.values.size(); ++k)
    end.values[k] = (2.0 * end.values[k] + neighbour.values[k]) / 3.0;
  return end;
}

}  // namespace

// ProcessData lends this request to the run for the whole call, and FindNodes gives the same one
// to its loop.
IRequest* CSSPHierarchBaseLineImp::Request() const {
  IRequest* request = nullptr;
  m_parameter.Get_IRequest(&request);
  return request;
}

unsigned int CSSPHierarchBaseLineImp::CountSegments(unsigned int spectra) const {
  constexpr double kShortestSegment = 32.0;  // spectra
  double segments = CCentralService().ConvertFlatnessToNumSegs(
      SettingOr(m_parameter, &Settings::Get_Flatness, 0.0));
  // Too short segments are made fewer: 20 segments in 320 spectra would have 16 each, so 320 / 32
  // - 1 = 9 are used.
  if (segments > 1.0 && spectra / segments < kShortestSegment)
    segments = spectra / kShortestSegment - 1.0;
  // The half rounds to the nearest number when the result is cut to an integer.
  return std::max(segments, 1.0) + 0.5;
}

std::vector<BaseLineNode> CSSPHierarchBaseLineImp::FindNodes(const CSpectraSeqData& run,
                                                             const std::vector<double>& times,
                                                             std::size_t points,
                                                             ERRORCODES& error) const {
  const unsigned int segments = CountSegments(times.size());
  std::vector<BaseLineNode> nodes;
  // Nodes without values give a baseline of 0 at each time, without an error. This also keeps runs
  // of fewer than four spectra from the pyramid, which needs that many.
  if (times.size() < segments + 3) {
    for (const double time : times) nodes.push_back({time, {}});
    return nodes;
  }
  Feed feed(run, times.size(), points, m_parameter, error);
  if (!feed.HasKnownMode()) return {};

  IProgressEvent* progress = nullptr;
  m_parameter.Get_IProgressEvent(&progress);
  const auto operation =
      feed.TakesShortRoute() ? LongOperation(nullptr, nullptr) : LongOperation(progress, Request());
  // One or two segments still ask for three nodes, because EndOfLine needs a neighbour for each
  // end.
  SpectrumPyramid pyramid(times.size(), std::max(segments, 2u) + 1);
  Spectrum spectrum;
  const auto add = [&](unsigned int i) {
    feed.Get(i, spectrum);
    pyramid.Add(times[i], spectrum);
    return CQTXError::QTX_OK;
  };
  // The lambda itself never fails, so any other outcome counts as an abort. It replaces an error
  // noted while loading.
  if (ForEachIndex(times.size(), operation, add) != CQTXError::QTX_OK) {
    error = CQTXError::SPECTRASEQPROC_ABORT;
    return {};
  }

  nodes = pyramid.TakeNodes();
  if (segments >= 3) return nodes;
  // The pyramid has left three or four nodes here, and only the outer two are returned, each drawn
  // towards its inner neighbour.
  return {EndOfLine(nodes[0], nodes[1]), EndOfLine(nodes.back(), nodes[nodes.size() - 2])};
}

}  // namespace ZELM::QTX
