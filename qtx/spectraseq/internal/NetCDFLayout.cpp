/*
 * Walks a classic netCDF header from front to back and works out how many rows of each variable
 * the file has room for. HeaderReader takes the numbers in the order in which the format stores
 * them, so no read may be moved or left out. Require throws Damaged at the first impossible value,
 * and NetCDFLayout::Read turns that into an empty result. Rows are cut to the file's length at the
 * end, because the distance between records depends on all record variables.
 */
#include "qtx/spectraseq/internal/NetCDFLayout.h"

#include <algorithm>
#include <vector>

namespace ZELM::QTX::internal {
namespace {

constexpr std::uint64_t kMagic = 'C' << 16 | 'D' << 8 | 'F';
constexpr std::uint64_t kDimensionList = 10, kVariableList = 11, kAttributeList = 12;
// The library's limits.
constexpr std::uint64_t kLongestName = 256, kMostDimensions = 1024, kMostEntries = 8192;
// The format's counts are signed 32-bit numbers, so one with the top bit set is refused.
constexpr std::uint64_t kLargestCount = 0x7fffffff;
constexpr std::uint64_t kLargestRow = std::uint64_t{1} << 32;  // bytes

struct Damaged {};

void Require(bool condition) {
  if (!condition) throw Damaged();
}

// Names and values are filled up to four bytes: 5 becomes 8, and 8 stays 8.
std::uint64_t Padded(std::uint64_t bytes) { return (bytes + 3) / 4 * 4; }

// The parts of a header, whose numbers are big-endian.
class HeaderReader {
 public:
  explicit HeaderReader(std::istream& file)
      : m_file(file), m_size(file.seekg(0, std::ios::end).tellg()) {
    file.seekg(0);
  }

  std::uint64_t FileSize() const { return m_size; }

  std::uint64_t Number(int bytes) {
    std::uint64_t number = 0;
    // At the end of the file get() returns -1 and the stream stays failed, so one check after the
    // loop is enough, and it also catches an earlier read that was cut short.
    for (int i = 0; i < bytes; ++i) number = number << 8 | m_file.get();
    Require(m_file.good());
    return number;
  }
  std::uint64_t Count(std::uint64_t most = kLargestCount) {
    const std::uint64_t count = Number(4);
    Require(count <= most);
    return count;
  }
  std::uint64_t ListLength(std::uint64_t tag, std::uint64_t most) {
    const std::uint64_t found = Number(4);
    Require(found == tag || found == 0);
    // A tag of 0 stands for an absent list, whose count must then be 0 too.
    return Count(found == tag ? most : 0);
  }
  std::string Name() {
    const std::uint64_t length = Count(kLongestName);
    std::string name(Padded(length), '\0');
    // The padding has to be read as well, or the next number would start inside it. A name of 5
    // letters takes 8 bytes and is then cut back to 5.
    m_file.read(name.data(), name.size());
    name.resize(length);
    Require(length > 0 && name.find('\0') == name.npos);
    return name;
  }
  std::uint64_t SizeOfType() {
    constexpr std::uint64_t kSizes[] = {0, 1, 1, 2,
                                        4, 4, 8};  // byte, char, short, int, float, double
    // Code 0 is no type; its size of 0 makes the next check fail.
    const std::uint64_t size = kSizes[Count(std::size(kSizes) - 1)];
    Require(size > 0);
    return size;
  }
  // One that reaches past the end of the file fails the number that follows it.
  void SkipAttributes() {
    for (auto left = ListLength(kAttributeList, kMostEntries); left > 0; --left) {
      Name();
      // The type precedes the count in the file. It is read in a statement of its own because the
      // operands of a product may be evaluated in either order.
      const std::uint64_t size = SizeOfType();
      m_file.ignore(Padded(size * Count()));
    }
  }

 private:
  std::istream& m_file;
  std::uint64_t m_size;
};

// Where a variable lies. The rows of all record variables, whose first dimension is the unlimited
// one, take turns.
struct Extent {
  NetCDFLayout::Variable* variable;
  std::uint64_t begin, rowBytes;
  bool isRecord;
};

void CutToFile(const std::vector<Extent>& extents, std::uint64_t fileSize) {
  // A sole record variable has its rows packed without padding, so its stride is the bare row.
  const bool takeTurns = std::ranges::count(extents, true, &Extent::isRecord) > 1;
  std::uint64_t recordBytes = 0;
  for (const Extent& extent : extents) recordBytes += extent.isRecord ? Padded(extent.rowBytes) : 0;
  for (const auto& [variable, begin, rowBytes, isRecord] : extents) {
    const std::uint64_t stride = isRecord && takeTurns ? recordBytes : rowBytes;
    // The minimum keeps the unsigned difference from wrapping when a variable begins past the end.
    const std::uint64_t room = fileSize - std::min(begin, fileSize);
    // The last row needs its own bytes but not a full stride. With 60 bytes of room, rows of 6 and
    // a stride of 16, (60 - 6) / 16 + 1 gives 4 rows.
    variable->rows = std::min(variable->rows, room < rowBytes ? 0 : (room - rowBytes) / stride + 1);
  }
}

NetCDFLayout ReadLayout(HeaderReader header) {
  Require(header.Number(3) == kMagic);
  const std::uint64_t version = header.Number(1);
  Require(version == 1 || version == 2);
  const std::uint64_t records = header.Count();

  NetCDFLayout layout;
  std::vector<std::uint64_t> lengths(
      header.ListLength(kDimensionList, kMostDimensions));  // 0: unlimited
  for (std::uint64_t& length : lengths) {
    const std::string name = header.Name();
    length = header.Count();
    // The map gets the number of records for an unlimited dimension, while lengths keeps the 0 by
    // which record variables are recognised below. A repeated name is refused.
    Require(layout.dimensions.emplace(name, length == 0 ? records : length).second);
  }
  header.SkipAttributes();

  std::vector<Extent> extents(header.ListLength(kVariableList, kMostEntries));
  for (int id = 0; Extent & extent : extents) {
    const std::string name = header.Name();
    // Without dimensions, a variable keeps one row of one value.
    NetCDFLayout::Variable variable{id++, header.Count(kMostDimensions), 1, 1};
    for (std::size_t i = 0; i < variable.rank; ++i) {
      const std::uint64_t dimension = header.Count();
      Require(dimension < lengths.size());
      const std::uint64_t length = lengths[dimension];
      if (i == 0) {
        extent.isRecord = length == 0;
        variable.rows = extent.isRecord ? records : length;
      } else {
        variable.columns *= length;
        // An unlimited dimension is refused anywhere but first. Checking after each factor keeps
        // the product from overflowing: at most 2^32 times a length below 2^31 fits into 64 bits.
        Require(length > 0 && variable.columns <= kLargestRow);
      }
    }
    header.SkipAttributes();
    extent.rowBytes = variable.columns * header.SizeOfType();
    header.Number(4);  // the size, which follows from the above
    extent.begin = header.Number(version == 1 ? 4 : 8);
    const auto [entry, isNew] = layout.variables.emplace(name, variable);
    Require(isNew);
    // Entries of a std::map stay in place while others are added, so the pointer holds until
    // CutToFile uses it.
    extent.variable = &entry->second;
  }
  CutToFile(extents, header.FileSize());
  return layout;
}

}  // namespace

std::optional<NetCDFLayout> NetCDFLayout::Read(std::istream& file) {
  try {
    return ReadLayout(HeaderReader(file));
  } catch (const Damaged&) {
    return std::nullopt;
  }
}

const NetCDFLayout::Variable* NetCDFLayout::Find(const std::string& name, std::size_t rank) const {
  const auto entry = variables.find(name);
  return entry != variables.end() && entry->second.rank == rank ? &entry->second : nullptr;
}

}  // namespace ZELM::QTX::internal
