#pragma once

#include <vector>

namespace ZELM::QTX {

class CPeakFinderResult;

// Writes for each peak a line between its borders in the spectrum x, y, if they lie inside it, and
// a stick from its baseline to its top. A file is replaced, and the answer is QTX_OK or
// TESTIO_FILEOPEN.
int dump_peakFinderResult(const char* fileName, const CPeakFinderResult& peaks,
                          const std::vector<double>& x, const std::vector<double>& y);

}  // namespace ZELM::QTX
