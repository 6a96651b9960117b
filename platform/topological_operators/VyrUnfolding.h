#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"
#include "VyrSurParam.h"

// A way over a shell goes straight on from face to face, as if they were laid out flat.
struct VyrUnfoldedWay {
  VyrFace* face = nullptr;
  VyrSurParam place;
  VyrMathVector direction;
};

// Over an edge to the next face, at a vertex of the edge or one that lies on it: the direction keeps its parts along
// the edge and across it. An edge that bounds one of the faces not at all or twice is refused.
VyrUnfoldedWay VyrUnfoldOverEdge(const VyrFace* from, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex,
                                 const VyrMathVector& direction);

// Of the faces around a vertex those that lie one after another from a first one, each with the edge before it.
struct VyrFanStep {
  VyrEdge* edge;
  VyrFace* face;  // null behind a free border; the first face itself after a whole turn
};
std::vector<VyrFanStep> VyrWalkAround(VyrVertex* vertex, VyrShell* shell, const VyrFace* first, int sense,
                                      VyrTopData* data);

// Takes a way that leaves the first face at the vertex to the first one in whose corner it then lies. False when there
// is none.
bool VyrUnfoldAround(VyrVertex* vertex, const std::vector<VyrFanStep>& fan, VyrUnfoldedWay& way);
