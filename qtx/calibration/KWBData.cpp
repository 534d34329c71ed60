/*
 * Keeps a correction polynomial with its mass range and use flag, and turns them into a binary
 * record or a text form and back. The binary record leaves out the order, because reading one goes
 * through the constructor, which derives it again. The text form holds the order and takes it over
 * as it stands.
 */
#include "qtx/calibration/KWBData.h"

#include <cstdint>
#include <string>

#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/LittleEndian.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/TaggedText.h"

namespace ZELM::QTX {

using namespace internal;

// Three coefficients give order 2. The test for none keeps the unsigned 0 - 1 from wrapping. A bad
// range or coefficient does not clear the use flag here, so that CheckCalibData() can report it.
CKWBData::CKWBData(const std::vector<double>& coefficients, double c2, double c0,
                   double minimumMass, double maximumMass, bool use)
    : m_order(coefficients.empty() ? 0 : static_cast<unsigned int>(coefficients.size() - 1)),
      m_coefficients(coefficients),
      m_c2(c2),
      m_c0(c0),
      m_minimumMass(minimumMass),
      m_maximumMass(maximumMass),
      m_use(use && !coefficients.empty()) {}

void CKWBData::Get_Data(unsigned int& order, std::vector<double>& coefficients, double& c2,
                        double& c0, double& minimumMass, double& maximumMass, bool& use) const {
  order = m_order;
  coefficients = m_coefficients;
  c2 = m_c2;
  c0 = m_c0;
  minimumMass = m_minimumMass;
  maximumMass = m_maximumMass;
  use = m_use;
}

// A NaN limit fails the comparison, and equal limits pass as a range of one mass.
bool CKWBData::IsUsable() const {
  return !m_coefficients.empty() && m_minimumMass <= m_maximumMass && AllFinite(m_coefficients);
}

CQTXError::ERRORCODES CKWBData::CheckCalibData() const {
  return m_use && !IsUsable() ? CQTXError::CALIBRATOR_DATAINVALID : CQTXError::QTX_OK;
}

void CKWBData::Serialize(Bytes& blob) const {
  // Four doubles (32 bytes), the flag and a filler byte (2), the 16-bit count (2) and this size
  // itself (4) make 40.
  constexpr std::uint32_t kSizeWithoutCoefficients = 40;
  AppendLittleEndian(blob, m_c0, m_c2, m_minimumMass, m_maximumMass, m_use, std::uint8_t{0},
                     StoredCount(m_coefficients.size()), kSizeWithoutCoefficients, m_coefficients);
}

CKWBData::Bytes::const_iterator CKWBData::Deserialize(Bytes::const_iterator,
                                                      Bytes::const_iterator position,
                                                      Bytes::const_iterator end) {
  LittleEndianReader record({position, end});
  double c0, c2, minimumMass, maximumMass;
  bool use;
  std::uint8_t unused;
  std::uint16_t count;
  std::uint32_t size;
  // The order must match Serialize(), with c0 before c2. The size is read only to get past it; the
  // count alone tells how many coefficients follow.
  record.Read(c0, c2, minimumMass, maximumMass, use, unused, count, size);
  *this = CKWBData(record.ReadVector<double>(count), c2, c0, minimumMass, maximumMass, use);
  return position + record.Position();
}

std::ostream& operator<<(std::ostream& out, const CKWBData& data) {
  WriteText(out, "", "V1.0CKWBData", "", "Order", data.m_order, "vCoeff", data.m_coefficients, "c2",
            data.m_c2, "c0", data.m_c0, "minMass", data.m_minimumMass, "maxMass",
            data.m_maximumMass, "bUse", data.m_use, "endCKWBData");
  return out;
}

std::istream& operator>>(std::istream& in, CKWBData& data) {
  if (ReadWord(in) == "V1.0CKWBData") {
    std::string label;
    // The labels are read but not compared, so values are assigned purely by their place in the
    // text.
    ReadText(in, label, data.m_order, label, data.m_coefficients, label, data.m_c2, label,
             data.m_c0, label, data.m_minimumMass, label, data.m_maximumMass, label, data.m_use);
    if (ReadWord(in) == "endCKWBData") return in;
  }
  // Some members may already hold new values here, so a caller that catches the exception must not
  // find them in use.
  data.m_use = false;
  throw CQTXSerializeException(CQTXBaseException::KWB_INCOMPLETE);
}

}  // namespace ZELM::QTX
