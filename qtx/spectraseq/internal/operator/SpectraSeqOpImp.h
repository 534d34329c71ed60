#pragma once

#include <memory>

#include "qtx/spectraseq/internal/operator/Combination.h"

namespace ZELM::QTX {

// The spectrum operator. The first spectrum chooses a family of spectrum modes; within it the mode
// may change later on, and a mode of another family is ignored.
class CSpectraSeqOpImp
    : public internal::FilterStrategy<CSpectraSeqOpParameter, CSpectraSeqFilterImp> {
 public:
  void GetResult(CResult& result, int& error) const override;

 private:
  void Add(internal::CheckedSpectrum& spectrum, CSpectrumDataParameter&, int& error) override;
  internal::AlgorithmMode Algorithm() const;

  std::unique_ptr<internal::Combination> m_combination;
  internal::SpectrumMode m_mode = CSpectraSeqOpParameter::GRID_ONLY;
  std::size_t m_nDataVectors = 0;
  double m_dSumScaling = 0.0;
};

}  // namespace ZELM::QTX
