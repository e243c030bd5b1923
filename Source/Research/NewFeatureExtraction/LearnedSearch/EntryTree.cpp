/*
 * Parses the data files into one flat map from names to raw elements, and writes that map back.
 * The Take functions cut values off the front of a shared view, so the order of the calls is the
 * order of the format, and each checks the bytes left before it takes them. Read fills a separate
 * tree first and joins it to the existing entries only once everything has been parsed. Typed
 * access goes through Find and Elements, which refuse missing names and wrong element sizes.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"

#include <bit>

#include "SensorUtilities/Files/ReadWholeFile.h"
#include "SensorUtilities/Reports/SensorError.h"

static_assert(std::endian::native == std::endian::little, "Numbers are copied as the files have them.");

namespace {

constexpr int32_t GroupCode = 9;  // the type code of a group

// Files beyond these are damaged.
constexpr int32_t MaxNameLength = 1023;
constexpr int32_t MaxDimensions = 6;
constexpr int MaxNesting = 16;

void RequireSound(bool condition) {
  if (!condition) throw SensorError("The file is cut off or damaged.");
}

std::size_t ElementSize(int32_t typeCode) {
  switch (typeCode) {
    case 2:
    case 3:
      return 2;
    case 4:
    case 5:
    case 7:
    case 8:
      return 4;
    default:
      return 1;
  }
}

std::string_view TakeBytes(std::string_view& bytes, std::size_t count) {
  RequireSound(count <= bytes.size());
  const std::string_view taken = bytes.substr(0, count);
  bytes.remove_prefix(count);
  return taken;
}

int32_t TakeNumber(std::string_view& bytes) {
  int32_t number;
  // Names and byte arrays are not padded, so a number may start at any address and has to be
  // copied out.
  std::memcpy(&number, TakeBytes(bytes, sizeof number).data(), sizeof number);
  return number;
}

int32_t TakeCount(std::string_view& bytes, int32_t highest = INT32_MAX) {
  const int32_t count = TakeNumber(bytes);
  RequireSound(0 <= count && count <= highest);
  return count;
}

// The size of an array's elements. They must fit into the bytes that are left.
std::size_t ByteCount(int32_t typeCode, const std::vector<int32_t>& dimensions, std::size_t bytesLeft) {
  std::size_t count = ElementSize(typeCode);
  for (const std::size_t dimension : dimensions) {
    // Dividing instead of multiplying keeps the product from overflowing: four dimensions of 65536
    // would wrap to 0 in 64 bits, but the first is already refused if fewer than 65536 bytes are
    // left. A dimension of 0 must skip the division.
    RequireSound(dimension == 0 || count <= bytesLeft / dimension);
    count *= dimension;
  }
  return count;
}

}  // namespace

void EntryTree::ReadFile(const std::string& path) {
  const std::optional<std::string> bytes = ReadWholeFile(path);
  if (!bytes) throw SensorError("Error opening database/parameters file. " + path);
  try {
    Read(*bytes);
  } catch (const SensorError& damage) {
    throw SensorError(std::string(damage.what()) + " " + path);
  }
}

void EntryTree::Read(std::string_view bytes) {
  EntryTree fresh;
  fresh.ReadEntries(bytes, 0);
  // Moves over only the old entries whose names are not in the new file, so the new ones win. An
  // exception before this leaves the tree unchanged.
  fresh.m_entries.merge(m_entries);
  m_entries = std::move(fresh.m_entries);
}

void EntryTree::ReadEntries(std::string_view& bytes, int nesting) {
  RequireSound(nesting <= MaxNesting);
  // The count reserves no memory, so one that is far too high merely runs until the bytes end and
  // is refused there.
  for (int32_t left = TakeCount(bytes); left > 0; --left) {
    const std::string name(TakeBytes(bytes, TakeCount(bytes, MaxNameLength)));
    const int32_t typeCode = TakeNumber(bytes);
    if (typeCode == GroupCode) {
      // The group's name is dropped, and its entries land in the same map, where a later one
      // replaces an earlier one of its name.
      ReadEntries(bytes, nesting + 1);
      continue;
    }
    std::vector<int32_t> dimensions(TakeCount(bytes, MaxDimensions));
    for (int32_t& dimension : dimensions)
      dimension = TakeCount(bytes);
    const std::string_view elements = TakeBytes(bytes, ByteCount(typeCode, dimensions, bytes.size()));
    m_entries[name] = {typeCode, std::move(dimensions), std::string(elements)};
  }
}

// Entries come out in the order of their names and without groups, since the map keeps none.
std::string EntryTree::Bytes() const {
  std::string bytes;
  const auto add = [&](auto value) {
    const auto number = static_cast<int32_t>(value);
    bytes += BytesOf(&number, 1);
  };
  add(m_entries.size());
  for (const auto& [name, entry] : m_entries) {
    add(name.size());
    bytes += name;
    add(entry.typeCode);
    add(entry.dimensions.size());
    for (const int32_t dimension : entry.dimensions)
      add(dimension);
    bytes += entry.elements;
  }
  return bytes;
}

int EntryTree::Dimension(std::string_view key, std::size_t which) const {
  const std::vector<int32_t>& dimensions = Find(key).dimensions;
  return which < dimensions.size() ? dimensions[which] : 1;
}

void EntryTree::Refuse(std::string_view key, std::string_view complaint) {
  throw SensorError("The entry \"" + std::string(key) + "\" of the database/parameters files " +
                    std::string(complaint) + ".");
}

const EntryTree::Entry& EntryTree::Find(std::string_view key) const {
  const auto found = m_entries.find(key);
  Require(found != m_entries.end(), key, "is missing");
  return found->second;
}

const std::string& EntryTree::Elements(std::string_view key, std::size_t elementSize) const {
  const Entry& entry = Find(key);
  // Only the size is compared, so a float entry can also be read as 32-bit integers.
  Require(ElementSize(entry.typeCode) == elementSize, key, "has elements of the wrong size");
  return entry.elements;
}
