/*
 * Writes a codebook of labelled prototype vectors to XML and reads it back. Both directions share
 * the tags and the layout: one list of labels, then one list for each prototype row. Reading
 * stores the labels before it looks at the prototypes, and accepts these only if there is one for
 * each label and their lengths agree.
 */
#include "qtx/classification/methods/ClassificationLVQCodebook.h"

#include <boost/numeric/ublas/matrix_proxy.hpp>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr const char* kCodebookTag = "LVQ_CODEBOOK";
constexpr const char* kLabelsTag = "LVQ_CODEBOOK_LABELS";
constexpr const char* kPrototypesTag = "LVQ_PROTOTYPES";
constexpr const char* kMemberTag = "MEMBER";
constexpr const char* kDataTag = "DATA";

}  // namespace

template <class Value, class Label>
void CClassificationLVQCodebook<Value, Label>::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(kCodebookTag, [&] {
    xml.Element(kLabelsTag, [&] { xml.List(kMemberTag, kDataTag, m_labels); });
    xml.Element(kPrototypesTag, [&] {
      for (std::size_t r = 0; r < m_prototypes.size1(); ++r) {
        xml.List(kMemberTag, kDataTag, row(m_prototypes, r));
      }
    });
  });
}

template <class Value, class Label>
CQTXError::ERRORCODES CClassificationLVQCodebook<Value, Label>::SetFromXML(CMarkupSTL& document) {
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader xml(document, error);
  xml.RequiredElement(kCodebookTag, [&] {
    std::vector<Label> labels;
    bool hasList = false;
    xml.RequiredElement(kLabelsTag,
                        [&] { hasList = xml.OptionalList(kMemberTag, kDataTag, labels); });
    if (hasList) {
      if (!xml.Require(!labels.empty())) return;
      m_labels.resize(labels.size(), false);
      std::ranges::copy(labels, m_labels.data().begin());
    }

    std::vector<std::vector<Value>> rows;
    if (!xml.RequiredElement(kPrototypesTag,
                             [&] { rows = xml.Lists<Value>(kMemberTag, kDataTag); })) {
      return;
    }
    // On a ublas matrix this zeros the cells and keeps the size, so a refusal below leaves zeros
    // in the old shape.
    m_prototypes.clear();
    if (!xml.Require(rows.size() == labels.size()) || rows.empty()) return;
    if (!xml.Require(CommonFeatureCount(rows).has_value())) return;
    m_prototypes.resize(rows.size(), rows.front().size(), false);
    auto cell = m_prototypes.data().begin();
    // The matrix is row-major, so copying the rows one after another fills it: {1, 2} and {3, 4}
    // become the cells 1, 2, 3, 4. This relies on the equal lengths checked above.
    for (const std::vector<Value>& values : rows) cell = std::ranges::copy(values, cell).out;
  });
  return error;
}

// The member bodies are visible only here, so another pair of types needs its own line here and in
// the header.
template class CClassificationLVQCodebook<double, int>;

}  // namespace ZELM::QTX
