#pragma once

#include <cstdint>
#include <istream>
#include <map>
#include <optional>
#include <string>

namespace ZELM::QTX::internal {

// What a classic netCDF file really holds. The netCDF library believes every count in a header, and
// reads zeros past the end of a file. So the header is walked here first, against the file's
// length.
struct NetCDFLayout {
  struct Variable {
    int id;
    std::size_t rank;
    std::uint64_t rows;     // along the first dimension, as far as they lie inside the file
    std::uint64_t columns;  // values in a row
  };

  std::map<std::string, std::uint64_t> dimensions;
  std::map<std::string, Variable> variables;

  // Nothing unless the stream starts with a sound header, with offsets of 32 or 64 bits.
  static std::optional<NetCDFLayout> Read(std::istream& file);

  // Null unless there is such a variable with that many dimensions.
  const Variable* Find(const std::string& name, std::size_t rank) const;
};

}  // namespace ZELM::QTX::internal
