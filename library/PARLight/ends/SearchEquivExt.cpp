#include <algorithm>

#include "HybridFactories.h"
#include "ParallelImages.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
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
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelUtili.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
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

OffsetEnd ReadOffsetEnd(const VyrWire* wire, bool isStart, const VyrLaw* law, VyrLaw** mappings) {
  OffsetEnd end;
  end.position = isStart ? 1 : wire->GetNbCells();
  short orientation = 1;
  end.edge = static_cast<VyrEdge*>(wire->GetCell(end.position, &orientation));
  VyrCrvParam first, last;
  end.edge->GetEndParams(first, last);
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
  if (std::abs(place.DistanceTo(end.point) - end.offset) >= resolution) return false;
  if (end.offset < resolution) return true;
  VyrCurve* circle = factory->CreateCircle(VyrMathPlane(end.point, end.tangent), end.offset);
  const VyrScratch<VyrBody> wire(factory, VyrCreateWire(factory, &data, 1, &circle, nullptr, nullptr));
  const std::unique_ptr<VyrHybIntersect> cut(VyrCreateTopIntersect(factory, &data, wire.Get(), support));
  cut->Run();
  const VyrScratch<VyrBody> places(factory, cut->GetResult());
  if (!places.Get()) return false;
  const VyrScratch<VyrBody> point(factory, VyrCreateVertex(factory, &data, factory->CreateCartesianPoint(place)));
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(factory, &data, point.Get(), places.Get(), VyrSkillBasic));
  const double distance = measure ? measure->GetDistance() : -1;
  return distance >= 0 && distance < resolution;
}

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
    isKnown = curve && !at.IsUnset();
  }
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

int NewSearchEquivExt(VyrTopData* topData, VyrBody* support, VyrLaw* law, VyrLaw** mappings, VyrBody* wire,
                      VyrBody* parallel, VyrWireTopOp* wireOperator, int& start, int& end, std::vector<int>& startCodes,
                      std::vector<int>& endCodes, VyrBody*& vertices, VyrDistanceTool*, VyrRawCollint* invalidWires) {
  start = end = 0;
  vertices = nullptr;
  if (VyrIsMissing({topData, support, wire, wireOperator})) return 99;
  if (!parallel) return 4;
  const auto* const guide = VyrAs<VyrWire>(wire->GetDomain(1));
  if (VyrIsMissing({guide})) return 99;
  VyrGeoFactory* const factory = support->GetFactory();
  const double resolution = factory->GetResolution();
  VyrTopData data(topData->GetSoftwareConfiguration());
  const OffsetEnd guideEnds[2] = {ReadOffsetEnd(guide, true, law, mappings),
                                  ReadOffsetEnd(guide, false, law, mappings)};
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support, border, 1, support->GetDomain(1));

  std::vector<VyrWireEndRecord> ends;
  VyrWireEndsOperator(factory, &data, parallel).GetFreeEnds(ends);
  // A start that only the border explains is that of the first wire, an end that of the last one.
  start = end = 1;
  bool isImage[2] = {false, false};
  VyrUnfinishedBody feet(factory);
  std::vector<int> unexplained;
  constexpr double kBeside = 5;  // in resolutions: so far the border may cut a parallel off beside its end
  for (const VyrWireEndRecord& record : ends) {
    const OffsetEnd& guideEnd = guideEnds[record.end];
    int& holder = record.end ? end : start;
    const Origin origin(*wireOperator, record.vertex);
    if (origin.curve == guideEnd.edge->GetCurve() && origin.IsAt(guideEnd, kBeside * resolution)) {
      holder = record.wire;
      isImage[record.end] = true;
      continue;
    }
    if (IsOnBorder(record.vertex, support, border, true)) {
      if (record.end && !isImage[1]) end = std::max(end, record.wire);
    } else if (IsAtDistance(record.vertex, guideEnd, factory, data, support)) {
      if (!isImage[record.end]) holder = record.wire;
    } else {
      unexplained.push_back(record.wire);
      origin.AddTo(feet.Get(), data);
      continue;
    }
    (record.end ? endCodes : startCodes)[record.wire - 1] = VyrExtremityOnBorder;
  }

  const int nbWires = parallel->GetNbDomains();
  if (invalidWires) {
    invalidWires->RemoveAll();
    if (static_cast<int>(ends.size()) == 2 * nbWires && nbWires >= 2) {
      for (const int invalid : unexplained) {
        VyrKroOutput::GetOut() << "Le domaine : " << invalid << " n'est pas Valide\n";
        if (!invalidWires->Locate(invalid)) invalidWires->Append(invalid);
      }
    }
  }
  if (unexplained.empty()) return 0;
  vertices = feet.Keep();
  return 1;
}

int SearchEquivExt(VyrTopData* topData, VyrBody* support, VyrLaw* law, VyrLaw** mappings, VyrBody* wire,
                   VyrBody* parallel, VyrWireTopOp* wireOperator, int& start, int& end, VyrBody*& vertices) {
  start = end = 0;
  vertices = nullptr;
  if (VyrIsMissing({topData, support, wire, wireOperator})) return 99;
  if (!parallel) return 4;
  const auto* const guide = VyrAs<VyrWire>(wire->GetDomain(1));
  if (VyrIsMissing({guide})) return 99;
  VyrGeoFactory* const factory = support->GetFactory();
  const double resolution = factory->GetResolution();
  VyrTopData data(topData->GetSoftwareConfiguration());
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support, border, 1, support->GetDomain(1));

  const int nbWires = parallel->GetNbDomains();
  const auto getEnd = [&](int i, int side) {
    VyrVertex* ends[2] = {nullptr, nullptr};
    parallel->GetDomain(i)->GetExtremities(ends[0], ends[1]);
    return ends[side];
  };
  // Another wire goes on there.
  const auto goesOn = [&](int i, int side) {
    for (int k = 1; k <= nbWires; ++k) {
      const VyrVertex* const other = k == i ? nullptr : getEnd(k, 1 - side);
      if (other && other->GetMathPoint().DistanceTo(getEnd(i, side)->GetMathPoint()) < resolution) return true;
    }
    return false;
  };
  VyrUnfinishedBody feet(factory);
  bool isExplained = true;
  for (const int side : {0, 1}) {
    const OffsetEnd guideEnd = ReadOffsetEnd(guide, side == 0, law, mappings);
    int& holder = side ? end : start;
    for (int i = 1; i <= nbWires; ++i) {
      VyrVertex* const vertex = getEnd(i, side);
      if (!vertex) {
        holder = i;
        continue;
      }
      const Origin origin(*wireOperator, vertex);
      if (origin.curve == guideEnd.edge->GetCurve() && origin.IsAt(guideEnd, resolution)) {
        holder = i;
      } else if (IsOnBorder(vertex, support, border, false) || goesOn(i, side)) {
        continue;
      } else if (IsAtDistance(vertex, guideEnd, factory, data, support)) {
        holder = i;
      } else {
        isExplained = false;
        origin.AddTo(feet.Get(), data);
      }
    }
  }
  if (isExplained) return 0;
  vertices = feet.Keep();
  return 1;
}
