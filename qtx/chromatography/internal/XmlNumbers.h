#pragma once

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX::internal {

// Numbers as children of the current element, in the documents of chromatographic peaks and of
// compounds. Doubles have 25 digits; whole numbers have 32 bits and are written with a sign.
void AddXmlNumber(CMarkupSTL& xml, const char* tag, double value);
void AddXmlNumber(CMarkupSTL& xml, const char* tag, unsigned int value);

// Reads the next child with the tag, if there is one behind the current child. Text without a
// number gives 0.
bool ReadXmlNumber(CMarkupSTL& xml, const char* tag, double& value);
bool ReadXmlNumber(CMarkupSTL& xml, const char* tag, unsigned int& value);

}  // namespace ZELM::QTX::internal
