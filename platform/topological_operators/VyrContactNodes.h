#pragma once
#include <array>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "VyrBlockPool.h"
#include "VyrCrvLimits.h"
#include "VyrEdgeFoot.h"
#include "VyrFaceLocator.h"
#include "VyrMathPoint.h"
#include "VyrSurParam.h"

// In resolutions: so far apart two places are one, and an edge lies on a surface. Parts stand off by just the
// resolution quite often, and rounding must not tell that for one end of a gap and not for the other.
inline constexpr double kVyrOnePlace = 1.01;

// Where a place of contact lies on one of two operands: on the cell of the lowest dimension there.
struct VyrContactSide {
  VyrVertex* vertex = nullptr;
  VyrEdge* edge = nullptr;
  VyrCrvParam onEdge;
  VyrFace* face = nullptr;
  VyrSurParam onFace;

  VyrCell* GetCell() const;
  // Whether the face holds it, also on its border.
  bool IsOn(const VyrFace* of) const;
  // Two corners that no edge joins, or none of that face, if any is given.
  bool IsCornerApartFrom(const VyrContactSide& other, const VyrFace* of = nullptr) const;
  // Takes over what is known better there.
  void Join(const VyrContactSide& other);
};

// The vertex with which an edge ends at a place. In a joined corner each edge has an end of its own: that is one place,
// as wide as these lie apart.
VyrVertex* VyrFindEndAt(const VyrEdge& edge, const VyrMathPoint& place);
// Where a point within reach of it lies on what all cells have in common: a face, else the nearest edge, else a vertex.
std::optional<VyrContactSide> VyrFindCommonPlace(const VyrListPtrVyrCell& cells, const VyrMathPoint& point,
                                                 double reach);

// Edges or vertices of one face.
bool VyrHaveCommonFace(const VyrCell& cell, const VyrCell& other);
// Whether a place on one of two edges of a narrow face is well away from where these meet, by its width there.
bool VyrIsAwayFromTip(const VyrEdge& edge, const VyrEdge& other, const VyrMathPoint& place, double width);

// Links a vertex to the cell on which it lies there, if any, and gives it a point on that cell.
void VyrLayVertexOn(VyrVertex* vertex, const VyrContactSide& side, bool active);

// Where an edge runs inside a face.
struct VyrWayInFace {
  VyrFace* face;
  VyrPCurve* pcurve;
  VyrCrvLimits limits;
};

// Gives an edge the p-curve there, unless it has one on that surface.
void VyrGivePCurve(VyrEdge* edge, const VyrWayInFace& way);
// Draws edges on the surfaces of faces where they have no p-curve yet: straight from end to end where they run so.
void VyrLayOnFaces(const VyrListPtrVyrEdge& edges, const VyrListPtrVyrCell& faces);

// Links an edge to a face in which it lies, and gives it the p-curve there.
void VyrLayEdgeIn(VyrEdge* edge, const VyrWayInFace& way, bool active);

// Links a face to one on the same surface, with the relative sense.
void VyrLayFaceOn(VyrFace* face, VyrFace* other);

// A place that two operands have in common. It becomes one vertex for all that meets there.
struct VyrContactNode {
  VyrMathPoint point;
  std::array<VyrContactSide, 2> sides;
  std::vector<VyrContactSide> passes{};  // where a wire comes by once more
  VyrVertex* vertex = nullptr;
  int uses = 0;
  double reach = 0;           // how far around the point it stands for the gap of a joined edge
  int main = -1;              // the node with which it turned out to be one
  VyrFace* common = nullptr;  // on which both operands lie, where the vertex is to lie on that, too
  bool isCorner = false;      // of a joined vertex, around which curves end in several places
  bool isPlace = true;        // not when it is only there for what may pass

  // Of an operand: what leads from one to the other has a length, unless both are one place on the other operand.
  bool IsOnOtherCornerThan(const VyrContactNode& other) const;
};

// The places found so far; what lies within the resolution, in space or on an edge of one operand, is one. Numbered
// from 0.
class VyrContactNodes {
public:
  // In resolutions: each of two nodes may lie one beside an edge, on which they are one apart.
  static constexpr double kReach = 3;

  explicit VyrContactNodes(double resolution) : resolution_(resolution) {}

  // How far apart both faces of a joined edge may end where something crosses it at a slant.
  double GetReachAcross(double gap) const { return 4 * gap + kReach * resolution_; }
  // How far apart places in the gap may be one; from farther on the joined edge leads from one to the other.
  double GetRoomInGap(double gap) const { return 2 * gap + kReach * resolution_; }

  int Add(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second);
  // One that is known to be no other one.
  int AddApart(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second);
  // Whether a place is so near that it may become one with the node.
  bool Covers(int node, const VyrMathPoint& point) const;
  // Whether new edges end so near to it that it tells nothing more.
  bool IsBesideUsedOne(int node) const;
  // The end of a joined edge to which a place is so near that what crosses there may miss the edges around; null for
  // none.
  VyrVertex* FindJoinedCorner(const VyrEdge* edge, const VyrMathPoint& point) const;
  // Another one that is so near, on the same cells or beside them, that what leads from one to the other may be missed;
  // -1 for none.
  int FindBeside(int node, const std::function<bool(int)>& isMeant) const;
  // The same on another edge of a face, where that is as narrow.
  int FindAcrossTip(int node, const std::function<bool(int)>& isMeant) const;
  // Adds what is known of a node's place on one operand.
  void Join(int node, int operand, const VyrContactSide& side);
  // The first one stands for both.
  void Unite(int node, int other);
  // What ends at a corner does not pass it.
  void DropPassesAtCorner(int node);
  // However far they lie apart.
  void UniteFar(int node, int other);
  // A node on a joined edge may lie on one of its faces only, as far from the other one as the edge's curves are apart.
  double GetReach(int node) const;
  // Where both lie on an operand, also in neighbouring cells. The gap is the widest one of both operands.
  std::optional<VyrContactSide> FindCommonSide(int node, int other, int operand, double widestGap) const;
  // By the cells of the operand on which they lie.
  std::optional<VyrContactSide> FindCommonSide(int node, VyrCell* cell, int other, VyrCell* there,
                                               double widestGap) const;
  // Edges that cross do so in one place, though the faces beside them may tell several.
  void UniteCrossings();
  // An edge that passes a joined edge within its gap may cross a sheet beside it, too: that is one place.
  void UniteAcrossGaps();
  // The node that stands for this one.
  int GetMain(int node) const {
    while (nodes_[node].main >= 0) node = nodes_[node].main;
    return node;
  }
  // Nodes known to lie on an edge or a vertex of an operand, in rising order; some may have turned out to be others.
  std::vector<int> FindOn(int operand, const VyrCell* cell) const;
  // Those no farther than that from a point.
  std::vector<int> FindOnNear(int operand, const VyrCell* cell, const VyrMathPoint& point, double reach) const;
  // On the edge or at its ends.
  std::vector<int> FindAlong(int operand, const VyrEdge& edge) const;
  int Size() const { return static_cast<int>(nodes_.size()); }
  VyrContactNode& operator[](int i) { return nodes_[i]; }
  const VyrContactNode& operator[](int i) const { return nodes_[i]; }

private:
  using Cube = std::array<long, 3>;
  struct CubeHash {
    std::size_t operator()(const Cube& cube) const {
      const auto mix = [](long place, std::size_t prime) { return static_cast<std::size_t>(place) * prime; };
      return mix(cube[0], 73856093) ^ mix(cube[1], 19349663) ^ mix(cube[2], 83492791);
    }
  };
  // Of a joined edge, else 0.
  double GetGap(const VyrContactSide& side) const;
  // How far from a place in the gap of a joint a known one may be and still be one with it, by where they lie on the
  // other operand. Below 0 when they have nothing in common there.
  double GetReachInGap(double gap, const VyrMathPoint& point, const VyrContactSide& side,
                       const VyrContactSide& known) const;
  // Makes one of the nodes at which a joined edge crosses beside an edge that passes through its gap, and tells which;
  // -1 for none.
  int UniteAcrossGap(const VyrMathPoint& point, const std::array<VyrContactSide, 2>& sides);
  void UniteBesideGap(int node, int operand);
  // Where what passes the node crosses the joint, or the next sheet; -1 for none.
  int FindAtJoint(int node, int operand, const VyrEdge& joint, double reach) const;
  // The nodes on one cell, in the order in which they were found there. A long joint has thousands: these are sought by
  // their places on an axis, too.
  class OnCell {
  public:
    explicit OnCell(const VyrCell& cell) : cell_(cell) {}
    void Add(int node, const VyrContactNodes& all);
    const std::vector<int>& GetAll() const { return nodes_; }
    // In any order, with some that lie farther off.
    template <class Visit>
    void VisitNear(const VyrMathPoint& point, double reach, Visit visit) const;

  private:
    static constexpr std::size_t kFew = 64;
    double GetPlace(const VyrMathPoint& point) const;

    const VyrCell& cell_;
    std::vector<int> nodes_;
    std::multimap<double, int> byPlace_;  // of many
    int axis_ = 0;
  };

  bool IsAtCorner(int node, const VyrVertex& corner, std::array<const VyrEdge*, 2> edges) const;
  // What the node is known to lie on now.
  void Register(int node, int operand, const VyrCell* known, const VyrCell* cell);
  template <class Visit>
  void VisitNear(const VyrMathPoint& point, Visit visit) const;
  Cube GetCube(const VyrMathPoint& point, int x = 0, int y = 0, int z = 0) const;

  double resolution_;
  // In blocks: they are large, and grow one by one.
  std::deque<VyrContactNode, VyrBlockAllocator<VyrContactNode>> nodes_;
  std::unordered_map<Cube, std::vector<int>, CubeHash> grid_;
  std::array<std::unordered_map<const VyrCell*, OnCell>, 2> onCells_;  // only looked up
  double widestGap_ = 0;                                               // of the edges among them
};
