/*
 * Turns values into words and back without the number formatting of the stream. Writers make the
 * text of a number first and put it out as a string. Readers take one word, parse it and either
 * store the result or set failbit, so a run of reads needs one check at its end. The vector
 * operators build on these and turn a failure behind the tag into an exception.
 */
#include "qtx/foundation/internal/TaggedText.h"

#include <optional>

#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kDigits = 18;
constexpr std::string_view kVectorTag = "V1.0VectorDouble";

template <class T>
void Assign(std::istream& in, T& value, const std::optional<T>& parsed) {
  if (parsed) {
    value = *parsed;
  } else {
    in.setstate(std::ios::failbit);
  }
}

}  // namespace

std::string internal::ReadWord(std::istream& in) {
  std::string word;
  in >> word;
  return word;
}

void internal::WriteValue(std::ostream& out, std::string_view word) { out << word << ' '; }
void internal::WriteValue(std::ostream& out, double value) {
  out.precision(kDigits);
  out << FormatDouble(value, kDigits) << ' ';
}
void internal::WriteValue(std::ostream& out, int value) { out << std::to_string(value) << ' '; }
void internal::WriteValue(std::ostream& out, unsigned int value) {
  out << std::to_string(value) << ' ';
}
void internal::WriteValue(std::ostream& out, bool value) { out << (value ? "1 " : "0 "); }

void internal::ReadValue(std::istream& in, double& value) {
  Assign(in, value, ParseDouble(ReadWord(in)));
}
void internal::ReadValue(std::istream& in, int& value) {
  Assign(in, value, ParseInt(ReadWord(in)));
}
void internal::ReadValue(std::istream& in, unsigned int& value) {
  // The -1 stays when no int can be read, so a bad word and a negative number both end in nullopt.
  int number = -1;
  ReadValue(in, number);
  Assign(in, value, number < 0 ? std::nullopt : std::optional<unsigned int>(number));
}
void internal::ReadValue(std::istream& in, bool& value) {
  const std::string word = ReadWord(in);
  Assign(in, value, word == "1" || word == "0" ? std::optional(word == "1") : std::nullopt);
}

std::ostream& operator<<(std::ostream& out, const std::vector<double>& values) {
  WriteText(out, kVectorTag, static_cast<unsigned int>(values.size()));
  // Needed for an empty vector, where no element sets the precision.
  out.precision(kDigits);
  for (const double value : values) WriteValue(out, value);
  return out;
}

std::istream& operator>>(std::istream& in, std::vector<double>& values) {
  // Another word is used up without failing the stream.
  if (ReadWord(in) != kVectorTag) return in;
  unsigned int count = 0;
  ReadValue(in, count);
  // The count may be damaged: the vector grows with what the text really holds.
  values.clear();
  double value = 0.0;
  while (values.size() < count && !in.fail()) {
    ReadValue(in, value);
    if (!in.fail()) values.push_back(value);
  }
  // A bad count also ends here, with the vector emptied; elements read before the failure stay in
  // it.
  if (in.fail()) throw CQTXSerializeException(CQTXBaseException::VECTOR_INCOMPLETE);
  return in;
}

}  // namespace ZELM::QTX
