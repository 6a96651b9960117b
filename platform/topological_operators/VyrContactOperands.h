#pragma once
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrForward.h"

// Of a joined edge, else 0.
double VyrGetGapOf(const VyrCell* cell);
// Of the joined edges around a face.
double VyrGetWidestGapAround(const VyrFace* face);

// The two sets of cells whose contacts are sought, and what of them comes near the other one. Tells what is beside
// their cells; other bodies may have more there.
class VyrContactOperands {
public:
  struct Operand {
    std::vector<VyrDomain*> shells;
    std::unordered_map<const VyrTopology*, int> shellNumbers;
    std::optional<std::unordered_set<const VyrCell*>> only;  // of their faces
    VyrListPtrVyrFace faces;                                 // near the other operand
    VyrBoxTree faceTree;
    VyrListPtrVyrEdge edges;
    std::vector<VyrMathBox> edgeBoxes;
    VyrBoxTree edgeTree;
    double gap = 0;                                    // the widest one of the edges
    std::unordered_map<const VyrCell*, short> senses;  // of edges in their wires, and of cells that were given alone
  };

  // In resolutions, of a gap that is none: traced curves have one, too.
  static constexpr double kTightGap = 0.25;

  explicit VyrContactOperands(double resolution) : resolution_(resolution) {}

  void Add(int operand, const VyrListPtrVyrDomain& domains, const VyrListPtrVyrFace* only);
  void Add(int operand, VyrCell* cell, short sense);
  void FindNearCells();
  // Which plane faces do without.
  void BuildEdgeTrees();

  const Operand& operator[](int operand) const { return operands_[operand]; }
  bool HasFaces() const { return operands_[0].faces.Size() || operands_[1].faces.Size(); }
  // That come near each other, counted from 0.
  const std::vector<std::pair<int, int>>& GetFacePairs() const { return facePairs_; }
  double GetWidestGap() const { return std::max(operands_[0].gap, operands_[1].gap); }
  bool HasGaps() const { return GetWidestGap() > resolution_; }

  // Of a cell in its shell or wire; 0 for what is not in the operand.
  short FindSense(int operand, const VyrCell* cell) const;
  VyrListPtrVyrFace GetFacesBeside(int operand, const VyrEdge* edge) const;
  // The face itself, or those beside the edge.
  VyrListPtrVyrFace GetFacesAt(int operand, VyrCell* edgeOrFace) const;
  VyrListPtrVyrEdge GetEdgesAround(int operand, const VyrVertex& vertex) const;
  // On which the node lies, or which end there.
  VyrListPtrVyrEdge GetEdgesAt(int operand, const VyrContactNode& node) const;
  // Joined edges at the node, in whose gap it may lie.
  VyrListPtrVyrEdge GetGapsAt(int operand, const VyrContactNode& node) const;
  // On which both lie.
  VyrListPtrVyrEdge GetCommonGaps(int operand, const VyrContactNode& node, const VyrContactNode& other) const;
  // How far from the vertex the curves around end.
  double GetGapAround(int operand, const VyrVertex& vertex) const;
  // Joints cross in one place, though at a flat angle the sheets beside them do so far apart: how far. 0 for other
  // cells, and for edges that run together there. No vertex stands for more than a few gaps, however flat the angle.
  double FindReachOfCrossing(const VyrCell* const (&cells)[2], const VyrMathPoint& point) const;
  double GetWidestCrossing() const { return GetReachOfCrossing(2 * GetWidestGap(), 0); }
  // Sine between an edge and what it crosses: at flatter angles it runs along that.
  static constexpr double kFlattestCrossing = 0.02;
  // In resolutions: what is left of a tip beyond such a place has no width.
  static constexpr double kNarrowest = 4 / 3.0;
  // On different edges of one face, or a corner and an edge, away from where these meet: what leads from one to the
  // other parts it. Unless it is narrower there. So do corners on both sides of a narrow bridge.
  bool LieAcrossFace(const VyrContactNode& node, const VyrContactNode& other, double narrowest = kNarrowest) const;
  bool LieAcrossFace(int operand, const VyrContactNode& node, const VyrContactNode& other,
                     double narrowest = kNarrowest) const;
  // On both sides of a tip where that has no width.
  bool LieAcrossTip(const VyrContactNode& node, const VyrContactNode& other) const;
  // Where either operand ends.
  bool IsOnFreeBorder(const VyrContactNode& node) const;
  bool IsOnFreeBorder(int operand, const VyrContactNode& node) const;

  VyrContactSide MakeSide(VyrEdge* edge, const VyrMathPoint& point, const VyrCrvParam& at) const;
  VyrContactSide MakeSide(VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) const;
  VyrContactSide MakeSide(VyrFace* face, const VyrMathPoint& point) const;
  VyrContactSide MakeSide(VyrCell* edgeOrFace, const VyrMathPoint& point) const;

private:
  double GetReachOfCrossing(double gaps, double sine) const {
    constexpr double kLeastSine = 0.25;
    return (gaps + VyrContactNodes::kReach * resolution_) / std::max(sine, kLeastSine);
  }
  void SiftFaces();
  // Of a face, which both bound.
  bool IsAcrossFrom(int operand, const VyrVertex* corner, const VyrEdge* edge) const;
  // That both edges bound on which the places lie; null for none.
  const VyrFace* FindFaceBetween(int operand, const VyrContactNode& node, const VyrContactNode& other) const;
  // What goes on to both sides between two edges, or into the next sheet, is no tip, however narrow it is.
  bool IsBridgeBetween(int operand, const VyrFace& face, const VyrEdge& edge, const VyrEdge& other) const;
  // The same between two of its corners that no edge joins.
  bool AreCornersOfBridge(int operand, const VyrContactSide& corner, const VyrContactSide& other) const;
  // Whether the face does so on the way along a loop from one edge to another one.
  bool EndsBetween(int operand, const VyrDomain& loop, int from, int to) const;
  // The end of an edge near a place that the next edge passes, too: in a sharp corner both do so farther from it than
  // the resolution. Null for none.
  VyrVertex* FindSharpCorner(const VyrEdge& edge, const VyrMathPoint& point) const;

  const double resolution_;
  Operand operands_[2];
  std::vector<std::pair<int, int>> facePairs_;
};
