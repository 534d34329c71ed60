#pragma once

#include <optional>
#include <vector>

#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/LittleEndian.h"

namespace ZELM::QTX::internal {

// The acquisition conditions of a reference calibration.
struct ReferenceKey {
  unsigned char polarity;
  unsigned char acquisitionMode;
  unsigned char scanMode;
  unsigned char msmsLevel;

  // Records hold the MS/MS level before the scan mode.
  void AppendTo(std::vector<unsigned char>& blob) const {
    AppendLittleEndian(blob, polarity, acquisitionMode, msmsLevel, scanMode);
  }
  static ReferenceKey ReadFrom(LittleEndianReader& record) {
    ReferenceKey key;
    record.Read(key.polarity, key.acquisitionMode, key.msmsLevel, key.scanMode);
    return key;
  }
};

// Adds the acquisition conditions of a reference calibration to a strategy. There are none until
// the strategy reads them from a reference blob, in DoDeserializeRef().
template <class Strategy>
class WithReferenceKey : public Strategy {
 public:
  bool IsValid() const override { return m_key.has_value(); }
  unsigned char GetPolarity() const override { return Key().polarity; }
  unsigned char GetAcquisitionMode() const override { return Key().acquisitionMode; }
  unsigned char GetScanMode() const override { return Key().scanMode; }
  unsigned char GetMSMSLevel() const override { return Key().msmsLevel; }

 protected:
  std::optional<ReferenceKey> m_key;

 private:
  const ReferenceKey& Key() const {
    if (!m_key) throw CQTXBaseException(CQTXBaseException::INVALID_REFCALIBKEY);
    return *m_key;
  }
};

}  // namespace ZELM::QTX::internal
