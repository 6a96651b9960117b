/*
 * Turns the free border of a shell into wires of the target body. RunOperator gathers the starting
 * edges, then calls FillWireWithEdges until that list is empty; a call builds one wire and strikes
 * its edges off the list. The wire grows from its first edge in both directions through Follow,
 * which asks GetEdgeWithCommonVertex for the next step. The helpers judge edges against shell_, so
 * RunOperator has to set it before calling them. MakeReport comes after the last wire, because it
 * reads the finished target body.
 */
#include "VyrHybBoundaryShell.h"

#include "VyrBody.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrOperatorIds.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

bool IsFree(const VyrCell* edge, const VyrShell* shell) {
  return edge->GetNbBoundedCells(shell) == 1;
}

// The limit is half a degree in radians: 0.5 * pi / 180 = 0.0087266463. A caller that wants to
// print the measured angle passes a pointer for it.
bool GoesOnSmoothly(const VyrVertex* vertex, VyrEdge* edge, VyrEdge* next, double* angle = nullptr) {
  constexpr double kHalfDegree = 0.0087266463;
  return vertex->GetContinuity(edge, next, kHalfDegree, angle) == 2;
}

// The vertex has to be an end of the edge, since a foreign vertex simply yields the start vertex.
// An edge closed on itself gives back the same vertex.
VyrVertex* GetOtherEnd(const VyrEdge* edge, const VyrVertex* vertex) {
  return edge->GetStartVertex() == vertex ? edge->GetEndVertex() : edge->GetStartVertex();
}

}  // namespace

VyrHybBoundaryShell::VyrHybBoundaryShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrDomain* shell,
                                         VyrCell* edge, VyrHybPropagateMode mode)
    : VyrExtHybBoundary(factory, topData, body, shell, edge, mode) {
  SetOperatorId(VyrOperatorId_TopBoundaryShell.c_str());
  DumpInputBody(" --- Dumping Input Body in VyrHybBoundaryShell ---");
}

const VyrString* VyrHybBoundaryShell::GetOperatorId() {
  return &VyrOperatorId_TopBoundaryShell;
}

int VyrHybBoundaryShell::RunOperator() {
  RefuseAfterRun();
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(GetBodyToProceed(), border, 1, GetDomainToProceed());
  if (border.Size() == 0) throw VyrTopOpInError(33, "TopOpInBoundaryClosedBody");
  if (GetDomainToProceed()->GetDimension() != 2) throw VyrUnexpectedHybInput("the domain must be a shell");
  // The cast relies on the dimension test just before it.
  shell_ = static_cast<VyrShell*>(GetDomainToProceed());

  VyrListPtrVyrEdge free;
  // Without continuity the whole free border is covered. In the other modes the chosen cell is the
  // single seed, and a null cell, a cell that is no edge or an edge between two faces leaves the
  // list empty, which ends in the exception below.
  if (GetPropagateMode() == NO_CONTINUITY) {
    free = GetFreeEdges();
  } else if (IsBoundingShell(GetCellToPropagate())) {
    free = {static_cast<VyrEdge*>(GetCellToPropagate())};
  }
  if (free.Size() == 0) throw VyrUnexpectedHybInput("no edge of the border is given to start from");
  // The loop ends because a pass removes at least the first edge of the list. With an outer border
  // of 4 edges and a hole of 3 that touch nowhere, the list shrinks from 7 to 3 to 0 and two wires
  // result.
  while (free.Size()) {
    VyrWire* const wire = GetTargetBody()->CreateWire();
    GetTargetBody()->AddDomain(wire);
    FillWireWithEdges(free, wire);
  }
  MakeReport();
  FinishRun();
  return 0;
}

VyrListPtrVyrEdge VyrHybBoundaryShell::GetFreeEdges() {
  VyrListPtrVyrEdge free;
  for (int i = 1; i <= shell_->GetNbCells(); ++i) {
    const VyrCell* const face = shell_->GetCell(i);
    for (int j = 1; j <= face->GetNbDomains(); ++j) {
      constexpr short kOuter = 1, kInner = -1;
      const VyrDomain* const loop = face->GetDomain(j);
      // Loop 1 must be located as outer (1) and the later ones as inner (-1); a face ordered
      // otherwise stops the run.
      if (loop->GetLocation() != (j == 1 ? kOuter : kInner)) {
        throw VyrUnexpectedHybInput("the loops of a face do not begin with the outer one");
      }
      for (int k = 1; k <= loop->GetNbCells(); ++k) {
        auto* const edge = static_cast<VyrEdge*>(loop->GetCell(k));
        // Edges lacking a start or end vertex are left out, since the walk goes from vertex to
        // vertex.
        if (edge->GetStartVertex() && edge->GetEndVertex() && IsFree(edge, shell_)) free.Append(edge);
      }
    }
  }
  Trace("       (GetFreeEdges) : ", free.Size());
  return free;
}

// Accepts null and cells that are not edges, so RunOperator can hand over the chosen cell
// untested.
bool VyrHybBoundaryShell::IsBoundingShell(const VyrCell* edge) {
  if (!edge || edge->GetDimension() != 1) return false;
  const bool isBounding = IsFree(edge, shell_);
  if (IsDumpLongActive()) {
    VyrKroOutput::GetOut() << "       (IsBoundingShell) " << (isBounding ? "VyrEdge" : "WARNING: VyrEdge")
                           << edge->GetPersistentTag()
                           << (isBounding ? " is bouding VyrShell" : " does not bound VyrShell")
                           << shell_->GetPersistentTag() << "\n";
  }
  return isBounding;
}

// Multiplies the orientation of the face in the shell by the side of the edge in that face: a
// reversed face (-1) and an edge on side -1 give 1. An edge that is not free has no single face to
// decide by and gets 2.
short VyrHybBoundaryShell::GetOrientationInShell(const VyrEdge* edge) const {
  constexpr short kUndecided = 2;
  if (!IsFree(edge, shell_)) return kUndecided;
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(shell_, faces);
  short orientation = 1;
  shell_->GetPosition(faces[1], &orientation);
  return static_cast<short>(orientation * edge->GetSideInFace(static_cast<VyrFace*>(faces[1])));
}

// From the first free edge both ways, so that the shell lies on the same side of the whole wire.
void VyrHybBoundaryShell::FillWireWithEdges(VyrListPtrVyrEdge& free, VyrWire* wire) {
  VyrEdge* const first = free[1];
  const short orientation = GetOrientationInShell(first);
  VyrVertex *start = nullptr, *end = nullptr;
  first->GetVertices(start, end);
  // From here on start and end follow the direction of the wire, not that of the edge.
  if (orientation == -1) std::swap(start, end);
  Trace("       (FillWireWithEdges) : ", free.Size());
  Trace("       Start is VyrEdge", first->GetPersistentTag());

  Tip left{first, start, orientation}, right{first, end, orientation};
  std::vector<Tip> before;
  if (start != end) {
    Trace("       Left side");
    // The left walk meets its edges from the first one outwards, so they are buffered and added in
    // reverse: if it finds B and then A, the wire receives A, B, first.
    Follow(left, first, [&] { before.push_back(left); });
  }
  for (auto tip = before.rbegin(); tip != before.rend(); ++tip) wire->AddCell(tip->edge, tip->orientation);
  wire->AddCell(first, orientation);
  if (start != end) {
    Trace("       Right side");
    // Stopping at left.edge keeps a ring from being added twice. In a ring F, A, B, C the left
    // walk already takes C, B, A, and the right walk meets A at once and ends.
    Follow(right, left.edge, [&] { wire->AddCell(right.edge, right.orientation); });
  }
  VyrListPtrVyrCell used;
  wire->GetAllCells(used, 1);
  // Edges added by the forced propagation below are not struck off here. That does no harm to the
  // loop in RunOperator, as forcing happens only with tangent continuity, where the list began
  // with a single edge.
  free.Remove(used);
  if (left.isAmbiguous && !right.isAmbiguous) ForcePropagateUntilAmbiguity(left, right, wire, -1);
  if (!left.isAmbiguous && right.isAmbiguous) ForcePropagateUntilAmbiguity(right, left, wire, 1);
  if (wire->IsClosed()) wire->SetStartVertex(start);
}

// Moves the tip on until no next edge is found or the walk reaches until. The tip is updated
// before add runs, because the callbacks read the new edge and orientation from it.
void VyrHybBoundaryShell::Follow(Tip& tip, const VyrEdge* until, const std::function<void()>& add) {
  while (true) {
    VyrEdge* const next = GetEdgeWithCommonVertex(tip.edge, tip.vertex, GetPropagateMode(), tip.isAmbiguous);
    if (!next || next == until) break;
    // The same side at the shared vertex means that the two edges run against each other along the
    // wire, so the sign flips: after an edge with 1 the next one gets -1.
    if (tip.vertex->GetSide(tip.edge) == tip.vertex->GetSide(next)) tip.orientation = -tip.orientation;
    tip.edge = next;
    tip.vertex = GetOtherEnd(next, tip.vertex);
    add();
  }
  Trace("       Stopping at VyrEdge", tip.edge->GetPersistentTag());
}

// Looks for the one other free edge of the shell at the vertex. A null result has three causes: no
// candidate, several candidates, or a broken tangency in tangent mode; isAmbiguous is true just
// for the second, and it is reset on each call.
VyrEdge* VyrHybBoundaryShell::GetEdgeWithCommonVertex(VyrEdge* edge, VyrVertex* vertex, VyrHybPropagateMode mode,
                                                      bool& isAmbiguous) {
  Trace("          (GetEdgeWithCommonVertex)");
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(shell_, around);
  VyrEdge* next = nullptr;
  isAmbiguous = false;
  for (VyrCell* const cell : around) {
    if (cell == edge || !IsFree(cell, shell_)) continue;
    isAmbiguous = next != nullptr;
    if (isAmbiguous) break;
    next = static_cast<VyrEdge*>(cell);
  }
  if (isAmbiguous) {
    Trace("          Selection of following edge is ambiguous");
    return nullptr;
  }
  double angle = 0;
  if (next && mode == TANGENT_CONTINUITY && !GoesOnSmoothly(vertex, edge, next, &angle)) {
    if (IsDumpLongActive()) VyrKroOutput::GetOut() << "          Tangency is broken with angle of " << angle << "\n";
    return nullptr;
  }
  if (next && IsDumpLongActive()) {
    VyrKroOutput::GetOut() << "          VyrEdge" << edge->GetPersistentTag() << " leads to VyrEdge"
                           << next->GetPersistentTag() << "\n";
  }
  return next;
}

// Handles a tangent wire that stopped at an ambiguous vertex on one side only. It walks on from
// the other tip, ignoring tangency, to the next ambiguity. If that is the same vertex and the edge
// arriving there continues the ambiguous one smoothly, the ambiguity is settled and the wire is
// extended across it.
void VyrHybBoundaryShell::ForcePropagateUntilAmbiguity(const Tip& ambiguous, const Tip& other, VyrWire* wire,
                                                       short side) {
  if (GetPropagateMode() != TANGENT_CONTINUITY) return;
  Trace(side == 1 ? "          (ForcePropagateUntilAmbiguity)1" : "          (ForcePropagateUntilAmbiguity)-1");
  VyrEdge* edge = other.edge;
  VyrVertex* vertex = other.vertex;
  while (true) {
    bool isAmbiguous = false;
    VyrEdge* const next = GetEdgeWithCommonVertex(edge, vertex, POINT_CONTINUITY, isAmbiguous);
    if (isAmbiguous && edge != other.edge) break;
    // Running out of edges, or coming round to the ambiguous edge itself, means there is no second
    // ambiguity to compare, and the wire stays as it was.
    if (!next || next == ambiguous.edge) {
      VyrKroOutput::GetOut() << "          Misorientation in forced propagation\n";
      return;
    }
    edge = next;
    vertex = GetOtherEnd(next, vertex);
  }
  if (vertex != ambiguous.vertex) return Trace("          Both ambiguities are different");
  if (!GoesOnSmoothly(vertex, ambiguous.edge, edge)) return Trace("          No tangency on ambiguity");
  bool isAmbiguous = false;
  // Goes back from the ambiguous vertex, adding edges while tangency holds. The test against
  // other.edge prevents an edge already in the wire from being added again.
  while (edge && edge != other.edge) {
    wire->AddCell(edge, GetOrientationInShell(edge), side == -1 ? 1 : 0);
    vertex = GetOtherEnd(edge, vertex);
    edge = GetEdgeWithCommonVertex(edge, vertex, TANGENT_CONTINUITY, isAmbiguous);
  }
}

// The edges are those of the shell; the ends of a wire come from the free edges that meet there.
void VyrHybBoundaryShell::MakeReport() {
  if (!GetReport()) return;
  VyrListPtrVyrCell edges, ends;
  VyrTopDomainBoundingCells(GetTargetBody(), edges, 1);
  for (VyrCell* const edge : edges) ReportKeepOnElem(edge, nullptr);
  VyrTopDomainBoundingCells(GetTargetBody(), ends, 0);
  for (VyrCell* const end : ends) {
    VyrListPtrVyrCell around;
    end->GetBoundedCells(GetBodyToProceed(), around);
    VyrListPtrVyrGeometry parents;
    for (VyrCell* const edge : around) {
      // Freeness is counted in the whole input body here, not in the shell, so an edge shared with
      // a face outside the shell is no parent.
      if (edge->GetNbBoundedCells(GetBodyToProceed()) < 2) parents.Append(edge);
    }
    GetReport()->ReportCreation(parents, end);
  }
}

void VyrHybBoundaryShell::Trace(const char* text, unsigned int number) {
  if (IsDumpLongActive()) VyrKroOutput::GetOut() << text << number << "\n";
}

void VyrHybBoundaryShell::Trace(const char* text) {
  if (IsDumpLongActive()) VyrKroOutput::GetOut() << text << "\n";
}
