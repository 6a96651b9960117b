#pragma once
#include "VyrExactSections.h"
#include "VyrForward.h"
#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"

// The canonical shape of a surface, beneath fillets and chamfers too; Other when it has none.
VyrCanonicalShape VyrGetCanonicalShape(const VyrSurface* surface);
// Two cylinders, two spheres or two tori.
bool VyrAreRoundAlike(const VyrSurface& surface, const VyrSurface& other);
// The same of one size. A hair's breadth aside they are never tangent all over, though they may stay
// together.
bool VyrAreRoundCopies(const VyrSurface& surface, const VyrSurface& other, double resolution);

// What two surfaces have in common inside the ranges of their views, where that is lines, circles and points alone.
struct VyrExactMeeting {
  VyrExactSections::Answer answer = VyrExactSections::Unknown;
  // Cut at poles and apexes, where a parameter jumps; elsewhere they run on. A closed one begins on a seam when it
  // meets one. Nodes are dense enough for the cubics between them.
  std::vector<VyrSurSurBranch> branches;
  std::vector<VyrTraceNode> contacts;
};
VyrExactMeeting VyrFindExactMeeting(const VyrSurface* a, const VyrGeoView& inA, const VyrSurface* b,
                                    const VyrGeoView& inB, double resolution);
