/*
 * Checks how rule settings are stored and copied, how a precursor loses its charges one by one,
 * and how spectra are copied, with numbers that can be worked out by hand.
 */
#include "qtx/precursorselection/PrecSelRules.h"

#include <gmock/gmock.h>

#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/PrecSelLineSpectrum.h"

namespace ZELM::QTX {
namespace {

TEST(PrecSelRules, PartnersAreLookedForOnBothSides) {
  CPrecSelPeakRatioConfigParam<double> rule;
  rule.SetPeakRatioDefinition({{0.5, 1.5, 0, 0, 0, 0, 0}, {3.0, 2.0, 0, 0, 0, 0, 0}});
  std::vector<double> limits;
  for (const auto& line : rule.GetPeakRatioDefinition()) {
    limits.insert(limits.end(), {line.m_tLowerLimit, line.m_tUpperLimit});
  }
  // The second range was given in reverse. Negation is exact, so the doubles can be compared
  // without a tolerance.
  EXPECT_THAT(limits, testing::ElementsAre(0.5, 1.5, 2, 3, -1.5, -0.5, -3, -2));
  EXPECT_EQ(CPrecSelPeakRatioConfigParam<double>(rule).GetID(), 5);
}

TEST(PrecSelRules, ACopyOfAChargeChainStartsEmpty) {
  CPrecSelChargeChainConfigParam<float> chain(0.25f, 100.2f);
  ASSERT_EQ(chain.GetSizeLists(), 401u);
  chain.GetExcludeListMH()[400] = 7;
  EXPECT_EQ(CPrecSelChargeChainConfigParam<float>(chain).GetExcludeListMH()[400], 0);
  // In turn, 100 / resolution is infinite, negative, too large for an int, and NaN.
  for (const float resolution : {0.0f, -1.0f, 1e-20f, std::nanf("")}) {
    EXPECT_FALSE(chain.AllocateWorkingArrays(resolution, 100.0f));
    EXPECT_EQ(chain.GetSizeLists(), 0u);
  }
}

TEST(PrecSelConfigParam, APrecursorCanLoseAllItsCharges) {
  CPrecSelConfigParam<double> settings;
  CPrecSelMassListElement<double> precursor(500, 498, 1, 0, 3);
  // Each round feeds its result into the next: 500 * 3 / 2 = 750, then 750 * 2 / 1 = 1500. After
  // that the mass stays as it is.
  for (const auto& [mass, charge] : {std::pair{750, 2u}, {1500, 1u}, {1500, 0u}, {1500, 0u}}) {
    settings.SetMZLimitFromPrecursor(precursor, true);
    settings.GetMZLimitFromPrecursor(precursor);
    EXPECT_EQ(precursor.m_tMass, mass);
    EXPECT_EQ(precursor.m_nCharge, charge);
  }
}

TEST(PrecSelLineSpectrum, CopiesNoMoreThanThereIs) {
  CPrecSelLineSpectrum<float> source(2), target;
  source.m_ptMass[1] = 5;
  // The used size is still 0 here, yet the copy constructor takes both allocated lines.
  EXPECT_EQ(CPrecSelLineSpectrum<float>(source).m_ptMass[1], 5);
  // Claims more lines than the two that exist; the assignment must stop at the allocated size.
  source.IncrementUsedSize(1000);
  target = source;
  EXPECT_EQ(target.m_ptMass[1], 5);
  target = CPrecSelLineSpectrum<float>();
  EXPECT_EQ(target.GetUsedSize(), 0u);
}

}  // namespace
}  // namespace ZELM::QTX
