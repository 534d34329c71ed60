/*
 * Builds the shorter load forms, the spectrum count and the comparison of a whole run on the calls
 * that a host must supply. A short form fills the missing arguments with scratch vectors, a new
 * calibrator or an unknown type and hands the request to a fuller form, until it reaches the
 * host's own load. The error code comes back through this chain unchanged. Nothing is kept between
 * calls, so counting the spectra loads all the times again.
 */
#include "qtx/spectraseq/ISpectraSeqAccess.h"

#include <algorithm>
#include <cmath>

#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Compares relative to the first mass: 100 and 100.0000009 differ by 9e-9 and are the same, 100
// and 100.0000011 are not. A first mass near zero cannot be a divisor, so there the size of the
// other one decides. The negated test makes NaN count as the same.
bool IsSameMass(double first, double other) {
  constexpr double kZero = 1e-12;
  constexpr double kTolerance = 1e-8;
  const double size = std::abs(first);
  return !((size <= kZero ? std::abs(other) : std::abs(first - other) / size) > kTolerance);
}

}  // namespace

// Pure virtual destructors still need a body, because the destructors of derived classes call
// them.
ISpectraSeqAccess::~ISpectraSeqAccess() = default;
ILineSpectraSeqAccess::~ILineSpectraSeqAccess() = default;
IMSnSpectraSeqAccess::~IMSnSpectraSeqAccess() = default;

CQTXError::ERRORCODES ISpectraSeqAccess::Get_NrSpectra(unsigned int& count) const {
  std::vector<double> times;
  const ERRORCODES error = Load_tValues(times);
  if (error == CQTXError::QTX_OK) count = times.size();
  return error;
}

CQTXError::ERRORCODES ISpectraSeqAccess::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                       std::vector<double>& y) const {
  CCalibrator calibrator;
  E_TypeOfSpectrum type = UNKNOWN_SPECTRUM;
  return Load_Spectrum(i, x, y, calibrator, type);
}

CQTXError::ERRORCODES ISpectraSeqAccess::Load_Spectrum(unsigned int i,
                                                       std::vector<double>& y) const {
  std::vector<double> x;
  return Load_Spectrum(i, x, y);
}

CQTXError::ERRORCODES ISpectraSeqAccess::Load_Flags(bool& constMassVector, bool& constCalibrator,
                                                    bool& constTypeOfSpectrum) const {
  // Cleared before the first load, so that every early return leaves all three false; the findings
  // stay in locals until the run has been read to its end.
  constMassVector = constCalibrator = constTypeOfSpectrum = false;
  std::vector<double> times;
  ERRORCODES error = Load_tValues(times);
  if (error != CQTXError::QTX_OK || times.empty()) return error;
  RunSpectrum first, other;
  error = first.Load(*this, 0);
  if (error != CQTXError::QTX_OK) return error;

  bool sameMasses = true, sameCalibrator = true, sameType = true;
  // Goes on even when all three are already false, since a later spectrum that fails to load must
  // still turn the answer into an error.
  for (unsigned int i = 1; i < times.size(); ++i) {
    error = other.Load(*this, i);
    if (error != CQTXError::QTX_OK) return AsLoadError(error);
    // Every spectrum is compared with spectrum 0, not with its neighbour, so small shifts cannot
    // add up unnoticed. Lists of different length are unequal.
    sameMasses = sameMasses && std::ranges::equal(first.x, other.x, IsSameMass);
    sameCalibrator = sameCalibrator && other.calibrator == first.calibrator;
    sameType = sameType && other.type == first.type;
  }
  constMassVector = sameMasses;
  constCalibrator = sameCalibrator;
  constTypeOfSpectrum = sameType;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES ILineSpectraSeqAccess::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                           std::vector<double>& intensities,
                                                           std::vector<double>& areas,
                                                           std::vector<double>& widths,
                                                           std::vector<double>& snRatios,
                                                           std::vector<double>& extra) const {
  CCalibrator calibrator;
  E_TypeOfSpectrum type = UNKNOWN_SPECTRUM;
  return Load_Spectrum(i, x, intensities, areas, widths, snRatios, extra, calibrator, type);
}

CQTXError::ERRORCODES ILineSpectraSeqAccess::Load_Spectrum(LineSpectrumStruct& lines) const {
  return Load_Spectrum(lines.index, lines.x, lines.intensities, lines.areas, lines.widths,
                       lines.snRatios);
}

CQTXError::ERRORCODES ILineSpectraSeqAccess::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                           std::vector<double>& intensities,
                                                           std::vector<double>& areas,
                                                           std::vector<double>& widths,
                                                           std::vector<double>& snRatios) const {
  std::vector<double> extra;
  // The qualified name bypasses overrides of the seven-argument form; the host is reached through
  // the full load that this form calls.
  return ILineSpectraSeqAccess::Load_Spectrum(i, x, intensities, areas, widths, snRatios, extra);
}

CQTXError::ERRORCODES ILineSpectraSeqAccess::Load_SpectrumData(unsigned int i,
                                                               std::vector<double>& areas,
                                                               std::vector<double>& widths,
                                                               std::vector<double>& snRatios,
                                                               std::vector<double>& extra) const {
  std::vector<double> x, intensities;
  // Loads masses and intensities too and drops them. A full load must not call this default, which
  // would lead back to it without end; CLineSSA overrides it and may do so.
  return ILineSpectraSeqAccess::Load_Spectrum(i, x, intensities, areas, widths, snRatios, extra);
}

CQTXError::ERRORCODES IPeakListSeqAccess::Load_Spectrum(unsigned int i,
                                                        CPeakFinderResult& peaks) const {
  CCalibrator calibrator;
  auto type = ISpectraSeqAccess::UNKNOWN_SPECTRUM;
  return Load_Spectrum(i, peaks, calibrator, type);
}

}  // namespace ZELM::QTX
