/*
 * Turns stored calibrations and plain constants into calibrators that callers see only through an
 * interface. Reading is left to CCalibrator, by stream or by Deserialize, while making fills one
 * class of constants and hands it to a new CCalibrator. The longer forms call their shorter
 * namesake and add a KWB correction to its product. The PSD forms that take a blob read it, change
 * a copy of its constants and write that back. The factories hold no data of their own, and what
 * they return is a raw pointer that the caller has to free.
 */
#include "qtx/calibration/CalibFactories.h"

#include <memory>
#include <sstream>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/PSDCalibrationConstants.h"
#include "qtx/calibration/VAULCalibrationConstants.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX {

namespace {

// Takes over a product that was just made, adds the correction and hands it out again. The
// static_cast is unchecked and holds only because the makers below return a CCalibrator behind
// every Product pointer; any other object would make it undefined behaviour.
template <class Product>
Product* WithCorrection(Product* product, const CKWBData& correction) {
  // Owned from here on, so that the calibrator is freed if SetKWBData throws.
  std::unique_ptr<CCalibrator> calibrator(static_cast<CCalibrator*>(product));
  calibrator->SetKWBData(correction);
  return calibrator.release();
}

// Reads a PSD calibration, lets the caller's function edit its constants, and returns the
// calibrator with the edited ones. The function gets a local copy, so its changes reach the
// calibrator only through SetCalibConstants.
template <class Change>
CCalibrator* ChangedPSD(const std::vector<unsigned char>& blob, Change change) {
  std::unique_ptr<CCalibrator> calibrator(CCalibrator::Deserialize(blob));
  // This has to come before GetCalibConstants, which is given an object that fits PSD constants
  // only. The throw frees the calibrator through its unique_ptr.
  if (calibrator->GetStrategyID() != CCalibrationConstants::PSD) {
    throw CQTXBaseException(CQTXBaseException::UNKNOWN_PSD);
  }
  CPSDCalibrationConstants constants;
  calibrator->GetCalibConstants(&constants);
  change(constants);
  calibrator->SetCalibConstants(constants);
  return calibrator.release();
}

}  // namespace

namespace internal {

// The stream operator fills a default calibrator. It may throw on text it cannot read, and the
// unique_ptr then frees the half-filled object; release() passes ownership on only after a
// complete read.
template <class Product>
Product* CalibratorReader<Product>::Create(const std::string& text) const {
  auto calibrator = std::make_unique<CCalibrator>();
  std::istringstream in(text);
  in >> *calibrator;
  return calibrator.release();
}

template <class Product>
Product* CalibratorReader<Product>::Create(const std::vector<unsigned char>& blob) const {
  return CCalibrator::Deserialize(blob);
}

// One mass unit per raw value is fixed here, so that raw values are masses. The caller sets only
// the delay and the number of points per raw value.
template <class Product>
Product* CalibratorMaker<Product>::CreateTrap(double delayPoints, double pointsPerRaw) const {
  CHalvornCalibrationConstants constants;
  constants.m_dMassPerRaw = 1.0;
  constants.m_dDelayPoints = delayPoints;
  constants.m_dPointsPerRaw = pointsPerRaw;
  return new CCalibrator(constants);
}

// The arguments come in another order than the fields are set, and several neighbours share a
// type. Assigning by field name keeps them apart, so take care when adding or moving one.
template <class Product>
Product* CalibratorMaker<Product>::CreateIcr(int td, int mode, int dm, bool tilt, double frLow,
                                             double sweepWidth, double ml3, double ml2,
                                             double ml1) const {
  CICRCalibrationConstants constants;
  constants.m_nCalibMode = mode;
  constants.m_dML3 = ml3;
  constants.m_dML2 = ml2;
  constants.m_dML1 = ml1;
  constants.m_bTilt = tilt;
  constants.m_nTD = td;
  constants.m_nDM = dm;
  constants.m_dFRLow = frLow;
  constants.m_dSWh = sweepWidth;
  return new CCalibrator(constants);
}

template <class Product>
Product* CalibratorMaker<Product>::CreateLinear(double massAtZero, double massPerRaw) const {
  return new CCalibrator(CLinearCalibrationConstants(massAtZero, massPerRaw));
}

template <class Product>
Product* CalibratorMaker<Product>::CreateLinear(double massAtZero, double massPerRaw,
                                                const Vector& kwbCoefficients, double kwbC0,
                                                double kwbC2, double minimumMass,
                                                double maximumMass, bool use) const {
  // The class name before the call switches off virtual dispatch. The short form that runs is
  // therefore the one in this class, even if a derived factory overrides it, and WithCorrection
  // can rely on getting a CCalibrator. In the braces kwbC2 stands before kwbC0, the reverse of the
  // parameter list; both are doubles, so a swap would compile without a word. The other longer
  // forms follow the same pattern.
  return WithCorrection(CalibratorMaker::CreateLinear(massAtZero, massPerRaw),
                        {kwbCoefficients, kwbC2, kwbC0, minimumMass, maximumMass, use});
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTof(double delay, double interval, double c0, double c1,
                                             double c2) const {
  return new CCalibrator(CTOFCalibrationConstants(delay, interval, c0, c1, c2));
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTof(double delay, double interval, double c0, double c1,
                                             double c2, const Vector& kwbCoefficients, double kwbC0,
                                             double kwbC2, double minimumMass, double maximumMass,
                                             bool use) const {
  return WithCorrection(CalibratorMaker::CreateTof(delay, interval, c0, c1, c2),
                        {kwbCoefficients, kwbC2, kwbC0, minimumMass, maximumMass, use});
}

// Both branches need the TOF constants first, as the PSD constants are built on top of them. Empty
// coefficients are a valid choice and not an error: they select the Init that works from the
// voltages alone.
template <class Product>
Product* CalibratorMaker<Product>::CreateTofPsdOld(double delay, double interval, double c0,
                                                   double c1, double c2, double reflectorVoltage,
                                                   double segmentVoltage, double parentMass,
                                                   int first, int last,
                                                   const Vector& coefficients) const {
  const CTOFCalibrationConstants tof(delay, interval, c0, c1, c2);
  CPSDCalibrationConstants constants;
  if (coefficients.empty()) {
    constants.Init(tof, reflectorVoltage, segmentVoltage, parentMass, first, last);
  } else {
    // The coefficients come right after the TOF constants here, though they are the last parameter
    // of this method.
    constants.Init(tof, coefficients, reflectorVoltage, segmentVoltage, parentMass, first, last);
  }
  return new CCalibrator(constants);
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTofPsdOld(double delay, double interval, double c0,
                                                   double c1, double c2, double reflectorVoltage,
                                                   double segmentVoltage, double parentMass,
                                                   int first, int last, const Vector& coefficients,
                                                   const Vector& kwbCoefficients, double kwbC0,
                                                   double kwbC2, double minimumMass,
                                                   double maximumMass, bool use) const {
  return WithCorrection(
      CalibratorMaker::CreateTofPsdOld(delay, interval, c0, c1, c2, reflectorVoltage,
                                       segmentVoltage, parentMass, first, last, coefficients),
      {kwbCoefficients, kwbC2, kwbC0, minimumMass, maximumMass, use});
}

// Init wants the two coefficient vectors before the voltages, and spc before ocp. The vectors have
// the same type, so the compiler would not notice if they changed places.
template <class Product>
Product* CalibratorMaker<Product>::CreateTofPsdNew(double delay, double interval, double c0,
                                                   double c1, double c2, double reflectorVoltage,
                                                   double segmentVoltage, double parentMass,
                                                   double spcReferenceVoltage, int first, int last,
                                                   const Vector& spc, const Vector& ocp) const {
  CPSDCalibrationConstants constants;
  constants.Init({delay, interval, c0, c1, c2}, spc, ocp, reflectorVoltage, segmentVoltage,
                 parentMass, spcReferenceVoltage, first, last);
  return new CCalibrator(constants);
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTofPsdNew(
    double delay, double interval, double c0, double c1, double c2, double reflectorVoltage,
    double segmentVoltage, double parentMass, double spcReferenceVoltage, int first, int last,
    const Vector& spc, const Vector& ocp, const Vector& kwbCoefficients, double kwbC0, double kwbC2,
    double minimumMass, double maximumMass, bool use) const {
  return WithCorrection(CalibratorMaker::CreateTofPsdNew(
                            delay, interval, c0, c1, c2, reflectorVoltage, segmentVoltage,
                            parentMass, spcReferenceVoltage, first, last, spc, ocp),
                        {kwbCoefficients, kwbC2, kwbC0, minimumMass, maximumMass, use});
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTofVaul(double delay, double interval, double c0,
                                                 double c1, double c2, double parentMass,
                                                 double timeCorrection, const Vector& coefficients,
                                                 double calibrationParentMass, double domainLow,
                                                 double domainHigh, int first, int last) const {
  // Two parent masses are passed, both doubles: the one the coefficients were calibrated with goes
  // in next to them, and the one of this spectrum follows the TOF constants.
  CVAULCalibrationConstants constants;
  constants.Set_Data(coefficients, calibrationParentMass, domainLow, domainHigh,
                     {delay, interval, c0, c1, c2}, parentMass, timeCorrection, first, last);
  return new CCalibrator(constants);
}

template <class Product>
Product* CalibratorMaker<Product>::CreateTofVaul(
    double delay, double interval, double c0, double c1, double c2, double parentMass,
    double timeCorrection, const Vector& coefficients, double calibrationParentMass,
    double domainLow, double domainHigh, int first, int last, const Vector& kwbCoefficients,
    double kwbC0, double kwbC2, double minimumMass, double maximumMass, bool use) const {
  return WithCorrection(CalibratorMaker::CreateTofVaul(
                            delay, interval, c0, c1, c2, parentMass, timeCorrection, coefficients,
                            calibrationParentMass, domainLow, domainHigh, first, last),
                        {kwbCoefficients, kwbC2, kwbC0, minimumMass, maximumMass, use});
}

// The member bodies are in this source file and not in the header, so other sources can link only
// to the instances made here. A factory for a further interface needs its own line, and
// CCalibrator has to derive from that interface for the returns to compile.
template class CalibratorReader<ICalibSerialization>;
template class CalibratorReader<ICalibTransformation>;
template class CalibratorMaker<ICalibSerialization>;
template class CalibratorMaker<ICalibTransformation>;

}  // namespace internal

// Unlike the Create that takes a single blob, this one gets type and flags apart from the data and
// passes all three on unchanged.
ICalibSerialization* ICalibSerializationCompatibilityFactory::Create(
    unsigned short type, unsigned short flags, const std::vector<unsigned char>& data) const {
  return CCalibrator::Deserialize(type, flags, data);
}

ICalibSerialization* ICalibSerializationCompatibilityFactory::CreateTofPsdOld(
    const std::vector<unsigned char>& blob, const Vector& coefficients) const {
  // Capturing by reference is enough, since ChangedPSD calls the function before it returns and
  // does not keep it.
  return ChangedPSD(blob, [&](CPSDCalibrationConstants& constants) {
    constants.Set_PSDCoefficients(coefficients);
  });
}

// Constants of another mode have no reference voltage, and stay as they are.
ICalibSerialization* ICalibSerializationCompatibilityFactory::CreateTofPsdNew(
    const std::vector<unsigned char>& blob, const Vector& spc, const Vector& ocp) const {
  return ChangedPSD(blob, [&](CPSDCalibrationConstants& constants) {
    // This leaves only the lambda. ChangedPSD still writes the unchanged constants back and
    // returns a calibrator, so the caller gets no sign that spc and ocp were not used.
    if (constants.Get_PSDMode() != constants.PSD_SPC_OCP) return;
    // The reference voltage is handed back as it was read from the blob, so only the coefficients
    // are replaced.
    constants.Set_SPCOCPCoefficients(spc, ocp, constants.m_dSPCReferenceVoltage);
  });
}

// The key is a CCalibratorImp and not a CCalibrator, so it must not go through WithCorrection. An
// empty result of CreateFromBlob is released as null, which the caller has to check for.
IRefCalibKey* IRefCalibKeyFactory::CreateRefCalibKey(const std::vector<unsigned char>& blob) const {
  return CCalibratorImp::CreateFromBlob(blob).release();
}

}  // namespace ZELM::QTX
