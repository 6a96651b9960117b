#pragma once
#include <vector>

#include "VyrFaceTree.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"

// Raw wires of a parallel lie on the faces of a shell: at the gap of a joined edge they jump, run along the edge for a
// while, or break off. This makes them whole as if there were no gap: short edges on the faces lead across, and wires
// that only gaps part become one. The wires may be edited; edges that are left out stay in the model.
class GapBridges {
public:
  GapBridges(VyrGeoFactory* factory, VyrBody* shell, VyrKroJournalList* journal);
  // False when the shell has no gap.
  explicit operator bool() const { return faces_->GetGaps().Size() > 0; }

  // The place of the wire's edge there.
  static VyrMathPoint GetEndPoint(const VyrWire* wire, bool atStart);
  // No way from one wire to the next is longer.
  double GetLongestWay() const { return longestWay_; }
  // Nothing of it lies on a face beyond gaps.
  bool IsInGap(const VyrWire* wire) const;
  // How far the second wire starts from the end of the first one, if all between lies in gaps, or if they touch and may
  // do so; else negative.
  double GetWayTo(const VyrWire* from, const VyrWire* to, bool mayTouch) const;
  // A wire that was begun anew beside a gap may hold the last edges of one before it, too.
  void DropRepeated(VyrBody* body, std::vector<VyrRawCollint>& marked) const;
  // All of the wire is in another one, too.
  bool IsRepeated(const VyrBody* body, int wire) const;
  // A parallel that only dips into a gap runs along the edge to its end, and comes back from the other end. Both runs
  // give way to the stretch between: a wire ends where the next one, perhaps itself, leaves the gap.
  void MeetInGaps(VyrBody* body, std::vector<VyrRawCollint>& marked) const;
  // The first wire takes the edges of the second one. Positions of marked edges, from 1, follow.
  static void Join(VyrWire* wire, VyrRawCollint& marked, VyrWire* next, const VyrRawCollint& markedNext);
  // The wire goes on straight from its start or end, on the face there. Into a gap it need not go.
  void Extend(VyrBody* body, VyrWire* wire, bool atStart, const VyrMathPoint& to) const;
  // The first one goes on to the second one where both run straight towards each other.
  void LeadOn(VyrBody* body, VyrWire* wire, const VyrWire* next) const;
  // Its edges go on from one another then, those of a ring also from the last to the first.
  void Cross(VyrBody* body, VyrWire* wire, VyrRawCollint& marked, bool isRing) const;

private:
  // An edge as the wire runs.
  struct Step {
    VyrEdge* edge = nullptr;
    short sense = 1;
    bool isMarked = false;
  };
  struct End {
    VyrVertex* vertex;
    VyrMathPoint point;  // of the edge there
  };
  static End GetEnd(const Step& step, bool atStart);
  static VyrMathVector GetTangent(const Step& step, bool atStart);
  static std::vector<Step> GetSteps(const VyrWire* wire, const VyrRawCollint& marked);
  void SetSteps(VyrBody* body, VyrWire* wire, VyrRawCollint& marked, const std::vector<Step>& steps, bool isRing) const;
  // Of the joined edge on whose curves the step runs; 0 on faces.
  double GetGapAlong(const Step& step) const;
  bool RunsAlongGap(const Step& step) const { return GetGapAlong(step) > 0; }
  // A piece that runs as its neighbours do, only a little aside, stays: a straight way past it would be slanted, and
  // have corners for the parallels of the wire.
  bool IsSideStep(const Step& before, const Step& step, const Step& after) const;
  // Beside the gaps of the shell and of the guide a short piece may lie beside the straight way of its neighbours, as
  // where faces end at different heights.
  bool LiesBeside(const Step& before, const Step& step, const Step& after) const;
  bool GoesStraightOn(const VyrFace* face, const Step& before, const Step& after) const;
  bool AreOnePlace(const Step& one, const Step& other) const;
  // From where the step comes into the gap to where the other one leaves it.
  bool IsDip(const Step& comes, const Step& leaves) const;
  // All between lies in gaps. Only what dips into one at a flat angle may be long.
  bool IsAcross(const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat = false) const;
  // The way from one wire to the next goes on as they do.
  static bool GoesStraight(const VyrMathPoint& from, const VyrMathVector& before, const VyrMathPoint& to,
                           const VyrMathVector& after);
  VyrMathPoint GoOn(const Step& step, bool atStart, const VyrMathPoint& beside) const;
  // Where it meets its neighbour.
  void SetOwnVertex(VyrBody* body, VyrEdge* bridge, bool atStart, const Step& beside) const;
  // None where the ends meet; they have one vertex then.
  VyrEdge* Connect(VyrBody* body, const Step& before, const Step& after) const;
  VyrEdge* BridgeBetween(VyrBody* body, const Step& before, const Step& after) const;
  VyrFace* FindFaceUnder(VyrEdge& edge) const;
  VyrMathPoint BringOver(const VyrFace* face, const VyrMathPoint& point) const;
  // Also beyond the side of a gap.
  bool ReachesUnder(const VyrFace* face, const VyrMathPoint& point) const;
  // Where a way comes onto the face; its end when that lies beside it.
  VyrMathPoint FindEntry(const VyrFace* face, const VyrMathPoint& from, const VyrMathPoint& to) const;
  // A way that ends within the resolution beside a straight one ends on that: turned aside on a short way, it would be
  // a corner for the parallels of the wire.
  VyrMathPoint KeepStraight(const VyrFace* face, const VyrMathPoint& from, const VyrMathVector& tangent,
                            const VyrMathPoint& to) const;
  // On the face beside; null where its surface does not reach out.
  VyrEdge* Bridge(VyrBody* body, const End& from, const End& to, const Step& beside) const;

  VyrGeoFactory* factory_;
  VyrBody* shell_;
  VyrKroJournalList* journal_;
  double resolution_, longestWay_;
  std::shared_ptr<const VyrFaceTree> faces_;
};
