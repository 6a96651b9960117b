/*
 * Keeps a face of the shell as a row of places, where a place holds the current edge, the edge it
 * descends from and its signs in the loop and on the face. BuildEdges fills the row in the order
 * of the input loops, cuts replace edges in it during merging, and BuildResultFace turns it back
 * into loops. Face and edges refer to each other: InsertPlace makes both links, while EdgeDeleted
 * clears the face's side and leaves the edge's side to the caller. Faces that become connected
 * share a shell number, and their orientations are made to agree when two shells meet.
 */
#include "VyrHybFace.h"

#include <algorithm>
#include <map>
#include <set>

#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShell.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"

// A new face starts with a shell number of its own. It gives this up when an edge turns out to be
// shared with a face of another shell.
VyrHybFace::VyrHybFace(VyrHybAssembleShell* owner, VyrFace* face, short orientation)
    : VyrHybCell(owner, face), shellNumber_(owner->TakeShellNumber()), orientation_(orientation) {
  if (face) AttachTo(face);
  owner->AddHFace(this);
}

VyrHybFace::~VyrHybFace() {
  // Called without notice, so the edges are left alone; they may no longer exist by then.
  Discard(0);
}

int VyrHybFace::GetKey() {
  static const int key = VyrGiveUniqueAttributeKey();
  return key;
}

VyrHybFace* VyrHybFace::GetHybFace(const VyrCell* cell) {
  return static_cast<VyrHybFace*>(GetHybCell(cell, GetKey()));
}

void VyrHybFace::Discard(short notify) {
  if (IsDiscarded()) return;
  if (centerPoint_) {
    RemoveAttributeFrom(centerPoint_);
    GetOwner()->GetFactory()->Remove(centerPoint_, 0);
    centerPoint_ = nullptr;
  }
  RemoveAttributeFrom(GetCell());
  VyrHybCell::Discard(notify);
  // The row is moved out first, so no call back into this face can change what the loop below runs
  // over.
  const std::vector<Place> places = std::exchange(places_, {});
  if (!notify) return;
  for (const Place& place : places) {
    place.ancestor->CountDescendant(-1);
    // RemoveFace gives 1 when the edge has no face left, and such an edge goes as well.
    if (!place.edge->IsDiscarded() && place.edge->RemoveFace(this) == 1) place.edge->Discard(1);
  }
}

short VyrHybFace::AddBody(VyrBody* body) {
  short several = 0;
  // There is no early exit, because the body has to reach all the edges, whatever the first ones
  // answer.
  for (const Place& place : places_) {
    if (place.edge->AddBody(body) == 1) several = 1;
  }
  return VyrHybCell::AddBody(body) == 1 ? 1 : several;
}

VyrSurface* VyrHybFace::GetSurface(short* orientation) const {
  const auto* const face = static_cast<const VyrFace*>(GetOriginalCell());
  return face ? face->GetSurface(orientation) : nullptr;
}

// ---- Edges

bool VyrHybFace::BuildEdges() {
  // Gives the edges of the input face their places, in the order of the walk. An edge that a
  // neighbour has already made is used again, and this is what links the two faces. Returns true
  // when an outer loop passes the same vertex twice, and also when there is no cell; without a
  // border to walk it returns false.
  constexpr short kOuterLoop = 1;
  constexpr int kPassesTwice = 4;  // two edges meet at each passage
  const auto* const face = static_cast<const VyrFace*>(GetCell());
  if (VyrIsMissing({face})) return true;
  const std::unique_ptr<VyrBorderIterator> walk(face->CreateBorderIterator());
  if (!walk) return false;
  bool passesTwice = false;
  std::map<const VyrHybVertex*, int> met;
  short side = 1;
  VyrDomain* loop = nullptr;
  bool isNewLoop = false;
  while (VyrCell* cell = walk->Next(&side, &loop, &isNewLoop)) {
    if (isNewLoop) met.clear();
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrHybEdge* own = VyrHybEdge::GetHybEdge(edge);
    if (own) {
      if (GetOwner()->GetBorderMode() && own->GetEdgeStatus() == VyrHybEdge::kDegeneratedEdge) {
        own->SetEdgeStatus(VyrHybEdge::kMerged);
      }
      // The face takes the shell number of the neighbour across a known edge. Its orientation is
      // left as it is here.
      if (own->GetNbFaces() && !own->BoundsFace(this)) shellNumber_ = own->GetFace(1)->GetShellNumber();
    } else {
      own = new VyrHybEdge(GetOwner(), edge);
      own->SetDegenerateStatus();
    }
    if (own->BoundsFace(this)) {  // a seam, met again
      // The seam keeps the one place from its first visit; BuildResultFace adds the second run
      // along it.
      own->SetEdgeStatus(VyrHybEdge::kMerged);
      continue;
    }
    const short sense = side == -1 ? -1 : 1;
    // An edge starts as its own ancestor. Pieces cut from it later keep this ancestor, which leads
    // them back to the input edge.
    InsertPlace(GetNbEdges() + 1, {own, own, sense, sense}, edge->GetPCurve(face, side));
    if (loop->GetLocation() != kOuterLoop) continue;
    for (const VyrHybVertex* vertex : {own->GetVertex1(), own->GetVertex2()}) {
      // Both ends of an edge are counted, so a vertex that the loop passes once reaches 2 and one
      // that it passes twice reaches 4. The counts start again with a new loop.
      passesTwice |= ++met[vertex] == kPassesTwice;
    }
  }
  return passesTwice;
}

// The position counts from 1 and may be at most one past the last place, which appends.
void VyrHybFace::InsertPlace(int position, const Place& place, VyrPCurve* pcurve) {
  places_.insert(places_.begin() + (position - 1), place);
  place.ancestor->CountDescendant(1);
  place.edge->AddFace(this, pcurve);
}

VyrHybEdge* VyrHybFace::GetEdge(int i) const {
  if (i >= 1 && i <= GetNbEdges()) return places_[i - 1].edge;
  VyrKronull();
  return nullptr;
}

// Positions count from 1, so that 0 can mean that the edge is not in the face.
int VyrHybFace::GetPosition(const VyrHybEdge* edge) const {
  const auto at = std::ranges::find(places_, edge, &Place::edge);
  return at == places_.end() ? 0 : static_cast<int>(at - places_.begin()) + 1;
}

VyrHybEdge* VyrHybFace::GetAncestor(const VyrHybEdge* edge) const {
  const int position = GetPosition(edge);
  if (position) return places_[position - 1].ancestor;
  VyrKronull();
  return nullptr;
}

// Returns 0 on success and 1 when the edge is not in the face. The outputs are left untouched
// then, so a caller that ignores the result has to preset them, as GetSide does.
int VyrHybFace::GetSideAndLoopOrientation(const VyrHybEdge* edge, short& side, short& loopOrientation) const {
  const int position = GetPosition(edge);
  if (!position) return 1;
  side = places_[position - 1].side;
  loopOrientation = places_[position - 1].loopOrientation;
  return 0;
}

short VyrHybFace::GetSide(const VyrHybEdge* edge) const {
  short side = 1, unused;
  GetSideAndLoopOrientation(edge, side, unused);
  return side;
}

// Returns the former position, or 0 if the edge was not there. The edge still lists this face
// afterwards, so CutAnEdge and InsertPiece call RemoveFace as well.
int VyrHybFace::EdgeDeleted(const VyrHybEdge* edge) {
  const int position = GetPosition(edge);
  if (!position) {
    VyrKroOutput::GetErr() << "VyrHybFace::EdgeDeleted : pas d'edge correspondante\n";
    return 0;
  }
  places_[position - 1].ancestor->CountDescendant(-1);
  places_.erase(places_.begin() + (position - 1));
  return position;
}

bool VyrHybFace::HasActiveEdge() const {
  return std::ranges::any_of(places_, [](const Place& place) { return place.edge->IsActive(); });
}

bool VyrHybFace::HasNoMergedEdge() const {
  return std::ranges::none_of(places_,
                              [](const Place& place) { return place.edge->GetEdgeStatus() == VyrHybEdge::kMerged; });
}

VyrHybEdge* VyrHybFace::GetFirstActiveNonBorderEdge() const {
  const auto at = std::ranges::find_if(places_, [](const Place& place) {
    return place.edge->IsActive() && place.edge->GetEdgeStatus() != VyrHybEdge::kBorderEdge;
  });
  return at == places_.end() ? nullptr : at->edge;
}

bool VyrHybFace::HasEdgeWithOriginalCell(const VyrCell* cell) const {
  return std::ranges::any_of(places_, [cell](const Place& place) { return place.edge->GetOriginalCell() == cell; });
}

VyrCell* VyrHybFace::GetAncestorCellIfUnique(const VyrHybEdge* edge) const {
  const VyrHybEdge* const ancestor = GetAncestor(edge);
  // Several places with the same ancestor mean that it has been cut into pieces. No single one
  // stands for it then, and the answer is null.
  if (!ancestor || std::ranges::count(places_, ancestor, &Place::ancestor) > 1) return nullptr;
  return ancestor->GetOriginalCell();
}

bool VyrHybFace::IsVertexCountUnbalanced() const {
  // Plain closed loops have as many vertices as edges, such as 3 and 3 for a triangle. If two of
  // its corners have become one vertex, the count is 2 against 3 edges.
  std::set<const VyrHybVertex*> vertices;
  for (const Place& place : places_) vertices.insert({place.edge->GetVertex1(), place.edge->GetVertex2()});
  return static_cast<int>(vertices.size()) != GetNbEdges();
}

// The mean of the corners, made at the first call and then returned as it is, even if edges have
// changed since. In a closed loop a corner is met by two edges, hence the 0.5: four edges add up
// eight points, and 0.5 / 4 = 0.125 gives their mean.
VyrCartesianPoint* VyrHybFace::GetCenterPoint() {
  if (centerPoint_ || places_.empty()) return centerPoint_;
  VyrMathVector sum;
  for (const Place& place : places_) {
    for (VyrHybVertex* vertex : {place.edge->GetVertex1(), place.edge->GetVertex2()}) {
      if (vertex) {
        sum = sum + (vertex->GetCoordinates() - VyrMathO);
      } else {
        VyrKronull();
      }
    }
  }
  centerPoint_ = GetOwner()->GetFactory()->CreateCartesianPoint(VyrMathO + sum * (0.5 / GetNbEdges()));
  return centerPoint_;
}

VyrMathBox VyrHybFace::GetBox() const {
  VyrMathBox box;
  for (const Place& place : places_) box.AddInside(*place.edge->GetBox());
  return box;
}

// ---- Cuts

bool VyrHybFace::FoldsOverNeighbour(VyrHybEdge* piece, VyrHybEdge*& sameArc) const {
  // Looks at edges that share a vertex with the piece and stops at the first that overlaps it.
  // sameArc is set only together with a true result; it names a neighbour that covers the same arc
  // between the same two vertices.
  sameArc = nullptr;
  for (const Place& place : places_) {
    VyrHybEdge* const edge = place.edge;
    if (edge == piece || !edge->HasCommonVertex(piece)) continue;
    const VyrHybEdge::Common common = VyrHybEdge::MakeMergedEdgeCurve(edge, piece);
    if (!common) continue;
    bool isSameArc = false;
    const bool folds = IsAutoIntersection(edge, piece, common, &isSameArc);
    if (isSameArc) sameArc = edge;
    if (folds) return true;
  }
  return false;
}

// An edge of the face whose place is taken by others.
struct VyrHybFace::Replacement {
  // Copies what is needed of the old edge's place, because CutAnEdge takes it out of the row right
  // afterwards.
  Replacement(VyrHybFace& owner, VyrHybEdge* replaced, int position)
      : face(owner),
        old(replaced),
        place(owner.places_[position - 1]),
        curve(replaced->GetEdgeCurve(&orientation)),
        pcurve(replaced->GetPCurve(&owner)),
        exact(owner.GetOwner()->GetTolerance() <= owner.GetOwner()->GetResolution()) {
    for (int i = 0; i < position - 1; ++i) before.insert(face.places_[i].edge);
  }

  // The edge goes behind the last one known to stand before it and then joins that set itself. If
  // B is cut in a row A B C, the insertions P, M, Q give A P M Q C. A turn of -1 reverses both
  // signs, for an edge that runs against the old one.
  void Insert(VyrHybEdge* edge, short turn) {
    int at = 0;
    for (int i = 0; i < face.GetNbEdges(); ++i) {
      if (before.contains(face.places_[i].edge)) at = i + 1;
    }
    face.InsertPlace(
        at + 1,
        {edge, place.ancestor, static_cast<short>(place.loopOrientation * turn), static_cast<short>(place.side * turn)},
        pcurve);
    before.insert(edge);
  }

  // What the old edge leaves between two vertices.
  void InsertPiece(VyrHybVertex* from, VyrHybVertex* to) {
    // If the merged edge reaches the end of the old one, both vertices are the same and nothing is
    // left over on that side.
    if (!from || !to || from == to) return;
    auto* const piece = new VyrHybEdge(face.GetOwner(), curve, from, to, orientation, old);
    if (piece->GetEdgeStatus() == VyrHybEdge::kDegeneratedEdge) {
      piece->Discard(1);
      return;
    }
    VyrHybEdge* sameArc = nullptr;
    // Without a fold the piece simply goes in. A fold is closed by bringing the piece's ends
    // together. If a neighbour covers the same arc, the loop would run there and back, so both are
    // taken out and it still closes at the vertex where they began.
    if (!exact || !face.FoldsOverNeighbour(piece, sameArc)) return Insert(piece, 1);
    if (!sameArc) return Collapse(piece);
    face.EdgeDeleted(sameArc);
    if (sameArc->RemoveFace(&face) == 1) sameArc->Discard(1);
    piece->Discard(1);
  }

  void Collapse(VyrHybEdge* edge) {
    VyrKroOutput::GetErr() << "VyrHybFace::CutAnEdge : Creation d'Auto-Intersection interdite ...\n";
    // Makes CutAnEdge return true, upon which MergeEdges gives up the merge. Bringing the ends
    // together lets the loop close without this edge.
    foldsOver = true;
    if (edge->GetVertex1()) edge->GetVertex1()->MergeVertices(edge->GetVertex2(), 1);
  }

  VyrHybFace& face;
  VyrHybEdge* const old;
  const Place place;
  // Has to be declared before curve: the constructor fills it while it initialises curve, and a
  // later declaration would set it back to 1.
  short orientation = 1;
  VyrEdgeCurve* const curve;
  VyrPCurve* const pcurve;
  // Folds are looked for only while the shell's tolerance does not exceed its resolution.
  const bool exact;
  // Merges of vertices may take neighbours out, so the place is told by the edges before it.
  std::set<const VyrHybEdge*> before;
  bool foldsOver = false;
};

// Puts the merged edge, with what the old one leaves before and after it, in the old edge's place.
// The sense is that of the old edge on the common curve. True means that the face folded or that
// the old edge was not in it, and MergeEdges then returns no edge.
bool VyrHybFace::CutAnEdge(VyrHybEdge* old, VyrHybEdge* merged, short sense) {
  if (VyrIsMissing({old, merged})) return false;
  const int position = GetPosition(old);
  if (!position) {
    VyrKroOutput::GetErr() << "VyrHybFace::CutAnEdge : iOldHEdge n'est pas dans la face\n";
    return true;
  }
  Replacement replacement(*this, old, position);
  EdgeDeleted(old);
  // The old edge loses its place now, but it is discarded last, because the pieces still read its
  // vertices.
  const bool isFree = old->RemoveFace(this) == 1;
  const auto finish = [&] {
    if (isFree && !old->IsDiscarded()) old->Discard(1);
  };
  // Happens when both old edges bound this same face: the first cut has put the merged edge in,
  // and the second has just its old edge to remove.
  if (GetPosition(merged)) {
    finish();
    return false;
  }

  const auto addPiece = [&](bool atStart) {
    // Picks the vertex of the merged edge that faces the given end. Take an old edge from V1 to V2
    // with sense -1 and a merged edge from W1 to W2: the start piece runs from V1 to W2 and the
    // end piece from W1 to V2.
    VyrHybVertex* const cut = (sense >= 1) == atStart ? merged->GetVertex1() : merged->GetVertex2();
    replacement.InsertPiece(atStart ? old->GetVertex1() : cut, atStart ? cut : old->GetVertex2());
  };
  // The row follows the loop, so an edge that the loop runs backwards puts its end piece first.
  const bool startFirst = replacement.place.loopOrientation == 1;
  addPiece(startFirst);
  // Inserting the first piece may have merged vertices and taken the merged edge with them.
  if (!merged->IsDiscarded()) {
    // Has to be read before Insert, which adds this face to the edge. Afterwards it could no
    // longer be told whether another face was there first.
    VyrHybFace* const known = merged->NextFace(nullptr);
    replacement.Insert(merged, sense >= 1 ? 1 : -1);
    if (known) JoinShells(known, merged);
    addPiece(!startFirst);
  }
  VyrHybEdge* sameArc = nullptr;
  // The merged edge is tested last, when its pieces are in the row. Whatever the kind of fold, the
  // edge collapses.
  if (replacement.exact && !merged->IsDiscarded() && FoldsOverNeighbour(merged, sameArc)) replacement.Collapse(merged);
  finish();
  return replacement.foldsOver;
}

// Splits an edge at the middle of its parameter range into two pieces that meet at a new vertex. A
// loop of one closed edge can take part in merging after this, since MakeMergedEdgeCurve passes
// over closed edges.
void VyrHybFace::CutAMonoEdgeLoop(VyrHybEdge* edge) {
  const int position = GetPosition(edge);
  if (!position) {
    VyrKroOutput::GetErr() << "VyrHybFace::CutAnEdge : iOldEdge n'est pas dans la face\n";
    return;
  }
  // A copy, because inserting the pieces shifts the row and may move it in memory.
  const Place place = places_[position - 1];
  VyrHybAssembleShell& owner = *GetOwner();
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetEdgeCurve(&orientation);
  VyrPCurve* const pcurve = edge->GetPCurve(this);
  VyrCrvParam ends[2], middle;
  if (!edge->GetEndParam(1, ends[0]) || !edge->GetEndParam(2, ends[1])) {
    VyrKronull();
    return;
  }
  middle.SetParam(0.5, ends[0], ends[1]);
  VyrPoint* const point = owner.GetFactory()->CreatePointOnEdgeCurve(curve, curve, middle);
  owner.KeepMade(point);
  auto* const vertex = new VyrHybVertex(&owner, nullptr, point);
  VyrHybEdge* const pieces[2] = {
      new VyrHybEdge(&owner, curve, edge->GetVertex1(), vertex, orientation, edge->GetEndPoint(1), point),
      new VyrHybEdge(&owner, curve, vertex, edge->GetVertex2(), orientation, point, edge->GetEndPoint(2))};
  for (VyrHybEdge* piece : pieces) {
    piece->SetDegenerateStatus();
    if (!piece->IsDegenerated()) continue;
    VyrKroOutput& err = VyrKroOutput::GetErr();
    err << " CutAMonoEdgeLoop : creation d'une Hedge degeneree !!! : ";
    piece->DumpName(err);
    err << "\n";
  }
  // The cut is given up only if both halves are degenerated; the face then keeps the edge it had.
  if (std::ranges::all_of(pieces, [](const auto* p) { return p->GetEdgeStatus() == VyrHybEdge::kDegeneratedEdge; })) {
    for (VyrHybEdge* piece : pieces) piece->Discard(1);
    return;
  }
  DetachAttribute();
  const int first = place.loopOrientation == 1 ? 0 : 1;  // along the loop
  // Both pieces go in at the same position, so the one inserted last comes first. With loop
  // orientation 1, pieces[1] goes in and pieces[0] then pushes in before it; the old edge moves
  // behind both until it is discarded.
  for (const int i : {1 - first, first}) {
    InsertPlace(position, {pieces[i], place.ancestor, place.loopOrientation, place.side}, pcurve);
  }
  edge->Discard(1);
}

VyrHybEdge* VyrHybFace::MergeWithFace(VyrHybFace* other) {
  if (!other) VyrKronull();
  if (!other || other == this) return nullptr;
  // Both rows are copied, because a merge changes them even when it fails halfway. Edges that
  // vanished since are skipped. The first success ends the search, so a caller that wants more has
  // to call again.
  const std::vector<Place> own = places_;
  for (const Place& theirs : std::vector(other->places_)) {
    for (const Place& place : own) {
      if (theirs.edge->IsDiscarded() || place.edge->IsDiscarded()) continue;
      if (VyrHybEdge* merged = VyrHybEdge::MergeWith(place.edge, theirs.edge, false)) return merged;
    }
  }
  return nullptr;
}

int VyrHybFace::RemoveDegeneratedEdges(bool alsoShort) {
  DetachAttribute();
  // Collected first, since merging vertices and discarding edges change the row. The count
  // returned includes edges that vanish along with others on the way.
  std::vector<VyrHybEdge*> gone;
  for (const Place& place : places_) {
    if (place.edge->GetEdgeStatus() == VyrHybEdge::kDegeneratedEdge || (alsoShort && !place.edge->IsLongEnough())) {
      gone.push_back(place.edge);
    }
  }
  VyrKroJournalList* const journal = GetOwner()->GetReport();
  const bool isAll = static_cast<int>(gone.size()) == GetNbEdges();
  for (VyrHybEdge* edge : gone) {
    if (edge->IsDiscarded()) continue;
    if (journal && edge->GetOriginalCell()) journal->ReportDeletion({edge->GetOriginalCell()});
    // If no edge would remain, they are all discarded outright. Otherwise an edge goes by merging
    // its two vertices, which keeps the loop closed; a closed edge has no two vertices to merge
    // and is passed over.
    if (isAll) {
      edge->Discard(1);
    } else if (edge->GetVertex1() && edge->GetVertex2() && !edge->IsClosed()) {
      edge->GetVertex1()->MergeVertices(edge->GetVertex2(), 1);
    }
  }
  return static_cast<int>(gone.size());
}

// ---- Folds

bool VyrHybFace::IsAutoIntersection(const VyrHybEdge* edge, const VyrHybEdge* piece, const VyrHybEdge::Common& common,
                                    bool* isSameArc) const {
  // Neighbours touch at their shared vertex in any case, so they overlap only if the common part
  // reaches away from it. limits[0] has to belong to edge, which means that the Common must come
  // from a call with the two edges in this same order.
  if (isSameArc) *isSameArc = false;
  if (!edge || !piece || !common || edge->IsClosed() || piece->IsClosed()) {
    VyrKronull();
    return false;
  }
  const VyrEdgeCurve& curve = *edge->GetEdgeCurve();
  const VyrMathPoint ends[2] = {curve.EvalPoint(common.limits[0].GetLow()),
                                curve.EvalPoint(common.limits[0].GetHigh())};
  const double epsilon = GetOwner()->IsWithNewAlgoFirstStep()
                             ? GetOwner()->GetResolution() * GetOwner()->GetResolution()
                             : GetOwner()->GetFactory()->GetTolerance().GetSquareLengthTolerance();
  bool overlaps = false;
  std::vector<VyrMathPoint> corners;
  for (const VyrHybVertex* vertex : {edge->GetVertex1(), edge->GetVertex2()}) {
    if (vertex != piece->GetVertex1() && vertex != piece->GetVertex2()) continue;
    VyrMathPoint own, theirs;
    if (!vertex->GetPointOnEdgeCurve(edge, &own) || !vertex->GetPointOnEdgeCurve(piece, &theirs)) return false;
    corners.push_back(own);
    // The vertex has a point on both curves, and their squared distance is the slack allowed. With
    // points 0.1 apart the spread is about 0.01: an end 0.5 away from them gives 0.25 and counts
    // as an overlap, while an end at the corner does not.
    const double spread = own.SquareDistanceTo(theirs) + epsilon;
    for (const VyrMathPoint& end : ends) {
      overlaps |= end.SquareDistanceTo(own) > spread || end.SquareDistanceTo(theirs) > spread;
    }
  }
  // With both vertices shared and both ends of the common part at one of them, the two edges cover
  // one and the same arc.
  if (isSameArc && overlaps && corners.size() == 2) {
    const double tolerance = GetOwner()->GetTolerance();
    *isSameArc = std::ranges::all_of(ends, [&](const VyrMathPoint& end) {
      return std::ranges::any_of(corners, [&](const VyrMathPoint& at) { return at.DistanceTo(end) <= tolerance; });
    });
  }
  return overlaps;
}

bool VyrHybFace::HasSelfOverlappingEdges(double tolerance) const {
  for (int i = 0, count = GetNbEdges(); i < count; ++i) {
    // An edge is paired with the next in the row and the last with the first. Where one loop gives
    // way to another this also pairs strangers, but without a shared vertex IsAutoIntersection
    // says no.
    VyrHybEdge *const edge = places_[i].edge, *const next = places_[(i + 1) % count].edge;
    if (edge == next || !edge->IsActive() || !next->IsActive() || edge->IsClosed() || next->IsClosed()) continue;
    const VyrHybEdge::Common common = VyrHybEdge::MakeMergedEdgeCurve(edge, next, tolerance);
    if (common && IsAutoIntersection(edge, next, common)) return true;
  }
  return false;
}

bool VyrHybFace::HasMergeableEdges() const {
  // Tries all pairs, not just neighbours, until one matches: up to 45 searches for 10 edges. They
  // go past Merge, so no pair is marked as tried.
  for (std::size_t i = 0; i < places_.size(); ++i) {
    for (std::size_t j = i + 1; j < places_.size(); ++j) {
      if (VyrHybEdge::MakeMergedEdgeCurve(places_[i].edge, places_[j].edge)) return true;
    }
  }
  return false;
}

// ---- Orientation

void VyrHybFace::JoinShells(VyrHybFace* other, const VyrHybEdge* across) {
  // Without this test the size of a shell that meets itself would be added to itself.
  if (other->shellNumber_ == shellNumber_) return;
  // The smaller one is turned.
  VyrHybAssembleShell& owner = *GetOwner();
  // Both are references into the shell's table, so the sum is taken before either is changed and
  // goes to the number that survives. With 5 faces here and 2 there, this shell becomes 7 and the
  // 2 are turned; at equal sizes this one is turned.
  int &own = owner.GetShellSize(shellNumber_), &theirs = owner.GetShellSize(other->shellNumber_);
  const int sum = own + theirs;
  if (own > theirs) {
    own = sum;
    other->PropagateOrientation(this, across);
  } else {
    theirs = sum;
    PropagateOrientation(other, across);
  }
}

void VyrHybFace::PropagateOrientation(const VyrHybFace* from, const VyrHybEdge* across) {
  struct Step {
    VyrHybFace* face;
    const VyrHybFace* from;
    const VyrHybEdge* across;
  };
  std::vector<Step> steps{{this, from, across}};
  while (!steps.empty()) {
    const Step step = steps.back();
    steps.pop_back();
    VyrHybFace& face = *step.face;
    // The shell number doubles as the mark of a visit. The walk ends at faces that already have
    // the new number, so the two shells must differ when it starts.
    if (face.shellNumber_ == step.from->shellNumber_) continue;
    face.shellNumber_ = step.from->shellNumber_;
    // Faces that see the edge from opposite sides get the same orientation: with sides 1 and -1
    // and a neighbour at 1, -1 * 1 * -1 = 1. Equal sides give the opposite one.
    face.orientation_ =
        static_cast<short>(-step.from->orientation_ * step.from->GetSide(step.across) * face.GetSide(step.across));
    for (const Place& place : face.places_) {
      if (place.edge == step.across || place.edge->GetNbFaces() < 2) continue;
      for (VyrHybFace* next : place.edge->GetFaces()) {
        if (next != &face) steps.push_back({next, &face, place.edge});
      }
    }
  }
}

bool VyrHybFace::AreSidesCompatible(const VyrHybFace* other, const VyrHybEdge* own, const VyrHybEdge* theirs,
                                    int sense) const {
  if (VyrIsMissing({other})) return false;
  // Faces of different shells fit in any case, because JoinShells can still turn one of them.
  if (shellNumber_ != other->shellNumber_) return true;
  // Within a shell both orientations are settled. At equal orientations and sense 1, sides 1 and
  // -1 fit, since -1 differs from 1, while sides 1 and 1 do not.
  return GetSide(own) * other->GetSide(theirs) * sense != orientation_ * other->orientation_;
}

// Carries orientation and shell number from this face over to its neighbours and tells whether
// they agree wherever the walk meets a face again. The marks on edges and faces steer the walk;
// they are set here but not cleared, so old marks cut it short. checkVisited just adds the
// warnings.
bool VyrHybFace::CheckSideCoherence(bool stopAtFirst, bool checkVisited) {
  bool isCoherent = true;
  std::vector<VyrHybFace*> open{this};
  while (!open.empty()) {
    VyrHybFace& face = *open.back();
    open.pop_back();
    for (const Place& place : face.places_) {
      VyrHybEdge& edge = *place.edge;
      if (edge.IsMarked() || edge.GetNbFaces() != 2) continue;
      edge.Mark();
      VyrHybFace* const other = edge.GetFace(edge.GetFace(1) == &face ? 2 : 1);
      // Two faces agree when the product of their sides is the opposite of the product of their
      // orientations. A face without a mark is turned until it agrees; one that has a mark is
      // compared and left as it is.
      const int sides = place.side * other->GetSide(&edge);
      if (!other->IsMarked()) {
        other->orientation_ = static_cast<short>(-face.orientation_ * sides);
        other->shellNumber_ = face.shellNumber_;
        other->Mark();
        open.push_back(other);
      } else if (sides == face.orientation_ * other->orientation_) {
        isCoherent = false;
        if (checkVisited) face.WarnOfIncoherence(edge, *other);
        if (stopAtFirst) return false;
      }
    }
  }
  return isCoherent;
}

void VyrHybFace::WarnOfIncoherence(const VyrHybEdge& edge, const VyrHybFace& other) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto writeEdge = [&out](VyrHybEdge* at) {
    at->DumpName(out);
    out << "(" << (at->GetNbFaces() > 1 ? at->GetAngleBetweenFaces() : 0) << ") ";
  };
  const auto writeFace = [&](const VyrHybFace& face) {
    face.DumpName(out);
    out << " : ";
    for (const Place& place : face.places_) {
      // Edges without a mark, which the check has not reached, are left out.
      if (place.edge->IsMarked()) writeEdge(place.edge);
    }
  };
  out << "\n\n !!!! WNG WNG : incoherence de side sur ";
  writeEdge(const_cast<VyrHybEdge*>(&edge));
  out << "\n entre ";
  writeFace(other);
  out << "\n et    ";
  writeFace(*this);
  out << "\n\n";
}

// ---- Result

void VyrHybFace::BuildResultFace(VyrShell* shell) {
  // Follows the domains of the input face and puts in place of an input edge whatever has become
  // of it. The result goes into the shell, and the input face is reported as modified into it.
  const auto* const original = static_cast<const VyrFace*>(GetOriginalCell());
  VyrBody* const body = GetOwner()->GetWorkingBodyOp();
  if (VyrIsMissing({original, shell, body})) return;
  if (!IsDetached()) return;
  std::map<const VyrCell*, std::vector<Place>> descendants;
  // Grouped by input edge, so that the loop below can look up its descendants. Within a group they
  // keep the order of the row.
  for (const Place& place : places_) descendants[place.ancestor->GetOriginalCell()].push_back(place);

  short orientation = 1;
  VyrSurface* const surface = GetSurface(&orientation);
  VyrFace* const face = body->CreateFace(surface, orientation);
  VyrKroJournalList* const journal = GetOwner()->GetReport();
  for (int i = 1; i <= original->GetNbDomains(); ++i) {
    const VyrDomain* const border = original->VyrTopology::GetDomain(i);
    if (border->GetDimension() != 1) {
      face->AddDomain(const_cast<VyrDomain*>(border));
      continue;
    }
    VyrLoop* loop = nullptr;
    std::set<const VyrCell*> met;
    for (int j = 1; j <= border->GetNbCells(); ++j) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(border->GetCell(j, &sense));
      const auto found = descendants.find(edge);
      if (found == descendants.end()) continue;
      // On the other side of a seam the same edges run the other way.
      const bool isAgain = !met.insert(edge).second;
      std::vector<Place> places = found->second;
      // The second run along a seam goes backwards: places P Q with loop orientation 1 are added
      // as Q P with -1.
      if (isAgain) std::ranges::reverse(places);
      VyrListPtrVyrGeometry images;
      for (const Place& place : places) {
        VyrEdge* const image = place.edge->GetResultCell();
        if (!image) continue;
        // The loop is made with its first edge, so a border whose edges have all vanished leaves
        // no empty loop behind.
        if (!loop) {
          loop = body->CreateLoop(border->GetLocation());
          face->AddDomain(loop, border->GetLocation());
        }
        // A place has one pcurve, that of the first run. For the second one the input edge is
        // asked for its pcurve on the other side.
        VyrPCurve* const pcurve = isAgain ? edge->GetPCurve(original, sense) : place.edge->GetPCurve(this);
        loop->AddCell(image, isAgain ? -place.loopOrientation : place.loopOrientation, 0, pcurve);
        images.Append(image);
      }
      // An edge that comes out as itself is no modification. ReportsFirst is asked last, so it is
      // not consulted for edges that have nothing to report.
      if (journal && images.Size() && (images.Size() > 1 || images[1] != edge) && GetOwner()->ReportsFirst(edge)) {
        journal->ReportModification({edge}, images);
      }
    }
  }
  // Without a border left, the new face is taken out of the factory again and the shell gets
  // nothing.
  if (!face->GetNbDomains()) {
    GetOwner()->GetFactory()->Remove(face);
    return;
  }
  // The orientation is the one that joining the shells has settled, so neighbours enter the result
  // with matching sides.
  shell->AddCell(face, orientation_);
  SetCell(face);
  if (journal) journal->Report(VyrKroJournal::Modification, {GetOriginalCell()}, {face});
}

void VyrHybFace::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n----------- Dump VyrHybFace " << GetNumber() << " --------------\n";
  if (GetCell()) {
    out << "VyrFace :" << GetTag() << ", " << GetCell();
  } else {
    out << "Pas de VyrFace.";
  }
  if (const VyrCell* cell = GetOriginalCell()) {
    out << "   OriginalCell : " << cell->GetTypeName() << "#" << cell->GetTag();
  }
  out << "\nNumShell : " << shellNumber_ << "    Orientation/Shell : " << orientation_ << "\n\n";
  for (int i = 0; i < GetNbEdges(); ++i) {
    out << " -----------  Edge :" << i + 1 << " Ori/Loop : " << places_[i].loopOrientation
        << " Side : " << places_[i].side << "\n";
    places_[i].edge->Dump();
  }
  out << "----------- End VyrHybFace ---------------\n";
}
