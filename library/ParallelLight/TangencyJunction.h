#pragma once
#include "ParallelJunction.h"
#include "VyrBody.h"
#include "VyrExtrapParTangencyTool.h"
#include "VyrTopData.h"

// Guides and pieces are the caller's, and a piece may be replaced; all else goes with the junction.
struct VyrExtrapParTangencyTool::Junction {
  Junction(VyrGeoFactory* f, VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal);
  ~Junction();
  Junction(const Junction&) = delete;
  Junction& operator=(const Junction&) = delete;

  bool IsAtLevel(int level) const;
  VyrVertex* GetEnd(int side) const { return GetJunctionVertex(pieces[side], side); }
  bool IsOnePiece() const { return pieces[0]->GetDomain(1) == pieces[1]->GetDomain(1); }
  // What is cut where the sides meet, and the end (1 start, 2 end) from which they first meet.
  VyrBody* GetRetained(int side) const { return extensions[side] ? extensions[side] : pieces[side]; }
  int GetFirstEnd(int side) const;
  // Of the crossings the one that lies on the shortest way from end to end.
  VyrMathPoint FindShortestWay() const;
  // Null when they have nothing in common; an error counts as that.
  VyrBody* Intersect(VyrBody* a, VyrBody* b, bool isReported = true);
  // The journal tells that it is gone.
  void DropExtension(int side);
  void DropGap();

  VyrGeoFactory* const factory;
  const double resolution;
  VyrTopData silent, reporting;

  VyrBody** guides = nullptr;
  VyrBody** pieces = nullptr;
  VyrLaw** mappings[2] = {nullptr, nullptr};
  int* twists = nullptr;

  // Ends of the guides, and how far apart they are; 0 for a law that varies.
  VyrMathPoint guideEnds[2];
  double guideGap = 0;
  // Both share a vertex.
  bool areConsecutive = true;
  bool isConstant = true;
  double distance = 0;

  bool extends[2] = {false, false};
  // The other side goes on too when this one meets nothing.
  bool triesOtherSide = false;
  // Without a limit it is -1.
  double extensionLength = -1;
  VyrBody* extensions[2] = {nullptr, nullptr};
  VyrBody* crossing = nullptr;
  // Where each side is cut when the sides meet across a gap.
  VyrBody* gapBodies[2] = {nullptr, nullptr};
  VyrBody* results[2] = {nullptr, nullptr};
  // Wires of pieces that were built anew.
  VyrListPtrVyrDomain discarded;
};
