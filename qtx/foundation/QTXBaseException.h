#pragma once

#include <exception>

namespace ZELM::QTX {

// Thrown when a calibration cannot be stored or restored. It carries a code with a fixed text.
class CQTXBaseException : public std::exception {
 public:
  enum EXCEPTIONCODE : int {
    UNSPECIFIED = 0,
    SERIALIZE = 1100,
    // A text that ends too early: that of a KWB correction, a calibrator, its constants, a vector.
    KWB_INCOMPLETE = 1101,
    CALIBRATOR_INCOMPLETE = 1102,
    CALIBCONSTANT_INCOMPLETE = 1103,
    VECTOR_INCOMPLETE = 1104,
    // Blobs.
    WRITE_FAILED = 1105,         // too large for the form
    READ_FAILED = 1106,          // ends too early
    INVALID_REFCALIBKEY = 1107,  // no reference: it has no acquisition conditions
    NOT_IMPLEMENTED = 1108,      // this type of calibration has no such form
    UNKNOWN_CALIBRATOR = 1109,
    UNUSED_BYTES = 1110,
    UNKNOWN_EXTENSION = 1111,
    REFCALIBKEY_NOT_IMPLEMENTED = 1112,  // this type of calibration can be no reference
    CALIBRATOR_NOTINIT = 1113,           // nothing to store: the calibrator has no constants
    UNKNOWN_PSD = 1114,  // no post-source-decay calibration, or one without its mode
    UNKNOWN_EXTENSION_MAGIC = 1115,
  };

  explicit CQTXBaseException(EXCEPTIONCODE code) : m_code(code) {}

  EXCEPTIONCODE Get_ExceptionCode() const { return m_code; }

  // The text of the code; it outlives the exception.
  const char* what() const noexcept override;

 private:
  EXCEPTIONCODE m_code;
};

// Thrown by the readers of calibration text.
class CQTXSerializeException : public CQTXBaseException {
 public:
  using CQTXBaseException::CQTXBaseException;
};

}  // namespace ZELM::QTX
