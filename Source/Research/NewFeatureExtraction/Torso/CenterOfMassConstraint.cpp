#include "Research/NewFeatureExtraction/Torso/CenterOfMassConstraint.h"

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

constexpr int MaxRounds = 100;
constexpr float MarginMm = 10;  // each round aims this far below the surface

bool IsInsideSlices(const TorsoModel& model, const XnPoint3D& local) {
  return model.CoversHeight(local.Y) && model.InterpolateSlice(local.Y).Contains(local.X, local.Z, model.backExponent);
}

// The turn about the head that brings the nearest place inside the model into line with the point. Beyond its grid the
// surface knows no distances, and there is no turn.
XnMatrix3X3 SwingTowards(const ImplicitSurface& surface, const Frame3D& torso, const XnPoint3D& head,
                         const XnPoint3D& point) {
  const XnPoint3D local = torso.ToLocal(point);
  const CellGrid& grid = surface.Grid();
  if (!grid.Box().Contains(local)) return IdentityMatrix3x3;
  const int cell = grid.Index(grid.NearestCell(local));
  const XnVector3D normal = ToFloat(surface.NormalQ12(cell), ImplicitSurface::NormalBits);
  const XnPoint3D inside = torso.ToWorld(local - normal * (static_cast<float>(surface.Distance(cell)) + MarginMm));
  return QuaternionToMatrix(RotationBetweenVectors(Normalize3(inside - head), Normalize3(point - head)));
}

}  // namespace

Frame3D HangBelowHead(const XnMatrix3X3& orientation, const XnPoint3D& head, const BodyParameters& body) {
  return {head - GetColumn(orientation, 1) * body.TorsoToHeadDistance(), orientation};
}

Frame3D ConstrainToContainCenterOfMass(const TorsoModel& model, const BodyParameters& body, Frame3D torso,
                                       const XnPoint3D& head, const XnPoint3D& centerOfMass) {
  for (int round = 0; round < MaxRounds && !IsInsideSlices(model, torso.ToLocal(centerOfMass)); ++round)
    torso = HangBelowHead(SwingTowards(model.surface, torso, head, centerOfMass) * torso.orientation, head, body);
  return torso;
}
