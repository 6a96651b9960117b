/*
 * Cuts one body where a second one passes through it and keeps the faces lying on one side of the
 * second. The constructor settles which of the two serves as the volume. The run then intersects
 * their shells, makes a copy of the relimited body parted along the cuts, and sorts the copy's
 * faces pack by pack against the volume's shells. Faces that stay become the domains of the
 * result; the others go to the journal as deleted.
 */
#include "VyrTopRelimitByVolume.h"

#include <algorithm>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrCellGroups.h"
#include "VyrDomainCuts.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMatterLocator.h"
#include "VyrPartedCopy.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopToolsCreateDomains.h"

namespace {
// How well a body tells inside from outside: 2 with volumes, 1 as closed shells, as sweeps make them.
int RankAsVolume(const VyrBody& body) {
  if (body.GetNbCells(3) != 0) return 2;
  const VyrListPtrVyrShell shells = VyrAllDomainsOf<VyrShell>(&body);
  return shells.Size() != 0 && std::ranges::all_of(shells, [](const VyrShell* shell) { return shell->IsClosed(); });
}
}  // namespace

VyrTopRelimitByVolume::VyrTopRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody* relimited,
                                             VyrBody* volume)
    : VyrTopOperator(factory, data), relimited_(relimited), volume_(volume) {
  // The swap needs a strictly lower rank, so a tie keeps the caller's order. A body with volumes
  // (2) given as relimited beside closed shells (1) changes places with them.
  if (RankAsVolume(*volume_) < RankAsVolume(*relimited_)) std::swap(relimited_, volume_);
}

int VyrTopRelimitByVolume::RunOperator() {
  SetResult(nullptr);
  VyrTopBooleanOperator intersect(GetFactory());
  const VyrBodyOwner cutting(intersect.IntersectShells(relimited_, volume_, nullptr, nullptr, 1, nullptr));
  if (cutting) VyrTopCutting::DesactivateCutting(cutting.get());
  // Without an intersection an empty body stands in for the cuts, so the copy is still made and
  // its faces still get sorted as whole packs.
  const VyrBodyOwner nothing(cutting ? nullptr : GetFactory()->CreateBody());
  const VyrBodyOwner parted(VyrMakePartedCopy(relimited_, cutting ? cutting.get() : nothing.get(), GetTopData()));

  VyrListPtrVyrDomain made;
  const VyrMatterLocator matter(VyrAllDomainsOf<VyrShell>(volume_));
  // The locator's answer is compared with -1 for inside and 1 for outside, so any other answer
  // drops the pack.
  const int wanted = keepsInside_ ? -1 : 1;
  VyrListPtrVyrCell kept;
  VyrRawCollint senses;
  VyrListPtrVyrGeometry dropped;
  for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(parted.get())) {
    VyrListPtrVyrCell faces;
    shell->GetAllCells(faces, 2);
    const VyrDomainCuts* const cuts = VyrDomainCuts::Get(shell);
    // Barriers part the faces into packs that no cut crosses, which is why one answer from the
    // locator holds for a whole pack. A shell without cuts gets no barriers.
    const VyrCellGroups packs(faces, cuts ? cuts->GetBarriers() : VyrListPtrVyrCell());
    for (int i = 0; i < packs.Size(); ++i) {
      std::vector<VyrMatterLocator::Skin> pack;
      for (const int number : packs[i]) pack.push_back({static_cast<VyrFace*>(faces[number]), 1});
      // What lies on the skin is neither inside nor outside.
      const bool isWanted = matter.Locate(pack) == wanted;
      for (const int number : packs[i]) {
        VyrCell* const face = faces[number];
        short sense = 1;
        // The copy's sense of each kept face is stored at the same place in senses as the face in
        // kept; the two lists must grow together.
        shell->GetPosition(face, &sense);
        if (isWanted) {
          kept.Append(face);
          senses.Append(sense);
        } else {
          dropped.Append(face);
        }
      }
    }
  }
  // The loop above reads the cuts of the parted shells, so they are forgotten only after it.
  VyrForgetParting(parted.get());
  if (GetJournal()) GetJournal()->ReportDeletion(dropped);
  // With no face kept the run still succeeds, and the result stays null.
  if (!kept.Size()) return 0;
  SetResult(CallTopToolsCreateDomains(GetFactory(), GetSoftwareConfiguration(), kept, senses, 0, nullptr));
  for (const int dimension : {1, 0}) {
    VyrListPtrVyrCell cells;
    GetStoredResult()->GetAllCells(cells, dimension);
    if (GetJournal()) VyrReportMeeting(cells, {relimited_, volume_}, *GetJournal());
  }
  return 0;
}

VyrTopRelimitByVolume* VyrCreateRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody* relimited,
                                                VyrBody* volume) {
  if (VyrIsMissing({factory, relimited, volume})) return nullptr;
  return new VyrTopRelimitByVolume(factory, data, relimited, volume);
}
