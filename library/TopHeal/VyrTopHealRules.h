#pragma once
#include <span>

#include "VyrTopHealState.h"

// Who holds whom in a healing. Scars are healed, their neighbours are free to follow, frozen cells stay as they are.
// All rules by which the states of edges and vertices depend on each other stand here.
//
// When the model is made, from the cells outwards that were chosen:
//   a scar edge         makes its ends scars; border vertices where only the named edges are healed
//   a scar vertex       makes its other edges free, and their far ends
//   a border vertex     freezes its other edges and becomes a scar; where sharp edges are healed, too, it makes them
//   free
//                       and becomes free itself
//   a frozen edge       freezes those of its ends that have no state yet
//   a sharp end         freezes its edge and itself in a run for smooth cells alone
// While guides and curves are sought (VyrTopHealVertexFreeze.cpp):
//   a vertex without    freezes itself and all its edges (Freeze)
//   a way to be healed
//   a frozen edge       freezes its ends only over a gap that needs healing, and never the corner of three faces
//                       (PropagFrozenComputation), or where it is shorter than the gap of the vertex
//                       (FreezeForBigGapAndSmallEdge)
//   two faces that no   freeze their edge, unless it can follow its former curves (FollowFormerCurvesOrFreeze)
//   longer meet
//
// The changes of state that this allows. From a state in `passes` nothing happens, from any other that is not in `from`
// the change is a fault of the run.
struct VyrTopHealRule {
  VyrTopHealState to;
  unsigned int from;  // bits of states
  unsigned int passes = 0;
};

constexpr unsigned int VyrTopHealBits(auto... states) {
  return ((1u << states) | ...);
}

// In the order in which changes follow that had to wait.
inline constexpr VyrTopHealRule kVyrTopHealEdgeRules[] = {
    {VyrTopHealScar, VyrTopHealBits(VyrTopHealFree, VyrTopHealFrozen, VyrTopHealSimplified)},
    {VyrTopHealFree, VyrTopHealBits(VyrTopHealScar)},
    {VyrTopHealFrozen, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree), VyrTopHealBits(VyrTopHealFrozen)},
    {VyrTopHealSimplified, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree),
     VyrTopHealBits(VyrTopHealSimplified, VyrTopHealMerged)},
    {VyrTopHealRemoved, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealSimplified),
     VyrTopHealBits(VyrTopHealRemoved)},
    {VyrTopHealUnsolved, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealSimplified),
     VyrTopHealBits(VyrTopHealUnsolved)},
    {VyrTopHealInvariant, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree)}};

inline constexpr VyrTopHealRule kVyrTopHealVertexRules[] = {
    {VyrTopHealScar, VyrTopHealBits(VyrTopHealFree, VyrTopHealFrozen, VyrTopHealBorder)},
    {VyrTopHealFree, VyrTopHealBits(VyrTopHealScar, VyrTopHealFrozen, VyrTopHealBorder),
     VyrTopHealBits(VyrTopHealFree)},
    {VyrTopHealFrozen, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealBorder),
     VyrTopHealBits(VyrTopHealFrozen)},
    {VyrTopHealSimplified, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealBorder),
     VyrTopHealBits(VyrTopHealSimplified)},
    {VyrTopHealRemoved, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealSimplified),
     VyrTopHealBits(VyrTopHealRemoved)},
    {VyrTopHealUnsolved, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree, VyrTopHealSimplified),
     VyrTopHealBits(VyrTopHealUnsolved)},
    {VyrTopHealInvariant, VyrTopHealBits(VyrTopHealScar, VyrTopHealFree)}};
