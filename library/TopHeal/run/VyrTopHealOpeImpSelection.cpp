/*
 * Sorts the cells of a body into lists of scar edges, frozen edges, scar vertices and border
 * vertices. GenScarLists takes one of three paths: global healing builds temporary heal objects in
 * the container for the cells of the shells, measures them and compares the gaps with the
 * triggers; local healing filters the cells that the caller gave; flexible mode takes the given
 * vertices as they are. The paths share the member lists, which are appended to and then cleared
 * of duplicates. The lists hold cells of the body, not heal objects, so the global path can delete
 * its model once the choice is made.
 */
#include <unordered_map>
#include <unordered_set>

#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopMHealVertex.h"

// Which input cells are healed, kept or given to their neighbours.

namespace {
VyrListPtrVyrShell GetShells(const VyrBody* body) {
  VyrListPtrVyrDomain domains;
  body->GetAllDomains(domains, 2, 2);
  VyrListPtrVyrShell shells;
  for (VyrDomain* const domain : domains) {
    if (auto* const shell = VyrAs<VyrShell>(domain)) shells.Append(shell);
  }
  return shells;
}

VyrListPtrVyrEdge GetBorder(VyrFace* face) {
  VyrListPtrVyrEdge edges;
  GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
  return edges;
}

// Faces of the shell, each once.
VyrListPtrVyrFace GetFaces(const VyrShell* shell) {
  // Cells are numbered from 1. A cell that is not a face throws instead of being skipped.
  VyrListPtrVyrFace faces;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    auto* const face = VyrAs<VyrFace>(shell->GetCell(i));
    if (!face) ThrowBadTopology();
    faces.Append(face);
  }
  faces.RemoveDuplicates();
  return faces;
}

// A value of -1 means not measured. Comparisons rely on this: a negative gap lies below any
// positive limit.
struct EdgeGaps {
  double gap = -1, tangent = -1, normal = -1, start = -1, end = -1;
  bool isSmooth = false;

  // Where the faces could not be compared the tangent gap is not known; the edge then counts with its gap, which is
  // huge.
  double GetTangent() const { return tangent < 0 ? gap : tangent; }
  // The comparison is strict, so a gap equal to the limit is not below it. With limit 0.01,
  // tangent 0.004, start 0.002 and end -1 the result is true: an end that was not measured does
  // not stand in the way.
  bool AreTangentGapsBelow(double limit) const { return limit > GetTangent() && limit > start && limit > end; }
};

// Counts over the edges that a caller gave, for the trace of a debug run.
class GapStatistics {
public:
  // Keeps a reference to the vector, which must outlive the object.
  GapStatistics(const std::vector<EdgeGaps>& edges, double resolution) : edges_(edges), resolution_(resolution) {}

  void Write() const {
    const std::string frame = "\n\n\n" + std::string(75, '+');
    out_ << frame << "\n   Etude du gap tgt par rapport au gap normal";
    Count("NbTgtSupANor        ", [](const EdgeGaps& gaps) { return gaps.tangent > gaps.normal; });
    out_ << "\n   Etude du gap tgt par rapport a Tol";
    CountAbove("NbTgtSupA", "Tol       ", {1, 2, 5}, [](const EdgeGaps& gaps) { return gaps.tangent; });
    CountAbove("NbTgSSupA", "Tol      ", {10, 20, 50}, GetSnapped);
    out_ << "\n   Etude du gap tgt avec le snapping";
    Count("NbTgSSupANor        ", IsSnappedAboveNormal);
    CountAbove("NbTgSSupA", "Tol       ", {1, 2, 5}, GetSnapped);
    CountAbove("NbTgSSupA", "Tol      ", {10, 20, 50}, GetSnapped);
    out_ << "\n   Etude du gap tgt avec le snapping, filtre par le trou normal";
    // Edges whose snapped gap does not exceed their normal gap yield -1 and so drop out for each
    // factor. With resolution 0.001, tangent 0.004, end 0.012 and normal 0.005 the snapped gap is
    // 0.012: the edge counts for factors 1, 2, 5 and 10, but not for 20 or 50.
    CountAbove("NbTgSSupA", "Tol_Nor   ", {1, 2, 5, 10, 20, 50},
               [](const EdgeGaps& gaps) { return IsSnappedAboveNormal(gaps) ? GetSnapped(gaps) : -1.0; });
    out_ << "\n   Etude du gap normal par rapport a Tol";
    CountAbove("NbNorSupA", "Tol       ", {1, 2, 5, 10}, [](const EdgeGaps& gaps) { return gaps.normal; });
    out_ << frame;
  }

private:
  // The largest of the gap along the edge and those at its two ends. The mark -1 loses against any
  // measured value, so the result is -1 only if none of the three was measured.
  static double GetSnapped(const EdgeGaps& gaps) { return std::max({gaps.tangent, gaps.start, gaps.end}); }
  static bool IsSnappedAboveNormal(const EdgeGaps& gaps) { return GetSnapped(gaps) > gaps.normal; }

  template <class Test>
  void Count(const std::string& label, Test test) const {
    out_ << "\n " << label << "= " << std::count_if(edges_.begin(), edges_.end(), test);
  }
  template <class Value>
  void CountAbove(const std::string& label, const char* unit, std::initializer_list<int> factors, Value value) const {
    for (const int factor : factors) {
      Count(label + std::to_string(factor) + unit,
            [&](const EdgeGaps& gaps) { return value(gaps) > factor * resolution_; });
    }
  }

  const std::vector<EdgeGaps>& edges_;
  double resolution_;
  VyrKroOutput& out_ = VyrKroOutput::GetOut();
};

// The cells of several shells that belong to more than one of them, or to more than two faces.
class NonManifoldCells {
public:
  // Walks the borders of all shells and notes for each edge the shell in which it was first met.
  // Vertices are not tested on their own; they come in as the ends of an edge found here.
  NonManifoldCells(const VyrListPtrVyrShell& shells, const VyrBody* body) {
    std::unordered_map<const VyrEdge*, const VyrShell*> firstShells;
    for (const VyrShell* const shell : shells) {
      for (VyrFace* const face : GetFaces(shell)) {
        for (const VyrEdge* const edge : GetBorder(face)) {
          // emplace leaves an existing entry alone and returns it. An edge met in shell A and then
          // in shell B still yields A, which differs from B, so it is recorded. An edge met twice
          // within A passes this test, and the number of cells it bounds decides.
          if (firstShells.emplace(edge, shell).first->second == shell && edge->GetNbBoundedCells(body) <= 2) continue;
          edges_.insert(edge);
          vertices_.insert({edge->GetStartVertex(), edge->GetEndVertex()});
        }
      }
    }
  }
  bool Has(const VyrEdge* edge) const { return edges_.contains(edge); }
  bool Has(const VyrVertex* vertex) const { return vertices_.contains(vertex); }

private:
  std::unordered_set<const VyrEdge*> edges_;
  std::unordered_set<const VyrVertex*> vertices_;
};

// A heal object for every cell of the shell; they know it where the container does not.
void AddToModel(VyrTopHealContainer& container, VyrShell* shell, const NonManifoldCells* nonManifold) {
  VyrShell* const given = container.HasShell() ? nullptr : shell;
  // The walk reaches an edge once for each face it borders and a vertex more often still, hence
  // the get-or-create calls.
  for (VyrFace* const face : GetFaces(shell)) {
    for (VyrEdge* const edge : GetBorder(face)) {
      if (nonManifold && nonManifold->Has(edge)) {
        container.GetOrCreateMHealEdge(edge, VyrTopHealFree);
      } else {
        container.GetOrCreateHealEdge(edge, VyrTopHealFree, given);
      }
      for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        if (nonManifold && nonManifold->Has(vertex)) {
          container.GetOrCreateMHealVertex(vertex, VyrTopHealFree);
        } else {
          container.GetOrCreateHealVertex(vertex, VyrTopHealFree, nullptr, given);
        }
      }
    }
  }
}
}  // namespace

// Global healing is tested first, so with both flags set the global path runs, and flexibleMode_
// then only alters how SelectEdge decides.
void VyrTopHealOpeImp::GenScarLists() {
  if (globalHealing_) {
    GenGlobalLists();
  } else if (flexibleMode_) {
    GenInternalLists_flex();
  } else {
    GenInternalLists_heal();
  }
}

// ---- All cells of the shells

// The model that the choice was made from goes. What was measured stays in the records of the cells.
void VyrTopHealOpeImp::GenGlobalLists() {
  if (nonManifoldModel_) {
    GenGlobalLists_nmf();
  } else if (allShells_) {
    GenGlobalLists_all();
  } else {
    GenGlobalLists_c();
  }
  container_->Dump();
  // The records must be saved while the heal objects still exist; unlinking and clearing the lists
  // come before the deletion.
  container_->SaveObjectInfos();
  container_->UnlinkObjects();
  container_->ClearLists();
  container_->DeleteObjects();
}

void VyrTopHealOpeImp::GenGlobalLists_c() {
  if (VyrIsMissing({shell_})) return;
  AddToModel(*container_, shell_, nullptr);
  SelectCells();
}

void VyrTopHealOpeImp::GenGlobalLists_all() {
  if (!allShells_ || shell_) ThrowInvalidInput();
  shells_ = GetShells(body_);
  // A single shell is handled as if the caller had named it. Clearing allShells_ matters:
  // SelectVertices then lets vertices be chosen by their own gap.
  if (shells_.Size() == 1) {
    shell_ = shells_[1];
    allShells_ = false;
    if (softwareLevel_ >= VyrTopHealWholeBodyLevel) container_->SetShell(shell_);
    return GenGlobalLists_c();
  }
  container_->SetShells(shells_);
  for (VyrShell* const shell : shells_) AddToModel(*container_, shell, nullptr);
  SelectCells();
}

void VyrTopHealOpeImp::GenGlobalLists_nmf() {
  shells_ = GetShells(body_);
  // Must be complete before the first AddToModel: that an edge of the first shell is shared may
  // only show when a later shell is walked.
  const NonManifoldCells nonManifold(shells_, body_);
  for (VyrShell* const shell : shells_) AddToModel(*container_, shell, &nonManifold);
  SelectCells();
}

// A vertex with a gap of its own that also ends two scar edges is appended three times, so
// duplicates go after both passes. Step mode comes last because it moves edges out of the finished
// scar list.
void VyrTopHealOpeImp::SelectCells() {
  SelectVertices();
  SelectEdges();
  scarVertexList_.RemoveDuplicates();
  borderVertexList_.RemoveDuplicates();
  if (stepMode_) FreezeForFlattenedFaces();
}

void VyrTopHealOpeImp::SelectVertices() {
  // A vertex between several shells has no gap of its own; it comes in as the end of an edge.
  const bool mayTouchShells =
      allShells_ && !nonManifoldModel_ && softwareLevel_ >= VyrKroVersionLevel_TopHeal_R27SP2_NMF;
  for (int i = 1; i <= container_->GetNbHealVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetHealVertex(i);
    if (mayTouchShells) vertex->SetShellConflict(true);
    // Computed even for vertices that cannot be chosen here, since GenGlobalLists saves the
    // records of the objects afterwards.
    vertex->ComputeGap(true, false);
    if (!mayTouchShells && !healEdgesOnly_ && vertex->IsGapAboveTrigger()) {
      scarVertexList_.Append(vertex->GetVertex());
    }
  }
}

void VyrTopHealOpeImp::SelectEdges() {
  int nbIncurable = 0;
  const std::unordered_set<const VyrEdge*> kept(frozenEdges_.begin(), frozenEdges_.end());
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    // An edge that the caller froze is measured but never compared with the trigger: it stays
    // frozen however wide its gap.
    if (kept.contains(edge->GetEdge())) {
      edge->ComputeGaps();
      frozenEdgeList_.Append(edge->GetEdge());
    } else {
      SelectEdge(edge, nbIncurable);
    }
  }
  if (!nonManifoldModel_ || dbgMode_) {
    VyrKroOutput::GetOut() << "\nNb de trous incurables sur edges detectes : " << nbIncurable;
  }
}

// Puts an edge into the scar list, the frozen list or neither. A free border that is not to be
// healed is frozen before its gap is looked at; an edge whose stored gap is not above the trigger
// goes into no list. The others are scars unless the filter leaves them out, and those left out
// count as incurable outside flexible mode.
void VyrTopHealOpeImp::SelectEdge(VyrTopHealEdge* edge, int& nbIncurable) {
  edge->ComputeGaps();
  VyrEdge* const cell = edge->GetEdge();
  if (edge->IsFreeBorder() && !edge->GetHealFreeBorders()) {
    frozenEdgeList_.Append(cell);
    return;
  }
  if (!edge->IsStoredGapAboveTrigger()) return;

  unsigned char leftOut = 0, byTangentGaps = 0;
  // Here the stored gap alone decides, without a new evaluation. The edge must be non-manifold or
  // lie between two planes, otherwise the topology is rejected. A gap equal to the trigger still
  // makes a scar.
  if (nonManifoldModel_ && flexibleMode_ && edge->GetStoredNmfFlag()) {
    const bool isPlanar = VyrAs<VyrPlane>(edge->GetSurface1()) && VyrAs<VyrPlane>(edge->GetSurface2());
    if (!edge->IsNonManifold() && !isPlanar) ThrowBadTopology();
    leftOut = edgeGapTriggerValue_ > edge->GetStoredGap4();
  } else {
    TriggerFilterForHEdg(edge, leftOut, byTangentGaps);
  }
  if (!leftOut) {
    container_->MakeEdgeScar(edge);
    scarEdgeList_.Append(cell);
    // When only edges are healed, their ends are kept apart as border vertices; SelectVertices
    // adds no scar vertices in that mode either.
    VyrListPtrVyrVertex& ends = healEdgesOnly_ ? borderVertexList_ : scarVertexList_;
    ends.Append(cell->GetStartVertex());
    ends.Append(cell->GetEndVertex());
    return;
  }
  if (flexibleMode_) return;

  // In this mode an edge whose faces were not found smooth is judged at its two ends: if it is
  // locally smooth at both, it is neither counted nor reported.
  const bool isJudgedByEnds = sasMode_ && !byTangentGaps;
  if (isJudgedByEnds && edge->IsLocallySmoothAt(edge->GetStartVertex()) &&
      edge->IsLocallySmoothAt(edge->GetEndVertex())) {
    return;
  }
  ++nbIncurable;
  if (dbgMode_) {
    VyrKroOutput::GetOut() << "\nTrou incurable " << (isJudgedByEnds ? "[cas locsmooth] " : "")
                           << "detecte pour l'edge : " << cell->GetTag();
  }
  if (sasMode_ && byTangentGaps && genHealMode_ && !nonManifoldModel_) incurableEdges_.Append(cell);
}

// Sets leftOut to 1 when the edge is not to become a scar. byTangentGaps reports whether the faces
// meet smoothly, whichever branch decides.
void VyrTopHealOpeImp::TriggerFilterForHEdg(VyrTopHealEdge* edge, unsigned char& leftOut,
                                            unsigned char& byTangentGaps) {
  EdgeGaps gaps;
  // With several shells shell_ is null, so the shell comes from the edge itself.
  VyrTopHealEvalEdgeConnection(factory_, configuration_, shell_ ? shell_ : edge->GetShell(), body_, edge->GetEdge(),
                               true, gaps.gap, &gaps.tangent, &gaps.normal, &gaps.start, &gaps.end, &gaps.isSmooth);
  byTangentGaps = gaps.isSmooth;
  const double trigger = edgeGapTriggerValue_;
  const auto isLeftOut = [&](double share) {
    // An edge with small tangent gaps is still healed if it is opened along its length. With
    // trigger 0.01, share 0.5, start and end 0.002 and normal 0.003, a tangent gap of 0.006
    // exceeds 0.005 and the edge is kept for healing; at 0.004 it is left out.
    const bool isOpenedAlong = gaps.GetTangent() > share * trigger && trigger > gaps.normal;
    return gaps.AreTangentGapsBelow(trigger) && !isOpenedAlong;
  };
  // For a trigger close to the resolution the share drops to a tenth, and neither the full gap nor
  // the angles are consulted. With resolution 0.001 and trigger 0.002, 0.0021 exceeds 0.002 and
  // this branch runs.
  if (2.1 * resolution_ > trigger) {
    leftOut = isLeftOut(0.1);
    return;
  }
  const double angular = 5 * edge->GetTolerance();
  const auto isFlatAt = [&](VyrTopOpVertex* vertex) {
    const double angle = std::abs(edge->GetAngleAt(vertex));
    // Flat means an angle near 0 or near pi. With tolerance 0.01 the margin is 0.05: angles of
    // 0.03 and 3.12 pass, 0.2 does not.
    return angle < angular || VyrPI - angle < angular;
  };
  leftOut = trigger > gaps.gap;
  if (leftOut) return;
  // The full gap has reached the trigger here. Only smooth edges, or in step mode those flat at
  // both ends, may still be left out on their tangent gaps; any other edge becomes a scar.
  if (gaps.isSmooth || (stepMode_ && isFlatAt(edge->GetStartVertex()) && isFlatAt(edge->GetEndVertex()))) {
    leftOut = isLeftOut(0.5);
  }
}

void VyrTopHealOpeImp::FreezeForFlattenedFaces() {
  if (!globalHealing_) ThrowBadTopology();
  ListEdgesInFaces();
  // Kept as a loop of its own: when the first face is asked for its flattened edges, all faces
  // have theirs ordered.
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) container_->GetHealFace(i)->OrderEdges();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrListPtrVyrTopHealEdge flattened;
    container_->GetHealFace(i)->FreezeForFlattenedFaces(flattened);
    for (const VyrTopHealEdge* const edge : flattened) {
      scarEdgeList_.Remove(edge->GetEdge());
      // The edge may be frozen already, or be reported by both of its faces, hence the test for
      // presence.
      frozenEdgeList_.AppendIfAbsent(edge->GetEdge());
    }
  }
}

// ---- The cells that the caller gave

void VyrTopHealOpeImp::GenInternalLists_heal() {
  SelectGivenEdges();
  // Must come before SelectGivenVertices, which passes the frozen edges to its test for gaps
  // across smooth edges.
  frozenEdgeList_.Append(frozenEdges_);
  SelectGivenVertices();
  nbGivenScarVertices_ = scarVertexList_.Size();
  scarEdgeList_.RemoveDuplicates();
  frozenEdgeList_.RemoveDuplicates();
  scarVertexList_.RemoveDuplicates();
  if (dbgMode_) {
    VyrKroOutput::GetOut() << "\n---------------- Stats for Healing local ----------------------"
                           << "\nNb aretes scar   en input  = " << scarEdges_.Size()
                           << "\nNb aretes scar utiles      = " << scarEdgeList_.Size()
                           << "\nNb aretes frozen en input  = " << frozenEdges_.Size()
                           << "\nNb sommets scar  en input  = " << scarVertices_.Size()
                           << "\nNb sommets scar utiles     = " << scarVertexList_.Size()
                           << "\n---------------------------------------------------------------";
  }
  AddEndsOfScarEdges();
}

void VyrTopHealOpeImp::SelectGivenEdges() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  std::vector<EdgeGaps> measured;
  int nbDropped = 0;
  for (VyrEdge* const edge : scarEdges_) {
    EdgeGaps gaps;
    VyrTopHealEvalEdgeConnection(factory_, configuration_, shell_, body_, edge, true, gaps.gap, &gaps.tangent,
                                 &gaps.normal, &gaps.start, &gaps.end);
    // Unless only smooth edges matter, a second evaluation is handed the tangent gap, the value
    // that the trigger test below reads.
    if (!context_->GetSmoothOnly()) {
      VyrTopHealComputeEdgeGap(factory_, configuration_, shell_, body_, edge, gaps.tangent);
    }
    if (dbgMode_ && (gaps.start < 0 || gaps.end < 0)) {
      out << "\n PbPb : Sn1Gap = " << gaps.start << " et Sn2Gap = " << gaps.end;
    }
    // Dropped edges are recorded too, so the statistics cover all edges given.
    measured.push_back(gaps);
    // Only the gap along the edge counts, not those at its ends. With trigger 0.01 an edge at 0.01
    // is kept; one without a measured tangent gap is judged by its full gap.
    if (gaps.GetTangent() < edgeGapTriggerValue_) {
      out << "\nRien a faire pour l'edge : " << edge->GetTag();
      ++nbDropped;
    } else {
      scarEdgeList_.Append(edge);
    }
  }
  out << "\nNb de trous incurables sur edges detectes : " << nbDropped;
  if (dbgMode_) GapStatistics(measured, resolution_).Write();
}

void VyrTopHealOpeImp::SelectGivenVertices() {
  // In flexible mode, or with a simplification mode set, the given vertices are taken without
  // being measured.
  const bool needsGap = !flexibleMode_ && xSimplifMode_ == 0;
  int nbClosed = 0;
  for (VyrVertex* const vertex : scarVertices_) {
    if (needsGap) {
      double gap = 0.0;
      ComputeGapOnVertex(configuration_, vertex, body_, gap, shell_, nullptr);
      // Unlike for edges, a gap equal to the trigger counts as closed here.
      if (gap <= vertexGapTriggerValue_) {
        ++nbClosed;
        continue;
      }
      if (VyrTopHealIsGapAcrossSmoothEdge(vertex, gap, resolution_, frozenEdgeList_, configuration_, shell_, body_)) {
        continue;
      }
    }
    scarVertexList_.Append(vertex);
  }
  if (dbgMode_) VyrKroOutput::GetOut() << "\nNb de sommets sans trou detectes : " << nbClosed;
}

// Needs the finished scar edge list. Both vertex lists are searched, so a vertex already chosen as
// a scar does not also become a border vertex, and an end shared by two scar edges is added once.
void VyrTopHealOpeImp::AddEndsOfScarEdges() {
  VyrListPtrVyrVertex& ends = context_->GetHealSpecifiedEdgesOnly() ? borderVertexList_ : scarVertexList_;
  for (const VyrEdge* const edge : scarEdgeList_) {
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (!scarVertexList_.Locate(vertex) && !borderVertexList_.Locate(vertex)) ends.Append(vertex);
    }
  }
}

// ---- Flexible mode

void VyrTopHealOpeImp::GenInternalLists_flex() {
  // Given edges are refused in this mode. AddEndsOfScarEdges works on what scarEdgeList_ already
  // holds, such as the edges from AddScarIfNecessary.
  if (!flexibleMode_ || scarEdges_.Size() != 0 || frozenEdges_.Size() != 0) ThrowInvalidInput();
  scarVertexList_.Append(scarVertices_);
  scarEdgeList_.RemoveDuplicates();
  scarVertexList_.RemoveDuplicates();
  AddEndsOfScarEdges();
}

// Turns new surfaces and points into scars: the border edges of each face with a new surface, and
// the vertices of transfo and border points. Without a new surface or a border point it does
// nothing, even if other points are given.
void VyrTopHealOpeImp::AddScarIfNecessary() {
  if (newSurfaces_.empty() && borderPoints_.empty()) return;
  const bool hasPoints =
      !targetPoints_.empty() || !approxPoints_.empty() || !transfoPoints_.empty() || !borderPoints_.empty();
  if (globalHealing_ || scarEdges_.Size() != 0 || frozenEdges_.Size() != 0) ThrowInvalidInput();
  // Given scar vertices are accepted beside new surfaces only if some kind of point is given as
  // well.
  if (scarVertices_.Size() != 0 && !hasPoints) ThrowInvalidInput();

  for (const VyrTopHealVertexPoint& point : transfoPoints_) scarVertexList_.AppendIfAbsent(point.vertex);
  const auto isChanged = [&](const VyrFace* face) {
    return std::any_of(newSurfaces_.begin(), newSurfaces_.end(), [&](const auto& given) { return given.face == face; });
  };
  VyrListPtrVyrFace mergedFaces;
  for (const VyrTopHealNewSurface& given : newSurfaces_) {
    for (VyrEdge* const edge : GetBorder(given.face)) {
      scarEdgeList_.AppendIfAbsent(edge);
      VyrFace* const beside = simplifFaceMode_ ? GetAdjFace(edge, given.face, body_, shell_) : nullptr;
      // A neighbour that already lies on the new surface is to merge with the face, so its whole
      // border must be opened too. If face A gets surface S and B beside it is on S, all edges of
      // B become scars. A neighbour with a new surface of its own is skipped, as this loop walks
      // its border anyway. The search goes one face deep: neighbours of B are not examined.
      if (beside && beside->GetSurface() == given.surface && !isChanged(beside)) mergedFaces.AppendIfAbsent(beside);
    }
  }
  for (VyrFace* const face : mergedFaces) {
    for (VyrEdge* const edge : GetBorder(face)) scarEdgeList_.AppendIfAbsent(edge);
  }
  for (const VyrTopHealBorderPoint& point : borderPoints_) scarVertexList_.AppendIfAbsent(point.vertex);
}
