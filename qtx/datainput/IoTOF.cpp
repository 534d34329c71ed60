/*
 * Reads and writes the points of a spectrum folder and converts between point index and mass for
 * flight times. SetSpecPath settles the paths and notes whether they exist; LoadSpec then reads
 * the acquisition parameters, the processing parameters and the points, in this order, as later
 * steps rely on or replace values from earlier ones. SaveSpec writes the intensities to a new file
 * next to the old. FillTransRec hands the parameters to a CCoTransTOF, with which CalcMassVector
 * computes a mass for each loaded point.
 */
#include "qtx/datainput/IoTOF.h"

#include <bit>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <span>
#include <variant>

#include "qtx/datainput/internal/TextReader.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::UNSUPPORTED {

using namespace internal;

namespace {

using Point = std::int32_t;
// Points are copied byte for byte between file and memory, without a swap.
static_assert(std::endian::native == std::endian::little);

constexpr double kScaleOfML1 = 1e12;
constexpr double kNoML3 = 1e-32;
// Any larger exponent gives the same zeros and infinities.
constexpr int kLargestExponent = 4096;

// Ties the start of a parameter line to the member that takes its value. The type held by the
// variant decides whether the number is stored as it is or turned into an int.
struct Key {
  std::string_view text;
  std::variant<double CIoTOF::*, int CIoTOF::*> member;
};

// Has a name of its own because ReadParameters also searches for it to recognize a transient.
constexpr std::string_view kLowestFrequency = "##$FR_low=";
constexpr Key kAcquisitionKeys[] = {
    {"##$DW=", &CIoTOF::m_dDW},
    {"##$DELAY=", &CIoTOF::m_dDelay},
    {"##$TD=", &CIoTOF::m_nTD},
    {"##$ML1=", &CIoTOF::m_dML1},
    {"##$ML2=", &CIoTOF::m_dML2},
    {"##$ML3=", &CIoTOF::m_dML3},
    {"##$Parent=", &CIoTOF::m_dParent},
    {"##$Urefl=", &CIoTOF::m_dUrefl},
    {"##$RefFull=", &CIoTOF::m_dRefFull},
    {"##$TVaul=", &CIoTOF::m_dTVaul},
    {kLowestFrequency, &CIoTOF::m_dFRLow},
    {"##$SW_h=", &CIoTOF::m_dSWh},
    {"##$BYTORDA=", &CIoTOF::m_nByteOrderRaw},
    {"##$Calmet=", &CIoTOF::m_nCalmet},
    {"##$NC=", &CIoTOF::m_nNC},
    {"##$DM=", &CIoTOF::m_nDM},
};
constexpr Key kProcessingKeys[] = {
    {"##$NC_proc", &CIoTOF::m_nNCProc},
    {"##$BYTORDP=", &CIoTOF::m_nByteOrderProcessed},
    {"##$DM=", &CIoTOF::m_nDM},
};
// Kept apart from the other processing keys, since it replaces TD and must be skipped for a
// transient.
constexpr Key kProcessedSize[] = {{"##$SI=", &CIoTOF::m_nTD}};

// Members without a matching line keep their value, and of several matching lines the last one
// counts. Numbers beyond the range of an int stop at its limits.
void ReadKeys(std::string_view line, std::span<const Key> keys, CIoTOF& folder) {
  for (const auto& [text, member] : keys) {
    const auto value = ValueOfKey(line, text);
    if (!value) continue;
    if (const auto* number = std::get_if<double CIoTOF::*>(&member)) {
      folder.** number = NumberIn(*value);
    } else {
      folder.*std::get<int CIoTOF::*>(member) = SaturatingCast<int>(NumberIn(*value));
    }
  }
}

// The error code keeps the file system from throwing; a path that can't be examined counts as
// missing.
bool Exists(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::exists(NativePath(path.c_str()), ignored);
}

// Adding a half and cutting off would move every negative whole number up by one.
Point ToPoint(double value) {
  // 10.6 becomes 11 and -10.6 becomes -10, while -3 stays -3. Values beyond 32 bits stop at the
  // nearest limit.
  return SaturatingCast<Point>(value == std::trunc(value) ? value : value + 0.5);
}

}  // namespace

// Flight time is the root of mass * 1e12 / ML1, plus ML3 * mass if there is an ML3. For ML1 1e6,
// ML2 and ML3 0, delay 20000 and DW 1, a mass of 400 flies 20000 and so has index 0. Results in
// front of the first point become 0, with a message.
double CCoTransTOF::mass2index(double mass) const {
  assert(p_dta.m_is_ok);
  const double root = std::sqrt(std::abs(mass) * kScaleOfML1 / p_dta.m_dML1);
  const double flight = std::abs(p_dta.m_dML3) < kNoML3 ? std::copysign(root, mass)
                                                        : root + p_dta.m_dML3 * std::abs(mass);
  const double index = (flight + p_dta.m_dML2 - p_dta.m_nDelay) / p_dta.m_dDW;
  if (!(index < 0.0)) return index;
  std::cerr << "mass2index: Index ist " << index << " < 0.0 !! \n";
  return 0.0;
}

double CCoTransTOF::index2mass(double index) const {
  assert(p_dta.m_is_ok);
  const double flight = p_dta.m_dDW * index + p_dta.m_nDelay - p_dta.m_dML2;
  if (std::abs(p_dta.m_dML3) < kNoML3) {
    // Multiplying by the absolute value keeps the sign of the flight time, so a time below zero
    // shows as a negative mass and is answered with 0.
    const double mass = p_dta.m_dML1 * flight * std::abs(flight) / kScaleOfML1;
    if (!(mass < 0.0)) return mass;
    std::cerr << "index2mass: Index ist " << mass << " < 0.0 !! \n";
    return 0.0;
  }
  const double slopeSquared = kScaleOfML1 / p_dta.m_dML1;
  // With r as the root of the mass, flight = slope * r + ML3 * r * r has to be solved for r. A
  // negative discriminant means that no mass has this flight time.
  const double discriminant = slopeSquared + 4.0 * flight * p_dta.m_dML3;
  if (discriminant < 0.0) {
    std::cerr << "CCoTransTOF::index2mass, neg. operand for sqrt. " << discriminant << '\n';
    return 0.0;
  }
  // This form of the solution doesn't subtract two nearly equal roots, which would cost digits for
  // a small ML3. For ML1 1e6, ML3 -0.01 and a flight of 19801.5, r is about 19.805 and the mass
  // about 392.25.
  const double root = 2.0 * flight / (std::sqrt(discriminant) + std::sqrt(slopeSquared));
  return root * root;
}

CIoTOF::CIoTOF(std::string unused1, std::string unused2, std::string rawPath,
               std::string processingNumber)
    : m_vConstructorArguments{unused1, unused2, rawPath, processingNumber} {
  SetSpecPath(unused1, unused2, rawPath, processingNumber);
}

// The first two arguments play no part. The raw path is tested first, so its code is returned when
// both are missing. The outcome is also kept in m_bGood, which loading and saving check.
int CIoTOF::SetSpecPath(std::string, std::string, std::string rawPath,
                        std::string processingNumber) {
  m_sRawPath = rawPath;
  m_sProcPath = rawPath + "\\pdata\\" + processingNumber;
  const int status = !Exists(m_sRawPath)    ? CQTXError::IOTOF_RAWPATH
                     : !Exists(m_sProcPath) ? CQTXError::IOTOF_PROCPATH
                                            : CQTXError::QTX_OK;
  m_bGood = status == CQTXError::QTX_OK;
  return status;
}

void CIoTOF::SetParameterPaths() {
  m_sAcqusPath = m_sRawPath + "\\acqus";
  m_sProcsPath = m_sProcPath + "\\procs";
}

std::string CIoTOF::DataPath(bool raw, bool real) const {
  return raw ? m_sRawPath + "\\fid" : m_sProcPath + (real ? "/1r" : "/1i");
}

// With a bracket in the line, the value is what follows it, a closing bracket included; otherwise
// it is the text behind the key with its leading blank. The value is left alone if the key doesn't
// match.
bool CIoTOF::findValueString(std::string_view line, std::string_view key, std::string& value) {
  const auto text = ValueOfKey(line, key);
  if (!text) return false;
  const std::size_t bracket = line.find('<');
  value = bracket != line.npos ? line.substr(bracket + 1) : *text;
  return true;
}

int CIoTOF::LoadSpec(bool raw, bool real) {
  // A load that fails must not leave the points of an earlier one behind.
  m_vIntensities.clear();
  // The parameters have to come first: the points need TD and NC_proc.
  return m_bGood && ReadParameters(raw) && ReadPoints(raw, real) ? CQTXError::QTX_OK
                                                                 : CQTXError::IOTOF_LOADSPEC;
}

bool CIoTOF::ReadParameters(bool raw) {
  SetParameterPaths();
  const auto acquisition = ReadTextFile(m_sAcqusPath.c_str());
  if (!acquisition) return false;
  for (std::string_view text = *acquisition; !text.empty();) {
    const std::string_view line = TakeLine(text);
    ReadKeys(line, kAcquisitionKeys, *this);
    findValueString(line, "##$QTXCal=", m_sQTXCal);
  }

  const auto processing = ReadTextFile(m_sProcsPath.c_str());
  if (!processing) {
    std::cerr << "CIoTOF::LoadSpec(), can't open file " << m_sProcsPath << '\n';
    return false;
  }
  // A transient has another length than its Fourier transform.
  const bool isTransient = raw && acquisition->find(kLowestFrequency) != std::string::npos;
  for (std::string_view text = *processing; !text.empty();) {
    const std::string_view line = TakeLine(text);
    // Runs after the acquisition file, so a DM given here replaces the one from there.
    ReadKeys(line, kProcessingKeys, *this);
    if (!isTransient) ReadKeys(line, kProcessedSize, *this);
    // The blank belongs to the comparison, because the value starts right behind the equals sign.
    if (std::string tilt; findValueString(line, "##$TILT=", tilt)) m_nTilt = tilt == " yes";
  }
  return true;
}

bool CIoTOF::ReadPoints(bool raw, bool real) {
  const auto bytes = ReadFile(DataPath(raw, real).c_str());
  if (!bytes && raw) std::cerr << "Can't open fid: " << DataPath(raw, real) << '\n';
  if (!bytes || m_nTD < 1) return false;
  const int count = std::min<std::size_t>(bytes->size() / sizeof(Point), m_nTD);
  // Raw data may hold exactly half of TD, as with 2 points for a TD of 4; the rest then stays 0.
  // Other short files are refused, and surplus points are ignored.
  if (count < m_nTD && !(raw && count > 0 && count == m_nTD / 2)) {
    std::cerr << "Can't read expected number of data-points" << (raw ? "" : " : ") << count
              << (raw ? "/" + std::to_string(m_nTD) : "") << '\n';
    return false;
  }
  // An NC_proc of 2 multiplies by 4. An exponent too large for a double gives infinity, and a
  // point of 0 times that would be NaN, so such a folder is refused.
  const double unit = raw ? 1.0 : std::ldexp(1.0, m_nNCProc);
  if (!std::isfinite(unit)) return false;
  // Memory is taken after TD has been held against the size of the file, so a huge TD in a damaged
  // folder costs nothing.
  m_vIntensities.resize(m_nTD);
  for (int i = 0; i < count; ++i) {
    Point point;
    std::memcpy(&point, bytes->data() + i * sizeof(Point), sizeof(Point));
    m_vIntensities[i] = point * unit;
  }
  return true;
}

// The existing data file isn't touched. The paths are set here as well, so no load is needed
// beforehand.
int CIoTOF::SaveSpec(bool raw, bool real) {
  if (!m_bGood) return CQTXError::IOTOF_LOADSPEC;
  SetParameterPaths();
  const std::string path = DataPath(raw, real) + ".new";
  std::ofstream file = OpenForWriting(path.c_str());
  if (!file.is_open()) {
    std::cerr << "Can't open fid: " << path << '\n';
    return CQTXError::IOTOF_LOADSPEC;
  }
  // The lower limit keeps the negation from overflowing for the smallest int. The exponent applies
  // to raw data too: 12 with an exponent of 2 is written as 3.
  const int exponent = -std::max(m_nNCProc, -kLargestExponent);
  std::vector<Point> points;
  points.reserve(m_vIntensities.size());
  for (const double intensity : m_vIntensities)
    points.push_back(ToPoint(std::ldexp(intensity, exponent)));
  if (!points.empty())
    file.write(reinterpret_cast<const char*>(points.data()), points.size() * sizeof(Point));
  // Closing flushes the buffer, so a full disk may show up just here. The state of the stream must
  // be tested afterwards.
  file.close();
  if (file) return CQTXError::QTX_OK;

  std::error_code hasNoSize;
  const auto written = std::filesystem::file_size(NativePath(path.c_str()), hasNoSize);
  std::cerr << "Can't write expected number of data-points"
            << (hasNoSize ? 0 : written / sizeof(Point)) << '/' << points.size() << '\n';
  return CQTXError::IOTOF_LOADSPEC;
}

void CIoTOF::FillTransRec(CoTransRecTOF& constants) const {
  // The values are matched by position, so their order must follow the fields of the record. The
  // delay loses its fraction as it does for the calibrators, which keeps both ways to a mass in
  // agreement.
  constants = {m_nTD,
               m_dDW,
               m_dML1,
               m_dML2,
               m_dML3,
               m_dTVaul,
               m_dParent,
               m_dRefFull,
               m_dUrefl,
               0,
               SaturatingCast<int>(m_dDelay),
               true};
}

void CIoTOF::CalcMassVector(const CCoTransTOF& transform) {
  m_vMasses.resize(m_vIntensities.size());
  // The qualified name calls this class's own formula even if a derived object is passed.
  for (std::size_t i = 0; i < m_vMasses.size(); ++i)
    m_vMasses[i] = transform.CCoTransTOF::index2mass(i);
}

}  // namespace ZELM::QTX::UNSUPPORTED
