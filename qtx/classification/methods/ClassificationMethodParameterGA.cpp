/*
 * Stores, compares and prints the settings of the genetic algorithm. Set_FixedIndices brings the
 * fixed columns into one order, on which the comparison relies. The clustering parameter is an
 * owned object that may be absent, so comparing and printing both allow for that.
 */
#include "qtx/classification/methods/ClassificationMethodParameterGA.h"

#include <ostream>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

void CClassificationMethodParameterGA::Set_FixedIndices(const std::vector<unsigned int>& columns) {
  m_fixedIndices = columns;
  // Makes the order of the argument irrelevant: {3, 0} and {0, 3} give equal settings. Repeated
  // columns are kept.
  std::ranges::sort(m_fixedIndices);
}

// Sizes, counts, the weight method and the fixed columns must match exactly, while the three
// floating-point settings go through AreSameSetting. The clustering parameters are compared by
// what they hold, or are both absent.
bool CClassificationMethodParameterGA::operator==(
    const CClassificationMethodParameterGA& other) const {
  return m_minimalModelSize == other.m_minimalModelSize &&
         m_maximalModelSize == other.m_maximalModelSize &&
         m_numberOfModels == other.m_numberOfModels &&
         m_numberOfGenerations == other.m_numberOfGenerations &&
         m_numberOfPopulations == other.m_numberOfPopulations &&
         AreSameSetting(m_fitnessLimit, other.m_fitnessLimit) &&
         AreSameSetting(m_mutationRate, other.m_mutationRate) &&
         AreSameSetting(m_crossOverRate, other.m_crossOverRate) &&
         m_weightMethod == other.m_weightMethod && m_fixedIndices == other.m_fixedIndices &&
         AreEqualOrBothMissing(m_clustering, other.m_clustering);
}

// Without a stream nothing is printed. The limit and the rates are shown with two decimals, so
// different settings can look alike here.
void CClassificationMethodParameterGA::PrintParameters(std::ostream* const stream) const {
  if (stream == nullptr) return;
  *stream << std::fixed << "\nMethod Parameters for GA:"
          << "\n\tMin. Model Size: " << m_minimalModelSize
          << "\n\tMax. Model Size: " << m_maximalModelSize
          << "\n\tNumber of Models: " << m_numberOfModels
          << "\n\tNumber of Generations: " << m_numberOfGenerations
          << "\n\tNumber of Populations: " << m_numberOfPopulations << "\n\tFitness Limit:\t "
          << FormatFixed(m_fitnessLimit, 2) << "\n\tMutation Rate:\t "
          << FormatFixed(m_mutationRate, 2) << " \n\tCrossover Rate:\t "
          << FormatFixed(m_crossOverRate, 2) << " \n\tSeparation Value:"
          << (m_weightMethod == WEIGHT_NONE       ? "\t None\n"
              : m_weightMethod == WEIGHT_CENTROID ? "\t Centroid \n"
                                                  : " not defined");
  // The line appears only when there are fixed columns.
  if (!m_fixedIndices.empty()) {
    *stream << "\tFixed indices: ";
    for (const unsigned int column : m_fixedIndices) *stream << column << " ";
    *stream << "\n";
  }
  if (m_clustering) m_clustering->PrintParameters(stream);
}

}  // namespace ZELM::QTX
