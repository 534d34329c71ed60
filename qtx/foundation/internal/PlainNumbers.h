#pragma once

#include <boost/io/ios_state.hpp>
#include <locale>
#include <ostream>

namespace ZELM::QTX::internal {

// While it lives, a stream of the host writes numbers without its locale. Flags and precision are
// the writer's affair: hosts rely on what a text leaves on their stream.
class PlainNumbers {
 public:
  explicit PlainNumbers(std::ostream& stream) : m_locale(stream, std::locale::classic()) {}

 private:
  boost::io::ios_locale_saver m_locale;
};

}  // namespace ZELM::QTX::internal
