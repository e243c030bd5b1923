#pragma once

#include <cstdint>
#include <string>

// For tests that spell out a binary file.
namespace TestBytes {

inline std::string Number(uint32_t value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

// Its length, and the bytes.
inline std::string Block(const std::string& bytes) {
  return Number(static_cast<uint32_t>(bytes.size())) + bytes;
}

// What an AlgoOutput has before its frames.
inline std::string RecordingHeader(const std::string& name, const std::string& source, uint32_t width,
                                   uint32_t height) {
  return Block("070211") + Block(name) + Block(source) + Block(Number(width) + Number(height));
}

}  // namespace TestBytes
