#pragma once
#include "OperatorInterfaces.h"

// Interface of the extraction of faces (VyrTopExtractFace).
class VyrIPGMTopExtractFace : public VyrIPGMTopOperator {
public:
  virtual void OneBody() = 0;
};
inline constexpr GUID IID_VyrIPGMTopExtractFace("VyrIPGMTopExtractFace");

// Released, not deleted; the result lives on. Null when an argument is missing.
VyrIPGMTopExtractFace* VyrPGMCreateTopExtractFace(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrCell* faces,
                                                  VyrBodyFreezeMode freezeMode);
