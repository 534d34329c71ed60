#pragma once

#include <vector>

namespace ZELM::QTX {

// One set of calibration points: raw values with their reference masses. The calibrator that they
// were given to writes back the mass error of every point, in ppm.
class CBaseCalibrateData {
 public:
  // Which class an object is of.
  enum E_DATA_ID : int {
    VAUL2_CALIBRATE_DATA = 10,
    ICR_SPACE_CHARGE_CORRECTION_CALIBRATE_DATA = 11,
    GENERAL_CALIBRATE_DATA = 12,
  };

  virtual ~CBaseCalibrateData() = default;
  virtual E_DATA_ID GetClassID() const = 0;

  void Set_RawData(const std::vector<double>& values) { m_rawData = values; }
  void Get_RawData(std::vector<double>& values) const { values = m_rawData; }
  void Set_RefData(const std::vector<double>& masses) { m_refData = masses; }
  void Get_RefData(std::vector<double>& masses) const { masses = m_refData; }
  void Set_Error(const std::vector<double>& errors) { m_error = errors; }
  void Get_Error(std::vector<double>& errors) const { errors = m_error; }

 protected:
  CBaseCalibrateData() = default;
  CBaseCalibrateData(const CBaseCalibrateData&) = default;
  CBaseCalibrateData& operator=(const CBaseCalibrateData&) = default;

 private:
  std::vector<double> m_rawData;
  std::vector<double> m_refData;
  std::vector<double> m_error;
};

// Points for calibrations that need nothing but raw values and masses.
class CGeneralCalibrateData : public CBaseCalibrateData {
 public:
  E_DATA_ID GetClassID() const override { return GENERAL_CALIBRATE_DATA; }
};

}  // namespace ZELM::QTX
