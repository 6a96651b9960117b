/*
 * Decides whether the old result of a join can serve again after its inputs have changed, and if
 * so puts the new result together from it. The check compares old and new inputs, first for
 * borders that have gone or changed their kind, then for new edges that come near a border and
 * might have to be merged. The update maps each face of the new inputs to its images in the old
 * result, or to itself when it is new, and gives up as soon as one does not fit. It builds its own
 * cell sets and does not use the tables of the check.
 */
#include "VyrTopJoinContextForFastRunExt.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrSuperJournalForFastRun.h"
#include "VyrTopJoinContextForFastRunImpl.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

VyrTopJoinContextForFastRunExt::VyrTopJoinContextForFastRunExt() = default;
VyrTopJoinContextForFastRunExt::~VyrTopJoinContextForFastRunExt() = default;

VyrTopJoinContextForFastRunImpl::VyrTopJoinContextForFastRunImpl(VyrTopJoinContextForFastRunExt* extension,
                                                                 VyrTopOperator* op)
    : extension_(extension) {
  // The two are tied in both directions; the operator is kept by the extension alone.
  if (!extension) return;
  extension->SetInterface(this);
  extension->SetOperator(op);
}

namespace {

using Links = std::unique_ptr<CellHashTableAssocList>;

Links LinkEdgesToFaces(const VyrListPtrVyrBody& bodies) {
  return Links(CellHashTableAssocList::CreateFromTopology(bodies, false, true, true, false, false));
}

int CountFaces(const Links& links, const VyrCell* edge) {
  const VyrListPtrVyrCell* const faces = links->GetAssociated(edge);
  // An edge without an entry counts 0, which neither test in FindChangeOfBorder takes for a change
  // between inner and border.
  return faces ? faces->Size() : 0;
}

VyrCellHashTable GetCells(const VyrListPtrVyrBody& bodies) {
  VyrCellHashTable cells;
  for (const VyrBody* body : bodies) {
    VyrListPtrVyrCell own;
    body->GetAllCells(own);
    cells.Insert(own);
  }
  return cells;
}

}  // namespace

VyrHybNewAssembleShell* VyrTopJoinContextForFastRunExt::GetJoin() const {
  // The cast holds only while this extension serves operators whose extensible is a
  // VyrHybNewAssembleShell. The result is null as long as no operator is set, so callers must test
  // it.
  return GetOperator() ? static_cast<VyrHybNewAssembleShell*>(GetOperator()->GetExtensible()) : nullptr;
}

void VyrTopJoinContextForFastRunExt::FillFastRunBuffer(VyrKroStream& stream) {
  if (VyrHybNewAssembleShell* const join = GetJoin()) join->WriteOptions(stream);
}

bool VyrTopJoinContextForFastRunExt::HasOptionsOf(VyrKroStream& oldRun) const {
  VyrHybNewAssembleShell* const join = GetJoin();
  // Without a join the options count as different.
  return join && join->HasOptionsOf(oldRun);
}

// ---- Check

VyrFastRunStatus VyrTopJoinContextForFastRunExt::CheckOfOperatorForFastRun() {
  // The status stays at this value unless a test below finds a reason against it.
  SetStatus(VyrFastRunPossible);
  const VyrListPtrVyrBody *const before = GetOldInputList(), *const now = GetNewInputList();
  // Old and new inputs are paired by their position in the lists, so the counts must agree.
  if (!before || !now || before->Size() != now->Size() || !GetOldJournal(1)) {
    VyrKronull();
    SetFastRunStatusImpossible("Error");
    return VyrFastRunImpossible;
  }
  // The comparison, both link tables and the journal utilities must be there before
  // FindChangeOfBorder runs; AreNeighbours later reads the new links, too.
  ComputeMultiPAD(1, false);
  newInputsAssoc_ = LinkEdgesToFaces(*now);
  oldInputsAssoc_ = LinkEdgesToFaces(*before);
  journalUtilities_ = std::make_unique<VyrJournalUtilitiesForFastRun>(GetOldJournal(1), GetSoftwareConfiguration());

  for (int i = 1; i <= now->Size(); ++i) {
    if (const char* const change = FindChangeOfBorder(i)) {
      SetFastRunStatusImpossible(change);
      return VyrFastRunImpossible;
    }
  }
  newBorders_.RemoveAll();
  for (const VyrBody* const input : *now) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(input)) {
      // Counted within the edge's own body. FindCollision looks only at borders in this set, so it
      // has to be filled first.
      if (edge->GetNbBoundedCells(input) == 1) newBorders_.Insert(edge);
    }
  }
  const std::string collision = FindCollision();
  if (!collision.empty()) SetFastRunStatusImpossible(("A collision detected with one " + collision + " edge.").c_str());
  return GetStatus();
}

const char* VyrTopJoinContextForFastRunExt::FindChangeOfBorder(int input) const {
  // Answers the reason as a literal, or null when nothing speaks against the fast run. A vanished
  // edge or face matters only when the old journal knows it as an origin. For edges that persist
  // the number of faces decides: 2 before and 1 now is refused, 1 before and 2 now as well, while
  // 2 before and 3 now passes.
  const VyrPAD& change = *GetMultiPAD()->Get(input);
  for (VyrCell* edge : change.GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges)) {
    if (journalUtilities_->GetOriginEdges()->Contains(edge)) return "One edge border has disapeared.";
  }
  for (VyrCell* face : change.GetElements(VyrPAD::kDisappeared, VyrPAD::kFaces)) {
    if (journalUtilities_->GetOriginFaces()->Contains(face)) return "One Face border has disapeared.";
  }
  for (VyrCell* edge : change.GetElements(VyrPAD::kPersistent, VyrPAD::kEdges)) {
    const int before = CountFaces(oldInputsAssoc_, edge), now = CountFaces(newInputsAssoc_, edge);
    if (before > 1 && now == 1) return "One inner edge became a border one.";
    if (before == 1 && now > 1) return "One border edge became an inner one.";
  }
  return nullptr;
}

bool VyrTopJoinContextForFastRunExt::AreNeighbours(const VyrCell* edge1, const VyrCell* edge2) const {
  const VyrListPtrVyrCell *const faces1 = newInputsAssoc_->GetAssociated(edge1), *const faces2 =
                                                                                     newInputsAssoc_->GetAssociated(
                                                                                         edge2);
  // Locate answers a position from 1, and 0 when the face is not in the list.
  return faces1 && faces2 &&
         std::any_of(faces1->begin(), faces1->end(), [&](VyrCell* face) { return faces2->Locate(face) != 0; });
}

// Boxes are near already. Edges of one face may meet at a vertex, but not come together elsewhere.
bool VyrTopJoinContextForFastRunExt::IsCollision(VyrEdge* appeared, VyrEdge* border) const {
  // Without a common face, near boxes are enough to refuse; the true distance is not measured.
  if (!AreNeighbours(appeared, border)) return true;
  // An appeared border edge is also in the tree that it searches and so finds itself. That counts
  // only when the whole edge is no longer than the tolerance.
  if (appeared == border) return appeared->GetLength() <= tolerance_;
  // Must come before the measurement, which would find distance 0 at the common vertex.
  for (const VyrVertex* vertex : {appeared->GetStartVertex(), appeared->GetEndVertex()}) {
    if (vertex == border->GetStartVertex() || vertex == border->GetEndVertex()) return false;
  }
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(appeared->GetFactory(), &data, appeared, border, VyrSkillAdvanced));
  distance->SetDistanceMax(tolerance_);
  distance->Run();
  // A negative distance is taken to mean that nothing was found within the maximum set above.
  return distance->GetDistance() >= 0;
}

std::string VyrTopJoinContextForFastRunExt::FindCollision() {
  struct Borders {
    const char* name;
    VyrPAD::Side side;
    VyrListPtrVyrCell edges;
    VyrBoxTree tree;
  } kinds[] = {{"Appeared ", VyrPAD::kAppeared, {}, {}}, {"Persistent ", VyrPAD::kPersistent, {}, {}}};
  VyrListPtrVyrCell appeared;
  const int count = GetNewInputList()->Size();
  // All appeared edges are tested, inner ones too, but only against borders. Two persistent edges
  // are not tested against each other.
  for (int i = 1; i <= count; ++i) appeared.Append(GetMultiPAD()->GetCells(i, VyrPAD::kAppeared, VyrPAD::kEdges));
  if (appeared.Size() == 0) return {};
  for (Borders& kind : kinds) {
    std::vector<VyrMathBox> boxes;
    for (int i = 1; i <= count; ++i) {
      for (VyrCell* edge : GetMultiPAD()->GetCells(i, kind.side, VyrPAD::kEdges)) {
        // Skipping before both additions keeps the edges and boxes in step, which the lookup by
        // index below relies on.
        if (!newBorders_.Contains(edge)) continue;
        kind.edges.Append(edge);
        edge->GetBoundingBox(boxes.emplace_back());
      }
    }
    kind.tree = VyrBoxTree(boxes);
  }
  for (VyrCell* edge : appeared) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    for (const Borders& kind : kinds) {
      for (const int i : kind.tree.Find(box, tolerance_)) {
        // The tree counts from 0 and the list from 1, so box 0 belongs to edge 1.
        if (IsCollision(static_cast<VyrEdge*>(edge), static_cast<VyrEdge*>(kind.edges[i + 1]))) return kind.name;
      }
    }
  }
  return {};
}

// ---- Update

VyrKroJournalList* VyrTopJoinContextForFastRunExt::RunFastUpdate(VyrListPtrVyrCell& cells) {
  const VyrListPtrVyrBody *const before = GetOldInputList(), *const now = GetNewInputList();
  VyrKroJournalList* const oldJournal = GetOldJournal(1);
  // Null means that no fast update is possible. The caller's list is filled only after all faces
  // have passed, so it is unchanged then.
  if (!before || !now || before->Size() != now->Size() || !oldJournal || !GetOldResult(1)) {
    VyrKronull();
    return nullptr;
  }
  const VyrCellHashTable oldCells = GetCells(*before), newCells = GetCells(*now), made = GetCells({GetOldResult(1)});
  // A face fits into the result when what it shares with others is still there, and nothing that has gone.
  const auto isFitting = [&](const VyrCell* face) {
    VyrListPtrVyrCell border;
    face->GetAllCells(border);
    return std::all_of(border.begin(), border.end(), [&](VyrCell* cell) {
      if (cell == face) return true;
      // A cell of the new inputs fits when it is new or when the old result still has it; one that
      // the old join replaced does not. A cell that is not in the new inputs fits when it was made
      // by the join, such as a merged edge, but not when it came from an old input and has gone.
      return newCells.Contains(cell) ? !oldCells.Contains(cell) || made.Contains(cell) : !oldCells.Contains(cell);
    });
  };
  // As a set it takes an image once, even when several input faces lead to it.
  VyrCellHashTable faces;
  for (const VyrBody* input : *now) {
    for (VyrFace* face : VyrCellsOf<VyrFace>(input)) {
      VyrListPtrVyrGeometry images;
      if (oldCells.Contains(face)) {
        oldJournal->FindLasts(face, images);
      } else {
        images.Append(face);
      }
      if (images.Size() == 0) return nullptr;
      for (VyrGeometry* image : images) {
        auto* const cell = static_cast<VyrCell*>(image);
        // A face that is new to the inputs cannot be in the old result, so only images of old
        // faces are looked up there.
        if ((oldCells.Contains(face) && !made.Contains(cell)) || !isFitting(cell)) return nullptr;
        faces.Insert(cell);
      }
    }
  }
  for (VyrCell* face : faces) cells.Append(face);
  // Nothing that it names as an origin has gone.
  return oldJournal->Duplicate();
}
