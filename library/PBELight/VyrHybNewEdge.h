#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrCurveBend.h"
#include "VyrEdgeCurve.h"
#include "VyrFewList.h"
#include "VyrHashTable.h"
#include "VyrHybNewCell.h"
#include "VyrMathBox.h"
#include "VyrMathVector.h"

class VyrHybMergeFilters;
class VyrHybNewFaceBounding;
class VyrInclusionPtCrv;

// Where two edges run together: a new curve over their common part, and that part on each of them. The curve leaves the
// factory again unless an edge takes it.
struct VyrHybCommonPart {
  struct Discard {
    void operator()(VyrEdgeCurve* unused) const;
  };
  std::unique_ptr<VyrEdgeCurve, Discard> curve;
  VyrCurve* curves[2] = {nullptr, nullptr};
  VyrCrvLimits limits[2];
  // Start and end of the first edge, then of the second one: whether they lie in the common part.
  std::array<bool, 4> ends{};

  bool IsWhole() const { return ends[0] && ends[1] && ends[2] && ends[3]; }
};

// An edge of the join, with one border for each use by a face: one when it is free, two between two faces. It keeps
// what the search for partners asks again and again: tangents, boxes, lengths, whether it is shorter than the
// tolerance.
class VyrHybNewEdge : public VyrHybNewCell {
public:
  VYR_META_CLASS(VyrHybNewEdge, VyrHybNewCell)
  VyrHybNewEdge(JoinCells& cells, VyrEdge* edge);
  ~VyrHybNewEdge() override;
  // Takes curve, points and vertices from the input edge.
  void InitFromInputEdge();

  void Remove(short full) override;
  void ReleaseInputCell() override;
  int GetDimension() const override { return 1; }
  void Dump() override;
  void DumpHTagAndOrigCellTags(VyrKroOutput& out) override;
  short AddBody(VyrBody* body) override;
  VyrHybNewEdge* AsEdge() override { return this; }
  const VyrMathBox* GetBoundingBox() override;

  // ---- Vertices
  VyrHybNewVertex* GetStartVertex() const { return vertices_[0]; }
  VyrHybNewVertex* GetEndVertex() const { return vertices_[1]; }
  bool IsClosed() const { return vertices_[0] == vertices_[1]; }
  // An input edge that starts and ends in one vertex is refused.
  void SetVertices(VyrHybNewVertex* start, VyrHybNewVertex* end);
  void VertexChanged(VyrHybNewVertex* old, VyrHybNewVertex* now);
  void ForgetVertex(VyrHybNewVertex* vertex);
  // Null for a vertex that is no end; the second throws.
  VyrHybNewVertex* GetOtherVertex(const VyrHybNewVertex* vertex) const;
  VyrHybNewVertex* OtherVertex(const VyrHybNewVertex* vertex) const;
  // -1 when one of the two is closed.
  int GetNbCommonVertices(const VyrHybNewEdge* other) const;

  // ---- Curve
  void SetEdgeCurve(VyrEdgeCurve* curve, short orientation);
  VyrEdgeCurve* GetEdgeCurve(short* orientation = nullptr) const;
  // Curve 0 is the edge's own, i that of border i: with its sense along the edge and the parameters of the ends.
  VyrCurve* GetCurveAndLimits(int i, short* sense = nullptr, VyrCrvParam* start = nullptr, VyrCrvParam* end = nullptr,
                              VyrCrvLimits* limits = nullptr) const;
  // The edge on its own curve, with the parameters and places of its ends.
  struct Span {
    VYR_IN_BLOCK_POOL()
    VyrCurve* curve = nullptr;
    short sense = 1;  // of the curve along the edge
    VyrCrvParam params[2];
    VyrMathPoint points[2];
  };
  const Span& GetSpan() const;
  // Sense of the edge along a merged curve that was made from one of its curves.
  short GetOrientationInCurve(const VyrCurve* curve, const VyrEdgeCurve* merged) const;
  double GetGap() const;
  // What its vertices bring together lies so far apart, and so may the edge that it merges with. 0 where only one of
  // them does.
  double GetGapOfEnds() const;
  // Shortest of its borders' lengths, quickly estimated.
  double GetMinRoughLength(double stopBelow = 0) const;
  // Unit tangent at the start (0) or the end (1), into the edge.
  const VyrMathVector& GetTangent(int end) const;
  const VyrMathVector& GetTangentAt(const VyrHybNewVertex* vertex) const;
  // The same on another of its curves, at a place near that end.
  VyrMathVector GetTangentOn(const VyrCurve* curve, short sense, const VyrCrvParam& at, int end) const;
  // 0 no, 1 shorter than the resolution, 2 shorter than the tolerance of the join.
  int GetDegeneracy();
  // Boxes of so many equal pieces.
  std::span<const VyrMathBox> GetSubBoxes(int count);
  VyrInclusionPtCrv* GetInclusion(const VyrCurve* curve);
  // They are large; nothing more is projected on an edge that has found its partner.
  void ForgetInclusions();
  // All that was measured for merging; it is measured anew where somebody asks again.
  void ForgetMeasures() { measures_.reset(); }
  const VyrCurveBend& GetBend(VyrCurve* curve, const VyrCrvLimits& limits);
  // 1 start, 2 end.
  VyrPointOnEdgeCurve* GetOrCreateEndPoint(int end);

  // ---- Faces
  using Borders = VyrFewList<VyrHybNewFaceBounding*, 2>;
  const Borders& GetFaceBorders() const { return borders_; }
  VyrHybNewFace* GetHFace(int i) const;
  void AddFaceBorder(VyrHybNewFaceBounding* border);
  // True when none is left.
  bool RemoveFaceBorder(VyrHybNewFaceBounding* border);
  bool BordersFace(const VyrHybNewFace* face) const;
  bool SharesFaceWith(const VyrHybNewEdge* other) const;
  bool SharesBaseShellWith(const VyrHybNewEdge* other) const;
  // Of two.
  VyrHybNewFace* GetOtherFace(const VyrHybNewFace* face) const;
  // The input bodies of the border's face that reach the edge only there.
  VyrListPtrVyrBody GetBodiesWithOneBorder(const VyrHybNewFaceBounding* border) const;
  void CollectOriginalCells(VyrListPtrVyrCell& faces, VyrListPtrVyrCell& edges) const;
  // Edges that hold borders that began on this one. The borders tell of each once: a long edge may have thousands.
  const VyrFewList<VyrHybNewEdge*>& GetImages() const { return images_; }
  void AddImage(VyrHybNewEdge* edge) { images_.push_back(edge); }
  void RemoveImage(const VyrHybNewEdge* edge);

  // ---- Marks
  bool IsShared() const { return shared_; }
  void SetShared(bool on) { shared_ = on; }
  bool IsExcludedFromLocalJoin() const { return excluded_; }
  void SetExcludedFromLocalJoin(bool on) { excluded_ = on; }
  bool IsInitialEdge() const { return initial_; }
  void SetInitialEdge() { initial_ = true; }
  // Some input body has a free border here.
  bool IsInitialBorder() const { return initialBorder_; }
  void SetInitialBorder() { initialBorder_ = true; }
  bool IsTwiceInLoop() const { return twiceInLoop_; }
  void SetTwiceInLoop() { twiceInLoop_ = true; }
  bool IsConvexityEdge() const { return convexity_; }
  void SetConvexityEdge() { convexity_ = true; }
  bool IsHiddenSeam() const { return hiddenSeam_; }
  // A fold that could not be solved was taken apart here.
  bool IsInError() const { return inError_; }
  // It lies inside a face. Throws unless such results are allowed.
  void AcceptNonManifold();
  bool IsNonManifoldAccepted() const { return nonManifold_; }
  // The second copy of an edge inside a face, which has one for each of its sides.
  bool IsOtherSide() const { return otherSide_; }
  void SetOtherSide() { otherSide_ = true; }

  // ---- Merging
  // False when the two do not run together far enough. Curves are numbered as in GetCurveAndLimits, -1 leaves the
  // choice. In strong mode edges that leave a common vertex in opposite ways are told apart.
  static bool CreateMergeEcrv(VyrHybMergeFilters& filter, VyrHybNewEdge* edge1, int curve1, VyrHybNewEdge* edge2,
                              int curve2, VyrHybCommonPart& part, bool strong);
  // The edge that replaces the two over their common part; null when that would spoil a face or the orientation.
  VyrHybNewEdge* MergeWith(VyrHybNewEdge* other, VyrHybCommonPart& part);
  // Pieces of the two edges before and after the common part.
  using Remainders = std::array<std::array<VyrHybNewEdge*, 2>, 2>;
  static VyrHybNewEdge* CreateMergedEdge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybCommonPart& part,
                                         const short orientations[2], Remainders& remainders);
  // What merges have left of the edge along a part of one of its curves: a single piece, the edge itself when it is
  // still there. Null where nothing is left, or several pieces.
  VyrHybNewEdge* FindRest(VyrCurve* curve, const VyrCrvLimits& part);
  void CutInTwo(VyrHybNewEdge*& first, VyrHybNewEdge*& second);
  // A free edge for one border, on the input's curve.
  static VyrHybNewEdge* TakeOff(VyrHybNewFaceBounding& border, VyrHybNewVertex* start, VyrHybNewVertex* end);
  // Back into one edge for each of its two faces.
  void Disassemble(VyrHybNewEdge*& first, VyrHybNewEdge*& second);

  // ---- Repair of borders that run over themselves
  bool SolveAutoMerging(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewFace>* faces = nullptr);
  static bool TreatAutoMerging(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                               VyrHybNewFaceBounding* border2);
  static bool MergeConsecutiveBorders(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                                      VyrHybNewFaceBounding* border2);
  static bool MergeConsecutiveEdgesInLoops(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewEdge>& edges);
  void RemoveBackAndForthBorders();
  bool IsSmallEdgeToCollapse();
  // What comes before and after it on a face's border touches already.
  bool HasTouchingNeighbours() const;
  bool IsSmallAtBorder(double tolerance) const;
  // Shrinks connected groups of the edges to a point; false when nothing was done.
  static bool DegenerateEdgeGroups(const VyrHashTable<VyrHybNewEdge>& edges);
  // Faces whose border passes an end of the edge more than once lose what encloses nothing there. True when there were
  // any.
  bool AnalyseLoopsAtVertices();

  // ---- Angle between its two faces in degrees: 0 smooth, 180 folded
  double GetAngle() const;
  static double ComputeAngle(const VyrHybNewFaceBounding* a, const VyrHybNewFaceBounding* b, const VyrEdgeCurve* curve,
                             short sign);
  // Throws when the two faces would meet more sharply than the join allows.
  void TestAngleCriteria(VyrHybNewEdge* other, VyrEdgeCurve& merged, short orientationProduct);
  // The input faces along the edge, and the edge as it is now.
  void CreateDiagnosisBodies(VyrListPtrVyrBody& faceBodies, VyrListPtrVyrBody& edgeBodies);

  // The edge of the result, with its vertices.
  VyrEdge* GetOrCreateResultEdge();

private:
  // ---- Older levels keep the skin orientable at each merge
  // Of a merged edge. False when it had to be given up.
  bool KeepOrientation(const VyrHybNewEdge& from1, const VyrHybNewEdge& from2,
                       const VyrHashTable<VyrHybNewFace> (&faces)[2], bool wereFree, bool hasFolded);
  enum FoldResult { kDoubtful = -1, kGivenUp = 0, kSound = 1 };
  FoldResult AnalyseFutureEdgeAngle(const VyrHybNewEdge& from1, const VyrHybNewEdge& from2);
  void DisassembleOrSuppress(VyrHybNewEdge*& first, VyrHybNewEdge*& second);
  bool CollapseIfShort();
  void RepairLoopAroundEnds(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* opposite);

  // Most of what an edge knows is only asked for while edges are compared, and goes before the result is built.
  struct Measures {
    VYR_IN_BLOCK_POOL()
    ~Measures();
    std::unique_ptr<Span> span;  // few free edges need it
    std::array<std::optional<VyrMathVector>, 2> tangents;
    std::optional<VyrMathBox> box;
    std::vector<VyrMathBox> subBoxes;
    std::unique_ptr<VyrInclusionPtCrv> inclusion;
    VyrCurveBend bend;
    const VyrCurve* bent = nullptr;  // the curve of which that was measured
  };
  Measures& NeedMeasures() const;
  // What merges have taken of one input edge and left of it, in the order of one of its curves. All pieces know it: of
  // a long edge thousands of parts may go one after the other.
  struct Rests {
    struct Taken {
      double to;
      VyrHybNewEdge* before;  // the piece between it and the part taken before
    };
    VyrCurve* curve;
    short sense;                         // of the curve along the edge
    std::multimap<double, Taken> taken;  // by where it begins
    VyrHybNewEdge* last;
  };
  void NoteTaken(VyrCurve* curve, const VyrCrvLimits& part, short sense, const std::array<VyrHybNewEdge*, 2>& pieces);
  VyrCrvLimits GetLimitsInRests(VyrCurve* curve, const VyrCrvLimits& part) const;
  void TrackOrientationProblem();
  void DumpDestruction() const;
  bool IsShorterThan(double tolerance) const;
  void SplitRemainders(VyrHybNewEdge* target, short orientation, const VyrCurve* curve, const VyrCrvLimits& range,
                       std::array<VyrHybNewEdge*, 2>& remainders, bool isMerge);
  VyrHybNewEdge* CreateRemainder(VyrHybNewVertex* start, VyrHybNewVertex* end) const;
  static VyrHybNewEdge* CreateHybEdgeFromMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybCommonPart& part,
                                               const short orientations[2]);
  bool WouldMakeSkinNonOrientable(const VyrHybNewEdge* other, const VyrHybCommonPart& part, bool sameOrientation) const;

  std::array<VyrHybNewVertex*, 2> vertices_{};
  std::array<VyrPointOnEdgeCurve*, 2> points_{};
  VyrRef<VyrEdgeCurve> curve_;
  short orientation_ = 1;
  Borders borders_;
  VyrFewList<VyrHybNewEdge*> images_;
  mutable std::optional<double> angle_;
  mutable std::unique_ptr<Measures> measures_;  // null until one is asked for
  std::shared_ptr<Rests> rests_;                // none while the edge is whole, or when nothing is left of it
  std::optional<int> degeneracy_;
  double gapOfWhole_ = 0;  // of the ends of the edge between matching vertices that this is left of
  bool shared_ = false, excluded_ = false, initial_ = false, initialBorder_ = false, twiceInLoop_ = false;
  bool convexity_ = false, nonManifold_ = false, hiddenSeam_ = false, inError_ = false, otherSide_ = false;
};
