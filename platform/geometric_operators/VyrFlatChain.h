#pragma once
#include <optional>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrForward.h"
#include "VyrMathVector2D.h"

// A closed chain of p-curves in the parameter plane of a surface, with its region on the left as seen from the tip of
// the surface's normal (side 1) or from the other end (side -1). Closed directions are unrolled: it runs on without
// jumps, and may end whole turns away from its start. A pole or apex is a side without a curve. It stays as it was
// made, so several borders may share it.
class VyrFlatChain {
public:
  // A p-curve from one parameter to another; `from` is the greater one when the chain runs against it. A side without a
  // curve is straight: it starts at `shift`, and `from` and `to` are the way to its end.
  struct Piece {
    const VyrPCurve* curve = nullptr;
    double from = 0, to = 0;
    VyrMathVector2D shift{};  // whole periods, set by the chain

    VyrMathPoint2D Eval(double t, VyrMathVector2D* derivative = nullptr) const;
    bool IsSame(const Piece& other) const { return curve == other.curve && from == other.from && to == other.to; }
  };
  // Part of a piece that hardly bends, as a chord with the room that the curve needs beside it.
  struct Chord {
    int piece : 31;
    bool isBridge : 1;  // from the end of its piece to the next one
    double from, to;
    VyrMathPoint2D start, end;
    double room;

    VyrMathBox GetBox() const;
    // Not even the boxes of the two meet.
    bool IsApartFrom(const VyrMathPoint2D& one, const VyrMathPoint2D& other, double reach = 0) const {
      const auto areApart = [this, reach](double a, double b, double c, double d) {
        return std::max(a, b) + room + reach < std::min(c, d) || std::min(a, b) - room - reach > std::max(c, d);
      };
      return areApart(start.GetX(), end.GetX(), one.GetX(), other.GetX()) ||
             areApart(start.GetY(), end.GetY(), one.GetY(), other.GetY());
    }
  };

  // Share of a chord's length that rounding may take: what passes its end so closely may have passed it by.
  static constexpr double kNearEnd = 1e-8;
  static double GetCoordinate(const VyrMathPoint2D& at, int direction) {
    return direction == 0 ? at.GetX() : at.GetY();
  }

  // The pieces follow each other in space; where they leave a gap, a straight line closes it. Those that `like`, a
  // chain on the same surface, has too are not measured anew.
  VyrFlatChain(const VyrSurface* surface, short side, std::vector<Piece> pieces, const VyrFlatChain* like = nullptr);

  // Made of these pieces.
  bool IsOf(const std::vector<Piece>& pieces) const;
  // Its sides without a curve stand behind the others.
  const std::vector<Piece>& GetPieces() const { return pieces_; }
  const std::vector<Chord>& GetChords() const { return chords_; }
  // The middle of its longest chord is clear of corners, beside which pieces may have passed one another.
  int GetLongestChord() const { return longestChord_; }
  // Whole periods from its start to its end.
  int GetTurns(int direction) const { return turns_[direction]; }
  bool IsRound() const { return turns_[0] != 0 || turns_[1] != 0; }
  // Of what lies to its left when it is not round; negative for a hole.
  double GetArea() const { return area_; }
  bool IsHole() const { return !IsRound() && area_ < 0; }
  // Of all chords with their room.
  const VyrMathBox& GetBox() const { return box_; }
  // Of the curves themselves.
  const VyrMathBox& GetExtent() const;
  // Farthest place in a direction.
  VyrMathPoint2D FindFarthest(const VyrMathVector2D& ahead) const;
  // Calls `visit` with the chords near a straight way, in their order.
  template <class Visit>
  void VisitChords(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const;
  // Numbers of the chords whose boxes come near a place.
  std::vector<int> FindChordsNear(const VyrMathPoint2D& at, double reach) const;

private:
  // As many chords are looked at one by one as fast as in a tree, and as many neighbours share one of its boxes.
  static constexpr std::size_t kFewChords = 32, kInOneBox = 8;

  struct Place {
    VyrMathPoint2D at;
    VyrMathVector2D tangent;
  };
  // Where the chain passes a pole. What stays near to the pole may lie anywhere round it: the pieces before and after
  // that get clear of it tell where the chain comes from and goes to, in the turns of those that meet there.
  struct Passage {
    Piece arriving, leaving;
    double beside;  // how far from the pole any of the pieces between them end
  };
  // Between the two the chain goes round the pole once, where it comes nearest to it: none where it does so at other
  // pieces.
  std::optional<Passage> FindPassage(int before, int next, int round) const;
  // The way round the pole from the one piece to the other where they first are apart, else 0.
  double MeasureParting(const Passage& passage, int round) const;
  // And how far round it the one arrives beyond where the other one leaves.
  double MeasureWayBack(const Passage& passage, int round) const;
  // Whole periods that bring the start of a piece nearest to the end of the one before.
  double MeasureTurns(const VyrMathPoint2D& end, const VyrMathPoint2D& start, int direction) const;
  // In space, along one of the parameters.
  double GetSpeed(const VyrMathPoint2D& at, int direction) const;
  // Of the circle round a pole on which a piece is there.
  double GetRadius(const Piece& piece, double at, int round) const;
  // Whether the piece begins where the parameter in this direction ends, not where it starts.
  bool BeginsAtUpperEnd(const Piece& piece, int direction) const;
  // How far beside the pole one of them ends.
  double GetRoomAtPole(int arriving, int leaving, int round) const;
  void Unroll();
  bool PassesPoint(const VyrMathPoint2D& at, const VyrMathPoint2D& other, int direction) const;
  // The ways along poles and apexes from piece to piece.
  void AddPointedSides();
  void FlattenWhole(int piece);
  // Beginning with the one that is expected there. False when the piece is not known.
  bool TakeFrom(const VyrFlatChain& like, int piece, int& expected);
  Place EvalPlace(int piece, double t) const;
  void Flatten(int piece, double from, const Place& start, double to, const Place& end, int depth);
  double MeasureSector(int piece, int firstChord) const;
  double MeasureBow(int piece, double from, const VyrMathPoint2D& start, double to, const VyrMathPoint2D& end,
                    double exactness) const;
  void Bridge(int piece, int next);
  double MeasureArea() const;
  const VyrBoxTree& GetTree() const;

  const VyrSurface* surface_;
  short side_;
  int turns_[2] = {0, 0};
  double period_[2];
  double area_ = 0;
  std::vector<Piece> pieces_;
  std::vector<double> sectors_;  // twice the area between each piece and the way from its start to its end
  std::vector<Chord> chords_;
  int longestChord_ = 0;
  VyrMathBox box_;
  mutable std::optional<VyrMathBox> extent_;
  mutable VyrBoxTree tree_;  // over many chords, once it was asked for
};

template <class Visit>
void VyrFlatChain::VisitChords(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const {
  const VyrMathPoint start(from.GetX(), from.GetY(), 0), end(to.GetX(), to.GetY(), 0);
  const auto isNear = [&](const VyrMathBox& box) { return box.IsIntersecting(start, end); };
  const auto look = [&](std::size_t first, std::size_t last) {
    for (std::size_t i = first; i < std::min(last, chords_.size()); ++i) {
      if (!chords_[i].IsApartFrom(from, to) && isNear(chords_[i].GetBox())) visit(chords_[i]);
    }
  };
  if (chords_.size() <= kFewChords) return look(0, chords_.size());
  GetTree().Walk(isNear, [&](int box) { look(box * kInOneBox, (box + 1) * kInOneBox); });
}
