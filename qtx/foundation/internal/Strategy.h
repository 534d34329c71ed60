#pragma once

#include <memory>
#include <span>

namespace ZELM::QTX::internal {

// A facade picks its strategy by a number. One table per facade holds a row for each number that it
// knows:
//
//   constexpr StrategyRow<CRandomImp> kStrategies[] = {
//       MakeRow<CRandomImp, CLinearCongruentialImp>(CRandom::LINEAR_CONGRUENTIAL),
//       ...
//   };
template <class Strategy>
struct StrategyRow {
  int id;
  std::unique_ptr<Strategy> (*make)();
};

template <class Strategy, class Concrete>
constexpr StrategyRow<Strategy> MakeRow(int id) {
  return {id, []() -> std::unique_ptr<Strategy> { return std::make_unique<Concrete>(); }};
}

// A new strategy for the number, or null when the table has no row for it.
template <class Strategy>
std::unique_ptr<Strategy> MakeStrategy(std::span<const StrategyRow<Strategy>> table, int id) {
  for (const auto& row : table) {
    if (row.id == id) return row.make();
  }
  return nullptr;
}

}  // namespace ZELM::QTX::internal
