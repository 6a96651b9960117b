#pragma once
#include <functional>
#include <utility>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrFlatModel.h"

// The places that two sets of plane faces with straight edges have in common. Corners near a cell of the other set and
// edges that meet are found first, each once, then edges that go through faces. Places near each other become one.
class VyrFlatNodes {
public:
  struct Operand {
    const VyrListPtrVyrFace& faces;
    const VyrBoxTree& faceTree;
    const VyrListPtrVyrEdge& edges;  // of faces that come near the other set
  };
  using Cell = VyrFlatModel::Cell;
  using Numbers = VyrFlatModel::Numbers;
  using Pairs = VyrFlatModel::Pairs;
  struct Node {
    VyrMathPoint point;
    Cell cells[2];
    double at[2] = {0, 0};          // from the start of an edge (0) to its end (1)
    int main = -1;                  // the node with which it has become one
    VyrFewList<Cell> further[2]{};  // cells without a common one
  };

  explicit VyrFlatNodes(double resolution);

  // False when a face is not plane, an edge not straight or joined over a wider gap than narrow tips have, or a cell is
  // in both sets. Nothing was found then.
  bool Find(const Operand& first, const Operand& second);

  // Counted from 0.
  int Size() const { return static_cast<int>(nodes_.size()); }
  const Node& operator[](int node) const { return nodes_[node]; }
  const VyrFlatModel (&GetModels() const)[2] { return models_; }
  // The node with which this one has become one; itself when it stands.
  int GetMain(int node) const;
  VyrContactSide GetSide(int node, int operand) const { return MakeSide(node, operand, nodes_[node].cells[operand]); }
  // On the further cells that an operand has there: it touches itself, or they are too near each other to be parted.
  std::vector<VyrContactSide> GetFurtherSides(int node, int operand) const;
  // Where an operand touches itself the node lies on further vertices of it.
  const VyrFewList<VyrVertex*>& GetTwins(int node, int operand) const;
  // The node as the cells of an operand have it: its places on both may lie a little apart.
  VyrMathPoint GetPointOn(int node, int operand) const;

  // On the cell or its border.
  bool IsOn(int operand, int node, const Cell& upper) const;
  Numbers GetFacesAt(int operand, int node) const;
  Numbers GetEdgesAt(int operand, int node) const;
  // With each two faces that have nodes in common, and with these, in rising order.
  using Visit = std::function<void(const std::pair<int, int>& faces, const std::vector<int>& nodes)>;
  void VisitShared(const Visit& visit) const;
  // The nodes on each edge, by their places there.
  using Along = std::vector<std::pair<double, int>>;
  std::vector<Along> FindAlongEdges(int operand) const;

  // Another one stands for it.
  void Replace(int node, int by) { nodes_[node].main = by; }
  // False when it stays as it is.
  bool ComeOn(int node, int operand, Cell cell);
  // An edge that lies on a face at one of two nodes, and beside it at the other one, lies on it between them: both come
  // on the face. False when there are none.
  bool MeetFacesAlongEdges();

private:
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
  int Add(const VyrMathPoint& point, int operand, const Cell& own, double ownAt, const Cell& other, double otherAt);
  void NoteOnCell(int node, int operand);
  // Edges, each with an edge (1) or a face (2) of the other operand that has a node in common with it: they meet there
  // only. In rising order.
  Pairs FindMet(int operand, int dimension) const;

  // Places that are apart by less than the resolution on one edge, or within two faces. False when there are none.
  bool UniteNear();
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
  void SetCells(int node, int operand, const Node& place);
  void TakeOverCrossings(int node, int operand);
  void MoveOnto(int node, int operand, const Cell& cell);
  VyrContactSide MakeSide(int node, int operand, const Cell& cell) const;

  const double resolution_;
  VyrFlatModel models_[2];
  VyrBoxTree edgeTrees_[2];
  std::vector<Node> nodes_;
};
