/*
 * Looks up the explanations of status codes by binary search in a table built at compile time. The
 * table comes from the same list, ErrorCodes.inc, as the enumerators of CQTXError, so a code and
 * its row are added in one place. The logging functions discard what they are given.
 */
#include "qtx/foundation/QTXError.h"

#include <algorithm>

namespace ZELM::QTX {
namespace {

struct Explanation {
  int code;
  CQTXError::ERRORTYPE severity;
  const char* name;
  const char* message;
  const char* internalMessage;

  constexpr Explanation(int code, CQTXError::ERRORTYPE severity, const char* name,
                        const char* message, const char* internalMessage)
      : code(code),
        severity(severity),
        name(name),
        message(message),
        internalMessage(internalMessage) {}
  // For codes with one message, which then serves users and developers alike.
  constexpr Explanation(int code, CQTXError::ERRORTYPE severity, const char* name,
                        const char* message)
      : Explanation(code, severity, name, message, message) {}
};

// The list gives one or two messages per code; their number selects the constructor.
constexpr Explanation kExplanations[] = {
#define QTX_ERROR_CODE(number, name, severity, ...) \
  {number, CQTXError::ERRORTYPE_##severity, #name, __VA_ARGS__},
#include "qtx/foundation/ErrorCodes.inc"
#undef QTX_ERROR_CODE
};
// The search in Explain() needs ascending codes; one listed out of order stops the build.
static_assert(std::ranges::is_sorted(kExplanations, {}, &Explanation::code));

constexpr Explanation kNoSuchCode(-1, CQTXError::ERRORTYPE_ERROR, "ERRORCODE_DOESNT_EXIST!",
                                  "This errorcode doesn't exist!");

const Explanation& Explain(int code) {
  const auto* row = std::ranges::lower_bound(kExplanations, code, {}, &Explanation::code);
  // The search yields the first row not below the code: that may be the end, which must not be
  // read, or a row with a greater code.
  return row != std::end(kExplanations) && row->code == code ? *row : kNoSuchCode;
}

// A writable array, since CQTXErrorIndentStr is a char* and cannot point to a literal.
char g_noIndent[] = "";

}  // namespace

int CQTXError::CQTXErrorLogLevel = 0;
int CQTXError::CQTXErrorIndent = 0;
char* CQTXError::CQTXErrorIndentStr = g_noIndent;
std::string CQTXError::CQTXErrorLogString;

void CQTXError::ErrorExplanation(int code, ERRORTYPE& severity, std::string& name,
                                 std::string& message, std::string& internalMessage) {
  const Explanation& explanation = Explain(code);
  severity = explanation.severity;
  name = explanation.name;
  message = explanation.message;
  internalMessage = explanation.internalMessage;
}

void CQTXError::Log(const char*, ...) {}
void CQTXError::Log(int, const char*, ...) {}
void CQTXError::Log(int, char, char, int, ...) {}

}  // namespace ZELM::QTX
