#pragma once
#include <vector>

#include "VyrContactNodes.h"
#include "VyrContactOperands.h"
#include "VyrContactPieces.h"

// Where a branch beside a face runs in the gap of a joined edge.
struct VyrWayInGap {
  int operand;
  int nodes[2];
  VyrMathPoint points[2];
  bool isGuess = false;  // without a branch: only where the faces lie on both sides
  bool touches[2]{};     // whether the face that it follows only touches what the node lies on
};

// What a search for contacts has found so far. One phase after the other carries it on.
struct VyrContacts {
  VyrContacts(VyrGeoFactory* makesIn, VyrSoftwareConfiguration* setting, double tolerance)
      : factory(makesIn),
        configuration(setting),
        resolution(tolerance),
        operands(tolerance),
        nodes(tolerance),
        pieces(operands, nodes, tolerance) {}
  VyrContacts(const VyrContacts&) = delete;
  VyrContacts& operator=(const VyrContacts&) = delete;

  VyrGeoFactory* const factory;
  VyrSoftwareConfiguration* const configuration;
  const double resolution;
  VyrContactOperands operands;
  VyrContactNodes nodes;
  VyrContactPieces pieces;
  std::vector<VyrWayInGap> waysInGaps;
};

// One step of the search.
class VyrContactPhase {
protected:
  static constexpr double kTangent = 1e-4;  // the sine below which two faces touch
  using Piece = VyrContactPiece;
  // A curve that holds an edge's own one and its image on a surface.
  struct Tied {
    VyrEdgeCurve* curve;
    VyrPCurve* pcurve;
    VyrCrvLimits limits;  // on the edge's own curve
  };

  explicit VyrContactPhase(VyrContacts& contacts)
      : contacts_(contacts),
        factory_(contacts.factory),
        configuration_(contacts.configuration),
        resolution_(contacts.resolution),
        operands_(contacts.operands),
        nodes_(contacts.nodes),
        pieces_(contacts.pieces) {}

  int AddNodeOnFaces(const VyrMathPoint& point, VyrFace* first, VyrFace* second);
  // That of a sheet beside the edge which has the surface, or a copy of it; null for none.
  static VyrPCurve* FindCurveOn(const VyrEdgeCurve& curve, const VyrSurface& surface);
  // The edge may stay apart from the surface by the gap.
  std::vector<Tied> TieToSurface(VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits, double gap = 0) const;

  VyrContacts& contacts_;
  VyrGeoFactory* const factory_;
  VyrSoftwareConfiguration* const configuration_;
  const double resolution_;
  const VyrContactOperands& operands_;
  VyrContactNodes& nodes_;
  VyrContactPieces& pieces_;
};
