/*
 * Computes representative isotope patterns and puts them into a container that generators can
 * share. A set-up chooses the container, takes or creates its list, and returns early when the
 * container's last fill was for the same strings. Otherwise it computes a new source, appends it
 * and then records the strings. One mutex covers this whole sequence.
 */
#include "qtx/isotopepatterns/IsotopePatternsContainer.h"

#include <boost/make_shared.hpp>
#include <mutex>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/isotopepatterns/RepresentativeIsotopePattern.h"

namespace ZELM::QTX {
namespace {

using Generator = CBuildingBlockIsotopePatternGenerator<double, double>;

// One mutex for all generators, because different generators may be given the same container.
// Being initialized at compile time, it can be locked even while other static objects are
// constructed.
constinit std::mutex setupMutex;

// Null when it cannot be computed.
boost::shared_ptr<IIsotopePattern> MakePatterns(boost::shared_ptr<CPerioTab> table,
                                                const std::vector<std::string>& strings) {
  constexpr double kHighestMass = 100000.0, kFirstStep = 100.0, kStepGrowth = 0.0025;
  if (!table) {
    table = boost::make_shared<CPerioTab>();
    table->InitPerioTab();
  }
  const auto source = boost::make_shared<CRepresentativeIsotopePattern>();
  source->Set_PerioTab(table);
  // The list must not be empty here; the caller puts in the defaults first. With three or more
  // strings the default block is used, without an extra formula.
  const std::string block = strings.size() <= 2 ? strings[0] : Generator::kDefaultBuildingBlock;
  const std::string extra = strings.size() == 2 ? strings[1] : "";
  constexpr auto kOK = IIsotopePattern::PATTERN_OK;
  // Each step builds on the one before, and the first that fails ends the chain.
  const bool isReady = source->Add_FormulasAccordingToBuildingBlock(
                           extra, block, 0.0, kHighestMass, kFirstStep, kStepGrowth) == kOK &&
                       source->Calculate_Distributions() == kOK &&
                       source->Calculate_LookupTables(1.0) == kOK;
  return isReady ? source : nullptr;
}

}  // namespace

CIsotopePatternsContainerSingleton& CIsotopePatternsContainerSingleton::Get_Handle() {
  static CIsotopePatternsContainerSingleton handle;
  return handle;
}

boost::shared_ptr<IIsotopePatternsContainer>*
CIsotopePatternsContainerSingleton::Get_IsotopePatternsContainer() {
  static boost::shared_ptr<IIsotopePatternsContainer> container;
  return &container;
}

CIsotopePatternsContainer& Generator::ChooseContainer(
    boost::shared_ptr<IIsotopePatternsContainer>* container, bool containerSet) {
  if (containerSet && container != nullptr) {
    // The cast gives null for an empty pointer as well as for a foreign class, so both go on to
    // the generator's own container.
    if (auto* known = dynamic_cast<CIsotopePatternsContainer*>(container->get())) return *known;
  }
  if (!m_spOwnContainer) m_spOwnContainer = boost::make_shared<CIsotopePatternsContainer>();
  if (container != nullptr && !*container) *container = m_spOwnContainer;
  return *m_spOwnContainer;
}

bool Generator::Setup_IsotopePatterns_Basic(
    boost::shared_ptr<IIsotopePatternsContainer>* container, bool containerSet,
    boost::shared_ptr<IIsotopePatternsContainer::Patterns>& patterns,
    boost::shared_ptr<CPerioTab> perioTab, std::vector<std::string>& buildingBlockStrings) {
  const std::lock_guard lock(setupMutex);
  CIsotopePatternsContainer& store = ChooseContainer(container, containerSet);
  if (!store.Get_IsotopePatterns(patterns) || !patterns) {
    patterns = boost::make_shared<IIsotopePatternsContainer::Patterns>();
    store.Set_IsotopePatterns(patterns);
  }
  if (buildingBlockStrings.empty()) buildingBlockStrings = {kDefaultBuildingBlock, ""};
  // The strings alone are not enough: a list set from outside may still be empty.
  if (!patterns->empty() && store.Has_BuildingBlockStrings(buildingBlockStrings)) return true;

  const boost::shared_ptr<IIsotopePattern> source = MakePatterns(perioTab, buildingBlockStrings);
  // The strings are not recorded after a failure, so the next call tries again instead of finding
  // a match.
  if (!source) return false;
  patterns->push_back(source);
  store.Set_BuildingBlockStrings(buildingBlockStrings);
  return true;
}

}  // namespace ZELM::QTX
