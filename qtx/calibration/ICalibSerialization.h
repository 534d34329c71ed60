#pragma once

#include <string>
#include <vector>

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX {

// The numbers of the calibration types, by the name that hosts use.
struct CalibrationTypes {
  using Id = CCalibrationConstants::E_CALIB_CLASSES;
};

// Stores a whole calibration, as text or as a blob.
class ICalibSerialization {
 public:
  virtual ~ICalibSerialization() = default;

  virtual void Serialize(std::string& text) const = 0;
  virtual void Serialize(std::vector<unsigned char>& blob) const = 0;
};

// Gives a calibration to hosts that keep it in forms of their own.
class ICalibSerializationCompatibility {
 public:
  virtual ~ICalibSerializationCompatibility() = default;

  // The calibration block of raw-data files: a blob whose first two values stand apart.
  virtual void SerializeToTeskQuickInfo(unsigned short& type, unsigned short& flags,
                                        std::vector<unsigned char>& data) const = 0;
  virtual CalibrationTypes::Id GetCalibrationType() = 0;

  // The constants of one instrument kind; a calibration of another kind throws.
  virtual void SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const = 0;
  virtual void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                                       double& c2) const = 0;
  virtual void SerializeToPsdVoltages(double& reflector, double& segment) const = 0;
};

// Stores a calibration as reference for spectra of the given acquisition conditions.
class IRefCalibSerialization {
 public:
  virtual ~IRefCalibSerialization() = default;

  virtual void Serialize(std::vector<unsigned char>& blob, unsigned char polarity,
                         unsigned char acquisitionMode, unsigned char scanMode,
                         unsigned char msmsLevel) const = 0;
};

}  // namespace ZELM::QTX
