#pragma once

#include <istream>
#include <ostream>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace ZELM::QTX {

// Objects are stored as text in words with a blank after each: a tag, which names the class and the
// version of its text, then the values.
//
//   WriteText(out, "V3.0CLinearCalibrationConstants", massAtZero, massPerRaw, mode);
//   ...
//   if (ReadWord(in) != "V3.0CLinearCalibrationConstants") throw ...
//   ReadText(in, massAtZero, massPerRaw, mode);
//   if (in.fail()) throw ...
//
// Numbers have the same text whatever the locale and the format of the stream; doubles have 18
// digits. The precision of a stream that was written to stays at 18.

// A vector is a tag, the number of its elements, and the elements. What does not start with the tag
// leaves the vector as it is; an incomplete one throws a CQTXSerializeException VECTOR_INCOMPLETE.
std::ostream& operator<<(std::ostream& out, const std::vector<double>& values);
std::istream& operator>>(std::istream& in, std::vector<double>& values);

namespace internal {

// The next word; empty at the end of the text, which fails the stream.
std::string ReadWord(std::istream& in);

void WriteValue(std::ostream& out, std::string_view word);
void WriteValue(std::ostream& out, double value);
void WriteValue(std::ostream& out, int value);
void WriteValue(std::ostream& out, unsigned int value);
void WriteValue(std::ostream& out, bool value);  // 1 or 0

// A word that is no such value fails the stream. After a failure, values stay as they are.
void ReadValue(std::istream& in, double& value);
void ReadValue(std::istream& in, int& value);
void ReadValue(std::istream& in, unsigned int& value);
void ReadValue(std::istream& in, bool& value);

// Objects of other classes go by their stream operators.
template <class... T>
void WriteText(std::ostream& out, const T&... values) {
  const auto write = [&out](const auto& value) {
    using Value = std::remove_cvref_t<decltype(value)>;
    if constexpr (std::is_arithmetic_v<Value>) {
      WriteValue(out, value);
    } else if constexpr (std::is_convertible_v<Value, std::string_view>) {
      WriteValue(out, std::string_view(value));
    } else {
      out << value << ' ';
    }
  };
  (write(values), ...);
}

template <class... T>
void ReadText(std::istream& in, T&... values) {
  const auto read = [&in](auto& value) {
    if constexpr (std::is_arithmetic_v<std::remove_reference_t<decltype(value)>>) {
      ReadValue(in, value);
    } else {
      in >> value;
    }
  };
  (read(values), ...);
}

// Reads values of these types and drops them.
template <class... T>
void SkipText(std::istream& in) {
  const auto skip = [&in](auto value) { ReadText(in, value); };
  (skip(T()), ...);
}

}  // namespace internal

}  // namespace ZELM::QTX
