#pragma once

#include <array>
#include <string>
#include <vector>

#include "qtx/chemistry/Composition.h"
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"

namespace ZELM::QTX {

// The isotope pattern of a molecule of which only the mass is known. A ladder of model formulas,
// multiples of an average building block, is computed once; a request blends the two models around
// its mass.
//
//   #include <boost/make_shared.hpp>
//
//   #include "qtx/chemistry/PerioTab.h"
//
//   const auto table = boost::make_shared<CPerioTab>();
//   table->InitPerioTab();
//   CRepresentativeIsotopePattern peptides;
//   peptides.Set_PerioTab(table);
//   peptides.Add_FormulasAccordingToBuildingBlock("C 4.9384 H 7.7583 N 1.3577 O 1.4773 S 0.0417",
//                                                 0.0, 10000.0, 100.0, 0.0025);
//   peptides.Calculate_Distributions();
//   peptides.Calculate_LookupTables(1.0);
//   CIsotopePatternAttributes pattern;
//   peptides.Get_Pattern(785.84, IIsotopePattern::MONOISOTOPIC_PEAK, 2, pattern);
//
// Requests do not change the object: threads may share it.
class CRepresentativeIsotopePattern : public CIsotopePattern {
 public:
  static constexpr double kDefaultIsoDistLevel = 0.01;

  // The share of the largest peak below which the models have no peaks; 0.01 by default.
  double Get_IsoDistLevel() const { return m_isoDistLevel; }
  void Set_IsoDistLevel(double level) { m_isoDistLevel = level; }

  void Get_Formulas(std::vector<AC>& formulas) const { formulas = m_formulas; }
  void Set_Formulas(const std::vector<AC>& formulas) { m_formulas = formulas; }

  // Appends models from the start mass up to the end mass: whole numbers of the block, on top of
  // the extra formula if there is one. After each model the step grows by the share stepGrowth; it
  // is never less than one block. PATTERN_INVALID_FORMULA, and nothing appended, for a formula that
  // cannot be read, a block without weight, numbers that are not finite, or over a million models.
  E_ERRORCODES Add_FormulasAccordingToBuildingBlock(std::string extraFormula,
                                                    std::string buildingBlock, double startMass,
                                                    double endMass, double step, double stepGrowth);
  E_ERRORCODES Add_FormulasAccordingToBuildingBlock(std::string buildingBlock, double startMass,
                                                    double endMass, double step, double stepGrowth);

  // Rounds the formulas to whole atoms and computes their patterns. The tables are void afterwards.
  E_ERRORCODES Calculate_Distributions();
  // Indexes the models by each kind of mass, with a slot for every step. PATTERN_NOT_AVAILABLE when
  // the step is so fine that a table would have over fifty million.
  E_ERRORCODES Calculate_LookupTables(double step);

  // The pattern whose mass of that kind lies at the m/z, with 1 as its largest intensity. The sign
  // of the charge does not matter, 0 counts as 1, and no charge carriers are added. Masses beyond
  // the ladder get the model at its end. Areas and the index of the largest peak are not written.
  E_ERRORCODES Get_Pattern(double mz, E_KIND_OF_MASS kind, int charge,
                           CIsotopePatternAttributes& pattern) override;
  using CIsotopePattern::Get_Pattern;

  // Writes the peaks of all models, and the tables of real monoisotopic masses and of largest
  // peaks.
  void Dump_LookupTables(const char* fileName) const;

 private:
  // The models by one kind of mass.
  struct LookupTable {
    void Fill(const std::vector<CIsotopePatternAttributes>& models, E_KIND_OF_MASS kind,
              double step);

    std::vector<unsigned int> order;  // the models by ascending mass
    std::vector<double> masses;       // in that order
    std::vector<unsigned int> slots;  // for each multiple of the step a position near it
  };

  static void Blend(const CIsotopePatternAttributes& lower, const CIsotopePatternAttributes& upper,
                    E_KIND_OF_MASS kind, double mass, CIsotopePatternAttributes& pattern);

  std::vector<AC> m_formulas;
  std::vector<CIsotopePatternAttributes> m_distributions;
  double m_isoDistLevel = kDefaultIsoDistLevel;
  double m_lookupStep = 0.0;
  std::array<LookupTable, 4> m_tables;  // by kind of mass
};

}  // namespace ZELM::QTX
