#pragma once

#include "qtx/foundation/BinaryBase.h"
#include "qtx/foundation/internal/Kind.h"

namespace ZELM::QTX {

// How large the signal of a single ion is in a profile spectrum. The typical peak area, the typical
// deviation from it and an upper quantile of the area are straight lines over the mass.
class CSingleIonProperties
    : public internal::ResultKind<CSingleIonProperties, CResult, CResult::SINGLE_ION_PROPERTIES> {
 public:
  CSingleIonProperties() = default;
  CSingleIonProperties(double intersectMeanArea, double slopeMeanArea)
      : m_meanArea{intersectMeanArea, slopeMeanArea} {}
  CSingleIonProperties(double intersectMeanArea, double slopeMeanArea, double intersectResidualArea,
                       double slopeResidualArea, double intersectQuantilArea,
                       double slopeQuantilArea, double area2int, double maxArea)
      : m_meanArea{intersectMeanArea, slopeMeanArea},
        m_residualArea{intersectResidualArea, slopeResidualArea},
        m_quantilArea{intersectQuantilArea, slopeQuantilArea},
        m_area2int(area2int),
        m_maxArea(maxArea) {}

  double Get_MeanAreaForMass(double mass) const { return m_meanArea.At(mass); }
  double Get_ResidualAreaForMass(double mass) const { return m_residualArea.At(mass); }
  double Get_QuantilAreaForMass(double mass) const { return m_quantilArea.At(mass); }

  // The lines: their values at mass 0 and their changes per unit of mass.
  double Get_IntersectMeanArea() const { return m_meanArea.intersect; }
  void Set_IntersectMeanArea(double area) { m_meanArea.intersect = area; }
  double Get_SlopeMeanArea() const { return m_meanArea.slope; }
  void Set_SlopeMeanArea(double slope) { m_meanArea.slope = slope; }
  double Get_IntersectResidualArea() const { return m_residualArea.intersect; }
  void Set_IntersectResidualArea(double area) { m_residualArea.intersect = area; }
  double Get_SlopeResidualArea() const { return m_residualArea.slope; }
  void Set_SlopeResidualArea(double slope) { m_residualArea.slope = slope; }
  double Get_IntersectQuantilArea() const { return m_quantilArea.intersect; }
  void Set_IntersectQuantilArea(double area) { m_quantilArea.intersect = area; }
  double Get_SlopeQuantilArea() const { return m_quantilArea.slope; }
  void Set_SlopeQuantilArea(double slope) { m_quantilArea.slope = slope; }

  // The height of a peak per unit of its area, and the largest area seen.
  double Get_Area2int() const { return m_area2int; }
  double Get_MaxArea() const { return m_maxArea; }

  // The stored form. Reading throws the stream's exception for an object of another class, and the
  // int 42 for another version; the values are then unchanged.
  HVK::GENERIC::OBinaryBase& Serialize(HVK::GENERIC::OBinaryBase& stream) const;
  HVK::GENERIC::IBinaryBase& Deserialize(HVK::GENERIC::IBinaryBase& stream);

 private:
  struct Line {
    double intersect = 0.0;
    double slope = 0.0;
    double At(double mass) const { return slope * mass + intersect; }
  };

  Line m_meanArea;
  Line m_residualArea;
  Line m_quantilArea;
  double m_area2int = 0.0;
  double m_maxArea = 0.0;
};

HVK::GENERIC::OBinaryBase& operator<<(HVK::GENERIC::OBinaryBase& stream,
                                      const CSingleIonProperties& properties);
HVK::GENERIC::IBinaryBase& operator>>(HVK::GENERIC::IBinaryBase& stream,
                                      CSingleIonProperties& properties);

}  // namespace ZELM::QTX
