/*
 * Gives a test its own copy of the list of modules and points the framework to it through an
 * environment variable. The text of the list is kept in memory; changes are made there and Write()
 * puts the whole of it on disk. Since the variable belongs to the process, registries that overlap
 * must end in reverse order.
 */
#include "TestRegistry.h"

#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

namespace {

constexpr const char* Variable = "OPEN_NI_INSTALL_PATH";
constexpr const char* ModuleList = "var/lib/ni/modules.xml";

// Calls the function with each value of the attribute, which it may change.
template <class Function>
void ForEachValue(std::string& xml, const std::string& attribute, Function change) {
  const std::string opening = attribute + "=\"";
  // After a replacement the search goes on from the start of the new value, whose length may
  // differ from the old one.
  for (std::size_t at = 0; (at = xml.find(opening, at)) != std::string::npos;) {
    at += opening.size();
    const std::size_t length = xml.find('"', at) - at;
    std::string value = xml.substr(at, length);
    change(value);
    xml.replace(at, length, value);
  }
}

// The modules read a file of settings only once.
std::filesystem::path NewFolder() {
  static int count = 0;
  // The process id keeps tests that run in parallel apart, and the count keeps registries within
  // one process apart.
  return std::filesystem::temp_directory_path() /
         ("TestRegistry" + std::to_string(getpid()) + "-" + std::to_string(++count));
}

}  // namespace

// The variable must be set already, as its value is both the source of the copy and what the
// destructor restores.
TestRegistry::TestRegistry() : m_strBuildRegistry(std::getenv(Variable)), m_strFolder(NewFolder()) {
  std::filesystem::create_directories((m_strFolder / ModuleList).parent_path());
  std::ostringstream text;
  text << std::ifstream(std::filesystem::path(m_strBuildRegistry) / ModuleList).rdbuf();
  m_strModules = text.str();
  // Several modules may name a configuration folder, so the tables can be copied more than once;
  // without overwriting, the second copy would throw.
  ForEachValue(m_strModules, "configDir", [&](std::string& value) {
    for (const char* table : {"s.dat", "h.dat"})
      std::filesystem::copy_file(std::filesystem::path(value) / table, m_strFolder / table,
                                 std::filesystem::copy_options::overwrite_existing);
    value = m_strFolder;
  });
  Write();
  // Comes last, when the folder and its list are complete.
  setenv(Variable, m_strFolder.c_str(), 1);
}

TestRegistry::~TestRegistry() {
  setenv(Variable, m_strBuildRegistry.c_str(), 1);
  std::filesystem::remove_all(m_strFolder);
}

void TestRegistry::Write() const {
  std::ofstream(m_strFolder / ModuleList) << m_strModules;
}

void TestRegistry::Configure(const std::string& fileName, const std::string& text) const {
  std::ofstream(m_strFolder / fileName) << text;
}

void TestRegistry::Link(const std::filesystem::path& file) const {
  std::filesystem::create_symlink(file, m_strFolder / file.filename());
}

void TestRegistry::AddModule(const std::filesystem::path& file) {
  // The text must contain the closing tag, as the insertion throws without it.
  m_strModules.insert(m_strModules.find("</Modules>"), "  <Module path=\"" + file.string() + "\"/>\n");
  Write();
}

std::filesystem::path TestRegistry::CopyModule(const std::string& name) {
  const std::string file = "lib" + name + ".so";
  ForEachValue(m_strModules, "path", [&](std::string& path) {
    // Other modules keep their path and are still loaded from the build.
    if (std::filesystem::path(path).filename() != file) return;
    std::filesystem::copy_file(path, m_strFolder / file);
    path = m_strFolder / file;
  });
  Write();
  return m_strFolder;
}
