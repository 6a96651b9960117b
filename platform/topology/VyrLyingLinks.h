#pragma once
#include <memory>

#include "VyrAssocTable.h"
#include "VyrBlockPool.h"
#include "VyrFewList.h"
#include "VyrForward.h"

// What one cell lies on without bounding it. Active links cut the support when it is disconnected, quiet ones only
// tell.
struct VyrLyingLink {
  VYR_IN_BLOCK_POOL()

  VyrCell* cell = nullptr;
  VyrCell* support = nullptr;
  // The face for which the link was declared, null for all.
  VyrFace* seenFrom = nullptr;
  // Use of the support edge: 1, -1, or 2 for both. Of a face on a face: the relative sense.
  short side = 2;
  // P-curve of an edge in a face, point on edge curve of a vertex on an edge.
  VyrGeometry* place = nullptr;
  // The edge that brought the vertex.
  VyrEdge* track = nullptr;
  // Where an edge that runs along another one begins and ends on it.
  VyrCell* endSupports[2] = {nullptr, nullptr};
  VyrPointOnEdgeCurve* endPoints[2] = {nullptr, nullptr};
  bool active = false;
};

// Ordered list of the links of one cell, with the way back from a carrier to its guests. Works on frozen cells and
// changes nothing in the model; a cell removed from the model has none.
class VyrLyingLinks {
public:
  VYR_IN_BLOCK_POOL()
  explicit VyrLyingLinks(VyrCell* owner) : owner_(owner) {}
  VyrLyingLinks(const VyrLyingLinks&) = delete;
  VyrLyingLinks& operator=(const VyrLyingLinks&) = delete;

  // The same support and face again renew the first link. What the link names is kept readable while it lives.
  void Add(const VyrLyingLink& link);
  void Remove(VyrCell* support, VyrFace* seenFrom = nullptr);
  VyrLyingLink* Find(const VyrCell* support, const VyrFace* seenFrom = nullptr) const;
  // For carrier and guest at once.
  void SetActive(VyrLyingLink* link, bool active);
  // Lets go on both sides.
  void RemoveAll();

  // Links of this cell, from 1 in the order of recording; null outside.
  int GetNbLinks() const { return static_cast<int>(links_.size()); }
  VyrLyingLink* GetLink(int i) const { return i >= 1 && i <= GetNbLinks() ? links_[i - 1].get() : nullptr; }

  // Appends the cells that lie on this one, each once.
  void GetGuests(VyrListPtrVyrCell& guests) const;
  bool HasActiveGuests() const { return activeGuests_ > 0; }

private:
  using Place = std::unique_ptr<VyrLyingLink>*;
  Place FindPlace(const VyrCell* support, const VyrFace* seenFrom);
  void Withdraw(Place link);
  static void CountParts(const VyrLyingLink& link, bool on);
  // Whether the owner lies on anything.
  void NoteGuest(bool isGuest);
  // On the carrier.
  void CountGuest(VyrCell* guest, int links, int active);
  void CountLinks(VyrCell* guest, int links);

  struct Guest {
    VyrCell* cell;
    int links;
  };
  VyrCell* owner_;
  VyrFewList<std::unique_ptr<VyrLyingLink>, 2> links_;
  VyrFewList<Guest, 2> guests_;
  std::unique_ptr<VyrAssocTable<int, VyrCell>> manyGuests_;  // takes the place of a long list
  int activeGuests_ = 0;
};

// In resolutions: how far an edge may get from the edge on which it lies. Parts stand off by just two of them quite
// often, and rounding must not tell that for one end of a strip and not for the other.
constexpr double kVyrAlongEdge = 2.02;

// Nothing but cells that wait for their removal holds it, or it waits itself: it will cut nothing any more.
bool VyrIsLeftOver(const VyrCell* cell);

// The links follow every edit of the model.

// Each piece takes the links of the old cell; what lay on the old cell goes to the piece where it is. Where the old
// cell stays for others, what cuts it cuts both.
void VyrCarryLinksToPieces(VyrCell* old, const VyrListPtrVyrCell& pieces, bool oldStays);
// All links go to the survivor, doubles dropped.
void VyrCarryLinksToSurvivor(VyrCell* old, VyrCell* survivor);
// The copy lies on the same carriers. With `guests` the active guests of the original cut the copy too.
void VyrCarryLinksToCopy(VyrCell* original, VyrCell* copy, bool guests);
