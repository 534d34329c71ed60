/*
 * Checks local chromatograms from the adding of points to the description of their peaks. Of
 * builds a chromatogram whose masses rise by 1 from 500 and whose signal-to-noise ratios are twice
 * the intensities, and Times makes the time of a spectrum equal to its index, so that the expected
 * values can be worked out by hand.
 */
#include "qtx/chromatography/LocalEIC.h"

#include <gmock/gmock.h>

#include <numeric>

#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

CLocalEIC Of(const std::vector<unsigned int>& spectra, const std::vector<double>& intensities) {
  CLocalEIC chromatogram;
  for (std::size_t k = 0; k < spectra.size(); ++k) {
    chromatogram.Add_Point(500.0 + k, intensities[k], 2.0 * intensities[k], spectra[k]);
  }
  return chromatogram;
}

std::vector<double> Times(int count) {
  std::vector<double> times(count);
  std::iota(times.begin(), times.end(), 0.0);
  return times;
}

TEST(LocalEIC, KeepsTheMostIntensePointOfASpectrum) {
  CLocalEIC chromatogram(100.0, 1.0, 1.0, 3);
  chromatogram.Add_Point(107.0, 2.0, 1.0, 4);
  chromatogram.Add_Point(104.0, 3.0, 1.0, 4);
  // As intense as the point before it, so it does not replace that one, but its ratio of 8 still
  // counts for the maximum.
  chromatogram.Add_Point(109.0, 3.0, 8.0, 4);
  chromatogram.Add_Point(NAN, 1.0, 9.0, 5);
  chromatogram.Add_Point(100.0, INFINITY, 9.0, 5);
  // Dropped, since the peak has no mass.
  chromatogram.Add_Peak(tagPeakFinderResult(), 1.0, 5);
  EXPECT_THAT(chromatogram.Get_Masses(), ElementsAre(100.0, 104.0));
  // (100 * 1 + 104 * 3) / 4 = 103. The weighted squares are 9 + 3, which gives 12 / 4 / (2 - 1) =
  // 3 under the root.
  EXPECT_EQ(chromatogram.Get_Mass(), 103.0);
  EXPECT_DOUBLE_EQ(chromatogram.Get_StdDevMass(), std::sqrt(3.0));
  EXPECT_EQ(chromatogram.Get_MaxSNRatio(), 8.0);
  EXPECT_EQ(Of({1, 2}, {0, 0}).Get_Mass(), 500.5);
  EXPECT_TRUE(chromatogram.IsBelow(Of({1}, {5})));

  tagPeakFinderResult peak;
  peak.Set_Mass(200.0);
  peak.Set_Intensity(6.0);
  chromatogram.Restart(peak, 0.5, 9);
  EXPECT_THAT(chromatogram.Get_SpectrumIndices(), ElementsAre(9));
  // 0.5 * 6 = 3, as the peak has no ratio of its own; the earlier maximum of 8 is gone.
  EXPECT_EQ(chromatogram.Get_MaxSNRatio(), 3.0);
}

TEST(LocalEIC, AnswersAboutItsPoints) {
  const CLocalEIC chromatogram = Of({3, 4, 6, 9}, {1, 7, 7, 2});
  std::vector<double> isolated;
  chromatogram.Get_IsolatedIntensities(isolated);
  // Spectra 3 and 4 are neighbours, 6 and 9 stand alone.
  EXPECT_THAT(isolated, ElementsAre(7, 2));
  double intensity;
  unsigned int spectrum;
  chromatogram.Get_MaxIntensityPoint(intensity, spectrum);
  EXPECT_EQ(spectrum, 4u);
  EXPECT_EQ(chromatogram.Get_MaxIntensityInTimeRange(Times(10), 6.5, 9.0), 2.0);
  // Only spectrum 3 has a time here; the walk ends at the next point.
  EXPECT_EQ(chromatogram.Get_MaxIntensityInTimeRange(Times(4), 0.0, 9.0), 1.0);

  CLocalEIC().Get_MaxIntensityPoint(intensity, spectrum);
  EXPECT_EQ(intensity + spectrum + CLocalEIC().Get_SmallestMass() + CLocalEIC().Get_LargestMass(),
            0);
}

TEST(LocalEIC, BecomesAPartOfItselfAndKeepsItsMark) {
  CLocalEIC chromatogram = Of({1, 2, 3, 4}, {8, 6, 1, 3});
  // Has no effect before a peak is set.
  chromatogram.Set_ChargeMark(2, -9.0, 9.0);
  EXPECT_EQ(chromatogram.Get_ChargeMark(), 0u);
  chromatogram.Set_FoundPeak({});
  chromatogram.Set_ChargeMark(2, 0.0, 0.0);
  EXPECT_TRUE(chromatogram.Has_ChargeMark(2, -1.0, 0.0));

  chromatogram.Assign_Range(chromatogram, 2, -1u);
  // (502 * 1 + 503 * 3) / 4 = 502.75. The best ratio of 16 belongs to the height 8 and becomes 16
  // * 3 / 8 = 6.
  EXPECT_EQ(chromatogram.Get_Mass(), 502.75);
  EXPECT_EQ(chromatogram.Get_MaxSNRatio(), 6.0);
  EXPECT_EQ(chromatogram.Get_ChargeMark(), 2u);
  EXPECT_FALSE(chromatogram.Has_Peak());
  chromatogram.Assign_Range(Of({1, 2}, {0, 0}), 0, 1);
  EXPECT_EQ(chromatogram.Get_MaxSNRatio(), 0.0);
  chromatogram.Assign_Range(chromatogram, 5, 1);
  EXPECT_EQ(chromatogram.Get_NumberOfPoints(), 0u);
}

TEST(LocalEIC, TheAreaReachesDownToATenthOfTheApex) {
  const auto areaOf = [](CLocalEIC chromatogram) {
    EXPECT_TRUE(Define_ChromPeakFinderResult(chromatogram, 1.0, {}));
    EXPECT_FALSE(chromatogram.Get_ChromPeakFinderResult().Has_RetTime());
    return chromatogram.Get_ChromPeakFinderResult().Get_Area();
  };
  // 3 + 7.5 + 7.5 + 3 = 21. A further point of 0.5 puts the right end of the baseline at 0.5,
  // which takes off 0.5 * 0.5 * 4 = 1.
  EXPECT_EQ(areaOf(Of({10, 11, 12, 13, 14}, {1, 5, 10, 5, 1})), 21.0);
  EXPECT_EQ(areaOf(Of({10, 11, 12, 13, 14, 15}, {1, 5, 10, 5, 1, 0.5})), 20.0);
  // The last interval crosses the threshold of 10 and counts in full: 75 + 27.5 * 2 = 130.
  EXPECT_EQ(areaOf(Of({10, 11, 13}, {100, 50, 5})), 130.0);

  CLocalEIC gaussian;
  for (int k = 0; k < 6000; ++k)
    gaussian.Add_Point(1.0, internal::ElutionProfile{3000, 400, 1}.At(k), 0, k);
  // The share of a Gaussian's area between the places where it falls to a tenth of its height,
  // about 0.968.
  EXPECT_NEAR(areaOf(gaussian), std::erf(std::sqrt(std::log(10.0))), 3e-4);
}

TEST(LocalEIC, DescribesARangeOfTime) {
  const CLocalEIC chromatogram = Of({1, 2, 3, 4, 5, 8}, {2, 4, 8, 6, 50, 3});
  const auto peak = Make_ChromPeakFinderResult(chromatogram, 2.0, Times(9), 1.5, 4.0);
  // The last spectrum before the middle of the range, 2.75, and not that of the highest point, 3.
  EXPECT_EQ(peak.Get_Index(), 2u);
  EXPECT_EQ(peak.Get_RetTime(), 2.75);
  EXPECT_EQ(peak.Get_SNRatio(), 4.0);
  // The interval from spectrum 2 back to 1 counts although 1 lies before the range. The baseline
  // rises from 0 to 3 over three spectra.
  EXPECT_EQ(peak.Get_Area(), 3.0 + 6.0 + 7.0 - 3 * 1.5);
  std::vector<double> halves = Times(9);
  for (double& time : halves) time *= 0.5;
  // The area is measured in spectra, so halving the times does not change it.
  EXPECT_EQ(Make_ChromPeakFinderResult(chromatogram, 2.0, halves, 0.75, 2.0).Get_Area(),
            peak.Get_Area());
  EXPECT_FALSE(Make_ChromPeakFinderResult(chromatogram, 0.0, Times(9), 1.5, 4.0).Has_SNRatio());
  EXPECT_FALSE(Make_ChromPeakFinderResult(chromatogram, 2.0, Times(9), 6.0, 7.0).Has_Area());
  EXPECT_FALSE(Make_ChromPeakFinderResult(chromatogram, 2.0, {}, 0.0, 9.0).Has_Area());
}

}  // namespace
}  // namespace ZELM::QTX
