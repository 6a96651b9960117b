#pragma once
#include <unordered_map>
#include <unordered_set>

#include "VyrFaceArrangement.h"
#include "VyrNarrowRegions.h"
#include "VyrSubstitution.h"
#include "VyrTagTable.h"

// Cuts one domain or face along all that active links declare on it: cutting vertices come into its border, then
// cutting edges take the place of the border stretches along which they run, then faces are parted along the edges
// inside them. The cutting cells themselves bound the pieces; they become barriers of the domain, and the links by
// which they have cut are dropped.
class VyrDisconnector {
public:
  // Cuts a whole domain.
  VyrDisconnector(VyrBody* body, VyrDomain* domain, VyrKroJournalList* journal);
  // Cuts one face of a shell. Without a shell the face is cut in every open domain that holds it, and its neighbours
  // keep their border.
  VyrDisconnector(VyrBody* body, VyrFace* face, VyrShell* shell, VyrKroJournalList* journal);

  void CutAtVertices();
  void ReplaceStretches();
  // Throws before the first face is replaced when segments cross.
  void PartFaces();

  // Pieces of a face that was parted or changed; the face itself when not.
  VyrListPtrVyrFace GetPieces(VyrFace* face) const;
  // Edges that the cut has brought into the border of faces, or cut in two.
  const VyrListPtrVyrEdge& GetNewEdges() const { return newEdges_; }

private:
  struct Cut {
    VyrCell* guest;
    VyrCell* support;
    VyrGeometry* place;
  };
  struct PartedFace;
  std::vector<PartedFace> FindPartedFaces();
  VyrListPtrVyrFace MakePieces(const PartedFace& parted, VyrNarrowRegions& narrow) const;
  // Cells with active links to cells of the scope; those on one support follow one another.
  std::vector<Cut> FindCuts() const;
  // An edge declared along another one with its ends cuts there, too.
  void AddEnds(const Cut& along, std::vector<Cut>& onVertices, std::vector<Cut>& onEdges) const;
  void TellNeighbours(const VyrTopology& support, VyrCell* barrier) const;
  // The guest bounds the scope from now on.
  void BecomeBarrier(const Cut& cut);
  // In the order in which the edge runs.
  std::vector<VyrSubstitution::Stop> FindStops(VyrEdge* edge, const std::vector<Cut>& cuts);
  // Corners with a place of their own in the cut do not become one with a near one.
  void CutEdge(VyrEdge* edge, const std::vector<Cut>& cuts, const VyrTagSet& corners);
  // Several vertices that cut at one place become one.
  void ReplaceVertex(VyrVertex* old, VyrVertex* by);
  // Edges between corners that have become this one: faces on both sides of the cut would hold together by them.
  void DropShrunkEdges(VyrVertex* vertex);
  VyrVertex* GetPresent(VyrVertex* vertex) const;
  void UniteEdges(const VyrNarrowRegions& narrow);
  void DropSpurs(const VyrListPtrVyrEdge& united);
  // Where neighbours without width went, both sides of a piece may have become one: nothing is left of it.
  void DropFoldedPieces(const std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>>& parted);
  // Gives them their own ways in the faces of the edge whose place several take.
  void LayBeside(const VyrEdge& old, VyrListPtrVyrEdge& edges);
  VyrListPtrVyrFace FindPinchedFaces() const;
  // Edges that have taken the place of two sides of a face: it has no width there.
  std::vector<std::pair<VyrFace*, VyrListPtrVyrEdge>> FindFolds() const;

  VyrBody* body_;
  VyrTopology* scope_;     // what is cut
  VyrDomain* owner_;       // what remembers the cut; null for a free face
  bool isInBody_ = false;  // with other domains that may share its cells
  VyrSubstitution borders_, faces_;
  std::unordered_map<const VyrEdge*, VyrListPtrVyrEdge> piecesOfEdges_;
  std::unordered_map<const VyrFace*, VyrListPtrVyrFace> piecesOfFaces_;
  std::unordered_map<VyrVertex*, VyrVertex*> heirs_;  // of replaced vertices
  std::unordered_map<const VyrVertex*, int> cutsAt_;  // edges
  std::vector<VyrVertex*> pinches_;                   // at which several edges were cut
  std::unordered_set<const VyrCell*> barriers_;       // that this cut has brought
  VyrListPtrVyrEdge newEdges_;
  std::vector<VyrEdge*> folds_;   // in place of several edges
  bool mayHaveStretches_ = true;  // cuts at vertices bring no edge onto another one
};
