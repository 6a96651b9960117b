#pragma once
#include <optional>

#include "FrontWires.h"
#include "WirePlaces.h"

// Lines on a shell, to one side of a wire, that are everywhere as far from it in space as the distance. They are
// followed face by face from places to which strings on the shell lead, so that they may run over folds, beneath the
// wire and back.
class LevelLines {
public:
  // Side 1 is the left of the wire.
  LevelLines(const ShellRays& rays, VyrBody* shell, const VyrWire& wire, int side, double distance);

  // They end on the border of the shell, and where an end of the open wire or its other side begins to be nearest. None
  // when one of them is lost.
  std::vector<FrontWires::Chain> Find() const;

private:
  struct Spot {
    int face;
    VyrTraceNode node;
    VyrMathVector away;  // from the wire
    bool isPastEnd;      // of an open wire
  };
  using Pieces = std::vector<FrontWires::Piece>;
  enum End { kLost, kClosed, kFree };

  std::optional<Spot> FindStart(const ShellRays::Ray& string) const;
  std::optional<Spot> Describe(int face, const VyrMathPoint2D& at, int sense) const;
  // The place on the line that is nearest to a place beside it.
  std::optional<Spot> Settle(int face, VyrMathPoint2D at, int sense) const;
  // The wire turns its other side to the place, on one face with that.
  bool IsBehindWire(const Spot& spot) const;
  bool RunsSmoothly(const Spot& from, const Spot& to) const;
  // On the border of the face.
  std::optional<VyrCrvParam> FindOnEdge(const ShellRays::Use& use, const VyrEdge& edge, VyrCrvParam at) const;
  // Where the line leaves the face on a step from one spot to the next; none when the step is too long to tell.
  std::optional<VyrCrvParam> FindExit(const ShellRays::Meeting& exit, const Spot& at, const Spot& next) const;
  std::optional<Spot> TurnCorner(const Spot& spot, double step, int sense) const;
  std::optional<Spot> PassVertex(VyrVertex* vertex, const Spot& spot, int sense) const;
  std::optional<Spot> FindLast(const Spot& at, const Spot& beyond, int sense) const;
  // Moves a place on an edge to where the line goes on behind, with the edge on which it stands then. Else tells how it
  // ends.
  std::optional<End> PassEdge(const ShellRays::Meeting& exit, const VyrCrvParam& place, int sense, Spot& at,
                              const VyrEdge*& border) const;
  static bool ComesBackTo(const Spot& first, const Spot& at, double least, double length);
  // Sense 1 follows the wire.
  End Follow(const Spot& start, int sense, Pieces& pieces) const;
  bool IsOn(const std::vector<FrontWires::Chain>& chains, const Spot& spot) const;

  const ShellRays& rays_;
  VyrBody* shell_;
  const VyrWire& guide_;
  WirePlaces wire_;
  int side_;
  double distance_, resolution_;
  bool isFlat_;  // the whole shell, in one plane
  struct WireEnd {
    VyrMathPoint place;
    VyrMathVector out;
  };
  std::vector<WireEnd> ends_;
};
