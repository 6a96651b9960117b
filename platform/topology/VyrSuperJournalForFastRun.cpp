/*
 * Finds what stands in the old result for the cells and domains of the old input, and keeps the
 * answers in one map. Cells come first, out of the journal or the comparison. Domains below
 * dimension 3 are then matched through their cells, volumes through their shells, and domains of
 * dimension 3 through their volumes. Each pass reads what earlier ones stored, so their order
 * matters, and LocateItem finds nothing before Compute has run.
 */
#include "VyrSuperJournalForFastRun.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrKroJournalList.h"
#include "VyrPAD.h"

VyrSuperJournalForFastRun::VyrSuperJournalForFastRun(VyrKroJournalList* old, VyrPAD* inputToResult,
                                                     VyrSoftwareConfiguration* configuration)
    : journal_(old), inputToResult_(inputToResult), configuration_(configuration) {}

void VyrSuperJournalForFastRun::Compute(int) {
  images_.clear();
  const VyrBody* const input = inputToResult_ ? inputToResult_->GetBody(1) : nullptr;
  const VyrBody* const result = inputToResult_ ? inputToResult_->GetBody(2) : nullptr;
  if (!input || !result) return;
  const std::unique_ptr<VyrCellHashTable> resultCells(result->CreateCellTable());

  VyrListPtrVyrCell cells;
  input->GetAllCells(cells);
  for (VyrCell* cell : cells) {
    VyrListPtrVyrGeometry lasts;
    if (journal_) journal_->FindLasts(cell, lasts);
    // The comparison is asked only when the journal names no successor. A cell that it finds again
    // is then its own image.
    if (lasts.Size() == 0 && inputToResult_->Is(cell, 0)) lasts.Append(cell);
    for (VyrGeometry* last : lasts) {
      // Successors that are not in the result are dropped here. The first image makes the entry,
      // so a cell without images has none and LocateItem gives null for it.
      if (resultCells->Contains(last)) images_[cell].Append(static_cast<VyrTopology*>(last));
    }
  }

  VyrListPtrVyrDomain domains;
  input->GetAllDomains(domains);
  for (const VyrCell* cell : cells) {
    for (int i = 1; i <= cell->GetNbDomains(); ++i) domains.Append(cell->GetDomain(i));
  }
  domains.RemoveDuplicates();
  for (const VyrDomain* domain : domains) {
    if (domain->GetDimension() < 3) AddImagesOfDomain(*domain, *result);
  }
  // A volume that got images in the first loop keeps them; its shells are asked only otherwise.
  for (const VyrCell* cell : cells) {
    if (cell->GetDimension() == 3 && !LocateItem(cell)) AddImagesOfVolume(*cell, *result);
  }
  for (const VyrDomain* domain : domains) {
    if (domain->GetDimension() == 3) AddImagesOfDomain(*domain, *result);
  }
}

// Journals tell nothing of volumes: they are where their shells are.
void VyrSuperJournalForFastRun::AddImagesOfVolume(const VyrCell& volume, const VyrBody& result) {
  for (int i = 1; i <= volume.GetNbDomains(); ++i) {
    const VyrListPtr<VyrTopology>* const shells = LocateItem(volume.GetDomain(i));
    if (!shells) continue;
    for (const VyrTopology* const shell : *shells) {
      VyrCell* const image = static_cast<const VyrDomain*>(shell)->GetBoundedCell(&result);
      // Two shells of a volume may lead to the same result volume, which is entered once. The new
      // entry leaves the shells pointer valid, since std::unordered_map does not move its
      // elements.
      if (image) images_[&volume].AppendIfAbsent(image);
    }
  }
}

// A domain that persisted is its own image. Any other one has become the domains that hold images of its cells: for a
// loop among those of the images of its face.
void VyrSuperJournalForFastRun::AddImagesOfDomain(const VyrDomain& domain, const VyrBody& result) {
  VyrListPtr<VyrTopology> found;
  if (inputToResult_->Is(&domain, 0)) {
    found.Append(const_cast<VyrDomain*>(&domain));
  } else {
    VyrListPtrVyrDomain candidates;
    const bool isLoop = domain.GetDimension() == 1;
    const VyrCell* const bounded = isLoop ? domain.GetBoundedCell(inputToResult_->GetBody(1)) : nullptr;
    // A loop whose face has no images gets no candidates. Without a bounded face, all result
    // domains of the same dimension are tried.
    if (const VyrListPtr<VyrTopology>* const faces = bounded ? LocateItem(bounded) : nullptr) {
      for (const VyrTopology* face : *faces) {
        for (int i = 1; i <= face->GetNbDomains(); ++i) candidates.Append(face->GetDomain(i));
      }
    } else if (!bounded) {
      result.GetAllDomains(candidates, domain.GetDimension(), domain.GetDimension());
    }
    for (VyrDomain* candidate : candidates) {
      for (int i = 1; i <= domain.GetNbCells(); ++i) {
        const VyrListPtr<VyrTopology>* const images = LocateItem(domain.GetCell(i));
        const auto isHeld = [&](const VyrTopology* image) {
          return candidate->GetPosition(static_cast<const VyrCell*>(image)) > 0;
        };
        if (!images || std::none_of(images->begin(), images->end(), isHeld)) continue;
        found.Append(candidate);
        break;
      }
    }
  }
  if (found.Size() > 0) images_[&domain] = found;
}

// The pointer leads into the map and holds until the next Compute clears it.
VyrListPtr<VyrTopology>* VyrSuperJournalForFastRun::LocateItem(const VyrTopology* topology) {
  const auto found = images_.find(topology);
  return found == images_.end() ? nullptr : &found->second;
}
