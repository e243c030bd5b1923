#pragma once

#include <stdexcept>

// A frame or a device that cannot be worked with. The nodes catch it, report it and keep their last good result.
class SensorError : public std::runtime_error {
public:
  using std::runtime_error::runtime_error;
};
