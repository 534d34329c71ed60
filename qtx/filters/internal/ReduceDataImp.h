#pragma once

#include "qtx/filters/ReduceData.h"
#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

// The strategy that CReduceDataParameter describes.
class CReduceDataImp
    : public internal::FilterStrategy<
          CReduceDataParameter,
          internal::FilterFamily<CReduceDataResult, CQTXError::REDUCEDATA_WRONG_PARAMETERCLASS>> {
 public:
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 protected:
  // The calibrator of a spectrum does not count, only that of the parameter.
  void FilterSpectrum(std::vector<double>* x, std::vector<double>* y, CParameter& /*spectrumData*/,
                      int& error) override {
    Filter(x, y, error);
  }

 private:
  int ReduceByNoise(std::vector<double>& x, std::vector<double>& y) const;
  void ReduceByFactor(std::vector<double>& x, std::vector<double>& y);
};

}  // namespace ZELM::QTX
