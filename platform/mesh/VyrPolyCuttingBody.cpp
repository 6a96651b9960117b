/*
 * Finds what one body leaves on another and holds that body until the caller takes it or the
 * destructor removes it. All the work happens in the constructor: the dimensions of the two bodies
 * pick a way to compute body_, its points are dropped where they are of no use for the cut, and
 * both inputs are recalculated. A null body_ stands for bodies that do not meet, and CarryOn,
 * Release and the destructor all accept it. CarryOn changes the finished body in place, so it has
 * to come before Release.
 */
#include "VyrPolyCuttingBody.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrMathSegment.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrStraightExtension.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrPolyCuttingBody::VyrPolyCuttingBody(VyrGeoFactory* factory, VyrTopData& data, VyrBody* toCut, VyrBody* by,
                                       double tolerance)
    : factory_(factory), data_(data), tolerance_(tolerance) {
  // The order of the two bodies counts: a shell (2) cut by a wire (1) has the wire laid down on
  // it, while a wire cut by a shell is intersected with it. Vertices (0) are laid down on whatever
  // they cut.
  const int dimension = toCut->GetDimension(), other = by->GetDimension();
  if (other == 0) {
    body_ = LayDownVertices(toCut, by);
  } else if (dimension >= 2 && other == 1) {
    body_ = LayDownWires(toCut, by);
  } else {
    body_ = Intersect(toCut, by);
  }
  // Without a common body the inputs are not recalculated either.
  if (!body_) return;
  VyrTopCutting::DesactivateCutting(body_);
  // If DropPoints returns false the body is given up as if nothing had met. The exchange clears
  // body_ first, so that the destructor does not remove it again. Wires to be cut and laid-down
  // vertices skip this step, because there the points are the cut.
  if (dimension >= 2 && other >= 1 && !VyrTopCutting::DropPoints(body_))
    factory_->Remove(std::exchange(body_, nullptr));
  VyrTopologicalOperator op(factory_, &data_);
  op.RecalculateTouched(toCut);
  op.RecalculateTouched(by);
}

VyrPolyCuttingBody::~VyrPolyCuttingBody() {
  // Only a body that Release has not handed out is still here.
  if (body_) factory_->Remove(body_);
}

void VyrPolyCuttingBody::CarryOn(VyrBody* shell) {
  if (!body_ || VyrTopBooleanOperator(factory_, &data_).BodyDisconnectable(shell, body_)) return;
  VyrStraightExtension(shell, data_.GetJournal()).Extend(body_);
}

VyrBody* VyrPolyCuttingBody::Release() {
  return std::exchange(body_, nullptr);
}

VyrBody* VyrPolyCuttingBody::Intersect(VyrBody* first, VyrBody* second) {
  VyrTopBooleanOperator op(factory_, &data_);
  const bool isWire = first->GetDimension() == 1, isOtherWire = second->GetDimension() == 1;
  // IntersectWiresShells takes the wires first, hence the swapped arguments when only the second
  // body is a wire.
  if (isWire && isOtherWire) return IntersectWires(first, second);
  if (isWire) return op.IntersectWiresShells(first, second, nullptr, nullptr);
  if (isOtherWire) return op.IntersectWiresShells(second, first, nullptr, nullptr);
  return op.IntersectShells(first, second, nullptr, nullptr, 1, nullptr);
}

VyrBody* VyrPolyCuttingBody::IntersectWires(VyrBody* first, VyrBody* second) {
  VyrTopBooleanOperator op(factory_, &data_);
  // Stays null until a first pair of domains meets, so null tells the constructor that no pair
  // did.
  VyrBody* all = nullptr;
  for (int i = 1; i <= first->GetNbDomains(); ++i) {
    for (int k = 1; k <= second->GetNbDomains(); ++k) {
      VyrBody* common = op.IntersectWires(static_cast<VyrWire*>(first->GetDomain(i)),
                                          static_cast<VyrWire*>(second->GetDomain(k)), first, second, 0, 0, 1, 1);
      if (!common) continue;
      if (!all) all = factory_->CreateBody();
      for (VyrDomain* const domain : VyrDomainsOf(common)) all->AddDomain(domain);
      // The domains have to stand in all before their former body is removed.
      factory_->Remove(common);
    }
  }
  return all;
}

VyrBody* VyrPolyCuttingBody::LayDownWires(VyrBody* shell, VyrBody* wires) {
  VyrTopLayDownWiresOnShell lay(factory_, &data_, nullptr, wires, shell);
  lay.SetTolerance(tolerance_);
  lay.SetFreezeMode(0);
  lay.Run();
  return lay.GetResult();
}

// On a shell by its own lay-down; on each wire a vertex goes to the nearest edge within the tolerance. Wires may share
// edges.
VyrBody* VyrPolyCuttingBody::LayDownVertices(VyrBody* support, VyrBody* vertices) {
  if (support->GetDimension() >= 2) {
    VyrTopLayDownVxOnShell lay(factory_, &data_, vertices, support);
    lay.SetTolerance(tolerance_);
    lay.Run();
    return lay.GetResult();
  }
  struct Wire {
    // Lists count from 1 and the boxes of the tree from 0, so box i belongs to edges[i + 1].
    VyrListPtrVyrEdge edges;
    VyrBoxTree tree;
  };
  std::vector<Wire> wires;
  for (const VyrDomain* const domain : VyrDomainsOf(support)) {
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(domain);
    std::vector<VyrMathBox> boxes;
    for (const VyrEdge* const edge : edges) {
      // The two ends span the whole box because edges are treated as straight, as in the distance
      // to the segment below.
      boxes.emplace_back(edge->GetStartVertex()->GetMathPoint(), edge->GetEndVertex()->GetMathPoint());
    }
    wires.push_back({edges, VyrBoxTree(boxes)});
  }
  VyrTopologicalOperator op(factory_, &data_);
  VyrBody* laid = nullptr;
  const auto lay = [&](VyrVertex* point, const Wire& wire, VyrListPtrVyrEdge& reached) {
    const VyrMathPoint place = point->GetMathPoint();
    VyrEdge* nearestEdge = nullptr;
    double least = tolerance_, ratioThere = 0;
    for (const int i : wire.tree.Find(VyrMathBox(place, place), tolerance_)) {
      VyrEdge* const edge = wire.edges[i + 1];
      VyrMathPoint nearest;
      double ratio;
      const double distance = DistanceMinToSegment(place, edge->GetStartVertex()->GetMathPoint(),
                                                   edge->GetEndVertex()->GetMathPoint(), nearest, ratio);
      // As least starts at the tolerance, an edge exactly that far away still counts, and of
      // equally near edges the first found stays. With tolerance 0.1 and distances 0.1, 0.04 and
      // 0.04, the second edge is taken.
      if (distance > least || (nearestEdge && distance == least)) continue;
      nearestEdge = edge, least = distance, ratioThere = ratio;
    }
    // The list lasts for one point over all wires: an edge shared by two wires gets one vertex
    // from the point, not two.
    if (!nearestEdge || reached.Locate(nearestEdge)) return;
    reached.Append(nearestEdge);
    VyrCrvParam start, end, at;
    nearestEdge->GetEndParams(start, end);
    // The ratio was measured on the segment between the ends and is carried over to the parameter
    // range of the edge.
    at.SetParam(ratioThere, start, end);
    if (!laid) laid = factory_->CreateBody();
    VyrVertex* vertex = laid->CreateVertex();
    VyrVertexInVolume* domain = laid->CreateVertexDomain();
    domain->AddCell(vertex);
    laid->AddDomain(domain);
    VyrEdgeCurve* curve = nearestEdge->GetCurve();
    op.SplitVertex(support, nearestEdge, vertex, factory_->CreatePointOnEdgeCurve(curve, curve, at));
    // The vertex has two origins of different dimension, a point and an edge. Whoever traces it
    // back has to pick the one that is wanted.
    if (data_.GetJournal()) data_.GetJournal()->ReportCreation({point, nearestEdge}, vertex);
  };
  for (VyrVertex* const point : VyrCellsOf<VyrVertex>(vertices)) {
    VyrListPtrVyrEdge reached;
    for (const Wire& wire : wires) lay(point, wire, reached);
  }
  return laid;
}
