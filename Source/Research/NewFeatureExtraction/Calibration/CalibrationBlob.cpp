/*
 * Stores a calibration as a flat row of 32-bit words and reads it back. Writing and reading go
 * through the same tables in the same order, so a change to either side changes the format. The
 * reader runs straight through and remembers the first failure, which is looked at once near the
 * end; only counts and the grid are checked on the way, before memory is sized by them. Bounds,
 * normals and closest points are not stored but computed again from what was read.
 */
#include "Research/NewFeatureExtraction/Calibration/CalibrationBlob.h"

#include <array>
#include <bit>
#include <cstring>
#include <limits>

#include "Research/NewFeatureExtraction/Model/ClosestPoints.h"

namespace {

static_assert(std::endian::native == std::endian::little, "values are copied as they lie in memory");
// Points are copied as whole blocks, so padding or wider members would shift all that follows.
static_assert(sizeof(XnPoint3D) == 12 && sizeof(Vector3DFP) == 12);

constexpr int32_t Version = 2;
// 46340 squared is 2147395600, while 46341 squared is already above 2147483647.
constexpr int32_t MaxGridDistanceMm = 46340;  // its square just fits into 32 bits
constexpr float MaxTorsoSizeMm = MaxGridDistanceMm;
// As a bound on both sides this still refuses infinities and NaN.
constexpr float AnyNumber = std::numeric_limits<float>::max();

// A size of the body in the order of the blob, with the bounds that a sound one keeps.
struct BodyField {
  float BodyParameters::*value;
  float lowest = BodyParameters::MinSizeMm;
  float highest = BodyParameters::MaxSizeMm;
};

// The order is the stored layout: these 23 fields fill words 1 to 23, after the version in word 0.
constexpr BodyField BodyFields[] = {
    {&BodyParameters::height},
    {&BodyParameters::heightStd, -AnyNumber, AnyNumber},
    {&BodyParameters::heightStdTolerance, -AnyNumber, AnyNumber},
    {&BodyParameters::shoulderWidth},
    {&BodyParameters::shoulderWidthStd, -AnyNumber, AnyNumber},
    {&BodyParameters::upperArmLength},
    {&BodyParameters::lowerArmLength},
    {&BodyParameters::headHeight},
    {&BodyParameters::minHeadRadius, 0},
    {&BodyParameters::maxHeadRadius},
    {&BodyParameters::neckHeight, 0},
    {&BodyParameters::torsoHeight},
    {&BodyParameters::hipWidth},
    {&BodyParameters::upperLegLength},
    {&BodyParameters::lowerLegLength},
    {&BodyParameters::headSurfaceOffset, -BodyParameters::MaxSizeMm},
    {&BodyParameters::narrowLinesShoulderWidthFactor, -AnyNumber, AnyNumber},
    {&BodyParameters::upperArmRadius},
    {&BodyParameters::lowerArmRadius},
    {&BodyParameters::upperLegRadius},
    {&BodyParameters::lowerLegRadius},
    {&BodyParameters::upperLegSurfaceOffset, -BodyParameters::MaxSizeMm},
    {&BodyParameters::lowerLegSurfaceOffset, -BodyParameters::MaxSizeMm},
};

// Each radius is stored as an array of its own over all slices, not slice by slice.
constexpr float TorsoSlice::*SliceRadii[] = {&TorsoSlice::halfWidth, &TorsoSlice::frontRadius, &TorsoSlice::backRadius};

class BlobWriter {
public:
  // Each value takes as many bytes as its type has, so a caller must pass types of the stored
  // width. The comma fold keeps the order of the arguments.
  template <class... Values>
  void Write(const Values&... values) {
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  }
  template <class T>
  void WriteAll(std::span<const T> values) {
    bytes.append(reinterpret_cast<const char*>(values.data()), values.size_bytes());
  }
  // A size_t may have 64 bits, but the blob holds counts in 32.
  void WriteCount(std::size_t count) { Write(static_cast<int32_t>(count)); }

  std::string bytes;
};

// Once something is missing or unsound the blob stays bad, and all that is read from it is 0.
class BlobReader {
public:
  explicit BlobReader(std::string_view blob) : m_strRest(blob) {}

  bool IsGood() const { return m_bGood; }
  // A failure sticks: once m_bGood is false, a later condition that holds cannot bring it back.
  bool Require(bool condition) { return m_bGood = m_bGood && condition; }
  // Divides the bytes that are left instead of multiplying the count, which cannot overflow.
  bool RequireWords(int64_t count) { return Require(count >= 0 && count <= std::ssize(m_strRest) / 4); }

  template <class T>
  T Read() {
    T value{};
    // After a failure this refuses too, so nothing more is consumed and the caller gets zeros.
    if (!Require(m_strRest.size() >= sizeof value)) return value;
    // The view may start at any address, so the value is copied and not read through a cast
    // pointer.
    std::memcpy(&value, m_strRest.data(), sizeof value);
    m_strRest.remove_prefix(sizeof value);
    return value;
  }
  // NaN fails both comparisons and is refused like a value out of range.
  template <class T>
  T ReadWithin(T lowest, T highest) {
    const T value = Read<T>();
    return Require(lowest <= value && value <= highest) ? value : T{};
  }
  template <class T>
  void Expect(const T& value) {
    Require(Read<T>() == value);
  }
  float ReadSize() { return ReadWithin(-MaxTorsoSizeMm, MaxTorsoSizeMm); }
  // The braces fix the order of the three reads as X, Y, Z.
  XnPoint3D ReadPoint() { return {ReadSize(), ReadSize(), ReadSize()}; }
  // The count of things that follow with three words each.
  int ReadCountOfTriples() {
    const int32_t count = Read<int32_t>();
    // The product is taken in 64 bits, as 3 * 2147483647 does not fit into 32. A count that passes
    // cannot ask for more than the blob has bytes for, and any other becomes 0.
    return RequireWords(int64_t{3} * count) ? count : 0;
  }

private:
  std::string_view m_strRest;
  bool m_bGood = true;
};

void WriteSurface(const ImplicitSurface& surface, BlobWriter& blob) {
  const CellGrid& grid = surface.Grid();
  const CellLookup& lookup = surface.LookupQ16();
  const Vector3DFP fractionBits{lookup.fractionBits, lookup.fractionBits, lookup.fractionBits};
  // These are 19 words. The counts stand there twice, before and after the look-up's factors, and
  // the reader insists that they agree.
  blob.Write(Version, grid.Minimum(), grid.Maximum(), grid.Counts(), lookup.cellsPerMm, fractionBits, grid.Counts());
  blob.WriteAll(surface.Distances());
}

void ReadSurface(BlobReader& blob, ImplicitSurface& surface) {
  blob.Expect(Version);
  const XnPoint3D lower = blob.ReadPoint();
  const XnPoint3D upper = blob.ReadPoint();
  const Box3D<float> box{lower.X, lower.Y, lower.Z, upper.X, upper.Y, upper.Z};
  const auto counts = blob.Read<Vector3DFP>();
  blob.Read<std::array<Vector3DFP, 2>>();  // the look-up's factors, which are safer derived than believed
  blob.Expect(counts);
  // Checked before a CellGrid is made of values that may be anything.
  if (!blob.Require(CellGrid::IsUsable(box, counts))) return;
  const CellGrid grid(box, counts);
  // The number of cells is a product of three stored counts, so a short blob could otherwise ask
  // for a huge grid.
  if (!blob.RequireWords(grid.CellCount())) return;

  surface.ResizeGrid(grid);
  for (int32_t& distance : surface.Distances())
    distance = blob.ReadWithin(-MaxGridDistanceMm, MaxGridDistanceMm);
  // Needs all distances, so it follows the loop.
  surface.ComputeNormals();
}

void WriteTorso(const TorsoModel& torso, BlobWriter& blob) {
  blob.Write(Version, torso.bottom, torso.top);
  blob.WriteCount(torso.slices.size());
  for (float TorsoSlice::*radius : SliceRadii) {
    blob.WriteCount(torso.slices.size());
    for (const TorsoSlice& slice : torso.slices)
      blob.Write(slice.*radius);
  }
  blob.Write(torso.backExponent);
  blob.WriteCount(torso.pointSamples.size());
  // The span is made explicitly because WriteAll cannot deduce its type from a vector.
  blob.WriteAll(std::span(torso.pointSamples));
  WriteSurface(torso.surface, blob);
}

void ReadTorso(BlobReader& blob, TorsoModel& torso) {
  blob.Expect(Version);
  const float bottom = blob.ReadSize();
  const float top = blob.ReadSize();
  const int32_t sliceCount = blob.ReadCountOfTriples();
  // Gives the slices their number before the loops below fill them.
  torso.SetSliceCount(sliceCount, bottom, top);
  for (float TorsoSlice::*radius : SliceRadii) {
    blob.Expect(sliceCount);
    for (TorsoSlice& slice : torso.slices)
      slice.*radius = blob.ReadSize();
  }
  // The bounds depend on the radii just read.
  torso.ComputeBounds();
  torso.backExponent = blob.ReadWithin(-AnyNumber, AnyNumber);

  std::vector<XnPoint3D> points(blob.ReadCountOfTriples());
  for (XnPoint3D& point : points)
    point = blob.ReadPoint();
  torso.SetPointSamples(points);
  ReadSurface(blob, torso.surface);
}

}  // namespace

std::optional<std::string> WriteCalibrationBlob(const CalibrationData& calibration) {
  if (!calibration.valid || !calibration.torsoModel.valid) return std::nullopt;
  BlobWriter blob;
  blob.Write(Version);
  for (const BodyField& field : BodyFields)
    blob.Write(calibration.body.*field.value);
  WriteTorso(calibration.torsoModel, blob);
  // A member is not moved from by a plain return, so the bytes would be copied.
  return std::move(blob.bytes);
}

std::optional<CalibrationData> ReadCalibrationBlob(std::string_view bytes, const BodyParameters& configured) {
  BlobReader blob(bytes);
  CalibrationData calibration;
  // Fields that are missing from BodyFields, such as defaultTorsoWidth, keep these values.
  calibration.body = configured;
  blob.Expect(Version);
  for (const BodyField& field : BodyFields)
    calibration.body.*field.value = blob.ReadWithin(field.lowest, field.highest);
  ReadTorso(blob, calibration.torsoModel);
  // Up to here the calibration may hold zeros in place of refused values, so nothing is derived
  // from it or marked valid before this check.
  if (!blob.IsGood()) return std::nullopt;

  calibration.body.ComputeDerivedValues();
  RefineClosestPoints(calibration.torsoModel);
  calibration.valid = calibration.torsoModel.valid = true;
  return calibration;
}
