#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "qtx/spectraseq/internal/baselines/SpectraSeqProcImp.h"

namespace ZELM::QTX::internal {

// Smoothes a series of spectra in time and keeps every second one, over and over, until a few nodes
// are left. The first and the last of them lie at the first and the last time.
//
// Each level blends twice, with a recursion that follows the side on which the intensity changes
// less and so passes beneath peaks, and then smoothes with the weights 1/4, 1/2, 1/4. It works on
// the spectra as they arrive and holds nine of them.
class SpectrumPyramid {
 public:
  // For `count` spectra of one length, at least 4, and about mostNodes nodes, at least 3.
  SpectrumPyramid(unsigned int count, unsigned int mostNodes);

  // Takes the spectrum's memory and leaves other memory in its place.
  void Add(double time, std::vector<double>& spectrum) { Receive(0, time, spectrum); }
  std::vector<BaseLineNode> TakeNodes() { return std::move(m_nodes); }

 private:
  // The last three of a series, the newest at the end.
  struct LastThree : std::array<std::vector<double>, 3> {
    unsigned int count = 0;

    // The place for one more, with the memory of the oldest.
    std::vector<double>& Next() {
      std::rotate(begin(), begin() + 1, end());
      ++count;
      return back();
    }
  };
  struct Level {
    unsigned int size;
    LastThree inputs{}, once{}, twice{};  // blended
    std::array<double, 4> times{};        // of the last inputs; a result is due at the first
    std::vector<double> output{};
  };

  void Receive(std::size_t depth, double time, std::vector<double>& spectrum);
  void BlendOnce(std::size_t depth, const std::vector<double>& before,
                 const std::vector<double>& centre, const std::vector<double>& after);
  void BlendTwice(std::size_t depth, const std::vector<double>& before,
                  const std::vector<double>& centre, const std::vector<double>& after);
  void Emit(std::size_t depth, const std::vector<double>& before, const std::vector<double>& centre,
            const std::vector<double>& after);
  void Finish(std::size_t depth);

  std::vector<Level> m_levels;
  std::vector<BaseLineNode> m_nodes;
};

}  // namespace ZELM::QTX::internal
