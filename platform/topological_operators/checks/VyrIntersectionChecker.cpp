/*
 * Keeps what a check finds and, on request, builds a body that shows where. `Report` is called
 * during the search and `MakePlaces` after it, since that works through the gathered diagnoses.
 */
#include "VyrIntersectionChecker.h"

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellCrossings.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrMacroPoint.h"
#include "VyrSelfCrossing.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

// True tells the caller that it may stop: one finding is enough unless all are wanted or places
// are to be made of them.
bool VyrIntersectionChecker::Report(VyrCheckDiagnosis::Kind kind, VyrCell* first, VyrCell* second, const char* fault,
                                    VyrCheckDiagnosis::Contact contact) {
  diagnoses_.emplace_back(kind, first, second, fault, contact);
  return !full_ && !collects_ && !wantsPlaces_;
}

void VyrIntersectionChecker::MakePlaces() {
  // Without findings no body is created and no result is set here.
  if (!wantsPlaces_ || diagnoses_.empty()) return;
  VyrBody* const places = body_->GetFactory()->CreateBody();
  SetResult(places);
  for (const VyrCheckDiagnosis& diagnosis : diagnoses_) {
    VyrCell *first = nullptr, *second = nullptr;
    diagnosis.GetCells(first, second);
    // A diagnosis that names the same cell twice means an edge that crosses itself, which the
    // casts below rely on.
    if (first != second) {
      VyrFindContact(first, second, places);
    } else if (const auto at = VyrFindSelfCrossing(static_cast<VyrEdge*>(first))) {
      VyrMacroPoint* const point = places->GetFactory()->CreateMacroPoint();
      const VyrMathPoint place = static_cast<VyrEdge*>(first)->GetCurve()->EvalPoint(at->first);
      point->AddPoint(places->GetFactory()->CreateCartesianPoint(place));
      VyrVertexInVolume* const domain = places->CreateVertexDomain();
      domain->AddCell(places->CreateVertex(point));
      places->AddDomain(domain);
    }
  }
}
