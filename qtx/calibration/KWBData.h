#pragma once

#include <istream>
#include <ostream>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// The KWB correction of masses: within a mass range, the error of a calibrated mass as a polynomial
// in it. A calibrator that uses one takes this error off. Every calibrator can carry one and switch
// it on and off.
class CKWBData {
 public:
  CKWBData() = default;
  // Coefficients in ascending powers of the mass; without any there is nothing to use. c2 and c0,
  // the quadratic term and the time offset of the calibration that they go with, are only kept.
  CKWBData(const std::vector<double>& coefficients, double c2, double c0, double minimumMass,
           double maximumMass, bool use);

  bool operator==(const CKWBData&) const = default;

  // A new object with the same contents, owned by the caller.
  CKWBData* Copy() const { return new CKWBData(*this); }

  void Get_Data(unsigned int& order, std::vector<double>& coefficients, double& c2, double& c0,
                double& minimumMass, double& maximumMass, bool& use) const;

  // Appends the record that stored calibrations hold, and reads the one at `position`. The
  // iterators are those of one record; the place after it is returned.
  using Bytes = std::vector<unsigned char>;
  void Serialize(Bytes& blob) const;
  Bytes::const_iterator Deserialize(Bytes::const_iterator blobBegin, Bytes::const_iterator position,
                                    Bytes::const_iterator end);

  // The text form. What is incomplete throws a CQTXSerializeException and switches the use off.
  friend std::ostream& operator<<(std::ostream& out, const CKWBData& data);
  friend std::istream& operator>>(std::istream& in, CKWBData& data);

  // Only data with finite coefficients and an ordered mass range can be used.
  void SetKWBUse(bool use) { m_use = use && IsUsable(); }
  bool GetKWBUse() const { return m_use; }

  // CALIBRATOR_DATAINVALID for data that are in use and cannot be.
  CQTXError::ERRORCODES CheckCalibData() const;

 private:
  bool IsUsable() const;

  unsigned int m_order = 0;
  std::vector<double> m_coefficients;
  double m_c2 = 0.0;
  double m_c0 = 0.0;
  double m_minimumMass = 0.0;
  double m_maximumMass = 0.0;
  bool m_use = false;
};

}  // namespace ZELM::QTX
