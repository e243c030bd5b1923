/*
 * Two helpers for making a node: one gets the depth generator out of the first needed tree, the
 * other composes the path of a settings file.
 */
#include "NodeUtilities/ExportedNode.h"

#include <filesystem>

#include "SensorUtilities/Reports/Log.h"

XnStatus GetNeededDepthNode(xn::NodeInfoList* neededTrees, xn::DepthGenerator& depth) {
  if (neededTrees == nullptr || neededTrees->Begin() == neededTrees->End()) return XN_STATUS_MISSING_NEEDED_TREE;
  xn::NodeInfo info = *neededTrees->Begin();
  if (info.GetDescription().Type != XN_NODE_TYPE_DEPTH) return XN_STATUS_MISSING_NEEDED_TREE;
  return info.GetInstance(depth);
}

std::string FindConfigFile(const char* node, const XnChar* configurationDir, const char* fileName) {
  if (configurationDir == nullptr) {
    LogLine(node, XN_LOG_VERBOSE) << "No configuration directory supplied";
    return "";
  }
  const std::string path = std::string(configurationDir) + "/" + fileName;
  std::error_code error;
  // The overload with an error code doesn't throw; a failed look-up counts as missing. The path is
  // returned all the same.
  if (!std::filesystem::exists(path, error))
    LogLine(node, XN_LOG_WARNING) << "Couldn't find configuration file " << path;
  return path;
}
