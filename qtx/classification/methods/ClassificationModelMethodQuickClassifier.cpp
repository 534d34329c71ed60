/*
 * Classifies feature vectors by weighted votes and stores the traits that the votes rest on.
 * Classify() hands the vectors to ClassifySingleVector(), which skips the vote for outliers and
 * otherwise calls Decide(). That casts one vote per feature into a Ballot, weighted by the sort
 * mode, and the Ballot then settles the class. Decide() relies on the best columns being sorted,
 * which Set_BestColumnsAndWeights() sees to for the constructor and for SetFromXML(). The traits
 * are kept in a map by feature index, and the first of them tells the number of classes.
 */
#include "qtx/classification/methods/ClassificationModelMethodQuickClassifier.h"

#include <cmath>
#include <numeric>

#include "qtx/classification/methods/internal/Decisions.h"
#include "qtx/classification/methods/internal/Scores.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Model = CClassificationModelMethodQuickClassifier;

// Compared with shares that add up to 1. Shares of 0.52 and 0.48 give a winner, with a lead of
// 0.04; 0.504 and 0.496 give none, with 0.008.
constexpr double kSmallestLead = 0.01;
// A total at or below this, 0 included, counts as no votes at all and is not divided by.
constexpr double kFewestVotes = std::numeric_limits<double>::min() / 2.0;

// The logarithms add up where the probabilities of independent features multiply. A p-value of 0 is
// one too small for a double.
double WeightOfPValue(double p) {
  // The logarithm of 0 would make the total infinite, and Count() would then leave the vector
  // unclassified. With this bound a p-value of 0 weighs about 744.4, against 4.6 for 0.01. A
  // negative p-value or a NaN weighs nothing.
  constexpr double kSmallest = std::numeric_limits<double>::denorm_min();
  return p >= 0.0 ? -std::log(std::max(p, kSmallest)) : 0.0;
}

// A weight of 0 silences a feature. The modes without a value of their own give 0 for every
// feature, so the total stays 0 and nothing is classified. A geometric value of 1.5 weighs 0.5,
// and one of 0.8 weighs 0; a categorize value of 3 weighs 9, and one of -3 weighs 0.
double WeightOfVote(const CClassificationTrait& trait, Model::ESortMode mode) {
  switch (mode) {
    case Model::SORT_DELTA_AVERAGE_ARITHMETIC:
      return trait.GetDeltaAverageArithmetic();
    case Model::SORT_DELTA_AVERAGE_GEOMETRIC:
      return trait.GetDeltaAverageGeometric() > 1.0 ? trait.GetDeltaAverageGeometric() - 1.0 : 0.0;
    case Model::SORT_CATEGORIZE:
      return trait.GetCategorize() > 0.0 ? trait.GetCategorize() * trait.GetCategorize() : 0.0;
    case Model::SORT_PVALUE_TTA:
      return WeightOfPValue(trait.GetPValueTTA());
    case Model::SORT_PVALUE_WKW:
      return WeightOfPValue(trait.GetPValueWKW());
    default:
      return 0.0;
  }
}

// The votes of the features of one vector.
class Ballot {
 public:
  explicit Ballot(std::size_t classes) : m_votes(classes), m_closeness(classes) {}

  // Splits the weight among the classes by closeness: values of 3 and 1 with a weight of 2 add 1.5
  // and 0.5. The averages must hold at least one entry per class, which Decide() checks
  // beforehand.
  void Cast(double value, const std::vector<double>& averages, double weight) {
    double sum = 0.0;
    for (std::size_t c = 0; c < m_votes.size(); ++c) {
      m_closeness[c] = Closeness(averages[c], value);
      sum += m_closeness[c];
    }
    for (std::size_t c = 0; c < m_votes.size(); ++c) m_votes[c] += m_closeness[c] / sum * weight;
  }

  void Count(CClassificationResult& result) {
    const double all = std::accumulate(m_votes.begin(), m_votes.end(), 0.0);
    // Also turns away a NaN, since a comparison with it is false. One NaN vote is enough to spoil
    // the total.
    if (all > kFewestVotes && std::isfinite(all)) {
      for (double& votes : m_votes) votes /= all;
      if (const Winner winner(m_votes); winner.lead > kSmallestLead) result.Set_Class(winner.index);
    }
    // Without a class the result gets zeros, so that shares too close to call are not taken for a
    // decision.
    if (!result.Get_IsClassified()) std::ranges::fill(m_votes, 0.0);
    result.Set_ClassificationWeightsPerClass(m_votes);
  }

 private:
  std::vector<double> m_votes, m_closeness;
};

}  // namespace

Model::CClassificationModelMethodQuickClassifier(const std::vector<CClassificationTrait>& traits,
                                                 const ESortMode& sortMode,
                                                 const std::vector<unsigned int>& bestColumns,
                                                 const std::vector<double>& weights,
                                                 ERRORCODES& error)
    : m_sortMode(sortMode) {
  error = Set_BestColumnsAndWeights(bestColumns, weights);
  SetTraitsData(traits);
}

void Model::SetTraitsData(std::vector<CClassificationTrait> traits) {
  m_traits.clear();
  for (CClassificationTrait& trait : traits) {
    const unsigned int index = trait.GetIndex();
    // The hint makes insertion cheap when the indices ascend; the outcome is the same in any
    // order.
    m_traits.insert_or_assign(m_traits.end(), index, std::move(trait));
  }
}

const std::vector<CClassificationTrait> Model::GetTraitsData() const {
  std::vector<CClassificationTrait> traits(m_traits.size());
  for (const auto& [index, trait] : m_traits) {
    // Traits with indices 0, 1 and 5 give a list of three, where position 2 holds a default trait
    // and the one with index 5 is left out.
    if (index < traits.size()) traits[index] = trait;
  }
  return traits;
}

CQTXError::ERRORCODES Model::Set_BestColumnsAndWeights(const std::vector<unsigned int>& columns,
                                                       const std::vector<double>& weights) {
  m_bestColumns = columns;
  m_bestWeights = weights;
  return SortColsAndWeights(m_bestColumns, m_bestWeights, true);
}

// Goes by the trait with the lowest index. ReadTraits() makes sure that the others agree with it.
std::size_t Model::NumberOfClasses() const {
  return m_traits.empty() ? 0 : m_traits.begin()->second.m_average.size();
}

CQTXError::ERRORCODES Model::Decide(const std::vector<double>& vector,
                                    CClassificationResult& result) const {
  const std::size_t classes = NumberOfClasses();
  const bool usesAll = m_bestColumns.empty();
  Ballot ballot(classes);
  for (std::size_t i = 0; i < (usesAll ? vector.size() : m_bestColumns.size()); ++i) {
    const std::size_t column = usesAll ? i : m_bestColumns[i];
    const bool ascends = usesAll || i == 0 || column > m_bestColumns[i - 1];
    // The columns ascend, so once one lies beyond the end of the vector, the later ones do too.
    if (column >= vector.size() || !ascends) break;
    const auto entry = m_traits.find(column);
    // A trait with too few averages is treated like a missing one, because Cast() would read past
    // its end.
    if (entry == m_traits.end() || entry->second.m_average.size() < classes) {
      return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
    }
    ballot.Cast(vector[column], entry->second.m_average, WeightOfVote(entry->second, m_sortMode));
  }
  ballot.Count(result);
  return CQTXError::QTX_OK;
}

bool Model::ClassifySingleVector(const std::vector<double>& vector, Result& result,
                                 ERRORCODES& error) const {
  result = boost::make_shared<CClassificationResult>();
  // An outlier is not an error: it keeps the fresh result without a class, and the call returns
  // true.
  error = IsOutlier(vector) ? CQTXError::QTX_OK : Decide(vector, *result);
  return error == CQTXError::QTX_OK;
}

CQTXError::ERRORCODES Model::Classify(const std::vector<std::vector<double>>& vectors,
                                      std::vector<Result>& results,
                                      std::vector<unsigned int>& classCounts,
                                      unsigned int& unclassified, IProgressEvent* progress,
                                      IRequest* request) const {
  const LongOperation operation(progress, request);
  // Comes before the clearing, so an aborted call leaves the caller's lists and counts as they
  // were.
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  results.clear();
  classCounts.assign(NumberOfClasses(), 0);
  ERRORCODES last = CQTXError::QTX_OK;
  const auto decide = [&](const std::vector<double>& vector, Result& result) {
    ClassifySingleVector(vector, result, last);
    return last;
  };
  DecideEach(vectors, nullptr, results, classCounts, unclassified, decide,
             ReportsShareOf(operation, vectors.size()));
  return last;
}

void Model::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_QUICKCLASSIFIER, [&] {
    xml.Value(s_XML_Sortmode, m_sortMode);
    xml.Element(s_XML_Traitcollection, [&] {
      for (const auto& [index, trait] : m_traits) trait.GetAsXML(document);
    });
    xml.List(s_XML_BEST_COLUMNS, s_XML_INDEX, m_bestColumns);
    xml.List(s_XML_BEST_COLUMNS_WEIGHTS, s_XML_Data, m_bestWeights);
    CClassificationModelMethod::GetAsXML(document);
  });
}

CQTXError::ERRORCODES Model::ReadTraits(CMarkupSTL& document) {
  ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader xml(document, error);
  m_traits.clear();
  xml.RequiredElement(s_XML_Traitcollection, [&] {
    xml.ForEach(CClassificationTrait::s_XML_Traitdata, [&] {
      CClassificationTrait trait;
      xml.Note(trait.SetFromXML(document));
      // The first trait sets the number of averages, and the later ones must match it. The test
      // for an empty map comes first, as the number of classes is still 0 then.
      xml.Require(m_traits.empty() || trait.m_average.size() == NumberOfClasses());
      if (xml.IsSound()) m_traits[trait.GetIndex()] = trait;
    });
  });
  return error;
}

CQTXError::ERRORCODES Model::SetFromXML(CMarkupSTL& document) {
  ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader xml(document, error);
  if (xml.Required(s_XML_Sortmode, m_sortMode)) error = ReadTraits(document);
  if (!xml.IsSound()) return error;

  std::vector<unsigned int> columns;
  std::vector<double> weights;
  xml.OptionalList(s_XML_BEST_COLUMNS, s_XML_INDEX, columns);
  xml.OptionalList(s_XML_BEST_COLUMNS_WEIGHTS, s_XML_Data, weights);
  Set_BestColumnsAndWeights(columns, weights);
  // Each voting column needs a trait of its own, so three columns with two traits cannot be a
  // usable model.
  if (!xml.Require(!m_traits.empty() && columns.size() <= m_traits.size())) return error;
  return CClassificationModelMethod::SetFromXML(document);
}

}  // namespace ZELM::QTX
