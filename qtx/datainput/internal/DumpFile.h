#pragma once

#include <fstream>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {

inline constexpr int kAllDigits = 16, kFewDigits = 6;

// A file for text with numbers: without the locale, with 16 significant digits until its precision
// is changed, and with "nan" for every NaN.
std::ofstream OpenDump(const char* fileName, std::ios::openmode mode = std::ios::trunc);

// Gives TESTIO_FILEOPEN unless all that was written has arrived, else QTX_OK.
template <class... Files>
int CloseDumps(Files&... files) {
  (files.close(), ...);
  return (files.fail() || ...) ? CQTXError::TESTIO_FILEOPEN : CQTXError::QTX_OK;
}

// Replaces the named file by what write(std::ostream&) puts into it. Gives TESTIO_FILEOPEN when
// there is no such place to write to or no room there, else QTX_OK.
template <class Write>
int WriteDump(const char* fileName, Write write) {
  std::ofstream file = OpenDump(fileName);
  if (!file.is_open()) return CQTXError::TESTIO_FILEOPEN;
  write(file);
  return CloseDumps(file);
}

// One line with the fields separated by a blank.
template <class First, class... Rest>
void WriteLine(std::ostream& file, const First& first, const Rest&... rest) {
  file << first;
  ((file.put(' ') << rest), ...);
  file.put('\n');
}

}  // namespace ZELM::QTX::internal
