/*
 * Holds the noise of a spectrum behind one interface, stored either as a level for each data point
 * or as a function of the mass. A producer fills a result with Set_NoiseResults, which replaces
 * the levels and both summary values together; readers then need the base class only. A lookup by
 * the key that the stored form does not support gives NaN. Readers have to test for that with
 * std::isnan, since NaN compares unequal even to itself.
 */
#pragma once

#include <limits>
#include <utility>
#include <vector>

#include "qtx/foundation/internal/Kind.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// The noise of a spectrum, by data point or by mass. What a result does not know is NaN.
class INoiseEstimationResult : public CResult {
 public:
  // A new object, owned by the caller.
  virtual INoiseEstimationResult* Copy() const = 0;

  virtual double Get_NoiseByIndex(unsigned int index) const = 0;
  virtual double Get_NoiseByMz(double mz) const = 0;
  virtual double Get_AverageNoise() const = 0;
  virtual double Get_MinimalNoise() const = 0;

 protected:
  static constexpr double kUnknown = std::numeric_limits<double>::quiet_NaN();
};

// A noise level for each data point.
class CNoiseResultByVector
    : public internal::ResultKind<CNoiseResultByVector, INoiseEstimationResult,
                                  CResult::NOISE_RESULT_BY_VECTOR> {
 public:
  CNoiseResultByVector* Copy() const override { return new CNoiseResultByVector(*this); }

  // The vector is taken by value and moved in, so a caller that passes a temporary or a moved
  // vector pays for no copy. The average and the minimum are stored as given and not compared with
  // the levels.
  void Set_NoiseResults(std::vector<double> noise, double average, double minimal) {
    m_noise = std::move(noise);
    m_average = average;
    m_minimal = minimal;
  }

  const std::vector<double>& Get_NoiseVector() const { return m_noise; }
  // An index past the end gives NaN instead of reading outside the vector: with three levels, 2 is
  // the last valid index. Before any levels are set, this holds for every index.
  double Get_NoiseByIndex(unsigned int index) const override {
    return index < m_noise.size() ? m_noise[index] : kUnknown;
  }
  double Get_NoiseByMz(double /*mz*/) const override { return kUnknown; }
  double Get_AverageNoise() const override { return m_average; }
  double Get_MinimalNoise() const override { return m_minimal; }

 private:
  std::vector<double> m_noise;
  // NaN until Set_NoiseResults is called, which tells an unfilled result from one with a noise of
  // 0.
  double m_average = kUnknown;
  double m_minimal = kUnknown;
};

// The noise as a function of the mass.
class CNoiseResultByCFunction
    : public internal::ResultKind<CNoiseResultByCFunction, INoiseEstimationResult,
                                  CResult::NOISE_RESULT_BY_FUNCTION> {
 public:
  CNoiseResultByCFunction* Copy() const override { return new CNoiseResultByCFunction(*this); }

  void Set_NoiseResults(const CFunction& noise, double average, double minimal) {
    m_noise = noise;
    m_average = average;
    m_minimal = minimal;
  }

  const CFunction& Get_NoiseFunction() const { return m_noise; }
  double Get_NoiseByIndex(unsigned int /*index*/) const override { return kUnknown; }
  // The mass goes to the function unchecked, so what happens outside its range is up to CFunction.
  double Get_NoiseByMz(double mz) const override { return m_noise(mz, 1); }
  double Get_AverageNoise() const override { return m_average; }
  double Get_MinimalNoise() const override { return m_minimal; }

 private:
  CFunction m_noise;
  double m_average = kUnknown;
  double m_minimal = kUnknown;
};

}  // namespace ZELM::QTX
