#pragma once

#include <locale>
#include <string>

namespace ZELM::QTX::internal {

// That of a host which writes 1234.5 as "1.234,5".
inline std::locale GermanLocale() {
  struct Numbers : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
  };
  return std::locale(std::locale::classic(), new Numbers);
}

}  // namespace ZELM::QTX::internal
