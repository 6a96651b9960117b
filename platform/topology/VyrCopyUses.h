#pragma once
#include "VyrCell.h"
#include "VyrDomain.h"

// Fills an empty domain like another one, with cells that stand for the cells there. Links go over as they are: they
// belong to the curves of the edges, which copied edges share.
template <class GetImage>
void VyrCopyUses(const VyrDomain& from, VyrDomain& into, GetImage getImage) {
  for (const VyrUse& use : from.GetUses()) {
    into.AddCell(getImage(static_cast<VyrCell*>(use.held)), use.sense);
    if (use.link) into.SetLink(into.GetUses().Get(into.GetNbCells()), use.link);
  }
}
