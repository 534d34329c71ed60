// The members of CCalibrator and CCalibrationTools that recalibrate isotope patterns.

#include <cmath>
#include <type_traits>
#include <vector>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/kirn/internal/KirnValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// By how much areas grow when the window of the pattern is unknown: like the width of the peak, or
// like a small one at its mass.
double GrowthOfWidths(const CalibratorChange& calibration, const tagKirnFinderResult& peak) {
  // Stands in for a width that is not set or is practically zero, so that the division below has a
  // usable divisor.
  constexpr double kSmallWidth = 0.001;
  const double oldWidth =
      peak.m_bWidth && std::abs(peak.m_dWidth) > 1e-12 ? peak.m_dWidth : kSmallWidth;
  double width = oldWidth;
  calibration.RecalibrateMassWidth(peak.m_dMass, width);
  return width / oldWidth;
}

// Converts one pattern in place and stops at the first error; what was converted before that stays
// converted.
CQTXError::ERRORCODES RecalibratePattern(const CalibratorChange& calibration,
                                         tagKirnFinderResult& peak) {
  // The mass is overwritten first, but widths have to be converted at the place where they were
  // measured, so the old mass is kept.
  const double oldMass = peak.m_dMass;
  const bool hasWindow = peak.m_bStartIndexPattern && peak.m_bEndIndexPattern;
  // Has to be worked out before the mass and the width change, as it reads both. If a width grows
  // from 0.02 to 0.03, the growth is 1.5 and an area of 200 becomes 300.
  const double growth = hasWindow ? 1.0 : GrowthOfWidths(calibration, peak);

  const auto recalibrate = [&](PeakQuantity quantity, double& number) {
    if (quantity == PeakQuantity::kMass) return calibration.RecalibrateMass(number);
    if (quantity == PeakQuantity::kWidth) return calibration.RecalibrateMassWidth(oldMass, number);
    // Quantities other than mass, width and area do not depend on the calibration here and pass
    // unchanged.
    if (quantity != PeakQuantity::kArea) return CQTXError::QTX_OK;
    if (hasWindow) {
      return calibration.RecalibrateArea(peak.StartIndexPattern, peak.EndIndexPattern, number);
    }
    number *= growth;
    return CQTXError::QTX_OK;
  };

  // Starting from the error of the calibration itself leaves the pattern untouched when that is
  // not usable.
  auto error = calibration.GetCalibrationError();
  if (error == CQTXError::QTX_OK && peak.m_bMass)
    error = recalibrate(PeakQuantity::kMass, peak.m_dMass);
  if (error == CQTXError::QTX_OK && peak.m_bWidth)
    error = recalibrate(PeakQuantity::kWidth, peak.m_dWidth);
  // The walk cannot be broken off from inside, so after an error each further field returns at
  // once.
  ForEachField(KirnValues::kAll, [&]<class T>(const KirnValue<T>& value) {
    if (error != CQTXError::QTX_OK || !value.IsSet(peak) ||
        value.mark == KirnMark::kNotRecalibrated)
      return;
    // Only doubles fit the lambda above. Of the vectors, those of masses are converted as a whole,
    // and fields of other types stay as they are.
    if constexpr (std::is_same_v<T, double>) {
      error = recalibrate(value.quantity, value.Value(peak));
    } else if constexpr (std::is_same_v<T, std::vector<double>>) {
      if (value.quantity == PeakQuantity::kMass)
        error = calibration.RecalibrateMasses(value.Value(peak));
    }
  });
  return error;
}

}  // namespace

// A pattern without a mass is refused only while the calibrator is in order; otherwise the call
// goes on, so that the calibrator's error can come first.
CQTXError::ERRORCODES CCalibrator::RecalibrateResultTags(tagKirnFinderResult& peak) {
  if (!peak.m_bMass && m_error == CQTXError::QTX_OK) return CQTXError::CALIBRATOR_EMPTYTAG;
  return FromSavedConstants([&](const auto& change) { return RecalibratePattern(change, peak); });
}

CQTXError::ERRORCODES CCalibrationTools::Recalibrate(tagKirnFinderResult& peak,
                                                     const CCalibrator& from,
                                                     const CCalibrator& to) const {
  const CalibratorChange change(from, to);
  return RecalibratePattern(change, peak);
}

// Results of another class pass untouched, and then only the state of the calibration is reported.
// The first pattern that fails ends the loop, with the earlier ones already converted.
CQTXError::ERRORCODES CalibratorChange::RecalibratePatterns(CResult& result) const {
  if (auto* patterns = dynamic_cast<CKirnResult*>(&result)) {
    for (tagKirnFinderResult& peak : patterns->GetResultRef()) {
      const ERRORCODES error = RecalibratePattern(*this, peak);
      if (error != CQTXError::QTX_OK) return error;
    }
  }
  return GetCalibrationError();
}

}  // namespace ZELM::QTX
