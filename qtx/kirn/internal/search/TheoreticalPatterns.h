#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "qtx/chemistry/BuildingBlock.h"
#include "qtx/filters/internal/PolynomialIsotopeModel.h"
#include "qtx/kirn/internal/KirnSettings.h"

namespace ZELM::QTX::internal {

// The isotope patterns of compounds that are made of one building block. Light peptides have theirs
// from polynomials in the mass; everything else from a formula, whose pattern is remembered.
class TheoreticalPatterns {
 public:
  int SetBuildingBlock(const boost::shared_ptr<CPerioTab>& table, const std::string& blockFormula,
                       const std::string& additionalFormula, double isoDistLevel);

  // Gives every pattern of the data the peaks that its charge implies, the first at this m/z. In
  // fragment spectra they are as far apart as the peaks around the candidate. KIRN_KIRNPEAK_NUMMASS
  // when a pattern has no peak.
  int CalcIsotopicPattern(CKirnInputData& data, const KirnSettings& settings, double mz);

 private:
  void FromPolynomials(double mz, tagKirnPattern& pattern);
  void FromFormula(double mz, tagKirnPattern& pattern);
  tagKirnPattern PatternOf(const std::string& formula, int charge) const;

  boost::shared_ptr<CPerioTab> m_table;
  std::optional<CBuildingBlock> m_BldBlock;
  bool m_bUsePeptideBldBlock = false;
  double m_dIsoDistLevel = 0.0;
  CPolynomialIsotopeModel m_PolynomialModel;
  std::map<std::pair<std::string, int>, tagKirnPattern> m_known;  // by formula and charge
};

}  // namespace ZELM::QTX::internal
