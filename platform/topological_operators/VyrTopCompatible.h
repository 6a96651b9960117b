#pragma once
#include <vector>

#include "VyrTopMultiResult.h"

// Mutual imprint: the inputs cut by each other and sharing their common faces, edges and vertices.
class VyrTopCompatible : public VyrTopMultiResult {
public:
  VYR_META_CLASS(VyrTopCompatible, VyrTopMultiResult)
  // With `full`, one result body for all inputs; else one for each.
  VyrTopCompatible(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies, bool full);

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  // Cuts the next body and what there is so far by each other. The first one is copied when the second one comes.
  void Imprint(VyrBody* next);
  void AddParted(VyrBody* input, VyrBody* cutting);
  // Faces that lie on each other become one. The cuts are the edges of both bodies.
  void ShareFaces(VyrBody* first, VyrBody* second, const VyrListPtrVyrCell& cuts) const;

  VyrListPtrVyrBody inputs_;
  bool isFull_;
  std::vector<VyrBody*> results_;
  VyrTopData data_;
};

VyrTopCompatible* VyrCreateCompatibleFull(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);
VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);
VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies);
VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);
VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies);
VyrTopCompatible* VyrCreateCompatible_Kernel(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies,
                                             unsigned char, unsigned char);
