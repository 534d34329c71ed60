/*
 * Translates wavelet status codes into texts through a table indexed by code, and writes
 * printf-style log lines. Both Log() overloads decide by the shared log level whether to write,
 * then hand their arguments to WriteLine(), which adds the prefix and indent. Level and indent are
 * atomic and apply to all threads; their setters clamp them, and the other functions rely on those
 * ranges.
 */
#include "qtx/filters/wavelets/WaveLibError.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <iterator>

namespace ZELM::QTX {
namespace {

struct Explanation {
  const char* name;
  const char* userText;
  const char* internalText;
};
constexpr const char* kInternal = "internal error with wavelet transformation";

// By code.
constexpr Explanation kExplanations[] = {
    {"WAVELIB_UNKNOWN", "unspecified error", "internal error"},
    {"WAVELIB_OK", "unspecified error", "internal error"},
    {"WAVELIB_ALLOC", "couldn't allocate the required memory",
     "couldn't allocate the required memory"},
    {"WAVELIB_NVALUES_TOO_SMALL", "number of values for wavelet tranformation too small",
     "Wavelet Filter could not be applied, too small data range"},
    {"WAVELIB_UNDEFINED_WAVELET", "selected Wavelet Filter not defined",
     "selected Wavelet Filter not defined"},
    {"WAVELIB_DENOISING_TRESHOLDMODE", "unsupported threshold mode",
     "unsupported Wavelet Denoising threshold mode"},
    {"WAVELIB_DENOISING_TRESHOLDCALC", "unsupported threshold calc",
     "unsupported Wavelet Denoising threshold calculation mode"},
    {"WAVELIB_DENOISING_LOCALNOISEEST", "unsupported local noise calculation",
     "unsupported Wavelet Denoising local noise calculation"},
    {"WAVELIB_UNDEFINED_DATAEXTENSION_MODE", "unsupported data extension mode",
     "unsupported data extension mode for wavelet transformation"},
    {"WAVELIB_EXTNOISE_ARRAYSIZE", "extNoise.size() != spectrum.size()",
     "programming error for use of wavelet denosing"},
    {"WAVELIB_TOOLARGE_POSITION_IN_LEVEL", "too large position in that level", kInternal},
    {"WAVELIB_TOOLARGE_POSITION_IN_SCALE", "too large position in that SCALE", kInternal},
    {"WAVELIB_LEVEL_TOOLARGE",
     "wavelet coefficients vector has improper size or the 'level' value is too large", kInternal},
    {"WAVELIB_SCALE_TOOLARGE",
     "wavelet coefficients vector has improper size or the 'scale' value is too large", kInternal},
    {"WAVELIB_VECTORSIZES_MISMATCH", "sizes of two vectors of wavelet coefficients do not match",
     kInternal},
};
// Stands in for codes outside the table, such as -1 or 15.
constexpr Explanation kNoSuchCode = {"ERRORCODE_DOESNT_EXIST!", "This errorCode doesn't exist!",
                                     "Undefined errorCode!"};

// The highest level that can be set. It silences the Log() without a level, whereas a line logged
// at level 10 itself still passes.
constexpr int kSilentLevel = 10;
constexpr int kDeepestIndent = 19;
// Constant initialisation makes both values ready before the constructors of other static objects
// run, so these may log.
constinit std::atomic<int> logLevel = 9;
constinit std::atomic<int> logIndent = 0;

// The prefix takes at most 90 characters, with 19 indents of 4 each, so the size left for the
// message cannot wrap below zero. A longer message is cut so that the whole line, with its
// newline, has at most 2559 characters.
void WriteLine(std::FILE* stream, const std::string& level, const char* format,
               std::va_list arguments) {
  std::string line = "P:" + level + " ";
  for (int i = logIndent; i > 0; --i) line += "|   ";
  // Starts empty so that a null format still writes the prefix.
  char message[2560] = "";
  if (format != nullptr)
    std::vsnprintf(message, sizeof message - line.size() - 1, format, arguments);
  std::fprintf(stream, "%s%s\n", line.c_str(), message);
}

}  // namespace

void CWaveLibError::ErrorExplanation(int code, ERRORTYPE& type, std::string& name,
                                     std::string& userText, std::string& internalText) {
  const Explanation& explanation =
      0 <= code && code < std::ssize(kExplanations) ? kExplanations[code] : kNoSuchCode;
  // The type alone tells success from failure: the texts for WAVELIB_OK speak of an error too, and
  // code 0 counts as one.
  type = code == WAVELIB_OK ? SEVERITY_NONE : SEVERITY_ERROR;
  name = explanation.name;
  userText = explanation.userText;
  internalText = explanation.internalText;
}

void CWaveLibError::Log(int level, const char* format, ...) {
  // At the initial log level 9 a line of level 7 is dropped; it appears once the log level is 7 or
  // lower.
  if (level < logLevel) return;
  std::va_list arguments;
  va_start(arguments, format);
  WriteLine(stdout, std::to_string(level), format, arguments);
  va_end(arguments);
}

void CWaveLibError::Log(const char* format, ...) {
  // Testing for equality is enough because the setter never stores more than 10.
  if (logLevel == kSilentLevel) return;
  std::va_list arguments;
  va_start(arguments, format);
  WriteLine(stderr, "x", format, arguments);
  va_end(arguments);
}

void CWaveLibError::Set_CWaveLibErrorLogLevel(int level) {
  logLevel = std::clamp(level, 0, kSilentLevel);
}

int CWaveLibError::Get_CWaveLibErrorLogLevel() { return logLevel; }

void CWaveLibError::Set_CWaveLibErrorLogIndent(int indent) {
  logIndent = std::clamp(indent, 0, kDeepestIndent);
}

void CWaveLibError::Incr_CWaveLibErrorLogIndent(int change) {
  // The change is clamped before it is added, as a huge one could overflow int; the sum stays
  // between -19 and 38, and the setter then brings it into range.
  Set_CWaveLibErrorLogIndent(logIndent + std::clamp(change, -kDeepestIndent, kDeepestIndent));
}

}  // namespace ZELM::QTX
