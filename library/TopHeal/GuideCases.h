#pragma once
#include "GuideSolvers.h"

// Decides how the guide points of one vertex are found: by what was given for the vertex and its edges, by how many of
// them are sharp, smooth or free, and by which faces have new geometry. Either all edges that are to be healed get a
// guide, or the vertex is frozen; a neighbourhood that no case covers throws.
class GuideCases : private GuideSolvers {
public:
  using GuideSolvers::GuideSolvers;

  void Run();
  // At the given place of the vertex.
  void ComputeGuidesForGivenPoint(bool isRetry = false);

private:
  bool IsTracing() const;
  void Trace(const char* name) const;
  // In flexible mode. False: nothing is given for the vertex, and it is like any other.
  bool RunForGivenGeometry();

  void ComputeGuidesForBorderPoint();
  void ComputeGuidesForTransfoPoint();
  // Where the point lies on the face. False: to be asked again with a smaller tolerance.
  bool PlaceOn(VyrTopHealFace* face, const VyrMathPoint& point, double tolerance, bool isRetry, VyrSurParam& param);
  VyrSurParam ChooseSideOfSeam(VyrTopHealFace* face, VyrInclusionPtSur& solutions);

  // ---- Sharp edges only
  void ComputeGuidesForSharpCase();
  void ComputeGuidesForSharpCase_2();
  void ComputeGuidesForSharpCase_3();
  void ComputeGuidesForSharpCaseFreeLinked_3();
  void ComputeGuidesForSharpCaseFlex_3();
  void ComputeGuidesForSharpCase_4();
  // Without the flag a failure freezes the vertex.
  void ComputeGuidesForSharpCase_4Standard(bool* success = nullptr);
  void ComputeGuidesForSharpCase_4Partial();
  // Three faces that have a line in common still meet where the vertex was, when it goes along that with the fourth.
  bool HasGoneFrom(const Corner& corner, VyrTopOpFace* fourth);
  void ComputeGuidesForSharpCaseFlex_4(bool& done);
  // Several faces may share one of the surfaces. False when there are not three.
  bool MeetWhereThreeSurfacesDo();
  void ComputeGuidesForSharpCase_4ThreePlanes();
  void ComputeGuidesForSharpCaseFreeLinked_4(bool* success = nullptr);
  // On each face, between its two edges. In debug mode it tells, for the case named, how far these are apart.
  std::vector<VyrSurParam> GetStartsInOrder(const char* place);

  // ---- Sharp and smooth edges together
  void ComputeGuidesForMixCase();
  void ComputeGuidesForButtonholes();
  void ComputeGuidesForMixCase_1sharp();
  void ComputeGuidesForMixCase_1sharp2frees();
  void ComputeGuidesForMixCase_2sharps();
  // Square to the way of both edges, through the end of a frozen one.
  CuttingPlane MakePlaneAcross(VyrTopHealEdge* a, VyrTopHealEdge* b);
  // The smooth edge keeps its curve, and the sharp ones end on it.
  bool ReconvergeOnSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b);
  void ComputeGuidesForMixCase_2sharps2frees();
  void ComputeGuidesForMixCase_3sharps();

  // ---- Around the mean of the sharp edges' ends
  void ComputeGuidesForSharpWithMP(VyrTopHealEdge* edge, const VyrMathPoint& mean);
  void ComputeGuidesForSharpAndSmoothWithMP();
  void ComputeGuidesForSharpAndFreeWithMP();

  // ---- Changed faces in flexible mode
  void ComputeGuidesForFreeLinkedFlexCase();
  void ComputeGuidesForFreeLinkedPlainEdge();
  void ComputeGuidesForFlexSharpCase();
  void ComputeGuidesForSmoothToSharp(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b);
  void ComputeGuidesForFlexMixCase();
  void ComputeGuidesForFlexMixCase_4Edges();
  // Planes that are cut by edges which end at their corner: these are drawn anew, since their lines need not lead to
  // where the corner goes.
  bool MoveCornerOfCutPlanes();
  // When the edge that is neither on the flexible face nor smooth goes on in the smooth one.
  bool ContinueSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealFace* flexible, VyrTopHealEdge* const (&sides)[2]);
  void ComputeGuidesWithoutRemovedEdge();

  // ---- Edges whose curves are prescribed
  void ComputeGuidesForExternalCurves();
  void ComputeGuidesForOneSpecifiedEdge();
  void ComputeGuidesFromLoopCorner();
  void ComputeGuidesForTangentPair();
  // Two lines along which faces touch, one going on where the other ends, and the rims between them.
  void ComputeGuidesWhereLinesMeet();
  void ComputeGuidesForFourEdgesOneSpec();
  void ComputeGuidesForTwoBorderSpecs();
  void ComputeGuidesForTwoIsoparamEdges();
  void ComputeGuidesForCase7();
  void ComputeGuidesForOneFlexibleFace();
  void ComputeGuidesForCrtCase();
  void ComputeGuidesForEdgeFromPoint(VyrTopHealEdge* edge, const VyrMathPoint& point);
  void ComputeGuidesForIsoparamEdges();
  void ComputeGuidesFromStoredSurParams();
  void ComputeGuidesForLaydownBorder();
  // False: the borders do not allow it, and nothing was done.
  bool FollowFixedBorders(const VyrListPtrVyrTopHealEdge& borders);
  // The place where the curves meet, on a face of each: the only one, or the nearest one that has the former turn from
  // curve to curve. Where there was none it lies within reach of the vertex.
  struct FormerCrossing {
    VyrMathVector turn;
    double reach;
  };
  void CrossCurves(VyrCurve* a, VyrCurve* b, VyrTopOpFace* faceA, VyrTopOpFace* faceB, VyrSurParam& onA,
                   VyrSurParam& onB, const FormerCrossing* was = nullptr);
  // Two sharp edges with special faces and two smooth ones with prescribed curves.
  void SortSpecialEdges(bool asksHere, VyrListPtrVyrTopHealEdge& sharps, VyrListPtrVyrTopHealEdge& given);
};
