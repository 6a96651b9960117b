/*
 * Chooses which edges and vertices a healing has to close, called scars, and which edges stay as
 * they are, called frozen, by holding measured gaps against triggers. GenScarLists takes one of
 * three ways. Global healing builds a passing model of heal objects in the container, judges its
 * vertices and edges and deletes it again. Local healing and flexible mode start from cells that
 * were given instead. The outcome gathers in chosen_, which refers to cells of the body and not to
 * heal objects, so that it outlasts the model.
 */
#include <array>
#include <unordered_map>
#include <unordered_set>

#include "HealSelection.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopMHealVertex.h"

namespace {
VyrListPtrVyrEdge GetBorder(VyrFace* face) {
  VyrListPtrVyrEdge edges;
  GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
  return edges;
}

// Faces of the shell, each once.
VyrListPtrVyrFace GetFaces(const VyrShell* shell) {
  VyrListPtrVyrFace faces;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    auto* const face = VyrAs<VyrFace>(shell->GetCell(i));
    // A shell may hold nothing but faces here. Another cell ends the run with an error, since
    // passing over it would leave a hole in the model that nobody notices.
    if (!face) ThrowBadTopology();
    faces.Append(face);
  }
  faces.RemoveDuplicates();
  return faces;
}

struct EdgeGaps {
  // -1 stands for not measured. It lies below any positive trigger, so a plain comparison takes an
  // unknown gap for a closed one.
  double gap = -1, tangent = -1, normal = -1, start = -1, end = -1;
  bool isSmooth = false;

  // Where the faces could not be compared the tangent gap is not known; the edge then counts with its gap, which is
  // huge.
  double GetTangent() const { return tangent < 0 ? gap : tangent; }
  // The gaps at the two ends are compared as they stand, without the fallback that the tangent gap
  // has. With limit 0.1, tangent -1 and gap 0.4 the answer is no, because 0.4 takes the place of
  // the unknown tangent gap.
  bool AreTangentGapsBelow(double limit) const { return limit > GetTangent() && limit > start && limit > end; }
};

// Counts over the edges that a caller gave, for the trace of a debug run.
class GapStatistics {
public:
  // Keeps a reference to the gaps and no copy, so the vector has to live until Write is done.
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
    // The -1 takes an edge out of the count, as it is never above a positive multiple of the
    // resolution.
    CountAbove("NbTgSSupA", "Tol_Nor   ", {1, 2, 5, 10, 20, 50},
               [](const EdgeGaps& gaps) { return IsSnappedAboveNormal(gaps) ? GetSnapped(gaps) : -1.0; });
    out_ << "\n   Etude du gap normal par rapport a Tol";
    CountAbove("NbNorSupA", "Tol       ", {1, 2, 5, 10}, [](const EdgeGaps& gaps) { return gaps.normal; });
    out_ << frame;
  }

private:
  // The widest of the gaps along the edge and at its ends. An unknown tangent gap of -1 simply
  // loses against the measured ones.
  static double GetSnapped(const EdgeGaps& gaps) { return std::max({gaps.tangent, gaps.start, gaps.end}); }
  static bool IsSnappedAboveNormal(const EdgeGaps& gaps) { return GetSnapped(gaps) > gaps.normal; }

  template <class Test>
  void Count(const std::string& label, Test test) const {
    out_ << "\n " << label << "= " << std::count_if(edges_.begin(), edges_.end(), test);
  }
  template <class Value>
  void CountAbove(const std::string& label, const char* unit, std::initializer_list<int> factors, Value value) const {
    // With resolution 0.001 and factors 1, 2 and 5 the limits are 0.001, 0.002 and 0.005, so an
    // edge with 0.003 shows in the first two lines and not in the third.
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
  NonManifoldCells(const VyrListPtrVyrShell& shells, const VyrBody* body) {
    std::unordered_map<const VyrEdge*, const VyrShell*> firstShells;
    for (const VyrShell* const shell : shells) {
      for (VyrFace* const face : GetFaces(shell)) {
        for (const VyrEdge* const edge : GetBorder(face)) {
          // emplace leaves the first shell of an edge in place, so an edge met again in a second
          // shell finds a foreign shell there and is taken. Inside a single shell it is taken only
          // for having more than two faces in the body.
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

// Whether the faces around a vertex hang together over its edges, as told loop by loop.
class Fans {
public:
  // Starts with the last use as the one before the first, so that the corner where the loop closes
  // is joined too. At each corner the arriving edge is joined with the leaving one; a use of sense
  // -1 runs backwards and so leaves from its end vertex.
  void Add(const VyrLoop& loop) {
    const VyrUseList& uses = loop.GetUses();
    const VyrUse* before = uses.Get(uses.Size());
    for (const VyrUse& use : uses) {
      if (use.held->GetDimension() != 1) return;
      const auto* const arriving = static_cast<const VyrEdge*>(before->held);
      const auto* const leaving = static_cast<const VyrEdge*>(use.held);
      Join(use.sense == -1 ? leaving->GetEndVertex() : leaving->GetStartVertex(), arriving, leaving);
      before = &use;
    }
  }
  // Needs the loops of all faces first: half way through, one fan may still lie in pieces and
  // would count as torn. An open fan at the rim of a shell is a single one and does not count.
  void GetTorn(std::unordered_set<const VyrVertex*>& vertices) const {
    for (const auto& [vertex, fans] : fans_) {
      if (fans.size() > 1) vertices.insert(vertex);
    }
  }

private:
  // The edges at which a fan ends. Those between them have both of their faces there.
  using Ends = std::array<const VyrEdge*, 2>;
  // A new corner swallows the fans that it touches and takes over their far ends. With {a, b}
  // known, the corner {b, c} becomes {a, c}; if {c, d} is known as well, the same pass makes it
  // {a, d}. The corner that closes a ring leaves the same edge at both ends.
  void Join(const VyrVertex* vertex, const VyrEdge* a, const VyrEdge* b) {
    std::vector<Ends>& fans = fans_[vertex];
    Ends joined{a, b};
    std::erase_if(fans, [&](const Ends& fan) {
      const auto common = std::ranges::find_first_of(joined, fan);
      if (common == joined.end()) return false;
      *common = fan[*common == fan[0] ? 1 : 0];
      return true;
    });
    fans.push_back(joined);
  }
  std::unordered_map<const VyrVertex*, std::vector<Ends>> fans_;
};

// Edges that one face has on both sides, as seams and slits, that close on one vertex, or that more than two faces
// have, with their vertices and those where a shell touches itself or another one, and all edges that end there. Faces
// and edges don't take turns around these vertices, so that no heal objects can stand for them.
VyrTopHealKeptCells FindCellsAtSeams(const VyrListPtrVyrShell& shells) {
  VyrTopHealKeptCells kept;
  VyrListPtrVyrEdge edges;
  std::unordered_map<const VyrEdge*, int> uses;
  Fans fans;
  for (const VyrShell* const shell : shells) {
    for (VyrFace* const face : GetFaces(shell)) {
      for (VyrEdge* const edge : GetBorder(face)) {
        const VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
        // The count is raised only if the first two tests fail, which does no harm, as the ends
        // are kept by then anyway. A third face brings the count to 3 and keeps the ends.
        if (start == end || edge->GetSideInFace(face) == 2 || ++uses[edge] > 2) kept.vertices.insert({start, end});
        edges.Append(edge);
      }
      for (int i = 1; const VyrLoop* const loop = face->GetDomain(i); ++i) fans.Add(*loop);
    }
  }
  // The vertices are complete only from here on. An edge met early may end at a vertex that a
  // later face or a torn fan has added, hence the second pass over the edges.
  fans.GetTorn(kept.vertices);
  edges.RemoveDuplicates();
  for (VyrEdge* const edge : edges) {
    if (kept.Has(edge)) kept.edges.Append(edge);
  }
  return kept;
}

// A heal object for every cell of the shell but the kept ones; they know it where the container does not.
void AddToModel(VyrTopHealContainer& container, VyrShell* shell, const NonManifoldCells* nonManifold,
                const VyrTopHealKeptCells& kept) {
  VyrShell* const given = container.HasShell() ? nullptr : shell;
  for (VyrFace* const face : GetFaces(shell)) {
    for (VyrEdge* const edge : GetBorder(face)) {
      // This passes over the ends as well. An end that is not kept itself still gets its heal
      // vertex through another edge there that is not kept.
      if (kept.Has(edge)) continue;
      if (nonManifold && nonManifold->Has(edge)) {
        container.GetOrCreateMHealEdge(edge, VyrTopHealFree);
      } else {
        container.GetOrCreateHealEdge(edge, VyrTopHealFree, given);
      }
      for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        // Asked for each end anew, since an ordinary edge may end at a vertex that a non-manifold
        // edge has marked.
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

// The container is taken as a plain pointer out of its owner, so the healing must hold on to it
// for as long as this selection works.
HealSelection::HealSelection(VyrTopHealOpeImp& heal)
    : heal_(heal),
      options_(heal.options_),
      named_(heal.named_),
      inputs_(heal.inputs_),
      factory_(heal.factory_),
      configuration_(heal.configuration_),
      body_(heal.body_),
      shell_(heal.shell_),
      resolution_(heal.resolution_),
      container_(heal.container_.get()),
      chosen_(heal.chosen_) {}

// Global healing goes first. With flexible mode set as well, no flexible lists are made, but
// SelectEdge still judges by that option.
void HealSelection::GenScarLists() {
  if (options_.globalHealing) {
    GenGlobalLists();
  } else if (options_.flexibleMode) {
    GenInternalLists_flex();
  } else {
    GenInternalLists_heal();
  }
}

// ---- All cells of the shells

// The model that the choice was made from goes. What was measured stays in the records of the cells.
void HealSelection::GenGlobalLists() {
  if (options_.sketcherMode) {
    GenGlobalLists_nmf();
  } else if (options_.allShells) {
    GenGlobalLists_all();
  } else {
    GenGlobalLists_c();
  }
  container_->Dump();
  // Has to come before the objects are unlinked and deleted, as their measured values are gone
  // afterwards.
  container_->SaveObjectInfos();
  container_->UnlinkObjects();
  container_->ClearLists();
  container_->DeleteObjects();
}

void HealSelection::GenGlobalLists_c() {
  if (VyrIsMissing({shell_})) return;
  chosen_.kept = FindCellsAtSeams({shell_});
  AddToModel(*container_, shell_, nullptr, chosen_.kept);
  SelectCells();
}

void HealSelection::GenGlobalLists_all() {
  if (!options_.allShells || shell_) ThrowInvalidInput();
  chosen_.shells = VyrAllDomainsOf<VyrShell>(body_);
  if (!chosen_.shells.Size()) ThrowInvalidInput("the body has no shell");
  // A single shell is treated as if it had been named. Turning allShells off matters to
  // SelectVertices, which may otherwise refuse to take a vertex for its own gap.
  if (chosen_.shells.Size() == 1) {
    shell_ = chosen_.shells[1];
    options_.allShells = false;
    if (VyrIsAtLevel(configuration_, VyrTopHealWholeBodyLevel)) container_->SetShell(shell_);
    return GenGlobalLists_c();
  }
  container_->SetShells(chosen_.shells);
  // Looked for over all shells together, because a vertex can be whole in each of two shells and
  // still be torn between them. AddToModel needs the outcome before the first shell goes in.
  chosen_.kept = FindCellsAtSeams(chosen_.shells);
  for (VyrShell* const shell : chosen_.shells) AddToModel(*container_, shell, nullptr, chosen_.kept);
  SelectCells();
}

void HealSelection::GenGlobalLists_nmf() {
  chosen_.shells = VyrAllDomainsOf<VyrShell>(body_);
  const NonManifoldCells nonManifold(chosen_.shells, body_);
  // No cells are kept in this mode. What several shells share gets heal objects of its own kind
  // instead of being left out.
  for (VyrShell* const shell : chosen_.shells) AddToModel(*container_, shell, &nonManifold, {});
  SelectCells();
}

// The order counts. SelectEdges adds the ends of scar edges to the vertices, so duplicates go
// after it. Flattened faces take edges out of the finished scar list, and the seams come last
// because they ask which vertices have become scars.
void HealSelection::SelectCells() {
  SelectVertices();
  SelectEdges();
  chosen_.scarVertices.RemoveDuplicates();
  chosen_.borderVertices.RemoveDuplicates();
  if (options_.stepMode) FreezeForFlattenedFaces();
  KeepEdgesAtSeams();
}

// They are frozen where a neighbour is healed; elsewhere they need no heal objects.
void HealSelection::KeepEdgesAtSeams() {
  const std::unordered_set<const VyrVertex*> scars(chosen_.scarVertices.begin(), chosen_.scarVertices.end());
  for (VyrEdge* const edge : chosen_.kept.edges) {
    if (scars.contains(edge->GetStartVertex()) || scars.contains(edge->GetEndVertex())) {
      chosen_.frozenEdges.Append(edge);
    }
  }
}

void HealSelection::SelectVertices() {
  // A vertex between several shells has no gap of its own; it comes in as the end of an edge.
  const bool mayTouchShells = options_.allShells && !options_.sketcherMode &&
                              VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R27SP2_NMF);
  for (int i = 1; i <= container_->GetNbHealVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetHealVertex(i);
    // Should a kept vertex have a heal object all the same, it is marked as having no gap and is
    // not measured, so it cannot become a scar by its own gap.
    if (chosen_.kept.Has(vertex->GetVertex())) {
      vertex->SetNoGap();
      continue;
    }
    if (mayTouchShells) vertex->SetShellConflict(true);
    // Computed even where the vertex will not be chosen, since GenGlobalLists saves what was
    // measured.
    vertex->ComputeGap(true, false);
    if (!mayTouchShells && !options_.healEdgesOnly && vertex->IsGapAboveTrigger()) {
      chosen_.scarVertices.Append(vertex->GetVertex());
    }
  }
}

void HealSelection::SelectEdges() {
  int nbIncurable = 0;
  const std::unordered_set<const VyrEdge*> frozen(named_.frozenEdges.begin(), named_.frozenEdges.end());
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    const bool isKept = chosen_.kept.Has(edge->GetEdge());
    if (!isKept && !frozen.contains(edge->GetEdge())) {
      SelectEdge(edge, nbIncurable);
      continue;
    }
    // Kept edges and those named as frozen are measured but not judged. A named one is frozen at
    // once; a kept one waits for KeepEdgesAtSeams, which must know the scar vertices.
    edge->ComputeGaps();
    if (!isKept) chosen_.frozenEdges.Append(edge->GetEdge());
  }
  if (!options_.sketcherMode || heal_.debug_.isOn) {
    VyrKroOutput::GetOut() << "\nNb de trous incurables sur edges detectes : " << nbIncurable;
  }
}

// Makes the edge frozen, a scar or incurable, or leaves it in no list. Incurable is an edge whose
// stored gap is above the trigger while the finer test leaves it out. ComputeGaps comes first
// because the stored values are read further down.
void HealSelection::SelectEdge(VyrTopHealEdge* edge, int& nbIncurable) {
  edge->ComputeGaps();
  VyrEdge* const cell = edge->GetEdge();
  if (edge->IsFreeBorder() && !edge->GetHealFreeBorders()) {
    chosen_.frozenEdges.Append(cell);
    return;
  }
  if (!edge->IsStoredGapAboveTrigger()) return;

  unsigned char leftOut = 0, byTangentGaps = 0;
  // Here the stored gap alone decides in place of the filter, and a manifold edge must lie between
  // two planes. byTangentGaps stays 0 on this path.
  if (options_.sketcherMode && options_.flexibleMode && edge->GetStoredNmfFlag()) {
    const bool isPlanar = VyrAs<VyrPlane>(edge->GetSurface1()) && VyrAs<VyrPlane>(edge->GetSurface2());
    if (!edge->IsNonManifold() && !isPlanar) ThrowBadTopology();
    leftOut = options_.edgeTriggerGap > edge->GetStoredGap4();
  } else {
    TriggerFilterForHEdg(edge, leftOut, byTangentGaps);
  }
  if (!leftOut) {
    container_->Change(edge, VyrTopHealScar);
    chosen_.scarEdges.Append(cell);
    // An end can come in several times, by its own gap and by each of its scar edges. SelectCells
    // removes the duplicates.
    VyrListPtrVyrVertex& ends = options_.healEdgesOnly ? chosen_.borderVertices : chosen_.scarVertices;
    ends.Append(cell->GetStartVertex());
    ends.Append(cell->GetEndVertex());
    return;
  }
  if (options_.flexibleMode) return;

  // In this mode an edge that its gaps did not show to be smooth gets a second look at its ends.
  // If it is smooth at both it is neither counted nor listed.
  const bool isJudgedByEnds = options_.sasMode && !byTangentGaps;
  if (isJudgedByEnds && edge->IsLocallySmoothAt(edge->GetStartVertex()) &&
      edge->IsLocallySmoothAt(edge->GetEndVertex())) {
    return;
  }
  ++nbIncurable;
  if (heal_.debug_.isOn) {
    VyrKroOutput::GetOut() << "\nTrou incurable " << (isJudgedByEnds ? "[cas locsmooth] " : "")
                           << "detecte pour l'edge : " << cell->GetTag();
  }
  // Outside sasMode an incurable edge is listed. Within it, both byTangentGaps and genHealMode are
  // needed. In sketcher mode it is counted but not listed.
  const bool isTold = !options_.sasMode || (byTangentGaps && options_.genHealMode);
  if (isTold && !options_.sketcherMode) chosen_.incurableEdges.Append(cell);
}

void HealSelection::TriggerFilterForHEdg(VyrTopHealEdge* edge, unsigned char& leftOut, unsigned char& byTangentGaps) {
  EdgeGaps gaps;
  // Among several shells shell_ is null, and the shell of the edge itself takes its place.
  VyrTopHealEvalEdgeConnection(factory_, configuration_, shell_ ? shell_ : edge->GetShell(), body_, edge->GetEdge(),
                               true, gaps.gap, &gaps.tangent, &gaps.normal, &gaps.start, &gaps.end, &gaps.isSmooth);
  byTangentGaps = gaps.isSmooth;
  const double trigger = options_.edgeTriggerGap;
  // Small tangent gaps leave an edge out unless they are still a fair share of the trigger while
  // the normal gap is below it. With trigger 0.1, share 0.5 and normal gap 0.02, a tangent gap of
  // 0.06 is above 0.05, so the edge is not left out. With 0.04 it is, provided that both end gaps
  // are below 0.1.
  const auto isLeftOut = [&](double share) {
    const bool isOpenedAlong = gaps.GetTangent() > share * trigger && trigger > gaps.normal;
    return gaps.AreTangentGapsBelow(trigger) && !isOpenedAlong;
  };
  // So near to the resolution the overall gap is not asked, and the share falls to a tenth. With
  // resolution 0.001 and trigger 0.002 the limit is 0.0021, so this branch is taken, and a tangent
  // gap above 0.0002 may already count.
  if (2.1 * resolution_ > trigger) {
    leftOut = isLeftOut(0.1);
    return;
  }
  const double angular = 5 * edge->GetTolerance();
  const auto isFlatAt = [&](VyrTopOpVertex* vertex) {
    // Angles near zero and near half a turn both count as flat. With a tolerance of 0.01 the band
    // is 0.05 wide, so 0.04 passes and 0.06 does not.
    const double angle = std::abs(edge->GetAngleAt(vertex));
    return angle < angular || VyrPI - angle < angular;
  };
  leftOut = trigger > gaps.gap;
  if (leftOut) return;
  // If neither condition holds leftOut stays unset, and SelectEdge makes the edge a scar.
  if (gaps.isSmooth || (options_.stepMode && isFlatAt(edge->GetStartVertex()) && isFlatAt(edge->GetEndVertex()))) {
    leftOut = isLeftOut(0.5);
  }
}

void HealSelection::FreezeForFlattenedFaces() {
  if (!options_.globalHealing) ThrowBadTopology();
  heal_.ListEdgesInFaces();
  const auto isKept = [this](const VyrEdge* edge) { return chosen_.kept.Has(edge); };
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    // AddToModel made no heal edge for a kept edge, so the heal edges of such a face do not close
    // around it. It is passed over before they are put in order.
    if (std::ranges::any_of(GetBorder(face->GetFace()), isKept)) continue;
    face->OrderEdges();
    VyrListPtrVyrTopHealEdge flattened;
    face->FreezeForFlattenedFaces(flattened);
    for (const VyrTopHealEdge* const edge : flattened) {
      // The edge moves from one list to the other, so that it is never both scar and frozen by
      // this step. Its ends stay among the chosen vertices.
      chosen_.scarEdges.Remove(edge->GetEdge());
      chosen_.frozenEdges.AppendIfAbsent(edge->GetEdge());
    }
  }
}

// ---- The cells that the caller gave

void HealSelection::GenInternalLists_heal() {
  SelectGivenEdges();
  // Must stand before SelectGivenVertices, which looks at the frozen edges to tell whether a gap
  // lies across a smooth one.
  chosen_.frozenEdges.Append(named_.frozenEdges);
  SelectGivenVertices();
  chosen_.nbGivenScarVertices = chosen_.scarVertices.Size();
  chosen_.scarEdges.RemoveDuplicates();
  chosen_.frozenEdges.RemoveDuplicates();
  chosen_.scarVertices.RemoveDuplicates();
  if (heal_.debug_.isOn) {
    VyrKroOutput::GetOut() << "\n---------------- Stats for Healing local ----------------------"
                           << "\nNb aretes scar   en input  = " << named_.scarEdges.Size()
                           << "\nNb aretes scar utiles      = " << chosen_.scarEdges.Size()
                           << "\nNb aretes frozen en input  = " << named_.frozenEdges.Size()
                           << "\nNb sommets scar  en input  = " << named_.scarVertices.Size()
                           << "\nNb sommets scar utiles     = " << chosen_.scarVertices.Size()
                           << "\n---------------------------------------------------------------";
  }
  // Comes after the statistics, so that the printed number of useful vertices covers the given
  // ones without the ends added here.
  AddEndsOfScarEdges();
}

void HealSelection::SelectGivenEdges() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  std::vector<EdgeGaps> measured;
  int nbDropped = 0;
  for (VyrEdge* const edge : named_.scarEdges) {
    EdgeGaps gaps;
    VyrTopHealEvalEdgeConnection(factory_, configuration_, shell_, body_, edge, true, gaps.gap, &gaps.tangent,
                                 &gaps.normal, &gaps.start, &gaps.end);
    if (!heal_.context_->GetSmoothOnly()) {
      VyrTopHealComputeEdgeGap(factory_, configuration_, shell_, body_, edge, gaps.tangent);
    }
    if (heal_.debug_.isOn && (gaps.start < 0 || gaps.end < 0)) {
      out << "\n PbPb : Sn1Gap = " << gaps.start << " et Sn2Gap = " << gaps.end;
    }
    // Recorded before the decision, so the statistics include the edges that are dropped.
    measured.push_back(gaps);
    // An edge exactly at the trigger stays a scar. One with an unknown tangent gap is judged by
    // its overall gap: -1 with a gap of 0.4 and trigger 0.1 stays too.
    if (gaps.GetTangent() < options_.edgeTriggerGap) {
      out << "\nRien a faire pour l'edge : " << edge->GetTag();
      ++nbDropped;
    } else {
      chosen_.scarEdges.Append(edge);
    }
  }
  out << "\nNb de trous incurables sur edges detectes : " << nbDropped;
  if (heal_.debug_.isOn) GapStatistics(measured, resolution_).Write();
}

void HealSelection::SelectGivenVertices() {
  // In flexible mode and while simplifying, the given vertices are taken whatever their gap.
  const bool needsGap = !options_.flexibleMode && heal_.modes_.simplificationMode == 0;
  int nbClosed = 0;
  for (VyrVertex* const vertex : named_.scarVertices) {
    if (needsGap) {
      double gap = 0.0;
      ComputeGapOnVertex(configuration_, vertex, body_, gap, shell_, nullptr);
      // A vertex exactly at its trigger counts as closed, unlike an edge in SelectGivenEdges.
      if (gap <= options_.vertexTriggerGap) {
        ++nbClosed;
        continue;
      }
      if (VyrTopHealIsGapAcrossSmoothEdge(vertex, gap, resolution_, chosen_.frozenEdges, configuration_, shell_,
                                          body_)) {
        continue;
      }
    }
    chosen_.scarVertices.Append(vertex);
  }
  if (heal_.debug_.isOn) VyrKroOutput::GetOut() << "\nNb de sommets sans trou detectes : " << nbClosed;
}

void HealSelection::AddEndsOfScarEdges() {
  VyrListPtrVyrVertex& ends =
      heal_.context_->GetHealSpecifiedEdgesOnly() ? chosen_.borderVertices : chosen_.scarVertices;
  // Holds the vertices of both lists, so an end that is already in either is not added again. Two
  // scar edges that meet at a new vertex add it once.
  std::unordered_set<const VyrVertex*> known(chosen_.scarVertices.begin(), chosen_.scarVertices.end());
  known.insert(chosen_.borderVertices.begin(), chosen_.borderVertices.end());
  for (const VyrEdge* const edge : chosen_.scarEdges) {
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (known.insert(vertex).second) ends.Append(vertex);
    }
  }
}

// ---- Flexible mode

void HealSelection::GenInternalLists_flex() {
  // Edges given by name are refused. The scar edges whose ends are added below must already be in
  // chosen_, where AddScarIfNecessary can put them.
  if (!options_.flexibleMode || named_.scarEdges.Size() != 0 || named_.frozenEdges.Size() != 0) ThrowInvalidInput();
  chosen_.scarVertices.Append(named_.scarVertices);
  chosen_.scarEdges.RemoveDuplicates();
  chosen_.scarVertices.RemoveDuplicates();
  AddEndsOfScarEdges();
}

// Turns new surfaces and points into scars: the border of each face with a new surface, and the
// vertices of the transformation and border points. With neither new surfaces nor border points it
// returns at once, and transformation points alone add nothing.
void HealSelection::AddScarIfNecessary() {
  if (inputs_.newSurfaces.empty() && inputs_.borderPoints.empty()) return;
  const bool hasPoints = !inputs_.targetPoints.empty() || !inputs_.approxPoints.empty() ||
                         !inputs_.transfoPoints.empty() || !inputs_.borderPoints.empty();
  if (options_.globalHealing || named_.scarEdges.Size() != 0 || named_.frozenEdges.Size() != 0) ThrowInvalidInput();
  if (named_.scarVertices.Size() != 0 && !hasPoints) ThrowInvalidInput();

  for (const VyrTopHealVertexPoint& point : inputs_.transfoPoints) chosen_.scarVertices.AppendIfAbsent(point.vertex);
  const auto isChanged = [&](const VyrFace* face) {
    return std::any_of(inputs_.newSurfaces.begin(), inputs_.newSurfaces.end(),
                       [&](const auto& given) { return given.face == face; });
  };
  VyrListPtrVyrFace mergedFaces;
  for (const VyrTopHealNewSurface& given : inputs_.newSurfaces) {
    for (VyrEdge* const edge : GetBorder(given.face)) {
      chosen_.scarEdges.Append(edge);
      VyrFace* const beside = heal_.modes_.simplifiesFaces ? GetAdjFace(edge, given.face, body_, shell_) : nullptr;
      // A neighbour that already lies on the very surface that the face is given will merge with
      // it, so its own border has to be opened too. One that gets a new surface itself is left
      // out, as the outer loop adds its border anyway.
      if (beside && beside->GetSurface() == given.surface && !isChanged(beside)) mergedFaces.AppendIfAbsent(beside);
    }
  }
  for (VyrFace* const face : mergedFaces) {
    chosen_.scarEdges.Append(GetBorder(face));
  }
  chosen_.scarEdges.RemoveDuplicates();
  for (const VyrTopHealBorderPoint& point : inputs_.borderPoints) chosen_.scarVertices.AppendIfAbsent(point.vertex);
}

bool HealSelection::IsAtSeam() const {
  // Worked out afresh, since chosen_.kept is filled only by the global ways. This walks through
  // all faces of the shells, so it is no cheap question.
  const VyrTopHealKeptCells kept =
      FindCellsAtSeams(shell_ ? VyrListPtrVyrShell{shell_} : VyrAllDomainsOf<VyrShell>(body_));
  return std::ranges::any_of(chosen_.scarVertices, [&](const VyrVertex* vertex) { return kept.Has(vertex); }) ||
         std::ranges::any_of(chosen_.scarEdges, [&](const VyrEdge* edge) { return kept.Has(edge); });
}
