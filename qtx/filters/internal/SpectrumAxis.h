#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/filters/internal/CalibratedRange.h"

namespace ZELM::QTX::internal {

// What a filter answers to a spectrum before it works on it: FILTER_POINTER without intensities y,
// FILTER_ARRAYSIZE with too few of them or another number of masses x, else QTX_OK. The masses may
// be missing.
int CheckSpectrum(const std::vector<double>* x, const std::vector<double>* y,
                  std::size_t minPoints);

// The places and masses of one spectrum while a filter runs, and the part of it that the filter is
// to work on.
//
//   SpectrumAxis axis(m_parameter, x, y->size());
//   for (int i = axis.First(); i <= axis.Last(); ++i) ...
class SpectrumAxis {
 public:
  // Calibrator and range are those of the settings. Without a calibrator one is made from the
  // masses x of the n > 0 points, even in mass or in flight time, and the range is looked up in the
  // masses themselves. Without masses the indices take their place. Settings and masses must
  // outlive this object.
  SpectrumAxis(const CalibratedRange& settings, const std::vector<double>* x, std::size_t n);
  SpectrumAxis(const SpectrumAxis&) = delete;
  SpectrumAxis& operator=(const SpectrumAxis&) = delete;

  const CCalibrator& Calibrator() const { return *m_calibrator; }
  // Whether the calibrator is that of the settings.
  bool IsCalibrated() const { return !m_ownCalibrator; }

  // The mass of every point: x, or what the calibrator says when there is none.
  const std::vector<double>& Masses();
  // The same, but a calibrator of the settings comes before x.
  const std::vector<double>& CalibratedMasses();

  // The range in masses, as it was set; by default that of the first and the last point.
  double StartMass() const { return m_startMass; }
  double EndMass() const { return m_endMass; }

  // The same in indices of the spectrum. It is empty when it lies outside the spectrum or ends
  // before it starts.
  int First() const { return m_first; }
  int Last() const { return m_last; }

 private:
  const std::vector<double>* m_x;
  std::vector<double> m_masses;
  const CCalibrator* m_calibrator;
  std::optional<CCalibrator> m_ownCalibrator;
  int m_size, m_first, m_last;
  double m_startMass, m_endMass;
};

}  // namespace ZELM::QTX::internal
