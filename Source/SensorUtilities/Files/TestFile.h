/*
 * Creates the file on construction, even for an empty text, and removes it in the destructor, so a
 * copy would remove it a second time.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <string>
#include <string_view>

// A file of its own for each test that makes one, gone with the object.
class TestFile {
public:
  explicit TestFile(std::string_view text = {}, std::string_view extension = {})
      : m_strPath(NewPath().append(extension)) {
    Write(text);
  }
  ~TestFile() { std::remove(m_strPath.c_str()); }
  TestFile(const TestFile&) = delete;
  TestFile& operator=(const TestFile&) = delete;

  const std::string& Path() const { return m_strPath; }
  void Write(std::string_view text) const { std::ofstream(m_strPath, std::ios::binary) << text; }

private:
  static std::string NewPath() {
    // The process id keeps apart test programs that run at the same time, the count the files
    // within one.
    static int count = 0;
    return testing::TempDir() + "ulv-" + std::to_string(getpid()) + "-" + std::to_string(++count);
  }

  std::string m_strPath;
};
