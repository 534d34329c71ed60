#pragma once

#include <algorithm>
#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/filters/internal/CalibratedRange.h"
#include "qtx/foundation/Parameter.h"

namespace ZELM::QTX {

// What belongs to one spectrum besides its positions and intensities; CFilterBase::Filter takes it
// beside the two vectors.
class CSpectrumDataParameter : public CParameter, public internal::CalibratedRange {
 public:
  using IdentifiedClass = CSpectrumDataParameter;
  static constexpr E_PARAMETER_CLASSES kClassID = SPECTRUM_DATA_PARAMETER;
  using DataVector = std::vector<boost::shared_ptr<std::vector<double>>>;

  E_PARAMETER_CLASSES GetClassID() const override { return kClassID; }
  // A new object, owned by the caller.
  virtual CSpectrumDataParameter* Copy() const { return new CSpectrumDataParameter(*this); }

  // The factor of the intensities; 1 by default.
  bool Set_Scaling(double scaling) { return m_scaling.Set(scaling); }
  bool Get_Scaling(double& scaling) const { return m_scaling.Get(scaling); }

  // Further values for every point, shared with the caller. A list with a missing vector is refused
  // and unsets the one held.
  bool Set_DataVector(const DataVector& data) {
    m_dataVector.Unset();
    return m_dataVector.SetIf(std::find(data.begin(), data.end(), nullptr) == data.end(), data);
  }
  bool Get_DataVector(DataVector& data) const { return m_dataVector.Get(data); }

 private:
  internal::Setting<double> m_scaling{1.0};
  internal::Setting<DataVector> m_dataVector;
};

}  // namespace ZELM::QTX
