/*
 * Keeps a cluster of feature vectors: a centroid, a fitness, and for each class its size with the
 * sub-classes and spectrum indices of its members. Members arrive in two ways. AddVector moves the
 * centroid at once and does not store the vector, while AddMember with a vector stores it and
 * leaves the centroid to RecalculateCentroid. Both end in the AddMember without a vector, which
 * does the counting. None of them updates the fitness, so CalculateFitness has to follow a change
 * of members. The whole can be written as XML and read back, except for the stored vectors.
 */
#include "qtx/classification/clustering/Cluster.h"

#include <algorithm>
#include <iostream>
#include <numeric>
#include <set>

#include "qtx/classification/clustering/internal/LeaderClusters.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Indices = CCluster::Indices;

// There can be fewer lists than classes. The empty list is static because the getters hand the
// reference on to their callers.
const Indices& ListOrNone(const std::vector<Indices>& lists, std::size_t c) {
  static const Indices kNone;
  return c < lists.size() ? lists[c] : kNone;
}

std::vector<Indices> CopyLists(const std::vector<Indices*>& lists, std::size_t classes) {
  std::vector<Indices> copies;
  // Either there is one list for each class, and at least two, or none is taken over. A null
  // pointer stands for an empty list.
  if (lists.size() < 2 || lists.size() != classes) return copies;
  for (const Indices* list : lists) copies.push_back(list != nullptr ? *list : Indices());
  return copies;
}

std::vector<Indices> ReadLists(const XmlReader& xml, const char* first, const char* second,
                               const char* any) {
  std::vector<Indices> lists;
  // The position of a list is its class, so the order of reading matters: the two named elements
  // come before those that can repeat. GetAsXML writes only the repeated ones.
  const auto read = [&] { lists.push_back(xml.Values<unsigned int>(CCluster::s_XML_Item)); };
  xml.OptionalElement(first, read);
  xml.OptionalElement(second, read);
  xml.ForEach(any, read);
  xml.Require(lists.size() >= 2);
  return lists;
}

}  // namespace

CCluster::Description internal::NumberedNames(const std::vector<std::string>& names) {
  CCluster::Description numbered;
  for (unsigned int i = 0; i < names.size(); ++i) numbered[i] = names[i];
  return numbered;
}

CCluster::CCluster(const std::vector<double>& vector, unsigned int classIndex,
                   unsigned int subClass, unsigned int spectrumIndex, unsigned int numberOfClasses)
    : m_centroid(vector),
      m_vClassSizes(numberOfClasses),
      m_numberOfClasses(numberOfClasses),
      m_subClasses(numberOfClasses),
      m_spectrumIndices(numberOfClasses) {
  // The first vector is itself the centroid, so only the counting is left to do. A class index out
  // of range leaves a centroid without members.
  AddMember(classIndex, subClass, spectrumIndex);
}

// The error code is not set. Fewer than two sizes, or lists that do not match the number of
// classes, are replaced by empty ones.
CCluster::CCluster(const std::vector<double>& centroid, double fitness, const Indices& classSizes,
                   const std::vector<Indices*>& subClasses,
                   const std::vector<Indices*>& spectrumIndices, ERRORCODES&,
                   unsigned int numberOfClasses)
    : m_centroid(centroid),
      m_fitness(fitness),
      m_vClassSizes(classSizes.size() >= 2 ? classSizes : Indices()),
      m_numberOfClasses(numberOfClasses),
      m_subClasses(CopyLists(subClasses, numberOfClasses)),
      m_spectrumIndices(CopyLists(spectrumIndices, numberOfClasses)) {}

CCluster::CCluster(CMarkupSTL& document, ERRORCODES& error) {
  const XmlReader xml(document, error);
  xml.Required(s_XML_Fitness, m_fitness);
  unsigned int size = 0;
  if (xml.Optional(s_XML_Class_1, size)) m_vClassSizes.push_back(size);
  if (xml.Optional(s_XML_Class_2, size)) m_vClassSizes.push_back(size);
  while (xml.Optional(s_XML_Class, size)) m_vClassSizes.push_back(size);
  xml.Require(m_vClassSizes.size() >= 2);
  xml.RequiredList(s_XML_Centroid, s_XML_CentroidCoordinate, m_centroid);
  m_subClasses = ReadLists(xml, s_XML_Sub_Class_1, s_XML_Sub_Class_2, s_XML_Sub_Class);
  m_spectrumIndices =
      ReadLists(xml, s_XML_Indices_Class_1, s_XML_Indices_Class_2, s_XML_Indices_Class);
}

void CCluster::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_Cluster, [&] {
    xml.Value(s_XML_Fitness, m_fitness);
    for (const unsigned int size : m_vClassSizes) xml.Value(s_XML_Class, size);
    xml.List(s_XML_Centroid, s_XML_CentroidCoordinate, m_centroid);
    for (std::size_t c = 0; c < m_vClassSizes.size(); ++c) {
      // Runs over the sizes, not the lists, so that a class without a list gets an empty one and
      // the later ones keep their positions.
      xml.List(s_XML_Sub_Class, s_XML_Item, ListOrNone(m_subClasses, c));
    }
    for (std::size_t c = 0; c < m_vClassSizes.size(); ++c) {
      xml.List(s_XML_Indices_Class, s_XML_Item, ListOrNone(m_spectrumIndices, c));
    }
  });
}

double CCluster::Get_SquaredDistanceToCentroid(const std::vector<double>& vector) const {
  // A vector of another length counts as farthest away, so a search for the nearest centroid does
  // not prefer this cluster.
  if (vector.size() != m_centroid.size()) return std::numeric_limits<double>::max();
  return SquaredFeatureDistance(vector, m_centroid);
}

unsigned int CCluster::Get_NumberOfMembers() const {
  return std::accumulate(m_vClassSizes.begin(), m_vClassSizes.end(), 0u);
}

unsigned int CCluster::Get_MembersPerClass(unsigned int c) const {
  return c < m_vClassSizes.size() ? m_vClassSizes[c] : 0;
}

const Indices& CCluster::Get_SubClassesPerClass(unsigned int c) const {
  return ListOrNone(m_subClasses, c);
}

const Indices& CCluster::Get_IndexOfSpectraPerClass(unsigned int c) const {
  return ListOrNone(m_spectrumIndices, c);
}

void CCluster::AddVector(const std::vector<double>& vector, unsigned int classIndex,
                         unsigned int subClass, unsigned int spectrumIndex) {
  // A vector of another length is dropped without notice.
  if (vector.size() != m_centroid.size()) return;
  // Needs the number of members before this one, so it has to come ahead of AddMember, which
  // raises that number.
  MoveCentroid(m_centroid, Get_NumberOfMembers(), vector);
  AddMember(classIndex, subClass, spectrumIndex);
}

CQTXError::ERRORCODES CCluster::AddMember(const std::vector<double>& vector,
                                          unsigned int classIndex, unsigned int subClass,
                                          unsigned int spectrumIndex) {
  m_memberVectors.push_back(vector);
  return AddMember(classIndex, subClass, spectrumIndex);
}

CQTXError::ERRORCODES CCluster::AddMember(unsigned int classIndex, unsigned int subClass,
                                          unsigned int spectrumIndex) {
  if (classIndex >= m_numberOfClasses) return CQTXError::CCLASSIFICATION_INTERNAL;
  CountClass(m_vClassSizes, classIndex);
  // The lists can be missing, as CopyLists gives none when the counts differ. Resizing makes room
  // for the index used next.
  m_subClasses.resize(m_numberOfClasses);
  m_subClasses[classIndex].push_back(subClass);
  m_spectrumIndices.resize(m_numberOfClasses);
  // Both lists grow together, so equal positions in them belong to the same member.
  m_spectrumIndices[classIndex].push_back(spectrumIndex);
  return CQTXError::QTX_OK;
}

// The centroid and the number of classes stay, so that distances can still be measured while the
// members are assigned anew.
void CCluster::ClearMembers() {
  m_fitness = 0.0;
  std::ranges::fill(m_vClassSizes, 0);
  for (Indices& list : m_subClasses) list.clear();
  for (Indices& list : m_spectrumIndices) list.clear();
  m_memberVectors.clear();
}

CQTXError::ERRORCODES CCluster::RecalculateCentroid() {
  // Each counted member must have its vector. The constructors and AddVector count members without
  // storing one, so ClearMembers has to come first and every member be added again with its
  // vector. The check also rules out a division by 0 below.
  if (m_memberVectors.empty() || m_memberVectors.size() != Get_NumberOfMembers()) {
    return CQTXError::CCLASSIFICATION_INTERNAL;
  }
  std::ranges::fill(m_centroid, 0.0);
  for (const std::vector<double>& member : m_memberVectors) AddMultiple(m_centroid, 1.0, member);
  // Members (1, 2) and (3, 6) add up to (4, 8) and give the centroid (2, 4).
  for (double& coordinate : m_centroid) coordinate /= m_memberVectors.size();
  return CQTXError::QTX_OK;
}

void CCluster::CalculateFitness() {
  m_fitness = 0.0;
  if (m_vClassSizes.size() < 2) return;
  const unsigned int smallest = std::ranges::min(m_vClassSizes);
  // The share of the smallest class: sizes 2 and 6 give 2 / 8 = 0.25. When several classes are
  // equally small it is one over the number of classes, so 0, 0 and 5 give 1/3. A cluster without
  // members takes that branch too, which keeps the sum from being a zero divisor. Starting the sum
  // at 0.0 makes the division one of doubles.
  m_fitness = std::ranges::count(m_vClassSizes, smallest) > 1
                  ? 1.0 / m_vClassSizes.size()
                  : smallest / std::accumulate(m_vClassSizes.begin(), m_vClassSizes.end(), 0.0);
}

void CCluster::Get_ClassOfCluster(boost::shared_ptr<CClassificationResult>& result) const {
  if (!result) return;
  // Without a majority class the result is marked as not classified instead of being given a
  // class.
  if (const std::optional<unsigned int> majority = MajorityClass(m_vClassSizes)) {
    result->Set_Class(*majority);
  } else {
    result->Set_IsClassified(false);
  }
}

void CCluster::PrintContent(std::ostream& stream, const Description& names) const {
  const PlainNumbers plain(stream);
  for (std::size_t c = 0; c < m_vClassSizes.size(); ++c) {
    // Sorts a copy, because the order of the member's own list ties it to the spectrum indices.
    Indices subClasses = ListOrNone(m_subClasses, c);
    std::ranges::sort(subClasses);
    stream << "* Class" << c << " (" << m_vClassSizes[c] << "): ";
    for (const unsigned int subClass : subClasses) stream << subClass << " ";
    stream << std::endl;
    if (names.empty()) continue;
    stream << "         ";
    // The set names each sub-class once, while the line above shows one number per member: 1 1 3
    // is followed by two names.
    for (const unsigned int subClass : std::set(subClasses.begin(), subClasses.end())) {
      // Sub-class 0 is shown without a name, so the first entry from NumberedNames, which counts
      // from 0, is not printed.
      if (subClass > 0 && names.contains(subClass)) stream << names.at(subClass) << ", ";
    }
    stream << std::endl;
  }
}

void CCluster::CoutContent(const Description& names) const { PrintContent(std::cout, names); }

void CCluster::CoutContent(const std::vector<std::string>& names) const {
  CoutContent(NumberedNames(names));
}

}  // namespace ZELM::QTX
