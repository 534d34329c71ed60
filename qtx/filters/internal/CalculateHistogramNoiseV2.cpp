/*
 * Checks the two vectors, lets CHistogramNoiseV2 work out a noise function within the mass range
 * of the settings, and overwrites the intensities with that function's values.
 */
#include "qtx/filters/internal/CalculateHistogramNoiseV2.h"

#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

void CCalculateHistogramNoiseV2::Filter(std::vector<double>* in, std::vector<double>* out,
                                        int& error) {
  if (in == nullptr || out == nullptr) {
    error = CQTXError::FILTER_POINTER;
    return;
  }
  if (in->size() != out->size()) {
    error = CQTXError::FILTER_ARRAYSIZE;
    return;
  }
  if (m_parameter == nullptr || in->empty()) return;

  double startMass = 0.0;
  double endMass = in->back();
  m_parameter->Get_StartMass(startMass);
  m_parameter->Get_EndMass(endMass);

  // OneCount must see the intensities before the last line overwrites them; its value is the floor
  // of the noise.
  const CHistogramNoiseV2::Options options = {.useDiff = false, .minimalNoise = OneCount(*out)};
  double averageNoise = 0.0;
  CFunction noise;
  CHistogramNoiseV2().CalculateNoise(*in, *out, startMass, endMass, options, averageNoise, noise);
  noise(*in, *out);
}

}  // namespace ZELM::QTX
