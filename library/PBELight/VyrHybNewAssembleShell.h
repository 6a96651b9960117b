#pragma once
#include <memory>

#include "VyrExtHybAssemble.h"
#include "VyrHybPotentialMerge.h"

class JoinCells;
class JoinResult;
class JoinSeams;

// The new shell join: many sheets in, one body out. Every face, edge and vertex of the inputs gets a working copy.
// Vertices within the tolerance become one, edges that run together become one between their faces, the faces are
// turned to fit each other, and the result is built from what remains. Faces that nothing has touched are the inputs'
// own.
class VyrHybNewAssembleShell : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybNewAssembleShell, VyrExtHybAssemble)
  VyrHybNewAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                         unsigned char fullAuthorised);
  ~VyrHybNewAssembleShell() override;

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
  int RunPolyOperator() override;
  // What the join knows of an earlier run; null until somebody wants it.
  VyrTopJoinContextForFastRun* GetNoCreateTopJoinContextForFastRun();
  VyrTopJoinContextForFastRun* GetOrCreateTopJoinContextForFastRun();
  VyrContextForFastRun* GetOrCreateContextForFastRun() override { return GetOrCreateTopJoinContextForFastRun(); }
  VyrFastRunStatus PrepareOrExecuteFastRun() override;
  // A body with one wire for each merged edge, null when there is none.
  VyrBody* GetAllMergedEdges() override;
  // What became of an edge of an input body, seen from one of its faces; the working copies must have been kept.
  void GetImageEdgesFromInitialEdge(VyrEdge* edge, VyrBody* body, VyrFace* face, VyrListPtrVyrEdge& images);
  void DumpAllKeptHEdges();

  // ---- Coincident edges of the inputs, without a join
  // The progress is told of the search; it is the caller's.
  void IdentifyCoincidentEdges(VyrKroProgressBar* progress = nullptr);
  const VyrHybPotentialMerge::List& GetCoincidentEdges() const { return coincidentEdges_; }
  // Appends a record for each pair of input bodies that share an edge, but for those registered in the filter. Whoever
  // takes the records deletes them.
  void FillCoincidenceForSharedEdges(const VyrHybMergeFilters& filter, VyrListPtrVyrCEFCoincidentEdges& records) const;
  // Merges what the filter allows and gives one new body for each input, cut along the merged edges, which are listed.
  void CutInputsOnMergedAreas_BridgeForCEF(VyrHybMergeFilters& filter, VyrListPtrVyrBody& bodies,
                                           VyrListPtrVyrCell& sharedEdges);

private:
  bool HasOptionsOfExactJoin();
  void SetUnsetOptions();
  void RunSteps();
  std::unique_ptr<JoinResult> MakeResult(bool holdsSunk);
  // Answers the faces that end at junctions of several.
  VyrHashTable<VyrHybNewFace> MergeCells(bool holdsSunk);
  VyrShell* CreateWorkingShell();
  bool CreateVolumesFromClosedShells();
  void CleanUp();
  bool CheckInputFace(const VyrFace* face, const VyrBody* body) const;

  // ---- Fast run
  bool IsFastRunAllowedByOptions();
  bool FoldsBack(const VyrListPtrVyrBody& inputs);

  std::unique_ptr<JoinCells> cells_;
  std::unique_ptr<JoinSeams> seams_;
  bool joinsWalls_ = false;       // also with gaps, since solids are wanted and nothing else was said
  VyrRef<VyrBody> resultToList_;  // made another way: its merged edges are listed when somebody asks
  VyrHybPotentialMerge::List coincidentEdges_;
};
