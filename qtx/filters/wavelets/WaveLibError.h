#pragma once

#include <string>

namespace ZELM::QTX {

// The status codes of the wavelet classes, which are not those of CQTXError, and their log.
// ErrorExplanation() says what a code means.
class CWaveLibError {
 public:
  enum ERRORCODES : int {
    WAVELIB_UNKNOWN = 0,
    WAVELIB_OK = 1,
    WAVELIB_ALLOC = 2,
    WAVELIB_NVALUES_TOO_SMALL = 3,
    WAVELIB_UNDEFINED_WAVELET = 4,
    WAVELIB_DENOISING_TRESHOLDMODE = 5,
    WAVELIB_DENOISING_TRESHOLDCALC = 6,
    WAVELIB_DENOISING_LOCALNOISEEST = 7,
    WAVELIB_UNDEFINED_DATAEXTENSION_MODE = 8,
    WAVELIB_EXTNOISE_ARRAYSIZE = 9,
    WAVELIB_TOOLARGE_POSITION_IN_LEVEL = 10,
    WAVELIB_TOOLARGE_POSITION_IN_SCALE = 11,
    WAVELIB_LEVEL_TOOLARGE = 12,
    WAVELIB_SCALE_TOOLARGE = 13,
    WAVELIB_VECTORSIZES_MISMATCH = 14,
  };
  // On the scale of CQTXError::ERRORTYPE.
  enum ERRORTYPE : int { SEVERITY_NONE = 0, SEVERITY_ERROR = 3 };

  static void ErrorExplanation(int code, ERRORTYPE& type, std::string& name, std::string& userText,
                               std::string& internalText);

  // Write a line as printf does: to standard output when the level reaches the log level, and
  // without a level to standard error unless the log level is 10. The classes log at level 7.
  [[gnu::format(printf, 2, 3)]] static void Log(int level, const char* format, ...);
  [[gnu::format(printf, 1, 2)]] static void Log(const char* format, ...);

  // For the whole process: the level from 0 to 10, at first 9, and the indent from 0 to 19.
  static void Set_CWaveLibErrorLogLevel(int level);
  static int Get_CWaveLibErrorLogLevel();
  static void Set_CWaveLibErrorLogIndent(int indent);
  static void Incr_CWaveLibErrorLogIndent(int change);
  // Lines are not collected: the string is always empty.
  static std::string Get_CWaveLibErrorLogString() { return {}; }
  static void Clear_CWaveLibErrorLogString() {}
};

}  // namespace ZELM::QTX
