/*
 * Checks by example how the mass accuracy follows its mode, and that nested settings are copied
 * with their owner and can be handed back to it. Each test changes one object step by step, so the
 * order of its lines matters.
 */
#include "qtx/compounds/CompoundDetectionParameter.h"

#include <gtest/gtest.h>

#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX {
namespace {

TEST(CompoundDetectionParameter, TheAccuracyGrowsAsItsModeSays) {
  CCompoundDetectionParameter parameter;
  double value;
  bool isInPPM;
  EXPECT_FALSE(parameter.Get_MassAccuracy(value, isInPPM));
  EXPECT_FALSE(parameter.Set_WidthDefinition({4, 1.0}));
  // The refused width has left the default in force: 500 * 100e-6 = 0.05.
  EXPECT_DOUBLE_EQ(parameter.Get_MassAccuracyAtMass(500.0), 0.05);

  parameter.Set_MassAccuracy(0.01, false);
  EXPECT_TRUE(parameter.Get_MassAccuracy(value, isInPPM) && !isInPPM);
  EXPECT_EQ(parameter.Get_MassAccuracyAtMass(500.0), 0.01);

  EXPECT_TRUE(parameter.Set_WidthDefinition({3, 1e-6}));
  EXPECT_FALSE(parameter.Get_MassAccuracy(value, isInPPM));
  std::vector<double> accuracies;
  parameter.Get_MassAccuracyAtMass({500.0}, accuracies);
  // This width applies to 1/m: 1/500 - 1e-6 = 0.001999, whose inverse lies 0.25 / 0.9995, about
  // 0.2501, above 500.
  EXPECT_DOUBLE_EQ(accuracies.at(0), 0.25 / 0.9995);
}

TEST(CompoundDetectionParameter, OwnsItsNestedSettingsAndTakesThemBack) {
  CCompoundDetectionParameter parameter;
  auto spectral = CFinderBase::KIRN_FINDER;
  auto chromatographic = CChromPeakFinder::CHROM_FINDER_V1;
  EXPECT_EQ(parameter.Get_PeakFinderParameter(spectral), nullptr);
  EXPECT_EQ(spectral, CFinderBase::KIRN_FINDER);

  parameter.Set_PeakFinderParameter(CFinderBase::SUM_PEAK_FINDER, CSumPeakFinderParameter());
  parameter.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V3, {});
  parameter.Set_SmoothData(true);
  // Taken before the changes below, to show that the two share no nested settings.
  const CCompoundDetectionParameter copy = parameter;
  // Source and target are the same settings here, which have to last until they are cloned.
  parameter.Set_PeakFinderParameter(spectral, *parameter.Get_PeakFinderParameter(spectral));
  parameter.Get_ChromPeakFinderParameter(chromatographic)->Set_Noise(3.0);
  parameter.Set_ChromPeakFinderParameter(chromatographic,
                                         *parameter.Get_ChromPeakFinderParameter(chromatographic));
  parameter.Set_SmoothData(false);

  EXPECT_TRUE(parameter.Get_ChromPeakFinderParameter(chromatographic)->Has_Noise());
  EXPECT_FALSE(copy.Get_ChromPeakFinderParameter(chromatographic)->Has_Noise());
  EXPECT_FALSE(parameter.Has_SmoothingParameter());
  CFilterBase::E_FilterMode mode;
  EXPECT_EQ(copy.Get_SmoothingParameter(mode)->GetClassID(), CParameter::SAVITSKY_GOLAY_PARAMETER);
}

}  // namespace
}  // namespace ZELM::QTX
