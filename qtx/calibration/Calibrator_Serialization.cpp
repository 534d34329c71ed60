/*
 * Writes calibrators as tagged text or as little-endian blobs and builds them again from either.
 * Text goes through the stream operators, which handle the calibrator's own fields here and leave
 * the KWB data and the constants to their own operators. Blobs are written by the strategy and
 * read by CCalibratorImp::CreateFromBlob, whose result MakeCalibrator turns into a calibrator.
 * Text keeps the saved constants, the index offset and the limits, while a calibrator read from a
 * blob gets only current constants and KWB data.
 */
#include <sstream>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibrationKinds.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/LittleEndian.h"
#include "qtx/foundation/internal/TaggedText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Blob = std::vector<unsigned char>;

// Stands in a blob for a calibrator without constants.
Blob BlobOfNoCalibration() { return Blob(4, 0xFF); }

// Unset constants of the class that belongs to a strategy number; null when there is none.
std::unique_ptr<CCalibrationConstants> MakeConstants(int strategyID) {
  // The strategy is made only to ask it for constants of the right class, which the caller then
  // owns.
  const auto strategy = MakeCalibratorImp(strategyID);
  return std::unique_ptr<CCalibrationConstants>(strategy ? strategy->GetCalibConstants() : nullptr);
}

// The version of a calibrator text; 0 when the tag is none.
int VersionOf(const std::string& tag) {
  for (int version = 1; version <= 4; ++version) {
    if (tag == "V" + std::to_string(version) + ".0CCalibrator") return version;
  }
  return 0;
}

// Codes that texts do not hold read as UNKNOWN.
CQTXError::ERRORCODES StoredError(int code) {
  // The range is checked before the cast: 105 is kept, while 110 becomes UNKNOWN.
  const bool isKnown = code == CQTXError::QTX_OK || (code >= CQTXError::CALIBRATOR_NOTINIT &&
                                                     code <= CQTXError::CALIBRATOR_DATAINVALID);
  return isKnown ? static_cast<CQTXError::ERRORCODES>(code) : CQTXError::UNKNOWN;
}

// Only the current constants and the KWB correction live on. Without strategy, there is no
// calibration.
CCalibrator* MakeCalibrator(const std::unique_ptr<CCalibratorImp>& strategy) {
  if (!strategy) return new CCalibrator();
  // Held by a smart pointer until the end, so that an exception from SetKWBData leaks nothing.
  auto calibrator = std::make_unique<CCalibrator>(*strategy->GetCalibConstantsRef());
  if (strategy->KWB_IsSet()) calibrator->SetKWBData(strategy->GetKWBData());
  return calibrator.release();
}

}  // namespace

bool CCalibrator::operator==(const CCalibrator& other) const {
  // Two calibrators without constants are equal even if their strategy numbers differ. Past this
  // line both strategies can be used.
  if (!IsInitialised() || !other.IsInitialised()) return IsInitialised() == other.IsInitialised();
  return m_strategyID == other.m_strategyID &&
         GetCalibrationError() == other.GetCalibrationError() &&
         GetIndexOffset() == other.GetIndexOffset() && m_limits == other.m_limits &&
         m_strategy->GetKWBData() == other.m_strategy->GetKWBData() &&
         m_strategy->GetCalibConstantsRef()->IsEqual(*other.m_strategy->GetCalibConstantsRef());
}

std::ostream& operator<<(std::ostream& out, const CCalibrator& calibrator) {
  const int error = calibrator.GetCalibrationError();
  const auto& limits = calibrator.m_limits;
  WriteText(out, "V3.0CCalibrator", calibrator.m_strategyID, error, calibrator.GetIndexOffset(),
            limits.isSet, limits.min, limits.max);
  // Null without a strategy. An empty record is written then, because readers of this version
  // expect one.
  const std::unique_ptr<CKWBData> correction(calibrator.GetKWBData());
  out << (correction ? *correction : CKWBData());

  // Both objects start unset and stay so if the calibrator has no constants, so the text then
  // holds default values.
  const auto current = MakeConstants(calibrator.m_strategyID);
  const auto saved = MakeConstants(calibrator.m_strategyID);
  if (current && calibrator.GetCalibrationError() != CQTXError::CALIBRATOR_DYNAMICCAST) {
    calibrator.GetCalibConstants(current.get());
    calibrator.GetSavedCalibConstants(saved.get());
    out << *current << *saved;
  }
  return out << ' ';
}

std::istream& operator>>(std::istream& in, CCalibrator& calibrator) {
  const int version = VersionOf(ReadWord(in));
  if (version == 0) return in;
  // Records the error before throwing. Nothing is rolled back: what was read before the fault
  // stays in the calibrator.
  const auto require = [&calibrator](bool isComplete) {
    if (isComplete) return;
    calibrator.SetCalibrationError(CQTXError::CALIBRATOR_EXCEPTION);
    throw CQTXSerializeException(CQTXBaseException::CALIBRATOR_INCOMPLETE);
  };

  int strategyID = 0, error = 0;
  ReadText(in, strategyID);
  require(!in.fail());
  // Must come before the other setters, which work on the strategy chosen here.
  calibrator.SetStrategy(strategyID);
  ReadText(in, error);
  require(!in.fail());
  calibrator.SetCalibrationError(StoredError(error));

  if (version >= 2) {
    auto& limits = calibrator.m_limits;
    int indexOffset = 0, hasLimits = limits.isSet;
    ReadText(in, indexOffset, hasLimits, limits.min, limits.max);
    // Only an exact 1 counts as set. The limits and the offset are taken over before the check for
    // completeness.
    limits.isSet = hasLimits == 1;
    calibrator.SetIndexOffset(indexOffset);
    require(!in.fail());
  }
  if (version >= 3) {
    CKWBData correction;
    in >> correction;
    calibrator.SetKWBData(correction);
  }
  if (const auto current = MakeConstants(strategyID)) {
    const auto saved = MakeConstants(strategyID);
    in >> *current >> *saved;
    // SaveCalibConstants copies the current constants, so the saved set has to pass through the
    // current place first. In the other order the current set would be lost.
    calibrator.SetCalibConstants(*saved);
    calibrator.SaveCalibConstants();
    calibrator.SetCalibConstants(*current);
  }
  if (version >= 4) require(ReadWord(in) == "V4.0CCalibEnd");
  return in;
}

void CCalibrator::Serialize(std::string& text) const {
  Guarded(kNeedsConstants | kThrowsNotInit, [&] {
    std::ostringstream out;
    out << *this;
    // Assigned last, so a failure leaves the caller's text unchanged.
    text = out.str();
  });
}

void CCalibrator::Serialize(Blob& blob) const {
  // Without constants this does not throw but gives the blob for no calibration.
  Guarded(
      kNeedsConstants, [&] { m_strategy->Serialize(blob); }, [&] { blob = BlobOfNoCalibration(); });
}

void CCalibrator::Serialize(Blob& blob, unsigned char polarity, unsigned char acquisitionMode,
                            unsigned char scanMode, unsigned char msmsLevel) const {
  Guarded(
      kNeedsConstants,
      [&] {
        m_strategy->Serialize(blob, {polarity, acquisitionMode, scanMode, msmsLevel});
      },
      [&] { blob = BlobOfNoCalibration(); });
}

void CCalibrator::SerializeToTeskQuickInfo(unsigned short& type, unsigned short& flags,
                                           Blob& data) const {
  Guarded(kNeedsConstants | kThrowsNotInit, [&] {
    Blob blob;
    m_strategy->Serialize(blob);
    LittleEndianReader reader(blob);
    reader.Read(type, flags);
    // The reader stands behind type and flags, so data gets the blob from byte 4 on. Deserialize
    // with three arguments joins the parts again.
    data.assign(blob.begin() + reader.Position(), blob.end());
  });
}

CCalibrator* CCalibrator::Deserialize(const Blob& blob) {
  // Only a blob of exactly these four bytes matches. The caller owns the result.
  if (blob == BlobOfNoCalibration()) return new CCalibrator();
  return MakeCalibrator(CCalibratorImp::CreateFromBlob(blob));
}

CCalibrator* CCalibrator::Deserialize(unsigned short type, unsigned short flags, const Blob& data) {
  Blob blob;
  AppendLittleEndian(blob, type, flags, data);
  return MakeCalibrator(CCalibratorImp::CreateFromBlob(blob));
}

}  // namespace ZELM::QTX
