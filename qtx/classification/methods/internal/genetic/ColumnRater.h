#pragma once

#include <boost/container_hash/hash.hpp>
#include <unordered_map>

#include "qtx/classification/clustering/internal/SharedClustering.h"

namespace ZELM::QTX::internal {

template <class Value>
using MapOfColumns =
    std::unordered_map<CClustering::Columns, Value, boost::hash<CClustering::Columns>>;

// Clusters one set of data with one parameter, in one list of columns after the other. Equal lists
// get the same clustering, which is computed once.
class ColumnRater {
 public:
  ColumnRater(CClustering::SharedData data, const CClusteringParameter& parameter)
      : m_data(std::move(data)), m_parameter(parameter) {}

  // That of the first vector.
  std::size_t NumberOfColumns() const {
    return m_data && m_data->size() > 0 && !m_data->at(0).empty() ? m_data->at(0)[0].size() : 0;
  }

  SharedClustering Rate(const CClustering::Columns& columns) {
    SharedClustering& known = m_known[columns];
    if (!known && m_parameter) known = SharedClustering::Train(m_data, columns, *m_parameter);
    return known;
  }

  // Lets go of the clusterings that no model holds any more.
  void ForgetUnused() {
    std::erase_if(m_known, [](const auto& entry) { return entry.second.IsSoleOwner(); });
  }

 private:
  CClustering::SharedData m_data;
  ClonePtr<CClusteringParameter> m_parameter;
  MapOfColumns<SharedClustering> m_known;
};

}  // namespace ZELM::QTX::internal
