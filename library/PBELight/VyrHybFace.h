#pragma once
#include <vector>

#include "VyrHybEdge.h"

// An input face as the ordered places of its edges. Each place knows the edge that stands there now, how it runs in its
// loop and on which side of it the face lies, and the input edge from which it descends.
class VyrHybFace : public VyrHybCell {
public:
  VYR_META_CLASS(VyrHybFace, VyrHybCell)
  VyrHybFace(VyrHybAssembleShell* owner, VyrFace* face, short orientation);
  ~VyrHybFace() override;

  void Discard(short notify) override;
  void Dump() override;
  short AddBody(VyrBody* body) override;
  int GetType() const override { return 2; }
  int GetAttributeKey() const override { return GetKey(); }
  static VyrHybFace* GetHybFace(const VyrCell* cell);
  static int GetKey();

  // True when the outer loop passes twice through a vertex.
  bool BuildEdges();

  // ---- Edges, from 1
  int GetNbEdges() const { return static_cast<int>(places_.size()); }
  VyrHybEdge* GetEdge(int i) const;
  int GetPosition(const VyrHybEdge* edge) const;
  VyrHybEdge* GetAncestor(const VyrHybEdge* edge) const;
  // 1, and nothing written, for an edge of another face.
  int GetSideAndLoopOrientation(const VyrHybEdge* edge, short& side, short& loopOrientation) const;
  // Takes the edge's place out and answers its position.
  int EdgeDeleted(const VyrHybEdge* edge);
  bool HasActiveEdge() const;
  bool HasNoMergedEdge() const;
  VyrHybEdge* GetFirstActiveNonBorderEdge() const;
  bool HasEdgeWithOriginalCell(const VyrCell* cell) const;
  // The input edge, when it has no other descendant in this face.
  VyrCell* GetAncestorCellIfUnique(const VyrHybEdge* edge) const;
  bool IsVertexCountUnbalanced() const;

  // ---- Changes
  // Puts the merged edge, and what it leaves of the old one, in the old one's place. True when the face would lie on
  // itself there.
  bool CutAnEdge(VyrHybEdge* old, VyrHybEdge* merged, short sense);
  // A loop of one closed edge gets a second vertex.
  void CutAMonoEdgeLoop(VyrHybEdge* edge);
  VyrHybEdge* MergeWithFace(VyrHybFace* other);
  // Shrinks them to a point and answers how many there were.
  int RemoveDegeneratedEdges(bool alsoShort);

  // ---- Folds
  bool HasSelfOverlappingEdges(double tolerance) const;
  bool HasMergeableEdges() const;
  // The two edges would lie on each other beyond their common vertex. `isSameArc` tells that they run between the same
  // two vertices.
  bool IsAutoIntersection(const VyrHybEdge* edge, const VyrHybEdge* piece, const VyrHybEdge::Common& common,
                          bool* isSameArc = nullptr) const;

  // ---- Orientation
  unsigned int GetShellNumber() const { return shellNumber_; }
  void SetShellNumber(unsigned int number) { shellNumber_ = number; }
  short GetOrientation() const { return orientation_; }
  // Two groups of faces have met at an edge.
  void JoinShells(VyrHybFace* other, const VyrHybEdge* across);
  // Turns this face, and those that hang on it, to fit the other one.
  void PropagateOrientation(const VyrHybFace* from, const VyrHybEdge* across);
  // Turns the faces of the shell to fit this one; false, with a warning, where they cannot.
  bool CheckSideCoherence(bool stopAtFirst, bool checkVisited);
  bool AreSidesCompatible(const VyrHybFace* other, const VyrHybEdge* own, const VyrHybEdge* theirs, int sense) const;

  // Stands for the face in the search for neighbours.
  VyrCartesianPoint* GetCenterPoint();
  VyrSurface* GetSurface(short* orientation = nullptr) const;
  // Of its border.
  VyrMathBox GetBox() const;

  // Makes the face of the result in the shell, with the edges that now stand in its loops.
  void BuildResultFace(VyrShell* shell);

private:
  struct Place {
    VyrHybEdge* edge;
    VyrHybEdge* ancestor;
    short loopOrientation, side;
  };
  struct Replacement;
  short GetSide(const VyrHybEdge* edge) const;
  void InsertPlace(int position, const Place& place, VyrPCurve* pcurve);
  bool FoldsOverNeighbour(VyrHybEdge* piece, VyrHybEdge*& sameArc) const;
  void WarnOfIncoherence(const VyrHybEdge& edge, const VyrHybFace& other) const;

  std::vector<Place> places_;
  unsigned int shellNumber_;
  short orientation_;
  VyrCartesianPoint* centerPoint_ = nullptr;
};
