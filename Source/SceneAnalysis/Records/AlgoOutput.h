#pragma once

#include <cstdint>
#include <cstring>
#include <fstream>
#include <string>
#include <type_traits>
#include <vector>

#include "SensorUtilities/Maps/MapView.h"

// A file with what an algorithm gave for each frame of a recording:
//
//   version of the file, version of its frames, path of the recording: each its length and the characters
//   8, width of the maps, height of the maps
//   for each frame: its number, the length of what follows, and that
//
// Numbers are little-endian, here of 32 bits. What a frame holds is up to the derived classes.
class AlgoOutput {
public:
  virtual ~AlgoOutput() = default;

  // Begins a recording beside the file of this path: PATH.TAG.sa for the extension "sa", or in the subfolder TAG.sa.
  // False when there is one already or the file can't be written. A path without a folder needs the subfolder.
  bool WriteRecord(const std::string& path, const std::string& tag, bool makeSubdirectory, uint32_t width,
                   uint32_t height);
  bool IsRecording() const { return m_bRecording; }
  std::string MakeFileName(const std::string& path, const std::string& tag, bool makeSubdirectory) const;

  // Opens a recording to read it from its first frame on; false when it is none of this kind.
  bool Play(const std::string& fileName);
  void Rewind();
  // False at the end, and for a frame that is not whole; what was read before is gone then.
  bool ReadFrame();

  const std::string& SourcePath() const { return m_strSourcePath; }
  uint32_t FrameNumber() const { return m_nFrameNumber; }  // of the frame that was read last

protected:
  AlgoOutput(std::string name, std::string extension)
      : m_strName(std::move(name)), m_strExtension(std::move(extension)) {}

  // To write a frame: BeginFrame, the values in their order, EndFrame. Nothing happens without a recording.
  void BeginFrame() { m_payload.clear(); }
  template <class T>
  void Put(const T& value) {
    static_assert(std::is_arithmetic_v<T>);
    const auto* bytes = reinterpret_cast<const char*>(&value);
    m_payload.insert(m_payload.end(), bytes, bytes + sizeof value);
  }
  void PutMap(ConstMap map);  // row by row, as pairs of a length and the value that is repeated so often
  void EndFrame(uint32_t number);

  // To read one: the same order. False when there is no more.
  template <class T>
  bool Get(T& value) {
    static_assert(std::is_arithmetic_v<T>);
    if (m_payload.size() - m_nPosition < sizeof value) return false;
    std::memcpy(&value, m_payload.data() + m_nPosition, sizeof value);
    m_nPosition += sizeof value;
    return true;
  }
  bool GetMap(Array2D<uint16_t>& map);

  const std::string& Name() const { return m_strName; }  // of a recording that is played, the version of its frames
  virtual bool IsKnown(const std::string& name) const { return name == m_strName; }

private:
  virtual bool GetFrame() = 0;
  virtual void Clear() = 0;

  bool ReadNumber(uint32_t& value);
  bool ReadBytes(std::vector<char>& bytes);

  std::string m_strName;
  std::string m_strExtension;
  std::string m_strFileName;
  std::string m_strSourcePath;
  std::fstream m_file;
  bool m_bRecording = false;

  std::vector<char> m_payload;  // of the current frame
  std::size_t m_nPosition = 0;
  std::streamoff m_nStartOfFrames = 0;
  std::streamoff m_nEndOfFile = 0;
  uint32_t m_nWidth = 0, m_nHeight = 0;
  uint32_t m_nFrameNumber = 0;
};
