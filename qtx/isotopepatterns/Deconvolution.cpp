#include "qtx/isotopepatterns/Deconvolution.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "qtx/isotopepatterns/internal/ChargeStateCalibration.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"
#include "qtx/numerics/statistics/Statistics.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Compound = CKirnDeconvolutionResults;
using Code = CDeconvolution::E_ERRORCODES;

double MassOf(const Compound& compound) { return SettingOr(compound, &Compound::Get_MassM, 0.0); }

// One deconvolution.
//
// 1. Compounds are runs of neutral masses without a gap above the tolerance.
// 2. On request they correct the calibration. Charge states lie at different m/z, where a wrong
//    calibration has different errors, so the right one makes their neutral masses agree. Both
//    steps are then done again, within a quarter of the tolerance.
// 3. A charge state whose largest isotope was mistaken for its neighbour lies whole isotopes beside
//    the others. The majority moves it, and the compounds are made again.
class CompoundMaker {
 public:
  CompoundMaker(CKirnResult& result, CCalibrator& calibrator, CDeconvolution::E_RECALIBRATION mode,
                ChargeCarrier carrier, GroupingTolerance tolerance)
      : m_result(result),
        m_peaks(result.GetResultRef()),
        m_compounds(result.GetDeconvolutionResultsRef()),
        m_calibrator(calibrator),
        m_mode(mode),
        m_carrier(carrier),
        m_tolerance(tolerance),
        m_hasIsotopes(tolerance.daltons < kToleranceOfAverages) {}

  Code Run() {
    if (!DeconvoluteCore()) return CDeconvolution::DECONV_OK;
    if (m_mode != CDeconvolution::RECAL_NONE) {
      m_tolerance = {0.25 * m_tolerance.daltons, 0.25 * m_tolerance.ppm};
      DeconvoluteCore();
    }
    if (m_hasIsotopes && CorrectAlignmentByMajorityVote()) DeconvoluteCore();
    for (Compound& compound : m_compounds)
      compound.Set_MeanIsotopeDistributionM(MeanDistribution(compound));
    m_result.SetDeconvolutionResults(m_compounds);
    return m_code;
  }

 private:
  static constexpr double kToleranceOfAverages = 0.5;

  // False when no pattern has a neutral mass.
  bool DeconvoluteCore() {
    const NeutralMassMap masses = CalcNeutralMassMap(m_result, m_carrier);
    if (masses.empty()) return false;
    Group(masses);
    if (m_mode != CDeconvolution::RECAL_NONE) m_code = Recalibrate(masses);
    if (m_code != CDeconvolution::DECONV_OK) m_mode = CDeconvolution::RECAL_NONE;
    for (Compound& compound : m_compounds) CalculateCharacteristics(compound);
    return true;
  }

  // Each mass is compared with the one before it. The gap never reaches the next isotope.
  void Group(const NeutralMassMap& masses) {
    constexpr double kWidestGap = 0.5;
    m_compounds.clear();
    double before = 0.0;
    for (const auto& [mass, peak] : masses) {
      if (m_compounds.empty() || mass > before + std::min(m_tolerance.At(mass), kWidestGap)) {
        m_compounds.emplace_back().Set_PeakIndices({});
      }
      m_compounds.back().Get_PeakIndicesRef().push_back(peak);
      m_peaks[peak].Set_DeconvolutionIndex(static_cast<unsigned int>(m_compounds.size() - 1));
      before = mass;
    }
  }

  // The two constants are adjusted in turn, for as long as the charge states gain by it.
  Code Recalibrate(const NeutralMassMap& masses) {
    constexpr int kMostRounds = 10;
    double spread = 0.0;
    Code code = DeCAL(m_result, m_calibrator, m_carrier, spread);
    if (m_mode != CDeconvolution::RECAL_DECAL_DISTCAL) return code;
    for (int round = 0; round < kMostRounds && code == CDeconvolution::DECONV_OK; ++round) {
      const double before = spread;
      code = DistCAL(m_result, masses, m_calibrator, m_carrier, m_tolerance);
      if (code == CDeconvolution::DECONV_OK)
        code = DeCAL(m_result, m_calibrator, m_carrier, spread);
      if (spread > before) break;
    }
    return code;
  }

  void CalculateCharacteristics(Compound& compound) const {
    std::vector<double> masses, intensities;
    double area = 0.0;
    for (const unsigned int i : compound.Get_PeakIndicesConstRef()) {
      masses.push_back(m_carrier.NeutralMass(m_peaks[i].m_dMass, m_peaks[i].Charge));
      intensities.push_back(m_peaks[i].m_dIntensity);
      if (m_peaks[i].m_bArea) area += m_peaks[i].m_dArea;
    }
    double mean = masses.front(), variance = 0.0;
    const bool hasSpread =
        masses.size() == 1 || CStatistics().WeightedVariance(masses, intensities, mean, variance);
    if (!hasSpread) mean = std::accumulate(masses.begin(), masses.end(), 0.0) / masses.size();

    compound.Set_SumIntensity(std::accumulate(intensities.begin(), intensities.end(), 0.0));
    compound.Set_SumArea(area);
    compound.Set_MassM(mean);
    compound.Set_MassMH(mean + m_carrier.mass);
    if (!hasSpread) return;
    compound.Set_StdDevMassDa(std::sqrt(variance));
    compound.Set_StdDevMassPPM(variance > 0.0 ? std::sqrt(variance) * 1e6 / mean : 0.0);
  }

  // Tells whether a pattern has moved.
  bool CorrectAlignmentByMajorityVote() {
    constexpr double kTolerance = 0.2, kHeavy = 6000.0;
    constexpr double kReach = 5.0;  // ample: a recalibration may have disturbed the order a little
    bool hasMoved = false;
    for (auto a = m_compounds.begin(); a != m_compounds.end(); ++a) {
      for (auto b = a + 1; b != m_compounds.end() && MassOf(*b) - MassOf(*a) < kReach; ++b) {
        const double distance = MassOf(*b) - MassOf(*a);
        const double isotopes = std::abs(distance) > 1.5 && MassOf(*a) > kHeavy ? 2.0 : 1.0;
        const double step = std::copysign(isotopes * kPeptideIsotopeDistance, distance);
        if (!(std::abs(distance - step) < kTolerance)) continue;
        if (2 * b->Get_PeakIndicesSize() <= a->Get_PeakIndicesSize()) {
          hasMoved |= MajorityVoteCorrection(*a, *b, -step);
        } else if (b->Get_PeakIndicesSize() >= 2 * a->Get_PeakIndicesSize()) {
          hasMoved |= MajorityVoteCorrection(*b, *a, step);
        }
      }
    }
    return hasMoved;
  }

  // A charge that the majority has as well shows that there are two compounds, and stays. All stay
  // if one of them is much stronger than the whole majority, as weak patterns are the likelier ones
  // to be off.
  bool MajorityVoteCorrection(const Compound& majority, Compound& minority, double shift) {
    constexpr double kStrong = 10.0;  // times the majority
    const double strong = kStrong * SettingOr(majority, &Compound::Get_SumIntensity, 0.0);
    const auto isStrong = [&](unsigned int i) { return m_peaks[i].m_dIntensity > strong; };
    if (std::ranges::any_of(minority.Get_PeakIndicesConstRef(), isStrong)) return false;
    std::vector<unsigned int> staying;
    for (const unsigned int i : minority.Get_PeakIndicesConstRef()) {
      tagKirnFinderResult& peak = m_peaks[i];
      if (std::ranges::any_of(majority.Get_PeakIndicesConstRef(),
                              [&](unsigned int k) { return m_peaks[k].Charge == peak.Charge; })) {
        staying.push_back(i);
      } else {
        peak.m_dMass += shift / std::abs(1.0 * peak.Charge);
      }
    }
    const bool hasMoved = staying.size() < minority.Get_PeakIndicesSize();
    minority.Set_PeakIndices(staying);
    return hasMoved;
  }

  // The measured peaks of several charge states are merged by nominal mass.
  Compound::Distribution MeanDistribution(const Compound& compound) const {
    Compound::Distribution peaks;
    for (const unsigned int i : compound.Get_PeakIndicesConstRef()) {
      const tagKirnFinderResult& pattern = m_peaks[i];
      for (std::size_t k = 0; k < std::min(pattern.MassesAnalyzedPeaks.size(),
                                           pattern.IntensitiesAnalyzedPeaks.size());
           ++k) {
        peaks.emplace_back(m_carrier.NeutralMass(pattern.MassesAnalyzedPeaks[k], pattern.Charge),
                           pattern.IntensitiesAnalyzedPeaks[k]);
      }
    }
    if (compound.Get_PeakIndicesSize() == 1) return peaks;

    std::map<int, WeightedSpread> bins;
    for (const auto& [mass, intensity] : peaks) bins[RoundedIndex(mass)].Add(mass, intensity);
    peaks.clear();
    for (const auto& [nominal, bin] : bins) {
      if (bin.Weights() > 0.0) peaks.emplace_back(bin.Mean(), bin.Weights());
    }
    return peaks;
  }

  CKirnResult& m_result;
  std::vector<tagKirnFinderResult>& m_peaks;
  std::vector<Compound>& m_compounds;
  CCalibrator& m_calibrator;
  CDeconvolution::E_RECALIBRATION m_mode;
  ChargeCarrier m_carrier;
  GroupingTolerance m_tolerance;
  bool m_hasIsotopes;  // and not the average masses of molecules
  Code m_code = CDeconvolution::DECONV_OK;
};

}  // namespace

Code CDeconvolution::Deconvolute(CKirnResult& result, CCalibrator& calibrator, E_RECALIBRATION mode,
                                 double chargeCarrierMass, bool isPositive, double toleranceDa,
                                 double tolerancePPM) const {
  return CompoundMaker(result, calibrator, mode, {chargeCarrierMass, isPositive},
                       {toleranceDa, tolerancePPM})
      .Run();
}

}  // namespace ZELM::QTX
