// One selection with all rules against a sort of as many lines, and the worst case of the search
// for charges: a dense spectrum.

#include "benchmarks/yardsticks.h"
#include "qtx/precursorselection/PrecursorSelection.h"
#include "qtx/testing/IonLines.h"

namespace ZELM::QTX {
namespace {

using Selection = CPrecursorSelection<double>;

// Runs one selection per pass. The selection object and the held-back precursors live outside the
// loop, so what one pass leaves in them meets the next. The settings are changed here, on top of
// what the caller has set.
void Select(benchmark::State& state, const internal::IonLines& ions,
            CPrecSelConfigParam<double>& settings) {
  const CPrecSelLineSpectrum<double> spectrum = ions.Spectrum<double>();
  Selection selection(1, 200'000, 100.0, 100, spectrum.GetUsedSize(), Selection::OSTREL_V1, 100);
  settings.SetInstrument(settings.HIGH_RESOLUTION);
  settings.SetPrecursorIonCount(10);
  settings.SetGroupLength(5);
  Selection::Precursors heldBack, precursors;
  CPrecSelAdditionalResults<double> additional;
  unsigned int time = 0;
  for (auto _ : state) {
    // The time goes up before each call, so the passes look like successive spectra 1, 2, 3 and so
    // on. Exclusion, which AllRules turns on, would otherwise see one moment repeated.
    selection.GetPrecursors(spectrum, settings, ++time, heldBack, precursors, additional);
  }
  state.counters["precursors"] = precursors.size();
}

void AllRules(benchmark::State& state) {
  std::mt19937 random;
  std::uniform_real_distribution<double> mass(300.0, 1900.0), logHeight(5.0, 12.0);
  internal::IonLines ions;
  // Each pass adds two peptides, so the number of lines can end somewhat above the argument.
  while (std::ssize(ions.lines) < state.range(0)) {
    const double light = mass(random), height = std::exp(logHeight(random));
    ions.AddPeptide(light, 2, height);
    // The partner lies 4.0 above the light peptide at half its height, inside the distance of 3.99
    // to 4.01 that the pair rule below looks for.
    ions.AddPeptide(light + 4.0, 2, 0.5 * height);
  }
  // The rule objects are handed over by address, so they have to stay alive until Select returns.
  CPrecSelNeutralLossConfigParam<double> losses;
  losses.SetPrecursor({1000.0, 1000.0, 0.0, 0.0, 2});
  losses.SetNeutralLossMassDistances({{8.9, 9.1}, {48.9, 49.1}});
  CPrecSelPeakRatioConfigParam<double> pairs;
  pairs.SetPeakRatioDefinition({{3.99, 4.01, 2, 1.5, -1.0, 1.5, -1.0}});
  pairs.SetCrossCorrelationLimit(0.5);
  CPrecSelAdductConfigParam<double> adducts;
  adducts.SetLigands({{22.98977, 1}, {38.96371, 1}});
  CPreferredChargeRangeConfigParam<double> charges;
  CPrecSelChargeChainConfigParam<double> chain(0.1, 6000.0);

  CPrecSelConfigParam<double> settings;
  settings.SetNeutralLossConfigParam(&losses);
  settings.SetPeakRatioConfigParam(&pairs);
  settings.SetAdductConfigParam(&adducts);
  settings.SetPreferredChargeRangeConfigParam(&charges);
  settings.SetChargeChainConfigParam(&chain);
  settings.SetUseDynamicExclusion(true);
  settings.SetActExclSpectraCount(1);
  settings.SetActExclTime(3);
  Select(state, ions, settings);
}

void DenseSpectrum(benchmark::State& state) {
  internal::IonLines ions;
  for (const double intensity : RandomValues(state.range(0))) {
    // The count before the insertion gives the place, so the lines are 0.005 apart: 1,000 of them
    // fill 500 to 504.995.
    ions.Add(500.0 + ions.lines.size() / 200.0, intensity);
  }
  CPrecSelConfigParam<double> settings;
  Select(state, ions, settings);
}

BENCHMARK(Sort)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(AllRules)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(DenseSpectrum)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
