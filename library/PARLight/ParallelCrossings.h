#pragma once
#include <vector>

#include "VyrRelimitRecords.h"
#include "VyrTopData.h"
#include "VyrUnfinishedBody.h"

// Working copies of raw parallels in one body, cut wherever two of them meet or one meets itself. What they have in
// common is then made of the same vertices, and an overlap has an edge of each piece between the same two. The copies
// leave the factory with this object, unless other bodies use them.
class ParallelCrossings {
public:
  // What two pieces have in common: a vertex, or a wire along both. A piece may meet itself.
  struct Contact {
    int pieces[2];
    VyrDomain* common;
  };

  // The data's journal gets the reports.
  ParallelCrossings(VyrGeoFactory* factory, const VyrTopData& data);

  void Copy(const std::vector<VyrRelimitPiece>& pieces);
  void CutAtContacts();
  // The end of one copy and the start of another one become one vertex, unless they lie far apart.
  void Connect(int from, int to, double reach);
  // Edges that run back to their own vertex, but not a full circle that is a piece by itself.
  void RemoveStrayLoops();

  VyrWire* GetCopy(int piece) const { return copies_[piece]; }
  int GetNbCopies() const { return static_cast<int>(copies_.size()); }
  const std::vector<Contact>& GetContacts() const { return contacts_; }

private:
  // So that each crossing is one of two edges.
  void PartLoopedEdges();
  bool IsAtLevel(int level) const;

  VyrGeoFactory* factory_;
  VyrTopData data_, silent_;
  VyrUnfinishedBody body_;
  std::vector<VyrWire*> copies_;
  std::vector<Contact> contacts_;
};
