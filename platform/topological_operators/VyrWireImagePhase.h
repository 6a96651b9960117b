#pragma once
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrForward.h"
#include "VyrImagedFaces.h"
#include "VyrImagedWire.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrSight.h"
#include "VyrWireImagePiece.h"

// What the images of a wire consist of so far. One phase after the other carries it on; the nodes are those of all
// wires.
struct VyrWireImageParts {
  // A curve that was drawn on a surface.
  struct Drawing {
    VyrPCurve* pcurve;
    VyrEdgeCurve* curve;  // null until it was needed
  };
  // The wire has shrunk to it there.
  struct Point {
    int step, node;
    VyrFace* face;
    double distance;
  };

  VyrWireImageParts(VyrBody* makesIn, VyrSoftwareConfiguration* setting, const VyrListPtrVyrFace& on);
  VyrWireImageParts(const VyrWireImageParts&) = delete;
  VyrWireImageParts& operator=(const VyrWireImageParts&) = delete;

  VyrBody* const into;
  VyrSoftwareConfiguration* const configuration;
  const double resolution;
  const VyrImagedFaces faces;

  // How far the wire is laid down; none when it is projected.
  std::optional<double> layDown;
  std::optional<VyrMathDirection> direction;
  double maxDistance = VyrMathInfinite;
  bool trapsErrors = false, isForCut = false;
  std::function<VyrSight(VyrFace*)> getSight;  // none: all of each

  VyrImagedWire wire;
  VyrContactNodes nodes;
  std::vector<VyrWireImagePiece> pieces;
  std::vector<Point> points;
  std::vector<Drawing> drawings;
};

// One step of the search for images.
class VyrWireImagePhase {
protected:
  using Piece = VyrWireImagePiece;
  using Step = VyrImagedWire::Step;
  // Numbers of pieces that follow one another.
  using Chain = std::vector<int>;
  // For the nodes of the present wire: those of all wires may be thousands of times as many.
  template <class T>
  using ByNode = std::map<int, T>;

  explicit VyrWireImagePhase(VyrWireImageParts& parts)
      : parts_(parts),
        resolution_(parts.resolution),
        faces_(parts.faces),
        wire_(parts.wire),
        layDown_(parts.layDown),
        direction_(parts.direction ? &*parts.direction : nullptr),
        nodes_(parts.nodes),
        pieces_(parts.pieces) {}

  int AddNode(int step, double onSource, VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at,
              bool isApart = false);
  // Into the order of the wire.
  void Insert(const std::vector<Piece>& found);
  // How far apart places may lie that are one over these gaps.
  double GetReach(const VyrListPtrVyrEdge& gaps) const;
  // Over any gap of the faces.
  double GetWidestReach() const { return nodes_.GetReachAcross(faces_.GetTree().GetWidestGap()); }
  // So far a wire may run in the gap of a joint on its way out of the faces.
  double GetLongestWayOut(const VyrEdge& joint) const;
  // Between two places of a joined edge: as short a way is part of crossing its gap.
  bool OnlyCrosses(const VyrEdge& edge, const VyrMathPoint& from, const VyrMathPoint& to) const;
  // Over a gap the longer one of two goes on where the wire cuts.
  bool IsLongerCut(const Piece& piece, const Piece& other) const;
  // On its own curve, to beside a place.
  bool GoOnTo(Piece& piece, int end, const VyrMathPoint& place, const VyrListPtrVyrEdge& gaps) const;
  // All of a stretch of the wire comes down in gaps.
  bool ComesDownInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const;
  bool IsOnFreeEdge(int node) const;

  VyrWireImageParts& parts_;
  const double resolution_;
  const VyrImagedFaces& faces_;
  const VyrImagedWire& wire_;
  const std::optional<double> layDown_;
  const VyrMathDirection* const direction_;  // null: square to the faces
  VyrContactNodes& nodes_;
  std::vector<Piece>& pieces_;
};
