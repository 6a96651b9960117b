#pragma once
#include <memory>

#include "VyrHashTable.h"
#include "VyrHybNewCell.h"
#include "VyrKroDiagnosis.h"
#include "VyrRef.h"

class JoinCells;
class VyrExtHybAssemble;

// What a join tells of places that it could not join or is not sure of: warnings, errors, and the faces that it has
// left out for them.
class JoinFindings {
public:
  explicit JoinFindings(JoinCells& cells);
  // Bodies of faces that were left out and that nobody has taken leave the factory.
  void Clear();

  // Doubtful results are to be told.
  bool IsWarningWanted() const;
  // The edge was taken apart, or is one on which the join has to stop.
  void AppendEdgeForWarningBody(VyrHybNewEdge* edge);
  void AppendEdgeForErrorBody(VyrHybNewEdge* edge);
  void WarnOfDisassembledEdges();
  // Two faces of one surface that are joined with each other and lie on one another: one of them is too many, and its
  // neighbours may have stayed open for it.
  void WarnOfDoubleFaces();
  [[noreturn]] void ThrowForMobiusReason();
  // Throws, or keeps bodies of the faces for the results where the join is to go on. Says nothing of faces that are
  // wanted in a body of their own.
  void TellDiscardedFaces(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& edges, const char* key);
  VyrListPtrVyrBody TakeBodiesOfDiscardedFaces();

  void WarnOfSharedCells();
  // After all merges.
  void CheckUnmergedEdges();
  // Merged edges with three faces or more, when none comes new any more.
  void WarnOfJunctions();

  // ---- Faces that keep a shell from being built
  // The border of the face passes a vertex too often for a simple loop.
  void AddSuspect(VyrHybNewFace* face) { suspects_.Insert(face); }
  // Those, and faces that fold back onto their neighbour.
  VyrHashTable<VyrHybNewFace> FindCulprits() const { return SearchCulprits().faces; }
  // Null when there are none.
  std::unique_ptr<VyrError> MakeErrorOfCulprits() const;

private:
  // Bodies for a finding: edges, with the faces beside them.
  struct Shown {
    bool IsEmpty() const { return !faces.Size() && !edges.Size(); }
    VyrListPtrVyrBody faces, edges;
  };
  struct Culprits {
    VyrHashTable<VyrHybNewFace> faces;
    VyrListPtrVyrCell touchingThemselves, foldedFaces, folds;
  };

  const char* GetJunctionKey() const;
  void WarnOfAmbiguousVertices();
  // Shows faces first, then the inputs that they come from and the edges.
  VyrRef<VyrKroDiagnosis> MakeDiagnosisWithInputs(const char* key, const VyrListPtrVyrCell& faces,
                                                  const VyrListPtrVyrCell& edges, VyrListPtrVyrBody& faceBodies);
  Culprits SearchCulprits() const;

  JoinCells& cells_;
  VyrExtHybAssemble& join_;
  VyrHashTable<VyrHybNewFace> suspects_;
  Shown warned_, refused_;
  VyrListPtrVyrBody bodiesOfDiscardedFaces_;
};
