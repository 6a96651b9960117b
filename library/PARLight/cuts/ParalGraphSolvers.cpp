/*
 * Decides which bars of a parallel's graph stay, by invalidating those that do not fit, and hands
 * the rest on to be chained into wires. A Marker is built for one run: it orders the nodes, then
 * cuts either from the free ends inwards or along walks from node to node. Both ways rest on
 * CutBetween, which sorts the bars around a node and drops those without a partner beside them.
 * The validity, treated and stacked marks live in the graph's own nodes and bars, so each step
 * sees what earlier ones have cut. Solve must run after the cutting, since it reads those marks.
 */
#include <memory>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathPlane.h"
#include "VyrParalGraph.h"
#include "VyrPlane.h"
#include "VyrRadialSortOperator.h"
#include "VyrScratch.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSurParam.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Along the parallel each node has a bar that arrives and one that leaves, next to each other around the node. A node
// without both goes with its bars, and so do, one after the other, the nodes that depend on it.
class VyrParalGraph::Marker {
public:
  Marker(VyrParalGraph& graph, VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support, short orientation);

  VyrSoftwareConfiguration* GetConfiguration() const { return topData_.GetSoftwareConfiguration(); }
  bool IsAtLevel(int level) const { return VyrIsAtLevel(GetConfiguration(), level); }
  // Nodes with one bar, then those with several.
  const std::vector<int>& GetOrder() const { return order_; }

  // From the free ends inwards.
  void CutFromFreeEnds();
  // Drops all that hangs loose, then walks along the rest.
  void CutAlongWalks();

private:
  // An end of a bar at a node: 1 the bar arrives, -1 it leaves.
  struct Spoke {
    int bar;
    int sense;
  };

  // Neither this nor GetBar checks for null, so numbers that may lead nowhere are first tried on
  // the graph itself.
  VyrParalNode& GetNode(int at) const { return *graph_.GetNode(at); }
  VyrParalBar& GetBar(int bar) const { return *graph_.GetBar(bar); }
  // Live means that the spoke has the wanted sense and its bar has not been dropped so far.
  bool IsLive(const Spoke& spoke, int sense) const { return spoke.sense == sense && GetBar(spoke.bar).IsValid(); }
  std::vector<Spoke> GetSpokes(int at) const;
  bool HasBothWays(const std::vector<Spoke>& spokes) const;
  bool IsCrossedByLoosePiece(const std::vector<Spoke>& spokes) const;
  void InvalidateNode(int at);

  VyrSurface* FindSurfaceAt(const VyrParalNode& node, std::unique_ptr<VyrScratch<VyrPlane>>& plane,
                            short& rotation) const;
  // In the order around the node; empty when that is not known.
  std::vector<Spoke> SortAround(int at, const std::vector<Spoke>& spokes) const;
  // Drops bars that do not follow one another around the node, and answers them. The incoming bar is spared and gives
  // the one by which a walk goes on.
  std::vector<int> CutBetween(int at, const std::vector<Spoke>& spokes, int incoming = 0, int* next = nullptr);

  // The nodes at the other ends of cut bars wait for their turn.
  void PushBeyond(int at, const std::vector<int>& bars, std::vector<int>& pending);

  void PruneLooseChains();
  std::vector<int> GetWalkStarts() const;
  // Answers the next node, 0 when the walk ends.
  int WalkOn(int at, int& incoming, std::vector<int>& starts);

  VyrParalGraph& graph_;
  VyrGeoFactory* factory_;
  // Own data that takes over the configuration alone, so the searches here do not write to the
  // caller's journal.
  VyrTopData topData_;
  // Null when the first domain of the support is not a shell; bars are then sorted without a
  // surface.
  VyrShell* shell_;
  VyrBody* support_;
  short orientation_;
  std::vector<int> order_;
  // How many nodes at the head of order_ have a single bar.
  int freeEnds_ = 0;
  // Filled by PruneLooseChains and read by GetWalkStarts, so the pruning has to come first.
  std::vector<int> extremities_;
};

VyrParalGraph::Marker::Marker(VyrParalGraph& graph, VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                              short orientation)
    : graph_(graph),
      factory_(factory),
      topData_(topData ? topData->GetSoftwareConfiguration() : nullptr),
      shell_(nullptr),
      support_(support),
      orientation_(orientation) {
  VyrDomain* const domain = support->GetDomain(1);
  if (domain && domain->IsATypeOf(VyrShell::kTypeId)) shell_ = static_cast<VyrShell*>(domain);
  std::vector<int> others;
  // Node numbers start at 1 and end at the first null. A node without bars gets no place in the
  // order.
  for (int at = 1; const VyrParalNode* const node = graph.GetNode(at); ++at) {
    if (node->GetNbBars() == 1) order_.push_back(at);
    if (node->GetNbBars() > 1) others.push_back(at);
  }
  freeEnds_ = static_cast<int>(order_.size());
  order_.insert(order_.end(), others.begin(), others.end());
}

// A bar that both starts and ends at this node gives two spokes, one of each sense, so there can
// be more spokes than bars. Dropped bars are listed too; callers filter them where they must not
// count.
std::vector<VyrParalGraph::Marker::Spoke> VyrParalGraph::Marker::GetSpokes(int at) const {
  std::vector<Spoke> spokes;
  for (int slot = 0; slot < GetNode(at).GetNbBars(); ++slot) {
    const int bar = GetNode(at).GetBar(slot);
    if (!graph_.GetBar(bar)) {
      VyrKronull();
      continue;
    }
    if (GetBar(bar).GetEnd() == at) spokes.push_back({bar, 1});
    if (GetBar(bar).GetStart() == at) spokes.push_back({bar, -1});
  }
  return spokes;
}

// A parallel can only pass through a node that has at least one valid bar coming in and one going
// out.
bool VyrParalGraph::Marker::HasBothWays(const std::vector<Spoke>& spokes) const {
  const auto hasLive = [&](int sense) {
    return std::any_of(spokes.begin(), spokes.end(), [&](const Spoke& spoke) { return IsLive(spoke, sense); });
  };
  return hasLive(1) && hasLive(-1);
}

// True when dropped bars both arrive and leave here, which means that a whole piece once ran
// through the node.
bool VyrParalGraph::Marker::IsCrossedByLoosePiece(const std::vector<Spoke>& spokes) const {
  const auto hasLoose = [&](int sense) {
    return std::any_of(spokes.begin(), spokes.end(),
                       [&](const Spoke& spoke) { return spoke.sense == sense && !GetBar(spoke.bar).IsValid(); });
  };
  return hasLoose(1) && hasLoose(-1);
}

// Takes all bars of the node along, but not the nodes at their other ends; the callers pass those
// on through PushBeyond or end the walk.
void VyrParalGraph::Marker::InvalidateNode(int at) {
  GetNode(at).SetValid(false);
  for (const Spoke& spoke : GetSpokes(at)) GetBar(spoke.bar).Invalidate();
}

// ---- The order around a node

// Over an edge between two faces the bars are sorted in a plane between them, which goes with the scratch.
VyrSurface* VyrParalGraph::Marker::FindSurfaceAt(const VyrParalNode& node, std::unique_ptr<VyrScratch<VyrPlane>>& plane,
                                                 short& rotation) const {
  // Stands for the cases without a face: no shell, or a plane whose normal already has the sides
  // of the faces in it.
  rotation = orientation_;
  if (!shell_) return nullptr;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell_);
  VyrSurParam place;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrTopData data(topData_);
  VyrSearchPointOnFaces(factory_, &data, &faces, node.GetVertex(), place, found, onEdge, edge, nullptr);
  if (!found && !edge) {
    // Within a gap it belongs to the faces beside.
    double gap = 0;
    // The second search is only made when the exact one finds neither face nor edge, and it uses
    // the widest gap of all the faces.
    for (const VyrFace* const face : faces) gap = std::max(gap, VyrFaceBorder::Get(face)->GetGap());
    VyrSearchPointOnFaces(factory_, &data, &faces, node.GetVertex(), place, found, onEdge, edge, &gap);
  }
  // The side of a face is the product of its sense in the shell and its sense on its surface: -1
  // and -1 give 1, so two reversals cancel out.
  const auto getSide = [&](VyrFace* face) {
    short inShell = 1, onSurface = 1;
    shell_->GetPosition(face, &inShell);
    face->GetSurface(&onSurface);
    return static_cast<short>(inShell * onSurface);
  };
  VyrFace* beside[2] = {nullptr, nullptr};
  if (edge && IsAtLevel(VyrKroVersionLevel_Parallel_RadialSortSurfaceAmbiguity) &&
      VyrTopTools::GetBnddFacesOnShell(edge, shell_, support_, beside, 2) == 2) {
    // On an edge either face alone could give a misleading order, so the plane stands on the mean
    // of both normals, each turned to its side. Normals (0,0,1) with side 1 and (1,0,0) with side
    // -1 sum up to (-0.5,0,0.5) before the normalizing.
    const VyrMathPoint point = node.GetVertex()->GetMathPoint();
    VyrMathVector sum;
    for (VyrFace* const face : beside) {
      VyrMathVector normal(1, 0, 0);
      VyrSurParam at;
      if (face->GetSurface()->GetParam(point, at)) face->GetSurface()->EvalNormal(at, normal);
      sum += 0.5 * getSide(face) * normal;
    }
    // Opposite normals cancel out and leave no direction, so a fixed one stands in to keep the
    // plane valid.
    if (sum.Normalize() == 0) sum = VyrMathVector(1, 0, 0);
    // The plane lives as long as the caller's pointer, which therefore has to outlast the sorting.
    plane = std::make_unique<VyrScratch<VyrPlane>>(factory_, factory_->CreatePlane(VyrMathPlane(point, sum)));
    return plane->Get();
  }
  VyrFace* const face = faces[found];
  if (!face) return nullptr;
  // Seen from the other side of the surface the order around the node runs backwards, so the
  // rotation turns with the side of the face.
  rotation = static_cast<short>(orientation_ * getSide(face));
  return face->GetSurface();
}

// Gives each spoke's edge at the node to the sorter and maps the sorted positions back to spokes.
// The plane is held here until the sorter is done with it.
std::vector<VyrParalGraph::Marker::Spoke> VyrParalGraph::Marker::SortAround(int at,
                                                                            const std::vector<Spoke>& spokes) const {
  std::unique_ptr<VyrScratch<VyrPlane>> plane;
  short rotation = 1;
  VyrSurface* const surface = FindSurfaceAt(GetNode(at), plane, rotation);
  VyrRadialSortOperator sorter(topData_.GetSoftwareConfiguration(), surface);
  sorter.SetCCW(rotation);
  if (IsAtLevel(VyrKroVersionLevel_Parallel_GraphSolverTangencyPoint)) sorter.SetCheckTangency();
  for (const Spoke& spoke : spokes) {
    const VyrWire* const wire = GetBar(spoke.bar).GetWire();
    short sense = 1;
    // An arriving bar touches the node with its last edge, a leaving one with its first.
    VyrCell* const edge = wire ? wire->GetCell(spoke.sense == 1 ? wire->GetNbCells() : 1, &sense) : nullptr;
    int index = 0;
    // The sign turns each edge so that it leads away from the node: an arriving bar with edge
    // sense 1 gives -1, a leaving one gives 1.
    sorter.AppendEdge(static_cast<VyrEdge*>(edge), -spoke.sense * sense, index);
  }
  sorter.Run();
  VyrRawCollint order;
  sorter.GetList(order);
  if (graph_.isTracing_) {
    VyrKroOutput::GetOut() << "TRI RADIAL\n";
    if (!surface) {
      VyrKroOutput::GetOut() << "Probleme dans la determination de la surface pour le tri radial.\n";
    }
    sorter.DumpObj(VyrKroOutput::GetOut());
  }
  std::vector<Spoke> sorted;
  // An incomplete order cannot be matched to the spokes, so it counts as unknown and CutBetween
  // then drops nothing.
  if (order.Size() != static_cast<int>(spokes.size())) return sorted;
  // The sorter counts from 1, the vector from 0.
  for (const int i : order) sorted.push_back(spokes[i - 1]);
  return sorted;
}

// An arriving bar needs a live leaving one right after it, and a leaving bar a live arriving one
// right before it. With the senses 1, -1, -1, 1 the first two are partners; the third has a
// leaving bar before it and the fourth an arriving one after it, so both go. Validity changes
// within the loop, so a bar cut early can also cost a later one its partner.
std::vector<int> VyrParalGraph::Marker::CutBetween(int at, const std::vector<Spoke>& spokes, int incoming, int* next) {
  const std::vector<Spoke> sorted = SortAround(at, spokes);
  const std::size_t count = sorted.size();
  std::vector<int> cut;
  for (std::size_t i = 0; i < count; ++i) {
    const Spoke& spoke = sorted[i];
    const bool arrives = spoke.sense == 1;
    // Adding count - 1 steps back by one without going below zero, and the remainder closes the
    // circle.
    const Spoke& partner = sorted[(i + (arrives ? 1 : count - 1)) % count];
    const bool isPaired = IsLive(partner, -spoke.sense);
    if (!GetBar(spoke.bar).IsValid()) continue;
    // The bar by which the walk came is never cut here. Without a partner it leaves next as it
    // was, and WalkOn decides what becomes of it.
    if (next && arrives && spoke.bar == incoming) {
      if (isPaired) *next = partner.bar;
    } else if (!isPaired) {
      GetBar(spoke.bar).Invalidate();
      cut.push_back(spoke.bar);
    }
  }
  // An unknown order says nothing about the node, so only a known one with no valid bar left makes
  // it invalid.
  const bool isAlive =
      count == 0 || std::any_of(sorted.begin(), sorted.end(), [&](const Spoke& s) { return GetBar(s.bar).IsValid(); });
  if (!isAlive) GetNode(at).SetValid(false);
  return cut;
}

// ---- From the free ends

void VyrParalGraph::Marker::CutFromFreeEnds() {
  // Nodes with one bar are handled first. After them a waiting node comes before the next in
  // order, so a cut is followed to its end before untouched nodes are judged.
  std::vector<int> pending;
  for (int next = 0; next < static_cast<int>(order_.size()) || !pending.empty();) {
    int at;
    if (!pending.empty() && next >= freeEnds_) {
      at = pending.back();
      pending.pop_back();
    } else {
      at = order_[next++];
      // A stacked node is already waiting in pending and gets its turn from there.
      if (GetNode(at).IsTreated() || GetNode(at).IsStacked()) continue;
    }
    VyrParalNode& node = GetNode(at);
    node.SetTreated(true);
    node.SetStacked(true);
    // The parallel may end at an extremity, so a missing way in or out is no reason to drop it.
    if (node.IsExtremity() && (node.GetNbBars() == 1 || IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere))) {
      node.SetStacked(false);
      continue;
    }
    // Where pieces cross, those that are gone already show which way the others turn. A single loose end that touches
    // the parallel says nothing.
    std::vector<Spoke> spokes = GetSpokes(at);
    if (!IsCrossedByLoosePiece(spokes)) std::erase_if(spokes, [&](const Spoke& s) { return !GetBar(s.bar).IsValid(); });
    std::vector<int> cut;
    if (!HasBothWays(spokes)) {
      node.SetValid(false);
    } else if (spokes.size() >= 3) {
      // Two spokes with both senses already follow one another, so sorting starts at three.
      cut = CutBetween(at, spokes);
    }
    // Covers a node that lacked a way as well as one whose bars CutBetween has all dropped; either
    // way every neighbour has to be looked at again.
    if (!node.IsValid()) {
      InvalidateNode(at);
      cut.clear();
      for (const Spoke& spoke : spokes) cut.push_back(spoke.bar);
    }
    PushBeyond(at, cut, pending);
  }
}

// Each node is queued at most once, because stacked and treated ones are passed over. This is what
// makes the cutting come to an end, even on rings.
void VyrParalGraph::Marker::PushBeyond(int at, const std::vector<int>& bars, std::vector<int>& pending) {
  for (const int bar : bars) {
    const int other = GetBar(bar).GetOtherEnd(at);
    VyrParalNode* const beyond = graph_.GetNode(other);
    if (!beyond || beyond->IsTreated() || beyond->IsStacked()) continue;
    beyond->SetStacked(true);
    pending.push_back(other);
  }
}

// ---- Along walks

void VyrParalGraph::Marker::CutAlongWalks() {
  PruneLooseChains();
  // The pruning used the treated marks for itself; the walks need them fresh to tell which nodes
  // they have passed.
  for (const int at : order_) GetNode(at).SetTreated(false);
  std::vector<int> starts = GetWalkStarts();
  for (;;) {
    if (starts.empty()) {
      // With no start left, every valid node that no walk has reached becomes one, so separate
      // rings are covered too.
      for (int at = 1; const VyrParalNode* const node = graph_.GetNode(at); ++at) {
        if (node->IsValid() && !node->IsTreated() && node->GetNbBars()) starts.push_back(at);
      }
      if (starts.empty()) return;
    }
    const int first = starts.front();
    starts.erase(starts.begin());
    if (GetNode(first).IsTreated()) continue;
    int incoming = 0;
    // The walk needs a bar to have come by, so the first live arriving bar plays that part at the
    // start.
    for (const Spoke& spoke : GetSpokes(first)) {
      if (!incoming && IsLive(spoke, 1)) incoming = spoke.bar;
    }
    // A walk ends where it began. One that runs into a ring beside its start goes round that once.
    int at = first, before = 0;
    // The step limit of twice the number of bars stops a walk that circles without meeting its
    // start again.
    for (std::size_t steps = 0; at && steps < 2 * graph_.bars_.size(); ++steps) {
      // WalkOn answers the same node when it is to be looked at again; before then equals at, and
      // that is not a return to the start.
      if (at == first && before != 0 && before != at) break;
      before = std::exchange(at, WalkOn(at, incoming, starts));
    }
  }
}

// Drops nodes without a way through, and the chains behind them, until no node is left to examine.
// The order only brings up untreated nodes; the others come from pending.
void VyrParalGraph::Marker::PruneLooseChains() {
  std::vector<int> pending;
  std::size_t next = 0;
  for (int examined = 0;; ++examined) {
    while (next < order_.size() && GetNode(order_[next]).IsTreated()) ++next;
    int at;
    if (next < order_.size() && (pending.empty() || examined < freeEnds_)) {
      at = order_[next];
    } else if (!pending.empty()) {
      // Waiting nodes with fewer than two valid bars go first, since nothing can pass through them
      // any more; the rest is judged after those cuts.
      const auto loose = std::find_if(pending.begin(), pending.end(),
                                      [&](int node) { return graph_.GetNbValidBar(graph_.GetNode(node)) < 2; });
      const auto taken = loose == pending.end() ? pending.begin() : loose;
      at = *taken;
      pending.erase(taken);
    } else {
      return;
    }
    GetNode(at).SetTreated(true);
    GetNode(at).SetStacked(true);
    // Noted before the node is judged, as even an extremity dropped below helps GetWalkStarts to
    // find a neighbour.
    if (GetNode(at).IsExtremity()) extremities_.push_back(at);
    const std::vector<Spoke> spokes = GetSpokes(at);
    if (HasBothWays(spokes)) continue;
    InvalidateNode(at);
    std::vector<int> cut;
    for (const Spoke& spoke : spokes) cut.push_back(spoke.bar);
    PushBeyond(at, cut, pending);
  }
}

// Prefers the valid extremities. If all of them were dropped, a valid neighbour of the first one
// serves; without extremities it is the first valid node with exactly two valid bars, where the
// way on is plain. An empty answer lets CutAlongWalks choose among all nodes.
std::vector<int> VyrParalGraph::Marker::GetWalkStarts() const {
  std::vector<int> starts;
  for (const int at : extremities_) {
    if (GetNode(at).IsValid()) starts.push_back(at);
  }
  if (!starts.empty()) return starts;
  if (!extremities_.empty()) {
    for (const Spoke& spoke : GetSpokes(extremities_.front())) {
      const int other = GetBar(spoke.bar).GetOtherEnd(extremities_.front());
      if (graph_.GetNode(other) && GetNode(other).IsValid()) return {other};
    }
    return starts;
  }
  for (int at = 1; const VyrParalNode* const node = graph_.GetNode(at); ++at) {
    if (node->IsValid() && graph_.GetNbValidBar(node) == 2) return {at};
  }
  return starts;
}

// One step of a walk: settles the bars at this node and goes to the end of the one that follows.
// On success incoming becomes that bar, ready for the next call.
int VyrParalGraph::Marker::WalkOn(int at, int& incoming, std::vector<int>& starts) {
  GetNode(at).SetTreated(true);
  std::vector<Spoke> live;
  for (const Spoke& spoke : GetSpokes(at)) {
    if (GetBar(spoke.bar).IsValid()) live.insert(live.begin(), spoke);
  }
  if (!HasBothWays(live)) {
    InvalidateNode(at);
    return 0;
  }
  int next = 0;
  if (live.size() == 2) {
    // One of the two arrives and the other leaves, as checked above, so the leaving one is the
    // only way on.
    next = live[live[0].sense == -1 ? 0 : 1].bar;
  } else {
    const std::vector<int> cut = CutBetween(at, live, incoming, &next);
    // Cutting may leave loose ends beyond, so those nodes start walks of their own later.
    for (const int bar : cut) {
      const int other = GetBar(bar).GetOtherEnd(at);
      if (graph_.GetNode(other) && !GetNode(other).IsTreated()) starts.push_back(other);
    }
    // At least one bar has been cut each time this happens, so the repeats cannot go on for ever.
    if (!next && !cut.empty()) return at;  // it is looked at again with the bars that are left
    if (!next) {
      // Nothing could be cut and nothing follows, so the incoming bar leads nowhere and is dropped
      // itself.
      GetBar(incoming).Invalidate();
      return 0;
    }
  }
  incoming = next;
  return GetBar(next).GetEnd();
}

// ---- The two solvers

void VyrParalGraph::Solve(const Marker& marker, VyrBody* result) {
  if (isTracing_) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    for (const int at : marker.GetOrder()) {
      const VyrParalNode& node = *GetNode(at);
      out << "Noeud No : " << node.GetNumber() << "\n"
          << (node.IsTreated() ? "\t\t\tTraite\n" : "\t\t\tNON Traite\n")
          << (node.IsValid() ? "\t\t\tValide\n" : "\t\t\tNON Valide\n")
          << (node.IsExtremity() ? "\t\t\tExtremite\n" : "\t\t\tNON Extremite\n");
      for (int slot = 0; slot < node.GetNbBars(); ++slot) {
        const VyrParalBar* const bar = GetBar(node.GetBar(slot));
        if (!bar) continue;
        out << "\t\t\tBarre nO : " << bar->GetNumber() << "\n"
            << (bar->IsValid() ? "\t\t\t\t\tValide\n" : "\t\t\t\t\tNON Valide\n");
      }
    }
  }
  // Has to exist before BuildWire, which puts the edges of dropped bars into it.
  edgesToRemove_ = std::make_unique<VyrListPtrVyrGeometry>();
  BuildWire(marker.GetOrder(), marker.GetConfiguration(), result);
  if (marker.IsAtLevel(VyrKroVersionLevel_Parallel_R19SP4)) CheckListEdgeToRemove(result);
}

// Does nothing without a factory or a support; the top data may be null.
void VyrParalGraph::ParallelGraphSolver(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                        short orientation, VyrBody* result) {
  if (VyrIsMissing({factory, support})) return;
  Marker marker(*this, factory, topData, support, orientation);
  marker.CutFromFreeEnds();
  Solve(marker, result);
}

// Differs from the solver above only in cutting along walks.
void VyrParalGraph::ParallelGraphSolver_ThickWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                                  short orientation, VyrBody* result) {
  if (VyrIsMissing({factory, support})) return;
  Marker marker(*this, factory, topData, support, orientation);
  marker.CutAlongWalks();
  Solve(marker, result);
}
