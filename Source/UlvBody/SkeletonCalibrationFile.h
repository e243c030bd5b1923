#pragma once

#include <XnTypes.h>

#include <string>
#include <string_view>

// A calibration in a file: a header that names the node which made it, then the tracker's bytes as they are.
struct SkeletonCalibrationFile {
  static XnStatus Write(const std::string& path, const XnProductionNodeDescription& node, std::string_view blob);
  // Takes the files of every version of this node.
  static XnStatus Read(const std::string& path, const XnProductionNodeDescription& node, std::string& blob);
};
