#pragma once
#include "VyrRibForward.h"

// Configurations that a sewing refuses or treats apart. Nothing in the model changes.

// The shell folds back on itself along one of the edges. Where more than two faces meet there that is an error, unless
// the input of a blend was so already. The ribbon operator may be null.
bool IsFoldedBack(VyrSoftwareConfiguration* configuration, VyrRibTopOp* ribbonOperator, VyrBody* body, VyrShell* shell,
                  const VyrListPtrVyrEdge& edges);
// The shell bounds one of several volumes of a lump.
bool IsOneOfSeveralVolumes(const VyrBody& body, const VyrDomain& shell);
// Between the face and a neighbour on its surface runs the seam of that surface.
bool MeetsItselfOnSeam(VyrBody* body, VyrShell* shell, VyrFace* face);
// Edges that cut the face must not cross in it. The error shows the first ones that do.
void RefuseCrossings(VyrTopologicalOperator& op, VyrFace* face, const VyrListPtrVyrEdge& edges);

// An inner loop of a face, counted from 1.
struct SewingHole {
  VyrFace* face = nullptr;
  int loop = 0;
};
// The skin's border runs round one end of a hole that goes right through; answers the other end. No face when it is not
// so, or when one of the excluded ones, which may be null, stands at an end.
SewingHole FindHoleClosedBy(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                            const VyrListPtrVyrEdge& border, const VyrListPtrVyrFace* excluded);
