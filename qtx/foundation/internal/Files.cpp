/*
 * Opens files under normalised names and reads them whole or in blocks. Streams are binary, so
 * line ends arrive untouched and ReadTextFile() alone converts them. TextBlocks carries the start
 * of a cut word over from one call of Next() to the next.
 */
#include "qtx/foundation/internal/Files.h"

#include <algorithm>
#include <filesystem>
#include <locale>

namespace ZELM::QTX::internal {
namespace {

constexpr char kControlZ = 26;

// Pipes have none.
std::optional<std::uintmax_t> SizeOfFile(const char* name) {
  // With an error code the call reports failure instead of throwing.
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(NativePath(name), error);
  return error ? std::nullopt : std::optional(size);
}

}  // namespace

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
  // Some systems let a directory be opened and fail only at the first read, so it is refused here.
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
  // The extra byte lets the first read run into the end: 100 bytes in a buffer of 101 end the loop
  // without doubling it.
  std::string bytes(SizeOfFile(name).value_or(4096) + 1, '\0');
  std::size_t count = 0;
  while (file.read(bytes.data() + count, bytes.size() - count)) {
    count = bytes.size();
    bytes.resize(2 * count);
  }
  // Reaching the end also makes the read fail; only bad() tells a real read error from it.
  if (file.bad()) return std::nullopt;
  bytes.resize(count + file.gcount());
  return bytes;
}

std::optional<std::string> ReadTextFile(const char* name) {
  std::optional<std::string> file = ReadFile(name);
  if (!file) return file;
  std::string& text = *file;
  text.resize(std::min(text.find(kControlZ), text.size()));
  std::size_t kept = std::min(text.find('\r'), text.size());
  for (std::size_t i = kept; i < text.size(); ++i) {
    // At the last character, text[i + 1] is the terminating null of the string, so a final
    // carriage return is kept. Of "\r\r\n" the first one stays and the second goes.
    if (text[i] != '\r' || text[i + 1] != '\n') text[kept++] = text[i];
  }
  text.resize(kept);
  return file;
}

TextBlocks::TextBlocks(const char* name)
    : m_file(OpenForReading(name)), m_fileSize(SizeOfFile(name).value_or(0)) {}

std::string_view TextBlocks::Next() {
  constexpr std::size_t kBytesAtOnce = 1 << 16;
  // This shifts the text, which is why the view from the call before is no longer valid.
  m_text.erase(0, m_blockSize);
  for (m_blockSize = 0; m_blockSize == 0 && m_file.good();) {
    const std::size_t kept = m_text.size();
    // A word that fills the buffer without white space sends the loop round again, from 65536
    // bytes to 131072.
    m_text.resize(std::max(2 * kept, kBytesAtOnce));
    m_file.read(m_text.data() + kept, m_text.size() - kept);
    m_text.resize(kept + m_file.gcount());
    if (const std::size_t end = m_text.find(kControlZ); end != m_text.npos) {
      m_text.resize(end);
      // Marking the end stops further reading, so the text before the Ctrl-Z becomes the last
      // block.
      m_file.setstate(std::ios::eofbit);
    }
    if (const std::size_t blank = m_text.find_last_of(" \t\n\v\f\r"); blank != m_text.npos)
      m_blockSize = blank + 1;
  }
  // Nothing more will follow, so the remaining word is given out too. The next call erases it and
  // returns an empty block.
  if (!m_file.good()) m_blockSize = m_text.size();
  return {m_text.data(), m_blockSize};
}

std::string_view TakeLine(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find('\n'));
  // Without a line feed, size() + 1 would exceed the text, so the minimum takes just what is
  // there.
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  return line;
}

}  // namespace ZELM::QTX::internal
