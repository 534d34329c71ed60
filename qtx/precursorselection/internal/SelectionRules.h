#pragma once

#include <optional>

#include "qtx/precursorselection/internal/CandidateLines.h"

namespace ZELM::QTX::internal {

// A candidate, with the partner that the peak-ratio rule has found for it.
template <class T>
struct CandidatePair {
  tPrecursorCandidate<T> candidate;
  std::optional<tPrecursorCandidate<T>> partner;
};

// The rules of neutral losses, peak ratios and adducts, for the candidates of one spectrum.
template <class T>
class SelectionRules {
 public:
  using Candidate = tPrecursorCandidate<T>;

  enum class Verdict { kAdmitted, kRefused, kEnoughSeen };

  SelectionRules(const CandidateLines<T>& candidates, const CPrecSelConfigParam<T>& settings)
      : m_candidates(candidates), m_settings(settings) {}

  // Fills in the partner and the distances of a pair.
  Verdict Judge(CandidatePair<T>& pair);

 private:
  bool IsNeutralLoss(const Candidate& candidate) const;
  bool FindPartner(CandidatePair<T>& pair) const;
  std::optional<unsigned int> PartnerLine(const Candidate& candidate,
                                          const CPrecSelMassRangeForPeakRatio<T>& range) const;
  bool IsAdduct(const Candidate& candidate) const;
  bool IsAdductOf(const Candidate& candidate, const std::pair<T, int>& ligand, int molecules) const;

  const CandidateLines<T>& m_candidates;
  const CPrecSelConfigParam<T>& m_settings;
  unsigned int m_seenForLosses = 0;
  unsigned int m_seenForRatios = 0;
};

}  // namespace ZELM::QTX::internal
