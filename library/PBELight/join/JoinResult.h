#pragma once
#include "VyrHashTable.h"
#include "VyrHybNewCell.h"

class JoinCells;
class JoinFindings;
class VyrExtHybAssemble;

// The fourth phase of a join: builds faces and shells of the result from the working copies. A face that nothing has
// touched is the input's own, any other is a new one.
class JoinResult {
public:
  // New faces are made in the working shell.
  JoinResult(JoinCells& cells, VyrShell* workingShell);

  // But for those at junctions.
  void RemoveTinyFaces(const VyrHashTable<VyrHybNewFace>& atJunctions);
  void MakeTopology();
  // Puts the faces into the body, in shells.
  void MakeDomains(VyrBody& result);
  void MarkCellsForHiddenSeam();
  const VyrListPtrVyrCell& GetRebuiltFaces() const { return rebuiltFaces_; }

private:
  // The face goes into the body of suppressed faces.
  void Suppress(VyrHybNewFace& face);
  void AddFacesToBody(VyrListPtrVyrCell faces, VyrBody* body);
  void KeepOrientation(VyrShell* shell);
  void DumpResultFaces(VyrKroOutput& out) const;

  JoinCells& cells_;
  JoinFindings& findings_;
  VyrExtHybAssemble& join_;
  VyrShell* const workingShell_;
  VyrListPtrVyrCell rebuiltFaces_;
};
