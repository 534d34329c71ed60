/*
 * Rates one deisotoping result and passes it on, as text or as a peak record. SetRL turns the fit,
 * noise and scatter values, which have to be filled in before, into three reliabilities.
 * FillKirnFinderResult copies one of them with the other values into the record, so it has to run
 * after SetRL to pass on the current one. The Print methods read the same fields, and the labelled
 * report nests the report of each charge fit below its own lines.
 */
#include "qtx/isotopepatterns/internal/InternalResults.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <ostream>
#include <string>

#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

const std::string kRule(47, '-');

// Takes a value from 0 to infinity into the range from 0 to 1.
double Saturated(double value) { return std::atan(value) * 2.0 * std::numbers::inv_pi; }

// Writes indented lines, each of the parts that it is given.
auto LineWriter(std::ostream& os, unsigned int indent) {
  // The closure owns its blanks but only refers to the stream, which has to outlive it. The fold
  // writes the parts with nothing between them, so the labels carry their own spaces.
  return [&os, blanks = std::string(indent, ' ')](const auto&... parts) {
    ((os << blanks) << ... << parts) << '\n';
  };
}

std::string Slashed(const std::vector<unsigned int>& charges) {
  // Each charge gets a slash behind it, the last one too: 2 and 3 give "2/3/", and no charges give
  // an empty text.
  std::string text;
  for (const unsigned int charge : charges) text += std::to_string(charge) + '/';
  return text;
}

// Without labels, the 39 values can be told apart only by their position; a value put in between
// shifts all that follow.
void PrintCompact(std::ostream& os, const CInternalResults& r) {
  const auto write = [&](const auto&... values) { ((os << values << ' '), ...); };
  // A missing charge gets a placeholder, so each list fills exactly two columns, whatever its
  // length.
  const auto entry = [](const std::vector<unsigned int>& charges, std::size_t i) {
    return i < charges.size() ? std::to_string(charges[i]) : "0.0";
  };
  os.precision(8);
  // As int, the flags print as 0 or 1 even on a stream that is set to boolalpha.
  write(int{r.m_bUseful}, int{r.m_bChargeValidated}, int{r.m_bMZValidated}, r.m_nChargeAlgorithm,
        r.m_nMZAlgorithm, r.m_nIndexSegment0, r.m_nIndexSegment1, r.m_dMZSegment0, r.m_dMZSegment1,
        r.m_dSeedMZ, r.m_nIndexIsotopePattern, r.m_dMZ, r.m_nCharge, r.m_dWidth);
  write(entry(r.m_vChargesPeaks, 0), entry(r.m_vChargesPeaks, 1), entry(r.m_vChargesProfile, 0),
        entry(r.m_vChargesProfile, 1));
  write(r.m_dQChargePeaks, r.m_dQChargeProfile, r.m_dFOMPeaks, r.m_dFOMProfile, r.m_dFOMPeaksVar,
        r.m_dFOMProfileVar, r.m_dRL, r.m_dRLPeaks, r.m_dRLProfile, r.m_dRelativeNPeaks,
        r.m_dRelativeNProfile, r.m_nFOMFitPeaksBestCharge, r.m_dFOMFitPeaksBestMZ,
        r.m_nFOMFitProfileBestCharge, r.m_dFOMFitProfileBestMZ, r.m_dSNRatio, r.m_dRMSChargeChain,
        r.m_dMZCorrection, r.m_dMZStdDev, r.m_dShiftPattern, r.m_dFractionSmallerPeaks);
  os << '\n';
}

}  // namespace

void CFOMFitResults::Print(std::ostream& os, unsigned int nIndent) const {
  const PlainNumbers plain(os);
  const auto line = LineWriter(os, nIndent);
  line(kRule);
  line("mz = ", m_dMZ);
  line("charge = ", m_nCharge);
  // The plain product, with nothing taken off for charge carriers: m/z 500.5 at charge 2 gives
  // 1001.
  line("mass = ", m_nCharge * m_dMZ);
  line("FOM = ", m_dFOM);
  line("RL = ", m_dRL);
  line("RelativeN = ", m_dRelativeN);
  line(kRule);
}

// The product of what speaks for a pattern, each from 0 to 1: it fits, it stands above the noise,
// its peaks lie in their places within their width, and few others there are higher.
void CInternalResults::SetRL() {
  // The scatter counts in units of the peak width, so the width has to be set. A scatter of half a
  // width leaves exp(-1), about 0.37.
  const double scatter = m_dMZStdDev / m_dWidth;
  // A signal-to-noise ratio of 1 counts as 0.5. The share of smaller peaks gives 0.1 at 0, 0.55 at
  // 0.25 and 1 at 1, so higher peaks nearby weaken a result but can't bring it to 0 by themselves.
  const double weight = std::exp(-4.0 * scatter * scatter) * Saturated(m_dSNRatio) *
                        (0.1 + 0.9 * std::sqrt(m_dFractionSmallerPeaks));
  // The three differ only in their figure of merit; where that stayed 0, the reliability is 0 too.
  m_dRL = Saturated(m_dFOMVar) * weight;
  m_dRLPeaks = Saturated(m_dFOMPeaksVar) * weight;
  m_dRLProfile = Saturated(m_dFOMProfileVar) * weight;
}

void CInternalResults::FillKirnFinderResult(const CCalibrator& calibrator,
                                            tagKirnFinderResult& peak) const {
  const std::vector<double>& masses = m_PatternAttributes.Get_Masses();
  const std::vector<double>& intensities = m_PatternAttributes.Get_Intensities();
  peak.Set_Mass(m_dMZ);
  peak.Set_IndexIso(calibrator.MassToIndex(m_dMZ));
  peak.Set_Charge(static_cast<int>(m_nCharge));
  peak.Set_TrustCharge(true);
  // Without a width of its own, the result leaves the one in the record as it is.
  if (m_dWidth != 0.0) peak.Set_Width(m_dWidth);
  peak.Set_SNRatio(m_dSNRatio);
  peak.Set_Goodness(m_dRL);
  // The maximum of an empty range is undefined, hence the test.
  if (!intensities.empty()) peak.Set_Intensity(std::ranges::max(intensities));
  peak.Set_NumPeaksPattern(static_cast<int>(masses.size()));

  if (!masses.empty() && !intensities.empty()) {
    // Isotopes lie about 1/charge apart, so this is half a spacing: 0.25 at charge 2. Charge 0
    // counts as 1 to avoid a division by 0.
    const double margin = 0.5 / std::max(m_nCharge, 1u);
    peak.Set_StartMassPattern(masses.front() - margin);
    peak.Set_EndMassPattern(masses.back() + margin);
    // The indices come from the limits just stored in the record, so those have to be set first.
    peak.Set_StartIndexPattern(calibrator.MassToDIndex(peak.StartMassPattern));
    peak.Set_EndIndexPattern(calibrator.MassToDIndex(peak.EndMassPattern));
    peak.Set_LimitedStartIndexPattern(calibrator.MassToIndex(peak.StartMassPattern));
    peak.Set_LimitedEndIndexPattern(calibrator.MassToIndex(peak.EndMassPattern));
    peak.Set_MassesPattern(masses);
    peak.Set_IntensitiesPattern(intensities);
  }
  WeightedSpread centroid;
  // The mean of the masses weighted by intensity: 500 with weight 3 and 501 with weight 1 give
  // 500.25.
  for (std::size_t k = 0; k < std::min(masses.size(), intensities.size()); ++k)
    centroid.Add(masses[k], intensities[k]);
  // An empty pattern or one of zero intensity has no mean, and the monoisotopic m/z takes its
  // place.
  peak.Set_MassCentroid(centroid.Weights() != 0.0 ? centroid.Mean() : m_dMZ);

  if (!m_MatchedAttributes.Get_Masses().empty() && !m_MatchedAttributes.Get_Intensities().empty()) {
    peak.Set_MassesAnalyzedPeaks(m_MatchedAttributes.Get_Masses());
    peak.Set_IntensitiesAnalyzedPeaks(m_MatchedAttributes.Get_Intensities());
  }
  const std::vector<double>& areas = m_MatchedAttributes.Get_Area();
  // The start value 0.0 makes the sum a double; with 0 each step would be cut to an integer.
  if (!areas.empty()) peak.Set_AreaPattern(std::accumulate(areas.begin(), areas.end(), 0.0));
}

void CInternalResults::Print(std::ostream& os, unsigned int nIndent, bool bCompact) const {
  const PlainNumbers plain(os);
  // The compact form ignores the indent and leaves out the single fits.
  if (bCompact) return PrintCompact(os, *this);
  const auto line = LineWriter(os, nIndent);
  line(kRule);
  line(m_bUseful ? "is useful result" : "just results of calculation");
  line(m_bChargeValidated ? "charge validated" : "charge not validated");
  line(m_bMZValidated ? "m/z validated" : "m/z not validated");
  line("chargeAlgorithm = ", m_nChargeAlgorithm);
  line("MZAlgorithm = ", m_nMZAlgorithm);
  line("indexSegment0 = ", m_nIndexSegment0);
  line("indexSegment1 = ", m_nIndexSegment1);
  line("mzSegment0 = ", m_dMZSegment0);
  line("mzSegment1 = ", m_dMZSegment1);
  line("indexIsotopePattern = ", m_nIndexIsotopePattern);
  line("mz = ", m_dMZ);
  line("charge = ", m_nCharge);
  line("width = ", m_dWidth);
  line("charge from peaks = ", Slashed(m_vChargesPeaks));
  line("charge from profil = ", Slashed(m_vChargesProfile));
  line("q charge peaks = ", m_dQChargePeaks);
  line("q charge profil = ", m_dQChargeProfile);
  line("SN ratio = ", m_dSNRatio);
  line("RMS charge chain = ", m_dRMSChargeChain);
  line("MZ Correction = ", m_dMZCorrection);
  line("MZ StdDev = ", m_dMZStdDev);
  line("ShiftPattern = ", m_dShiftPattern);
  line("FractionSmallerPeaks = ", m_dFractionSmallerPeaks);
  line("FOM peaks = ", m_dFOMPeaks);
  line("FOM profil = ", m_dFOMProfile);
  line("FOM peaks var = ", m_dFOMPeaksVar);
  line("FOM profil var = ", m_dFOMProfileVar);
  line("RL = ", m_dRL);
  line("RL peaks = ", m_dRLPeaks);
  line("RL profil = ", m_dRLProfile);
  line("relativeNPeaks = ", m_dRelativeNPeaks);
  line("relativeNProfil = ", m_dRelativeNProfile);
  line("FOMFit peaks  best charge = ", m_nFOMFitPeaksBestCharge);
  line("FOMFit peaks  best MZ = ", m_dFOMFitPeaksBestMZ);
  line("FOMFit profil best charge = ", m_nFOMFitProfileBestCharge);
  line("FOMFit profil best MZ = ", m_dFOMFitProfileBestMZ);
  line("----");
  line("FOMFitResultsPeaks: ");
  for (const CFOMFitResults& fit : m_vFOMFitResultsPeaks) fit.Print(os, nIndent + 4);
  line("FOMFitResultsProfil: ");
  for (const CFOMFitResults& fit : m_vFOMFitResultsProfile) fit.Print(os, nIndent + 4);
}

}  // namespace ZELM::QTX
