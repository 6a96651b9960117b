#pragma once
#include <unordered_map>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrForward.h"
#include "VyrMathVector2D.h"

// Borders in the parameter plane of a surface: closed chains of p-curves, each with its region on the left as seen from
// the tip of the surface's normal (side 1) or from the other end (side -1). Closed directions are unrolled: a chain
// runs on without jumps, may end whole turns away from its start, and is met at all its images. A pole or apex is a
// side without a curve. Distances are those of the parameter plane; what lies ON the border is the caller's to find
// first.
class VyrFlatBorder {
public:
  // A p-curve from one parameter to another; `from` is the greater one when the chain runs against it. A side without a
  // curve is straight: it starts at `shift`, and `from` and `to` are the way to its end.
  struct Piece {
    const VyrPCurve* curve = nullptr;
    double from = 0, to = 0;
    VyrMathVector2D shift{};  // whole periods, set when the piece is added
    int chain = 0;
  };
  struct Chain {
    int first = 0, end = 0;            // its pieces
    int firstChord = 0, endChord = 0;  // what they are cut into
    int turns[2] = {0, 0};             // whole periods from its start to its end
    double area = 0;                   // of what lies to its left when it makes no turn; negative for a hole
  };

  // Pieces that `known` has too are not measured anew: a cut leaves most borders of a face as they are. It is on the
  // same surface and stays as it is meanwhile.
  explicit VyrFlatBorder(const VyrSurface* surface, short side = 1, const VyrFlatBorder* known = nullptr);

  const VyrSurface* GetSurface() const { return surface_; }
  // The pieces follow each other in space; where they leave a gap, a straight line closes it. Answers the number of the
  // chain, from 0.
  int AddChain(std::vector<Piece> pieces);
  // Those of a chain stand together, its sides without a curve behind them.
  const std::vector<Piece>& GetPieces() const { return pieces_; }
  const std::vector<Chain>& GetChains() const { return chains_; }
  // No chain follows: gives back the room for more.
  void Close();
  // Smallest rectangle of the unrolled chains.
  void GetExtremities(VyrMathPoint2D& low, VyrMathPoint2D& high) const;

  // True when the place lies in the region that all chains bound together. Without any chain everything is inside.
  bool IsInside(const VyrMathPoint2D& at) const;
  // For chains of several regions: those that bound one region, outer chain first, in the order of their first chains.
  std::vector<std::vector<int>> GroupRegions() const;
  // All chains bound one region together, and none lies beyond another one.
  bool BoundsOneRegion() const;

private:
  // Part of a piece that hardly bends, as a chord with the room that the curve needs beside it.
  struct Chord {
    int piece : 31;
    bool isBridge : 1;  // from the end of its piece to the next one
    double from, to;
    VyrMathPoint2D start, end;
    double room;
  };
  // Of a piece as a whole.
  struct Measures {
    double sector = 0;  // twice the area between the piece and the way from its start to its end
    bool hasExtent = false;
    VyrMathPoint2D low, high;  // once they were asked for
  };
  struct Hit {
    double way = 2;  // from 0 to 1 along the way; more when nothing is met
    int piece = -1;
    bool fromInside = false;
    double doubt = 2;  // where the way first touches a border, or passes an end of a piece
    bool IsClear() const { return way < doubt; }
  };
  // Of two pieces that meet at a pole: the way round it from the one to the other where they first are apart, else 0.
  double MeasureParting(const Piece& arriving, const Piece& leaving, int round) const;
  void Unroll(std::vector<Piece>& pieces, Chain& chain) const;
  bool PassesPoint(const VyrMathPoint2D& at, const VyrMathPoint2D& other, int direction) const;
  // The ways along poles and apexes from piece to piece.
  void AddPointedSides(int number, const Chain& chain);
  void FlattenWhole(int piece);
  // False when the piece is not known.
  bool TakeKnown(int piece);
  struct Place {
    VyrMathPoint2D at;
    VyrMathVector2D tangent;
  };
  Place EvalPlace(int piece, double t) const;
  void Flatten(int piece, double from, const Place& start, double to, const Place& end, int depth);
  double MeasureSector(int piece, int firstChord) const;
  void Bridge(int piece, int next);
  double MeasureArea(const Chain& chain) const;
  // A few chords near the place, the nearest first.
  std::vector<int> FindNearChords(const VyrMathPoint2D& at) const;
  // First chord that the straight way meets; with `leaving`, only where it leaves a region.
  Hit FindFirst(const VyrMathPoint2D& from, const VyrMathPoint2D& to, bool leaving, int except) const;
  // Parts of a chord are met with the length that it has as a whole.
  void Meet(const Chord& chord, double whole, const VyrMathPoint2D& from, const VyrMathPoint2D& to, bool leaving,
            Hit& best) const;
  // The first border that is met from a chain on the side of its region; with `leaving` as above. Nothing for an outer
  // chain.
  Hit LookOut(int chain, bool leaving) const;
  // The angle by which a chord, bent as its piece is, runs round a place.
  double MeasureTurn(const Chord& chord, const VyrMathPoint2D& at) const;
  // Whether the chains run round the place as round the region. Only without closed directions.
  bool IsRunRound(const VyrMathPoint2D& at) const;
  // Farthest place of a chain in a direction.
  VyrMathPoint2D FindFarthest(int chain, const VyrMathVector2D& ahead) const;
  VyrMathBox GetBox() const;
  // Calls `visit` with the chords near a straight way.
  template <class Visit>
  void VisitChords(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const;
  const VyrBoxTree& GetTree() const;
  const std::vector<VyrMathBox>& GetChainBoxes() const;

  const VyrSurface* surface_;
  short side_;
  double period_[2];
  const VyrFlatBorder* known_;                             // until the border is closed
  std::unordered_map<const VyrPCurve*, int> knownChords_;  // the first one of each curve there
  std::vector<Piece> pieces_;
  mutable std::vector<Measures> measures_;  // by piece
  std::vector<Chain> chains_;
  std::vector<Chord> chords_;
  mutable VyrBoxTree tree_;  // over many chords, once it was asked for
  mutable std::size_t chordsInTree_ = 0;
  mutable std::vector<VyrMathBox> chainBoxes_;  // once they were asked for
};
