#pragma once

#include <span>
#include <vector>

#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

namespace internal {

// A spectrum with what came along with it, checked once at the entry: its masses are finite and
// ascend, and all vectors have one length. It is empty when the spectrum is to be ignored. It
// refers to the caller's vectors unless these had to be put in order.
class CheckedSpectrum {
 public:
  CheckedSpectrum(const std::vector<double>* masses, const std::vector<double>* intensities,
                  const CSpectrumDataParameter& spectrumData);
  CheckedSpectrum(const CheckedSpectrum&) = delete;

  std::span<const double> x, y;
  std::vector<std::span<const double>> data;  // none unless all fit the spectrum
  double scaling;
  const CCalibrator* calibrator = nullptr;

 private:
  std::vector<std::vector<double>> m_copies;
};

}  // namespace internal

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
