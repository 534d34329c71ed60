#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

namespace ZELM::QTX::internal {

// The arithmetic of compositions: lists of a key, which is a symbol or an element record, and its
// count.
template <class Key>
using CountedList = std::vector<std::pair<Key, double>>;

// The first entry of that key, or the end of the list.
template <class List, class Key>
auto FindEntry(List& list, const Key& key) {
  return std::ranges::find_if(list, [&](const auto& entry) { return entry.first == key; });
}

template <class Key>
double CountOf(const CountedList<Key>& list, const Key& key) {
  const auto entry = FindEntry(list, key);
  return entry == list.end() ? 0.0 : entry->second;
}

// Adds to the entry of that key; a new key goes to the end.
template <class Key>
void AddCount(CountedList<Key>& list, const Key& key, double count) {
  const auto entry = FindEntry(list, key);
  if (entry == list.end()) {
    list.emplace_back(key, count);
  } else {
    entry->second += count;
  }
}

template <class Key>
void AddCounts(CountedList<Key>& list, const CountedList<Key>& other, double times) {
  for (const auto& [key, count] : other) AddCount(list, key, count * times);
}

// Leaves one entry for each key, in ascending order of the keys.
template <class Key>
void MergeByKey(CountedList<Key>& list) {
  std::ranges::stable_sort(list, {}, &std::pair<Key, double>::first);
  CountedList<Key> merged;
  merged.reserve(list.size());
  for (auto& entry : list) {
    if (!merged.empty() && merged.back().first == entry.first) {
      merged.back().second += entry.second;
    } else {
      merged.push_back(std::move(entry));
    }
  }
  list = std::move(merged);
}

template <class Key>
void MultiplyCounts(CountedList<Key>& list, double factor) {
  for (auto& entry : list) entry.second *= factor;
}

// Halves go up.
template <class Key>
void RoundCounts(CountedList<Key>& list) {
  for (auto& entry : list) entry.second = std::floor(entry.second + 0.5);
}

// The sum of count times a value of the record. Entries without a record are passed over.
template <class Pointer, class Value>
double SumOverAtoms(const CountedList<Pointer>& list, Value value) {
  double sum = 0.0;
  for (const auto& [record, count] : list) {
    if (record) sum += count * std::invoke(value, *record);
  }
  return sum;
}

// Hill's order of symbols: C, H, then all others by their bytes.
constexpr bool HillLess(std::string_view a, std::string_view b) {
  const auto rank = [](std::string_view symbol) {
    return symbol == "C" ? 0 : symbol == "H" ? 1 : 2;
  };
  return std::pair(rank(a), a) < std::pair(rank(b), b);
}

}  // namespace ZELM::QTX::internal
