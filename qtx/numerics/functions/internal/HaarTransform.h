#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// The number of intervals of the Haar grid over some nodes: the next power of two. Nodes behind the
// last one are reflected at it.
std::size_t HaarIntervals(std::size_t nodes);

// The orthonormal Haar transform over a row of 2^L bars, each the same number of grid intervals
// wide. The wavelets stand in the order of their levels: the one over all bars, the two over its
// halves and so on down to those over two bars, 2^L - 1 in all.
//
// A long grid can be transformed in blocks that stay in the cache: one transform serves each block
// in turn, and a second one has the blocks as its bars.
class HaarTransform {
 public:
  explicit HaarTransform(std::size_t bars, std::size_t intervalsPerBar = 1);

  // A value for each bar: its sum before Decompose(), its level after Compose().
  std::span<double> Bars() { return std::span(m_tree).last(m_tree.size() / 2); }
  std::span<const double> Bars() const { return std::span(m_tree).last(m_tree.size() / 2); }

  // Writes the wavelets and gives the sum of all bars.
  double Decompose(std::span<double> wavelets);
  // The same for bars of one interval, from the values at their 2^L + 1 nodes. The straight line
  // inside each interval adds a last level of 2^L wavelets.
  double DecomposeNodes(std::span<const double> nodes, std::span<double> wavelets);

  // Adds the wavelets over two bars or more to the level of the whole row.
  void Compose(double level, std::span<const double> wavelets);

 private:
  // The height of a wavelet when so many of them fill the row.
  double Height(std::size_t count) const;

  std::size_t m_intervals;
  std::vector<double> m_tree;  // the whole row at 1, the halves of k at 2 k and 2 k + 1
};

}  // namespace ZELM::QTX::internal
