#pragma once

#include <cstdint>
#include <fstream>
#include <optional>
#include <string>
#include <string_view>

// Files that come from elsewhere. Their names may be written with backslashes, and their lines may
// end with a carriage return.

namespace ZELM::QTX::internal {

// The name with slashes; empty for null.
std::string NativePath(const char* name);

// The stream is not open when there is no such file, or it is a directory.
std::ifstream OpenForReading(const char* name);
// Numbers are written without the locale.
std::ofstream OpenForWriting(const char* name, std::ios::openmode mode = std::ios::trunc);

// All bytes of a file.
std::optional<std::string> ReadFile(const char* name);
// The same with plain line feeds, and only up to the Ctrl-Z that closes some old text files.
std::optional<std::string> ReadTextFile(const char* name);

// A text file that is too large to be held, in blocks that cut no word: each ends with white space,
// but for the last word of the file. It ends at a Ctrl-Z as well, and keeps its carriage returns.
class TextBlocks {
 public:
  explicit TextBlocks(const char* name);

  // False when the file could not be opened, or a block could not be read.
  bool IsGood() const { return m_file.is_open() && !m_file.bad(); }
  // In bytes; 0 when that is not known.
  std::uintmax_t FileSize() const { return m_fileSize; }
  // Valid until the next call, and empty at the end.
  std::string_view Next();

 private:
  std::ifstream m_file;
  std::uintmax_t m_fileSize;
  std::string m_text;  // the last block, and the start of the word that follows it
  std::size_t m_blockSize = 0;
};

// Takes the first line off a text, and gives it without its line feed.
std::string_view TakeLine(std::string_view& text);

}  // namespace ZELM::QTX::internal
