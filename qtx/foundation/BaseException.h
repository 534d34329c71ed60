/*
 * Carries a fault from the place that raises it to the place that handles it, as a name, a
 * description, a source file and line, and a number for its kind. CBaseException holds these; the
 * derived classes add data such as an index or a file name, or just a type of their own to catch.
 * A Make function picks the name, text and number and returns the object, and nothing happens
 * until the caller throws it. Handlers can select by type or by GetID(), but some faults share
 * both and differ only in name.
 */
#pragma once

#include <exception>
#include <string>

// Exceptions that tell where a fault was raised. The Make functions build the common ones:
//
//   if (index >= size) throw Exception::MakeIndexOverflow(__FILE__, __LINE__, index, size);
namespace ZELM::QTX::Exception {

// The values are written out, gaps included, so that a new enumerator does not shift the others.
// The tests compare them as plain numbers, which makes renumbering a visible change.
enum FaultIdentifier : int {
  UNSPECIFIED = 0,
  CONDITION_FAILED = 7,
  INDEX_UNDERFLOW = 8,
  INDEX_OVERFLOW = 9,
  INVALID_VALUE = 17,
  CONVERSION_ERROR = 18,
  ILLEGAL_SELF_OPERATION = 19,
  NULL_POINTER = 20,
  INVALID_ITERATOR = 21,
  INCOMPATIBLE_ITERATORS = 22,
  ILLEGAL_TREE_OPERATION = 23,
  BUFFER_OVERFLOW = 25,
  NOT_IMPLEMENTED = 32,
  DIVISION_BY_ZERO = 33,
  FILE_NOT_FOUND = 35,
  FILE_NOT_READABLE = 36,
  FILE_EMPTY = 37,
  UNABLE_TO_CREATE_FILE = 38,
  ILLEGAL_POSITION = 39,
  PARSE_ERROR = 40,
  ILLEGAL_ARGUMENT = 41,
};

// Owns copies of its strings, so an exception stays valid after the arguments it was built from
// are gone. Catch it by reference: catching by value would cut off the fields of a derived class.
class CBaseException : public std::exception {
 public:
  // Each parameter has a default, so the class can be built without arguments. The description
  // comes before the name, although the fields are declared the other way round. Being explicit,
  // the constructor keeps a plain string from turning into an exception unnoticed.
  explicit CBaseException(const std::string& sourceFile = "?", unsigned int line = 0,
                          const std::string& description = "unspecified error",
                          const std::string& name = "BaseException",
                          FaultIdentifier id = UNSPECIFIED)
      : m_name(name),
        m_description(description),
        m_sourceFile(sourceFile),
        m_line(line),
        m_id(id) {}

  // The description.
  const char* what() const noexcept override { return m_description.c_str(); }

  // Throws a copy as a CBaseException, without what a derived class adds.
  [[noreturn]] virtual void ThrowMe() const { throw CBaseException(*this); }

  // The strings are returned as copies and may outlive the exception, whereas the pointer from
  // what() is valid only as long as the object is.
  std::string GetExceptionName() const { return m_name; }
  std::string GetExceptionSourceFileName() const { return m_sourceFile; }
  unsigned int GetExceptionSourceLine() const { return m_line; }
  FaultIdentifier GetID() const { return m_id; }

 private:
  std::string m_name;
  std::string m_description;
  std::string m_sourceFile;
  unsigned int m_line;
  FaultIdentifier m_id;
};

// The extra fields survive a plain throw and a catch by reference to this class, but not
// ThrowMe(), which is not overridden here.
class CIndexError : public CBaseException {
 public:
  // Index and size have the same type, so the compiler does not notice a swapped pair. A negative
  // int passed as the index arrives wrapped: -1 becomes 4294967295 where unsigned int has 32 bits.
  CIndexError(const std::string& sourceFile, unsigned int line, const std::string& description,
              const std::string& name, FaultIdentifier id, unsigned int index, unsigned int size)
      : CBaseException(sourceFile, line, description, name, id), m_size(size), m_index(index) {}

  unsigned int GetIndex() const { return m_index; }
  unsigned int GetSize() const { return m_size; }

 private:
  unsigned int m_size;
  unsigned int m_index;
};

// Takes the name before the description, unlike its siblings.
class CInvalidRange : public CBaseException {
 public:
  CInvalidRange(const std::string& sourceFile, unsigned int line, const std::string& name,
                const std::string& description, FaultIdentifier id)
      : CBaseException(sourceFile, line, description, name, id) {}
};

// Adds no data, only a type to catch. MakeInvalidValue uses the same INVALID_VALUE, so the
// identifier does not separate the two.
class COutOfRange : public CBaseException {
 public:
  COutOfRange(const std::string& sourceFile, unsigned int line, const std::string& description,
              const std::string& name, FaultIdentifier id)
      : CBaseException(sourceFile, line, description, name, id) {}
};

// The fault is told by type, name and identifier; what() gives an empty string, so a log that
// prints only what() shows nothing.
class CNullPointer : public CBaseException {
 public:
  CNullPointer(const std::string& sourceFile, unsigned int line)
      : CBaseException(sourceFile, line, "", "Null Pointer", NULL_POINTER) {}
};

class CNotImplemented : public CBaseException {
 public:
  CNotImplemented(const std::string& sourceFile, unsigned int line)
      : CBaseException(sourceFile, line, "", "Not Implemented", NOT_IMPLEMENTED) {}
};

class CDivisionByZero : public CBaseException {
 public:
  CDivisionByZero(const std::string& sourceFile, unsigned int line)
      : CBaseException(sourceFile, line, "", "Division By Zero", DIVISION_BY_ZERO) {}
};

class COutOfMemory : public CBaseException {
 public:
  // The size is the number of bytes that could not be allocated.
  COutOfMemory(const std::string& sourceFile, unsigned int line, unsigned int size);

  // Counts bytes, unlike CIndexError::GetSize(), which gives the size reported along with the
  // index.
  unsigned int GetSize() const { return m_size; }

 private:
  unsigned int m_size;
};

// Takes the name before the description, as CInvalidRange does.
class CFileException : public CBaseException {
 public:
  // Two files are involved: sourceFile is the code that raised the fault, fileName the file it
  // could not use. Of the six arguments four are strings, so their order deserves care.
  CFileException(const std::string& sourceFile, unsigned int line, const std::string& fileName,
                 const std::string& name, const std::string& description, FaultIdentifier id)
      : CBaseException(sourceFile, line, description, name, id), m_fileName(fileName) {}

  std::string getFilename() const { return m_fileName; }

 private:
  std::string m_fileName;
};

// The text becomes the whole description; nothing is added to it.
CBaseException MakePrecondition(const std::string& sourceFile, unsigned int line,
                                const std::string& text);
CBaseException MakePostcondition(const std::string& sourceFile, unsigned int line,
                                 const std::string& text);

// Returns CIndexError and not its base, because throw copies by static type: a CBaseException
// return would lose the index and size.
CIndexError MakeIndexUnderflow(const std::string& sourceFile, unsigned int line, unsigned int index,
                               unsigned int size);
CIndexError MakeIndexOverflow(const std::string& sourceFile, unsigned int line, unsigned int index,
                              unsigned int size);

// Neither the value nor the order of the bounds is checked; the function only words a decision the
// caller has made.
COutOfRange MakeOutOfSpecifiedRange(const std::string& sourceFile, unsigned int line, double value,
                                    double low, double high);
CBaseException MakeInvalidValue(const std::string& sourceFile, unsigned int line,
                                const std::string& value, const std::string& remark);
CBaseException MakeConversionError(const std::string& sourceFile, unsigned int line,
                                   const std::string& text);
CBaseException MakeIllegalArgument(const std::string& sourceFile, unsigned int line,
                                   const std::string& argument);
CBaseException MakeIllegalPosition(const std::string& sourceFile, unsigned int line, double x,
                                   double y, double z);

// This and the next three functions take no text, so their exceptions differ in name and
// identifier alone.
CBaseException MakeIllegalSelfOperation(const std::string& sourceFile, unsigned int line);
CBaseException MakeInvalidIterator(const std::string& sourceFile, unsigned int line);
CBaseException MakeIncompatibleIterators(const std::string& sourceFile, unsigned int line);
CBaseException MakeIllegalTreeOperation(const std::string& sourceFile, unsigned int line);
CInvalidRange MakeBufferOverflow(const std::string& sourceFile, unsigned int line);

CFileException MakeFileNotFound(const std::string& sourceFile, unsigned int line,
                                const std::string& fileName);
CFileException MakeFileNotReadable(const std::string& sourceFile, unsigned int line,
                                   const std::string& fileName);
// An empty file has its own identifier but the same type as the other file faults, so one
// CFileException handler covers them.
CFileException MakeFileEmpty(const std::string& sourceFile, unsigned int line,
                             const std::string& fileName);
CFileException MakeUnableToCreateFile(const std::string& sourceFile, unsigned int line,
                                      const std::string& fileName);
CBaseException MakeParseError(const std::string& sourceFile, unsigned int line,
                              const std::string& where, const std::string& what);

}  // namespace ZELM::QTX::Exception
