#pragma once
// For hosts: prisms and solids of revolution.
#include "QuillonModel.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
