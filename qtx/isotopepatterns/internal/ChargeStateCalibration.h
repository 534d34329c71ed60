#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "qtx/isotopepatterns/Deconvolution.h"
#include "qtx/isotopepatterns/internal/ChargeCarrier.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"
#include "qtx/numerics/fits/DoubleFunctor.h"

// Corrects an ICR calibration without reference masses, from the compounds of a deconvolution.

namespace ZELM::QTX {
namespace internal {

// The larger one counts.
struct GroupingTolerance {
  double daltons, ppm;

  double At(double mass) const { return std::max(daltons, ppm * 1e-6 * mass); }
};

// The neutral masses of all patterns that have one, ascending, each with its place in the result.
using NeutralMassMap = std::vector<std::pair<double, unsigned int>>;
NeutralMassMap CalcNeutralMassMap(const CKirnResult& result, const ChargeCarrier& carrier);

// Two patterns of one charge whose neutral masses differ by about a known distance.
struct MatchedDistance {
  unsigned int lighter, heavier;
  double distance;
};

// The better half of the matches among patterns whose signal-to-noise ratio is above 4.
std::vector<MatchedDistance> FindMatchingDistances(const CKirnResult& result,
                                                   const NeutralMassMap& masses,
                                                   const std::vector<double>& distances,
                                                   GroupingTolerance tolerance);

// A measure of the neutral masses as a function of one calibration constant. A trial moves the
// patterns of compounds that have several.
class CalibrationTrial : public CDoubleFunctor {
 public:
  enum class Constant { kDeCAL, kDistCAL };
  static constexpr std::ptrdiff_t kLeastComparisons = 4;  // of masses, for one constant

  double operator()(double constant) const override;
  void operator()(const std::vector<double>& constants, std::vector<double>& values) const override;

  // Gives the calibrator the best constant of its range, and moves the result with it. Both stay
  // where there is too little to compare, which makes the score 0, and where the masses do not come
  // to agree much better. False without a range.
  bool Apply(CKirnResult& result, CCalibrator& calibrator, double& score) const;

 protected:
  CalibrationTrial(const CKirnResult& result, const CCalibrator& calibrator, ChargeCarrier carrier,
                   Constant constant);

  virtual bool HasEvidence() const = 0;
  virtual double Measure(const std::vector<double>& neutralMasses) const = 0;
  // Of each compound or distance, relative to the mass.
  virtual std::vector<double> Deviations(const std::vector<double>& neutralMasses) const = 0;

  // Of every pattern of the result.
  std::vector<double> m_mz, m_charges, m_intensities;
  std::vector<bool> m_moves;

 private:
  CCalibrator WithConstant(double constant) const;
  std::vector<double> NeutralMasses(const CCalibrator& trial) const;  // none if one fails

  CCalibrator m_calibrator;
  ChargeCarrier m_carrier;
  Constant m_constant;
};

// The weighted mean square by which pairs of patterns miss their distances.
class DistanceTrial : public CalibrationTrial {
 public:
  // The masses of amino acid residues, a few modified ones among them.
  static void GetAminoAcidDefaultDistances(std::vector<double>& distances);

 protected:
  DistanceTrial(const CKirnResult& result, const CCalibrator& calibrator,
                std::vector<MatchedDistance> matches, ChargeCarrier carrier, Constant constant)
      : CalibrationTrial(result, calibrator, carrier, constant),
        m_matches(std::move(matches)),
        m_favoursLongDistances(constant == Constant::kDistCAL) {}

 private:
  bool HasEvidence() const override;
  double Measure(const std::vector<double>& neutralMasses) const override;
  std::vector<double> Deviations(const std::vector<double>& neutralMasses) const override;
  double WeightOf(const MatchedDistance& match) const;

  std::vector<MatchedDistance> m_matches;
  bool m_favoursLongDistances;
};

// Each adjusts one constant with the functor of its name. DeCAL gives the spread that remains.
CDeconvolution::E_ERRORCODES DeCAL(CKirnResult& result, CCalibrator& calibrator,
                                   ChargeCarrier carrier, double& spread);
CDeconvolution::E_ERRORCODES DistCAL(CKirnResult& result, const NeutralMassMap& masses,
                                     CCalibrator& calibrator, ChargeCarrier carrier,
                                     GroupingTolerance tolerance);
CDeconvolution::E_ERRORCODES COFICal(CKirnResult& result, const NeutralMassMap& masses,
                                     CCalibrator& calibrator, ChargeCarrier carrier,
                                     GroupingTolerance tolerance);

}  // namespace internal

// Over the DeCAL constant: the root mean square, in daltons and weighted by intensity, of the
// standard deviations within the compounds.
class CDeCALFunctor : public internal::CalibrationTrial {
 public:
  CDeCALFunctor(const CKirnResult& result, const CCalibrator& calibrator,
                internal::ChargeCarrier carrier);

 private:
  bool HasEvidence() const override;
  double Measure(const std::vector<double>& neutralMasses) const override;
  std::vector<double> Deviations(const std::vector<double>& neutralMasses) const override;

  internal::WeightedSpread SpreadOf(const std::vector<unsigned int>& patterns,
                                    const std::vector<double>& neutralMasses) const;

  std::vector<std::vector<unsigned int>> m_compounds;  // those of several charges
  std::ptrdiff_t m_comparisons = 0;
};

// Over the DistCAL constant; long distances weigh more.
class CDistCALFunctor : public internal::DistanceTrial {
 public:
  CDistCALFunctor(const CKirnResult& result, const CCalibrator& calibrator,
                  std::vector<internal::MatchedDistance> matches, internal::ChargeCarrier carrier)
      : DistanceTrial(result, calibrator, std::move(matches), carrier, Constant::kDistCAL) {}
};

// Over the DeCAL constant.
class CCOFIFunctor : public internal::DistanceTrial {
 public:
  CCOFIFunctor(const CKirnResult& result, const CCalibrator& calibrator,
               std::vector<internal::MatchedDistance> matches, internal::ChargeCarrier carrier)
      : DistanceTrial(result, calibrator, std::move(matches), carrier, Constant::kDeCAL) {}
};

}  // namespace ZELM::QTX
