/*
 * Builds a shell or a solid from faces whose common edges are found by position. AddFace makes
 * vertices at once but otherwise takes notes: FindEdge matches each side with an edge noted before
 * and gathers the curves that lie on it. MakeShell or MakeSolid then turns the notes into cells.
 * Add the faces first and call one of the two once, since FillShell makes edges and faces anew
 * each time.
 */
#include "PatchBody.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

PatchBody::PatchBody(VyrGeoFactory& factory)
    : factory_(factory), body_(factory.CreateBody()), vertices_(factory.GetResolution()) {}

PatchBody::Loop PatchBody::MakePolygon(VyrSurface* surface, const std::vector<VyrSurParam>& corners) const {
  Loop loop;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const VyrSurParam &from = corners[i], &to = corners[(i + 1) % corners.size()];
    const VyrMathPoint middle = surface->EvalPoint({(from.GetU() + to.GetU()) / 2, (from.GetV() + to.GetV()) / 2});
    const VyrMathPoint start = surface->EvalPoint(from);
    // A side that shrinks to a point, as at the pole of a sphere, gets no curve. The middle is
    // tested too, because a full circle also starts and ends at one point.
    const bool isPole = !factory_.AreDistinct(start, middle) && !factory_.AreDistinct(start, surface->EvalPoint(to));
    if (!isPole) loop.push_back({factory_.CreatePLine(surface, from, to)});
  }
  return loop;
}

void PatchBody::AddPatches(VyrSurface* surface, int countU, int countV, short outward) {
  const VyrSurLimits limits = surface->GetLimits();
  // The factor 1.0 keeps the division from being done in integers: with countU 4, i = 1 gives 0.25
  // of the range and not 0.
  const auto corner = [&](int i, int j) { return limits.GetParam(1.0 * i / countU, 1.0 * j / countV); };
  for (int j = 0; j < countV; ++j) {
    for (int i = 0; i < countU; ++i) {
      AddFace(surface, {MakePolygon(surface, {corner(i, j), corner(i + 1, j), corner(i + 1, j + 1), corner(i, j + 1)})},
              outward);
    }
  }
}

void PatchBody::AddFace(VyrSurface* surface, const std::vector<Loop>& loops, short outward) {
  Face face = {surface, outward, {}};
  for (const Loop& loop : loops) {
    face.loops.emplace_back();
    for (const Side& side : loop) face.loops.back().push_back(FindEdge(side));
  }
  faces_.push_back(face);
}

// Points within the resolution of the factory share a vertex, which is what lets sides of
// different faces meet.
VyrVertex* PatchBody::FindVertex(const VyrMathPoint& point) {
  VyrListPtrVyrVertex near;
  vertices_.RetrieveNeighbours(point, near);
  if (near.Size() == 0) {
    near.Append(body_->CreateVertex());
    vertices_.Insert(near[1], point);
  }
  return near[1];
}

PatchBody::Use PatchBody::FindEdge(const Side& side) {
  const VyrCrvLimits limits = side.curve->GetLimits();
  VyrCrvParam half;
  half.SetParam(0.5, limits);
  const VyrMathPoint middle = side.curve->EvalPoint(half);
  const VyrMathVector way = side.curve->EvalFirstDerivative(half);
  VyrVertex* start = FindVertex(side.curve->EvalPoint(limits.GetLow()));
  VyrVertex* end = FindVertex(side.curve->EvalPoint(limits.GetHigh()));
  // The smaller tag comes first in the key, so a side finds its edge whichever way it runs.
  std::vector<int>& between = edgesBetween_[std::minmax(start->GetTag(), end->GetTag())];
  for (int number : between) {
    Edge& edge = edges_[number];
    // Two edges can join the same vertices, as two halves of a circle do; their middles tell them
    // apart.
    if (factory_.AreDistinct(edge.middle, middle)) continue;
    // The edge keeps the direction of its first curve. A neighbour that runs the other way has a
    // negative product with it, gets -1, and so uses the edge with its own sense reversed.
    const short sense = edge.way * way > 0 ? 1 : -1;
    edge.curves.Append(side.curve);
    edge.senses.Append(sense);
    return {number, static_cast<short>(sense * side.sense), side.curve};
  }
  between.push_back(static_cast<int>(edges_.size()));
  edges_.push_back({start, end, middle, way, {side.curve}, {1}});
  return {static_cast<int>(edges_.size()) - 1, side.sense, side.curve};
}

// Waits until the faces are noted, because the edge curve is made from the curves of all the sides
// that share the edge.
void PatchBody::MakeEdge(Edge& edge) const {
  VyrSimCurve* curve = factory_.CreateSimCurve(edge.curves, edge.senses);
  edge.edge = body_->CreateEdge(curve);
  const VyrCrvLimits limits = curve->GetLimits();
  edge.edge->AddBoundingCell(edge.start, 1, factory_.CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
  edge.edge->AddBoundingCell(edge.end, -1, factory_.CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
}

VyrFace* PatchBody::MakeFace(const Face& face) const {
  VyrFace* made = body_->CreateFace(face.surface);
  for (std::size_t i = 0; i < face.loops.size(); ++i) {
    // The first loop given to AddFace is the outer one, and the others bound holes.
    VyrLoop* loop = body_->CreateLoop(i == 0 ? 1 : -1);
    made->AddDomain(loop);
    for (const Use& use : face.loops[i]) loop->AddCell(edges_[use.edge].edge, use.sense, 0, use.curve);
  }
  return made;
}

VyrShell* PatchBody::FillShell(int location, short sense) {
  // Edges come first, as MakeFace puts the finished edge cells into its loops.
  for (Edge& edge : edges_) MakeEdge(edge);
  VyrShell* shell = body_->CreateShell(location);
  for (const Face& face : faces_) shell->AddCell(MakeFace(face), sense * face.outward);
  return shell;
}

VyrBody* PatchBody::MakeShell() {
  body_->AddDomain(FillShell(3, 1));
  body_->Completed();
  return body_;
}

VyrBody* PatchBody::MakeSolid() {
  VyrVolume* volume = body_->CreateVolume();
  VyrLump* lump = body_->CreateLump();
  // The sense is opposite to that in MakeShell: a face with outward 1 enters the solid's shell
  // with -1, but a free shell with 1.
  volume->AddDomain(FillShell(1, -1));
  lump->AddCell(volume);
  body_->AddDomain(lump);
  body_->Completed();
  return body_;
}
