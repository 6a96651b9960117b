#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "VyrExtHybAssemble.h"
#include "VyrFewList.h"
#include "VyrHashTable.h"
#include "VyrHybAssembleShellDebug.h"
#include "VyrHybNewEdge.h"
#include "VyrHybPotentialMerge.h"

class VyrHybNewFaceBounding;
class VyrHybNewShell;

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

  // ---- For the working copies
  VyrHybNewVertex* CreateHVertex(VyrVertex* vertex);
  VyrHybNewEdge* CreateHEdge(VyrEdge* edge);
  VyrHybNewFace* CreateHFace(VyrFace* face, short orientation);
  VyrHybNewFace* CreateHFaceLike(const VyrHybNewFace& face);
  void AddHFaceBounding(std::unique_ptr<VyrHybNewFaceBounding> border);
  VyrHybNewVertex* GetHVtx(const VyrVertex* vertex) const;
  VyrHybNewEdge* GetHEdge(const VyrEdge* edge) const;
  VyrHybNewFace* GetHFace(const VyrFace* face) const;
  VyrHybNewVertex* GetOrCreateHVtx(VyrVertex* vertex);
  void PutAttribute(VyrCell* cell, VyrHybNewCell* copy);
  void DeleteAttribute(VyrCell* cell);
  void SetHCellRemovedStatus(int on) { cellWasRemoved_ = on != 0; }
  int GetHCellRemovedStatus() const { return cellWasRemoved_; }
  void LogFaceDestruction(VyrHybNewFace* face);
  void AddEdgeWithOrientationProblem(VyrHybNewEdge* edge) { misfits_.edges.Insert(edge); }
  void SetHasMerged() { hasMerged_ = true; }
  // A merged curve that no cell of the result uses goes at the end.
  void KeepMergedCurve(VyrEdgeCurve* curve) { mergedCurves_.emplace_back(curve); }
  // Null unless a developer wants to watch.
  VyrHybAssembleShellDebug* GetDebug() const { return debug_.get(); }
  void SetAmbiguousVertexMet() { ambiguousVertexMet_ = true; }

  double GetResolution() const { return resolution_; }
  double GetParametricTolerance() const { return parametricTolerance_; }
  // At the tolerance of the join (1) or at the resolution (0), with or without the tests that a single pair needs.
  VyrHybMergeFilters& GetOrCreateMergeFilter(short atTolerance, short moreTest);
  bool IsLocalJoinActive() const { return GetCellsToMergeMode() && GetCellsToMerge().Size(); }

  // Edges of one input shell are only merged when that is wanted.
  bool ObjectionForMerge(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const;
  void AddMergeAttempt(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2);
  bool LocateMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const;
  void RemoveMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2);
  // Two edges that came out of one are not merged again.
  void AddDisassembledCouple(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2);
  bool BelongToDisassembledEdges(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const;
  // A new edge inherits the couples of another one that it was merged from and taken apart to.
  void EdgeMergedAndUnmerged(const VyrHybNewEdge* old, VyrHybNewEdge* now);
  // Also when they have been merged within the tolerance before; older levels left such edges alone.
  bool MergesEdgesWithGap() const;
  void PropagateMergeFromVertices(VyrHybNewEdge& edge, VyrHybMergeFilters& filter);
  int TakeStamp() { return ++stamp_; }
  // A new shell of all that hangs together with a face. False when its faces cannot be turned to fit.
  bool GrowShell(VyrHybNewFace* face);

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

  // ---- What a finding shows
  void StoreSuppressedFaces(VyrFace* face);
  // Another body for the results.
  void AddBodyFromSuppressedFaces(VyrBody* body) { bodiesOfSuppressedFaces_.Append(body); }
  // The edge was taken apart, or is one on which the join has to stop.
  void AppendEdgeForWarningBody(VyrHybNewEdge* edge);
  void AppendEdgeForErrorBody(VyrHybNewEdge* edge);
  // Doubtful results are to be told.
  bool IsWarningWanted() const;
  // Orientation is settled once, after all merges.
  bool LeavesProblemsToTheEnd() const;
  [[noreturn]] void ThrowForMobiusReason();

private:
  using Edges = VyrHashTable<VyrHybNewEdge>;
  using Faces = VyrHashTable<VyrHybNewFace>;
  // Pairs of edges, in either order: each edge knows its younger partners by their tags, in rising order.
  class Couples {
  public:
    bool IsEmpty() const { return partners_.empty(); }
    void Insert(const VyrHybNewEdge* a, const VyrHybNewEdge* b);
    bool Contains(const VyrHybNewEdge* a, const VyrHybNewEdge* b) const;
    void Remove(const VyrHybNewEdge* a, const VyrHybNewEdge* b);
    void RemoveAll() { partners_.clear(); }

  private:
    std::vector<VyrFewList<int>> partners_;  // by the tag of the elder edge
  };

  // Shells whose faces cannot be turned to fit each other, and the edges at which that was seen.
  struct Misfits {
    Edges edges;
    Faces faces;
  };
  // Bodies for a finding: edges, with the faces beside them.
  struct Shown {
    bool IsEmpty() const { return !faces.Size() && !edges.Size(); }
    VyrListPtrVyrBody faces, edges;
  };
  // Edges of the result that the join has made of several.
  struct MergedEdges {
    VyrHashTable<VyrEdge> withNewCurve, withKeptCurve;
    VyrRef<VyrBody> fastResult;  // its merged edges are listed when somebody asks
  };

  void SetUnsetOptions();
  void RunSteps();
  void MergeCells();
  void CleanUp();
  void Advance(int progress);

  // ---- Working copies of the inputs
  void MakeHybTopo();
  // Edges and vertices are made in the given order of the bodies.
  void CreateHybCells(const VyrListPtrVyrBody& order);
  // True when the bodies have cells in common.
  bool CreateHybFaces(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrBody& order);
  void MarkInitialEdges();
  void MarkLocalJoin();
  void CreateHybShells();
  void CheckHybTopo();
  int GetNbRemainingFaces() const;
  // Throws unless each group holds vertices alone, or edges alone.
  void CheckMatchingCells() const;
  std::vector<std::vector<VyrHybNewVertex*>> FindMatchingVertices();

  // ---- Merging
  void MergeVertices(VyrHybMergeFilters& filter);
  std::vector<VyrHybNewVertex*> MergeMatchingVertices();
  void MergeNearVertices(VyrHybMergeFilters& filter, const std::vector<VyrHybNewVertex*>& vertices);
  // In their order along the longest side of the model.
  std::vector<VyrHybNewVertex*> SelectVertices(VyrHybMergeFilters& filter);
  void PropagateMergeFromVertex(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, int stamp, bool onlySimple,
                                bool leavesDoubtful);
  VyrHybNewEdge* MergeAround(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, bool onlyTangent,
                             bool leavesDoubtful);
  void MergeEdges();
  void MergeEdgesWithTol(VyrHybMergeFilters& filter, int progress);
  // Pairs with at least one edge after the first `known` ones.
  void IdentifyPotentialMerges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list, std::size_t known,
                               VyrKroProgressBar* progress = nullptr);
  int CountPieces(VyrHybNewEdge& edge, const VyrMathBox& model, int nbVertices) const;
  void ProposeMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybMergeFilters& filter,
                    VyrHybPotentialMerge::List& list);
  // ---- Merging at older levels
  void IdentifyMergesOfNewEdges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list, std::size_t known);
  // Of faces near each other that take part in the join.
  template <class Use>
  void ForEachPairOfFaces(Use use);
  void IdentifyMergesOfFaces(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list);
  void MergeEdgesOfFaces(VyrHybMergeFilters& filter, int progress);
  void MergeWithBestPartner(VyrHybNewEdge* edge, const VyrHybNewFace& face, VyrHybMergeFilters& filter);
  void TreatAutoMergingFaces(const Faces& faces, const Edges& edges);
  void CleanBorders();
  void Regularize();
  void CollapseShortEdges();
  void KeepScrapsAttached(Edges& small) const;
  void CloseHoles(const Edges& small);

  // ---- Orientation
  enum Blame { kUnorientableSkin, kFoldedEdge };
  void AnalyzeOrientation();
  void AnalyzeOrientationAtOnce();
  void CheckOrientability(bool findProblems);
  void SolveEdgesWithProblems();
  void SolveSharpEdges();
  void SolveOrientationProblems(std::vector<VyrHybNewEdge*> edges, Blame blame);
  void TakeApart(VyrHybNewEdge& edge);
  void ChooseFacesToDiscard(const VyrHybNewEdge& edge, Faces& discarded) const;

  // ---- Result
  void RemoveTinyFaces();
  void MakeTopology();
  void Suppress(VyrHybNewFace& face);
  void MakeDomains();
  void AddFacesToBody(VyrListPtrVyrCell faces, VyrBody* body);
  void KeepOrientation(VyrShell* shell);
  void CreateVolumesFromClosedShells();
  void MarkCellsForHiddenSeam();
  void DumpFaces();
  void DumpResultFaces(VyrKroOutput& out) const;

  // ---- Fast run
  bool IsFastRunAllowedByOptions();
  bool FoldsBack(const VyrListPtrVyrBody& inputs);
  void ListMergedEdgesOf(const VyrBody* body);

  // ---- Journal
  void MakeReport();
  void ReportInnerEdge(const VyrHybNewEdge& edge, VyrKroJournalList& report);
  void ReportSeams(VyrKroJournalList& report);
  void ReportVertices(VyrKroJournalList& report);
  void ReportBorder(const VyrHybNewEdge& edge, VyrKroJournalList& report);
  void ReportLostFaces(VyrKroJournalList& report);
  bool CheckInputFace(const VyrFace* face, const VyrBody* body) const;

  // ---- Finish
  void ListMergedEdges();
  VyrListPtrVyrEdge GetMergedEdges() const;
  void Simplify();
  void SimplifyBody(VyrBody* body);
  VyrCellHashTable FindFacesToSimplify(const VyrBody* body) const;
  static VyrCellHashTable FindEdgesBetweenTwo(const VyrCellHashTable& faces);
  static void FollowSimplification(const VyrKroJournalList& journal, VyrHashTable<VyrEdge>& edges);
  void SplitByConvexity();

  // ---- Findings
  void CheckUnmergedEdges();
  void WarnOfSharedCells();
  void WarnOfJunctions(const char* key);
  void WarnOfAmbiguousVertices(const char* key);
  void WarnOfDisassembledEdges();
  // Shows faces first, then the inputs that they come from and the edges.
  VyrRef<VyrKroDiagnosis> MakeDiagnosisWithInputs(const char* key, const VyrListPtrVyrCell& faces,
                                                  const VyrListPtrVyrCell& edges, VyrListPtrVyrBody& faceBodies);
  void TellDiscardedFaces(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& edges, const char* key);
  void ForgetFindings();
  // Faces that touch themselves, and those that fold back onto their neighbour.
  struct Culprits {
    Faces faces;
    VyrListPtrVyrCell touchingThemselves, foldedFaces, folds;
  };
  Culprits FindCulprits() const;
  // Null when there are none.
  std::unique_ptr<VyrError> MakeErrorOfCulprits();

  std::vector<std::unique_ptr<VyrHybNewVertex>> vertices_;
  std::vector<std::unique_ptr<VyrHybNewEdge>> edges_;
  std::vector<std::unique_ptr<VyrHybNewFace>> faces_;
  std::vector<std::unique_ptr<VyrHybNewFaceBounding>> borders_;
  std::vector<std::unique_ptr<VyrHybNewShell>> shells_;
  int attributeKey_;
  double resolution_ = 0;
  double parametricTolerance_ = 0;
  std::unique_ptr<VyrHybMergeFilters> filters_[4];
  int progress_ = 0;
  int stamp_ = 0;
  bool cellWasRemoved_ = false;
  bool copiesAreComplete_ = false;  // from here on a face that goes is a loss
  bool hasMerged_ = false, ambiguousVertexMet_ = false;
  Misfits misfits_;
  Faces facesToSearch_, facesAtJunctions_;
  Shown warned_, refused_;
  VyrListPtrVyrBody bodiesOfSuppressedFaces_;
  MergedEdges merged_;
  VyrListPtrVyrCell rebuiltFaces_;
  Couples attempts_, disassembled_;
  std::vector<VyrRef<VyrEdgeCurve>> mergedCurves_;
  VyrHybPotentialMerge::List coincidentEdges_;
  std::map<VyrEdge*, VyrListPtrVyrEdge> convexityPieces_;
  VyrShell* workingShell_ = nullptr;
  std::unique_ptr<VyrHybAssembleShellDebug> debug_;
};
