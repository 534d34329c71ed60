/*
 * Decides whether a candidate line of a spectrum may become a precursor. Judge asks the
 * neutral-loss rule first and the peak-ratio rule only if that did not admit the candidate; one of
 * the two is enough, but an adduct is refused afterwards in either case. The peak-ratio rule also
 * looks up a partner line and writes it into the pair. The two counters of seen candidates last as
 * long as the object, so the verdicts depend on the order in which candidates are judged.
 */
#include "qtx/precursorselection/internal/SelectionRules.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/precursorselection/internal/IsotopeChains.h"

namespace ZELM::QTX::internal {
namespace {

// Counts a candidate; true when it is one too many.
template <class T>
bool ExceedsTopN(const AdmittingRule<T>& rule, T mass, unsigned int& seen) {
  CPrecSelMassRange<T> free;
  rule.GetTopNExcludeRange(free);
  // Masses inside the free range, its ends included, do not use up the quota.
  if (mass < free.m_tLowerLimit || mass > free.m_tUpperLimit) ++seen;
  // A limit of 0 means no limit. With a limit of 3, the fourth counted candidate is the first to
  // give true.
  return rule.GetTopN() != 0 && seen > rule.GetTopN();
}

// A negative bound is open, and the others are inclusive: 1.5 passes with least -1 and most 2.
template <class T>
bool IsWithinBounds(T ratio, T least, T most) {
  return (least < 0 || ratio >= least) && (most < 0 || ratio <= most);
}

template <class T>
T MiddleOf(const CPrecSelMassRangeForPeakRatio<T>& range) {
  return (range.m_tLowerLimit + range.m_tUpperLimit) * T(0.5);
}

}  // namespace

template <class T>
typename SelectionRules<T>::Verdict SelectionRules<T>::Judge(CandidatePair<T>& pair) {
  const auto* losses = m_settings.GetNeutralLossConfigParam();
  const auto* ratios = m_settings.GetPeakRatioConfigParam();
  const T mass = pair.candidate.m_tMass;
  // With neither rule configured there is nothing to pass, and only the adduct test can still
  // refuse.
  bool isAdmitted = losses == nullptr && ratios == nullptr;
  if (losses != nullptr) {
    // A full quota ends the judgement at once, even if the peak-ratio rule might have admitted the
    // candidate.
    if (ExceedsTopN(*losses, mass, m_seenForLosses)) return Verdict::kEnoughSeen;
    isAdmitted = IsNeutralLoss(pair.candidate);
  }
  if (ratios != nullptr && !isAdmitted) {
    // This quota counts only candidates that the neutral-loss rule has not admitted, so the two
    // counters can differ.
    if (ExceedsTopN(*ratios, mass, m_seenForRatios)) return Verdict::kEnoughSeen;
    isAdmitted = FindPartner(pair);
  }
  // The adduct test comes last, so a refused pair may already carry a partner and rule distances.
  return isAdmitted && !IsAdduct(pair.candidate) ? Verdict::kAdmitted : Verdict::kRefused;
}

template <class T>
bool SelectionRules<T>::IsNeutralLoss(const Candidate& candidate) const {
  const auto& rule = *m_settings.GetNeutralLossConfigParam();
  CPrecSelMassListElement<T> precursor;
  rule.GetPrecursor(precursor);
  // The tolerance is that at the precursor's mass, and it widens each range on both sides. With a
  // precursor at 1000, a candidate at 902 and a tolerance of 0.5, the loss of 98 fits a range from
  // 98.4 to 99, since 97.9 < 98.
  const T tolerance = rule.GetMassToleranceAt(precursor.m_tMass);
  const T loss = precursor.m_tMass - candidate.m_tMass;
  const auto holds = [&](const auto& range) {
    return range.m_tLowerLimit - tolerance < loss && loss < range.m_tUpperLimit + tolerance;
  };
  const bool hasRightCharge = rule.GetChargeConsideration() != rule.CONSIDER_CHARGE ||
                              candidate.m_nCharge == precursor.m_nCharge;
  // A distance for charge 0 holds whatever the charges are. Any other must match the precursor's
  // charge and, where charges are considered, the candidate's as well.
  const auto holdsForCharge = [&](const CPrecSelMassRangeForCharge<T>& range) {
    return (range.m_nCharge == 0 || (hasRightCharge && range.m_nCharge == precursor.m_nCharge)) &&
           holds(range);
  };
  return std::ranges::any_of(rule.GetNeutralLossMassDistances(), holds) ||
         std::ranges::any_of(rule.GetNeutralLossMassDistancesForCharge(), holdsForCharge);
}

// The strongest line at the distance, if its pattern and its intensity fit.
template <class T>
std::optional<unsigned int> SelectionRules<T>::PartnerLine(
    const Candidate& candidate, const CPrecSelMassRangeForPeakRatio<T>& range) const {
  const auto& rule = *m_settings.GetPeakRatioConfigParam();
  const Lines<T>& lines = m_candidates.AllLines();
  const T tolerance = rule.GetMassToleranceAt(candidate.m_tMass);
  const T lower = range.m_tLowerLimit + candidate.m_tPeakMass - tolerance;
  const T upper = range.m_tUpperLimit + candidate.m_tPeakMass + tolerance;
  // Insisting on the largest peak widens the search by one mass unit on each side. The strongest
  // line found there must still lie within the narrow limits, so a stronger neighbour just outside
  // rules the partner out.
  const T margin = rule.GetInsistOnLargestPeak() ? 1 : 0;
  const auto window = m_candidates.FindMassWindow(lower - margin, upper + margin);
  if (window.empty()) return std::nullopt;

  const unsigned int line =
      *std::ranges::max_element(window, {}, [&](unsigned int i) { return lines.intensity[i]; });
  const T mass = lines.mass[line], intensity = lines.intensity[line];
  // Without the test for a positive intensity, the inversions of the ratio below could divide by
  // zero.
  if (intensity <= 0 || (margin > 0 && !(lower < mass && mass < upper))) return std::nullopt;

  T ratio = intensity / candidate.m_tIntensity;
  // The ratio is turned into heavier over lighter. A candidate of intensity 200 with a partner of
  // 100 gives 0.5 if the partner is heavier, and 2 if it is lighter.
  if (mass < candidate.m_tMass) ratio = 1 / ratio;
  if (!IsWithinBounds(ratio, range.m_tMinRatio, range.m_tMaxRatio) &&
      !IsWithinBounds(1 / ratio, range.m_tMinInverseRatio, range.m_tMaxInverseRatio)) {
    return std::nullopt;
  }
  const T limit = rule.GetCrossCorrelationLimit();
  const T leeway = std::abs(range.m_tLowerLimit - range.m_tUpperLimit) + tolerance;
  // A limit of 0 or less skips the correlation. The negated comparison also rejects a result that
  // is not a number.
  if (limit > 0 && !(m_candidates.CorrelateMassWindows(candidate.m_tPeakMass, MiddleOf(range),
                                                       leeway) >= limit)) {
    return std::nullopt;
  }
  return line;
}

template <class T>
bool SelectionRules<T>::FindPartner(CandidatePair<T>& pair) const {
  const auto& rule = *m_settings.GetPeakRatioConfigParam();
  const Lines<T>& lines = m_candidates.AllLines();
  Candidate& candidate = pair.candidate;
  // The first definition that yields a partner wins, so their order matters. If none does, the
  // pair stays untouched.
  for (const CPrecSelMassRangeForPeakRatio<T>& range : rule.GetPeakRatioDefinition()) {
    if (range.m_nCharge != 0 && range.m_nCharge != candidate.m_nCharge) continue;
    const std::optional<unsigned int> line = PartnerLine(candidate, range);
    if (!line) continue;

    Candidate partner(lines.mass[*line], lines.intensity[*line]);
    if (rule.GetChargeConsideration() == rule.CONSIDER_CHARGE) {
      partner.m_nCharge =
          DetermineCharge(lines, CPrecSelInternalParameters(m_settings), *line).charge;
      // The range's charge is by now 0 or the candidate's, so the second comparison only lets a
      // partner of charge 0 through for a range of charge 0.
      if (partner.m_nCharge != candidate.m_nCharge && partner.m_nCharge != range.m_nCharge)
        continue;
    } else {
      // The partner is assumed to have the candidate's pattern, moved by the distance of the two
      // peaks: from 1001 to 1005, its other masses are the candidate's plus 4.
      const T shift = partner.m_tPeakMass - candidate.m_tPeakMass;
      partner.m_tMass = candidate.m_tMass + shift;
      partner.m_tLowestMass = candidate.m_tLowestMass + shift;
      partner.m_nCharge = candidate.m_nCharge;
    }
    candidate.m_tRuleDistance = MiddleOf(range);
    partner.m_tRuleDistance = -MiddleOf(range);
    pair.partner = partner;
    return true;
  }
  return false;
}

template <class T>
bool SelectionRules<T>::IsAdduct(const Candidate& candidate) const {
  const auto* rule = m_settings.GetAdductConfigParam();
  // IsAdductOf divides by the charge, so a candidate with charge 0 has to leave here.
  if (rule == nullptr || candidate.m_nCharge == 0) return false;
  const auto isAdductOfAny = [&](const auto& ligands, int molecules) {
    return std::ranges::any_of(
        ligands, [&](const auto& ligand) { return IsAdductOf(candidate, ligand, molecules); });
  };
  return isAdductOfAny(rule->GetLigands(), 1) || isAdductOfAny(rule->GetLigandsForDimeres(), 2);
}

// The ion is taken as so many molecules, the ligand, and protons for the rest of its charge.
template <class T>
bool SelectionRules<T>::IsAdductOf(const Candidate& candidate, const std::pair<T, int>& ligand,
                                   int molecules) const {
  const auto& rule = *m_settings.GetAdductConfigParam();
  const T mass = candidate.m_tPeakMass, charge = T(candidate.m_nCharge);
  const T protons = rule.GetNegativeIonMode() ? -charge : charge;
  // The ligand's mass is that of the neutral atom or group, so the electrons it lacks as an ion
  // are taken off. A singly charged candidate at 1022.98922 with sodium (22.98977, charge 1)
  // leaves a molecule of 1000, whose protonated form is looked for near 1001.0073.
  const T ligandMass = std::abs(ligand.first) - T(ligand.second) * T(kElectronMass);
  const T molecule =
      (charge * mass - (protons - T(ligand.second)) * T(kProtonMass) - ligandMass) / T(molecules);
  const T protonated = (molecule + protons * T(kProtonMass)) / charge;

  const Lines<T>& lines = m_candidates.AllLines();
  const T tolerance = rule.GetMassToleranceAt(mass);
  const auto isProtonated = [&](unsigned int line) {
    return std::abs(lines.mass[line] - protonated) < tolerance &&
           (rule.GetConsiderDominantAdducts() || lines.intensity[line] > candidate.m_tIntensity);
  };
  const T halfWindow = m_candidates.kHalfWindow;
  const auto window = m_candidates.FindMassWindow(protonated - halfWindow, protonated + halfWindow);
  // The correlation is calculated only when a fitting line exists. Unlike in PartnerLine, a limit
  // of 0 does not switch it off.
  return std::ranges::any_of(window, isProtonated) &&
         m_candidates.CorrelateMassWindows(mass, protonated - mass, tolerance) >=
             rule.GetCrossCorrelationLimit();
}

// The bodies are in this source file, so another mass type needs its own instantiation here to
// link.
template class SelectionRules<float>;
template class SelectionRules<double>;

}  // namespace ZELM::QTX::internal
