/*
 * Walks a graph of nodes and bars so that bars are passed once in each sense, and also gathers the
 * bars that hang together. Nodes go in before the bars that take slots at them, and the order of
 * the slots decides where a walk turns. Compute writes signed bars to cases_ and their numbers for
 * each wire to wireCounts_, which GetSubElement reads together. Compute and ParcoursDeGraphe both
 * use up the modes of the bars, so the graph has to be filled anew between them.
 */
#include "VyrParalGraph.h"

#include "VyrDevelopmentStage.h"
#include "VyrEnvironment.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrRawColl.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

template <class... Parts>
void TraceLine(const Parts&... parts) {
  (VyrKroOutput::GetOut() << ... << parts) << "\n";
}

}  // namespace

VyrParalGraph::VyrParalGraph()
    : isTracing_(VyrKroDebugAvailable() && VyrMathDebug::_stringGetEnv("Parallel_DebugGraph")) {}

VyrParalGraph::VyrParalGraph(int nbNodes, int nbBars) : VyrParalGraph() {
  // A negative number would turn into a huge size and make reserve throw.
  nodes_.reserve(std::max(nbNodes, 0));
  bars_.reserve(std::max(nbBars, 0));
}

VyrParalGraph::~VyrParalGraph() = default;

int VyrParalGraph::Initialize(int nbNodes, int nbBars) {
  nodes_.clear();
  bars_.clear();
  cases_.clear();
  wireCounts_.clear();
  edgesToRemove_.reset();
  nodes_.reserve(std::max(nbNodes, 0));
  bars_.reserve(std::max(nbBars, 0));
  return 1;
}

// Positions count from 1, which leaves 0 free as a separator and lets a sign carry the sense. Null
// for anything outside is also what ends the loops over all nodes.
VyrParalNode* VyrParalGraph::GetNode(int position) const {
  return position >= 1 && position <= static_cast<int>(nodes_.size()) ? nodes_[position - 1].get() : nullptr;
}

VyrParalBar* VyrParalGraph::GetBar(int position) const {
  return position >= 1 && position <= static_cast<int>(bars_.size()) ? bars_[position - 1].get() : nullptr;
}

int VyrParalGraph::InsertNode(unsigned int number, int nbBars, VyrVertex* vertex, bool isExtremity) {
  // Added before the search, so the search always finds something. If the number was there
  // already, the position returned is that of the earlier node.
  nodes_.push_back(std::make_unique<VyrParalNode>(number, nbBars, vertex, isExtremity));
  const auto first =
      std::find_if(nodes_.begin(), nodes_.end(), [&](const auto& n) { return n->GetNumber() == number; });
  const int position = static_cast<int>(first - nodes_.begin()) + 1;
  if (isTracing_) TraceLine("Node : ", number, " en ", position, " avec ", nbBars, "Bar");
  return position;
}

int VyrParalGraph::InsertBar(unsigned int number, int start, int end, VyrWire* wire) {
  const auto known = std::find_if(bars_.begin(), bars_.end(), [&](const auto& b) { return b->GetNumber() == number; });
  // For an unknown number the search stops at the end, and this is the position the new bar is
  // about to get: with three bars, 4.
  const int position = static_cast<int>(known - bars_.begin()) + 1;
  const bool isKnown = known != bars_.end();
  if (isKnown) {
    (*known)->Set(start, end);
  } else {
    bars_.push_back(std::make_unique<VyrParalBar>(number, start, end, wire));
  }
  if (isTracing_ && isKnown) {
    TraceLine("Modif Bar en :", position, " de ", start, " a ", end);
  } else if (isTracing_) {
    TraceLine("Create Bar :", number, " en ", position, " de ", start, " a ", end);
  }
  // One call enters the bar at one node only, at the start if that is given. To hang it at both
  // ends takes two calls, such as 1 and -1, then -1 and 2.
  const int at = start >= 0 ? start : end;
  VyrParalNode* const node = GetNode(at);
  for (int slot = 0; node && slot < node->GetNbBars(); ++slot) {
    // The first slot with -1 is taken, so the order of the calls sets the order round the node.
    // The result is 0 if the node is unknown or has no free slot, though the bar itself is kept.
    if (node->GetBar(slot) != -1) continue;
    node->SetBar(slot, position);
    if (isTracing_) TraceLine("Le noeud en ", at, " prend en ", slot, " la bar ", position);
    return 1;
  }
  return 0;
}

// ---- Walk of the whole graph

int VyrParalGraph::FindNextExtremite() {
  // Looks for a node with a single bar that has not yet been walked both ways, and gives -1 when
  // there are none left.
  for (int i = 1; const VyrParalNode* const node = GetNode(i); ++i) {
    const VyrParalBar* const bar = node->GetNbBars() < 2 ? GetBar(node->GetBar(0)) : nullptr;
    if (bar && bar->GetMode() < 2) return i;
  }
  return -1;
}

int VyrParalGraph::FindNextRightBar(int node, int bar) {
  const VyrParalNode* const at = GetNode(node);
  const int slot = at ? at->FindSlot(bar) : -1;
  // Goes round: after slot 2 of three comes slot 0. At a node with one bar this gives the same bar
  // again, which is how a walk turns back.
  return slot < 0 ? -1 : at->GetBar((slot + 1) % at->GetNbBars());
}

int VyrParalGraph::FindValidBar(int& bar) {
  const auto found = std::find_if(bars_.begin(), bars_.end(), [](const auto& b) { return b->GetMode() < 2; });
  if (found == bars_.end()) return 0;
  bar = static_cast<int>(found - bars_.begin()) + 1;
  return 1;
}

// Marks a bar as walked from the node and gives the sense, 1 from its start and -1 from its end.
// The result is 3 if it was walked that way before, and 0 if the bar is missing or does not touch
// the node.
int VyrParalGraph::UpdateMode(int bar, int node, int& otherNode) {
  VyrParalBar* const walked = GetBar(bar);
  if (!walked) return 0;
  const int start = walked->GetStart(), end = walked->GetEnd(), mode = walked->GetMode();
  if (node != start && node != end) return 0;
  const int sense = node == end ? -1 : 1;
  if (mode == 2 || mode == sense) return 3;
  // Going from start to end sets 1, coming back sets 2. After that both directions give 3.
  walked->SetMode(mode == 0 ? sense : 2);
  otherNode = sense == 1 ? end : start;
  return sense;
}

// The result is 0 on success, 1 if a bar cannot be walked, 2 if no bar follows at a node and 3 if
// an end has no node. After a failure the lists hold what was walked so far.
int VyrParalGraph::Compute() {
  cases_.clear();
  wireCounts_.clear();
  int code = WalkFromFreeEnds();
  // Free ends have to come first. What is left then has only closed ways, some perhaps walked in
  // one sense already.
  if (code == 0) code = WalkCycles();
  if (isTracing_) {
    TraceLine("Nombre de Wires : ", wireCounts_.size());
    TraceLine("Nombre de cases : ", cases_.size());
    if (!cases_.empty() && cases_[0] == 0) TraceLine("On attend un 0");
    for (std::size_t i = 0; i < cases_.size(); ++i) TraceLine("Tag[", i, "] --> ", cases_[i]);
    for (std::size_t i = 0; i < wireCounts_.size(); ++i) TraceLine("Nbwire[", i, "] --> ", wireCounts_[i]);
  }
  return code;
}

// One walk goes round a whole tree, since it turns back at each free end.
int VyrParalGraph::WalkFromFreeEnds() {
  for (int first = FindNextExtremite(); first != -1; first = FindNextExtremite()) {
    cases_.push_back(0);
    int bar = GetNode(first)->GetBar(0), count = 0;
    for (int node = first;;) {
      int next = -1;
      const int sense = UpdateMode(bar, node, next);
      if (sense != 1 && sense != -1) return 1;
      if (!GetNode(next)) return 3;
      cases_.push_back(sense * bar);
      ++count;
      node = next;
      if (GetNode(node)->GetNbBars() == 1) {
        // Each arrival at a free end closes a wire. One bar between two free ends gives the cases
        // 0, 1, -1, 0 and the counts 1 and 1; the zeros are not counted.
        wireCounts_.push_back(std::exchange(count, 0));
        if (node == first) break;
      }
      bar = FindNextRightBar(node, bar);
      if (bar == -1) return 2;
    }
    cases_.push_back(0);
  }
  return 0;
}

int VyrParalGraph::WalkCycles() {
  for (int bar = 0; FindValidBar(bar);) {
    const VyrParalBar& first = *GetBar(bar);
    if (!GetNode(first.GetStart()) || !GetNode(first.GetEnd())) return 3;
    // A bar already walked from start to end is now taken from its end, the one sense still open.
    int node = first.GetMode() == 1 ? first.GetEnd() : first.GetStart(), count = 0;
    for (;;) {
      int next = -1;
      const int sense = UpdateMode(bar, node, next);
      // Coming to a bar already walked in this sense closes the cycle. On the very first step it
      // would mean that nothing could be walked, which is an error. A triangle gives two wires of
      // three bars, one for each sense.
      if (sense == 3 && count > 0) break;
      if (sense != 1 && sense != -1) return 1;
      if (!GetNode(next)) return 3;
      cases_.push_back(sense * bar);
      ++count;
      node = next;
      bar = FindNextRightBar(node, bar);
      if (bar == -1) return 2;
    }
    wireCounts_.push_back(count);
  }
  return 0;
}

// Both wire and index count from 0. The index should stay below the count of the wire, as beyond
// it the reading runs on into what follows.
int VyrParalGraph::GetSubElement(int wire, int index, int& flag) const {
  int at = 0, sets = 0;
  bool isInSet = false;
  // Steps over one zero, which opens a set or closes it. Between two sets there are two zeros, so
  // it is called both after a wire and before the next.
  const auto passSeparator = [&] {
    if (at >= static_cast<int>(cases_.size()) || cases_[at] != 0) return;
    ++at;
    isInSet = !isInSet;
    sets += isInSet;
  };
  passSeparator();
  for (int i = 0; i < wire && i < GetNbSolution(); ++i) {
    passSeparator();
    at += wireCounts_[i];
    passSeparator();
  }
  passSeparator();
  // The number of the set from free ends that holds the wire, counted from 1, or 0 for a cycle.
  flag = isInSet ? sets : 0;
  at += index;
  return index >= 0 && at < static_cast<int>(cases_.size()) ? cases_[at] : 0;
}

int VyrParalGraph::GetResult(std::vector<int>& counts, std::vector<int>& cases) const {
  counts = wireCounts_;
  cases = cases_;
  return 0;
}

// ---- Connected sets

int VyrParalGraph::ParcoursDeGraphe(std::vector<std::vector<unsigned int>>& components) {
  components.clear();
  for (int i = 1; const VyrParalBar* const bar = GetBar(i); ++i) {
    // Bars at 2 belong to a set found before, so each bar that gets past here begins a new one.
    if (bar->GetMode() == 2) continue;
    VyrRawCollint bars;
    VisiteDeBar(i, bars);
    std::vector<unsigned int>& numbers = components.emplace_back();
    // The search works with positions, while the caller gets the numbers given to InsertBar.
    for (const int member : bars) numbers.push_back(GetBar(member)->GetNumber());
  }
  if (isTracing_) {
    TraceLine("Nombre de composante connexes du modele:", components.size());
    for (std::size_t i = 0; i < components.size(); ++i) {
      TraceLine("Elements de la composante connexe :", i + 1);
      for (std::size_t k = 0; k < components[i].size(); ++k) TraceLine("elt ", k + 1, "=", components[i][k]);
    }
  }
  return static_cast<int>(components.size());
}

int VyrParalGraph::RechercheAdjacents(int bar, VyrRawCollint& bars) {
  const VyrParalBar* const from = GetBar(bar);
  if (!from) return 0;
  if (!GetNode(from->GetStart()) || !GetNode(from->GetEnd())) return 0;
  int count = 0;
  for (const int at : {from->GetStart(), from->GetEnd()}) {
    for (int slot = 0; slot < GetNode(at)->GetNbBars(); ++slot) {
      VyrParalBar* const beside = GetBar(GetNode(at)->GetBar(slot));
      // SetMode refuses a bar that is at 2 already. This keeps each bar in the list once and makes
      // the search end.
      if (!beside || !beside->SetMode(2)) continue;
      bars.Append(GetNode(at)->GetBar(slot));
      ++count;
    }
  }
  return count;
}

void VyrParalGraph::VisiteDeBar(int bar, VyrRawCollint& bars) {
  if (!GetBar(bar)) return VyrKronull();
  GetBar(bar)->SetMode(2);
  bars.Append(bar);
  // The list is both result and queue, and its size is read anew each time as it grows. For a
  // chain of three bars it goes from 1 to 1, 2 and then to 1, 2, 3, where the last adds nothing.
  for (int i = bars.Locate(bar); i <= bars.Size(); ++i) RechercheAdjacents(bars[i], bars);
}
