#include "Research/NewFeatureExtraction/LearnedSearch/NeighbourIndex.h"

#include <flann/flann.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>

#include "SensorUtilities/Files/ReadWholeFile.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

constexpr long BuildSeed = 1234;  // so that each build of a tree gives the same one

// What we append to the library's file. The library checks nothing, and a damaged file makes it end the process.
struct Seal {
  uint64_t subject;  // what the tree was built of
  uint64_t contents;
  bool operator==(const Seal&) const = default;
};

// The library seeds the C generator and draws from it. While one of these lives, that is not the application's.
class PrivateCGenerator {
public:
  PrivateCGenerator() : m_pApplicationState(initstate(1, m_state, sizeof m_state)) {}
  ~PrivateCGenerator() { setstate(m_pApplicationState); }
  PrivateCGenerator(const PrivateCGenerator&) = delete;
  PrivateCGenerator& operator=(const PrivateCGenerator&) = delete;

private:
  alignas(int32_t) char m_state[128];
  char* m_pApplicationState;
};

uint64_t Hash(std::string_view bytes, uint64_t hash = 0) {
  hash += bytes.size();
  for (std::size_t at = 0; at < bytes.size(); at += sizeof hash) {
    uint64_t word = 0;
    std::memcpy(&word, &bytes[at], std::min(sizeof word, bytes.size() - at));
    hash = (hash ^ word) * 0x9e3779b97f4a7c15;
    hash ^= hash >> 29;
  }
  return hash;
}

// The library takes nothing as constant, though it only reads.
unsigned char* Rows(std::span<const LbsDescriptor> descriptors) {
  return reinterpret_cast<unsigned char*>(const_cast<LbsDescriptor*>(descriptors.data()));
}

uint64_t SubjectOf(std::span<const LbsDescriptor> examples, int branching) {
  return Hash({reinterpret_cast<const char*>(examples.data()), examples.size_bytes()},
              Hash(FLANN_VERSION_ " " + std::to_string(branching)));
}

FLANNParameters LibraryParameters(const NeighbourParameters& parameters) {
  FLANNParameters library = DEFAULT_FLANN_PARAMETERS;
  library.algorithm = FLANN_INDEX_KMEANS;
  library.checks = parameters.checks;
  library.eps = 0.0001f;
  library.cb_index = parameters.clusterBoundaryIndex;
  library.branching = parameters.branching;
  library.iterations = 5;
  library.centers_init = FLANN_CENTERS_KMEANSPP;  // random centers would ignore the seed
  library.target_precision = -1;
  library.cores = 1;
  library.log_level = FLANN_LOG_NONE;
  library.random_seed = 0;  // any other reseeds the C generator in every call
  return library;
}

bool IsSealed(const std::string& path, uint64_t subject) {
  const std::optional<std::string> bytes = ReadWholeFile(path);
  if (!bytes || bytes->size() <= sizeof(Seal)) return false;
  const std::string_view contents(bytes->data(), bytes->size() - sizeof(Seal));
  Seal seal;
  std::memcpy(&seal, bytes->data() + contents.size(), sizeof seal);
  return seal == Seal{subject, Hash(contents)};
}

bool AppendSeal(const std::string& path, uint64_t subject) {
  const std::optional<std::string> contents = ReadWholeFile(path);
  if (!contents) return false;
  const Seal seal{subject, Hash(*contents)};
  std::ofstream file(path, std::ios::binary | std::ios::app);
  file.write(reinterpret_cast<const char*>(&seal), sizeof seal);
  file.close();
  return file.good();
}

flann_index_t Build(std::span<const LbsDescriptor> examples, const NeighbourParameters& parameters) {
  FLANNParameters library = LibraryParameters(parameters);
  library.random_seed = BuildSeed;
  float speedup = -1;
  const PrivateCGenerator generator;
  return flann_build_index_byte(Rows(examples), static_cast<int>(examples.size()), LbsDescriptorLength, &speedup,
                                &library);
}

// Other processes may be reading the file, or writing it too. The library reports no full disk; appending does.
bool Save(flann_index_t tree, const std::string& path, uint64_t subject) {
  std::string newPath = path + "." + std::to_string(getpid());
  if (flann_save_index_byte(tree, newPath.data()) == 0 && AppendSeal(newPath, subject) &&
      std::rename(newPath.c_str(), path.c_str()) == 0)
    return true;
  std::remove(newPath.c_str());
  return false;
}

}  // namespace

NeighbourIndex::NeighbourIndex(std::span<const LbsDescriptor> examples, const NeighbourParameters& parameters,
                               const std::string& path)
    : m_parameters(parameters), m_nExamples(static_cast<int>(examples.size())) {
  EntryTree::Require(parameters.count <= m_nExamples, "ANN_K", "asks for more examples than there are");
  flann_log_verbosity(FLANN_LOG_NONE);
  flann_set_distance_type(FLANN_DIST_EUCLIDEAN, 2);

  const uint64_t subject = SubjectOf(examples, parameters.branching);
  if (IsSealed(path, subject))
    m_pTree.reset(flann_load_index_byte(std::string(path).data(), Rows(examples), m_nExamples, LbsDescriptorLength));
  if (m_pTree) return;

  m_pTree.reset(Build(examples, parameters));
  if (!m_pTree) throw SensorError("Couldn't build the index of the database.");
  if (!Save(m_pTree.get(), path, subject))
    ReportError("LBS", "Couldn't write " + path + ": the index has to be built at every start.");
}

bool NeighbourIndex::Search(std::span<const LbsDescriptor> descriptors, int checks, LbsNeighbours& neighbours) const {
  neighbours.perDescriptor = m_parameters.count;
  neighbours.examples.assign(descriptors.size() * m_parameters.count, LbsNeighbours::None);
  neighbours.squaredDistances.assign(neighbours.examples.size(), 0);
  FLANNParameters library = LibraryParameters(m_parameters);
  library.checks = checks;
  const int status = flann_find_nearest_neighbors_index_byte(
      m_pTree.get(), Rows(descriptors), static_cast<int>(descriptors.size()), neighbours.examples.data(),
      neighbours.squaredDistances.data(), m_parameters.count, &library);
  // What the library has not found it leaves undefined.
  for (int& example : neighbours.examples)
    if (example < 0 || example >= m_nExamples) example = LbsNeighbours::None;
  return status >= 0;
}

void NeighbourIndex::Release::operator()(void* tree) const {
  FLANNParameters library = LibraryParameters({});
  flann_free_index_byte(tree, &library);
}
