#pragma once
#include "VyrExtHybAssemble.h"

// The new shell join.
class VyrHybNewAssembleShell : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybNewAssembleShell, VyrExtHybAssemble)
  VyrHybNewAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                         unsigned char fullAuthorised);

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
  // Appends what became of an edge of an input body, seen from one of its faces.
  void GetImageEdgesFromInitialEdge(VyrEdge* edge, VyrBody* body, VyrFace* face, VyrListPtrVyrEdge& images);
};
