#pragma once

#include <span>
#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"

namespace ZELM::QTX {

namespace internal {

// The estimate of the filter below without its floors, for one signal after the other in the same
// memory.
class IonTrapNoise {
 public:
  // The signal is a derivative of the current order, and is taken on to the other order over
  // `width` points on either side. The histogram begins at the intensity of one count.
  double Estimate(std::span<const double> signal, int currentOrder, int order, int width,
                  bool isLimitedToTwoBins, double oneCount = 1.0);

 private:
  ParabolaFilter m_slopes{ParabolaFilter::Output::kSlope, 1};
  std::vector<double> m_derivative;
};

}  // namespace internal

// Finds the noise level of ion-trap spectra and leaves the signal as it is. A histogram of the
// logarithms tells noise from peaks in a derivative of the signal; the noise is five times the root
// mean square below that threshold, and nowhere below the floors that the instrument gives. The
// result holds nothing else.
class CHalvornHistBaseLineImp
    : public internal::FilterStrategy<CHalvornHistBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_NOTINIT without intensities y. The positions x do not matter.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

}  // namespace ZELM::QTX
