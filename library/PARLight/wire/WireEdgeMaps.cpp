/*
 * Ties each edge of an input wire to the stretches of the cleaned wire that replace it, together
 * with the support faces beside that edge. MakeCleanCurveEdgeMaps walks the wires in order, gets
 * the faces from FindSupportFaces and hands each edge to one EdgeMapBuilder, which places the
 * edge's two vertices on the cleaned wire and appends parameter ranges to a shared list. The
 * builder carries gap flags and the end of the last stretch from one edge to the next, so edges
 * must come in wire order, after SetWire for their wire. Without a cleaned wire, each edge is tied
 * to itself over its full range.
 */
#include "WireEdgeMaps.h"

#include <algorithm>
#include <cmath>

#include "EdgeCarriers.h"
#include "ParallelTask.h"
#include "PrimitiveFactories.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceTool.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrScratch.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// An edge of the shell tells more than its faces, which go.
void RemoveRedundantCarriers(VyrListPtrVyrCell& carriers, const VyrBody* shell, VyrSoftwareConfiguration* level) {
  // Outlives each pass of the loop, so a cell that follows an edge is compared with the faces
  // found around that edge.
  VyrListPtrVyrCell beside;
  // The loop runs over a copy because it removes cells from carriers on the way.
  const VyrListPtrVyrCell all = carriers;
  for (VyrCell* const cell : all) {
    if (cell->GetDimension() == 1) {
      cell->GetBoundedCells(shell, beside);
      carriers.Remove(beside);
    } else if (beside.Size() && !beside.Locate(cell) &&
               VyrIsAtLevel(level, VyrKroVersionLevel_Parallel_RemoveWeirdSupportCell)) {
      // A face in beside has already been removed with its edge, so this takes cells that do not
      // touch that edge. Before the first edge beside is empty and nothing goes.
      carriers.Remove(cell);
    }
  }
}

// The search is bound to the limits of the edge, so the parameter can be used as an end of a
// stretch on it.
VyrCrvParam FindNearestParam(const VyrMathPoint& point, const VyrEdge* edge, VyrSoftwareConfiguration* configuration,
                             double* distance = nullptr) {
  const std::unique_ptr<VyrDistanceMinPtCrv> nearest(VyrCreateDistanceMinLim(
      edge->GetFactory(), configuration, point, edge->GetCurve(), edge->GetLimits(), VyrSkillBasic));
  if (distance) *distance = nearest->GetDistance();
  return nearest->GetCurveParam();
}

// 1 when two edges that run along each other run the same way, else -1.
short CompareSenses(const VyrEdge* edge, const VyrEdge* other, VyrSoftwareConfiguration* configuration) {
  short sense = 1, otherSense = 1;
  const VyrEdgeCurve *const curve = edge->GetCurve(&sense), *const otherCurve = other->GetCurve(&otherSense);
  // On one shared curve the stored senses settle it: 1 and -1 give -1, two equal senses give 1.
  if (curve == otherCurve) return sense * otherSense;
  // The tangents tell, since a closed edge has both ends in one place.
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  const VyrCrvParam across = FindNearestParam(curve->EvalPoint(middle), other, configuration);
  VyrMathVector tangent, otherTangent;
  edge->GetTangent(middle, tangent);
  other->GetTangent(across, otherTangent);
  // Perpendicular tangents, with a product of 0, count as running the same way.
  return tangent * otherTangent < 0 ? -1 : 1;
}

// A place on the cleaned wire. The cell is null when there is none.
struct CleanPlace {
  // Either an edge or a vertex of the cleaned wire. Code that needs an edge tests GetEdge first,
  // and FindCommonEdge may swap a vertex for an edge while the point stays as it was.
  VyrCell* cell = nullptr;
  VyrMathPoint point;

  VyrEdge* GetEdge() const { return VyrAs<VyrEdge>(cell); }
  VyrVertex* GetVertex() const { return VyrAs<VyrVertex>(cell); }
};

// Measures from a temporary vertex at the point to the whole cleaned body. The answer is an empty
// place when the tool is missing, the distance is negative or it exceeds maxDistance.
CleanPlace FindNearestPlace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                            VyrBody* cleaned, double maxDistance) {
  VyrTopData silent(configuration);
  const VyrScratch<VyrBody> vertex(factory, VyrCreateVertex(factory, &silent, factory->CreateCartesianPoint(point)));
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(factory, &silent, vertex.Get(), cleaned, VyrSkillAdvanced));
  if (VyrIsMissing({distance.get()})) return {};
  distance->SetPointComputationMode(1);
  distance->Run();
  if (distance->GetDistance() < 0 || distance->GetDistance() > maxDistance) return {};
  VyrPoint *here = nullptr, *there = nullptr;
  distance->GetPoints(here, there);
  // Both points were made in the factory by the call above, so they are held as scratch, and the
  // coordinates are copied out before they go.
  const VyrScratch<VyrPoint> points[2] = {{factory, here}, {factory, there}};
  CleanPlace place;
  VyrCell* own = nullptr;
  distance->GetSupportCells(own, place.cell);
  if (there) place.point = there->GetMathPoint();
  return place;
}

// Of a place that lies on the edge or at one of its ends.
VyrCrvParam GetParamOn(const VyrEdge* edge, const CleanPlace& place, VyrSoftwareConfiguration* configuration) {
  VyrCrvParam param;
  const VyrVertex* const vertex = place.GetVertex();
  // The vertex gives its parameter directly, except on a closed edge, where one vertex stands at
  // both ends and cannot tell which is meant. Then, or when the vertex has no parameter, the
  // nearest point decides.
  if (vertex && vertex->IsBounding(edge) && edge->GetStartVertex() != edge->GetEndVertex() &&
      vertex->GetParamOnEdge(edge, param))
    return param;
  return FindNearestParam(place.point, edge, configuration);
}

// Where the edge starts or ends as the wire runs.
VyrCrvParam GetWireEnd(const VyrEdge* edge, short orientation, bool atEnd) {
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // For orientation 1 and atEnd true the comparison is false and the end is taken; for orientation
  // -1 and atEnd true it is true and the start is taken.
  return (orientation < 0) == atEnd ? start : end;
}

// One edge of the wire with its image in the cleaned wire, null when it went.
struct InputEdge {
  VyrEdge* edge;
  int position;  // in its wire, from 1
  short orientation;
  VyrEdge* image;
  // Runs in step with orientations: entry i of one belongs to entry i of the other.
  VyrListPtrVyrCell faces;
  VyrRawCollint orientations;
  // Of the edge before it in the wire.
  VyrEdge* previous;
  VyrEdge* previousImage;
  // For edges that only fill a gap: the last image up to here and the first one behind.
  VyrEdge* lastImage;
  // Image of the very next edge only, so it is null at the end of the wire and also when that edge
  // went as well.
  VyrEdge* nextImage;
  const VyrEdge* next;
};

// Accepts null, since the first edge of a wire has no previous one and the last has no next.
bool FillsGap(const VyrEdge* edge) {
  return edge && edge->GetClosingMark() == 1;
}

// Walks along the edges of a wire and ties each to its piece of the cleaned one.
class EdgeMapBuilder {
public:
  // The maps are only referenced and must outlive the builder. Gaps are followed only for geodesic
  // runs at a sufficient level; otherwise FollowGaps is never called.
  EdgeMapBuilder(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* wire, VyrBody* cleaned,
                 const VyrListPtrVyrVertex& vertices, const VyrListPtrVyrVertex& vertexImages, double tolerance,
                 bool isGeodesic, std::vector<std::unique_ptr<CleanCurveEdgeMap>>& maps)
      : factory_(factory),
        configuration_(configuration),
        wire_(wire),
        cleaned_(cleaned),
        tolerance_(tolerance),
        isGeodesic_(isGeodesic),
        followsGaps_(isGeodesic && VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeodesic_InputClean)),
        maps_(maps) {
    // Known vertex pairs are taken up first, so FindImage prefers them to a search by distance.
    // Entries beyond the shorter list and pairs with a null are left out.
    for (int i = 1; i <= std::min(vertices.Size(), vertexImages.Size()); ++i) {
      if (vertices[i] && vertexImages[i])
        places_.emplace_back(vertices[i], CleanPlace{vertexImages[i], vertexImages[i]->GetMathPoint()});
    }
  }

  void SetWire(const VyrDomain* wire) {
    // With two edges closing the cleaned wire, a pair of vertices does not tell which of the two
    // edges is meant, so Add treats this case apart.
    isClosedInTwo_ = wire->IsClosed() && VyrCellsOf<VyrEdge>(cleaned_).Size() == 2;
    nbEdges_ = wire->GetNbCells();
  }

  // Places both ends, then picks a case: both on one cleaned edge, on two different edges, or
  // somewhere round a closed wire of two edges. An edge with an end that has no place gets no
  // range here.
  void Add(const InputEdge& input) {
    if (followsGaps_ && !FollowGaps(input)) return;
    VyrVertex *const start = input.edge->GetStartVertex(), *const end = input.edge->GetEndVertex();
    CleanPlace from = FindImage(start, input), to = FindImage(end, input);
    if (VyrIsMissing({from.cell, to.cell})) return;
    VyrEdge* common = from.cell == to.cell ? from.GetEdge() : nullptr;
    // In the closed case even two places on the same edge are examined further, since the input
    // edge may run the long way round between them.
    if (isClosedInTwo_ || !common) {
      common = FindCommonEdge(input, from, to);
      // Tested after FindCommonEdge, which may have changed a vertex place into an edge place.
      if (from.GetEdge() && to.GetEdge()) {
        if (isClosedInTwo_)
          AddAroundSeam(input, from, to);
        else
          AddAcross(input, from, to, GetSharedVertex(from.GetEdge(), to.GetEdge(), 0, nullptr));
        return;
      }
    }
    if (common) AddOnOneEdge(input, common, from, to);
  }

private:
  double GetResolution() const { return factory_->GetResolution(); }
  VyrCrvParam ParamOn(const VyrEdge* edge, const CleanPlace& place) const {
    return GetParamOn(edge, place, configuration_);
  }
  // A difference equal to the tolerance already counts as far.
  static bool AreFar(const VyrCrvParam& a, const VyrCrvParam& b, double tolerance) {
    return std::abs(a.GetParam() - b.GetParam()) >= tolerance;
  }
  double GetParamTolerance() const { return factory_->GetTolerance().GetParametricTolerance(); }

  // Every range of the builder goes through here. An unset end or a missing clean edge drops the
  // range. With standsFor the range is tied to that edge instead, though the faces remain those of
  // the input edge.
  void Append(const InputEdge& input, VyrEdge* clean, const VyrCrvParam& from, const VyrCrvParam& to,
              VyrEdge* previous = nullptr, VyrEdge* standsFor = nullptr) {
    if (VyrIsMissing({clean}) || from.IsUnset() || to.IsUnset()) return;
    maps_.push_back(std::make_unique<CleanCurveEdgeMap>(
        clean, VyrCrvLimits(from, to), standsFor ? standsFor : input.edge, input.faces, input.orientations, previous));
  }
  VyrEdge* GetLastCleanEdge() const { return maps_.empty() ? nullptr : maps_.back()->GetEdge3D(nullptr); }

  bool HasGap(VyrVertex* vertex) const {
    double gap = 0;
    ComputeGapOnVertex(configuration_, vertex, wire_, gap, nullptr, nullptr);
    return gap > GetResolution();
  }
  // Looks in the first domain of the cleaned body only, and stays 1 when there is none.
  short GetOrientationInCleaned(const VyrEdge* edge) const {
    short orientation = 1;
    if (const VyrDomain* const wire = cleaned_->GetDomain(1)) wire->GetPosition(edge, &orientation);
    return orientation;
  }

  // The place of a gap's border on the cleaned wire. Answers whether it lies on the image or at a vertex.
  bool PlaceGap(VyrVertex* vertex, const VyrEdge* image, CleanPlace& place, VyrCrvParam& param) const {
    place = FindNearestPlace(factory_, configuration_, vertex->GetMathPoint(), cleaned_, tolerance_);
    // False with a cell set means the border is on another edge, while false with a null cell
    // means nothing was near. Callers test place.cell to tell these apart.
    if (place.GetEdge() && place.GetEdge() != image) return false;
    // Without an image param is left untouched, so the caller may still hold an unset or older
    // value.
    if (place.cell && image) param = ParamOn(image, place);
    return place.cell;
  }

  // An edge that went with its gap: its neighbours' images are tied to it. Nothing else is told of it.
  void BridgeRemovedEdge(const InputEdge& input) {
    // A bridge needs an edge on both sides, two different images, and a next edge that does not
    // itself fill a gap.
    if (input.position <= 1 || input.position >= nbEdges_) return;
    if (!input.lastImage || !input.nextImage || input.lastImage == input.nextImage || FillsGap(input.next)) return;
    const VyrCrvParam end = GetWireEnd(input.lastImage, GetOrientationInCleaned(input.lastImage), true);
    // Finishes the previous image first: with running_ at 0.8 and its end at 1, the range 0.8 to 1
    // is added. Then running_ jumps to where the next image begins, ready for the next edge.
    if (!(end == running_)) {
      Append(input, GetLastCleanEdge(), running_, end, input.previous);
      running_ = end;
    }
    running_ = GetWireEnd(input.nextImage, GetOrientationInCleaned(input.nextImage), false);
  }

  // Ties the stretches of the cleaned wire that stand for gaps between the edges. False when the edge is done.
  bool FollowGaps(const InputEdge& input) {
    // Only the flags of this edge are cleared. isFirstOff_ and isCarriedOff_ come from earlier
    // edges and are still needed below.
    startGap_ = endGap_ = isStartOff_ = isEndOff_ = false;
    if (FillsGap(input.edge) && !input.image) {
      BridgeRemovedEdge(input);
      return false;
    }
    // First and last follow the run of the wire, so they swap for an edge that is used backwards.
    VyrVertex* const first = input.orientation < 0 ? input.edge->GetEndVertex() : input.edge->GetStartVertex();
    VyrVertex* const last = input.orientation < 0 ? input.edge->GetStartVertex() : input.edge->GetEndVertex();
    CleanPlace place;
    // The first edge has no predecessor, so only its far vertex is examined. That border is stored
    // as a start gap, and CloseGaps knows to apply it to the last parameter instead.
    if (input.position == 1) {
      isFirstOff_ = isCarriedOff_ = false;
      if (HasGap(last)) {
        startGap_ = true;
        isFirstOff_ = !PlaceGap(last, input.image, place, startGapParam_) && place.cell;
      }
      return true;
    }
    const bool changesImage = input.image != input.previousImage, followsPlug = FillsGap(input.previous);
    // The wire moves on to another image, so what is left of the old one, from running_ to
    // lastEnd_, is given to this edge before anything else. A previous edge that fills a gap, or
    // two borders already off their image, prevent this.
    if (changesImage && !(isFirstOff_ && isCarriedOff_) && !followsPlug && !lastEnd_.IsUnset() &&
        !(lastEnd_ == running_)) {
      Append(input, GetLastCleanEdge(), running_, lastEnd_, input.previous);
      running_ = lastEnd_;
    }
    if (HasGap(first)) {
      startGap_ = true;
      VyrCrvParam at;
      const bool isOn = PlaceGap(first, input.image, place, at);
      // No range can be measured on the image here. The flag makes AddOnOneEdge skip CloseGaps for
      // this edge.
      if ((!isOn && place.cell) || (place.GetVertex() && (isFirstOff_ || isCarriedOff_))) {
        isStartOff_ = true;
      } else if (isOn && changesImage && !followsPlug) {
        startGapParam_ = at;
        // On a new image the gap covers the piece from the start of that image to the border. A
        // border at a vertex leaves no piece to add.
        const VyrCrvParam start = GetWireEnd(input.image, 1, false);
        if (place.GetEdge() && !(start == at)) Append(input, input.image, start, at, input.previous);
      } else if (isOn && !(at == running_)) {
        startGapParam_ = at;
        // Here the gap covers the piece between the end of the last range and the border. Moving
        // running_ afterwards keeps the next range from covering it twice.
        Append(input, input.image, running_, at, input.previous);
        running_ = at;
      }
    }
    if (HasGap(last)) {
      endGap_ = true;
      // CloseGaps takes the start from startGapParam_ when there is an end gap, so without a start
      // gap it must hold the running end.
      if (!startGap_) startGapParam_ = running_;
      isEndOff_ = !PlaceGap(last, input.image, place, endGapParam_) && place.cell;
    }
    return true;
  }

  // Where the cleaning put a vertex of the wire.
  CleanPlace FindImage(VyrVertex* vertex, const InputEdge& input) {
    const auto known =
        std::find_if(places_.begin(), places_.end(), [&](const auto& one) { return one.first == vertex; });
    if (known != places_.end()) return known->second;
    CleanPlace place = FindNearestPlace(factory_, configuration_, vertex->GetMathPoint(), cleaned_, tolerance_);
    if (!place.cell) place = FindImageOfOwnPlaces(vertex, input);
    if (place.cell) places_.emplace_back(vertex, place);
    return place;
  }

  // A tolerant vertex has other places on the curves of its edges.
  CleanPlace FindImageOfOwnPlaces(VyrVertex* vertex, const InputEdge& input) const {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(wire_, edges);
    // The input edge is tried even if the vertex does not list it among its edges in the wire.
    edges.AppendIfAbsent(input.edge);
    for (VyrCell* const cell : edges) {
      const auto* const edge = static_cast<VyrEdge*>(cell);
      const VyrEdgeCurve* const curve = edge->GetCurve();
      VyrCrvParam at;
      if (!vertex->GetParamOnEdge(edge, at)) continue;
      double reach = tolerance_;
      // The member curves may lie apart by the gap of the edge curve, so outside geodesic runs the
      // search reaches at least that far.
      if (!isGeodesic_ && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_MissingSolTask))
        reach = std::max(reach, curve->GetGap());
      for (int i = 1; i <= curve->GetNbCurves(); ++i) {
        const VyrCurve* const member = curve->GetCurve(i);
        // The parameter is converted for each member curve before the point is evaluated, and the
        // first place within reach wins.
        const CleanPlace place = FindNearestPlace(factory_, configuration_,
                                                  member->EvalPoint(curve->ConvertParam(at, member)), cleaned_, reach);
        if (place.cell) return place;
      }
    }
    return {};
  }

  // The cleaned edge on which both images lie, null when there is none. In the closed case a vertex gives way to the
  // edge of the other image.
  VyrEdge* FindCommonEdge(const InputEdge& input, CleanPlace& from, CleanPlace& to) const {
    // Add sorts out two edge places itself, whether they are the same edge or not.
    if (from.GetEdge() && to.GetEdge()) return nullptr;
    if (from.GetVertex() && to.GetVertex()) {
      // Both cleaned edges end at both vertices here, so an intersection would find two; the image
      // decides.
      if (isClosedInTwo_) return input.image;
      VyrListPtrVyrCell edges, others;
      from.cell->GetBoundedCells(cleaned_, edges);
      to.cell->GetBoundedCells(cleaned_, others);
      VyrEdge* found = nullptr;
      for (VyrCell* const edge : edges) {
        // An edge that ends at both vertices is the common one. If several do, the first is kept.
        if (!others.Locate(edge)) continue;
        if (found) VyrKronull();
        if (!found) found = static_cast<VyrEdge*>(edge);
      }
      return found;
    }
    CleanPlace& atVertex = from.GetVertex() ? from : to;
    VyrEdge* const edge = from.GetEdge() ? from.GetEdge() : to.GetEdge();
    if (isClosedInTwo_) {
      // Turning the vertex into an edge place makes Add take the way round the seam, though this
      // returns null.
      atVertex.cell = edge;
    } else if (atVertex.cell->IsBounding(edge)) {
      return VyrIsAtLevel(configuration_, VyrKroVersionLevel_ParallelMaintenance_R25) ? edge : nullptr;
    } else if (input.image) {
      // The vertex is not an end of that edge, so its place moves to the image of the input edge,
      // and Add then goes across from one edge to the other.
      atVertex.cell = input.image;
    }
    return nullptr;
  }

  // Over the vertex between two cleaned edges.
  void AddAcross(const InputEdge& input, const CleanPlace& from, const CleanPlace& to, const VyrVertex* between) {
    // FindCommonEdge may have moved a vertex place onto the very edge of the other place.
    if (from.cell == to.cell) return AddOnOneEdge(input, from.GetEdge(), from, to);
    if (VyrIsMissing({between})) return;
    for (const CleanPlace& place : {from, to}) {
      VyrEdge* const edge = place.GetEdge();
      VyrCrvParam at;
      between->GetParamOnEdge(edge, at);
      const VyrCrvParam own = ParamOn(edge, place);
      // A place that already sits at the shared vertex adds nothing. With one place at 0.3 and the
      // vertex at 1, the range 0.3 to 1 is added for that edge.
      if (AreFar(own, at, GetParamTolerance())) Append(input, edge, own, at);
    }
  }

  // The last place, from the given end on, where the input edge still runs along a cleaned one.
  VyrCrvParam FindDeparture(const VyrEdge* edge, VyrEdge* clean, bool fromStart) const {
    VyrCrvParam near, far;
    edge->GetEndParams(near, far);
    if (!fromStart) std::swap(near, far);
    const VyrEdgeCurve* const curve = edge->GetCurve();
    VyrMathPoint last = curve->EvalPoint(far);
    while (true) {
      VyrCrvParam middle;
      middle.SetParam(0.5, near, far);
      const VyrMathPoint point = curve->EvalPoint(middle);
      double distance = 0;
      const VyrCrvParam across = FindNearestParam(point, clean, configuration_, &distance);
      // The second test ends the loop when the midpoints hardly move any more, even if none came
      // within tolerance.
      if (distance <= tolerance_ || point.DistanceTo(last) <= GetResolution()) return across;
      far = middle;
      last = point;
    }
  }

  // Two cleaned edges close the wire, so an edge may run either way round from one image to the other.
  void AddAroundSeam(const InputEdge& input, const CleanPlace& from, const CleanPlace& to) {
    // Starts from the place on the input edge's own image where possible, and from the first place
    // when neither lies on it.
    const bool fromStart = from.GetEdge() == input.image || to.GetEdge() != input.image;
    const CleanPlace &here = fromStart ? from : to, &there = fromStart ? to : from;
    VyrEdge* const edge = here.GetEdge();
    const VyrCrvParam at = FindDeparture(input.edge, edge, fromStart), own = ParamOn(edge, here);
    if (from.cell != to.cell) {
      short sense = 1;
      edge->GetCurve(&sense);
      // The departure shows which way the input edge leaves its place. With sense 1, own 0.2 and
      // at 0.6 it heads for the end vertex; with sense -1 the same numbers mean the start vertex.
      const bool towardsEnd = sense > 0 ? at > own : at < own;
      return AddAcross(input, from, to, towardsEnd ? edge->GetEndVertex() : edge->GetStartVertex());
    }
    const double tolerance = GetParamTolerance();
    const VyrCrvParam other = ParamOn(edge, there);
    // The departure lies between the two places, so the input edge runs straight from one to the
    // other.
    if (VyrCrvLimits(own, other).IsContaining(at, tolerance)) return Append(input, edge, own, other);
    // Otherwise it goes the long way. With limits 0 to 10, places at 3 and 5 and a departure at 1,
    // it gets 0 to 3, 5 to 10 and the whole of the other edge.
    const VyrCrvLimits whole = edge->GetLimits(), between(own, other);
    if (AreFar(whole.GetLow(), between.GetLow(), tolerance)) Append(input, edge, whole.GetLow(), between.GetLow());
    if (AreFar(between.GetHigh(), whole.GetHigh(), tolerance)) Append(input, edge, between.GetHigh(), whole.GetHigh());
    for (VyrEdge* const second : VyrCellsOf<VyrEdge>(cleaned_)) {
      if (second != edge) Append(input, second, second->GetLimits().GetLow(), second->GetLimits().GetHigh());
    }
  }

  void AddOnOneEdge(const InputEdge& input, VyrEdge* clean, const CleanPlace& from, const CleanPlace& to) {
    VyrCrvParam first = ParamOn(clean, from), last = ParamOn(clean, to);
    if (followsGaps_) {
      short sense = 1;
      clean->GetCurve(&sense);
      if (input.image) sense *= GetOrientationInCleaned(input.image);
      // Puts the range in the direction of the wire. With a sense of -1 the parameters must fall,
      // so 2 to 5 becomes 5 to 2. running_ and lastEnd_ rely on last being the far end.
      if (sense > 0 ? first > last : first < last) {
        std::swap(first, last);
        VyrKroOutput::GetOut() << "KPW__Params swapped\n";
      }
      // When a border lies off the image the range stays as measured, and running_ and lastEnd_
      // keep their earlier values.
      if (input.position == 1 ? !isFirstOff_ : !isStartOff_ && !isEndOff_) CloseGaps(input, clean, first, last);
      isCarriedOff_ = input.position == 1 ? isFirstOff_ : isEndOff_;
      // The first edge's flag matters only up to the second edge; from then on isCarriedOff_ does
      // the work.
      if (input.position != 1) isFirstOff_ = false;
    }
    Append(input, clean, first, last);
    lastClean_ = clean;
  }

  // Moves the ends of the stretch to the borders of the gaps beside it.
  void CloseGaps(const InputEdge& input, VyrEdge* clean, VyrCrvParam& first, VyrCrvParam& last) {
    // Kept before the end is pulled back. If a first edge ends at 10 and its gap border is at 9,
    // lastEnd_ is 10 and running_ becomes 9, and the next edge gets 9 to 10 in FollowGaps when its
    // image differs.
    lastEnd_ = last;
    const bool isFirst = input.position == 1;
    if (!isFirst && !endGap_ && FillsGap(input.previous) && !(running_ == first)) {
      // The piece since the last range belongs to the previous edge, which fills the gap, so it is
      // tied to that one and not to the input edge.
      Append(input, clean, running_, first, clean, input.previous);
    } else if (endGap_) {
      const bool isSame =
          clean == lastClean_ || !VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_CleanCurveMapFix);
      // The stored start parameter may come from the previous clean edge, where it has no meaning
      // on this one. The level decides whether that is checked.
      if (!isFirst && isSame && !startGapParam_.IsUnset()) first = startGapParam_;
      if (!endGapParam_.IsUnset()) last = endGapParam_;
    } else if (startGap_ && !startGapParam_.IsUnset()) {
      (isFirst ? last : first) = startGapParam_;
    }
    running_ = last;
  }

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrBody* wire_;
  VyrBody* cleaned_;
  double tolerance_;
  bool isGeodesic_, followsGaps_;
  // Owned by MakeCleanCurveEdgeMaps; its last entry also serves as the memory of the last clean
  // edge.
  std::vector<std::unique_ptr<CleanCurveEdgeMap>>& maps_;
  // Vertices that have been placed.
  std::vector<std::pair<VyrVertex*, CleanPlace>> places_;
  bool isClosedInTwo_ = false;
  int nbEdges_ = 0;

  // Where the last stretch ended, and where it would have without a gap.
  VyrCrvParam running_, lastEnd_;
  VyrEdge* lastClean_ = nullptr;
  bool startGap_ = false, endGap_ = false;
  VyrCrvParam startGapParam_, endGapParam_;
  // Borders of gaps that lie on another cleaned edge than the image.
  bool isFirstOff_ = false, isStartOff_ = false, isEndOff_ = false, isCarriedOff_ = false;
};

}  // namespace

// Leaves the faces beside the edge in faces and their orientations at the same positions. An edge
// lying in a face gives that face; one running along a shell edge gives the faces on the side of
// the offset.
bool FindSupportFaces(const ParallelTask& task, VyrEdge* edge, VyrDomain* wire, VyrListPtrVyrCell& faces,
                      VyrRawCollint& orientations) {
  faces.RemoveAll();
  orientations.RemoveAll();
  VyrBody* const support = task.support;
  VyrSoftwareConfiguration* const configuration = task.configuration;
  VyrListPtrVyrCell carriers = FindCarriers(edge, support);
  if (carriers.Size() >= 2 && VyrIsAtLevel(configuration, VyrKroVersionLevel_RemoveRedundantSupportCells))
    RemoveRedundantCarriers(carriers, support, configuration);
  // The later steps need one single carrier. Both lists are still empty when this fails.
  if (carriers.Size() != 1) {
    VyrKronull();
    return false;
  }
  // A face outside any shell of the support counts as oriented 1.
  const auto getOrientation = [&](const VyrCell* face) {
    short inShell = 1;
    if (const VyrDomain* const shell = face->GetBoundedDomain(support)) shell->GetPosition(face, &inShell);
    return inShell;
  };
  if (auto* const face = VyrAs<VyrFace>(carriers[1])) {
    faces.Append(face);
    orientations.Append(getOrientation(face) * face->GetGeometryOrientation());
    return true;
  }

  auto* const track = VyrAs<VyrEdge>(carriers[1]);
  if (VyrIsMissing({track})) return false;
  VyrListPtrVyrCell beside;
  track->GetBoundedCells(support, beside);
  VyrRawCollint sides;
  for (VyrCell* const cell : beside) {
    const auto* const face = static_cast<VyrFace*>(cell);
    const short inLoop = track->GetSideInFace(face), inShell = getOrientation(face);
    constexpr short kSeam = 2;
    if (std::abs(inLoop) != 1 && inLoop != kSeam) continue;
    faces.Append(cell);
    orientations.Append(inShell * face->GetGeometryOrientation());
    // Both sides of the edge belong to this one face, so there is no side to choose.
    if (inLoop == kSeam) return true;
    // Must stay in step with faces, since the selection below uses the same positions in both.
    sides.Append(inLoop * inShell);
  }
  if (faces.Size() < 2) return faces.Size() == 1;

  short inWire = 1;
  wire->GetPosition(edge, &inWire);
  // The side of the offset, expressed in the direction of the shell edge. A tool side of 1, an
  // edge used backwards and opposite senses give 1 * -1 * -1 = 1.
  const int side = task.distanceTool->GetSide() * inWire * CompareSenses(edge, track, configuration);
  // Runs backwards, so removing a face shifts only positions already visited and sides[i] still
  // matches faces[i].
  for (int i = faces.Size(); i >= 1; --i) {
    if (sides[i] == side) continue;
    faces.RemovePosition(i);
    orientations.RemovePosition(i);
  }
  return faces.Size() > 0;
}

std::vector<std::unique_ptr<CleanCurveEdgeMap>> MakeCleanCurveEdgeMaps(
    const ParallelTask& task, VyrBody* wire, VyrBody* cleaned, const VyrListPtrVyrEdge& images,
    const VyrListPtrVyrVertex& vertices, const VyrListPtrVyrVertex& vertexImages, double tolerance) {
  std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps;
  const bool isCleaned = cleaned && cleaned != wire;
  int count = 0;
  // images holds one entry for each edge over all domains, so its size must equal this sum;
  // otherwise the result is empty.
  for (int i = 1; i <= wire->GetNbDomains(); ++i) count += wire->GetDomain(i)->GetNbCells();
  if (isCleaned && images.Size() != count) {
    VyrKronull();
    return maps;
  }
  EdgeMapBuilder builder(task.factory, task.configuration, wire, cleaned, vertices, vertexImages, tolerance,
                         !task.distanceTool->MeasuresInSpace(), maps);
  // Goes on counting from wire to wire, while k starts again at 1 in each.
  int index = 0;
  for (int i = 1; i <= wire->GetNbDomains(); ++i) {
    auto* const domain = VyrAs<VyrWire>(wire->GetDomain(i));
    if (!domain) continue;
    if (isCleaned) builder.SetWire(domain);
    VyrEdge* lastImage = nullptr;
    for (int k = 1; k <= domain->GetNbCells(); ++k) {
      ++index;
      InputEdge input{};
      input.edge = static_cast<VyrEdge*>(domain->GetCell(k, &input.orientation));
      if (!FindSupportFaces(task, input.edge, domain, input.faces, input.orientations))
        throw VyrTopOpInError(35, "TopOpInNotLyingOn");
      if (!isCleaned) {
        VyrCrvParam start, end;
        input.edge->GetEndParams(start, end);
        maps.push_back(std::make_unique<CleanCurveEdgeMap>(input.edge, VyrCrvLimits(start, end), input.edge,
                                                           input.faces, input.orientations, nullptr));
        continue;
      }
      input.position = k;
      input.image = images[index];
      // Updated before it is stored, so lastImage is the edge's own image when it has one.
      if (input.image) lastImage = input.image;
      input.lastImage = lastImage;
      if (k > 1) {
        input.previous = static_cast<VyrEdge*>(domain->GetCell(k - 1));
        input.previousImage = images[index - 1];
      }
      if (k < domain->GetNbCells()) {
        input.next = static_cast<VyrEdge*>(domain->GetCell(k + 1));
        input.nextImage = images[index + 1];
      }
      builder.Add(input);
    }
  }
  return maps;
}
