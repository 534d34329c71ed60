#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

namespace ZELM::QTX {

class CIsotopePatternAttributes;
class CPerioTab;

// A source of theoretical isotope patterns: it tells what a molecule of some mass looks like at
// some charge.
class IIsotopePattern {
 public:
  // Which mass of a pattern is meant.
  enum E_KIND_OF_MASS : int {
    REAL_MONOISOTOPIC_PEAK = 0,  // every atom is the lightest isotope of its element
    MONOISOTOPIC_PEAK = 1,       // every atom is the most abundant isotope
    AVERAGE_MASS = 2,
    LARGEST_PEAK = 3,
  };

  enum E_ERRORCODES : int {
    PATTERN_OK = 0,
    PATTERN_NOT_OFFERED = 2,          // by this kind of source
    PATTERN_NOT_AVAILABLE = 3,        // nothing has been prepared for the request
    PATTERN_DISTRIBUTION_FAILED = 5,  // a formula has no isotope distribution
    PATTERN_BLEND_FAILED = 6,         // the pattern has no intensity
    PATTERN_INVALID_FORMULA = 7,
  };

  virtual ~IIsotopePattern() = default;

  virtual E_ERRORCODES Get_Pattern(const std::vector<double>& masses, E_KIND_OF_MASS kind,
                                   const std::vector<int>& charges,
                                   std::vector<CIsotopePatternAttributes>& patterns) = 0;
  virtual E_ERRORCODES Get_Pattern(double mass, E_KIND_OF_MASS kind, int charge,
                                   CIsotopePatternAttributes& pattern) = 0;

 protected:
  IIsotopePattern() = default;
  IIsotopePattern(const IIsotopePattern&) = default;
  IIsotopePattern& operator=(const IIsotopePattern&) = default;
};

// The base of sources that work with a periodic table, which copies share. It has no patterns of
// its own.
class CIsotopePattern : public IIsotopePattern {
 public:
  void Set_PerioTab(const boost::shared_ptr<CPerioTab>& table) { m_spPerioTab = table; }
  void Get_PerioTab(boost::shared_ptr<CPerioTab>& table) const { table = m_spPerioTab; }

  E_ERRORCODES Get_Pattern(const std::vector<double>&, E_KIND_OF_MASS, const std::vector<int>&,
                           std::vector<CIsotopePatternAttributes>&) override {
    return PATTERN_NOT_OFFERED;
  }
  E_ERRORCODES Get_Pattern(double, E_KIND_OF_MASS, int, CIsotopePatternAttributes&) override {
    return PATTERN_NOT_OFFERED;
  }

 protected:
  boost::shared_ptr<CPerioTab> m_spPerioTab;
};

}  // namespace ZELM::QTX
