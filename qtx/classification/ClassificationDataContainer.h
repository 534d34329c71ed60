#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "qtx/classification/ClassificationDistanceMatrix.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// The labelled data that a classifier is trained on: for every class the feature vectors of its
// spectra, so that container[c][s][f] is feature f of spectrum s of class c.
//
// Distances and clusterings count the vectors through all classes. This flat index is the start of
// the class plus the position within it.
class CClassificationDataContainer {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Rows = std::vector<std::vector<double>>;  // the feature vectors of one class
  using Data = std::vector<Rows>;
  using IndexLists = std::vector<std::vector<unsigned int>>;  // one list for each class
  using Description = std::map<unsigned int, std::string>;

  CClassificationDataContainer() = default;
  explicit CClassificationDataContainer(const Data& data) { SetData(data); }
  CClassificationDataContainer(const CClassificationDataContainer& other);
  CClassificationDataContainer(CClassificationDataContainer&& other) noexcept;
  CClassificationDataContainer& operator=(CClassificationDataContainer other) noexcept;
  // A new container with the same contents, owned by the caller.
  CClassificationDataContainer* Copy() const { return new CClassificationDataContainer(*this); }

  // Replaces the vectors, counts them, and renews the distance matrix if there is one.
  void SetData(const Data& data);
  const Data& GetData() const { return m_own.data; }

  // The classes, as in a vector; c must be below size(). Counts, starts and distances learn of
  // changes made here only with the next SetData().
  unsigned int size() const { return static_cast<unsigned int>(m_own.data.size()); }
  Rows& operator[](unsigned int c) { return m_own.data[c]; }
  const Rows& operator[](unsigned int c) const { return m_own.data[c]; }
  const Rows& at(unsigned int c) const { return m_own.data.at(c); }
  Data::iterator begin() { return m_own.data.begin(); }
  Data::iterator end() { return m_own.data.end(); }
  Data::const_iterator begin() const { return m_own.data.begin(); }
  Data::const_iterator end() const { return m_own.data.end(); }
  void resize(unsigned int classes) { m_own.data.resize(classes); }
  void clear() { m_own.data.clear(); }

  // For every class the number of its vectors, and the flat index of the first one.
  const std::vector<unsigned int>& GetElementCounterPerClass() const { return m_own.counts; }
  const std::vector<unsigned int>& GetClassStartsPerClass() const { return m_own.starts; }

  // For every vector its sub-class, and its index in the sequence that it came from. These lists
  // are not checked against the data. Asking for a class without a list gives an empty one and
  // CCLASSIFICATION_SPECTRA_DATA.
  void SetSubClasses(IndexLists subClasses) { m_own.subClasses = std::move(subClasses); }
  const IndexLists& GetSubClasses() const { return m_own.subClasses; }
  void GetSubClassesPerClass(unsigned int c, std::vector<unsigned int>& subClasses,
                             ERRORCODES& error) const;
  void SetIndicesOfSpectra(IndexLists indices) { m_own.indicesOfSpectra = std::move(indices); }
  void GetIndexOfSpectraPerClass(unsigned int c, std::vector<unsigned int>& indices,
                                 ERRORCODES& error) const;

  // The names of the sub-classes.
  void SetSubClassDescription(Description names) { m_own.description = std::move(names); }
  const Description& GetSubClassDescription() const { return m_own.description; }

  // Takes two classes or more, a first class with vectors, and vectors of one length above 0.
  // Otherwise the answer is false and the container has no matrix.
  bool CreateDistanceMatrix();
  // Null without a matrix.
  const CClassificationDistanceMatrix* GetDistanceMatrix() const { return m_distances.get(); }

 private:
  void AdoptDistanceMatrix();

  struct {
    Data data;
    std::vector<unsigned int> counts;
    std::vector<unsigned int> starts;
    IndexLists subClasses;
    IndexLists indicesOfSpectra;
    Description description;
  } m_own;
  std::unique_ptr<CClassificationDistanceMatrix> m_distances;  // refers to this container
};

}  // namespace ZELM::QTX
