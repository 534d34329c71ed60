#pragma once

#include <memory>
#include <ostream>
#include <span>
#include <string>

#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX::internal {

// The numbers, each with a blank behind it.
inline std::string TextOf(std::span<const unsigned int> numbers) {
  std::string text;
  for (const unsigned int number : numbers) text += std::to_string(number) + " ";
  return text;
}

// Text for a stream of the host, which may be missing: it then goes nowhere. The stream has its own
// locale again when the last copy of the report is gone.
class Report {
 public:
  explicit Report(std::ostream* stream)
      : m_stream(stream), m_plain(stream ? std::make_shared<PlainNumbers>(*stream) : nullptr) {}

  // Whether anybody reads it.
  explicit operator bool() const { return m_stream != nullptr; }
  std::ostream* Stream() const { return m_stream; }

  template <class T>
  const Report& operator<<(const T& value) const {
    if (m_stream != nullptr) *m_stream << value;
    return *this;
  }
  const Report& operator<<(std::ostream& (*manipulator)(std::ostream&)) const {
    if (m_stream != nullptr) *m_stream << manipulator;
    return *this;
  }

 private:
  std::ostream* m_stream;
  std::shared_ptr<PlainNumbers> m_plain;
};

}  // namespace ZELM::QTX::internal
