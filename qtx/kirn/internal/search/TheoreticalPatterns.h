#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "qtx/chemistry/BuildingBlock.h"
#include "qtx/filters/internal/PolynomialIsotopeModel.h"
#include "qtx/kirn/internal/KirnInputData.h"

namespace ZELM::QTX::internal {

// The isotope patterns of compounds that are made of one building block. Light peptides have theirs
// from polynomials in the mass; everything else from a formula, whose pattern is remembered.
class TheoreticalPatterns {
 public:
  int SetBuildingBlock(const boost::shared_ptr<CPerioTab>& table, const std::string& blockFormula,
                       const std::string& additionalFormula, double isoDistLevel);

  // The pattern of a charge with its first peak at this m/z; without masses when there is none.
  // Where the spectrum has an isotope distance of its own, the peaks are that far apart. A narrow
  // peak width asks for more exact distances.
  tagKirnPattern CalcIsotopicPattern(int charge, double mz, std::optional<double> isotopeDistance,
                                     double peakWidth = 1.0);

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
