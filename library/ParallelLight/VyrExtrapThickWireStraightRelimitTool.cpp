/*
 * Closes a corner with a straight segment laid on the support where the guides turn back on each
 * other or the parallel jumps in distance, and leaves other corners to the tangent extrapolation
 * of the base class. The contact of the guides is found first, as it tells at which ends the
 * tangents are read. The segment runs between the piece ends kept in pieceEnds_, which have to be
 * read before. Status 2 marks a segment, 0 that nothing was made.
 */
#include "VyrExtrapThickWireStraightRelimitTool.h"

#include "ParallelJunction.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrScratch.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireExtremities.h"

namespace {

// Numbers of the journal.
constexpr int kStraightEnd = 6;

// Where two guides touch: 1 for a start, 2 for an end; the last pair that is found.
struct Contact {
  int ends[2] = {0, 0};
};

Contact FindContact(VyrBody** guides, double resolution) {
  Contact contact;
  VyrMathPoint ends[2][2];
  for (const int k : {0, 1}) {
    auto* const wire = VyrAs<VyrWire>(guides[k] ? guides[k]->GetDomain(1) : nullptr);
    // A guide that is missing or is no wire gives the same zeros as guides that do not touch.
    if (!wire) return contact;
    GetMathWireExtremity(wire, 3, ends[k][0], ends[k][1]);
  }
  for (const int i : {0, 1}) {
    for (const int j : {0, 1}) {
      // Later pairs overwrite earlier ones: guides that touch at start with end and at end with
      // start give 2 and 1, the usual order.
      if (ends[0][i].DistanceTo(ends[1][j]) < resolution) contact = {{i + 1, j + 1}};
    }
  }
  return contact;
}

}  // namespace

// The guides go on, but only one of the pieces ends beside them, or both on one line across.
bool VyrExtrapThickWireStraightRelimitTool::IsPointDiscontinuity(VyrBody** guides) const {
  const double resolution = GetFactory()->GetResolution();
  const VyrMathPoint guideEnd = ReadEnds(guides[0]).end, guideStart = ReadEnds(guides[1]).start;
  const VyrMathPoint end = pieceEnds_[0].end, start = pieceEnds_[1].start;
  const VyrMathVector toEnd = end - guideEnd, toStart = start - guideStart;
  // A jump needs guides that touch and pieces that do not.
  if (guideEnd.DistanceTo(guideStart) > resolution || end.DistanceTo(start) <= resolution) return false;
  // Ends at equal distances from the guides belong to an ordinary corner, not to a jump in
  // distance.
  if (std::abs(toStart.Norm() - toEnd.Norm()) <= resolution) return false;
  if (toEnd.Norm() <= resolution || toStart.Norm() <= resolution) return true;
  const double across = (toEnd ^ toStart).Norm();
  // The product divided by the longer vector is how far the shorter one's tip lies from the line
  // of the longer. Offsets of 5 and 3 the same way give 0 and pass; at a right angle they give 15
  // / 5 = 3 and fail.
  return across <= GetFactory()->GetTolerance().GetLengthTolerance() * std::max(toEnd.Norm(), toStart.Norm());
}

int VyrExtrapThickWireStraightRelimitTool::ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0,
                                                                   VyrLaw** mappings1, VyrBody** pieces,
                                                                   VyrBody** results, VyrKroJournalList* journal,
                                                                   int* twists) {
  if (VyrIsMissing({GetFactory()})) return 0;
  const Contact contact = FindContact(guides, GetFactory()->GetResolution());
  // Guides without a contact are passed as null, so that they count as a missing input.
  if (VyrIsMissing({contact.ends[0] ? guides : nullptr})) return 0;
  VyrMathVector tangents[2];
  VyrEdge* edges[2] = {nullptr, nullptr};
  for (const int k : {0, 1}) {
    GetMathWireTangent(guides[k], contact.ends[k], tangents[k], edges[k]);
    tangents[k].Normalize();
  }
  // Filled ahead of the tests, as both IsPointDiscontinuity and MakeSegment read it.
  if (pieces[0] && pieces[1]) pieceEnds_ = {ReadEnds(pieces[0]), ReadEnds(pieces[1])};
  // For unit tangents a product of -1 is a full turn back; a tolerance of 0.01 accepts -0.99 and
  // below.
  const bool turnsBack = tangents[0] * tangents[1] <= GetFactory()->GetTolerance().GetAngularTolerance() - 1;
  const bool asksEnds =
      pieces[0] && pieces[1] &&
      VyrIsAtLevel(GetData().GetSoftwareConfiguration(), VyrKroVersionLevel_ParallelManagePointDiscontinuity);
  if (turnsBack || (asksEnds && IsPointDiscontinuity(guides))) {
    // Guides that turn back get here without a look at the pieces, so these are checked before
    // their ends are used.
    if (VyrIsMissing({pieces[0], pieces[1], GetSupport()})) return 0;
    VyrBody* const segment = MakeSegment(edges, journal);
    if (!segment) return 0;
    // The one segment goes into the first slot; the second is not touched.
    results[0] = segment;
    return 2;
  }
  // The base class writes into a journal of its own, which is copied to the caller's afterwards,
  // so a throw on the way leaves the caller's journal without half of the entries.
  const auto own =
      VyrRef<VyrKroJournalList>::Adopt(journal ? new VyrKroJournalList(GetData().GetSoftwareConfiguration()) : nullptr);
  const int status = VyrExtrapParTangencyTool::ComputeExtrapolationPar(guides, mappings0, mappings1, pieces, results,
                                                                       own.get(), twists);
  if (journal) own->Duplicate(journal);
  return status;
}

VyrBody* VyrExtrapThickWireStraightRelimitTool::MakeSegment(VyrEdge* const (&guideEdges)[2],
                                                            VyrKroJournalList* journal) {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  // Straight from the end of the first piece to the start of the second. The tolerance for laying
  // it down is a quarter of that length, so a gap of 8 lets it lie up to 2 from the shell.
  VyrCurve* line = factory->CreateLine(pieceEnds_[0].end, pieceEnds_[1].start);
  const VyrScratch<VyrBody> segment(factory,
                                    line ? VyrCreateWire(factory, &silent, 1, &line, nullptr, nullptr) : nullptr);
  if (VyrIsMissing({segment.Get()})) return nullptr;
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &silent, segment.Get(), GetSupport()));
  // On a bent shell the segment lies beside it.
  layDown->SetTolerance(pieceEnds_[0].end.DistanceTo(pieceEnds_[1].start) / 4);
  layDown->Run();
  VyrBody* const result = layDown->GetResult();
  // The operator may return the segment itself, which already has a holder; a second one for the
  // same body would release it twice.
  VyrScratch<VyrBody> laid(factory, result == segment.Get() ? nullptr : result);
  const bool isWhole =
      layDown->GetDiagnostic() == BodyHasBeenLaidDown && layDown->GetAnalysis() == AfterComputationResultIsLayDown;
  // A segment that is laid down only in part is refused, as it would not close the corner.
  if (VyrIsMissing({isWhole ? laid.Get() : nullptr})) return nullptr;
  if (!journal) return laid.Keep();

  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(laid.Get())) {
    VyrListPtrVyrCell origins;
    edge->GetLyingOnCells(GetSupport(), origins);
    // Each new edge is reported as coming from the cells it lies on and from both guide edges at
    // the corner.
    for (VyrEdge* const guideEdge : guideEdges) origins.Append(guideEdge);
    journal->ReportCreation(VyrListPtrVyrGeometry(origins), edge, new VyrKroJournalInfo(kStraightEnd));
  }
  VyrVertex* ends[2] = {nullptr, nullptr};
  laid.Get()->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  for (const int k : {0, 1}) {
    // The end vertices are reported without origins and numbered 1 for the start and 2 for the
    // end.
    if (ends[k]) journal->ReportCreation({}, ends[k], new VyrKroJournalInfo(k + 1));
  }
  return laid.Keep();
}
