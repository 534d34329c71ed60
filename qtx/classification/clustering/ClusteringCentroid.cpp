/*
 * Trains clusters of limited radius around centroids and classifies a vector by the class of its
 * nearest cluster. Training turns the data into SelectedFeatures, founds centroids in
 * DoClustering, assigns the members in Reassign and rates the outcome in CalcCombinedFitness. Both
 * classification methods go through Decide, which needs only the clusters and the squared radius.
 * Those two and the fitness are also what the XML form keeps. The number of classes and the
 * parameter are needed for training and reclustering.
 */
#include "qtx/classification/clustering/ClusteringCentroid.h"

#include <boost/make_shared.hpp>
#include <cmath>
#include <iostream>

#include "qtx/classification/clustering/internal/ClosenessTerm.h"
#include "qtx/classification/clustering/internal/LeaderClusters.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// No rows at all stand for all. For permutations this holds class by class.
std::optional<SelectedFeatures> TrainingVectors(const CClustering::SharedData& data,
                                                CClustering::IndexLists rows,
                                                const CClustering::Columns& columns,
                                                bool completesEachClass) {
  if (!data) return std::nullopt;
  // An empty outer list passes all_of too, which is how Initialize asks for everything. For rows
  // {{1}, {}} the second class contributes all its rows if completesEachClass is set, and
  // otherwise none.
  if (completesEachClass || std::ranges::all_of(rows, &std::vector<unsigned int>::empty)) {
    // Surplus lists are kept and not cut off, so they still reach the check in
    // SelectedFeatures::Of.
    rows.resize(std::max<std::size_t>(rows.size(), data->size()));
    for (unsigned int c = 0; c < data->size(); ++c) {
      if (rows[c].empty()) rows[c] = IndicesBelow(data->at(c).size());
    }
  }
  return SelectedFeatures::Of(data->GetData(), rows, columns);
}

// By how many members the classes of a cluster differ, summed over their pairs.
double Imbalance(const CCluster& cluster) {
  const std::vector<unsigned int>& sizes = cluster.Get_MembersClassWise();
  double sum = 0.0;
  for (std::size_t a = 0; a < sizes.size(); ++a) {
    // Sizes {3, 1, 0} give 2 + 3 + 1 = 6. The conversion to double comes before the subtraction,
    // because unsigned values would wrap when the second is larger.
    for (std::size_t b = 0; b < a; ++b) sum += std::abs(static_cast<double>(sizes[a]) - sizes[b]);
  }
  return sum;
}

// The fitness of a cluster cannot tell: it is 0 too for a mixture of two classes out of three.
bool IsPure(const CCluster& cluster) {
  // Pure means that one class holds all members: {4, 0, 0} passes and {2, 2, 0} does not. An empty
  // cluster passes too, but adds no members to the merit.
  return std::ranges::count(cluster.Get_MembersClassWise(), cluster.Get_NumberOfMembers()) > 0;
}

double ClosenessOfCentroids(const std::vector<CCluster>& clusters) {
  ClosenessTerm closeness;
  for (std::size_t i = 0; i < clusters.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      closeness.Add(clusters[i].Get_SquaredDistanceToCentroid(clusters[j].Get_Centroid()));
    }
  }
  return closeness.Value();
}

}  // namespace

CClusteringCentroid::CClusteringCentroid(const SharedData& data, const IndexLists& rows,
                                         const Columns& columns,
                                         const CClusteringParameter& parameter, CRandom* random)
    : CClustering(parameter) {
  DoMultipleClustering(data, rows, columns, random);
}

void CClusteringCentroid::Initialize(const SharedData& data, const Columns& columns,
                                     CRandom* random) {
  DoMultipleClustering(data, {}, columns, random);
}

void CClusteringCentroid::DoMultipleClustering(const SharedData& data, const IndexLists& rows,
                                               const Columns& columns, CRandom* random) {
  // Without a centroid parameter the method returns before it changes anything, so the result of
  // an earlier training stays.
  const CClusteringParameterCentroid* parameter = AsCentroidParameter(Get_ClusteringParameter());
  if (parameter == nullptr) return;
  // Permutations need a generator. Without one there is a single run over the vectors in their
  // given order.
  const unsigned int permutations = random != nullptr ? parameter->Get_NumberOfPermutations() : 0;
  const std::optional vectors = TrainingVectors(data, rows, columns, permutations > 0);
  if (!vectors) return Discard();
  m_numberOfClasses = vectors->Classes();
  m_squaredRadius = SquaredClusterRadius(parameter->Get_MaximalClusterSize(), columns.size());
  if (permutations == 0) return DoClustering(*vectors, IndicesBelow(vectors->size()));

  double sum = 0.0, bestFitness = kWorstFitness;
  std::vector<CCluster> best;
  for (unsigned int run = 0; run < permutations; ++run) {
    IndexLists shuffled;
    // Shuffles within each class, and Positions then turns the lists into one order over all
    // vectors. The order is all that differs between runs.
    for (const unsigned int count : vectors->Counts()) {
      GeneratePermutation(shuffled.emplace_back(IndicesBelow(count)), *random);
    }
    DoClustering(*vectors, vectors->Positions(shuffled));
    sum += m_dFitness;
    // The strict comparison keeps the earlier run on a tie, and never keeps one with
    // kWorstFitness. After the swap m_clusters holds the previous best, which the next
    // DoClustering clears.
    if (m_dFitness < bestFitness) {
      bestFitness = m_dFitness;
      best.swap(m_clusters);
    }
  }
  m_clusters = std::move(best);
  // The clusters are those of the best run, but the fitness is the mean over all runs. Costs of
  // 0.2, 0.4 and 0.6 keep the clusters of the first run and report 0.4. If no run gave clusters,
  // the sum may have overflowed, so it is not used.
  m_dFitness = m_clusters.empty() ? kWorstFitness : sum / permutations;
}

void CClusteringCentroid::DoClustering(const SelectedFeatures& vectors, const Order& order) {
  LeaderClusters leaders;
  leaders.Found(vectors, order, m_squaredRadius);
  m_clusters.clear();
  for (std::size_t k = 0; k < leaders.size(); ++k) {
    const std::span<const double> centroid = leaders.Centroid(k);
    // One past the last class index, such as 3 for classes 0 to 2, because a founding centroid
    // belongs to no class. Reassign clears the members before it adds real ones.
    const unsigned int noClass = m_numberOfClasses;
    m_clusters.emplace_back(std::vector(centroid.begin(), centroid.end()), noClass, 0, 0,
                            m_numberOfClasses);
  }
  // Members are assigned only once all centroids are known, so that each vector is compared with
  // every cluster and not just with those founded before it.
  Reassign(vectors, order);
}

// The class of a member also serves as its sub-class.
void CClusteringCentroid::Reassign(const SelectedFeatures& vectors, const Order& order) {
  for (CCluster& cluster : m_clusters) cluster.ClearMembers();
  std::vector<double> vector;
  for (const unsigned int p : order) {
    vector.assign(vectors[p].begin(), vectors[p].end());
    NearestCluster nearest;
    for (std::size_t k = 0; k < m_clusters.size(); ++k) {
      nearest.Offer(k, m_clusters[k].Get_SquaredDistanceToCentroid(vector));
    }
    // A vector that its nearest cluster does not take joins none. It is then missing from the
    // member counts, and so from the fitness.
    if (nearest.TakesMember(m_squaredRadius)) {
      const unsigned int c = vectors.ClassOf(p);
      m_clusters[nearest.index].AddMember(vector, c, c, vectors.RowOf(p));
    }
  }
  for (CCluster& cluster : m_clusters) cluster.CalculateFitness();
  m_dFitness = CalcCombinedFitness();
}

// Without clusters Decide leaves every vector unclassified. The radius and the number of classes
// keep their values.
void CClusteringCentroid::Discard() {
  m_clusters.clear();
  m_dFitness = kWorstFitness;
}

// A cost: the number of clusters for each member that is told apart, less what it is in the ideal
// case, one pure cluster for each class. So the ideal costs nothing; of three classes and more,
// FEW_CLEAN_CLUSTERS counts a member once for each class that it is told from, and goes below 0.
// The closeness of the centroids is added in full to the best clusterings, and not at all to the
// worst.
double CClusteringCentroid::CalcCombinedFitness() const {
  if (m_clusters.empty()) return kWorstFitness;
  // Dereferenced without a check, so every path to here must first have made sure that there is a
  // centroid parameter, as DoMultipleClustering and Reclustering do.
  const CClusteringParameterCentroid& parameter = *AsCentroidParameter(Get_ClusteringParameter());
  double members = 0.0, merit = 0.0;
  for (const CCluster& cluster : m_clusters) {
    members += cluster.Get_NumberOfMembers();
    if (parameter.Get_FitnessType() == CClusteringParameterCentroid::FEW_CLEAN_CLUSTERS) {
      merit += Imbalance(cluster);
    } else if (IsPure(cluster)) {
      merit += cluster.Get_NumberOfMembers();
    }
  }
  // Else two classes in one cluster would seem to save one.
  const double count = std::max<double>(m_clusters.size(), m_numberOfClasses);
  // For two classes, pure clusters of 5, 3 and 2 members cost 3/10 - 2/10 = 0.1, and pure ones of
  // 4 and 6 cost 0. Without merit the cost is the count itself, which also avoids dividing by zero
  // members.
  const double base = merit > 0.0 ? count / merit - m_numberOfClasses / members : count;
  if (!parameter.WithDistanceOptimization()) return base;
  // The factor is 1 for a base of 0 and falls to 0 when the base equals the count, the case
  // without merit. A negative base lifts it slightly above 1.
  return base + (1.0 - base / count) * ClosenessOfCentroids(m_clusters);
}

void CClusteringCentroid::Reclustering(const SharedData& data, const Columns& columns) {
  Reclustering(data, {}, columns);
}

void CClusteringCentroid::Reclustering(const SharedData& data, const IndexLists& rows,
                                       const Columns& columns) {
  // The constructor that reads a document sets neither the parameter nor the number of classes, so
  // a clustering made that way is left as it is.
  if (AsCentroidParameter(Get_ClusteringParameter()) == nullptr || m_numberOfClasses == 0) return;
  const std::optional vectors = TrainingVectors(data, rows, columns, false);
  if (!vectors) return Discard();
  // The fitness becomes the cost of this one assignment and replaces any mean over permutations.
  Reassign(*vectors, IndicesBelow(vectors->size()));
}

CClustering::Result CClusteringCentroid::Decide(const std::vector<double>& features) const {
  std::vector<double> distances;
  NearestCluster nearest;
  for (std::size_t k = 0; k < m_clusters.size(); ++k) {
    distances.push_back(m_clusters[k].Get_SquaredDistanceToCentroid(features));
    nearest.Offer(k, distances.back());
  }
  const auto withDistances = boost::make_shared<CClassificationResultCentroid>();
  withDistances->Set_DistancesToCentroids(distances);
  // Get_ClassOfCluster needs a reference to a pointer of the base type. This second pointer shares
  // the object, so the class and the distances end up in the same result.
  Result result = withDistances;
  // The result stays unclassified if the nearest cluster is not near enough, or if its largest
  // classes tie.
  if (nearest.GivesClass(m_squaredRadius)) {
    m_clusters[nearest.index].Get_ClassOfCluster(result);
  }
  return result;
}

CQTXError::ERRORCODES CClusteringCentroid::ClassifySingleVector(const std::vector<double>& vector,
                                                                const Columns& columns,
                                                                Result& result) const {
  // Unusable features become an empty vector. Its length does not match the centroids, so each
  // distance is the largest double. The call still returns QTX_OK.
  result = Decide(FeaturesAt(vector, columns).value_or(std::vector<double>()));
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClusteringCentroid::Classify(const CClassificationDataContainer& data,
                                                    const IndexLists& rows, const Columns& columns,
                                                    IndexLists& wrongRows,
                                                    IndexLists& unclassifiedRows, Counts& correct,
                                                    Counts& wrong, Counts& unclassified,
                                                    ResultLists& results) {
  // Empty lists are not widened to all rows here, unlike in training; the overload without rows
  // builds the full lists itself. The caller's arguments are first written after this check, so a
  // failure leaves them untouched.
  const std::optional vectors = SelectedFeatures::Of(data.GetData(), rows, columns);
  if (!vectors) return CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
  Verdicts verdicts(data.size());
  for (std::size_t p = 0; p < vectors->size(); ++p) {
    verdicts.Add(vectors->ClassOf(p), vectors->RowOf(p), Decide(vectors->VectorAt(p)));
  }
  AddPerClass(correct, verdicts.correct);
  AddPerClass(wrong, verdicts.wrong);
  AddPerClass(unclassified, verdicts.unclassified);
  // The lists and results replace what the caller passed in and are not appended to it.
  wrongRows = std::move(verdicts.wrongRows);
  unclassifiedRows = std::move(verdicts.unclassifiedRows);
  results = std::move(verdicts.results);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClusteringCentroid::Classify(const CClassificationDataContainer& data,
                                                    const Columns& columns, IndexLists& wrongRows,
                                                    IndexLists& unclassifiedRows, Counts& correct,
                                                    Counts& wrong, Counts& unclassified,
                                                    ResultLists& results) {
  return Classify(data, SelectedFeatures::AllRows(data.GetData()), columns, wrongRows,
                  unclassifiedRows, correct, wrong, unclassified, results);
}

unsigned int CClusteringCentroid::Get_DimensionOfClusters() const {
  // Clusters of one training share the same columns, so the first speaks for all.
  return m_clusters.empty() ? 0 : m_clusters.front().Get_Dimension();
}

double CClusteringCentroid::Get_MaximalDistance() const {
  const unsigned int dimension = Get_DimensionOfClusters();
  // Spreads the radius over the features: a squared radius of 12 in 3 dimensions gives 2.
  return dimension > 0 ? std::sqrt(m_squaredRadius / dimension) : 0.0;
}

CClusteringCentroid::CClusteringCentroid(CMarkupSTL& document, ERRORCODES& error) {
  const XmlReader xml(document, error);
  xml.Required(s_XML_Fitness, m_dFitness);
  // The stored value is the squared radius, just as GetAsXML writes it, so no root or square is
  // taken on either side.
  xml.Required(s_XML_MaxDist, m_squaredRadius);
  xml.RequiredElement(s_XML_Cluster, [&] {
    xml.ForEach(CCluster::s_XML_Cluster, [&] { m_clusters.emplace_back(document, error); });
  });
}

void CClusteringCentroid::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  // Steps into the current element and back out at the end, so the caller's position is restored.
  // If there is nothing to step into, nothing is written.
  if (!document.IntoElem()) return;
  xml.Element(s_XML_Clustering_Centroid, [&] {
    xml.Value(s_XML_Fitness, m_dFitness);
    xml.Value(s_XML_MaxDist, m_squaredRadius);
    xml.Element(s_XML_Cluster, [&] {
      for (const CCluster& cluster : m_clusters) cluster.GetAsXML(document);
    });
  });
  document.OutOfElem();
}

void CClusteringCentroid::PrintSolution(std::ostream& stream) const {
  const PlainNumbers plain(stream);
  // The score comes first and the raw cost follows in brackets, so a cost of 1 prints as 0.5 (1).
  stream << "Fitness= " << Get_AtanFitness() << " (" << m_dFitness
         << ")  Cluster= " << m_clusters.size() << std::endl;
}

// The text lacks the blank that PrintSolution puts after each equals sign, so the two outputs are
// not interchangeable.
void CClusteringCentroid::CoutSolution() const {
  const PlainNumbers plain(std::cout);
  std::cout << "Fitness=" << Get_AtanFitness() << " (" << m_dFitness
            << ")  Cluster=" << m_clusters.size() << std::endl;
}

void CClusteringCentroid::PrintCluster(std::ostream& stream, const Description& names) const {
  const PlainNumbers plain(stream);
  for (std::size_t k = 0; k < m_clusters.size(); ++k) {
    stream << "Cluster Number = " << k << std::endl;
    m_clusters[k].PrintContent(stream, names);
  }
}

void CClusteringCentroid::CoutCluster(const Description& names) const {
  PrintCluster(std::cout, names);
}

void CClusteringCentroid::CoutCluster(const std::vector<std::string>& names) const {
  // Reassign stores the class as the sub-class, so for clusters trained here names[2] labels class
  // 2.
  CoutCluster(NumberedNames(names));
}

}  // namespace ZELM::QTX
