/*
 * Turns calibrators into byte blobs and rebuilds them. Both Serialize overloads and CreateFromBlob
 * go through the parts in the same order, so a change to one side needs the same change on the
 * other. The shared table kBlobTypes links the code in the header to a calibration class and to
 * its plain or reference form. What depends on the class is left to the Do... methods, which
 * CreateFromBlob can call only once the code has picked the object.
 */
#include <algorithm>
#include <cstdint>

#include "qtx/calibration/internal/CalibrationKinds.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/foundation/QTXBaseException.h"

// A blob is a header (type code, and 1 when there is a KWB record), the record of the constants,
// the KWB record, and the extension: a fixed part with the calibration modes, and what the type
// adds. Readers accept blobs without extension, and skip what they do not know at the end of one.

namespace ZELM::QTX {

using namespace internal;

namespace {

// When writing, class and isReference together select the code; when reading, the code alone gives
// both back. TOF is 1 as a plain blob and 4 as a reference blob, so codes must stay unique.
struct BlobType {
  std::uint16_t code;
  CCalibrationConstants::E_CALIB_CLASSES calibration;
  bool isReference = false;
};

constexpr BlobType kBlobTypes[] = {
    {1, CCalibrationConstants::TOF},
    {2, CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED, true},
    {3, CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED},
    {4, CCalibrationConstants::TOF, true},
    {6, CCalibrationConstants::PSD},
    {7, CCalibrationConstants::VAUL},
    {8, CCalibrationConstants::VAUL2},
    {9, CCalibrationConstants::TOF2},
    {10, CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED},
    {11, CCalibrationConstants::TOF2, true},
    {12, CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED, true},
    {257, CCalibrationConstants::ICR},
    {258, CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION},
    {4097, CCalibrationConstants::ION_TRAP},
    {4098, CCalibrationConstants::LINEAR},
};
// CreateFromBlob accepts this code and returns null. It has no row in the table, so Serialize
// never writes it.
constexpr std::uint16_t kNoCalibration = 0xFFFF;

constexpr std::uint16_t kExtensionMagic = 0xBFAC;
// Written as zeros and read past, which makes the fixed part 24 bytes long: 2 + 2 + 4 + 4 + 12.
constexpr std::size_t kUnusedExtensionBytes = 12;

std::uint16_t TypeCode(const CCalibratorImp& imp, bool isReference) {
  const auto calibration = imp.GetCalibConstantsRef()->GetClassID();
  const auto* type = std::ranges::find_if(kBlobTypes, [&](const BlobType& candidate) {
    return candidate.calibration == calibration && candidate.isReference == isReference;
  });
  if (type != std::end(kBlobTypes)) return type->code;
  throw CQTXBaseException(CQTXBaseException::REFCALIBKEY_NOT_IMPLEMENTED);
}

void StartBlob(std::vector<unsigned char>& blob, const CCalibratorImp& imp, bool isReference) {
  // The old content goes first, so a type without a code leaves the blob empty.
  blob.clear();
  AppendLittleEndian(blob, TypeCode(imp, isReference), std::uint16_t{imp.KWB_IsSet()});
}

}  // namespace

void CCalibratorImp::Serialize(Blob& blob) const {
  StartBlob(blob, *this, false);
  DoSerialize(blob);
  AppendCorrectionAndModes(blob);
  DoSerializeExtension(blob);
}

void CCalibratorImp::Serialize(Blob& blob, const ReferenceKey& key) const {
  StartBlob(blob, *this, true);
  DoSerializeAsRefBlob(blob, key);
  AppendCorrectionAndModes(blob);
  DoSerializeRefExtension(blob);
}

void CCalibratorImp::AppendCorrectionAndModes(Blob& blob) const {
  // Written exactly when StartBlob has put 1 in the header, since the reader knows of the record
  // by that flag alone.
  if (KWB_IsSet()) GetKWBData().Serialize(blob);
  AppendLittleEndian(blob, kExtensionMagic, std::uint16_t{0}, std::int32_t{GetBaseCalibMode()},
                     std::int32_t{GetCalibMode()}, Blob(kUnusedExtensionBytes));
}

std::unique_ptr<CCalibratorImp> CCalibratorImp::CreateFromBlob(const Blob& blob) {
  LittleEndianReader reader(blob);
  std::uint16_t code, hasCorrection;
  reader.Read(code, hasCorrection);

  std::unique_ptr<CCalibratorImp> imp;
  bool isReference = false;
  if (code == kNoCalibration) {
    reader.Seek(blob.size());
  } else {
    const auto* type = std::ranges::find(kBlobTypes, code, &BlobType::code);
    if (type != std::end(kBlobTypes)) imp = MakeCalibratorImp(type->calibration);
    // Catches an unknown code as well as a class that yields no object. It must precede the use of
    // type, which is the end of the table for an unknown code.
    if (!imp) throw CQTXBaseException(CQTXBaseException::UNKNOWN_CALIBRATOR);
    isReference = type->isReference;
    isReference ? imp->DoDeserializeRef(reader) : imp->DoDeserialize(reader);
  }

  if (hasCorrection > 1) throw CQTXBaseException(CQTXBaseException::UNKNOWN_CALIBRATOR);
  if (hasCorrection == 1) {
    CKWBData correction;
    const auto position = blob.begin() + reader.Position();
    // Deserialize works on iterators into the blob, so the reader is moved to where it stopped.
    reader.Seek(correction.Deserialize(blob.begin(), position, blob.end()) - blob.begin());
    if (imp) imp->SetKWBData(correction);
  }
  if (imp && reader.Remaining() > 0) imp->ReadExtension(reader, isReference);
  return imp;
}

void CCalibratorImp::ReadExtension(LittleEndianReader& reader, bool isReference) {
  std::uint16_t magic, unused;
  std::int32_t baseCalibMode, calibMode;
  reader.Read(magic, unused, baseCalibMode, calibMode);
  reader.ReadVector<std::uint8_t>(kUnusedExtensionBytes);
  // Checked before the setters, so a wrong magic number changes neither mode.
  if (magic != kExtensionMagic) throw CQTXBaseException(CQTXBaseException::UNKNOWN_EXTENSION);
  SetBaseCalibMode(baseCalibMode);
  SetCalibMode(calibMode);
  isReference ? DoDeserializeRefExtension(reader) : DoDeserializeExtension(reader);
}

// Default for types without a reference form; a type with a reference row in kBlobTypes has to
// override this and DoDeserializeRef.
void CCalibratorImp::DoSerializeAsRefBlob(Blob&, const ReferenceKey&) const {
  throw CQTXBaseException(CQTXBaseException::NOT_IMPLEMENTED);
}
void CCalibratorImp::DoDeserializeRef(LittleEndianReader&) {
  throw CQTXBaseException(CQTXBaseException::NOT_IMPLEMENTED);
}

}  // namespace ZELM::QTX
