#pragma once
#include <unordered_set>

#include "VyrTopHealOpeImp.h"

// Makes the result of a healing: a copy of the body whose cells take the healed geometry. Faces that it has turned over
// are turned back, and a result that is worse than the input is refused.
class HealedTopology {
public:
  explicit HealedTopology(VyrTopHealOpeImp& heal);

  void ComputeNewTopo();
  // Of a result that is there. Tells whether the shell is to be checked.
  unsigned char SurfOrientationDefault();

private:
  void RefuseLargerGaps();
  // Surfaces and curves that the result needs larger than the input has left them: it gets copies, and cells of its own
  // that lie on these.
  void FindGrownGeometry();
  void TouchCellsOnGrownGeometry();
  void LieOnCopies(VyrBody* result);

  // ---- Copy
  VyrBody* SmartDuplicate();
  void UpdateModel(VyrBody* body, VyrSmartBodyDuplicator* duplicator);
  void GenerateHealedMacroPoints();
  void TouchModifiedVertices();
  void TouchFacesWithGivenSurf();

  // ---- Healed geometry
  void SwitchToHealedGeometry();
  void SwitchToHealedGeometry_std();
  void SwitchToHealedGeometry_sim();
  void SwitchToHealedMacroPoints();
  void SwitchToHealedPOECs();
  void SwitchToHealedEdgeCurves();
  void SwitchToGivenSurfaces();
  void SwitchToHealedPCurves();
  void SimplifyCells_1();
  void SimplifyCells_2();
  void SimplifyFaces(void (VyrTopHealFaceSimplifier::*step)());
  void SaveSharpnessForFrozenEdges_Ph1();
  void SaveSharpnessForFrozenEdges_Ph2();

  // ---- Around vanished faces
  VyrListPtrVyrTopHealEdge GetEdgesOfVanishedFaces() const;
  void TouchEdgesOfVanishedFaces();
  void SwitchToHealedGeometry_crt();
  void UpdateTopo_CRT_1();
  void UpdateTopo_CRT_2();
  void UpdateJournal_CRT();
  void CheckModel_CRT();

  // ---- Faces that the new geometry has turned over
  // 1 outer loop, -1 hole.
  int GetLoopOrientation(VyrFace* face, int loop);
  bool TurnOverIfWrong(VyrFace* face);
  void HandleSocketCases();
  void TurnOverFacesOfInvertedEdges();
  void ChooseSidesOfNewSurfaces();
  int GetLevel_HandleSockets();
  void CheckOtherLoops(VyrFace* face, bool inverted);
  void CheckShellOrientation();
  void ReverseShell(VyrShell* shell);

  // ---- After global healing
  void FindFacesRoundPoles();
  void CheckLoopOri(short mode);
  bool HasHealedEdge(const VyrFace* face) const;
  void CheckDegeneratedEdges();

  void UpdateJournal();
  void TrimJournal();

  VyrTopHealOpeImp& heal_;
  const VyrTopHealOptions& options_;
  const VyrTopHealModes& modes_;
  const VyrTopHealInputs& inputs_;
  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  double resolution_;
  VyrTopHealContainer* container_;
  // Geometry of the input that the run has made larger, and that the result needs so.
  std::unordered_set<VyrSurface*> grownSurfaces_;
  std::unordered_set<VyrEdgeCurve*> grownCurves_;
  bool orientationChanged_ = false;
};
