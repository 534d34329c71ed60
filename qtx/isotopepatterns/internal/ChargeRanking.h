#pragma once

#include <map>
#include <vector>

#include "qtx/isotopepatterns/internal/ChargeMap.h"

namespace ZELM::QTX::internal {

// The peaks that a charge map was made of, within their whole list. Tolerance and width are in m/z.
struct MappedPeaks {
  bool IsEmpty() const { return !mz || !intensity || !initialIntensity || last < first; }

  const double* mz;
  const double* intensity;
  const double* initialIntensity;
  unsigned int first, last;
  double tolerance;
  double width;  // of the segment
  double residualFraction;
  const std::map<double, unsigned int>* peaksByMZ = nullptr;
  double carrierMass = 0.0;
};

// A charge that a chain of peaks confirms.
struct ConfirmedCharge {
  unsigned int charge;
  double score;
  unsigned int peak;  // the most intense of the chain
  double chainRMS;
};

// Confirmed charges, best first.
class ChargeRanking {
 public:
  ChargeRanking() = default;
  explicit ChargeRanking(std::vector<ConfirmedCharge> confirmed);
  void Add(const ConfirmedCharge& last) { m_charges.push_back(last); }

  // 0 for none.
  unsigned int Best() const { return m_charges.empty() ? 0 : m_charges[0].charge; }
  unsigned int Second() const { return m_charges.size() < 2 ? 0 : m_charges[1].charge; }
  // The lead of the best score over the second, from 0 to 1.
  double Quality() const;
  const std::vector<ConfirmedCharge>& Charges() const { return m_charges; }

 private:
  std::vector<ConfirmedCharge> m_charges;
};

// The charges as measured from the spacing of their chains.
ChargeRanking RankBySpacing(const ChargeMap& map, const MappedPeaks& peaks);

}  // namespace ZELM::QTX::internal
