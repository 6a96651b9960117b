/*
 * Builds a turn about a line, inverts transformations and recognises identities, rotations and
 * similitudes. The columns of the linear part are the images of the unit vectors, and the
 * translation is added after it. The tests compare matrix products with the identity within small
 * bounds, and IsRotation recovers the angle and line that the constructor takes.
 */
#include "VyrMathTransformation.h"

#include <ostream>

#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathNxNMatrix.h"

namespace {
constexpr double kLinearRounding = 1e-10;
constexpr double kTranslationRounding = 1e-7;

// Turns a vector about a unit axis.
VyrMathVector Turned(const VyrMathVector& vector, const VyrMathVector& axis, double cosine, double sine) {
  // The part along the axis is kept and the rest turns, which holds only for an axis of length 1.
  // About z, a quarter turn takes (1, 0, 0) to (0, 1, 0).
  return vector * cosine + (axis ^ vector) * sine + axis * (axis * vector * (1 - cosine));
}

VyrMathVector Longest(const VyrMath3x3Matrix& matrix) {
  int best = 0;
  for (int i = 1; i < 3; ++i) {
    if (matrix.GetColumn(i).SquareNorm() > matrix.GetColumn(best).SquareNorm()) best = i;
  }
  return matrix.GetColumn(best);
}

// Axis of a rotation matrix by the angle. The skew part vanishes near pi, the symmetric part near 0.
VyrMathVector AxisOf(const VyrMath3x3Matrix& rotation, const VyrMathVector& skew, double angle) {
  if (angle < VyrPIBY2) return skew;
  const double cosine = std::cos(angle);
  const VyrMath3x3Matrix transposed = rotation.Transposed();
  const VyrMathVector unit[3] = {{cosine, 0, 0}, {0, cosine, 0}, {0, 0, cosine}};
  VyrMathVector columns[3];
  // Taking the cosine off the symmetric part leaves (1 - cosine) times the axis times its own
  // transpose. Each column is then a multiple of the axis, and the longest loses the fewest
  // digits.
  for (int i = 0; i < 3; ++i) columns[i] = (rotation.GetColumn(i) + transposed.GetColumn(i)) / 2 - unit[i];
  const VyrMathVector axis = Longest(VyrMath3x3Matrix(columns[0], columns[1], columns[2]));
  // That product has lost the sign, which the skew part restores; at pi either sign describes the
  // same turn.
  return axis * skew < 0 ? -axis : axis;
}
}  // namespace

VyrMathTransformation::VyrMathTransformation(double angle, const VyrMathLine& axis) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const VyrMathVector direction = axis.GetDirection(), origin = axis.GetOrigin() - VyrMathO;
  matrix_ = VyrMath3x3Matrix(Turned({1, 0, 0}, direction, cosine, sine), Turned({0, 1, 0}, direction, cosine, sine),
                             Turned({0, 0, 1}, direction, cosine, sine));
  // Chosen so that the axis stays fixed. A quarter turn about z through (1, 0, 0) takes that point
  // to (0, 1, 0), so the translation is (1, -1, 0).
  vector_ = origin - matrix_ * origin;
}

int VyrMathTransformation::ComputeInverse(VyrMathTransformation& inverse) const {
  VyrMathNxNMatrix system(3);
  for (int column = 0; column < 3; ++column) {
    double coord[3];
    matrix_.GetColumn(column).GetCoord(coord);
    for (int row = 0; row < 3; ++row) system.Set(row, column, coord[row]);
  }
  // The unit vectors as right sides, one after the other; Solve turns them into the columns of the
  // inverse.
  double columns[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  const VyrMathDiagnostic diagnostic = system.Solve(columns, 3);
  if (diagnostic != VyrMathSuccess) return diagnostic;
  const VyrMath3x3Matrix matrix({columns[0], columns[1], columns[2]}, {columns[3], columns[4], columns[5]},
                                {columns[6], columns[7], columns[8]});
  // Undoes the translation before the linear part. Everything is computed before the assignment,
  // so the inverse may be this object.
  inverse = VyrMathTransformation(matrix, -(matrix * vector_));
  return 0;
}

bool VyrMathTransformation::IsLinearPartIdentity() const {
  return (matrix_ - VyrMath3x3Matrix()).InfiniteNorm() <= kLinearRounding;
}

bool VyrMathTransformation::IsIdentity() const {
  return IsLinearPartIdentity() && vector_.Norm() <= kTranslationRounding;
}

bool VyrMathTransformation::IsRotation(double tolerance, double& angle, VyrMathLine& axis) const {
  // The positive determinant keeps mirrors out, which pass the first test.
  const bool isOrthogonal =
      (matrix_.Transposed() * matrix_ - VyrMath3x3Matrix()).InfiniteNorm() <= 1e-8 && matrix_.Determinant() > 0;
  if (!isOrthogonal || IsLinearPartIdentity()) return false;

  const VyrMathVector &a = matrix_.GetColumn(0), &b = matrix_.GetColumn(1), &c = matrix_.GetColumn(2);
  // This is the axis times the sine of the angle; the trace below gives the cosine.
  const VyrMathVector skew = VyrMathVector(b.GetZ() - c.GetY(), c.GetX() - a.GetZ(), a.GetY() - b.GetX()) / 2;
  const double turn = std::atan2(skew.Norm(), (a.GetX() + b.GetY() + c.GetZ() - 1) / 2);
  const VyrMathDirection direction(AxisOf(matrix_, skew, turn));

  const double along = vector_ * direction;
  // Written with a negation so that a NaN is refused as well.
  if (!(std::abs(along) <= tolerance)) return false;
  const VyrMathVector across = vector_ - direction * along;
  angle = turn;
  // Finds the fixed point nearest the origin. The translation (1, -1, 0) with a quarter turn about
  // z gives ((1, -1, 0) + (1, 1, 0)) / 2 = (1, 0, 0).
  axis.Set(VyrMathO + (across + (direction ^ across) / std::tan(turn / 2)) / 2, direction);
  return true;
}

bool VyrMathTransformation::IsSimilitude() const {
  const VyrMath3x3Matrix square = matrix_.Transposed() * matrix_;
  // The square of the scale: 4 for a doubling. A mirror passes too, as its sign cancels.
  const double scale = square.GetColumn(0).GetX();
  const VyrMath3x3Matrix uniform({scale, 0, 0}, {0, scale, 0}, {0, 0, scale});
  return scale > 0 && (square - uniform).InfiniteNorm() <= 1e-9 * scale;
}

void VyrMathTransformation::Print(std::ostream& stream) const {
  const VyrMath3x3Matrix rows = matrix_.Transposed();
  double translation[3];
  vector_.GetCoord(translation);
  for (int i = 0; i < 3; ++i) {
    const VyrMathVector& row = rows.GetColumn(i);
    stream << row.GetX() << " " << row.GetY() << " " << row.GetZ() << " " << translation[i] << "\n";
  }
}
