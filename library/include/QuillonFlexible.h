#pragma once
// For hosts: faces that move or get new surfaces, while their neighbours follow, and edges that become one.
#include "QuillonModel.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopXSimplif.h"
