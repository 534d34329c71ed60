/*
 * Prints the QuickClassifier's settings as text, with the fixed features last. A number of used
 * traits of 0 stands for the automatic choice.
 */
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"

#include "qtx/classification/methods/internal/TrainingData.h"

namespace ZELM::QTX {

void CClassificationMethodParameterQuickClassifier::PrintParameters(
    std::ostream* const stream) const {
  const internal::Report report(stream);
  report << "Sortmode:              " << m_sortMode << "\n"
         << "Number of used traits: " << m_numberOfUsedTraits << "\n";
  internal::PrintFixedIndices(report, m_fixedIndices);
}

}  // namespace ZELM::QTX
