/*
 * Holds one stretch along which two edges coincide, with the face, curve and input bodies of
 * either side. From it a wire body of the common stretch can be built, and the way the two faces
 * lie to each other can be computed. Both answers are worked out on first demand and then kept, so
 * later changes of the sides would not reach them.
 */
#include "VyrCEFCoincidentEdges.h"

#include <atomic>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoFactoryProtected.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

short GetSenseInFace(const VyrEdge* edge, const VyrFace* face) {
  for (int i = 1; const VyrDomain* loop = face->GetDomain(i); ++i) {
    for (int k = 1; k <= loop->GetNbCells(); ++k) {
      short sense = 1;
      // The first occurrence in the loops decides. The edge has to bound the face, or no sense can
      // be found.
      if (loop->GetCell(k, &sense) == edge) return sense == 1 ? 1 : -1;
    }
  }
  VyrKronull();
  return 1;
}

VyrEdge* MakeCommonEdge(VyrGeoFactory* factory, VyrBody* body, VyrPCurve* pcurve, const VyrCrvLimits& limits) {
  VyrEdgeCurve* const curve =
      VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(pcurve, &limits);
  VyrEdge* const edge = body->CreateEdge(curve, 1);
  for (const short side : {1, -1}) {
    // Side 1 is the start, at the low limit, and side -1 the end, so the edge runs with its curve.
    VyrPointOnEdgeCurve* const point =
        factory->CreatePointOnEdgeCurve(curve, pcurve, side == 1 ? limits.GetLow() : limits.GetHigh());
    VyrVertex* const vertex = body->CreateVertex();
    vertex->JoinPoint(point);
    edge->SetVertex(vertex, side, point);
  }
  return edge;
}

}  // namespace

VyrCEFCoincidentEdges::VyrCEFCoincidentEdges(const Side& first, const Side& second, VyrEdgeCurve* edgeCurve)
    : sides_{first, second}, edgeCurve_(edgeCurve) {
  // The counter is shared by all objects and atomic, so that threads draw different numbers. The
  // first object gets 1.
  static std::atomic<unsigned int> last = 0;
  id_ = ++last;
}

void VyrCEFCoincidentEdges::SetInput(int side, int index, VyrBody* input) {
  // Sides are counted from 1 here. A second call for a side replaces its index but adds to its
  // inputs.
  sides_[side - 1].index = index;
  sides_[side - 1].inputs.Append(input);
}

void VyrCEFCoincidentEdges::GetBodies(VyrListPtrVyrBody& bodies) {
  for (const Side& side : sides_) bodies.Append(side.inputs);
}

VyrBody* VyrCEFCoincidentEdges::BuildWireBody(VyrGeoFactory* factory) {
  if (wireBody_) return wireBody_;
  if (VyrIsMissing({factory})) return nullptr;
  wireBody_ = factory->CreateBody();
  VyrWire* const wire = wireBody_->CreateWire();
  const Side& first = sides_[0];
  // An edge shared by both sides goes into the wire itself; otherwise a new one is made from the
  // first side's curve.
  const bool isOneEdge = first.edge == sides_[1].edge;
  wire->AddCell(isOneEdge ? first.edge : MakeCommonEdge(factory, wireBody_, first.pcurve, first.limits));
  wireBody_->AddDomain(wire);
  return wireBody_;
}

int VyrCEFCoincidentEdges::ComputeRelativeOrientation() {
  // Zero means not computed yet. The value 3 stands for no answer and is kept like the others.
  if (relativeOrientation_) return relativeOrientation_;
  if (!sides_[0].face || !sides_[1].face || !edgeCurve_) return relativeOrientation_ = 3;
  VyrCrvParam middle;
  middle.SetParam(0.5, edgeCurve_->GetLimits());
  VyrMathVector normals[2];
  int sense = 1;
  for (int k = 0; k < 2; ++k) {
    const Side& side = sides_[k];
    short onSurface = 1, onCurve = 1;
    const VyrSurface* const surface = side.face->GetSurface(&onSurface);
    const VyrSurParam at = side.pcurve->EvalSurParam(edgeCurve_->ConvertParam(middle, side.pcurve));
    if (!surface->EvalNormal(at, normals[k])) return relativeOrientation_ = 3;
    sense *= onSurface * GetSenseInFace(side.edge, side.face);
    if (sides_[0].edge == sides_[1].edge) continue;
    const VyrEdgeCurve* const own = side.edge->GetCurve(&onCurve);
    // Two different edges may run either way, so each is carried over its own curve and its face
    // curve to the direction of the common curve. For a shared edge this step would say nothing
    // new.
    sense *= onCurve * own->GetOrientation(side.pcurve) * edgeCurve_->GetOrientation(side.pcurve);
  }
  // Two faces with equal normals that run the edge in opposite senses, with all other senses 1,
  // give sense -1 and alike 1, hence 2. Equal senses give 1, and normals at right angles give 3.
  const double alike = -sense * (normals[0] * normals[1]);
  return relativeOrientation_ = alike > 0 ? 2 : alike < 0 ? 1 : 3;
}

int VyrCEFCoincidentEdges::CompareByIndexes(const VyrCEFCoincidentEdges* a, const VyrCEFCoincidentEdges* b) {
  if (!a || !b) return 0;
  // The order of the sides does not count: indexes 2, 5 equal 5, 2, and 1, 9 comes before 2, 3.
  const auto first = std::minmax({a->sides_[0].index, a->sides_[1].index});
  const auto second = std::minmax({b->sides_[0].index, b->sides_[1].index});
  return first < second ? -1 : second < first ? 1 : 0;
}
