#pragma once
#include "VyrForward.h"

// What the sewing of a ribbon knows of a face that it cuts.
struct VyrFaceSplit {
  VyrBody* body;
  VyrShell* shell;
  short side;  // sense in which the sides of the cutting edges are read
  VyrFace* face;
  VyrListPtrVyrEdge* cuttingEdges = nullptr;  // with a side each: 1, -1, or 2 for one that does not count
  VyrRawCollint* edgeSides = nullptr;
  VyrListPtrVyrFace* facesToRemove = nullptr;
  bool forceRemoveCheck = false;
};

// Where the pieces go, and the edges that the split made.
struct VyrSortedPieces {
  VyrListPtrVyrFace kept, removed;
  VyrListPtrVyrFace untouched;  // no cutting edge bounds them
  VyrListPtrVyrFace undecided;
  VyrListPtrVyrEdge newEdges;
};

// Disconnects a face along the edges declared to cut it and sorts the pieces by the sides of these edges. A face that
// cannot be cut throws "TopOpInFilletTooLargeImpact_ERR_6100". The edge journal may be null.
void SplitFaceAndSort(VyrSoftwareConfiguration* configuration, const VyrFaceSplit& split, VyrKroJournalList* journal,
                      VyrKroJournalList* edgeJournal, VyrSortedPieces& pieces);
