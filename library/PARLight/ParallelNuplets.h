#pragma once
#include "NupletContacts.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelNuplet.h"

// Supports and nuplets as a parallel rib has them: all its nuplets and their solutions are parallel ones.

constexpr int kGuide = 1, kRolling = 2;             // supports
constexpr int kGuideTrack = 0, kParallelTrack = 1;  // tracks of a solution
constexpr int kUsable = VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused;

inline VyrParallelNuplet& AsParallel(VyrTopRibNuplet& nuplet) {
  return static_cast<VyrParallelNuplet&>(nuplet);
}
// Throws when there is none.
inline VyrParallelGeoNuplet& GetSolution(const VyrTopRibNuplet& nuplet) {
  return static_cast<VyrParallelGeoNuplet&>(*nuplet.GetGeoNuplet());
}
// Null for a support without cell.
inline VyrCell* GetSupportCell(const VyrTopRibNuplet& nuplet, int support) {
  const VyrTopRibSupport* const found = nuplet.GetSupp(support);
  return found->HasSuppCell() ? found->GetSuppCell() : nullptr;
}
// Of both supports together, as bits of VyrTopRibSupport::SolType.
inline int GetSolTypeOfBoth(const VyrTopRibNuplet& nuplet) {
  return nuplet.GetSolType(2, nullptr);
}
inline bool IsUsable(const VyrTopRibNuplet& nuplet) {
  return (GetSolTypeOfBoth(nuplet) & kUsable) != 0;
}

// The face of the shell on which an edge of the wire lies; null when that is not one.
VyrFace* FindFaceUnder(VyrEdge& guide, VyrTopRibMacroTool& macroTool, VyrTopDistanceTool& distanceTool);
