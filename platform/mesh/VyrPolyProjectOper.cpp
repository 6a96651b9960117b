/*
 * Projects vertices or wires on a support, along a direction or to the nearest places, and records
 * a distance for each domain of the result. The dimension of the projected body picks the way. For
 * vertices, a finder collects the feet of each point in order of distance, and each accepted foot
 * becomes a vertex in a domain of its own. Wires go through the wire projection operator, whose
 * correspondences then supply the distances. Both ways fill the same two parallel lists, which are
 * to be read after the run.
 */
#include "VyrPolyProjectOper.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnFacets.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSegment.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrStraightExtension.h"
#include "VyrSurface.h"
#include "VyrTopProjectWiresOnShell.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

namespace {
// Where a point comes down on a face or an edge.
struct Foot {
  // Null when the point has no foot here; an empty Foot is how the searches report a miss.
  VyrCell* support;
  VyrPoint* point;
  VyrMathPoint place;
  double distance;
};

// All feet of a point on the cells of a body, whose faces are planar and whose edges are straight.
class FootFinder {
public:
  FootFinder(VyrGeoFactory* factory, VyrTopData& data, VyrBody* support, const VyrMathDirection* direction)
      : factory_(factory), support_(support), op_(factory, &data, support), direction_(direction) {
    // A wire has no faces to search, so its edges are tried one by one and faces_ stays null,
    // which Find checks.
    if (support->GetDimension() < 2) {
      support->GetAllCells(edges_, 1);
      return;
    }
    VyrListPtrVyrCell cells;
    support->GetAllCells(cells, 2);
    VyrListPtrVyrFace faces;
    for (VyrCell* const face : cells) faces.Append(static_cast<VyrFace*>(face));
    faces_ = VyrFaceTree::Get(faces);
  }

  std::vector<Foot> Find(const VyrMathPoint& point) {
    std::vector<Foot> feet;
    const auto add = [&](const Foot& foot) {
      factory_->GiveUp(foot.point);  // only the feet that a vertex takes outlive the run
      // One on a common border is found from both sides.
      const bool isNew = foot.support && std::none_of(feet.begin(), feet.end(), [&](const Foot& other) {
                           return !factory_->AreDistinct(other.place, foot.place);
                         });
      if (isNew) feet.push_back(foot);
    };
    for (VyrCell* const edge : edges_) add(FindOnEdge(static_cast<VyrEdge*>(edge), point));
    if (faces_) {
      // The search has no limit of its own; ProjectVertices applies the greatest distance
      // afterwards.
      const std::vector<int> near = direction_ ? faces_->FindOnWay(point, *direction_, VyrMathInfinite)
                                               : faces_->FindFacing(VyrMathBox(point, point), VyrMathInfinite);
      for (const int face : near) add(FindOnFace(faces_->GetFace(face), point));
      // Comes after the faces because it accepts only a place nearer than every foot found so far.
      if (!direction_) add(FindOnFold(point, feet));
    }
    // Callers rely on this order to stop at the first foot that is too far, or after the nearest.
    // Feet at equal distance stay in the order in which they were found.
    std::stable_sort(feet.begin(), feet.end(), [](const Foot& a, const Foot& b) { return a.distance < b.distance; });
    return feet;
  }

private:
  Foot FindOnFace(VyrFace* face, const VyrMathPoint& point) {
    const VyrSurface* surface = face->GetSurface();
    VyrSurParam at;
    VyrMathPoint place = point;
    if (direction_) {
      VyrMathVector normal;
      surface->EvalNormal(surface->GetDefaultParam(), normal);
      // The face is planar, so the point and normal at any parameter describe the whole of it.
      const VyrMathPlane plane(surface->EvalPoint(surface->GetDefaultParam()), normal);
      double t, u, v;
      // Anything but a single intersection, as with a direction parallel to the plane, gives no
      // foot.
      if (plane.Intersect(VyrMathLine(point, *direction_), t, u, v, factory_->GetResolution()) != 1) return {};
      place = point + *direction_ * t;
    }
    // Without a direction, place is still the point itself, and taking its parameters on the plane
    // is what drops it perpendicularly.
    surface->GetParam(place, at);
    // Only a positive position is turned down. A place on a border is therefore kept by both
    // neighbouring faces, and Find drops the second one.
    if (op_.CalculatePosition(face, at, nullptr, nullptr) > 0) return {};
    place = surface->EvalPoint(at);
    return {face, factory_->CreatePointOnSurface(face->GetSurface(), at), place, place.DistanceTo(point)};
  }

  Foot FindOnEdge(VyrEdge* edge, const VyrMathPoint& point) const {
    const VyrMathPoint a = edge->GetStartVertex()->GetMathPoint(), b = edge->GetEndVertex()->GetMathPoint();
    VyrMathPoint place;
    double ratio;
    if (direction_) {
      double t;
      int diagnostic;
      const VyrMathLine line(a, b);
      const double miss = VyrMathLine(point, *direction_).DistanceTo(line, t, ratio, diagnostic);
      // Two lines in space seldom meet exactly, so a gap up to the resolution counts as a hit. For
      // an edge from (0,0,0) to (10,0,0), the point (4,0,5) sent straight down has ratio 0.4 and
      // distance 5; a ratio of 1.2 would lie beyond the end.
      if (diagnostic == 0 || ratio < 0 || ratio > 1 || miss > factory_->GetResolution()) return {};
      place = line.Eval(ratio);
    } else {
      DistanceMinToSegment(point, a, b, place, ratio);
    }
    VyrCrvParam start, end, at;
    edge->GetEndParams(start, end);
    // The edge is straight, so the ratio along its length also serves as the ratio between its end
    // parameters.
    at.SetParam(ratio, start, end);
    VyrEdgeCurve* curve = edge->GetCurve();
    return {edge, factory_->CreatePointOnEdgeCurve(curve, curve, at), place, place.DistanceTo(point)};
  }

  // Seen from beside a round body that facets stand for, the nearest place mostly lies on a fold between two of them.
  Foot FindOnFold(const VyrMathPoint& point, const std::vector<Foot>& feet) const {
    double nearest = VyrMathInfinite;
    for (const Foot& foot : feet) nearest = std::min(nearest, foot.distance);
    VyrEdge* fold = nullptr;
    VyrMathPoint place;
    faces_->GetTree().VisitNearest(point, [&](int face, double squareDistance) {
      // The tree gives squared distances. With a best distance of 5, a face at 25 or more cannot
      // hold a nearer fold. The bound shrinks as nearer edges are found.
      if (squareDistance >= nearest * nearest) return false;
      for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(faces_->GetFace(face))) {
        VyrMathPoint onEdge;
        double ratio;
        DistanceMinToSegment(point, edge->GetStartVertex()->GetMathPoint(), edge->GetEndVertex()->GetMathPoint(),
                             onEdge, ratio);
        if (const double distance = onEdge.DistanceTo(point); distance < nearest) {
          nearest = distance;
          fold = edge;
          place = onEdge;
        }
      }
      return true;
    });
    // A sharp fold gives no foot, since the point does not face the body squarely there. For a
    // round one, FindOnEdge repeats the search on that edge alone to create the point on its
    // curve.
    return fold && IsRoundAt(*fold, place) ? FindOnEdge(fold, point) : Foot{};
  }

  // A place inside the edge depends on that edge alone. At an end, all edges of the support that
  // meet in the vertex must be round, as a single sharp one makes it a real corner.
  bool IsRoundAt(const VyrEdge& fold, const VyrMathPoint& place) const {
    for (const VyrVertex* const end : {fold.GetStartVertex(), fold.GetEndVertex()}) {
      if (factory_->AreDistinct(end->GetMathPoint(), place)) continue;
      VyrListPtrVyrCell around;
      end->GetBoundedCells(support_, around);
      return std::ranges::all_of(around,
                                 [&](VyrCell* edge) { return VyrIsRoundFold(*static_cast<VyrEdge*>(edge), support_); });
    }
    return VyrIsRoundFold(fold, support_);
  }

  VyrGeoFactory* factory_;
  VyrBody* support_;
  VyrTopologicalOperator op_;
  const VyrMathDirection* direction_;
  VyrListPtrVyrCell edges_;                   // of a wire
  std::shared_ptr<const VyrFaceTree> faces_;  // of any other body
};
}  // namespace

VyrPolyProjectOper::VyrPolyProjectOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* projected, VyrBody* support,
                                       const VyrMathDirection* direction)
    : VyrPolyTopOper(factory, data, {projected, support}),
      direction_(direction ? std::make_unique<VyrMathDirection>(*direction) : nullptr),
      maxDistance_(VyrMathInfinite) {}

VyrBody* VyrPolyProjectOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  // Both lists start afresh, or a second run would add to the domains of the first.
  domains_.RemoveAll();
  distances_.RemoveAll();
  return inputs[1]->GetDimension() == 0 ? ProjectVertices(inputs, data) : ProjectWires(inputs, data);
}

VyrBody* VyrPolyProjectOper::ProjectVertices(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrBody* const result = GetFactory()->CreateBody();
  FootFinder finder(GetFactory(), data, inputs[2], direction_.get());
  VyrTopologicalOperator op(GetFactory(), &data);
  VyrListPtrVyrCell vertices;
  inputs[1]->GetAllCells(vertices, 0);
  for (VyrCell* vertex : vertices) {
    for (const Foot& foot : finder.Find(static_cast<VyrVertex*>(vertex)->GetMathPoint())) {
      // With feet at 2, 5 and 9 and a limit of 6, the first two become vertices and the loop ends
      // at 9. In nearest mode only the one at 2 is taken.
      if (foot.distance > maxDistance_) break;
      VyrVertexInVolume* domain = result->CreateVertexDomain();
      VyrVertex* image = result->CreateVertex();
      domain->AddCell(image);
      result->AddDomain(domain);
      op.SplitVertex(inputs[2], foot.support, image, foot.point);
      // The image has two origins, the projected vertex and the cell that carries it.
      data.GetJournal()->ReportCreation({vertex, foot.support}, image);
      domains_.Append(domain);
      distances_.Append(foot.distance);
      if (nearest_) break;
    }
  }
  return result;
}

VyrBody* VyrPolyProjectOper::ProjectWires(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrUnfinishedBody result(GetFactory());
  VyrTopProjectWiresOnShell project(GetFactory(), &data, direction_.get(), inputs[1], inputs[2], false);
  project.SetTargetBody(result.Get());
  if (maxDistance_ < VyrMathInfinite) project.SetMaxDistanceValue(maxDistance_);
  project.SetSmartContext(nearest_);
  project.SetFreezeMode(0);
  // Declared outside the condition because the callback refers to it while the projection runs.
  std::optional<VyrEdgeOnFacets> edgeOn;
  if (direction_) {
    edgeOn.emplace(inputs[2], *direction_);
    project.SetSight([&](VyrFace* facet) { return edgeOn->GetSight(facet); });
  }
  project.Run();
  project.GetResult(data.GetJournal());
  // Follows GetResult, as the extension works with the journal filled there, and precedes the
  // loop, so that the domains are listed as they are after it.
  if (extrapolation_) VyrStraightExtension(inputs[2], data.GetJournal()).Extend(result.Get());

  VyrListPtrVyrCell made, references, supports;
  VyrRawColldouble distances;
  project.GetCorrespondences(made, references, supports, distances);
  for (int i = 1; i <= result.Get()->GetNbDomains(); ++i) {
    VyrDomain* domain = result.Get()->GetDomain(i);
    // Cells at 2, 3.5 and 1 give their domain 3.5. A domain that owns none of the listed cells
    // gets 0.
    double greatest = 0;
    for (int k = 1; k <= made.Size(); ++k) {
      if (domain->Owns(made[k])) greatest = std::max(greatest, distances[k]);
    }
    domains_.Append(domain);
    distances_.Append(greatest);
  }
  return result.Keep();
}

// Adds to the caller's lists without emptying them; equal positions belong together only if both
// had the same length before.
void VyrPolyProjectOper::GetResultDomainsAndDistances(VyrListPtrVyrDomain& domains, VyrRawColldouble& distances) const {
  domains.Append(domains_);
  distances.Append(distances_);
}

namespace {
VyrPolyProjectOper* MakeProjection(VyrGeoFactory* factory, VyrTopData* data, VyrBody* projected, VyrBody* support,
                                   const VyrMathDirection* direction) {
  if (!factory || !projected || !support) return nullptr;
  return new VyrPolyProjectOper(factory, data, projected, support, direction);
}
}  // namespace

VyrPolyProjectOper* VyrCreatePolyDirectionalProjectionTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                              VyrBody* projected, VyrBody* support,
                                                              const VyrMathDirection* direction) {
  // A missing direction is refused here, since MakeProjection would take it as a wish for a normal
  // projection.
  return direction ? MakeProjection(factory, data, projected, support, direction) : nullptr;
}

VyrPolyProjectOper* VyrCreatePolyNormalProjectionTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* projected,
                                                         VyrBody* support) {
  return MakeProjection(factory, data, projected, support, nullptr);
}
