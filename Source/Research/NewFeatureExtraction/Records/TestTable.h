#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "SceneAnalysis/Records/TestBytes.h"

// For tests: the two kinds of file that hold a DataTable.
struct TestTable {
  std::vector<std::string> names;
  std::vector<std::vector<double>> rows = {};

  // The columns of a dump with the joints that the calibration is compared with.
  static TestTable OfArms() {
    TestTable table{{"UserID", "Frame"}};
    for (const std::string joint : {"LShoulder", "RShoulder", "LElbow", "RElbow", "LWrist", "RWrist"})
      table.names.insert(table.names.end(), 3, joint + ".Pos");
    return table;
  }

  std::string Text() const {
    std::ostringstream text;
    text.precision(17);
    for (const std::string& name : names)
      text << name << '\t';
    for (const std::vector<double>& row : rows) {
      text << "\r\n";
      for (const double value : row)
        text << value << ' ';
    }
    return text.str();
  }

  std::string Binary() const {
    std::string bytes = TestBytes::Number(static_cast<uint32_t>(names.size()));
    for (const std::string& name : names)
      bytes += TestBytes::Block(name);
    for (const std::vector<double>& row : rows)
      bytes.append(reinterpret_cast<const char*>(row.data()), row.size() * sizeof(double));
    return bytes;
  }
};
