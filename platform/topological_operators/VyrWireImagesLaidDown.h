#pragma once
#include <optional>
#include <vector>

#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"
#include "VyrWireImages.h"

// Images of a wire that is laid down follow one another as the wire does.
class VyrWireImagesLaidDown : VyrWireImagePhase {
public:
  explicit VyrWireImagesLaidDown(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts) {}

  // Ends that belong together but came down apart.
  void JoinEnds();
  // Where pieces on several faces meet they do so on what these have in common, though the gap may be between.
  void LayNodesBetweenFaces();
  // Where the wire leaves the faces.
  void FindLosses(std::vector<VyrWireImages::Loss>& losses) const;

private:
  struct Place {
    int step;
    double at;
  };
  // What a wire does within the gaps of joined edges belongs to the pieces beside them: where it crosses at a flat
  // angle, passes a corner, bends, starts or ends there.
  void LeaveGapsToFaces();
  void MeetInGap(Piece& piece, Piece& next) const;
  // On the curve of a piece that is laid down, where that reaches so far.
  std::optional<double> FindImageOf(double onSource, const Piece& piece) const;
  // Where faces overlap the way along their edge would lead back: a piece ends beside the start of the next one.
  bool EndInOverlap(Piece& piece, const Piece& next) const;
  bool ExtendOverGap(Piece& piece, Piece& next) const;
  // Where one ends and the next one begins.
  void ShareNode(Piece& piece, Piece& next);
  // Up to a place on its source, if all on the way lies in a gap at that end, or at the neighbour's there.
  bool Extend(Piece& piece, int end, double to, const Piece* neighbour) const;
  void ExtendToEnd(Piece& piece, int end);
  bool RunsInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const;
  // That lies in gaps between the ends of two pieces whose faces have only this in common; null for none.
  VyrVertex* FindCornerPassed(const Piece& piece, const Piece& next) const;
  // Where an earlier cut has crossed the gap of a joint at a flat angle it has left a short border along that, between
  // corners as wide as the gap was. What runs beside it there goes along it, too.
  std::optional<Piece> FindWayLeftInGap(const Piece& piece, const Piece& next) const;
  // Where sheets overlap a piece lies in both. In the one where it ends inside, and nothing goes on, it cuts nothing.
  void DropStumpsInOverlaps();
  void AddLosses(const Place& from, const Place& to, std::vector<VyrWireImages::Loss>& losses) const;

  VyrWireImageWays ways_;
};
