/*
 * Orders edges and gives each a sense, so that every edge begins at the vertex where the one
 * before it ends. Build drops needless repeats and hands the rest to ChainAll, which goes from the
 * least change to the greatest: the order as given, that order turned at its break, then a new
 * walk over the graph of vertices. A sense that is given binds all of these steps, while 0 leaves
 * a link free to run either way.
 */
#include "VyrEdgeChain.h"

#include <algorithm>
#include <unordered_map>

#include "VyrEdge.h"

namespace {

// One use of an edge, with the sense that it must have, or 0.
struct Link {
  VyrEdge* edge;
  int given;
  VyrVertex* ends[2];

  VyrVertex* From(int sense) const { return ends[sense > 0 ? 0 : 1]; }
  VyrVertex* To(int sense) const { return ends[sense > 0 ? 1 : 0]; }
  bool Allows(int sense) const { return !given || given == sense; }
};

using Links = std::vector<Link>;

void Append(VyrEdgeChain& chain, const Link& link, int sense) {
  chain.edges.Append(link.edge);
  chain.senses.Append(sense);
}

// On failure the part that fitted stays in the chain, because ChainAll reads its size as the place
// of the break.
bool FollowGivenOrder(const Links& links, int firstSense, VyrEdgeChain& chain) {
  if (!links[0].Allows(firstSense)) return false;
  Append(chain, links[0], firstSense);
  const VyrVertex* at = links[0].To(firstSense);
  for (std::size_t i = 1; i < links.size(); ++i) {
    int sense = 0;
    for (const int candidate : {1, -1}) {
      // A null vertex joins nothing. A closed edge fits both ways at its vertex and so runs
      // forwards, unless its given sense is -1.
      if (!sense && at && links[i].Allows(candidate) && links[i].From(candidate) == at) sense = candidate;
    }
    if (!sense) return false;
    Append(chain, links[i], sense);
    at = links[i].To(sense);
  }
  return true;
}

// Walks every link once, beginning at a vertex: goes on as long as it can, and puts round trips that are left over in
// where the walk passes them.
bool WalkAll(const Links& links, VyrVertex* start, VyrEdgeChain& chain) {
  std::unordered_map<const VyrVertex*, std::vector<std::size_t>> around;
  for (std::size_t i = 0; i < links.size(); ++i) {
    around[links[i].ends[0]].push_back(i);
    if (links[i].ends[1] != links[i].ends[0]) around[links[i].ends[1]].push_back(i);
  }
  struct Step {
    VyrVertex* at;
    std::size_t link;
    int sense;
  };
  std::vector<bool> used(links.size(), false);
  std::vector<Step> open{{start, 0, 0}}, done;
  while (!open.empty()) {
    VyrVertex* const at = open.back().at;
    Step next{nullptr, 0, 0};
    for (const std::size_t i : around[at]) {
      for (const int sense : {1, -1}) {
        if (!next.sense && !used[i] && links[i].Allows(sense) && links[i].From(sense) == at) {
          next = {links[i].To(sense), i, sense};
        }
      }
      if (next.sense) break;
    }
    if (next.sense) {
      used[next.link] = true;
      open.push_back(next);
    } else {
      // A step is put out only when nothing leads on from it, so done holds the walk from its end
      // to its start. With links A-B, B-C, B-D and D-B from A, the walk first gets stuck at C;
      // back at B it takes the round trip over D. Read backwards, done gives A-B, B-D, D-B, B-C.
      done.push_back(open.back());
      open.pop_back();
    }
  }
  const VyrVertex* at = start;
  for (std::size_t i = done.size() - 1; i-- > 0;) {
    // Where given senses forbid a way back, a branch can end away from the vertex at which the
    // next one begins, and then there is no chain.
    if (links[done[i].link].From(done[i].sense) != at) return false;
    Append(chain, links[done[i].link], done[i].sense);
    at = done[i].at;
  }
  // The extra entry is the start itself, which has no link. Fewer entries mean that some links
  // could not be reached.
  return done.size() == links.size() + 1;
}

bool ChainAnew(const Links& links, VyrEdgeChain& chain) {
  std::vector<VyrVertex*> starts;
  std::unordered_map<const VyrVertex*, int> uses;
  for (const Link& link : links) {
    for (VyrVertex* const end : link.ends) {
      if (!end) return false;
      ++uses[end];
    }
  }
  for (const Link& link : links) {
    for (VyrVertex* const end : link.ends) {
      // A vertex with an odd number of uses can only be an end of the walk. If there is none, the
      // walk closes, and the first edge may begin it.
      if (uses[end] % 2 == 1) starts.push_back(end);
    }
  }
  if (starts.empty()) starts = {links[0].From(links[0].given ? links[0].given : 1)};
  VyrEdgeChain backwards;
  for (VyrVertex* const start : starts) {
    VyrEdgeChain attempt;
    if (!WalkAll(links, start, attempt)) continue;
    const int firstSense = attempt.senses[attempt.edges.Locate(links[0].edge)];
    if (links[0].given || firstSense == 1) {
      chain = attempt;
      return true;
    }
    // A walk that runs the free first edge backwards is kept only in case no other start runs it
    // forwards.
    backwards = attempt;
  }
  chain = backwards;
  return backwards.edges.Size() > 0;
}

// The given order may break off once, where a later part comes before an earlier one. The first edge runs forwards if
// it may.
bool FollowFromBreak(const Links& links, int breakAt, VyrEdgeChain& chain) {
  Links turned = links;
  // For a chain a, b, c, d named as c, d, a, b, two links fit before the break, and turning by 2
  // brings a to the front.
  std::rotate(turned.begin(), turned.begin() + breakAt, turned.end());
  for (const int firstSense : {1, -1}) {
    VyrEdgeChain attempt;
    if (!FollowGivenOrder(turned, firstSense, attempt)) continue;
    // Turning the whole chain round flips every sense, so it is allowed only when no link has a
    // given one.
    const bool isFree = std::ranges::none_of(links, [](const Link& link) { return link.given != 0; });
    if (isFree && attempt.senses[attempt.edges.Locate(links[0].edge)] != 1) {
      attempt.Reverse();
    }
    chain = attempt;
    return true;
  }
  return false;
}

bool ChainAll(const Links& links, VyrEdgeChain& chain) {
  int breaks[2] = {0, 0};
  for (const int k : {0, 1}) {
    VyrEdgeChain attempt;
    if (FollowGivenOrder(links, k == 0 ? 1 : -1, attempt)) {
      chain = attempt;
      return true;
    }
    // Both senses of the first edge may break at different places, so each is tried. A count of 0
    // means that the first link did not allow the sense, and leaves nothing to turn.
    breaks[k] = attempt.edges.Size();
  }
  for (const int breakAt : breaks) {
    if (breakAt > 0 && FollowFromBreak(links, breakAt, chain)) return true;
  }
  return ChainAnew(links, chain);
}

}  // namespace

bool VyrEdgeChain::Build(const VyrListPtrVyrEdge& edges, const VyrRawCollint& senses, VyrEdgeChain& chain) {
  Links all, once;
  std::unordered_map<const VyrEdge*, int> seen;  // sense of the first naming, 2 when free
  for (int i = 1; i <= edges.Size(); ++i) {
    if (!edges[i]) continue;
    Link link{edges[i], senses[i] == 1 || senses[i] == -1 ? senses[i] : 0, {nullptr, nullptr}};
    edges[i]->GetVertices(link.ends[0], link.ends[1]);
    all.push_back(link);
    const auto [first, isNew] = seen.emplace(edges[i], link.given ? link.given : 2);
    // A repeat stays only if it runs against the first naming, as a seam does: 1 then -1 keeps
    // both, while 1 then 1, or 1 then 0, keeps one.
    if (isNew || first->second == -link.given) once.push_back(link);
  }
  if (once.empty()) return false;
  // If the chain fails without the repeats, they may have been meant as real uses, so all namings
  // are tried.
  return ChainAll(once, chain) || (once.size() < all.size() && ChainAll(all, chain));
}

bool VyrEdgeChain::BuildByFirst(const VyrListPtrVyrEdge& edges, const VyrRawCollint& senses, VyrEdgeChain& chain) {
  if (!Build(edges, {}, chain)) return false;
  // The given senses take no part in the chaining; only that of the first edge decides which way
  // the finished chain runs.
  if (chain.senses[chain.edges.Locate(edges[1])] == -senses[1]) chain.Reverse();
  return true;
}

void VyrEdgeChain::Reverse() {
  // Order and signs must change together: a, b with senses 1, -1 becomes b, a with senses 1, -1.
  edges.Reverse();
  std::reverse(senses.begin(), senses.end());
  for (int& sense : senses) sense = -sense;
}
