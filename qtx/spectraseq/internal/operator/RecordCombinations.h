#pragma once

#include <boost/container/small_vector.hpp>
#include <cstdint>

#include "qtx/numerics/internal/LineMerger.h"
#include "qtx/spectraseq/internal/operator/Combination.h"

namespace ZELM::QTX {

// The sums over the lines that went into a bin or a merged line, besides its mass and weight.
struct CAverageData {
  boost::container::small_vector<double, 10> m_vData;
  double m_dCount = 0.0;
  double m_dSumIntensity = 0.0;
  double m_dSumScaling = 0.0;

  CAverageData& operator+=(const CAverageData& other);
};

namespace internal {

using RecordMerger = LineMerger<CAverageData>;

// Lets the lines fall into bins, which are even in the mass, in its logarithm or in 1/m. Of a given
// axis the first and the last bin take what lies beyond; without one the bins follow the lines.
class BinnedCombination : public Combination {
 public:
  // This and Add throw when there would be far more bins than lines.
  BinnedCombination(const OperatorSettings& settings, const CheckedSpectrum& first);

  void Add(const CheckedSpectrum& spectrum, SpectrumMode mode, AlgorithmMode algorithm) override;
  CSpectraSeqFilterResult Result(AlgorithmMode algorithm, double allScalings) const override;

 private:
  static constexpr std::int32_t kEmpty = -1;

  // The number of a bin, which is 0 at the low mass.
  double BinOf(double mass) const;
  void Cover(double firstBin, double lastBin);

  MassTolerance m_width;
  double m_logStep;
  double m_lowMass;
  MassWindow m_accepted;
  double m_meanMassOffset;
  std::size_t m_dataVectors;
  CCalibrator m_calibrator;
  bool m_hasAxis;
  double m_firstBin = 0.0;
  std::vector<std::int32_t> m_recordOfBin;
  std::size_t m_linesOfRun = 0;
  std::vector<RecordMerger::Line> m_records;  // with the sum of weight times mass for a mass
};

// Lets each line join the nearest one so far.
class MergedCombination : public Combination {
 public:
  MergedCombination(const OperatorSettings& settings, const CheckedSpectrum& first)
      : m_merger(WidthOf(settings)), m_dataVectors(first.data.size()) {}

  void Add(const CheckedSpectrum& spectrum, SpectrumMode mode, AlgorithmMode algorithm) override;
  CSpectraSeqFilterResult Result(AlgorithmMode algorithm, double allScalings) const override;

 private:
  RecordMerger m_merger;
  std::size_t m_dataVectors;
};

}  // namespace internal

}  // namespace ZELM::QTX
