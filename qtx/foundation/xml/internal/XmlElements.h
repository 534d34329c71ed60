#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX::internal {

// A double in a stored document. Where the decimals would change it by more than a hundredth, as
// six do with 1e-7, it has all its digits. Values that are not finite are spelled "1.#INF",
// "-1.#INF" and "1.#QNAN"; words such as "nan" or "information" are no numbers and read as 0.
std::string StoredDouble(double value, int decimals);
double ParseStoredDouble(std::string_view text);

// Adds children to the current element of a document. Values are doubles, integers, enumerations,
// booleans ("true", "false") or texts. Integers go through 32 bits with a sign, so that the largest
// unsigned one is written as -1. Doubles have a fixed number of decimals, or more where these would
// wipe them out.
//
//   XmlWriter xml(document);
//   xml.Element("PLANE", [&] {
//     xml.Value("BIAS", bias);
//     xml.List("WEIGHTS", "DATA", weights);
//   });
class XmlWriter {
 public:
  static constexpr int kUsualDecimals = 6;

  explicit XmlWriter(CMarkupSTL& document, int decimals = kUsualDecimals)
      : m_document(document), m_decimals(decimals) {}

  template <class T>
  void Value(const char* tag, const T& value) const {
    m_document.AddChildElem(tag, Text(value).c_str());
  }

  // A child whose own children are added by write().
  template <class Write>
  void Element(const char* tag, Write write) const {
    if (!m_document.AddChildElem(tag)) return;
    m_document.IntoElem();
    write();
    m_document.OutOfElem();
  }

  template <class Values>
  void List(const char* tag, const char* itemTag, const Values& values) const {
    Element(tag, [&] {
      for (const auto& value : values) Value(itemTag, value);
    });
  }
  // One such list for each row.
  template <class Rows>
  void Lists(const char* tag, const char* itemTag, const Rows& rows) const {
    for (const auto& values : rows) List(tag, itemTag, values);
  }

 private:
  template <class T>
  std::string Text(const T& value) const {
    if constexpr (std::is_same_v<T, bool>) {
      return value ? "true" : "false";
    } else if constexpr (std::is_floating_point_v<T>) {
      return StoredDouble(value, m_decimals);
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      return std::to_string(static_cast<std::int32_t>(value));
    } else {
      return value;
    }
  }

  CMarkupSTL& m_document;
  int m_decimals;
};

// Reads what an XmlWriter wrote. Every search goes forward from the child that was found last, and
// tells whether it found its element; if not, the position and the target stay as they are. A
// required element that is missing is noted in the caller's code, which keeps its first failure,
// and reading goes on. A text that is no number reads as 0.
class XmlReader {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  XmlReader(CMarkupSTL& document, ERRORCODES& error) : m_document(document), m_error(error) {}

  template <class T>
  bool Optional(const char* tag, T& value) const {
    if (!m_document.FindChildElem(tag)) return false;
    value = Convert<T>(m_document.GetChildData());
    return true;
  }
  template <class T>
  bool Required(const char* tag, T& value) const {
    return Require(Optional(tag, value));
  }

  // Calls read() with the child as the current element.
  template <class Read>
  bool OptionalElement(const char* tag, Read read) const {
    if (!m_document.FindChildElem(tag)) return false;
    m_document.IntoElem();
    read();
    m_document.OutOfElem();
    return true;
  }
  template <class Read>
  bool RequiredElement(const char* tag, Read read) const {
    return Require(OptionalElement(tag, read));
  }
  template <class Read>
  void ForEach(const char* tag, Read read) const {
    while (OptionalElement(tag, read)) continue;
  }

  // The values of all further children of that name.
  template <class T>
  std::vector<T> Values(const char* tag) const {
    std::vector<T> values;
    for (T value{}; Optional(tag, value);) values.push_back(value);
    return values;
  }

  // The items of all further lists of that name.
  template <class T>
  std::vector<std::vector<T>> Lists(const char* tag, const char* itemTag) const {
    std::vector<std::vector<T>> rows;
    ForEach(tag, [&] { rows.push_back(Values<T>(itemTag)); });
    return rows;
  }

  // Replace the values by the items of a list.
  template <class T>
  bool OptionalList(const char* tag, const char* itemTag, std::vector<T>& values) const {
    return OptionalElement(tag, [&] { values = Values<T>(itemTag); });
  }
  template <class T>
  bool RequiredList(const char* tag, const char* itemTag, std::vector<T>& values) const {
    return Require(OptionalList(tag, itemTag, values));
  }

  // Notes a missing element unless the condition holds, and returns the condition.
  bool Require(bool condition) const {
    if (!condition) Note(CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING);
    return condition;
  }
  // Notes the outcome of another reader.
  void Note(ERRORCODES outcome) const {
    if (IsSound()) m_error = outcome;
  }
  bool IsSound() const { return m_error == CQTXError::QTX_OK; }

 private:
  template <class T>
  static T Convert(const std::string& text) {
    if constexpr (std::is_same_v<T, bool>) {
      return text == "true";
    } else if constexpr (std::is_floating_point_v<T>) {
      return ParseStoredDouble(text);
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      return static_cast<T>(ParseLeadingInt(text));
    } else {
      return text;
    }
  }

  CMarkupSTL& m_document;
  ERRORCODES& m_error;
};

}  // namespace ZELM::QTX::internal
