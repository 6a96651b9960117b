/*
 * Turns a rib into wires one part at a time, a part being a range of nuplets numbered from 1 with
 * both ends included. The bounds are read with PartToExport and written with SetStartOfRib and
 * SetEndOfRib, so these calls pass the range from one step to the next. PrepareExport extends the
 * ribbon, NextWire settles and trims a run, and MakeWireEdges puts its tracks into a wire, or a
 * lone vertex into a volume, before GoToNextPart moves the range on. Removing a nuplet renumbers
 * those behind it, which is why the cleaning methods take the end by reference. Exported edges and
 * the positions of degenerate ones accumulate in members over successive calls.
 */
#include <algorithm>

#include "ParallelNuplets.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelRib.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// From the rib to wires: its usable runs are found one after the other, cleaned, and their tracks put into wires.

namespace {

constexpr int kFreeInBody = 3;  // location of a domain

// A track that is not an edge measures 0, so it falls below any positive gap it is compared with.
double GetTrackLength(const VyrTopRibNuplet& nuplet) {
  const auto* const edge = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  return edge ? edge->GetLength() : 0;
}

bool IsFoldedBack(const VyrTopRibNuplet& before, const VyrTopRibNuplet& nuplet, const VyrTopRibNuplet& after) {
  auto* const middle = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  // A neighbour turns back when it shares a vertex with the middle edge and the angle measured
  // there stays within the angular tolerance. No shared vertex means no fold.
  const auto turnsBack = [middle](const VyrTopRibNuplet& neighbour) {
    auto* const edge = VyrAs<VyrEdge>(neighbour.GetTrack(kRolling));
    VyrVertex* const joint = edge ? GetSharedVertex(middle, edge, 0, nullptr) : nullptr;
    double angle = 0;
    return joint && joint->GetContinuity(middle, edge, middle->GetTolerance().GetSharpnessAngle(), &angle) &&
           angle <= middle->GetTolerance().GetAngularTolerance();
  };
  // Testing middle first matters, because the lambda dereferences it. Both neighbours must turn
  // back: a fold on one side only does not count.
  return middle && turnsBack(before) && turnsBack(after);
}

// The parallel no longer cuts what it lay on.
void EndCutting(VyrTopRibNuplet& nuplet, VyrTopologicalOperator& op, VyrBody* shellBody) {
  VyrCell* const track = nuplet.GetTrack(kRolling);
  auto* const face = VyrAs<VyrFace>(op.GetCellSupport(track));
  VyrTopCutting::DesactivateCutting(track);
  if (VyrCell* const onGuide = nuplet.GetTrack(kGuide)) VyrTopCutting::DesactivateCutting(onGuide);
  if (!face) return;
  op.RecalculateTouched(face);
  // The links to the neighbouring nuplets are edges that other cells of the shell share, so those
  // cells are recalculated as well. The face itself was done just above and is left out.
  for (const int side : {-1, 1}) {
    const auto* const link = VyrAs<VyrEdge>(nuplet.GetLinkCell(side, kRolling));
    if (!link) continue;
    VyrListPtrVyrCell beside;
    link->GetBoundedCells(shellBody, beside);
    for (VyrCell* const cell : beside) {
      if (cell != face) op.RecalculateTouched(cell);
    }
  }
}

// The end of the parallel comes from that of the guide, or from where the guide's parallel meets a border.
void ReportEnd(VyrKroJournalList& journal, VyrTopRibNuplet& nuplet, int side, VyrEdge* guide) {
  VyrVertex* const vertex = nuplet.GetEndVertex(side, kRolling);
  if (!vertex) return;
  // A link on the guide is the better parent and is reported alone. Failing that, the vertex gets
  // two parents, the guide edge and the border it meets. With neither, nothing is reported.
  if (VyrCell* const onGuide = nuplet.GetContactLinkCell(side, kGuide, VyrTopRibPropagationNormal)) {
    journal.ReportCreation({onGuide}, vertex);
  } else if (VyrCell* const border = nuplet.GetContactLinkCell(side, kRolling, VyrTopRibPropagationNormal)) {
    journal.ReportCreation({guide, border}, vertex);
  }
}

}  // namespace

void VyrParallelRib::PrepareExport() {
  if (!GetStartOfRib()) throw QuillonInternalError(QuillonFault::BadState);
  GetNuplet(1)->UpdateConfusionSolTypes(VyrTopRibSupport::kInside);
  // The ribbon is continued forwards, then backwards. Each direction is set just for its own
  // ContinueRibbon call and unset before the other one starts.
  for (const int direction : {1, -1}) {
    SetDirection(direction, true);
    ContinueRibbon(direction, VyrTopRibPropagationNormal);
    UnsetDirection(direction);
  }
  int start = 0, end = 0;
  // Only the end is stored; the start found here is not used.
  PartToExport(-1, start, end);
  SetEndOfRib(end, 1);
}

int VyrParallelRib::GetNbNupletsToExport() const {
  int from = 0, to = 0;
  // Both bounds belong to the part, hence the + 1: from 3 to 5 there are 5 - 3 + 1 = 3 nuplets.
  return PartToExport(1, from, to) ? to - from + 1 : 0;
}

// Settles the next run of usable nuplets and leaves it as the range of the rib; false means that
// there is none. A run may not begin with a transition, so the start also moves past those.
bool VyrParallelRib::NextWire(int deleteMode) {
  int start = 0, end = 0;
  if (!PartToExport(-1, start, end) || start < 1 || start > GetSize()) return false;
  while (start < GetSize() && (!IsUsable(*GetNuplet(start)) || GetNuplet(start)->IsTransition())) ++start;
  // The loop above stops at the last nuplet without testing it, so that one may still be unusable.
  if (!IsUsable(*GetNuplet(start))) return false;
  // The start may have moved past the stored end. With a part from 2 to 3 and nuplets 2 to 4
  // unusable, start becomes 5, end is raised from 3 to 5 and then grows over the usable nuplets
  // behind it.
  end = std::max(end, start);
  while (end < GetSize() && IsUsable(*GetNuplet(end + 1))) ++end;
  // A transition leads to what follows; here nothing does.
  while (deleteMode && end > start && GetNuplet(end)->IsTransition()) RemoveNuplet(end--, false);

  // Folded transitions are removed only on request through deleteMode, whereas short couplings
  // depend on the software level alone.
  if (deleteMode) RemoveFoldedTransitions(start, end);
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MissingSolTask)) {
    RemoveShortCouplings(start, end);
  }
  // Stored after the cleaning, since both helpers lower end by the number of nuplets that they
  // take out.
  SetStartOfRib(start);
  SetEndOfRib(end, 1);
  return true;
}

void VyrParallelRib::RemoveFoldedTransitions(int start, int& end) {
  // The first and last nuplets are left out, so i - 1 and i + 1 both lie within the run.
  for (int i = start + 1; i < end; ++i) {
    // One that crosses no edge bridges a step of the parallel, or leads on from a vertex.
    if (!GetNuplet(i)->IsTransition() || !VyrAs<VyrEdge>(GetNuplet(i)->GetLinkCell(-1, kRolling))) continue;
    // A transition stays if the nuplet behind it has a confused solution type. From the given
    // level on, it must also not be folded back on its two neighbours.
    const bool isKept =
        GetSolTypeOfBoth(*GetNuplet(i + 1)) & VyrTopRibSupport::kConfused &&
        !(VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_ReportInit_ModifiedCrvLimits) &&
          IsFoldedBack(*GetNuplet(i - 1), *GetNuplet(i), *GetNuplet(i + 1)));
    if (isKept) continue;
    // The nuplets behind move down by one. If number 3 of 5 goes, end becomes 4 and the former
    // number 4, now 3, has to be connected to number 2.
    SupressAndDeform(i);
    --end;
    int before = i - 1;
    ConnectNuplet(GetNupletList(), 1, before, GetNupletList(), -1, i, nullptr);
  }
}

// A solution along an edge with a gap is none when it is shorter than the gap.
void VyrParallelRib::RemoveShortCouplings(int start, int& end) {
  // Removing repeatedly at the same index takes out consecutive nuplets, because the next one
  // moves into the place each time: first 4 and count 2 drop numbers 4 and 5.
  const auto remove = [&](int first, int count, const char* text) {
    for (int k = 0; k < count; ++k) RemoveNuplet(first, false);
    end -= count;
    VyrKroOutput::GetOut() << text << '\n';
  };
  const auto meetsEndOfGap = [&] {
    bool found = false;
    for (int k = 2; k < end; ++k) {
      if (!GetSolution(*GetNuplet(k)).IsEndOfGap()) continue;
      VyrKroOutput::GetOut() << "KPW: Wrong JE: Deleted\n";
      found = true;
    }
    return found;
  };

  int run = 0;  // short ones before this nuplet
  double runLength = 0;
  for (int i = start + 1; i < end; ++i) {
    VyrTopRibNuplet& nuplet = *GetNuplet(i);
    const VyrParallelGeoNuplet& solution = GetSolution(nuplet);
    if (!solution.IsCoupled()) {
      run = 0, runLength = 0;
      continue;
    }
    if (!nuplet.GetTrack(kRolling)) continue;
    const double length = GetTrackLength(nuplet);
    runLength += length;
    // Both neighbours exist because i stays strictly between start and end.
    const double gapBeside =
        std::max(AsParallel(*GetNuplet(i - 1)).GetCouplingGap(), AsParallel(*GetNuplet(i + 1)).GetCouplingGap());
    const double gap = solution.GetBridgeValue();
    const bool isEndOfGap = meetsEndOfGap();
    // On a face the length is measured against the larger coupling gap of the two neighbours,
    // elsewhere against the bridge value of the solution itself.
    if (!isEndOfGap && length >= (VyrAs<VyrFace>(GetSupportCell(nuplet, kRolling)) ? gapBeside : gap)) {
      run = 0;
      continue;
    }
    ++run;
    // The run is judged at its last coupled nuplet; until then the short ones are only counted.
    if (GetSolution(*GetNuplet(i + 1)).IsCoupled()) continue;
    // The total length decides. Two pieces of 0.2 beside a gap of 0.3 are each short, but their
    // 0.4 bridges it and they stay.
    if (isEndOfGap || runLength < std::max(gapBeside, gap)) {
      // With i at 6 and a run of 2, next is 5 and before is 4. Numbers 5 and 6 go, i returns to 4,
      // and nuplet 4 is connected to the one that is now 5, where the loop resumes.
      int next = i - run + 1, before = next - 1;
      remove(next, run, "KPW: Missing sol deleted");
      i = before;
      ConnectNuplet(GetNupletList(), 1, before, GetNupletList(), -1, next, nullptr);
    }
    run = 0, runLength = 0;
  }

  // The loop above skips the two ends of the run, so they are tested here against their own bridge
  // value. The end is read afresh for side 1, as a removal at the start has lowered it, and end >
  // start keeps at least one nuplet.
  for (const int side : {-1, 1}) {
    const int i = side == -1 ? start : end;
    const VyrParallelGeoNuplet& solution = GetSolution(*GetNuplet(i));
    if (end > start && solution.IsCoupled() && GetNuplet(i)->GetTrack(kRolling) &&
        GetTrackLength(*GetNuplet(i)) < solution.GetBridgeValue()) {
      remove(i, 1, "KPW: Missing sol deleted (edge-edge nuplet)");
    }
  }
}

// Gives each edge that lies between the last handled part and the current one a wire of its own in
// the body. MakeWireEdges finishes by moving the range on, so a call after it would see other
// bounds.
void VyrParallelRib::InsertOutSide(VyrBody* body) {
  if (!body) return;
  const bool fromGuide =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_CornerFace_WireTopOpParallelNupletCleaning);
  int start = 0, end = 0;
  PartToExport(-1, start, end);
  for (int i = exportIndex_; i < start; ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    auto* const edge = VyrAs<VyrEdge>(nuplet->GetTrack(fromGuide ? kGuide : kRolling));
    if (!edge) continue;
    VyrWire* const wire = body->CreateWire();
    body->AddDomain(wire, kFreeInBody);
    exportedEdges_.emplace_back(edge);
    wire->AddCell(edge, static_cast<short>(nuplet->GetOrientation()));
  }
  // The next call begins behind this part. With exportIndex_ at 1 and a part from 4 to 7, nuplets
  // 1 to 3 are taken now and the index becomes 8.
  exportIndex_ = end + 1;
}

// Returns the number of edges added. The result is also 0 when an argument is missing, when there
// is no part, or when the part is only a vertex, which then goes into vertexDomain.
int VyrParallelRib::MakeWireEdges(VyrKroJournalList* journal, VyrWire* wire, VyrVertexInVolume* vertexDomain) {
  if (VyrIsMissing({wire, vertexDomain, GetMacroTool()})) return 0;
  const auto isAtLevel = [this](int level) { return VyrIsAtLevel(GetSoftwareConfiguration(), level); };
  if (isAtLevel(VyrKroVersionLevel_Parallel_Hermetisation)) CloseSmallGaps();

  // The entry is added before the part is looked up, so a call that finds no part still leaves an
  // empty one.
  VyrRawCollint& twisted = wireIndexes_.emplace_back();
  int start = 0, end = 0;
  if (!PartToExport(-1, start, end) || start < 1) return 0;

  VyrTopData data(GetSoftwareConfiguration());
  VyrTopologicalOperator op(GetFactory(), &data);
  VyrBody* const shellBody = GetMacroTool()->GetSupportBody(kRolling);
  VyrVertex* firstVertex = nullptr;
  VyrEdge* last = nullptr;
  int nbEdges = 0;
  for (int i = start; i <= end; ++i) {
    VyrTopRibNuplet& nuplet = *GetNuplet(i);
    VyrCell* const track = nuplet.GetTrack(kRolling);
    VyrCell* const guide = GetSupportCell(nuplet, kGuide);
    if (!track || !guide) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    auto* const edge = VyrAs<VyrEdge>(track);
    // Consecutive nuplets can carry the same edge, which must enter the wire once.
    if (edge && edge == last) continue;
    if (edge) {
      last = edge;
      ++nbEdges;
      exportedEdges_.emplace_back(edge);
      wire->AddCell(edge, static_cast<short>(nuplet.GetOrientation()));
      // Positions count from 1 among the edges added here: a degenerate third edge appends 3.
      if (AsParallel(nuplet).IsDegenerateSolution()) twisted.Append(nbEdges);
    } else if (!firstVertex) {
      firstVertex = VyrAs<VyrVertex>(track);
    }
    EndCutting(nuplet, op, shellBody);

    auto* const guideEdge = VyrAs<VyrEdge>(guide);
    // The mark goes to the last edge added. For a nuplet whose track is a vertex, that is the edge
    // before it.
    if (guideEdge && last && guideEdge->GetClosingMark() == 1 &&
        isAtLevel(VyrKroVersionLevel_Parallel_TransfertBouchage)) {
      last->SetClosingMark(&data);
    }
    if (!journal) continue;
    journal->ReportCreation({guide}, track);
    if (guideEdge && i == start) ReportEnd(*journal, nuplet, -1, guideEdge);
    if (guideEdge && i == end) ReportEnd(*journal, nuplet, 1, guideEdge);
  }
  // A vertex is exported only where the whole part gave no edge; beside edges it is dropped.
  if (!nbEdges && firstVertex) vertexDomain->AddCell(firstVertex);
  GoToNextPart(start, end);
  return nbEdges;
}

void VyrParallelRib::GoToNextPart(int start, int end) {
  // A rib that has come round a hole or a border may hold once more what was exported.
  const auto isExported = [&](VyrTopRibNuplet* nuplet) {
    return Contains(nuplet, nullptr, 0, start, end, nullptr, false);
  };
  int next = end + 1;
  while (next <= GetSize() && (!IsUsable(*GetNuplet(next)) || isExported(GetNuplet(next)))) ++next;
  // Nothing usable is left, so the old bounds are handed over as exported and no new range is set.
  if (next > GetSize()) return UpdateExportedPart(1, start, end, false);
  // With end at 4, nuplet 5 unusable, 6 to 8 usable and 9 not, the new range is 6 to 8.
  int last = next;
  while (last < GetSize() && IsUsable(*GetNuplet(last + 1))) ++last;
  SetStartOfRib(next);
  SetEndOfRib(last, 1);
}

// Distances in space leave small gaps where the parallel passes from one face to the next.
void VyrParallelRib::CloseSmallGaps() {
  VyrParallelMacroTool* const macroTool = GetMacroTool()->GetAsParallelMacroTool();
  VyrTopDistanceTool* distanceTool = nullptr;
  if (macroTool) macroTool->GetDistanceTool(distanceTool);
  if (!distanceTool || !distanceTool->MeasuresInSpace()) return;
  // Tracks are fixed in stretches between transitions. With six nuplets and a transition at 4, the
  // stretches are 1 to 3 and 5 to 6; two transitions in a row give an empty stretch, which is
  // skipped.
  for (int i = 1; i <= GetSize(); ++i) {
    const int first = i;
    while (i <= GetSize() && !GetNuplet(i)->IsTransition()) ++i;
    if (i > first) FixDegeneratedTracks(first, i - 1, false);
  }
  ComputeHermetization(3);
}

// The mode is a pair of bits: 1 tries to close on a common support, 2 on the link. With 3, the
// link is tried only where the common support fails.
void VyrParallelRib::ComputeHermetization(int mode) {
  const int start = GetStartOfRib(), end = GetEndOfRib();
  const bool isClosed = IsClosed() == kClosed;
  int from = start;
  for (int i = start; i <= end; ++i) {
    if (i == end && !isClosed) return;
    // In a closed rib the last nuplet is followed by the first.
    const int to = i == end ? start : i + 1;
    // A point leaves from where it was, so if 3 is a point, nuplet 2 is closed directly with 4. A
    // point at the end of the rib has nothing behind it to wait for and is treated itself.
    if (GetNuplet(to)->IsVertexTrack(kRolling)) {
      if (to == start) return;
      if (to != end) continue;  // points are passed over
    }
    if (!(mode & 1) || !ComputeHermetizationOnCommonSupport(this, from, kRolling, 1, this, to, kRolling, -1, 0)) {
      if (mode & 2) ComputeHermetizationOnLink(this, from, kRolling, 1, this, to, kRolling, -1, 0);
    }
    from = i + 1;
  }
}
