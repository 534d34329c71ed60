/*
 * Attaches runs built in memory to the store and compares its axis, spectra and traces with values
 * worked out by hand or by a simpler search. The reader can fail, throw and count loads, and its
 * spectra can be changed after it is attached, because the store only points to it. Each run
 * therefore has to outlive the store that uses it. Plain numbers in the checks are error codes,
 * with 1 for success.
 */
#include "qtx/spectraseq/SpectraSeqData.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/testing/Axis.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ReaderFacts.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;
using Data = CSpectraSeqData;
constexpr auto kProfiles = ISpectraSeqAccess::PROFILE_SPECTRUM;
constexpr auto kLines = ISpectraSeqAccess::LINE_SPECTRUM;
constexpr auto kOneAxis = ISpectraSeqAccess::CONST_PROFILE_SPECTRUM;

// The spectra get the times 0, 1, 2 and so on, and each point has its own mass as its intensity.
// The expected centres of clusters below make use of that.
HostRun RunOfMasses(ISpectraSeqAccess::E_TypeOfSpectrum type, const std::vector<Values>& masses) {
  HostRun run(type);
  for (const Values& x : masses) run.spectra.push_back({double(run.spectra.size()), x, x});
  return run;
}

Values AxisOf(const Data& data) {
  Values x;
  EXPECT_EQ(data.Get_xValues(x), 1);
  return x;
}

// Weight 1 and weight 0 for what is there give the run's own spectrum at that time, on the masses
// x.
Values At(const Data& data, double time, const Values& x, Data::E_AddMode mode = Data::REPLACE) {
  Values y;
  EXPECT_EQ(data.Add_yValues(time, x, y, mode, 1.0, 0.0), 1);
  return y;
}

TEST(SpectraSeqData, ReportsTheLastAttachment) {
  HostRun run = SmallRun(kOneAxis);
  Data data(nullptr, 0);
  Values y;
  // A null reader leaves the store as if nothing had been attached.
  EXPECT_EQ(data.Get_Spectrum(0, y), 3031);
  EXPECT_EQ(data.Set_SpectraSeqAccess(&run, 0), 3032);
  EXPECT_EQ(data.Set_SpectraSeqAccess(&run, 1), 1);
  run.throwing = {1};
  EXPECT_ANY_THROW(data.Get_Spectrum(1, y));
  EXPECT_EQ(data.Get_ErrorCode(), 3033);
  // Other spectra can still be read, though the code of the exception stays until the next
  // attachment.
  EXPECT_EQ(data.Get_Spectrum(2, y), 1);
  run.throwing = {};
  // Attaching still succeeds with a calibrator that differs from the others; it is reported with
  // the first spectrum asked for.
  run.spectra[1].calibrator = Linear(0, 1);
  EXPECT_EQ(data.Set_SpectraSeqAccess(&run, 1), 1);
  EXPECT_EQ(data.Get_Spectrum(0, y), 3034);
  // A run was read before, so now the code of the reader comes through instead of 3031.
  EXPECT_EQ(data.Set_SpectraSeqAccess(nullptr, 1), 3011);
}

TEST(SpectraSeqData, InterpolatesInTimeAndMass) {
  const std::vector<Values> traces = {{1, 3}, {8, 4}, {2, 2}};
  auto source = std::make_unique<Data>(Values{1.5, 2}, Values{100, 101, 102}, traces,
                                       Data::LINEAR_INTERPOLATION, 0.5);
  Data data = *source;
  // The copy has to keep the traces alive by itself.
  source.reset();
  // Time 0 is before the run and gives the first spectrum, {1, 8, 2}. Mass 101.5 lies halfway
  // between 8 and 2 and gives 5, while 99 and 300 take the values at the ends.
  EXPECT_EQ(At(data, 0, {101.5, 99, 100.5, 300, 101}), (Values{5, 1, 4.5, 2, 8}));
  Values y = {10, 10};
  // 1.625 is a quarter of the way from 1.5 to 2, so the spectrum is {1.5, 7, 2}. Twice 10 less 1.5
  // is 18.5, and less 7 is 13. The third mass has no place in y and is ignored.
  data.Add_yValues(1.625, {100, 101, 102}, y, Data::ADD, -1, 2);
  EXPECT_EQ(y, (Values{18.5, 13}));
  data.Set_iParameter(Data::WINDOW_MAXIMUM, 0.5);
  // The last spectrum is {3, 4, 2}. The window around 101.6 reaches from 101.1 to 102.1 and holds
  // only the 2; the one around 101.5 just reaches the 4 at 101.
  EXPECT_EQ(At(data, 9, {101.6, 101.5, 100.5, 100.2, 500}), (Values{2, 4, 4, 3, 2}));

  Values times, x;
  std::vector<Values> back;
  Data::ENUM_INTERPOLATION_MODE mode;
  double accuracy;
  EXPECT_EQ(data.Get_Data(times, x, back, mode, accuracy), 1);
  EXPECT_EQ(back, traces);
  const ScratchFolder folder;
  EXPECT_EQ(data.Dump(Data::DUMP_SPECTRA, "base_"), 1);
  EXPECT_EQ(folder.Read("base_1.5.dat"), "100 1\n101 8\n102 2\n");
}

TEST(SpectraSeqData, LoadsEachNodeOnceInTimeOrder) {
  HostRun run = SmallRun(kOneAxis);
  const Data data(&run, 1);
  run.spectra[2].y.pop_back();
  run.loads = 0;
  for (double time = 0; time < 4; time += 0.1) At(data, time, {100, 200});
  // Forty requests for three loads are possible only if both neighbours of a time are kept from
  // one request to the next.
  EXPECT_LE(run.loads, 3);
  // The last spectrum has lost its second point, which counts as 0.
  EXPECT_EQ(At(data, 3, {100, 200}), (Values{5, 0}));
}

TEST(SpectraSeqData, LaysProfilesOnAnEvenAxisInAnyOrderAndAfterFailures) {
  std::mt19937 random;
  std::uniform_real_distribution<double> uniform;
  HostRun run(kProfiles);
  for (int i = 0; i < 6; ++i) {
    auto& spectrum = run.spectra.emplace_back(HostRun::Spectrum{double(i), {}, {}});
    for (double mass = 100 + 5 * uniform(random); mass < 120 + i;
         mass += 0.1 + 0.15 * uniform(random)) {
      spectrum.x.push_back(mass);
      spectrum.y.push_back(uniform(random));
    }
  }
  const Data data(&run, 0);
  const Values axis = AxisOf(data);
  // The strongest point within 0.22 of the mass. Neighbouring points are at most 0.25 apart, so
  // inside a spectrum there is always one. The fallback serves the ends: below the first point it
  // yields the first intensity, above the last point the last.
  const auto expected = [&](unsigned int i, double mass) {
    const auto& [time, x, y, calibrator] = run.spectra[i];
    double strongest = -1, next = y.back();
    for (int k = x.size() - 1; k >= 0; --k) {
      if (std::abs(x[k] - mass) <= 0.22) strongest = std::max(strongest, y[k]);
      if (x[k] > mass) next = y[k];
    }
    return strongest >= 0 ? strongest : next;
  };
  Values y;
  for (int request = 0; request < 100; ++request) {
    const unsigned int i = random() % 6;
    run.failing = {unsigned(random() % 6)};
    // Only the spectrum that fails now may give an error. It may also succeed from memory, and an
    // earlier failure must not spoil later answers.
    if (data.Get_Spectrum(i, y) != 1) {
      EXPECT_TRUE(run.failing.contains(i));
      continue;
    }
    for (std::size_t k = 0; k < axis.size(); ++k) ASSERT_EQ(y.at(k), expected(i, axis[k]));
  }
  run.failing = {};
  EXPECT_EQ(data.Get_Trace(40, y), 1);
  for (unsigned int i = 0; i < 6; ++i) EXPECT_EQ(y.at(i), expected(i, axis[40]));
  EXPECT_EQ(data.Get_Trace(axis.size(), y), 3018);
}

TEST(SpectraSeqData, LosesNoPointBetweenTwoOfItsAxis) {
  HostRun run(kProfiles);
  const Values masses = Axis(400, 0.05, 100);
  for (int i = 0; i < 99; ++i) {
    run.spectra.push_back({double(i), masses, Values(100)});
    // Spectrum i has a single peak, at its point i, so a lost point shows as a maximum of 0.
    run.spectra[i].y[i] = 1;
  }
  for (const double step : {0.05, 0.1, 0.2, 0.3}) {
    Data data(&run, 0);
    data.Set_MassAccuracy(step);
    Values y;
    for (int i = 0; i < 99; ++i) {
      data.Get_yValues(i, y);
      ASSERT_EQ(std::ranges::max(y), 1) << masses[i];
    }
  }
}

// Each shows in the points within the mass accuracy.
TEST(SpectraSeqData, KeepsScatteredIonsApart) {
  for (const Values& ions :
       {Values{412.3, 455.1, 503.8, 611.2, 640}, {412.3, 455.1, 503.8, 560, 640}, {412, 640}}) {
    const HostRun run(kProfiles, {{0, ions, Values(ions.size(), 1)}});
    Data data(&run, 0);
    data.Set_MassAccuracy(0.05);
    Values y;
    data.Get_yValues(0, y);
    // An ion reaches 0.05 to either side and so covers at most three points of an axis with that
    // step. Were the gaps filled instead, thousands of points between 412 and 640 would count.
    EXPECT_LE(std::accumulate(y.begin(), y.end(), 0.0), 3 * ions.size());
  }
}

TEST(SpectraSeqData, KeepsCompleteScansAsTheyAreAmongOthersWithGaps) {
  HostRun run(kProfiles);
  // Writes a scan with an intensity of 7 throughout and keeps the points whose count leaves a
  // remainder of 0 to 3. With 50 for the last argument these are 4 points in 50; with 1 it is
  // every point.
  const auto scan = [&](double lowest, double stepBelow500, double stepAbove, int every) {
    auto& [time, x, y, calibrator] = run.spectra.emplace_back(HostRun::Spectrum{});
    time = run.spectra.size();
    int k = 0;
    for (double mass = lowest; mass < 600; mass += mass < 500 ? stepBelow500 : stepAbove) {
      if (++k % every > 3) continue;
      x.push_back(mass);
      y.push_back(7);
    }
  };
  scan(400, 0.02, 0.02, 50);
  scan(400, 0.1, 0.1, 1);
  // The step changes at 500, from five times the mass accuracy to the accuracy itself. Neither
  // part may be taken for a row of gaps.
  scan(400, 0.1, 0.02, 1);
  Data data(&run, 0);
  data.Set_MassAccuracy(0.02);
  Values y;
  data.Get_yValues(0, y);
  EXPECT_LT(std::accumulate(y.begin(), y.end(), 0.0), 0.11 * 7 * y.size());
  for (const int complete : {1, 2}) {
    data.Get_yValues(complete, y);
    y.resize(y.size() - 5);  // the scans end a little apart
    EXPECT_THAT(y, testing::Each(DoubleNear(7, 1e-9)));
  }
}

TEST(SpectraSeqData, FindsPeaksInProfilesThatDescend) {
  const Values masses = {102, 101, 100, 99, 98}, y = {0, 0, 0, 7, 0};
  for (const auto type : {kProfiles, kOneAxis}) {
    const HostRun run(type, {{0, masses, y}});
    Data data(&run, 1);
    data.Set_MassAccuracy(0.5);
    // The peak of 7 is at 99, the fourth point of the descending masses. A search that takes the
    // masses to ascend would miss it.
    EXPECT_EQ(At(data, 0, {98, 99, 100}, Data::REPLACE_BY_NEAREST), (Values{0, 7, 0}));
  }
}

TEST(SpectraSeqData, RefusesAnAxisFarLongerThanItsSpectra) {
  // From 500 to 9e6 in steps of 0.1 takes about 90 million points, for five points in the run.
  const HostRun run = RunOfMasses(kProfiles, {{500, 501, 9e6}, {500, 500.3}});
  unsigned int size;
  for (const double accuracy : {0.1, 0.0, 1e-6}) {
    Data data(&run, 0);
    data.Set_MassAccuracy(accuracy);
    EXPECT_EQ(data.Get_SizeOfSpectrum(size), CQTXError::QTX_ALLOC);
  }
}

TEST(SpectraSeqData, BuildsItsAxisAgainAfterAStopOrARefusal) {
  const HostRun run = RunOfMasses(kProfiles, {{100, 200.5}, {}, {150, 300}});
  Data data(&run, 0);
  WatchingHost host;
  host.patience = 1;
  data.Set_IRequest(&host);
  unsigned int size;
  EXPECT_EQ(data.Get_SizeOfSpectrum(size), 3052);
  // A negative accuracy becomes 0, which no even axis can have as its step, so the code is that of
  // a refusal.
  data.Set_MassAccuracy(-5);
  EXPECT_EQ(data.Get_SizeOfSpectrum(size), 2);
  data.Set_MassAccuracy(0.5);
  EXPECT_EQ(data.Get_SizeOfSpectrum(size), 1);
  // From 100 to 300 in steps of 0.5 there are 400 steps and thus 401 points. The empty spectrum
  // adds nothing.
  EXPECT_EQ(size, 401u);

  const HostRun empty = RunOfMasses(kLines, {{}});
  EXPECT_EQ(At(Data(&empty, 0), 0, {100}), Values{0});
}

TEST(SpectraSeqData, GathersLinesIntoClusters) {
  // The default accuracy of 0.22 applies. In the first case 100 and 100.1 meet at 100.05, and
  // 100.3 is 0.25 away from that, so it starts its own cluster. The last case has masses out of
  // order and some that are not finite, which leave no mark on the axis.
  const std::pair<std::vector<Values>, Values> cases[] = {
      {{{100}, {100.1}, {100.3}}, {100.05, 100.3}},
      {{{100, 100.3}, {100.3}, {100.12}}, {100, 100.24}},  // the trace that goes on wins
      {{{100, 100.3}, {100.3}, {}, {}, {}, {}, {}, {100.12}}, {100.06, 100.3}},  // then the nearer
      {{{100}, {100.2}, {100.31}, {100.38}}, {100.17}},
      // Drifted together to 100 and 100.195, whose lines have intensities of 100 and 200.39.
      {{{100, 101}, {100.24}, {100.15}}, {100 + 0.195 * 200.39 / 300.39, 101}},
      {{{300, NAN, 100, 200}, {200.1, INFINITY, 100.1}}, {100.05, 200.05, 300}},
  };
  for (const auto& [masses, axis] : cases) {
    const HostRun run = RunOfMasses(kLines, masses);
    EXPECT_THAT(AxisOf(Data(&run, 0)), Pointwise(DoubleNear(1e-9), axis));
  }
  const HostRun run(kLines, {{0, {100, 100.3}, {1, 5}}});
  // For 100.1 the neighbour at 100.3 is within 0.22 and its 5 beats the 1 of the nearest point.
  // For 100.6 even the nearest is 0.3 away, which gives 0.
  EXPECT_EQ(At(Data(&run, 0), 0, {100.1, 100.6}), (Values{5, 0}));
  EXPECT_EQ(At(Data(&run, 0), 0, {100.1, 100.6}, Data::REPLACE_BY_NEAREST), (Values{1, 0}));
}

TEST(SpectraSeqData, KeepsTheTraceOfAnIonWhoseMassScatters) {
  std::mt19937 random;
  HostRun run(kLines);
  Values trace;
  for (int i = 0; i < 100; ++i) {
    trace.push_back(1 + i);
    // The masses spread over almost 0.4, more than the accuracy, yet have to end in one cluster
    // beside the one at 401.
    run.spectra.push_back({double(i), {400 + 0.004 * (random() % 100), 401}, {trace[i], 7}});
  }
  const Data data(&run, 0);
  EXPECT_EQ(AxisOf(data).size(), 2u);
  Values found;
  data.Get_Trace(0, found);
  EXPECT_EQ(found, trace);
}

// Nine weak lines at 100.2 and ten at 99.9 surround one strong line at 100. Intensities that are
// zero, negative or not a number must not keep it from being found at its own mass.
TEST(SpectraSeqData, FindsAnIonAtItsMassAmongManyWeakLines) {
  for (const double weak : {1.0, 0.0, -1.0, double(NAN)}) {
    HostRun run(kLines, {{0, {100}, {1000}}});
    for (int i = 1; i < 20; ++i)
      run.spectra.push_back({double(i), {i < 10 ? 100.2 : 99.9}, {weak}});
    const Data data(&run, 0);
    EXPECT_EQ(At(data, 0, {100}, Data::REPLACE_BY_NEAREST), Values{1000}) << weak;
  }
}

TEST(SpectraSeqData, FindsEveryLineAmongManyClusters) {
  constexpr int kMasses = 1500;
  std::mt19937 random;
  HostRun run(kLines);
  std::vector<Values> expected(40, Values(kMasses));
  for (int i = 0; i < 40; ++i) {
    auto& spectrum = run.spectra.emplace_back(HostRun::Spectrum{double(i), {}, {}});
    for (int line = 0; line < (i < 39 ? 3 * i : kMasses); ++line) {
      // The last spectrum has each mass once, so all 1500 clusters exist and k is also the index
      // on the axis. The others draw masses at random, unsorted and with repeats, of which the
      // strongest counts.
      const int k = i < 39 ? random() % kMasses : line;
      spectrum.x.push_back(k + 0.001 * (random() % 100));
      spectrum.y.push_back(1 + random() % 100);
      expected[i][k] = std::max(expected[i][k], spectrum.y.back());
    }
  }
  const Data data(&run, 0);
  Values y;
  for (int i = 39; i >= 0; --i) {
    EXPECT_EQ(data.Get_Spectrum(i, y), 1);
    ASSERT_EQ(y, expected[i]);
  }
  EXPECT_EQ(data.Get_Spectrum(40, y), 3015);
  data.Get_Trace(700, y);
  for (int i = 0; i < 40; ++i) EXPECT_EQ(y.at(i), expected[i][700]);
}

TEST(FractionalPositions, AreFoundInAnyOrder) {
  Values positions;
  // The result is an index with a fraction: 3 lies halfway between the points 1 and 2 and gives
  // 1.5. For the repeated 4 the first index is given, while 6 is counted from the second, 3 + 2/4
  // = 3.5. Values outside are held at the ends, and NAN gives 0.
  FractionalPositions(Values{1, 2, 4, 4, 8}, Values{9, 3, 1.5, 4, 6, 0, NAN, 7}, positions);
  EXPECT_EQ(positions, (Values{4, 1.5, 0.5, 2, 3.5, 0, 0, 3.75}));
}

}  // namespace
}  // namespace ZELM::QTX
