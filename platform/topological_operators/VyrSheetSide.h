#pragma once
#include "VyrForward.h"

// On which side of open shells connected faces or edges lie that do not meet them: -1 where the oriented normals point,
// 1 on the other side. A shell has sides only for what lies wholly before it: where a free border is the nearest place,
// or the shells disagree, the answer is 10.
short VyrFindSideOfSheets(const VyrListPtrVyrShell& sheets, const VyrListPtrVyrCell& cells);
// Of a place before one of them; 0 where it lies on the shell, or not before it.
short VyrFindSideOfSheet(const VyrShell& sheet, const VyrMathPoint& point);
