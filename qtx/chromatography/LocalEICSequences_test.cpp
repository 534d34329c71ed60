/*
 * Checks the preparation of a run on 70 simulated spectra that hold a constant contaminant and a
 * compound that elutes around spectrum 35. The peak lists and line copies are read back at that
 * apex, with and without the background taken off. Stops, a wrong type of spectrum and runs
 * without points are covered by their return codes.
 */
#include "qtx/chromatography/LocalEICSequences.h"

#include <gmock/gmock.h>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/ElutionProfile.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/Runs.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::ElementsAre;

constexpr int kSpectra = 70;
// Highest at spectrum 35 and narrow against the 70 spectra, so it is missing from most of them and
// does not count as background.
const ElutionProfile kCompound = ElutionProfile::OfHeight(35, 1.5, 800);

// A contaminant at 502 in every spectrum, and a compound at 506 that comes and goes.
class LocalEICSequences : public testing::Test {
 protected:
  LocalEICSequences() {
    std::vector<double> x;
    // The masses run from 500 to 509.95 in steps of 0.05; the calibrator and both calls of AddTo
    // must use the same start and step.
    for (int k = 0; k < 200; ++k) x.push_back(500.0 + 0.05 * k);
    for (double time = 0; time < kSpectra; ++time) {
      std::vector<double> y(x.size());
      Gaussian{502, 0.1, 1000}.AddTo(y, 500.0, 0.05);
      Gaussian{506, 0.1, kCompound.At(time)}.AddTo(y, 500.0, 0.05);
      run.spectra.push_back({time, x, y, CCalibrator(CLinearCalibrationConstants(500.0, 0.05))});
    }
    parameter.Set_PeakWidth(0.24);
    parameter.Set_Noise(10.0);
    parameter.Set_ThreshSN(5.0);
  }

  std::vector<double> MassesAtTheApex() const {
    std::vector<double> x, y;
    peaks.Load_Spectrum(35, x, y);
    return x;
  }

  HostRun run{ISpectraSeqAccess::PROFILE_SPECTRUM};
  CSumPeakFinderParameter parameter;
  CLineSSA<CSumPeakFinderResult> peaks;
  CSpectraSeqData background;
  WatchingHost host;
};

TEST_F(LocalEICSequences, TheBackgroundTakesTheContaminantAway) {
  ASSERT_EQ(ComputeSequenceBackground(&run, 2, 100.0, &host, &host, background), 1);
  EXPECT_EQ(host.progress.back(), 1.0);
  ASSERT_EQ(BuildPeakListSequence(&run, parameter, background, peaks), 1);
  // Without the background step the contaminant at 502 would be listed here too, as the next test
  // shows.
  EXPECT_THAT(MassesAtTheApex(), ElementsAre(DoubleNear(506.0, 0.02)));
  unsigned int count;
  peaks.Get_NrSpectra(count);
  EXPECT_EQ(count, kSpectra);
}

TEST_F(LocalEICSequences, PeakListsAreMadeUntilAStopOrAWrongSpectrum) {
  // Spectra 0 to 35 pass and the stop comes at 36, so the list of the apex at 35 has just been
  // appended.
  host.patience = 36;
  testing::internal::CaptureStdout();
  EXPECT_EQ(BuildPeakListSequence(&run, &host, &host, parameter, peaks), CQTXError::QTX_USER_ABORT);
  run.type = ISpectraSeqAccess::LINE_SPECTRUM;
  // Fails at the first spectrum and appends nothing, so index 35 below still belongs to the first
  // call. It also runs without progress and request.
  EXPECT_EQ(BuildPeakListSequence(&run, nullptr, nullptr, parameter, peaks),
            CQTXError::SPECTRASEQ_WRONG_RESULTCLASS);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::EndsWith(" iSpectrum 36\n iSpectrum 0\n"));
  EXPECT_THAT(MassesAtTheApex(), ElementsAre(DoubleNear(502.0, 0.02), DoubleNear(506.0, 0.02)));
}

TEST_F(LocalEICSequences, LinesAreCopiedAboveTheirBackground) {
  CVectorLineSSA lines, copy;
  for (double time = 0; time < kSpectra; ++time) {
    // Areas, ratios and widths have different numbers, so a mix-up of their order in the copy
    // would show below.
    lines.Add_Spectrum(time, {502, 506}, {1000, kCompound.At(time)}, {1, 2}, {3, 4}, {5, 6}, {});
  }
  ASSERT_EQ(ComputeSequenceBackground(&lines, 1, 0.1, nullptr, nullptr, background), 1);
  ASSERT_EQ(CopyLineSequence(&lines, background, copy), 1);
  LineSpectrumStruct apex;
  apex.index = 35;
  copy.Load_Spectrum(apex);
  // The line at 502 is 1000 in each spectrum and goes down to about 0, while the compound keeps
  // its 800 to within 40.
  EXPECT_THAT(apex.intensities, ElementsAre(DoubleNear(0.0, 1.0), DoubleNear(800.0, 40.0)));
  EXPECT_THAT(apex.snRatios, ElementsAre(3, 4));
  EXPECT_THAT(apex.widths, ElementsAre(5, 6));
}

TEST_F(LocalEICSequences, ARunWithoutPointsHasNoBackground) {
  // One spectrum that has a time but no points; it must give the same code as a null sequence.
  run.spectra = {{0.0, {}, {}}};
  for (ISpectraSeqAccess* sequence : std::initializer_list<ISpectraSeqAccess*>{&run, nullptr}) {
    EXPECT_EQ(ComputeSequenceBackground(sequence, 1, 0.1, nullptr, nullptr, background),
              CQTXError::SPECTRASEQACCESS_LOADFAILED);
  }
  EXPECT_EQ(BuildPeakListSequence(nullptr, parameter, background, peaks),
            CQTXError::SPECTRASEQACCESS_LOADFAILED);
}

}  // namespace
}  // namespace ZELM::QTX
