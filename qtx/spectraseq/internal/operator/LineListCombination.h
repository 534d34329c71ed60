#pragma once

#include "qtx/spectraseq/internal/operator/Combination.h"

namespace ZELM::QTX::internal {

// Merges the lines of the spectra into one sorted list. The lines of a spectrum are compared with
// the list as it was before, not with one another.
class LineListCombination : public Combination {
 public:
  LineListCombination(const OperatorSettings& settings, const CheckedSpectrum& first,
                      AlgorithmMode algorithm);

  void Add(const CheckedSpectrum& spectrum, SpectrumMode mode, AlgorithmMode algorithm) override;
  CSpectraSeqFilterResult Result(AlgorithmMode algorithm, double allScalings) const override;

 private:
  struct NewLine {
    std::size_t point;   // of the spectrum
    std::size_t before;  // a row of the list
  };

  bool TryToMerge(std::size_t row, const CheckedSpectrum& spectrum, std::size_t k, bool isWeighted);
  void Insert(const CheckedSpectrum& spectrum);

  MassTolerance m_width;
  CCalibrator m_calibrator;
  PointColumns m_lines;
  std::vector<double> m_lowest, m_highest;  // of the masses that went into each line
  std::vector<double> m_positions;
  std::vector<NewLine> m_newLines;
};

}  // namespace ZELM::QTX::internal
