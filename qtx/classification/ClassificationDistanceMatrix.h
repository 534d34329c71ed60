#pragma once

#include <memory>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CClassificationDataContainer;

// The squared distances between all feature vectors of a container, over any choice of features.
// Vectors are named by their flat index. The matrix describes the data as they were when it was
// built, and never changes.
//
// It takes the memory of the data: distances are added up when they are asked for. Only the getters
// that hand out stored tables build these, once. Threads may share a matrix.
class CClassificationDistanceMatrix {
 public:
  using Table = std::vector<std::vector<double>>;

  // The container must outlive the matrix. Data that allow no matrix (see
  // CClassificationDataContainer::CreateDistanceMatrix) give one of size 0.
  explicit CClassificationDistanceMatrix(const CClassificationDataContainer& data);
  CClassificationDistanceMatrix(const CClassificationDistanceMatrix&) = default;
  CClassificationDistanceMatrix& operator=(const CClassificationDistanceMatrix&) = delete;
  // A new matrix of the same container, owned by the caller.
  CClassificationDistanceMatrix* Copy() const { return new CClassificationDistanceMatrix(*this); }

  const CClassificationDataContainer& GetDataContainer() const { return *m_cData; }
  // The number of vectors.
  unsigned int size() const;

  // Fills the cells that `distances` has: [r][c] becomes the squared distance between the vectors
  // spectra[r] and spectra[c], summed over the features in the order given. No spectra stand for
  // all of them. A feature or a vector that does not exist gives NaN.
  void CreateReducedDistanceMatrix(const std::vector<unsigned int>& features,
                                   const std::vector<unsigned int>& spectra,
                                   Table& distances) const;

  // [i][j] is the squared distance over all features.
  const Table& GetDistanceMatrixSummed() const;
  // [j][f] is the squared difference between the vectors i and j in feature f. An index beyond the
  // last gives INTERNAL_OUT_OF_BOUND_EXCEPTION and the table of vector 0.
  const Table& GetDistanceMatrix(unsigned int i, CQTXError::ERRORCODES& error) const;
  // These tables for all vectors: 8 GB for 1,000 vectors of 1,000 features.
  const std::vector<Table>& GetDistanceMatrices() const;

 private:
  friend class CClassificationDataContainer;  // takes its matrix along when it is copied or moved
  struct Contents;

  const CClassificationDataContainer* m_cData;
  std::shared_ptr<Contents> m_contents;  // copies share them
};

}  // namespace ZELM::QTX
