// Plays the part of an instrument: peptides elute from a column, and after every survey scan the
// two best ions are chosen for fragmentation. An ion that was chosen twice is left alone for 12
// seconds, which gives the weaker ones their turn.
#include <cmath>
#include <cstdio>
#include <map>

#include "Common.h"
#include "qtx/precursorselection/PrecursorSelection.h"

using namespace ZELM::QTX;
using Selection = CPrecursorSelection<double>;

namespace {

struct Peptide {
  double mz;
  unsigned int charge;
  double apexTime, height;
};
constexpr Peptide kPeptides[] = {{464.250, 2, 10.0, 9e4}, {582.319, 2, 12.0, 4e4},
                                 {547.317, 3, 14.0, 2e4}, {653.362, 2, 15.0, 6e3},
                                 {789.472, 1, 22.0, 3e4}, {480.609, 3, 28.0, 5e4}};

void Scan(double time, CPrecSelLineSpectrum<double>& spectrum) {
  std::map<double, double> lines;
  for (const Peptide& peptide : kPeptides) {
    const double distance = (time - peptide.apexTime) / 4.0;
    double intensity = peptide.height * std::exp(-0.5 * distance * distance);
    const double heavyAtoms = peptide.mz * peptide.charge / 1800.0;
    for (int isotope = 0; isotope < 4; ++isotope) {
      lines[peptide.mz + isotope * 1.0028 / peptide.charge] = intensity;
      intensity *= heavyAtoms / (isotope + 1);
    }
  }
  spectrum.SetUsedSize(0);
  for (const auto& [mz, intensity] : lines) {
    spectrum.m_ptMass[spectrum.GetUsedSize()] = mz;
    spectrum.m_ptIntensity[spectrum.GetUsedSize()] = intensity;
    spectrum.IncrementUsedSize(1);
  }
}

void Print(const char* title, const Selection::Precursors& ions) {
  if (!ions.empty()) std::printf("  %s", title);
  for (const auto& ion : ions) std::printf(" %.2f (%u+)", ion.m_tLowestMass, ion.m_nCharge);
}

}  // namespace

int main() try {
  constexpr unsigned int kMostLines = 1000;
  // One exclusion list up to m/z 2000, with one bin to each m/z.
  Selection selection(1, 2000, 1.0, 500, kMostLines, Selection::OSTREL_V1, 50);

  CPrecSelConfigParam<double> settings;
  settings.SetInstrument(settings.HIGH_RESOLUTION);
  settings.SetPrecursorIonCount(2);
  settings.SetAbsThreshold(2000.0);
  settings.SetUseStrictGroupLength(true);  // all lines within 3.5 m/z belong to one ion
  settings.SetGroupLength(7);
  settings.SetAlwaysCalculateCharge(true);
  settings.SetUseDynamicExclusion(true);
  settings.SetActExclSpectraCount(2);
  settings.SetActExclTime(12);
  settings.SetStrictActExclTime(true);

  CPrecSelLineSpectrum<double> spectrum(kMostLines);
  Selection::Precursors heldBack, precursors;
  CPrecSelAdditionalResults<double> additional;
  for (unsigned int time = 0; time <= 36; time += 2) {
    Scan(time, spectrum);
    Check(selection.GetPrecursors(spectrum, settings, time, heldBack, precursors, additional));
    std::printf("%2u s", time);
    Print("fragment", precursors);
    Print("held back", heldBack);
    std::printf("\n");
  }
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
