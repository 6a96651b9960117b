#pragma once
// For hosts: edges selected by propagation.
#include "QuillonModel.h"
#include "VyrSelectEdgeOpe.h"
