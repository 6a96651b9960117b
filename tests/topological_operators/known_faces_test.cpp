#include "Cutting.h"
#include "FactoryGuard.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrShell.h"

using KnownFaces = FactoryTest;

// What was found sound is not looked at again, but for what has other neighbours now: the ridge of a roof lies in a
// floor, and only together do its faces lead through that.
TEST_F(KnownFaces, FacesOfSoundBodiesMayCrossTogether) {
  const std::vector<VyrMathPoint> points{{0, 0, 0}, {9, 0, 0}, {9, 9, 0},  {0, 9, 0},
                                         {2, 3, 0}, {7, 3, 0}, {5, 5, -1}, {5, 1, 1}};
  VyrBody* const whole = Keep(factory_->CreatePolyBody(points, {{0, 1, 2, 3}, {4, 5, 6}, {5, 4, 7}}));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(whole);
  for (const int left : {3, 2, 1}) {
    VyrBody* const part = Keep(factory_->CreateBody());
    VyrShell* const shell = part->CreateShell();
    for (int i = 1; i <= 3; ++i) {
      if (i != left) shell->AddCell(faces[i], 1);
    }
    part->AddDomain(shell);
    part->Freeze();
    EXPECT_EQ(FindFaults(part), "") << left;
  }
  EXPECT_NE(FindFaults(whole), "");
}
