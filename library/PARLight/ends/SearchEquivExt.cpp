/*
 * Explains the free ends of a parallel by where they come from and where they lie. Both searches
 * read the ends of the guide with ReadOffsetEnd, then ask of an end whether its Origin is the
 * guide's end, whether it lies on the border of the support and whether it is at the right
 * distance. What they learn goes into the start and end of the parallel, and NewSearchEquivExt
 * also writes border codes. If an end stays unexplained they return false, with the places it came
 * from in origins for the caller to show.
 */
#include "SearchEquivExt.h"

#include <algorithm>

#include "HybridFactories.h"
#include "ParallelImages.h"
#include "PrimitiveFactories.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrCrvLimits.h"
#include "VyrCurveLength.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelRun.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireEndsOperator.h"
#include "VyrWireTopOp.h"

namespace {

// The start or the end of the offset wire, with the distance there.
struct OffsetEnd {
  VyrEdge* edge = nullptr;
  int position = 0;
  VyrCrvParam parameter;
  VyrMathPoint point;
  VyrMathVector tangent;
  double offset = 0;
};

// The wire must have at least one cell. Without a law the offset stays 0.
OffsetEnd ReadOffsetEnd(const VyrWire* wire, bool isStart, const VyrLaw* law, VyrLaw** mappings) {
  OffsetEnd end;
  end.position = isStart ? 1 : wire->GetNbCells();
  short orientation = 1;
  end.edge = static_cast<VyrEdge*>(wire->GetCell(end.position, &orientation));
  VyrCrvParam first, last;
  end.edge->GetEndParams(first, last);
  // The wire starts at the first parameter of an edge used in its own direction, and at the last
  // one of a reversed edge.
  end.parameter = isStart == (orientation > 0) ? first : last;
  end.edge->GetTangent(end.parameter, end.tangent);
  end.point = wire->GetVertex(isStart ? 0 : end.position)->GetMathPoint();
  if (law) end.offset = std::abs(EvalDistanceAtEnd(*law, mappings, wire, isStart));
  return end;
}

// The vertex lies where a circle about the guide's end, square to it, meets the shell.
bool IsAtDistance(const VyrVertex* vertex, const OffsetEnd& end, VyrGeoFactory* factory, VyrTopData& data,
                  VyrBody* support) {
  const double resolution = factory->GetResolution();
  const VyrMathPoint place = vertex->GetMathPoint();
  // The plain distance to the guide's end costs little and rules out a vertex before a circle and
  // an intersection have to be made.
  if (std::abs(place.DistanceTo(end.point) - end.offset) >= resolution) return false;
  // At an offset of nearly zero the vertex is already at the guide's end, and a circle of that
  // radius would be no use.
  if (end.offset < resolution) return true;
  // The right distance alone would accept a whole sphere. The circle keeps to the plane square to
  // the guide there, so the vertex must be at one of the places where that circle cuts the
  // support.
  VyrCurve* circle = factory->CreateCircle(VyrMathPlane(end.point, end.tangent), end.offset);
  const VyrScratch<VyrBody> wire(factory, VyrCreateWire(factory, &data, 1, &circle, nullptr, nullptr));
  const std::unique_ptr<VyrHybIntersect> cut(VyrCreateTopIntersect(factory, &data, wire.Get(), support));
  cut->Run();
  const VyrScratch<VyrBody> places(factory, cut->GetResult());
  if (!places.Get()) return false;
  const VyrScratch<VyrBody> point(factory, VyrCreateVertex(factory, &data, factory->CreateCartesianPoint(place)));
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(factory, &data, point.Get(), places.Get(), VyrSkillBasic));
  // A measure that could not be made gives -1 and so counts as not at the distance.
  const double distance = measure ? measure->GetDistance() : -1;
  return distance >= 0 && distance < resolution;
}

// The vertex counts as on the border when an edge of the border carries it. When it lies on a
// corner of the support, the carrier is a vertex, which matches only if atCornersToo is set.
bool IsOnBorder(VyrVertex* vertex, VyrBody* support, const VyrListPtrVyrCell& border, bool atCornersToo) {
  VyrListPtrVyrCell carriers;
  vertex->GetLyingOnCells(support, carriers);
  return std::any_of(carriers.begin(), carriers.end(), [&](const VyrCell* carrier) {
    return std::any_of(border.begin(), border.end(), [&](const VyrCell* edge) {
      return carrier == edge || (atCornersToo && carrier->GetDimension() == 0 && carrier->IsBounding(edge));
    });
  });
}

// From where on the offset wire a vertex comes.
struct Origin {
  Origin(VyrWireTopOp& wireOperator, VyrVertex* vertex) {
    int wire, edge;
    wireOperator.ReportVertex(vertex, wire, edge, at, &curve);
    // A vertex whose curve or parameter is not reported fits no end and leaves no foot.
    isKnown = curve && !at.IsUnset();
  }
  // Measures along the curve of the origin. The caller must first make sure that the end lies on
  // the same curve, for otherwise the two parameters have nothing to do with each other.
  bool IsAt(const OffsetEnd& end, double resolution) const {
    return isKnown && VyrGetCurveLength(*curve, at.GetParam(), end.parameter.GetParam()) < resolution;
  }
  // Keeps the place in a body of points.
  void AddTo(VyrBody* feet, VyrTopData& data) const {
    if (!isKnown) return;
    VyrGeoFactory* const factory = feet->GetFactory();
    const VyrScratch<VyrBody> foot(factory,
                                   VyrCreateVertex(factory, &data, factory->CreatePointOnEdgeCurve(curve, curve, at)));
    feet->AddDomain(foot.Get()->GetDomain(1), 3);
  }

  VyrCrvParam at;
  VyrEdgeCurve* curve = nullptr;
  bool isKnown;
};

}  // namespace

// Tries three explanations for each free end, the strongest first: it comes from the guide's end,
// it lies on the border, it is at the right distance. The codes of the last two become
// VyrExtremityOnBorder, while an image keeps its code. The code vectors need a place for each wire
// of parallel.raw.
bool NewSearchEquivExt(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support, VyrWireTopOp& wireOperator,
                       VyrScratch<VyrBody>& origins, VyrRawCollint& invalidWires) {
  VyrTopData data(run.configuration);
  const auto* const guide = static_cast<const VyrWire*>(parallel.guide->GetDomain(1));
  const OffsetEnd guideEnds[2] = {ReadOffsetEnd(guide, true, run.law, run.GetMappings(parallel)),
                                  ReadOffsetEnd(guide, false, run.law, run.GetMappings(parallel))};
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support, border, 1, support->GetDomain(1));

  std::vector<VyrWireEndRecord> ends;
  VyrWireEndsOperator(run.factory, &data, parallel.raw).GetFreeEnds(ends);
  // A start that only the border explains is that of the first wire, an end that of the last one.
  parallel.start = parallel.end = 1;
  // Once an image is found for a side, the weaker explanations no longer move its holder, whatever
  // the order of the records.
  bool isImage[2] = {false, false};
  VyrUnfinishedBody feet(run.factory);
  std::vector<int> unexplained;
  constexpr double kBeside = 5;  // in resolutions: so far the border may cut a parallel off beside its end
  for (const VyrWireEndRecord& record : ends) {
    const OffsetEnd& guideEnd = guideEnds[record.end];
    int& holder = record.end ? parallel.end : parallel.start;
    const Origin origin(wireOperator, record.vertex);
    // The curves are compared first because IsAt looks only at parameters.
    if (origin.curve == guideEnd.edge->GetCurve() && origin.IsAt(guideEnd, kBeside * run.resolution)) {
      holder = record.wire;
      isImage[record.end] = true;
      continue;
    }
    if (IsOnBorder(record.vertex, support, border, true)) {
      // For the end the highest wire number wins: ends on the border in wires 3 and 2 leave 3. For
      // the start nothing moves, and it stays at 1.
      if (record.end && !isImage[1]) holder = std::max(holder, record.wire);
    } else if (IsAtDistance(record.vertex, guideEnd, run.factory, data, support)) {
      if (!isImage[record.end]) holder = record.wire;
    } else {
      unexplained.push_back(record.wire);
      origin.AddTo(feet.Get(), data);
      continue;
    }
    (record.end ? parallel.endCodes : parallel.startCodes)[record.wire - 1] = VyrExtremityOnBorder;
  }

  const int nbWires = parallel.raw->GetNbDomains();
  // Wires are named invalid only when there are several and none of their ends is joined to
  // another: 3 wires must give 6 free ends.
  if (static_cast<int>(ends.size()) == 2 * nbWires && nbWires >= 2) {
    for (const int invalid : unexplained) {
      VyrKroOutput::GetOut() << "Le domaine : " << invalid << " n'est pas Valide\n";
      // A wire with both ends unexplained stands twice in the list, but goes into invalidWires
      // once.
      if (!invalidWires.Locate(invalid)) invalidWires.Append(invalid);
    }
  }
  if (unexplained.empty()) return true;
  origins.Replace(feet.Keep());
  return false;
}

// Unlike NewSearchEquivExt, it goes through the ends of the wires themselves, writes no codes and
// leaves start and end as they came when nothing fits. If several wires fit, the last one holds
// the image.
bool SearchEquivExt(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support, VyrWireTopOp& wireOperator,
                    VyrScratch<VyrBody>& origins) {
  VyrTopData data(run.configuration);
  const auto* const guide = static_cast<const VyrWire*>(parallel.guide->GetDomain(1));
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support, border, 1, support->GetDomain(1));

  const int nbWires = parallel.raw->GetNbDomains();
  const auto getEnd = [&](int i, int side) {
    VyrVertex* ends[2] = {nullptr, nullptr};
    parallel.raw->GetDomain(i)->GetExtremities(ends[0], ends[1]);
    return ends[side];
  };
  // Another wire goes on there.
  const auto goesOn = [&](int i, int side) {
    for (int k = 1; k <= nbWires; ++k) {
      // An end is continued by a start and a start by an end, hence the opposite side of the other
      // wire.
      const VyrVertex* const other = k == i ? nullptr : getEnd(k, 1 - side);
      if (other && other->GetMathPoint().DistanceTo(getEnd(i, side)->GetMathPoint()) < run.resolution) return true;
    }
    return false;
  };
  VyrUnfinishedBody feet(run.factory);
  bool isExplained = true;
  for (const int side : {0, 1}) {
    const OffsetEnd guideEnd = ReadOffsetEnd(guide, side == 0, run.law, run.GetMappings(parallel));
    int& holder = side ? parallel.end : parallel.start;
    for (int i = 1; i <= nbWires; ++i) {
      VyrVertex* const vertex = getEnd(i, side);
      if (!vertex) {
        // A wire without this vertex has no free end to explain and is taken as the holder.
        holder = i;
        continue;
      }
      const Origin origin(wireOperator, vertex);
      if (origin.curve == guideEnd.edge->GetCurve() && origin.IsAt(guideEnd, run.resolution)) {
        // Tested before the border, since an end that comes from the guide's end must become the
        // holder even if it also lies on the border.
        holder = i;
      } else if (IsOnBorder(vertex, support, border, false) || goesOn(i, side)) {
        // Here the end is explained, yet says nothing about the guide's end, so the holder does
        // not change.
        continue;
      } else if (IsAtDistance(vertex, guideEnd, run.factory, data, support)) {
        holder = i;
      } else {
        // The search goes on after a failure, so that feet gathers the other unexplained ends too.
        isExplained = false;
        origin.AddTo(feet.Get(), data);
      }
    }
  }
  if (!isExplained) origins.Replace(feet.Keep());
  return isExplained;
}
