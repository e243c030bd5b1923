#pragma once

#include <array>
#include <vector>

#include "SceneAnalysis/Records/AlgoOutput.h"

// Skeletons: for each frame a record for each user. Such recordings can only be read.
class SKOutput : public AlgoOutput {
public:
  // A part of a skeleton, by two triples of numbers.
  struct Item {
    std::array<double, 3> first, second;
  };

  // The skeleton of one user.
  struct Record {
    uint32_t id = 0;
    std::vector<Item> items;
  };

  SKOutput() : AlgoOutput("070211", "sk") {}

  const std::vector<Record>& Records() const { return m_records; }  // of the frame that was read last

private:
  bool GetFrame() override;
  void Clear() override { m_records.clear(); }

  std::vector<Record> m_records;
};
