#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// Reference masses were paired with the nearest peaks within a window. Tells which pairs have mass
// errors that agree: one flag for each, and all are set when there is no telling. Errors, window
// and accuracy are in ppm; scatter below the accuracy is as good as none.
std::vector<bool> FindAgreeingPairs(const std::vector<double>& raw,
                                    const std::vector<double>& errors, double window,
                                    double accuracy);

inline void KeepFlagged(const std::vector<bool>& flags, std::vector<double>& values) {
  std::size_t kept = 0;
  for (std::size_t i = 0; i < flags.size(); ++i) {
    if (flags[i]) values[kept++] = values[i];
  }
  values.resize(kept);
}

}  // namespace ZELM::QTX::internal
