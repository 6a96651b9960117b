/*
 * Holds the texts that tell a caller how to change his input when a healing fails. Where the cause
 * is known, code can name one of the constants; where only the step is known, GetHealReason turns
 * its number into a more general text. Both give pointers to string literals, which live as long
 * as the program, so nobody has to free or copy them. ThrowHealError takes such a pointer as its
 * reason and sets it as the first parameter of the error.
 */
#pragma once

// What errors tell a host that he can mend.

inline constexpr const char* kSmoothNeighbour =
    "a changed face runs smoothly into its neighbour: move both together, or give the edge between them a curve";
// Literals side by side are joined with nothing between them, so each part but the last ends in a
// space; without it "a step" would read "astep" here.
inline constexpr const char* kWideGap =
    "surfaces that meet in a vertex of a changed face lie too far apart there: heal the body first; where it keeps a "
    "step in a smooth sheet, take the face out and join a new one in its place";
inline constexpr const char* kCurveOffFace =
    "a given curve does not lie on the surfaces that the faces of its edge get";
inline constexpr const char* kPlaceOffFace =
    "the new place of a vertex lies beside one of its faces: give it a target on all of them; where joined faces keep "
    "a step there, take the changed ones out and join new ones in their place";
inline constexpr const char* kOneSurface =
    "neighbours get new surfaces of one shape: give both of them the same surface";
inline constexpr const char* kNoLimits =
    "a new surface beside an edge along which faces touch needs limits: give them with the surface";
inline constexpr const char* kPartOfOneSurface =
    "faces that share a surface keep the edges between them only as halves of a whole turn: give the edge a curve";
inline constexpr const char* kRoundPoles =
    "a face would reach round both poles of its surface: part it between them first";
inline constexpr const char* kPassedVertex =
    "an edge would end beyond a vertex that only splits it: go a shorter way, or take the vertex out by "
    "VyrCreateTopXSimplif first";
inline constexpr const char* kLostEnd =
    "an edge that ends on a face, as one between two patches, would no longer end there: go a shorter way, or cut a "
    "hole anew in its new place";
inline constexpr const char* kCrossedBorder =
    "a cut would reach over an edge of its wall: where this only parts the wall, give that edge a curve beside the "
    "cut; else go a shorter way";
inline constexpr const char* kFin =
    "a new round wall would take only a part of a cut or boss on it, and leave a fin of the rest: make that anew after "
    "the change; else go a shorter way";
// There are no heal objects for seams and slits, so the text asks for a parted face and not for a
// shorter way.
inline constexpr const char* kSeam =
    "a changed face reaches a seam or slit, an edge that ends where it starts, or a place where the body touches "
    "itself: part that face there first, as into halves";
inline constexpr const char* kLeftSeam =
    "an edge between changed faces ends on a smooth edge beside them and would leave it: move them along that one, or "
    "cut the hole through the finished body, so that its walls are whole there; else make the cut anew";
inline constexpr const char* kPartedVertex =
    "faces that meet in a vertex would no longer do so, which takes other edges: make the cut anew with its new tool";
inline constexpr const char* kEdgesWithoutCorners =
    "sharp and smooth edges are healed with their corners: leave SetHealEdgesOnly out";
inline constexpr const char* kBorderStays =
    "a free border that moves by itself would stay: move those that it meets, too, and the vertices of them all";
inline constexpr const char* kVertexStays =
    "a moved vertex of a free border would not reach its place: move the faces beside it along, or the vertex "
    "in a run of its own";
inline constexpr const char* kStillCross =
    "faces would cross once the gaps are closed: their surfaces reach through each other, so move them apart first";

// What an error tells that knows no more than the step in which it arose.
inline const char* GetHealReason(int stage) {
  // Negative stages end here too. ThrowHealError takes null as no reason and then sets no
  // parameter.
  if (stage < 20) return nullptr;
  // The limits rise and the first test that holds answers, so each range needs only its upper end:
  // 20 to 49 stop here, while 65 passes this test and the next and gets the text for 60 to 69. A
  // new range must stand before any wider limit, which would otherwise take its stages.
  if (stage < 50)
    return "surfaces that are to touch along an edge do not: move them together, or give the edge a curve";
  if (stage < 60)
    return "the surfaces around a vertex have no place in common near it: go a shorter way, or move its other faces "
           "too; on a free border, give it a target point; where edges would come or go, make the cut anew";
  if (stage < 70)
    return "the surfaces on both sides of an edge have no curve in common near it: go a shorter way; where edges would "
           "come or go, make the cut anew";
  if (stage < 90)
    return "edges that follow each other on a face do not meet on it: go a shorter way, or heal the body first";
  // Takes 90 and everything above, so a stage number added at the end gets this text until it has
  // a range of its own.
  return "the faces would turn over or leave gaps: go a shorter way, or heal the body first";
}
