#pragma once

#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Finds the plane w·x + b = 0 between two classes by the quadratic program of the soft margin:
//
//   minimise ½|w|² + Σ cost_i ξ_i + 0.0005 (Σ ξ_i² + b²)
//   subject to y_i (w·x_i + b) ≥ 1 - ξ_i and ξ_i ≥ 0.
//
// The last term makes the program strictly convex. Time grows with the cube of the samples.
// Features should be normalized: values of 10,000 and more may need quadruple precision, which is
// slow.
class CSVMLinearSolver {
 public:
  using Rows = std::vector<std::vector<double>>;

  // K is the cost of a sample on the wrong side. Unless it is positive, AutomaticCost() is taken,
  // and both classes weigh the same in sum. With weighting the cost falls as exp(-distance² /
  // sigma²) with the distance from the line through both class means; sigma² is at least the mean
  // squared distance. A sigma of 0 makes all costs 1.
  CSVMLinearSolver(double constantK, double constantSigma)
      : m_constantK(constantK), m_constantSigma(constantSigma) {}

  // The labels are +1 and -1. The margin is 2/|w|, and `unitNormal` is w/|w|. CSVM_SPECTRA_DATA
  // for samples that are missing, empty, of unequal length or not finite, CSVM_SAME_MEANS when the
  // class means coincide. After a failure of CQuadraticLIP2 there is no normal and the margin is 0.
  void Train(const Rows& data, const std::vector<double>& labels, double& bias,
             std::vector<double>& w, std::vector<double>& unitNormal, double& margin,
             CQTXError::ERRORCODES& error, bool useDataPointWeighting, IProgressEvent* progress,
             IRequest* request) const;

 private:
  double m_constantK;
  double m_constantSigma;
};

}  // namespace ZELM::QTX
