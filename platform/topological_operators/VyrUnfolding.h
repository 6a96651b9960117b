#pragma once
#include <optional>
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

// Over an edge to the next face, at a vertex of the edge or one that lies on it or in its gap: the direction keeps its
// parts along the edge and across it. Over a seam it leads back into the same face, from the side away from its place.
// An edge that does not bound one of the faces is refused.
VyrUnfoldedWay VyrUnfoldOverEdge(const VyrUnfoldedWay& way, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex);

// Of the faces around a vertex those that lie one after another from a first one, each with the edge before it.
struct VyrFanStep {
  VyrEdge* edge;
  VyrFace* face;  // null behind a free border; the first face itself after a whole turn
};
std::vector<VyrFanStep> VyrWalkAround(VyrVertex* vertex, VyrShell* shell, const VyrFace* first, int sense,
                                      VyrTopData* data);

// The ways on from a vertex at which a way leaves its face: each way round it to the first face in whose corner it then
// lies. Two that are one are told once; none where the faces do not go on.
std::vector<VyrUnfoldedWay> VyrUnfoldAround(VyrVertex* vertex, VyrShell* shell, const VyrUnfoldedWay& way,
                                            VyrTopData* data);

// A way that leaves its face beside an edge or a vertex, within the resolution, and runs straight on from its place.
struct VyrUnfoldedPass {
  VyrUnfoldedWay way;    // at the vertex that was given
  VyrMathVector beside;  // from there to its old place, as the face sees it
  VyrMathVector entry;   // from there to where it comes onto the face
};
// Faces may lie a little off each other. A way that would come onto the next one only after a longer stretch than
// `most` enters it right beside its place.
VyrUnfoldedPass VyrUnfoldPastEdge(const VyrUnfoldedWay& way, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex,
                                  double most);
// Over the edges on the side on which it passes the vertex, to the first face that it crosses for more than a length.
std::optional<VyrUnfoldedPass> VyrUnfoldPast(VyrVertex* vertex, VyrShell* shell, const VyrUnfoldedWay& way,
                                             double least, VyrTopData* data);
