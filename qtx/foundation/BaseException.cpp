/*
 * Builds ready-made exceptions: each function pairs a fixed name with an identifier, composes the
 * description from its arguments and returns the object by value. The throw stays with the caller,
 * whose `__FILE__` and `__LINE__` come in as the first two arguments and pass through unchanged.
 * Numbers reach the texts through two local helpers, one for floating-point values and one for an
 * index with its size. The tests compare many of the names and texts literally, so a new wording
 * here has to be made there too.
 */
#include "qtx/foundation/BaseException.h"

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX::Exception {
namespace {

// As a standard stream writes a number.
std::string Text(double value) { return internal::FormatDouble(value, 6); }

// The fault has to bring its own separator, because the index follows it directly: "The index was
// to large : " with 7 and 5 ends in ": 7 (size = 5)".
std::string IndexText(const char* fault, unsigned int index, unsigned int size) {
  return fault + std::to_string(index) + " (size = " + std::to_string(size) + ")";
}

}  // namespace

// No identifier is passed on, so GetID() returns UNSPECIFIED and a handler has to recognize this
// fault by its type or name. The size goes both into the text and into m_size, which saves a
// handler from parsing the text.
COutOfMemory::COutOfMemory(const std::string& sourceFile, unsigned int line, unsigned int size)
    : CBaseException(
          sourceFile, line,
          "unable to allocate enough memory (size = " + std::to_string(size) + " bytes) ",
          "Out Of Memory"),
      m_size(size) {}

// Shares CONDITION_FAILED and the class with MakePostcondition; the name alone tells the two
// apart.
CBaseException MakePrecondition(const std::string& sourceFile, unsigned int line,
                                const std::string& text) {
  return CBaseException(sourceFile, line, text, "Precondition Failed", CONDITION_FAILED);
}

CBaseException MakePostcondition(const std::string& sourceFile, unsigned int line,
                                 const std::string& text) {
  return CBaseException(sourceFile, line, text, "Postcondition Failed", CONDITION_FAILED);
}

CIndexError MakeIndexUnderflow(const std::string& sourceFile, unsigned int line, unsigned int index,
                               unsigned int size) {
  return CIndexError(sourceFile, line, IndexText("The index was to small : ", index, size),
                     "Index Underflow", INDEX_UNDERFLOW, index, size);
}

// The index is not compared with the size here. The caller has already decided that the access is
// out of bounds, and both numbers are reported as given.
CIndexError MakeIndexOverflow(const std::string& sourceFile, unsigned int line, unsigned int index,
                              unsigned int size) {
  return CIndexError(sourceFile, line, IndexText("The index was to large : ", index, size),
                     "Index Overlow", INDEX_OVERFLOW, index, size);
}

// The bounds survive only inside the text, since COutOfRange has no fields for them. Six
// significant digits are written, so a value just outside may read like the bound itself:
// 1.0000001 against 0 and 1 appears as '1'.
COutOfRange MakeOutOfSpecifiedRange(const std::string& sourceFile, unsigned int line, double value,
                                    double low, double high) {
  return COutOfRange(
      sourceFile, line,
      "'" + Text(value) + "' should be between '" + Text(low) + "' and '" + Text(high) + "'!",
      "Out of Specified Range", INVALID_VALUE);
}

// The remark is appended after a space, so an empty one leaves the description ending in a blank.
CBaseException MakeInvalidValue(const std::string& sourceFile, unsigned int line,
                                const std::string& value, const std::string& remark) {
  return CBaseException(sourceFile, line,
                        "The value `" + value + "' was used but is not valid! " + remark,
                        "Invalid Value", INVALID_VALUE);
}

CBaseException MakeConversionError(const std::string& sourceFile, unsigned int line,
                                   const std::string& text) {
  return CBaseException(sourceFile, line, text, "Conversion Error", CONVERSION_ERROR);
}

CBaseException MakeIllegalArgument(const std::string& sourceFile, unsigned int line,
                                   const std::string& argument) {
  return CBaseException(sourceFile, line,
                        "The Argument '" + argument + "' is not legal for this Operation",
                        "Illegal Argument", ILLEGAL_ARGUMENT);
}

CBaseException MakeIllegalPosition(const std::string& sourceFile, unsigned int line, double x,
                                   double y, double z) {
  return CBaseException(sourceFile, line, "(" + Text(x) + "," + Text(y) + "," + Text(z) + ")",
                        "Illegal Position", ILLEGAL_POSITION);
}

// With an empty description what() returns "" and not a null pointer; the name has to carry the
// message.
CBaseException MakeIllegalSelfOperation(const std::string& sourceFile, unsigned int line) {
  return CBaseException(sourceFile, line, "", "Illegal Self Operation", ILLEGAL_SELF_OPERATION);
}

CBaseException MakeInvalidIterator(const std::string& sourceFile, unsigned int line) {
  return CBaseException(sourceFile, line, "", "Invalid Iterator", INVALID_ITERATOR);
}

CBaseException MakeIncompatibleIterators(const std::string& sourceFile, unsigned int line) {
  return CBaseException(sourceFile, line, "", "Incompatible Iterators", INCOMPATIBLE_ITERATORS);
}

CBaseException MakeIllegalTreeOperation(const std::string& sourceFile, unsigned int line) {
  return CBaseException(sourceFile, line, "", "Illegal Tree Operation", ILLEGAL_TREE_OPERATION);
}

CInvalidRange MakeBufferOverflow(const std::string& sourceFile, unsigned int line) {
  // The name stands before the description here. Both are strings, so a swapped pair would compile
  // and merely report the wrong way round.
  return CInvalidRange(sourceFile, line, "Buffer Overflow",
                       "may result in a memory access exception and program termination",
                       BUFFER_OVERFLOW);
}

CFileException MakeFileNotFound(const std::string& sourceFile, unsigned int line,
                                const std::string& fileName) {
  return CFileException(sourceFile, line, fileName, "File Not Found",
                        "The file `" + fileName + "' could not be found", FILE_NOT_FOUND);
}

CFileException MakeFileNotReadable(const std::string& sourceFile, unsigned int line,
                                   const std::string& fileName) {
  return CFileException(sourceFile, line, fileName, "File Not Readable",
                        "The file `" + fileName + "' is not readable for the current use",
                        FILE_NOT_READABLE);
}

// The name equals that of MakeFileNotReadable, so a handler needs FILE_EMPTY to tell an empty file
// from an unreadable one.
CFileException MakeFileEmpty(const std::string& sourceFile, unsigned int line,
                             const std::string& fileName) {
  return CFileException(sourceFile, line, fileName, "File Not Readable",
                        "The file `" + fileName + "' is empty.", FILE_EMPTY);
}

CFileException MakeUnableToCreateFile(const std::string& sourceFile, unsigned int line,
                                      const std::string& fileName) {
  return CFileException(sourceFile, line, fileName, "Unable to create File",
                        "Unable to create `" + fileName + "' .", UNABLE_TO_CREATE_FILE);
}

CBaseException MakeParseError(const std::string& sourceFile, unsigned int line,
                              const std::string& where, const std::string& what) {
  return CBaseException(sourceFile, line, what + " in " + where + ".", "Parse Error", PARSE_ERROR);
}

}  // namespace ZELM::QTX::Exception
