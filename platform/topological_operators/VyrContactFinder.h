#pragma once
#include <array>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrCrvLimits.h"
#include "VyrFlatContacts.h"
#include "VyrForward.h"

// Finds what two operands have in common, each a set of shells or of wires: new edges, cut at every edge of either
// operand, and isolated vertices. Each lies on both operands by active links; an edge has a p-curve for a face of each
// shell. Between shells it runs along (second normal) x (first normal), else as the first wire does. Where faces lie on
// one surface it gives the rim of the common region.
class VyrContactFinder {
public:
  VyrContactFinder(VyrBody* into, VyrSoftwareConfiguration* configuration);

  // Operand 0 or 1. `only` restricts the faces.
  void SetOperand(int operand, const VyrListPtrVyrDomain& domains, const VyrListPtrVyrFace* only = nullptr);
  void SetOperand(int operand, VyrCell* edgeOrFace);
  // Wires are crossed in the surfaces of the faces on which they lie. With `linked` the vertices lie on these too.
  void SetCommonFaces(const VyrListPtrVyrFace& faces, bool linked) {
    commonFaces_ = faces;
    linksToFaces_ = linked;
  }
  // A vertex that both operands use already is no contact.
  // Stretches that end there stay when they are wanted.
  void SetIgnoreSharedVertices(bool keepsStretches = false) {
    ignoresShared_ = true;
    keepsStretches_ = keepsStretches;
  }
  // Curves that were only tried go, after an error all that was made. The cells found belong to no domain.
  void Run();
  // Runs and puts one wire for each string and one vertex domain for each isolated vertex into the body. False when
  // nothing was found.
  bool FillBody();

  // New edges that follow each other, head to tail.
  struct String {
    VyrListPtrVyrEdge edges;
    VyrVertex *start = nullptr, *end = nullptr;
    bool isClosed = false;
  };
  const std::vector<String>& GetStrings() const { return strings_; }
  const VyrListPtrVyrVertex& GetIsolatedVertices() const { return isolated_; }
  // Rims of the regions in which faces of both sets coincide, one list for each pair of faces.
  const std::vector<VyrListPtrVyrEdge>& GetRims() const { return rims_; }

private:
  static constexpr double kTangent = 1e-4;  // the sine below which two faces touch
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
  // Part of a common curve that lies in one cell of each operand.
  struct Piece {
    VyrEdgeCurve* curve;
    double from, to;
    int nodes[2];
    VyrCell* supports[2];
    VyrPCurve* pcurves[2];
    std::vector<VyrWayInFace> others[2]{};  // further faces in which it lies, such as those on which a support ends
    std::vector<VyrCell*> along[2]{};       // further edges, where an operand touches itself
    VyrEdge* edge = nullptr;
    int branches = -1;  // of surfaces that run there inside their faces; -1 for what lies on a face by itself
    bool isDropped = false;

    VyrMathPoint GetMiddle() const;
    // Of the piece itself, which may be beside the node.
    VyrMathPoint GetEnd(int node) const;
    // Within the face that supports it.
    VyrWayInFace GetWay(int operand) const;
  };
  struct PieceEnd {
    const Piece* piece;
    int number;  // 0 where it starts
  };
  // A piece as a string runs through it: 1 from its first node to its second one.
  struct Step {
    int piece, sense;
  };
  // Where a branch beside a face runs in the gap of a joined edge.
  struct WayInGap {
    int operand;
    int nodes[2];
    VyrMathPoint points[2];
    bool isGuess = false;  // without a branch: only where the faces lie on both sides
  };
  using Surfaces = std::pair<VyrSurface*, VyrSurface*>;

  void AddCell(int operand, VyrCell* cell, short sense);
  // Of a cell in its shell or wire; 0 for what is not in the operand.
  short FindSense(int operand, const VyrCell* cell) const;
  void SiftFaces();
  void FindNearCells();
  // Which plane faces do without.
  void BuildEdgeTrees();
  void Find();
  // For plane faces alone; false when there are others.
  bool FindBetweenFlatFaces();
  // Straight from node to node on all surfaces beside the supports.
  bool AddFlatPiece(const VyrFlatContacts& contacts, const VyrFlatContacts::Piece& found);

  // Each edge of one operand against the faces of the other.
  void CrossEdges(int operand);
  // The crossing with the face is made for its first edge.
  void CrossEdge(int operand, VyrEdge* edge, const VyrMathBox& box, VyrFace* face,
                 std::unique_ptr<VyrIntersectionCrvSur>& crossing);
  // The sheets of a joined edge end apart: those beside which it does not run itself are crossed where they do.
  void CrossFarSides(int operand, VyrEdge* edge, VyrFace* face, VyrIntersectionCrvSur& crossing);
  // A place that the tolerance alone has made is one with an exact place near it, whichever was found first: the exact
  // ones get their nodes first.
  struct Crossing {
    int operand;
    VyrEdge* edge;
    VyrFace* face;
    VyrMathPoint point;
    VyrContactSide sides[2];
    double doubt;      // how far edge and face stay apart there
    int passage = -1;  // equal for both sides of a gap that the face passes at a slant, in one place
  };
  void AddCrossing(int operand, VyrEdge* edge, VyrFace* face, const VyrCrvParam& onCurve, const VyrSurParam& at,
                   const VyrMathPoint& point);
  // A pole that lies on a face is where all edges cross it that have hardly left the pole by then: what runs between
  // them turns round the pole within the resolution.
  void MakeNodesOfCrossings();
  // The corner that two edges leave so closely side by side that they have not parted where they cross; -1 for none.
  int FindCornerBefore(int node) const;
  // Whether the edges are within the resolution of each other all the way.
  bool RunTogether(const VyrEdge& first, const VyrEdge& second, const VyrMathPoint& from, const VyrMathPoint& to) const;
  // However far they lie apart.
  void UniteFar(int first, int second);
  bool IsAtPole(int operand, const VyrEdge* edge, const VyrVertex& vertex) const;
  // Whether the edge lies on the face all the way from its end to the crossing.
  bool StaysOnFace(const Crossing& crossing, const VyrVertex& end) const;
  // Of the operand: other bodies may have edges at the vertex, too.
  VyrListPtrVyrEdge GetEdgesAround(int operand, const VyrVertex& vertex) const;
  // On which the node lies, or which end there.
  VyrListPtrVyrEdge GetEdgesAt(int operand, int node) const;
  // What comes as near to a joined vertex as the curves around end apart passes through it.
  void MakeNodesOfJoinedVertices();
  void MakeNodesOfJoinedVertex(int operand, VyrVertex* vertex);
  // Faces that are joined there pass the vertex as one: whether the node has become one with another one of the vertex.
  bool JoinToCorner(const std::vector<int>& corners, int operand, int node, double reach);
  // Those that may be one with it where the face of the other operand passes it.
  std::vector<int> FindNodesAround(int operand, const VyrVertex& vertex, const VyrListPtrVyrEdge& around,
                                   const VyrFace* face, double reach) const;
  // Its node takes in those on the edges around. The faces that pass there grow by those that meet them there.
  int AddCorner(const VyrMathPoint& point, const VyrContactSide (&sides)[2], int operand,
                const VyrListPtrVyrEdge& around, VyrListPtrVyrFace& passing, double reach);
  // Branches of the face with those beside the edge are cut at the node.
  void NoteOnSurfaces(int operand, const VyrEdge* edge, const VyrFace* face, int node);
  VyrListPtrVyrFace GetFacesBeside(int operand, const VyrEdge* edge) const;
  void FollowStretch(int operand, VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits);
  struct Tied {
    VyrEdgeCurve* curve;
    VyrPCurve* pcurve;
    VyrCrvLimits limits;  // on the edge's own curve
  };
  // The edge may stay apart from the surface by the gap.
  std::vector<Tied> TieToSurface(VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits, double gap = 0) const;
  void FollowTied(int operand, VyrEdge* edge, VyrFace* face, const Tied& tied);

  // Square to the edge, on the side of the face.
  static std::optional<VyrMathVector> FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                  const VyrMathPoint& point);
  static bool AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other, const VyrFace& otherFace);
  void NoteCoincidence(VyrFace* first, VyrFace* second) const;

  // Wires against wires.
  void CrossWires();
  void CrossWireEdges(VyrEdge* first, VyrEdge* second);
  bool IsContactOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const;
  // Edges that end beside their common vertex may cross there.
  bool IsInGapOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const;
  VyrFace* FindCommonFace(VyrEdge* first, VyrEdge* second, VyrPCurve*& onFirst, VyrPCurve*& onSecond) const;

  // The way from the end of a wire's edge to its vertex, where they lie apart.
  struct WireGap {
    VyrVertex* vertex;
    VyrLine* line;
    VyrMathBox box;
    double width;
  };
  std::vector<WireGap> FindWireGaps(int operand) const;
  void CrossWireGaps();
  void CrossWireGap(int operand, const WireGap& gap, VyrFace* face);
  // Against an edge or the way to a vertex.
  void CrossWireGap(int operand, const WireGap& gap, VyrCurve* curve, const VyrCrvLimits& limits, VyrEdge* edge,
                    VyrVertex* vertex);
  void AddNodeInWireGap(int operand, const WireGap& gap, const VyrMathPoint& point, const VyrContactSide& there);

  // Each pair of surfaces once.
  void CrossSurfaces();
  void CrossSurfaces(const Surfaces& surfaces, const VyrSurLimits& first, const VyrSurLimits& second);
  // Where a branch is cut: at a node, or where it ends without one (-1).
  struct Stop {
    double at;
    int node;
    double distance = 0;  // of the node from the branch
  };
  struct Branch {
    VyrMathPoint GetPoint(double at) const;

    Surfaces surfaces;
    VyrEdgeCurve* curve;
    VyrPCurve* pcurves[2];
    const std::vector<int>& nodes;      // of both surfaces
    const std::vector<int>& crossings;  // that corners have taken in
    std::vector<Stop> stops;            // in order
  };
  // The face in which a piece of a branch lies, or whose border it follows from outside.
  struct Beneath {
    VyrFace* face = nullptr;
    bool isInside = false;
  };
  // False when there is none, and for what runs along an edge that lies on the other surface: that is found with it.
  bool FindBeneath(int operand, const Piece& piece, Beneath& beneath) const;
  bool LiesOn(const VyrEdge& edge, const VyrCrvParam& at, const VyrSurface* surface) const;

  // ---- Steps along a branch, in their order
  void FollowBranch(const Surfaces& surfaces, VyrEdgeCurve* curve, const std::vector<int>& nodes,
                    const std::vector<int>& crossings);
  void FindStops(Branch& branch) const;
  // Of two nodes in one place one may lie beside the branch.
  void DropStopsBeside(Branch& branch) const;
  // The ends that are no stops yet. One in the gap of a joined edge belongs to the node there.
  void AddEnds(Branch& branch) const;
  void AddPieceOf(const Branch& branch, Stop& start, Stop& end);
  // Beside a pole the branch may turn round its vertex within the resolution: on the way to `to` it starts behind that.
  double FindEndBeforeTurn(const Branch& branch, const Stop& stop, double to) const;
  // Part of a branch.
  struct Span {
    Stop start, end;
    bool isInside = false;  // both faces, though the branch as a whole may be in a gap
  };
  class GapParting;
  // Of the spans what lies in the face. Between these the branch is in the gap of a joined edge, which is noted.
  std::vector<Span> PartAtGaps(const Branch& branch, int operand, const Beneath (&beneath)[2],
                               const std::vector<Span>& spans);

  bool AreOnePlace(const Branch& branch, double a, double b) const;
  // A node on a joined edge may lie on one of its faces only, as far from the other one as the edge's curves are apart.
  double GetReach(int node) const;
  // The one at which a branch crosses the joined edge in whose gap it ends; -1 for none. At a slant the borders of both
  // faces meet the branch farther apart than their gap.
  int FindSeamNode(const Branch& branch, double end) const;
  // A branch enters a face through a node. One that ends outside without any only touches what edges enclose beyond a
  // corner in which they do not quite meet. Or it has come past a joined corner: the stop moves to the border.
  bool EndsOutside(const Branch& branch, Stop& stop, const Stop& next, const Beneath (&beneath)[2]) const;

  // The end of an edge near a place that the next edge passes, too: in a sharp corner both do so farther from it than
  // the resolution. Null for none.
  VyrVertex* FindSharpCorner(const VyrEdge& edge, const VyrMathPoint& point) const;
  VyrContactSide MakeSide(VyrEdge* edge, const VyrMathPoint& point, const VyrCrvParam& at) const;
  VyrContactSide MakeSide(VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) const;
  VyrContactSide MakeSide(VyrFace* face, const VyrMathPoint& point) const;
  int AddNodeOnFaces(const VyrMathPoint& point, VyrFace* first, VyrFace* second);
  static double GetGapOf(const VyrCell* cell);
  // How far from an edge a piece may run and still be along it. On a joined edge of the other operand the piece may be
  // as far from its own place as the curves there are apart.
  double GetRoomAlong(const VyrEdge& edge, const VyrCell* other) const;
  // Whether a piece in a face stays within the room of an edge of that.
  bool RunsAlongEdge(const Piece& piece, int operand, const VyrEdge& edge, double room) const;
  // Strictly: so near that both are one place. Else no farther than the gap of a joined edge, whose faces end apart.
  VyrEdge* FindEdgeAlong(int operand, const Piece& piece, bool isStrict) const;
  // The edge that two pieces have in common on an operand, or that parts them there.
  VyrEdge* FindEdgeBetween(const Piece& first, const Piece& second, int operand) const;
  // Of the joints within which the sheets of both operands may have the same piece once more; 0 for none.
  double GetGapBetween(const Piece& first, const Piece& second) const;
  // What runs along an edge of a face lies on that edge.
  void LayAlongEdges(Piece& piece) const;
  // Its number, or that of the one that is there already.
  int AddPiece(Piece piece);
  bool IsPassedByEdge(const Piece& piece, const VyrMathPoint& middle) const;
  // Of two pieces between the same nodes, by the middle of the second one.
  bool IsSame(const Piece& known, const Piece& piece, const VyrMathPoint& middle) const;
  // The first one then knows what both do.
  void Unite(Piece& known, const Piece& piece, const VyrMathPoint& middle) const;

  double GetWidestGap() const { return std::max(operands_[0].gap, operands_[1].gap); }
  bool HasGaps() const { return GetWidestGap() > resolution_; }
  void SplitClosedPieces();
  std::optional<double> FindOnPiece(int node, const Piece& piece);
  // How far from a node the pieces along its edge may run.
  double GetRoomBesideEdges(const VyrContactNode& node, const Piece& piece) const;
  VyrBoxTree MakeTreeOfPieces() const;
  // Where two pieces touch on a face of the operand, away from their nodes.
  std::vector<VyrMathPoint> FindTouches(const Piece& piece, const Piece& other, int operand) const;
  void MakeNodesOfTouches();
  // Other branches may end on a piece or pass through it.
  void SplitPiecesAtNodes();
  // By the number of a piece: where it is cut, and at which node.
  using Cuts = std::map<int, std::vector<std::pair<double, int>>>;
  void CutPieces(Cuts& cuts);
  // By the parts of each, which may be none.
  void ReplacePieces(const std::vector<std::vector<Piece>>& parts);
  // Whether pieces end at other nodes now: then two of them may be one.
  bool UseMainNodes();
  // Without those that were dropped, between the nodes that are left.
  void SettlePieces();
  std::vector<int> CountPiecesAtNodes() const;
  // What is found more than once in a gap becomes one piece, which ends in one place.
  void UniteInGaps();
  // A piece that runs along a joint from beside its end begins at that end. From the given piece on.
  void BeginAtJoinedVertices(std::size_t first);
  // The gap of the other operand there counts, too.
  VyrVertex* FindJoinedVertexAt(int operand, int node, double gapThere) const;
  // Where both lie on an operand, also in neighbouring cells.
  std::optional<VyrContactSide> FindCommonSide(int node, int other, int operand) const;
  // A vertex is one place, unless the other operand comes by more than once.
  bool UniteAtVertices();
  // Two pieces that leave a node together and stay in one gap end together, too.
  bool UniteSideBySide();
  // Where a piece passes a place; none when that lies past its ends.
  static std::optional<double> FindBeside(const VyrMathPoint& point, const Piece& piece);
  // The first one is the shorter.
  bool AreSideBySide(const Piece& piece, const Piece& other, int node) const;
  // What ends on both sides of a gap goes on through it.
  bool UniteFreeEnds();
  // Around the joined vertices at a node; 0 for none.
  double GetGapAtCorner(int node) const;
  // Within which two nodes lie; 0 for none.
  double GetGapAt(int node, int other) const;
  // How far from the vertex the curves around end.
  double GetGapAround(int operand, const VyrVertex& vertex) const;
  // A node at which pieces in several cells meet lies on what these have in common, though it may be as far from that
  // as its gap is wide.
  void LayNodesBetweenCells();
  // The place that the pieces around tell; none when the node lies well.
  std::optional<VyrContactSide> FindSideBetween(const std::vector<PieceEnd>& ends, int node, int operand) const;
  // In one face: what only passes an edge within its gap does not touch it. None where any end is on the border.
  std::optional<VyrContactSide> FindSideInside(const std::vector<PieceEnd>& ends, int operand) const;
  // What stays in the gap of a joint on its way from there lies on it.
  void LayNodesOnJoints();
  // A place in a gap that lies beside the end of an edge is that end: between the two no edge has a length.
  void LayNodesOnVertices();
  // Their ends are one place on the joint.
  void DropPiecesAcrossJoints();
  // Where a branch runs in the gap of a joined edge, the edge takes its place.
  void FollowGaps();
  // Of the pieces made there, by how many meet at each node.
  void DropFreeWays(std::size_t first, const std::vector<int>& degrees);
  void AddWaysAlongGaps(int operand);
  // The joint within whose gap a piece runs, on its edge or on one of its faces; null for none.
  VyrEdge* FindJointAlong(const Piece& piece, int operand) const;
  // With those of its nodes at which no other piece is left.
  void DropWithPlaces(Piece& piece, std::vector<int>& degrees);
  // Beside a sheet that runs parallel to what is met, the other one may reach through that by less than the gap: when
  // both lie on one side, this parts nothing.
  void DropBesideJoints();
  // At a flat angle a sheet reaches a long way beyond the other one of its joint: the section goes on where both are.
  void DropOverlaps();
  // The number of pieces at each node, without those of a third face at an edge: 1 where the section breaks off.
  std::vector<int> CountUsualPieces() const;
  // Where either operand ends.
  bool IsOnFreeBorder(int node) const;
  // Two ends of the section that lie in one gap, however far apart, with the pieces that end there.
  struct OpenPair {
    int nodes[2], pieces[2];
  };
  std::vector<OpenPair> FindOpenPairs() const;
  bool AreInOneGap(int node, int other) const;
  // Sheets that overlap have their sections past each other's ends.
  bool CutPastEnds();
  // The section goes on through each gap in which it ends.
  void LinkOpenEnds();
  // A branch that leaves a face over its edge at a small angle may end some way before or behind the place where the
  // edge itself meets the other operand: it leads there. False when there is nothing like that.
  bool FollowEdgesBetweenEnds();
  // None when the edge leaves the other operand by more than its gap.
  std::optional<Piece> MakePieceInGap(const WayInGap& way, VyrEdge* edge) const;
  // To look up those pieces that come into question.
  class PiecesByPlace {
  public:
    explicit PiecesByPlace(int nodeCount) : atNodes_(nodeCount) {}
    // A known piece again, when it may run elsewhere now.
    void Add(int number, const Piece& piece);
    const std::vector<int>& GetAt(int node) const { return atNodes_[node]; }
    // Calls `visit` with the number and the supports of each one near the box, until it answers true.
    template <class Visit>
    bool VisitNear(const VyrMathBox& box, double room, Visit visit);

  private:
    struct Entry {
      int number;
      std::array<const VyrCell*, 2> supports;
    };
    std::vector<std::vector<int>> atNodes_;
    std::vector<Entry> entries_;
    std::vector<VyrMathBox> boxes_;  // of the entries
    VyrBoxTree tree_;                // over the first of them
    std::size_t inTree_ = 0;
  };
  // Whether a joint leads all the way, or what runs there is known.
  bool FollowJoint(const WayInGap& way, const int (&nodes)[2], PiecesByPlace& known, std::vector<int>& degrees);
  // The piece's number, -1 for none.
  int AddPieceAlong(const WayInGap& way, VyrEdge* joint);
  // Whether a piece leads from one node towards the other one within the gap of the edge.
  bool IsFollowed(const PiecesByPlace& known, const VyrEdge& edge, int from, int to) const;
  // Whether a piece of any other nodes runs along the edge, within its gap, on a part of the way between the two.
  bool IsCutBetween(PiecesByPlace& known, int operand, const VyrEdge& edge, const int (&nodes)[2]) const;
  // Joined edges at the node, in whose gap it may lie.
  VyrListPtrVyrEdge GetGapsAt(int operand, int node) const;
  // Where an edge only grazes a face, the branches of both faces beside it may come as one piece, or one that is in
  // neither: what then ends freely goes.
  void DropDeadEnds();
  bool IsPartOfTouch(const Piece& piece) const;
  // A piece in the gap of a joined edge whose faces lie on both sides of what the edge meets there. They may overlap.
  bool PartsJoinedFaces(const Piece& piece) const;
  // On which side of the other one a face leaves its joint: 1 where that one's normal points, 0 within it. A face that
  // runs parallel to it is there as a whole.
  struct SideBeside {
    int side;
    bool isParallel;
  };
  std::optional<SideBeside> FindSideBeside(const VyrEdge& joint, const VyrFace& face, const VyrFace& other,
                                           const VyrMathPoint& point) const;
  // Sections no larger than a place, as where a corner hardly reaches out of the other operand: they would part a
  // crumb.
  void DropCrumbs();
  // The nodes at the ends of a piece without a length become one.
  void DropShortPieces();
  // Whether both its ends are one, though it may be longer than the resolution.
  bool StaysInOnePlace(const Piece& piece, int start, int end, bool isSpur) const;
  void UniteEndsBesideNodes(const std::vector<int>& degrees);
  std::vector<std::vector<Step>> ChainPieces() const;
  // 1 when the piece runs along (second normal) x (first normal), -1 against it, 0 when the faces touch.
  int GetRunningSense(const Piece& piece) const;
  VyrVertex* RequireVertex(int node);
  VyrEdge* MakeEdge(Piece& piece, int sense);
  void MakeStrings();
  void AddDomains();

  VyrBody* into_;
  VyrSoftwareConfiguration* configuration_;
  double resolution_;
  Operand operands_[2];
  std::vector<std::pair<int, int>> facePairs_;  // that come near each other
  VyrListPtrVyrFace commonFaces_;
  bool linksToFaces_ = false, ignoresShared_ = false, keepsStretches_ = false;
  VyrContactNodes nodes_;
  std::map<Surfaces, std::vector<int>> nodesOfSurfaces_;  // only looked up, never walked
  std::unordered_map<int, VyrFace*> commonFaceOf_;        // of nodes found on a common shell
  // Where edges lie on surfaces of the other operand; only looked up.
  std::map<std::pair<const VyrEdge*, const VyrSurface*>, std::vector<VyrCrvLimits>> lying_;
  std::vector<Crossing> crossings_;
  std::vector<WayInGap> waysInGaps_;
  std::vector<Piece> pieces_;
  std::map<std::pair<int, int>, std::vector<int>> piecesBetween_;
  std::vector<String> strings_;
  VyrListPtrVyrVertex isolated_;
  std::map<std::pair<int, int>, std::vector<int>> rimPieces_;  // by the tags of two coinciding faces
  std::vector<VyrListPtrVyrEdge> rims_;
};
