#pragma once
#include "VyrForward.h"

// What one cell lies on without bounding it. Active links cut the support when it is disconnected, quiet ones only
// tell.
struct VyrLyingLink {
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
  explicit VyrLyingLinks(VyrCell* owner);
  ~VyrLyingLinks();
  VyrLyingLinks(const VyrLyingLinks&) = delete;
  VyrLyingLinks& operator=(const VyrLyingLinks&) = delete;

  // The same support and face again renew the first link.
  void Add(const VyrLyingLink& link);
  void Remove(VyrCell* support, VyrFace* seenFrom = nullptr);
  VyrLyingLink* Find(VyrCell* support, VyrFace* seenFrom = nullptr) const;
  // Quiet or active, at once for carrier and guest.
  void SetActive(VyrLyingLink* link, bool active);

  // Links of this cell, from 1 in the order of recording; null outside.
  int GetNbLinks() const;
  VyrLyingLink* GetLink(int i) const;

  // Appends the cells that lie on this one, each once.
  void GetGuests(VyrListPtrVyrCell& guests) const;
  bool HasActiveGuests() const;

private:
  VyrCell* owner_;
};

// The links follow every edit of the model.

// Each piece takes the links of the old cell; what lay on the old cell goes to the piece where it is.
void VyrCarryLinksToPieces(VyrCell* old, const VyrListPtrVyrCell& pieces);
// All links go to the survivor, doubles dropped.
void VyrCarryLinksToSurvivor(VyrCell* old, VyrCell* survivor);
// The copy lies on the same carriers. With `guests` the active guests of the original cut the copy too.
void VyrCarryLinksToCopy(VyrCell* original, VyrCell* copy, bool guests);
