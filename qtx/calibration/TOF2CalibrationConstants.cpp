/*
 * Converts time-of-flight constants between the two generations and writes and reads those of the
 * second as text. Going to the first generation loses the cubic term and the mass offset; the
 * calibration mode is kept both ways.
 */
#include "qtx/calibration/TOF2CalibrationConstants.h"

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

using namespace internal;

CTOF2CalibrationConstants::CTOF2CalibrationConstants(const CTOFCalibrationConstants& constants,
                                                     double cubicTerm, double massOffset)
    : m_dDelay(constants.m_dDelay),
      m_dSampleInterval(constants.m_dSampleInterval),
      m_dTimeOffset(constants.m_dTimeOffset),
      m_dMassFactor(constants.m_dMassFactor),
      m_dQuadraticTerm(constants.m_dQuadraticTerm),
      m_dCubicTerm(cubicTerm),
      m_dMassOffset(massOffset) {
  m_nCalibMode = constants.m_nCalibMode;
}

CTOFCalibrationConstants::CTOFCalibrationConstants(const CTOF2CalibrationConstants& constants)
    : CTOFCalibrationConstants(constants.m_dDelay, constants.m_dSampleInterval,
                               constants.m_dTimeOffset, constants.m_dMassFactor,
                               constants.m_dQuadraticTerm) {
  // A constructor that delegates cannot initialise anything else, so the mode is assigned
  // afterwards.
  m_nCalibMode = constants.m_nCalibMode;
}

void CTOF2CalibrationConstants::Write(std::ostream& out) const {
  // Read() takes the values in this same order, so the two must change together.
  WriteText(out, "V1.0CTOF2CalibrationConstants", m_dDelay, m_dSampleInterval, m_dTimeOffset,
            m_dMassFactor, m_dQuadraticTerm, m_dCubicTerm, m_dMassOffset, m_nCalibMode);
}

void CTOF2CalibrationConstants::Read(std::istream& in) {
  // The 10 stands for the V1.0 that Write() puts first; no other version is listed.
  ReadVersion(in, {"CTOF2CalibrationConstants"}, {10});
  ReadText(in, m_dDelay, m_dSampleInterval, m_dTimeOffset, m_dMassFactor, m_dQuadraticTerm,
           m_dCubicTerm, m_dMassOffset, m_nCalibMode);
  RequireComplete(in);
}

}  // namespace ZELM::QTX
