#pragma once

#include "qtx/spectraseq/internal/operator/MassGrid.h"

namespace ZELM::QTX::internal {

// Adds spectra on a common grid.
class GridCombination : public Combination {
 public:
  GridCombination(const OperatorSettings& settings, const CheckedSpectrum& first,
                  SpectrumMode mode);

  void Add(const CheckedSpectrum& spectrum, SpectrumMode mode, AlgorithmMode algorithm) override;
  CSpectraSeqFilterResult Result(AlgorithmMode algorithm, double allScalings) const override;

 private:
  void Cover(const CheckedSpectrum& spectrum);
  void AddToNearest(const CheckedSpectrum& spectrum);
  void AddCentroids(const CheckedSpectrum& spectrum);
  void AddPointByPoint(const CheckedSpectrum& spectrum);
  void AddInterpolated(const CheckedSpectrum& spectrum);

  MassGrid m_grid;
  PointColumns m_points;  // their masses are those of the grid until centroids move them
  double m_meanMassOffset;
  std::size_t m_pointsOfRun = 0;
};

}  // namespace ZELM::QTX::internal
