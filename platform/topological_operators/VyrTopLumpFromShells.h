#pragma once
#include "VyrTopOperator.h"

// Makes a new body with one lump and one volume for each outer closed shell of a body, with its cavities. The shells
// are new and hold the very faces, turned so that their normals look into the matter; open shells come along. The input
// stays as it is. No result when nothing bounds a volume.
class VyrTopLumpFromShells : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopLumpFromShells, VyrTopOperator)
  VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
  int RunOperator() override;
};

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
