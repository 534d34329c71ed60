/*
 * Keeps the feature vectors of all classes with the size and first overall index of each class,
 * and optionally a distance matrix computed from them. The matrix points back to its container, so
 * copying, moving and assigning must each redirect it, and new data rebuild it.
 */
#include "qtx/classification/ClassificationDataContainer.h"

#include <utility>

namespace ZELM::QTX {
namespace {

// An unknown class empties the list, so the caller does not go on with old contents.
CQTXError::ERRORCODES GetListOfClass(const CClassificationDataContainer::IndexLists& lists,
                                     unsigned int c, std::vector<unsigned int>& list) {
  if (c >= lists.size()) {
    list.clear();
    return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }
  list = lists[c];
  return CQTXError::QTX_OK;
}

}  // namespace

CClassificationDataContainer::CClassificationDataContainer(
    const CClassificationDataContainer& other)
    : m_own(other.m_own), m_distances(other.m_distances ? other.m_distances->Copy() : nullptr) {
  // Without this the copied matrix could go on reading the other container, even after its end.
  AdoptDistanceMatrix();
}

CClassificationDataContainer::CClassificationDataContainer(
    CClassificationDataContainer&& other) noexcept
    : m_own(std::move(other.m_own)), m_distances(std::move(other.m_distances)) {
  AdoptDistanceMatrix();
}

// Taking the argument by value does the copying before the call, so a failed copy leaves this
// object unchanged and self-assignment works. The matrix then points to the argument and must be
// redirected once more.
CClassificationDataContainer& CClassificationDataContainer::operator=(
    CClassificationDataContainer other) noexcept {
  m_own = std::move(other.m_own);
  m_distances = std::move(other.m_distances);
  AdoptDistanceMatrix();
  return *this;
}

void CClassificationDataContainer::AdoptDistanceMatrix() {
  if (m_distances) m_distances->m_cData = this;
}

void CClassificationDataContainer::SetData(const Data& data) {
  m_own.data = data;
  m_own.counts.clear();
  m_own.starts.clear();
  // Classes of 3, 0 and 2 rows start at 0, 3 and 3, so row r of class c has the overall index
  // starts[c] + r.
  unsigned int start = 0;
  for (const Rows& rows : m_own.data) {
    m_own.starts.push_back(start);
    m_own.counts.push_back(static_cast<unsigned int>(rows.size()));
    start += m_own.counts.back();
  }
  // Comes last because the matrix is built from this container, and only when there was one
  // before.
  if (m_distances) CreateDistanceMatrix();
}

void CClassificationDataContainer::GetSubClassesPerClass(unsigned int c,
                                                         std::vector<unsigned int>& subClasses,
                                                         ERRORCODES& error) const {
  error = GetListOfClass(m_own.subClasses, c, subClasses);
}

void CClassificationDataContainer::GetIndexOfSpectraPerClass(unsigned int c,
                                                             std::vector<unsigned int>& indices,
                                                             ERRORCODES& error) const {
  error = GetListOfClass(m_own.indicesOfSpectra, c, indices);
}

// Drops the old matrix first, so none remains if building fails. An empty one is not kept either:
// false means that there is no matrix.
bool CClassificationDataContainer::CreateDistanceMatrix() {
  m_distances.reset();
  auto distances = std::make_unique<CClassificationDistanceMatrix>(*this);
  if (distances->size() > 0) m_distances = std::move(distances);
  return m_distances != nullptr;
}

}  // namespace ZELM::QTX
