#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

#include "qtx/classification/CrossvalidationParameter.h"
#include "qtx/classification/clustering/Clustering.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

namespace internal {
struct Verdicts;
}

// Measures how well a clustering in chosen features classifies vectors that it has not seen: it is
// trained on one part of the data and tested on the other, fold after fold.
class CClusteringCrossvalidation {
 public:
  using IndexLists = CClustering::IndexLists;

  // The generator starts from seed 0, and runs on from one cross-validation to the next.
  void Reset_Random_Seed(std::uint64_t seed) { m_random.Seed(seed); }

  // The two parameters stay the caller's and must outlive CrossValidate(). The rest is copied.
  void Set_ClusteringParameter(const CClusteringParameter& parameter) { m_clustering = &parameter; }
  void Set_CrossValidationParameter(const CCrossvalidationParameter& parameter) {
    m_scheme = &parameter;
  }
  void Set_DataClasses(const CClassificationDataContainer& data);
  void Set_DataColumns(const std::vector<unsigned int>& columns) { m_columns = columns; }

  // Gives for each class the shares of its tests, which are 0 without any, and the rows that were
  // missed: in all folds with the nearest neighbours, in the last one with centroids. After a stop
  // the shares are those of the folds done. Stream, progress and request may be null.
  //   CCROSSVALIDATION_SPECTRA_DATA                 no data, no columns or wrong ones, or classes
  //                                                 too small to split
  //   CCROSSVALIDATION_INCORRECT_PARAMETER_SETTING  a parameter is missing
  CQTXError::ERRORCODES CrossValidate(IndexLists& wrongRows, IndexLists& unclassifiedRows,
                                      std::vector<double>& correctRates,
                                      std::vector<double>& wrongRates,
                                      std::vector<double>& unclassifiedRates,
                                      std::ostream* const stream, IProgressEvent* progress,
                                      IRequest* request);

 private:
  // The sizes of the classes; none when the data do not serve.
  std::vector<unsigned int> CheckDataContainer() const;
  internal::Verdicts TestFold(const IndexLists& training, const IndexLists& test);

  CClustering::SharedData m_data;
  std::vector<unsigned int> m_columns;
  const CClusteringParameter* m_clustering = nullptr;
  const CCrossvalidationParameter* m_scheme = nullptr;
  CRandom m_random{CRandom::SUBTRACTIVE, 0};
};

}  // namespace ZELM::QTX
