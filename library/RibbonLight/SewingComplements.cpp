/*
 * Brings several records of complementary faces together behind one pointer. Use only points at
 * the record it is given. The first Add makes an own record, copies into it what Use had pointed
 * at, and switches the pointer over, so that nothing is written into a given record from here.
 */
#include "SewingComplements.h"

#include <utility>

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrSewingCompl.h"

SewingComplements::SewingComplements() = default;
SewingComplements::~SewingComplements() = default;

void SewingComplements::Use(VyrSewingCompl& given) {
  if (record_) throw QuillonInternalError(QuillonFault::BadState);
  record_ = &given;
}

void SewingComplements::Add(const VyrSewingCompl& given) {
  if (!own_) {
    own_ = std::make_unique<VyrSewingCompl>();
    const VyrSewingCompl* const before = std::exchange(record_, own_.get());
    if (before) CopyEntries(*before);
  }
  CopyEntries(given);
}

void SewingComplements::CopyEntries(const VyrSewingCompl& from) {
  for (int k = 1; k <= from.GetNbCompl(); ++k) {
    // Positions count from 1, so 0 means that the face has no entry yet.
    const int known = own_->LocateComplementaryFace(from.GetComplementaryFace(k));
    if (known) {
      if (own_->GetInitialFace(known) != from.GetInitialFace(k)) throw QuillonInternalError(QuillonFault::BadState);
      own_->AddCuttingEdges(known, from.GetCuttingEdges(k));
      own_->AddRefSides(known, from.GetRefSides(k));
      continue;
    }
    // The own record is handed the addresses of these lists, and a deque does not move its
    // elements when it grows at the end.
    Cuts& cuts = copiedCuts_.emplace_back(Cuts{*from.GetCuttingEdges(k), *from.GetRefSides(k)});
    own_->AddInitialFace(from.GetInitialFace(k));
    own_->AddComplementaryFace(from.GetComplementaryFace(k));
    own_->AddComplementaryLoop(from.GetComplementaryLoop(k));
    own_->AddCuttingEdges(&cuts.edges);
    own_->AddRefSides(&cuts.sides);
    own_->AddIniComplLink(from.GetIniComplLink(k));
    own_->AddNbComplFacesInLoopExtension(from.GetNbComplFacesInLoopExtension(k));
  }
}
