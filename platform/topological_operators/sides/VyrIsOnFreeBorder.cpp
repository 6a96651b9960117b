#include "VyrIsOnFreeBorder.h"

#include "VyrShell.h"
#include "VyrVertex.h"

bool VyrIsOnFreeBorder(VyrVertex* vertex, const VyrShell* shell) {
  VyrListPtrVyrCell supports;
  vertex->GetLyingOnCells(nullptr, supports);
  for (VyrCell* const support : supports) {
    if (!support->IsIn(shell)) continue;
    VyrListPtrVyrCell edges{support};
    if (support->GetDimension() == 0) {
      edges.RemoveAll();
      support->GetBoundedCells(shell, edges);
    }
    for (const VyrCell* const edge : edges) {
      if (edge->GetDimension() == 1 && edge->GetNbBoundedCells(shell) == 1) return true;
    }
  }
  return false;
}
