#pragma once

#include <locale>
#include <sstream>
#include <string>

namespace ZELM::QTX::internal {

// A diagnostic text that grows line by line. Its numbers do not depend on the locale.
class LogText {
 public:
  explicit LogText(int significantDigits) {
    m_text.imbue(std::locale::classic());
    SetPrecision(significantDigits);
  }

  void SetPrecision(int significantDigits) { m_text.precision(significantDigits); }

  // The values follow each other without blanks.
  template <class... Values>
  void Write(const Values&... values) {
    ((m_text << values), ...);
  }
  template <class... Values>
  void Line(const Values&... values) {
    Write(values..., '\n');
  }

  std::string Text() const { return m_text.str(); }
  void Clear() { m_text.str({}); }

 private:
  std::ostringstream m_text;
};

}  // namespace ZELM::QTX::internal
