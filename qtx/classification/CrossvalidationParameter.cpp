/*
 * Stores which cross-validation scheme holds, with its numbers, and prints them. Each setter
 * switches the scheme and overwrites only the values that it needs, so values of an earlier scheme
 * may remain and the scheme must be asked first.
 */
#include "qtx/classification/CrossvalidationParameter.h"

#include <algorithm>

#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

void CCrossvalidationParameter::Set_K_Fold_CrossValidation(unsigned int folds) {
  m_scheme = Scheme::kFolds;
  m_iterations = folds;
}

void CCrossvalidationParameter::Set_Leave_N_Out_Crossvalidation(unsigned int count,
                                                                unsigned int iterations) {
  m_scheme = Scheme::kLeaveNOut;
  // The percentage keeps its old value; this flag alone tells which of the two holds.
  m_isCountFixed = true;
  m_count = count;
  m_iterations = iterations;
}

void CCrossvalidationParameter::Set_Leave_N_Out_Crossvalidation(double percent,
                                                                unsigned int iterations) {
  m_scheme = Scheme::kLeaveNOut;
  m_isCountFixed = false;
  // Limits the percentage to 0 to 100: 250 becomes 100 and -5 becomes 0. NaN fails the comparison
  // and becomes 0 too.
  m_percent = percent > 0.0 ? std::min(percent, 100.0) : 0.0;
  m_iterations = iterations;
}

void CCrossvalidationParameter::PrintParameters(std::ostream* const stream) const {
  const internal::Report report(stream);
  report << "\nCrossvalidation Parameter:\n";
  // Returns before the iterations are printed, since they may stem from another scheme.
  if (Is_Leave_1_Out()) {
    report << "\tMethod: Leave one out\n";
    return;
  }
  report << (Is_K_Fold() ? "\tMethod: K-fold\n" : "\tMethod: leave n out\n");
  report << "\tNumber of iterations: " << m_iterations << "\n";
  if (Is_K_Fold()) return;
  if (m_isCountFixed) {
    report << "\tNumber of leave outs: " << m_count << "\n";
  } else {
    report << "\tPercentage of leave outs: " << internal::FormatFixed(m_percent, 2) << "%\n";
  }
}

}  // namespace ZELM::QTX
