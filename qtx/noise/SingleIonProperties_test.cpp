/*
 * Checks the lines over the mass, the exact stored bytes, and the refusal of foreign data. The
 * stored form is written to a stream in memory and read back into a fresh object, and the two are
 * compared value by value.
 */
#include "qtx/noise/SingleIonProperties.h"

#include <gtest/gtest.h>

#include "qtx/foundation/HvkException.h"
#include "qtx/testing/MemoryStream.h"

namespace ZELM::QTX {
namespace {

using HVK::GENERIC::CMagicNumber;
using HVK::GENERIC::CVersionNumber;
using HVK::GENERIC::MemoryStream;

// In the order of the long constructor, so that one comparison covers the whole object and shows
// values that were swapped.
std::vector<double> AllValues(const CSingleIonProperties& p) {
  return {p.Get_IntersectMeanArea(),
          p.Get_SlopeMeanArea(),
          p.Get_IntersectResidualArea(),
          p.Get_SlopeResidualArea(),
          p.Get_IntersectQuantilArea(),
          p.Get_SlopeQuantilArea(),
          p.Get_Area2int(),
          p.Get_MaxArea()};
}

TEST(SingleIonProperties, AreStraightLinesOverTheMass) {
  CSingleIonProperties ion(2, 0.5);
  // The short constructor sets the mean area only; the rest stays 0.
  EXPECT_EQ(AllValues(ion), (std::vector<double>{2, 0.5, 0, 0, 0, 0, 0, 0}));
  ion.Set_IntersectResidualArea(1);
  ion.Set_SlopeResidualArea(0.001);
  ion.Set_IntersectQuantilArea(5);
  ion.Set_SlopeQuantilArea(1);
  // Slope times mass plus the value at mass 0: 500 + 2, then 1 + 1, then 1000 + 5.
  EXPECT_EQ(ion.Get_MeanAreaForMass(1000), 502);
  EXPECT_EQ(ion.Get_ResidualAreaForMass(1000), 2);
  EXPECT_EQ(ion.Get_QuantilAreaForMass(1000), 1005);
}

TEST(SingleIonProperties, KeepTheirStoredForm) {
  const CSingleIonProperties ion(1, 2, 3, 4, 5, 6, 7, 8);
  MemoryStream stream;
  stream << ion;
  const std::vector<unsigned char>& bytes = stream.Bytes();
  // Eight bytes of class and version, and eight doubles of eight bytes each.
  ASSERT_EQ(bytes.size(), 72u);
  // Fixed bytes notice a change made to writing and reading alike, which a round trip would not.
  EXPECT_EQ(std::vector(bytes.begin(), bytes.begin() + 16),
            (std::vector<unsigned char>{0xE4, 0x6E, 0xA0, 0xBF, 1, 0, 0, 0,  // class and version
                                        0, 0, 0, 0, 0, 0, 0xF0, 0x3F}));     // 1.0

  CSingleIonProperties read;
  stream >> read;
  EXPECT_EQ(AllValues(read), AllValues(ion));
}

TEST(SingleIonProperties, RefuseOtherClassesAndVersions) {
  MemoryStream otherClass, otherVersion;
  // The 9.0 stands where the first value would be; were it read in spite of the wrong header, the
  // last check would find 9 instead of 2.
  otherClass << CMagicNumber("CPeak") << CVersionNumber(1, 0) << 9.0;
  otherVersion << CMagicNumber("CSingleIonProperties") << CVersionNumber(1, 1) << 9.0;
  CSingleIonProperties ion(2, 0.5);
  EXPECT_THROW(otherClass >> ion, HVK::GENERIC::CHvkSuppException);
  try {
    otherVersion >> ion;
    // Reached only if nothing was thrown. An exception that is not an int passes the handler and
    // fails the test as well.
    FAIL();
  } catch (int code) {
    EXPECT_EQ(code, 42);
  }
  EXPECT_EQ(ion.Get_IntersectMeanArea(), 2);
}

}  // namespace
}  // namespace ZELM::QTX
