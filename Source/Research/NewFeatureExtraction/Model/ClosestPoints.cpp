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

// The nearest to a target of all points that it has been offered; the first one is there in case none is.
struct NearestPoint {
  XnPoint3D target, point;
  float squaredDistance = std::numeric_limits<float>::max();

  void Offer(const XnPoint3D& other) {
    const float squared = SquaredDistance3(other, target);
    if (!(squared < squaredDistance)) return;
    squaredDistance = squared;
    point = other;
  }
};

// A slice as a solid with upright walls.
struct Layer {
  TorsoSlice slice;
  float bottom = 0, top = 0;
  std::array<XnPoint3D, EdgesPerSide + 1> side;  // the outline at positive x, from front to back, at height 0
};

BoundedList<Layer, LayerCount> CutIntoLayers(const TorsoModel& model) {
  BoundedList<Layer, LayerCount> layers;
  const float thickness = (model.top - model.bottom) / LayerCount;
  if (model.slices.empty() || thickness <= 0) return layers;
  for (int i = 0; i < LayerCount; ++i) {
    const float bottom = model.bottom + static_cast<float>(i) * thickness;
    Layer layer{model.slices[model.GetSliceIndex(bottom + thickness / 2)], bottom, bottom + thickness, {}};
    for (int k = 0; k <= EdgesPerSide; ++k) {
      const float angle = (static_cast<float>(k) / EdgesPerSide - 0.5f) * std::numbers::pi_v<float>;
      layer.side[k] = layer.slice.OutlinePoint(angle, 0, model.backExponent);
    }
    if (!layer.slice.IsEmpty()) layers.Add(layer);
  }
  return layers;
}

// The layer's closest points to a column of cells lie one above the other: this is their place at height 0.
XnPoint3D ClosestToColumn(const Layer& layer, const XnPoint3D& column, float backExponent) {
  if (layer.slice.Contains(column.X, column.Z, backExponent)) return column;
  NearestPoint nearest{{std::abs(column.X), 0, column.Z}, layer.side[0]};
  for (int k = 0; k < EdgesPerSide; ++k)
    nearest.Offer(Segment3D{layer.side[k], layer.side[k + 1]}.ClosestPoint(nearest.target));
  return {std::copysign(nearest.point.X, column.X), 0, nearest.point.Z};
}

}  // namespace

void RefineClosestPoints(TorsoModel& model) {
  const BoundedList<Layer, LayerCount> layers = CutIntoLayers(model);
  ImplicitSurface& surface = model.surface;
  const CellGrid& grid = surface.Grid();
  std::array<XnPoint3D, LayerCount> closest{};
  for (int x = 0; x < grid.Counts().X; ++x) {
    for (int z = 0; z < grid.Counts().Z; ++z) {
      for (int i = 0; i < layers.Count(); ++i)
        closest[i] = ClosestToColumn(layers[i], grid.CellCenter({x, 0, z}), model.backExponent);
      for (int y = 0; y < grid.Counts().Y; ++y) {
        const int cell = grid.Index({x, y, z});
        if (surface.Distance(cell) < 0) continue;
        NearestPoint nearest{grid.CellCenter({x, y, z}), ToFloat(surface.ClosestPoint(cell))};
        for (int i = 0; i < layers.Count(); ++i)
          nearest.Offer({closest[i].X, std::clamp(nearest.target.Y, layers[i].bottom, layers[i].top), closest[i].Z});
        surface.ClosestPoints()[cell] = ToFixedPoint(nearest.point, 0);
      }
    }
  }
}
