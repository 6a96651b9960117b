#pragma once
// For hosts: edges selected by propagation, and bodies made of chosen cells of other bodies.
#include "QuillonModel.h"
#include "VyrExtractCellsOpe.h"
#include "VyrSelectEdgeOpe.h"
