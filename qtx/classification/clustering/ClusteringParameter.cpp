/*
 * Gives the settings of both clusterings their copying, comparison, penalty check and printing.
 * What depends on the kind goes through the two casts at the top, so Copy() and operator== are
 * written once in the base and still handle a kind that is neither of the two. Penalties are
 * checked and scaled when they are set, so that readers of the matrix get elements of at most 1
 * and need no scaling of their own.
 */
#include "qtx/classification/clustering/ClusteringParameter.h"

#include <algorithm>
#include <iostream>

#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

using namespace internal;

const CClusteringParameterCentroid* internal::AsCentroidParameter(
    const CClusteringParameter* parameter) {
  // The cast turns null into null, so callers may pass no parameter. The ID is asked as well: a
  // class derived from this one that reports another kind is not taken for it, and Copy() does not
  // slice it.
  const auto* own = dynamic_cast<const CClusteringParameterCentroid*>(parameter);
  return own != nullptr && own->GetClassID() == own->PARAMETER_CENTROID ? own : nullptr;
}

const CClusteringParameterKNN* internal::AsKnnParameter(const CClusteringParameter* parameter) {
  const auto* own = dynamic_cast<const CClusteringParameterKNN*>(parameter);
  return own != nullptr && own->GetClassID() == own->PARAMETER_KNN ? own : nullptr;
}

CClusteringParameter* CClusteringParameter::Copy() const {
  if (const auto* own = AsCentroidParameter(this)) return new CClusteringParameterCentroid(*own);
  if (const auto* own = AsKnnParameter(this)) return new CClusteringParameterKNN(*own);
  return nullptr;
}

bool CClusteringParameter::operator==(const CClusteringParameter& other) const {
  // Two settings of different kinds pass neither this test nor the next, since each needs both
  // casts to succeed. They reach the comparison of addresses at the end, which is then false.
  if (const auto* a = AsCentroidParameter(this), *b = AsCentroidParameter(&other); a && b) {
    return a->Get_NumberOfPermutations() == b->Get_NumberOfPermutations() &&
           a->Get_FitnessType() == b->Get_FitnessType() &&
           AreSameSetting(a->Get_MaximalClusterSize(), b->Get_MaximalClusterSize()) &&
           a->WithDistanceOptimization() == b->WithDistanceOptimization();
  }
  if (const auto* a = AsKnnParameter(this), *b = AsKnnParameter(&other); a && b) {
    return a->Get_NumberOfNeighbors() == b->Get_NumberOfNeighbors() &&
           a->Get_StrictClassification() == b->Get_StrictClassification() &&
           a->Get_FitnessType() == b->Get_FitnessType() &&
           a->Get_CreateDistanceMatrix() == b->Get_CreateDistanceMatrix();
  }
  return this == &other;
}

CQTXError::ERRORCODES CClusteringParameter::Set_PenaltyMatrix(const Matrix& penalties) {
  bool isValid = !penalties.empty();
  // Starting at 1 leaves a matrix alone whose elements are at most 1. For {{0, 2}, {4, 0}} the
  // scale becomes 4 and {{0, 0.5}, {1, 0}} is stored.
  double scale = 1.0;
  for (const std::vector<double>& row : penalties) {
    isValid &= row.size() == penalties.size();
    for (const double penalty : row) {
      isValid &= !(penalty < 0.0);
      scale = std::max(scale, penalty);
    }
  }
  // A refused matrix also removes the penalties that were set before, so after an error there are
  // none.
  m_penalties = isValid ? penalties : Matrix();
  for (std::vector<double>& row : m_penalties) {
    for (double& penalty : row) penalty /= scale;
  }
  return isValid ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
}

void CClusteringParameter::PrintParameters(std::ostream* const stream) const {
  const Report report(stream);
  report << "\nDefault parameters for Clustering \n"
         << "With class weighting: " << (m_weighting ? "true  " : "false ") << std::endl;
  if (!m_penalties.empty()) report << "Penalty matrix:" << std::endl;
  for (const std::vector<double>& row : m_penalties) {
    for (const double penalty : row) report << penalty << " ";
    report << std::endl;
  }
}

void CClusteringParameterCentroid::PrintParameters(std::ostream* const stream) const {
  const Report report(stream);
  // The comparison is exact, without the tolerance of operator==. A size of 5e-8 equals the
  // automatic one there, but is printed here as a number.
  report << "\nClustering Method: Centroid\n\tCluster Size: "
         << (m_size == kAutomaticClusterSize ? "automatic determination"
                                             : FormatFixed(m_size, 2) + " ")
         << "\n\tFitness Type: "
         << (m_fitnessType == LARGE_CLEAN_CLUSTERS ? "Large Clean Clusters"
             : m_fitnessType == FEW_CLEAN_CLUSTERS ? "Few Clean Clusters"
                                                   : "not defined")
         << "\n";
  if (m_permutations != 0) report << "\tNumber of Permutations: " << m_permutations << "\n";
}

void CClusteringParameterCentroid::CoutParameter() const {
  const PlainNumbers plain(std::cout);
  std::cout << "Num of Perm = " << m_permutations << "  Max Size = " << m_size
            << "  Fitness Type  = " << m_fitnessType
            << " Distance optimization = " << int{m_withDistances} << "\n";
}

void CClusteringParameterKNN::PrintParameters(std::ostream* const stream) const {
  Report(stream) << "\nClustering Method: KNN\n\tMajority vote: " << (m_isStrict ? "no" : "yes")
                 << "\n\tNumber of Neighbors: " << m_neighbors << "\n\tFitness Type: "
                 << (m_fitnessType == CORRECT_WITH_DISTANCE     ? "Correct classified with distance"
                     : m_fitnessType == CORRECT_CLASSIFIED      ? "Correct classified"
                     : m_fitnessType == BETWEEN_CLASS_DISTANCES ? "optimize between class distances"
                                                                : "not defined")
                 << "\nUse dimension wise distance matrix: " << int{m_createsMatrix} << "\n";
  // Only this kind adds the weighting and the penalties of the base; the centroid settings are
  // printed without them.
  CClusteringParameter::PrintParameters(stream);
}

}  // namespace ZELM::QTX
