#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSketchGeodesic.h"
#include "VyrSphere.h"

namespace {

class PointDirGeodesics : public CellsTest {
protected:
  struct Line {
    double length;
    int nbEdges;
    VyrMathPoint end;
  };

  // From the place that is nearest to a point, on the face there.
  Line Trace(VyrBody* shell, const VyrMathPoint& from, VyrMathVector direction, double length) {
    VyrFace* const face = FaceAt(shell, from);
    VyrSurParam place;
    EXPECT_NE(face->GetSurface()->GetParam(from, place), 0);
    VyrSketchGeodesic* geodesic =
        VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, length, VyrSkillBasic);
    VyrBody* result = nullptr;
    geodesic->GetResult(result);
    Remove(geodesic);
    if (!result) return {0, 0, from};
    Keep(result);
    const auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
    EXPECT_LT(wire->GetVertex(0)->GetMathPoint().DistanceTo(from), 1e-3);
    const int nbEdges = wire->GetNbCells();
    return {MeasureLength(result), nbEdges, wire->GetVertex(nbEdges)->GetMathPoint()};
  }

  static VyrFace* FaceAt(VyrBody* shell, const VyrMathPoint& point) {
    VyrFace* nearest = nullptr;
    double least = 1e9;
    for (VyrFace* const face : CellsOf<VyrFace>(shell)) {
      VyrSurParam place;
      VyrSurLimits limits;
      face->GetParamLimits(limits);
      if (face->GetSurface()->GetParam(point, place) == 0 || !limits.IsContaining(place, 1e-6)) continue;
      const double distance = face->GetSurface()->EvalPoint(place).DistanceTo(point);
      if (distance < least) nearest = face, least = distance;
    }
    return nearest;
  }
};

TEST_F(PointDirGeodesics, RunStraightOverTheFacesOfAnUnfoldedBox) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  const Line line = Trace(box, {2, 3, 10}, {4, 3, 0}, 20);
  std::cout << line.length << " " << line.nbEdges << " " << line.end.GetX() << " " << line.end.GetY() << " "
            << line.end.GetZ() << "\n";
}

}  // namespace
