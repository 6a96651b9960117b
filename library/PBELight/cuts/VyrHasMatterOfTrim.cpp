/*
 * Samples one inner point of each input face, steps off it to both sides, and compares what the
 * inputs and their sides predict there with where the point lies in the result. The first
 * disagreement makes the answer false; points that cannot be judged count as agreeing.
 */
#include "VyrHasMatterOfTrim.h"

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrFace.h"
#include "VyrMatterLocator.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
bool StaysBetween(int inFirst, short side1, int inSecond, short side2) {
  // With side1 1 and side2 -1 the second test is inverted and both must hold: kept is what lies
  // inside the first and outside the second.
  const bool isInFirst = inFirst < 0, isInSecond = (inSecond < 0) == (side1 == side2);
  return side2 < 0 ? isInFirst && isInSecond : isInFirst || isInSecond;
}
}  // namespace

bool VyrHasMatterOfTrim(const VyrBody* result, const VyrBody& first, short side1, const VyrBody& second, short side2) {
  const VyrListPtrVyrShell left = VyrAllDomainsOf<VyrShell>(result);
  const VyrMatterLocator one(VyrAllDomainsOf<VyrShell>(&first)), other(VyrAllDomainsOf<VyrShell>(&second)), all(left);
  const double clear = VyrPackSide::kClear * first.GetTolerance().GetResolution();
  const auto isRight = [&](const VyrMathPoint& place) {
    if (one.IsNearSkin(place, clear) || other.IsNearSkin(place, clear)) return true;
    const int inFirst = one.TryToLookFrom(place), inSecond = other.TryToLookFrom(place);
    // A result without shells counts as outside everywhere.
    const int isLeft = left.Size() ? all.TryToLookFrom(place) : 1;
    if (inFirst == 0 || inSecond == 0 || isLeft == 0) return true;
    return (isLeft < 0) == StaysBetween(inFirst, side1, inSecond, side2);
  };
  for (const VyrBody* const body : {&first, &second}) {
    for (const VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      VyrSurParam at;
      VyrMathVector normal;
      if (!face->GetInnerParam(at) || !face->EvalNormal(at, normal)) continue;
      const VyrMathPoint place = face->GetSurface()->EvalPoint(at);
      // Twice the clearance keeps the sample from being dismissed as near its own face.
      if (!isRight(place + normal * (2 * clear)) || !isRight(place - normal * (2 * clear))) return false;
    }
  }
  return true;
}
