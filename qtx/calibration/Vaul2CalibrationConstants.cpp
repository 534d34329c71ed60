/*
 * Turns calibration data shared by many parent masses into the two polynomials of one spectrum.
 * Set_CalibData and Set_MeasData store their halves and end in InitInternalData, which waits until
 * both are there. It scales the global polynomial and the local one of the nearest parent, mixes
 * in a neighbour when the mode asks for it, and last may replace the constant term by the value of
 * the C0 polynomial. Write stores the derived polynomials beside the data they come from, and Read
 * restores them as they stand instead of deriving them.
 */
#include "qtx/calibration/Vaul2CalibrationConstants.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/ConstantsText.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

bool CanBeScaled(const CCalibPolynomial& polynomial, double parentMass) {
  return polynomial.m_dParentMass > kSmallestQuantity && parentMass > kSmallestQuantity;
}

// Both axes grow with a power of the parent mass: masses with the first, and flight times and roots
// of masses with its root.
CCalibPolynomial ForParent(const CCalibPolynomial& polynomial, double parentMass, double power) {
  // From a parent of 1000 to one of 4000 the scale is 4 with power 1, used for the masses of the
  // global polynomial, and 2 with power 0.5, used for the times and mass roots of a local one. The
  // range limits lie on the axis of the variable and so take the same factor.
  const double scale = std::pow(parentMass / polynomial.m_dParentMass, power);
  return {Stretched(polynomial.m_vdCoefficients, scale, scale), parentMass,
          scale * polynomial.m_dRangeLow, scale * polynomial.m_dRangeHigh};
}

bool HasFiniteValues(const CCalibPolynomial& polynomial) {
  // The sum stands for both limits: a NaN or an infinity in either carries over, and opposite
  // infinities add up to NaN.
  return AllFinite(polynomial.m_vdCoefficients) &&
         std::isfinite(polynomial.m_dRangeLow + polynomial.m_dRangeHigh);
}

}  // namespace

bool CCalibPolynomial::operator==(const CCalibPolynomial& other) const {
  constexpr double kTolerance = 1e-14;
  const CRelativeAccuracyPredicate<double> isSame(kTolerance);
  return CCompareVectors<double>(kTolerance)
             .CheckMeanRelativeVectorIdentity(m_vdCoefficients, other.m_vdCoefficients) &&
         isSame(m_dParentMass, other.m_dParentMass) && isSame(m_dRangeLow, other.m_dRangeLow) &&
         isSame(m_dRangeHigh, other.m_dRangeHigh);
}

std::ostream& operator<<(std::ostream& out, const CCalibPolynomial& polynomial) {
  WriteText(out, "V1.0CCalibPolynomial", polynomial.m_vdCoefficients, polynomial.m_dParentMass,
            polynomial.m_dRangeLow, polynomial.m_dRangeHigh);
  return out;
}

std::istream& operator>>(std::istream& in, CCalibPolynomial& polynomial) {
  // The word is taken from the stream even when it does not match, and this return sets no error
  // by itself.
  if (ReadWord(in) != "V1.0CCalibPolynomial") return in;
  ReadText(in, polynomial.m_vdCoefficients, polynomial.m_dParentMass, polynomial.m_dRangeLow,
           polynomial.m_dRangeHigh);
  RequireComplete(in);
  return in;
}

void CVaul2CalibrationConstants::Set_CalibData(
    const std::vector<CCalibPolynomial>& localPolynomials, const CCalibPolynomial& globalPolynomial,
    const std::vector<double>& c0Coefficients, int interpolationMode, int useGlobalPolynomial) {
  m_vLocalPolynomials = localPolynomials;
  m_GlobalPolynomialRef = globalPolynomial;
  m_vdC0Coefficients = c0Coefficients;
  m_nInterpolationMode = interpolationMode;
  m_nUseGlobalPolynomial = useGlobalPolynomial;
  m_nCalibDataSet = 1;
  InitInternalData();
}

void CVaul2CalibrationConstants::Get_CalibData(std::vector<CCalibPolynomial>& localPolynomials,
                                               CCalibPolynomial& globalPolynomial,
                                               std::vector<double>& c0Coefficients,
                                               int& interpolationMode,
                                               int& useGlobalPolynomial) const {
  localPolynomials = m_vLocalPolynomials;
  globalPolynomial = m_GlobalPolynomialRef;
  c0Coefficients = m_vdC0Coefficients;
  interpolationMode = m_nInterpolationMode;
  useGlobalPolynomial = m_nUseGlobalPolynomial;
}

void CVaul2CalibrationConstants::Set_MeasData(const CTOFCalibrationConstants& tof,
                                              double parentMass, double vaulTime, int firstIndex,
                                              int lastIndex, bool usePolynomialRange) {
  m_TOFConstants = tof;
  m_dParentMass = parentMass;
  m_dVaulTime = m_dTimeCorr = vaulTime;
  m_nFirstIndex = firstIndex;
  m_nLastIndex = lastIndex;
  m_bUsePolynomialRange = usePolynomialRange;
  m_nMeasDataSet = 1;
  InitInternalData();
}

void CVaul2CalibrationConstants::Get_MeasData(CTOFCalibrationConstants& tof, double& parentMass,
                                              double& vaulTime, int& firstIndex, int& lastIndex,
                                              bool& usePolynomialRange) const {
  tof = m_TOFConstants;
  parentMass = m_dParentMass;
  vaulTime = m_dVaulTime;
  firstIndex = m_nFirstIndex;
  lastIndex = m_nLastIndex;
  usePolynomialRange = m_bUsePolynomialRange;
}

std::size_t CVaul2CalibrationConstants::NearestLocalPolynomial() const {
  const auto distance = [this](const CCalibPolynomial& local) {
    return std::abs(local.m_dParentMass - m_dParentMass);
  };
  // Of two parents equally far away the earlier wins: for a parent of 1500 between 1000 and 2000
  // it is the one at 1000. An empty list would give index 0 with no element behind it.
  return std::ranges::min_element(m_vLocalPolynomials, {}, distance) - m_vLocalPolynomials.begin();
}

void CVaul2CalibrationConstants::InitInternalData() {
  // Without local polynomials, or with one half of the data not set, the derived polynomials keep
  // their former values.
  if (m_vLocalPolynomials.empty() || !IsComplete()) return;
  if (CanBeScaled(m_GlobalPolynomialRef, m_dParentMass)) {
    m_GlobalPolynomial = ForParent(m_GlobalPolynomialRef, m_dParentMass, 1.0);
  }
  const std::size_t nearest = NearestLocalPolynomial();
  if (CanBeScaled(m_vLocalPolynomials[nearest], m_dParentMass)) {
    m_VaulPolynomial = ForParent(m_vLocalPolynomials[nearest], m_dParentMass, 0.5);
    // Mixes into m_VaulPolynomial in place, so the scaled nearest polynomial has to be there
    // first.
    if (m_nInterpolationMode == kInterpolate) InterpolateFrom(nearest);
  }
  std::vector<double>& coefficients = m_VaulPolynomial.m_vdCoefficients;
  // Comes last because it overrides the constant term of an interpolated polynomial as well as
  // that of a nearest one; the higher coefficients stay. For a parent mass of 2500 the C0
  // polynomial is taken at 50.
  if (m_nInterpolationMode != kNearestWithOwnTerm && !m_vdC0Coefficients.empty() &&
      !coefficients.empty()) {
    coefficients[0] = Polynomial(m_vdC0Coefficients).Value(std::sqrt(m_dParentMass));
  }
}

// Towards the local polynomial on the other side of the parent mass, if there is one of that
// degree.
void CVaul2CalibrationConstants::InterpolateFrom(std::size_t nearest) {
  const double from = m_vLocalPolynomials[nearest].m_dParentMass;
  const bool looksDown = m_dParentMass <= from;
  // Beyond the lightest or heaviest calibrated parent there is no neighbour on the far side, and
  // the scaled nearest polynomial stays instead of being extrapolated. The test also keeps the
  // index below inside the list.
  if (nearest == (looksDown ? 0 : m_vLocalPolynomials.size() - 1)) return;
  const CCalibPolynomial& neighbour = m_vLocalPolynomials[looksDown ? nearest - 1 : nearest + 1];
  std::vector<double>& coefficients = m_VaulPolynomial.m_vdCoefficients;
  // Equal parent masses would make the weight divide by zero, and lists of different length cannot
  // be mixed term by term.
  if (!CanBeScaled(neighbour, m_dParentMass) || neighbour.m_dParentMass == from ||
      neighbour.m_vdCoefficients.size() != coefficients.size()) {
    return;
  }
  // With local polynomials at 1000, 2000 and 3000 and a parent of 1800, the nearest is at 2000 and
  // the neighbour at 1000. The weight is -200 / -1000 = 0.2, which gives 0.8 of the nearest and
  // 0.2 of the neighbour, both scaled to 1800 before they are mixed.
  const double weight = (m_dParentMass - from) / (neighbour.m_dParentMass - from);
  const std::vector<double> others = ForParent(neighbour, m_dParentMass, 0.5).m_vdCoefficients;
  for (std::size_t k = 0; k < others.size(); ++k) {
    coefficients[k] = (1.0 - weight) * coefficients[k] + weight * others[k];
  }
}

bool CVaul2CalibrationConstants::IsUsable() const {
  // A NaN delay or sample interval fails these comparisons and is refused as well.
  return m_TOFConstants.m_dDelay >= 0.0 && m_TOFConstants.m_dSampleInterval >= kSmallestQuantity &&
         m_nCalibDataSet != 0 && m_nMeasDataSet != 0 &&
         m_VaulPolynomial.m_vdCoefficients.size() >= 2 &&
         m_VaulPolynomial.m_dParentMass >= kSmallestQuantity && HasFiniteValues(m_VaulPolynomial) &&
         HasFiniteValues(m_GlobalPolynomial);
}

void CVaul2CalibrationConstants::Write(std::ostream& out) const {
  // The number of local polynomials goes ahead of them, since Read needs it to know where the list
  // ends.
  WriteText(out, "V1.0CVaul2CalibrationConstants", m_TOFConstants,
            static_cast<unsigned int>(m_vLocalPolynomials.size()));
  for (const CCalibPolynomial& local : m_vLocalPolynomials) WriteText(out, local);
  WriteText(out, m_GlobalPolynomialRef, m_vdC0Coefficients, m_nInterpolationMode,
            m_nUseGlobalPolynomial, m_dVaulTime, m_dTimeCorr, m_dParentMass, m_VaulPolynomial,
            m_GlobalPolynomial, m_nFirstIndex, m_nLastIndex, m_bUsePolynomialRange, m_nCalibDataSet,
            m_nMeasDataSet, m_nCalibMode);
}

void CVaul2CalibrationConstants::Read(std::istream& in) {
  ReadVersion(in, {"CVaul2CalibrationConstants"}, {10});
  unsigned int count = 0;
  ReadText(in, m_TOFConstants, count);
  // The count may be damaged: the list grows with what the text really holds.
  m_vLocalPolynomials.clear();
  while (m_vLocalPolynomials.size() < count && !in.fail()) in >> m_vLocalPolynomials.emplace_back();
  ReadText(in, m_GlobalPolynomialRef, m_vdC0Coefficients, m_nInterpolationMode,
           m_nUseGlobalPolynomial, m_dVaulTime, m_dTimeCorr, m_dParentMass, m_VaulPolynomial,
           m_GlobalPolynomial, m_nFirstIndex, m_nLastIndex, m_bUsePolynomialRange, m_nCalibDataSet,
           m_nMeasDataSet, m_nCalibMode);
  RequireComplete(in);
}

}  // namespace ZELM::QTX
