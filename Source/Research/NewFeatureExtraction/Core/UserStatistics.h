#pragma once

#include <array>
#include <cstdint>

#include "Research/NewFeatureExtraction/Model/UserInfo.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// Measures the pixels of all users in one pass over the label map.
class UserStatistics {
public:
  static constexpr int UserIdCount = 100;              // ids from here on are not measured
  using UserFlags = std::array<uint8_t, UserIdCount>;  // by user id

  void Update(const MultiResContainer& levels, int workLevel, const UserFlags& present);

  // The measures of a user who was present at the last update.
  const UserInfo& operator[](int id) const { return m_users[id]; }

private:
  std::array<UserInfo, UserIdCount> m_users;
};
