#pragma once

#include <boost/shared_ptr.hpp>
#include <string>
#include <vector>

#include "qtx/isotopepatterns/IsotopePattern.h"

namespace ZELM::QTX {

// Sources of isotope patterns that several deisotoping runs share, since they take long to make.
class IIsotopePatternsContainer {
 public:
  using Patterns = std::vector<boost::shared_ptr<IIsotopePattern>>;

  virtual ~IIsotopePatternsContainer() = default;

  // Both share the list. The getter writes only a list that was set, and tells whether one was.
  virtual void Set_IsotopePatterns(const boost::shared_ptr<Patterns>& patterns) = 0;
  virtual bool Get_IsotopePatterns(boost::shared_ptr<Patterns>& patterns) = 0;

 protected:
  IIsotopePatternsContainer() = default;
  IIsotopePatternsContainer(const IIsotopePatternsContainer&) = default;
  IIsotopePatternsContainer& operator=(const IIsotopePatternsContainer&) = default;
};

// A container that remembers for which building blocks it was filled last. Copies share the list.
class CIsotopePatternsContainer : public IIsotopePatternsContainer {
 public:
  void Set_IsotopePatterns(const boost::shared_ptr<Patterns>& patterns) override {
    m_patterns = patterns;
    m_hasPatterns = true;
  }
  bool Get_IsotopePatterns(boost::shared_ptr<Patterns>& patterns) override {
    if (m_hasPatterns) patterns = m_patterns;
    return m_hasPatterns;
  }

  virtual bool Has_BuildingBlockStrings(const std::vector<std::string>& strings) const {
    return strings == m_key;
  }
  virtual void Set_BuildingBlockStrings(const std::vector<std::string>& strings) {
    m_key = strings;
  }

 private:
  boost::shared_ptr<Patterns> m_patterns;
  bool m_hasPatterns = false;
  std::vector<std::string> m_key;
};

// The container of the whole process, for CKirn2Parameter::Set_IsotopePatternsContainer.
class CIsotopePatternsContainerSingleton {
 public:
  static CIsotopePatternsContainerSingleton& Get_Handle();
  // Empty until the first set-up that is given it; valid until the library is unloaded.
  static boost::shared_ptr<IIsotopePatternsContainer>* Get_IsotopePatternsContainer();

  CIsotopePatternsContainerSingleton(const CIsotopePatternsContainerSingleton&) = delete;
  CIsotopePatternsContainerSingleton& operator=(const CIsotopePatternsContainerSingleton&) = delete;

 private:
  CIsotopePatternsContainerSingleton() = default;
};

template <class TMass, class TIntensity>
class CBuildingBlockIsotopePatternGenerator;

// Fills a container with the representative patterns of a building block, up to mass 100,000.
template <>
class CBuildingBlockIsotopePatternGenerator<double, double> {
 public:
  static constexpr const char* kDefaultBuildingBlock =
      "C 4.96188 N 1.35703 O 1.58853 S 0.0394741 H 8.1741";

  // Copies share the generator's own container.
  CBuildingBlockIsotopePatternGenerator() = default;
  CBuildingBlockIsotopePatternGenerator(const CBuildingBlockIsotopePatternGenerator&) = default;
  CBuildingBlockIsotopePatternGenerator& operator=(const CBuildingBlockIsotopePatternGenerator&) =
      default;
  virtual ~CBuildingBlockIsotopePatternGenerator() = default;

  // Gives the list of the caller's container, if that is set and a CIsotopePatternsContainer, and
  // otherwise that of the generator's own; an empty pointer of the caller receives this one. Unless
  // the container was last filled for the same strings, their patterns are computed and appended.
  // The strings are the building block and optionally a formula that every molecule has besides. An
  // empty list receives the defaults. Without a periodic table the built-in one serves. False when
  // the patterns cannot be computed.
  //
  // Set-ups may run at the same time. One for other strings than before changes the list, and so
  // must not run while another thread reads that.
  bool Setup_IsotopePatterns_Basic(boost::shared_ptr<IIsotopePatternsContainer>* container,
                                   bool containerSet,
                                   boost::shared_ptr<IIsotopePatternsContainer::Patterns>& patterns,
                                   boost::shared_ptr<CPerioTab> perioTab,
                                   std::vector<std::string>& buildingBlockStrings);

 private:
  CIsotopePatternsContainer& ChooseContainer(
      boost::shared_ptr<IIsotopePatternsContainer>* container, bool containerSet);

  boost::shared_ptr<CIsotopePatternsContainer> m_spOwnContainer;
};

}  // namespace ZELM::QTX
