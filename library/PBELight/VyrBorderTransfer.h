#pragma once
#include "VyrBorderMasters.h"

// Gives edges the geometry of their masters, in place: bodies must not share the cells of their borders. An edge then
// has the very curve of its master, with its image on the edge's own face. Where it meets other edges, all of them end
// in one place: where they cross on the face. An edge keeps its own geometry when its master has no image there, when
// it ends at a pole of its surface, or when a corner would be torn apart.
class VyrBorderTransfer {
public:
  VyrBorderTransfer(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrBody& bodies,
                    double tolerance);
  ~VyrBorderTransfer();
  VyrBorderTransfer(const VyrBorderTransfer&) = delete;
  VyrBorderTransfer& operator=(const VyrBorderTransfer&) = delete;
  void Run(const VyrAssocTable<VyrBorderMasters::Choice, VyrEdge>& choices);

private:
  // The curve that an edge is to have and where it ends there: a new one, or its own for a neighbour.
  struct Target {
    VyrEdgeCurve* curve = nullptr;
    short sense = 1;  // of the edge on the curve
    VyrCrvParam ends[2];
    // Of a new curve.
    VyrCurve* master = nullptr;
    VyrPCurve* onFace = nullptr;
    // Of a neighbour.
    bool isMoved[2] = {false, false};

    VyrMathPoint GetPoint(int end) const;
  };

  bool MakeCurve(const VyrBorderMasters::Choice& choice, Target& target);
  bool EndsAtPole(VyrEdge* edge, const VyrFace* face) const;
  VyrPCurve* MakeImage(VyrPCurve* master, VyrCrvLimits& limits, VyrFace* face);
  // How far a corner may move along a border.
  double GetReach() const { return 3 * (tolerance_ + resolution_); }
  VyrSurLimits GetRoom(const VyrFace* face) const;
  // With room at both ends.
  VyrCrvLimits Widen(const VyrCurve& curve, const VyrCrvLimits& limits) const;

  void PlaceEnds();
  Target& GetOrCreateTarget(VyrEdge* edge);
  void LetMeet(VyrVertex* vertex, VyrFace* face, VyrEdge* first, VyrEdge* second);
  bool IsTorn(VyrVertex* vertex);
  void Apply();

  template <class Cell>
  VyrListPtr<Cell> GetBounded(const VyrCell* cell);

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrTopUpwardLinksManager links_;
  double tolerance_, resolution_;
  VyrAssocTable<Target, VyrEdge> replaced_, neighbours_;
  VyrListPtrVyrCurve made_;  // goes with this unless an edge has it
};
