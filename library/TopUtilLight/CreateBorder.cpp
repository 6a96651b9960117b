/*
 * Gives new edges and faces their borders. For an edge it picks the curve on which the ends lie,
 * finds or makes a point there for each end and hands both to TopologicalBasic::CreateBorder,
 * which yields the vertices. For a face it lays four sides round a rectangle in u and v, puts them
 * into one loop and then merges the vertices that meet at the corners. Sides that are not given go
 * through the edge path first. The overload for a cell unpacks untyped arguments into the border
 * structures, picks the path by dimension and writes the results back.
 */
#include "CreateBorder.h"

#include <array>

#include "EdgeCurveUtilities.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopRibObject.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// A body without a factory counts as not given, since nothing can be created without one. The
// callers then return with the border unchanged.
bool AreGiven(VyrBody* body, VyrCell* cell) {
  if (body && cell && body->GetFactory()) return true;
  VyrKronull();
  return false;
}

// The curve on which the edge's ends are placed.
VyrCurve* FindWorkingCurve(const VyrEdgeCurve& edgeCurve, const VyrEdgeBorder& border) {
  // A given p-curve wins over a search. Without a face the answer is null, and the caller falls
  // back on the edge curve itself.
  if (border.pcurve || !border.face) return border.pcurve;
  if (edgeCurve.GetNbCurves() == 1) return edgeCurve.GetCurve(1);
  return edgeCurve.GetPCurve(border.face->GetSurface());
}

// Of the vertex's points on the curve the lowest or highest one.
VyrPointOnEdgeCurve* FindPoint(VyrVertex* vertex, const VyrEdgeCurve* edgeCurve, bool lowest) {
  VyrPoint* place = vertex ? vertex->GetPoint() : nullptr;
  // Other geometry than a macro point yields null, so that MakeEndPoint creates a new point.
  if (!place || !place->IsATypeOf(VyrMacroPoint::kTypeId)) return nullptr;
  VyrListPtrVyrPointOnEdgeCurve points;
  RetrievePOECListFromMacroPoint(static_cast<VyrMacroPoint*>(place), points);
  VyrPointOnEdgeCurve* best = nullptr;
  for (VyrPointOnEdgeCurve* point : points) {
    if (point->GetEdgeCurve() != edgeCurve) continue;
    // On a closed edge one vertex has two points on the same curve, say at 0 and 6. The start
    // needs the one and the end the other, so the caller says which.
    if (!best || (lowest ? point->GetParam() < best->GetParam() : point->GetParam() > best->GetParam())) best = point;
  }
  return best;
}

VyrPointOnEdgeCurve* MakeEndPoint(VyrGeoFactory& factory, VyrEdgeCurve* edgeCurve, VyrCurve* on, VyrVertex* vertex,
                                  const VyrCrvParam* at, bool isLow) {
  // A point that the vertex already has on this edge curve goes before the parameter in `at`,
  // which is then not used.
  if (VyrPointOnEdgeCurve* own = FindPoint(vertex, edgeCurve, isLow)) return own;
  const VyrCrvLimits limits = on->GetLimits();
  return factory.CreatePointOnEdgeCurve(edgeCurve, on, at ? *at : isLow ? limits.GetLow() : limits.GetHigh());
}

using Sides = VyrFaceRectangle;

// P-curve of one side and its sense in the loop.
struct SideCurve {
  VyrPCurve* pcurve;
  short sense;
  bool isNew;
};

// Side i runs from corner i to corner (i + 1) % 4, whatever the face's orientation. Only the order
// in the loop and the senses depend on that.
class FaceBorderMaker {
public:
  FaceBorderMaker(VyrBody& body, VyrSoftwareConfiguration* configuration, VyrFace& face, VyrFaceRectangle& border)
      : body_(body), configuration_(configuration), face_(face), border_(border) {
    surface_ = face.GetSurface(&orientation_);
    // Two null sides give 4 - 2 = 2, which is refused unless partialEdges is set.
    const int given = 4 - static_cast<int>(std::count(border.sides, border.sides + 4, nullptr));
    if (!border.partialEdges && given != 0 && given != 4) VyrTopRibObject::ThrowInternalError();
  }

  // The order is fixed: sides are laid between the corners, merging needs the vertices noted by
  // PutSide, and the loop is completed last.
  void Make() {
    FindCorners();
    VyrLoop* loop = body_.CreateLoop(1);
    face_.AddDomain(loop, 10);
    std::array<int, 4> order = {0, 1, 2, 3};
    // On a reversed face the loop takes the sides as 3, 2, 1, 0, each against its own direction,
    // so that they still join end to start.
    if (orientation_ == -1) std::reverse(order.begin(), order.end());
    for (const int side : order) PutSide(*loop, side);
    MergeCorners();
    loop->Completed();
  }

private:
  void FindCorners() {
    const VyrSurLimits limits = surface_->GetLimits();
    const VyrSurParam low = border_.low ? *border_.low : limits.GetLow();
    const VyrSurParam high = border_.high ? *border_.high : limits.GetHigh();
    // Low (0, 0) and high (2, 1) give (0, 0), (2, 0), (2, 1), (0, 1).
    corners_ = {low, VyrSurParam(high.GetU(), low.GetV(), surface_), high,
                VyrSurParam(low.GetU(), high.GetV(), surface_)};
  }

  // How a given edge runs along its side of the rectangle, 1 or -1; on a seam its other side tells the same.
  short GetSenseAlong(int side, const VyrEdge& edge) const {
    const VyrSurParam &from = corners_[side], &to = corners_[(side + 1) % 4];
    VyrCrvParam ends[2];
    edge.GetEndParams(ends[0], ends[1]);
    const VyrEdgeCurve& curve = *edge.GetCurve();
    if (const VyrPCurve* pcurve = curve.GetPCurve(surface_)) {
      const VyrSurParam start = pcurve->EvalSurParam(curve.ConvertParam(ends[0], pcurve));
      const VyrSurParam end = pcurve->EvalSurParam(curve.ConvertParam(ends[1], pcurve));
      // The sign of the product in u and v tells the sense. For a top side from (2, 1) to (0, 1),
      // an edge that runs from u 0 to u 2 gives 2 * -2 = -4, hence -1.
      const double along = (end.GetU() - start.GetU()) * (to.GetU() - from.GetU()) +
                           (end.GetV() - start.GetV()) * (to.GetV() - from.GetV());
      return along < 0 ? -1 : 1;
    }
    // Without a p-curve here only the place in space is left: the edge runs along the side when it
    // starts nearer to the side's first corner. A tie counts as 1.
    const VyrMathPoint start = curve.EvalPoint(ends[0]);
    return start.DistanceTo(surface_->EvalPoint(from)) <= start.DistanceTo(surface_->EvalPoint(to)) ? 1 : -1;
  }

  // The curve of a given edge on the surface. On a seam it may have one that belongs to the side across.
  VyrPCurve* FindPCurve(int side, const VyrEdge& edge) const {
    // Even sides are level, so v tells them from the side across; for odd sides it is u.
    const auto across = [isLevel = side % 2 == 0](const VyrSurParam& at) { return isLevel ? at.GetV() : at.GetU(); };
    const double here = across(corners_[side]), there = across(corners_[(side + 2) % 4]);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge.GetLimits());
    const VyrEdgeCurve& curve = *edge.GetCurve();
    for (VyrPCurve* pcurve = curve.GetPCurve(surface_); pcurve; pcurve = curve.GetPCurve(surface_, pcurve)) {
      const double at = across(pcurve->EvalSurParam(curve.ConvertParam(middle, pcurve)));
      // With u from 0 to 2, the right side accepts a p-curve at u = 2 (distance 0 against 2) and
      // passes over one at u = 0.
      if (std::abs(at - here) <= std::abs(at - there)) return pcurve;
    }
    return nullptr;
  }

  SideCurve FindCurve(int side) const {
    const VyrSurParam &from = corners_[side], &to = corners_[(side + 1) % 4];
    VyrGeoFactory* factory = body_.GetFactory();
    VyrEdge* const given = border_.sides[side];
    if (!given) return {factory->CreatePLine(surface_, from, to), 1, true};
    const short sense = GetSenseAlong(side, *given);
    // With shareSeams the right and top sides skip the search, so that they get a p-curve of their
    // own.
    if (!border_.shareSeams || side == Sides::kBottom || side == Sides::kLeft) {
      if (VyrPCurve* const pcurve = FindPCurve(side, *given)) return {pcurve, sense, false};
    }
    short orientation = 1;
    given->GetCurve(&orientation);
    // The new line must run as the edge's curve does, not as the edge. An edge against the side
    // (-1) that is also against its curve (-1) gives 1, so the line runs with the side.
    const bool runsAlong = sense * orientation == 1;
    return {factory->CreatePLine(surface_, runsAlong ? from : to, runsAlong ? to : from), sense, true};
  }

  void PutSide(VyrLoop& loop, int side) {
    const SideCurve curve = FindCurve(side);
    VyrEdge*& edge = border_.sides[side];
    short sense = 1;
    if (edge) {
      // On a reversed face the loop runs against the side, so an edge along the side gets sense
      // -1.
      sense = static_cast<short>(curve.sense * orientation_);
      short orientation = 1;
      edge->GetCurve(&orientation);
      if (curve.isNew) AddPCurveToEdge(body_.GetFactory(), edge, nullptr, curve.pcurve, orientation, 1);
    } else {
      // The line runs with the side and the edge takes the face's orientation, so the new edge
      // runs with the loop and its sense stays 1.
      edge = body_.CreateEdge(body_.GetFactory()->CreateSimCurve(curve.pcurve), orientation_);
      VyrEdgeBorder ends;
      // Each new edge gets two vertices of its own here; neighbours share them only after
      // MergeCorners.
      CreateBorder(&body_, configuration_, edge, ends);
    }
    loop.AddCell(edge, sense, 0, curve.pcurve);
    // Start and end are noted in the loop's direction, hence swapped for an edge that is used
    // backwards.
    starts_[side] = sense == -1 ? edge->GetEndVertex() : edge->GetStartVertex();
    ends_[side] = sense == -1 ? edge->GetStartVertex() : edge->GetEndVertex();
  }

  void MergeCorners() {
    VyrTopData data(configuration_);
    VyrTopologicalOperator merger(body_.GetFactory(), &data, &body_);
    const auto merge = [&](VyrVertex*& kept, VyrVertex*& gone) {
      if (kept == gone) return;
      // `gone` refers to one of the slots rewritten below, so its value is kept apart. Each slot
      // that still holds the old vertex must move to the kept one, or a later corner would compare
      // and merge a vertex already merged.
      VyrVertex* const old = gone;
      merger.MergeVertices(kept, old, 1, nullptr, nullptr);
      for (int i = 0; i < 4; ++i) {
        if (starts_[i] == old) starts_[i] = kept;
        if (ends_[i] == old) ends_[i] = kept;
      }
    };
    for (int side = 0; side < 4; ++side) {
      const int next = (side + 1) % 4;
      // In the reversed order side 1 comes before side 0, so the end of side 1 meets the start of
      // side 0.
      if (orientation_ == -1) {
        merge(starts_[side], ends_[next]);
      } else {
        merge(ends_[side], starts_[next]);
      }
    }
  }

  VyrBody& body_;
  VyrSoftwareConfiguration* configuration_;
  VyrFace& face_;
  // A reference, so that newly made edges reach the caller.
  VyrFaceRectangle& border_;
  VyrSurface* surface_;
  short orientation_ = 1;
  std::array<VyrSurParam, 4> corners_;
  std::array<VyrVertex*, 4> starts_{}, ends_{};
};

}  // namespace

void CreateBorder(VyrBody* body, VyrSoftwareConfiguration*, VyrEdge* edge, VyrEdgeBorder& border) {
  if (!AreGiven(body, edge)) return;
  short orientation = 1;
  // Added before the edge curve is read, so that the curve and orientation below are those after
  // this change.
  if (border.face && border.pcurve) edge->AddPCurve(border.pcurve, 1);
  VyrEdgeCurve* edgeCurve = edge->GetCurve(&orientation);
  if (VyrIsMissing({edgeCurve})) return;
  VyrCurve* working = FindWorkingCurve(*edgeCurve, border);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  // With a face but no curve on it, both points stay null and are passed on like that.
  if (!border.face || working) {
    VyrCurve* on = working ? working : edgeCurve;
    // The edge's direction on the chosen curve: reversed on the edge curve (-1), which is itself
    // reversed against the p-curve (-1), gives 1, and the edge starts at the low end.
    const short along = orientation * (on == edgeCurve ? short(1) : edgeCurve->GetOrientation(on));
    VyrGeoFactory& factory = *body->GetFactory();
    start = MakeEndPoint(factory, edgeCurve, on, border.startVertex, border.start, along != -1);
    end = MakeEndPoint(factory, edgeCurve, on, border.endVertex, border.end, along == -1);
  }
  if (start && end && VyrTopRibObject::GetCheckOption()) {
    // A track may shrink to a point; whoever asked for it drops it then.
    const double length = end->GetParam().GetParam() - start->GetParam().GetParam();
    // A reversed edge from 5 to 2 gives -3 * -1 = 3 and passes. Length 0 passes too.
    if (length * orientation < 0) VyrTopRibObject::ThrowInternalError();
  }
  TopologicalBasic::CreateBorder(body, edge, start, end, &border.startVertex, &border.endVertex);
}

void CreateBorder(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrFace* face, VyrFaceRectangle& border) {
  if (!AreGiven(body, face)) return;
  if (border.partialEdges && border.shareSeams) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (VyrIsMissing({face->GetSurface()})) return;
  FaceBorderMaker(*body, configuration, *face, border).Make();
}

void CreateBorder(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell, void* low, void* high,
                  VyrFace* face, VyrVertex** startVertex, VyrVertex** endVertex, VyrPCurve* pcurve, VyrEdge** leftEdge,
                  VyrEdge** rightEdge, VyrEdge** bottomEdge, VyrEdge** topEdge, bool shareSeams, bool partialEdges) {
  if (!AreGiven(body, cell)) return;
  const int dimension = cell->GetDimension();
  if (partialEdges && dimension != 2) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (dimension == 1) {
    // The untyped ends are read as curve parameters for an edge and as surface parameters for a
    // face. The caller must pass what fits the cell.
    VyrEdgeBorder border{static_cast<const VyrCrvParam*>(low), static_cast<const VyrCrvParam*>(high), face, pcurve,
                         startVertex ? *startVertex : nullptr, endVertex ? *endVertex : nullptr};
    CreateBorder(body, configuration, static_cast<VyrEdge*>(cell), border);
    if (startVertex) *startVertex = border.startVertex;
    if (endVertex) *endVertex = border.endVertex;
  } else if (dimension == 2) {
    // In the order of VyrFaceRectangle::Side, which differs from the order of the arguments.
    VyrEdge** const outputs[4] = {bottomEdge, rightEdge, topEdge, leftEdge};
    VyrFaceRectangle border{static_cast<const VyrSurParam*>(low), static_cast<const VyrSurParam*>(high)};
    // A null output counts as a side that is not given; its edge is made but not reported.
    for (int i = 0; i < 4; ++i) border.sides[i] = outputs[i] ? *outputs[i] : nullptr;
    border.shareSeams = shareSeams;
    border.partialEdges = partialEdges;
    CreateBorder(body, configuration, static_cast<VyrFace*>(cell), border);
    for (int i = 0; i < 4; ++i) {
      if (outputs[i]) *outputs[i] = border.sides[i];
    }
  } else {
    throw QuillonInternalError(QuillonFault::WrongKind);
  }
}
