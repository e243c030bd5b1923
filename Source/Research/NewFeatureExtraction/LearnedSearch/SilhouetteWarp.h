#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsInput.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsUserRegion.h"
#include "SensorUtilities/Maps/Array2D.h"

// Converts between the real world and the warped one, in which every user has the same height and stands at the target
// depth.
struct LbsWarp {
  XnPoint3D ToWarped(const XnPoint3D& real) const {
    const float depth = scale * real.Z + depthOffset;
    return {scale * real.X + shear.X * depth, scale * real.Y + shear.Y * depth, depth};
  }
  XnPoint3D ToReal(const XnPoint3D& warped) const {
    return {(warped.X - shear.X * warped.Z) / scale, (warped.Y - shear.Y * warped.Z) / scale,
            (warped.Z - depthOffset) / scale};
  }

  float scale = 1;
  float depthOffset = 0;  // mm
  struct {
    float X = 0, Y = 0;
  } shear;  // what the shift in the picture comes to at a depth of 1
};

// The picture that the camera would take of the user in the warped world, shifted so that it shows all of him.
class SilhouetteWarp {
public:
  // A pixel of the warped picture with its depth in millimetres.
  struct WarpedPixel {
    int x;
    int y;
    int depth;
  };
  // The columns from his left to his right edge; the last is beyond the first.
  struct Extent {
    int first;
    int last;
  };

  explicit SilhouetteWarp(const LbsCamera& camera);

  // False when he covers too little or too much of the real picture.
  bool Update(const LbsInput& input, const LbsUserRegion& region, float bodyScale);

  const LbsWarp& Transform() const { return m_warp; }
  // Where a pixel of the real picture comes to lie; none for one that has no depth or would lie behind the camera.
  std::optional<WarpedPixel> Warp(float x, float y, int depth) const;

  // The depth is 0 where the user is not, and outside the picture.
  int DepthAt(int x, int y) const { return ConstMap(m_columns).ValueOrZero(y, x); }
  const uint16_t* Column(int x) const { return m_columns.Row(x); }
  const Rect2D& PaintedBox() const { return m_paintedBox; }
  const WarpedPixel& Centroid() const { return m_centroid; }
  // The extent of the part of him, upper or lower, that has this row.
  const Extent& ExtentAt(int y) const { return y > m_nSplitRow ? m_lowerExtent : m_upperExtent; }
  // How much larger he looks than in the real picture.
  float MeanMagnification() const { return m_fMeanMagnification; }

private:
  // Where a pixel of the user goes, and how much larger he is there.
  struct Magnified {
    WarpedPixel pixel;  // before the shift
    float factor;
  };

  std::optional<Magnified> Magnify(float x, float y, int depth) const;
  Rect2D WarpRows(const LbsInput& input, const LbsUserRegion& region, int firstRow, int lastRow);
  void ChooseShift(const Rect2D& box);
  Extent ShiftedExtent(const Rect2D& box) const;
  void Paint();

  const LbsCamera& m_camera;

  LbsWarp m_warp;
  Pixel m_shift{};
  std::vector<WarpedPixel> m_pixels;  // before the shift
  int m_nRealPixels = 0;
  float m_fMagnificationSum = 0;
  float m_fMeanMagnification = 1;

  Array2D<uint16_t> m_columns;  // the depth map, transposed
  Rect2D m_paintedBox;
  WarpedPixel m_centroid{};
  int m_nSplitRow = 0;
  Extent m_upperExtent{0, 1};
  Extent m_lowerExtent{0, 1};
};
