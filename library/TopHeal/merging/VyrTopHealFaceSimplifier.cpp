/*
 * Merges faces that lie on one surface into a single face. PrepareMerge sorts their edges into
 * internal ones, which vanish, and border ones, which it hands to edge simplifiers where two can
 * become one. ChooseReferenceFace needs those border edges and picks the face whose result
 * survives. After healing, RemoveInternalEdges clears the result faces, and BuildMergedFace then
 * arranges the remaining borders into one region and gives its loops to the reference face.
 */
#include "VyrTopHealFaceSimplifier.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "EdgeSets.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceArrangement.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEdgeSimplifierMF.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrVertex.h"

namespace {
// Throws for a null face or one outside the shell, so callers can multiply the orientation into
// their own senses without a check.
short GetOrientationIn(const VyrShell& shell, const VyrFace* face) {
  short orientation = 0;
  if (!face || shell.GetPosition(face, &orientation) == 0) ThrowInvalidInput();
  return orientation;
}
}  // namespace

// The surface of the first face becomes the measure for all later ones. It is read before AddFace
// looks at the face, so first must not be null.
VyrTopHealFaceSimplifier::VyrTopHealFaceSimplifier(VyrTopHealContainer* container, VyrTopHealFace* first,
                                                   VyrTopHealFace* second)
    : container_(container),
      context_(container->GetContext()),
      errorMode_(context_->GetModes().errorDiagnosisLevel),
      surface_(first->GetSurface()) {
  AddFace(first);
  AddFace(second);
}

VyrTopHealFaceSimplifier::~VyrTopHealFaceSimplifier() = default;

void VyrTopHealFaceSimplifier::AddFace(VyrTopHealFace* face) {
  if (VyrIsMissing({face})) return;
  // Surfaces are compared by pointer: an equal shape on another surface object is refused. The
  // merged face rests on this one surface.
  if (face->GetSurface() != surface_) ThrowInvalidInput();
  faces_.AppendIfAbsent(face);
}

bool VyrTopHealFaceSimplifier::ContainsFace(const VyrTopHealFace* face) const {
  return std::find(faces_.begin(), faces_.end(), face) != faces_.end();
}

// ---- Before anything is healed

void VyrTopHealFaceSimplifier::CheckFaces(bool& toRemove) {
  toRemove = false;
  if (isChecked_ || faces_.Size() < 2) ThrowInvalidInput();
  // Set before the checks, so a second call throws whatever the first one found.
  isChecked_ = true;
  VyrListPtrVyrCell cells, ordered;
  for (const VyrTopHealFace* const face : faces_) cells.Append(face->GetFace());
  VyrRawCollint sizes;
  // Either all faces hang together or no two of them do. Three faces in one group give toRemove
  // false, in three groups true; two groups throw, since a part of the faces would hang together
  // and the rest not.
  const int nbGroups = container_->GetBody()->GroupConnectedCells(cells, ordered, sizes);
  if (nbGroups > 1 && nbGroups != faces_.Size()) {
    ThrowBadTopology("one surface is for faces that hang together: give the others a surface of their own");
  }
  toRemove = nbGroups > 1;
}

// Must run before ChooseReferenceFace, which needs borderEdges_ and replaces the kind set here on
// the face it picks. An edge without a healing object is bad topology, as it could be neither
// removed nor joined.
void VyrTopHealFaceSimplifier::PrepareMerge() {
  constexpr int kMerged = 6;
  VyrListPtrVyrFace cells;
  for (VyrTopHealFace* const face : faces_) {
    face->SetFaceKind(kMerged);
    cells.Append(face->GetFace());
  }
  VyrListPtrVyrEdge internal, border;
  GetInternalAndBorderEdge(container_->GetBody(), cells, internal, border);
  const auto getObjects = [this](const VyrListPtrVyrEdge& edges, VyrListPtrVyrTopHealEdge& objects) {
    for (const VyrEdge* const edge : edges) {
      VyrTopHealEdge* const object = VyrCastToHealEdge(container_->GetObjectOfCell(edge));
      if (!object) ThrowBadTopology();
      objects.Append(object);
    }
  };
  getObjects(internal, internalEdges_);
  getObjects(border, borderEdges_);
  JoinBorderEdges(internal);
  for (VyrTopHealEdge* const edge : internalEdges_) container_->Change(edge, VyrTopHealRemoved);
}

// Where only edges from inside end, nothing separates the two border edges any more; without border edges the vertex
// goes too.
void VyrTopHealFaceSimplifier::JoinBorderEdges(const VyrListPtrVyrEdge& internal) {
  // Looks at the vertices of the internal edges and counts the edges left there once the internal
  // ones are gone. With none left the vertex is removed, with two that fit they are joined, and
  // otherwise the vertex stays. An internal edge that meets border edges b1 and b2 leaves 2, so b1
  // and b2 are noted as neighbours of each other.
  const std::unordered_set<const VyrCell*> gone(internal.begin(), internal.end());
  std::unordered_set<const VyrVertex*> met;
  std::unordered_map<VyrTopHealEdge*, VyrListPtrVyrTopHealEdge> joined;
  for (const VyrEdge* const edge : internal) {
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // Several internal edges may share a vertex. Handling it once keeps a pair from being joined
      // twice.
      if (!met.insert(vertex).second) continue;
      VyrListPtrVyrCell around;
      vertex->GetBoundedCells(container_->GetBody(), around);
      VyrListPtrVyrTopHealEdge left;
      bool isKnown = true;
      for (const VyrCell* const cell : around) {
        if (gone.contains(cell)) continue;
        // One unknown edge at the vertex settles the matter: left is then incomplete, and the
        // vertex is neither removed nor used for joining.
        isKnown = isKnown && container_->HasObject(cell);
        if (isKnown) left.Append(VyrCastToHealEdge(container_->GetObjectOfCell(cell)));
      }
      if (isKnown && left.Size() == 0 && container_->HasObject(vertex)) {
        container_->Change(VyrCastToHealVertex(container_->GetObjectOfCell(vertex)), VyrTopHealRemoved);
      } else if (isKnown && left.Size() == 2 && CanBecomeOne(*left[1], *left[2])) {
        joined[left[1]].Append(left[2]);
        joined[left[2]].Append(left[1]);
      }
    }
  }

  // Gathers neighbours into chains, with one simplifier for each. Going through borderEdges_ and
  // not through the map keeps the order independent of hashing.
  std::unordered_set<const VyrTopHealEdge*> placed;
  for (VyrTopHealEdge* const first : borderEdges_) {
    if (!joined.contains(first) || !placed.insert(first).second) continue;
    bool wasThere = false;
    VyrTopHealEdgeSimplifierMF* const simplifier =
        container_->GetOrCreateEdgeSimplifierMF(first->GetFaceAt(1), first->GetFaceAt(2), first, wasThere);
    if (!simplifier) ThrowBadTopology();
    VyrListPtrVyrTopHealEdge chain;
    chain.Append(first);
    // The chain grows while it is walked, since its size is read anew on each pass. If b1 is
    // joined to b2 and b2 to b3, starting at b1 collects all three, and b2 and b3 are later
    // skipped as placed.
    for (int i = 1; i <= chain.Size(); ++i) {
      for (VyrTopHealEdge* const next : joined[chain[i]]) {
        if (!placed.insert(next).second) continue;
        simplifier->AddEdge(next);
        chain.Append(next);
      }
    }
  }
}

bool VyrTopHealFaceSimplifier::CanBecomeOne(VyrTopHealEdge& a, VyrTopHealEdge& b) {
  for (VyrTopHealEdge* const edge : {&a, &b}) {
    // The number of faces is tested first, since the lines below use both faces of the edge.
    if (edge->HasExternalCurveSpec() || edge->GetNbFaces() != 2) return false;
    if (edge->GetFaceAt(1)->IsNotOfKind1() || edge->GetFaceAt(2)->IsNotOfKind1()) return false;
  }
  // The surfaces must be the same pair, in either order. Faces would be too strict, as two edges
  // on the merged border may belong to different faces of the group. An edge with the opposite
  // order is turned later by its simplifier.
  const VyrSurface *const first = a.GetFaceAt(1)->GetSurface(), *const second = a.GetFaceAt(2)->GetSurface();
  const VyrSurface *const other1 = b.GetFaceAt(1)->GetSurface(), *const other2 = b.GetFaceAt(2)->GetSurface();
  return (first == other1 && second == other2) || (first == other2 && second == other1);
}

// The flexible face that the caller has named first; one with a border of its own is better.
void VyrTopHealFaceSimplifier::ChooseReferenceFace() {
  constexpr int kReference = 7;
  // A border edge that is itself simplified does not count as a border of its own.
  const auto hasOwnBorder = [this](const VyrTopHealFace* face) {
    return std::any_of(borderEdges_.begin(), borderEdges_.end(), [face](VyrTopHealEdge* edge) {
      return !edge->IsSimplified() && (edge->GetFaceAt(1) == face || edge->GetFaceAt(2) == face);
    });
  };
  // The smallest rank wins, and false sorts before true: first a border of its own, then being
  // flexible, then the lower index. A rigid face with a border, (false, true, 0), beats a flexible
  // one without, (true, false, 1). On a tie the face that was added first is taken.
  const auto getRank = [&](VyrTopHealFace* face) {
    const bool isNamed = context_->IsFlexibleFace(face->GetFace());
    return std::tuple(!hasOwnBorder(face), !face->IsFlexible(),
                      isNamed ? context_->GetFlexibleFaceIndex(face->GetFace()) : 0);
  };
  referenceFace_ = *std::min_element(faces_.begin(), faces_.end(),
                                     [&](VyrTopHealFace* a, VyrTopHealFace* b) { return getRank(a) < getRank(b); });
  referenceFace_->SetFaceKind(kReference);
}

bool VyrTopHealFaceSimplifier::HasUnsolvedCell() {
  // Below mode 2 the edges are not even searched.
  if (errorMode_ < 2) return false;
  const auto isUnsolved = [](const VyrTopHealEdge* edge) { return edge->IsUnsolved(); };
  hasUnsolved_ = hasUnsolved_ || std::any_of(borderEdges_.begin(), borderEdges_.end(), isUnsolved) ||
                 std::any_of(internalEdges_.begin(), internalEdges_.end(), isUnsolved);
  return hasUnsolved_;
}

// ---- The result

void VyrTopHealFaceSimplifier::RemoveInternalEdges() {
  // Has to run before BuildMergedFace, because TakeBorders treats whatever the loops still hold as
  // border. The loops are not completed here; their remaining edges are arranged anew there.
  for (VyrTopHealEdge* const edge : internalEdges_) {
    VyrEdge* const gone = edge->GetResultEdge();
    if (!gone) ThrowBadTopology();
    for (int i = 1; i <= 2; ++i) {
      VyrTopHealFace* const face = edge->GetFaceAt(i);
      face->RemoveEdge(edge);
      VyrFace* const result = face->GetNewFace();
      for (int k = 1; k <= result->GetNbDomains(); ++k) {
        if (result->GetDomain(k)->GetPosition(gone) != 0) result->GetDomain(k)->RemoveCell(gone);
      }
    }
    // The vertices are detached but not given up here, as border edges may still end on them.
    for (VyrVertex* const vertex : {gone->GetStartVertex(), gone->GetEndVertex()}) gone->RemoveVertex(vertex);
    gone->GetFactory()->GiveUp(gone);
    edge->SetStartVertex(nullptr, false);
    edge->SetEndVertex(nullptr, false);
    // The result edge has just been given up, so the object must not keep pointing to it.
    edge->ForgetResultEdge();
  }
}

// Gives a flexible face that has changed its surface the surface of the group. The sense is
// derived from a rigid face of the group; without one nothing is set and the answer is false.
bool VyrTopHealFaceSimplifier::SetSurfaceOnResultFace(VyrTopHealFace* face) {
  if (VyrIsMissing({face, container_->GetShell()})) return false;
  if (!face->IsFlexible() || face->GetSurface() == face->GetInitialSurface()) ThrowInvalidInput();
  const auto model = std::find_if(faces_.begin(), faces_.end(),
                                  [&](VyrTopHealFace* other) { return other != face && !other->IsFlexible(); });
  if (model == faces_.end()) return false;
  short sense = 1;
  if ((*model)->GetFace()->GetSurface(&sense) != surface_) ThrowInvalidInput();
  const VyrShell& shell = *container_->GetShell();
  // Makes both faces look to the same side of the shell. If the model has sense 1 and orientation
  // 1 and the face has orientation -1, the face gets sense -1.
  sense *= GetOrientationIn(shell, (*model)->GetFace()) * GetOrientationIn(shell, face->GetFace());
  return face->GetNewFace()->SetSurface(surface_, sense);
}

void VyrTopHealFaceSimplifier::BuildMergedFace() {
  VyrShell* const shell = container_->GetResultHolder();
  if (VyrIsMissing({shell, referenceFace_}) || !referenceFace_->GetNewFace()) ThrowBadTopology();
  VyrFace* const merged = referenceFace_->GetNewFace();
  // The borders of all faces are read here, so this must come before the loop that takes the other
  // faces out of the shell and gives them up.
  TakeBorders(*merged, *shell);
  VyrListPtrVyrGeometry former;
  for (VyrTopHealFace* const face : faces_) {
    // The former face is noted before SetMergeResult links the object to the reference face; from
    // then on its own face is asked for by GetOwnNewFace.
    former.Append(face->GetNewFace());
    if (face == referenceFace_) continue;
    face->SetMergeResult(referenceFace_);
    shell->RemoveCell(face->GetOwnNewFace());
    merged->GetFactory()->GiveUp(face->GetOwnNewFace());
  }
  if (VyrKroJournalList* const journal = container_->GetTopData()->GetJournal()) {
    journal->Report(VyrKroJournal::Absorption, former, {merged});
  }
  context_->SetFaceSimplifDone();
}

void VyrTopHealFaceSimplifier::TakeBorders(VyrFace& merged, VyrShell& shell) {
  short side = 1;
  if (merged.GetSurface(&side) != surface_) ThrowBadTopology();
  const short orientation = GetOrientationIn(shell, &merged);
  VyrFaceArrangement arrangement(surface_, side);
  for (const VyrTopHealFace* const object : faces_) {
    VyrFace* const face = object->GetNewFace();
    // Relates the face to the merged one. If their orientations in the shell differ, turn is -1
    // and an edge used with sense 1 enters the arrangement with -1.
    const short turn = GetOrientationIn(shell, face) * orientation;
    for (const VyrLoop* const loop : VyrDomainsOf(face)) {
      for (int k = 1; k <= loop->GetNbCells(); ++k) {
        short sense = 1;
        auto* const edge = static_cast<VyrEdge*>(loop->GetCell(k, &sense));
        VyrPCurve* const pcurve = edge->GetPCurve(face, sense);
        if (!pcurve) ThrowBadTopology();
        arrangement.AddBorder({edge, pcurve}, sense * turn);
      }
    }
  }
  const std::vector<VyrFaceArrangement::Region> regions = arrangement.Run();
  // More or fewer regions than one could not be held by the single reference face.
  if (regions.size() != 1) ThrowBadTopology();
  // A helper face that just supplies the loops. The merged face keeps its identity and exchanges
  // its own loops for these, which is possible now that the arrangement has read the old ones.
  VyrFace* const made = VyrMakeFace(container_->GetResultBody(), surface_, side, regions.front());
  while (merged.GetNbDomains() > 0) merged.RemoveDomain(merged.GetDomain(1), 1);
  // The first loop is taken each time because the list shrinks with every move. Once empty, the
  // helper face is removed without taking the loops along.
  while (made->GetNbDomains() > 0) {
    VyrLoop* const loop = made->GetDomain(1);
    merged.AddDomain(loop);
    made->RemoveDomain(loop);
  }
  merged.GetFactory()->Remove(made);
}
