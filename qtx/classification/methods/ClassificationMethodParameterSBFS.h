#pragma once

#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/methods/internal/MethodParameterKind.h"

namespace ZELM::QTX {

// The settings of the sequential floating search, which chooses features one at a time and takes a
// choice back when that rates better.
class CClassificationMethodParameterSBFS
    : public internal::MethodParameterKind<CClassificationMethodParameterSBFS,
                                           CClassificationMethodParameter::PARAMETER_SBFS> {
 public:
  // Where the search begins.
  enum E_KORVANT_METHOD_SBFS : int {
    SBFS_FORWARD = 0,   // grows from the two most significant features
    SBFS_BACKWARD = 1,  // shrinks from all but the two least significant
  };
  static constexpr unsigned int kDefaultNumberOfBestColumns = 3;
  static constexpr unsigned int kAllColumns = 0;

  using MethodParameterKind::operator=;
  // The outlier mode is not compared.
  virtual bool operator==(const CClassificationMethodParameterSBFS& other) const;
  virtual bool operator!=(const CClassificationMethodParameterSBFS& other) const {
    return !(*this == other);
  }
  void PrintParameters(std::ostream* const stream) const override;

  // The search ends once it has passed this number of features, 3 by default. The model gets the
  // best choice that it met on the way, which may be of another size.
  void Set_NumberOfBestColumns(unsigned int count) { m_numberOfBestColumns = count; }
  unsigned int Get_NumberOfBestColumns() const { return m_numberOfBestColumns; }
  // SBFS_FORWARD by default.
  void Set_Direction(E_KORVANT_METHOD_SBFS direction) { m_direction = direction; }
  E_KORVANT_METHOD_SBFS Get_Direction() const { return m_direction; }

  // What rates a choice of features; at first centroids. Their size is always found automatically.
  void Set_ClusteringParameter(const CClusteringParameter& parameter) {
    m_cClusterParameter = internal::ClonePtr(parameter);
  }
  const CClusteringParameter* Get_ClusteringParameter() const override {
    return m_cClusterParameter.get();
  }

 private:
  unsigned int m_numberOfBestColumns = kDefaultNumberOfBestColumns;
  internal::ClonePtr<CClusteringParameter> m_cClusterParameter{CClusteringParameterCentroid()};
  E_KORVANT_METHOD_SBFS m_direction = SBFS_FORWARD;
};

}  // namespace ZELM::QTX
