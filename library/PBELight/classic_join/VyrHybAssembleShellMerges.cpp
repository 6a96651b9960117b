/*
 * Tries merges in four rounds that build on each other: vertices that lie close, edges that meet
 * at a vertex, faces that still have no merged edge, and finally the borders. Edges can meet at a
 * vertex only once the vertices there have become one, so the order matters. A copy that is merged
 * away is marked as discarded, and lists collected earlier stay usable as long as this mark is
 * checked before each use. Trees of boxes keep the number of pairs small, and closed borders are
 * remembered so that those lying on each other can be compared.
 */
#include <algorithm>

#include "VyrBoxTree.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybNeighbour.h"
#include "VyrKroOutput.h"

// Which copies are tried with each other, and in which order. The copies themselves decide whether they merge.

class VyrHybAssembleShell::SpreadProgress {
public:
  // Spreads a number of progress points over a number of steps. For 1000 steps and 20 points, each
  // 50th step adds one. For 39 steps the division gives 1, so each step adds a point until the end
  // is reached at 20. With 5 steps only 5 points come from Step, and End adds the rest. Both lower
  // bounds of 1 keep the divisions away from zero.
  SpreadProgress(VyrHybAssembleShell& join, int inFirstPass, int otherwise, std::size_t count)
      : join_(join),
        end_(join.progress_ + (join.IsFirstPassContext() ? inFirstPass : otherwise)),
        perPoint_(std::max<std::size_t>(1, count / std::max(1, end_ - join.progress_))) {}
  void Step() {
    if (++done_ % perPoint_ == 0 && join_.progress_ < end_) ++join_.progress_, join_.Advance(0, 0);
  }
  void End() {
    join_.progress_ = end_;
    join_.Advance(0, 0);
  }

private:
  VyrHybAssembleShell& join_;
  const int end_;
  const std::size_t perPoint_;
  std::size_t done_ = 0;
};

// ---- Vertices

std::vector<VyrHybVertex*> VyrHybAssembleShell::CollectVertices() {
  std::vector<VyrHybVertex*> vertices;
  // The marks let a vertex in once, though several edges meet there. A vertex of a skipped edge
  // can still come in through another edge that counts.
  VyrHybCell::NewMark();
  for (VyrHybCell* cell : faces_) {
    const auto* const face = static_cast<const VyrHybFace*>(cell);
    for (int i = 1; i <= face->GetNbEdges(); ++i) {
      const VyrHybEdge* const edge = face->GetEdge(i);
      if (edge->GetEdgeStatus() == VyrHybEdge::kInactiveByLocalJoin || (GetBorderMode() && !edge->IsActive())) continue;
      for (VyrHybVertex* vertex : {edge->GetVertex1(), edge->GetVertex2()}) {
        if (!vertex || vertex->IsMarked()) continue;
        vertex->Mark();
        vertices.push_back(vertex);
      }
    }
  }
  return vertices;
}

// Takes the vertices in turn and lets each absorb those near it. The list is fixed at the start,
// so vertices merged away on the way have to be skipped.
void VyrHybAssembleShell::MergeVertices() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybAssembleShell::MergeVertices\n";
  std::vector<VyrHybVertex*> vertices = CollectVertices();
  if (IsDumpLongActive()) VyrKroOutput::GetOut() << "   ===> Nombre de Vertices = " << vertices.size();
  SpreadProgress progress(*this, 20, 40, vertices.size());

  // Only vertices within ten tolerances can merge.
  std::vector<VyrMathBox> places;
  // The boxes hold the positions before any merge, and their order is that of the vertices, so a
  // number found in the tree is also a position in the list.
  for (VyrHybVertex* vertex : vertices) places.emplace_back(vertex->GetCoordinates(), vertex->GetCoordinates());
  const VyrBoxTree tree(places);
  for (int i = 0; i < static_cast<int>(vertices.size()); ++i, progress.Step()) {
    VyrHybVertex* const vertex = vertices[i];
    if (vertex->IsDiscarded()) continue;
    const std::vector<int> near = tree.Find(places[i], 10 * GetTolerance());
    const auto absorb = [&](int other) {
      return other != i && !vertices[other]->IsDiscarded() && vertex->MergeVertices(vertices[other], 0) != 0;
    };
    for (std::size_t at = 0; at < near.size() && !vertex->IsDiscarded(); ++at) {
      // Pairs with a lower number were tried when that vertex had its turn. For vertex 3 with the
      // neighbours 1, 3, 5 and 8, the search starts at 5; if 5 fails and 8 merges, it goes back
      // over 5, 3 and 1, where 3 is passed over as the vertex itself.
      if (near[at] <= i || !absorb(near[at])) continue;
      // Grown by the points of the other one, it may reach those that it missed before.
      for (std::size_t back = at; back-- > 0 && !vertex->IsDiscarded();) absorb(near[back]);
    }
    if (vertex->IsDiscarded() && IsDumpLongActive()) {
      VyrKroOutput::GetOut() << " Merge Vertices : HVertex1 = (" << vertex->GetTag()
                             << ") elimination automatique ....";
    }
  }
  progress.End();
}

void VyrHybAssembleShell::MakeMergesAroundVx() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeMergesAroundVx\n";
  const std::vector<VyrHybVertex*> vertices = CollectVertices();
  SpreadProgress progress(*this, 7, 14, vertices.size());
  // Merges one pair at most and then returns, because a merge changes the edges around the vertex.
  // The caller repeats it with a fresh list until no pair merges or the vertex itself is gone.
  const auto mergeOnePair = [&](VyrHybVertex* vertex) {
    const std::vector<VyrHybEdge*> edges = vertex->GetEdges();
    for (VyrHybEdge* first : edges) {
      for (VyrHybEdge* second : edges) {
        if (first == second || first->IsDiscarded() || second->IsDiscarded()) continue;
        if (IsDumpLongActive()) {
          out << "    ---> Try to merge Hedge1= (" << first->GetTag() << ") et Hedge2= (" << second->GetTag() << ")";
        }
        // Edges that bound the same face are not tried with each other here; merging them would
        // fold that face onto itself.
        VyrHybEdge* const merged =
            second->HasCommonFace(first) == 0 ? VyrHybEdge::MergeWith(second, first, true) : nullptr;
        if (!merged) continue;
        if (!merged->GetNbFaces()) merged->Discard(1);  // too short to take the place of the two
        return true;
      }
    }
    return false;
  };
  for (VyrHybVertex* vertex : vertices) {
    if (!vertex->IsDiscarded() && IsDumpLongActive()) {
      out << " Try to merge around HVertex = " << vertex->GetNumber() << "(" << vertex->GetTag() << ")";
      vertex->Dump();
    }
    while (!vertex->IsDiscarded() && mergeOnePair(vertex)) {
    }
    progress.Step();
  }
  progress.End();
}

// ---- Faces left alone

void VyrHybAssembleShell::LinkRemainingFaces() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::LinkRemainingFaces\n";
  // Hands out a copy of the list, since DropFace and the moves to the isolated faces take entries
  // out of faces_.
  const auto getFaces = [this] {
    std::vector<VyrHybFace*> faces;
    for (VyrHybCell* cell : faces_) faces.push_back(static_cast<VyrHybFace*>(cell));
    return faces;
  };
  for (VyrHybFace* face : getFaces()) {
    if (!face->GetNbEdges()) DropFace(face);
  }
  const std::vector<VyrHybFace*> faces = getFaces();
  std::vector<VyrHybFace*> alone;
  std::unique_ptr<VyrHybNeighbFace> search;
  for (VyrHybFace* face : faces) {
    if (face->IsDiscarded() || !face->HasNoMergedEdge()) continue;
    // The search is built for the first face that needs it, so a join in which all faces have met
    // does without it.
    if (!search) search = std::make_unique<VyrHybNeighbFace>(GetFactory(), faces_);
    for (VyrHybFace* next = search->NextFace(face, nullptr); next; next = search->NextFace(face, next)) {
      if (IsDumpLongActive()) out << "Trouve une face voisine : ";
      if (next->IsDiscarded() || face->MergeWithFace(next)) break;
    }
    if (face->IsDiscarded() || !face->HasNoMergedEdge()) continue;
    if (IsDumpLongActive()) out << "\nla Face " << face->GetNumber() << " est isolee";
    alone.push_back(face);
  }
  search.reset();
  // The neighbours were found by the centres of the faces: large faces are tried with all whose boxes they meet.
  std::vector<VyrMathBox> boxes;
  // Box and face share the same position, so that a number from the tree leads back to its face.
  // Faces merged since then are still in the list and are skipped by their mark.
  for (const VyrHybFace* face : faces) boxes.push_back(face->GetBox());
  const VyrBoxTree tree(boxes);
  for (VyrHybFace* face : alone) {
    if (face->IsDiscarded()) continue;
    for (const int i : tree.Find(face->GetBox(), GetTolerance())) {
      if (face->IsDiscarded() || !face->HasNoMergedEdge()) break;
      if (!faces[i]->IsDiscarded()) face->MergeWithFace(faces[i]);
    }
    // Only what neither search could connect is isolated. Leaving faces_ also keeps such a face
    // out of MergeBorders.
    if (face->IsDiscarded() || !face->HasNoMergedEdge()) continue;
    faces_.Remove(face);
    isolatedFaces_.Append(face);
  }
  Advance(1, 2);
}

// ---- Along the borders

// Walks along the edges that have not merged: it merges those that meet there, and finds the borders that stay free.
class VyrHybAssembleShell::BorderMerger {
public:
  explicit BorderMerger(VyrHybAssembleShell& join) : join_(join) {}

  // Without progress it is the closing round of MakeLoops, which adds its own points.
  void MergeEdges(bool withProgress);
  // Borders that lie on each other merge.
  void MakeLoops();

private:
  // What a step of the walk found: go on from the edge just entered; something merged or the edge
  // is free; the walk ended on a closed border or a merge with its own path; or there is nothing
  // more to find here.
  enum Step { kWalkOn, kMergedOrFree, kClosed, kNothing };

  void StartWalk(VyrHybEdge* edge);
  Step EnterEdge(VyrHybEdge* edge);
  // 0 something merged or was recognised as free, 1 the walk closed a border, 2 nothing.
  int FindMergingEdge(VyrHybEdge* edge, VyrHybVertex* pivot);
  void AddLoop(const VyrHybCells& edges);
  void RemoveLoop(const VyrHybCells* loop);
  bool MergeLoops(VyrHybCells& first, VyrHybCells& second);
  std::vector<std::unique_ptr<VyrHybCells>> TryToMergeLoops();

  VyrHybAssembleShell& join_;
  // Reaching this edge again is what closes a border.
  VyrHybEdge* start_ = nullptr;
  VyrHybCells stack_;  // the edges of the walk
  std::vector<std::unique_ptr<VyrHybCells>> loops_;
};

void VyrHybAssembleShell::MergeBorders() {
  BorderMerger merger(*this);
  // The closed borders compared by MakeLoops are those collected here, so the edges come first. A
  // quick join and a first pass stop after the edges.
  merger.MergeEdges(true);
  if (!GetQuickMode() && !GetFirstPassIsRunningStatus()) merger.MakeLoops();
}

void VyrHybAssembleShell::BorderMerger::MergeEdges(bool withProgress) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) out << "\nVyrHybAssembleShell::MergeEdges\n";
  stack_.RemoveAll();
  SpreadProgress progress(join_, 3, 6, join_.faces_.Size());
  // Walks along a copy, because merges may change the join's own list of faces.
  const VyrHybCells faces(join_.faces_);
  for (VyrHybCell* cell : faces) {
    auto* const face = static_cast<VyrHybFace*>(cell);
    if (join_.IsDumpLongActive()) out << "MergeEdges : tentative de merge de la face = (" << face->GetTag() << ")";
    while (VyrHybEdge* edge = face->IsDiscarded() ? nullptr : face->GetFirstActiveNonBorderEdge()) {
      if (join_.IsDumpLongActive()) out << "Trouve une edge non mergee = (" << edge->GetTag() << ")";
      // The counter tells whether a walk achieved something. If it did, the second end of the edge
      // is not tried, and the face is asked again for its first edge that is still open.
      const int changes = join_.changes_;
      const auto isStillFirst = [&] { return !face->IsDiscarded() && face->GetFirstActiveNonBorderEdge() == edge; };
      for (VyrHybVertex* pivot : {edge->GetVertex1(), edge->GetVertex2()}) {
        if (!isStillFirst() || changes != join_.changes_ || !pivot || pivot->IsDiscarded()) break;
        StartWalk(edge);
        FindMergingEdge(edge, pivot);
        stack_.RemoveAll();
      }
      // A walk that changed nothing would change nothing the next time.
      if (isStillFirst() && changes == join_.changes_) break;
    }
    if (withProgress) progress.Step();
  }
  start_ = nullptr;
  if (withProgress) progress.End();
}

// Must come before FindMergingEdge, which compares the edges it meets with this start. The stack
// has to be empty by then as well, so callers clear it after each walk.
void VyrHybAssembleShell::BorderMerger::StartWalk(VyrHybEdge* edge) {
  start_ = edge;
  VyrHybEdge::NewEdgeMark();
}

// Puts an edge on the stack, or finds that it closes or merges with what lies there.
VyrHybAssembleShell::BorderMerger::Step VyrHybAssembleShell::BorderMerger::EnterEdge(VyrHybEdge* edge) {
  if (!edge->IsDiscarded()) {
    for (int i = 1; i <= stack_.Size(); ++i) {
      auto* const met = static_cast<VyrHybEdge*>(stack_[i]);
      if (met->IsDiscarded()) continue;
      if (met == edge) {
        if (join_.IsDumpLongActive()) {
          VyrKroOutput::GetOut() << "\nVyrHybAssembleShell::MergeWithStack : Edge " << edge->GetNumber()
                                 << " deja dans la stack";
        }
        while (stack_.Size() > i) stack_.RemovePosition(stack_.Size());
        AddLoop(stack_);
        return kClosed;
      }
      // The edge may also merge with one that the walk passed earlier, not just with its direct
      // neighbour, as long as they share no face. It is then not put on the stack.
      if (edge->HasCommonFace(met) == 0 && VyrHybEdge::MergeWith(edge, met, false)) return kClosed;
    }
  }
  stack_.Append(edge);
  return kWalkOn;
}

// Goes along the border depth first. The path is kept in a vector of frames instead of nested
// calls, so a long border does not use up the call stack. A frame holds an edge and the vertex
// from which the walk goes on.
int VyrHybAssembleShell::BorderMerger::FindMergingEdge(VyrHybEdge* start, VyrHybVertex* pivot) {
  if (!start || !pivot) return 0;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpLongActive()) {
    out << "\nVyrHybAssembleShell::FindMergingEdge : Edge=(" << start->GetTag() << ") - Vertex Pivot=("
        << pivot->GetTag() << ")";
  }
  struct Frame {
    VyrHybEdge* edge;
    VyrHybVertex* pivot;
  };
  std::vector<Frame> frames{{start, pivot}};
  Step step = EnterEdge(start);
  while (true) {
    const Frame frame = frames.back();
    VyrHybEdge* const edge = frame.edge;
    if (step == kWalkOn) {
      VyrHybVertex* from = nullptr;
      VyrHybEdge* next = nullptr;
      if (!edge->IsDiscarded() && !frame.pivot->IsDiscarded()) next = frame.pivot->FollowBorder(edge, from);
      if (!next) {
        step = kNothing;
      } else if (next == edge) {
        // The border leads back to the edge itself, so it has no partner here. Its new status
        // keeps it from being offered again as an open edge.
        edge->SetEdgeStatus(VyrHybEdge::kBorderEdge);
        join_.CountChange();
        stack_.Remove(edge);
        step = kMergedOrFree;
      } else if (next == start_) {
        if (join_.IsDumpLongActive()) out << " Contour detecte.";
        AddLoop(stack_);
        stack_.Remove(edge);
        step = kClosed;
      } else if (VyrHybEdge* merged =
                     edge->HasCommonFace(next) == 0 ? VyrHybEdge::MergeWith(edge, next, false) : nullptr) {
        // If the partner was already on the path, the merged edge takes its place there, so that
        // the stack holds no edge that has gone.
        if (stack_.Remove(next)) stack_.Append(merged);
        stack_.Remove(edge);
        step = kMergedOrFree;
      } else if (from->IsDiscarded() || edge->IsDiscarded() || next->IsDiscarded()) {
        step = kNothing;
      } else {
        // Goes on from the far end of the next edge. If that edge was entered without a result,
        // the loop continues with the new frame on top.
        frames.push_back({next, next->OtherVertex(from)});
        step = EnterEdge(next);
        if (step == kWalkOn) continue;
      }
    }
    // Back to the edge from which the walk came; after a merge it looks around again.
    frames.pop_back();
    if (frames.empty()) return step == kMergedOrFree ? 0 : step == kClosed ? 1 : 2;
    // Say the walk went over a, b and c, and c has merged. The frame of c goes and b looks around
    // its pivot again, where it may now find another neighbour. If it finds none, b goes too, and
    // a leaves the stack without a new attempt.
    if (step == kMergedOrFree) {
      step = kWalkOn;
    } else {
      stack_.Remove(frames.back().edge);
    }
  }
}

// ---- Closed borders

void VyrHybAssembleShell::BorderMerger::AddLoop(const VyrHybCells& edges) {
  // Stores a copy of the path, since the stack goes on changing. The active edges become border
  // edges, which ends their search for a partner unless RemoveLoop frees them again.
  loops_.push_back(std::make_unique<VyrHybCells>(edges));
  if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << "AddLoop:";
  for (VyrHybCell* cell : edges) {
    auto* const edge = static_cast<VyrHybEdge*>(cell);
    if (edge->IsActive()) edge->SetEdgeStatus(VyrHybEdge::kBorderEdge);  // not what merged on the way
    if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << " - " << edge->GetNumber();
  }
  if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << " ---";
  join_.CountChange();
}

// Undoes the marks of AddLoop, so that the edges can be walked again. The entry in the list of
// loops is left to the caller.
void VyrHybAssembleShell::BorderMerger::RemoveLoop(const VyrHybCells* loop) {
  if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << "RemoveLoop:";
  for (VyrHybCell* cell : *loop) {
    auto* const edge = static_cast<VyrHybEdge*>(cell);
    if (edge->GetEdgeStatus() == VyrHybEdge::kBorderEdge) edge->SetEdgeStatus(VyrHybEdge::kUnknownEdge);
    if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << " - " << edge->GetNumber();
  }
  if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << " ---";
}

bool VyrHybAssembleShell::BorderMerger::MergeLoops(VyrHybCells& first, VyrHybCells& second) {
  const double tolerance = join_.GetTolerance();
  // Both loops run over copies, because a merge takes the edges out of the originals. An edge
  // whose box is further than the tolerance from the whole second border is not compared with its
  // edges.
  for (VyrHybCell* cell : VyrHybCells(first)) {
    auto* const edge = static_cast<VyrHybEdge*>(cell);
    if (edge->IsDiscarded() || !edge->GetBox()->IsIntersecting(*second.GetBox(), tolerance)) continue;
    for (VyrHybCell* other : VyrHybCells(second)) {
      auto* const facing = static_cast<VyrHybEdge*>(other);
      if (facing->IsDiscarded()) continue;
      const VyrHybEdge* const merged = VyrHybEdge::MergeWith(edge, facing, false);
      if (!merged) continue;
      if (join_.IsDumpLongActive()) {
        VyrKroOutput::GetOut() << "Merge Done between Edge : " << edge->GetNumber() << " and : " << facing->GetNumber();
      }
      first.Remove(edge);
      second.Remove(facing);
      // One merge is enough here: what is left of both borders is walked along again by MakeLoops.
      return true;
    }
  }
  return false;
}

std::vector<std::unique_ptr<VyrHybCells>> VyrHybAssembleShell::BorderMerger::TryToMergeLoops() {
  std::vector<VyrMathBox> boxes;
  for (const auto& loop : loops_) {
    // Edges may have merged since the last round, so the box is built anew from those that still
    // stand. A border with none left gets an empty box, which keeps boxes and loops at the same
    // positions.
    loop->ClearBox();
    for (VyrHybCell* edge : *loop) {
      if (!edge->IsDiscarded()) loop->ExtendBox(*static_cast<VyrHybEdge*>(edge)->GetBox());
    }
    boxes.push_back(loop->GetBox() ? *loop->GetBox() : VyrMathBox());
  }
  const VyrBoxTree tree(boxes);
  std::vector<std::unique_ptr<VyrHybCells>> merged;
  // Searching the tree with itself can give a pair in both orders and a border with itself; asking
  // for i below j leaves one of them. If borders 0 and 1 merge, their places become null, so the
  // pairs 0 with 2 and 1 with 2 are skipped and border 2 waits for the next round.
  for (const auto& [i, j] : tree.FindPairs(tree, join_.GetTolerance())) {
    if (i >= j || !loops_[i] || !loops_[j] || !MergeLoops(*loops_[i], *loops_[j])) continue;
    for (const int at : {j, i}) {
      RemoveLoop(loops_[at].get());
      merged.push_back(std::move(loops_[at]));
    }
  }
  // The empty places are taken out after the loop, because the pairs still refer to the old
  // positions.
  std::erase(loops_, nullptr);
  return merged;
}

void VyrHybAssembleShell::BorderMerger::MakeLoops() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) {
    out << "\nVyrHybAssembleShell::MakeLoops\nMakeLoops: " << static_cast<int>(loops_.size()) << " loops";
    for (const auto& loop : loops_) {
      for (const VyrHybCell* edge : *loop) out << " - " << edge->GetNumber();
      out << " ---";
    }
  }
  // The walks below may close new borders, which AddLoop puts back into the list. Another round
  // therefore follows until fewer than two are left or no pair merges.
  while (loops_.size() >= 2) {
    const std::vector<std::unique_ptr<VyrHybCells>> merged = TryToMergeLoops();
    if (merged.empty()) break;
    // What is left of merged borders looks along its new surroundings.
    for (const auto& loop : merged) {
      for (VyrHybCell* cell : *loop) {
        auto* const edge = static_cast<VyrHybEdge*>(cell);
        if (edge->IsDiscarded() || !edge->IsActive() || edge->GetEdgeStatus() == VyrHybEdge::kBorderEdge) continue;
        if (join_.IsDumpLongActive()) out << "\nMakeLoops:trying edge:" << edge->GetNumber();
        StartWalk(edge);
        FindMergingEdge(edge, edge->GetVertex1());
        stack_.RemoveAll();
      }
    }
    start_ = nullptr;
  }
  // Edges freed from merged borders may still be open, so the faces are gone through once more.
  MergeEdges(false);
  // The value is the same in both cases, because a first pass does not come here. From the copying
  // to MergeEdges a single run adds 4, 4, 40, 14, 2 and 6, together 70; two passes of this class
  // add 35 each, and these 14 bring both to 84.
  join_.Advance(14, 14);
}
