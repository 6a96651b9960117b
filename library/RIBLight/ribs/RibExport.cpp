#include <algorithm>
#include <vector>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLyingLinks.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// What a rib hands out when it is final: its tracks as domains of the creation body, with their origin in the journal.

namespace {

constexpr int kMaxExportedSupports = 4;
constexpr int kAllEdges = -1, kAnySupportType = 1;  // export modes
enum VertexMode { kStartVertex = 1, kEndVertex = 2 };

// Edges of one support that follow one another and are not reported yet.
struct ExportedRun {
  VyrDomain* wire = nullptr;
  int first = 0, last = 0;
  bool continuesWire = false;
  VyrListPtrVyrTopRibNuplet nuplets;
};

struct EdgeEnds {
  VyrVertex *start = nullptr, *end = nullptr;
};

EdgeEnds GetEnds(const VyrEdge& edge, int orientation) {
  EdgeEnds ends;
  edge.GetVertices(ends.start, ends.end);
  if (orientation == -1) std::swap(ends.start, ends.end);
  return ends;
}

std::vector<int> ListSupports(int support, int count) {
  if (support) return {support};
  std::vector<int> supports(count);
  for (int i = 0; i < count; ++i) supports[i] = i + 1;
  return supports;
}

// The cell on which the nuplet lies; behind a loop extension the face that it extends.
VyrCell* GetOrigin(const VyrTopRibSupport& support) {
  if (VyrFace* const initial = support.GetOldSuppCell()) return initial;
  return support.GetSuppCell();
}

bool IsToExport(const VyrTopRibNuplet& nuplet, int support, int mode, bool confusedToo) {
  if (mode == kAllEdges) return true;
  const int solType = nuplet.GetSolTypeOnSupport(support);
  return (mode == kAnySupportType || nuplet.GetSupp(support)->GetSupportType() & 1) &&
         (solType & VyrTopRibSupport::kInside || (confusedToo && solType & VyrTopRibSupport::kConfused));
}

// Puts the edge at the end of the wire that it touches; true when the wire goes on from its last vertex.
bool AddToWire(VyrDomain& wire, VyrEdge* edge, int orientation) {
  const EdgeEnds ends = GetEnds(*edge, orientation);
  VyrVertex *first = nullptr, *last = nullptr;
  if (wire.GetNbCells()) wire.GetExtremities(first, last);
  const bool goesOn = last && last == ends.start;
  const bool comesBefore = !goesOn && first && first == ends.end;
  if (wire.GetNbCells() == 1 && !goesOn && !comesBefore) throw QuillonInternalError(QuillonFault::Inconsistent);
  wire.AddCell(edge, static_cast<short>(orientation), comesBefore ? 1 : 0);
  return goesOn;
}

// The cell stays in its domain and no longer cuts the supports.
void WithdrawCuts(VyrCell* cell) {
  if (cell && cell->HasLyingLinks()) cell->GetLyingLinks().RemoveAll();
}

VyrListPtrVyrDomain& Renew(VyrListPtrVyrDomain*& domains) {
  if (!domains) domains = new VyrListPtrVyrDomain;
  return *domains;
}

bool HasLostCells(const VyrTopRibNuplet& nuplet) {
  for (int i = 1; i <= nuplet.GetDimension(); ++i) {
    if (!nuplet.GetSupp(i)->HasSuppCell() || !nuplet.GetTrack(i)) return true;
  }
  return false;
}

}  // namespace

// ---- Export

void VyrTopRib::ExportRibbonTracks(VyrKroJournalList* journal, VyrListPtrVyrDomain*& domains, int mode, int first,
                                   int last, VyrListPtrVyrTopRibNuplet* leftOut, bool destroy, int support,
                                   bool confusedToo) {
  first = std::max(first, startOfRib_);
  if (last <= 0 || last > endOfRib_) last = endOfRib_;
  const VyrTopRibNuplet* const firstNuplet = GetNuplet(first);
  const std::vector<int> supports = ListSupports(support, firstNuplet->GetDimension());
  if (supports.back() > kMaxExportedSupports) throw QuillonInternalError(QuillonFault::BadState);
  const bool hasEdge = std::any_of(supports.begin(), supports.end(), [&](int s) {
    const VyrCell* const track = firstNuplet->GetTrack(s);
    return track && track->GetDimension() > 0;
  });
  if (hasEdge) {
    ExportEdges(journal, domains, mode, first, last, leftOut, destroy, supports, confusedToo);
  } else {
    ExportVertices(journal, domains, mode, first, last, destroy, supports);
  }
}

void VyrTopRib::ExportEdges(VyrKroJournalList* journal, VyrListPtrVyrDomain*& domains, int mode, int first, int last,
                            const VyrListPtrVyrTopRibNuplet* leftOut, bool destroy, const std::vector<int>& supports,
                            bool confusedToo) {
  // The ends of a closed rib meet inside a wire when the gap lies elsewhere.
  const bool isOpenedElsewhere = ribType_ == kClosed && leftOut && leftOut->Size() && first == startOfRib_ &&
                                 last == endOfRib_ && !leftOut->Locate(GetNuplet(first)) &&
                                 !leftOut->Locate(GetNuplet(last)) &&
                                 VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_RibSweep_Remove180ArcInit);
  std::vector<ExportedRun> runs(kMaxExportedSupports + 1);
  const auto endRun = [&](int s) {
    ExportedRun& run = runs[s];
    if (run.first) {
      int vertices = kStartVertex | kEndVertex;
      if (run.continuesWire || (isOpenedElsewhere && run.first == first)) vertices = kEndVertex;
      if (isOpenedElsewhere && run.last == last) vertices = kStartVertex;
      RecordAllCreatedEdges(journal, run.first, run.last, nullptr, s, vertices, supports.size() == 1, &run.nuplets);
    }
    run = {};
  };

  VyrListPtrVyrEdge exported;
  for (int i = first; i <= last; ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    const bool isLeftOut = leftOut && leftOut->Locate(nuplet);
    for (const int s : supports) {
      VyrEdge* const edge = isLeftOut ? nullptr : VyrAs<VyrEdge>(nuplet->GetTrack(s));
      if (isLeftOut || (edge && !IsToExport(*nuplet, s, mode, confusedToo))) {
        endRun(s);
        continue;
      }
      if (!edge || exported.Locate(edge)) continue;

      ExportedRun& run = runs[s];
      VyrDomain* wire = FindGoodWireForEdge(Renew(domains), edge);
      const bool isOtherWire = wire && wire != run.wire;
      if (!wire) wire = run.wire;
      if (!wire) {
        wire = run.wire = GetCreationBody()->CreateWire();
        GetCreationBody()->AddDomain(wire, 3);
        domains->Append(wire);
      }
      const bool goesOn = AddToWire(*wire, edge, nuplet->GetOrientation());
      if (!run.first) run.continuesWire = goesOn && isOtherWire;
      if (destroy) {
        const EdgeEnds ends = GetEnds(*edge, 1);
        for (VyrCell* const cell :
             {static_cast<VyrCell*>(ends.start), static_cast<VyrCell*>(ends.end), static_cast<VyrCell*>(edge)}) {
          WithdrawCuts(cell);
        }
      }
      if (!run.first) run.first = i;
      run.last = i;
      run.nuplets.Append(nuplet);
      exported.Append(edge);
    }
  }
  for (const int s : supports) endRun(s);
}

void VyrTopRib::ExportVertices(VyrKroJournalList* journal, VyrListPtrVyrDomain*& domains, int mode, int first, int last,
                               bool destroy, const std::vector<int>& supports) {
  if (first != last) throw QuillonInternalError(QuillonFault::BadState);
  const VyrTopRibNuplet* const nuplet = GetNuplet(first);
  for (const int s : supports) {
    if (mode != kAnySupportType && nuplet->GetSupp(s)->GetSupportType() & 2) continue;
    VyrCell* const track = nuplet->GetTrack(s);
    if (!track) continue;
    VyrDomain* const domain = GetCreationBody()->CreateVertexDomain();
    GetCreationBody()->AddDomain(domain, 3);
    domain->AddCell(track);
    if (destroy) WithdrawCuts(track);
    Renew(domains).Append(domain);
  }
  RecordCreatedVertices(journal, 0, nullptr);
}

// ---- Journal

void VyrTopRib::RecordAllCreatedEdges(VyrKroJournalList* journal, int first, int last, VyrListPtrVyrEdge* edges,
                                      int support, int vertexMode, bool oneSupport, VyrListPtrVyrTopRibNuplet* filter) {
  if (!journal) return;
  const int nbSupports = macroTool_->GetNbSupports();
  if (first < startOfRib_ || first > last || last > endOfRib_ || support < 0 || support > nbSupports) {
    throw QuillonInternalError(QuillonFault::BadState);
  }
  VyrListPtrVyrCell reported;
  for (int i = first; i <= last; ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    if (filter && !filter->Locate(nuplet)) continue;
    VyrListPtrVyrGeometry parents;
    for (const int s : ListSupports(oneSupport ? support : 0, nbSupports)) {
      VyrCell* const origin = GetOrigin(*nuplet->GetSupp(s));
      if (!VyrIsMissing({origin})) parents.Append(origin);
    }
    for (const int s : ListSupports(support, nbSupports)) {
      VyrCell* const track = nuplet->GetTrack(s);
      if (!track || reported.Locate(track)) continue;
      reported.Append(track);
      VyrEdge* const edge = VyrAs<VyrEdge>(track);
      if (edges && edge) edges->Append(edge);
      if (!vertexMode) {
        journal->ReportCreation(parents, track, new VyrKroJournalInfo(1));
        continue;
      }
      journal->ReportCreation(parents, track);
      if (!edge) continue;
      const EdgeEnds ends = GetEnds(*edge, nuplet->GetOrientation());
      VyrListPtrVyrGeometry vertices;
      if (i == first && vertexMode & kStartVertex) vertices.Append(ends.start);
      if (i == last && vertexMode & kEndVertex) vertices.Append(ends.end);
      VyrListPtrVyrGeometry vertexParents = parents;
      vertexParents.Append(track);
      for (int j = 1; j <= vertices.Size(); ++j) {
        journal->ReportCreation(vertexParents, vertices[j], new VyrKroJournalInfo(j));
      }
    }
  }
}

void VyrTopRib::RecordCreatedVertices(VyrKroJournalList* journal, int support, VyrListPtrVyrVertex* vertices) {
  if (!journal) return;
  if (GetTraceOption(0)) journal->Dump(VyrKroOutput::GetOut());
  if (startOfRib_ != endOfRib_) throw QuillonInternalError(QuillonFault::BadState);
  const VyrTopRibNuplet* const nuplet = GetNuplet(startOfRib_);
  const std::vector<int> supports = ListSupports(support, macroTool_->GetNbSupports());
  VyrListPtrVyrGeometry parents;
  for (const int s : supports) {
    if (VyrCell* const cell = nuplet->GetSupp(s)->GetSuppCell()) parents.Append(cell);
  }
  VyrListPtrVyrVertex reported;
  for (const int s : supports) {
    if (!(support || nuplet->GetSupp(s)->GetSupportType() & 1) ||
        !(nuplet->GetSolTypeOnSupport(s) & VyrTopRibSupport::kInside)) {
      continue;
    }
    VyrVertex* const vertex = VyrAs<VyrVertex>(nuplet->GetTrack(s));
    if (!vertex) throw QuillonInternalError(QuillonFault::BadState);
    if (reported.Locate(vertex)) continue;
    reported.Append(vertex);
    if (vertices) vertices->Append(vertex);
    journal->ReportCreation(parents, vertex, new VyrKroJournalInfo(1));
  }
  if (GetTraceOption(0)) journal->Dump(VyrKroOutput::GetOut());
}

// ---- Which nuplets use a cell

void VyrTopRib::GetAllOutNuplets(VyrListPtrVyrTopRibNuplet& nuplets) {
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    if (nuplet->GetSolType(0, nullptr) & VyrTopRibSupport::kOutside) nuplets.Append(nuplet);
  }
}

void VyrTopRib::NupletsUsingCell(VyrCell* cell, VyrRawCollint& indexes, VyrRawCollint& supports) {
  for (int i = 1; i <= GetSize(); ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    for (int s = 1; s <= nuplet->GetDimension(); ++s) {
      if (nuplet->GetSupp(s)->GetSuppCell() != cell) continue;
      indexes.Append(i);
      supports.Append(s);
    }
  }
}

bool VyrTopRib::RecongniseCellAsSupport(VyrKroJournalList* journal, VyrCell* cell, int& support, int& position,
                                        int start) {
  for (int i = start + 1; i <= GetSize(); ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    // An image of the track that still runs from end to end.
    const auto isTrackImage = [&](const VyrEdge& edge, int s) {
      const EdgeEnds ends = GetEnds(edge, 1);
      const VyrVertex *const last = nuplet->GetEndVertex(1, s), *const first = nuplet->GetEndVertex(-1, s);
      return (ends.start == last && ends.end == first) || (ends.start == first && ends.end == last);
    };
    for (int s = 1; s <= nuplet->GetDimension(); ++s) {
      VyrEdge* const track = VyrAs<VyrEdge>(nuplet->GetTrack(s));
      bool isFound = nuplet->GetSupp(s)->GetSuppCell() == cell || (track && track->IsBounding(cell));
      if (!isFound && track) {
        if (VyrIsMissing({journal})) return false;
        VyrListPtrVyrGeometry lasts;
        journal->FindLasts(track, lasts);
        if (!lasts.Size()) throw QuillonInternalError(QuillonFault::WrongKind);
        isFound = std::any_of(lasts.begin(), lasts.end(), [&](VyrGeometry* last) {
          const VyrEdge* const image = VyrAs<VyrEdge>(last);
          return image && image != track && isTrackImage(*image, s) && image->IsBounding(cell);
        });
      }
      if (!isFound) continue;
      support = s;
      position = i - 1;
      return true;
    }
  }
  return false;
}

// ---- After a change of the cells under the rib

void VyrTopRib::UpdateWithJournal(VyrKroJournalList* journal, VyrListPtrVyrEdge& edges, VyrShell* shell) {
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) GetNuplet(i)->UpdateWithJournal(journal, edges, shell);
}

void VyrTopRib::UpdateRibbonWithJournal(VyrKroJournalList* journal, VyrSewingCompl& complement, bool trimEnds) {
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) GetNuplet(i)->UpdateWithJournal(journal, complement);
  if (!trimEnds || !GetSize()) return;
  const bool stopsThere = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP2);
  while (startOfRib_ < endOfRib_ && HasLostCells(*GetNuplet(startOfRib_))) {
    SetStartOfRib(startOfRib_ + 1);
    if (stopsThere) UnsetDirection(-1);
  }
  RemoveUnusedNuplets(-1, true, true);
  while (endOfRib_ && endOfRib_ >= startOfRib_ && HasLostCells(*GetNuplet(endOfRib_))) {
    SetEndOfRib(endOfRib_ - 1, 1);
    if (stopsThere) UnsetDirection(1);
  }
  RemoveUnusedNuplets(1, true, true);
}
