#pragma once

#include <cstdint>
#include <cstring>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// The named numbers and arrays of the learned search's data files. A file is a count and that many entries, all
// little-endian and with whole numbers of 32 bits:
//
//   entry: the length of its name, the name, a type code, and then
//     for a group (code 9): a count and that many entries
//     else: the number of dimensions, the dimensions (the first runs fastest), the elements
//
// The names of groups mean nothing, and the type code tells no more than the size of an element. Whatever is wrong with
// a file or an entry throws SensorError.
class EntryTree {
public:
  // Adds the entries; each replaces an earlier one of its name.
  void ReadFile(const std::string& path);
  void Read(std::string_view bytes);
  std::string Bytes() const;

  // The length of a dimension, which is counted from 0; 1 beyond the entry's last.
  int Dimension(std::string_view key, std::size_t which) const;

  template <class T>
  std::vector<T> Array(std::string_view key) const {
    const std::string& bytes = Elements(key, sizeof(T));
    std::vector<T> values(bytes.size() / sizeof(T));
    if (!values.empty()) std::memcpy(values.data(), bytes.data(), bytes.size());
    return values;
  }
  template <class T>
  std::vector<T> Array(std::string_view key, std::size_t count) const {
    Require(Elements(key, sizeof(T)).size() == count * sizeof(T), key, "has the wrong length");
    return Array<T>(key);
  }
  template <class T>
  T Scalar(std::string_view key) const {
    return Array<T>(key, 1).front();
  }
  // These refuse what lies outside the bounds or is not a number.
  template <class T>
  std::vector<T> Array(std::string_view key, std::size_t count, T lowest, T highest) const {
    std::vector<T> values = Array<T>(key, count);
    for (const T value : values)
      Require(lowest <= value && value <= highest, key, "is out of range");
    return values;
  }
  template <class T>
  T Scalar(std::string_view key, T lowest, T highest) const {
    return Array<T>(key, 1, lowest, highest).front();
  }

  // Without dimensions, the array has one.
  template <class T>
  void SetArray(const std::string& key, const std::vector<T>& values, std::vector<int32_t> dimensions = {}) {
    if (dimensions.empty()) dimensions = {static_cast<int32_t>(values.size())};
    m_entries[key] = {TypeCodeOf<T>(), std::move(dimensions), BytesOf(values.data(), values.size())};
  }
  template <class T>
  void SetScalar(const std::string& key, T value) {
    m_entries[key] = {TypeCodeOf<T>(), {}, BytesOf(&value, 1)};
  }

  static void Require(bool condition, std::string_view key, std::string_view complaint) {
    if (!condition) Refuse(key, complaint);
  }

private:
  // A number or an array, as it stands in the file.
  struct Entry {
    int32_t typeCode;
    std::vector<int32_t> dimensions;
    std::string elements;
  };

  template <class T>
  static constexpr int32_t TypeCodeOf() {
    return std::is_same_v<T, float> ? 7 : sizeof(T);
  }
  template <class T>
  static std::string BytesOf(const T* values, std::size_t count) {
    return count == 0 ? std::string() : std::string(reinterpret_cast<const char*>(values), count * sizeof(T));
  }
  [[noreturn]] static void Refuse(std::string_view key, std::string_view complaint);

  void ReadEntries(std::string_view& bytes, int nesting);
  const Entry& Find(std::string_view key) const;
  const std::string& Elements(std::string_view key, std::size_t elementSize) const;

  std::map<std::string, Entry, std::less<>> m_entries;
};
