#pragma once

#include <boost/shared_ptr.hpp>
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

#include "qtx/classification/ClassificationResult.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// One cluster of a CClusteringCentroid: a point among the feature vectors, and the training spectra
// of each class that belong to it. It stands for the class of most of them.
class CCluster {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Indices = std::vector<unsigned int>;
  using Description = std::map<unsigned int, std::string>;

  static constexpr const char* s_XML_Cluster = "CLUSTER";
  static constexpr const char* s_XML_Fitness = "FITNESS";
  static constexpr const char* s_XML_Class = "CLASS";
  static constexpr const char* s_XML_Centroid = "CENTROID";
  static constexpr const char* s_XML_CentroidCoordinate = "COORD";
  static constexpr const char* s_XML_Sub_Class = "SUB_CLASSES";
  static constexpr const char* s_XML_Indices_Class = "INDICES_CLASS";
  static constexpr const char* s_XML_Item = "ITEM";
  // Of documents that knew two classes only.
  static constexpr const char* s_XML_Class_1 = "CLASS_1";
  static constexpr const char* s_XML_Class_2 = "CLASS_2";
  static constexpr const char* s_XML_Sub_Class_1 = "SUB_CLASSES_1";
  static constexpr const char* s_XML_Sub_Class_2 = "SUB_CLASSES_2";
  static constexpr const char* s_XML_Indices_Class_1 = "INDICES_CLASS_1";
  static constexpr const char* s_XML_Indices_Class_2 = "INDICES_CLASS_2";

  CCluster() = default;
  // A cluster around its first member.
  CCluster(const std::vector<double>& vector, unsigned int classIndex, unsigned int subClass,
           unsigned int spectrumIndex, unsigned int numberOfClasses);
  // From stored values. Class sizes and lists count only when they cover two classes or more, and
  // lists only when there is one for each class; null is an empty one. The error is not written.
  CCluster(const std::vector<double>& centroid, double fitness, const Indices& classSizes,
           const std::vector<Indices*>& subClasses, const std::vector<Indices*>& spectrumIndices,
           ERRORCODES& error, unsigned int numberOfClasses);
  // Reads the current element; the error is written only for a gap. Such a cluster decides, but
  // takes no members.
  CCluster(CMarkupSTL& document, ERRORCODES& error);
  // Adds its element to the current one.
  void GetAsXML(CMarkupSTL& document) const;

  const std::vector<double>& Get_Centroid() const { return m_centroid; }
  unsigned int Get_Dimension() const { return m_centroid.size(); }
  // The largest double for a vector of another length.
  double Get_SquaredDistanceToCentroid(const std::vector<double>& vector) const;

  // A class that is not there has no members.
  unsigned int Get_NumberOfClasses() const { return m_vClassSizes.size(); }
  unsigned int Get_NumberOfMembers() const;
  const Indices& Get_MembersClassWise() const { return m_vClassSizes; }
  unsigned int Get_MembersPerClass(unsigned int c) const;
  const Indices& Get_SubClassesPerClass(unsigned int c) const;
  const Indices& Get_IndexOfSpectraPerClass(unsigned int c) const;

  // Takes a member and moves the centroid to the new mean; ignores a vector of another length.
  void AddVector(const std::vector<double>& vector, unsigned int classIndex, unsigned int subClass,
                 unsigned int spectrumIndex);
  // Takes a member and keeps its vector, but leaves the centroid. CCLASSIFICATION_INTERNAL for a
  // class that the cluster does not know.
  ERRORCODES AddMember(const std::vector<double>& vector, unsigned int classIndex,
                       unsigned int subClass, unsigned int spectrumIndex);
  // The centroid stays.
  void ClearMembers();
  // The mean of the kept vectors; CCLASSIFICATION_INTERNAL unless there is one for every member.
  ERRORCODES RecalculateCentroid();

  // The fitness is the share of the smallest class, so 0 for a pure cluster of two classes. When
  // several classes are smallest it is 1 over the number of classes.
  void CalculateFitness();
  double Get_Fitness() const { return m_fitness; }
  double Get_AbsoluteFitness() const { return Get_NumberOfMembers() * m_fitness; }
  double Get_EnhAbsoluteFitness() const {
    return Get_NumberOfMembers() == 1 ? 1.0 : Get_AbsoluteFitness();
  }

  // Gives the result the largest class. With a tie, or fewer than two classes, it is unclassified.
  void Get_ClassOfCluster(boost::shared_ptr<CClassificationResult>& result) const;

  // The sub-classes of the members of each class, and their names where there are any.
  void PrintContent(std::ostream& stream, const Description& names) const;
  void CoutContent(const Description& names) const;
  void CoutContent(const std::vector<std::string>& names) const;
  // The library's log keeps nothing.
  void LogContent(int /*level*/, const Description&) const {}

 private:
  ERRORCODES AddMember(unsigned int classIndex, unsigned int subClass, unsigned int spectrumIndex);

  std::vector<double> m_centroid;
  double m_fitness = 0.0;
  Indices m_vClassSizes;
  unsigned int m_numberOfClasses = 0;  // that it takes members of
  std::vector<Indices> m_subClasses;
  std::vector<Indices> m_spectrumIndices;
  std::vector<std::vector<double>> m_memberVectors;
};

namespace internal {

// The names of sub-classes under their positions in the list.
CCluster::Description NumberedNames(const std::vector<std::string>& names);

}  // namespace internal

}  // namespace ZELM::QTX
