/*
 * Subtracts a baseline drawn through the lower hull of a spectrum, in place. The first generation
 * does all its steps in its own Filter and ends in a spline. The later two share FilterWithNoise,
 * which checks the input, measures what it needs of the raw intensities, subtracts the hull and
 * only then calls the estimator passed to it. The generations differ in the rules of the hull and
 * in that estimator, which writes the noise to the result and supplies the error.
 */
#include "qtx/filters/internal/baselines/ConvexHullBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/BaseLineNoise.h"
#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/functions/Spline.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// FILTER_INVALID_PARAMETER_VALUE when the range has no points for the hull, which ends before the
// last one.
int CheckRange(const SpectrumAxis& axis) {
  // With a single point the window, which stops at Last() - 1, would end before it starts.
  return axis.First() < axis.Last() ? CQTXError::QTX_OK : CQTXError::FILTER_INVALID_PARAMETER_VALUE;
}

void ClipNegative(std::span<double> signal) {
  // A value that is not a number compares as false and stays as it is.
  for (double& value : signal) value = value < 0.0 ? 0.0 : value;
}

}  // namespace

// Nodes are searched in a smoothed copy, but the baseline is taken off the original intensities,
// so that peaks keep their shape.
void CConvexHullBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return;
  SpectrumAxis axis(m_parameter, x, y->size());
  error = CheckRange(axis);
  if (error != CQTXError::QTX_OK) return;
  const HullWindow window{axis.First(), axis.Last() - 1};
  const std::vector<double>& masses = axis.Masses();

  const double flatness = SettingOr(m_parameter, &CConvexHullBaseLineParameter::Get_Flatness,
                                    CConvexHullBaseLineParameter::kDefaultFlatness);
  HullSpectrum spectrum;
  spectrum.Load(masses, *y);
  const int lastPoint = static_cast<int>(y->size()) - 1;
  // A flatness of 0.5 gives 2.5 + 1.01 = 3.51 and so a width of 3. The extra 0.01 keeps a sum that
  // rounding left just below a whole number from losing a point in the cut.
  const int smoothingWidth = static_cast<int>(10.0 * flatness * flatness + 1.01);  // from 1 to 11
  // Leaves before the clipping too, so negative intensities of such a spectrum survive, and the
  // error is still QTX_OK.
  if (!spectrum.Smooth({0, lastPoint}, smoothingWidth)) return;

  std::vector<int> places =
      spectrum.FindNodes(window, window.last, {HullNodeRules::ArchWidth(flatness)});
  // Nodes are found by dividing segments and not from left to right, while the spline needs
  // ascending masses.
  std::ranges::sort(places);
  HullNodeList nodes;
  spectrum.Select(places, masses[window.last], nodes);
  if (!nodes.x.empty()) {
    const CSpline spline;
    // The buffer of the smoothed spectrum is reused for the baseline. It has to hold one value for
    // each mass, as xy_splint writes through a bare pointer. From here on the spectrum must not be
    // read; the nodes have their own storage.
    std::vector<double> secondDerivatives, baseLine = std::move(spectrum).Release();
    spline.xy_spline(nodes.x, nodes.y, CSpline::kNaturalEnd, CSpline::kNaturalEnd,
                     secondDerivatives);
    spline.xy_splint(nodes.x, nodes.y, secondDerivatives, masses.data(), baseLine.data(),
                     static_cast<unsigned int>(masses.size()));
    // The spline was evaluated at all masses, but outside the range it would only extrapolate, so
    // the loop keeps to the range. Its last point is included although the hull window stops
    // before it.
    for (int i = axis.First(); i <= axis.Last(); ++i) {
      if (std::isfinite(baseLine[i])) (*y)[i] -= baseLine[i];
    }
  }
  // Runs without nodes as well, so the range holds no negative intensities in either case.
  ClipNegative(std::span(*y).subspan(axis.First(), axis.Last() - axis.First() + 1));
}

namespace {

using Generation = HullBaseLine::Generation;

// Takes the baseline off the intensities y in the window and delivers it as a function. Spectra
// that are too short stay as they are.
void SubtractHull(const std::vector<double>& masses, std::vector<double>& y, HullWindow range,
                  const ConvexHullNodesParameter& settings, Generation generation,
                  HullBaseLine& hull, CBaseLineResult& result) {
  using Settings = ConvexHullNodesParameter;
  // In a short spectrum an eighth of the points could lie within a peak.
  constexpr int kLeastStretch = 125;
  // The second generation has no flatness of its own.
  HullBaseLine::Rules rules{
      generation,
      SettingOr(settings, &Settings::Get_LowerDistanceLimit, Settings::kDefaultLowerDistanceLimit),
      SettingOr(settings, &Settings::Get_Flatness, Settings::kDefaultFlatness), kLeastStretch};
  // Without a hull the result gets no baseline function, and the intensities are not clipped
  // either.
  if (!hull.Subtract(masses, y, range, rules)) return;
  if (generation == Generation::kThird) {
    // It is no failure when the diagnostic file cannot be written.
    dump_xydata("nodes.dat", hull.AllNodes().x, hull.AllNodes().y);
  }
  if (SettingOr(settings, &Settings::Get_PositiveValuesOnly,
                Settings::kDefaultPositiveValuesOnly)) {
    ClipNegative(y);
  }
  result.Set_BaseLineFunction(hull.AsFunction(masses));
}

// Runs a later generation. The estimator takes the masses with the range. Of the spectrum before it
// takes the intensity of one count, and the noise over the floor if it has one. It hands the noise
// to the result.
template <class EstimateNoise>
int FilterWithNoise(const std::vector<double>* x, std::vector<double>* y,
                    const ConvexHullNodesParameter& settings, Generation generation,
                    const EstimateNoise& estimateNoise, HullBaseLine& hull,
                    CBaseLineResult& result) {
  int error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return error;
  SpectrumAxis axis(settings, x, y->size());
  error = CheckRange(axis);
  if (error != CQTXError::QTX_OK) return error;
  // Comes after the checks, so a refused spectrum leaves the former result alone. It must come
  // before the subtraction: a spectrum without a baseline sets no function, and that of the
  // previous run would otherwise remain.
  result.InvalidateResult();
  // This and the noise over the floor have to be taken now, since the subtraction below overwrites
  // the intensities.
  const double oneCount = OneCount(*y);
  const std::optional<NoiseCurve> noiseOverFloor = FindNoiseOverFloor(axis.Masses(), *y);
  SubtractHull(axis.Masses(), *y, {axis.First(), axis.Last() - 1}, settings, generation, hull,
               result);
  // The estimators reach the corrected intensities through their own capture of y.
  return estimateNoise(axis, oneCount, noiseOverFloor);
}

}  // namespace

void CConvexHullBaseLineV2Imp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  // The lambda dereferences y only when it is called, which happens after CheckSpectrum has
  // refused a null pointer.
  const auto estimateNoise = [&](SpectrumAxis& axis, double oneCount,
                                 const std::optional<NoiseCurve>& overFloor) {
    using Settings = CConvexHullV2BaseLineParameter;
    const bool logScaling = SettingOr(m_parameter, &Settings::Get_LogScalingForNoise,
                                      Settings::kDefaultLogScalingForNoise);
    // The curve over the floor is used only if there is one and no logarithmic scaling was asked
    // for. It is then raised to at least one count.
    if (overFloor && !logScaling) {
      return SetNoise(*overFloor, {.minimalNoise = oneCount}, m_result);
    }
    const unsigned int maxSegments = SettingOr(m_parameter, &Settings::Get_MaxSegmentsForNoise,
                                               Settings::kDefaultMaxSegmentsForNoise);
    double noise = 0.0;
    CFunction noiseFunction;
    const int status =
        CHistogramNoise().CalculateNoise(axis.Masses(), *y, axis.StartMass(), axis.EndMass(),
                                         logScaling, maxSegments, oneCount, noise, noiseFunction);
    // Function and level are stored before the status is returned, so the result has them even if
    // the estimator reports an error.
    m_result.Set_NoiseFunction(std::move(noiseFunction));
    m_result.Set_Noise(noise);
    return status;
  };
  error = FilterWithNoise(x, y, m_parameter, Generation::kSecond, estimateNoise, m_hull, m_result);
}

// The error comes back as the return value. The noise over the floor is still looked for, but the
// empty estimator ignores it, so the result holds a baseline and no noise.
int CConvexHullBaseLineV2Imp::FilterWithoutNoise(const std::vector<double>* x,
                                                 std::vector<double>* y) {
  const auto noNoise = [](auto&&...) -> int { return CQTXError::QTX_OK; };
  return FilterWithNoise(x, y, m_parameter, Generation::kSecond, noNoise, m_hull, m_result);
}

void CConvexHullBaseLineV3Imp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  const auto estimateNoise = [&](SpectrumAxis& axis, double oneCount,
                                 const std::optional<NoiseCurve>& overFloor) {
    // The estimator of the settings steps in when they ask for it or when no noise over the floor
    // was found. Otherwise the curve is used, with the lower limits of the same settings.
    if (!overFloor || m_parameter.AsksForEstimator()) {
      return SetHistogramNoise(axis, *y, m_parameter, oneCount, m_result);
    }
    return SetNoise(*overFloor, m_parameter, oneCount, m_result);
  };
  error = FilterWithNoise(x, y, m_parameter, Generation::kThird, estimateNoise, m_hull, m_result);
}

}  // namespace ZELM::QTX
