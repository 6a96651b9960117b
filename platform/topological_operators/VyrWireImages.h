#pragma once
#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrFaceTree.h"
#include "VyrFaceTrimmer.h"
#include "VyrForward.h"
#include "VyrHashTable.h"
#include "VyrMathDirection.h"
#include "VyrSight.h"

// Images of wires on faces, square to them or along a direction: new edges that run as the wire does, cut at the edges
// of the faces, strung together across these. Where an edge lies on a face already it keeps its p-curve. What is made
// lies on its carriers by quiet links.
class VyrWireImages {
public:
  VyrWireImages(VyrBody* into, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrFace& faces);

  // Only what is no farther from the faces counts, and each part of a wire has one image, on the nearest face.
  void SetLayDown(double tolerance);
  // What is laid down past a corner of joined sheets goes along their edges there, as cuts need it, not straight on.
  void SetEndOnBorders() { endsOnBorders_ = true; }
  void SetDirection(const VyrMathDirection& direction) { direction_ = direction; }
  void SetMaxDistance(double distance) { maxDistance_ = distance; }
  // Of several images of a wire only the nearest one.
  void SetOnlyNearest() { onlyNearest_ = true; }
  void SetSight(std::function<VyrSight(VyrFace*)> getSight) { getSight_ = std::move(getSight); }
  // Edges that cannot be projected on a face are left out there.
  void SetTrapErrors() { trapsErrors_ = true; }

  // New edges that follow each other, or a single vertex when the wire has shrunk to a point.
  struct String {
    VyrListPtrVyrEdge edges;
    VyrVertex* point = nullptr;
  };
  // An edge, or a vertex that stands for a whole edge, with the edge it comes from and the face on which it lies.
  struct Image {
    VyrCell* cell;
    VyrEdge* source;
    VyrFace* face;
    VyrCell* carrier;
    double distance;  // the largest one
  };
  // An end of a new edge, with what it comes from.
  struct End {
    VyrVertex* vertex;
    VyrCell *source, *carrier;
    int side;  // 1 or 2 where the border of the faces cuts the start or the end of a wire off, else 0
  };
  // Where a wire leaves the faces.
  struct Loss {
    VyrEdge* source;
    VyrCrvParam at;
  };

  std::vector<String> Run(VyrDomain* wire);
  // Of all runs.
  const std::vector<Image>& GetImages() const { return images_; }
  const std::vector<End>& GetEnds() const { return ends_; }
  const std::vector<Loss>& GetLosses() const { return losses_; }
  // Drops what has been removed from the model, and takes what cells have become since.
  void ForgetRemoved();
  void Follow(const VyrKroJournalList& journal);

private:
  // Parameters on one curve, rising, and on another one.
  using Pairs = std::vector<std::pair<double, double>>;
  // For the nodes of the present wire: those of all wires may be thousands of times as many.
  template <class T>
  using ByNode = std::map<int, T>;
  // An edge of the wire with its parameters, as the wire runs.
  struct Step {
    VyrEdge* edge;
    double start, end;
  };
  struct Place {
    int step;
    double at;
  };
  // A surface with its faces near an edge.
  struct Target {
    VyrSurface* surface;
    std::vector<VyrFace*> faces;
  };
  // Image of a whole edge on a surface.
  struct Track {
    VyrPCurve* pcurve;
    VyrEdgeCurve* curve;                                // made when it is needed first
    Pairs pairs;                                        // parameters on the edge's curve, rising, and on the p-curve
    std::shared_ptr<VyrProjectionCrvSur> projection{};  // none when the p-curve is the edge's own
  };
  struct Piece {
    int step;
    double from, to;  // on the source, as the wire runs
    VyrFace* face;
    VyrEdge* along;  // the border edge that it follows
    VyrPCurve* pcurve;
    VyrEdgeCurve* curve;
    double start, end;  // on its curve, as the wire runs
    int nodes[2];
    double distance;
    std::vector<VyrWayInFace> others{};  // further faces in which it lies, such as those on which another one ends
  };

  void TakeSteps(VyrDomain* wire);
  // All that there is of its images, in order.
  void FindPieces();
  // What is known to lie on the faces, as sections are, stays as it is. False when any part of the wire is not.
  bool TakeOverLinks();
  // What was projected over a joint at a flat angle runs on in its gap, beyond the border of the face. A cut would turn
  // the tip there inside out: it goes along the joint.
  void FollowJointsPassed();
  void EndAtJointPassed(Piece& piece, int end, std::vector<Piece>& ways);
  // The last place inside its face before an end outside.
  std::optional<double> FindPlaceLeft(const Piece& piece, int end) const;
  struct LyingStep {
    Piece piece{};
    std::array<std::pair<VyrContactSide, VyrContactSide>, 2> ends;  // on the wire, on the faces
  };
  std::optional<LyingStep> FindLyingStep(int step) const;
  // Where a strip has no width a vertex lies on both its borders, and parts it.
  void NoteFurtherSides(int node, VyrVertex& source);
  std::vector<int> FindFacesNear(const VyrEdge* edge) const;
  void FindImages(int step);
  void FindImages(int step, const Target& target);
  void AddOwnTracks(const Step& step, VyrSurface* surface, std::vector<Track>& tracks) const;
  void AddProjections(int step, const Target& target, std::vector<Track>& tracks);
  void AddPoint(int step, VyrFace* face, const VyrSurParam& at, double distance);
  // By the border of the face.
  void CutTrack(int step, VyrFace* face, Track& track);
  VyrFacePlace LocateInCorner(const VyrFace* face, const VyrFacePlace& known, const VyrSurParam& at,
                              bool isEndOfWire) const;
  int AddNode(int step, double onSource, VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at,
              bool isApart = false);
  void SetCurve(Piece& piece, Track& track, const VyrFaceTrimmer::Piece& part) const;
  void AddPiece(const Piece& piece);

  // What starts and ends in one corner of joined faces has never left it.
  void UniteEndsInCorners();
  bool StaysInCorner(const Piece& piece) const;
  bool IsInOrder(const Piece& a, const Piece& b) const;
  void DropSeenInParts();
  void DropFarther();
  // Ends that belong together but came down apart.
  void JoinEnds();
  // What a wire does within the gaps of joined edges belongs to the pieces beside them: where it crosses at a flat
  // angle, passes a corner, bends, starts or ends there.
  void LeaveGapsToFaces();
  void MeetInGap(Piece& piece, Piece& next) const;
  // Over a gap the longer one of two goes on where the wire cuts.
  bool IsLongerCut(const Piece& piece, const Piece& other) const;
  // On the curve of a piece that is laid down, where that reaches so far.
  std::optional<double> FindImageOf(double onSource, const Piece& piece) const;
  // Where faces overlap the way along their edge would lead back: a piece ends beside the start of the next one.
  bool EndInOverlap(Piece& piece, const Piece& next) const;
  bool ExtendOverGap(Piece& piece, Piece& next) const;
  // What leaves over one joint and comes in over the next one passes their corner, or runs round it.
  bool MeetInCorner(Piece& piece, Piece& next, std::vector<Piece>& between);
  // A wire that dips into the gap and comes back to its face some way on follows the joint, also round a corner.
  bool ComeBackAlongJoint(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps, std::vector<Piece>& between);
  // That lies in gaps between the ends of two pieces whose faces have only this in common; null for none.
  VyrVertex* FindCornerPassed(const Piece& piece, const Piece& next) const;
  // Where an earlier cut has crossed the gap of a joint at a flat angle it has left a short border along that, between
  // corners as wide as the gap was. What runs beside it there goes along it, too.
  std::optional<Piece> FindWayLeftInGap(const Piece& piece, const Piece& next) const;
  // How far the ends of the edges around it lie apart.
  double GetWidthOf(const VyrVertex& corner) const;
  // Up to a place on its source, if all on the way lies in a gap at that end, or at the neighbour's there.
  bool Extend(Piece& piece, int end, double to, const Piece* neighbour) const;
  // Where one ends and the next one begins.
  void ShareNode(Piece& piece, Piece& next);
  void ExtendToEnd(Piece& piece, int end);
  // Between two places of a joined edge: as short a way is part of crossing its gap.
  bool OnlyCrosses(const VyrEdge& edge, const VyrMathPoint& from, const VyrMathPoint& to) const;
  bool RunsInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const;
  // Where a projected wire lies in a gap, and no face beside that has an image of it, it comes down on the joined edge.
  // What only crosses between two faces does not.
  void FollowGaps();
  // The face from which the wire comes to each node (end 0) or to which it goes on from there (1), also by way of
  // joints.
  ByNode<const VyrFace*> FindFacesBeside(int end) const;
  void FollowGap(VyrEdge& gap, int step, std::vector<Piece>& found);
  // On its own curve to where an edge of the wire starts or ends in the gap, if that is no long way.
  bool GoOnToCorner(Piece& piece, int end, VyrEdge& gap);
  // Those over which a part of an edge of the wire lies, whose length is given.
  VyrListPtrVyrEdge FindGapsUnder(int step, double length) const;
  // Where an edge of the wire passes a place of a joint, which may be far shorter than that edge.
  double FindPlaceOver(const VyrEdge& joint, double ratio, int step) const;
  double GetChord(int step) const;
  void FollowGap(VyrEdge& gap, int step, double from, double to, std::vector<Piece>& found);
  // So far a wire may run in the gap of a joint on its way out of the faces.
  double GetLongestWayOut(const VyrEdge& joint) const;
  // Where to look for a gap under a part of an edge of the wire, in its order.
  std::vector<double> FindProbes(const VyrEdge& gap, int step, double from, double to) const;
  // Images of a wire that crosses a gap end on both sides of it, or in it.
  void GoOnOverGaps();
  // Pieces that meet the next one anyhow, and those that they reach.
  void FindNeighbours(std::unordered_set<const Piece*>& goingOn, std::unordered_set<const Piece*>& reached) const;
  void JoinOverGap(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps, std::vector<Piece>& between);
  // Where pieces on several faces meet they do so on what these have in common, though the gap may be between.
  void LayNodesBetweenFaces();
  // Short pieces that begin and end on one joint, and never leave its gap, only cross it.
  void DropWaysAcrossGaps();
  // Behind the last piece of such a way; its first one where there is none.
  std::size_t FindEndOfWayAcross(std::size_t first) const;
  // Where sheets overlap a piece lies in both. In the one where it ends inside, and nothing goes on, it cuts nothing.
  void DropStumpsInOverlaps();
  // An end on a face, within the gap of a joined edge, lies on that edge when the wire goes on from there.
  VyrContactSide LayBesideJoint(int node, const VyrMathPoint& end, VyrEdge& joint);
  // Each face of a joined edge tells of a part of the way along it.
  void UniteAlongGaps();
  bool IsWithinGaps(const Piece& piece) const;
  // All of a stretch of the wire, or of what lies between two pieces, comes down in gaps.
  bool ComesDownInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const;
  bool IsWayInGaps(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& gaps) const;
  // The place of the wire that an end stands for. On a long wire the piece knows it to a tenth of a millimetre only;
  // along a direction it is exact.
  double FindOnSource(const Piece& piece, int end) const;
  // Both sides of a gap have an image of a part of what the piece stands for.
  bool IsBesideInGap(const Piece& piece, const Piece& other) const;
  // By stretches of its edge of the wire.
  bool IsCovered(const Piece& piece, std::vector<std::pair<double, double>> stretches,
                 const VyrListPtrVyrEdge& gaps) const;
  // What lies in a gap and comes down on the other side of it, too.
  void DropWithinGaps();
  void UniteBeside(const std::array<int, 2>& ends);
  void DropWithinGaps(std::vector<std::vector<int>>& chains) const;
  // A corner of several panels is one place, as wide as their gaps. Between the edges of any other one there may be no
  // room for a piece.
  void DropWithinCorners();
  // Nor for several that lead out of it and back.
  void DropWaysBackToCorners();
  VyrVertex* FindCornerOf(const Piece& piece) const;
  // Pieces that follow one another end and start beside one corner of the faces.
  void MeetBesideCorners();
  // An end at an inner edge, close to where that meets the border, is in the corner there.
  void EndBesideBorder();
  // Between an inner edge and a border that leave a corner at a flat angle, where no image has a length.
  bool IsInTip(const VyrMathPoint& place, const VyrEdge& edge, const VyrVertex& corner) const;
  // A short image beside the one that goes on leads nowhere, and one that runs beside it is the same.
  void DropStumps();
  // A wire that leaves the faces over the gap of a joint does so past the end of that: its image ends at the corner
  // there.
  void EndAtCorners();
  // Past which the wire leaves the gap of a joint in which a piece ends; null where it does not.
  VyrVertex* FindCornerLeft(const Piece& piece, int end, VyrEdge& joint) const;
  // The joints in whose gaps it ends, and others there that are no longer than they may be apart.
  VyrListPtrVyrEdge FindWaysOut(const Piece& piece, int end) const;
  bool IsShorter(const Piece& piece, double length) const;
  // What leads from one place of a joint to another one and never leaves its gap parts nothing: it lies on the joint.
  void LayAlongJoints();
  // What leads from corner to corner beside an edge of its face would part that from nothing. False when none is there.
  bool LayBetweenCorners(Piece& piece) const;
  // Where the tip of a face has no width, what runs along its free border runs along the inner edge there, too: that
  // leads on.
  void LeaveBordersOfTips();
  // False where it has no length on the edge.
  bool LayAlong(Piece& piece, VyrEdge& edge) const;
  // Further off a way along the joint leads there.
  void EndAt(VyrVertex& corner, Piece& piece, int end, VyrEdge& joint, std::vector<Piece>& ways);
  // How many of the faces an edge bounds: 2 where there are more.
  int CountSides(const VyrEdge& edge) const;
  bool IsOnFreeBorder(const VyrVertex& corner) const;
  bool IsOnFreeEdge(int node) const;
  // From a joint to the border beside it, which may be nearer than the gap is wide.
  bool PartsStrip(const Piece& piece) const;
  // In the corner of several panels the image stands still while the wire crosses their gaps.
  void DropStandstills(std::vector<int>& chain) const;
  Piece* FindNextOverGap(const Piece& piece, const std::vector<Piece*>& others,
                         const std::unordered_set<const Piece*>& reached, VyrListPtrVyrEdge& gaps);
  // How far apart places may lie that are one over these gaps.
  double GetReach(const VyrListPtrVyrEdge& gaps) const;
  // Over any gap of the faces.
  double GetWidestReach() const { return nodes_.GetReachAcross(tree_->GetWidestGap()); }
  // On its own curve, to beside a place.
  bool GoOnTo(Piece& piece, int end, const VyrMathPoint& place, const VyrListPtrVyrEdge& gaps) const;
  // Where the gap in which a piece ends goes on into the one from which the next piece starts; null when it does not.
  VyrVertex* FindCornerBetween(const Piece& piece, const Piece& next) const;
  void LeadRound(VyrVertex& corner, Piece& piece, Piece& next, std::vector<Piece>& between);
  // Faces may overlap, but what they carry follows one another.
  void PutInOrder(Piece& piece, Piece& next) const;
  // Along an edge on which the pieces end apart.
  Piece LeadAlong(Piece& piece, Piece& next) const;
  // Also those beside the end. Where a neighbour takes no part there is no gap to cross.
  VyrListPtrVyrEdge FindGapsNear(const Piece& piece, int end) const;
  VyrListPtrVyrEdge FindGapsNear(const Piece& piece) const;  // at both ends
  // Also other edges on which the piece ends: over a fold what lies square to one face is not so to the next one.
  VyrListPtrVyrEdge FindJointsNear(const Piece& piece, int end) const;
  VyrListPtrVyrEdge FindJointsUnder(const Piece& piece) const;
  // What runs over the room between the normals of two faces comes down on both, or on neither. Where both have an
  // image of its end only the next face keeps its own.
  void DropEndsSeenTwice();
  // By one of those that may be, or by several that follow each other.
  bool IsSeenBeside(const Piece& piece, const VyrListPtrVyrEdge& joints,
                    const std::function<bool(const Piece&)>& mayBe) const;
  bool AreBesideJoint(const Piece& piece, const Piece& other, double onSource, const VyrListPtrVyrEdge& joints) const;
  // Whether the next piece starts at the edge where the first one ends, or round a corner from it; not on another
  // layer.
  bool MeetAtJoints(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& joints) const;
  // Both images of a stretch over an edge pass each other: one of them leaves its way for the start of the other one.
  bool LeadOver(Piece& piece, Piece& next, std::vector<Piece>& between);
  bool Leave(Piece& piece, int end, Piece& other, std::vector<Piece>& between);
  // What runs beside the faces comes down on their edges, if it does so from end to end.
  static double ConvertForth(const Pairs& pairs, double x);
  static double ConvertBack(const Pairs& pairs, double y);
  void FollowEdges();
  void FollowEdges(int step, double from, double to, std::vector<Piece>& found);
  // An edge of the faces that runs beside an edge of the wire, with pairs of their parameters.
  struct Beside {
    VyrEdge* edge;
    VyrFace* face;
    Pairs pairs;
    double distance;
  };
  std::vector<Beside> FindEdgesBeside(int step, double low, double high) const;
  void EndOnEdge(Piece& piece);
  void FindLosses();
  void AddLosses(const Place& from, const Place& to);
  std::vector<std::vector<int>> ChainPieces() const;
  // One chain, or one point.
  void KeepNearest(std::vector<std::vector<int>>& chains);
  std::vector<String> MakeStrings(std::vector<std::vector<int>>& chains);
  // Where the wire touches the outline of the faces, its images on both sides of that meet. Each goes on on its own
  // side: on one face that is the way round a corner.
  bool StaysRather(const Piece& piece, const Piece& next, const Piece& other) const;
  // Whether a closed wire leads all the way round from one piece to another one on the same edge, which begins before.
  bool GoesRound(const Piece& from, const Piece& to) const;
  double GetWay(const Piece& from, const Piece& to) const;
  double GetDistance(const std::vector<int>& chain) const;
  VyrMathPoint GetSourcePoint(int step, double at) const;
  VyrMathPoint GetPoint(const Piece& piece, double ratio) const;

  void RemoveUnusedCurves(const std::vector<std::vector<int>>& chains);
  VyrVertex* RequireVertex(int node, int side);
  void MakeEdges(const Piece& piece, bool isFirst, bool isLast, String& string);

  VyrBody* into_;
  VyrSoftwareConfiguration* configuration_;
  double resolution_;
  VyrListPtrVyrFace faces_;
  std::shared_ptr<const VyrFaceTree> tree_;
  mutable VyrCellHashTable takingPart_;  // the faces, once there is a gap
  std::optional<double> layDown_;
  std::optional<VyrMathDirection> direction_;
  double maxDistance_;
  bool onlyNearest_ = false, trapsErrors_ = false, endsOnBorders_ = false;

  std::function<VyrSight(VyrFace*)> getSight_;  // none: all of each

  VyrContactNodes nodes_;
  std::vector<Image> images_;
  std::vector<End> ends_;
  std::vector<Loss> losses_;

  // Of the present wire.
  struct Point {
    int step, node;
    VyrFace* face;
    double distance;
  };
  std::vector<Step> steps_;
  bool isClosed_ = false;
  std::vector<Track> projections_;
  std::vector<Piece> pieces_;
  std::vector<Point> points_;
};
