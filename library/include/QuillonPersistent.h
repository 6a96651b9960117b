#pragma once
// For hosts: persistent bodies and the operators that run on them in one call, edges selected by propagation, and
// bodies made of chosen cells of other bodies.
#include "QuillonModel.h"
#include "VyrExtractCellsOpe.h"
#include "VyrKroProgressBar.h"
#include "VyrPersistentCellInfra.h"
#include "VyrSelectEdgeOpe.h"
#include "VyrTopHealOperator.h"
#include "VyrTopLightUtil.h"
#include "VyrqmoPersistentContext.h"
