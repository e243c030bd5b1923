#pragma once

#include <XnTypes.h>

#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "Research/NewFeatureExtraction/Records/DataTable.h"

// Skeletons as a table with a row for each user and frame. Its columns are "UserID", "Frame", "Time" and, for joints
// such as "Torso", "LShoulder" or "RWrist", three times JOINT.Pos, then JOINT.Confidence and JOINT.Occluded.
class SkeletonOutputDump {
public:
  // The row of the table that holds a user's skeleton in a frame.
  struct FrameRow {
    int frame;
    std::size_t row;
  };

  // False leaves it empty. A table without "UserID" or "Frame" loads, but has no users.
  bool Load(const std::string& path);

  // A user's rows, by rising frame. One whose frame is not above all of the user's earlier ones is left out.
  std::span<const FrameRow> FindUser(int userId) const;
  // In the file's units; (0, 0, 0) for a joint that lacks one of its three columns.
  XnPoint3D Position(std::size_t row, const std::string& joint) const;

private:
  void BuildIndex(const std::string& path);

  DataTable m_table;
  std::map<int, std::vector<FrameRow>> m_users;
};
