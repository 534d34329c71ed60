/*
 * Chooses the mass tolerance from the settings, measures how far lines lie from whole masses, and
 * finishes a combined spectrum. Finishing takes two steps: Average divides a copy of the gathered
 * sums, and Deliver moves the columns of that copy into a result. The sums themselves stay as they
 * were, so more spectra can be added after a result has been taken.
 */
#include "qtx/spectraseq/internal/operator/Combination.h"

#include <boost/make_shared.hpp>
#include <cmath>

namespace ZELM::QTX::internal {

// An inverse width wins over one in PPM, and that over an absolute one. With none of them set, the
// default holds as an absolute width.
MassTolerance WidthOf(const OperatorSettings& settings) {
  double width = OperatorSettings::kDefaultMassWidth;
  if (settings.Get_InverseMassWidth(width)) return MassTolerance::Inverse(width);
  if (settings.Get_MassWidthPPM(width)) return MassTolerance::PPM(width);
  settings.Get_MassWidth(width);
  return MassTolerance::Absolute(width);
}

// Fractions break at whole masses. So they are also taken of the masses plus a half, and those that
// scatter less are believed.
double EstimateMeanMassOffset(std::span<const double> x, std::span<const double> y) {
  const auto meanAndVariance = [&](double shift) {
    double weight = 0.0, sum = 0.0, squares = 0.0;
    for (std::size_t k = 0; k < x.size(); ++k) {
      if (!(y[k] > 0.0 && std::isfinite(y[k]))) continue;
      const double fraction = x[k] + shift - std::trunc(x[k] + shift);
      weight += y[k];
      sum += y[k] * fraction;
      squares += y[k] * fraction * fraction;
    }
    return weight > 0.0 ? std::pair(sum / weight, VarianceFromMeans(squares / weight, sum / weight))
                        : std::pair(0.0, 0.0);
  };
  const auto [mean, variance] = meanAndVariance(0.0);
  const auto [shiftedMean, shiftedVariance] = meanAndVariance(0.5);
  // Equal lines at 99.9 and 100.1 have the fractions 0.9 and 0.1, whose mean of 0.5 means nothing.
  // Shifted they are 0.4 and 0.6, scatter less, and give an offset of 0.
  if (shiftedVariance < variance) return shiftedMean - 0.5;
  return mean > 0.5 ? mean - 1.0 : mean;
}

PointColumns PointColumns::Average(AlgorithmMode algorithm, double allScalings) const {
  PointColumns average = *this;
  const bool isOverAll = algorithm == OperatorSettings::AVERAGE;
  if (!isOverAll && algorithm != OperatorSettings::AVERAGE_OF_CONTRIBUTIONS) return average;
  const auto divide = [&](std::vector<double>& sums) {
    // An overall average divides each row by the same total, an average of contributions by what
    // that row itself received.
    for (std::size_t i = 0; i < sums.size(); ++i)
      sums[i] = Averaged(sums[i], isOverAll ? allScalings : scalings[i]);
  };
  divide(average.intensities);
  std::ranges::for_each(average.data, divide);
  return average;
}

CSpectraSeqFilterResult PointColumns::Deliver(const CCalibrator& calibrator) && {
  CSpectraSeqFilterResult result;
  result.Set_Calibrator(calibrator);
  result.Set_XValues(std::move(masses));
  result.Set_YValues(std::move(intensities));
  result.Set_WValues(std::move(scalings));
  result.Set_SumValues(std::move(weights));
  result.Set_SizeValues(std::move(counts));
  CSpectraSeqFilterResult::DataVector shared;
  for (std::vector<double>& column : data)
    shared.push_back(boost::make_shared<std::vector<double>>(std::move(column)));
  if (!shared.empty()) result.Set_DataVector(shared);
  return result;
}

}  // namespace ZELM::QTX::internal
