#pragma once
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "VyrExtHybAssemble.h"
#include "VyrHashTable.h"
#include "VyrHybFace.h"

// The classic shell join, for models of older levels. It first joins at the resolution, each face for itself, and then
// the outcome at the tolerance: vertices that are one place, edges around them, faces that are left alone, edges along
// the borders, and at last whole closed borders with each other.
class VyrHybAssembleShell : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybAssembleShell, VyrExtHybAssemble)
  VyrHybAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);
  ~VyrHybAssembleShell() override;

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
  // A body with one wire for each merged edge, null when there is none.
  VyrBody* GetAllMergedEdges() override;

  // ---- For the working copies, which tell themselves to the join and then belong to it
  int TakeCellNumber() { return cellCounter_++; }
  unsigned int TakeShellNumber() { return shellCounter_++; }
  // Number of faces that bear a shell number.
  int& GetShellSize(unsigned int number) { return shellSizes_[number]; }
  void AddHVertex(VyrHybVertex* vertex) { vertexChain_.emplace_back(vertex); }
  void AddHEdge(VyrHybEdge* edge) { edgeChain_.emplace_back(edge); }
  void AddHFace(VyrHybFace* face) { faceChain_.emplace_back(face); }
  // Points and curves that go at the end, unless something uses them by then.
  void KeepMade(VyrGeometry* made);
  // Something has merged.
  void CountChange() { ++changes_; }
  // True at the first call for each input edge.
  bool ReportsFirst(const VyrCell* edge) { return reportedEdges_.insert(edge).second; }

  double GetResolution() const { return resolution_; }
  bool IsWithNewAlgoFirstStep();
  bool IsWithWarningOnMergeVertices();
  // The face that stands for the copy after the first pass; null when it has become several.
  VyrFace* GetCurrentFace(const VyrHybFace* face);
  // Takes the body over.
  void AddToSuppressBody(VyrBody* body);
  void SuppressInListFace(VyrHybFace* face);
  // Tells in the journal that a face leaves the join.
  void ReportFace(const VyrHybFace* face, short current);
  // The body holds faces that lie on themselves; the error also shows where.
  [[noreturn]] void ThrowAutoIntersection(VyrBody* faces);
  void Dump();

private:
  bool IsFirstPassContext();
  void Advance(int inFirstPass, int otherwise);
  // One step of so many points, told piece by piece over the elements.
  class SpreadProgress;
  void DeleteHybTopo();
  void EmptyWorkingBody();
  void RunSteps();

  // Copies
  void MakeJoinFirstPass();
  void RunFirstPass();
  void MakeHybTopo();
  void ListFirstPassEdges();
  void CheckLocalJoin();
  void CheckHybTopo();
  void PrepareEdges(VyrHybFace& face);
  void DropFace(VyrHybFace* face);
  void TreatInvalidFaces(const std::vector<VyrHybFace*>& faces);
  void MergeEdgesOfDroppedFaces(const std::vector<std::pair<VyrHybEdge*, VyrHybEdge*>>& pairs,
                                const std::vector<VyrHybEdge::Common>& commons);
  void CheckResultingHybTopo();
  void WarnOnSharedCells();

  // Merges
  std::vector<VyrHybVertex*> CollectVertices();
  void MergeVertices();
  void MakeMergesAroundVx();
  void LinkRemainingFaces();
  class BorderMerger;
  void MergeBorders();

  // Result
  void MakeTopology();
  void MakeDomains();
  void BuildDomains(VyrBody* body, const VyrListPtrVyrCell& faces);
  VyrShell* OrientShell(VyrShell* shell);
  int FindFace(const VyrCellHashTable& among, VyrCell* face, const char* label);
  std::unique_ptr<VyrError> BuildRepeatedVertexError();
  void MakeReport();
  void ListMergedEdges();
  void MakeSimplify();
  void MakeConvexity();

  int newFirstStep_ = -1, warnsOnMergedVertices_ = -1;
  double resolution_ = 0;
  VyrHybCells faces_;
  std::vector<std::unique_ptr<VyrHybVertex>> vertexChain_;
  std::vector<std::unique_ptr<VyrHybEdge>> edgeChain_;
  std::vector<std::unique_ptr<VyrHybFace>> faceChain_;
  std::vector<VyrRef<VyrGeometry>> made_;
  VyrListPtrVyrEdge mergedEdges_;
  std::vector<VyrHybFace*> facesWithRepeatedVertex_;
  VyrCellHashTable firstPassFaces_, initialFaces_;
  VyrRawCollint firstPassSenses_, initialSenses_;
  VyrListPtrVyrCell newFaces_;
  VyrHybCells isolatedFaces_;
  VyrBody* firstPassResult_ = nullptr;
  bool firstPassDone_ = false;
  std::unordered_set<const VyrCell*> firstPassEdges_;  // inner ones made there
  VyrShell* resultShell_ = nullptr;
  unsigned int shellCounter_ = 1;
  std::unordered_map<unsigned int, int> shellSizes_;
  int cellCounter_ = 1;
  int changes_ = 0;
  std::unordered_set<const VyrCell*> reportedEdges_;
};
