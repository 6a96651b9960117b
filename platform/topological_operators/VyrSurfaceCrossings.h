#pragma once
#include <optional>
#include <vector>

#include "VyrContactPhase.h"
#include "VyrEdgeCrossings.h"
#include "VyrFaceTrimmer.h"
#include "VyrSurLimits.h"

// Surfaces against surfaces: their branches, cut at the nodes that the edges have given, lie in one face of each
// operand or in none. Notes where they run in the gap of a joined edge.
class VyrSurfaceCrossings : VyrContactPhase {
public:
  VyrSurfaceCrossings(VyrContacts& contacts, const VyrEdgeCrossings& edges)
      : VyrContactPhase(contacts), edges_(edges) {}
  void Run();

private:
  using Surfaces = VyrEdgeCrossings::Surfaces;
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
  // Part of a branch.
  struct Span {
    Stop start, end;
    bool isInside = false;  // both faces, though the branch as a whole may be in a gap
  };
  class GapParting;

  void CrossSurfaces(const Surfaces& surfaces, const VyrSurLimits& first, const VyrSurLimits& second);

  // Short branches near a corner are easily overlooked: they are traced from the nodes at which the surfaces cross, but
  // no branch has passed.
  void FollowMissed(const Surfaces& surfaces, VyrIntersectionSurSurWithInits& crossing, const std::vector<int>& nodes,
                    const std::vector<int>& crossings, std::vector<int>& passed);
  // What only runs along a border is found by its edges.
  bool RunsInside(const Surfaces& surfaces, VyrEdgeCurve& curve) const;
  std::vector<int> FindMissed(const Surfaces& surfaces, const std::vector<int>& nodes, std::vector<int> passed) const;
  std::vector<VyrEdgeCurve*> TraceFrom(const std::vector<int>& nodes, VyrIntersectionSurSurWithInits& crossing,
                                       const Surfaces& surfaces) const;

  // ---- Steps along a branch, in their order. Notes the nodes that it passes.
  void FollowBranch(const Surfaces& surfaces, VyrEdgeCurve* curve, const std::vector<int>& nodes,
                    const std::vector<int>& crossings, std::vector<int>& passed);
  void FindStops(Branch& branch) const;
  // An edge that dips in where both surfaces touch crosses the other one on both sides of the branch: both crossings
  // are one place, where it passes the branch.
  void FindStopsOnTouch(Branch& branch);
  // For a node on an edge of the operand: where that passes the branch.
  std::optional<Stop> FindPassage(const Branch& branch, int node, int operand) const;
  // Whether the first one is on an edge of the other one, or at its end.
  bool AreAlongOneEdge(int node, int other) const;
  // A node on an edge that is one with a place farther along.
  void UniteOnTouch(const Branch& branch, int place, int node);
  // On the same edges and faces.
  int AddPlaceBeside(int node, const VyrMathPoint& point);
  // Of a node, as seen from a branch: where a sheet ends on another one within a gap, that one is parted beside it.
  VyrMathPoint FindPlaceOn(const Branch& branch, int node) const;
  // Of two stops in one place one may lie beside the branch, also where that turns back at its node.
  void DropStopsBeside(Branch& branch) const;
  // The ends that are no stops yet. One in the gap of a joined edge belongs to the node there.
  void AddEnds(Branch& branch) const;
  // An edge that hardly leaves the other surface may be told to touch it, and the branch crosses it all the same on its
  // way from one face to the next one.
  void AddStopsBetweenFaces(Branch& branch);
  static std::vector<VyrFaceTrimmer::Piece> TrimWay(const Branch& branch, const Stop& start, const Stop& end,
                                                    int operand, const VyrFace* face);
  // At a place on the border of one of the faces.
  Stop AddStop(const Branch& branch, double onPCurve, int operand, VyrFace* own, VyrFace* other);
  // Where it comes over a seam and turns back: the search for edges takes that for one touch of the seam.
  std::vector<Stop> AddStopsOfTurn(const Branch& branch, const Stop& start, const Stop& end, int operand);
  std::optional<Stop> FindStopBetweenFaces(const Branch& branch, const Stop& start, const Stop& end, int operand);
  void AddPieceOf(const Branch& branch, Stop& start, Stop& end);
  // Where the branch is shorter than the way along a joint between the same nodes.
  void AddWayOfJoint(const Piece& piece);
  // What leaves the face right behind a node has most of its way outside. It ends at the joint that it crosses there.
  bool EndAtJoint(const Branch& branch, Stop& stop, const Stop& from) const;
  // Beside a pole the branch may turn round its vertex within the resolution: on the way to `to` it starts behind that.
  double FindEndBeforeTurn(const Branch& branch, const Stop& stop, double to) const;
  // Of the spans what lies in the face. Between these the branch is in the gap of a joined edge, which is noted.
  std::vector<Span> PartAtGaps(const Branch& branch, int operand, const Beneath (&beneath)[2],
                               const std::vector<Span>& spans);

  // False when there is none, and for what runs along an edge that lies on the other surface: that is found with it.
  bool FindBeneath(int operand, const Piece& piece, Beneath& beneath) const;
  bool AreOnePlace(const Branch& branch, double a, double b) const;
  // The one at which a branch crosses the joined edge in whose gap it ends; -1 for none. At a slant the borders of both
  // faces meet the branch farther apart than their gap.
  int FindSeamNode(const Branch& branch, double end) const;
  // A branch enters a face through a node. One that ends outside without any has come past a joined corner: its stop
  // moves to the border. Or it only touches what edges enclose beyond a corner in which they do not quite meet: then
  // false.
  bool MoveInside(const Branch& branch, Stop& stop, const Stop& next, const Beneath (&beneath)[2]) const;

  const VyrEdgeCrossings& edges_;
};
