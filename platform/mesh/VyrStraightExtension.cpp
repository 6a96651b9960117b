/*
 * Prolongs the open ends of wires that lie on a shell, straight from face to face, until no
 * further face takes the way on. For each end the whole way is first collected as steps, each
 * found by FindNext from the one before, and only then turned into edges and vertices. A way that
 * is given up therefore leaves the wire as it was. The size and face count of the shell, taken
 * once in the constructor, bound the length of a line and the number of steps.
 */
#include "VyrStraightExtension.h"

#include <vector>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrFaceTrimmer.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// One straight way through a face, and where it leaves it.
struct VyrStraightExtension::Step {
  VyrMathPoint start, end;
  VyrMathVector way;  // in the plane of the face
  VyrFace* face = nullptr;
  VyrPLine* line = nullptr;
  double from = 0, to = 0;  // on the line
  VyrEdge* along = nullptr;
  VyrContactSide place;  // of the end
};

// Those on which no edge rests leave the factory with this object.
struct VyrStraightExtension::Lines : std::vector<VyrPLine*> {
  // FindNext makes a line for each face that it tries in earnest, also for those it then passes
  // over, so some are left without an edge on every kind of exit.
  ~Lines() {
    for (VyrPLine* const line : *this) {
      if (!line->IsUsed()) line->GetFactory()->Remove(line);
    }
  }
};

VyrStraightExtension::VyrStraightExtension(VyrBody* shell, VyrKroJournalList* journal)
    : shell_(shell), journal_(journal) {
  VyrMathBox box;
  for (const VyrShell* const part : VyrAllDomainsOf<VyrShell>(shell)) {
    const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Get(*part);
    box.AddInside(faces->GetTree().GetBox());
    faceCount_ += faces->GetNbFaces();
  }
  // Twice the diagonal takes a line from any point in the box out of it: a box of 3 by 4 by 0
  // gives 10.
  reach_ = 2 * box.GetSize().Norm();
}

void VyrStraightExtension::Extend(VyrBody* wires) const {
  for (VyrWire* const wire : VyrAllDomainsOf<VyrWire>(wires)) {
    if (wire->IsClosed()) continue;
    for (const bool atStart : {true, false}) ExtendEnd(wires, wire, atStart);
  }
}

void VyrStraightExtension::ExtendEnd(VyrBody* body, VyrWire* wire, bool atStart) const {
  VyrVertex* ends[2];
  VyrMathVector tangents[2];
  wire->GetExtremities(ends[0], ends[1], &tangents[0], &tangents[1]);
  VyrVertex* const oldEnd = ends[atStart ? 0 : 1];
  VyrVertex* vertex = oldEnd;
  VyrListPtrVyrCell carriers;
  vertex->GetLyingOnCells(shell_, carriers);
  // An end that does not lie on the shell stays where it is.
  if (!carriers.Size()) return;

  Step last;
  last.end = vertex->GetMathPoint();
  // The way has to lead out of the wire, so the tangent at its start is turned round.
  last.way = atStart ? -tangents[0] : tangents[1];
  const int dimension = carriers[1]->GetDimension();
  if (dimension == 0) last.place.vertex = static_cast<VyrVertex*>(carriers[1]);
  if (dimension == 1) last.place.edge = static_cast<VyrEdge*>(carriers[1]);
  if (dimension == 2) last.place.face = static_cast<VyrFace*>(carriers[1]);

  Lines lines;
  std::vector<Step> steps;
  Step next;
  // On a closed shell the way could go round for good. With 6 faces 12 steps are allowed; a
  // thirteenth is still collected and shows below that the way did not end.
  while (static_cast<int>(steps.size()) <= 2 * faceCount_ && FindNext(last, next, lines)) {
    steps.push_back(next);
    last = next;
  }
  if (static_cast<int>(steps.size()) > 2 * faceCount_) return;
  for (const Step& step : steps) {
    VyrVertex* const end = body->CreateVertex(body->GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(end, step.place, false);
    VyrEdge* const edge = MakeEdge(body, step, vertex, end);
    // New edges run outward from the old end, so at the start of the wire they go against its
    // direction.
    wire->AddCell(edge, atStart ? -1 : 1, atStart ? 1 : 0);
    if (journal_) {
      // Every new cell is traced to the old end of the wire, not to the vertex before it, which is
      // new itself.
      journal_->ReportCreation({oldEnd, step.along ? static_cast<VyrCell*>(step.along) : step.face}, edge);
      journal_->ReportCreation({oldEnd, step.place.GetCell()}, end);
    }
    // The next edge starts at this same vertex, which keeps the wire connected.
    vertex = end;
  }
}

// Among the faces around the place, the first one into which the way leads. Across an edge it keeps its angle with it.
bool VyrStraightExtension::FindNext(const Step& from, Step& next, Lines& lines) const {
  VyrListPtrVyrCell faces;
  if (VyrCell* const place = from.place.GetCell(); place->GetDimension() == 2) {
    faces.Append(place);
  } else if (place->GetDimension() == 1) {
    place->GetBoundedCells(shell_, faces);
  } else {
    VyrListPtrVyrCell edges;
    place->GetBoundedCells(shell_, edges);
    for (const VyrCell* const edge : edges) edge->GetBoundedCells(shell_, faces);
    // Two edges at a vertex can bound the same face, which would then be tried twice.
    faces.RemoveDuplicates();
  }
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    // The face just crossed is passed over, or the way could turn back into it. In the first step
    // there is none.
    if (face == from.face) continue;
    VyrSurface* const surface = face->GetSurface();
    VyrMathVector normal, way = from.way;
    surface->EvalNormal(surface->GetDefaultParam(), normal);
    VyrMathVector along;
    VyrCrvParam at;
    if (from.face && from.place.edge && !from.place.vertex && from.place.edge->GetCurve()->GetParam(from.end, at) &&
        from.place.edge->GetTangent(at, along)) {
      // What leads away from the edge goes on in the other plane, on the side of this face.
      VyrMathVector across = normal ^ along;
      // Turned so that it points from the edge into this face, whichever way the edge and the
      // surface run.
      if (from.place.edge->GetSideInFace(face) * face->GetGeometryOrientation() < 0) across = -across;
      const double onEdge = from.way * along;
      // The share along the edge stays and the rest is laid into the new plane, as if the two
      // faces were unfolded. With the edge along x and the new face rising along z, (0.6, 0.8, 0)
      // becomes (0.6, 0, 0.8).
      way = along * onEdge + across * (from.way - along * onEdge).Norm();
    } else {
      // At the first step or at a vertex there is no edge to keep an angle with, so the way is
      // projected into the plane. If it stands upright on the plane nothing remains, and the face
      // is skipped.
      way = way - normal * (way * normal);
    }
    if (way.Normalize() == 0) continue;
    VyrSurParam ends[2];
    surface->GetParam(from.end, ends[0]);
    surface->GetParam(from.end + way * reach_, ends[1]);
    VyrPLine* const line = lines.emplace_back(face->GetFactory()->CreatePLine(surface, ends[0], ends[1]));
    const VyrCrvLimits limits = line->GetLimits();
    // The line starts at the place reached so far, so its first piece tells whether the way enters
    // this face, and its end is where the way leaves it.
    const VyrFaceTrimmer::Piece piece =
        VyrFaceTrimmer(face).Trim(line, limits.GetLow().GetParam(), limits.GetHigh().GetParam()).front();
    if (piece.position == 1) continue;
    next.start = from.end;
    next.end = line->EvalPoint({piece.end.at, line});
    next.way = way;
    next.face = face;
    next.line = line;
    next.from = piece.start.at;
    next.to = piece.end.at;
    next.along = piece.along;
    next.place = {piece.end.place.vertex, piece.end.place.edge, piece.end.place.onEdge, face,
                  line->EvalSurParam({piece.end.at, line})};
    return true;
  }
  return false;
}

VyrEdge* VyrStraightExtension::MakeEdge(VyrBody* body, const Step& step, VyrVertex* start, VyrVertex* end) const {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrEdgeCurve* const curve = factory->CreateEdgeCurve({step.line});
  VyrEdge* const edge = body->CreateEdge(curve);
  for (const bool atStart : {true, false}) {
    // The step knows its ends on the line, while the points of the edge need parameters of the new
    // curve.
    const VyrCrvParam at = curve->ConvertParam({atStart ? step.from : step.to, step.line}, curve);
    edge->AddBoundingCell(atStart ? start : end, atStart ? 1 : -1, factory->CreatePointOnEdgeCurve(curve, curve, at));
  }
  VyrLyingLink link;
  link.cell = edge;
  // An edge that runs along one of the shell lies on that edge, otherwise on the face; the line
  // gives the place in the face and is set for that case alone.
  link.support = step.along ? static_cast<VyrCell*>(step.along) : step.face;
  if (!step.along) link.place = step.line;
  edge->GetLyingLinks().Add(link);
  return edge;
}
