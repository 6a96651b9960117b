#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"
#include "VyrSurParam.h"

class VyrCone;

// The directions around a place of a shell, laid out flat face by face: over a fold they count as if it were unfolded.
// The first one points out of the place, the others follow as they turn left or right about the shell's normal, once
// around or as far as the shell reaches.
class GeodesicFan {
public:
  // Sense 1 turns left, -1 right. Where several parts of the shell lead into one direction, as beside an overhang, the
  // edge or face of the shell on which a way runs tells which one is meant.
  GeodesicFan(VyrGeoFactory* factory, VyrBody* shell, const VyrVertex* centre, const VyrMathVector& first, int sense,
              const VyrCell* on = nullptr);

  // The angle from the first direction, which itself comes last, too: a wire that turns straight back goes once around.
  // Negative when the shell does not reach that far.
  double FindAngle(const VyrMathVector& direction, const VyrCell* on = nullptr) const;
  // Where one part of the shell ends and the next one begins.
  std::vector<double> GetFolds() const;
  // Where a line in that direction starts; no face when the shell does not reach that far.
  struct Ray {
    VyrFace* face = nullptr;
    VyrSurParam at;
    VyrMathVector direction;
  };
  Ray GetRay(double angle) const;
  // Once around.
  double GetWhole() const { return whole_; }
  // The last angle that the shell reaches.
  double GetReach() const;

private:
  // A way out along an edge, or against it.
  struct Border {
    const VyrEdge* edge = nullptr;
    bool isAlong = false;
    bool operator==(const Border&) const = default;
  };
  // Part of a face between two of its border edges at the centre, or all around it.
  struct Sector {
    VyrFace* face;
    VyrSurParam at;
    // In the face, square to each other and of one length; at the tip of a cone about its axis.
    VyrMathVector first, aside;
    double angle;
    Border borders[2];     // none when it goes all around
    double start = 0;      // in the fan
    VyrMathVector rise{};  // of all directions at the tip of a cone, along its axis
    double share = 1;      // of an angle laid out flat in that about the axis

    VyrMathVector GetDirection(double turn) const;
    // Of the nearest direction in the sector; the miss is the angle between both.
    double FindAngle(const VyrMathVector& direction, double& miss) const;
    bool Holds(const VyrCell* cell) const;  // also on its border
  };
  // Between two ways out of the apex, as the face turns left about the axis.
  static Sector MakeAtTip(const VyrCone& cone, VyrFace* face, const VyrSurParam& at, const VyrMathVector& from,
                          const VyrMathVector& to, const VyrMathVector& axis);
  static std::vector<Sector> FindSectors(VyrGeoFactory* factory, VyrBody* shell, const VyrVertex* centre,
                                         const VyrMathVector& first, int sense);

  std::vector<Sector> sectors_;
  double whole_ = 0;  // once around
};
