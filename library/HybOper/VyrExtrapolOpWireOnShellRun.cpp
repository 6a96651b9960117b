/*
 * Carries wires on a shell beyond their marked ends or, when ways are given, draws a new wire from
 * a point. Both paths meet in GoOn, which makes a wire for the extension and lets RunOperators
 * work through a chain of elements: one lays its edges on a face, then creates the next. A single
 * EdgesOnFaces serves the whole run, so an extension is tested against the old wires, the
 * extensions before it and its own earlier edges. Errors are thrown, and the result and the
 * journal entries are handed over only after everything has succeeded.
 */
#include <algorithm>
#include <limits>
#include <map>
#include <unordered_map>

#include "SaveForDebug.h"
#include "VyrAllDomainsOf.h"
#include "VyrCX_NKro.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeFoot.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrExtrapolWireOnShellAtVtxOpr.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrExtrapolationAttributes.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

namespace {
// A vertex beyond the old end of a wire comes from that and from what it lies on: a border that stopped the wire, or
// the edge over which it went.
void ReportVertex(VyrKroJournalList& journal, VyrVertex* vertex, VyrCell* old, const VyrBody* shellBody) {
  VyrListPtrVyrCell supports, origins{old};
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports, 0);
  // Supports on other bodies are passed over, as only cells of the shell count as origins here.
  for (VyrCell* const support : supports) {
    if (support->IsIn(shellBody)) origins.Append(support);
  }
  journal.ReportCreation(origins, vertex);
}
}  // namespace

// The edges of the result on each face of the shell.
class VyrExtrapolOpWireOnShell::EdgesOnFaces {
public:
  EdgesOnFaces(VyrTopologicalOperator& op, const VyrBody* shellBody) : op_(op), shellBody_(shellBody) {}

  // An edge that runs between faces belongs to all of them.
  void Add(VyrEdge* edge) {
    // The box is taken once and kept, so that AreCrossedBy can pass over distant edges without
    // intersecting them.
    Known known{edge, {}};
    edge->GetBoundingBox(known.box);
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(edge, supports, 0);
    for (VyrCell* const support : supports) {
      if (!support->IsIn(shellBody_)) continue;
      VyrListPtrVyrCell faces{support};
      // AreCrossedBy looks edges up by face. A support that is itself an edge is therefore
      // replaced by the faces of the shell that it bounds.
      if (support->GetDimension() == 1) {
        faces.RemoveAll();
        support->GetBoundedCells(shellBody_, faces);
      }
      for (const VyrCell* const face : faces) edges_[face].push_back(known);
    }
  }

  // Where wires cross on an edge of the shell, each face sees them only end there.
  void AddEnd(const VyrMathPoint& place) { ends_.emplace(GetHeight(place), place); }
  // The first edges of an extension may be hardly longer than the resolution.
  double GetLeastLength() const { return 5 * shellBody_->GetFactory()->GetResolution(); }
  // Tells whether a known end lies at the place. Ends within five resolutions of the extension's
  // own start do not count, or the wire would collide with the vertex from which it sets out.
  bool EndAt(const VyrMathPoint& place, const VyrMathPoint& start) const {
    const double resolution = shellBody_->GetFactory()->GetResolution(), notGone = GetLeastLength();
    const double height = GetHeight(place);
    // Two points within a resolution of each other differ in height by no more than that, so this
    // window misses none; the true distance is then tested for the few entries in it.
    const auto last = ends_.upper_bound(height + resolution);
    return std::any_of(ends_.lower_bound(height - resolution), last, [&](const auto& entry) {
      return entry.second.DistanceTo(place) < resolution && entry.second.DistanceTo(start) >= notGone;
    });
  }

  // A common vertex is no crossing, unless the edges run along each other. In the gap of a joint one edge ends beside
  // the other's start.
  bool AreCrossedBy(VyrEdge* edge, VyrFace* face) const {
    // Goes from cheap to costly: edges on the same face, overlapping boxes, running along each
    // other, and only then a real intersection.
    const auto found = edges_.find(face);
    if (found == edges_.end()) return false;
    VyrMathBox box;
    edge->GetBoundingBox(box);
    const double resolution = edge->GetTolerance().GetResolution();
    // Within this distance of an end a crossing counts as a touch; the gap of the face's border
    // widens it, since ends at a joint may lie that far apart.
    const double reach = VyrFaceBorder::Get(face)->GetGap() + 2 * resolution;
    for (const Known& known : found->second) {
      if (!box.IsIntersecting(known.box, resolution)) continue;
      // A very short edge is not tested for this: with a resolution of 0.001 that means up to
      // 0.005.
      if (edge->GetLength() > GetLeastLength() && VyrRunsAlong(*edge, *known.edge, resolution)) return true;
      int count = 0;
      VyrVertex** crossings = nullptr;
      op_.IntersectCuttingEdges(face, edge, known.edge, count, &crossings, 1, 1);
      bool isCrossed = false;
      for (int i = 0; i < count; ++i) {
        const VyrMathPoint place = crossings[i]->GetMathPoint();
        // Harmless only if the place lies beside an end of both edges; an end that meets the
        // middle of the other edge is a crossing. The loop goes on after a hit because each vertex
        // still has to be destroyed.
        isCrossed |= !EndsBeside(*edge, place, reach) || !EndsBeside(*known.edge, place, reach);
        op_.DestroyVertex(crossings[i]);
      }
      // The array is freed before the early return below, separately from the vertices in it.
      std::free(crossings);
      if (isCrossed) return true;
    }
    return false;
  }

private:
  struct Known {
    VyrEdge* edge;
    VyrMathBox box;
  };

  static bool EndsBeside(const VyrEdge& edge, const VyrMathPoint& place, double reach) {
    VyrPointOnEdgeCurve* ends[2];
    edge.GetEndPoints(ends[0], ends[1]);
    return std::ranges::any_of(ends, [&](const auto* end) { return end->GetMathPoint().DistanceTo(place) < reach; });
  }

  // Along a leaning way, so that few places have the same one.
  static double GetHeight(const VyrMathPoint& place) {
    // The factors form a vector of length 1 (0.1296 + 0.2304 + 0.64), so heights differ by no more
    // than the points are apart. EndAt relies on this for its window. The point (1, 2, 3) has the
    // height 0.36 + 0.96 + 2.4 = 3.72.
    return 0.36 * place.GetX() + 0.48 * place.GetY() + 0.8 * place.GetZ();
  }

  VyrTopologicalOperator& op_;
  const VyrBody* shellBody_;
  // An edge between two faces is entered under both.
  std::unordered_map<const VyrCell*, std::vector<Known>> edges_;
  std::multimap<double, VyrMathPoint> ends_;  // by their heights
};

int VyrExtrapolOpWireOnShell::RunOperator() {
  if (VyrIsMissing({GetFactory(), wireBody_.get(), shellBody_})) return 0;
  // Without ways the body must hold only wires (dimension 1), with ways only free vertices
  // (dimension 0); a mixture is refused before anything is built.
  const int dimension = ways_.empty() ? 1 : 0;
  for (VyrDomain* const domain : VyrDomainsOf(wireBody_.get())) {
    if (domain->GetDimension() == dimension) continue;
    throw VyrWithReason(VyrTopOpInError(kInvalidWire), "wires and free vertices do not go on together");
  }
  SaveForDebug("Extrapol wire pose sur", {shellBody_, wireBody_.get()});
  VyrUnfinishedBody result(GetFactory());
  // The caller's journal takes it when the run went well. After an error it goes first, or it would keep the new edges.
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(GetJournal() ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr);
  // Set before the first edge is laid, as the elements and EdgesOnFaces work with this same
  // operator.
  topologicalOperator_->SetWorkingBody(result.Get());
  EdgesOnFaces edges(*topologicalOperator_, shellBody_);
  if (ways_.empty()) {
    ExtendWires(result.Get(), edges, journal.get());
  } else {
    DrawWire(result.Get(), edges, journal.get());
  }
  SaveForDebug("Extrapol wire pose sur apres", {shellBody_, wireBody_.get(), result.Get()});
  // Reached only if nothing was thrown, so after an error the caller's journal has none of these
  // entries.
  if (journal) GetJournal()->TakeEntries(*journal);
  SetResult(result.Keep());
  return 1;
}

void VyrExtrapolOpWireOnShell::ExtendWires(VyrBody* result, EdgesOnFaces& edges, VyrKroJournalList* journal) {
  // Has to come first: the journal of laying down, the copies and the loop over the ends all build
  // on the laid wires.
  RequireLaidWires();
  if (journal && laidWires_) journal->InsertJournal(layDownJournal_.get());
  SetDefaultBehaviour();
  const std::unique_ptr<VyrSmartBodyDuplicator> copies = DuplicateWires(result, journal);
  // All edges and vertices are entered before the first end is extended, so that an extension also
  // meets wires that come later in the loop or have no mark.
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) edges.Add(edge);
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(result)) edges.AddEnd(vertex->GetMathPoint());
  // Three bodies run in parallel here: marks hang on the vertices of the input wire, the laid wire
  // of the same index gives the ends, and their images in the result are what is extended.
  for (int i = 1; i <= wireBody_->GetNbDomains(); ++i) {
    VyrDomain* const wire = GetLaidWires()->GetDomain(i);
    Ends ends;
    wireBody_->GetDomain(i)->GetExtremities(ends.vertices[0], ends.vertices[1]);
    wire->GetExtremities(ends.laid[0], ends.laid[1]);
    const auto* const copy = static_cast<VyrWire*>(copies->GetImage(wire));
    for (const int k : {0, 1}) {
      // A laid wire without an end vertex, or an end without a mark, is left as it is.
      const VyrWireOnShellExtrSpecAttr* const mark = ends.laid[k] ? FindMark(ends.vertices[k]) : nullptr;
      if (!mark) continue;
      auto* const end = static_cast<VyrVertex*>(copies->GetImage(ends.laid[k]));
      ExtendEnd(copy, end, *mark, result, edges, journal);
    }
  }
}

void VyrExtrapolOpWireOnShell::DrawWire(VyrBody* result, EdgesOnFaces& edges, VyrKroJournalList* journal) {
  const VyrListPtrVyrVertex origins = VyrCellsOf<VyrVertex>(wireBody_.get());
  const VyrListPtrVyrShell shells = VyrAllDomainsOf<VyrShell>(shellBody_);
  // All ways must start on faces of one and the same shell; a way without a face rules out every
  // candidate.
  const auto shell = std::ranges::find_if(shells, [&](const VyrShell* candidate) {
    return std::ranges::all_of(ways_, [&](const auto& way) { return way.face && candidate->GetPosition(way.face); });
  });
  if (origins.Size() == 0 || shell == shells.end()) {
    throw VyrWithReason(VyrTopOpInError(kInvalidWire), "a new wire needs a point, and ways on faces of one shell");
  }
  const auto mark = MakeAttribute(nullptr, *shell, lengthOfWays_);
  auto element = mark->CreateExtrapolationOperator(nullptr, GetFactory(), result, shellBody_, journal, context_.get());
  if (VyrIsMissing({element.get()})) return;
  VyrVertex* const origin = origins[1];
  element->SetInitCellForJournal(origin);
  element->ComputeStartConditions(ways_);
  // Passed as a start, so GoOn reverses the finished wire and it leads towards the point.
  const VyrWire* const wire = GoOn(std::move(element), *mark, true, result, edges);
  // A wire of n edges has the vertices 0 to n, and here all of them are new. ExtendEnd leaves out
  // the one at the joint.
  for (int i = 0; wire && journal && i <= wire->GetNbCells(); ++i) {
    ReportVertex(*journal, wire->GetVertex(i), origin, shellBody_);
  }
}

VyrBody* VyrExtrapolOpWireOnShell::GetResult() {
  VyrBody* const result = VyrTopOperator::GetResult();
  // An empty body is not handed out. The operator lets go of it before the factory removes it, so
  // that no pointer to it stays behind, and the caller gets null.
  if (result && !result->GetNbDomains()) {
    SetResult(nullptr);
    GetFactory()->Remove(result);
    return nullptr;
  }
  if (result) VyrTopCutting::DesactivateCutting(result);
  return result;
}

// New vertices and edges also where the wires may not be changed.
std::unique_ptr<VyrSmartBodyDuplicator> VyrExtrapolOpWireOnShell::DuplicateWires(VyrBody* result,
                                                                                 VyrKroJournalList* journal) const {
  VyrBody* const wires = GetLaidWires();
  // Touched vertices, with the touch passed on below, make the duplicator create new cells instead
  // of sharing the old ones.
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(wires)) vertex->Touch(wires);
  VyrTopData data(GetSoftwareConfiguration(), journal);
  std::unique_ptr<VyrSmartBodyDuplicator> duplicator(result->CreateSmartDuplicator(wires, &data));
  duplicator->TransferTouch(1);
  duplicator->Run();
  // ExtendWires asks for the image of each wire, so a missing copy must end the run here.
  if (result->GetNbDomains() != wires->GetNbDomains()) throw VyrHybInternalError(VyrHybInternalError::kNoDuplicate);
  return duplicator;
}

void VyrExtrapolOpWireOnShell::ExtendEnd(const VyrWire* wire, VyrVertex* vertex, const VyrWireOnShellExtrSpecAttr& mark,
                                         VyrBody* result, EdgesOnFaces& edges, VyrKroJournalList* journal) {
  auto element = mark.CreateExtrapolationOperator(vertex, GetFactory(), result, shellBody_, journal, context_.get());
  if (VyrIsMissing({element.get()})) return;
  // Decides three things: which edge gives the direction, whether GoOn reverses the extension, and
  // at which end of it the joint lies.
  const bool isStart = vertex == wire->GetVertex(0);
  // Cells count from 1 but vertices from 0.
  auto* const last = static_cast<VyrEdge*>(wire->GetCell(isStart ? 1 : wire->GetNbCells()));
  VyrCell* const origin = context_->GetOptions().journalFromEdges ? static_cast<VyrCell*>(last) : vertex;
  element->SetInitCellForJournal(origin);
  element->ComputeStartConditions(last);

  const VyrWire* const extension = GoOn(std::move(element), mark, isStart, result, edges);
  if (!extension || !journal) return;
  const int count = extension->GetNbCells();
  for (int i = 1; i <= count; ++i) {
    // Leaves out the joint. With three edges an extension at the end reports vertices 1, 2 and 3;
    // one at the start has been reversed, has its joint at 3 and reports 2, 1 and 0.
    ReportVertex(*journal, extension->GetVertex(isStart ? count - i : i), origin, shellBody_);
  }
}

VyrWire* VyrExtrapolOpWireOnShell::GoOn(std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> element,
                                        const VyrWireOnShellExtrSpecAttr& mark, bool isStart, VyrBody* result,
                                        EdgesOnFaces& edges) {
  VyrWire* const extension = result->CreateWire();
  const bool isLimited = dynamic_cast<const VyrWireOnShellExtrSpecLengthAttr*>(&mark);
  // Where there is a border, a long helix may still come to it.
  constexpr int kRounds = 20, kRoundsToBorder = 300;
  // A set length ends the way by itself and needs no limit. Otherwise the limit holds per face: on
  // a closed shell the 21st element on the same face stops the run, on an open one the 301st.
  const int mostRounds = isLimited                     ? std::numeric_limits<int>::max()
                         : mark.GetShell()->IsClosed() ? kRounds
                                                       : kRoundsToBorder;
  RunOperators(std::move(element), mostRounds, extension, result, edges);
  // Nothing was laid, so the empty wire is removed and the caller gets null.
  if (!extension->GetNbCells()) {
    GetFactory()->Remove(extension);
    return nullptr;
  }
  // Edges are laid outwards from the joint; at the start of a wire they would run against its
  // direction.
  if (isStart) extension->Reverse();
  result->AddDomain(extension, 3);
  return extension;
}

void VyrExtrapolOpWireOnShell::RunOperators(std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> element, int mostRounds,
                                            VyrWire* extension, VyrBody* result, EdgesOnFaces& edges) {
  // Does not return. The edges laid so far are first put into the result, so that the error
  // carries them.
  const auto stop = [&](const char* key) {
    if (extension->GetNbCells()) result->AddDomain(extension, 3);
    throw MakeError(key, result);
  };
  VyrMathPoint start;
  // Elements know the one before.
  std::vector<std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr>> chain;
  // Counts elements, not edges, on each face.
  std::unordered_map<const VyrFace*, int> rounds;
  int nbIdle = 0;
  while (element) {
    element->Run();
    for (VyrEdge* const edge : element->GetResultEdges()) {
      const VyrMathPoint from = edge->GetStartVertex()->GetMathPoint();
      if (!extension->GetNbCells()) start = from;
      extension->AddCell(edge);
      // Tested before the edge is entered below, or it would be found to run along itself.
      if (element->PassesFirstVertex(edge) ||
          (context_->GetOptions().checkSelfIntersection &&
           (edges.EndAt(from, start) || edges.AreCrossedBy(edge, element->GetFace())))) {
        stop("TopOpInExtrapolWireOnShellSelfIntersection_ERR_6051");
      }
      edges.Add(edge);
      if (edge->GetLength() > edges.GetLeastLength()) edges.AddEnd(from);
    }
    // It may turn to each face beside an edge without getting on, but not for ever.
    nbIdle = element->GetResultEdges().Size() ? 0 : nbIdle + 1;
    const VyrEdge* const under = element->GetEndShellEdge();
    // Allows three idle elements for each face at the edge: between two faces six may lay nothing,
    // and the seventh stops the run.
    if (under && nbIdle > 3 * under->GetNbBoundedCells(shellBody_)) stop("TopOpInParallelExtrapolation");
    // Moving leaves element null. With partialExtrapol no successor is created, so the loop ends
    // after this one element.
    chain.push_back(std::move(element));
    // A wire may wind round the shell without ever meeting itself, or nearly so.
    if (++rounds[chain.back()->GetFace()] > mostRounds) stop("TopOpInParallelExtrapolation");
    if (!context_->GetOptions().partialExtrapol) element = chain.back()->CreateNextOperator();
  }
  if (const int count = extension->GetNbCells()) {
    // In the loop only starts of edges are entered, so the last end is added here for the
    // extensions that follow.
    edges.AddEnd(static_cast<VyrEdge*>(extension->GetCell(count))->GetEndVertex()->GetMathPoint());
  }
}
