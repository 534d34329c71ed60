/*
 * Checks how settings travel between parameter objects: by copy construction, by Copy() and by the
 * two assignments, one from the same class and one from the base class. The periodic table and the
 * settings that only this class has are followed separately from the shared ones.
 */
#include "qtx/kirn/KirnParameter.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>
#include <memory>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX {
namespace {

boost::shared_ptr<CPerioTab> TableOf(const CKirnParameter& parameter) {
  boost::shared_ptr<CPerioTab> table;
  parameter.Get_PerioTab(table);
  return table;
}

TEST(KirnParameter, OnlyTheAssignmentOfItsOwnClassSharesThePeriodicTable) {
  CKirnParameter source, assigned, assignedAsBase;
  assigned = source;
  ASSERT_TRUE(TableOf(assigned));
  EXPECT_EQ(TableOf(assigned)->Get_Error(), CQTXError::QTX_OK);
  EXPECT_EQ(TableOf(assigned), TableOf(source));

  // Gives source a table of its own, after which assigned still holds the one that both had
  // before.
  source.Set_PerioTab(boost::make_shared<CPerioTab>());
  EXPECT_NE(TableOf(assigned), TableOf(source));
  EXPECT_EQ(TableOf(*std::unique_ptr<CKirnParameter>(source.Copy()))->Get_Error(),
            CQTXError::QTX_OK);
  const auto own = TableOf(assignedAsBase);
  // The cast selects the assignment from the base class, which leaves the target's table as it
  // was.
  assignedAsBase = static_cast<const CBaseFinderParameter&>(source);
  EXPECT_EQ(TableOf(assignedAsBase), own);

  source.Set_PerioTab(nullptr);
  EXPECT_FALSE(TableOf(source));
}

TEST(KirnParameter, TakesOnlyTheSharedSettingsFromAnotherFinder) {
  CKirnParameter parameter;
  parameter.Set_DoChemicalDenoising(false);
  parameter.Set_ICATMassDifferences({4.0, 1.0, 3.0});
  std::vector<double> distances;
  ASSERT_TRUE(CKirnParameter(parameter).Get_ICATMassDifferences(distances));
  EXPECT_EQ(distances, (std::vector{1.0, 3.0, 4.0}));

  CSumPeakFinderParameter other;
  other.Set_ThreshSN(6.0);
  // ThreshSN arrives as 6.0, while the settings that the other finder lacks are not kept:
  // denoising reads true again and the mass differences are unset.
  parameter = other;
  double ratio = 0.0;
  bool denoises = false;
  EXPECT_TRUE(parameter.Get_ThreshSN(ratio) && ratio == 6.0);
  EXPECT_TRUE(parameter.Get_DoChemicalDenoising(denoises) && denoises);
  EXPECT_FALSE(parameter.Get_ICATMassDifferences(distances));
}

}  // namespace
}  // namespace ZELM::QTX
