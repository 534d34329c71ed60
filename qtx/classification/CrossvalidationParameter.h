#pragma once

#include <iosfwd>

namespace ZELM::QTX {

// How a cross-validation divides the samples into a part to train on and a part to test with. One
// of three schemes holds, at first leave one out. Every class needs two samples or more.
class CCrossvalidationParameter {
 public:
  CCrossvalidationParameter() = default;
  CCrossvalidationParameter(const CCrossvalidationParameter&) = default;
  CCrossvalidationParameter& operator=(const CCrossvalidationParameter&) = default;
  virtual ~CCrossvalidationParameter() = default;

  // Every sample is tested once, against all others.
  void Set_Leave_1_Out_Crossvalidation() { m_scheme = Scheme::kLeaveOneOut; }

  // The samples are dealt at random, whatever their class, into two folds or more, and each fold is
  // tested once.
  void Set_K_Fold_CrossValidation(unsigned int folds);

  // Each iteration tests samples drawn at random: a number of them (write 5u) or a percentage from
  // 0 to 100 (write 5.0). When that would be none, or would leave fewer than two, a tenth is drawn.
  // No class gives up its last sample.
  void Set_Leave_N_Out_Crossvalidation(unsigned int count, unsigned int iterations);
  void Set_Leave_N_Out_Crossvalidation(double percent, unsigned int iterations);

  bool Is_Leave_1_Out() const { return m_scheme == Scheme::kLeaveOneOut; }
  bool Is_K_Fold() const { return m_scheme == Scheme::kFolds; }
  bool Is_Leave_N_Out() const { return m_scheme == Scheme::kLeaveNOut; }

  // Tells whether the number holds, or else the percentage.
  bool Get_FixedNumberOfLeaveOuts(unsigned int& count) const {
    count = m_count;
    return m_isCountFixed;
  }
  double Get_RelativeNumberOfLeaveOuts() const { return m_percent; }
  // The number of folds or of iterations.
  unsigned int Get_NumberOfIterations() const { return m_iterations; }

  // The stream may be null.
  void PrintParameters(std::ostream* const stream) const;

 private:
  enum class Scheme { kLeaveOneOut, kFolds, kLeaveNOut };

  Scheme m_scheme = Scheme::kLeaveOneOut;
  bool m_isCountFixed = false;
  unsigned int m_count = 0;
  double m_percent = 0.0;
  unsigned int m_iterations = 0;
};

}  // namespace ZELM::QTX
