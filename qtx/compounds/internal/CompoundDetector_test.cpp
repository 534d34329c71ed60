/*
 * Tests the building, extending and pruning of mass traces and the handling of charge patterns.
 * Some tests use small inputs with results worked out by hand; two others run random input through
 * the real code and through a slow, plain counterpart and expect equal results. The random
 * generators keep their default seed, so each run of the tests sees the same numbers. Small
 * helpers build the traces and patterns, and time mostly equals the spectrum index, which lets the
 * expected values be read off directly.
 */
#include "qtx/compounds/internal/CompoundDetector.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>
#include <numeric>
#include <random>
#include <ranges>

#include "qtx/testing/Runs.h"

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;
using Trace = boost::shared_ptr<CCompoundCluster>;

// Neither progress nor a request is attached, so the calls run unobserved.
const LongOperation kUnwatched(nullptr, nullptr);

// The times are 0, 1, 2 and so on, which makes a retention time equal to its spectrum index.
std::vector<double> Times(int count) {
  std::vector<double> times(count);
  std::iota(times.begin(), times.end(), 0.0);
  return times;
}

// Both ends are included: 10 to 19 gives ten points of intensity 1.
Trace Level(double mass, unsigned int first, unsigned int last) {
  const auto trace = boost::make_shared<CCompoundCluster>();
  for (unsigned int i = first; i <= last; ++i) trace->Add_Point(mass, 1.0, 1.0, i);
  return trace;
}

// Looks at all open traces for every point.
void AddPlainly(std::vector<Trace>& open, const TracePoint& point, unsigned int spectrum) {
  const auto distance = [&](const Trace& trace) {
    return std::abs(trace->Get_Mass() - point.mass);
  };
  Trace lower, upper;
  for (const Trace& trace : open) {
    if (trace->Get_Mass() < point.mass) {
      // Of several traces with the same mass the last becomes the lower one, while the upper one
      // is the first. These are the neighbours that the finger of OpenTraces has on its two sides.
      if (!lower || trace->Get_Mass() >= lower->Get_Mass()) lower = trace;
    } else if (!upper || trace->Get_Mass() < upper->Get_Mass()) {
      upper = trace;
    }
  }
  Trace best = upper ? upper : lower;
  // A trace at exactly the mass of the point is the upper one and wins without a comparison.
  if (lower && upper && distance(upper) > 0.0) {
    const bool areBothNear = std::max(distance(lower), distance(upper)) <= point.tolerance;
    // With equally many points the lower trace wins, as it does at equal distances.
    if (areBothNear ? lower->Get_NumberOfPoints() >= upper->Get_NumberOfPoints()
                    : distance(lower) <= distance(upper)) {
      best = lower;
    }
  }
  if (best && distance(best) < point.tolerance) {
    best->Add_Point(point.mass, point.intensity, 0.0, spectrum);
    // The trace leaves its place and is appended again, so among equal masses the one extended
    // last comes last. Insert in OpenTraces keeps the same order, and without it the two searches
    // would pick different traces.
    std::erase(open, best);
  } else {
    best = boost::make_shared<CCompoundCluster>(point.mass, point.intensity, 0.0, spectrum);
  }
  open.push_back(best);
}

TEST(OpenTraces, EqualAPlainSearch) {
  using Points = std::pair<std::vector<unsigned int>, std::vector<double>>;
  std::mt19937 random;
  OpenTraces open;
  TraceMap closed;
  std::vector<Trace> plain;
  std::vector<double> noise, plainNoise;
  std::multiset<Points> expected, found;
  for (unsigned int i = 0; i < 600; ++i) {
    std::vector<double> masses(random() % 12);
    // The masses lie on a grid of 0.25 from 100 to 109.75 and the tolerances are multiples of the
    // same step. Equal masses, equal distances and points right at the tolerance are therefore
    // frequent.
    for (double& mass : masses) mass = 100.0 + 0.25 * (random() % 40);
    // Every fifth spectrum stays unsorted, which forces the finger to go back as well as forward.
    if (i % 5 != 0) std::ranges::sort(masses);
    for (const double mass : masses) {
      const TracePoint point{mass, 1.0 * (random() % 3), 0.25 * (1 + random() % 3), 0.0, 0.0};
      open.Add(point, i);
      AddPlainly(plain, point, i);
    }
    open.Close(std::int64_t{i} - 1, 4, closed, noise);
    std::erase_if(plain, [&](const Trace& trace) {
      // This is the same limit as in Close, written without a subtraction that would wrap at i =
      // 0. At i = 10 a trace last seen in spectrum 8 goes and one seen in 9 stays.
      if (trace->Get_LastSpectrumIndex() + 2 > i) return false;
      // A trace from spectrum 5 to 7 spans three spectra and counts as noise; one from 5 to 8 is
      // kept.
      if (trace->Get_LastSpectrumIndex() + 1 < trace->Get_FirstSpectrumIndex() + 4) {
        trace->Get_IsolatedIntensities(plainNoise);
      } else {
        expected.emplace(trace->Get_SpectrumIndices(), trace->Get_Masses());
      }
      return true;
    });
  }
  for (const auto& [mass, trace] : closed)
    found.emplace(trace->Get_SpectrumIndices(), trace->Get_Masses());
  // Two empty sets would be equal too, so the comparison needs a fair number of closed traces to
  // mean something.
  EXPECT_GT(found.size(), 100u);
  EXPECT_EQ(found, expected);
  // The two sides close traces in a different order, one by mass and the other by last extension,
  // so only the values can agree.
  EXPECT_TRUE(std::ranges::is_permutation(noise, plainNoise));
}

TEST(CompoundDetector, APeakIsFoundWhereverTheEvaluationsFall) {
  CCompoundDetectionParameter parameter;
  parameter.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, {});
  CCompoundDetectionV1Imp detector;
  detector.SetParameter(parameter);
  // The first evaluation comes when the spectrum with index 199 is due, so 199, 200 and 201 lie
  // around it. With 215 spectra the peak covers 193 to 211 and is still open at that moment.
  for (const int count : {0, 1, 199, 200, 201, 215}) {
    // A peak just before the end, noise of 7 in every spectrum, and points that are none.
    const auto run = boost::make_shared<HostRun>(ISpectraSeqAccess::LINE_SPECTRUM);
    for (int i = 0; i < count; ++i) {
      // The first point has no mass, and the last has no intensity outside the peak, so both are
      // dropped. The middle one moves by 1 in mass with every spectrum and supplies the noise.
      auto& spectrum = run->spectra.emplace_back(
          HostRun::Spectrum{1.0 * i, {NAN, 100.0 + i, 400.0}, {5.0, 7.0, NAN}});
      // Nine spectra on either side of the apex give the 19 points expected below. A single
      // spectrum lies 12 away from its apex at -12 and gets no part of the peak.
      if (const int k = i - (count - 13); std::abs(k) <= 9) {
        spectrum.y[2] = 1e4 * std::exp(-k * k / 18.0);
      }
    }
    TraceMap traces;
    double noise;
    ASSERT_EQ(detector.BuildMassTraces(run, nullptr, Times(count), traces, noise, kUnwatched), 1);
    ASSERT_EQ(traces.size(), count > 1 ? 1u : 0u) << count;
    // The value of 7 belongs to the only valid point, so the median and the lowest intensity
    // agree.
    if (count == 1) {
      EXPECT_EQ(noise, 7.0);
    }
    if (traces.empty()) continue;
    EXPECT_EQ(traces.begin()->second->Get_NumberOfPoints(), 19u);
    EXPECT_NEAR(traces.begin()->second->Get_ChromPeakFinderResult().Get_RetTime(), count - 13,
                0.01);
  }
}

TEST(CompoundDetector, ATraceIsExtendedAsFarAsTheRunGoes) {
  const CCompoundDetectionV1Imp detector;
  std::vector<double> x, y;
  detector.ExtendTrace({4, 2, 6}, {1, 2, 4}, y, Times(9), x, 2);
  // Two spectra follow the last point at 4, but only one precedes the first at 1, because the run
  // begins there.
  EXPECT_THAT(x, ElementsAre(0, 1, 2, 3, 4, 5, 6));
  // Spectrum 3 has no point and gets 4, the mean of its neighbours 2 and 6. The added ends get 2.
  EXPECT_THAT(y, ElementsAre(2, 4, 2, 4, 6, 2, 2));
  x = y = {};
  detector.ExtendTrace({4, 2}, {3, 4}, y, Times(9), x, 2);
  // A trace of just two points comes back without added spectra.
  EXPECT_THAT(y, ElementsAre(4, 2));
}

TEST(CompoundDetector, PruningKeepsWhatLiesBesidePeaksAndOpenTraces) {
  tagChromPeakFinderResult peak;
  // The peak covers spectra 20 to 30. The neighbours at 497 and 503 end at 19 and begin at 31, so
  // they just touch it, while those at 498 and 502 miss it by one more spectrum. The trace at
  // 496.5 overlaps in time but is 3.5 away in mass.
  peak.Set_RetTimeStart(19.5);
  peak.Set_RetTimeEnd(30.0);
  TraceMap traces;
  for (const Trace& trace :
       {Level(500, 10, 40), Level(496.5, 20, 25), Level(497, 10, 19), Level(498, 10, 18),
        Level(503, 31, 35), Level(502, 32, 35), Level(600, 5, 9), Level(601, 5, 8)}) {
    traces.emplace(trace->Get_Mass(), trace);
  }
  traces.find(500)->second->Set_FoundPeak(peak);
  KeptTraces kept;
  const auto prune = [&](const std::vector<OpenTraces::Entry>& open) {
    CompoundDetector::PruneClosedTraces(Times(50), traces, kept, open, kUnwatched);
    // A survivor may be in either map, so both are joined; the multimap also puts the masses in
    // order.
    TraceMap all = kept.traces;
    all.insert(traces.begin(), traces.end());
    const auto masses = std::views::keys(all);
    return std::vector(masses.begin(), masses.end());
  };
  // The open trace at 602 begins in spectrum 9, where the one at 600 ends. The trace at 601 ends
  // in 8 and goes.
  EXPECT_THAT(prune({{300, 0, 45, nullptr}, {602, 9, 45, nullptr}}),
              ElementsAre(497, 500, 503, 600));
  // With no open trace beside it, 600 has lost its reason to stay.
  EXPECT_THAT(prune({}), ElementsAre(497, 500, 503));
  traces.emplace(501, Level(501, 25, 48));  // closed long after the peak beside it
  EXPECT_THAT(prune({}), ElementsAre(497, 500, 501, 503));
}

TEST(CompoundCluster, ItsHeightInAPatternIsThatOfAProjection) {
  CCompoundCluster reference(500, 1, 0, 1), isotope(501, 9, 0, 0);
  reference.Add_Point(500, 3, 0, 2);
  isotope.Add_Point(502, 1, 0, 1);
  isotope.Add_Point(504, 1, 0, 2);
  isotope.Define_PeakFinderResult(&reference, 3.0, 1, 5, 0.5);
  // Only spectra 1 and 2 lie in the range, with equal intensities, so the mass is the mean of 502
  // and 504.
  EXPECT_EQ(isotope.Get_PeakFinderResult().m_dMass, 503.0);
  // The products of intensities at common spectra give 1 * 1 + 3 * 1 = 4, and the squares of the
  // reference 1 + 9 = 10. The height is 3 * 4 / 10 = 1.2, which over a noise of 0.5 makes 2.4.
  EXPECT_DOUBLE_EQ(isotope.Get_PeakFinderResult().m_dSNRatio, 3.0 * 4 / 10 / 0.5);
  // There are no points in spectra 7 to 9, so the whole trace counts: its mean mass weighted by
  // intensity, and its highest point.
  isotope.Define_PeakFinderResult(&reference, 3.0, 7, 9, 0.5);
  EXPECT_EQ(isotope.Get_PeakFinderResult().m_dMass, (9 * 501.0 + 502 + 504) / 11);
  EXPECT_EQ(isotope.Get_PeakFinderResult().m_dIntensity, 9.0);
}

// A pattern whose first isotope lies at the mass, made of the traces with these numbers.
CCompound Pattern(double mass, unsigned int charge, const std::vector<unsigned int>& traces,
                  double time = 50.0, double height = 1.0, double offset = 0.0) {
  tagChromPeakFinderResult peak;
  peak.Set_RetTime(time);
  peak.Set_RetTimeStart(time - 2.0);
  peak.Set_RetTimeEnd(time + 2.0);
  peak.Set_WidthStart(time - 2.0);
  peak.Set_WidthEnd(time + 2.0);
  peak.Set_Intensity(height);
  CCompoundChargeState state;
  for (const unsigned int trace : traces) {
    tagPeakFinderResult line;
    line.Set_Mass(mass + state.Get_NumberOfIsotopes() * (1.00235 / std::max(charge, 1u) + offset));
    CCompoundIsotope isotope(line.m_dMass, 0.0, trace);
    isotope.Set_PeakFinderResult(line);
    isotope.Set_ChromPeakFinderResult(peak);
    CompoundEditor::AddIsotope(state, isotope);
  }
  CompoundEditor::SetPattern(state, charge, 1, 0.0);
  return CCompound(state);
}

// The charges of each compound, a blank behind it.
std::string Charges(const Compounds& compounds) {
  std::string text;
  for (const CCompound& compound : compounds) {
    // One compound with charges 1 and 2 gives "12 ", two compounds with one charge each give "1 2
    // ".
    for (const auto& state : compound.Get_CompoundChargeStates())
      text += std::to_string(state.Get_Charge());
    text += ' ';
  }
  return text;
}

TEST(CompoundDetector, TheLongerOrMoreRegularPatternWinsAConflict) {
  // In the second case the peaks are 3 apart in time, so nothing conflicts. Patterns of 4 and 3
  // traces coexist while they share one trace, but with two shared the shorter goes. At equal
  // length the pattern without an offset wins. The last case has no conflict at all, yet a charge
  // of 2 resting on two traces is dropped, while charges 1 and 0 may rest on one.
  const struct {
    Compounds compounds;
    const char* left;
  } cases[] = {
      {{Pattern(500, 2, {1, 2, 3, 4, 5, 6}), Pattern(500, 1, {1, 3, 5})}, "2 "},
      {{Pattern(500, 2, {1, 2, 3, 4, 5, 6}, 53.0), Pattern(500, 1, {1, 3, 5})}, "2 1 "},
      {{Pattern(500, 2, {1, 2, 3}), Pattern(500, 1, {1, 3, 5, 7, 9})}, "1 "},
      {{Pattern(500, 2, {1, 2, 3, 4}), Pattern(500, 1, {4, 8, 9})}, "2 1 "},
      {{Pattern(500, 2, {1, 2, 3, 4}), Pattern(500, 1, {2, 4, 9})}, "2 "},
      {{Pattern(500, 2, {1, 2}), Pattern(500, 1, {2})}, ""},
      {{Pattern(500, 2, {1, 2, 3}), Pattern(500, 1, {1, 3, 5}, 50, 1, 0.001)}, "2 "},
      {{Pattern(500, 2, {1, 2, 3}, 50, 1, 0.001), Pattern(500, 1, {1, 3, 5})}, "1 "},
      {{Pattern(500, 2, {1, 2}), Pattern(600, 1, {5}), Pattern(700, 0, {6})}, "1 0 "},
  };
  // The binding copies each case, so the call can change the list.
  for (auto [compounds, left] : cases) {
    CCompoundDetectionV1Imp().ResolveChargeConflicts(compounds);
    EXPECT_EQ(Charges(compounds), left);
  }
}

TEST(CompoundDetector, ConflictsEqualAComparisonOfAllPairs) {
  struct Plain {
    double mass, time;
    unsigned int charge;
    std::vector<unsigned int> traces;
    double offset;
    bool isGone = false;
  };
  std::mt19937 random;
  std::vector<Plain> all;
  Compounds compounds;
  for (int i = 0; i < 300; ++i) {
    const unsigned int first = random() % 400, charge = 1 + random() % 4;
    // The mass follows the first trace, so patterns that share traces are also close in mass. The
    // small terms with i make masses and offsets distinct, which leaves no ties in the order or in
    // the regularity.
    Plain& plain = all.emplace_back(
        Plain{500.0 + 0.1 * first + 1e-6 * i, 50.0 + random() % 4, charge, {}, 1e-5 * (1 + i)});
    for (unsigned int k = 0, count = 2 + random() % 4; k < count; ++k)
      plain.traces.push_back(first + k * (5 - charge));
    compounds.push_back(Pattern(plain.mass, charge, plain.traces, plain.time, 1.0, plain.offset));
  }
  std::vector<Plain*> byMass;
  for (Plain& plain : all) byMass.push_back(&plain);
  // The order of the partners matters, because a pattern that is gone no longer takes part as one.
  std::ranges::sort(byMass, {}, &Plain::mass);
  for (Plain& c : all) {
    if (c.isGone) continue;
    for (Plain* o : byMass) {
      const std::size_t shared = std::ranges::count_if(
          o->traces, [&](unsigned int trace) { return std::ranges::count(c.traces, trace) > 0; });
      // Each pair is judged once, from its lower charge, and only if the peaks are at most 2
      // apart.
      if (o->isGone || o->charge <= c.charge || std::abs(o->time - c.time) > 2.0 || shared == 0)
        continue;
      const std::size_t a = c.traces.size(), b = o->traces.size(),
                        d = std::max(a, b) - std::min(a, b);
      if (d == 1 && b == 2) o->isGone = true;
      // Lengths 5 and 4 conflict from two shared traces on, since 5 / 2 is 2. Lengths further
      // apart need just one.
      if (d > 1 || (d == 1 && shared >= std::max(a, b) / 2)) (a < b ? c : *o).isGone = true;
      // A pattern that has gone during this loop can still remove shorter partners, but no longer
      // one of its own length.
      if (d == 0 && !c.isGone) (o->offset <= c.offset ? c : *o).isGone = true;
    }
  }
  std::vector<double> expected, found;
  for (const Plain& plain : all) {
    if (!plain.isGone && (plain.charge == 1 || plain.traces.size() > 2))
      expected.push_back(plain.mass);
  }
  CCompoundDetectionV1Imp().ResolveChargeConflicts(compounds);
  for (const CCompound& compound : compounds) found.push_back(compound.Get_Mass());
  EXPECT_EQ(found, expected);
}

TEST(CompoundDetector, ChargeStatesJoinWhenMassAndTimeAgree) {
  // An ion at 500.5 with charge 2 has this mass when singly charged: 2 * 500.5 less about 1.00728
  // for one proton.
  constexpr double kSingly = 999.992723547811;
  // The limits lie between 10 and 10.5 in time and between 0.19 and 0.21 in mass. A charge of 5
  // shown by two traces stands on its own, whereas one on a single trace gives way to charge 1. Of
  // two candidates the one with charge 1 is preferred to that without a charge.
  const struct {
    Compounds others;
    const char* left;
  } cases[] = {
      {{Pattern(kSingly, 1, {4, 5}, 60.0)}, "12 "},
      {{Pattern(kSingly, 1, {4, 5}, 60.5)}, "2 1 "},
      {{Pattern(kSingly + 0.19, 1, {4, 5})}, "12 "},
      {{Pattern(kSingly + 0.21, 1, {4, 5})}, "2 1 "},
      {{Pattern(kSingly, 5, {4, 5})}, "2 5 "},
      {{Pattern(kSingly, 5, {4})}, "12 "},
      {{Pattern(kSingly, 0, {6}), Pattern(kSingly, 1, {4, 5})}, "12 0 "},
      {{Pattern(kSingly, 1, {6, 7}), Pattern(kSingly, 1, {4, 5})}, "12 "},
  };
  for (auto [compounds, left] : cases) {
    // The pattern is added last, but its height of 9 brings it to the front of the results.
    compounds.push_back(Pattern(500.5, 2, {1, 2, 3}, 50.0, 9.0));
    EXPECT_EQ(CCompoundDetectionV1Imp().MergeChargeStates(compounds, kUnwatched), 1);
    EXPECT_EQ(Charges(compounds), left);
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
