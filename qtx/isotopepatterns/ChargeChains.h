#pragma once

#include <map>
#include <set>
#include <vector>

#include "qtx/isotopepatterns/internal/PeakSearch.h"

namespace ZELM::QTX {

template <class TMass>
class CSinglePeakChain;
template <class TMass>
class CPeakChains;
template <class TMass, class TIntensity>
class CChargeChains;

// Peaks that follow one another at the isotope spacing of one charge.
template <>
class CSinglePeakChain<double> {
 public:
  unsigned int m_nCharge = 0;
  std::vector<unsigned int> m_vPeakIndices;  // ascending
  std::vector<double> m_vMZ;                 // of these peaks
};

// The peaks one isotope spacing below and above a peak, at one charge.
class CPeakRelations {
 public:
  std::set<unsigned int> m_Predecessors;
  std::set<unsigned int> m_Successors;
};

// The chains of a peak list.
template <>
class CPeakChains<double> {
 public:
  // Groups chains of one charge that continue each other across at most `largestGap` missing peaks.
  // A group lists positions in m_vChains: a chain, then, depth first, the later ones that can be
  // reached from it. Fewer than two chains give no group. The tolerance is in ppm when it is
  // relative, otherwise in units of mass.
  void LinkGappedChains(double tolerance, bool isRelative, unsigned int largestGap,
                        double isotopeDistance,
                        std::vector<std::vector<unsigned int>>& groups) const;

  std::vector<CSinglePeakChain<double>> m_vChains;
  std::vector<std::map<unsigned int, CPeakRelations>> m_vRelations;  // by peak, then by charge
};

// Finds and judges series of peaks whose spacing is that of isotopes: the isotope distance over the
// charge.
//
// Peak lists are arrays by ascending m/z, of which a range is read: from `first` up to but without
// `end`, or from `first` to `last` with both. A tolerance is in units of m/z, or in ppm where it
// is relative. A null array counts as an empty list.
template <>
class CChargeChains<double, double> {
 public:
  enum E_ERRORCODES : int {
    CHAINS_OK = 0,
    CHAINS_TOO_FEW_SPACINGS = 2,
    CHAINS_INVALID_RANGE = 3,  // of peaks or of charges
  };

  // 1.00235 unless set.
  double Get_AssumedIsotopeMassDistance() const { return m_dAssumedIsotopeMassDistance; }
  void Set_AssumedIsotopeMassDistance(double distance) { m_dAssumedIsotopeMassDistance = distance; }

  // Appends the chains of every charge that have at least minLength peaks, and two in any case.
  // With dependsOnMass they also have to be several times as long as an isotope pattern of their
  // mass. A peak belongs to at most one chain of a charge; a chain may branch.
  E_ERRORCODES ChainAnalysis(const double* mz, unsigned int first, unsigned int end,
                             double tolerance, bool isRelative, unsigned int lowestCharge,
                             unsigned int highestCharge, unsigned int minLength, bool dependsOnMass,
                             CPeakChains<double>& chains) const;

  // Chains that are far too long for an isotope pattern are chemical noise. For their peaks,
  // `normalized` receives the intensity over the level of the chain around them; its other entries
  // stay as they are.
  E_ERRORCODES ChemicalNoise(const double* mz, const double* intensity, double* normalized,
                             unsigned int first, unsigned int end, double tolerance,
                             bool isRelative, unsigned int lowestCharge,
                             unsigned int highestCharge) const;

  // The longest series at one charge, of equal ones the most intense, among the peaks that have at
  // least minRatio of their reference intensity. It is cut where its spacings add up to more than
  // the tolerance above their due. Spacings are weighted by the intensities of their ends, and the
  // summed intensity leaves out the first peak. The last four outputs need two peaks.
  E_ERRORCODES CountConnectedPeaks(const double* mz, const double* intensity,
                                   const double* reference, unsigned int first, unsigned int last,
                                   double tolerance, double minRatio, unsigned int charge,
                                   std::vector<unsigned int>& chain, double& spacingRMS,
                                   double& meanStepDeviation, double& meanSpacing,
                                   double& spacingStdDev, double& summedIntensity);

  // Counts the charge states next to that of a peak at which the same molecule shows a peak too,
  // downwards and upwards until one is missing. Each needs more than a tenth of the intensity of
  // the one before. peaksByMZ leads from m/z to the indices of the arrays.
  void GlobalChargeMatchingPeaks(double carrierMass, double tolerance, bool isRelative,
                                 unsigned int peak, unsigned int charge, unsigned int highestCharge,
                                 const std::map<double, unsigned int>& peaksByMZ, const double* mz,
                                 const double* intensity, unsigned int& count) const;

  // Matches a zero-filled pattern, whose peaks are the entries 0, 2, 4 ..., against the list.
  // longestRun is the number of its peaks that are found in a row, expectedRun the number that
  // should stand above the intensity threshold. That is lowered to 2 when the two largest peaks are
  // found strong and at just their distance, and is 1 when nothing was found. Both are 0 when a
  // peak that is required, the largest or the two largest, is missing.
  E_ERRORCODES LargestMatchingChain(const double* mz, const double* intensity, unsigned int first,
                                    unsigned int last, const double* patternMZ,
                                    const double* patternIntensity, unsigned int patternSize,
                                    double threshold, double tolerance, bool requiresLargest,
                                    bool requiresSecond, unsigned int& longestRun,
                                    unsigned int& expectedRun) const;

  // How accurate the m/z values are: three standard deviations of the spacings of clear isotope
  // pairs, without outliers. It takes 30 such pairs; otherwise the estimate is 0. The first form
  // looks at direct neighbours, the second also at pairs with small peaks beside and between them.
  E_ERRORCODES EstimateMZDeviation(const double* mz, const double* snRatio, unsigned int first,
                                   unsigned int last, bool isRelative, unsigned int highestCharge,
                                   double& estimate) const;
  E_ERRORCODES EstimateMZDeviationVar2(const double* mz, const double* intensity,
                                       const double* snRatio, int first, int last, bool isRelative,
                                       unsigned int highestCharge, double& estimate) const;

  // For each of the charges, the number of pairs of peaks that lie its spacing apart.
  E_ERRORCODES CountMatchingDistances(const double* mz, unsigned int first, unsigned int last,
                                      double tolerance, std::vector<unsigned int> charges,
                                      std::vector<unsigned int>& counts) const;

 private:
  std::vector<unsigned int> m_vChainPeaks;  // working memory
  double m_dAssumedIsotopeMassDistance = internal::kPeptideIsotopeDistance;
};

}  // namespace ZELM::QTX
