#pragma once

#include <fstream>
#include <locale>
#include <type_traits>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX::internal {

// Replaces the named file by what write(std::ostream&) puts into it. Doubles have 16 significant
// digits, in every locale. Gives TESTIO_FILEOPEN when there is no such place to write to, else 1.
template <class Write>
int WriteDump(const char* fileName, Write write) {
  std::ofstream file;
  file.imbue(std::locale::classic());
  file.precision(16);
  if (fileName != nullptr) file.open(fileName);
  if (!file.is_open()) return CQTXError::TESTIO_FILEOPEN;
  write(file);
  return CQTXError::QTX_OK;
}

// One line with the fields separated by a blank.
template <class First, class... Rest>
void WriteLine(std::ostream& file, const First& first, const Rest&... rest) {
  const auto write = [&](const auto& field) {
    if constexpr (std::is_same_v<std::decay_t<decltype(field)>, double>) {
      file << FormatDouble(field, 16);  // several times as fast as the stream
    } else {
      file << field;
    }
  };
  write(first);
  ((file << ' ', write(rest)), ...);
  file << '\n';
}

}  // namespace ZELM::QTX::internal
