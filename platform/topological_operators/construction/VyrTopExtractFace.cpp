/*
 * Copies the given faces into a new body, joined as one skin or one by one, and reports the copies
 * to the journal as creations.
 */
#include "VyrTopExtractFace.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrKroJournalList.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"

VyrTopExtractFace::VyrTopExtractFace(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrCell& faces,
                                     int freezeMode)
    : VyrTopOperator(factory, data, freezeMode), faces_(faces) {}

int VyrTopExtractFace::RunOperator() {
  SetResult(nullptr);
  VyrUnfinishedBody skin(GetFactory());
  if (isOneSkin_) {
    Extract(faces_, skin.Get());
  } else {
    for (VyrCell* const face : faces_) Extract({face}, skin.Get());
  }
  SetResult(skin.Keep());
  return 0;
}

void VyrTopExtractFace::Extract(const VyrListPtrVyrCell& faces, VyrBody* into) {
  VyrUnfinishedBody source(GetFactory());
  // The helpers get data of their own, so the operator's journal receives the reports made below
  // and not the steps on the passing body.
  VyrTopData quiet(GetSoftwareConfiguration());
  VyrListPtrVyrDomain shells;
  VyrTopToolsCreateDomains(source.Get(), faces, {}, shells, &quiet).Run();
  VyrSmartBodyDuplicator copying(GetFactory(), &quiet, source.Get(), into);
  copying.SetFullDuplication(1);
  copying.Run();
  if (!GetJournal()) return;
  VyrListPtrVyrCell cells;
  source.Get()->GetAllCells(cells);
  // The cells of every dimension in the passing body are reported, edges and vertices as well as
  // faces.
  for (VyrCell* const cell : cells) GetJournal()->ReportCreation({cell}, copying.GetImage(cell));
}
