/*
 * Writes and reads the stored form of the single ion properties: class and version, the three
 * lines as value at mass 0 and slope, then the two single values. The stream operators only
 * forward to the methods. Writing and reading must keep the same order, as nothing in between
 * marks which value follows.
 */
#include "qtx/noise/SingleIonProperties.h"

namespace ZELM::QTX {
namespace {

using HVK::GENERIC::CMagicNumber;
using HVK::GENERIC::CVersionNumber;
using HVK::GENERIC::IBinaryBase;
using HVK::GENERIC::OBinaryBase;

// Part of the stored form: with another text, objects stored before could no longer be read.
const CMagicNumber kMagic("CSingleIonProperties");
const CVersionNumber kVersion(1, 0);
constexpr int kWrongVersion = 42;

}  // namespace

OBinaryBase& CSingleIonProperties::Serialize(OBinaryBase& stream) const {
  stream << kMagic << kVersion;
  for (const Line& line : {m_meanArea, m_residualArea, m_quantilArea}) {
    stream << line.intersect << line.slope;
  }
  return stream << m_area2int << m_maxArea;
}

IBinaryBase& CSingleIonProperties::Deserialize(IBinaryBase& stream) {
  CVersionNumber version;
  stream >> kMagic >> version;
  // Tested before the first member is read, so a refused version leaves the object as it was.
  if (!(version == kVersion)) throw kWrongVersion;
  // Pointers, because a list of the lines themselves would hold copies and the values read would
  // be lost.
  for (Line* line : {&m_meanArea, &m_residualArea, &m_quantilArea}) {
    stream >> line->intersect >> line->slope;
  }
  return stream >> m_area2int >> m_maxArea;
}

OBinaryBase& operator<<(OBinaryBase& stream, const CSingleIonProperties& properties) {
  return properties.Serialize(stream);
}

IBinaryBase& operator>>(IBinaryBase& stream, CSingleIonProperties& properties) {
  return properties.Deserialize(stream);
}

}  // namespace ZELM::QTX
