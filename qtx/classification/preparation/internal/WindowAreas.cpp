/*
 * Integrates the raw intensities of a spectrum over the windows of a model, without any peak
 * finding. CalculateAreas() prepares the change from the spectrum's calibrator to the one given
 * and passes it to Integrate() as a function, which applies it during the search. Each area is
 * then divided by the total ion current.
 */
#include "qtx/classification/preparation/internal/WindowAreas.h"

#include <algorithm>
#include <numeric>

#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/classification/preparation/internal/TotalIonCurrent.h"

namespace ZELM::QTX::internal {
namespace {

// Only the masses that the search touches are converted, by newMass().
template <class NewMass>
double Integrate(const LoadedSpectrum& spectrum, NewMass newMass, double startMass, double endMass,
                 CClassificationPrepParameterArea::INTEGRATION_TYPE type) {
  const std::vector<double>& x = spectrum.x;
  const std::vector<double>& y = spectrum.y;
  // Bisection on converted masses works only while the conversion keeps their order.
  const auto start = std::ranges::lower_bound(x, startMass, {}, newMass);
  if (start == x.end()) return 0.0;
  const std::size_t first = start - x.begin();
  // The search leaves out the last point, so its result is always a valid index, even when the
  // window ends behind the spectrum.
  const std::size_t last =
      std::ranges::upper_bound(start, x.end() - 1, endMass, {}, newMass) - x.begin();

  const auto count = static_cast<double>(last - first + 1);
  double sum = std::accumulate(y.begin() + first, y.begin() + last + 1, 0.0);
  if (type == CClassificationPrepParameterArea::END_POINT_LEVEL) {
    // Takes the mean of the two end points off every point; a single point is thereby left with 0.
    sum -= count * (y[first] + y[last]) / 2.0;
  }
  return last == first ? sum : sum / count * (newMass(x[last]) - newMass(x[first]));
}

}  // namespace

CQTXError::ERRORCODES CalculateAreas(const CClassificationModelPrepArea& model,
                                     const LoadedSpectrum& spectrum, const CCalibrator& calibrator,
                                     std::vector<double>& areas) {
  const CalibratorChange change(spectrum.calibrator, calibrator);
  if (change.GetCalibrationError() != CQTXError::QTX_OK) return change.GetCalibrationError();
  const double tic = std::abs(CalculateTIC(spectrum.y));  // that of a blank can be negative
  if (!IsUsableTIC(tic)) return CQTXError::CCLASSIFICATION_ZERO_TIC;

  const auto newMass = [&](double mass) {
    change.RecalibrateMass(mass);  // a failure stays with the calibrators
    return mass;
  };
  const std::vector<double>& starts = model.Get_StartMasses();
  const std::vector<double>& ends = model.Get_EndMasses();
  areas.resize(std::min(starts.size(), ends.size()));
  for (std::size_t w = 0; w < areas.size(); ++w) {
    areas[w] = Integrate(spectrum, newMass, starts[w], ends[w], model.Get_IntegrationType()) / tic;
  }
  // Conversion errors inside the loop show only here, when the areas are already filled, so
  // callers have to check the code before using them.
  return change.GetCalibrationError();
}

}  // namespace ZELM::QTX::internal
