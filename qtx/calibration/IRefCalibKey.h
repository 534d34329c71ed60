#pragma once

namespace ZELM::QTX {

// The acquisition conditions that a reference calibration was made for. Only a calibration that was
// read from a reference blob has them; the four getters throw when IsValid() is false.
class IRefCalibKey {
 public:
  virtual ~IRefCalibKey() = default;

  virtual bool IsValid() const = 0;
  virtual unsigned char GetPolarity() const = 0;
  virtual unsigned char GetAcquisitionMode() const = 0;
  virtual unsigned char GetScanMode() const = 0;
  virtual unsigned char GetMSMSLevel() const = 0;
};

}  // namespace ZELM::QTX
