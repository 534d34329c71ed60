/*
 * Cuts numbers, words and fields off the front of a borrowed text. What a method hands out is also
 * removed from m_rest, so the order of calls has to follow the order of the text. Words and fields
 * are views into that text.
 */
#include "qtx/datainput/internal/TextReader.h"

#include <algorithm>
#include <charconv>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX::internal {
namespace {

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

}  // namespace

void TextReader::SkipBlanks() {
  m_rest = {std::ranges::find_if_not(m_rest, IsBlank), m_rest.end()};
}

std::optional<double> TextReader::Number() {
  SkipBlanks();
  const bool hasPlus = m_rest.starts_with('+');
  const std::size_t lead = hasPlus || m_rest.starts_with('-') ? 1 : 0;
  // Refuses "-inf" and "nan" before from_chars, which would read them as numbers. Blanks are gone
  // by then but the word is still there, so Word() can fetch it.
  if (lead == m_rest.size() ||
      !((m_rest[lead] >= '0' && m_rest[lead] <= '9') || m_rest[lead] == '.'))
    return std::nullopt;

  double value = 0.0;
  const char* end = m_rest.data() + m_rest.size();
  // from_chars takes a minus but no plus, so the plus is stepped over.
  const auto [next, status] = std::from_chars(m_rest.data() + hasPlus, end, value);
  if (status == std::errc::invalid_argument) return std::nullopt;
  if (next != end && *next == '#') return ParseLeadingDouble(Word());  // "1.#INF" is not 1
  if (status != std::errc()) value = ParseLeadingDouble({m_rest.data(), next});
  m_rest = {next, end};
  return value;
}

std::string_view TextReader::Word() {
  SkipBlanks();
  const std::string_view word(m_rest.begin(), std::ranges::find_if(m_rest, IsBlank));
  m_rest.remove_prefix(word.size());
  return word;
}

std::optional<std::string_view> TextReader::Field(std::string_view ends) {
  if (std::ranges::all_of(m_rest, IsBlank)) return std::nullopt;
  const std::string_view field = m_rest.substr(0, m_rest.find_first_of(ends));
  // Passes the delimiter too, if there is one: "a;b" cut at ";" gives "a" and leaves "b", whose
  // own cut leaves nothing.
  m_rest.remove_prefix(std::min(field.size() + 1, m_rest.size()));
  return field;
}

std::optional<std::string_view> ValueOfKey(std::string_view line, std::string_view key) {
  const std::size_t sign = line.find('=');
  if (sign == line.npos || line.find(key) == line.npos) return std::nullopt;
  return line.substr(sign + 1);
}

}  // namespace ZELM::QTX::internal
