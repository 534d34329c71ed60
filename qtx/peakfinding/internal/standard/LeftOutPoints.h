#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// Puts zeros back into the gaps of a profile whose export has left them out, as many as there were
// in all but wide ones. Tells for every point then which of the given ones it is or lies next to;
// nothing for other spectra, which stay as they are: complete profiles and lists of lines.
std::vector<int> FillGapsWithZeros(std::vector<double>& x, std::vector<double>& y);

}  // namespace ZELM::QTX::internal
