#include "qtx/filters/HaarSmoothImp.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/foundation/Numbers.h"
#include "qtx/numerics/functions/FixedElementFunction.h"

namespace ZELM::QTX {
namespace {

// The size below which coefficients are dropped. It comes down from a large value by halves, until
// the wanted number of coefficients exceeds half of it.
double CompressionThreshold(const std::vector<double>& coefficients, double wanted) {
  double threshold = 1e16;
  if (wanted > static_cast<double>(coefficients.size())) return 0.0;
  if (wanted > 0.0) {
    std::vector<double> sizes(coefficients.size());
    std::transform(coefficients.begin(), coefficients.end(), sizes.begin(),
                   [](double c) { return std::abs(c); });
    const auto smallestKept = sizes.begin() + static_cast<std::ptrdiff_t>(std::ceil(wanted)) - 1;
    std::nth_element(sizes.begin(), smallestKept, sizes.end(), DescendingNaNLast());
    do {
      threshold /= 2.0;
    } while (threshold > 0.0 && !(*smallestKept > threshold));
  }
  return 2.0 * threshold;
}

}  // namespace

int CHaarSmoothImp::Smooth(std::vector<double>& signal) {
  double rate = 0.1;
  m_parameter.Get_CompressionRate(rate);
  if (signal.empty() || rate >= 1.0) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;

  std::vector<double> positions(signal.size());
  std::iota(positions.begin(), positions.end(), 0.0);
  CCalibrator* calibrator = nullptr;
  if (m_parameter.Get_Calibrator(calibrator)) {
    const std::vector<double> indices = positions;
    calibrator->DIndexToMass(indices, positions);
  }

  int error = CQTXError::QTX_OK;
  CFixedElementFunction function(CFixedElementFunction::HAAR);
  function.Init(positions, signal, error);
  const double threshold =
      CompressionThreshold(function.GetCoefficients(), rate * static_cast<double>(signal.size()));
  std::vector<double> coefficients = function.GetCoefficients();
  // The last coefficient is the mean.
  std::replace_if(
      coefficients.begin(), coefficients.end() - 1,
      [threshold](double c) { return std::abs(c) < threshold; }, 0.0);
  function.SetCoefficients(std::move(coefficients));
  function.Values(positions, signal);
  return error;
}

}  // namespace ZELM::QTX
