/*
 * Checks the starting values of the ion noise settings, and that a copy made through the base
 * class keeps the concrete type, the algorithm identifier and the changed values.
 */
#include "qtx/noise/NoiseParameter.h"

#include <gtest/gtest.h>

#include <memory>

namespace ZELM::QTX {
namespace {

TEST(NoiseParameter, StartsWithThreeStandardDeviations) {
  const CIonNoiseParameter ion;
  EXPECT_EQ(ion.GetClassID(), CParameter::NOISE_PARAMETER_ADAPTER);
  EXPECT_EQ(ion.Get_NoiseThreshold(), 3.0);
  EXPECT_EQ(ion.Get_CalculationMethod(), CIonNoiseParameter::CALC_MEDIAN_NOISE_AAD);
  // 3 / sqrt(2 / pi) is 3 / 0.79788 = 3.75994, as the average absolute deviation of Gaussian noise
  // is 0.798 standard deviations.
  EXPECT_DOUBLE_EQ(ion.Get_AADFactor(), 3.7599424119465006);
  EXPECT_EQ(ion.Get_PoissonFactor(), 3.0);
  EXPECT_EQ(ion.Get_ODFactor(), 1.5);
  EXPECT_EQ(ion.Get_DigitizerMultiplier(), 1.0);
  EXPECT_EQ(ion.Get_Skip(), 1u);
  EXPECT_EQ(ion.Get_NoiseCharacteristica().Get_MeanAreaForMass(1000), 0.0);
}

TEST(NoiseParameter, CopiesKeepAlgorithmAndSettings) {
  CIonNoiseParameter ion(CSingleIonProperties(2, 0.5));
  ion.Set_NoiseThreshold(4);
  ion.Set_AADFactor(5);
  // The setter takes an unsigned int and the getter gives a double, which holds the largest 32-bit
  // value exactly.
  ion.Set_DigitizerMultiplier(0xFFFFFFFF);
  // The cast makes the call go through the interface, so that the virtual Copy() is what gets
  // tested; the pointer takes ownership of the new object.
  const std::unique_ptr<INoiseParameter> copy(static_cast<INoiseParameter&>(ion).Copy());
  EXPECT_EQ(copy->Get_NoiseEstimationAlgorithmID(),
            INoiseParameter::NOISE_ESTIMATION_ION_STATISTICS);
  EXPECT_EQ(copy->Get_NoiseThreshold(), 4);
  const auto& ionCopy = dynamic_cast<const CIonNoiseParameter&>(*copy);
  EXPECT_EQ(ionCopy.Get_AADFactor(), 5);
  EXPECT_EQ(ionCopy.Get_PoissonFactor(), 3);
  EXPECT_EQ(ionCopy.Get_DigitizerMultiplier(), 4294967295.0);
  // The line given to the constructor, 0.5 * 1000 + 2.
  EXPECT_EQ(ionCopy.Get_NoiseCharacteristica().Get_MeanAreaForMass(1000), 502);

  CNoiseParameterDefault none;
  none.Set_NoiseThreshold(7);
  const std::unique_ptr<INoiseParameter> noneCopy(none.Copy());
  EXPECT_EQ(noneCopy->Get_NoiseEstimationAlgorithmID(), INoiseParameter::NOISE_ESTIMATION_DEFAULT);
  EXPECT_EQ(noneCopy->Get_NoiseThreshold(), 7);
}

}  // namespace
}  // namespace ZELM::QTX
