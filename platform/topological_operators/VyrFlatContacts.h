#pragma once
#include <map>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrFlatModel.h"

// What two sets of plane faces with straight edges have in common. Corners near a cell of the other set and edges that
// meet are found first, each once. What faces have in common is only looked up there, so that it ends at the same
// places for all neighbours, however the faces lie to each other.
class VyrFlatContacts {
public:
  struct Operand {
    const VyrListPtrVyrFace& faces;
    const VyrBoxTree& faceTree;
    const VyrListPtrVyrEdge& edges;  // of faces that come near the other set
  };
  using Cell = VyrFlatModel::Cell;
  // A straight piece between two nodes, in one cell of each operand, or in several where that touches itself.
  struct Piece {
    int nodes[2];
    int faces[2];  // that have it in common; of several pairs the first one
    bool isRim;    // of what two faces in one plane have in common
    VyrFewList<Cell> cells[2]{};
  };

  VyrFlatContacts(const Operand& first, const Operand& second, double resolution);

  // False when a face is not plane, an edge not straight or joined over a wider gap than narrow tips have, or a cell is
  // in both sets. Nothing was found then.
  bool Run();

  int GetNbNodes() const { return static_cast<int>(nodes_.size()); }
  // The node, counted from 0, with which this one has become one; itself when it stands.
  int GetMain(int node) const;
  const VyrMathPoint& GetPoint(int node) const { return nodes_[node].point; }
  VyrContactSide GetSide(int node, int operand) const { return MakeSide(node, operand, nodes_[node].cells[operand]); }
  // On the further cells that an operand has there: it touches itself, or they are too near each other to be parted.
  std::vector<VyrContactSide> GetFurtherSides(int node, int operand) const;
  // Where an operand touches itself the node lies on further vertices of it.
  const VyrFewList<VyrVertex*>& GetTwins(int node, int operand) const;
  // The node as the cells of an operand have it: its places on both may lie a little apart.
  VyrMathPoint GetPointOn(int node, int operand) const;
  const std::vector<Piece>& GetPieces() const { return pieces_; }
  VyrFace* GetFace(int operand, const Piece& piece) const { return models_[operand].faces[piece.faces[operand]].face; }
  // The cells of an operand in which a piece lies.
  VyrListPtrVyrCell GetSupports(int operand, const Piece& piece) const;

private:
  using Numbers = VyrFlatModel::Numbers;
  using Pairs = VyrFlatModel::Pairs;
  struct Node {
    VyrMathPoint point;
    Cell cells[2];
    double at[2] = {0, 0};          // from the start of an edge (0) to its end (1)
    int main = -1;                  // the node with which it has become one
    VyrFewList<Cell> further[2]{};  // cells without a common one
  };
  // The nearest cell to a corner so far, within its distance.
  struct Nearest {
    double distance;
    int number = -1;
    double at = 0;
  };

  bool HaveCommonVertices() const;
  void MeetCorners(const Pairs& edges);
  void MeetCornersAndEdges(const Pairs& edges);
  void CrossEdges(const Pairs& edges);
  Cell FindCellBeneath(int operand, int face, const VyrMathPoint& point) const;
  void MeetCornersAndFaces(int operand, const Pairs& edgesAndFaces);
  void CrossFaces(int operand, const Pairs& edgesAndFaces);
  int AddNode(const VyrMathPoint& point, int operand, const Cell& own, double ownAt, const Cell& other, double otherAt);
  void NoteOnCell(int node, int operand);
  // Edges, each with an edge (1) or a face (2) of the other operand that has a node in common with it: they meet there
  // only. In rising order.
  Pairs FindMet(int operand, int dimension) const;

  // Places that are apart by less than the resolution on one edge, or within two faces. False when there are none.
  bool UniteNearNodes();
  bool UniteOnEdge(int operand, int edge);
  bool UniteInPlaces();
  // Nodes come on further edges that pass them: of other faces where the operand touches itself, or of a face that is
  // too narrow there. False when there are none.
  bool MeetNearEdges(int operand);
  // Of cells that have nothing in common both stay when the nodes lie within so much of each other.
  bool Unite(int node, int other, double within);
  // Where a node is when it comes on one more cell; false when that lies apart, unless they `mayTouch`.
  bool AddCell(int operand, Node& place, const Cell& cell, bool mayTouch) const;
  // What is on a corner is on its edges and faces anyhow.
  void DropUpperCells(int operand, Node& place) const;
  // False when it stays as it is.
  bool ComeOn(int node, int operand, Cell cell);
  void SetCells(int node, int operand, const Node& place);
  void TakeOverCrossings(int node, int operand);
  void MoveOnto(int node, int operand, const Cell& cell);

  // On the cell or its border.
  bool IsNodeOn(int operand, int node, const Cell& upper) const;
  Numbers GetFacesAt(int operand, int node) const;
  Numbers GetEdgesAt(int operand, int node) const;

  // Calls `visit` with each two faces that have nodes in common, and with these, in rising order.
  template <class Visit>
  void VisitSharedNodes(Visit visit) const;
  void MakePieces();
  // Of two faces with more than two common nodes: those that follow each other on an edge of either face. Where the
  // faces lie on each other, there are as many as nodes.
  Pairs FindLinksAlongEdges(const std::pair<int, int>& faces, const std::vector<int>& nodes) const;
  void MakePiecesAlongLine(const std::pair<int, int>& faces, std::vector<int> nodes, const Pairs& alongEdges);
  void AddPiece(const std::pair<int, int>& faces, int start, int end, bool isRim);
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
  // An edge that lies on a face at one of two nodes, and beside it at the other one, lies on it between them: both come
  // on the face. False when there are none.
  bool MeetFacesAlongEdges();
  // The nodes on each edge, by their places there.
  using Along = std::vector<std::pair<double, int>>;
  std::vector<Along> FindNodesAlongEdges(int operand) const;
  // The edge of a face that runs from one node to the other, -1 for none.
  int FindEdgeBetween(int operand, int face, int start, int end) const;

  VyrContactSide MakeSide(int node, int operand, const Cell& cell) const;

  const Operand operands_[2];
  const double resolution_;
  VyrFlatModel models_[2];
  VyrBoxTree edgeTrees_[2];
  std::vector<Node> nodes_;
  std::vector<Piece> pieces_;
  std::map<std::array<int, 2>, int> piecesBetween_;
};
