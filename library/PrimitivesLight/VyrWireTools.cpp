/*
 * Copies an open wire into a new body and joins the edges of a curve to it, at an end or in place
 * of an end edge. The place and the matching curve end are found on the old wire first, so
 * unsuitable input throws before anything is copied. The curve then becomes a wire in a body of
 * its own, whose edges move over before the two joining vertices are merged. Until that has run,
 * newVertex_ is still the vertex of the old wire.
 */
#include "VyrWireTools.h"

#include "PrimitiveFactories.h"
#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeometryKeeper.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroVersionLevels.h"
#include "VyrPoint.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopWireExtr.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
VyrTopOpIntError BadTopology() {
  return VyrTopOpIntError(15, "TopOpIntBadTopology");
}
}  // namespace

VyrWireTools::VyrWireTools(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex, VyrCurve* curve,
                           VyrEdge* replaced)
    : VyrTopOperator(factory, data),
      wireBody_(wire),
      vertex_(vertex),
      curve_(curve),
      replaced_(replaced),
      newVertex_(vertex) {}

int VyrWireTools::RunOperator() {
  if (VyrIsMissing({wireBody_, vertex_, curve_})) return 0;
  const VyrGeometryKeeper input({curve_});
  VyrUnfinishedBody result(GetFactory());
  Extend(result.Get());
  // Reached only when Extend has not thrown, so a half-built body never becomes the result.
  SetResult(result.Keep());
  return 0;
}

// ---- Where

VyrWireTools::Place VyrWireTools::FindPlace() const {
  if (wireBody_->GetNbDomains() != 1 || wireBody_->GetDomain(1)->GetDimension() != 1) throw BadTopology();
  const auto* const wire = static_cast<const VyrWire*>(wireBody_->GetDomain(1));
  // Edges count from 1 and vertices from 0: a wire of three edges has vertices 0 to 3, and edge 3
  // runs between vertices 2 and 3.
  const int count = wire->GetNbCells(), rank = wire->GetVertexPosition(vertex_);
  if (count == 0 || wire->IsClosed()) throw BadTopology();
  const auto edge = [&](int i) { return static_cast<VyrEdge*>(wire->GetCell(i)); };
  if (!replaced_) {
    if (rank == 0) return {true, 1, edge(1), vertex_};
    // Behind three edges the new one gets position 4; in front it gets 1 and pushes the others
    // back.
    if (rank == count) return {false, count + 1, edge(count), vertex_};
    throw BadTopology();
  }
  const int position = wire->GetPosition(replaced_);
  // With a single edge its position cannot tell the side, so the rank of the vertex that stays
  // decides.
  const bool isAtStart = count == 1 ? rank == 0 : position == 1;
  // With several edges the vertex must stay in the wire when the edge goes.
  const bool fits = count == 1 ? position == 1 && rank >= 0
                               : (position == 1 && rank == 1) || (position == count && rank == count - 1);
  if (!fits) throw BadTopology();
  VyrVertex *start = nullptr, *end = nullptr;
  replaced_->GetVertices(start, end);
  // The end opposite the kept vertex moves away. For edge 3 of three, vertex 2 stays and vertex 3
  // is the far end.
  return {isAtStart, position, replaced_, start == vertex_ ? end : start};
}

short VyrWireTools::FindCurveEnd() const {
  const double resolution = GetFactory()->GetResolution();
  const VyrCrvLimits limits = curve_->GetLimits();
  const VyrMathPoint start = curve_->EvalPoint(limits.GetLow()), end = curve_->EvalPoint(limits.GetHigh());
  const VyrPoint* const point = vertex_->GetPoint();
  for (int i = 1; point && i <= point->GetNbPoints(); ++i) {
    const VyrMathPoint at = point->GetPoint(i)->GetMathPoint();
    // The end is tried before the start, so a closed curve, where both match, answers 1. A vertex
    // without a point matches nothing and throws.
    if (end.DistanceTo(at) < resolution) return 1;
    if (start.DistanceTo(at) < resolution) return -1;
  }
  throw BadTopology();
}

// ---- The new body

void VyrWireTools::Extend(VyrBody* result) {
  const Place place = FindPlace();
  const short curveEnd = FindCurveEnd();
  VyrTopData data = *GetTopData();

  vertex_->Touch(wireBody_);
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(result->CreateSmartDuplicator(wireBody_, &data));
  copies->TransferTouch(1);
  copies->Run();
  auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
  // From here on the work is done on the images in the copy, as vertex_ and replaced_ belong to
  // the old wire.
  newVertex_ = static_cast<VyrVertex*>(copies->GetImage(vertex_));
  if (replaced_) {
    VyrCell* const image = copies->GetImage(replaced_);
    // Reported while the image still exists, before it leaves the wire and is removed.
    if (GetJournal()) GetJournal()->ReportDeletion({image});
    wire->RemoveCell(image);
    GetFactory()->Remove(image, 0);
  }

  const bool reportsProperly =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_WireTools_WriteProperJournal);
  // At the newer level the wire maker gets no journal and Report writes the modifications itself.
  // Below it, the maker writes to the journal and Report adds only the copy.
  VyrTopData curveData(GetSoftwareConfiguration(), reportsProperly ? nullptr : GetJournal());
  const std::unique_ptr<VyrTopWireExtr> maker(
      VyrCreateTopOldWire(GetFactory(), &curveData, 1, &curve_, nullptr, nullptr));
  if (!maker) throw VyrTopOpInError("TopOpInNull");
  maker->SetFreezeMode(VyrBodyFreezeOff);
  maker->Run();
  VyrBody* const made = maker->GetResult();
  const auto* const added = static_cast<const VyrWire*>(made->GetDomain(1));
  const int count = added->GetNbCells();
  VyrVertex* const joining = added->GetVertex(curveEnd == 1 ? count : 0);
  otherVertex_ = added->GetVertex(curveEnd == 1 ? 0 : count);

  // A closed curve brings two edges.
  const bool takesWholeWire = replaced_ && wire->GetNbCells() == 0;
  // The new edges must lead to the vertex at the start of a wire and away from it at the end. A
  // curve that ends at the start vertex (1) therefore keeps its sense, and one that starts there
  // (-1) is turned. When the only edge was replaced, the kept vertex becomes the outer end of the
  // new piece, and the rule is reversed.
  const short sense = static_cast<short>(place.isAtStart == takesWholeWire ? -curveEnd : curveEnd);
  for (int i = 0; i < count; ++i) {
    short own = 1;
    // Turned edges come in reverse order with their orientations flipped: of two edges, the second
    // is added first.
    VyrCell* const edge = added->GetCell(sense == 1 ? i + 1 : count - i, &own);
    wire->AddCell(edge, static_cast<short>(own * sense), place.position + i);
  }
  VyrTopologicalOperator(GetFactory(), &curveData, result).MergeVertices(newVertex_, joining);
  // The merge keeps newVertex_, so a closed curve must not leave otherVertex_ pointing to the
  // vertex merged into it.
  if (otherVertex_ == joining) otherVertex_ = newVertex_;
  // Fetched before the helper body goes, because its wire cannot be asked afterwards.
  VyrCell* const first = added->GetCell(1);
  GetFactory()->Remove(made);
  CleanNewerUnused(result);
  Report(result, place, first, reportsProperly);
  result->Completed();
}

void VyrWireTools::Report(VyrBody* result, const Place& place, VyrCell* made, bool isProper) {
  VyrKroJournalList* const journal = GetJournal();
  if (!journal) return;
  journal->ReportCopy(VyrKroJournal::CopyOfOtherBody, wireBody_, result);
  if (!isProper) return;
  const bool tellsEnds = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Sweep_ExtrapolateReportV3);
  journal->Report(VyrKroJournal::Modification, {place.endEdge}, {made});
  // The number tells which end moved: 2 for the end of the wire at the newer level, otherwise 1.
  journal->Report(VyrKroJournal::Modification, {place.farEnd}, {otherVertex_},
                  new VyrKroJournalInfo(tellsEnds && !place.isAtStart ? 2 : 1));
}
