#pragma once
#include "VyrHybOperatorImp.h"

// The join: many shells or wires in, one body out, with every cell's fate in the journal. Made by VyrCreateTopAssemble
// and its variants, owned by the caller.
class VyrHybAssemble : public VyrHybOperatorImp {
public:
  VYR_META_CLASS(VyrHybAssemble, VyrHybOperatorImp)
  VyrHybAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrExtTopOperator* extension, VyrListPtrVyrBody* bodies);

  int RunOperator() override { return RunByInputs(); }

  // ---- Options that are accepted at any time; what the run has made stays as it is
  // Each result domain in a body of its own.
  virtual void SetReturnSeparateBodies(unsigned char on);
  virtual void SetMergeEdgesFromSameShell(short on);
  virtual void SetUseEdgeCurveForMerge(short on);
  virtual void SetConvexitySplitter(unsigned char on);
  virtual void SetJournalsRequired(unsigned char on);
  virtual void SetAllMergedEdgesRequired(unsigned char on);
  // Vertices that belong together whatever the tolerance says, or edges within it; one call for each group.
  void SetMatchingCells(const VyrListPtrVyrCell& cells);
  void SetMatchingCells(const VyrListPtrVyrCell* cells);
  // Closed shells become volumes, and so does each cell that walls part, also where these have gaps. Without it a
  // closed shell looks as the first body does, which may be inside out for a trim.
  void SetVolumeCreationMode(unsigned char on);

  // ---- Options that are refused after the run
  // The same as SetSimplifyMode: what the join leaves as it was stays so in any mode.
  virtual void SetSimplifyModeForNoChange(int mode);
  virtual int GetSimplifyModeForNoChange();

  // Edges are joined only where the faces meet within the angle (degrees).
  void SetAngleMode(int on);
  int GetAngleMode();
  void SetAngleValue(double degrees);
  double GetAngleValue();
  void SetAllAngleErrorInOneShot(int on);
  int GetAllAngleErrorInOneShotMode();
  void SetBorderMode(int on);
  int GetBorderMode();
  void SetFirstPassMode(int on);
  int GetFirstPassMode();
  void SetQuickMode(int on);
  void SetKeepSmallEdges(int on);
  int GetKeepSmallEdgesMode();
  void SetSimplifyMode(int on);
  int GetSimplifyMode();
  // Cells that cannot be joined go into a body of their own.
  void SetSuppressMode(int on);
  int GetSuppressMode();
  VyrBody* GetSuppressBody();
  // Joins at these cells only.
  void SetCellsToMerge(VyrListPtrVyrCell cells);

  // After the run.
  VyrBody* GetAllMergedEdges();
};

// Keeps the join's working cells until the operator is deleted, for the question below.
void KeepInformationClasses(VyrHybAssemble* front);
// These three serve the new shell join; with any other operator they report it and change nothing.
void SetMergeInternalEdges(VyrHybAssemble* front, short on);
void SetNonManifoldAllowed(VyrHybAssemble* front, short on);
// Lists what became of an edge of an input body, seen from one of its faces.
void GetImageEdgesFromInitialEdge(VyrHybAssemble* front, VyrEdge* edge, VyrBody* body, VyrFace* face,
                                  VyrListPtrVyrEdge& images);
