/*
 * Joins two edges along the common part of their curves and rebuilds the loops of the faces around
 * them, or takes such a join apart again. MergeWith makes its refusals first, then has the merged
 * edge and its two vertices built, and SplitRemainders puts that edge and the left-over pieces in
 * place of the old borders. The old edges are removed once their borders are gone, and folds that
 * the pieces form with their neighbours are solved last. CutInTwo reuses the same splitting with a
 * half edge as target, while Disassemble gives the two faces of an edge separate edges.
 */
#include <algorithm>

#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrIdenticalSurSur.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMassProperties1D.h"
#include "VyrPointOnEdgeCurve.h"

namespace {

void WriteEdge(const VyrHybNewEdge* edge) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!edge) {
    out << " <NULL> ";
    return;
  }
  edge->DumpTags(out);
  // A removed edge is reported before its vertices are asked for, since they are dereferenced
  // below without a check.
  if (edge->IsRemoved()) {
    out << "( REMOVED!!)";
    return;
  }
  out << "(";
  edge->GetStartVertex()->DumpTags(out);
  out << "->";
  edge->GetEndVertex()->DumpTags(out);
  out << ")";
}

// The piece of an edge from one of its ends to the common part.
struct Remainder {
  VyrCurve* curve;
  VyrCrvParam from, to;

  // The piece runs from the chosen end to the nearer limit of the common part. With a common part
  // from 3 to 10, an end at 0 gives 0 to 3 and an end at 12 gives 12 to 10, so from may be larger
  // than to.
  Remainder(const VyrHybNewFaceBounding& border, int end, const VyrCrvLimits& common) {
    VyrCrvParam ends[2];
    curve = border.GetCurveAndLimits(nullptr, &ends[0], &ends[1]);
    from = ends[end];
    const double t = from.GetParam();
    const VyrCrvParam low = common.GetLow(), high = common.GetHigh();
    to = std::abs(high.GetParam() - t) > std::abs(low.GetParam() - t) ? low : high;
  }
  bool IsLong(double tolerance, VyrSoftwareConfiguration* configuration) const {
    // A long chord proves a long piece. A short chord proves nothing when the curve bends back, so
    // the length along the curve decides then, as an absolute value because the piece may run
    // against the parameter.
    if ((curve->EvalPoint(from) - curve->EvalPoint(to)).Norm() >= tolerance) return true;
    VyrMassProperties1D length(configuration, curve);
    return std::abs(length.GetRoughLengthFromParams(from, to)) >= tolerance;
  }
};

}  // namespace

// Looks for an end of one edge that falls inside the other while a loop of the other one's face
// already passes through that vertex. Joining there would make the loop touch itself, so the merge
// is refused unless only a short stretch lies between. Nothing is changed here, which lets
// MergeWith ask before it alters either edge.
bool VyrHybNewEdge::WouldMakeSkinNonOrientable(const VyrHybNewEdge* other, const VyrHybCommonPart& part,
                                               bool sameOrientation) const {
  // From here on borders_[0] stands for the whole edge, which holds only because other numbers of
  // borders leave here.
  if (borders_.size() != 1 || other->borders_.size() != 1) return false;
  // With four equal flags the edges either cover one another wholly or have no end in the common
  // part, so no single end falls inside the other edge.
  if (std::ranges::all_of(part.ends, [&](bool end) { return end == part.ends[0]; })) return false;
  const VyrHybNewEdge* const edges[2] = {this, other};
  for (int k = 0; k < 2; ++k) {
    const VyrHybNewEdge& opposite = *edges[1 - k];
    const VyrHybNewFaceBounding& border = *opposite.borders_[0];
    if (border.GetLoopKind() != 1) continue;
    for (int end = 0; end < 2; ++end) {
      // An end of one edge falls inside the other one, whose face already passes there.
      if (!part.ends[2 * k + end]) continue;
      VyrHybNewVertex* const vertex = edges[k]->vertices_[end];
      const auto passes = [&](const VyrHybNewEdge* edge) {
        return edge != this && edge != other &&
               std::ranges::any_of(edge->borders_, [&](const VyrHybNewFaceBounding* b) {
                 return b->GetFace() == border.GetFace() && b->GetLoopKind() == 1;
               });
      };
      // Two further edges at the vertex with the same face mean that its loop comes in by one and
      // leaves by the other.
      if (std::ranges::count_if(vertex->GetEdges(), passes) != 2) continue;
      // The end of the opposite edge that lies on the same side along the common curve: end 1
      // faces end 1 with equal orientations and end 0 with opposite ones. If it is in the common
      // part too, the two ends meet and neither falls inside the other edge.
      const int facing = (end == 1) == sameOrientation ? 1 : 0;
      if (part.ends[2 * (1 - k) + facing]) continue;
      // Harmless when what is left of the other edge there is short, and only short edges lead on to the vertex.
      bool isHarmless = false;
      // Both conditions have to hold from the same end of the opposite edge; the facing end is
      // tried first, then the far one.
      for (const int from : {facing, 1 - facing}) {
        const Remainder rest(border, from, part.limits[1 - k]);
        if (!rest.IsLong(GetJoin()->GetTolerance(), GetJoin()->GetSoftwareConfiguration()) &&
            border.GetFace()->IsReachedOverShortEdges(&border, opposite.vertices_[from], vertex)) {
          isHarmless = true;
          break;
        }
      }
      if (!isHarmless) return true;
    }
  }
  return false;
}

// Null means that there is no merged edge to go on with, not that nothing has happened: the old
// edges may be gone already when the merged edge collapses or a later fold removes it.
VyrHybNewEdge* VyrHybNewEdge::MergeWith(VyrHybNewEdge* other, VyrHybCommonPart& part) {
  if (!other || !part.curve) {
    VyrKronull();
    return nullptr;
  }
  const short orientations[2] = {GetOrientationInCurve(part.curves[0], part.curve),
                                 other->GetOrientationInCurve(part.curves[1], part.curve)};
  if (!orientations[0] || !orientations[1]) {
    VyrKronull();
    return nullptr;
  }
  if (WouldMakeSkinNonOrientable(other, part, orientations[0] == orientations[1])) return nullptr;
  // The angle test leaves by throwing, so it has to run before the edges are altered. The product
  // is 1 when the edges run the same way and -1 when they run against each other.
  TestAngleCriteria(other, part.curve, orientations[0] * orientations[1]);

  // The faces are noted now because the split detaches the borders of both edges, while the fold
  // search below still has to know which faces came from which edge.
  VyrHashTable<VyrHybNewFace> faces[2];
  for (const VyrHybNewFaceBounding* border : borders_) faces[0].Insert(border->GetFace());
  for (const VyrHybNewFaceBounding* border : other->borders_) faces[1].Insert(border->GetFace());

  Remainders remainders{};
  VyrHybNewAssembleShell* const join = GetJoin();
  VyrHybNewEdge* merged = CreateMergedEdge(this, other, part, orientations, remainders);
  if (!merged) return nullptr;

  // What is left over may now run back along its neighbours.
  VyrHybMergeFilters& exact = join->GetOrCreateMergeFilter(0, 0);
  merged->AnalyseLoopsAtVertices();
  for (const auto& pieces : remainders) {
    for (VyrHybNewEdge* piece : pieces) {
      // Solving one piece can remove another, so the state is asked again here.
      if (piece && !piece->IsRemoved()) piece->SolveAutoMerging(exact);
    }
  }
  for (int k = 0; k < 2; ++k) {
    // The merged edge is searched in the faces of edge k only if that edge left a piece. The first
    // round may already have removed the merged edge.
    if (!merged->IsRemoved() && (remainders[k][0] || remainders[k][1])) merged->SolveAutoMerging(exact, &faces[k]);
  }
  join->SetEdgesMerged();
  if (join->IsDumpActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    DumpTags(out);
    out << " + ";
    other->DumpTags(out);
    out << " ==> ";
    WriteEdge(merged);
    out << "\n";
    for (const auto& pieces : remainders) {
      WriteEdge(pieces[0]);
      out << " ---- ";
      WriteEdge(pieces[1]);
      out << "\n";
    }
  }
  if (merged->IsRemoved()) return nullptr;
  merged->SetShared(true);
  return merged;
}

// Chooses the two end vertices and creates the merged edge without borders, which SplitRemainders
// adds later. A refusal leaves the edges as they were only up to the direction check; after that,
// input cells are released and vertices may already be absorbed.
VyrHybNewEdge* VyrHybNewEdge::CreateHybEdgeFromMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2,
                                                     const VyrHybCommonPart& part, const short orientations[2]) {
  VyrHybNewEdge* const edges[2] = {edge1, edge2};
  // For the start and the end along the merged curve, the vertex of each edge there when it lies in the common part.
  VyrHybNewVertex* candidates[2][2];
  for (int end = 0; end < 2; ++end) {
    for (int k = 0; k < 2; ++k) {
      // The start of the merged curve is end 0 of an edge that runs with it and end 1 of an edge
      // that runs against it.
      const int own = orientations[k] == 1 ? end : 1 - end;
      candidates[end][k] = part.ends[2 * k + own] ? edges[k]->vertices_[own] : nullptr;
    }
  }
  for (int end = 0; end < 2; ++end) {
    if (candidates[end][0] && candidates[end][0] == candidates[1 - end][1]) return nullptr;  // they run opposite ways
  }
  for (VyrHybNewEdge* edge : edges) edge->ReleaseInputCell();

  VyrHybNewVertex* vertices[2];
  for (int end = 0; end < 2; ++end) {
    VyrHybNewVertex *const a = candidates[end][0], *const b = candidates[end][1];
    // The vertex of the first edge is preferred and absorbs the one of the second. Where just one
    // edge ends in the common part its vertex is taken, and the other edge is cut there by the
    // split.
    vertices[end] = a ? a : b;
    if (!vertices[end]) {
      VyrKronull();
      return nullptr;
    }
    vertices[end]->ReleaseInputCell();
    if (!a || !b || a == b) continue;
    // Two vertices that are not linked could pinch a loop when they become one, so the faces they
    // share are asked, and a single objection stops the merge.
    if (!a->IsLinkedTo(b)) {
      VyrHashTable<VyrHybNewFace> common;
      VyrHybNewVertex::GetCommonFaces(a, b, common);
      for (VyrHybNewFace* face : common) {
        if (!face->MayJoinVertices(a, b)) return nullptr;
      }
    }
    a->Absorb(b);
    // Absorbing b can take away the very edges that are being merged, and then there is nothing
    // left to build on.
    if (edge1->IsRemoved() || edge2->IsRemoved() || a->IsRemoved()) return nullptr;
  }
  if (vertices[0] == vertices[1]) return nullptr;

  VyrHybNewAssembleShell* const join = edge1->GetJoin();
  VyrHybNewEdge* const merged = join->CreateHEdge(nullptr);
  merged->SetVertices(vertices[0], vertices[1]);
  // Orientation 1 fits because the vertices were chosen as start and end along part.curve.
  merged->SetEdgeCurve(part.curve, 1);
  join->KeepMergedCurve(part.curve);

  VyrSurface* surfaces[2] = {nullptr, nullptr};
  for (int k = 0; k < 2; ++k) {
    const auto& borders = edges[k]->borders_;
    // A side gets a surface when the edge has a single border or is a hidden seam itself. The
    // merged edge becomes a hidden seam when both sides have the same surface object or, failing
    // that, surfaces that the comparison finds identical.
    if (!borders.empty() && (edges[k]->hiddenSeam_ || borders.size() == 1)) {
      surfaces[k] = borders[0]->GetFace()->GetSurface();
    }
  }
  if (surfaces[0] && surfaces[1]) {
    merged->hiddenSeam_ = surfaces[0] == surfaces[1];
    if (!merged->hiddenSeam_ && VyrIdenticalSurSur::FilterSurfacesToTestTested(surfaces[0], surfaces[1])) {
      const std::unique_ptr<VyrIdenticalSurSur> test(
          CreateIdentical(join->GetFactory(), surfaces[0], surfaces[1], VyrSkillBasic));
      merged->hiddenSeam_ = test->GetAnswer();
    }
  }
  return merged;
}

// Null covers a refusal as well as a merged edge without length, whose vertices have become one
// after the old edges were removed. Callers can ask the old edges IsRemoved to see whether
// something has happened.
VyrHybNewEdge* VyrHybNewEdge::CreateMergedEdge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, const VyrHybCommonPart& part,
                                               const short orientations[2], Remainders& remainders) {
  VyrHybNewEdge* const merged = CreateHybEdgeFromMerge(edge1, edge2, part, orientations);
  if (!merged) return nullptr;
  VyrHybNewEdge* const edges[2] = {edge1, edge2};
  for (int k = 0; k < 2; ++k) {
    // Read before the old edge is removed and handed on to the pieces, which are new edges.
    const bool shared = edges[k]->shared_;
    edges[k]->SplitRemainders(merged, orientations[k], part.curves[k], part.limits[k], remainders[k], true);
    if (!edges[k]->borders_.empty()) VyrKronull();
    edges[k]->Remove(1);
    for (VyrHybNewEdge* piece : remainders[k]) {
      if (piece) piece->shared_ = shared;
    }
  }
  if (merged->GetDegeneracy() != 1) return merged;
  merged->vertices_[0]->Absorb(merged->vertices_[1]);
  return nullptr;
}

// Equal vertices mean that the common part reaches this end and nothing is left over. The piece
// keeps the curve and orientation of the old edge, so its borders can keep their side and loop
// direction.
VyrHybNewEdge* VyrHybNewEdge::CreateRemainder(VyrHybNewVertex* start, VyrHybNewVertex* end) const {
  if (start == end) return nullptr;
  VyrHybNewEdge* const piece = GetJoin()->CreateHEdge(nullptr);
  piece->SetVertices(start, end);
  piece->SetEdgeCurve(curve_.get(), orientation_);
  return piece;
}

// Replaces each border of this edge by up to three: the piece before the target, the target and
// the piece after it. The range is given in parameters of the curve passed with it. Removing the
// emptied edge is left to the caller.
void VyrHybNewEdge::SplitRemainders(VyrHybNewEdge* target, short orientation, const VyrCurve* curve,
                                    const VyrCrvLimits& range, std::array<VyrHybNewEdge*, 2>& remainders,
                                    bool isMerge) {
  // A target that runs against this edge has its end vertex nearest to this edge's start, so the
  // two are exchanged for orientation -1.
  remainders[0] = CreateRemainder(vertices_[0], target->vertices_[orientation == 1 ? 0 : 1]);
  remainders[1] = CreateRemainder(target->vertices_[orientation == 1 ? 1 : 0], vertices_[1]);
  if (remainders[0]) remainders[0]->points_[0] = points_[0];
  if (remainders[1]) remainders[1]->points_[1] = points_[1];

  // A copy is walked because detaching a border changes borders_.
  const std::vector<VyrHybNewFaceBounding*> borders = borders_;
  for (VyrHybNewFaceBounding* border : borders) {
    VyrCrvParam ends[2], middle[2] = {range.GetLow(), range.GetHigh()};
    VyrCurve* const own = border->GetCurveAndLimits(nullptr, &ends[0], &ends[1]);
    if (own != curve) {
      for (VyrCrvParam& param : middle) param = curve_->ConvertParam(param, own);
    }
    // The middle limits have to follow the border's own sense. With ends 10 to 0 and a common part
    // from 3 to 7 they become 7 and 3, which gives the pieces 10 to 7, 7 to 3 and 3 to 0.
    if ((ends[0] < ends[1]) != (middle[0] < middle[1])) std::swap(middle[0], middle[1]);

    // The pieces take the border's place in the loop, in the order in which the loop runs through them.
    VyrHybNewFace* const face = border->GetFace();
    VyrHybNewEdge* const origin = border->GetOrigin();
    const VyrHybNewFaceBounding::Place place = border->GetPlace();
    // Taken while the border is still in the face; the new borders get this position and those
    // that follow it.
    const int position = face->GetPosition(border);
    struct Piece {
      VyrHybNewEdge* edge;
      VyrCrvParam start, end;
      short turn;
    };
    std::vector<Piece> pieces;
    if (remainders[0]) pieces.push_back({remainders[0], ends[0], middle[0], 1});
    if (orientation == 1) {
      pieces.push_back({target, middle[0], middle[1], 1});
    } else {
      // Exchanged limits and a turn of -1, which flips side and loop direction together, describe
      // the same stretch of the loop along an edge that runs the other way.
      pieces.push_back({target, middle[1], middle[0], -1});
    }
    if (remainders[1]) pieces.push_back({remainders[1], middle[1], ends[1], 1});
    if (place.orientationInLoop == -1) std::ranges::reverse(pieces);
    int at = position;
    for (const Piece& piece : pieces) {
      const VyrHybNewFaceBounding::Place turned{place.loopIndex, place.loopKind,
                                                static_cast<short>(place.side * piece.turn),
                                                static_cast<short>(place.orientationInLoop * piece.turn)};
      VyrHybNewFaceBounding::Create(piece.edge, face, origin, turned, own, piece.start, piece.end, at++);
    }
    border->Detach(true);
  }
  if (!isMerge) return;
  // A piece without length is given up by making its vertices one, and its slot is cleared so that
  // callers skip it. CutInTwo leaves before this because it wants both halves.
  for (VyrHybNewEdge*& piece : remainders) {
    if (!piece || piece->GetDegeneracy() != 1) continue;
    piece->vertices_[0]->Absorb(piece->vertices_[1]);
    piece = nullptr;
  }
}

// The first half ends in a new vertex at the middle parameter, and the split yields the second
// one. Limits 2 and 10 give halves from 2 to 6 and from 6 to 10. Both results stay null without a
// border or a curve.
void VyrHybNewEdge::CutInTwo(VyrHybNewEdge*& first, VyrHybNewEdge*& second) {
  first = second = nullptr;
  if (borders_.empty() || !curve_) {
    VyrKronull();
    return;
  }
  VyrCrvParam start, end, middle;
  const VyrCurve* const curve = borders_[0]->GetCurveAndLimits(nullptr, &start, &end);
  middle.SetParam(0.5, start, end);
  ReleaseInputCell();
  VyrHybNewEdge* const half = GetJoin()->CreateHEdge(nullptr);
  half->SetVertices(vertices_[0], GetJoin()->CreateHVertex(nullptr));
  half->SetEdgeCurve(curve_.get(), orientation_);
  std::array<VyrHybNewEdge*, 2> rest{};
  SplitRemainders(half, 1, curve, VyrCrvLimits(start, middle), rest, false);
  Remove(1);
  first = half;
  // The half begins at this edge's own start vertex, so no remainder is expected there and exactly
  // one at the other end.
  second = rest[0] ? rest[0] : rest[1];
  if (!second || (rest[0] && rest[1])) VyrKronull();
  for (VyrHybNewEdge* edge : {first, second}) {
    if (edge) edge->hiddenSeam_ = hiddenSeam_, edge->shared_ = shared_;
  }
}

// Gives each of the two faces an edge of its own. Both results stay null unless the edge has two
// borders that belong to different faces.
void VyrHybNewEdge::Disassemble(VyrHybNewEdge*& first, VyrHybNewEdge*& second) {
  first = second = nullptr;
  if (IsRemoved() || borders_.size() != 2) return;
  VyrHybNewAssembleShell* const join = GetJoin();
  join->IncreaseNbDisassembledEdges();
  const VyrHybNewFace* const faces[2] = {borders_[0]->GetFace(), borders_[1]->GetFace()};
  if (faces[0] == faces[1]) {
    VyrKronull();
    return;
  }
  ReleaseInputCell();
  // A vertex where only free edges end falls apart as well.
  VyrHybNewVertex* ends[2][2];  // by face, then by end
  for (int end = 0; end < 2; ++end) {
    VyrHybNewVertex* const vertex = vertices_[end];
    // Both parts keep the old vertex unless the other edges there have one border each.
    ends[0][end] = ends[1][end] = vertex;
    const std::vector<VyrHybNewEdge*> around = vertex->GetEdges();
    if (std::ranges::any_of(around, [this](const auto* e) { return e != this && e->borders_.size() != 1; })) continue;
    vertex->ReleaseInputCell();
    for (auto& side : ends) side[end] = join->CreateHVertex(nullptr);
    // The copied list is walked because edges are moved off the vertex meanwhile. These edges have
    // a single border, and its face decides which new vertex they go to.
    for (VyrHybNewEdge* edge : around) {
      if (edge != this) edge->VertexChanged(vertex, ends[edge->GetHFace(1) == faces[0] ? 0 : 1][end]);
    }
  }
  VyrHybNewEdge* parts[2];
  const std::vector<VyrHybNewFaceBounding*> borders = borders_;
  for (int k = 0; k < 2; ++k) {
    parts[k] = join->CreateHEdge(nullptr);
    parts[k]->SetVertices(ends[k][0], ends[k][1]);
    parts[k]->shared_ = shared_;
    VyrEdgeCurve* inputCurve = nullptr;
    short sense = 1;
    const VyrCurve* const curve = borders[k]->GetCurveAndLimits(&sense);
    borders[k]->GetOriginInputEdge(&inputCurve);
    // Where the border has an input edge, the part goes back to that edge's curve. The two senses
    // are multiplied, so two reversals cancel out.
    if (inputCurve) parts[k]->SetEdgeCurve(inputCurve, inputCurve->GetOrientation(curve) * sense);
  }
  for (int k = 0; k < 2; ++k) borders[k]->MoveToEdge(parts[k]);
  Remove(1);
  for (int end = 0; end < 2; ++end) {
    VyrHybNewVertex *const a = ends[0][end], *const b = ends[1][end];
    // New vertices that may merge within the resolution become one again, so the faces come apart
    // along the edge but stay joined at this end.
    if (a != b && a->CanMergeWith(b, join->GetResolution())) a->Absorb(b);
  }
  join->AddDisassembledCouple(parts[0], parts[1]);
  first = parts[0], second = parts[1];
}
