#pragma once
#include <set>
#include <utility>

#include "VyrChecker.h"

// Soundness of a whole body or of chosen cells: no faces that cross away from their common edges, no loop that crosses
// itself, and ends, p-curves and senses that fit. What is told of a previous body only saves time.
class VyrCheckerBody : public VyrChecker {
public:
  VYR_META_CLASS(VyrCheckerBody, VyrChecker)
  VyrCheckerBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrListPtrVyrCell* cells);

  // Checks these cells against the whole body. The list stays the caller's and lives until the run.
  void SetCellsToCheck(VyrListPtrVyrCell* cells);
  // 1 finds all faults, 0 may stop at the first.
  void SetExhaustiveCheck(unsigned char on);
  void SetPreviousValidBody(VyrBody* body);
  void AddCorrespondenceOldCellsNewCells(VyrListPtrVyrCell* old, VyrListPtrVyrCell* now);
  void AddInvariantSolidBlock(VyrListPtrVyrCell* faces);
  int RunOperator() override;
  // False as well when no run has come to its end.
  bool GetLogicalResult() override { return isSound_; }

private:
  void AskHost(int step, const VyrListPtrVyrCell& cells);
  void CheckVertex(VyrVertex* vertex);
  void CheckEdge(VyrEdge* edge);
  void CheckFace(VyrFace* face);
  void CheckLoops(VyrFace* face);
  void CheckShell(VyrShell* shell);
  // Each two faces are compared once, by their tags.
  void CheckTwins(const VyrListPtrVyrCell& faces, std::set<std::pair<unsigned, unsigned>>& known);
  void CheckWire(VyrWire* wire);
  void CheckWireCrossings(VyrWire* wire, const VyrCellHashTable& chosen);
  void CheckCrossings(const VyrListPtrVyrCell& chosen);
  bool DoShellsCrossAtEdges(VyrFace* a, VyrFace* b) const;
  // Answers whether the check may end here.
  bool Report(VyrCell* first, VyrCell* second, const char* fault,
              VyrCheckDiagnosis::Kind kind = VyrCheckDiagnosis::kOther);

  VyrListPtrVyrCell* cells_;
  bool isExhaustive_ = false;
  bool isSound_ = false;
};

// Without cells everything is checked.
VyrCheckerBody* VyrCreateBodyChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrListPtrVyrCell* cells);
