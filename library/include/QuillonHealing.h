#pragma once
// For hosts: joined shells and bodies whose gaps are closed.
#include "QuillonModel.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrTopHealOperator.h"
