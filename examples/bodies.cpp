// A ball is copied 50 further on. The copy is checked, asked for its middle, and measured by its triangles.
// Prints: sound, middle inside, volume 524
#include <cmath>
#include <iostream>
#include <memory>

#include "QuillonBodies.h"
#include "QuillonConstruction.h"

// Adds up the signed tetrahedra between the origin and each triangle. Over a closed shell the
// parts outside the matter cancel, so the origin may lie outside the solid, as it does for the
// copy around x = 50.
double MeasureVolume(VyrBody* solid) {
  const auto tess = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(solid, nullptr, VyrKroTessellateParam(0.0005)));
  double volume = 0;
  VyrListPtrVyrDomain shells;
  solid->GetAllDomains(shells, 2, 2);
  for (VyrDomain* const shell : shells) {
    for (VyrFace* const face : VyrCellsOf<VyrFace>(shell)) {
      VyrKroFaceTess* faceTess = nullptr;
      // A face without triangles is left out silently, and the volume is then wrong, since the
      // shell is no longer closed.
      if (tess->GetFaceTess(face, faceTess) != 0) continue;
      const auto mesh = VyrRef<VyrIPolyMesh>::Adopt(faceTess->GetMesh());
      short onSurface = 1, inShell = 1;  // with both sides the triangles look into the matter
      face->GetSurface(&onSurface);
      shell->Owns(face, &inShell);
      for (int i = 0; i <= mesh->GetMaxTriangleIndex(); ++i) {
        int corners[3];
        VyrMathPoint p[3];
        if (mesh->GetTriangleVertices(i, corners) != 0) continue;
        for (int k = 0; k < 3; ++k) mesh->GetVertexPoint(corners[k], p[k]);
        // The minus turns the inward triangles outwards, so that matter counts as positive. For a
        // radius of 5 the sum comes close to 4/3 * pi * 125 = 523.6, printed as 524.
        volume -= onSurface * inShell * (((p[1] - p[0]) ^ (p[2] - p[0])) * (p[0] - VyrMathO)) / 6;
      }
    }
  }
  return volume;
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrSolidSphere ball(factory, &data, VyrMathO, 5);
  VyrTransfoManager move(VyrMathTransformation({}, {50, 0, 0}), factory);
  move.Add(ball.GetResult());
  move.Run();
  VyrBody* const copy = static_cast<VyrBody*>(move.ReadImage(ball.GetResult()));

  const std::unique_ptr<VyrCheckerBody> check(VyrCreateBodyChecker(factory, &data, copy, nullptr));
  check->Run();
  // Lists count from 1, so this is the first volume of the copy.
  const std::unique_ptr<VyrPositionPtVolOperator> position(
      VyrCreatePositionPtVolOperator(factory, {50, 0, 0}, VyrCellsOf<VyrVolume>(copy)[1]));
  position->Run();
  std::cout << (check->GetLogicalResult() ? "sound" : "faulty") << ", middle "
            << (position->GetPosition() < 0 ? "inside" : "outside") << ", volume " << std::lround(MeasureVolume(copy))
            << "\n";
  VyrCloseKroContainer(factory);
}
