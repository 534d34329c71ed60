#include "qtx/spectraseq/internal/stores/MassClusters.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX::internal {
namespace {

constexpr std::size_t kLargestBlock = 64;
// A cluster that got a line at most this many spectra ago is taken for a trace that goes on.
constexpr unsigned int kRecentSpectra = 5;

}  // namespace

// Finds the first block that reaches up to the mass, or else the last one.
void MassClusters::SeekBlock(double mass) {
  const auto endsBelow = [mass](const Block& block) { return block.back().centre < mass; };
  const auto last = m_blocks.end() - 1;
  auto block = m_blocks.begin() + m_block;
  if (block != m_blocks.begin() && !endsBelow(block[-1])) {
    block = std::partition_point(m_blocks.begin(), block, endsBelow);
  } else if (block != last && endsBelow(*block)) {
    if (++block != last && endsBelow(*block)) block = std::partition_point(block, last, endsBelow);
  }
  m_block = block - m_blocks.begin();
}

void MassClusters::SplitBlock() {
  Block& block = m_blocks[m_block];
  Block upperHalf(block.begin() + block.size() / 2, block.end());
  block.resize(block.size() / 2);
  m_blocks.insert(m_blocks.begin() + m_block + 1, std::move(upperHalf));
}

unsigned int MassClusters::Place(double mass, double intensity, unsigned int spectrum) {
  // Sums of such weights neither vanish nor overflow. NaN counts as the least.
  const double weight = std::max(1e-200, std::min(intensity, 1e200));
  SeekBlock(mass);
  Block& block = m_blocks[m_block];
  const auto next = std::ranges::lower_bound(block, mass, {}, &Cluster::centre);
  Cluster* above = next != block.end() ? &*next : nullptr;
  Cluster* below = next != block.begin() ? &next[-1]
                   : m_block > 0         ? &m_blocks[m_block - 1].back()
                                         : nullptr;
  if (Cluster* chosen = Choose(below, above, mass, spectrum)) {
    Join(*chosen, mass, weight, spectrum);
    return chosen->number;
  }
  block.insert(next, {mass, mass, mass, mass, weight, 1, spectrum, m_count});
  if (block.size() > kLargestBlock) SplitBlock();
  return m_count++;
}

// Of two clusters within the tolerance, the one that got a line more recently wins if that was not
// long ago, else the nearer one. Ties go to the upper one.
MassClusters::Cluster* MassClusters::Choose(Cluster* below, Cluster* above, double mass,
                                            unsigned int spectrum) const {
  if (below != nullptr && !(mass - below->centre < m_tolerance)) below = nullptr;
  if (above != nullptr && !(above->centre - mass < m_tolerance)) above = nullptr;
  if (below == nullptr || above == nullptr) return below != nullptr ? below : above;
  if (above == &m_blocks.back().back() && mass == above->centre) return above;

  Cluster* latest = below->lastSpectrum > above->lastSpectrum ? below : above;
  if (spectrum - latest->lastSpectrum <= kRecentSpectra) return latest;
  return above->centre - mass <= mass - below->centre ? above : below;
}

// The centre follows the mean only while all lines stay within the tolerance of it.
void MassClusters::Join(Cluster& cluster, double mass, double weight, unsigned int spectrum) const {
  const double mean = (cluster.lines * cluster.centre + mass) / (cluster.lines + 1.0);
  cluster.lowest = std::min(cluster.lowest, mass);
  cluster.highest = std::max(cluster.highest, mass);
  if (mean - cluster.lowest < m_tolerance && cluster.highest - mean < m_tolerance)
    cluster.centre = mean;
  cluster.weight += weight;
  cluster.weightedMean += (mass - cluster.weightedMean) * weight / cluster.weight;
  ++cluster.lines;
  cluster.lastSpectrum = spectrum;
}

// The weak lines of a background are many, and may pull a centre away from its ion, whose strong
// lines tell the mass then. The clusters of one ion may also have drifted together since they were
// opened, and share their mean by intensity. A point never moves down, so that the axis ascends.
void MassClusters::GetAxis(std::vector<double>& axis,
                           std::vector<unsigned int>& pointOfNumber) const {
  axis.clear();
  pointOfNumber.resize(m_count);
  double weight = 0.0;  // at the last point
  for (const Block& block : m_blocks) {
    for (const Cluster& cluster : block) {
      const bool isPulled = std::abs(cluster.weightedMean - cluster.centre) >= m_tolerance / 4.0;
      const double mass = isPulled ? cluster.weightedMean : cluster.centre;
      if (axis.empty() || !(mass - axis.back() < m_tolerance)) {
        axis.push_back(mass);
        weight = 0.0;
      }
      weight += cluster.weight;
      axis.back() += std::max(0.0, mass - axis.back()) * cluster.weight / weight;
      pointOfNumber[cluster.number] = axis.size() - 1;
    }
  }
}

}  // namespace ZELM::QTX::internal
