/*
 * Hands out a periodic table, either one that was set or a built-in one made on first request.
 */
#include "qtx/kirn/internal/OwnPerioTab.h"

#include <boost/make_shared.hpp>
#include <utility>

#include "qtx/chemistry/PerioTab.h"

namespace ZELM::QTX::internal {

void OwnPerioTab::Set(boost::shared_ptr<CPerioTab> table) {
  // A fresh slot leaves objects that share the old one through assignment with their table.
  m_slot = std::make_shared<Slot>();
  m_slot->isBuiltIn = false;
  m_slot->table = std::move(table);
}

bool OwnPerioTab::Get(boost::shared_ptr<CPerioTab>& table) const {
  if (IsEmpty()) return false;
  if (m_slot->isBuiltIn) {
    std::call_once(m_slot->making, [this] {
      m_slot->table = boost::make_shared<CPerioTab>();
      m_slot->table->InitPerioTab();
      // Set last, so that IfMade on another thread sees only a finished table.
      m_slot->isMade = true;
    });
  }
  table = m_slot->table;
  return true;
}

}  // namespace ZELM::QTX::internal
