#pragma once

#include <vector>

#include "qtx/classification/methods/ClassificationKernelParameter.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Trains a support vector machine for two classes by sequential minimal optimisation, with the pair
// steps of Platt and the two thresholds of Keerthi:
//
//   maximise Σ α_i - ½ ΣΣ α_i α_j y_i y_j K(x_i, x_j)   subject to 0 ≤ α_i ≤ C_i, Σ α_i y_i = 0.
//
// A vector x lies on the positive side when Σ coefficient_k K(supportVector_k, x) exceeds the bias.
class CSMOSolver {
 public:
  using Rows = std::vector<std::vector<double>>;

  CSMOSolver() = default;
  // The two constants of the methods have no bearing on this solver.
  CSMOSolver(double /*constantK*/, double /*constantSigma*/) {}

  // One bound for all samples. Up to 1e-8 it is automatic, see AutomaticCost().
  void SetC(double bound);
  // A bound for each class, at least 0.1: the first is that of the negative labels. Four times its
  // bound is then added to the kernel of every sample with itself.
  void SetScaledC(const double& boundPlus, const double& boundMinus);

  // The labels are +1 and -1, and both occur. The coefficients are α_i y_i. The bias is the middle
  // of the two thresholds plus the mean label. The kernel receives the samples' self products.
  //   CCLASSIFICATION_SPECTRA_DATA   other labels, not one for each sample, or unequal samples
  //   CSVM_SPECTRA_DATA              samples without features, or values that are not finite
  //   CCLASSIFICATION_INCORRECT_PARAMETER_SETTING  the kernel is not finite for these samples
  //   CSMOSOLVER_CONVERGENCE_FAILED  the steps are used up; the outputs hold what was reached
  void Train(const Rows& data, const std::vector<double>& labels,
             CClassificationKernelParameter& kernel, double& bias, Rows& supportVectors,
             std::vector<double>& coefficients, CQTXError::ERRORCODES& error,
             IProgressEvent* progress, IRequest* request) const;

 private:
  std::vector<double> ComputeSampleBounds(const Rows& data, const std::vector<double>& labels,
                                          const CClassificationKernelParameter& kernel) const;

  double m_boundOfNegatives = 0.0;
  double m_boundOfPositives = 0.0;
  bool m_isScaled = false;
};

}  // namespace ZELM::QTX
