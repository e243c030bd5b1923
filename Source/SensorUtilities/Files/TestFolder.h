#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

// An empty folder of its own that is the current one while the object lives, and gone afterwards.
class TestFolder {
public:
  TestFolder() {
    std::filesystem::create_directory(m_strPath);
    std::filesystem::current_path(m_strPath);
  }
  ~TestFolder() {
    std::filesystem::current_path(m_strBefore);
    std::filesystem::remove_all(m_strPath);
  }
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;

  std::string Path(const std::string& name) const { return m_strPath / name; }

  // Makes the subfolders that the name has, and answers the file's whole path.
  std::string Write(const std::string& name, std::string_view bytes) const {
    std::filesystem::create_directories((m_strPath / name).parent_path());
    std::ofstream(Path(name), std::ios::binary) << bytes;
    return Path(name);
  }
  std::string Read(const std::string& name) const {
    std::ostringstream bytes;
    bytes << std::ifstream(Path(name), std::ios::binary).rdbuf();
    return bytes.str();
  }

private:
  static std::filesystem::path NewPath() {
    static int count = 0;
    return testing::TempDir() + "ulv-folder-" + std::to_string(getpid()) + "-" + std::to_string(++count);
  }

  std::filesystem::path m_strBefore = std::filesystem::current_path();
  std::filesystem::path m_strPath = NewPath();
};
