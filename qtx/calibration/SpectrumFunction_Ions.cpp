// The members of CSpectrumFunction that need a whole calibrator.

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/internal/GaussianWidth.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The settings that all ions of one call share. The three widths are full widths at half maximum,
// or zero for no spread, and are turned into sigmas by kSigmaOfWidth only where they are used.
struct Ions {
  unsigned int count;
  double baseIntensity;
  double intensitySlope;  // per unit of mass from the start of the axis on
  double intensityFwhm;
  int shapeMode;
  double widthFwhm;
  double tau;
};

// Adds ions at the masses that drawMass() gives. One beyond the axis is drawn anew; when nearly all
// are, the rest is left out.
template <class DrawMass>
void AddIons(CSpectrumFunction& functions, const CCalibrator& calibrator,
             const std::vector<double>& masses, std::vector<double>& intensities, const Ions& ions,
             DrawMass drawMass) {
  // Only added ions advance the loop, so peaks far beyond the axis would keep it running without
  // this bound. One hit sets the count of misses back to zero.
  constexpr int kMostMissesInARow = 10000;
  if (masses.empty()) return;
  int misses = 0;
  for (unsigned int added = 0; added < ions.count && misses < kMostMissesInARow;) {
    const double mass = drawMass();
    // With a base of 100, a slope of 2 and an axis from mass 100 on, an ion at mass 150 has a mean
    // intensity of 200.
    const double mean = ions.baseIntensity + ions.intensitySlope * (mass - masses.front());
    const double intensity = functions.NormalRandom(mean, kSigmaOfWidth * ions.intensityFwhm);
    const bool isOnAxis = masses.front() <= mass && mass <= masses.back();
    // A mass of NaN fails both comparisons above and so counts as a miss.
    misses = isOnAxis ? 0 : misses + 1;
    if (!isOnAxis) continue;
    functions.AddIonToSpectrum(calibrator, masses, intensities, mass, intensity, ions.shapeMode,
                               kSigmaOfWidth * ions.widthFwhm, ions.tau);
    // An ion counts even if AddIonToSpectrum() drops it for want of room or of a positive
    // intensity, so count is an upper limit of what becomes visible.
    ++added;
  }
}

// Draws masses from Gaussian peaks. Wide ones are drawn more often, so that all become about
// equally high.
class PeakMasses {
 public:
  // Keeps references to both vectors, which must outlive the object. They must be equally long and
  // not empty, which the callers check first.
  PeakMasses(const std::vector<double>& centres, const std::vector<double>& sigmas)
      : m_centres(centres), m_sigmas(sigmas), m_shares(sigmas.size()) {
    // Sigmas of 1 and 3 add up to 1 and 4, which become the shares 0.25 and 1. The last sum is
    // divided last, so the divisor stays the same for all.
    std::partial_sum(sigmas.begin(), sigmas.end(), m_shares.begin());
    for (double& share : m_shares) share /= m_shares.back();
  }

  double Draw(CSpectrumFunction& functions) const {
    const double place = functions.UniformRandom();
    // The first share above the place names the peak: with shares of 0.25 and 1, a place of 0.1
    // gives the first peak and 0.25 the second.
    const auto share = std::ranges::upper_bound(m_shares, place);
    // No share lies above the place if that is 1, or if all widths are zero and the shares are
    // NaN. The last peak is taken then.
    const std::size_t peak = std::min<std::size_t>(share - m_shares.begin(), m_shares.size() - 1);
    return functions.NormalRandom(m_centres[peak], m_sigmas[peak]);
  }

 private:
  const std::vector<double>& m_centres;
  const std::vector<double>& m_sigmas;
  std::vector<double> m_shares;  // up to and including each peak
};

}  // namespace

// Adds one ion, or nothing at all if it lacks room. The intensity is the height of a point, the
// total of the counts or the area of an EMG curve; other shape modes add nothing.
void CSpectrumFunction::AddIonToSpectrum(const CCalibrator& calibrator,
                                         const std::vector<double>& masses,
                                         std::vector<double>& intensities, double mass,
                                         double intensity, int shapeMode, double width,
                                         double tau) {
  const bool isOnAxis = !masses.empty() && mass <= masses.back();
  // Written as a negation so that an intensity of NaN is turned away too. A mass of NaN has
  // already failed the comparison with the end of the axis.
  if (!isOnAxis || !(intensity > 0.0) || intensities.size() != masses.size()) return;
  const int index = calibrator.MassToIndex(mass);
  const double points = static_cast<double>(masses.size());
  if (index < 0 || index >= points) return;
  if (shapeMode == ION_POINT) {
    intensities[index] += intensity;
    return;
  }

  // The width is relative to the raw value: 4.1 at mass 150 with a raw value of 5000 gives a sigma
  // of 0.123.
  const double sigma = width * mass / calibrator.MassToRaw(mass);
  // The step to the mass one index lower. It is measured at the ion and then used for all points
  // of its peak.
  const double binWidth = mass - calibrator.DIndexToMass(calibrator.MassToDIndex(mass) - 1.0);
  // In points: three sigma, and ten time constants of a tail.
  const double left = 3.0 * std::ceil(sigma / binWidth);
  const double right =
      shapeMode == ION_COUNTS ? left : std::trunc(10.0 * tau * std::exp(tau) / binWidth);
  // Compared as doubles, before any conversion to an integer, so that NaN and infinite extents
  // fail here. The right end is exclusive and may therefore equal the number of points.
  const bool fits = 0.0 <= left && left <= index && 0.0 <= right && index + right <= points;
  if (!fits) return;

  const auto end = SaturatingCast<std::ptrdiff_t>(index + right);
  for (auto i = SaturatingCast<std::ptrdiff_t>(index - left); i < end; ++i) {
    if (shapeMode == ION_COUNTS) {
      // Each point collects the part of the Gaussian within half a bin to either side. Rounding
      // keeps the counts whole, so bins with less than half a count get nothing.
      const double low = masses[i] - 0.5 * binWidth;
      intensities[i] += std::nearbyint(intensity * GaussianCDF(low, low + binWidth, mass, sigma));
    } else if (shapeMode == ION_EMG) {
      intensities[i] += EMGaussian(masses[i], mass, sigma, tau, intensity);
    }
  }
}

void CSpectrumFunction::RandomIonsToData(const CCalibrator& calibrator,
                                         const std::vector<double>& masses,
                                         std::vector<double>& intensities, unsigned int count,
                                         double baseIntensity, int shapeMode, double intensitySlope,
                                         double intensityFwhm, double widthFwhm, double tau) {
  const Ions ions{count, baseIntensity, intensitySlope, intensityFwhm, shapeMode, widthFwhm, tau};
  // AddIons() returns before the first draw if the axis is empty, so front() and back() are valid
  // here.
  AddIons(*this, calibrator, masses, intensities, ions,
          [&] { return masses.front() + UniformRandom() * (masses.back() - masses.front()); });
}

void CSpectrumFunction::RandomIonsToData(const CCalibrator& calibrator,
                                         const std::vector<double>& masses,
                                         std::vector<double>& intensities, unsigned int count,
                                         std::vector<double>& centres,
                                         std::vector<double>& centreFwhms, double baseIntensity,
                                         int shapeMode, double intensitySlope, double intensityFwhm,
                                         double widthFwhm, double tau) {
  // A copy, since the caller's widths must stay as they are. It lives until AddIons() is done, as
  // PeakMasses refers to it.
  std::vector<double> sigmas = centreFwhms;
  for (double& sigma : sigmas) sigma *= kSigmaOfWidth;
  if (centres.empty() || centres.size() != sigmas.size()) return;
  const PeakMasses peaks(centres, sigmas);
  const Ions ions{count, baseIntensity, intensitySlope, intensityFwhm, shapeMode, widthFwhm, tau};
  AddIons(*this, calibrator, masses, intensities, ions, [&] { return peaks.Draw(*this); });
}

// Takes the widths of the peaks as sigmas already, unlike the function above, and always adds
// counts. The tau of 0 has no effect on that shape.
void CSpectrumFunction::RandomPeaksToData(const CCalibrator& calibrator,
                                          const std::vector<double>& masses,
                                          std::vector<double>& intensities, unsigned int count,
                                          std::vector<double>& centres,
                                          std::vector<double>& centreSigmas, double baseIntensity,
                                          double intensitySlope, double intensityFwhm,
                                          double widthFwhm) {
  if (centres.empty() || centres.size() != centreSigmas.size()) return;
  const PeakMasses peaks(centres, centreSigmas);
  const Ions ions{count, baseIntensity, intensitySlope, intensityFwhm, ION_COUNTS, widthFwhm, 0.0};
  AddIons(*this, calibrator, masses, intensities, ions, [&] { return peaks.Draw(*this); });
}

void CSpectrumFunction::OneDaRandomNoiseToData(const CCalibrator& calibrator,
                                               const std::vector<double>& masses,
                                               std::vector<double>& intensities, unsigned int count,
                                               double peakFwhm, double baseIntensity,
                                               double intensitySlope, double intensityFwhm,
                                               double widthFwhm) {
  if (masses.empty()) return;
  const double first = std::ceil(masses.front());
  // From 100 to 200 these are the 100 masses 100 to 199. From 100.2 to 100.4 the first whole mass
  // would be 101, beyond the end, and the result is below 1.
  const double wholeMasses = std::ceil(masses.back() - first);
  if (!(wholeMasses >= 1.0)) return;
  const Ions ions{count, baseIntensity, intensitySlope, intensityFwhm, ION_COUNTS, widthFwhm, 0.0};
  AddIons(*this, calibrator, masses, intensities, ions, [&] {
    const double centre = first + std::floor(UniformRandom() * wholeMasses);
    return NormalRandom(centre, kSigmaOfWidth * peakFwhm);
  });
}

}  // namespace ZELM::QTX
