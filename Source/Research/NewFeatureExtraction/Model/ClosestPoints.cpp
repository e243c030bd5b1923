#include "Research/NewFeatureExtraction/Model/ClosestPoints.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numbers>

#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/Segment3D.h"

namespace {

constexpr int LayerCount = TorsoModel::SliceCount;  // a loaded model of more slices must not take longer
constexpr int EdgesPerSide = 16;                    // keeps within a millimetre or so of an outline

// Of the points that it is offered, keeps the nearest to a target.
class NearestPoint {
public:
  NearestPoint(const XnPoint3D& target, const XnPoint3D& fallback) : m_target(target), m_point(fallback) {}

  void Offer(const XnPoint3D& point) {
    const float squaredDistance = SquaredDistance3(point, m_target);
    if (squaredDistance < m_fSquaredDistance) {
      m_fSquaredDistance = squaredDistance;
      m_point = point;
    }
  }
  const XnPoint3D& Get() const { return m_point; }

private:
  XnPoint3D m_target, m_point;
  float m_fSquaredDistance = std::numeric_limits<float>::max();
};

// A slice as a solid with upright walls.
struct Layer {
  TorsoSlice slice;
  float bottom = 0, top = 0;
  std::array<XnPoint3D, EdgesPerSide + 1> side;  // the outline at positive x, from front to back, at height 0
};

// The points of a layer that are closest to a column of cells: they lie one above the other.
struct Post {
  float x = 0, z = 0;
  float bottom = 0, top = 0;
};

BoundedList<Layer, LayerCount> CutIntoLayers(const TorsoModel& model) {
  BoundedList<Layer, LayerCount> layers;
  const float thickness = (model.top - model.bottom) / LayerCount;
  if (model.slices.empty() || thickness <= 0) return layers;
  for (int i = 0; i < LayerCount; ++i) {
    const float bottom = model.bottom + static_cast<float>(i) * thickness;
    Layer layer{model.slices[model.GetSliceIndex(bottom + thickness / 2)], bottom, bottom + thickness, {}};
    if (layer.slice.IsEmpty()) continue;
    for (int k = 0; k <= EdgesPerSide; ++k) {
      const float angle = (static_cast<float>(k) / EdgesPerSide - 0.5f) * std::numbers::pi_v<float>;
      layer.side[k] = layer.slice.OutlinePoint(angle, 0, model.backExponent);
    }
    layers.Add(layer);
  }
  return layers;
}

Post ClosestPost(const Layer& layer, float x, float z, float backExponent) {
  if (layer.slice.Contains(x, z, backExponent)) return {x, z, layer.bottom, layer.top};
  const XnPoint3D mirrored{std::abs(x), 0, z};
  NearestPoint nearest(mirrored, layer.side[0]);
  for (int k = 0; k < EdgesPerSide; ++k)
    nearest.Offer(Segment3D{layer.side[k], layer.side[k + 1]}.ClosestPoint(mirrored));
  return {std::copysign(nearest.Get().X, x), nearest.Get().Z, layer.bottom, layer.top};
}

void RefineColumn(std::span<const Post> posts, int x, int z, ImplicitSurface& surface) {
  const CellGrid& grid = surface.Grid();
  for (int y = 0; y < grid.Counts().Y; ++y) {
    const int cell = grid.Index({x, y, z});
    if (surface.Distance(cell) < 0) continue;
    const XnPoint3D center = grid.CellCenter({x, y, z});
    NearestPoint nearest(center, ToFloat(surface.ClosestPoint(cell)));
    for (const Post& post : posts)
      nearest.Offer({post.x, std::clamp(center.Y, post.bottom, post.top), post.z});
    surface.ClosestPoints()[cell] = ToFixedPoint(nearest.Get(), 0);
  }
}

}  // namespace

void RefineClosestPoints(TorsoModel& model) {
  const BoundedList<Layer, LayerCount> layers = CutIntoLayers(model);
  const CellGrid& grid = model.surface.Grid();
  for (int x = 0; x < grid.Counts().X; ++x) {
    for (int z = 0; z < grid.Counts().Z; ++z) {
      const XnPoint3D column = grid.CellCenter({x, 0, z});
      BoundedList<Post, LayerCount> posts;
      for (const Layer& layer : layers)
        posts.Add(ClosestPost(layer, column.X, column.Z, model.backExponent));
      RefineColumn(posts, x, z, model.surface);
    }
  }
}
