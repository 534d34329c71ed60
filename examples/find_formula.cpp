// Answers what a chemist asks of a peak: which formulas fit its mass, and which of them fits its
// isotope pattern?
//
//   find_formula                    on a simulated measurement of protonated caffeine
//   find_formula peaks.xml 1296.685 on a peak list that the program `example` wrote
#include <boost/make_shared.hpp>
#include <cstdio>
#include <fstream>
#include <random>
#include <stdexcept>

#include "Common.h"
#include "qtx/chemistry/Stoechiometry.h"
#include "qtx/isotopes/FormulaScoring.h"
#include "qtx/isotopes/MassAnalyzer.h"
#include "qtx/peakfinding/PeakFinderResult.h"

using namespace ZELM::QTX;

namespace {

// How far a peak may lie from the mass of a formula or of one of its isotopes.
constexpr double kTolerancePPM = 30.0;

// With errors of up to 2 ppm in mass and 2 % in intensity.
CPeakFinderResult MeasuredCaffeine() {
  std::vector<double> masses, intensities;
  // The formula already includes the added proton: caffeine itself is C8H10N4O2.
  CStoechiometry("C8H11N4O2", 1, 0.001, 1.0, true).GetPattern(masses, intensities, 1.0, true);
  std::mt19937 random;
  std::uniform_real_distribution error(-1.0, 1.0);
  CPeakFinderResult peaks;
  // Keeps the order of the pattern, as main takes peak 0 for the mass of the ion.
  for (std::size_t i = 0; i < masses.size(); ++i) {
    tagPeakFinderResult peak;
    peak.Set_Mass(masses[i] * (1.0 + 2e-6 * error(random)));
    peak.Set_Intensity(1e5 * intensities[i] * (1.0 + 0.02 * error(random)));
    peaks.push_back_PeakItem(peak);
  }
  return peaks;
}

// Even-electron ions of organic compounds with one positive charge.
CMassAnalyzerResult Candidates(double ionMass) {
  const auto table = boost::make_shared<CPerioTab>();
  // Has to be filled before the constraints are read with it; the generator below shares the same
  // table.
  Check(table->InitPerioTab());
  CMassAnalyzerParameter settings;
  Check(settings.Set_Constraints("", "C100H200N20O20S2", 1, {}, table,
                                 ZELM::SUMFORMULA::CHEMICAL_FORMULA));
  settings.Add_Mass(ionMass);
  // At m/z 195.088, that of protonated caffeine, 30 ppm are 0.0059; at 1296.685 they are 0.039, so
  // a heavier ion lets in formulas from a wider range.
  settings.Set_TolerancePPM(kTolerancePPM);
  settings.Set_ElectronConfiguration(CMassAnalyzerParameter::EVEN);
  settings.Set_MaximalCandidates(2000);

  CMassAnalyzer generator(table);
  CQTXError::ERRORCODES status;
  generator.SetParameter(settings, status);
  generator.CalculateFormula(status);
  Check(status);
  CMassAnalyzerResult candidates;
  generator.GetResult(candidates);
  candidates.Set_SignedError(true);
  return candidates;
}

// Scores the candidates against the peaks, lists up to ten by rank and sets the calculated pattern
// of the best beside its peaks. Formulas, scores, ranks and patterns are all addressed by the same
// candidate index.
void PrintBest(CPeakFinderResult& peaks, const CMassAnalyzerResult& candidates) {
  const std::vector<tagMassAnalyzerResult> formulas = candidates.Get_Formulas();
  CFormulaScoring::Scores residual, weighted, massDeviation, spacing, combined, meanError;
  CFormulaScoring::Indices ranks, otherRanks;
  CFormulaScoring::Patterns masses, intensities;
  std::vector<CFormulaScoring::Indices> assigned;
  CFormulaScoring scoring;
  scoring.Set_AcceptedMassDeviationPPM(kTolerancePPM);
  // Of the ranks only those in the fifth place are kept, where the scores have the combined one;
  // the others all go to otherRanks and overwrite each other.
  Check(scoring.CalculateScores(peaks, candidates, std::vector<int>(formulas.size(), 1), false,
                                residual, weighted, massDeviation, spacing, combined, meanError,
                                otherRanks, otherRanks, otherRanks, otherRanks, ranks, otherRanks,
                                masses, intensities, assigned));
  // The smallest residual is infinite only if all of them are. Past this point there is at least
  // one formula, which front() below depends on.
  if (assigned.empty() || std::isinf(std::ranges::min(residual)))
    throw std::runtime_error("no formula has a peak near that mass");

  std::vector<unsigned int> bestFirst(formulas.size());
  // Turns ranks, which count from 1, into an order: ranks 2, 3, 1 give formulas 2, 0, 1. The ranks
  // have to be distinct, or one slot is overwritten and another stays at formula 0.
  for (unsigned int f = 0; f < formulas.size(); ++f) bestFirst[ranks[f] - 1] = f;
  // Without the minimum, a list of fewer than ten would be filled up with zeros and formula 0
  // printed again.
  bestFirst.resize(std::min<std::size_t>(bestFirst.size(), 10));
  std::printf("%zu candidates\n\n%-24s %9s %6s %9s %9s\n", formulas.size(), "formula", "error/ppm",
              "DBE", "residual", "combined");
  for (const unsigned int f : bestFirst) {
    std::printf("%-24s %9.2f %6.1f %9.4f %9.4f\n", candidates.Get_FormulaString(f, false).c_str(),
                formulas[f].Get_ErrorPPM(), formulas[f].Get_Dbe(), residual[f], combined[f]);
  }

  const unsigned int best = bestFirst.front();
  std::printf("\nbest: %s\n%21s %23s\n", candidates.Get_FormulaString(best, false).c_str(),
              "calculated", "nearest peak");
  // For each calculated isotope peak, assigned holds the index of the measured peak that was
  // matched to it.
  for (std::size_t i = 0; i < masses[best].size(); ++i) {
    std::printf("%11.5f %9.0f   %11.5f %9.0f\n", masses[best][i], intensities[best][i],
                peaks.Get_XValue(assigned[best][i]), peaks.Get_Intensity(assigned[best][i]));
  }
}

}  // namespace

int main(int argc, char** argv) try {
  CPeakFinderResult peaks;
  if (argc == 1) {
    peaks = MeasuredCaffeine();
    PrintBest(peaks, Candidates(peaks.Get_XValue(0)));
  } else if (argc == 3) {
    const double mass = NumberIn(argv[2]);
    std::ifstream file(argv[1]);
    // On failure this tells a missing file from one that is no peak list.
    CheckRead(peaks.GetPeaksFromXML(file), argv[1], "a peak list in XML");
    PrintBest(peaks, Candidates(mass));
  } else {
    // Goes through the handler below, so wrong usage ends with 1 like other failures.
    throw std::runtime_error("usage: find_formula [PEAKS.xml M/Z]");
  }
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
