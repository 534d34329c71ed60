#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// Reference masses were paired with measured ones that may be others. Tells which pairs have errors
// that agree: one flag for each, and all are set when there is no telling. The accuracy, in ppm, is
// what right pairs scatter by. Without raw values, their errors are taken to be all the same.
std::vector<bool> FindAgreeingPairs(const std::vector<double>& raw,
                                    const std::vector<double>& measured,
                                    const std::vector<double>& references, double accuracy);

inline void KeepFlagged(const std::vector<bool>& flags, std::vector<double>& values) {
  std::size_t kept = 0;
  for (std::size_t i = 0; i < flags.size(); ++i) {
    if (flags[i]) values[kept++] = values[i];
  }
  values.resize(kept);
}

}  // namespace ZELM::QTX::internal
