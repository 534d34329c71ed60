#pragma once

#include <boost/shared_ptr.hpp>
#include <map>
#include <vector>

#include "qtx/classification/ClassificationResult.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/classification/methods/ClassificationTrait.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

// The trained QuickClassifier. Every feature in use casts a vote, which the classes share in
// inverse proportion to the distance of their average from the value at hand. The class with most
// votes wins if it leads the next by more than 1 % of all votes.
class CClassificationModelMethodQuickClassifier : public CClassificationModelMethod {
 public:
  using Result = boost::shared_ptr<CClassificationResult>;

  // Which value of its trait ranks a feature in the training, and what its vote weighs. With the
  // first two nothing is classified.
  enum ESortMode : int {
    SORT_NONE = 0,
    SORT_NOT_SET = 1,
    SORT_DELTA_AVERAGE_ARITHMETIC = 2,  // the value itself
    SORT_DELTA_AVERAGE_GEOMETRIC = 3,   // what exceeds 1
    SORT_CATEGORIZE = 4,                // the square of a positive value
    SORT_PVALUE_TTA = 5,                // -ln p, where 0 counts as the smallest double
    SORT_PVALUE_WKW = 6,                // the same
  };

  static constexpr const char* s_XML_Sortmode = "SORTMODE";
  static constexpr const char* s_XML_Traitcollection = "TRAITCOLLECTION";
  static constexpr const char* s_XML_BEST_COLUMNS = "BEST_COLS";
  static constexpr const char* s_XML_INDEX = "INDEX";
  static constexpr const char* s_XML_BEST_COLUMNS_WEIGHTS = "BEST_COLS_WEIGHTS";
  static constexpr const char* s_XML_Data = "DATA";

  CClassificationModelMethodQuickClassifier() = default;
  // Of traits with the same index the last one is kept. Weights that are neither missing nor one
  // for each column give RANKING_ARRAY.
  CClassificationModelMethodQuickClassifier(const std::vector<CClassificationTrait>& traits,
                                            const ESortMode& sortMode,
                                            const std::vector<unsigned int>& bestColumns,
                                            const std::vector<double>& weights, ERRORCODES& error);
  CClassificationModelMethodQuickClassifier(CMarkupSTL& document, ERRORCODES& error) {
    error = SetFromXML(document);
  }

  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_QUICKCLASSIFIER; }

  void GetAsXML(CMarkupSTL& document) const override;
  // Reads the current element up to the first fault. CCLASSIFICATION_XML_ELEMENT_MISSING for a gap,
  // no traits, traits with unequal numbers of averages, or more best columns than traits.
  ERRORCODES SetFromXML(CMarkupSTL& document);

  // The features that vote, in ascending order; none stand for all. The weights are the values by
  // which they were ranked, and have no part in a decision.
  const std::vector<unsigned int>& Get_BestColumns() const override { return m_bestColumns; }
  const std::vector<double>& Get_BestColumnsWeights() const override { return m_bestWeights; }
  ESortMode GetSortMode() const { return m_sortMode; }
  // Each trait at its index, in a list as long as there are traits.
  const std::vector<CClassificationTrait> GetTraitsData() const;

  // Gives a new result with the share of the votes for each class: zeros when it is unclassified,
  // and none for an outlier. Columns beyond the end of the vector do not vote. One that would vote
  // but has no trait gives false and CCLASSIFICATION_PARAMETER_OBJECT_MISSING.
  bool ClassifySingleVector(const std::vector<double>& vector, Result& result,
                            ERRORCODES& error) const;
  // Replaces results and counts, and returns the code of the last vector. It can be stopped only
  // before it starts; progress and request may be null.
  ERRORCODES Classify(const std::vector<std::vector<double>>& vectors, std::vector<Result>& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const;

 protected:
  void SetSortMode(ESortMode sortMode) { m_sortMode = sortMode; }
  void SetTraitsData(std::vector<CClassificationTrait> traits);
  ERRORCODES Set_BestColumnsAndWeights(const std::vector<unsigned int>& columns,
                                       const std::vector<double>& weights);

 private:
  friend class CClassificationMethodQuickClassifier;

  std::size_t NumberOfClasses() const;
  ERRORCODES ReadTraits(CMarkupSTL& document);
  ERRORCODES Decide(const std::vector<double>& vector, CClassificationResult& result) const;

  std::map<unsigned int, CClassificationTrait> m_traits;
  ESortMode m_sortMode = SORT_NOT_SET;
  std::vector<unsigned int> m_bestColumns;
  std::vector<double> m_bestWeights;
};

}  // namespace ZELM::QTX
