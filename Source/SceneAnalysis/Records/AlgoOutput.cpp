/*
 * Writes an algorithm's results to a file frame by frame and reads them back. WriteRecord writes
 * the header; then values gather in m_payload through Put and PutMap until EndFrame writes them as
 * one piece. Play checks the header, and ReadFrame loads one such piece, which the derived
 * GetFrame takes apart with Get and GetMap in the order of writing. Both directions share m_file
 * and m_payload, so an object that has a file open refuses another.
 */
#include "SceneAnalysis/Records/AlgoOutput.h"

#include <algorithm>
#include <filesystem>
#include <iostream>

#include "SensorUtilities/Frames/RecordingSource.h"
#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr const char* Version = "070211";

void WriteNumber(std::ostream& file, uint32_t value) {
  // The bytes go out as they lie in memory, which is the order of the format on a little-endian
  // machine.
  file.write(reinterpret_cast<const char*>(&value), sizeof value);
}

void WriteString(std::ostream& file, const std::string& text) {
  WriteNumber(file, static_cast<uint32_t>(text.size()));
  file << text;
}

bool MakeDirectory(const std::string& directory) {
  std::error_code error;
  if (std::filesystem::is_directory(directory, error)) return true;
  std::cout << "Creating directory '" << directory << "' using CreateDirectory...";
  // The directory ends in a slash, and parent_path strips just that. Only one level is created, so
  // the folder above must exist. Success is then judged by whether the directory is there.
  std::filesystem::create_directory(std::filesystem::path(directory).parent_path(), error);
  const bool success = std::filesystem::is_directory(directory, error);
  std::cout << (success ? "Success" : "Failed!") << std::endl;
  return success;
}

}  // namespace

std::string AlgoOutput::MakeFileName(const std::string& path, const std::string& tag, bool makeSubdirectory) const {
  std::string directory = DirectoryOf(path);
  if (makeSubdirectory) directory += tag + "." + m_strExtension + "/";
  return directory + FileNameOf(path) + "." + tag + "." + m_strExtension;
}

bool AlgoOutput::WriteRecord(const std::string& path, const std::string& tag, bool makeSubdirectory, uint32_t width,
                             uint32_t height) {
  if (m_file.is_open()) return false;
  m_strFileName = MakeFileName(path, tag, makeSubdirectory);
  const std::string directory = DirectoryOf(m_strFileName);
  if (directory.empty() || !MakeDirectory(directory)) return false;
  // An older file of the same name is replaced.
  m_file.open(m_strFileName, std::ios::binary | std::ios::out | std::ios::trunc);
  if (!m_file.is_open()) return false;

  m_strSourcePath = path;
  WriteString(m_file, Version);
  WriteString(m_file, m_strName);
  WriteString(m_file, m_strSourcePath);
  WriteNumber(m_file, 2 * sizeof(uint32_t));
  WriteNumber(m_file, width);
  WriteNumber(m_file, height);
  m_bRecording = true;
  return true;
}

void AlgoOutput::PutMap(ConstMap map) {
  const uint16_t* const end = map.Data() + map.Count();
  const uint16_t* run = map.Data();
  do {
    // Only an empty map has run == end here; it is written as the pair 0, 0, which GetMap expects.
    // Pixels 5 5 5 0 become the pairs 3, 5 and 1, 0, and a run may go on into the next row.
    const uint16_t value = run == end ? uint16_t{0} : *run;
    const uint16_t* next = std::find_if(run, end, [=](uint16_t other) { return other != value; });
    Put(static_cast<uint32_t>(next - run));
    Put(value);
    run = next;
  } while (run != end);
}

void AlgoOutput::EndFrame(uint32_t number) {
  if (!m_bRecording) return;
  WriteNumber(m_file, number);
  WriteNumber(m_file, static_cast<uint32_t>(m_payload.size()));
  m_file.write(m_payload.data(), static_cast<std::streamsize>(m_payload.size()));
  if (m_file) return;
  ReportError("AlgoOutput", "Can't write " + m_strFileName);
  // The first failure ends the recording, so it is reported once and later frames are skipped.
  m_bRecording = false;
}

bool AlgoOutput::ReadNumber(uint32_t& value) {
  return static_cast<bool>(m_file.read(reinterpret_cast<char*>(&value), sizeof value));
}

// A length, which may be anything, and so many bytes.
bool AlgoOutput::ReadBytes(std::vector<char>& bytes) {
  uint32_t length;
  // The length is held against the rest of the file before resize, so a damaged one can't ask for
  // gigabytes.
  if (!ReadNumber(length) || length > m_nEndOfFile - m_file.tellg()) return false;
  bytes.resize(length);
  return static_cast<bool>(m_file.read(bytes.data(), length));
}

bool AlgoOutput::Play(const std::string& fileName) {
  if (m_file.is_open()) return false;
  m_file.open(fileName, std::ios::binary | std::ios::in);
  // A file that could not be opened needs no test here: the first read below fails, and that leads
  // to the same way out.
  m_file.seekg(0, std::ios::end);
  m_nEndOfFile = m_file.tellg();
  m_file.seekg(0);

  std::vector<char> version, name, source;
  uint32_t length;
  const bool isWhole = ReadBytes(version) && ReadBytes(name) && ReadBytes(source) && ReadNumber(length) &&
                       ReadNumber(m_nWidth) && ReadNumber(m_nHeight);
  const std::string frames(name.begin(), name.end());
  // The limits on width and height also bound the map that GetMap allocates later.
  if (!isWhole || std::string(version.begin(), version.end()) != Version || !IsKnown(frames) ||
      m_nWidth > ResolutionWidths[ResolutionCount - 1] || m_nHeight > ResolutionHeights[ResolutionCount - 1]) {
    m_file.close();
    return false;
  }
  m_strName = frames;
  m_strSourcePath.assign(source.begin(), source.end());
  m_nStartOfFrames = m_file.tellg();
  Clear();
  return true;
}

void AlgoOutput::Rewind() {
  // Reading past the end leaves the stream in a failed state, in which seekg does nothing, so
  // clear must come first.
  m_file.clear();
  m_file.seekg(m_nStartOfFrames);
  Clear();
}

bool AlgoOutput::ReadFrame() {
  m_nPosition = 0;
  if (!m_bRecording && m_file.is_open() && ReadNumber(m_nFrameNumber) && ReadBytes(m_payload) && GetFrame())
    return true;
  // GetFrame may have stopped half-way, so whatever it has filled is dropped.
  Clear();
  return false;
}

bool AlgoOutput::GetMap(Array2D<uint16_t>& map) {
  map.Resize(static_cast<int>(m_nHeight), static_cast<int>(m_nWidth));
  uint16_t* pixel = map.begin();
  do {
    uint32_t count;
    uint16_t value;
    if (!Get(count) || !Get(value)) return false;
    if (count == 0) break;
    // A run that is longer than the rest of the map is cut off at its end.
    pixel = std::fill_n(pixel, std::min<std::ptrdiff_t>(count, map.end() - pixel), value);
  } while (pixel != map.end());
  // A count of 0 ends the loop early: right for an empty map, where this gives true, but false for
  // one that is not yet full.
  return pixel == map.end();
}
