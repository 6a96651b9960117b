#pragma once
#include <vector>

#include "VyrFlexibleForward.h"
#include "VyrFlexibleOptions.h"
#include "VyrFlexiblePlusInputs.h"

// What one pass of the flexible-plus operator was given, and what its steps find out about the moved cells.
struct VyrFlexiblePass {
  // Faces that move together, and what lies around them. Images stand position by position.
  struct FaceSet {
    VyrListPtrVyrFace faces;
    VyrMathTransformation transfo;
    VyrListPtrVyrSurface surfaces;
    // Edges that follow the set: between its faces, and on its free border.
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrEdge edgeImages;
    VyrListPtrVyrFace adjacentFaces;
    VyrListPtrVyrVertex borderVertices;
    VyrListPtrVyrFace invariantBlock;  // touches neither border nor moved edge
  };
  // A chain of edges that move together, or one edge.
  struct EdgeSet {
    VyrListPtrVyrEdge edges;
    VyrMathTransformation transfo;
    bool mayStay = false;  // its borders, where their neighbours hold them
    bool isActive = true;
    VyrListPtr<VyrEdgeCurve> images;
    VyrListPtrVyrPointOnEdgeCurve starts;
    VyrListPtrVyrPointOnEdgeCurve ends;
    VyrListPtrVyrVertex innerVertices;
  };

  bool HasNewSurface(const VyrFace* face) const;
  // Null for a vertex without one.
  const VyrFlexibleVertexPoint* FindNewPoint(const VyrVertex* vertex) const;
  // Null for a face that no set moves.
  const FaceSet* FindFaceSet(const VyrFace* face) const;
  // Of all sets that still move.
  VyrListPtrVyrEdge GetMovedEdges() const;
  bool IsAtLevel(int level) const;
  bool IsHalfTurn(const VyrMathTransformation& transfo) const;

  VyrGeoFactory* factory = nullptr;
  VyrBody* body = nullptr;
  VyrSoftwareConfiguration* configuration = nullptr;
  double resolution = 0.0;

  // ---- Given
  std::vector<FaceSet> faceSets;
  std::vector<EdgeSet> edgeSets;
  bool edgesComeInSets = false;
  std::vector<VyrFlexibleVertexTransfo> vertexTransfos;
  std::vector<VyrFlexibleVertexPoint> newPoints;
  VyrTopHealInputs given;
  VyrListPtrVyrEdge borderBlocEdges;
  VyrFlexiblePlusOptions options;
  short invarFacesMode = 0;
  bool shellPerEdge = false;

  // ---- Found
  VyrListPtrVyrFace addedFaces;  // neighbours that slide along with the moved set
  VyrListPtrVyrFace invariantCandidates;
  VyrListPtrVyrEdge freeMovingEdges;
  VyrListPtrVyrEdge borderBlocImages;
  // Bodies and curves that only the run needs. What the result has taken over stays with it.
  VyrListPtrVyrGeometry intermediates;
};

// Leaves those edges in the pass that need a motion of their own, and lets invariant neighbours move along.
void ReduceMovedEdges(VyrFlexiblePass& pass);
void PruneWireEdges(VyrFlexiblePass& pass);
// Takes neighbours into the moved set whose surfaces the motion leaves as they are.
void ExtendFaceSetToInvariantFaces(VyrFlexiblePass& pass);

void ComputeImages(VyrFlexiblePass& pass);
void ComputeImagesWire(VyrFlexiblePass& pass);
// Instead of all that when a whole shell moves. The journal may be null.
void MoveWholeBody(const VyrFlexiblePass& pass, const VyrShell* shell, VyrKroJournalList* journal, VyrBody*& moved);
