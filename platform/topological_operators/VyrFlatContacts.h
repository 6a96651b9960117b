#pragma once
#include <map>
#include <utility>
#include <vector>

#include "VyrFlatNodes.h"

// What two sets of plane faces with straight edges have in common. The places are found first; what faces have in
// common is only looked up there, so that it ends at the same places for all neighbours, however the faces lie to each
// other.
class VyrFlatContacts {
public:
  using Cell = VyrFlatModel::Cell;
  // A straight piece between two nodes, in one cell of each operand, or in several where that touches itself.
  struct Piece {
    int nodes[2];
    int faces[2];  // that have it in common; of several pairs the first one
    bool isRim;    // of what two faces in one plane have in common
    VyrFewList<Cell> cells[2]{};
  };

  explicit VyrFlatContacts(double resolution);

  // False when the places tell nothing, as where a face is not plane.
  bool Run(const VyrFlatNodes::Operand& first, const VyrFlatNodes::Operand& second);

  const VyrFlatNodes& GetNodes() const { return nodes_; }
  const std::vector<Piece>& GetPieces() const { return pieces_; }
  VyrFace* GetFace(int operand, const Piece& piece) const { return models_[operand].faces[piece.faces[operand]].face; }
  // The cells of an operand in which a piece lies.
  VyrListPtrVyrCell GetSupports(int operand, const Piece& piece) const;

private:
  using Numbers = VyrFlatModel::Numbers;
  using Pairs = VyrFlatModel::Pairs;

  void MakePieces();
  // Of two faces with more than two common nodes: those that follow each other on an edge of either face. Where the
  // faces lie on each other, there are as many as nodes.
  Pairs FindLinksAlongEdges(const std::pair<int, int>& faces, const std::vector<int>& nodes) const;
  void MakePiecesAlongLine(const std::pair<int, int>& faces, std::vector<int> nodes, const Pairs& alongEdges);
  void AddPiece(const std::pair<int, int>& faces, int start, int end, bool isRim);
  // The edge of a face that runs from one node to the other, -1 for none.
  int FindEdgeBetween(int operand, int face, int start, int end) const;
  void AddSupport(Piece& piece, int operand, const Cell& cell) const;
  // Where an edge passes a corner within the resolution, both ways round between them are there: the straight one
  // stays. Where an operand goes through the other one there, both are one way over its node; true when there are such.
  bool SettleDetours();
  // Whether the node lies on an edge with ends clear of the other operand's face, on both sides of it, or in a corner
  // with such faces.
  bool PassesThrough(int node) const;
  bool ComeOnAll(int node, const Piece& piece);
  // Where an operand touches itself, a piece inside one of its faces passes a node of other ones: that comes on the
  // face, too. False when there is none.
  bool MeetTouchedFaces();
  // Nodes on an edge between the ends of a piece that runs along it come on all of its cells. False when there are
  // none.
  bool MeetAlongEdges();

  const double resolution_;
  VyrFlatNodes nodes_;
  const VyrFlatModel (&models_)[2];  // of the nodes
  std::vector<Piece> pieces_;
  std::map<std::array<int, 2>, int> piecesBetween_;
};
