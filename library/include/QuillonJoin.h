#pragma once
// For hosts: many sheets or wires joined into one body.
#include "QuillonModel.h"
#include "VyrCreateTopAssemble.h"
#include "VyrHybAssemble.h"
