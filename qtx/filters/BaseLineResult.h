#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "qtx/filters/BaseFilterResult.h"
#include "qtx/foundation/internal/Setting.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// What a baseline finds besides the corrected signal. Each kind of baseline gives a part of it; a
// getter answers whether its value is there.
class CBaseLineResult
    : public internal::FilterResultKind<CBaseLineResult, CResult::BASELINE_RESULT> {
 public:
  using FilterResultKind::operator=;

  // Baseline and noise as functions of the mass.
  void Set_BaseLineFunction(CFunction baseLine) { m_own.baseLine.Set(std::move(baseLine)); }
  bool Get_BaseLineFunction(CFunction& baseLine) const { return m_own.baseLine.Get(baseLine); }
  void Set_NoiseFunction(CFunction noise) { m_own.noiseFunction.Set(std::move(noise)); }
  bool Get_NoiseFunction(CFunction& noise) const { return m_own.noiseFunction.Get(noise); }
  // The same with a level at every point of a spectrum, in the memory of the function before.
  void Set_BaseLineLevels(const std::vector<double>& masses, const std::vector<double>& levels) {
    SetLevels(m_own.baseLine, m_own.spareBaseLine, masses, levels);
  }
  void Set_NoiseLevels(const std::vector<double>& masses, const std::vector<double>& levels) {
    SetLevels(m_own.noiseFunction, m_own.spareNoise, masses, levels);
  }
  // Hands a function over without a copy; the result is without it afterwards.
  std::optional<CFunction> TakeBaseLineFunction() { return Take(m_own.baseLine); }
  std::optional<CFunction> TakeNoiseFunction() { return Take(m_own.noiseFunction); }
  // Takes functions that have served, for the next levels to be written into their memory.
  void ReuseMemoryOf(CFunction baseLine, CFunction noise) {
    m_own.spareBaseLine = std::move(baseLine);
    m_own.spareNoise = std::move(noise);
  }

  // One noise level for the whole signal. In standard deviations it is 3 with the median,
  // hierarchical and mean baselines, about 2.5 with the third convex hull, the top hats and the
  // local histogram, about 2 with the sliding baseline, and 1.5 with the second convex hull.
  void Set_Noise(double noise) { m_own.noise.Set(noise); }
  bool Get_Noise(double& noise) const { return m_own.noise.Get(noise); }

  // The running average of the sliding baseline, and where it started.
  void Set_AveragingWidth(double points) { m_own.averagingWidth.Set(points); }
  bool Get_AveragingWidth(double& points) const { return m_own.averagingWidth.Get(points); }
  void Set_GuessedAverage(double average) { m_own.guessedAverage.Set(average); }
  bool Get_GuessedAverage(double& average) const { return m_own.guessedAverage.Get(average); }
  void Set_GuessedNoise(double noise) { m_own.guessedNoise.Set(noise); }
  bool Get_GuessedNoise(double& noise) const { return m_own.guessedNoise.Get(noise); }
  void Set_Average(double average) { m_own.average.Set(average); }
  bool Get_Average(double& average) const { return m_own.average.Get(average); }

 private:
  static std::optional<CFunction> Take(internal::Setting<CFunction>& function) {
    if (!function.Has()) return std::nullopt;
    return std::move(std::exchange(function, {}).SetInPlace());
  }
  static void SetLevels(internal::Setting<CFunction>& function, CFunction& spare,
                        const std::vector<double>& masses, const std::vector<double>& levels) {
    if (!function.Has()) function.Set(std::move(spare));
    int error;  // failures throw
    function.SetInPlace().Init(CFunction::FM_LINEAR, masses, levels, error);
  }

  struct {
    internal::Setting<CFunction> baseLine;
    internal::Setting<CFunction> noiseFunction;
    CFunction spareBaseLine, spareNoise;
    internal::Setting<double> noise;
    internal::Setting<double> averagingWidth;
    internal::Setting<double> guessedAverage;
    internal::Setting<double> guessedNoise;
    internal::Setting<double> average;
  } m_own;
};

}  // namespace ZELM::QTX
