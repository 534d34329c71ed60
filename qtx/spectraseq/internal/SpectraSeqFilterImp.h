#pragma once

#include <vector>

#include "qtx/filters/internal/FilterBaseImp.h"
#include "qtx/spectraseq/internal/CheckedSpectrum.h"

namespace ZELM::QTX {

// Base of the filter strategies that take a run one spectrum at a time. They prepare themselves on
// the first spectrum and keep their state for life.
class CSpectraSeqFilterImp : public CFilterBaseImp {
 public:
  static constexpr CQTXError::ERRORCODES kCodeOfWrongClass =
      CQTXError::SMOOTHINGFILTER_WRONG_PARAMETERCLASS;

  using CFilterBaseImp::Filter;
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 protected:
  // The spectrum has a point, and the error is QTX_OK.
  virtual void Add(internal::CheckedSpectrum& spectrum, CSpectrumDataParameter& spectrumData,
                   int& error) = 0;

 private:
  void FilterSpectrum(std::vector<double>* x, std::vector<double>* y, CParameter& spectrumData,
                      int& error) override;
};

}  // namespace ZELM::QTX
