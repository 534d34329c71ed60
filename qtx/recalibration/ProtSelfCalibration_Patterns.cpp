// The self-calibration of annotated peaks, whose charges tell the masses of their singly charged
// ions.

#include <algorithm>
#include <vector>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/recalibration/ProtSelfCalibration.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Record = tagKirnFinderResult;
using Vector = std::vector<double>;

// The test for a nonzero charge also protects the conversion back from the singly charged mass,
// which divides by Charge.
bool IsCharged(const Record& peak) {
  return peak.m_bCharge && peak.m_bTrustCharge && peak.TrustCharge && peak.Charge != 0;
}

// The masses that say where the first peak of the pattern, or its centre, lies.
template <class Change>
void ForEachPosition(Record& peak, Change change) {
  if (peak.m_bMassMIso) change(peak.MassMIso);
  if (peak.m_bMassMIsoGaussian) change(peak.MassMIsoGaussian);
  if (peak.m_bMassMIsoEMG) change(peak.MassMIsoEMG);
  if (peak.m_bMassCentroid) change(peak.MassCentroid);
}

// The shift is taken from the old m_dMass, so Set_Mass() has to come last; after it the difference
// would be zero and the other positions would stay behind.
void MoveTo(Record& peak, double newMass) {
  ForEachPosition(peak, [shift = newMass - peak.m_dMass](double& mass) { mass += shift; });
  peak.Set_Mass(newMass);
}

void Convert(Record& peak, const CCalibrator& from, const CCalibrator& to) {
  const auto convert = [&](auto& masses) { CCalibrationTools().RecalibrateMass(masses, from, to); };
  convert(peak.m_dMass);
  ForEachPosition(peak, convert);
  if (peak.m_bStartMassPattern) convert(peak.StartMassPattern);
  if (peak.m_bEndMassPattern) convert(peak.EndMassPattern);
  if (peak.m_bMassesPattern) convert(peak.MassesPattern);
  if (peak.m_bPatternMasses) convert(peak.PatternMasses);
}

}  // namespace

void CProtSelfCalibration::Recalibrate(const CKirnResult& input, CKirnResult& output,
                                       CCalibrator& calibrator, double chargeCarrierMass,
                                       ENUM_WORKING_MODE mode) const {
  // The pointers gathered below lead into output, so its list must not be resized or replaced
  // until they are done with. Sorting them leaves the order of the peaks in output alone.
  output = input;
  std::vector<Record*> peaks;
  for (Record& peak : output.GetResultRef()) {
    if (IsCharged(peak) || mode == MOVE_TO_PROJECTIONS) peaks.push_back(&peak);
  }
  std::ranges::stable_sort(peaks, AscendingNaNLast(), &Record::m_dMass);

  const double carrier = chargeCarrierMass;
  Vector measured, singlyCharged, expected;
  for (const Record* peak : peaks) {
    measured.push_back(peak->m_dMass);
    // With a carrier of 1, a doubly charged peak at 601 counts as (601 - 1) * 2 + 1 = 1201. Peaks
    // without a usable charge hold their place with 0.0, so that the lists stay parallel.
    singlyCharged.push_back(IsCharged(*peak) ? (peak->m_dMass - carrier) * peak->Charge + carrier
                                             : 0.0);
  }
  // The copy takes the change of projection type, as this method is const.
  CProtSelfCalibration projection = *this;
  if (mode != MOVE_TO_PROJECTIONS) projection.Set_ProjectionType(kFollowError);
  projection.Recalibrate(singlyCharged, expected);
  // REFERENCE_LIST need not give one projection for each mass. If the counts differ, output
  // remains a plain copy of input.
  if (expected.size() != peaks.size()) return;

  for (std::size_t i = 0; i < peaks.size(); ++i) {
    // kNoPartner has to stay as it is: the conversion below would turn 0.0 at charge 2 and carrier
    // 1 into a plausible looking 0.5.
    if (!IsCharged(*peaks[i]) || expected[i] == kNoPartner) continue;
    expected[i] = (expected[i] - carrier) / peaks[i]->Charge + carrier;
    if (mode == MOVE_TO_PROJECTIONS) MoveTo(*peaks[i], expected[i]);
  }
  if (mode == MOVE_TO_PROJECTIONS) return;

  // All or nothing: a mass that the new calibration does not give leaves its code in these copies.
  const CCalibrator before = calibrator;
  CCalibrator after = calibrator;
  if (!Refit(measured, expected, after)) return;
  std::vector<Record> converted = output.GetResult();
  for (Record& peak : converted) Convert(peak, before, after);
  // The codes are read after the last conversion, and output and calibrator are still untouched
  // here, so an early return leaves both consistent.
  if (before.GetCalibrationError() != CQTXError::QTX_OK ||
      after.GetCalibrationError() != CQTXError::QTX_OK) {
    return;
  }
  output.GetResultRef() = converted;
  calibrator = after;
}

}  // namespace ZELM::QTX
