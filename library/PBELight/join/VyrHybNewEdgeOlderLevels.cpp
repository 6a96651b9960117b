/*
 * Watches over an edge that a merge has just made, at levels where the skin must stay orientable
 * after every merge. KeepOrientation is entered with the new edge and the two it came from. If the
 * faces do not fit at the edge, AnalyseFutureEdgeAngle looks for a fold, first at the edge itself
 * and then at sharp edges around it, and has it collapsed, taken apart or suppressed. Its verdict
 * decides whether the merge stands. After that the shells of both sides are joined, or the edge is
 * noted as an orientation problem.
 */
#include "JoinCells.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"

// Before orientation was settled once for the whole skin, each merge had to leave it orientable: an edge that folded
// its faces onto one another was taken apart at once. Models of those levels are still joined that way.

namespace {

// Both hang together and can be turned to fit; they are turned.
bool FitTogether(VyrHybNewFace* a, VyrHybNewFace* b) {
  // Check succeeding for a is not enough: b may hang on another part, so it must also be among the
  // faces reached.
  VyrHashTable<VyrHybNewFace> reached;
  if (!VyrHybOrientation::Check(a, reached, nullptr) || !reached.Contains(b)) return false;
  a->GetCells().GrowShell(a);
  return true;
}

void Trace(const VyrHybNewEdge& edge, const char* text) {
  if (!edge.GetJoin()->IsDumpActive()) return;
  edge.DumpTags(VyrKroOutput::GetOut());
  VyrKroOutput::GetOut() << text;
}

void TraceParts(const VyrHybNewEdge& edge, const char* text, const VyrHybNewEdge& first, const VyrHybNewEdge& second) {
  if (!edge.GetJoin()->IsDumpActive()) return;
  Trace(edge, text);
  first.DumpTags(VyrKroOutput::GetOut());
  VyrKroOutput::GetOut() << " ; ";
  Trace(second, "\n");
}

}  // namespace

// Answers false just when the analysis gave the edge up; a doubtful edge is kept and the answer is
// true. Both face tables must hold at least one face, as the first of each is used without a test.
bool VyrHybNewEdge::KeepOrientation(const VyrHybNewEdge& from1, const VyrHybNewEdge& from2,
                                    const VyrHashTable<VyrHybNewFace> (&faces)[2], bool wereFree, bool hasFolded) {
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  if (!IsRemoved() && wereFree && borders_.size() == 2 && !VyrHybNewShell::AreCoherentAt(*this)) {
    hasFolded = true;
    Trace(*this, " !!! Result makes unorientable the skin !!! \n");
    const FoldResult result = AnalyseFutureEdgeAngle(from1, from2);
    if (result == kGivenUp) return false;
    // From ReduceFailures on, doubt is not settled here: hasFolded is set, so the faces are
    // checked again below and may make the edge suspect there.
    if (result == kDoubtful && !join.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures)) {
      if (!join.IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) cells.GetFindings().ThrowForMobiusReason();
      cells.AddEdgeWithOrientationProblem(this);
    }
  }

  VyrHybNewFace *const a = faces[0].Get(1), *const b = faces[1].Get(1);
  bool isSuspect = false;
  if (!join.IsAtLevel(VyrKroVersionLevel_QuickerJoin)) {
    if (!a->IsRemoved() && a->GetShell() != b->GetShell()) cells.GrowShell(a);
  } else if (hasFolded) {
    // Taking folds apart may have changed or removed faces on either side, so the shells' stored
    // orientations are not relied on and each remaining face is checked afresh.
    for (const auto& side : faces) {
      for (VyrHybNewFace* face : side) {
        VyrHashTable<VyrHybNewFace> reached;
        if (!face->IsRemoved() && !VyrHybOrientation::Check(face, reached, nullptr)) isSuspect = true;
      }
    }
  } else if (wereFree && !IsRemoved() && borders_.size() == 2 && a->GetShell() && b->GetShell()) {
    // Faces fit when their borders run on opposite sides. With both orientations 1 and sides 1 and
    // -1, turn is 1 and nothing needs turning; with sides 1 and 1 it is -1, so one shell has to be
    // turned over.
    const int turn =
        -a->GetOrientationInShell() * b->GetOrientationInShell() * borders_[0]->GetSide() * borders_[1]->GetSide();
    if (a->GetShell() != b->GetShell()) {
      a->GetShell()->Absorb(*b->GetShell(), static_cast<short>(turn));
    } else {
      // Within one shell neither face can be turned without the other. A turn of -1 therefore
      // means that the edge closes a twisted ring, as in a Mobius band.
      isSuspect = turn != 1;
    }
  }
  if (isSuspect && !IsRemoved() && join.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) &&
      !join.IsAtLevel(VyrKroVersionLevel_Join_TrackOrientationProblems)) {
    cells.AddEdgeWithOrientationProblem(this);
  }
  return true;
}

// Acts on degeneracy 2 alone. The callers deal with degeneracy 1 themselves beforehand and answer
// kDoubtful for it.
bool VyrHybNewEdge::CollapseIfShort() {
  if (GetDegeneracy() != 2) return false;
  Trace(*this, " === Destroyed\n");
  vertices_[0]->Absorb(vertices_[1]);
  return true;
}

// kGivenUp means the edge is not to be kept, kSound that the faces fit or one of them is gone,
// kDoubtful that the edge stays though its fit is not shown.
VyrHybNewEdge::FoldResult VyrHybNewEdge::AnalyseFutureEdgeAngle(const VyrHybNewEdge& from1,
                                                                const VyrHybNewEdge& from2) {
  if (borders_.size() != 2) {
    VyrKronull();
    return kGivenUp;
  }
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  VyrHybNewFace *const a = GetHFace(1), *const b = GetHFace(2);
  if (GetDegeneracy() == 1) {
    VyrKronull();
    return kDoubtful;
  }
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join.IsDumpActive()) out << " Future Edge Angle = " << GetAngle() << "\n";
  VyrHybNewEdge *first = nullptr, *second = nullptr;
  if (GetAngle() > kRazorBladeAngle) {
    if (!CollapseIfShort()) DisassembleOrSuppress(first, second);
    // Both are null if the edge collapsed or was not taken apart. Otherwise each part is tied to
    // the edge it came from.
    if (first && second) {
      cells.GetMerges().AddMergeAttempt(first, second);
      cells.GetMerges().EdgeMergedAndUnmerged(&from1, first);
      cells.GetMerges().EdgeMergedAndUnmerged(&from2, second);
      TraceParts(*this, "(just created) === Disassemble ==> ", *first, *second);
    }
    // Matches the last branch of DisassembleOrSuppress: where that one may take an edge apart as
    // an error, the merge is given up in any case. Elsewhere it is given up if the edge is gone.
    const bool toleratesFailure = !join.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) && !join.GetFailsafeMode();
    return toleratesFailure || IsRemoved() ? kGivenUp : kDoubtful;
  }

  // The fold may be at another edge that an earlier merge has made.
  VyrHashTable<VyrHybNewEdge> folds;
  a->CollectSharpEdges(folds, kRazorBladeAngle, true, this);
  if (!folds.Size()) {
    if (CollapseIfShort()) return kGivenUp;
    if (FitTogether(a, b)) return kSound;
    if (join.IsDumpActive()) out << " No suspicious edge found, ???? : OLD TREATMENT\n\n";
    return kDoubtful;
  }
  if (join.IsDumpActive()) out << " Suspicious Edges are Disassembled or Destroyed:\n";
  for (VyrHybNewEdge* fold : folds) {
    // Treating one fold can remove others that were collected with it.
    if (fold->IsRemoved()) continue;
    if (fold->GetDegeneracy() == 1) {
      VyrKronull();
      return kDoubtful;
    }
    if (fold->CollapseIfShort()) continue;
    fold->DisassembleOrSuppress(first, second);
    if (!first || !second) continue;
    cells.GetMerges().AddMergeAttempt(first, second);
    TraceParts(*fold, " === Disassemble ==> ", *first, *second);
  }
  // Order matters: a removed edge ends the merge even if its faces are gone too. FitTogether needs
  // both faces alive, so it comes last.
  if (IsRemoved()) return kGivenUp;
  if (a->IsRemoved() || b->IsRemoved()) return kSound;
  if (FitTogether(a, b)) {
    if (join.IsDumpActive()) out << " Shell is NOW ok : edge is created \n\n";
    return kSound;
  }
  if (!join.IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) {
    if (join.IsDumpActive()) {
      out << " Shell is still not ok (but less than" << kRazorBladeAngle << " deg, ???? : OLD TREATMENT \n\n";
    }
    return kDoubtful;
  }
  return CollapseIfShort() ? kGivenUp : kDoubtful;
}

// A gap above the resolution is taken apart with a warning at most; a closer fit loses both faces
// in suppress mode 1, or is taken apart as an error. From ReduceFailures on, or in failsafe mode,
// the last case leaves the edge as it is and both results null.
void VyrHybNewEdge::DisassembleOrSuppress(VyrHybNewEdge*& first, VyrHybNewEdge*& second) {
  first = second = nullptr;
  if (IsRemoved() || borders_.size() != 2) return;
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  if (GetGap() > cells.GetResolution()) {
    if (cells.GetFindings().IsWarningWanted()) cells.GetFindings().AppendEdgeForWarningBody(this);
    Disassemble(first, second);
  } else if (join.GetSuppressMode() == 1) {
    // The list fetches both faces before the first is removed, since the removal may change the
    // borders GetHFace reads.
    for (VyrHybNewFace* face : {GetHFace(1), GetHFace(2)}) {
      join.StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
      face->Remove(1);
    }
  } else if (!join.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) && !join.GetFailsafeMode()) {
    cells.GetFindings().AppendEdgeForErrorBody(this);
    Disassemble(first, second);
    for (VyrHybNewEdge* part : {first, second}) {
      if (part) part->inError_ = true;
    }
  }
}
