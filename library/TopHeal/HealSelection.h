#pragma once
#include "VyrTopHealOpeImp.h"

// Chooses the cells that a healing works on: those that the caller has named, or in a global healing all whose gaps are
// too wide. Cells at seams and slits are left as they are.
class HealSelection {
public:
  explicit HealSelection(VyrTopHealOpeImp& heal);

  void GenScarLists();
  // In flexible mode: the cells around new surfaces and given points.
  void AddScarIfNecessary();
  // A cell to heal lies at a seam or a slit, for which there are no heal objects.
  bool IsAtSeam() const;

private:
  void GenGlobalLists();
  void GenGlobalLists_nmf();
  void GenGlobalLists_all();
  void GenGlobalLists_c();
  // From a model of all cells.
  void SelectCells();
  void KeepEdgesAtSeams();
  void SelectVertices();
  void SelectEdges();
  void SelectEdge(VyrTopHealEdge* edge, int& nbIncurable);
  // The edge is left out although its gap exceeds the trigger; or it is judged by its tangent gaps.
  void TriggerFilterForHEdg(VyrTopHealEdge* edge, unsigned char& leftOut, unsigned char& byTangentGaps);
  void FreezeForFlattenedFaces();
  void GenInternalLists_heal();
  void SelectGivenEdges();
  void SelectGivenVertices();
  void AddEndsOfScarEdges();
  void GenInternalLists_flex();

  VyrTopHealOpeImp& heal_;
  VyrTopHealOptions& options_;
  const VyrTopHealNamedCells& named_;
  const VyrTopHealInputs& inputs_;
  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  VyrShell*& shell_;  // becomes the only one of a body
  double resolution_;
  VyrTopHealContainer* container_;
  VyrTopHealOpeImp::Chosen& chosen_;
};
