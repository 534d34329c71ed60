#pragma once

#include <vector>

#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/methods/ClassificationKernelParameter.h"
#include "qtx/classification/methods/internal/MethodParameterKind.h"

namespace ZELM::QTX {

// A support vector machine parts two classes by the surface that keeps the widest margin from both.
// Two classes need one such surface, called a plane. More classes need one for each class, which
// parts it from all the rest.
//
// The sequential optimisation, which the kernel machine always uses, makes up for sides of unequal
// size: it moves the plane away from the smaller one. With 25 % of the vectors on that side the
// plane moves half of the way to the other side's edge of the margin, and it never reaches it.

// The settings of the linear machine. Its planes either decide themselves, or they show which
// directions or features matter, and a clustering decides in those.
class CClassificationMethodParameterSVMLinear
    : public internal::MethodParameterKind<CClassificationMethodParameterSVMLinear,
                                           CClassificationMethodParameter::PARAMETER_SVM_LINEAR> {
 public:
  using Matrix = std::vector<std::vector<double>>;

  // What is taken out of the data before the planes are trained again.
  enum E_KORVANT_METHOD_SVM : int {
    FIRST_N_DIRECTIONS = 0,   // the directions across the planes
    SIGNIFICANCE_SCORES = 1,  // the least significant feature, until one is left
  };
  // What decides about a vector.
  enum E_KORVANT_BASIS_OF_CLUSTERING : int {
    TRANSFORMED_DATA = 0,  // a clustering of the coordinates along the directions
    BEST_COLUMNS = 1,      // a clustering of the features that weigh most in the planes
    SVM_CLASSIFIER = 2,    // the first planes themselves
  };
  // When FIRST_N_DIRECTIONS ends.
  enum E_KORVANT_SVM_BREAK_TYPE : int {
    INCREASING_SEPARATION = 0,    // early, once the mean margin of the planes no longer shrinks
    FIXED_NUMBER_OF_COLUMNS = 1,  // after all directions, also those through mere noise
  };
  // How the planes are found. Any other value counts as the second.
  enum E_SVM_OPTIMIZER_TYPE : int {
    QUADRATIC_PROGRAM = 0,                // suits up to a few hundred vectors
    SEQUENTIAL_MINIMAL_OPTIMIZATION = 1,  // favours the smaller side, see above
  };

  static constexpr double kAutomaticConstantK = 0.0;
  static constexpr double kDefaultConstantSigma = 2.5;
  static constexpr unsigned int kDefaultNumberOfDirections = 1;
  static constexpr unsigned int kDefaultNumberOfBestColumns = 3;
  static constexpr unsigned int kAutomaticNumberOfBestColumns = 0;

  using MethodParameterKind::operator=;
  // The two constants may differ by 1e-7. The outlier mode is not compared.
  virtual bool operator==(const CClassificationMethodParameterSVMLinear& other) const;
  virtual bool operator!=(const CClassificationMethodParameterSVMLinear& other) const {
    return !(*this == other);
  }
  void PrintParameters(std::ostream* const stream) const override;

  // QUADRATIC_PROGRAM by default.
  void Set_TypeOfSolver(E_SVM_OPTIMIZER_TYPE solver) { m_solver = solver; }
  E_SVM_OPTIMIZER_TYPE Get_TypeOfSolver() const { return m_solver; }
  // The cost of a training vector on the wrong side of the margin. By default it follows from the
  // spread of the vectors, and the quadratic program lets sides of unequal size weigh the same. A
  // cost of 1 does better where features of deviation 1 all rise and fall together.
  void Set_ConstantK(double cost) { m_constantK = cost; }
  double Get_ConstantK() const { return m_constantK; }

  // For the quadratic program. With weighting, which is on by default, a vector costs the less, the
  // further it lies from the line through the two class means; sigma is the distance at which its
  // cost falls to 1/e, and 2.5 by default. It counts as at least the root mean square of all these
  // distances.
  void Set_UseDataPointWeighting(bool use) { m_useWeighting = use; }
  bool Get_UseDataPointWeighting() const { return m_useWeighting; }
  void Set_ConstantSigma(double sigma) { m_constantSigma = sigma; }
  double Get_ConstantSigma() const { return m_constantSigma; }

  // For the sequential optimisation, in place of K: a row for each plane, with the penalty for
  // missing its own class and that for missing the rest. A penalty protects its class by letting
  // the other side's vectors cross the margin more cheaply, and does so from about 0.5 upwards;
  // smaller ones, which count as at least 0.1, can have the opposite effect. Setting them puts
  // them to use. A matrix that does not begin with a row of two is ignored.
  void Set_Penalization(const Matrix& penalties);
  void Get_Penalization(Matrix& penalties) const { penalties = m_penalties; }
  void Set_UsePenalization(bool use) { m_usePenalties = use; }
  bool Get_UsePenalization() const { return m_usePenalties; }

  // FIRST_N_DIRECTIONS by default.
  void Set_TypeOfSVM(E_KORVANT_METHOD_SVM type) { m_type = type; }
  E_KORVANT_METHOD_SVM Get_TypeOfSVM() const { return m_type; }
  // How often FIRST_N_DIRECTIONS trains the planes, 1 by default; 0 is ignored. By default it ends
  // with INCREASING_SEPARATION.
  void Set_NumberOfDirections(unsigned int count) {
    if (count > 0) m_numberOfDirections = count;
  }
  unsigned int Get_NumberOfDirections() const { return m_numberOfDirections; }
  void Set_ConditionForBreak(E_KORVANT_SVM_BREAK_TYPE condition) { m_break = condition; }
  E_KORVANT_SVM_BREAK_TYPE Get_ConditionForBreak() const { return m_break; }

  // Keeps a copy; SVM_CLASSIFIER needs none and takes null. At first centroids decide in the best
  // columns. Their size is always found automatically. Significance scores give no coordinates, so
  // that TRANSFORMED_DATA then means BEST_COLUMNS. With twenty times as many features as training
  // vectors, most of them noise, centroids of TRANSFORMED_DATA refuse most new vectors; neighbours
  // or BEST_COLUMNS know most.
  void Set_ClusteringParameter(const CClusteringParameter* parameter,
                               E_KORVANT_BASIS_OF_CLUSTERING basis) {
    m_clustering = internal::CopyOrNone(parameter);
    m_basis = basis;
  }
  const CClusteringParameter* Get_ClusteringParameter() const override {
    return m_clustering.get();
  }
  E_KORVANT_BASIS_OF_CLUSTERING Get_BasisOfClustering() const { return m_basis; }

  // 3 by default. The automatic number is the smallest from 1 to 25 that classifies the training
  // vectors best.
  void Set_NumberOfBestColumns(unsigned int count) { m_numberOfBestColumns = count; }
  unsigned int Get_NumberOfBestColumns() const { return m_numberOfBestColumns; }
  // Features that are among the best columns whatever they weigh.
  void Set_FixedIndices(const std::vector<unsigned int>& columns) { m_fixedIndices = columns; }
  const std::vector<unsigned int>& Get_FixedIndices() const { return m_fixedIndices; }

 private:
  double m_constantK = kAutomaticConstantK;
  double m_constantSigma = kDefaultConstantSigma;
  Matrix m_penalties;
  bool m_useWeighting = true;
  unsigned int m_numberOfDirections = kDefaultNumberOfDirections;
  unsigned int m_numberOfBestColumns = kDefaultNumberOfBestColumns;
  E_KORVANT_METHOD_SVM m_type = FIRST_N_DIRECTIONS;
  E_KORVANT_BASIS_OF_CLUSTERING m_basis = BEST_COLUMNS;
  E_KORVANT_SVM_BREAK_TYPE m_break = INCREASING_SEPARATION;
  E_SVM_OPTIMIZER_TYPE m_solver = QUADRATIC_PROGRAM;
  internal::ClonePtr<CClusteringParameter> m_clustering{CClusteringParameterCentroid()};
  bool m_usePenalties = false;
  std::vector<unsigned int> m_fixedIndices;
};

// The settings of the kernel machine, whose planes may be curved and always decide themselves.
class CClassificationMethodParameterSVMKernelized
    : public internal::MethodParameterKind<
          CClassificationMethodParameterSVMKernelized,
          CClassificationMethodParameter::PARAMETER_SVM_KERNELIZED> {
 public:
  // What a plane parts.
  enum E_KORVANT_SVM_OPTIMIZATION_TYPE : int {
    ONE_AGAINST_REST = 0,
    MULTI_CLASS = 1,  // the training refuses it
  };

  static constexpr double kDefaultConstantK = 5.0;
  static constexpr double kDefaultConstantSigma = 2.5;

  CClassificationMethodParameterSVMKernelized() = default;
  // A copy, such as that of CClassification, is always ONE_AGAINST_REST. Assignment keeps the type.
  CClassificationMethodParameterSVMKernelized(
      const CClassificationMethodParameterSVMKernelized& other);
  CClassificationMethodParameterSVMKernelized& operator=(
      const CClassificationMethodParameterSVMKernelized&) = default;
  using MethodParameterKind::operator=;
  // The two constants may differ by 1e-7. The outlier mode is not compared.
  virtual bool operator==(const CClassificationMethodParameterSVMKernelized& other) const;
  virtual bool operator!=(const CClassificationMethodParameterSVMKernelized& other) const {
    return !(*this == other);
  }
  void PrintParameters(std::ostream* const stream) const override;

  // The cost of a training vector on the wrong side of the margin; 5 by default. With 0 it follows
  // from the data, and so it does in place of the default where that does not suit small or large
  // features.
  void Set_ConstantK(double cost) { m_constantK = cost; }
  double Get_ConstantK() const { return m_constantK; }
  // It has no bearing on the training.
  void Set_ConstantSigma(double sigma) { m_constantSigma = sigma; }
  double Get_ConstantSigma() const { return m_constantSigma; }
  void Set_TypeOfSVMOptimization(E_KORVANT_SVM_OPTIMIZATION_TYPE type) { m_type = type; }
  E_KORVANT_SVM_OPTIMIZATION_TYPE Get_TypeOfSVMOptimization() const { return m_type; }

  // Keeps a copy, or none for null. At first the kernel is linear.
  void Set_KernelParameter(const CClassificationKernelParameter* kernel) {
    m_kernel = internal::CopyOrNone(kernel);
  }
  const CClassificationKernelParameter* Get_KernelParameter() const { return m_kernel.get(); }

 private:
  double m_constantK = kDefaultConstantK;
  double m_constantSigma = kDefaultConstantSigma;
  E_KORVANT_SVM_OPTIMIZATION_TYPE m_type = ONE_AGAINST_REST;
  internal::ClonePtr<CClassificationKernelParameter> m_kernel{CClassificationKernelParameter()};
};

}  // namespace ZELM::QTX
