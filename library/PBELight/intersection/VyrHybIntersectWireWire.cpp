/*
 * Intersects the wires of two bodies pair by pair. ComputeIntersections lists the wires of both
 * sides with their boxes and passes on only pairs whose boxes meet; the result of each such pair
 * goes to TakeIntersection. Places where curves touch are marked by an attribute on the geometry
 * during the computation, and CheckTangentDesignWire then turns these marks into a list of edges
 * and vertices for the warnings.
 */
#include "VyrHybIntersectWireWire.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrPolyTopOper.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrHybIntersectWireWire::VyrHybIntersectWireWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 VyrBody* body2)
    : VyrExtHybIntersect(factory, topData, body1, body2) {
  SetOperatorId(VyrOperatorId_IntersectWireWire.c_str());
}

const VyrString* VyrHybIntersectWireWire::GetOperatorId() {
  return &VyrOperatorId_IntersectWireWire;
}

int VyrHybIntersectWireWire::RunOperator() {
  RefuseAfterRun();
  // A missing body is no error here: the run ends with 0 before anything is activated.
  if (VyrIsMissing({body1ToIntersect_, body2ToIntersect_})) return 0;
  RunOnActivatedBodies([this] {
    ComputeIntersections();
    const bool warns = GetWarningMode() == VyrKroWarningOn;
    // The same condition makes ComputeIntersection ask for the marks. Both must change together,
    // or marks would be sought that were not set, or set and not collected.
    if (options_.tangentDesignMode || warns) CheckTangentDesignWire();
    CleanActivateBodies();
    MakeReport();
    // Older models were shown what the reduction to ends has left.
    const bool showsAll = IsAtLevel(VyrKroVersionLevel_Intersect_WarningObject);
    if (showsAll) ComputeWarningTangentDesignCells();
    if (options_.boundaryMode) ComputeBoundary();
    if (!showsAll) ComputeWarningTangentDesignCells();
  });
  FinishRun();
  return 0;
}

void VyrHybIntersectWireWire::ComputeIntersections() {
  const std::vector<Wire> first = GetWires(body1ToIntersect_, domain1ToIntersect_);
  // Without wires on the first side there can be no pair, so the boxes of the second side are not
  // computed.
  if (first.empty()) return;
  const std::vector<Wire> second = GetWires(body2ToIntersect_, domain2ToIntersect_);
  for (const Wire& a : first) {
    for (const Wire& b : second) {
      // The box test is a cheap sieve before the costly intersection. It allows for the tolerance,
      // so that wires that come close without their boxes overlapping are still compared. With 3
      // and 2 wires there are at most 6 calls.
      if (a.box.IsIntersecting(b.box, GetTolerance())) ComputeIntersection(a.wire, b.wire);
    }
  }
}

std::vector<VyrHybIntersectWireWire::Wire> VyrHybIntersectWireWire::GetWires(const VyrBody* body,
                                                                             VyrDomain* only) const {
  std::vector<Wire> wires;
  const auto add = [&](VyrDomain* domain) {
    // The entry goes in with an empty box first, which is then filled in place.
    wires.push_back({static_cast<VyrWire*>(domain), {}});
    domain->GetBoundingBox(wires.back().box);
  };
  // A chosen domain must be a wire and is then the only entry, as the loop below does not run.
  // Without one, the domains of the body are searched from 1, and those of another dimension are
  // passed over.
  if (only) add(RequireDimension(only, 1));
  for (int i = 1; !only && i <= body->GetNbDomains(); ++i) {
    if (body->GetDomain(i)->GetDimension() == 1) add(body->GetDomain(i));
  }
  return wires;
}

int VyrHybIntersectWireWire::ComputeIntersection(VyrWire* first, VyrWire* second) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) {
    out << " --- New Intersection Wire-Wire : Wire1 " << first->GetPersistentTag() << " Wire2 "
        << second->GetPersistentTag() << "\n";
  }
  VyrTopBooleanOperator& builder = *GetTopoOperator();
  const auto follows = static_cast<unsigned char>(options_.booleanWillFollow);
  const bool marksTangency = options_.tangentDesignMode || GetWarningMode() == VyrKroWarningOn;
  // The variant on a shell needs both the mode and a support. If either is missing, the wires are
  // intersected in the general way.
  const int count = TakeIntersection(
      options_.onShellMode && shellSupport_
          ? builder.IntersectWiresOnShell(shellSupport_, first, second, body1ToIntersect_, body2ToIntersect_, follows,
                                          marksTangency)
          : builder.IntersectWires(first, second, body1ToIntersect_, body2ToIntersect_, 0, marksTangency, follows, 1));
  if (IsDumpActive()) out << "      --- Nombre de Domaines solutions apres Intersect = " << count << "\n";
  return count;
}

// A cut that follows needs the marks too.
void VyrHybIntersectWireWire::CheckTangentDesignWire() {
  // The answer says whether the mark was there, whether or not it is taken off.
  const auto takeMark = [this](VyrGeometry* geometry) {
    VyrKroAttribute* const mark = geometry->GetAttribute(VyrKroAttrTangentCrvCrvWarning::_UAID);
    if (mark && !options_.booleanWillFollow) geometry->RemoveAttribute(mark);
    return mark != nullptr;
  };
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetTargetBody())) {
    if (!VyrIsMissing({edge->GetCurve()}) && takeMark(edge->GetCurve())) tangentDesignCells_.Append(edge);
  }
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(GetTargetBody())) {
    VyrPoint* const point = vertex->GetPoint();
    if (VyrIsMissing({point})) continue;
    // The loop does not stop at the first mark, so marks on the later points are found as well.
    for (int i = 1; i <= point->GetNbPoints(); ++i) {
      if (takeMark(point->GetPoint(i))) tangentDesignCells_.Append(vertex);
    }
  }
}

int VyrHybIntersectWireWire::RunPolyOperator() {
  return RunPolyIntersection(&VyrCreatePolyBodyIntersectWireTopOper,
                             [](VyrPolyTopOper& poly) { poly.SetConversionToExactResult(0); });
}
