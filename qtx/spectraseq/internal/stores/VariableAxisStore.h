#pragma once

#include "qtx/spectraseq/internal/stores/SpectraSeqDataImp.h"

namespace ZELM::QTX::internal {

// What the stores share that have to build their axis from spectra with masses of their own.
class VariableAxisStore : public CSpectraSeqDataImp {
 public:
  const std::vector<double>& Get_yValues(unsigned int i, ERRORCODES& error) override;
  ERRORCODES Get_Trace(unsigned int k, std::vector<double>& trace) override;

 protected:
  explicit VariableAxisStore(const CSpectraSeqAccess* access)
      : CSpectraSeqDataImp(access, CSpectraSeqData::WINDOW_MAXIMUM) {}

  // Sets m_x when it succeeds; a stop is QTX_USER_ABORT. The accuracy is positive.
  virtual ERRORCODES BuildAxis(double massAccuracy) = 0;
  // The values of spectrum i at the points of the axis from `first` on.
  virtual ERRORCODES Load_yValues(unsigned int i, std::size_t first,
                                  std::span<double> values) const = 0;

 private:
  ERRORCODES InitCommonAxis() override;
  void Resample(std::span<const double> values, const std::vector<double>& x,
                std::vector<double>& y, const Addition& addition) const override;

  bool m_hasAxis = false;
  CachedIndex m_buffered;
  std::vector<double> m_buffer;
};

}  // namespace ZELM::QTX::internal
