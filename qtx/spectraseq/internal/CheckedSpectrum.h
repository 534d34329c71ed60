#pragma once

#include <span>
#include <vector>

#include "qtx/filters/SpectrumDataParameter.h"

namespace ZELM::QTX::internal {

// A spectrum with what came along with it, checked once at the entry: its masses are finite and
// ascend, and all vectors have one length. It is empty when the spectrum is to be ignored. It
// refers to the caller's vectors unless these had to be put in order.
class CheckedSpectrum {
 public:
  CheckedSpectrum(const std::vector<double>* masses, const std::vector<double>* intensities,
                  const CSpectrumDataParameter& spectrumData);
  // Of the longer vector, the rest is left out.
  CheckedSpectrum(std::span<const double> masses, std::span<const double> intensities);
  CheckedSpectrum(const CheckedSpectrum&) = delete;

  std::span<const double> x, y;
  std::vector<std::span<const double>> data;  // none unless all fit the spectrum
  double scaling = 1.0;
  const CCalibrator* calibrator = nullptr;

 private:
  void PutInOrder();

  std::vector<std::vector<double>> m_copies;
};

}  // namespace ZELM::QTX::internal
