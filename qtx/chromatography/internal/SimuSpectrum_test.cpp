/*
 * Checks the simulated spectra against their own peak lists, then uses them to try several peak
 * finders. A small fixture calculates the pure spectrum and collects axis, curves and true peaks.
 * The tests compare areas, positions and heights with those, and the last one covers baselines,
 * warping and files, also for a number that does not exist.
 */
#include "qtx/chromatography/internal/SimuSpectrum.h"

#include <gtest/gtest.h>

#include <numeric>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderParameter.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/PeakSearch.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

struct Simulation {
  explicit Simulation(int id) : spectrum(id, error) { spectrum.CalculatePureSpectrum(); }
  // The vectors stay empty until this is called. The returned reference points into this object,
  // so a temporary Simulation allows no more than copying from it within the same expression.
  const auto& Peaks() {
    spectrum.GetTruePeakList(x, pure, noisy, truth);
    return truth.GetResultRef();
  }

  // Must be declared before the spectrum: members are initialized in this order, and the
  // constructor of the spectrum may write to it.
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  CSimuSpectrum spectrum;
  std::vector<double> x, pure, noisy;
  CChromPeakFinderResult truth;
};

TEST(SimulatedSpectra, HoldTheAreasOfTheirPeaks) {
  // The sum matches only where the peaks lie on the axis as a whole. Case 6, for one, has a centre
  // at 2 with the axis starting at 1, and is not listed.
  for (const int id : {0, 1, 2, 4, 5, 7, 11, 16, 17}) {
    Simulation simulation(id);
    double areas = 0;
    for (const auto& peak : simulation.Peaks()) areas += peak.Get_Area();
    const double step = simulation.x.at(1) - simulation.x[0];
    EXPECT_NEAR(step * std::accumulate(simulation.pure.begin(), simulation.pure.end(), 0.0), areas,
                2e-4 * areas)
        << id;
  }
  EXPECT_EQ(Simulation(18).Peaks().size(), 43u);
  EXPECT_EQ(Simulation(19).Peaks().size(), 90u);
  const auto tailing = Simulation(11).Peaks()[0];
  // The flanks of a tailed peak lie at half its height.
  EXPECT_NEAR(tailing.Get_WidthSignalEnd(), tailing.Get_Intensity() / 2, 0.01);
  // Sigma 0.7 and tau 2 give 2 * 8 / (0.49 + 4)^1.5.
  EXPECT_NEAR(tailing.Get_Skewness(), 16 / std::pow(4.49, 1.5), 1e-12);
}

TEST(SimulatedSpectra, AreRecoveredByThePeakFinder) {
  Simulation simulation(16);
  simulation.spectrum.CalculateNoisySpectrum(1000, 0, 0);
  const auto& truth = simulation.Peaks();
  CChromPeakFinder finder(CChromPeakFinder::CHROM_FINDER_V2);
  CChromPeakFinderResult found;
  finder.SetParameter(CChromPeakFinderParameter(), simulation.error);
  finder.Initialize(simulation.error);
  finder.Detect(&simulation.x, &simulation.noisy, simulation.error);
  finder.GetResult(found, simulation.error);
  // Drops small peaks made by the noise of 1000. The lowest true peak is 386657 high, so none of
  // those is lost.
  std::erase_if(found.GetResultRef(), [](const auto& peak) { return peak.Get_Intensity() < 1e4; });
  ASSERT_EQ(found.GetResultRef().size(), truth.size());
  for (std::size_t k = 0; k < truth.size(); ++k) {
    EXPECT_NEAR(found.GetResultRef()[k].Get_RetTime(), truth[k].Get_RetTime(), 0.6);
    EXPECT_NEAR(found.GetResultRef()[k].Get_Area() / truth[k].Get_Area(), 1, 0.02);
  }
}

template <class Parameter>
void ExpectTruePeaks(CFinderBase::STRATEGY_ID strategy, const std::vector<int>& cases) {
  for (const int id : cases) {
    SCOPED_TRACE(testing::Message() << "finder " << strategy << ", case " << id);
    Simulation simulation(id);
    const auto& truth = simulation.Peaks();
    Parameter settings;
    // One unit per point from the first position on, which fits only cases with a step of 1.
    settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(simulation.x[0], 1.0)));
    settings.Set_PeakWidth(truth.empty() ? 2.0 : truth[0].Get_Width());
    settings.Set_Noise(1.0);
    settings.Set_ThreshSN(3.0);
    CFinderBase finder = peak_search::MakeFinder(strategy, settings);
    int error;
    finder.Detect(&simulation.x, &simulation.pure, error);
    const peak_search::Peaks found = peak_search::PeaksOf(finder);
    // A wrong count ends the function, so the remaining cases of this finder are not run.
    ASSERT_EQ(found.size(), truth.size());
    for (std::size_t k = 0; k < truth.size(); ++k) {
      EXPECT_NEAR(found[k].m_dMass, truth[k].Get_RetTime(), 0.5);
      EXPECT_NEAR(found[k].m_dIntensity / truth[k].Get_Intensity(), 1, 0.12);  // with tails
    }
  }
}

TEST(SimulatedSpectra, AreRecoveredByTheSpectrumFinders) {
  const std::vector<int> resolved = {0, 1, 2, 4, 5, 11, 12, 15};
  ExpectTruePeaks<CStandardFinderParameter>(CFinderBase::STANDARD_FINDER, resolved);
  ExpectTruePeaks<CSumPeakFinderParameter>(CFinderBase::SUM_PEAK_FINDER, resolved);
  ExpectTruePeaks<CMurvekPeakFinderParameter>(CFinderBase::MURVEK_FINDER, resolved);
  // This one takes a wider or tailing peak for several.
  ExpectTruePeaks<CEnhSumPeakFinderParameter>(CFinderBase::ENH_SUM_PEAK_FINDER, {0, 1, 4, 5});
}

TEST(SimulatedSpectra, WriteTheirCurvesUnlessTheyDoNotExist) {
  const internal::ScratchFolder folder;
  for (const int id : {9, 1}) {
    Simulation simulation(id);
    EXPECT_EQ(simulation.error, id == 9 ? 2490 : 1);
    // Type 7 does not exist and gives a flat baseline, so the height is that of the pure spectrum.
    simulation.spectrum.CalculateBaseLine(7);
    const double height = simulation.spectrum.GetMaximumWithBaseLine();
    simulation.spectrum.CalculateBaseLine(1);
    // The hill has its top at 100.5 and the peaks start at 110, where it still adds almost the
    // full tenth. For case 9 both sides are 0.
    EXPECT_NEAR(simulation.spectrum.GetMaximumWithBaseLine(), 1.1 * height, 0.002 * height);
    simulation.spectrum.WritePureBaseLine(1);
    simulation.spectrum.WarpXValues();
    simulation.Peaks();
    EXPECT_TRUE(std::ranges::is_sorted(simulation.x));
  }
  EXPECT_FALSE(std::filesystem::exists("sp_pb9_1.dat"));
  // The file was written before the warping, so it shows the regular positions 1 and 2.
  EXPECT_TRUE(folder.Read("sp_pb1_1.dat").starts_with("1  0\n2  "));
}

}  // namespace
}  // namespace ZELM::QTX
