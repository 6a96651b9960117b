#pragma once
#include "VyrTopOperator.h"

// Reconverges a body with others at one vertex: in the result the vertex that meets the moving one lies on each added
// body as well. The given body does not change.
class VyrTopModify : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopModify, VyrTopOperator)
  VyrTopModify(VyrBody* body, VyrTopData* data);

  void SetMovingVertex(VyrBody* vertex);
  void AddBody(VyrBody* body);
  int RunOperator() override;
};

VyrTopModify* VyrCreateModify(VyrBody* body, VyrTopData* data, int);
