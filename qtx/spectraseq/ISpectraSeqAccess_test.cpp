/*
 * Checks that the readers and views of a run agree with one small reference run of three spectra.
 * The run is built in memory as a HostRun, wrapped or copied into the reader under test, and read
 * back through the common interfaces. Tests change the masses, calibrators or failures of their
 * own HostRun to provoke a certain answer. Error codes are mostly compared as plain numbers, where
 * 1 is QTX_OK.
 */
#include "qtx/spectraseq/ISpectraSeqAccess.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include "qtx/spectraseq/ICalibSSA.h"
#include "qtx/spectraseq/LineSSA.h"
#include "qtx/spectraseq/SequenceViews.h"
#include "qtx/spectraseq/TraceArraySSA.h"
#include "qtx/spectraseq/VectorSSA.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ReaderFacts.h"
#include "qtx/testing/Runs.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Values = std::vector<double>;
constexpr auto kLines = ISpectraSeqAccess::LINE_SPECTRUM;

// The area is twice the intensity, so that the two columns can be told apart: an intensity of 3
// comes with an area of 6. There must be an intensity for each mass.
CPeakFinderResult PeaksOf(const Values& x, const Values& y) {
  CPeakFinderResult peaks;
  for (std::size_t k = 0; k < x.size(); ++k) {
    tagPeakFinderResult& peak = peaks.GetResultRef().emplace_back();
    peak.Set_Mass(x[k]);
    peak.Set_Intensity(y[k]);
    peak.Set_Area(2 * y[k]);
  }
  return peaks;
}

TEST(Readers, AllShowTheSameRun) {
  const HostRun run = SmallRun();
  CVectorSSA vectors(kLines);
  CVectorLineSSA lines;
  CLineSSA<CSumPeakFinderResult> results;
  ExpectEmptyRun(vectors);
  ExpectEmptyRun(lines);
  ExpectEmptyRun(results);
  for (const auto& [time, x, y, calibrator] : run.spectra) {
    vectors.Add_Spectrum(time, x, y);
    lines.Add_Spectrum(time, x, y, {}, {}, {}, calibrator);
    CSumPeakFinderResult columns;
    // The two peaks go in swapped, so the run comes out right only if CLineSSA sorts them by mass.
    PeaksOf({x[1], x[0]}, {y[1], y[0]}).ConvertToSumPeakFinderResult(columns);
    results.Add_Spectrum(time, columns);
  }
  // Two masses with one intensity are refused. The checks that follow use the same readers and so
  // also show that the refused spectrum was not added.
  EXPECT_EQ(vectors.Add_Spectrum(9, {1, 2}, {1}), 3019);
  EXPECT_EQ(lines.Add_Spectrum(9, {1, 2}, {1}, {}, {}, {}, CCalibrator()), 3019);
  ExpectSmallRun(vectors);
  ExpectSmallRun(lines);
  ExpectSmallRun(results);
  // Trace 0 has a fourth value but there are three times, and the third trace has no mass; neither
  // may show. Spectrum 1 takes the second value of the first two traces, {3, 4}.
  ExpectSmallRun(CTraceArraySSA({1, 2, 3}, {100, 200}, {{1, 3, 5, 7}, {2, 4, 6}, {9}}), 3011);

  CQTXError::ERRORCODES error;
  // An empty run in the middle of a concatenation must not shift the spectra behind it.
  const HostRun head(kLines, {run.spectra[0]}), none(kLines),
      tail(kLines, {run.spectra[1], run.spectra[2]});
  // Holds the spectra in the order 2, 0, 1, so the picks 1, 2, 0 bring back 0, 1, 2. The
  // restricted view skips the index 7, which the run does not have, whereas a partition refuses
  // such an index.
  const auto shuffled = boost::make_shared<HostRun>(
      HostRun(kLines, {run.spectra[2], run.spectra[0], run.spectra[1]}));
  ExpectSmallRun(CConcatenationSSA({&head, &none, &tail}, error));
  ExpectSmallRun(CPartitionSSA(shuffled.get(), {1, 2, 0}, error));
  ExpectSmallRun(CRestrictedSSA(shuffled, {1, 7, 2, 0}));
  ExpectSmallRun(CMSnSSA(boost::make_shared<HostRun>(run), nullptr, nullptr, error));
  ExpectSmallRun(ICalibSSA(&run));
  ExpectEmptyRun(CConcatenationSSA({&none}, error));
  ExpectEmptyRun(CPartitionSSA(&run, error));
  ExpectEmptyRun(ICalibSSA(&none));
}

TEST(Readers, HandOnTheTypeAndCalibratorOfEachSpectrum) {
  HostRun run = SmallRun();
  CVectorSSA vectors(kLines);
  CVectorLineSSA lines;
  for (HostRun::Spectrum& spectrum : run.spectra) {
    // The calibrator depends on the time, so a reader that hands on the one of another spectrum is
    // found out.
    spectrum.calibrator = Linear(spectrum.time, 1.0);
    vectors.Add_Spectrum(spectrum.time, spectrum.x, spectrum.y, spectrum.calibrator);
    lines.Add_Spectrum(spectrum.time, spectrum.x, spectrum.y, {}, {}, {}, spectrum.calibrator);
  }
  CQTXError::ERRORCODES error;
  const auto shared = boost::make_shared<HostRun>(run);
  const CConcatenationSSA concatenation({&run, &run}, error);
  const CPartitionSSA partition(&run, {0, 1, 2}, error);
  const CRestrictedSSA restricted(shared, {0, 1, 2});
  const CMSnSSA survey(shared, nullptr, nullptr, error);
  const ICalibSSA recalibrated(&run);
  // CLineSSA is not in this list: it keeps no calibrators and could not pass.
  for (const ISpectraSeqAccess* reader : std::initializer_list<const ISpectraSeqAccess*>{
           &vectors, &lines, &concatenation, &partition, &restricted, &survey, &recalibrated}) {
    // Read out of order, so that no reader can rely on the spectrum loaded before.
    for (const unsigned int i : {2u, 0u, 1u}) {
      RunSpectrum found;
      ASSERT_EQ(found.Load(*reader, i), CQTXError::QTX_OK);
      EXPECT_EQ(found.type, kLines) << typeid(*reader).name();
      EXPECT_TRUE(found.calibrator == run.spectra[i].calibrator) << typeid(*reader).name();
    }
  }
}

TEST(Readers, TellWhatTheirSpectraHaveInCommon) {
  HostRun run = SmallRun();
  // The flags may start without a value because Load_Flags sets them before anything can fail. The
  // result lists the code, then masses, calibrator and type.
  const auto flags = [&] {
    bool masses, calibrator, type;
    const int error = run.Load_Flags(masses, calibrator, type);
    return std::vector<int>{error, masses, calibrator, type};
  };
  // A shift of 0.9e-8 is within the relative tolerance of 1e-8; the further 0.2e-8 below makes it
  // about 1.1e-8, and the masses no longer count as the same.
  run.spectra[1].x[0] *= 1 + 0.9e-8;
  run.spectra[2].calibrator = Linear(0, 1);
  EXPECT_EQ(flags(), (std::vector{1, 1, 0, 1}));
  run.spectra[1].x[0] *= 1 + 0.2e-8;
  EXPECT_EQ(flags(), (std::vector{1, 0, 0, 1}));
  run.failing = {2};
  EXPECT_EQ(flags(), (std::vector{3011, 0, 0, 0}));
  // Running out of memory keeps a code of its own, 3012, instead of the general 3011.
  run.failure = CQTXError::QTX_ALLOC;
  EXPECT_EQ(flags(), (std::vector{3012, 0, 0, 0}));
}

TEST(Readers, KeepTheColumnsOfLinesAndPeaks) {
  CVectorLineSSA run;
  run.Add_Spectrum(1, {100}, {1}, {2}, {3}, {4}, CCalibrator());
  LineSpectrumStruct lines;
  EXPECT_EQ(run.Load_Spectrum(lines), 1);
  // Add_Spectrum takes the ratios before the widths, while the loads deliver the widths first. So
  // 3 has to arrive in snRatios and 4 in widths.
  EXPECT_EQ((std::vector{lines.areas, lines.snRatios, lines.widths}),
            (std::vector<Values>{{2}, {3}, {4}}));
  run.Clear();
  ExpectEmptyRun(run);

  CVectorPeakListSSA lists(kLines);
  lists.Add_Spectrum(1, PeaksOf({500, 300, 400}, {1, 2, 3}));
  CPeakFinderResult peaks;
  Values x, y;
  // Loaded as plain vectors, the peaks keep the order in which they were added; loaded as a peak
  // list, they come by ascending mass.
  EXPECT_EQ(lists.Load_Spectrum(0, x, y), 1);
  EXPECT_EQ(x, (Values{500, 300, 400}));
  EXPECT_EQ(lists.Load_Spectrum(0, peaks), 1);
  peaks.Get_XValues(x);
  EXPECT_EQ(x, (Values{300, 400, 500}));
  EXPECT_EQ(lists.Load_Spectrum(1, peaks), 3015);

  // A trace shorter than the times is filled up with zeros.
  EXPECT_EQ(CTraceArraySSA({1, 2}, {100, 200}, {{5}}).Load_Trace(0, x, y), 1);
  EXPECT_EQ(y, (Values{5, 0}));
}

TEST(Views, RefuseWhatIsMissing) {
  const auto run = boost::make_shared<HostRun>(SmallRun());
  CQTXError::ERRORCODES error;
  Values y;
  // The constructor reports the missing run through its argument, and the view repeats the code at
  // every later load tried here.
  EXPECT_EQ(CConcatenationSSA({run.get(), nullptr}, error).Load_Spectrum(0, y), 3014);
  EXPECT_EQ(error, 3014);
  EXPECT_EQ(CPartitionSSA().Load_tValues(y), 3014);
  // Here the two codes differ: the constructor reports 3014, the load 4300.
  EXPECT_EQ(CPartitionSSA(run.get(), {0, 9}, error).Load_tValues(y), 4300);
  EXPECT_EQ(error, 3014);
  EXPECT_EQ(CRestrictedSSA(nullptr, {0}).Load_Spectrum(0, y), 3013);
  EXPECT_EQ(ICalibSSA(nullptr).Load_Spectrum(0, y), 3011);
  EXPECT_EQ(CConcatenationSSW().Save_Spectrum(0, y), 3014);

  const auto indices = boost::make_shared<std::vector<int>>(3, 1);
  EXPECT_EQ(CMSnSSA(nullptr, nullptr, nullptr, error).Load_tValues(y), 3014);
  // Indices and precursor masses come together or not at all, and with one value for each
  // spectrum: two masses for three spectra give 3019.
  EXPECT_EQ(CMSnSSA(run, indices, nullptr, error).Load_tValues(y), 3014);
  EXPECT_EQ(CMSnSSA(run, indices, boost::make_shared<Values>(2), error).Load_tValues(y), 3019);
  const CMSnSSA view(run, indices, boost::make_shared<Values>(3, 500.0), error);
  double mz;
  EXPECT_EQ(view.Load_MZPrecursor(2, mz), 1);
  EXPECT_EQ(mz, 500.0);
  EXPECT_EQ(view.Load_MZPrecursor(3, mz), 3015);
}

TEST(Views, WeighRunsAlikeAndSplitWhatIsWritten) {
  HostRun three = SmallRun(), two = SmallRun();
  two.spectra.pop_back();
  CQTXError::ERRORCODES error;
  // Each run weighs one half, shared among its spectra: 1/2 / 2 = 0.25 and 1/2 / 3 = 1/6.
  EXPECT_EQ(CConcatenationSSA({&two, &three}, error).Get_WeightsRef(),
            (Values{0.25, 0.25, 1 / 6.0, 1 / 6.0, 1 / 6.0}));
  // Spectrum 3 lies behind the two of the first run, so it is written to 3 - 2 = 1 of the second.
  EXPECT_EQ(CConcatenationSSW(&two, &three, 2, 3, error).Save_Spectrum(3, {8, 9}), 1);
  EXPECT_EQ(three.spectra[1].y, (Values{8, 9}));
}

TEST(Views, RecalibrateChosenSpectra) {
  HostRun run = SmallRun();
  for (auto& spectrum : run.spectra) spectrum.calibrator = Linear(0, 1);
  // The first moves a mass by 0.5, from 100 to 100.5. The other is default-constructed and cannot
  // convert, so its spectrum comes back with code 100 and the masses of the source.
  const CCalibrator shifted = Linear(0.5, 1), unusable;
  ICalibSSA view(&run);
  EXPECT_TRUE(view.Set_Calibrator(1, &shifted));
  EXPECT_TRUE(view.Set_Calibrator(2, &unusable));
  EXPECT_FALSE(view.Set_Calibrator(3, &shifted));
  RunSpectrum spectrum;
  // Loads from a temporary copy, which must carry the new calibrators along.
  EXPECT_EQ(spectrum.Load(ICalibSSA(view), 1), 1);
  EXPECT_EQ(spectrum.x, (Values{100.5, 200.5}));
  EXPECT_TRUE(spectrum.calibrator == shifted);
  EXPECT_EQ(spectrum.Load(view, 2), 100);
  EXPECT_EQ(spectrum.x, (Values{100, 200}));
  EXPECT_FALSE(view.Set_Calibrator(2, nullptr));
  EXPECT_EQ(spectrum.Load(view, 2), 1);
}

TEST(Views, PassOnWhichSpectraAreFragmentSpectra) {
  const auto run = boost::make_shared<HostRun>(SmallRun());
  CQTXError::ERRORCODES error;
  const CMSnSSA told(run, boost::make_shared<std::vector<int>>(std::vector{-1, 0, -1}),
                     boost::make_shared<Values>(Values{0, 500, 0}), error);
  int index;
  double mz;
  EXPECT_EQ(ICalibSSA(&told).Load_MSMSIndex(1, index), 1);
  EXPECT_EQ(ICalibSSA(&told).Load_MZPrecursor(1, mz), 1);
  EXPECT_EQ(index, 0);
  EXPECT_EQ(mz, 500);
  // A plain run knows nothing of fragments: the index is still answered, as -1, but the precursor
  // is an error.
  EXPECT_EQ(ICalibSSA(run.get()).Load_MSMSIndex(1, index), 1);
  EXPECT_EQ(ICalibSSA(run.get()).Load_MZPrecursor(1, mz), 151);
  EXPECT_EQ(index, -1);
}

TEST(RunLoop, EndsAtAStopOrTheFirstFailure) {
  HostRun run = SmallRun();
  WatchingHost host;
  const auto walk = [&] {
    return ForEachSpectrum(run, LongOperation(&host, &host), [](auto...) { return 1; });
  };
  EXPECT_EQ(walk(), 1);
  // Progress is the share of spectra done before each one, so it never reaches 1 here.
  EXPECT_EQ(host.progress, (Values{0, 1 / 3.0, 2 / 3.0}));
  host.patience = 4;
  EXPECT_EQ(walk(), 3);
  run.failing = {2};
  EXPECT_EQ(walk(), 3011);
  // Spectrum 1 now lacks an intensity and is met before the failing spectrum 2, so its code wins.
  run.spectra[1].y.pop_back();
  EXPECT_EQ(walk(), 3019);
}

}  // namespace
}  // namespace ZELM::QTX
