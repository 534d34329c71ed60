#include "qtx/foundation/internal/Files.h"

#include <algorithm>
#include <filesystem>
#include <locale>

namespace ZELM::QTX::internal {

std::string NativePath(const char* name) {
  std::string path = name != nullptr ? name : "";
  std::ranges::replace(path, '\\', '/');
  return path;
}

std::ifstream OpenForReading(const char* name) {
  const std::string path = NativePath(name);
  std::ifstream file;
  file.imbue(std::locale::classic());
  std::error_code ignored;
  file.open(std::filesystem::is_directory(path, ignored) ? "" : path, std::ios::binary);
  return file;
}

std::ofstream OpenForWriting(const char* name, std::ios::openmode mode) {
  std::ofstream file;
  file.imbue(std::locale::classic());
  file.open(NativePath(name), mode | std::ios::binary);
  return file;
}

std::optional<std::string> ReadFile(const char* name) {
  std::ifstream file = OpenForReading(name);
  if (!file.is_open()) return std::nullopt;
  std::error_code hasNoSize;  // as pipes do
  const auto size = std::filesystem::file_size(NativePath(name), hasNoSize);
  std::string bytes(hasNoSize ? 4096 : size + 1, '\0');
  std::size_t count = 0;
  while (file.read(bytes.data() + count, bytes.size() - count)) {
    count = bytes.size();
    bytes.resize(2 * count);
  }
  if (file.bad()) return std::nullopt;
  bytes.resize(count + file.gcount());
  return bytes;
}

std::optional<std::string> ReadTextFile(const char* name) {
  constexpr char kControlZ = 26;
  std::optional<std::string> file = ReadFile(name);
  if (!file) return file;
  std::string& text = *file;
  text.resize(std::min(text.find(kControlZ), text.size()));
  std::size_t kept = std::min(text.find('\r'), text.size());
  for (std::size_t i = kept; i < text.size(); ++i) {
    if (text[i] != '\r' || text[i + 1] != '\n') text[kept++] = text[i];
  }
  text.resize(kept);
  return file;
}

std::string_view TakeLine(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find('\n'));
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  return line;
}

}  // namespace ZELM::QTX::internal
