#pragma once
#include <array>
#include <optional>

#include "VyrContactPhase.h"
#include "VyrMathVector.h"

// On which side of what they meet the faces beside an edge lie.
class VyrJointSides : VyrContactPhase {
public:
  explicit VyrJointSides(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // Of two edges that run together, each on the border of a face: whether the faces lie beside them the same way.
  static bool AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other, const VyrFace& otherFace);
  // A piece in the gap of a joined edge whose faces lie on both sides of what the edge meets there. They may overlap.
  bool PartsJoinedFaces(const Piece& piece) const;
  // A piece beside a joint whose sheets lie on one side of what they meet, one of them parallel to it.
  bool AreSheetsOnOneSide(const Piece& piece, int operand) const;
  // A piece in two faces, one of which comes out of the other one no farther than the gap of its joint beside it.
  bool OnlyGrazesJoint(const Piece& piece, int operand) const;

private:
  // Square to the edge, on the side of the face.
  static std::optional<VyrMathVector> FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                  const VyrMathPoint& point);
  // On which side of the other one a face leaves its joint: 1 where that one's normal points, 0 within it. A face that
  // runs parallel to it is there as a whole.
  struct SideBeside {
    int side;
    bool isParallel;
  };
  std::optional<SideBeside> FindSideBeside(const VyrEdge& joint, const VyrFace& face, const VyrFace& other,
                                           const VyrMathPoint& point) const;
  // What the piece lies on, and the faces beyond an edge along which it runs there.
  VyrListPtrVyrFace FindFacesAlong(const Piece& piece, int operand, double gap) const;
  // Of both sheets of a joint; none where any has no clear one.
  std::optional<std::array<SideBeside, 2>> FindSidesBeside(const VyrEdge& joint, const VyrListPtrVyrFace& sheets,
                                                           const VyrFace& other, const VyrMathPoint& point) const;
};
