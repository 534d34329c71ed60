/*
 * Checks the tag of a constants text and reads past the values of old versions that are no longer
 * used. The version that ReadVersion returns steers the skipping functions. RequireComplete
 * belongs at the end, as it reports a failure that the stream has kept until then.
 */
#include "qtx/calibration/internal/ConstantsText.h"

#include <string>
#include <vector>

#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX::internal {
namespace {

using Vector = std::vector<double>;

void SkipObsoleteVectors(std::istream& in, int version) {
  if (version < 20) {
    SkipText<Vector, Vector, Vector, Vector>(in);
  } else if (version < 30) {
    SkipText<Vector, double, double>(in);
  }
}

void SkipObsoleteFlag(std::istream& in, int version) {
  if (version < 30) SkipText<bool, int>(in);
}

}  // namespace

int ReadVersion(std::istream& in, std::initializer_list<std::string_view> classNames,
                std::initializer_list<int> versions) {
  const std::string tag = ReadWord(in);
  for (const int version : versions) {
    // Version 20 gives "2.0", so the tag must be "V2.0" followed directly by a class name.
    const std::string number = std::to_string(version / 10) + "." + std::to_string(version % 10);
    for (const std::string_view name : classNames) {
      if (tag == "V" + number + std::string(name)) return version;
    }
  }
  throw CQTXSerializeException(CQTXBaseException::CALIBCONSTANT_INCOMPLETE);
}

void SkipObsoleteValues(std::istream& in, int version) {
  SkipObsoleteVectors(in, version);
  SkipObsoleteFlag(in, version);
}

void ReadModeAmongObsoleteValues(std::istream& in, int version, int& mode) {
  // Before version 2.0 the mode stands behind the four vectors; from 2.0 on it comes ahead of what
  // is skipped.
  if (version < 20) SkipObsoleteVectors(in, version);
  ReadText(in, mode);
  if (version >= 20) SkipObsoleteVectors(in, version);
  SkipObsoleteFlag(in, version);
}

void RequireComplete(std::istream& in) {
  if (in.fail()) throw CQTXSerializeException(CQTXBaseException::CALIBCONSTANT_INCOMPLETE);
}

}  // namespace ZELM::QTX::internal
