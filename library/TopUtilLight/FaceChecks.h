#pragma once
#include "VyrForward.h"

// What ribbons, drafts and fillets ask of a face before they offset or sew it. Nothing in the model changes.

// The surface under the face folds, or bends more tightly than the resolution. With `checkInside` only places inside
// the face count.
bool IsTwistedFace(VyrFace* face, bool useTwistAnalysis, VyrSoftwareConfiguration* configuration, bool checkInside);
// First twisted face; with a list all of them are appended.
VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                          VyrListPtrVyrFace* twistedFaces, bool checkInside);
VyrFace* CheckTwistedSkin(VyrShell* shell, VyrSoftwareConfiguration* configuration, VyrListPtrVyrFace* twistedFaces,
                          bool checkInside);
bool IsFaceOffsetable(VyrFace* face, VyrSoftwareConfiguration* configuration, double offset);
// True when the face has edges that shrank to a point.
bool CheckFace(VyrBody* body, VyrFace* face, VyrListPtrVyrEdge* degenerateEdges);
