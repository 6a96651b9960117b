#include "JoinReport.h"

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrVertex.h"

namespace {

// A seam of the result can be named by the edges that it was made of. They themselves have been told as lost: who asks
// a journal for the last images of what was created from such an edge gets the seam.
void ReportSeams(const JoinCells& cells, VyrKroJournalList& report) {
  for (const auto& edge : cells.GetEdges()) {
    if (!edge->IsInitialEdge()) break;
    if (edge->IsOtherSide()) continue;
    for (const VyrHybNewEdge* image : edge->GetImages()) {
      VyrCell* const seam = image->GetFaceBorders().size() > 1 ? image->GetCell() : nullptr;
      if (seam && seam != edge->GetOriginCell()) report.ReportCreation({edge->GetOriginCell()}, seam);
    }
  }
}

// A vertex that the join has made can be named by those of which it was made, or else by the edges that now end there.
void ReportVertices(const JoinCells& cells, VyrKroJournalList& report) {
  VyrCellHashTable named;
  for (const auto& vertex : cells.GetVertices()) {
    VyrCell *const origin = vertex->GetOriginCell(), *const image = vertex->GetSurvivor().GetCell();
    if (!origin || !image) continue;
    named.Insert(image);
    if (image != origin) report.ReportCreation({origin}, image);
  }
  for (const auto& edge : cells.GetEdges()) {
    if (!edge->IsInitialEdge()) break;
    for (const VyrHybNewEdge* const image : edge->GetImages()) {
      for (const VyrHybNewVertex* const end : {image->GetStartVertex(), image->GetEndVertex()}) {
        if (end && end->GetCell() && !named.Contains(end->GetCell())) {
          report.ReportCreation({edge->GetOriginCell()}, end->GetCell());
        }
      }
    }
  }
}

// Its fate is only told where it has become a border.
void ReportInnerEdge(const VyrHybNewEdge& edge, bool isFull, VyrKroJournalList& report) {
  VyrCell* const origin = edge.GetOriginCell();
  for (const VyrHybNewEdge* image : edge.GetImages()) {
    if (!image->GetCell()) continue;
    if (image->GetFaceBorders().size() == 1) {
      VyrListPtrVyrGeometry around;
      for (const VyrBody* body : image->GetHFace(1)->GetBodies()) {
        VyrListPtrVyrCell faces;
        origin->GetBoundedCells(body, faces);
        for (VyrCell* face : faces) around.AppendIfAbsent(face);
      }
      if (!around.Size()) VyrKronull();
      report.Report(VyrKroJournal::Creation, around, {image->GetCell()});
    } else if (isFull) {
      report.Report(VyrKroJournal::Modification, {origin}, {image->GetCell()});
    }
  }
}

void ReportBorder(const VyrHybNewEdge& edge, VyrExtHybAssemble& join, VyrKroJournalList& report) {
  VyrCell* const origin = edge.GetOriginCell();
  const auto& images = edge.GetImages();
  const bool isKept = !edge.IsRemoved() && edge.GetCell() == origin;
  if (images.empty()) {
    if (join.IsDumpReportActive()) {
      VyrKroOutput::GetOut() << "Edge#" << origin->GetTag()
                             << " is initially on border and has no image ... DELETION\n";
    }
    report.ReportDeletion({origin});
    return;
  }
  if (isKept && edge.IsShared() && images.size() == 1 && edge.GetFaceBorders().size() > 1) {
    report.ReportDeletion({origin});  // the inputs shared it: it lies inside now
    return;
  }
  if (isKept && !edge.IsShared()) return;  // unchanged
  VyrListPtrVyrGeometry lasts;
  for (const VyrHybNewEdge* image : images) {
    if (!image->GetCell()) continue;
    if (join.GetIsCVMFullReportingRequired() || image->GetFaceBorders().size() == 1) lasts.Append(image->GetCell());
  }
  if (!lasts.Size()) {
    report.ReportDeletion({origin});
  } else {
    report.Report(lasts.Size() > 1 ? VyrKroJournal::Subdivision : VyrKroJournal::Modification, {origin}, lasts);
  }
}

void ReportLostFaces(const JoinCells& cells, VyrKroJournalList& report) {
  VyrCellHashTable kept;  // a face that was split may have lost only a part
  for (const auto& face : cells.GetFaces()) {
    if (!face->IsRemoved()) kept.Insert(face->GetOriginCell());
  }
  for (const auto& face : cells.GetFaces()) {
    if (face->IsRemoved() && kept.Insert(face->GetOriginCell())) report.ReportDeletion({face->GetOriginCell()});
  }
}

}  // namespace

void MakeJoinReport(const JoinCells& cells) {
  VyrExtHybAssemble& join = cells.GetJoin();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrKroJournalList* const report = join.GetReport();
  const auto dump = [&](const char* title) {
    if (!join.IsDumpReportActive() || !report) return;
    out << title;
    report->Dump(out);
  };
  if (join.IsDumpActive()) out << "\nVyrHybNewAssembleShell::MakeReport_NewAlgo\n";
  dump("entree MakeReport ...");
  if (report) {
    for (const auto& edge : cells.GetEdges()) {
      if (!edge->IsInitialEdge()) break;  // those of the inputs come first
      if (edge->IsOtherSide()) continue;
      if (edge->IsInitialBorder()) {
        ReportBorder(*edge, join, *report);
      } else {
        ReportInnerEdge(*edge, join.GetIsCVMFullReportingRequired(), *report);
      }
    }
    if (!join.GetIsCVMFullReportingRequired()) {
      ReportSeams(cells, *report);
      ReportVertices(cells, *report);
    }
    ReportLostFaces(cells, *report);
    dump("sortie MakeReport ...");
  }
  join.Advance(2);
}
