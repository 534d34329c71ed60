#pragma once

#include <string>
#include <vector>

#include "qtx/calibration/ICalibSerialization.h"
#include "qtx/calibration/ICalibTransformation.h"
#include "qtx/calibration/IRefCalibKey.h"

namespace ZELM::QTX {

// Calibrators for hosts that only store calibrations, or only convert with them, and need to know
// neither CCalibrator nor its constants:
//
//   const CalibTransformationFactory factory;
//   ICalibTransformation* calibration = factory.Create(blob);
//   calibration->IndexToMass(0, points - 1, masses);
//   factory.Delete(calibration);
//
// What a factory creates belongs to the caller, who frees it with Delete(); null is allowed there.
// The factories check no values: unusable ones show in the codes of the conversions. Texts and
// blobs that cannot be read throw, as they do for CCalibrator.

namespace internal {

// Calibrators from their text or blob, handed out through one of their interfaces.
template <class Product>
class CalibratorReader {
 public:
  virtual ~CalibratorReader() = default;

  virtual Product* Create(const std::string& text) const;
  virtual Product* Create(const std::vector<unsigned char>& blob) const;
  virtual void Delete(Product* calibration) const { delete calibration; }
};

// Calibrators from the constants that raw-data files hold; the constants classes explain them. The
// longer forms add a KWB correction.
template <class Product>
class CalibratorMaker {
 public:
  using Vector = std::vector<double>;

  virtual ~CalibratorMaker() = default;

  // An ion trap whose raw values are masses.
  virtual Product* CreateTrap(double delayPoints, double pointsPerRaw) const;
  virtual Product* CreateIcr(int td, int mode, int dm, bool tilt, double frLow, double sweepWidth,
                             double ml3, double ml2, double ml1) const;
  virtual Product* CreateLinear(double massAtZero, double massPerRaw) const;
  virtual Product* CreateLinear(double massAtZero, double massPerRaw, const Vector& kwbCoefficients,
                                double kwbC0, double kwbC2, double minimumMass, double maximumMass,
                                bool use) const;
  virtual Product* CreateTof(double delay, double interval, double c0, double c1, double c2) const;
  virtual Product* CreateTof(double delay, double interval, double c0, double c1, double c2,
                             const Vector& kwbCoefficients, double kwbC0, double kwbC2,
                             double minimumMass, double maximumMass, bool use) const;
  // Without coefficients, the ratio of the voltages decides.
  virtual Product* CreateTofPsdOld(double delay, double interval, double c0, double c1, double c2,
                                   double reflectorVoltage, double segmentVoltage,
                                   double parentMass, int first, int last,
                                   const Vector& coefficients) const;
  virtual Product* CreateTofPsdOld(double delay, double interval, double c0, double c1, double c2,
                                   double reflectorVoltage, double segmentVoltage,
                                   double parentMass, int first, int last,
                                   const Vector& coefficients, const Vector& kwbCoefficients,
                                   double kwbC0, double kwbC2, double minimumMass,
                                   double maximumMass, bool use) const;
  virtual Product* CreateTofPsdNew(double delay, double interval, double c0, double c1, double c2,
                                   double reflectorVoltage, double segmentVoltage,
                                   double parentMass, double spcReferenceVoltage, int first,
                                   int last, const Vector& spc, const Vector& ocp) const;
  virtual Product* CreateTofPsdNew(double delay, double interval, double c0, double c1, double c2,
                                   double reflectorVoltage, double segmentVoltage,
                                   double parentMass, double spcReferenceVoltage, int first,
                                   int last, const Vector& spc, const Vector& ocp,
                                   const Vector& kwbCoefficients, double kwbC0, double kwbC2,
                                   double minimumMass, double maximumMass, bool use) const;
  virtual Product* CreateTofVaul(double delay, double interval, double c0, double c1, double c2,
                                 double parentMass, double timeCorrection,
                                 const Vector& coefficients, double calibrationParentMass,
                                 double domainLow, double domainHigh, int first, int last) const;
  virtual Product* CreateTofVaul(double delay, double interval, double c0, double c1, double c2,
                                 double parentMass, double timeCorrection,
                                 const Vector& coefficients, double calibrationParentMass,
                                 double domainLow, double domainHigh, int first, int last,
                                 const Vector& kwbCoefficients, double kwbC0, double kwbC2,
                                 double minimumMass, double maximumMass, bool use) const;
  virtual void Delete(Product* calibration) const { delete calibration; }
};

}  // namespace internal

// The parts of the two factories at the end of this file: from texts and blobs, and from constants.
class ICalibSerializationFactory : public internal::CalibratorReader<ICalibSerialization> {};
class ICalibTransformationFactory : public internal::CalibratorReader<ICalibTransformation> {};
class ICalibTransformationCompatibilityFactory
    : public internal::CalibratorMaker<ICalibTransformation> {};

class ICalibSerializationCompatibilityFactory
    : public internal::CalibratorMaker<ICalibSerialization> {
 public:
  // From the calibration block of a raw-data file.
  virtual ICalibSerialization* Create(unsigned short type, unsigned short flags,
                                      const std::vector<unsigned char>& data) const;

  // A stored PSD calibration with other coefficients. One of another type throws a
  // CQTXBaseException UNKNOWN_PSD.
  using CalibratorMaker::CreateTofPsdNew;
  using CalibratorMaker::CreateTofPsdOld;
  virtual ICalibSerialization* CreateTofPsdOld(const std::vector<unsigned char>& blob,
                                               const Vector& coefficients) const;
  virtual ICalibSerialization* CreateTofPsdNew(const std::vector<unsigned char>& blob,
                                               const Vector& spc, const Vector& ocp) const;

  // A TOF calibration for a spectrum that has a mass for each data point, and none that is stored.
  // The points of positive mass are resampled on its grid. Null, with both vectors as they were,
  // when the masses follow no such law or intensities are missing. The body is in spectraseq/.
  virtual ICalibSerialization* CreateSorvaneTof(Vector& masses, Vector& intensities) const;
};

class IRefCalibKeyFactory {
 public:
  virtual ~IRefCalibKeyFactory() = default;

  // The key of a blob, which is valid if that is a reference blob; null for one without
  // calibration.
  virtual IRefCalibKey* CreateRefCalibKey(const std::vector<unsigned char>& blob) const;
  virtual void Delete(IRefCalibKey* key) const { delete key; }
};

// For hosts that store calibrations.
class CalibSerializationFactory : public ICalibSerializationFactory,
                                  public ICalibSerializationCompatibilityFactory,
                                  public IRefCalibKeyFactory {
 public:
  using ICalibSerializationCompatibilityFactory::Create;
  using ICalibSerializationFactory::Create;
  using ICalibSerializationFactory::Delete;
  using IRefCalibKeyFactory::Delete;
};

// For hosts that convert between data points and masses.
class CalibTransformationFactory : public ICalibTransformationFactory,
                                   public ICalibTransformationCompatibilityFactory {
 public:
  using ICalibTransformationFactory::Delete;
};

}  // namespace ZELM::QTX
