#pragma once
#include <memory>
#include <vector>

#include "JoinFindings.h"
#include "JoinMerges.h"
#include "VyrEdgeCurve.h"
#include "VyrHashTable.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewVertex.h"

class VyrExtHybAssemble;
class VyrHybAssembleShellDebug;
class VyrHybNewFaceBounding;
class VyrHybNewShell;

// The working copies of a join as one value: a copy for each face, edge and vertex of the inputs, and those that the
// join makes itself. Each phase gets it from the one before, changes it and hands it on. It also holds what the copies
// must know of each other while they merge. A cell of the inputs leads to its copy as long as the copy stands for it.
class JoinCells {
public:
  explicit JoinCells(VyrExtHybAssemble& join);
  ~JoinCells();
  JoinCells(const JoinCells&) = delete;
  JoinCells& operator=(const JoinCells&) = delete;
  void Clear();

  // The options of the run, its factory and its switches for traces.
  VyrExtHybAssemble& GetJoin() const { return join_; }
  double GetResolution() const { return resolution_; }
  double GetParametricTolerance() const { return parametricTolerance_; }
  JoinMerges& GetMerges() { return merges_; }
  JoinFindings& GetFindings() { return findings_; }
  // Null unless a developer wants to watch.
  VyrHybAssembleShellDebug* GetDebug() const { return debug_.get(); }

  // ---- All copies in the order in which they were made, also those that were removed since
  const std::vector<std::unique_ptr<VyrHybNewVertex>>& GetVertices() const { return vertices_; }
  const std::vector<std::unique_ptr<VyrHybNewEdge>>& GetEdges() const { return edges_; }
  const std::vector<std::unique_ptr<VyrHybNewFace>>& GetFaces() const { return faces_; }
  int GetNbRemainingFaces() const;

  VyrHybNewVertex* CreateHVertex(VyrVertex* vertex);
  VyrHybNewEdge* CreateHEdge(VyrEdge* edge);
  VyrHybNewFace* CreateHFace(VyrFace* face, short orientation);
  VyrHybNewFace* CreateHFaceLike(const VyrHybNewFace& face);
  void AddHFaceBounding(std::unique_ptr<VyrHybNewFaceBounding> border);
  // A merged curve that no cell of the result uses goes at the end.
  void KeepMergedCurve(VyrEdgeCurve* curve) { mergedCurves_.emplace_back(curve); }

  VyrHybNewVertex* GetHVtx(const VyrVertex* vertex) const;
  VyrHybNewEdge* GetHEdge(const VyrEdge* edge) const;
  VyrHybNewFace* GetHFace(const VyrFace* face) const;
  VyrHybNewVertex* GetOrCreateHVtx(VyrVertex* vertex);
  void PutAttribute(VyrCell* cell, VyrHybNewCell* copy);
  void DeleteAttribute(VyrCell* cell);

  // A walk over the copies marks what it has met with a stamp of its own.
  int TakeStamp() { return ++stamp_; }
  // Somebody who walks over the copies asks whether one was removed meanwhile.
  void SetHCellRemovedStatus(bool on) { cellWasRemoved_ = on; }
  bool GetHCellRemovedStatus() const { return cellWasRemoved_; }
  // From then on a face that goes is a loss.
  void SetComplete(bool on) { isComplete_ = on; }
  void LogFaceDestruction(VyrHybNewFace* face);

  // ---- Shells
  // The faces of each group, turned to fit. A report when that cannot be.
  void CreateHybShells();
  // A new shell of all that hangs together with a face. False when its faces cannot be turned to fit.
  bool GrowShell(VyrHybNewFace* face);
  // Edges at which faces did not fit.
  VyrHashTable<VyrHybNewEdge>& GetEdgesWithOrientationProblem() { return misfits_; }
  void AddEdgeWithOrientationProblem(VyrHybNewEdge* edge) { misfits_.Insert(edge); }
  // Orientation is settled once, after all merges.
  bool LeavesProblemsToTheEnd() const;

  void Dump() const;
  void DumpAllKeptHEdges() const;

private:
  VyrExtHybAssemble& join_;
  const int attributeKey_;
  double resolution_ = 0, parametricTolerance_ = 0;
  std::vector<std::unique_ptr<VyrHybNewVertex>> vertices_;
  std::vector<std::unique_ptr<VyrHybNewEdge>> edges_;
  std::vector<std::unique_ptr<VyrHybNewFace>> faces_;
  std::vector<std::unique_ptr<VyrHybNewFaceBounding>> borders_;
  std::vector<std::unique_ptr<VyrHybNewShell>> shells_;
  std::vector<VyrRef<VyrEdgeCurve>> mergedCurves_;
  VyrHashTable<VyrHybNewEdge> misfits_;
  JoinMerges merges_;
  JoinFindings findings_;
  std::unique_ptr<VyrHybAssembleShellDebug> debug_;
  int stamp_ = 0;
  bool cellWasRemoved_ = false, isComplete_ = false;
};
