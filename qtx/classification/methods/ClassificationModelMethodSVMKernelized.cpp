/*
 * Classifies vectors with the trained planes of a support vector machine in kernel form, and moves
 * the model to and from XML. Classify first has CheckPlanes test the planes against the vectors,
 * because KernelScorer then indexes their lists plane by plane without checks of its own. The
 * scorer turns a vector into one score for each plane, a small function picks the class from the
 * scores, and DecideEach gathers results and counts. The directions take no part in this: they are
 * written to XML, but reading drops them.
 */
#include "qtx/classification/methods/ClassificationModelMethodSVMKernelized.h"

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/Decisions.h"
#include "qtx/classification/methods/internal/Machines.h"
#include "qtx/classification/methods/internal/Scores.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Model = CClassificationModelMethodSVMKernelized;

// Functions that return a reference need an empty list that outlives the call.
template <class List>
const List kEmpty;

// Scores vectors by complete planes, at one inner product for each support vector.
class KernelScorer {
 public:
  // Computes the product of every support vector with itself once, since it does not depend on the
  // vector to be scored. The planes are held by reference, so they must outlive the scorer and
  // keep their lists unchanged.
  explicit KernelScorer(const CClassificationModelMethodSVM& planes)
      : m_planes(planes), m_scores(planes.GetBiasTerms().size()) {
    for (const Model::Rows& vectors : planes.GetSupportVectors()) {
      std::vector<double>& products = m_selfProducts.emplace_back();
      for (const std::vector<double>& s : vectors) products.push_back(FeatureProduct(s, s));
    }
  }

  // Valid until the next call.
  const std::vector<double>& ScoresOf(const std::vector<double>& x) {
    const CClassificationKernelParameter& kernel = m_planes.GetKernelParameters();
    const double xx = FeatureProduct(x, x);
    for (std::size_t p = 0; p < m_scores.size(); ++p) {
      const Model::Rows& vectors = m_planes.GetSupportVectors()[p];
      const std::vector<double>& alphas = m_planes.GetSupportVectorAlphas()[p];
      double sum = 0.0;
      for (std::size_t k = 0; k < vectors.size(); ++k) {
        // With s·x, s·s and x·x at hand the kernel needs no further pass over the features; a
        // squared distance, for instance, is s·s - 2 s·x + x·x.
        sum += alphas[k] *
               kernel.KernelOfProducts(FeatureProduct(vectors[k], x), m_selfProducts[p][k], xx);
      }
      m_scores[p] = sum - m_planes.GetBiasTerms()[p];
    }
    return m_scores;
  }

 private:
  const CClassificationModelMethodSVM& m_planes;
  Model::Rows m_selfProducts;
  std::vector<double> m_scores;
};

}  // namespace

const std::vector<unsigned int>& Model::Get_BestColumns() const {
  return kEmpty<std::vector<unsigned int>>;
}

const std::vector<double>& Model::Get_BestColumnsWeights() const {
  return kEmpty<std::vector<double>>;
}

const Model::Rows& Model::Get_Directions() const {
  return m_directions.empty() ? kEmpty<Rows> : m_directions.front();
}

CQTXError::ERRORCODES Model::Classify(const Rows& vectors,
                                      std::vector<CClustering::Result>& results,
                                      Counts& classCounts, unsigned int& unclassified,
                                      IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  unclassified = 0;
  ERRORCODES error = CheckPlanes(m_planes, m_planes.KERNEL_FORM, vectors);
  if (error != CQTXError::QTX_OK) return operation.Finish(error);

  KernelScorer scorer(m_planes);
  const auto decide = [&](const std::vector<double>& vector, CClustering::Result& result) {
    const std::vector<double>& scores = scorer.ScoresOf(vector);
    if (AllFinite(scores)) {
      // A lone score of exactly 0.0 is not positive and gives class 1. With the scores -0.5, 0.2
      // and 0.2 the class is 1, the first of the two highest.
      result->Set_Class(scores.size() > 1 ? Winner(scores).index : scores[0] > 0.0 ? 0 : 1);
    }
    return CQTXError::QTX_OK;
  };
  error = DecideEach(vectors, nullptr, results, classCounts, unclassified, decide,
                     [&](double) { return operation.Continues(); });
  // The function above has no failure of its own, so an error comes from DecideEach, as after an
  // abort, and is returned without Finish.
  return error == CQTXError::QTX_OK ? operation.Finish() : error;
}

CQTXError::ERRORCODES Model::Classify(const CClassificationDataContainer& data, Counts& correct,
                                      Counts& wrong, Counts& unclassified, IProgressEvent* progress,
                                      IRequest* request) const {
  return ClassifyEachClass(*this, data.GetData(), correct, wrong, unclassified,
                           {progress, request});
}

void Model::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_SVMKernelized, [&] {
    for (const Rows& directions : m_directions) {
      xml.Element(s_XML_DIRECTIONS, [&] { xml.Lists(s_XML_DIRECTION, s_XML_COORD, directions); });
    }
  });
  m_planes.GetAsXML(document);
}

void Model::SetFromXML(CMarkupSTL& document, ERRORCODES& error) {
  m_directions.clear();
  error = CQTXError::QTX_OK;
  XmlReader(document, error)
      .RequiredElement(CClassificationModelMethodSVM::s_XML_Classification_SVM,
                       [&] { error = m_planes.SetFromXML(document); });
}

}  // namespace ZELM::QTX
