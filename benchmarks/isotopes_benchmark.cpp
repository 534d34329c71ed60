// Isotope patterns against IsoSpec, the formula search against bare nested loops, and the scoring
// against the patterns that it needs.

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include "qtx/isotopes/FormulaScoring.h"
#include "qtx/isotopes/MassAnalyzer.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/IsoSpec.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

constexpr const char* kPeptide = "C50H71N13O12S";
constexpr const char* kInsulin = "C257H383N65O77S6";
// NestedLoops and Generator share this target, so that both searches solve the same problem.
constexpr double kMass = 1000.45;

void ByIsoSpec(benchmark::State& state, const char* formula, double threshold) {
  const IsoSpecMolecule molecule(CompositionOf(formula));
  for (auto _ : state) {
    LineList lines;
    // The generator stands before its first configuration, so it has to advance before mass and
    // probability are read. It is used up after one traversal, hence a new one in each pass.
    for (auto generator = molecule.Generator(threshold); generator.advanceToNextConfiguration();) {
      lines.Add(generator.mass(), generator.prob());
    }
    benchmark::DoNotOptimize(lines);
  }
}

void ExactPattern(benchmark::State& state) {
  const AC peptide = CompositionOf(kPeptide);
  for (auto _ : state) CIsoDist(&peptide, 1).Calculate(0.01);
}

// What it reports on standard output goes nowhere meanwhile.
void FineStructure(benchmark::State& state) {
  const AC insulin = CompositionOf(kInsulin);
  // Text still in the buffer belongs to the real output. Without this flush it would be written
  // after the redirection and be lost.
  std::fflush(stdout);
  const int terminal = dup(STDOUT_FILENO), nowhere = open("/dev/null", O_WRONLY);
  dup2(nowhere, STDOUT_FILENO);
  for (auto _ : state) CIsoDist(&insulin, 1).CalculateFineStructure(0.001, 1e5);
  // This flush has to come before the descriptor is restored, or what the calculation left in the
  // buffer would appear on the terminal.
  std::fflush(stdout);
  dup2(terminal, STDOUT_FILENO);
  close(terminal);
  close(nowhere);
}

// The variables c, n and o hold the mass that is left, not numbers of atoms. Each loop starts with
// the mass that the outer one leaves and takes off one atom at a time.
void NestedLoops(benchmark::State& state) {
  constexpr double kH = 1.0078250321, kN = 14.0030740052, kO = 15.9949146221;
  for (auto _ : state) {
    int found = 0;
    // One counter covers 0 to 2 atoms each of sulphur and phosphorus, as S2P2 does in Generator.
    // For sp = 5 that is 5 / 3 = 1 sulphur and 5 % 3 = 2 phosphorus, which leaves 906.53 of the
    // mass.
    for (int sp = 0; sp < 9; ++sp) {
      for (double c = kMass - sp / 3 * 31.97207069 - sp % 3 * 30.97376151; c >= 0.0; c -= 12.0) {
        for (double n = c; n >= 0.0; n -= kN) {
          for (double o = n; o >= 0.0; o -= kO) {
            // Hydrogen needs no loop: the nearest whole number of atoms is taken, and the formula
            // counts if the rest is within 5 ppm, here 0.005. Search uses the same tolerance.
            found += std::abs(o - kH * static_cast<int>(o / kH + 0.5)) <= 5e-6 * kMass;
          }
        }
      }
    }
    benchmark::DoNotOptimize(found);
  }
}

// The search has already run once when the generator is returned, so ThousandCandidates can fetch
// the result at once and Search times repetitions.
CMassAnalyzer Generator(double ppm, unsigned int candidates) {
  CMassAnalyzerParameter parameter;
  parameter.Set_Constraints("", "S2P2", 0, {}, SharedTable(), SUMFORMULA::CHEMICAL_FORMULA);
  parameter.Add_Mass(kMass);
  parameter.Set_TolerancePPM(ppm);
  parameter.Set_MaximalCandidates(candidates);
  CMassAnalyzer generator(SharedTable());
  CQTXError::ERRORCODES error;
  generator.SetParameter(parameter, error);
  generator.CalculateFormula(error);
  return generator;
}

void Search(benchmark::State& state) {
  CMassAnalyzer generator = Generator(5.0, 100);
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  for (auto _ : state) generator.CalculateFormula(error);
}

// The tolerance is four times that of Search and the limit ten times as high, to get a long list
// for the two benchmarks below.
std::vector<AC> ThousandCandidates() {
  CMassAnalyzerResult result;
  Generator(20.0, 1000).GetResult(result);
  std::vector<AC> formulas;
  result.Get_FormulaAC(formulas);
  return formulas;
}

void PatternsOfCandidates(benchmark::State& state) {
  const std::vector<AC> formulas = ThousandCandidates();
  for (auto _ : state) {
    for (const AC& formula : formulas) CIsoDist(&formula, 1).Calculate(0.008);
  }
}

// The patterns are calculated in the first pass and given from then on.
void ScoringOfCandidates(benchmark::State& state) {
  const std::vector<AC> formulas = ThousandCandidates();
  const std::vector<int> charges(formulas.size(), 1);
  CPeakFinderResult peaks;
  for (int i = 0; i < 100'000; ++i) {
    tagPeakFinderResult peak;
    // The peaks reach from 200 to about 3200 in steps of 0.03, so any mass in between has a peak
    // within 0.015. The intensities cycle through 1 to 7.
    peak.Set_Mass(200.0 + 0.03 * i);
    peak.Set_Intensity(1.0 + i % 7);
    peaks.push_back_PeakItem(peak);
  }
  CFormulaScoring::Scores s[6];
  CFormulaScoring::Indices r[6];
  // These live outside the lambda, which captures them by reference. That is how the patterns of
  // the first call reach the later ones.
  CFormulaScoring::Patterns masses, intensities;
  std::vector<CFormulaScoring::Indices> assigned;
  const auto score = [&] {
    CFormulaScoring().CalculateScores(peaks, formulas, charges, false, s[0], s[1], s[2], s[3], s[4],
                                      s[5], r[0], r[1], r[2], r[3], r[4], r[5], masses, intensities,
                                      assigned);
  };
  score();
  for (auto _ : state) score();
}

BENCHMARK_CAPTURE(ByIsoSpec, peptide, kPeptide, 0.01);
BENCHMARK(ExactPattern);
BENCHMARK_CAPTURE(ByIsoSpec, insulin, kInsulin, 0.001);
BENCHMARK(FineStructure);
BENCHMARK(NestedLoops);
BENCHMARK(Search);
BENCHMARK(PatternsOfCandidates);
BENCHMARK(ScoringOfCandidates);

}  // namespace
}  // namespace ZELM::QTX
