#include "qtx/calibration/internal/icr/ICRSpaceChargeCorrectionCalibImp.h"

#include <cstdint>
#include <optional>

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/calibration/internal/RecordArrays.h"
#include "qtx/numerics/fits/PolynomFit.h"
#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"

// The laws are linear in their coefficients, and so is what the total ion current (TIC) of a
// spectrum adds to them. One weighted least-squares fit over the reference peaks of all spectra
// thus finds both: a term for each ICR coefficient, and one more for each that changes with the TIC
// or with the intensity of the peak.
//
// What is the same for all peaks cannot be told from a constant. So spectra with one and the same
// TIC give the plain law.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CICRSpaceChargeCorrectionCalibrationConstants;
using Vector = std::vector<double>;

constexpr double kSmallestScale = 1e-8;

// Every row is scaled to a largest element of 1. Small singular values are genuine; one of rounding
// errors alone tells that the data don't determine all unknowns, and gives false.
bool SolveLinearSystem(Matrix a, Vector b, Vector& x) {
  constexpr double kRounding = 1e-14;
  for (std::size_t i = 0; i < b.size(); ++i) {
    double largest = kSmallestScale;
    for (std::size_t j = 0; j < b.size(); ++j) largest = std::max(largest, std::abs(a(i, j)));
    for (std::size_t j = 0; j < b.size(); ++j) a(i, j) /= largest;
    b[i] /= largest;
  }
  SingularValueDecomposition decomposition;
  if (!decomposition.Decompose(a)) return false;
  const auto [smallest, largest] = std::ranges::minmax(decomposition.w);
  if (!(smallest > kRounding * largest)) return false;
  x.resize(b.size());
  decomposition.Solve(b, x);
  return AllFinite(x);
}

// The weighted least-squares factors of terms, each with a value for every point. A term that is 0
// everywhere gets the factor 0. Nothing when there are fewer points than other terms.
std::optional<Vector> FitTerms(std::vector<Vector> terms, const Vector& values,
                               const Vector& weights) {
  std::vector<std::size_t> used;
  Vector factors(terms.size());
  for (std::size_t k = 0; k < terms.size(); ++k) {
    if (std::ranges::all_of(terms[k], [](double value) { return value == 0.0; })) continue;
    used.push_back(k);
    // The terms differ by many orders of magnitude, which would cost the small ones their digits.
    factors[k] = ScaleForPowers(terms[k]);
    for (double& value : terms[k]) value *= factors[k];
  }
  if (used.empty() || used.size() > values.size()) return std::nullopt;

  Matrix normal(used.size(), used.size());
  Vector moments(used.size()), solution;
  for (std::size_t point = 0; point < values.size(); ++point) {
    for (std::size_t i = 0; i < used.size(); ++i) {
      const double weighted = weights[point] * terms[used[i]][point];
      moments[i] += weighted * values[point];
      for (std::size_t j = 0; j < used.size(); ++j)
        normal(i, j) += weighted * terms[used[j]][point];
    }
  }
  if (!SolveLinearSystem(normal, moments, solution)) return std::nullopt;
  for (std::size_t i = 0; i < used.size(); ++i) factors[used[i]] *= solution[i];
  return factors;
}

struct Spectrum {
  explicit Spectrum(const CBaseCalibrateData& data) {
    data.Get_RawData(frequencies);
    data.Get_RefData(masses);
    if (const auto* own = dynamic_cast<const CICRSpaceChargeCorrectionCalibrateData*>(&data)) {
      own->Get_IntensityData(intensities);
      hasTIC = own->Get_TIC(tic);
    }
  }

  Vector frequencies;
  Vector masses;
  Vector intensities;
  double tic = 0.0;
  bool hasTIC = false;
};

// What is the same for all peaks cannot be told from a constant, and is left out of a fit.
void DropIfConstant(Vector& values) {
  if (std::ranges::adjacent_find(values, std::not_equal_to()) == values.end()) {
    std::ranges::fill(values, 0.0);
  }
}

// The reference peaks of all spectra.
struct Peaks {
  Vector frequencies;
  Vector masses;
  Vector relativeIntensities;
  Vector ticDeviations;
  double referenceTIC = 0.0;
  double largestIntensity = kSmallestScale;
};

// Nothing when a peak lacks its frequency, or an intensity that is needed.
std::optional<Peaks> Gather(const std::vector<Spectrum>& spectra, bool needsIntensities) {
  Peaks peaks;
  for (const Spectrum& spectrum : spectra) {
    peaks.referenceTIC += std::abs(spectrum.tic);
    for (const double intensity : spectrum.intensities) {
      peaks.largestIntensity = std::max(peaks.largestIntensity, std::abs(intensity));
    }
  }
  peaks.referenceTIC = std::max(peaks.referenceTIC / spectra.size(), kSmallestScale);
  for (const Spectrum& spectrum : spectra) {
    const std::size_t count = spectrum.masses.size();
    if (spectrum.frequencies.size() < count) return std::nullopt;
    if (needsIntensities && spectrum.intensities.size() < count) return std::nullopt;
    const double tic = spectrum.hasTIC ? spectrum.tic : peaks.referenceTIC;
    for (std::size_t i = 0; i < count; ++i) {
      peaks.frequencies.push_back(spectrum.frequencies[i]);
      peaks.masses.push_back(spectrum.masses[i]);
      peaks.relativeIntensities.push_back(
          needsIntensities ? spectrum.intensities[i] / peaks.largestIntensity : 0.0);
      peaks.ticDeviations.push_back((tic - peaks.referenceTIC) / peaks.referenceTIC);
    }
  }
  DropIfConstant(peaks.relativeIntensities);
  DropIfConstant(peaks.ticDeviations);
  return peaks;
}

// Fits the ICR and the TIC coefficients of a mode. Modes without a model of their own take that of
// a frequency offset in the parabola of the mass.
bool FitModel(const ICRMode& mode, const Peaks& peaks, Constants& constants) {
  enum Term { kML1, kML2, kML3, kC0, kC1, kC2, kTerms };
  const std::size_t count = peaks.masses.size();
  const bool fitsMasses = mode.law == ICRLaw::kParabolaInFrequency;
  const bool isLinear = mode.law == ICRLaw::kLinear;
  // Two ion currents do not tell the reciprocal term from the linear one.
  const bool fitsInverse =
      mode.Has(ICRMode::kInverseTICInML3) && DistinctCount(peaks.ticDeviations) > 2;
  std::vector<Vector> terms(kTerms, Vector(count));
  Vector weights(count, 1.0);
  for (std::size_t i = 0; i < count; ++i) {
    const double x = 1.0 / (fitsMasses ? peaks.frequencies[i] : peaks.masses[i]);
    const double r = peaks.ticDeviations[i];
    const double offset = fitsMasses ? 0.0 : isLinear ? -1.0 : 1.0;
    terms[kML1][i] = x;
    terms[kML2][i] = offset;
    terms[kML3][i] = isLinear ? 0.0 : x * x;
    terms[kC0][i] = r * (fitsMasses ? x * x : offset);
    if (mode.Has(ICRMode::kIntensityInML3)) terms[kC2][i] = peaks.relativeIntensities[i] * x * x;
    if (fitsInverse) terms[kC2][i] = x * x / r;
    if (mode.Has(ICRMode::kTICInML1)) {
      terms[kC1][i] = r * x;
      weights[i] = peaks.masses[i] * peaks.masses[i];
    }
  }
  const auto fit =
      FitTerms(std::move(terms), fitsMasses ? peaks.masses : peaks.frequencies, weights);
  if (!fit) return false;
  const Vector& x = *fit;
  ICRCoefficients{x[kML1], x[kML2], x[kML3]}.StoreIn(constants.m_ICRCalibConstant);
  constants.m_ICRCalibConstant.m_bTilt = true;
  constants.m_dTICFactor = peaks.referenceTIC;
  constants.Set_TICIntCoefficients({x[kC0], x[kC1], x[kC2], peaks.largestIntensity, 0.0});
  return true;
}

// The line through what the model leaves of the frequencies, over intensity / reference TIC, as c2
// and c4. The constants are left at the TIC of the last spectrum.
bool FitResiduals(const std::vector<Spectrum>& spectra, CICRSpaceChargeCorrectionCalibImp strategy,
                  Constants& constants) {
  Vector intensities, residuals;
  for (const Spectrum& spectrum : spectra) {
    const std::size_t count = std::min(spectrum.intensities.size(), spectrum.masses.size());
    if (count == 0) continue;
    constants.Set_TIC(spectrum.tic);
    strategy.SetCalibConstants(constants);
    for (std::size_t i = 0; i < count; ++i) {
      intensities.push_back(spectrum.intensities[i] / constants.m_dTICFactor);
      residuals.push_back(spectrum.frequencies[i] - strategy.MassToRaw(spectrum.masses[i]));
    }
  }
  if (residuals.empty()) return true;
  DropIfConstant(intensities);
  const Vector ones(residuals.size(), 1.0);
  const auto line = FitTerms({intensities, ones}, residuals, ones);
  if (!line) return false;
  constants.m_vTICIntCoefficients[2] = (*line)[0];
  constants.m_vTICIntCoefficients[4] = (*line)[1];
  return true;
}

}  // namespace

bool CICRSpaceChargeCorrectionCalibImp::Calibrate(const CCalibrator& calibrator,
                                                  CCalibrator::ENUM_CALIB_MODE, Data& data) {
  return FitSpaceCharge(calibrator, data);
}

bool CICRSpaceChargeCorrectionCalibImp::Calibrate(const CCalibrator& calibrator, const Vector& raw,
                                                  const Vector& mass) {
  CICRSpaceChargeCorrectionCalibrateData peaks;
  peaks.Set_RawData(raw);
  peaks.Set_RefData(mass);
  peaks.Set_IntensityData(Vector(raw.size(), 1.0));
  return FitSpaceCharge(calibrator, {&peaks});
}

bool CICRSpaceChargeCorrectionCalibImp::FitSpaceCharge(const CCalibrator& calibrator,
                                                       const Data& data) {
  std::vector<Spectrum> spectra;
  for (const CBaseCalibrateData* peaks : data) {
    if (peaks != nullptr) spectra.emplace_back(*peaks);
  }
  if (spectra.empty()) return false;

  const ICRMode mode = Mode();
  const bool isRegression = PlainICRMode(mode.number).law != ICRLaw::kNone;
  for (Spectrum& spectrum : spectra) {
    if (isRegression)
      spectrum.masses.resize(std::min(spectrum.masses.size(), spectrum.frequencies.size()));
  }
  std::optional<Peaks> peaks = Gather(spectra, mode.Has(ICRMode::kIntensityInML3));
  if (!peaks) return false;
  if (isRegression) return CalibrateICRLaw(calibrator, peaks->frequencies, peaks->masses);

  if (std::ranges::any_of(peaks->frequencies, IsImpossibleFrequency)) return false;
  PreciseMassToMass(peaks->masses);
  Constants fitted = m_current;
  if (!FitModel(mode, *peaks, fitted)) return false;
  if (mode.Has(ICRMode::kIntensityInResiduals) && !FitResiduals(spectra, *this, fitted))
    return false;
  m_current = fitted;
  return FinishFit(true);
}

bool CICRSpaceChargeCorrectionCalibImp::CalibrateICRLaw(const CCalibrator&, const Vector& raw,
                                                        const Vector& mass) {
  Vector buffer;
  const ICRLaw law = PlainICRMode(ICR().m_nCalibMode).law;
  const auto fit = FitICRLaw(law, raw, WithoutCorrection(mass, buffer), CoefficientsOf(ICR()));
  if (!fit) return false;
  fit->StoreIn(ICR());
  if (law == ICRLaw::kParabolaInMass || law == ICRLaw::kParabolaInFrequency) ICR().m_bTilt = true;
  m_current.m_dAdaptedML1 = fit->ml1;
  m_current.m_dAdaptedML2 = fit->ml2;
  m_current.m_dAdaptedML3 = fit->ml3;
  return FinishFit(true);
}

bool CICRSpaceChargeCorrectionCalibImp::Calibrate(const CCalibrator& calibrator,
                                                  CCalibrator::ENUM_CALIB_MODE mode,
                                                  const Vector& raw, const Vector& mass) {
  const bool scales = mode == CCalibrator::CALIB_COMMON_SCALE;
  if (!scales && mode != CCalibrator::CALIB_COMMON_SHIFT) return Calibrate(calibrator, raw, mass);

  // The deviation is measured without the correction that it is going to replace.
  const Constants before = m_current;
  m_current.Set_CalibCoefficients({});
  bool isCorrected = false;
  if (Mode().Has(ICRMode::kOnePoint) && !m_current.m_vTICIntCoefficients.empty() &&
      (scales || Mode().HasDeCAL())) {
    const auto deviation = MeanDeviation(scales, raw, mass);
    isCorrected = deviation.has_value();
    if (isCorrected) {
      m_current.Set_CalibCoefficients(scales ? Vector{Constants::kScaleInPPM, *deviation * 1e6}
                                             : Vector{Constants::kFrequencyShift, *deviation});
    }
  } else {
    isCorrected = CorrectConstants(scales, raw, mass);
    m_current.AdaptToTIC();
  }
  if (!isCorrected) m_current = before;
  return isCorrected;
}

void CICRSpaceChargeCorrectionCalibImp::CalcErrorInPPM(const CCalibrator&, Data& data) const {
  Constants constants = m_current;
  for (CBaseCalibrateData* peaks : data) {
    if (peaks == nullptr) continue;
    const Spectrum spectrum(*peaks);
    const bool isOwnClass =
        peaks->GetClassID() == peaks->ICR_SPACE_CHARGE_CORRECTION_CALIBRATE_DATA;
    constants.Set_TIC(isOwnClass ? spectrum.tic : constants.m_dTICFactor);
    Vector errors;
    CCalibrator atItsTIC(constants);
    atItsTIC.SetKWBData(GetKWBData());
    atItsTIC.CalcErrorInPPM(spectrum.frequencies, spectrum.masses, errors);
    peaks->Set_Error(errors);
  }
}

void CICRSpaceChargeCorrectionCalibImp::SetMainCalibConstants(double ml3, double ml2, double ml1,
                                                              int mode) {
  constexpr int kHighestMode = 100;
  if (!HasBaseMode(mode, ICR().m_nCalibMode, kHighestMode)) return;
  ICRCoefficients{ml1, ml2, ml3}.StoreIn(ICR());
  m_current.m_nCalibMode = ICR().m_nCalibMode = mode;
  m_current.AdaptToTIC();
  RecheckMainConstants();
}

void CICRSpaceChargeCorrectionCalibImp::DoSerialize(Blob& blob) const {
  const Vector& coefficients = m_current.m_vTICIntCoefficients;
  const Vector& correction = m_current.m_vCalibCoefficients;
  CICRCalibrationConstants constants;
  double tic = 0.0;
  m_current.Get_Data(constants, tic);
  ArrayOffsets offsets(84);
  const std::uint32_t ofCoefficients = offsets.Next(coefficients);
  const std::uint32_t ofCorrection = offsets.Next(correction);
  constants.AppendRecord(blob);
  AppendLittleEndian(blob, tic, m_current.m_dTICFactor, ofCoefficients, ofCorrection,
                     StoredCount(coefficients.size()), StoredCount(correction.size()), coefficients,
                     correction);
}

void CICRSpaceChargeCorrectionCalibImp::DoDeserialize(LittleEndianReader& record) {
  const std::size_t start = record.Position();
  CICRCalibrationConstants constants;
  double tic, referenceTIC;
  std::uint32_t ofCoefficients, ofCorrection;
  std::uint16_t coefficientCount, correctionCount;
  constants.ReadRecord(record);
  record.Read(tic, referenceTIC, ofCoefficients, ofCorrection, coefficientCount, correctionCount);
  m_current.m_nCalibMode = constants.m_nCalibMode;
  m_current.Set_Data(constants, tic);
  m_current.Set_TICIntCoefficients(
      record.ReadArray<double>(start, ofCoefficients, coefficientCount));
  m_current.Set_CalibCoefficients(record.ReadArray<double>(start, ofCorrection, correctionCount));
  m_current.Set_TICFactor(referenceTIC);
}

}  // namespace ZELM::QTX
