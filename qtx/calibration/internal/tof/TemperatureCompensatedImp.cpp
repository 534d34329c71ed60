/*
 * Writes and reads temperature-compensated calibrations as little-endian binary records, each
 * writer paired with a reader that takes the same fields in the same order. The first class stores
 * one temperature in a record of fixed layout and moves several into an extension block, which is
 * read after the record and replaces what the record gave. The second stores its arrays right
 * behind the fixed fields and needs no extension. Reading ends in m_current.Init, and reference
 * records fill m_key as well.
 */
#include "qtx/calibration/internal/tof/TemperatureCompensatedImp.h"

#include <cstdint>

#include "qtx/calibration/internal/RecordArrays.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using First = CTOFTemperatureCompensatedCalibrationConstants;
using Second = CTOF2TemperatureCompensatedCalibrationConstants;
using Vector = std::vector<double>;

// Most records do not hold the mode itself, but one of these.
enum ModeCode : std::uint32_t { kTemperaturesOnly = 0, kCompensating = 1, kNoTemperatures = 255 };

// Loses detail: all compensating modes share one code, and whatever is neither compensating nor
// TEMPERATURES_ONLY becomes 255.
template <class Constants>
std::uint32_t CodeOfMode(const Constants& constants) {
  if (Constants::Compensates(constants.m_nCompensationMode)) return kCompensating;
  return constants.m_nCompensationMode == Constants::TEMPERATURES_ONLY ? kTemperaturesOnly
                                                                       : kNoTemperatures;
}

// The caller names the mode that stands for all compensating ones, as the code cannot tell them
// apart. Unknown codes read as NO_TEMPERATURES.
template <class Mode>
Mode ModeOfCode(std::uint32_t code, Mode compensating) {
  if (code == kCompensating) return compensating;
  return code == kTemperaturesOnly ? Mode::TEMPERATURES_ONLY : Mode::NO_TEMPERATURES;
}

// An empty list is stored as 0.0, because the record has a fixed place for the value.
double FirstOf(const Vector& values) { return values.empty() ? 0.0 : values.front(); }

// A block of the extension starts with a magic number and its size.
constexpr std::uint16_t kTemperaturesMagic = 0xCFA0;
constexpr std::uint16_t kReferenceMagic = 0xCFA1;
constexpr std::uint16_t kUnused = 0;

// Stops the reading before sizes and offsets of a foreign block are used.
void RequireMagic(std::uint16_t magic, std::uint16_t expected) {
  if (magic != expected) throw CQTXBaseException(CQTXBaseException::UNKNOWN_EXTENSION_MAGIC);
}

}  // namespace

void CTOFTemperatureCompensatedCalibImp::DoSerialize(Blob& blob) const {
  m_current.m_TOFConstants.AppendFields(blob);
  AppendLittleEndian(blob, CodeOfMode(m_current), FirstOf(m_current.m_vdMeasTemperature));
}

void CTOFTemperatureCompensatedCalibImp::DoDeserialize(LittleEndianReader& record) {
  CTOFCalibrationConstants constants;
  std::uint32_t code;
  double temperature;
  constants.ReadFields(record);
  record.Read(code, temperature);
  // The result always has one temperature, even if none was stored, and a compensating mode comes
  // back as FIRST_SENSOR. An extension corrects both.
  m_current.Init(constants, {temperature}, ModeOfCode(code, First::FIRST_SENSOR));
}

void CTOFTemperatureCompensatedCalibImp::DoSerializeExtension(Blob& blob) const {
  const Vector& temperatures = m_current.m_vdMeasTemperature;
  // The record already holds a single temperature, so the blob gets no block.
  if (temperatures.size() <= 1) return;
  // The fixed fields take 20 bytes: 2 + 2 + 4 + 4 + 4 + 2 + 2. A field added below has to be
  // counted here.
  ArrayOffsets offsets(20);
  // Needs its own statement before the write. End() depends on this call, and the order in which
  // arguments are evaluated is not fixed. Three temperatures start at 20 and end the block at 44.
  const std::uint32_t offset = offsets.Next(temperatures);
  AppendLittleEndian(blob, kTemperaturesMagic, kUnused, offsets.End(),
                     std::int32_t{m_current.m_nCompensationMode}, offset,
                     StoredCount(temperatures.size()), kUnused, temperatures);
}

void CTOFTemperatureCompensatedCalibImp::DoDeserializeExtension(LittleEndianReader& block) {
  // No block is normal for one sensor, and what the record gave stays in place.
  if (block.Remaining() == 0) return;
  // Offsets and size in the block count from its magic number, not from the start of the blob.
  const std::size_t start = block.Position();
  std::uint16_t magic, unused, count;
  std::uint32_t size, offset;
  std::int32_t mode;
  block.Read(magic, unused, size, mode, offset, count, unused);
  RequireMagic(magic, kTemperaturesMagic);
  // Keeps the constants that DoDeserialize has read, so the record must come first. The mode is
  // stored in full here, not as a code.
  m_current.Init(m_current.m_TOFConstants, block.ReadArray<double>(start, offset, count),
                 First::Mode(mode));
  // Goes to the stored end of the block, wherever the array reading has left the position.
  block.Seek(start + size);
}

// Readers of the record alone see two sensors as one that has the effect of both.
void CTOFTemperatureCompensatedCalibImp::DoSerializeAsRefBlob(Blob& blob,
                                                              const ReferenceKey& key) const {
  const Vector& coefficients = m_current.m_vdTempCoefficient;
  AppendReferenceConstants(blob);
  // The code comes before the key here, but after it in the records of the second class.
  AppendLittleEndian(blob, CodeOfMode(m_current));
  key.AppendTo(blob);
  // Two coefficients such as 0.5 and 0.25 are stored as 0.75. With any other number the first one
  // is stored, or 0.0 if there is none.
  AppendLittleEndian(
      blob, FirstOf(m_current.m_vdRefTemperature),
      coefficients.size() == 2 ? coefficients[0] + coefficients[1] : FirstOf(coefficients));
}

void CTOFTemperatureCompensatedCalibImp::DoDeserializeRef(LittleEndianReader& record) {
  CTOFCalibrationConstants constants;
  std::uint32_t code;
  double temperature, coefficient;
  constants.ReadFields(record);
  record.Read(code);
  m_key = ReferenceKey::ReadFrom(record);
  record.Read(temperature, coefficient);
  // The one stored temperature is passed for both temperature arguments, so the state read starts
  // without a difference between them.
  m_current.Init(constants, true, ModeOfCode(code, First::FIRST_SENSOR), {temperature},
                 {temperature}, {coefficient});
}

void CTOFTemperatureCompensatedCalibImp::DoSerializeRefExtension(Blob& blob) const {
  if (m_current.m_vdMeasTemperature.size() <= 1) return;
  const Vector& temperatures = m_current.m_vdRefTemperature;
  const Vector& coefficients = m_current.m_vdTempCoefficient;
  // The fixed fields take 28 bytes. Both Next calls have to run in the order in which the arrays
  // are written, and before End().
  ArrayOffsets offsets(28);
  const std::uint32_t ofTemperatures = offsets.Next(temperatures);
  const std::uint32_t ofCoefficients = offsets.Next(coefficients);
  AppendLittleEndian(blob, kReferenceMagic, kUnused, offsets.End(),
                     std::uint16_t{m_current.m_bTempCompensated}, kUnused,
                     std::int32_t{m_current.m_nCompensationMode}, ofTemperatures, ofCoefficients,
                     StoredCount(temperatures.size()), StoredCount(coefficients.size()),
                     temperatures, coefficients);
}

void CTOFTemperatureCompensatedCalibImp::DoDeserializeRefExtension(LittleEndianReader& block) {
  if (block.Remaining() == 0) return;
  const std::size_t start = block.Position();
  std::uint16_t magic, unused, isCompensated, temperatureCount, coefficientCount;
  std::uint32_t size, ofTemperatures, ofCoefficients;
  std::int32_t mode;
  block.Read(magic, unused, size, isCompensated, unused, mode, ofTemperatures, ofCoefficients,
             temperatureCount, coefficientCount);
  RequireMagic(magic, kReferenceMagic);
  const Vector temperatures = block.ReadArray<double>(start, ofTemperatures, temperatureCount);
  // As in the record, the same temperatures go in twice. The flag comes from the block, whereas
  // DoDeserializeRef sets it to true.
  m_current.Init(m_current.m_TOFConstants, isCompensated != 0, First::Mode(mode), temperatures,
                 temperatures, block.ReadArray<double>(start, ofCoefficients, coefficientCount));
  block.Seek(start + size);
}

void CTOF2TemperatureCompensatedCalibImp::DoSerialize(Blob& blob) const {
  const Vector& temperatures = m_current.m_vdMeasTemperature;
  m_current.m_TOFConstants.AppendFields(blob);
  // The mode is stored as it is, so nothing is lost. This call writes 12 bytes of fixed fields,
  // which belong to the 68 before the array.
  AppendLittleEndian(blob, std::int32_t{m_current.m_nCompensationMode},
                     ArrayOffsets(68).Next(temperatures), StoredCount(temperatures.size()), kUnused,
                     temperatures);
}

void CTOF2TemperatureCompensatedCalibImp::DoDeserialize(LittleEndianReader& record) {
  // Taken before the first read, because the stored offset counts from the start of the record.
  const std::size_t start = record.Position();
  CTOF2CalibrationConstants constants;
  std::int32_t mode;
  std::uint32_t offset;
  std::uint16_t count, unused;
  constants.ReadFields(record);
  record.Read(mode, offset, count, unused);
  m_current.Init(constants, record.ReadArray<double>(start, offset, count), Second::Mode(mode));
}

void CTOF2TemperatureCompensatedCalibImp::DoSerializeAsRefBlob(Blob& blob,
                                                               const ReferenceKey& key) const {
  const Vector& temperatures = m_current.m_vdRefTemperature;
  const Vector& coefficients = m_current.m_vdTempCoefficient;
  // The 80 bytes cover the reference constants, the key and 20 bytes of fields. A change to any of
  // them moves the arrays and has to change this number.
  ArrayOffsets offsets(80);
  const std::uint32_t ofTemperatures = offsets.Next(temperatures);
  const std::uint32_t ofCoefficients = offsets.Next(coefficients);
  AppendReferenceConstants(blob);
  key.AppendTo(blob);
  // The zero is widened to four bytes to match the std::uint32_t that DoDeserializeRef skips.
  AppendLittleEndian(blob, std::uint32_t{kUnused}, CodeOfMode(m_current), ofTemperatures,
                     ofCoefficients, StoredCount(temperatures.size()),
                     StoredCount(coefficients.size()), temperatures, coefficients);
}

void CTOF2TemperatureCompensatedCalibImp::DoDeserializeRef(LittleEndianReader& record) {
  const std::size_t start = record.Position();
  CTOF2CalibrationConstants constants;
  std::uint32_t unused, code, ofTemperatures, ofCoefficients;
  std::uint16_t temperatureCount, coefficientCount;
  constants.ReadFields(record);
  m_key = ReferenceKey::ReadFrom(record);
  record.Read(unused, code, ofTemperatures, ofCoefficients, temperatureCount, coefficientCount);
  const Vector temperatures = record.ReadArray<double>(start, ofTemperatures, temperatureCount);
  // The code does not say which sensors compensated, so a compensating record comes back as
  // ALL_SENSORS.
  m_current.Init(constants, true, ModeOfCode(code, Second::ALL_SENSORS), temperatures, temperatures,
                 record.ReadArray<double>(start, ofCoefficients, coefficientCount));
}

}  // namespace ZELM::QTX
