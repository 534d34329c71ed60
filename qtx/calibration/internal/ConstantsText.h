#pragma once

#include <initializer_list>
#include <istream>
#include <string_view>

#include "qtx/foundation/internal/TaggedText.h"

namespace ZELM::QTX::internal {

// The text of calibration constants begins with its version and the name of the class, such as
// "V3.0CLinearCalibrationConstants". A version is given here as a whole number, 30 for this one.
// Texts before version 3.0 hold vectors, and at their end a flag and a number, that have no use any
// more. Texts of version 1.0 may end early: some programs left the end out.

// Reads the tag, with one of the names that the class has had, and returns its version. Any other
// than these throws CALIBCONSTANT_INCOMPLETE.
int ReadVersion(std::istream& in, std::initializer_list<std::string_view> classNames,
                std::initializer_list<int> versions = {10, 20, 30});

// Skips the obsolete values of classes whose texts have them all at the end.
void SkipObsoleteValues(std::istream& in, int version);

// Reads the base calibration mode of classes in whose texts of version 1.0 it stands behind the
// obsolete vectors, and skips the obsolete values.
void ReadModeAmongObsoleteValues(std::istream& in, int version, int& mode);

// Throws CALIBCONSTANT_INCOMPLETE when anything before could not be read.
void RequireComplete(std::istream& in);

}  // namespace ZELM::QTX::internal
