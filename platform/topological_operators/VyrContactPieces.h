#pragma once
#include <map>
#include <utility>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrContactOperands.h"
#include "VyrContactPiece.h"
#include "VyrFewList.h"

// What two operands have in common between the nodes, each piece once, counted from 0. Knows the rims of the regions in
// which faces coincide, however their pieces are cut.
class VyrContactPieces {
public:
  using Piece = VyrContactPiece;
  // By the number of a piece: where it is cut, and at which node.
  using Cuts = std::map<int, std::vector<std::pair<double, int>>>;

  VyrContactPieces(const VyrContactOperands& operands, VyrContactNodes& nodes, double resolution)
      : operands_(operands), nodes_(nodes), resolution_(resolution) {}

  // Its number, or that of the one that is there already.
  int Add(Piece piece);
  // What is known to be no other one.
  void Append(const Piece& piece) { pieces_.push_back(piece); }
  // A part of one that is there: on the same rims.
  void AppendPart(const Piece& part, int whole);
  // The first face lies on the second one, and the piece is on the border of what they have in common.
  void NoteRim(const VyrFace& first, const VyrFace& second, int piece);
  // One list for each pair of faces.
  const std::map<std::pair<int, int>, std::vector<int>>& GetRims() const { return rims_; }

  std::size_t size() const { return pieces_.size(); }
  auto begin() { return pieces_.begin(); }
  auto end() { return pieces_.end(); }
  auto begin() const { return pieces_.begin(); }
  auto end() const { return pieces_.end(); }
  Piece& operator[](std::size_t i) { return pieces_[i]; }
  const Piece& operator[](std::size_t i) const { return pieces_[i]; }

  // Without those that were dropped.
  std::vector<VyrFewList<int>> FindAtNodes() const;
  std::vector<int> CountAtNodes() const;
  // Beside the edge there that has most, 2 at least: so many pieces may meet.
  int CountFacesAt(int node) const;
  // Without those of a third face at an edge, or past one that only touches: 1 where the section breaks off.
  std::vector<int> CountUsualAtNodes() const;
  // In a face that only touches the edge at the node.
  bool PassesEdgeAt(const Piece& piece, int node) const;
  VyrBoxTree MakeTree() const;

  // Whether a piece lies on the edge, or stays along it in a face that ends there.
  bool RunsAlongEdge(const Piece& piece, int operand, const VyrEdge& edge) const;
  // The joint within whose gap a piece runs, on its edge or on one of its faces; null for none.
  VyrEdge* FindJointAlong(const Piece& piece, int operand) const;
  // Strictly: so near that both are one place. Else no farther than the gap of a joined edge, whose faces end apart.
  VyrEdge* FindEdgeAlong(int operand, const Piece& piece, bool isStrict) const;
  // Of the joints within which the sheets of both operands may have the same piece once more; 0 for none.
  double GetGapBetween(const Piece& first, const Piece& second) const;

  // What runs along an edge of a face lies on that edge.
  void LayAlongEdges(Piece& piece) const;
  void SplitClosed();
  void Cut(Cuts& cuts);
  // Whether pieces end at other nodes now: then two of them may be one.
  bool UseMainNodes();
  // Without those that were dropped, between the nodes that are left.
  void Settle();
  // With those of its nodes at which no other piece is left.
  void DropWithPlaces(Piece& piece, std::vector<int>& degrees);

private:
  // How far from an edge a piece may run and still be along it. On a joined edge of the other operand the piece may be
  // as far from its own place as the curves there are apart.
  double GetRoomAlong(const VyrEdge& edge, const VyrCell* other) const;
  double GetRoomBetweenCorners(const Piece& piece, int operand) const;
  // From one edge of its face to another one there.
  bool PartsNarrowSheet(const Piece& piece, int operand) const;
  bool RunsAlongEdge(const Piece& piece, int operand, const VyrEdge& edge, double room) const;
  bool LeadsAcrossGap(const Piece& piece, const VyrEdge& edge) const;
  // Whether they lie in faces of an operand, and not in the gap of a joint between these.
  bool AreApart(const Piece& first, const Piece& second, int operand) const;
  // The edge that two pieces have in common on an operand, or that parts them there.
  VyrEdge* FindEdgeBetween(const Piece& first, const Piece& second, int operand) const;
  bool IsPassedByEdge(const Piece& piece, const VyrMathPoint& middle) const;
  // A way between the same nodes that passes the face outside, in the gap beside it.
  bool IsBesideInGap(const Piece& piece, const Piece& within) const;
  // Of two pieces between the same nodes, by the middle of the second one.
  bool IsSame(const Piece& known, const Piece& piece, const VyrMathPoint& middle) const;
  // The first one then knows what both do.
  void Unite(Piece& known, Piece piece, const VyrMathPoint& middle) const;
  // By the parts of each, which may be none.
  void Replace(const std::vector<std::vector<Piece>>& parts);

  const VyrContactOperands& operands_;
  VyrContactNodes& nodes_;
  const double resolution_;
  std::vector<Piece> pieces_;
  std::map<std::pair<int, int>, std::vector<int>> piecesBetween_;
  std::map<std::pair<int, int>, std::vector<int>> rims_;  // by the tags of two coinciding faces
};
