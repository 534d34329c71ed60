#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "qtx/filters/BaseFilterResult.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

// The spectrum that a filter has made of a run. All its vectors but the calibrants have a value for
// each point, or are empty.
class CSpectraSeqFilterResult
    : public internal::FilterResultKind<CSpectraSeqFilterResult, CResult::SPECTRA_SEQ_FILTER_RESULT,
                                        CQTXError::SPECTRASEQ_WRONG_RESULTCLASS> {
 public:
  using DataVector = CSpectrumDataParameter::DataVector;
  using FilterResultKind::operator=;

  // Masses and intensities.
  void Set_XValues(std::vector<double> values) { m_x = std::move(values); }
  void Get_XValues(std::vector<double>& values) const { values = m_x; }
  void Set_YValues(std::vector<double> values) { m_y = std::move(values); }
  void Get_YValues(std::vector<double>& values) const { values = m_y; }
  // The sum of the scalings of what fell on a point. The spectrum modes 0 to 5 give 1 for a plain
  // sum.
  void Set_WValues(std::vector<double> values) { m_scalings.Set(std::move(values)); }
  bool Get_WValues(std::vector<double>& values) const { return m_scalings.Get(values); }
  // In the spectrum modes from 4 on, the weight behind the mean mass of a point. Mode 1 gives the
  // unscaled intensity, and mode 2 the scaled one as of the last spectrum that had to be
  // interpolated.
  void Set_SumValues(std::vector<double> values) { m_sums = std::move(values); }
  void Get_SumValues(std::vector<double>& values) const { values = m_sums; }
  // How many lines fell on a point, or how many spectra were interpolated there.
  void Set_SizeValues(std::vector<double> values) { m_counts = std::move(values); }
  void Get_SizeValues(std::vector<double>& values) const { values = m_counts; }
  void Get_SizeValuesUI(std::vector<unsigned int>& counts) const {
    counts.resize(m_counts.size());
    std::ranges::transform(m_counts, counts.begin(), [](double count) {
      return internal::SaturatingCast<unsigned int>(count + 0.5);
    });
  }

  // The masses that the run was recalibrated against.
  void Set_CalibList(std::vector<double> masses) { m_calibrants.Set(std::move(masses)); }
  bool Get_CalibList(std::vector<double>& masses) const { return m_calibrants.Get(masses); }
  // Of a spectrum on a grid, index i of the calibrator is point i.
  void Set_Calibrator(const CCalibrator& calibrator) { m_calibrator = calibrator; }
  void Get_Calibrator(CCalibrator& calibrator) const { calibrator = m_calibrator; }

  // What became of the further values of the spectra; the vectors are shared. A list with a missing
  // vector is refused and unsets the one held.
  bool Set_DataVector(const DataVector& data) {
    m_data.Unset();
    return m_data.SetIf(std::find(data.begin(), data.end(), nullptr) == data.end(), data);
  }
  bool Get_DataVector(DataVector& data) const { return m_data.Get(data); }

 private:
  std::vector<double> m_x, m_y, m_sums, m_counts;
  internal::Setting<std::vector<double>> m_scalings, m_calibrants;
  CCalibrator m_calibrator;
  internal::Setting<DataVector> m_data;
};

}  // namespace ZELM::QTX
