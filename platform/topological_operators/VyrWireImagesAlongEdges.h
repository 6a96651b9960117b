#pragma once
#include <vector>

#include "VyrTiedParams.h"
#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"

// What runs beside the faces, or hardly leaves an edge of them, follows that edge.
class VyrWireImagesAlongEdges : VyrWireImagePhase {
public:
  explicit VyrWireImagesAlongEdges(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts) {}

  // What runs beside the faces comes down on their edges, if it does so from end to end.
  void FollowEdges();
  // Where the tip of a face has no width, what runs along its free border runs along the inner edge there, too: that
  // leads on.
  void LeaveBordersOfTips();
  // What leads from one place of a joint to another one and never leaves its gap parts nothing: it lies on the joint.
  void LayAlongJoints();

private:
  // An edge of the faces that runs beside an edge of the wire, with their parameters.
  struct Beside {
    VyrEdge* edge;
    VyrFace* face;
    VyrTiedParams ties;
    double distance;
  };
  void FollowEdges(int step, double from, double to, std::vector<Piece>& found);
  std::vector<Beside> FindEdgesBeside(int step, double low, double high) const;
  // What leads from corner to corner beside an edge of its face would part that from nothing. False when none is there.
  bool LayBetweenCorners(Piece& piece) const;

  VyrWireImageWays ways_;
};
