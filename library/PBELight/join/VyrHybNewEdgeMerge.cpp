/*
 * Merges two edges of a join along a stretch they share, cuts an edge in two, and takes an edge
 * between two faces apart again. A merge may first be turned down for the sake of orientability;
 * otherwise it creates the shared edge, unites the end vertices, and replaces the face borders of
 * the old edges by borders on the new edge and on the leftover pieces. Those pieces share a record
 * of the parameter ranges already taken, through which the piece still covering a given range is
 * found. Signs of 1 and -1 carry the direction between edge, curve and loop through these steps.
 */
#include <algorithm>
#include <array>

#include "JoinCells.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShellDebug.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrIdenticalSurSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrMassProperties1D.h"
#include "VyrPointOnEdgeCurve.h"

namespace {

// Accepts null because a slot for a leftover piece may be empty; for a removed edge it stops
// before reading the end vertices.
void WriteEdge(const VyrHybNewEdge* edge) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!edge) {
    out << " <NULL> ";
    return;
  }
  edge->DumpTags(out);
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

// Needs a non-null edge, and writes nothing unless exactly two face borders meet there. An angle
// of 160 gets the capital label, while 150 itself still gets the small one.
void WriteAngle(const VyrHybNewEdge* edge) {
  constexpr double kSharp = 150;
  if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2) return;
  VyrKroOutput::GetOut() << (edge->GetAngle() > kSharp ? "   (ANGLE = " : "   (ang   = ") << edge->GetAngle() << ")";
}

// A stretch of an edge, from one of its ends on.
struct Stretch {
  // Borrowed from the edge or border, never deleted here.
  VyrCurve* curve;
  // The order is that of travel, not of size: from may be the larger parameter.
  VyrCrvParam from, to;

  // To the nearer end of the common part, which is given on one of the edge's curves.
  Stretch(const VyrHybNewEdge& edge, int end, const VyrCurve* on, const VyrCrvLimits& common) {
    VyrCrvParam ends[2];
    // The limits must be read on the curve that the common part is given on, or the parameters
    // compared below would not belong together.
    curve = edge.GetCurveAndLimits(on == edge.GetEdgeCurve() ? 0 : 1, nullptr, &ends[0], &ends[1]);
    from = ends[end];
    const double t = from.GetParam();
    const VyrCrvParam low = common.GetLow(), high = common.GetHigh();
    // With edge ends at 0 and 10 and a common part of 4 to 6, end 0 gives the stretch 0 to 4 and
    // end 1 gives 10 to 6.
    to = std::abs(high.GetParam() - t) > std::abs(low.GetParam() - t) ? low : high;
  }
  // The whole edge, away from a vertex.
  Stretch(const VyrHybNewEdge& edge, const VyrHybNewVertex* vertex, const VyrHybNewFaceBounding* border) {
    VyrCrvParam ends[2];
    curve = border ? border->GetCurveAndLimits(nullptr, &ends[0], &ends[1])
                   : edge.GetCurveAndLimits(0, nullptr, &ends[0], &ends[1]);
    const int end = edge.GetStartVertex() == vertex ? 0 : 1;
    from = ends[end], to = ends[1 - end];
  }

  // A curve is never shorter than its chord, so a long chord settles the question cheaply. The
  // length is computed only for a short chord, which may still belong to a long, nearly closed
  // curve.
  bool IsLong(VyrExtHybAssemble& join) const {
    if ((curve->EvalPoint(from) - curve->EvalPoint(to)).Norm() >= join.GetTolerance()) return true;
    VyrMassProperties1D length(join.GetSoftwareConfiguration(), curve);
    return std::abs(length.GetRoughLengthFromParams(from, to)) >= join.GetTolerance();
  }

  // On one and the same curve an overlap in parameters is enough; two different curves need a
  // geometric comparison limited to both stretches.
  bool RunsAlong(const Stretch& other, double tolerance, const JoinCells& cells) const {
    if (curve == other.curve) {
      return VyrCrvLimits(from, to).SetToIntersection(VyrCrvLimits(other.from, other.to)) >
             cells.GetParametricTolerance();
    }
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(cells.GetJoin().GetFactory(), cells.GetJoin().GetSoftwareConfiguration(), curve, other.curve,
                           tolerance, from, to, other.from, other.to));
    confusion->Run();
    return confusion->IsConfused();
  }
};

// The merged edge must not be null, though it may be removed. The inputs are already removed by
// now, so just their tags are written.
void WriteMerge(const std::array<const VyrHybNewEdge*, 2>& inputs, const VyrHybNewEdge* merged,
                const VyrHybNewEdge::Remainders& remainders) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  inputs[0]->DumpTags(out);
  out << " + ";
  inputs[1]->DumpTags(out);
  out << " ==> ";
  WriteEdge(merged);
  WriteAngle(merged);
  out << "\n";
  for (int k = 0; k < 2; ++k) {
    inputs[k]->DumpTags(out);
    out << " : ";
    WriteEdge(remainders[k][0]);
    out << " ---- ";
    WriteEdge(remainders[k][1]);
    out << "\n";
  }
}

void ShowMerge(VyrHybAssembleShellDebug& debug, const VyrHybNewEdge* merged,
               const VyrHybNewEdge::Remainders& remainders) {
  if (!merged->IsRemoved()) {
    debug.CreateVisuHEdge(merged, 15, 0, 0);
    for (const VyrHybNewVertex* vertex : {merged->GetStartVertex(), merged->GetEndVertex()}) {
      debug.CreateVisuHVertex(vertex, 15, 15, 0);
    }
  }
  // Slots can be null when an input left nothing over at that end, and folding may have removed a
  // piece since.
  for (const auto& pieces : remainders) {
    for (const VyrHybNewEdge* piece : pieces) {
      if (piece && !piece->IsRemoved()) debug.CreateVisuHEdge(piece, 0, 15, 0);
    }
  }
  debug.MergeCheckPoint("NewEdge");
}

}  // namespace

// Changes nothing, so a merge can be refused before any cell is touched. Only two edges with one
// border each are examined. True means that some end of one edge falls inside the other where its
// face already passes, and that neither way along the other edge is harmless.
bool VyrHybNewEdge::WouldMakeSkinNonOrientable(const VyrHybNewEdge* other, const VyrHybCommonPart& part,
                                               bool sameOrientation) const {
  if (borders_.size() != 1 || other->borders_.size() != 1) return false;
  // The flags are indexed by 2 * edge + end. When all four agree, no end of one edge lies in the
  // common part while another stays out, so there is nothing to examine.
  if (std::ranges::all_of(part.ends, [&](bool end) { return end == part.ends[0]; })) return false;
  VyrExtHybAssemble& join = *GetJoin();
  const VyrHybNewEdge* const edges[2] = {this, other};
  for (int k = 0; k < 2; ++k) {
    const VyrHybNewEdge& opposite = *edges[1 - k];
    const VyrHybNewFaceBounding& border = *opposite.borders_[0];
    const VyrHybNewFace& face = *border.GetFace();
    if (border.GetLoopKind() != 1) continue;
    // Counts for a vertex those edges, apart from the two being merged, that border the same face
    // in a loop of the same kind.
    const auto passes = [&](const VyrHybNewEdge* edge) {
      return edge != this && edge != other && std::ranges::any_of(edge->borders_, [&](const VyrHybNewFaceBounding* b) {
               return b->GetFace() == &face && b->GetLoopKind() == 1;
             });
    };
    // Harmless when what is left of the other edge there is short, and only short edges lead on to the vertex, so that
    // all can shrink to a point, or when it runs along the one edge that does.
    const auto isHarmless = [&](int from, VyrHybNewVertex* vertex, bool isFacing) {
      // Below this level nothing counts as harmless, so each suspicious end found further down
      // refuses the merge.
      if (!join.IsAtLevel(VyrKroVersionLevel_NewJoin_NonManifLoop)) return false;
      const Stretch rest(opposite, from, part.curves[1 - k], part.limits[1 - k]);
      const VyrHybNewVertex* const start = opposite.vertices_[from];
      std::vector<VyrHybNewFaceBounding*> passed;
      VyrHashTable<VyrHybNewVertex> met;
      met.Insert(vertex);
      // The walk has to come first in the condition: the edges it passed are needed below even
      // when the rest turns out to be long.
      if (face.WalkOverShortEdges(&border, start, vertex, passed, &met) && !rest.IsLong(join)) {
        // The merge brings some of them together with others.
        for (int end = 0; end < 2; ++end) {
          // With opposite orientations, end 0 of this edge answers to end 1 of the other, whose
          // flag is part.ends[3].
          const int answer = sameOrientation ? end : 1 - end;
          VyrHybNewVertex *const a = vertices_[end], *const b = other->vertices_[answer];
          if (part.ends[end] && part.ends[2 + answer] && (met.Contains(a) || met.Contains(b)))
            met.Insert(a), met.Insert(b);
        }
        // All the vertices met, including those the merge would unite, must fit together within
        // the tolerance for the stretch to shrink to a point.
        if (VyrHybNewVertex::AreOne(met, join.GetTolerance())) return true;
      }
      // Running along a neighbour is accepted just on the facing side, and only when a single edge
      // leads on from the start.
      if (!isFacing || passed.size() != 1) return false;
      const Stretch next(*passed[0]->GetEdge(), start, join.GetUseEdgeCurveForMerge() == 1 ? nullptr : passed[0]);
      // The tolerance is widened by twice the gap of the vertex where both stretches begin.
      return rest.RunsAlong(next, join.GetTolerance() + 2 * start->GetVertexGap(), GetCells());
    };
    for (int end = 0; end < 2; ++end) {
      // An end of one edge falls inside the other one, whose face already passes there.
      VyrHybNewVertex* const vertex = edges[k]->vertices_[end];
      // Two passing edges at the vertex show that the loop of the opposite face already goes
      // through it.
      if (!part.ends[2 * k + end] || std::ranges::count_if(vertex->GetEdges(), passes) != 2) continue;
      // The end of the opposite edge on the same side as this one. For k = 0, end = 1 and equal
      // orientation it is 1, so the next test reads part.ends[3]; if that is set, the two ends
      // meet and neither falls inside the other edge.
      const int facing = (end == 1) == sameOrientation ? 1 : 0;
      if (part.ends[2 * (1 - k) + facing]) continue;
      if (!isHarmless(facing, vertex, true) && !isHarmless(1 - facing, vertex, false)) return true;
    }
  }
  return false;
}

// Both edges are used up by a merge, and part.curve is handed over. A null result does not mean
// that nothing has changed: the merged edge may have collapsed, been folded away, or failed the
// orientation check at the end.
VyrHybNewEdge* VyrHybNewEdge::MergeWith(VyrHybNewEdge* other, VyrHybCommonPart& part) {
  if (!other || !part.curve) {
    VyrKronull();
    return nullptr;
  }
  // Each sign tells whether an edge runs along the merged curve or against it; 0 means that no
  // direction was found, and the merge stops before changing anything.
  const short orientations[2] = {GetOrientationInCurve(part.curves[0], part.curve.get()),
                                 other->GetOrientationInCurve(part.curves[1], part.curve.get())};
  if (!orientations[0] || !orientations[1]) {
    VyrKronull();
    return nullptr;
  }
  JoinCells& cells = GetCells();
  const bool settlesLater = cells.LeavesProblemsToTheEnd();
  // When problems are left to the end, this advance check stands in for the KeepOrientation call
  // made after the merge in the other mode.
  if (settlesLater && WouldMakeSkinNonOrientable(other, part, orientations[0] == orientations[1])) return nullptr;
  TestAngleCriteria(other, *part.curve, orientations[0] * orientations[1]);

  // The border counts and faces have to be noted now, since CreateMergedEdge strips both edges of
  // their borders.
  const bool wereFree = borders_.size() == 1 && other->borders_.size() == 1;
  VyrHashTable<VyrHybNewFace> faces[2];
  for (const VyrHybNewFaceBounding* border : borders_) faces[0].Insert(border->GetFace());
  for (const VyrHybNewFaceBounding* border : other->borders_) faces[1].Insert(border->GetFace());

  Remainders remainders{};
  VyrHybNewEdge* const merged = CreateMergedEdge(this, other, part, orientations, remainders);
  if (!merged) return nullptr;

  // What is left over may now run back along its neighbours.
  VyrHybMergeFilters& exact = cells.GetMerges().GetOrCreateMergeFilter(0, 0);
  bool hasFolded = false;
  merged->AnalyseLoopsAtVertices();
  for (const auto& pieces : remainders) {
    for (VyrHybNewEdge* piece : pieces) {
      // The call stands on the right of |=, so it runs even if an earlier piece has folded.
      // Solving one piece may remove another, hence the fresh test in each round.
      if (piece && !piece->IsRemoved()) hasFolded |= piece->SolveAutoMerging(exact);
    }
  }
  for (int k = 0; k < 2; ++k) {
    // An edge that was taken whole left no pieces, so there is nothing to fold against on its
    // side. The first round may also have removed the merged edge.
    if (merged->IsRemoved() || (!remainders[k][0] && !remainders[k][1])) continue;
    hasFolded |= merged->SolveAutoMerging(exact, &faces[k]);
  }
  cells.GetMerges().SetHasMerged();
  merged->SetShared(true);
  if (!settlesLater && !merged->KeepOrientation(*this, *other, faces, wereFree, hasFolded)) return nullptr;
  if (GetJoin()->IsDumpActive()) WriteMerge({this, other}, merged, remainders);
  if (VyrHybAssembleShellDebug* debug = cells.GetDebug()) ShowMerge(*debug, merged, remainders);
  return merged->IsRemoved() ? nullptr : merged;
}

namespace {

// The second vertex goes into the first. False when a face forbids it, or when one of the edges vanishes with it.
bool JoinEnds(VyrExtHybAssemble& join, const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2, VyrHybNewVertex* a,
              VyrHybNewVertex* b) {
  if (join.IsDumpLongActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << " Boutonniere ouverte lors du merge entre edge1=";
    edge1->DumpTags(out);
    out << " , edge2=";
    edge2->DumpTags(out);
    out << " sur v1=";
    a->DumpTags(out);
    out << " , v2=";
    b->DumpTags(out);
    out << "\n";
  }
  // Vertices not yet linked may share a face that neither edge borders; joining them would pinch
  // that face, so it is asked first. This must happen before Absorb, which changes the vertices.
  if (join.IsAtLevel(VyrKroVersionLevel_Assemble_PreventSameFaceVertexMerge) && !a->IsLinkedTo(b)) {
    VyrHashTable<VyrHybNewFace> common;
    VyrHybNewVertex::GetCommonFaces(a, b, common);
    for (const VyrHybNewFace* face : common) {
      if (!edge1->BordersFace(face) && !edge2->BordersFace(face) && !face->MayJoinVertices(a, b)) return false;
    }
  }
  a->Absorb(b);
  // Absorbing a vertex can make edges vanish, so the caller must learn whether both edges and the
  // surviving vertex are still there.
  return !edge1->IsRemoved() && !edge2->IsRemoved() && !a->IsRemoved();
}

// Below the level, or when the filter turns the pair down, only the very same surface object
// counts as equal; the geometric test is the last resort.
bool AreSameSurface(VyrExtHybAssemble& join, VyrSurface* a, VyrSurface* b) {
  if (a == b) return true;
  if (!join.IsAtLevel(VyrKroVersionLevel_Assemble_HiddenSeam_For_Identical_Surfaces) ||
      !VyrIdenticalSurSur::FilterSurfacesToTestTested(a, b)) {
    return false;
  }
  const std::unique_ptr<VyrIdenticalSurSur> test(CreateIdentical(join.GetFactory(), a, b, VyrSkillBasic));
  return test->GetAnswer();
}

}  // namespace

// Creates the merged edge with its vertices and curve but without borders, which SplitRemainders
// adds later. On null, part.curve still belongs to the caller's part.
VyrHybNewEdge* VyrHybNewEdge::CreateHybEdgeFromMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybCommonPart& part,
                                                     const short orientations[2]) {
  VyrExtHybAssemble* const join = edge1->GetJoin();
  JoinCells& cells = edge1->GetCells();
  VyrHybNewEdge* const edges[2] = {edge1, edge2};
  // Older levels count the two as changed also when they are not merged in the end.
  const bool releasesFirst = !join->IsAtLevel(VyrKroVersionLevel_Join_SmartCreateHybEdge);
  if (releasesFirst) {
    for (VyrHybNewEdge* edge : edges) edge->ReleaseInputCell();
  }
  // For the start and the end along the merged curve, the vertex of each edge there when it lies in the common part.
  VyrHybNewVertex* candidates[2][2];
  for (int end = 0; end < 2; ++end) {
    for (int k = 0; k < 2; ++k) {
      // Translates an end of the merged curve into the edge's own end. With orientation -1, the
      // start of the merged curve is end 1 of the edge; for the second edge that is flag 3.
      const int own = orientations[k] == 1 ? end : 1 - end;
      candidates[end][k] = part.ends[2 * k + own] ? edges[k]->vertices_[own] : nullptr;
      if (releasesFirst && candidates[end][k]) candidates[end][k]->ReleaseInputCell();
    }
  }
  for (int end = 0; end < 2; ++end) {
    // Tested before any vertices are joined, so this refusal leaves them as they were.
    if (candidates[end][0] && candidates[end][0] == candidates[1 - end][1]) return nullptr;  // they run opposite ways
  }
  for (VyrHybNewEdge* edge : edges) edge->ReleaseInputCell();

  VyrHybNewVertex* vertices[2];
  for (int end = 0; end < 2; ++end) {
    VyrHybNewVertex *const a = candidates[end][0], *const b = candidates[end][1];
    // The vertex of the first edge is preferred because JoinEnds lets it absorb the other. If
    // neither edge ends here within the common part, there is no vertex to use and the merge is
    // refused.
    vertices[end] = a ? a : b;
    if (VyrIsMissing({vertices[end]})) return nullptr;
    vertices[end]->ReleaseInputCell();
    if (a && b && a != b && !JoinEnds(*join, edge1, edge2, a, b)) return nullptr;
  }
  // Joining the ends may have left one vertex for both, and no edge is made from that.
  if (vertices[0] == vertices[1]) return nullptr;

  VyrHybNewEdge* const merged = cells.CreateHEdge(nullptr);
  merged->SetVertices(vertices[0], vertices[1]);
  merged->SetEdgeCurve(part.curve.get(), 1);
  // Ownership passes to the cells, so part.curve is empty from here on; CreateMergedEdge therefore
  // reads the curve from the merged edge.
  cells.KeepMergedCurve(part.curve.release());

  VyrSurface* surfaces[2] = {nullptr, nullptr};
  for (int k = 0; k < 2; ++k) {
    const auto& borders = edges[k]->borders_;
    // An edge with two borders and no hidden seam yields no surface, which keeps the merged edge
    // from becoming a hidden seam. The borders must be read here, while they are still on the old
    // edges.
    if (!borders.empty() && (edges[k]->hiddenSeam_ || borders.size() == 1)) {
      surfaces[k] = borders[0]->GetFace()->GetSurface();
    }
  }
  merged->hiddenSeam_ = surfaces[0] && surfaces[1] && AreSameSurface(*join, surfaces[0], surfaces[1]);
  return merged;
}

VyrHybNewEdge* VyrHybNewEdge::CreateMergedEdge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybCommonPart& part,
                                               const short orientations[2], Remainders& remainders) {
  VyrHybNewEdge* const merged = CreateHybEdgeFromMerge(edge1, edge2, part, orientations);
  if (!merged) return nullptr;
  VyrHybNewEdge* const edges[2] = {edge1, edge2};
  for (int k = 0; k < 2; ++k) {
    const bool shared = edges[k]->shared_;
    const double gapOfWhole = merged->GetJoin()->GetCellsToMatchMode() ? edges[k]->GetGapOfEnds() : 0;
    // The direction of the edge on its own curve, by way of the merged one: -1 along the merged
    // curve and -1 from there to part.curves[k] give 1.
    const short sense = orientations[k] * merged->curve_->GetOrientation(part.curves[k]);
    // Must precede Remove, because it moves every border off the edge and builds the pieces from
    // its vertices and curve.
    edges[k]->SplitRemainders(merged, orientations[k], part.curves[k], part.limits[k], remainders[k], true);
    if (!edges[k]->borders_.empty()) VyrKronull();
    edges[k]->Remove(1);
    // Runs after the split so that pieces which collapsed there are already null in the record.
    edges[k]->NoteTaken(part.curves[k], part.limits[k], sense, remainders[k]);
    for (VyrHybNewEdge* piece : remainders[k]) {
      if (piece) piece->shared_ = shared, piece->gapOfWhole_ = gapOfWhole;
    }
  }
  if (merged->GetDegeneracy() != 1) return merged;
  // A degenerate merged edge is given up by uniting its ends; the input edges are gone all the
  // same.
  merged->vertices_[0]->Absorb(merged->vertices_[1]);
  return nullptr;
}

VyrHybNewEdge* VyrHybNewEdge::CreateRemainder(VyrHybNewVertex* start, VyrHybNewVertex* end) const {
  // The cut reaches the edge's own vertex, so nothing is left over on this side.
  if (start == end) return nullptr;
  VyrHybNewEdge* const piece = GetCells().CreateHEdge(nullptr);
  piece->SetVertices(start, end);
  // Curve and orientation are those of the whole edge, so a piece runs the same way as the edge it
  // came from.
  piece->SetEdgeCurve(curve_.get(), orientation_);
  return piece;
}

void VyrHybNewEdge::SplitRemainders(VyrHybNewEdge* target, short orientation, const VyrCurve* curve,
                                    const VyrCrvLimits& range, std::array<VyrHybNewEdge*, 2>& remainders,
                                    bool isMerge) {
  // Piece 0 lies before the target and piece 1 after it, as the old edge runs. With orientation -1
  // the target runs backwards, so piece 0 ends at the target's vertex 1.
  remainders[0] = CreateRemainder(vertices_[0], target->vertices_[orientation == 1 ? 0 : 1]);
  remainders[1] = CreateRemainder(target->vertices_[orientation == 1 ? 1 : 0], vertices_[1]);
  if (remainders[0]) remainders[0]->points_[0] = points_[0];
  if (remainders[1]) remainders[1]->points_[1] = points_[1];

  // A copy, because creating and detaching borders changes the list being walked.
  const Borders borders = borders_;
  for (VyrHybNewFaceBounding* border : borders) {
    VyrCrvParam ends[2], middle[2] = {range.GetLow(), range.GetHigh()};
    VyrCurve* const own = border->GetCurveAndLimits(nullptr, &ends[0], &ends[1]);
    if (own != curve) {
      // The range is given on one curve, but each face border may use its own, so the cuts are
      // carried over to that one.
      for (VyrCrvParam& param : middle) param = curve_->ConvertParam(param, own);
    }
    // Puts the cuts in the border's direction. A border from 10 to 0 with cuts 4 and 6 gets 6 and
    // 4, and the pieces become 10 to 6, 6 to 4 and 4 to 0.
    if ((ends[0] < ends[1]) != (middle[0] < middle[1])) std::swap(middle[0], middle[1]);

    // The pieces take the border's place in the loop, in the order in which the loop runs through them.
    VyrHybNewFace* const face = border->GetFace();
    VyrHybNewEdge* const origin = border->GetOrigin();
    const VyrHybNewFaceBounding::Place place = border->GetPlace();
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
      // A target running against the edge gets its limits exchanged and a turn of -1, which flips
      // both its side and its orientation in the loop.
      pieces.push_back({target, middle[1], middle[0], -1});
    }
    if (remainders[1]) pieces.push_back({remainders[1], middle[1], ends[1], 1});
    if (place.orientationInLoop == -1) std::ranges::reverse(pieces);
    int at = position;
    for (const Piece& piece : pieces) {
      const VyrHybNewFaceBounding::Place turned{place.loopIndex, place.loopKind,
                                                static_cast<short>(place.side * piece.turn),
                                                static_cast<short>(place.orientationInLoop * piece.turn)};
      // Positions count up from that of the old border: three pieces at position 3 are created at
      // 3, 4 and 5.
      VyrHybNewFaceBounding::Create(piece.edge, face, origin, turned, own, piece.start, piece.end, at++);
    }
    // Comes last, since face, origin and place are taken from this border.
    border->Detach(true);
  }
  if (!isMerge) return;
  for (VyrHybNewEdge*& piece : remainders) {
    if (!piece || piece->GetDegeneracy() != 1) continue;
    // A merge drops a degenerate piece by uniting its ends and clearing the slot, so that callers
    // do not use it. CutInTwo skips this step.
    piece->vertices_[0]->Absorb(piece->vertices_[1]);
    piece = nullptr;
  }
}

// Requires rests_ to be set. All ranges in the record are parameters on one curve, that of the
// first edge cut.
VyrCrvLimits VyrHybNewEdge::GetLimitsInRests(VyrCurve* curve, const VyrCrvLimits& part) const {
  return curve == rests_->curve ? part : curve_->ConvertLimits(part, rests_->curve);
}

void VyrHybNewEdge::NoteTaken(VyrCurve* curve, const VyrCrvLimits& part, short sense,
                              const std::array<VyrHybNewEdge*, 2>& pieces) {
  if (!rests_) {
    // An edge taken whole the first time needs no record; FindRest then answers null because the
    // edge is removed.
    if (!pieces[0] && !pieces[1]) return;
    rests_ = std::make_shared<Rests>(Rests{curve, sense, {}, this});
  }
  for (VyrHybNewEdge* const piece : pieces) {
    // The pieces share one record, so cutting any of them later updates what the others see.
    if (piece) piece->rests_ = rests_;
  }
  const VyrCrvLimits own = GetLimitsInRests(curve, part);
  const double from = own.GetLow().GetParam(), to = own.GetHigh().GetParam();
  // The middle is looked up rather than an end, since a part may touch a taken one: for 1 to 4
  // beside an entry at 4, searching for 4 would step past that entry.
  const auto next = rests_->taken.upper_bound(0.5 * (from + to));
  const bool isForward = rests_->sense == 1;
  (next == rests_->taken.end() ? rests_->last : next->second.before) = pieces[isForward ? 1 : 0];
  rests_->taken.emplace_hint(next, from, Rests::Taken{to, pieces[isForward ? 0 : 1]});
}

// Finds the surviving piece that covers the range, or null if the range reaches into a taken part
// by more than the tolerance. With 4 to 6 taken, 7 to 9 yields the last piece, while 5 to 9 yields
// null.
VyrHybNewEdge* VyrHybNewEdge::FindRest(VyrCurve* curve, const VyrCrvLimits& part) {
  if (!rests_) return IsRemoved() ? nullptr : this;
  const double tolerance = GetCells().GetParametricTolerance();
  const VyrCrvLimits sought = GetLimitsInRests(curve, part);
  const double from = sought.GetLow().GetParam(), to = sought.GetHigh().GetParam();
  const auto next = rests_->taken.upper_bound(0.5 * (from + to));
  if (next != rests_->taken.end() && to >= next->first + tolerance) return nullptr;
  if (next != rests_->taken.begin() && from < std::prev(next)->second.to - tolerance) return nullptr;
  VyrHybNewEdge* const rest = next == rests_->taken.end() ? rests_->last : next->second.before;
  return rest && !rest->IsRemoved() ? rest : nullptr;
}

// Both results stay null without a border or curve. On success the old edge is removed and the
// halves meet at a new vertex.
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
  VyrHybNewEdge* const half = GetCells().CreateHEdge(nullptr);
  half->SetVertices(vertices_[0], GetCells().CreateHVertex(nullptr));
  half->SetEdgeCurve(curve_.get(), orientation_);
  std::array<VyrHybNewEdge*, 2> rest{};
  // The first half plays the target from the start to the middle. It begins at the edge's own
  // start vertex, so normally rest[0] is null and rest[1] is the second half.
  SplitRemainders(half, 1, curve, VyrCrvLimits(start, middle), rest, false);
  Remove(1);
  first = half;
  second = rest[0] ? rest[0] : rest[1];
  if (!second || (rest[0] && rest[1])) VyrKronull();
  for (VyrHybNewEdge* edge : {first, second}) {
    // New edges do not take over these flags by themselves, so both halves get them from the old
    // edge.
    if (edge) edge->hiddenSeam_ = hiddenSeam_, edge->shared_ = shared_;
  }
}

VyrHybNewEdge* VyrHybNewEdge::TakeOff(VyrHybNewFaceBounding& border, VyrHybNewVertex* start, VyrHybNewVertex* end) {
  VyrHybNewEdge* const own = border.GetEdge()->GetCells().CreateHEdge(nullptr);
  own->SetVertices(start, end);
  VyrEdgeCurve* inputCurve = nullptr;
  short sense = 1;
  const VyrCurve* const curve = border.GetCurveAndLimits(&sense);
  border.GetOriginInputEdge(&inputCurve);
  // The input curve may run against the border's curve, and the border against that one in turn;
  // two reversals cancel out.
  if (inputCurve) own->SetEdgeCurve(inputCurve, inputCurve->GetOrientation(curve) * sense);
  // The border itself moves, keeping its identity, instead of being created anew as in
  // SplitRemainders.
  border.MoveToEdge(own);
  return own;
}

// Undoes the sharing of an edge by two different faces, giving each face an edge of its own. Both
// results stay null when the edge is removed, does not have exactly two borders, or has the same
// face on both sides.
void VyrHybNewEdge::Disassemble(VyrHybNewEdge*& first, VyrHybNewEdge*& second) {
  first = second = nullptr;
  if (IsRemoved() || borders_.size() != 2) return;
  VyrExtHybAssemble* const join = GetJoin();
  JoinCells& cells = GetCells();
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
    ends[0][end] = ends[1][end] = vertex;
    const VyrHybNewVertex::Edges around = vertex->GetEdges();
    // Any other edge here without exactly one border holds the vertex together, and both sides go
    // on sharing it.
    if (std::ranges::any_of(around, [this](const auto* e) { return e != this && e->borders_.size() != 1; })) continue;
    if (cells.LeavesProblemsToTheEnd()) vertex->ReleaseInputCell();
    for (auto& side : ends) side[end] = cells.CreateHVertex(nullptr);
    for (VyrHybNewEdge* edge : around) {
      // Each free edge follows its face to the new vertex; one whose face is not the first goes
      // with the second.
      if (edge != this) edge->VertexChanged(vertex, ends[edge->GetHFace(1) == faces[0] ? 0 : 1][end]);
    }
  }
  VyrHybNewEdge* parts[2];
  const Borders borders = borders_;
  for (int k = 0; k < 2; ++k) parts[k] = TakeOff(*borders[k], ends[k][0], ends[k][1]);
  Remove(1);
  for (int end = 0; end < 2; ++end) {
    VyrHybNewVertex *const a = ends[0][end], *const b = ends[1][end];
    // New vertices still close enough are united again, so the two edges may share an end although
    // their sides came apart.
    if (a != b && a->CanMergeWith(b, cells.GetResolution())) a->Absorb(b);
  }
  cells.GetMerges().AddDisassembledCouple(parts[0], parts[1]);
  if (join->IsDumpActive()) VyrKroOutput::GetOut() << "END: VyrHybNewEdge::_Disassemble.";
  first = parts[0], second = parts[1];
}
