// The members of the VAUL calibrations that look for calibrants in a spectrum.

#include <algorithm>
#include <cmath>
#include <optional>

#include "qtx/calibration/internal/fragments/VAULCalibImp.h"
#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/FinderBase.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Peak = tagPeakFinderResult;

// Annotates a window around each expected mass.
class CalibrantSearch {
 public:
  // Works out the mass axis once for all searches. The intensities are held by reference and have
  // to outlive this object. A negative tolerance becomes 0, at which Nearest still accepts an
  // exact hit and Best accepts nothing.
  CalibrantSearch(const CCalibrator& calibrator, const std::vector<double>& intensities,
                  const std::vector<std::string>& buildingBlocks, double tolerance)
      : m_intensities(intensities), m_tolerance(std::max(tolerance, 0.0)) {
    constexpr double kThreshSN = 2.0;
    settings.Set_Calibrator(calibrator);
    settings.Set_ThreshSN(kThreshSN);
    settings.Set_BuildingBlockStrings(buildingBlocks);
    if (!intensities.empty())
      calibrator.IndexToMass(0, static_cast<int>(intensities.size()) - 1, m_masses);
  }

  // Leaves the expected masses that were found. A peak is looked for at its mass less its offset.
  void Run(std::vector<double>& expectedMasses, const std::vector<double>& offsets,
           std::vector<double>& foundMasses, std::vector<Peak>& peaks) {
    // Collected apart because offsets is matched by the original index. On return expectedMasses,
    // foundMasses and peaks run in parallel, while offsets still has its old length and order.
    std::vector<double> kept;
    foundMasses.clear();
    peaks.clear();
    for (std::size_t k = 0; k < expectedMasses.size(); ++k) {
      CKirnResult patterns = AnnotateAround(expectedMasses[k]);
      // Best takes the first record for the most intense one, and Nearest gives the more intense
      // of two that are equally near; both rest on this order.
      patterns.Sort(CKirnParameter::SORT_INTENSITY_DESC);
      // Only the comparison is shifted: with 1000 expected and an offset of 0.5, the window still
      // lies around 1000 and the peak is looked for at 999.5. Missing offsets count as 0.
      const double target = expectedMasses[k] - (k < offsets.size() ? offsets[k] : 0.0);
      const std::optional<Peak> peak =
          takesNearest ? Nearest(patterns, target) : Best(patterns, target);
      if (!peak) continue;
      kept.push_back(expectedMasses[k]);
      foundMasses.push_back(peak->m_dMass);
      peaks.push_back(*peak);
    }
    expectedMasses = kept;
  }

  CKirnParameter settings;
  bool takesNearest = false;

 private:
  // The finder changes the spectrum that it is given.
  CKirnResult AnnotateAround(double mass) {
    constexpr double kReach = 60.0, kWideTolerance = 10.0;
    // A tolerance of 10 gives 60 to either side and one of 12 gives 72, so the tolerance fits into
    // the window around the expected mass.
    const double reach = kReach + (m_tolerance > kWideTolerance ? m_tolerance : 0.0);
    settings.Set_StartMass(mass - reach);
    settings.Set_EndMass(mass + reach);
    std::vector<double> masses = m_masses, intensities = m_intensities;
    CKirnResult patterns;
    int error = CQTXError::QTX_OK;
    // The mass limits change with each call, so the settings are handed over anew each time. A
    // failed step skips the rest, and its code stays within this method.
    m_finder.SetParameter(settings, error);
    if (error == CQTXError::QTX_OK) m_finder.Detect(&masses, &intensities, error);
    if (error == CQTXError::QTX_OK) m_finder.GetResult(patterns, error);
    return patterns;
  }

  std::optional<Peak> Nearest(const CKirnResult& patterns, double target) const {
    const auto distance = [&](const Peak& peak) { return std::abs(peak.m_dMass - target); };
    const auto nearest = std::ranges::min_element(patterns.GetResultRef(), {}, distance);
    // The size is checked first, because without patterns nearest is the end iterator and must not
    // be read.
    return patterns.Size() > 0 && distance(*nearest) <= m_tolerance ? std::optional<Peak>(*nearest)
                                                                    : std::nullopt;
  }

  // The most intense pattern within the tolerance, or that of the best goodness if it wins by the
  // product of both.
  std::optional<Peak> Best(CKirnResult& patterns, double target) const {
    constexpr double kTiny = 1e-6;
    auto& records = patterns.GetResultRef();
    // The negated comparison also removes a peak whose distance is NaN. Erasing keeps the order by
    // intensity.
    std::erase_if(records, [&](const Peak& peak) {
      return !(std::abs(peak.m_dMass - target) < m_tolerance);
    });
    if (records.empty()) return std::nullopt;
    const Peak highest = records.front();
    // The minimum under a descending comparison is the record of the best goodness.
    const Peak& best = *std::ranges::min_element(records, tagKirnFinderResult::cmp_GoodnessDesc);
    // A goodness of 0.9 at intensity 60 makes 54 and beats 0.5 at 100, which makes 50; at
    // intensity 50 it makes 45 and loses.
    const bool wins =
        std::abs(best.m_dMass - highest.m_dMass) > kTiny && best.m_dGoodness > kTiny &&
        best.m_dIntensity > 0.0 &&
        best.m_dGoodness * best.m_dIntensity > highest.m_dGoodness * highest.m_dIntensity;
    return wins ? best : highest;
  }

  const std::vector<double>& m_intensities;
  std::vector<double> m_masses;
  double m_tolerance;
  CFinderBase m_finder{CFinderBase::KIRN_FINDER};
};

}  // namespace

// Ignores the mode and leaves the choice to Best. The returned code is that of the calibration;
// which calibrants were found shows in the vectors alone.
CQTXError::ERRORCODES CVAULCalibImp::FindCalibMasses(
    const CCalibrator& calibrator, const Vector& intensities, Vector& expectedMasses,
    Vector& foundMasses, const Vector& offsets, std::vector<Peak>& peaks,
    const std::vector<std::string>& buildingBlocks, int, double tolerance) const {
  // In an open range this widens the flight times that later conversions search.
  for (const double mass : expectedMasses) MassToRaw(mass);
  CalibrantSearch(calibrator, intensities, buildingBlocks, tolerance)
      .Run(expectedMasses, offsets, foundMasses, peaks);
  return GetCalibrationError();
}

CQTXError::ERRORCODES CVaul2CalibImp::FindCalibMasses(
    const CCalibrator& calibrator, const Vector& intensities, Vector& expectedMasses,
    Vector& foundMasses, const Vector& offsets, std::vector<Peak>& peaks,
    const std::vector<std::string>& buildingBlocks, int mode, double tolerance) const {
  constexpr int kNearestMode = 1;
  CalibrantSearch search(calibrator, intensities, buildingBlocks, tolerance);
  // The settings have to be changed before Run, which passes them to the finder for each expected
  // mass.
  search.settings.Set_RemoveFragments(false);
  search.settings.Set_UseTopHatBaseline(true);
  // Any other mode leaves the choice to Best.
  search.takesNearest = mode == kNearestMode;
  search.Run(expectedMasses, offsets, foundMasses, peaks);
  return GetCalibrationError();
}

}  // namespace ZELM::QTX
