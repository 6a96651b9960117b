/*
 * Builds the wires parallel to a guide, either as one straight line or from ribs that the inits
 * compute. Run tries the straight case first; otherwise it collects the ribs, trims each against
 * the earlier ones, exports their parts into body_ and joins wires across gaps. twistedEdges_
 * holds one entry per exported domain, in the order of the domains, while wires_ leaves out
 * points, so additions and removals must keep these in step with body_. A run that freezes removes
 * the ribs at its end; ReportVertex then finds the guide's edge only in the straight case.
 */
#include "VyrWireTopOp.h"

#include <utility>

#include "CreateBorder.h"
#include "GapBridges.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrParallelInitBase.h"
#include "VyrParallelRib.h"
#include "VyrTopData.h"
#include "VyrTopOperator.h"
#include "VyrTopRibGeoNuplet.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupport.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

// The cast is unchecked, so the inits given to this operator must be of this class. Inits and ribs
// are numbered from 1.
VyrParallelInitBase* GetInit(const VyrRibTopOp& op, int i) {
  return static_cast<VyrParallelInitBase*>(op.GetRibInit(i));
}

VyrParallelRib* GetParallelRib(const VyrRibTopOp& op, int i) {
  return static_cast<VyrParallelRib*>(op.GetRib(i));
}

// Either bit is enough: a nuplet that is confused on support 2 continues a run just as one inside
// does.
bool IsInnerOrConfused(const VyrTopRibNuplet& nuplet) {
  return nuplet.GetSolType(2, nullptr) & (VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused);
}

// A rib that started later may grow over one that could not come to meet it. What that one holds stays its own. The
// nuplets with which the rib began, from the first to the last, lie apart from all others.
void LeaveToOthers(const VyrRibTopOp& op, VyrParallelRib& rib, const VyrTopRibNuplet* first,
                   const VyrTopRibNuplet* last) {
  // Only ribs before this one in the operator's list are asked. The loop ends at the rib itself,
  // so it must have been appended already.
  const auto isHeldBefore = [&](VyrTopRibNuplet* nuplet) {
    for (int i = 1; op.GetRib(i) != &rib; ++i) {
      VyrTopRib* const other = op.GetRib(i);
      if (other->Contains(nuplet, nullptr, 0, other->GetStartOfRib(), other->GetEndOfRib(), nullptr, false))
        return true;
    }
    return false;
  };
  // Each end is trimmed by itself, the last one first. Trimming stops at the rib's own nuplet, at
  // one that no earlier rib holds, or when a single nuplet is left.
  for (const int direction : {1, -1}) {
    const VyrTopRibNuplet* const own = direction > 0 ? last : first;
    while (rib.GetStartOfRib() < rib.GetEndOfRib() && rib.GetEndNuplet(direction) != own &&
           isHeldBefore(rib.GetEndNuplet(direction))) {
      // One step inwards: an end at 9 goes to 8 with direction 1, a start at 2 goes to 3 with
      // direction -1.
      rib.SetEndOfRib(rib.GetEndNupletIndex(direction) - direction, direction);
    }
  }
}

// The edge of a wire on which a vertex lies.
struct Place {
  // Both count from 1, as the body and the wire do.
  int domain = 0, position = 0;
  VyrEdge* edge = nullptr;
  VyrCrvParam at;
  bool isStart = false;
};

// The first edge in the order of domains and cells wins. An edge counts if the vertex is one of
// its ends or has a parameter within its limits; if there is none, this throws.
Place FindPlace(const VyrBody& body, const VyrListPtrVyrWire& wires, const VyrVertex* vertex) {
  Place place;
  for (place.domain = 1; place.domain <= body.GetNbDomains(); ++place.domain) {
    const auto* const wire = VyrAs<const VyrWire>(body.GetDomain(place.domain));
    if (!wire) continue;
    for (place.position = 1; place.position <= wire->GetNbCells(); ++place.position) {
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell(place.position));
      place.isStart = edge->GetStartVertex() == vertex;
      const bool isEnd = place.isStart || edge->GetEndVertex() == vertex;
      // Asked even for an end, because it fills the parameter that ReportVertex converts later.
      // For an end, a failure here does not rule the edge out.
      const bool isOnCurve = vertex->GetParamOnEdge(edge, place.at);
      if (!isEnd && !(isOnCurve && edge->GetLimits().IsContaining(place.at))) continue;
      // This leaves only the current wire; the search goes on with the next domain.
      if (!wires.Locate(wire)) break;
      place.edge = edge;
      return place;
    }
  }
  throw QuillonInternalError(QuillonFault::Inconsistent);
}

// Wires that may go on from one another, found by their starts.
class OpenWires {
public:
  // In a ring wires may touch, and one may close.
  OpenWires(const VyrBody& body, const GapBridges& gaps, bool isRing) : gaps_(gaps), isRing_(isRing) {
    std::vector<VyrMathBox> starts;
    for (VyrDomain* const domain : VyrDomainsOf(&body)) {
      auto* const wire = VyrAs<VyrWire>(domain);
      if (!wire || wire->IsClosed()) continue;
      const VyrMathPoint start = GapBridges::GetEndPoint(wire, true);
      wires_.push_back(wire);
      // Filled together with wires_, so that an index found by the tree is also the index of the
      // wire.
      starts.emplace_back(start, start);
    }
    tree_ = VyrBoxTree(starts);
  }
  // The nearest one that starts where the wire ends, which is found only once. Null: none, or the wire is closed.
  VyrWire* TakeNext(const VyrWire* wire) {
    if (wire->IsClosed()) return nullptr;
    const VyrMathPoint end = GapBridges::GetEndPoint(wire, false);
    // Points at the slot, not at the wire, so that the slot can be emptied when its wire is handed
    // out.
    VyrWire** next = nullptr;
    double least = 0;
    // A wire that crosses a gap first may have moved its start by so much.
    for (const int i : tree_.Find({end, end}, 2 * gaps_.GetLongestWay())) {
      VyrWire*& other = wires_[i];
      // An empty slot is a wire already taken. Closedness is asked again, as a wire may have been
      // closed since the start was stored. Its own start counts only in a ring.
      if (!other || other->IsClosed() || (other == wire && !isRing_)) continue;
      const double way = gaps_.GetWayTo(wire, other, isRing_);
      // A negative way rules the wire out. Of two equally near ones the first found stays.
      if (way < 0 || (next && way >= least)) continue;
      next = &other;
      least = way;
    }
    return next ? std::exchange(*next, nullptr) : nullptr;
  }

private:
  // Held by reference, so the gaps must outlive this object.
  const GapBridges& gaps_;
  bool isRing_;
  std::vector<VyrWire*> wires_;
  VyrBoxTree tree_;
};

}  // namespace

VyrWireTopOp::VyrWireTopOp(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrKroJournalList* journal,
                           VyrBody* creationBody)
    : VyrRibTopOp(configuration, journal, creationBody), factory_(factory) {
  SetCleanLoopExtensionsOnly(true);
}

void VyrWireTopOp::ThrowIfInterrupted(int, int) {
  VyrHostedRun::Ask();
}

// After a run that froze, the ribs and inits are cleaned here a second time, so CleanUp and
// CleanBodies of an init must bear being repeated.
VyrWireTopOp::~VyrWireTopOp() {
  SpecificCleanUp();
  CleanBodies();
  if (factory_) factory_->Remove(outsideTracks_);
}

void VyrWireTopOp::Run(int freeze) {
  ResetMaxTag(1);
  runMode_ = freeze;
  CheckBodies();
  if (!CreateStraightParallel()) {
    // Zero nuplets to export or no domain made ends the run here, before the body is completed.
    // CrossGaps can therefore count on a first rib.
    if (!ComputeParallelRibbon() || !CreateWireParallel()) return;
    CrossGaps();
    CleanUnusedNupletsFromRibbons();
  }
  if (!freeze) return;
  SpecificCleanUp();
  VyrTopOperator::CleanNewerUnused(body_);
  VyrTopData data(GetSoftwareConfiguration());
  body_->Completed(1, "VyrWireTopOp", &data);
  CleanBodies();
}

// Only a single init can offer this short way. Without a line it returns false before touching
// body_, and Run goes on with ribs.
bool VyrWireTopOp::CreateStraightParallel() {
  if (GetNbRibInits() == 1) straight_ = GetInit(*this, 1)->FindStraightParallel();
  if (!straight_.line) return false;
  auto* const curve = static_cast<VyrEdgeCurve*>(straight_.line->GetTrack(1));
  VyrEdge* const edge = body_->CreateEdge(curve);
  VyrEdgeBorder border;
  border.pcurve = curve->GetPCurve(straight_.face->GetSurface());
  CreateBorder(body_, GetSoftwareConfiguration(), edge, border);
  VyrLyingLink link;
  link.support = straight_.face;
  link.place = border.pcurve;
  edge->GetLyingLinks().Add(link);

  // It runs along the guide's curve.
  short inWire = 1, onCurve = 1;
  auto* const guide = static_cast<VyrEdge*>(straight_.guide->GetCell(1, &inWire));
  guide->GetCurve(&onCurve);
  VyrWire* const wire = body_->CreateWire();
  // The product of both orientations: a guide edge reversed in its wire but not on its curve gives
  // -1, one reversed on both gives 1.
  wire->AddCell(edge, static_cast<short>(inWire * onCurve));
  wires_.Append(wire);
  body_->AddDomain(wire, 3);
  // The empty entry keeps the list in step with the domain just added.
  twistedEdges_.emplace_back();
  if (VyrKroJournalList* const journal = GetJournal()) {
    journal->ReportCreation({guide}, edge);
    for (const int end : {0, 1}) journal->ReportCreation({straight_.guide->GetVertex(end)}, wire->GetVertex(end));
  }
  return true;
}

void VyrWireTopOp::CheckBodies() {
  for (int i = 1; i <= GetNbRibInits(); ++i) GetInit(*this, i)->CheckBodies();
}

void VyrWireTopOp::CleanBodies() {
  for (int i = 1; i <= GetNbRibInits(); ++i) GetInit(*this, i)->CleanBodies();
}

void VyrWireTopOp::CleanUnusedNupletsFromRibbons() {
  for (int i = 1; i <= GetNbRib(); ++i) GetRib(i)->RemoveUnusedNuplets(0, true, true);
}

void VyrWireTopOp::SpecificCleanUp() {
  while (GetNbRib()) RemoveRibbon(GetRib(1));
  // Cleared only after the loop above has emptied the operator's list, which holds plain pointers
  // to the ribs owned here.
  splitRibs_.clear();
  for (int i = 1; i <= GetNbRibInits(); ++i) GetInit(*this, i)->CleanUp();
}

// Goes through the inits in order and runs each when its first rib is needed; lastFinishedInit_
// counts those that have no rib left. Null means that all are used up or that a Run failed, which
// also ends the series.
VyrParallelRib* VyrWireTopOp::GetNextParallelRib() {
  while (lastFinishedInit_ < GetNbRibInits()) {
    VyrParallelInitBase* const init = GetInit(*this, lastFinishedInit_ + 1);
    if (!init->Done()) {
      if (!init->Run()) return nullptr;
      init->SetDone(true);
    }
    if (VyrTopRib* const rib = init->GetNextRib()) return static_cast<VyrParallelRib*>(rib);
    ++lastFinishedInit_;
  }
  return nullptr;
}

int VyrWireTopOp::ComputeParallelRibbon() {
  while (VyrParallelRib* const rib = GetNextParallelRib()) {
    Append(rib);
    // Read before PrepareExport, which may move the ends: LeaveToOthers must know the nuplets with
    // which the rib began. Append comes earlier still, since that function looks for the rib in
    // the list.
    const VyrTopRibNuplet *const first = rib->GetEndNuplet(-1), *const last = rib->GetEndNuplet(1);
    rib->PrepareExport();
    LeaveToOthers(*this, *rib, first, last);
  }
  for (int i = 1; i <= GetNbRib(); ++i) {
    // The caller needs only zero or not, so the first count found is enough.
    if (const int count = GetParallelRib(*this, i)->GetNbNupletsToExport()) return count;
  }
  return 0;
}

// Gives each further inner run behind the end of the rib a rib of its own. With 10 nuplets, the
// end at 4 and 6 to 8 inner, found becomes 6 and length 3; the new rib holds 6 to 10 as 1 to 5 and
// ends at 3. The search then goes on in it from 4.
void VyrWireTopOp::SplitRib(VyrParallelRib* rib) {
  // At this level no nuplet stops the search, so found passes the last one and the rib is only
  // cleaned, not split.
  const bool isOrdered = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_OrderedNuplets);
  for (;;) {
    const int last = rib->GetSize();
    int found = rib->GetEndOfRib() + 1;
    while (found <= last && (isOrdered || !IsInnerOrConfused(*rib->GetNuplet(found)))) ++found;
    if (found > last) break;
    int length = 1;
    while (found + length <= last && IsInnerOrConfused(*rib->GetNuplet(found + length))) ++length;
    splitRibs_.push_back(std::make_unique<VyrParallelRib>(rib->GetMacroTool()));
    VyrParallelRib* const rest = splitRibs_.back().get();
    // Copied before the old rib is cleaned below, as the nuplets behind its end are still needed
    // here.
    rest->DuplicateContents(rib, found, last);
    rest->SetStartOfRib(1);
    rest->SetEndOfRib(length, 1);
    Append(rest);
    rib->RemoveUnusedNuplets(0, true, true);
    rib = rest;
  }
  rib->RemoveUnusedNuplets(0, true, true);
}

// Wire and point are both created first, because only MakeWireEdges tells which is needed: no
// edges means a point. The other one is removed from the factory again.
VyrDomain* VyrWireTopOp::ExportPart(VyrParallelRib& rib) {
  rib.InsertOutSide(outsideTracks_);
  VyrWire* const wire = body_->CreateWire();
  VyrVertexInVolume* const point = body_->CreateVertexDomain();
  const bool isPoint = rib.MakeWireEdges(GetJournal(), wire, point) == 0;
  VyrDomain* const kept = isPoint ? static_cast<VyrDomain*>(point) : wire;
  factory_->Remove(isPoint ? static_cast<VyrDomain*>(wire) : point);
  if (!isPoint) wires_.Append(wire);
  body_->AddDomain(kept, 3);
  const VyrRawCollint* const twisted = rib.GetWireNupletIndices();
  // Points get an entry too, though not one in wires_, so that a position in body_ always finds
  // its own entry.
  twistedEdges_.push_back(twisted ? *twisted : VyrRawCollint());
  return kept;
}

VyrDomain* VyrWireTopOp::CreateWireParallel() {
  // Counted before splitting: the ribs that SplitRib appends are already split and need no second
  // pass. The export loop below asks for the count anew and so includes them.
  const int nbRibs = GetNbRib();
  if (nbRibs && !outsideTracks_) outsideTracks_ = factory_->CreateBody();
  // The first init decides for all ribs.
  if (nbRibs && GetInit(*this, 1)->GetTypeOfTool() == 1) {
    for (int i = 1; i <= nbRibs; ++i) SplitRib(GetParallelRib(*this, i));
  }
  VyrDomain* last = nullptr;
  for (int i = 1; i <= GetNbRib(); ++i) {
    VyrParallelRib* const rib = GetParallelRib(*this, i);
    rib->InitExportIndex(1);
    while (rib->NextWire(1)) last = ExportPart(*rib);
    // Once more after the last wire; a rib that exports no wire gets its only call here.
    rib->InsertOutSide(outsideTracks_);
  }
  return last;
}

// Lets each wire take over the one that starts nearest to its end, until none follows or it meets
// its own start. A closed first support domain allows this even without gaps.
void VyrWireTopOp::CrossGaps() {
  const VyrTopRibMacroTool& macroTool = *GetRib(1)->GetMacroTool();
  const GapBridges gaps(factory_, macroTool.GetSupportBody(2), GetJournal());
  const bool isRing = macroTool.GetSupportDomain(1)->IsClosed();
  if (!gaps && !isRing) return;
  const auto drop = [this](int position) {
    auto* const wire = static_cast<VyrWire*>(body_->GetDomain(position));
    wires_.RemoveValue(wire);
    twistedEdges_.erase(twistedEdges_.begin() + position - 1);
    body_->RemoveDomain(wire, 1);
  };
  if (gaps) {
    // Backwards, so that a drop does not shift the positions still to be looked at.
    for (int i = body_->GetNbDomains(); i >= 1; --i) {
      if (gaps.IsRepeated(body_, i)) drop(i);
    }
    gaps.DropRepeated(body_, twistedEdges_);
    gaps.MeetInGaps(body_, twistedEdges_);
  }
  // Built only after the wires have met in the gaps, because it stores their starts once.
  OpenWires open(*body_, gaps, isRing);
  for (int i = 1; i <= body_->GetNbDomains(); ++i) {
    auto* const wire = VyrAs<VyrWire>(body_->GetDomain(i));
    if (!wire) continue;
    bool closes = wire->IsClosed(), isJoined = false;
    while (VyrWire* const other = closes ? nullptr : open.TakeNext(wire)) {
      isJoined = true;
      // Its own start was the nearest, so the wire closes and nothing is joined.
      closes = other == wire;
      if (closes) break;
      int next = 1;
      while (body_->GetDomain(next) != other) ++next;
      // Must come before the drop, which erases the entry that is read here.
      GapBridges::Join(wire, twistedEdges_[i - 1], other, twistedEdges_[next - 1]);
      drop(next);
      // Dropping an earlier domain moves this wire down: with i at 3 and next at 1 it now stands
      // at 2, and i has to follow.
      if (next < i) --i;
    }
    // Without gaps, only wires that were joined or closed by the loop need this.
    if (gaps || isJoined) gaps.Cross(body_, wire, twistedEdges_[i - 1], closes);
  }
  // What is left in a gap that another wire has crossed is no part of its own.
  for (int i = body_->GetNbDomains(); gaps && i >= 1 && body_->GetNbDomains() > 1; --i) {
    // The loop ends with one domain left, so the body is not emptied here. Points and closed wires
    // stay.
    auto* const wire = VyrAs<VyrWire>(body_->GetDomain(i));
    if (wire && !wire->IsClosed() && gaps.IsInGap(wire)) drop(i);
  }
}

// The number is the domain's position from 1. The indices are appended to what the list holds; a
// number out of range adds nothing.
void VyrWireTopOp::GetTwistedEdges(int wire, VyrRawCollint* edges) {
  if (edges && wire >= 1 && wire <= static_cast<int>(twistedEdges_.size())) edges->Append(twistedEdges_[wire - 1]);
}

// Outputs are filled as far as the way leads: domain and edge first, then the guide's edge if a
// rib touches the vertex or the line is straight, and the parameter last. What is not reached
// stays as the caller set it, but domain and edge become 0 at once.
void VyrWireTopOp::ReportVertex(VyrVertex* vertex, int& domain, int& edge, VyrCrvParam& parameter,
                                VyrEdgeCurve** edgeCurve, VyrEdge** track, VyrVertex** trackEnd) {
  domain = edge = 0;
  if (VyrIsMissing({vertex, body_})) return;
  const Place place = FindPlace(*body_, wires_, vertex);
  domain = place.domain;
  edge = place.position;

  VyrTopRib* rib = nullptr;
  int support = 0, index = 0, orientation = 0;
  for (int i = 1; i <= GetNbRib() && !rib; ++i) {
    if (GetRib(i)->TouchRib(place.edge, vertex, support, index, orientation, 0)) rib = GetRib(i);
  }
  if (!rib && !straight_.line) return;
  const VyrTopRibNuplet* const nuplet = rib ? rib->GetNuplet(index) : nullptr;
  auto* const source = VyrAs<VyrEdge>(nuplet ? nuplet->GetTrack(1) : straight_.guide->GetCell(1));
  VyrEdgeCurve* const sourceCurve = source ? source->GetCurve() : nullptr;
  if (edgeCurve) *edgeCurve = sourceCurve;
  if (track) *track = source;
  if (track && trackEnd) {
    *trackEnd = !source ? nullptr : place.isStart ? source->GetStartVertex() : source->GetEndVertex();
  }
  if (!sourceCurve || place.at.IsUnset()) return;
  VyrCrvParam to;
  if (!nuplet) {
    straight_.line->ReportParam(1, place.at, 0, to);
  } else {
    VyrTopRibGeoNuplet* const geo = nuplet->GetGeoNuplet();
    // Supports count from 1 but geometric tracks from 0: support 2 is track 1, and the guide is
    // track 0.
    const int on = support - 1;
    // A parameter can be carried over only from curve to curve.
    if (geo->GetTrackDimension(on) != 1 || geo->GetTrackDimension(0) != 1) return;
    // The parameter goes from the edge's curve to the rib's track, from there to the guide's
    // track, and at last to the curve of the guide's edge.
    VyrCrvParam from = place.edge->GetCurve()->ConvertParam(place.at, static_cast<VyrCurve*>(geo->GetTrack(on)));
    if (from.IsUnset()) return;
    geo->GetPointOnTrack(on, from, 0, to);
  }
  parameter = sourceCurve->ConvertParam(to, sourceCurve);
}
