#pragma once
#include <memory>
#include <vector>

#include "VyrHashTable.h"
#include "VyrHybNewCell.h"

class VyrHybNewFaceBounding;
class VyrHybNewShell;

// Fold angle of an edge, in degrees, above which two faces lie on one another.
constexpr double kRazorBladeAngle = 160.0;

// A face of the join: its borders in the order of its loops. Its surface and input face stay; when its border changes
// the result gets a new face.
class VyrHybNewFace : public VyrHybNewCell {
public:
  VYR_META_CLASS(VyrHybNewFace, VyrHybNewCell)
  VyrHybNewFace(JoinCells& cells, VyrFace* face, short orientation);
  // A further face for part of another one's borders, in the same shell.
  explicit VyrHybNewFace(const VyrHybNewFace& other);
  ~VyrHybNewFace() override;
  // True when the border passes a vertex too often for a simple loop. Edges inside the face are refused unless such
  // results are allowed.
  bool CreateBoundings();

  void Remove(short full) override;
  int GetDimension() const override { return 2; }
  void Dump() override;
  short AddBody(VyrBody* body) override;
  VyrHybNewFace* AsFace() override { return this; }
  const VyrMathBox* GetBoundingBox() override;

  VyrSurface* GetSurface(short* orientation = nullptr) const;
  short GetOrientationInInputShell() const { return inputOrientation_; }

  // ---- Borders; positions from 1
  const std::vector<VyrHybNewFaceBounding*>& GetBorders() const { return borders_; }
  int GetNbBorders() const { return static_cast<int>(borders_.size()); }
  void AddBorder(VyrHybNewFaceBounding* border, int position = 0);
  void RemoveBorder(const VyrHybNewFaceBounding* border);
  // 0 when absent.
  int GetPosition(const VyrHybNewFaceBounding* border) const;
  // The border that goes on in the loop at the start (1) or the end (2) of the border's edge; null when there is none.
  VyrHybNewFaceBounding* GetNeighbourBorder(const VyrHybNewFaceBounding* border, int end) const;
  VyrHybNewFaceBounding* GetNeighbourBorderAtVertex(const VyrHybNewFaceBounding* border,
                                                    const VyrHybNewVertex* vertex) const;
  // The same, where the loop goes on after the slits that begin at the vertex.
  VyrHybNewFaceBounding* GetNeighbourBehindSlits(const VyrHybNewFaceBounding* border,
                                                 const VyrHybNewVertex* vertex) const;
  // Follows the loop from an end of a border away from it, to another vertex or once around: whether all edges on the
  // way are shorter than the tolerance. Gives up, with what it passed, when they are not. The vertices are those left.
  bool WalkOverShortEdges(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* from, const VyrHybNewVertex* to,
                          std::vector<VyrHybNewFaceBounding*>& passed,
                          VyrHashTable<VyrHybNewVertex>* vertices = nullptr) const;
  // The loop passes the vertex again after the round with the border, and that second round has only two borders.
  bool FindLoopClosingBorders(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* vertex,
                              VyrHybNewFaceBounding*& first, VyrHybNewFaceBounding*& second) const;

  // ---- Tests
  // Two neighbouring borders lie on one another: the edges are collected.
  bool CheckAutoIntersection(VyrHashTable<VyrHybNewEdge>& edges);
  // The same within the tolerance of the join, as the last check has found.
  bool IsAutoIntersectingAtTol() const { return autoIntersecting_; }
  // Edges between two faces, around all faces that hang together with this one, that fold them by more than an angle.
  void CollectSharpEdges(VyrHashTable<VyrHybNewEdge>& edges, double angle, bool onlyShared,
                         const VyrHybNewEdge* except = nullptr);
  // Two vertices of the loop may become one: they hang together over short edges, or the loop falls into two that lie
  // beside each other.
  bool MayJoinVertices(const VyrHybNewVertex* a, const VyrHybNewVertex* b) const;
  // What the merges have left of the border fits into twice the tolerance, however large the input face was.
  bool IsTiny() const { return IsTiny(borders_); }
  // Smaller than twice the tolerance, or a strip.
  bool IsNarrow() const;
  // Two borders that run together within the tolerance, when only short ones lie between them.
  std::vector<VyrHybNewFaceBounding*> GetSidesOfStrip() const;
  // The outer border of the input face had more edges, or there were holes.
  bool HasLostBorders() const;
  // The outer border still turns the right way round.
  bool TurnsPositively() const;
  // Two borders that lie on one another meet from the two ends of a face that goes round: a seam, not a fold.
  bool IsSeam(const VyrHybNewFaceBounding& a, const VyrHybNewFaceBounding& b) const;
  // Each loop that touches itself at a vertex becomes a loop of its own; outer ones get faces of their own.
  void SplitStrangled();

  // Edges inside the face have two copies, which were joined each by itself: they become one again.
  void JoinInnerSides();

  // ---- Shell
  VyrHybNewShell* GetShell() const { return shell_; }
  // The first one in which the face was.
  VyrHybNewShell* GetBaseShell() const { return baseShell_; }
  void SetShell(VyrHybNewShell* shell, short orientation);
  short GetOrientationInShell() const { return orientation_; }
  bool IsLocalJoinFace() const { return localJoin_; }
  void SetLocalJoinFace() { localJoin_ = true; }

  // The face of the result: the input face when nothing has changed.
  void MakeTopology(VyrShell* shell);

private:
  void CreateBorder(VyrEdge* edge, short side, int loopIndex, short loopKind, VyrCurve* curve, const VyrCrvParam& start,
                    const VyrCrvParam& end);
  using Borders = std::vector<VyrHybNewFaceBounding*>;
  // The loop of a border, beginning with it.
  Borders GetLoop(const VyrHybNewFaceBounding* first) const;
  // The other border of this face along the same edge, as a slit or a seam has; null when there is none.
  VyrHybNewFaceBounding* FindOtherSide(const VyrHybNewFaceBounding& border) const;
  // Passes a vertex more than once with edges that it uses once.
  bool IsStrangled(const Borders& loop) const;
  bool EnclosesNothing(const Borders& round) const;
  // The two sides of a slit that has closed become one edge, which the loop passes twice.
  void CloseSeams();
  bool CloseSeam(VyrHybNewEdge* a, VyrHybNewEdge* b);
  // Two places that meet in space lie apart on the surface, as the ends of a full turn do.
  bool IsRoundBetween(const VyrSurParam& a, const VyrSurParam& b) const;
  // Rounds that pass each vertex once, or a whole turn of the surface apart.
  std::vector<Borders> CutAtVertices(const Borders& loop) const;
  // Where the loop lies against another one, which a line closes when it is open: -1 inside, 1 outside.
  int GetPosition(const Borders& loop, const Borders& other) const;
  std::vector<int> FindHolders(const std::vector<Borders>& rounds) const;
  bool MeetInPole(const Borders& a, const Borders& b) const;
  bool IsTiny(const Borders& loop) const;
  // 1 as an outer loop does, -1 as a hole does, 0 around nothing.
  int GetTurn(const Borders& loop) const;

  VyrHybNewShell* shell_ = nullptr;
  VyrHybNewShell* baseShell_ = nullptr;
  std::vector<VyrHybNewFaceBounding*> borders_;
  mutable int lastFound_ = 0;  // among the borders
  VyrListPtrVyrDomain vertexLoops_;
  std::unique_ptr<VyrMathBox> box_;
  short inputOrientation_;
  short orientation_;
  bool localJoin_ = false, autoIntersecting_ = false;
};
