#pragma once

#include <boost/numeric/ublas/matrix.hpp>
#include <boost/numeric/ublas/vector.hpp>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// Boost's dense containers on a standard vector: their own storage needs a later Boost than 1.74 to
// compile as C++20.
template <class T>
using LVQMatrix =
    boost::numeric::ublas::matrix<T, boost::numeric::ublas::row_major, std::vector<T>>;
template <class T>
using LVQVector = boost::numeric::ublas::vector<T, std::vector<T>>;

// What learning vector quantisation decides by: prototype vectors, each with the label of a class.
// Available for <double, int>.
template <class Value, class Label>
class CClassificationLVQCodebook {
 public:
  CClassificationLVQCodebook() = default;
  CClassificationLVQCodebook(const CClassificationLVQCodebook&) = default;
  CClassificationLVQCodebook& operator=(const CClassificationLVQCodebook&) = default;
  virtual ~CClassificationLVQCodebook() = default;

  // Reads a further child of the current element. A gap, an empty list of labels, prototypes of
  // unequal length or not one for each label give CCLASSIFICATION_XML_ELEMENT_MISSING; the labels
  // may then be the new ones, and the prototypes zeros.
  virtual CQTXError::ERRORCODES SetFromXML(CMarkupSTL& document);
  // Adds that child.
  virtual void GetAsXML(CMarkupSTL& document) const;

 protected:
  LVQMatrix<Value> m_prototypes;  // one in each row
  LVQVector<Label> m_labels;
};

extern template class CClassificationLVQCodebook<double, int>;

}  // namespace ZELM::QTX
