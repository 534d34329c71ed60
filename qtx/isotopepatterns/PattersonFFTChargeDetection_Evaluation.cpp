// From a charge map to charges.
//
// The map of a segment tells for trial charges, in steps of a third, how much signal repeats at
// their isotope spacing. Its maxima are only candidates, as chance distances and multiples of the
// charge have some too. What confirms one is a chain: peaks that follow each other at its spacing.
//
// 1. Each maximum is placed by the parabola through its highest point and the two beside it. One
//    eight times as high as all others stands alone; of several, those below the median go.
// 2. The chain of a candidate needs as many peaks as reach half the height of the largest isotope,
//    from 2 to 4. A molecule has one such peak below 923 Da and two below 1707. Above that their
//    number is the width of the isotope distribution, which grows with the root of the mass:
//    0.0953 sqrt(m) + 0.25, fitted to average peptides.
// 3. The mean spacing of a chain measures the charge, to three standard errors. Spacings of
//    neighbouring charges z and z + 1 differ by d / (z (z + 1)), so that scatter in m/z hides them
//    from some charge on. A spacing between those of whole charges belongs to a row of different
//    molecules: with CH4 for O, again and again, isobars look like an ion of charge 14.
// 4. Where it does, other charge states decide: the spectrum is searched for the same neutral mass
//    at z - 1, z - 2 ... and z + 1, z + 2 ... The score is the value of the map times one more than
//    their number. Elsewhere it is the intensity of the chain.

#include <algorithm>
#include <cmath>
#include <optional>

#include "qtx/isotopepatterns/PattersonFFTChargeDetection.h"
#include "qtx/isotopepatterns/internal/ChargeRanking.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Detection = CPattersonFFTChargeDetection<double, double>;
using Code = Detection::E_ERRORCODES;

// The best and the second point of a map among those that are admitted and lie above a floor. The
// first point of the map stands in for one that is missing.
template <class AdmitsBest, class AdmitsSecond>
Code TwoHighestPoints(const ChargeMap& map, double floor, AdmitsBest admitsBest,
                      AdmitsSecond admitsSecond, unsigned int& bestCharge,
                      unsigned int& secondCharge, double& quality) {
  bestCharge = secondCharge = 0;
  quality = 0.0;
  if (map.Size() == 0) return Detection::PATTERSON_OK;
  const auto highest = [&](auto admits) {
    std::pair<std::size_t, double> point(0, floor);
    for (std::size_t i = 0; i < map.Size(); ++i) {
      if (map.values[i] > point.second && admits(i)) point = {i, map.values[i]};
    }
    return point;
  };
  const auto best = highest(admitsBest);
  const auto second = highest([&](std::size_t i) { return admitsSecond(i, best.first); });
  bestCharge = RoundedCharge(map.charges[best.first]);
  secondCharge = RoundedCharge(map.charges[second.first]);
  quality = Lead(best.second, second.second);
  return Detection::PATTERSON_OK;
}

bool IsWhole(double charge) { return std::abs(charge - RoundedCharge(charge)) < 0.001; }

// How many isotope peaks reach half the largest one, as far as a window of masses holds them. The
// masses are those at which the second and the third do so.
unsigned int ExpectedNumberOfPeaksAt50Percent(double mass, double window) {
  const auto room = SaturatingCast<unsigned int>(std::abs(window / kMapIsotopeDistance - 0.5));
  const double peaks = mass < 923.0    ? 1.0
                       : mass < 1707.0 ? 2.0
                                       : 0.0952711 * std::sqrt(mass) + 0.252143;
  return std::min(std::max(room, 1u), SaturatingCast<unsigned int>(peaks));
}

// The highest charge z whose spacing differs from that of z + 1 by at least the accuracy.
unsigned int HighestResolvedCharge(double accuracy) {
  return SaturatingCast<unsigned int>(0.5 * std::sqrt(1.0 + 4.0 * kMapIsotopeDistance / accuracy) -
                                      0.5);
}

// The longest series of a segment's peaks at the spacing of a charge.
struct Chain {
  unsigned int peaks = 0;
  unsigned int minPeaks = 0;
  unsigned int mostIntensePeak = 0;
  double rms = 0.0;
  double spacing = 0.0;
  double spacingStdDev = 0.0;
  double intensity = 0.0;

  // The longest chain of a segment counts as one peak longer.
  bool IsLongEnough(unsigned int longest) const {
    return peaks + (peaks == longest && peaks > 1) >= minPeaks;
  }
  // The charge of its spacing, moved by so many standard errors.
  unsigned int MeasuredCharge(double errors = 0.0) const {
    const double error = errors * spacingStdDev / std::sqrt(peaks);
    return RoundedCharge(kPeptideIsotopeDistance / (spacing + error));
  }
  // Whether the peaks can be isotopes of this charge, and not a row of different molecules, which
  // passes for an ion of a high charge. From chlorine to carbon, isotopes differ in their distance
  // by 5 mDa.
  bool IsSpacedByIsotopes(unsigned int charge) const {
    constexpr double kMostDeviation = 0.005;
    constexpr unsigned int kHighestPlainCharge = 5;
    if (charge <= kHighestPlainCharge || peaks < 3) return true;  // a single spacing has no error
    const double error = 3.0 * spacingStdDev / std::sqrt(peaks);
    return std::abs(spacing - kPeptideIsotopeDistance / charge) <= kMostDeviation / charge + error;
  }
  unsigned int LowestCharge() const { return MeasuredCharge(3.0); }
  unsigned int HighestCharge() const { return MeasuredCharge(-3.0); }
};

struct Segment : MappedPeaks {
  Chain ChainAt(unsigned int charge, double spacingTolerance) {
    Chain chain;
    double meanStepDeviation;
    chains.CountConnectedPeaks(mz, intensity, initialIntensity, first, last, spacingTolerance,
                               residualFraction, charge, members, chain.rms, meanStepDeviation,
                               chain.spacing, chain.spacingStdDev, chain.intensity);
    chain.peaks = static_cast<unsigned int>(members.size());
    if (!members.empty()) {
      chain.mostIntensePeak =
          *std::ranges::max_element(members, {}, [&](unsigned int i) { return intensity[i]; });
    }
    const double mass = charge * mz[first + (last - first) / 2];
    chain.minPeaks = std::clamp(ExpectedNumberOfPeaksAt50Percent(mass, width * charge), 2u, 4u);
    return chain;
  }
  Chain ChainAt(unsigned int charge) {
    return ChainAt(charge, ToleranceAtCharge(tolerance, charge));
  }

  // The neighbouring charge states that the whole list has if the chain has this charge.
  unsigned int CountChargeStates(const Chain& chain, unsigned int charge,
                                 unsigned int highestCharge) const {
    unsigned int count;
    chains.GlobalChargeMatchingPeaks(carrierMass, 4.0 * ToleranceAtCharge(tolerance, charge), false,
                                     chain.mostIntensePeak, charge, highestCharge, *peaksByMZ, mz,
                                     initialIntensity, count);
    return count;
  }

  CChargeChains<double, double> chains = {};
  std::vector<unsigned int> members = {};  // of the last chain
};

// The arguments of the evaluations that look at other charge states.
MappedPeaks PeaksOf(const double* mz, const double* intensity, const double* initialIntensity,
                    const std::map<double, unsigned int>& peaksByMZ, unsigned int first,
                    unsigned int last, double tolerance, double carrierMass, double segmentWidth,
                    double residualFraction) {
  return {.mz = mz,
          .intensity = intensity,
          .initialIntensity = initialIntensity,
          .first = first,
          .last = last,
          .tolerance = tolerance,
          .width = segmentWidth,
          .residualFraction = residualFraction,
          .peaksByMZ = &peaksByMZ,
          .carrierMass = carrierMass};
}

// Where an evaluation with chains writes.
struct Output {
  Code Write(const ChargeRanking& ranking) const {
    bestCharge = ranking.Best();
    secondCharge = ranking.Second();
    quality = ranking.Quality();
    charges.clear();
    scores.clear();
    if (bestCharge == 0) return Detection::PATTERSON_OK;
    chainRMS = ranking.Charges()[0].chainRMS;
    peaks.clear();
    for (const ConfirmedCharge& entry : ranking.Charges()) {
      charges.push_back(entry.charge);
      scores.push_back(entry.score);
      peaks.push_back(entry.peak);
    }
    return Detection::PATTERSON_OK;
  }

  unsigned int& bestCharge;
  unsigned int& secondCharge;
  double& quality;
  std::vector<unsigned int>& charges;
  std::vector<double>& scores;
  double& chainRMS;
  std::vector<unsigned int>& peaks;
};

// Confirms maxima one by one, each against the longest chain so far.
ChargeRanking ConfirmWithChargeStates(const ChargeMap& map, Segment segment,
                                      bool needsMedianHeight) {
  struct Check {
    ConfirmedCharge entry;
    unsigned int chargeStates;
  };
  unsigned int longest = 0;
  const auto check = [&](unsigned int charge, double tolerance,
                         double score) -> std::optional<Check> {
    Segment narrowed = segment;
    narrowed.tolerance = tolerance;
    const Chain chain = narrowed.ChainAt(charge);
    longest = std::max(longest, chain.peaks);
    if (!chain.IsLongEnough(longest)) return std::nullopt;
    return Check{{charge, score, chain.mostIntensePeak, chain.rms},
                 narrowed.CountChargeStates(chain, charge, map.HighestCharge())};
  };
  const auto prevails = [](const Check& a, const Check& b) {
    return a.chargeStates > b.chargeStates + (b.chargeStates == 0 ? 0 : 2);
  };

  std::vector<ConfirmedCharge> confirmed;
  if (segment.IsEmpty()) return {};
  const std::vector<MapMaximum> maxima = map.Maxima();
  const MapMaximum* const dominant = DominantMaximum(maxima);
  const double median = MedianHeight(maxima);
  for (const MapMaximum& maximum : maxima) {
    const double tolerance = ToleranceAtCharge(segment.tolerance, maximum.Charge());
    const bool isResolved = maximum.Charge() <= HighestResolvedCharge(segment.tolerance);
    if (&maximum == dominant) {  // the charges on both sides of its vertex
      const auto charge = SaturatingCast<unsigned int>(maximum.vertex);
      const auto lower = check(charge, tolerance, maximum.height);
      const auto upper = check(charge + 1, tolerance, maximum.height);
      const bool compete = lower && upper && !isResolved;
      if (lower && !(compete && prevails(*upper, *lower))) confirmed.push_back(lower->entry);
      if (upper && !(compete && prevails(*lower, *upper))) confirmed.push_back(upper->entry);
    } else if (maximum.IsNearWholeCharge() && (!needsMedianHeight || maximum.height >= median)) {
      const auto result = check(maximum.Charge(), tolerance, maximum.value);
      if (result && (isResolved || result->chargeStates > 0)) confirmed.push_back(result->entry);
    }
  }
  return ChargeRanking(std::move(confirmed));
}

struct Candidate {
  MapMaximum maximum;
  Chain chain;
  unsigned int spacingLimit = 0;  // the highest charge that the scatter of the chain can tell
};

// The higher maxima whose chains are long enough and have their spacing.
std::vector<Candidate> CandidatesWithChains(const ChargeMap& map, Segment& segment) {
  std::vector<MapMaximum> maxima = map.Maxima();
  if (const MapMaximum* dominant = DominantMaximum(maxima)) maxima = {*dominant};
  const double median = MedianHeight(maxima);
  std::vector<Candidate> candidates;
  unsigned int longest = 0;
  for (const MapMaximum& maximum : maxima) {
    if (maximum.height < median) continue;
    candidates.push_back({maximum, segment.ChainAt(maximum.Charge())});
    longest = std::max(longest, candidates.back().chain.peaks);
  }
  const std::size_t refuted = std::erase_if(candidates, [&](const Candidate& candidate) {
    const unsigned int charge = candidate.maximum.Charge();
    return !candidate.chain.IsLongEnough(longest) || charge < candidate.chain.LowestCharge() ||
           charge > candidate.chain.HighestCharge() || !candidate.chain.IsSpacedByIsotopes(charge);
  });
  if (maxima.size() - refuted < 2) return candidates;  // those below the median count as rivals

  constexpr unsigned int kLimitWithoutScatter = 100;
  for (Candidate& candidate : candidates) {
    const double scatter = candidate.chain.spacingStdDev;
    candidate.spacingLimit =
        scatter == 0.0 ? kLimitWithoutScatter : HighestResolvedCharge(2.0 * scatter);
  }
  std::erase_if(candidates, [](const Candidate& candidate) {
    const Chain& chain = candidate.chain;
    return chain.MeasuredCharge() < candidate.spacingLimit &&
           chain.LowestCharge() != chain.HighestCharge() && !candidate.maximum.IsNearWholeCharge();
  });
  return candidates;
}

// Of the charges that the spacing of a chain allows, the one that map and charge states favour.
ConfirmedCharge Refine(const ChargeMap& map, const Segment& segment, const Chain& chain) {
  ConfirmedCharge best{chain.LowestCharge(), 0.0, chain.mostIntensePeak, chain.rms};
  const unsigned int highest = std::min(chain.HighestCharge(), map.HighestCharge());
  for (std::uint64_t charge = chain.LowestCharge(); charge <= highest; ++charge) {
    const double score =
        map.At(charge) * (segment.CountChargeStates(chain, charge, map.HighestCharge()) + 1.0);
    if (score > best.score) {
      best.charge = charge;
      best.score = score;
    }
  }
  return best;
}

// Of two chains that have come to one charge: the higher score wins, unless one is far stronger.
bool Prevails(const ConfirmedCharge& a, const ConfirmedCharge& b, const double* intensity) {
  constexpr double kFarStronger = 2.0;
  if (intensity[a.peak] > kFarStronger * intensity[b.peak]) return true;
  return a.score > b.score && !(intensity[b.peak] > kFarStronger * intensity[a.peak]);
}

}  // namespace

internal::ChargeRanking::ChargeRanking(std::vector<ConfirmedCharge> confirmed)
    : m_charges(std::move(confirmed)) {
  std::ranges::stable_sort(m_charges, DescendingNaNLast(), &ConfirmedCharge::score);
}

double internal::ChargeRanking::Quality() const {
  return m_charges.size() < 2 ? static_cast<double>(m_charges.size())
                              : Lead(m_charges[0].score, m_charges[1].score);
}

ChargeRanking internal::RankBySpacing(const ChargeMap& map, const MappedPeaks& peaks) {
  Segment segment{peaks};
  std::vector<ConfirmedCharge> confirmed;
  if (segment.IsEmpty()) return {};
  const std::vector<Candidate> candidates = CandidatesWithChains(map, segment);
  const bool isInDoubt = std::ranges::any_of(candidates, [](const Candidate& candidate) {
    return candidate.chain.MeasuredCharge() > candidate.spacingLimit;
  });
  for (const Candidate& candidate : candidates) {
    const Chain& chain = candidate.chain;
    if (!isInDoubt) {
      confirmed.push_back(
          {chain.MeasuredCharge(), chain.intensity, chain.mostIntensePeak, chain.rms});
      continue;
    }
    const ConfirmedCharge refined = Refine(map, segment, chain);
    const auto same = std::ranges::find(confirmed, refined.charge, &ConfirmedCharge::charge);
    if (same == confirmed.end()) {
      confirmed.push_back(refined);
    } else if (Prevails(refined, *same, segment.intensity)) {
      *same = refined;
    }
  }
  return ChargeRanking(std::move(confirmed));
}

Code Detection::EvaluateChargeMap(double* charges, double* map, unsigned int count,
                                  unsigned int& bestCharge, unsigned int& secondCharge,
                                  double& quality) const {
  return TwoHighestPoints(
      {charges, map, count}, 0.0, [](std::size_t) { return true; },
      [&](std::size_t i, std::size_t best) { return std::abs(charges[i] - charges[best]) >= 1.0; },
      bestCharge, secondCharge, quality);
}

Code Detection::EvaluateChargeMapV2(double* charges, double* map, unsigned int count,
                                    unsigned int& bestCharge, unsigned int& secondCharge,
                                    double& quality, double relativeThreshold) const {
  const ChargeMap chargeMap(charges, map, count);
  double largest = 0.0;
  for (const double value : chargeMap.values) largest = std::max(largest, value);
  const auto admits = [&](std::size_t i) { return IsWhole(charges[i]) && chargeMap.IsMaximum(i); };
  return TwoHighestPoints(
      chargeMap, largest * relativeThreshold, admits,
      [&](std::size_t i, std::size_t best) { return i != best && admits(i); }, bestCharge,
      secondCharge, quality);
}

Code Detection::EvaluateChargeMapV3(double* charges, double* map, unsigned int count,
                                    unsigned int& bestCharge, unsigned int& secondCharge,
                                    double& quality) const {
  const ChargeMap chargeMap(charges, map, count);
  const auto admits = [&](std::size_t i) {
    const auto maximum = chargeMap.MaximumAt(i);
    return maximum && std::abs(maximum->vertex - maximum->Charge()) < 0.25;
  };
  return TwoHighestPoints(
      chargeMap, 0.0, admits,
      [&](std::size_t i, std::size_t best) {
        return i != best && IsWhole(charges[i]) && admits(i);
      },
      bestCharge, secondCharge, quality);
}

Code Detection::EvaluateChargeMapV4(double* charges, double* map, unsigned int count, double* mz,
                                    double* intensity, double* initialIntensity, unsigned int first,
                                    unsigned int last, double tolerance, double segmentWidth,
                                    double residualFraction, unsigned int& bestCharge,
                                    unsigned int& secondCharge, double& quality,
                                    std::vector<unsigned int>& candidateCharges,
                                    std::vector<double>& candidateScores, unsigned int& minPeaks,
                                    double& chainRMS, std::vector<unsigned int>& candidatePeaks) {
  Segment segment{{.mz = mz,
                   .intensity = intensity,
                   .initialIntensity = initialIntensity,
                   .first = first,
                   .last = last,
                   .tolerance = tolerance,
                   .width = segmentWidth,
                   .residualFraction = residualFraction}};
  std::vector<ConfirmedCharge> confirmed;
  unsigned int longest = 0;
  for (const MapMaximum& maximum : ChargeMap(charges, map, count).Maxima()) {
    if (segment.IsEmpty() || !maximum.IsNearWholeCharge()) continue;
    const Chain chain = segment.ChainAt(maximum.Charge(), tolerance);
    longest = std::max(longest, chain.peaks);
    minPeaks = chain.minPeaks;
    if (chain.IsLongEnough(longest)) {
      confirmed.push_back({maximum.Charge(), maximum.value, chain.mostIntensePeak, chain.rms});
    }
  }
  return Output{bestCharge,      secondCharge, quality,       candidateCharges,
                candidateScores, chainRMS,     candidatePeaks}
      .Write(ChargeRanking(std::move(confirmed)));
}

Code Detection::EvaluateChargeMapV5(
    double* charges, double* map, unsigned int count, double* mz, double* intensity,
    double* initialIntensity, double* /*auxiliary*/,
    const std::map<double, unsigned int>& peaksByMZ, unsigned int first, unsigned int last,
    double tolerance, double carrierMass, double segmentWidth, double residualFraction,
    unsigned int& bestCharge, unsigned int& secondCharge, double& quality,
    std::vector<unsigned int>& candidateCharges, std::vector<double>& candidateScores,
    double& chainRMS, std::vector<unsigned int>& candidatePeaks) {
  const MappedPeaks peaks = PeaksOf(mz, intensity, initialIntensity, peaksByMZ, first, last,
                                    tolerance, carrierMass, segmentWidth, residualFraction);
  return Output{bestCharge,      secondCharge, quality,       candidateCharges,
                candidateScores, chainRMS,     candidatePeaks}
      .Write(ConfirmWithChargeStates({charges, map, count}, {peaks}, false));
}

Code Detection::EvaluateChargeMapV6(
    double* charges, double* map, unsigned int count, double* mz, double* intensity,
    double* initialIntensity, double* /*auxiliary*/,
    const std::map<double, unsigned int>& peaksByMZ, unsigned int first, unsigned int last,
    double tolerance, double carrierMass, double segmentWidth, double residualFraction,
    unsigned int& bestCharge, unsigned int& secondCharge, double& quality,
    std::vector<unsigned int>& candidateCharges, std::vector<double>& candidateScores,
    double& chainRMS, std::vector<unsigned int>& candidatePeaks) {
  const MappedPeaks peaks = PeaksOf(mz, intensity, initialIntensity, peaksByMZ, first, last,
                                    tolerance, carrierMass, segmentWidth, residualFraction);
  return Output{bestCharge,      secondCharge, quality,       candidateCharges,
                candidateScores, chainRMS,     candidatePeaks}
      .Write(ConfirmWithChargeStates({charges, map, count}, {peaks}, true));
}

Code Detection::EvaluateChargeMapV7(
    double* charges, double* map, unsigned int count, double* mz, double* intensity,
    double* initialIntensity, const std::map<double, unsigned int>& peaksByMZ, unsigned int first,
    unsigned int last, double tolerance, double carrierMass, double segmentWidth,
    double residualFraction, unsigned int& bestCharge, unsigned int& secondCharge, double& quality,
    std::vector<unsigned int>& candidateCharges, std::vector<double>& candidateScores,
    double& chainRMS, std::vector<unsigned int>& candidatePeaks) {
  const MappedPeaks peaks = PeaksOf(mz, intensity, initialIntensity, peaksByMZ, first, last,
                                    tolerance, carrierMass, segmentWidth, residualFraction);
  return Output{bestCharge,      secondCharge, quality,       candidateCharges,
                candidateScores, chainRMS,     candidatePeaks}
      .Write(RankBySpacing({charges, map, count}, peaks));
}

}  // namespace ZELM::QTX
