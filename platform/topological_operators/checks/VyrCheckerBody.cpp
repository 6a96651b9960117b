/*
 * Looks for faults in a body, or in a chosen list of its cells, and files what it finds as
 * diagnoses. RunOperator first takes vertices, edges and faces by themselves, then the shells and
 * wires of the body. Only if that finds nothing does it compare cells for crossings, and only if
 * there are none does it look for misplaced skins. The findings gather in diagnoses_, which is
 * thus also the gate between the stages and decides isSound_ at the end.
 */
#include "VyrCheckerBody.h"

#include <set>

#include "VyrBody.h"
#include "VyrBorderCrossings.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCrossingEdge.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgesAt.h"
#include "VyrErrors.h"
#include "VyrExtTopOperator.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKnownFaces.h"
#include "VyrLoop.h"
#include "VyrMatterLocator.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSideBySide.h"
#include "VyrSkinNesting.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Joined edges may leave a gap between their curves; one of more resolutions than this is none.
constexpr double kWidestGap = VyrMatterLocator::kWidestGap;

bool HasPlace(const VyrVertex& vertex) {
  return vertex.GetPoint() && vertex.GetPoint()->GetNbPoints() > 0;
}

// As far as the points of a vertex lie from it, or the curves of its edges from each other.
double GetBridgedGap(VyrVertex* vertex) {
  double gap = 0;
  const VyrPoint* const points = vertex->GetPoint();
  for (int i = 1; points && i <= points->GetNbPoints(); ++i) {
    gap = std::max(gap, points->GetPoint(i)->GetMathPoint().DistanceTo(vertex->GetMathPoint()));
  }
  for (const VyrEdge* const edge : VyrEdgesAt(*vertex)) {
    if (const VyrEdgeCurve* const curve = edge->GetCurve()) gap = std::max(gap, curve->GetGap());
  }
  // The cap keeps a badly torn vertex from excusing itself: however far its points lie apart, no
  // more than kWidestGap resolutions count as bridged.
  return std::min(gap, kWidestGap * vertex->GetTolerance().GetResolution());
}

// The edge and its p-curve run through the same places, and the same way.
bool RunTogether(const VyrEdge* edge, const VyrPCurve* pcurve) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const double resolution = edge->GetTolerance().GetResolution();
  VyrCrvParam first, last;
  edge->GetEndParams(first, last);
  int against = 0;
  for (const double ratio : {0.0, 0.3, 0.5, 0.8, 1.0}) {
    VyrCrvParam at;
    at.SetParam(ratio, first, last);
    const VyrCrvParam there = curve->ConvertParam(at, pcurve);
    if (there.IsUnset()) return false;
    const double distance = curve->EvalPoint(at).DistanceTo(pcurve->EvalPoint(there));
    // Twice the gap is allowed, but at least two resolutions and at most kWidestGap of them. With
    // a resolution of 0.001 and a gap of 0.004 the curves may part by 0.008, if the cap is not
    // lower.
    if (distance > std::min(2 * std::max(curve->GetGap(), resolution), kWidestGap * resolution)) return false;
    const double way = curve->EvalFirstDerivative(at) * pcurve->EvalFirstDerivative(there);
    // Counts the samples where the directions disagree with the stated orientation. A p-curve that
    // runs backwards has a negative product, which an orientation of -1 makes positive again, so
    // it does not count.
    against += way * curve->GetOrientation(pcurve) < 0;
  }
  // Where the curves have a corner one of them may have turned already. Those of an edge no longer than the gap between
  // them may run any way.
  return against <= 1 || curve->GetGap() <= 2 * resolution || edge->GetLength() <= curve->GetGap();
}

// Whether a curve ends before the place. Lines go on a little where a gap was closed at their end.
bool EndsBefore(const VyrCurve* curve, const VyrCrvParam& at) {
  const VyrCrvLimits limits = curve->GetLimits();
  const double t = at.GetParam(), nearest = std::clamp(t, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
  // Within the limits the clamp leaves t as it is, and the curve is not evaluated at all. Beyond
  // them the overshoot is measured as a distance in space, since a step in the parameter says
  // nothing of length.
  return nearest != t && curve->EvalPoint(at).DistanceTo(curve->EvalPoint({nearest, curve})) >
                             kWidestGap * curve->GetTolerance().GetResolution();
}

// One region twice: what bounds one face bounds the other, and between their borders they are no farther apart than
// gaps allow.
bool AreTwins(const VyrFace& a, const VyrFace& b) {
  VyrListPtrVyrCell edges, others;
  a.GetAllCells(edges, 1);
  b.GetAllCells(others, 1);
  // With equal counts, finding the edges of one face in the other is enough; the reverse need not
  // be tested.
  if (edges.Size() != others.Size()) return false;
  if (!std::ranges::all_of(edges, [&](const VyrCell* edge) { return edge->IsIn(&b); })) return false;
  VyrSurParam inner, beside;
  if (!a.GetInnerParam(inner)) return false;
  const VyrMathPoint place = a.GetSurface()->EvalPoint(inner);
  const double room =
      a.GetTolerance().GetResolution() + std::max(VyrFaceBorder::Get(&a)->GetGap(), VyrFaceBorder::Get(&b)->GetGap());
  // A common border is not enough: two halves of a sphere share their whole circle. The inner
  // place of one must also fall inside the other, not just on its surface.
  return b.GetSurface()->GetParam(place, beside) != 0 && b.GetSurface()->EvalPoint(beside).DistanceTo(place) <= room &&
         VyrLocateInFace(&b, beside, 0).position == -1;
}

}  // namespace

VyrCheckerBody::VyrCheckerBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrListPtrVyrCell* cells)
    : VyrChecker(factory, data, body), cells_(cells) {}

VyrCheckerBody* VyrCreateBodyChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                     VyrListPtrVyrCell* cells) {
  // Without a body there is no checker and the caller gets null. The factory may be null, as that
  // of the body then stands in.
  if (VyrIsMissing({body})) return nullptr;
  return new VyrCheckerBody(factory ? factory : body->GetFactory(), data, body, cells);
}

// Only the pointer is kept, and RunOperator reads the list through it, so the list must outlive
// the run. Null means the whole body.
void VyrCheckerBody::SetCellsToCheck(VyrListPtrVyrCell* cells) {
  cells_ = cells;
}

void VyrCheckerBody::SetExhaustiveCheck(unsigned char on) {
  isExhaustive_ = on != 0;
}

// What is known of the body before it changed would only save time.
void VyrCheckerBody::SetPreviousValidBody(VyrBody*) {}
void VyrCheckerBody::AddCorrespondenceOldCellsNewCells(VyrListPtrVyrCell*, VyrListPtrVyrCell*) {}
void VyrCheckerBody::AddInvariantSolidBlock(VyrListPtrVyrCell*) {}

// True tells the caller to stop, which happens when neither isExhaustive_ nor full_ is set. The
// searches for crossings heed it; the cheaper checks of single cells, shells and wires go on
// regardless.
bool VyrCheckerBody::Report(VyrCell* first, VyrCell* second, const char* fault, VyrCheckDiagnosis::Kind kind) {
  diagnoses_.emplace_back(kind, first, second, fault);
  return !isExhaustive_ && !full_;
}

int VyrCheckerBody::RunOperator() {
  diagnoses_.clear();
  isSound_ = false;  // until all has been looked at
  VyrListPtrVyrCell cells;
  if (cells_) {
    cells = *cells_;
  } else {
    body_->GetAllCells(cells);
  }
  int step = 0;
  for (VyrCell* const cell : cells) {
    // Counted before null cells and those of other dimensions are skipped, so that the step is the
    // place in the list and the progress told to the host fits its total.
    ++step;
    if (!cell) continue;
    if (cell->GetDimension() == 0) CheckVertex(static_cast<VyrVertex*>(cell));
    if (cell->GetDimension() == 1) CheckEdge(static_cast<VyrEdge*>(cell));
    if (cell->GetDimension() != 2) continue;
    AskHost(step, cells);
    CheckFace(static_cast<VyrFace*>(cell));
  }
  VyrListPtrVyrDomain domains;
  // These come from the whole body even when only some cells were chosen.
  body_->GetAllDomains(domains, 1, 2);
  for (VyrDomain* const domain : domains) {
    if (domain->IsATypeOf(VyrShell::kTypeId)) CheckShell(static_cast<VyrShell*>(domain));
    if (domain->IsATypeOf(VyrWire::kTypeId)) CheckWire(static_cast<VyrWire*>(domain));
  }
  // Cells that are broken in themselves cannot be compared.
  if (diagnoses_.empty()) CheckCrossings(cells);
  if (diagnoses_.empty()) {
    for (const auto& [skin, around] : VyrFindMisplacedSkins(*body_)) {
      Report(skin->GetCell(1), around->GetCell(1),
             skin->GetLocation() == -1 ? "hollow outside its solid" : "solid inside the matter of another one");
    }
  }
  isSound_ = diagnoses_.empty();
  // A run over chosen cells has not looked at the rest, so it must not mark the body as sound for
  // later checks.
  if (isSound_ && !cells_) VyrKnownFaces::NoteSound(*body_);
  return 0;
}

// Before each face. The first half of the steps looks at each cell by itself, the second one at what it crosses.
void VyrCheckerBody::AskHost(int step, const VyrListPtrVyrCell& cells) {
  // With 10 cells the first pass tells steps up to 10 of 20, and CheckCrossings, which starts
  // counting at the size of the list, goes on from 11 to 20.
  RequireExtensible()->MustInterruptExecution(step, 2 * cells.Size());
}

void VyrCheckerBody::CheckVertex(VyrVertex* vertex) {
  if (!HasPlace(*vertex)) Report(vertex, vertex, "vertex without a point");
}

void VyrCheckerBody::CheckEdge(VyrEdge* edge) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrVertex* vertices[2];
  VyrPointOnEdgeCurve* points[2];
  edge->GetVertices(vertices[0], vertices[1]);
  edge->GetEndPoints(points[0], points[1]);
  // This and the next two tests must come first, because what follows uses the curve, both
  // vertices and their points without asking again.
  if (!curve) return void(Report(edge, edge, "edge without a curve"));
  if (!vertices[0] || !vertices[1]) return void(Report(edge, edge, "edge without an end vertex"));
  if (!HasPlace(*vertices[0]) || !HasPlace(*vertices[1]))
    return void(Report(edge, edge, "edge with an end vertex that has no point"));
  const double resolution = edge->GetTolerance().GetResolution();
  for (const int end : {0, 1}) {
    VyrCrvParam at;
    if (!points[end] || !points[end]->GetCrvParamOn(curve, at)) {
      Report(edge, vertices[end], "end of an edge that has no place on its curve");
      continue;
    }
    // A vertex may gather points that lie apart.
    const double most = vertices[end]->HasPoint(points[end]) ? kWidestGap * resolution
                                                             : 2 * std::max(resolution, GetBridgedGap(vertices[end]));
    // A point that the vertex itself holds may lie kWidestGap resolutions away. Any other may lie
    // only twice as far as the gap the vertex bridges, or two resolutions if that is more.
    if (points[end]->GetMathPoint().DistanceTo(vertices[end]->GetMathPoint()) > most) {
      Report(edge, vertices[end], "gap between an edge and its end vertex");
    }
  }
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  if (VyrIsShorter(*curve, start.GetParam(), end.GetParam(), resolution)) {
    Report(edge, edge, "edge without a length");
  }
}

void VyrCheckerBody::CheckFace(VyrFace* face) {
  if (!face->GetSurface()) return void(Report(face, face, "face without a surface"));
  // Remembers how many faults there were, so that CheckLoops runs only if this face added none: it
  // builds chains from the p-curves tested here.
  const std::size_t before = diagnoses_.size();
  // The side belongs to the key because a face may lie on both sides of an edge, as at the seam of
  // a cylinder. Only the same edge on the same side twice is a fault.
  std::set<std::pair<const VyrEdge*, short>> passed;
  for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) {
    if (loop->GetDimension() == 0) continue;  // a lone vertex inside
    const int count = loop->GetNbCells();
    for (int k = 1; k <= count; ++k) {
      short side = 1, next = 1;
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(k, &side));
      // The last edge is followed by the first: of three, k = 3 gives 3 % 3 + 1 = 1. A loop of one
      // edge follows itself and must close at its own vertex.
      auto* const follower = static_cast<VyrEdge*>(loop->GetCell(k % count + 1, &next));
      const VyrVertex* const end = side == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
      const VyrVertex* const start = next == 1 ? follower->GetStartVertex() : follower->GetEndVertex();
      if (end != start && loop->GetLocation() != 2) Report(face, edge, "loop that is open");
      if (!passed.emplace(edge, side).second) Report(face, edge, "border that runs along an edge twice");
      VyrCrvParam from, to;
      VyrPCurve* const pcurve = edge->GetPCurve(face, side, nullptr, &from, &to);
      if (!pcurve || pcurve->GetSurface() != face->GetSurface()) {
        Report(face, edge, "edge without a p-curve on its face");
        continue;
      }
      // The range is tested first, since comparing places means little where the p-curve does not
      // reach.
      if (EndsBefore(pcurve, from) || EndsBefore(pcurve, to)) {
        Report(face, edge, "edge longer than its curve");
      } else if (!RunTogether(edge, pcurve)) {
        Report(face, edge, "p-curve away from its edge");
      }
    }
  }
  if (diagnoses_.size() == before) CheckLoops(face);
}

// Outer loops hold the face, inner ones keep it outside.
void VyrCheckerBody::CheckLoops(VyrFace* face) {
  VyrFlatBorder border(face->GetSurface(), face->GetGeometryOrientation());
  const auto own = VyrFaceBorder::Get(face);
  const VyrFaceBorder::Uses uses = own->GetUses();
  std::vector<VyrFlatBorder::Piece> chain;
  for (std::size_t i = 0; i < uses.size(); ++i) {
    const VyrBorderUse use = uses[i];
    if (use.edge) chain.push_back({use.pcurve, use.start.GetParam(), use.end.GetParam()});
    // The uses of a loop stand next to each other in the list, so a loop is complete when the next
    // use belongs to another one or there is none.
    if (i + 1 < uses.size() && uses[i + 1].loop == use.loop) continue;
    // Empties the chain before any of the ways out below, or the pieces of a skipped loop would
    // run into the next one.
    const std::vector<VyrFlatBorder::Piece> whole = std::exchange(chain, {});
    if (whole.empty() || use.loop->GetLocation() == 2) continue;  // it lies inside the face and bounds nothing
    const VyrFlatChain& made = border.AddChain(whole);
    const bool isHole = use.loop->GetLocation() == -1;
    // An outer loop must have a positive area and a hole a negative one. An outer loop of area -3
    // gives true != false and is reported. Round chains are left out of this test.
    if (!made.IsRound() && (made.GetArea() < 0) != isHole) {
      Report(face, use.edge ? use.edge : uses[i - 1].edge, "loop that runs the wrong way round");
    }
  }
  if (border.GetChains().size() > 1 && !border.BoundsOneRegion()) {
    Report(face, face, "loops that do not bound one region");
  }
}

void VyrCheckerBody::CheckShell(VyrShell* shell) {
  VyrListPtrVyrCell edges;
  shell->GetAllCells(edges, 1);
  const bool boundsVolume = shell->GetBoundedCell(body_) != nullptr;
  // Oriented normals look into the matter: from far away that lies behind an outer skin and before that of a cavity.
  if (boundsVolume && diagnoses_.empty() && shell->IsClosed()) {
    // The wrong answer is -1 for an outer skin and 1 for a cavity. Anything else, such as 0,
    // reports nothing.
    const int outside = VyrMatterLocator({shell}).TryToLookFromAfar();
    if (outside == (shell->GetLocation() == -1 ? 1 : -1)) {
      Report(shell->GetCell(1), shell->GetCell(1), "skin with its matter on the wrong side");
    }
  }
  std::set<std::pair<unsigned, unsigned>> compared;  // faces that may be twins
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(shell, faces);
    // A volume needs an even number of uses at an edge, since matter is entered as often as it is
    // left. Three uses leave one side open.
    const int uses = edge->GetNbBoundedCells(shell);
    if (boundsVolume && uses % 2 == 1) Report(shell->GetCell(1), edge, "open border of a volume");
    if (shell->IsPolyhedral() && faces.Size() > 2 && uses % 2 == 1) CheckTwins(faces, compared);
    // Opposite normals can be told only where exactly two faces meet, once each.
    if (faces.Size() != 2 || uses != 2) continue;
    int product = 1;
    for (VyrCell* const face : faces) {
      short sense = 1;
      shell->GetPosition(face, &sense);
      // Neighbours that agree run along their edge in opposite ways: senses 1 and 1 with sides 1
      // and -1 give -1. If both sides are 1, one face must be turned in the shell to give -1
      // again.
      product *= sense * edge->GetSideInFace(static_cast<VyrFace*>(face));
    }
    if (product != -1) Report(faces[1], faces[2], "neighbours with opposite normals");
  }
}

// Of the triangles that meet at an edge; a join of exact sheets keeps those that it was given twice. Where their number
// is even, two that lie on each other may be the sides of a tip as thin as that.
void VyrCheckerBody::CheckTwins(const VyrListPtrVyrCell& faces, std::set<std::pair<unsigned, unsigned>>& known) {
  for (int i = 1; i <= faces.Size(); ++i) {
    for (int j = i + 1; j <= faces.Size(); ++j) {
      // The smaller tag goes first, so 7 with 3 and 3 with 7 are one key. A pair that meets at
      // several edges is compared once.
      if (!known.insert(std::minmax(faces[i]->GetTag(), faces[j]->GetTag())).second) continue;
      if (AreTwins(static_cast<const VyrFace&>(*faces[i]), static_cast<const VyrFace&>(*faces[j]))) {
        Report(faces[i], faces[j], "face that is there twice");
      }
    }
  }
}

void VyrCheckerBody::CheckWire(VyrWire* wire) {
  // Stops one short of the last edge, whose end is not compared with the start of the first, as a
  // wire may be open.
  for (int i = 1; i < wire->GetNbCells(); ++i) {
    short side = 1, next = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &side));
    auto* const follower = static_cast<VyrEdge*>(wire->GetCell(i + 1, &next));
    const VyrVertex* const end = side == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
    const VyrVertex* const start = next == 1 ? follower->GetStartVertex() : follower->GetEndVertex();
    if (end != start) Report(edge, follower, "wire that does not hold together");
  }
}

// ---- Crossings

// Chosen edges against all others of their wire.
void VyrCheckerBody::CheckWireCrossings(VyrWire* wire, const VyrCellHashTable& chosen) {
  std::vector<VyrMathBox> boxes;
  for (int i = 1; i <= wire->GetNbCells(); ++i) wire->GetCell(i)->GetBoundingBox(boxes.emplace_back());
  const VyrBoxTree tree(boxes);
  for (VyrCell* const cell : chosen) {
    // Positions count from 1, the boxes from 0. A position of 0 means that the cell is not in this
    // wire.
    const int position = cell ? wire->GetPosition(cell) : 0;
    if (!position) continue;
    for (const int i : tree.Find(boxes[position - 1], cell->GetTolerance().GetResolution())) {
      VyrCell* const other = wire->GetCell(i + 1);
      // A pair of chosen edges is tested once, by the one that comes first. With 2 and 5 chosen, 2
      // tests 5, and 5 then skips 2 but still tests 3, which nobody else would.
      const bool isAsked = other == cell || (i + 1 < position && chosen.Contains(other));
      if (!isAsked && VyrFindContact(cell, other) &&
          Report(cell, other, "edges that cross", VyrCheckDiagnosis::kCrossingEdges)) {
        return;
      }
    }
  }
}

// Of two shells that cross along an edge, each pair of faces only touches.
bool VyrCheckerBody::DoShellsCrossAtEdges(VyrFace* a, VyrFace* b) const {
  const auto leadsThrough = [this](const VyrFace* from, const VyrFace* face) {
    const std::shared_ptr<const VyrFaceBorder> border = VyrFaceBorder::Get(from);
    VyrMathBox box;
    face->GetBoundingBox(box);
    const double reach = 2 * from->GetTolerance().GetResolution() + border->GetGap();
    // Only border edges near the box of the other face are asked. Those that both faces share are
    // left out.
    return std::ranges::any_of(border->FindUsesNear(box, reach), [&](int use) {
      VyrEdge* const edge = border->GetUses()[use].edge;
      return edge && !edge->IsIn(face) && VyrLeadsThrough(*edge, *face, *body_);
    });
  };
  // Asked both ways, since each call looks only at the border of its first face.
  return leadsThrough(a, b) || leadsThrough(b, a);
}

void VyrCheckerBody::CheckCrossings(const VyrListPtrVyrCell& chosen) {
  VyrListPtrVyrDomain wires;
  // Edges of wires are compared only when cells were chosen; for the whole body the list stays
  // empty.
  if (cells_) body_->GetAllDomains(wires, 1, 1);
  VyrCellHashTable table;
  if (wires.Size()) table.Insert(chosen);
  for (VyrDomain* const wire : wires) {
    if (wire->IsATypeOf(VyrWire::kTypeId)) CheckWireCrossings(static_cast<VyrWire*>(wire), table);
  }
  const std::unique_ptr<const VyrCellHashTable> faces(body_->CreateCellTable(2));
  std::vector<VyrMathBox> boxes;
  // The boxes follow the order of the table, so that index i of the tree is the face at i + 1.
  for (const VyrCell* const face : *faces) {
    VyrMathBox& box = boxes.emplace_back();
    face->GetBoundingBox(box);
  }
  const VyrBoxTree tree(boxes);
  const VyrKnownFaces known(*body_);
  // One object serves all pairs, where VyrDoFacesCross would otherwise make its own for each.
  VyrSideBySide views;
  int step = chosen.Size();
  for (VyrCell* const cell : chosen) {
    ++step;
    if (!cell || cell->GetDimension() != 2) continue;
    AskHost(step, chosen);
    auto* const face = static_cast<VyrFace*>(cell);
    const auto tell = [this](VyrEdge* a, VyrEdge* b, VyrCheckDiagnosis::Contact) {
      return Report(a, b, "border that crosses itself", VyrCheckDiagnosis::kCrossingEdges);
    };
    if (!known.Knows(*face) && VyrVisitBorderCrossings(face, tell)) return;
    VyrMathBox box;
    face->GetBoundingBox(box);
    for (const int i : tree.Find(box, face->GetTolerance().GetResolution())) {
      auto* const other = static_cast<VyrFace*>(faces->Get(i + 1));
      // Of two chosen faces the first one asks.
      const bool isAsked = other == face || (!cells_ && faces->Locate(face) > i + 1);
      if (isAsked || known.KnowsAround(*face, *other)) continue;
      // What is known of the pair spares only the costly search for a crossing; the edges where
      // shells might pass through each other are still asked.
      const bool cross = !known.Knows(*face, *other) && VyrDoFacesCross(face, other, &views);
      if ((cross || DoShellsCrossAtEdges(face, other)) &&
          Report(face, other, "faces that cross", VyrCheckDiagnosis::kCrossingCells)) {
        return;
      }
    }
  }
}
