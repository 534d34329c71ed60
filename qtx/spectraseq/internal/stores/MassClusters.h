#pragma once

#include <cstddef>
#include <vector>

namespace ZELM::QTX::internal {

// Gathers the lines of a run, spectrum by spectrum, into clusters of nearly the same mass.
class MassClusters {
 public:
  explicit MassClusters(double tolerance) : m_tolerance(tolerance) {}

  // Lets a line of finite mass join a cluster or open one, and returns the number of that cluster.
  // Clusters are numbered as they are opened.
  unsigned int Place(double mass, double intensity, unsigned int spectrum);

  // The points of the axis, which ascend and lie at least the tolerance apart, and for each number
  // of a cluster the index of its point.
  void GetAxis(std::vector<double>& axis, std::vector<unsigned int>& pointOfNumber) const;

 private:
  struct Cluster {
    double centre, lowest, highest;
    double weightedMean, weight;  // by the intensities of the lines
    unsigned int lines;
    unsigned int lastSpectrum;  // that added a line
    unsigned int number;
  };
  using Block = std::vector<Cluster>;

  Cluster* Choose(Cluster* below, Cluster* above, double mass, unsigned int spectrum) const;
  void Join(Cluster& cluster, double mass, double weight, unsigned int spectrum) const;
  void SeekBlock(double mass);
  void SplitBlock();

  double m_tolerance;
  // In the order of the centres, and cut into blocks so that opening a cluster moves only a few.
  std::vector<Block> m_blocks{1};
  std::size_t m_block = 0;  // where the last line went
  unsigned int m_count = 0;
};

}  // namespace ZELM::QTX::internal
