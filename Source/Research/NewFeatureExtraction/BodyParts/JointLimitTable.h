#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <vector>

#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"

// Which angles a shoulder or a hip can take. The range of each angle is cut into bins, and the allowed region is kept
// as its three shadows: one table for each pair of angles.
//
// In a file the tables of the pairs (0, 1), (0, 2) and (1, 2) follow each other. Each is two int32, little-endian, with
// the numbers of bins, and then an int8 for each cell; the second angle runs fastest.
class JointLimitTable {
public:
  using Bins = std::array<int, 3>;  // by angle
  static constexpr int MaxBins = 1024;

  // The values of a cell. Lower ones than these are allowed too, higher ones forbidden.
  static constexpr int8_t Allowed = 0;
  static constexpr int8_t Tolerated = 1;  // in a limb that is being tracked
  static constexpr int8_t Forbidden = 2;

  // Forbids everything. Counts are from 1 to MaxBins.
  explicit JointLimitTable(const Bins& counts = {1, 1, 1});

  // Nothing when the stream ends early or its sizes make no sense.
  static std::optional<JointLimitTable> Read(std::istream& stream);
  void Write(std::ostream& stream) const;

  // Angles outside their ranges are refused.
  bool IsAllowed(const LimbAngles<float>& limb, bool fromTracker) const;
  bool IsAllowedFixedPoint(const LimbAngles<int32_t>& limb, bool fromTracker) const;

  // Lowers the three cells of these angles to the value, where they are higher.
  void Permit(const LimbAngles<float>& limb, int8_t value);
  void PermitFixedPoint(const LimbAngles<int32_t>& limb, int8_t value);

private:
  std::optional<Bins> BinsOf(const std::array<float, 3>& angles) const;
  std::optional<Bins> BinsOf(const std::array<int32_t, 3>& anglesQ12) const;
  int CellIndex(int table, const Bins& bins) const;
  bool AreCellsAllowed(const std::optional<Bins>& bins, bool degenerate, bool fromTracker) const;
  void LowerCells(const std::optional<Bins>& bins, int8_t value);

  Bins m_counts;
  std::array<float, 3> m_binsPerRadian;
  std::array<int32_t, 3> m_binsPerUnitQ15;  // of an angle in Q12
  std::array<std::vector<int8_t>, 3> m_tables;
};

// The tables that all users share.
struct JointLimits {
  JointLimitTable shoulder;
  JointLimitTable hip;

  // Reads "s.dat" and "h.dat". Says on the error stream why it fails.
  static std::optional<JointLimits> Load(const std::string& dataDirectory);
};
