#pragma once

#include "qtx/spectraseq/internal/stores/SpectraSeqDataImp.h"

namespace ZELM::QTX {

// The store of profile spectra that share their masses and their calibrator. The intensities stay
// with the reader.
class CAllConstProfileSSDImp : public CSpectraSeqDataImp {
 public:
  explicit CAllConstProfileSSDImp(const CSpectraSeqAccess* access);

  const std::vector<double>& Get_yValues(unsigned int i, ERRORCODES& error) override {
    return m_access->Get_yValues(i, error);
  }
  ERRORCODES Get_Trace(unsigned int k, std::vector<double>& trace) override;

 private:
  CSpectraSeqDataImp* Copy() const override { return new CAllConstProfileSSDImp(*this); }
  void Resample(std::span<const double> values, const std::vector<double>& x,
                std::vector<double>& y, const internal::Addition& addition) const override;
  void ResampleAscending(std::span<const double> axis, std::span<const double> values,
                         const std::vector<double>& x, std::vector<double>& y,
                         const internal::Addition& addition) const;

  bool m_ascends;  // the axis
};

}  // namespace ZELM::QTX
