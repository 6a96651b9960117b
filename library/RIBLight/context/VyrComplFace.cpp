/*
 * Keeps a complementary face next to an initial one: copies loops into it, tells whether a cell
 * lies on the initial loop, and gathers nuplets in chains. AppendNuplet fills the chains,
 * ForgetNuplet thins them, and RemoveUnnecessaryExtrRib joins them at shared vertices before it
 * judges each one. A chain must not stay empty, since its ends are read from its first and last
 * link. Reset, which the destructor also runs, takes the face out of the body unless it was
 * exported.
 */
#include "VyrComplFace.h"

#include "FaceBorders.h"
#include "RibTopology.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
VyrTopOpIntError BadTopology() {
  return VyrTopOpIntError(15, "TopOpIntBadTopology");
}

// Of two ribs, which each come with the first nuplet that was met.
bool AreJoined(const VyrTopRibNuplet& one, const VyrTopRibNuplet& other) {
  for (const int side : {-1, 1}) {
    const VyrVertex* const end = one.GetEndVertex(side, 1);
    if (end && (end == other.GetEndVertex(-1, 1) || end == other.GetEndVertex(1, 1))) return true;
  }
  return false;
}
}  // namespace

VyrComplFace::VyrComplFace(VyrBody* body, VyrFace* initialFace, VyrLoop* initialLoop,
                           VyrSoftwareConfiguration* configuration, VyrFace* complementaryFace, VyrLoop* createdLoop,
                           bool linkOnBorder)
    : initialFace_(initialFace),
      complementaryFace_(complementaryFace),
      initialLoop_(initialLoop),
      createdLoop_(createdLoop),
      body_(body),
      linkOnBorder_(linkOnBorder),
      configuration_(configuration) {}

VyrComplFace::~VyrComplFace() {
  try {
    Reset();
  } catch (const VyrError&) {
    // Nobody is left who could do anything about it.
  }
}

VyrLoop* VyrComplFace::GetSpcIniLoop() const {
  if (confusedWithSupport_) return keptInitialLoop_;
  VyrKronull();
  return nullptr;
}

// From here on initialLoop_ is null, so IsCellOnLink finds nothing and only GetSpcIniLoop gives
// the loop. A second call must not reach the exchange, which would overwrite the kept loop with
// null.
void VyrComplFace::SetSpcConfused() {
  if (confusedWithSupport_) return VyrKronull();
  keptInitialLoop_ = std::exchange(initialLoop_, nullptr);
  confusedWithSupport_ = true;
}

VyrFace* VyrComplFace::ExportComplementaryFace() {
  if (!complementaryFace_) throw BadTopology();
  exported_ = true;
  return complementaryFace_;
}

VyrFace* VyrComplFace::UnExportComplementaryFace() {
  if (!complementaryFace_) throw BadTopology();
  exported_ = false;
  return complementaryFace_;
}

// Edges that other faces need too, as the initial one, stay.
void VyrComplFace::Reset() {
  chains_.clear();
  // An exported face stays in the body, and a deleted one must not be removed again. The pointers
  // cleared below make a second Reset, such as the destructor's, pass this by.
  if (complementaryFace_ && !exported_ && body_ && !complementaryFace_->IsDeleted()) {
    VyrListPtrVyrEdge shared;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(complementaryFace_)) {
      VyrListPtrVyrCell faces;
      edge->GetBoundedCells(nullptr, faces);
      if (faces.Size() > 1) shared.Append(edge);
    }
    CleanAndRemove(body_, configuration_, complementaryFace_, &shared, nullptr, nullptr, false, false, nullptr);
  }
  body_ = nullptr;
  configuration_ = nullptr;
  initialFace_ = complementaryFace_ = nullptr;
  initialLoop_ = keptInitialLoop_ = createdLoop_ = nullptr;
  loopExtension_ = nullptr;
  exported_ = false;
}

// ---- Loops

VyrLoop* VyrComplFace::IsCellOnLink(VyrCell* cell, bool recursive) const {
  // A missing cell answers the initial loop itself, not null. The recursive form tries the
  // supports of the cell first, one level deep, and then the cell; faces cannot match, as only
  // dimensions below 2 are tried.
  if (VyrIsMissing({cell}) || !initialLoop_) return initialLoop_;
  if (recursive && body_) {
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(cell, supports);
    for (VyrCell* const support : supports) {
      if (VyrLoop* const loop = IsCellOnLink(support, false)) return loop;
    }
  }
  return cell->GetDimension() < 2 && initialLoop_->Owns(cell) ? initialLoop_ : nullptr;
}

void VyrComplFace::CopyFace(VyrFace* face, bool reverse) {
  if (!complementaryFace_ || VyrIsMissing({face, body_})) return;
  for (VyrLoop* const border : VyrDomainsOf(face)) {
    VyrLoop* const loop = body_->CreateLoop(-1);
    complementaryFace_->AddDomain(loop);
    CopyLoop(border, face, loop, complementaryFace_, reverse);
  }
}

// The new loop refers to the same edges as the old one. With reverse and four cells, the first
// pass takes cell 4 and negates its side, so the loop runs the other way round. The pcurve is
// still looked up by the side that the edge has in the old loop.
void VyrComplFace::CopyLoop(VyrLoop* loop, VyrFace* face, VyrLoop* newLoop, VyrFace*, bool reverse) {
  const int count = loop->GetNbCells();
  for (int i = 1; i <= count; ++i) {
    short side = 1;
    auto* const edge = static_cast<VyrEdge*>(loop->GetCell(reverse ? count + 1 - i : i, &side));
    newLoop->AddCell(edge, reverse ? -side : side, 0, edge->GetPCurve(face, side));
  }
  newLoop->Completed();
}

// ---- Chains

void VyrComplFace::AppendNuplet(VyrTopRibNuplet* nuplet, int support, int* chain, int* position, short* orientation) {
  // A nuplet stands in one chain at most, so a known one is ignored and the caller's values stay
  // as they are. Chains and positions count from 1; chain 0, or none, starts a new chain, whose
  // number is written back.
  if (VyrIsMissing({nuplet})) return;
  for (const Chain& known : chains_) {
    for (const Link& link : known) {
      if (link.nuplet == nuplet) return;
    }
  }
  if (orientation && *orientation == 2) *orientation = 1;
  if (!chain || !*chain) {
    chains_.emplace_back();
    if (chain) *chain = static_cast<int>(chains_.size());
  }
  const std::size_t index = chain ? *chain : chains_.size();
  if (index < 1 || index > chains_.size()) throw QuillonInternalError(QuillonFault::Inconsistent);
  Chain& links = chains_[index - 1];
  const Link link{nuplet, orientation ? *orientation : short(1), support};
  // Position 2 in a chain of three puts the link second and moves two links back. A position
  // outside the chain appends, and the caller gets the place taken.
  if (position && *position >= 1 && *position <= static_cast<int>(links.size())) {
    links.insert(links.begin() + *position - 1, link);
    return;
  }
  links.push_back(link);
  if (position) *position = static_cast<int>(links.size());
}

void VyrComplFace::ForgetNuplet(const VyrTopRibNuplet* nuplet) {
  for (Chain& chain : chains_) {
    std::erase_if(chain, [&](const Link& link) { return link.nuplet == nuplet; });
  }
  // Dropping a chain moves the later ones down, so numbers that AppendNuplet wrote back earlier
  // may no longer fit.
  std::erase_if(chains_, [](const Chain& chain) { return chain.empty(); });
}

// A link starts at the side opposite to its orientation: orientation 1 starts at side -1,
// orientation -1 at side 1.
VyrVertex* VyrComplFace::GetStart(const Chain& chain) {
  return chain.front().nuplet->GetEndVertex(-chain.front().orientation, chain.front().support);
}

VyrVertex* VyrComplFace::GetEnd(const Chain& chain) {
  return chain.back().nuplet->GetEndVertex(chain.back().orientation, chain.back().support);
}

// Adds the other chain where the two share an end.
bool VyrComplFace::Join(Chain& chain, Chain& other) {
  VyrVertex *const start = GetStart(chain), *const end = GetEnd(chain);
  VyrVertex *const otherStart = GetStart(other), *const otherEnd = GetEnd(other);
  if (!start || !end || !otherStart || !otherEnd) return false;
  const bool isBefore = start == otherStart || start == otherEnd;
  if (!isBefore && end != otherStart && end != otherEnd) return false;
  // The two must meet head to tail. If this chain runs from A to B and the other from A to C, the
  // other is turned to run from C to A and goes in front, which gives C, A, B.
  if (isBefore ? start == otherStart : end == otherEnd) {
    std::reverse(other.begin(), other.end());
    for (Link& link : other) link.orientation = -link.orientation;
  }
  chain.insert(isBefore ? chain.begin() : chain.end(), other.begin(), other.end());
  return true;
}

int VyrComplFace::JoinChains() {
  int joined = 0;
  for (std::size_t i = 0; i < chains_.size(); ++i) {
    for (std::size_t k = i + 1; k < chains_.size();) {
      if (!Join(chains_[i], chains_[k])) {
        ++k;
        continue;
      }
      chains_.erase(chains_.begin() + k);
      ++joined;
      k = i + 1;  // the longer chain may reach those that were passed over
    }
  }
  return joined;
}

// A chain that two ribs made, and that joined where both end, is their common way.
bool VyrComplFace::IsWayOfTwoRibs(const Chain& chain) {
  std::vector<VyrTopRibNuplet*> firsts;
  std::vector<const void*> ribs;
  for (const Link& link : chain) {
    const void* const rib = link.nuplet->GetRlmRibOwner();
    if (std::find(ribs.begin(), ribs.end(), rib) != ribs.end()) continue;
    ribs.push_back(rib);
    firsts.push_back(link.nuplet);
  }
  return firsts.size() == 2 && AreJoined(*firsts[0], *firsts[1]);
}

void VyrComplFace::RemoveUnnecessaryExtrRib() {
  if (chains_.empty()) return;
  const VyrTopRibMacroTool* const macroTool = chains_[0][0].nuplet->GetMacroTool();
  if (!macroTool) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  // JoinChains stands first so that the chains are joined at each level; after the level test it
  // would be skipped whenever that test fails.
  const bool keepsCommonWays =
      JoinChains() == 1 && VyrIsAtLevel(macroTool->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP6);
  const auto isOnLoop = [&](VyrVertex* vertex) { return vertex && IsCellOnLink(vertex, true); };
  for (const Chain& chain : chains_) {
    VyrVertex *const start = GetStart(chain), *const end = GetEnd(chain);
    // Needless is a closed chain, or one with both ends on the initial loop. Once SetSpcConfused
    // has put that loop aside, only closed chains qualify.
    const bool isNeedless = (start && start == end) || (isOnLoop(start) && isOnLoop(end));
    if (!isNeedless || (keepsCommonWays && IsWayOfTwoRibs(chain))) continue;
    for (const Link& link : chain) link.nuplet->RemoveExtrapolationEdgeRibbonNew(this);
  }
}
