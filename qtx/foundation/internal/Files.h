#pragma once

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

// Takes the first line off a text, and gives it without its line feed.
std::string_view TakeLine(std::string_view& text);

}  // namespace ZELM::QTX::internal
