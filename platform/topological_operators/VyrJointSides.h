#pragma once
#include <array>
#include <optional>

#include "VyrContactPhase.h"
#include "VyrMathVector.h"

// On which side of what they meet the faces beside an edge lie.
class VyrJointSides : VyrContactPhase {
public:
  explicit VyrJointSides(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // Square to the edge, on the side of the face.
  static std::optional<VyrMathVector> FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                  const VyrMathPoint& point);
  // Of two edges that run together, each on the border of a face: whether the faces lie beside them the same way.
  static bool AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other, const VyrFace& otherFace);
  // A piece in the gap of a joined edge whose faces lie on both sides of what the edge meets there. They may overlap.
  bool PartsJoinedFaces(const Piece& piece) const;
  // A piece beside a joint whose sheets lie on one side of what they meet, one of them parallel to it.
  bool AreSheetsOnOneSide(const Piece& piece, int operand) const;
  // A piece along a joint, one of whose sheets is cut beside it. Up to there both lie on one side, and nothing is
  // parted.
  bool TouchesBeforeCrossing(const Piece& piece) const;
  // A piece in two faces, one of which comes out of the other one no farther than the gap of its joint beside it.
  bool OnlyGrazesJoint(const Piece& piece, int operand) const;
  // What the piece lies on, and the faces beyond an edge along which it runs there.
  VyrListPtrVyrFace FindFacesAlong(const Piece& piece, int operand, double gap) const;

private:
  // On which side of the other one a face leaves its joint: 1 where that one's normal points, 0 within it. A face that
  // runs parallel to it is there as a whole.
  struct SideBeside {
    int side;
    bool isParallel;
    bool passesLater = false;  // through it, beside the joint
    double height = 0;         // there, where it is parallel
  };
  // Whether another piece of the section runs inside the face there.
  bool IsCutAt(const VyrFace& face, const VyrMathPoint& point, const Piece& but) const;
  // Whether the section leads on into the face from an end of the piece, and the other one crosses it there at a flat
  // angle.
  bool IsCutFlatAtEndOf(const Piece& piece, const VyrFace& face, const VyrFace& other) const;
  // Beside a place of the piece, by its ratio.
  std::optional<SideBeside> FindSideBeside(const VyrEdge& joint, const VyrFace& face, const VyrFace& other,
                                           const Piece& piece, double ratio = 0.5) const;
  // Of both sheets of a joint; none where any has no clear one.
  std::optional<std::array<SideBeside, 2>> FindSidesBeside(const VyrEdge& joint, const VyrListPtrVyrFace& sheets,
                                                           const VyrFace& other, const Piece& piece,
                                                           double ratio = 0.5) const;
  // The edge of two faces along which the piece runs there, or null.
  const VyrEdge* FindFoldAlong(const Piece& piece, int operand, double gap) const;
  // Where a sheet leaves its joint: 1 between the faces of a fold, on the side where they are nearer to each other, 0
  // on one of them, else -1. None where these go on smoothly.
  std::optional<int> FindSideOfFold(const VyrEdge& joint, const VyrFace& sheet, const VyrEdge& fold,
                                    const VyrListPtrVyrFace& faces, const Piece& piece) const;
};
