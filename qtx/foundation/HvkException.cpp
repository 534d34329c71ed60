/*
 * Builds the text of an exception once, while it is constructed, so that what() only hands out a
 * finished string. For a coded fault the path runs from the code through the table of messages to
 * Message(), which puts the argument in; CHvkException then adds the class name in front and the
 * place behind. The position of a row in the table is its code, so the enumerators of
 * CHvkSuppException and the order of the rows depend on each other.
 */
#include "qtx/foundation/HvkException.h"

#include <iterator>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::HVK::GENERIC {
namespace {

// The messages by code; '%' stands for the argument.
constexpr const char* kMessages[] = {
    "Unknown error",
    "%",
    "NULL pointer to be dereferenced",
    "Read error from file %",
    "Write error on file %",
    "File % exists",
    "File % does not exist",
    "Directory % does not exist",
    "'%' is not a valid directory name",
    "'%' is not a valid drive name",
    "'%' is not a directory",
    "Make directory '%' failed",
    "Cannot get information for file/directory '%'.",
    "Cannot get information for file/directory '%' -- access denied.\n"
    "You may not have sufficient rights for this file/directory.\n\n"
    "Please check your access rights with your system administrator.",
    "Directory '%' is not empty",
    "File '%' is too large",
    "The variant passed to CBinary constructor is not of type VT_ARRAY|VT_UI1",
    "The variant passed to CBinary constructor has data pointer NULL",
    "The variant passed to CBinary constructor is not of dimension 1",
    "The data of variant passed to CBinary constructor is not accessible",
    "The data of the CBinary is not accessible",
    "Reading from CBinaryReader out of bounds (%)",
    "Reading from CBinaryReader using an invalid storage alignment (32bit/64bit) (%)",
    "Inserting the item read from CBinaryReader into its collection failed (%)",
    "Provided position of the binary out of bounds (%)",
    "Reading wrong CMagicNumber from CBinaryReader (%)",
    "Calling AsString() on an uninitialized CVersionNumber",
    "Calling AsLong() on an uninitialized CVersionNumber",
    "Calling GetMajorNumber() on an uninitialized CVersionNumber",
    "Calling GetMinorNumber() on an uninitialized CVersionNumber",
    "Calling operator==() on an uninitialized CVersionNumber",
    "Calling operator<<() on an uninitialized CVersionNumber",
    "Reading wrong CVersionNumber from CBinaryReader (%)",
    "CRegistryHelper: Cannot connect to registry",
    "CRegistryHelper: Cannot create key %",
    "CRegistryHelper: Cannot open key %",
    "CRegistryHelper: Cannot get value for key %",
    "CRegistryHelper: Cannot set value for key%",
    "CCrypto: Cannot create a Crypto-API context (%)",
    "CCrypto: Cannot retrieve key from context (%)",
    "CCrypto: Cannot create key in context (%)",
    "CCrypto: Cannot create a key of type UNKNOWN (programming error)",
    "CCrypto: Cannot decode key from passed data (%)",
    "CCrypto: Cannot export key (%)",
    "CCrypto: Cannot export an non-public key without encrypting it",
    "CCrypto: Cannot encrypt data (%)",
    "CCrypto: Cannot decrypt data (%)",
    "CCrypto: Unsupported format for password: %",
    "Interface: %",
    "DateTime: Illegal values%",
    "DateTime: Illegal timezone%",
    "Using a CMagicNumber that is not initialized.",
    "Cannot get disk free information for directory '%'.",
};

// Turns a code into its text. Only the first '%' is replaced and the argument is not searched
// again, so a '%' within it survives: code 3 with "50%.txt" gives "Read error from file 50%.txt".
std::string Message(int code, const std::string& argument) {
  // The code can be any int, so both ends are checked before the table is indexed. The last row
  // has code 52, which makes 53 the first code above the table.
  if (code < 0 || code >= std::ssize(kMessages)) {
    return "Error code 0x" + QTX::internal::FormatHex(code) + " without known error code";
  }
  std::string message = kMessages[code];
  // Messages without a '%', such as that of code 2, drop the argument.
  if (const std::size_t place = message.find('%'); place != message.npos) {
    message.replace(place, 1, argument);
  }
  return message;
}

}  // namespace

// Joins name and message by "::". The place is added only as far as it is known: without a
// positive line the file name stays out of the text, but GetSourceFile() still returns it.
CHvkException::CHvkException(const std::string& name, const std::string& message,
                             const std::string& function, const std::string& sourceFile, int line)
    : HVKBaseException(function, sourceFile, line), m_text(name + "::" + message) {
  if (line > 0) m_text += " in line " + std::to_string(line) + " of file " + sourceFile;
  if (!function.empty()) m_text += " in function " + function;
}

// Passes an empty function on, so the text of a coded fault ends with the line and file at most.
CHvkSuppException::CHvkSuppException(int code, const std::string& argument,
                                     const std::string& sourceFile, int line)
    : CHvkException("CHvkSuppException", Message(code, argument), "", sourceFile, line),
      m_code(code) {}

}  // namespace ZELM::HVK::GENERIC
