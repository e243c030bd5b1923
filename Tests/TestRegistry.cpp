#include "TestRegistry.h"

#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <regex>
#include <sstream>

namespace {

constexpr const char* Variable = "OPEN_NI_INSTALL_PATH";
constexpr const char* ModuleList = "var/lib/ni/modules.xml";

}  // namespace

TestRegistry::TestRegistry()
    : m_strBuildRegistry(std::getenv(Variable)),
      m_folder(std::filesystem::temp_directory_path() / ("TestRegistry" + std::to_string(getpid()))) {
  std::filesystem::create_directories((m_folder / ModuleList).parent_path());
  std::ostringstream text;
  text << std::ifstream(std::filesystem::path(m_strBuildRegistry) / ModuleList).rdbuf();
  m_strModules =
      std::regex_replace(text.str(), std::regex("configDir=\"[^\"]*\""), "configDir=\"" + m_folder.string() + "\"");
  Write();
  setenv(Variable, m_folder.c_str(), 1);
}

TestRegistry::~TestRegistry() {
  setenv(Variable, m_strBuildRegistry.c_str(), 1);
  std::filesystem::remove_all(m_folder);
}

void TestRegistry::Write() const {
  std::ofstream(m_folder / ModuleList) << m_strModules;
}

void TestRegistry::Configure(const std::string& fileName, const std::string& text) const {
  std::ofstream(m_folder / fileName) << text;
}

std::filesystem::path TestRegistry::CopyModule(const std::string& name) {
  const std::string file = "lib" + name + ".so";
  std::smatch path;
  std::regex_search(m_strModules, path, std::regex("path=\"([^\"]*/" + file + ")\""));
  const std::filesystem::path original = path[1].str();
  std::filesystem::copy_file(original, m_folder / file);
  m_strModules.replace(m_strModules.find(original.string()), original.string().size(), (m_folder / file).string());
  Write();
  return m_folder;
}
