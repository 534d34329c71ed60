/*
 * Turns the voltages, the parent mass and the given polynomials of a segment into the one set of
 * effective coefficients. The Init() forms store the segment first, then the mode with its
 * polynomials, and end in DeriveCoefficients(), which works on the members as they stand. Change()
 * goes the same way for a new segment voltage or parent mass. If a needed quantity is missing, the
 * derivation keeps the former coefficients, and IsUsable() then refuses the constants. The text
 * form holds given and effective coefficients alike, so reading derives nothing.
 */
#include "qtx/calibration/PSDCalibrationConstants.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/ConstantsText.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A NaN counts as missing too, since its comparison fails.
bool AreGiven(std::initializer_list<double> quantities) {
  return std::ranges::all_of(quantities, [](double value) { return value >= kSmallestQuantity; });
}

}  // namespace

void CPSDCalibrationConstants::SetSegment(const CTOFCalibrationConstants& tof,
                                          double reflectorVoltage, double segmentVoltage,
                                          double parentMass, int first, int last) {
  m_TOFConstants = tof;
  m_dReflectorVoltage = reflectorVoltage;
  m_dSegmentVoltage = segmentVoltage;
  m_dParentMass = parentMass;
  // The indices are kept as doubles; Get_Data() rounds them to whole ones.
  m_dFirstIndex = first;
  m_dLastIndex = last;
}

void CPSDCalibrationConstants::Init(const CTOFCalibrationConstants& tof, double reflectorVoltage,
                                    double segmentVoltage, double parentMass, int first, int last) {
  SetSegment(tof, reflectorVoltage, segmentVoltage, parentMass, first, last);
  m_nPSDMode = PSD_VOLTAGE_RATIO;
  DeriveCoefficients();
}

void CPSDCalibrationConstants::Init(const CTOFCalibrationConstants& tof, const Vector& coefficients,
                                    double reflectorVoltage, double segmentVoltage,
                                    double parentMass, int first, int last) {
  SetSegment(tof, reflectorVoltage, segmentVoltage, parentMass, first, last);
  // This derives the coefficients at once, so the segment has to be stored before.
  Set_PSDCoefficients(coefficients);
}

void CPSDCalibrationConstants::Init(const CTOFCalibrationConstants& tof, const Vector& spc,
                                    const Vector& ocp, double reflectorVoltage,
                                    double segmentVoltage, double parentMass,
                                    double spcReferenceVoltage, int first, int last) {
  // Tested before the first assignment, so that a refused call leaves no half-changed segment.
  if (!AreGiven({spcReferenceVoltage, parentMass, segmentVoltage})) return;
  SetSegment(tof, reflectorVoltage, segmentVoltage, parentMass, first, last);
  Set_SPCOCPCoefficients(spc, ocp, spcReferenceVoltage);
}

void CPSDCalibrationConstants::Set_PSDCoefficients(const Vector& coefficients) {
  m_nPSDMode = PSD_COEFFICIENTS;
  m_vdPSDCoefficients = coefficients;
  DeriveCoefficients();
}

void CPSDCalibrationConstants::Set_SPCOCPCoefficients(const Vector& spc, const Vector& ocp,
                                                      double spcReferenceVoltage) {
  m_nPSDMode = PSD_SPC_OCP;
  m_vdSPCCoefficients = spc;
  m_vdOCPCoefficients = ocp;
  m_dSPCReferenceVoltage = spcReferenceVoltage;
  DeriveCoefficients();
}

void CPSDCalibrationConstants::Change(double segmentVoltage, double parentMass) {
  // Asks the getter and not the member, so that an unknown mode number counts as not set.
  if (Get_PSDMode() == PSD_NOT_SET) return;
  // In the other modes a missing value is stored all the same, and IsUsable() fails from then on.
  if (m_nPSDMode == PSD_SPC_OCP && !AreGiven({m_dSPCReferenceVoltage, parentMass, segmentVoltage}))
    return;
  m_dSegmentVoltage = segmentVoltage;
  m_dParentMass = parentMass;
  DeriveCoefficients();
}

void CPSDCalibrationConstants::DeriveCoefficients() {
  // Scales a polynomial to the parent mass and voltage. The second factor is a root because the
  // polynomial runs in the root of the apparent mass. Parent mass 2000, reference voltage 20 and
  // voltage 10 give 100 mass units per kilovolt, and so the factors 1000 and 10.
  const auto stretch = [this](const Vector& coefficients, double voltage, double referenceVoltage) {
    const double massPerVoltage = m_dParentMass / referenceVoltage;
    m_vdEffectiveCoefficients =
        Stretched(coefficients, voltage * massPerVoltage, std::sqrt(massPerVoltage));
  };
  if (m_nPSDMode == PSD_SPC_OCP) {
    if (!AreGiven({m_dSPCReferenceVoltage, m_dParentMass, m_dSegmentVoltage})) return;
    // The voltages are in kilovolts, and their correction is in volts.
    const bool isParentSegment = std::abs(m_dSegmentVoltage - m_dReflectorVoltage) <= 1e-10;
    // The correction is a polynomial in the root of the voltage in volts: a segment voltage of 10
    // is 10000 V, so it is evaluated at 100.
    const double correction =
        Polynomial(m_vdOCPCoefficients).Value(std::sqrt(1000.0 * m_dSegmentVoltage));
    // A correction of 50 V turns 10 into 10.05. A segment at the reflector voltage, within a
    // tolerance for rounding, is that of the parent and takes none.
    stretch(m_vdSPCCoefficients, m_dSegmentVoltage + (isParentSegment ? 0.0 : 0.001 * correction),
            m_dSPCReferenceVoltage);
  } else if (AreGiven({m_dReflectorVoltage, m_dParentMass})) {
    if (m_nPSDMode == PSD_COEFFICIENTS) {
      // Here the reflector voltage itself serves as the reference.
      stretch(m_vdPSDCoefficients, m_dSegmentVoltage, m_dReflectorVoltage);
    } else {
      // The third coefficient belongs to the square of the root of x, which is x itself. Segment
      // voltage 10 and reflector voltage 20 give 0.5, so an apparent mass of 1000 becomes 500.
      m_vdEffectiveCoefficients = {0.0, 0.0, m_dSegmentVoltage / m_dReflectorVoltage};
    }
  }
}

CPSDCalibrationConstants::ENUM_PSD_MODE CPSDCalibrationConstants::Get_PSDMode() const {
  // The number may come from a text, so its range is tested before the cast.
  const bool isKnown = PSD_COEFFICIENTS <= m_nPSDMode && m_nPSDMode <= PSD_VOLTAGE_RATIO;
  return isKnown ? ENUM_PSD_MODE(m_nPSDMode) : PSD_NOT_SET;
}

void CPSDCalibrationConstants::Get_Data(CTOFCalibrationConstants& tof, Vector& coefficients,
                                        double& reflectorVoltage, double& segmentVoltage,
                                        double& parentMass, int& first, int& last) const {
  tof = m_TOFConstants;
  coefficients = m_vdPSDCoefficients;
  reflectorVoltage = m_dReflectorVoltage;
  segmentVoltage = m_dSegmentVoltage;
  parentMass = m_dParentMass;
  first = RoundedIndex(m_dFirstIndex);
  last = RoundedIndex(m_dLastIndex);
}

void CPSDCalibrationConstants::Get_Data(CTOFCalibrationConstants& tof, Vector& spc, Vector& ocp,
                                        double& reflectorVoltage, double& segmentVoltage,
                                        double& parentMass, double& spcReferenceVoltage, int& first,
                                        int& last) const {
  // The shorter form puts the PSD coefficients into spc for the moment, so the SPC coefficients
  // must be assigned after it.
  Get_Data(tof, spc, reflectorVoltage, segmentVoltage, parentMass, first, last);
  spc = m_vdSPCCoefficients;
  ocp = m_vdOCPCoefficients;
  spcReferenceVoltage = m_dSPCReferenceVoltage;
}

// Asks for each quantity whose lack makes DeriveCoefficients() keep its former result, so that
// coefficients left over in this way are refused. The delay may be 0, but the sample interval may
// not be missing. The reference voltage counts only in the mode that divides by it.
bool CPSDCalibrationConstants::IsUsable() const {
  return m_TOFConstants.m_dDelay >= 0.0 && m_vdEffectiveCoefficients.size() >= 2 &&
         m_nPSDMode > PSD_NOT_SET && m_dFirstIndex <= m_dLastIndex &&
         AreGiven({m_TOFConstants.m_dSampleInterval, m_dParentMass, m_dReflectorVoltage,
                   m_dSegmentVoltage}) &&
         (m_nPSDMode != PSD_SPC_OCP || AreGiven({m_dSPCReferenceVoltage}));
}

void CPSDCalibrationConstants::Write(std::ostream& out) const {
  out << "V3.0CPSDCalibrationConstants " << m_TOFConstants;
  // The order must be that of Fields(), by which Read() goes; the calibration mode is not among
  // them and comes last.
  WriteText(out, m_nPSDMode, m_dReflectorVoltage, m_dSegmentVoltage, m_dParentMass,
            m_dSPCReferenceVoltage, m_dFirstIndex, m_dLastIndex, m_vdEffectiveCoefficients,
            m_vdPSDCoefficients, m_vdSPCCoefficients, m_vdOCPCoefficients, m_nCalibMode);
}

void CPSDCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CPSDCalibrationConstants"});
  // Reads the members in the order of Fields(), so a change to that tuple also changes the text
  // that can be read. The effective coefficients are taken as stored.
  std::apply([&](auto... field) { ReadText(in, this->*field...); }, Fields());
  ReadModeAmongObsoleteValues(in, version, m_nCalibMode);
  RequireComplete(in);
}

}  // namespace ZELM::QTX
