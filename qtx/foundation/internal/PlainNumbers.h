#pragma once

#include <boost/io/ios_state.hpp>
#include <locale>
#include <ostream>

namespace ZELM::QTX::internal {

// While it lives, a stream of the host writes numbers without the locale. Afterwards the stream has
// its own locale, flags and precision again.
class PlainNumbers {
 public:
  explicit PlainNumbers(std::ostream& stream)
      : m_flags(stream), m_precision(stream), m_locale(stream, std::locale::classic()) {}

 private:
  boost::io::ios_flags_saver m_flags;
  boost::io::ios_precision_saver m_precision;
  boost::io::ios_locale_saver m_locale;
};

}  // namespace ZELM::QTX::internal
