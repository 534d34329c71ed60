/*
 * Maps the code of an exception to its fixed text. The texts are string literals, so what()
 * allocates nothing and keeps its promise not to throw, even when memory has run out.
 */
#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX {

const char* CQTXBaseException::what() const noexcept {
  // Without a default label a compiler can warn when a new enumerator has no case. UNSPECIFIED and
  // numbers that are no enumerator, such as 1116, leave the switch and get the text after it.
  switch (m_code) {
    case UNSPECIFIED:
      break;
    case SERIALIZE:
      return "General Serialize Exception";
    case KWB_INCOMPLETE:
      return "KWB read: string incomplete";
    case CALIBRATOR_INCOMPLETE:
      return "Calibrator read: string incomplete";
    case CALIBCONSTANT_INCOMPLETE:
      return "CalibConstant read: string incomplete";
    case VECTOR_INCOMPLETE:
      return "VectorDouble read: string incomplete";
    case WRITE_FAILED:
      return "Could not write the specified number of bytes";
    case READ_FAILED:
      return "Could not read the specified number of bytes";
    case INVALID_REFCALIBKEY:
      return "Reference calibrator key not valid";
    case NOT_IMPLEMENTED:
      return "Function not implemented";
    case UNKNOWN_CALIBRATOR:
      return "Unknown calibrator type to deserialize";
    case UNUSED_BYTES:
      return "Not all bytes where used during deserialization";
    case UNKNOWN_EXTENSION:
      return "Unknown calibrator extension type to deserialize";
    case REFCALIBKEY_NOT_IMPLEMENTED:
      return "IRefCalibKey not implemented";
    case CALIBRATOR_NOTINIT:
      return "Calibrator not initialized";
    case UNKNOWN_PSD:
      return "An unknown PSD type was found while serializing";
    case UNKNOWN_EXTENSION_MAGIC:
      return "Calibrator extension has unknown magic number";
  }
  return "Default QTX Exception";
}

}  // namespace ZELM::QTX
