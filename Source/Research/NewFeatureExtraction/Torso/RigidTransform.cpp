/*
 * Finds the rigid motion that best carries the model points of weighted pairs onto their data
 * points, in the least squares sense. Pairs are summed into moments around a center, and the
 * solvers work on these sums alone: a full rotation by singular value decomposition, or a turn
 * about one axis in closed form. The twist about y skips the general moments and sums just what it
 * needs. Both points of a pair are taken relative to the center, so the resulting frames are
 * relative to it too.
 */
#include "Research/NewFeatureExtraction/Torso/RigidTransform.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iostream>

#include "SensorUtilities/Geometry/EigenSymmetric3x3.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// A squared singular value below this share of the largest one is what a float's rounding left of zero.
constexpr float RankTolerance = 1e-6f;

// An eighth of the weight, rounded: 32 counts as 4, while a weight of 3 counts as nothing.
int64_t CountedWeight(const PointCorrespondence& pair) {
  return RoundShift<int64_t>(pair.weight, 3);
}

struct WeightedSum {
  int64_t x = 0, y = 0, z = 0;

  void Add(const Vector3DFP& v, int64_t weight) { x += weight * v.X, y += weight * v.Y, z += weight * v.Z; }
  // Sums stay whole numbers until here, so rounding to float happens once and not with every pair.
  XnVector3D Times(float scale) const {
    return XnVector3D{static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)} * scale;
  }
};

// The left singular vectors that go with the right ones. The third makes a right-handed frame whatever the matrix's
// determinant is, and that keeps a reflection out of the result.
XnMatrix3X3 LeftSingularVectors(const XnMatrix3X3& matrix, const EigenSystem3x3& right) {
  const float negligible = std::max(std::abs(right.values[0]), std::abs(right.values[2])) * RankTolerance;
  // For a matrix M with right vector v and singular value s, the left vector is M * v / s. The
  // eigenvalues are squares of the singular values, hence the root.
  const auto vector = [&](int k) { return matrix * GetColumn(right.vectors, k) / std::sqrt(right.values[k]); };
  if (right.values[0] <= negligible) return IdentityMatrix3x3;
  const XnVector3D first = vector(0);
  // When the points lie on a line, only one direction is determined, and any perpendicular one
  // completes the frame without a division by nearly zero.
  const XnVector3D second = right.values[1] > negligible ? vector(1) : Perpendicular(first);
  return FromColumns(first, second, Cross(first, second));
}

// The plane at right angles to an axis; p, q and the axis are right-handed.
struct PlaneOfAxis {
  explicit PlaneOfAxis(const XnVector3D& unitAxis) : axis(unitAxis), p(Perpendicular(axis)), q(Cross(axis, p)) {}

  // The order of declaration matters: members are initialised in it, and p needs the axis, q both.
  XnVector3D axis, p, q;
};

// Moments in that plane. Of a product, the first letter is the data's coordinate and the second the model's.
template <class T>
struct PlanarMoments {
  // Whole numbers when summed straight from pairs, floats when projected from finished moments.
  T weight = 0;
  T dataP = 0, dataQ = 0;
  T modelP = 0, modelQ = 0;
  T pp = 0, pq = 0, qp = 0, qq = 0;
};

// The moments for a turn about the y axis, whose p is x and whose q is -z.
PlanarMoments<int64_t> AccumulateTwistMoments(std::span<const PointCorrespondence> pairs, const Vector3DFP& center) {
  PlanarMoments<int64_t> sums;
  for (const PointCorrespondence& pair : pairs) {
    const int64_t weight = CountedWeight(pair);
    const Vector3DFP data = pair.data - center, model = pair.model - center;
    // The weight goes into the data's coordinates here, so the four products below contain it
    // exactly once.
    const int64_t dataP = weight * data.X, dataQ = weight * -data.Z;
    const int64_t modelP = model.X, modelQ = -model.Z;
    sums.weight += weight;
    sums.dataP += dataP;
    sums.dataQ += dataQ;
    sums.modelP += weight * modelP;
    sums.modelQ += weight * modelQ;
    sums.pp += dataP * modelP;
    sums.pq += dataP * modelQ;
    sums.qp += dataQ * modelP;
    sums.qq += dataQ * modelQ;
  }
  return sums;
}

// Turning the model by an angle a makes its weighted product with the data (pp + qq) * cos a + (qp
// - pq) * sin a, which is largest at the atan2 of the two factors. A model point on p whose data
// point lies on q gives qp = 1 and the rest 0, thus 90 degrees. The weight must not be zero when
// sliding is allowed.
template <class T>
Frame3D SolveInPlane(const PlanarMoments<T>& sums, const PlaneOfAxis& plane, AxisMotion motion) {
  const auto weight = static_cast<float>(sums.weight);
  const auto dataP = static_cast<float>(sums.dataP), dataQ = static_cast<float>(sums.dataQ);
  const auto modelP = static_cast<float>(sums.modelP), modelQ = static_cast<float>(sums.modelQ);

  // Cosine and sine carry the same positive factor.
  auto cosine = static_cast<float>(sums.pp + sums.qq), sine = static_cast<float>(sums.qp - sums.pq);
  // With a free slide, the best turn is about the centroids, so the product of the sums is taken
  // out. Otherwise the turn is about the center itself, and the origin remains as it was.
  if (motion == AxisMotion::TurnAndSlide) {
    cosine -= (dataP * modelP + dataQ * modelQ) / weight;
    sine -= (dataQ * modelP - dataP * modelQ) / weight;
  }

  Frame3D result;
  // Two zeros name no angle, as when all points lie on the axis; the frame then keeps its initial
  // orientation.
  if (sine != 0 || cosine != 0) result.orientation = RotationAboutAxis(plane.axis, std::atan2(sine, cosine));
  if (motion == AxisMotion::TurnAndSlide) {
    // Built from p and q alone, so the slide has no part along the axis.
    const XnVector3D data = plane.p * dataP + plane.q * dataQ, model = plane.p * modelP + plane.q * modelQ;
    result.origin = (data - result.orientation * model) / weight;
  }
  return result;
}

}  // namespace

std::optional<CorrespondenceMoments> ComputeCorrespondenceMoments(std::span<const PointCorrespondence> pairs,
                                                                  const Vector3DFP& center) {
  int64_t totalWeight = 0;
  WeightedSum dataSum, modelSum;
  std::array<WeightedSum, 3> columns;
  for (const PointCorrespondence& pair : pairs) {
    const int64_t weight = CountedWeight(pair);
    const Vector3DFP data = pair.data - center, model = pair.model - center;
    totalWeight += weight;
    dataSum.Add(data, weight);
    modelSum.Add(model, weight);
    // Column k sums the data times the model's k-th coordinate; the matrix is thus the sum of data
    // * transposed model.
    columns[0].Add(data, weight * model.X);
    columns[1].Add(data, weight * model.Y);
    columns[2].Add(data, weight * model.Z);
  }
  // No pairs, or only such whose weights round to zero. Returning here also avoids the division
  // below.
  if (totalWeight < 1) return std::nullopt;

  // Brings the sums to a fixed total weight, so that the solvers can divide by a constant.
  const float scale = CorrespondenceMoments::TotalWeight / static_cast<float>(totalWeight);
  return CorrespondenceMoments{dataSum.Times(scale), modelSum.Times(scale),
                               FromColumns(columns[0].Times(scale), columns[1].Times(scale), columns[2].Times(scale))};
}

std::optional<XnMatrix3X3> ComputeRotationUsingSVD(const XnMatrix3X3& products) {
  const XnVector3D x = GetColumn(products, 0), y = GetColumn(products, 1), z = GetColumn(products, 2);
  // The six different entries of the symmetric matrix transposed(M) * M. Its eigenvectors are the
  // right singular vectors of M, and left times transposed right vectors is the rotation closest
  // to M.
  const EigenSystem3x3 right = EigenSymmetric3x3({Dot(x, x), Dot(x, y), Dot(x, z), Dot(y, y), Dot(y, z), Dot(z, z)});
  const XnMatrix3X3 rotation = LeftSingularVectors(products, right) * Transpose(right.vectors);
  // A NaN among the input passes through the comparisons above, so the result is tested instead.
  if (std::ranges::any_of(rotation.elements, [](float element) { return std::isnan(element); })) {
    std::cerr << "ComputeRotationUsingSVD: NaN Detected" << std::endl;
    return std::nullopt;
  }
  return rotation;
}

std::optional<Frame3D> ComputeRigidTransformFromMoments(const CorrespondenceMoments& moments) {
  constexpr float Weight = CorrespondenceMoments::TotalWeight;
  // Takes the centroids out of the products, which separates the rotation from the translation.
  // The origin then follows as the data's centroid less the rotated centroid of the model.
  const auto centered = [&](int k, float model) {
    return GetColumn(moments.products, k) - moments.data * model / Weight;
  };
  const std::optional<XnMatrix3X3> rotation = ComputeRotationUsingSVD(
      FromColumns(centered(0, moments.model.X), centered(1, moments.model.Y), centered(2, moments.model.Z)));
  if (!rotation) return std::nullopt;
  return Frame3D{(moments.data - *rotation * moments.model) / Weight, *rotation};
}

Frame3D ComputeAxisConstrainedTransform(const CorrespondenceMoments& moments, const XnVector3D& axis,
                                        AxisMotion motion) {
  const PlaneOfAxis plane(axis);
  const XnVector3D &p = plane.p, &q = plane.q;
  // Products times p holds the data weighted by the model's p coordinate; its dot product with q
  // is therefore qp, data first. The axis must have unit length, as p and q are derived from it
  // unscaled.
  const XnVector3D withModelP = moments.products * p, withModelQ = moments.products * q;
  const PlanarMoments<float> sums{.weight = CorrespondenceMoments::TotalWeight,
                                  .dataP = Dot(p, moments.data),
                                  .dataQ = Dot(q, moments.data),
                                  .modelP = Dot(p, moments.model),
                                  .modelQ = Dot(q, moments.model),
                                  .pp = Dot(p, withModelP),
                                  .pq = Dot(p, withModelQ),
                                  .qp = Dot(q, withModelP),
                                  .qq = Dot(q, withModelQ)};
  return SolveInPlane(sums, plane, motion);
}

std::optional<Frame3D> ComputeTwistTransform(std::span<const PointCorrespondence> pairs, const Vector3DFP& center,
                                             AxisMotion motion) {
  const PlanarMoments<int64_t> sums = AccumulateTwistMoments(pairs, center);
  // Guards the division by the weight in SolveInPlane.
  if (sums.weight == 0) return std::nullopt;
  return SolveInPlane(sums, PlaneOfAxis({0, 1, 0}), motion);
}

// Gram-Schmidt: x keeps its direction, y loses its part along x, and z its parts along both. The
// order matters, since each axis is cleared against finished unit vectors. As z comes from its own
// column and not from a cross product, the handedness of the input stays.
XnMatrix3X3 OrthonormalizeFrameAxes(const XnMatrix3X3& orientation) {
  const auto without = [](const XnVector3D& v, const XnVector3D& axis) { return v - axis * Dot(v, axis); };
  const XnVector3D x = Normalize3(GetColumn(orientation, 0));
  const XnVector3D y = Normalize3(without(GetColumn(orientation, 1), x));
  const XnVector3D z = Normalize3(without(without(GetColumn(orientation, 2), x), y));
  return FromColumns(x, y, z);
}
