#include "ShellRays.h"

#include "CellsTest.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrPlane.h"

namespace {

class Rays : public CellsTest {};

// A wire may lie beside the face that carries it, by the resolution or as far as a gap is wide.
TEST_F(Rays, LeaveAFaceBesideWhichTheyStart) {
  for (const double gap : {0.0, 0.02}) {
    SCOPED_TRACE(gap);
    VyrBody* const shell = Keep(JoinSheets({Keep(MakeSheet(*factory_, {-20, 0, 0}, {20, 0, 0}, {0, 20, 0})),
                                            Keep(MakeSheet(*factory_, {gap, 0, 0}, {20, 0, 0}, {0, 20, 0}))},
                                           0.1));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shell);
    const ShellRays rays(shell, faces);
    const int left = faces[1]->GetRepresentativePoint().GetX() < 0 ? 0 : 1, right = 1 - left;
    for (const double beside : {-5e-4, 5e-4}) {
      const VyrMathPoint start(beside, 10, 0);
      for (const int way : {1, -1}) {
        const ShellRays::Ray ray = rays.Shoot({left, rays.FindParam(left, start), VyrMathVector(way, 0, 0), 7});
        ASSERT_TRUE(ray.isWhole);
        const ShellRays::Leg& last = ray.GetLast();
        EXPECT_GE(ray.legs.front().start, 0);
        EXPECT_EQ(last.face, way > 0 ? right : left);
        EXPECT_LT(rays.EvalPoint(last.face, last.to).DistanceTo(start + VyrMathVector(7 * way, 0, 0)), 1e-6);
      }
    }
  }
}

}  // namespace
