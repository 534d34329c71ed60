#pragma once

#include <string>

namespace ZELM::QTX {

// The status codes that operations of the library return or write into an out-parameter, and
// their explanations. 1 (QTX_OK) is success; every component owns a block of numbers for its
// failures.
class CQTXError {
 public:
  enum ERRORCODES : int {
#define QTX_ERROR_CODE(number, name, ...) name = number,
#include "qtx/foundation/ErrorCodes.inc"
#undef QTX_ERROR_CODE
  };

  // The severity of a code.
  enum ERRORTYPE : int {
    ERRORTYPE_NONE = 0,  // success or internal information
    ERRORTYPE_NOTICE = 1,
    ERRORTYPE_WARNING = 2,
    ERRORTYPE_ERROR = 3,
  };

  CQTXError& operator=(const CQTXError&) { return *this; }

  // Explains a code: its severity, its name, a message for users and one for developers. A number
  // that is no code is explained as an error that says so.
  static void ErrorExplanation(int code, ERRORTYPE& severity, std::string& name,
                               std::string& message, std::string& internalMessage);

  // The logging interface that the library and its hosts call. It writes nothing and keeps nothing:
  // the level stays 0 and the log stays empty.
  static void Log(const char* format, ...);
  static void Log(int level, const char* format, ...);
  static void Log(int, char, char, int, ...);
  static void Set_CQTXErrorLogLevel(int) {}
  static int Get_CQTXErrorLogLevel() { return 0; }
  static void Set_CQTXErrorLogIndent(int) {}
  static void Incr_CQTXErrorLogIndent(int) {}
  static std::string Get_CQTXErrorLogString() { return {}; }
  static void Clear_CQTXErrorLogString() {}

  static int CQTXErrorLogLevel;
  static int CQTXErrorIndent;
  static char* CQTXErrorIndentStr;
  static std::string CQTXErrorLogString;
};

}  // namespace ZELM::QTX
