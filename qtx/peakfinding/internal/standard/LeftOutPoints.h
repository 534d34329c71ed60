#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// Puts zeros back into the gaps of a profile whose export has left them out, as many as there were
// in all but wide ones; lists of lines keep their gaps. Where the segments of a Fourier-transform
// spectrum meet, a mass may come twice or step back by less than a point: such a point and the one
// before become one, as high as the higher. Tells for every point then which of the given ones it
// is or lies next to; nothing for complete spectra, which stay as they are.
std::vector<int> FillGapsWithZeros(std::vector<double>& x, std::vector<double>& y);

}  // namespace ZELM::QTX::internal
