#pragma once

#include <vector>

#include "qtx/classification/methods/ClassificationModelMethodQuickClassifier.h"
#include "qtx/classification/methods/internal/MethodParameterKind.h"

namespace ZELM::QTX {

// The settings of the QuickClassifier, which rates every feature by itself and lets the best vote.
// A feature votes for the class whose average is nearest. Among three or more classes that fails
// when each feature sets one class apart and is the same in the others; choose another method then.
class CClassificationMethodParameterQuickClassifier
    : public internal::MethodParameterKind<
          CClassificationMethodParameterQuickClassifier,
          CClassificationMethodParameter::PARAMETER_QUICKCLASSIFIER> {
 public:
  using ESortMode = CClassificationModelMethodQuickClassifier::ESortMode;

  static constexpr ESortMode kDefaultSortMode = ESortMode::SORT_PVALUE_TTA;
  static constexpr unsigned int kAutomaticNumberOfUsedTraits = 0;

  using MethodParameterKind::operator=;
  void PrintParameters(std::ostream* const stream) const override;

  // By what features are ranked; by default the p-values of a t-test or an analysis of variance
  // (SORT_PVALUE_TTA).
  void SetSortMode(ESortMode sortMode) { m_sortMode = sortMode; }
  void GetSortMode(ESortMode& sortMode) const { sortMode = m_sortMode; }
  // How many features vote. The automatic number, which is the default, is the smallest from 1 to
  // 24 that classifies the training vectors best.
  void SetNumberOfUsedTraits(unsigned int count) { m_numberOfUsedTraits = count; }
  void GetNumberOfUsedTraits(unsigned int& count) const { count = m_numberOfUsedTraits; }
  // Features that vote whatever their rank. They count towards that number, and may exceed it.
  void Set_FixedIndices(const std::vector<unsigned int>& columns) { m_fixedIndices = columns; }
  const std::vector<unsigned int>& Get_FixedIndices() const { return m_fixedIndices; }

 private:
  ESortMode m_sortMode = kDefaultSortMode;
  unsigned int m_numberOfUsedTraits = kAutomaticNumberOfUsedTraits;
  std::vector<unsigned int> m_fixedIndices;
};

}  // namespace ZELM::QTX
