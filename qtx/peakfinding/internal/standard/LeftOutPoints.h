#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// Exports of profile spectra often leave out points that are zero, so that hardly more than the
// peaks is left. Puts zeros back into the gaps, as many as there were in all but wide ones. Tells
// for every point then which of the given ones it is or lies next to; nothing for other spectra,
// which stay as they are.
std::vector<int> FillGapsWithZeros(std::vector<double>& x, std::vector<double>& y);

}  // namespace ZELM::QTX::internal
