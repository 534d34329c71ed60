#pragma once

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <system_error>

namespace ZELM::QTX::internal {

// A new, empty folder for a test that writes files. It is the working directory while the object
// lives, and is removed afterwards with all that it holds.
class ScratchFolder {
 public:
  ScratchFolder() {
    std::string name =
        std::filesystem::absolute(std::filesystem::temp_directory_path() / "qtx_XXXXXX");
    if (mkdtemp(name.data()) == nullptr) throw std::system_error(errno, std::generic_category());
    m_path = name;
    std::filesystem::current_path(m_path);
  }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;
  ~ScratchFolder() {
    std::error_code ignored;
    std::filesystem::current_path(m_before, ignored);
    std::filesystem::remove_all(m_path, ignored);
  }

  std::string Path() const { return m_path; }
  std::string Path(const std::string& name) const { return m_path / name; }

  // Writes a file, with the folders that its name calls for, and returns its path.
  std::string Write(const std::string& name, std::string_view bytes) const {
    std::filesystem::create_directories((m_path / name).parent_path());
    std::ofstream(m_path / name, std::ios::binary) << bytes;
    return Path(name);
  }
  // Empty when there is no such file.
  std::string Read(const std::string& name) const {
    std::ifstream file(m_path / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  std::filesystem::path m_before = std::filesystem::current_path();
  std::filesystem::path m_path;
};

}  // namespace ZELM::QTX::internal
