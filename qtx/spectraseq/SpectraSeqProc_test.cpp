/*
 * Checks both baseline strategies through the public processor, and the pyramid of the
 * hierarchical one directly as well. BaseLineOf turns a single chromatogram into nodes, so that
 * expected values can be worked out by hand. For longer random runs, Blended, TriplesOf and Halved
 * form a plain reference that halves whole arrays level by level. The last test works with a host
 * and a reader that can stop, fail or throw, and checks the codes that come back.
 */
#include "qtx/spectraseq/SpectraSeqProc.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "qtx/spectraseq/internal/baselines/SpectrumPyramid.h"
#include "qtx/testing/Axis.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/Runs.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::Each;
using testing::Pointwise;
using Values = std::vector<double>;
using Hierarch = CHierarchBaseLineParameter;

struct Nodes {
  Values times, values;
};

// The baseline of one chromatogram, whose times are 0, 1, 2 and so on.
Nodes BaseLineOf(const Values& trace, const CParameter& settings) {
  const CSpectraSeqData run(Axis(0, 1, trace.size()), {100}, {trace},
                            CSpectraSeqData::LINEAR_INTERPOLATION, 0.1);
  // The class of the settings picks the mode, since a strategy refuses a parameter of another
  // class.
  const bool isHierarch = AsExactly<Hierarch>(settings) != nullptr;
  CQTXError::ERRORCODES error;
  const CSpectraSeqProc processor(
      isHierarch ? CSpectraSeqProc::HIERARCH_BASELINE : CSpectraSeqProc::CONST_BASELINE, settings,
      error);
  processor.ProcessData(run, error);
  EXPECT_EQ(error, 1);
  Nodes nodes;
  processor.GetResult(error).Get_tValues(nodes.times);
  processor.GetResult(error).Get_Trace(0, nodes.values);
  return nodes;
}

TEST(ConstRunBaseLine, IsAMedianOfMedians) {
  CSlidingBaseLineParameter settings;
  // The levels fit medians of three values that then count threefold. The plain median of 1, 3, 2,
  // 0, 0 would be 1, but the median 2 of the first three outweighs the two zeros left over.
  const std::pair<Values, double> cases[] = {{{7}, 7},
                                             {{4, 3, 0}, 3},
                                             {{0, 5, 0, 9}, 0},
                                             {{1, 3, 2, 0, 0}, 2},
                                             {{9, 7, 8, 1, 5, 6, 0}, 5},
                                             {{9, 7, 8, 1, 5, 6, 0, 2, 4, 0}, 5}};
  for (const auto& [trace, level] : cases)
    EXPECT_EQ(BaseLineOf(trace, settings).values, Values(2, level));
  EXPECT_EQ(BaseLineOf(Axis(0, 1, 244), settings).values, Values(2, 121));

  settings.Set_Flatness(1.0);
  EXPECT_EQ(BaseLineOf(Values(301), settings).times, Axis(0, 3, 101));
  // Four nodes bound three segments. The values fit the segments {3}, {1} and {2, 9} with the
  // lower medians 3, 1 and 2, where an inner node takes the lower of its two neighbours.
  EXPECT_EQ(BaseLineOf({3, 1, 2, 9}, settings).values, (Values{3, 1, 1, 2}));
}

using Triple = std::array<double, 3>;

// Replaces each value by a mean of its right neighbour and the previous output, in favour of the
// side that is closer to the value itself. The value only sets the weights, so a lone spike drops
// out: with p = 10, {10, 5000, 12} gives about 11 and {10, 10, 5000} gives 10.
Values Blended(const std::vector<Triple>& triples) {
  Values out = {(triples[0][0] + triples[0][1]) / 2};
  for (std::size_t i = 1; i < triples.size(); ++i) {
    const auto [a, b, r] = triples[i];
    const double p = out.back(), w1 = std::pow(a - b, 4), w2 = std::pow(r - b, 4);
    // When both neighbours equal the centre the weights vanish, and the plain mean avoids 0 / 0.
    const double value = w1 + w2 == 0.0 ? (r + p) / 2 : (r * w1 + p * w2) / (w1 + w2);
    // A rise to more than ten times the previous output is halved: after 1, a value of 20 becomes
    // 10.
    out.push_back(10 * p < value ? value / 2 : value);
  }
  return out;
}

// Reflects an index at either end without repeating the end point: -1 reads y[1], and the size n
// reads y[n - 2]. It reflects only once, so i may not reach further out than the array is long.
double Mirrored(const Values& y, int i) {
  return y[i < std::ssize(y) ? std::abs(i) : 2 * (y.size() - 1) - i];
}

std::vector<Triple> TriplesOf(const Values& y) {
  std::vector<Triple> triples;
  for (int i = 0; i < std::ssize(y); ++i)
    triples.push_back({Mirrored(y, i - 1), y[i], Mirrored(y, i + 1)});
  return triples;
}

// One level of the pyramid, on whole arrays.
Nodes Halved(Nodes level) {
  auto& [t, y] = level;
  const std::size_t n = y.size(), middle = n / 2;
  if (n % 2 == 0) {
    y[middle] = (y[middle] + y[middle - 1]) / 2;
    t[middle] = (t[middle] + t[middle - 1]) / 2;
  }
  std::vector<Triple> triples = TriplesOf(y);
  triples.back()[2] = y[n - 3];
  // An odd number of triples lets the steps of two below hit both ends: 12 points leave 11 triples
  // and give 6 values, and 7 points give 4.
  if (n % 2 == 0) triples.erase(triples.begin() + middle - 2);
  triples = TriplesOf(Blended(TriplesOf(Blended(triples))));
  Nodes half;
  for (std::size_t i = 0; i < triples.size(); i += 2) {
    half.values.push_back((triples[i][0] + triples[i][2]) / 4 + triples[i][1] / 2);
    // Behind the removed triple, and slightly before it, the times move up by one, so that the
    // last node keeps the end time. Six points at 0 to 5 give 0, 2.5 and 5.
    half.times.push_back(i == 0 ? t[0] : t[n % 2 == 0 && i + 4 >= middle ? i + 1 : i]);
  }
  return half;
}

TEST(HierarchRunBaseLine, LeavesNothingOfChemicalNoise) {
  const Values masses = Axis(400, 0.05, 400);
  Values noise(masses.size());
  for (int mass = 401; mass < 420; ++mass) Gaussian{double(mass), 0.1, 300}.AddTo(noise, 400, 0.05);
  HostRun run(ISpectraSeqAccess::PROFILE_SPECTRUM);
  for (int i = 0; i < 40; ++i) run.spectra.push_back({double(i), masses, noise});
  for (const double step : {0.03, 0.05}) {
    CSpectraSeqData data(&run, 0);
    data.Set_MassAccuracy(step);
    CQTXError::ERRORCODES error;
    const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, Hierarch(), error);
    processor.ProcessData(data, error);
    Values left = noise;
    processor.GetResult(error).Add_yValues(20, masses, left, CSpectraSeqData::ADD, -1, 1);
    // Only an upper bound is checked, because the baseline is an envelope and may lie above the
    // noise.
    EXPECT_THAT(left, Each(testing::Le(1e-6))) << step;
  }
}

TEST(HierarchRunBaseLine, EqualsThePlainEvaluationOnWholeArrays) {
  std::mt19937 random;
  for (const int size : {6, 7, 12, 33, 100, 256, 599}) {
    Values y(size);
    // The generator has its default seed, so each run of the test sees the same values, with about
    // one in twenty raised by 5000 as a peak.
    for (double& value : y) value = 10 + random() % 100 + (random() % 20 == 0 ? 5000 : 0);
    for (const int mode : {0, 1, 2}) {
      Nodes plain{Axis(0, 1, size), y};
      for (int i = 0; i < size && mode > 0; ++i) {
        double smooth = 0;
        for (int j = -3; j <= 3; ++j)
          smooth += Values{7, 6, 3, 1}[std::abs(j)] / 27 * Mirrored(y, i + j);
        // The weights 7 + 2 * (6 + 3 + 1) add up to 27, so a constant has no roughness. The factor
        // 2 must match the noise factor set below. Mode 1 takes the roughness alone, mode 2 adds
        // it to the intensity.
        plain.values[i] = (mode - 1) * y[i] + 2 * 5.75 * std::abs(y[i] - smooth);
      }
      // Below 256 spectra the length limits the segments, from there on the flatness of 0.05 does.
      // For 256 the limit is 6, and the points go 256, 128, 64, 32, 16, 8.
      const int segments = size < 256 ? std::max(1, size / 32 - 1) : 6;
      while ((std::ssize(plain.times) - 1) / 2 * 2 > std::max(segments, 2)) plain = Halved(plain);
      // Fewer than three segments end as a straight line between two nodes. The copy v is needed
      // because plain is overwritten from its own values.
      if (const Values v = plain.values; segments < 3) {
        plain = {{0, size - 1.0}, {(2 * v[0] + v[1]) / 3, (2 * v.back() + v[v.size() - 2]) / 3}};
      }
      Hierarch settings;
      settings.Set_Flatness(0.05);
      settings.Set_CalcMode(Hierarch::ENUM_HIERARCH_BASELINE_CALC_MODUS(mode));
      settings.Set_NoiseFactor(2);
      const Nodes nodes = BaseLineOf(y, settings);
      EXPECT_THAT(nodes.values, Pointwise(DoubleNear(1e-6), plain.values)) << size << " " << mode;
      EXPECT_EQ(nodes.times, plain.times) << size;
    }
  }
}

TEST(HierarchRunBaseLine, KeepsAConstantAndBothEndsForEveryLength) {
  for (unsigned int size = 4; size <= 600; ++size) {
    SpectrumPyramid pyramid(size, std::array{3, 4, 6, 11, 18}[size % 5]);
    Values spectrum;
    // The spectrum is filled anew for each call, so the test does not depend on what Add leaves in
    // it.
    for (unsigned int i = 0; i < size; ++i) pyramid.Add(i, spectrum = {8.0});
    const std::vector<BaseLineNode> nodes = pyramid.TakeNodes();
    EXPECT_EQ(nodes.front().time, 0);
    EXPECT_EQ(nodes.back().time, size - 1);
    for (const BaseLineNode& node : nodes) ASSERT_EQ(node.values, Values{8.0});
  }
}

TEST(HierarchRunBaseLine, CopesWithShortRunsAndMissingValues) {
  Hierarch settings;
  EXPECT_EQ(BaseLineOf({5, 5, 5}, settings).values, Values(3, 0.0));
  for (const int missing : {0, 1, 30, 99}) {
    Values y(100, 8.0);
    y[missing] = NAN;
    EXPECT_THAT(BaseLineOf(y, settings).values, Each(8.0));
  }
  settings.Set_CalcMode(Hierarch::ROUGHNESS);
  // With five spectra the whole intensity counts as roughness, 5.75 * 4 = 23, while with six a
  // constant has none.
  EXPECT_EQ(BaseLineOf(Values(5, 4.0), settings).values, Values(2, 23.0));
  EXPECT_EQ(BaseLineOf(Values(6, 4.0), settings).values, Values(2, 0.0));
}

TEST(SpectraSeqProc, ReadsOnceAndReportsStopsAndFailures) {
  HostRun reader(ISpectraSeqAccess::CONST_PROFILE_SPECTRUM);
  for (int i = 0; i < 20; ++i) reader.spectra.push_back({double(i), {100, 200}, {1, 2}});
  const CSpectraSeqData run(&reader, 1);
  WatchingHost host;
  Hierarch settings;
  settings.Set_CalcMode(Hierarch::INTENSITIES_AND_ROUGHNESS);
  settings.Set_IRequest(&host);
  settings.Set_IProgressEvent(&host);
  CQTXError::ERRORCODES error;
  // Mode 7 falls back to the medians, which refuse these settings but can still process a run
  // below.
  const CSpectraSeqProc medians(CSpectraSeqProc::E_SSPMode(7), settings, error);
  EXPECT_EQ(error, 1940);
  const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, settings, error);
  reader.spectra[3].y.clear();
  // The braced list copies both processors, so the copies are put to work here.
  for (const CSpectraSeqProc& copy : {processor, medians}) {
    reader.loads = 0;
    copy.ProcessData(run, error);
    EXPECT_EQ(error, 1);
    EXPECT_LE(reader.loads, 20);
  }
  // Only the hierarchical processor accepted the host, so the 20 steps come from its one pass.
  EXPECT_EQ(host.progress.size(), 20u);

  // The run reads through a pointer to the reader, so changes made to it here take effect at the
  // next ProcessData.
  reader.failing = {5};
  processor.ProcessData(run, error);
  EXPECT_EQ(error, 3011);
  host.patience = 50;
  processor.ProcessData(run, error);
  EXPECT_EQ(error, 3052);
  // One question more than the patience: the work ends at the first refusal.
  EXPECT_EQ(host.asked, 51);
  EXPECT_TRUE(processor.GetResult(error).Get_tValues(error).empty());
  reader.throwing = {6};
  EXPECT_ANY_THROW(processor.ProcessData(run, error));
  EXPECT_EQ(processor.Get_ErrorCode(), 3055);
  IRequest* left = nullptr;
  // Even after an exception, the request of the settings must not stay behind in the caller's run.
  EXPECT_FALSE(run.Get_IRequest(&left));
  medians.ProcessData(CSpectraSeqData(), error);
  EXPECT_EQ(error, 3031);
}

}  // namespace
}  // namespace ZELM::QTX
