/*
 * Gathers faces into shells and finds out whether faces joined over edges can be turned to agree.
 * Grow collects a shell from one face by walking from neighbour to neighbour, giving each new face
 * the orientation that follows from the one it was reached from. VyrHybOrientation::Check builds
 * no shell: it collects the connected faces, then joins them pair by pair with relative turns and
 * reports the edges that contradict. Both rest on GetTurn, which derives the turn at an edge from
 * the sides of its first two borders.
 */
#include "VyrHybNewShell.h"

#include <algorithm>
#include <numeric>

#include "JoinCells.h"
#include "TurnedGroups.h"
#include "VyrExtHybAssemble.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"

namespace {

using Borders = std::vector<VyrHybNewFaceBounding*>;

// Relative turn of the two faces at an edge: 1 when both keep theirs, -1 when one has to be turned.
template <class List>
int GetTurn(const List& borders) {
  // Sides 1 and -1 give 1, sides 1 and 1 give -1. The list must hold at least two borders.
  return -borders[0]->GetSide() * borders[1]->GetSide();
}
int GetTurn(const VyrHybNewEdge& edge) {
  return GetTurn(edge.GetFaceBorders());
}

// Edges that say most about the right turn come first: those of many faces, exact ones, smooth ones, long ones.
bool SaysMore(VyrHybNewEdge* a, VyrHybNewEdge* b) {
  const double resolution = a->GetCells().GetResolution();
  const auto rank = [resolution](VyrHybNewEdge* edge) {
    const bool isPair = edge->GetFaceBorders().size() == 2;
    // False sorts before true, so a pair within the resolution comes before one with a larger gap
    // whatever their angles; the tag settles ties.
    return std::tuple(isPair, isPair && edge->GetGap() > resolution, isPair && edge->GetAngle() > kRazorBladeAngle,
                      isPair && edge->GetDegeneracy() == 2, edge->GetTag());
  };
  return rank(a) < rank(b);
}

}  // namespace

void VyrHybNewShell::AddFace(VyrHybNewFace* face, short orientation) {
  faces_.push_back(face);
  face->SetShell(this, orientation);
}

void VyrHybNewShell::Absorb(const VyrHybNewShell& other, short orientation) {
  for (VyrHybNewFace* face : other.faces_) {
    // Faces that have gone over to another shell may still be in the list and are skipped.
    if (face->GetShell() == &other) AddFace(face, static_cast<short>(face->GetOrientationInShell() * orientation));
  }
}

void VyrHybNewShell::RemoveFace(VyrHybNewFace* face) {
  std::erase(faces_, face);
}

bool VyrHybNewShell::AreCoherentAt(const VyrHybNewEdge& edge) {
  const VyrHybNewFace *const a = edge.GetHFace(1), *const b = edge.GetHFace(2);
  // Without a common shell the two orientations have nothing to do with each other.
  if (!a->GetShell() || a->GetShell() != b->GetShell()) return true;
  return a->GetOrientationInShell() * b->GetOrientationInShell() == GetTurn(edge);
}

bool VyrHybNewShell::Grow(VyrHybNewFace* first, int stamp) {
  bool isCoherent = true;
  first->Visit(stamp);
  AddFace(first, first->GetShell() ? first->GetOrientationInShell() : first->GetOrientationInInputShell());
  // The list serves as queue and grows inside the loop, hence the index instead of iterators.
  for (std::size_t i = 0; i < faces_.size(); ++i) {
    VyrHybNewFace* const face = faces_[i];
    for (const VyrHybNewFaceBounding* border : face->GetBorders()) {
      const VyrHybNewEdge& edge = *border->GetEdge();
      VyrHybNewFace* const other = edge.GetOtherFace(face);
      if (!other || other == face) continue;
      if (other->VisitFirst(stamp)) {
        // With face at -1 and a turn of -1 the neighbour gets 1.
        AddFace(other, static_cast<short>(face->GetOrientationInShell() * GetTurn(edge)));
      } else if (!AreCoherentAt(edge)) {
        isCoherent = false;
      }
    }
  }
  return isCoherent;
}

// Faces only hang together over edges between two of them. Where more meet, those that hang together elsewhere must lie
// in pairs on opposite sides.
bool VyrHybOrientation::Check(VyrHybNewFace* first, VyrHashTable<VyrHybNewFace>& reached,
                              VyrHashTable<VyrHybNewEdge>* problems) {
  const bool looksAtJunctions = first->GetCells().LeavesProblemsToTheEnd();
  VyrHashTable<VyrHybNewFace> faces;
  VyrHashTable<VyrHybNewEdge> edges;
  faces.Insert(first);
  for (int i = 1; i <= faces.Size(); ++i) {
    VyrHybNewFace* const face = faces.Get(i);
    for (const VyrHybNewFaceBounding* border : face->GetBorders()) {
      if (looksAtJunctions && border->GetEdge()->GetFaceBorders().size() > 2) edges.Insert(border->GetEdge());
      VyrHybNewFace* const other = border->GetEdge()->GetOtherFace(face);
      if (!other || other == face) continue;
      edges.Insert(border->GetEdge());
      faces.Insert(other);
    }
  }
  reached.Insert(faces);

  const auto getBorders = [&faces](const VyrHybNewEdge& edge) {
    const VyrHybNewEdge::Borders& all = edge.GetFaceBorders();
    Borders borders(all.begin(), all.end());
    // Borders on faces outside this group are left out, so an edge with three borders can still
    // count as a pair here.
    std::erase_if(borders, [&](const VyrHybNewFaceBounding* border) { return !faces.Contains(border->GetFace()); });
    return borders;
  };
  const auto getNumber = [&faces](const VyrHybNewFaceBounding* border) { return faces.Locate(border->GetFace()) - 1; };
  const auto settle = [&](const std::vector<VyrHybNewEdge*>& ordered, VyrHashTable<VyrHybNewEdge>* misfits) {
    TurnedGroups groups(faces.Size());
    std::vector<Borders> crowds;
    bool fits = true;
    for (VyrHybNewEdge* edge : ordered) {
      const Borders borders = getBorders(*edge);
      // Crowds wait until the pairs are joined, because later joins can still change the turns.
      if (borders.size() > 2 && borders.size() % 2 == 0) crowds.push_back(borders);
      if (borders.size() != 2) continue;
      if (groups.Join(getNumber(borders[0]), getNumber(borders[1]), GetTurn(borders))) continue;
      fits = false;
      if (misfits) misfits->Insert(edge);
    }
    return fits && std::ranges::all_of(crowds, [&](const Borders& crowd) {
             // Sides 1, 1, -1, -1 with unturned faces add up to 0 and fit; 1, 1, 1, -1 leave 2.
             return 0 == std::accumulate(crowd.begin(), crowd.end(), 0, [&](int sum, const auto* border) {
                      return sum + border->GetSide() * groups.GetTurn(getNumber(border));
                    });
           });
  };
  std::vector<VyrHybNewEdge*> ordered(edges.begin(), edges.end());
  // The yes or no does not depend on the order, so the sort is kept for the case where misfits are
  // wanted: an edge is blamed for contradicting those joined before it.
  if (settle(ordered, nullptr)) return true;
  if (problems) {
    std::ranges::sort(ordered, SaysMore);
    settle(ordered, problems);
  }
  return false;
}
