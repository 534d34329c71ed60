#pragma once

#include <atomic>
#include <boost/shared_ptr.hpp>
#include <memory>
#include <mutex>

namespace ZELM::QTX {
class CPerioTab;
}

namespace ZELM::QTX::internal {

// The periodic table of a finder's parameter. It starts as a built-in table, which is made when it
// is first asked for. A copy starts with a built-in table of its own; an assignment shares the
// table.
class OwnPerioTab {
 public:
  OwnPerioTab() = default;
  OwnPerioTab(const OwnPerioTab&) {}
  OwnPerioTab& operator=(const OwnPerioTab&) = default;

  void Set(boost::shared_ptr<CPerioTab> table);  // null leaves none
  bool Get(boost::shared_ptr<CPerioTab>& table) const;
  // Null also for a built-in table that nobody has asked for.
  boost::shared_ptr<CPerioTab> IfMade() const {
    return !m_slot->isBuiltIn || m_slot->isMade ? m_slot->table : nullptr;
  }
  bool IsEmpty() const { return !m_slot->isBuiltIn && !m_slot->table; }

 private:
  struct Slot {
    bool isBuiltIn = true;
    std::once_flag making;
    std::atomic<bool> isMade = false;
    boost::shared_ptr<CPerioTab> table;
  };
  std::shared_ptr<Slot> m_slot = std::make_shared<Slot>();
};

}  // namespace ZELM::QTX::internal
