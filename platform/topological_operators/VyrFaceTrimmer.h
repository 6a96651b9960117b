#pragma once
#include <optional>
#include <vector>

#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrMathBox.h"
#include "VyrSurLimits.h"

// Cuts a curve that lies on the surface of a face by the border of the face, or by one loop of it. Crossings and both
// ends of common stretches count; what lies closer together than the resolution is one place, and a place that close to
// an end of the curve is that end.
class VyrFaceTrimmer {
public:
  explicit VyrFaceTrimmer(const VyrFace* face, const VyrLoop* only = nullptr) : face_(face), only_(only) {}
  // What lies within the gap of a border edge is on that edge only outside the face.
  VyrFaceTrimmer& KeepInside() {
    keepsInside_ = true;
    return *this;
  }
  // A piece ends on the border also where it goes on across the gap there and ends in that.
  VyrFaceTrimmer& EndOnBorder() {
    endsOnBorder_ = true;
    return *this;
  }
  // The first or the last end of the curve was only found within the resolution: it gives way to a crossing there.
  VyrFaceTrimmer& LoosenEnds(bool first, bool last) {
    isLoose_[0] = first, isLoose_[1] = last;
    return *this;
  }
  // The curve is the image of a part of this one, which may leave the surface over its end.
  VyrFaceTrimmer& SetWhole(const VyrEdgeCurve* curve) {
    whole_ = curve;
    return *this;
  }

  // End of a piece: its parameter on the p-curve, and where it lies in the face.
  struct Stop {
    double at;
    VyrFacePlace place;
  };
  struct Piece {
    Stop start, end;
    int position;              // -1 inside, 0 along the border, 1 outside
    VyrEdge* along = nullptr;  // the border edge of a piece that runs on one
  };
  // Pieces from one parameter to the other, whichever is greater; neighbours share their stop. Places where the curve
  // touches the border from outside are told apart: they cut nothing.
  std::vector<Piece> Trim(VyrPCurve* pcurve, double from, double to, std::vector<Stop>* touches = nullptr) const;

private:
  struct Stretch {
    double low, high;
    VyrEdge* edge;
  };
  void FindCrossings(VyrPCurve* pcurve, double low, double high, std::vector<double>& stops,
                     std::vector<Stretch>& stretches) const;
  std::optional<Stop> JoinTouches(const VyrPCurve* pcurve, std::vector<Stop>& stops,
                                  const std::vector<Stretch>& stretches) const;
  void JoinAlongEdges(const VyrPCurve* pcurve, std::vector<double>& places) const;
  std::optional<Stretch> FindAlongShortEdge(const VyrPCurve* pcurve, const VyrCrvLimits& limits,
                                            const VyrBorderUse& use, const VyrMathBox& box) const;
  // Along the curve; in resolutions.
  bool AreOnePlace(const VyrPCurve* pcurve, double a, double b, double reach = 1) const;
  bool StaysInGap(const VyrPCurve* pcurve, double end, double crossing) const;
  std::optional<double> FindHiddenCrossing(const VyrPCurve* pcurve, const Stop& start, double to) const;
  std::optional<double> FindCornerAlong(const VyrPCurve* pcurve, const Stop& start, const Stop& end) const;
  // Whether a curve keeps its way from an edge, told at both ends of so long a piece.
  bool StaysBeside(const VyrMathVector& start, const VyrMathVector& end, double length) const;
  VyrEdge* FindEdgeAlong(const VyrPCurve* pcurve, const Piece& piece) const;
  int Judge(const VyrPCurve* pcurve, double from, double to) const;
  VyrFacePlace Locate(const VyrPCurve* pcurve, double at) const;

  const VyrFace* face_;
  const VyrLoop* only_;
  const VyrEdgeCurve* whole_ = nullptr;
  bool keepsInside_ = false, endsOnBorder_ = false, isLoose_[2] = {false, false};
};
