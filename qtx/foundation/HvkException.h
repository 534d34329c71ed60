#pragma once

#include <exception>
#include <string>

namespace ZELM::HVK::GENERIC {

// Tells where a fault was raised. An empty function or file and a line of 0 mean that it is not
// known.
class HVKBaseException : public std::exception {
 public:
  HVKBaseException(const std::string& function, const std::string& sourceFile, int line)
      : m_function(function), m_sourceFile(sourceFile), m_line(line) {}

  const char* what() const noexcept override { return "HVK Base Exception"; }

  const std::string& GetFunction() const { return m_function; }
  const std::string& GetSourceFile() const { return m_sourceFile; }
  int GetLine() const { return m_line; }

 private:
  std::string m_function;
  std::string m_sourceFile;
  int m_line;
};

// Adds a message. what() tells the name of the exception's class, the message and the place.
class CHvkException : public HVKBaseException {
 public:
  CHvkException(const std::string& name, const std::string& message, const std::string& function,
                const std::string& sourceFile, int line);

  const char* what() const noexcept override { return m_text.c_str(); }

 private:
  std::string m_text;
};

// A fault with a code, as the binary streams throw it. Each code has a message, into which the
// argument is put.
class CHvkSuppException : public CHvkException {
 public:
  // The codes that this library throws. Hosts may throw others: their messages are known here, too.
  enum Code : int {
    WRONG_MAGIC_NUMBER = 25,
    // A version was used that has no numbers yet.
    NO_VERSION_AS_STRING = 26,
    NO_VERSION_AS_LONG = 27,
    NO_MAJOR_NUMBER = 28,
    NO_MINOR_NUMBER = 29,
    NO_VERSION_TO_COMPARE = 30,
    NO_VERSION_TO_WRITE = 31,
    WRONG_VERSION = 32,
  };

  explicit CHvkSuppException(int code, const std::string& argument = {},
                             const std::string& sourceFile = {}, int line = 0);

  int GetCode() const { return m_code; }

 private:
  int m_code;
};

}  // namespace ZELM::HVK::GENERIC
