#pragma once

#include <optional>
#include <string_view>

namespace ZELM::QTX::internal {

// Walks a foreign text, which must outlive it.
class TextReader {
 public:
  explicit TextReader(std::string_view text) : m_rest(text) {}

  bool AtEnd() const { return m_rest.empty(); }
  void SkipBlanks();

  // The number that comes next, behind white space. It is made of digits: "nan" and "inf" are
  // words.
  std::optional<double> Number();
  // What comes next behind white space, up to white space.
  std::string_view Word();
  // The text up to one of the given characters, which is passed, or else to the end. Nothing when
  // only white space is left.
  std::optional<std::string_view> Field(std::string_view ends);

 private:
  std::string_view m_rest;
};

// The number that a text starts with, or 0.
inline double NumberIn(std::string_view text) { return TextReader(text).Number().value_or(0.0); }

// What follows the first "=" of a line, if the line has the key anywhere.
std::optional<std::string_view> ValueOfKey(std::string_view line, std::string_view key);

}  // namespace ZELM::QTX::internal
