/*
 * Asks a context's player for its source and takes paths apart, with slash and backslash both as
 * separators.
 */
#include "SensorUtilities/Frames/RecordingSource.h"

std::string GetRecordingSource(const xn::Context& context) {
  xn::Player player;
  if (context.FindExistingNode(XN_NODE_TYPE_PLAYER, player) != XN_STATUS_OK) return {};
  XnRecordMedium medium;
  XnChar source[1024] = "";
  if (player.GetSource(medium, source, sizeof source) != XN_STATUS_OK) return {};
  return source;
}

std::string FileNameOf(const std::string& path) {
  // Without a separator, npos + 1 wraps to 0 and the whole path is the name.
  return path.substr(path.find_last_of("/\\") + 1);
}

std::string DirectoryOf(const std::string& path) {
  return path.substr(0, path.size() - FileNameOf(path).size());
}

std::string JoinPath(const std::string& directory, const std::string& name) {
  // A directory that is empty or ends in a separator gets none added.
  return FileNameOf(directory).empty() ? directory + name : directory + "/" + name;
}

std::string SplitPath(const std::string& path) {
  // Separators are searched too, so that the dot in "a.b/c" is not taken for the start of an
  // extension.
  const std::size_t dot = path.find_last_of("./\\");
  return dot != std::string::npos && path[dot] == '.' ? path.substr(0, dot) : path;
}
