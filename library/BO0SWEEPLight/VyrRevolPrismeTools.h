#pragma once
#include <optional>
#include <vector>

#include "VyrForward.h"
#include "VyrMathAxis.h"

// How the edges and faces of a profile stand against the axis of a revolution. An edge that meets it between its ends,
// and a face that it passes through, would meet themselves while they turn. Nothing changes in the profile.
class VyrRevolPrismeTools {
public:
  static double GetMaxDistance(const VyrEdge& edge, const VyrMathLine& line);
  // Where the edge comes to the axis between its ends and goes back on the same side, in ascending order.
  static std::vector<VyrCrvParam> FindTouches(const VyrEdge& edge, const VyrMathAxis& axis);
  // Where an edge that neither crosses the axis nor runs along it is nearest to it, or farthest beyond it.
  static std::optional<VyrMathPoint> FindTurningPoint(const VyrEdge& edge, const VyrMathAxis& axis);
  // Both append the border cells that lie on the axis within the tolerance, and an edge that runs along it.
  // They answer 1 for a conflict; without `onlyReport` it is thrown as an input error.
  static unsigned char CheckIfRevolAxisCutsEdge(VyrEdge* edge, const VyrMathAxis& axis, double tolerance,
                                                VyrListPtrVyrCell& onAxis, unsigned char onlyReport = 0);
  static unsigned char CheckIfRevolAxisCutsFace(VyrFace* face, const VyrMathAxis& axis, double tolerance,
                                                VyrListPtrVyrCell& onAxis, unsigned char onlyReport = 0);
};
