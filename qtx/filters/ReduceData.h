#pragma once

#include <vector>

#include "qtx/filters/BaseFilterParameter.h"
#include "qtx/filters/BaseFilterResult.h"

namespace ZELM::QTX {

// Settings of REDUCE_DATA, the filter that thins a trace. It replaces both positions and
// intensities by fewer ones, and keeps the first and the last position.
class CReduceDataParameter
    : public internal::ParameterKind<CReduceDataParameter, CBaseFilterParameter,
                                     CParameter::REDUCE_DATA_PARAMETER> {
 public:
  using ParameterKind::operator=;

  // Any other number leaves the data as they are.
  enum E_REDUCTION_MODE : int {
    // Drops points wherever a smoothed trace stays within the noise times the noise factor. The
    // noise is that of the median baseline.
    REDUCE_BY_NOISE = 0,
    // Averages runs of as many points as the reduction factor. A time-of-flight calibrator is
    // adapted to the new points, gives their positions, and comes with the result.
    REDUCE_BY_FACTOR = 1,
  };

  static constexpr E_REDUCTION_MODE kDefaultReductionMode = REDUCE_BY_NOISE;
  static constexpr double kDefaultNoiseFactor = 1.0;
  static constexpr unsigned int kDefaultReductionFactor = 1;

  // REDUCE_BY_NOISE by default, with a noise factor of 1. The reduction factor is 1 by default too,
  // which keeps every point.
  bool Set_ReductionMode(E_REDUCTION_MODE mode) { return m_own.mode.Set(mode); }
  bool Get_ReductionMode(E_REDUCTION_MODE& mode) const { return m_own.mode.Get(mode); }
  bool Set_NoiseFactor(double factor) { return m_own.noiseFactor.SetIf(factor >= 0.0, factor); }
  bool Get_NoiseFactor(double& factor) const { return m_own.noiseFactor.Get(factor); }
  bool Set_ReductionFactor(unsigned int factor) { return m_own.factor.SetIf(factor > 0, factor); }
  bool Get_ReductionFactor(unsigned int& factor) const { return m_own.factor.Get(factor); }

 private:
  struct {
    internal::Setting<E_REDUCTION_MODE> mode;
    internal::Setting<double> noiseFactor;
    internal::Setting<unsigned int> factor;
  } m_own;
};

// The thinned trace of the last run.
class CReduceDataResult
    : public internal::FilterResultKind<CReduceDataResult, CResult::REDUCE_DATA_RESULT,
                                        CQTXError::REDUCEDATA_WRONG_RESULTCLASS> {
 public:
  using FilterResultKind::operator=;

  // A new object, owned by the caller.
  virtual CReduceDataResult* Copy() const { return new CReduceDataResult(*this); }

  // These four always answer true.
  bool Set_XValues(const std::vector<double>& x);
  bool Set_YValues(const std::vector<double>& y);
  bool Get_XValues(std::vector<double>& x) const;
  bool Get_YValues(std::vector<double>& y) const;
  // Reads the trace back at any positions, by straight lines. False when intensities are missing.
  bool Get_YValues(const std::vector<double>& x, std::vector<double>& y) const;

  // Keeps a copy; refuses a calibrator without calibration. The pointer given out belongs to this
  // object.
  bool Set_Calibrator(const CCalibrator& calibrator) { return m_axis.Set_Calibrator(calibrator); }
  bool Get_Calibrator(CCalibrator*& calibrator) const { return m_axis.Get_Calibrator(calibrator); }

 private:
  std::vector<double> m_x;
  std::vector<double> m_y;
  internal::CalibratedRange m_axis;
};

}  // namespace ZELM::QTX
