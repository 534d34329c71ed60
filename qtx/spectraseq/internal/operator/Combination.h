#pragma once

#include <span>
#include <vector>

#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"
#include "qtx/spectraseq/internal/SpectraSeqFilterImp.h"

namespace ZELM::QTX::internal {

using OperatorSettings = CSpectraSeqOpParameter;
using SpectrumMode = OperatorSettings::E_SPECTRUM_MODE;
using AlgorithmMode = OperatorSettings::E_ALGORITHM_MODE;

// Whether a sum of intensities can weigh a mean mass, and is not what is left of a last term that
// has cancelled the others.
inline bool CanWeigh(double sum, double lastTerm) {
  constexpr double kRest = 1e-8;
  return std::abs(sum) > kRest * std::abs(lastTerm);
}

constexpr bool Accumulates(AlgorithmMode algorithm) {
  return algorithm >= OperatorSettings::AVERAGE &&
         algorithm <= OperatorSettings::AVERAGE_OF_CONTRIBUTIONS;
}

MassTolerance WidthOf(const OperatorSettings& settings);

// The mean distance of the lines from whole masses, -0.5 to 0.5, weighted by their positive
// intensities.
double EstimateMeanMassOffset(std::span<const double> x, std::span<const double> y);

// The sum, unless the scalings that it is to be divided by have cancelled each other. Those by
// total ion currents can be as small as 1e-12, rounding errors of scalings near 1 are smaller.
inline double Averaged(double sum, double scalings) {
  constexpr double kNothing = 1e-15;
  return std::abs(scalings) <= kNothing ? sum : sum / scalings;
}

// The points or lines of a combined spectrum, column by column.
struct PointColumns {
  explicit PointColumns(std::size_t dataVectors) : data(dataVectors) {}

  std::vector<double> masses, intensities, scalings, weights, counts;
  std::vector<std::vector<double>> data;

  template <class Action>
  void ForEach(Action action) {
    for (auto* column : {&masses, &intensities, &scalings, &weights, &counts}) action(*column);
    for (auto& column : data) action(column);
  }

  // Adds a share of point k of a spectrum to the intensity, the scaling and the data of a row.
  void Add(std::size_t row, const CheckedSpectrum& spectrum, std::size_t k, double share = 1.0) {
    intensities[row] += share * spectrum.scaling * spectrum.y[k];
    scalings[row] += share * spectrum.scaling;
    for (std::size_t d = 0; d < spectrum.data.size(); ++d)
      data[d][row] += share * spectrum.data[d][k];
  }

  // Divides intensities and data as the algorithm asks.
  PointColumns Average(AlgorithmMode algorithm, double allScalings) const;
  CSpectraSeqFilterResult Deliver(const CCalibrator& calibrator) &&;
};

// A family of spectrum modes: what it has gathered of a run. It is made for the first spectrum,
// which is then added like any other. A spectrum never brings more data vectors than the first.
class Combination {
 public:
  virtual ~Combination() = default;

  virtual void Add(const CheckedSpectrum& spectrum, SpectrumMode mode, AlgorithmMode algorithm) = 0;
  virtual CSpectraSeqFilterResult Result(AlgorithmMode algorithm, double allScalings) const = 0;
};

}  // namespace ZELM::QTX::internal
