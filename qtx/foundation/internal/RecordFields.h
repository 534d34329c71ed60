#pragma once

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <limits>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

// A record holds many values, each with a flag that says whether it is known. A constexpr tuple or
// array of RecordField lists them, and what happens to all of them alike is a loop over that table:
//
//   ForEachField(kFields, [&](const auto& field) { field.Clear(record); });
//
// A table that has more to say about each value (a tag, a column) derives from RecordField.

namespace ZELM::QTX::internal {

// What a value of a peak measures. Values of one quantity are compared with the same tolerances,
// those of kOther not at all.
enum class PeakQuantity { kMass, kIndex, kIntensity, kWidth, kArea, kQuality, kOther };

// The tolerances with which two peaks are compared, by quantity. A negative one is not applied.
struct PeakTolerances {
  double absMass, absIndex, absIntensity;
  double relMass, relIndex, relIntensity, relWidth, relArea, relQuality;

  // Numbers agree within the absolute and the relative tolerance, vectors when they do so element
  // by element, counts and truth values when they are equal.
  bool Agree(PeakQuantity quantity, double a, double b) const;
  bool Agree(PeakQuantity quantity, const std::vector<double>& a,
             const std::vector<double>& b) const;
  template <std::integral T>
  bool Agree(PeakQuantity quantity, T a, T b) const {
    return quantity == PeakQuantity::kOther || a == b;
  }
  // False when any difference is accepted.
  bool Compares(PeakQuantity quantity) const;
};

// One value of a record, and its flag.
template <class Record, class T = double>
class RecordField {
 public:
  constexpr RecordField(T Record::*value, bool Record::*isSet,
                        PeakQuantity quantity = PeakQuantity::kOther)
      : quantity(quantity), m_value(value), m_isSet(isSet) {}

  const PeakQuantity quantity;

  bool IsSet(const Record& record) const { return record.*m_isSet; }
  const T& Get(const Record& record) const { return record.*m_value; }
  double GetOrNaN(const Record& record) const {
    return IsSet(record) ? Get(record) : std::numeric_limits<double>::quiet_NaN();
  }

  void Set(Record& record, T value) const {
    record.*m_value = std::move(value);
    record.*m_isSet = true;
  }
  // These two leave the flag as it is.
  void Replace(Record& record, T value) const { record.*m_value = std::move(value); }
  T& Value(Record& record) const { return record.*m_value; }
  // Unset keeps the value, Clear makes it zero or empty.
  void Unset(Record& record) const { record.*m_isSet = false; }
  void Clear(Record& record) const {
    Replace(record, T());
    Unset(record);
  }

  // False when a record lacks the value.
  bool IsLess(const Record& a, const Record& b) const {
    return IsSet(a) && IsSet(b) && Get(a) < Get(b);
  }
  bool IsGreater(const Record& a, const Record& b) const { return IsLess(b, a); }

  // Whether both records lack the value, or both have it and agree on it.
  bool Agree(const Record& a, const Record& b, const PeakTolerances& tolerances) const {
    return IsSet(a) == IsSet(b) && (!IsSet(a) || tolerances.Agree(quantity, Get(a), Get(b)));
  }

  // In a list of Record or of a class derived from it. A cell outside the list or without the value
  // reads as NaN, and the first record decides whether the list has the column at all.
  template <class Row>
  double GetCell(const std::vector<Row>& list, std::size_t row) const {
    return row < list.size() ? GetOrNaN(list[row]) : std::numeric_limits<double>::quiet_NaN();
  }
  template <class Row>
  void SetCell(std::vector<Row>& list, std::size_t row, T value) const {
    if (row < list.size()) Set(list[row], std::move(value));
  }
  template <class Row>
  bool HasCells(const std::vector<Row>& list) const {
    return !list.empty() && IsSet(list.front());
  }
  template <class Row>
  void GetCells(const std::vector<Row>& list, std::vector<T>& values) const {
    values.clear();
    if (!HasCells(list)) return;
    values.reserve(list.size());
    for (const Row& record : list) values.push_back(Get(record));
  }
  // As many as both have; the flags stay as they are.
  template <class Row>
  void ReplaceCells(std::vector<Row>& list, const std::vector<T>& values) const {
    const std::size_t count = std::min(list.size(), values.size());
    for (std::size_t i = 0; i < count; ++i) Replace(list[i], values[i]);
  }

 private:
  T Record::*m_value;
  bool Record::*m_isSet;
};

template <class Table, class Action>
constexpr void ForEachField(const Table& fields, Action action) {
  std::apply([&](const auto&... field) { (action(field), ...); }, fields);
}

// Whether the test holds for every field.
template <class Table, class Test>
constexpr bool AllFields(const Table& fields, Test test) {
  return std::apply([&](const auto&... field) { return (test(field) && ...); }, fields);
}

enum class SortDirection { kDescending, kAscending };

inline constexpr std::size_t kAllRows = std::numeric_limits<std::size_t>::max();

// The rows that come first when the keys are sorted, at most `count`. NaN comes last. Rows with
// equal keys go by their second keys, if there are any, and otherwise keep their order.
std::vector<unsigned int> SortedRows(std::span<const double> keys, SortDirection direction,
                                     std::size_t count = kAllRows,
                                     std::span<const double> secondKeys = {});

// Leaves the rows named, in their order. No row may be named twice.
template <class T>
void TakeRows(std::vector<T>& column, const std::vector<unsigned int>& rows) {
  std::vector<T> taken;
  taken.reserve(rows.size());
  for (const unsigned int row : rows) taken.push_back(std::move(column[row]));
  column.swap(taken);
}

// Sorts a list by a field and keeps the first `count` records. Those without the value come last.
template <class Row, class Field>
void SortRecords(std::vector<Row>& list, const Field& key, SortDirection direction,
                 std::size_t count = kAllRows) {
  std::vector<double> keys;
  keys.reserve(list.size());
  for (const Row& record : list) keys.push_back(key.GetOrNaN(record));
  TakeRows(list, SortedRows(keys, direction, count));
}

}  // namespace ZELM::QTX::internal
