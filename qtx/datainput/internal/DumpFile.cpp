/*
 * Opens dump files whose doubles are formatted by std::to_chars through a facet of the stream's
 * locale, so that callers can go on using << and precision().
 */
#include "qtx/datainput/internal/DumpFile.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <locale>

#include "qtx/foundation/internal/Files.h"

namespace ZELM::QTX::internal {
namespace {

// Several times as fast as the stream's own way.
class DumpNumbers : public std::num_put<char> {
  using num_put::do_put;
  iter_type do_put(iter_type out, std::ios_base& stream, char fill, double value) const override {
    if (std::isnan(value)) value = std::abs(value);
    const auto format =
        stream.flags() & std::ios::fixed ? std::chars_format::fixed : std::chars_format::general;
    char text[64];
    // Fixed notation of a huge value such as 1e200 overflows the buffer; nothing has reached `out`
    // by then, and the standard facet writes it instead.
    const auto [end, status] =
        std::to_chars(text, std::end(text), value, format, stream.precision());
    return status == std::errc() ? std::copy(text, end, out)
                                 : num_put::do_put(out, stream, fill, value);
  }
};

}  // namespace

std::ofstream OpenDump(const char* fileName, std::ios::openmode mode) {
  std::ofstream file = OpenForWriting(fileName, mode);
  // The locale owns the facet and deletes it.
  file.imbue(std::locale(std::locale::classic(), new DumpNumbers));
  file.precision(kAllDigits);
  return file;
}

}  // namespace ZELM::QTX::internal
