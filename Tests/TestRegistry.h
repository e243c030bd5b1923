#pragma once

#include <filesystem>
#include <string>

// A list of modules for one test, with a folder of its own for the configuration, which holds the joint limits and no
// settings. Contexts that are made while it lives use it in place of the build's list.
class TestRegistry {
public:
  TestRegistry();
  ~TestRegistry();
  TestRegistry(const TestRegistry&) = delete;
  TestRegistry& operator=(const TestRegistry&) = delete;

  void Configure(const std::string& fileName, const std::string& text) const;
  // Makes a file that lies elsewhere a part of the configuration.
  void Link(const std::filesystem::path& file) const;

  void AddModule(const std::filesystem::path& file);
  // Has the module loaded from a copy in a folder of its own, and returns that folder.
  std::filesystem::path CopyModule(const std::string& name);

private:
  void Write() const;

  std::string m_strBuildRegistry;
  std::filesystem::path m_strFolder;
  std::string m_strModules;
};
