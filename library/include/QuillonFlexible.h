#pragma once
// For hosts: faces that move or get new surfaces, while their neighbours follow.
#include "QuillonModel.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexiblePlus.h"
