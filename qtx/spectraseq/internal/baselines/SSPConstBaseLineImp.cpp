/*
 * Estimates the baseline nodes of a run from medians, in one pass over its spectra. FindNodes
 * feeds the spectra of each segment to two cascades, one for the node before them and one for the
 * node after. The base class turns the nodes into the result.
 */
#include "qtx/spectraseq/internal/baselines/SSPConstBaseLineImp.h"

#include <algorithm>
#include <array>

#include "qtx/numerics/CentralService.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// At every point of the axis, the median of each three spectra, the median of each three of those,
// and so on. It comes near the true median while it holds two spectra for each power of three.
class MedianCascade {
 public:
  void Add(const std::vector<double>& spectrum) {
    m_carry = spectrum;
    // Works like counting in base three: a third spectrum empties its level and their median is
    // carried up. Nine spectra leave one on the third level and nothing below.
    for (std::size_t i = 0;; ++i) {
      if (i == m_levels.size()) m_levels.emplace_back();
      Level& level = m_levels[i];
      if (level.count < 2) return level.held[level.count++].swap(m_carry);
      const auto& [a, b] = level.held;
      for (std::size_t k = 0; k < m_carry.size(); ++k) {
        m_carry[k] = std::max(std::min(a[k], b[k]), std::min(std::max(a[k], b[k]), m_carry[k]));
      }
      level.count = 0;
    }
  }

  bool IsEmpty() const { return m_levels.empty(); }
  // The least of the medians that stand for the most spectra.
  std::vector<double> Estimate() const {
    // The top level is never empty, as it is made only to take a carry. What waits below is left
    // out: of five spectra, the last two don't count.
    const Level& top = m_levels.back();
    std::vector<double> least = top.held[0];
    if (top.count == 2) {
      for (std::size_t k = 0; k < least.size(); ++k) least[k] = std::min(least[k], top.held[1][k]);
    }
    return least;
  }

 private:
  struct Level {
    std::array<std::vector<double>, 2> held;
    int count = 0;
  };

  std::vector<Level> m_levels;
  std::vector<double> m_carry;
};

}  // namespace

std::vector<BaseLineNode> CSSPConstBaseLineImp::FindNodes(const CSpectraSeqData& run,
                                                          const std::vector<double>& times,
                                                          std::size_t points,
                                                          ERRORCODES& error) const {
  const int last = times.size() - 1;
  const double flatness = SettingOr(m_parameter, &CSlidingBaseLineParameter::Get_Flatness, 0.0);
  const int segments =
      std::max(std::min(CCentralService().ConvertFlatnessToNumSegs(flatness), last), 1);
  const auto spectrumOfNode = [&](int node) {
    // The last segment takes the remainder: with last = 10 and 3 segments the nodes lie at 0, 3, 6
    // and 10.
    return node >= segments ? last : node * (last / segments);
  };
  const auto load = [&](unsigned int i) -> const std::vector<double>& {
    ERRORCODES status;
    const std::vector<double>& y = run.Get_yValues(i, status);
    KeepFirstError(error, status);
    return y;
  };

  std::vector<BaseLineNode> nodes;
  MedianCascade window;
  for (int node = 0; node <= segments; ++node) {
    MedianCascade nextWindow;
    const int own = spectrumOfNode(node);
    for (int i = own; i < spectrumOfNode(node + 1); ++i) {
      const std::vector<double>& y = load(i);
      // The cascade reads all its spectra at the length of the newest, so they must be equally
      // long.
      if (y.size() != points) continue;
      window.Add(y);
      nextWindow.Add(y);
    }
    nodes.push_back({times[own], window.IsEmpty() ? load(own) : window.Estimate()});
    // The segment just read is also the first half of the next node's window.
    window = std::move(nextWindow);
  }
  return nodes;
}

}  // namespace ZELM::QTX
