/*
 * Keeps, stores and applies the outlier statistic that trained models share, and puts their
 * feature columns in order. SetOutlierStatistic() or SetFromXML() fills a centroid and three
 * distances, which GetAsXML() and GetOutlierStatistic() hand out again. An empty centroid means
 * that there is no statistic, so the centroid has to go when a stored element lacks the distances.
 * SortColsAndWeights() stands apart from this and works on just the lists it is given.
 */
#include "qtx/classification/methods/ClassificationModelMethod.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

void CClassificationModelMethod::GetAsXML(CMarkupSTL& document) const {
  const internal::XmlWriter xml(document);
  xml.Element(s_XML_GENERIC_MODEL_METHOD, [&] {
    // The element is written even without a statistic, and then stays empty.
    if (!GetHasOutlierStatistic()) return;
    xml.List(s_XML_CENTROID, s_XML_Data, m_centroid);
    // SetFromXML() takes the distances by position: mean, minimal, maximal. The parameters of
    // SetOutlierStatistic() put the maximal one before the minimal one.
    xml.List(s_XML_STATISTICS, s_XML_Data,
             std::array{m_meanDistance, m_minimalDistance, m_maximalDistance});
  });
}

CQTXError::ERRORCODES CClassificationModelMethod::SetFromXML(CMarkupSTL& document) {
  ERRORCODES error = CQTXError::QTX_OK;
  const internal::XmlReader xml(document, error);
  xml.OptionalElement(s_XML_GENERIC_MODEL_METHOD, [&] {
    m_centroid.clear();
    xml.OptionalList(s_XML_CENTROID, s_XML_Data, m_centroid);
    std::vector<double> distances;
    if (!xml.OptionalList(s_XML_STATISTICS, s_XML_Data, distances)) {
      m_centroid.clear();  // without a threshold everything would be an outlier
    } else if (xml.Require(distances.size() == 3)) {
      m_meanDistance = distances[0];
      m_minimalDistance = distances[1];
      m_maximalDistance = distances[2];
    }
  });
  return error;
}

bool CClassificationModelMethod::DetermineOutlier(const std::vector<double>& vector,
                                                  const std::vector<double>& centroid,
                                                  const double& threshold) const {
  if (vector.size() != centroid.size()) return true;
  const double squaredDistance = internal::SquaredFeatureDistance(vector, centroid);
  // A comparison with NaN is false, so without the first test such a vector would not count as an
  // outlier. The threshold itself is already outside: differences of 3 and 4 give 25, the root is
  // 5, and a threshold of 5 makes an outlier.
  return std::isnan(squaredDistance) || std::sqrt(squaredDistance) >= threshold;
}

void CClassificationModelMethod::SetOutlierStatistic(const std::vector<double>& centroid,
                                                     const double& meanDistance,
                                                     const double& maximalDistance,
                                                     const double& minimalDistance) {
  m_centroid = centroid;
  m_meanDistance = meanDistance;
  m_maximalDistance = maximalDistance;
  m_minimalDistance = minimalDistance;
}

void CClassificationModelMethod::GetOutlierStatistic(std::vector<double>& centroid,
                                                     double& meanDistance, double& maximalDistance,
                                                     double& minimalDistance) const {
  centroid = m_centroid;
  meanDistance = m_meanDistance;
  maximalDistance = m_maximalDistance;
  minimalDistance = m_minimalDistance;
}

CQTXError::ERRORCODES CClassificationModelMethod::SortColsAndWeights(
    std::vector<unsigned int>& columns, std::vector<double>& weights, bool ascending) {
  if (weights.empty()) {
    std::ranges::sort(columns);
    return CQTXError::QTX_OK;
  }
  if (weights.size() != columns.size()) return CQTXError::RANKING_ARRAY;

  std::vector<std::pair<unsigned int, double>> pairs;
  for (std::size_t i = 0; i < columns.size(); ++i) pairs.emplace_back(columns[i], weights[i]);
  // The column decides, and the weight orders entries of the same column. A plain < on weights
  // with a NaN would not be a valid order for the sort. Columns 7, 3 with weights 0.5, 0.9 become
  // 3, 7 with 0.9, 0.5.
  std::ranges::sort(pairs, [](const auto& a, const auto& b) {
    if (a.first != b.first) return a.first < b.first;
    return internal::AscendingNaNLast()(a.second, b.second);
  });
  if (!ascending) std::ranges::reverse(pairs);
  for (std::size_t i = 0; i < pairs.size(); ++i) std::tie(columns[i], weights[i]) = pairs[i];
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
