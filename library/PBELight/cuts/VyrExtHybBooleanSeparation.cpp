// Disconnection of the working copies, and their separation into packs.

#include "NewTopoProtectedUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCutErrors.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybBoolean.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrHashTable.h"
#include "VyrHostedRun.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalScanner.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// What one propagation from a seed finds. The lists cells and senses run in parallel, but FindPack
// fills only cells; senses come from Seeds::Reach and are needed before Keep or StoreChoosable.
// The position stays VyrSideUnknown unless a side was asked for and found.
struct VyrExtHybBoolean::Pack {
  VyrListPtrVyrCell cells;
  VyrRawCollint senses;
  short position = VyrSideUnknown;
  short commonSense = 2;  // 1 where it lies on the other body and looks the same way, -1 the opposite way
  bool isFlat = false;
  int number = 0;
};

namespace {

// Cells of a domain from which packs are sought. What a pack has reached is no seed.
class Seeds {
public:
  // Place 0 is unused, as a domain counts its cells from 1. An empty domain is an error here, so a
  // caller that accepts one has to look at GetNbCells() before.
  explicit Seeds(const VyrDomain* domain) : domain_(domain), isReached_(domain->GetNbCells() + 1) {
    if (!domain->GetNbCells()) throw VyrTopOpIntError("TopOpIntHybOpInvalidEmptyDomain_ERR_7556");
  }
  // A cell that the domain uses twice counts at its first place.
  VyrCell* Next() {
    // The place only moves forward, so the loop ends even if nothing is marked. But then the other
    // cells of a pack would seed the same pack again, which is why callers pass each pack to Reach
    // before they ask for the next seed.
    while (++last_ <= domain_->GetNbCells()) {
      if (isReached_[last_]) continue;
      VyrCell* const cell = domain_->GetCell(last_);
      if (!isReached_[domain_->GetPosition(cell)]) return cell;
    }
    return nullptr;
  }
  // True while the first cell of the domain is the seed, when no other seed has been tried yet.
  bool IsAtFirst() const { return last_ == 1; }
  // Answers the orientations of the cells. Packs of faces stand in the order of their shell, mostly side by side.
  VyrRawCollint Reach(const VyrListPtrVyrCell& cells) {
    const bool isInOrder = domain_->GetDimension() == 2;
    VyrRawCollint senses(cells.Size());
    int place = 0;
    for (const VyrCell* const cell : cells) {
      short sense = VyrExtHybBoolean::kFreeOrientation;
      if (!isInOrder || domain_->GetCell(++place, &sense) != cell) {
        // The failed try may have written the orientation of another cell, so the value is set
        // back before the search.
        sense = VyrExtHybBoolean::kFreeOrientation;
        place = domain_->GetPosition(cell, &sense);
      }
      senses.Append(sense);
      isReached_[place] = true;
    }
    return senses;
  }

private:
  const VyrDomain* domain_;
  std::vector<bool> isReached_;  // by place in the domain, from 1
  int last_ = 0;
};

}  // namespace

// ---- Packs

VyrExtHybBoolean::Pack VyrExtHybBoolean::FindPack(VyrCell* seed, VyrShell* shell, VyrBody* reference, bool isPlaced,
                                                  unsigned char sewing) {
  VyrHostedRun::Ask();
  Pack pack;
  int count = 0;
  short flat = 0;
  // Without isPlaced the operator gets null for both outputs, so the position stays unknown and
  // isFlat stays false.
  VyrFace** const faces = GetTopoOperator()->PropagatePositionVsDisconnector(
      static_cast<VyrFace*>(seed), count, shell, disconnectBody_, isPlaced ? &pack.position : nullptr, reference,
      nullptr, isPlaced ? &flat : nullptr, sewing != 0);
  pack.cells = VyrListPtrVyrCell(count);
  for (int i = 0; i < count; ++i) pack.cells.Append(faces[i]);
  // The array comes from the operator and is released here, with free and not delete, once its
  // faces are in the list.
  std::free(faces);
  pack.isFlat = flat != 0;
  // Each pack takes the next number, whatever domain it comes from. FindPacksIncludingCell
  // compares the number of packs it has found with this count.
  pack.number = ++nbPacks_;
  return pack;
}

VyrExtHybBoolean::Pack VyrExtHybBoolean::FindPack(VyrCell* seed, VyrWire* wire, bool stopsAtClosure, bool isPlaced) {
  Pack pack;
  VyrListPtrVyrEdge edges;
  short flag = 0;
  GetTopoOperator()->PropagatePositionVsDisconnector(wire, static_cast<VyrEdge*>(seed), stopsAtClosure, isPlaced, edges,
                                                     pack.position, flag);
  pack.cells.Append(edges);
  // The count moves only after the propagation has succeeded. A caller may therefore catch an
  // error and try the same seed again without a gap in the numbers.
  pack.number = ++nbPacks_;
  return pack;
}

// Callers that do not compare with a wanted side pass none, and the line with the two sides is
// then left out.
void VyrExtHybBoolean::DumpPack(const VyrCell* seed, const Pack& pack, const short* side) {
  if (!IsDumpActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const bool isFace = seed->GetDimension() == 2;
  out << " --- Resultats du PropagatePositionVsDisconnector a partir de " << (isFace ? "la face : " : "l'edge : ")
      << seed->GetPersistentTag() << " Pack Number = " << pack.number << "\n";
  if (side) out << "      ---> LocationToKeep = " << *side << " oLocation = " << pack.position << "\n";
  for (int i = 1; i <= pack.cells.Size(); ++i) {
    out << "      ---> " << (isFace ? "Faces(" : "ListOfEdges(") << i << ") = " << pack.cells[i]->GetPersistentTag()
        << "\n";
  }
}

// What is common to both bodies stays once, with the first operand.
bool VyrExtHybBoolean::KeepsConfusion(const Pack& pack, bool isAllowed) {
  // The cells are recorded whatever the answer is, because ReportDroppedFaces, ReportDroppedEdges
  // and ForceOtherPacks look them up later. The call must not be skipped just because the answer
  // is already known.
  confusionCells_.Append(pack.cells);
  return isAllowed;
}

// The order of the tests matters. A pack on the wanted side stays. An unknown one goes if it is
// flat, waits if that is allowed and keepConfusion is 1, and stays otherwise. With no wanted side,
// a placed pack stays unless keepConfusion is 0. A pack on the other body stays if both its sense
// and keepConfusionSide allow it. What is left lies on the opposite side and goes.
VyrExtHybBoolean::Fate VyrExtHybBoolean::DecideOnFaces(const Pack& pack, short side, short keepConfusionSide,
                                                       bool isFlat, bool mayWait) {
  bool stays = false;
  if (pack.position == side) {
    stays = true;
  } else if (pack.position == VyrSideUnknown) {
    if (!isFlat && mayWait && options_.keepConfusion == 1) return kWaits;
    stays = !isFlat;
  } else if (side == VyrSideUnknown) {
    stays = options_.keepConfusion != 0;
  } else if (pack.position == VyrSideOn) {
    stays = KeepsConfusion(pack, KeepsCommon(pack.commonSense) && keepConfusionSide != 0);
  }
  return stays ? kStays : kGoes;
}

// ---- Deletions

void VyrExtHybBoolean::ReportDroppedFaces(const VyrListPtrVyrCell& faces, bool withConfusion) {
  VyrCellHashTable confusion;
  // With withConfusion the table stays empty, so confused faces are reported like the others.
  if (!withConfusion) confusion.Insert(confusionCells_);
  for (VyrCell* const face : faces) {
    // The fate of an input face itself is told in the end.
    const bool isShared = SharesUntouchedCells() && !face->IsMadeBy(disconnectBody_);
    if (isShared || confusion.Contains(face)) continue;
    ReportDeletionOnElem(face, nullptr);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      // An edge can also bound a face that stays, so it is not reported along with its face
      // without asking.
      if (IsCellToReport(edge, disconnectBody_)) ReportDeletionOnElem(edge, nullptr);
    }
  }
}

// Unlike with faces, confused edges are left out in any case. The journal may be null;
// ReportDeletion then does nothing.
void VyrExtHybBoolean::ReportDroppedEdges(const VyrListPtrVyrCell& edges, VyrKroJournalList* journal) {
  VyrCellHashTable confusion;
  confusion.Insert(confusionCells_);
  for (VyrCell* const edge : edges) {
    if (confusion.Contains(edge)) continue;
    ReportDeletion(journal, edge);
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(edge)) {
      if (IsCellToReport(vertex, disconnectBody_)) ReportDeletion(journal, vertex);
    }
  }
}

void VyrExtHybBoolean::ReportDeletion(VyrKroJournalList* journal, VyrCell* cell) {
  if (journal) journal->ReportDeletion({cell});
}

// ---- Shells

int VyrExtHybBoolean::SeparateDomains(VyrShell* shell, short side, short keepConfusionSide, VyrBody* reference,
                                      VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  if (VyrIsMissing({shell})) return 0;
  int kept = 0;
  Seeds seeds(shell);
  while (VyrCell* const seed = seeds.Next()) {
    Pack pack = FindPack(seed, shell, reference, true, options_.sewingSelection);
    // The second look has to come before the decision, since a pack that is not flat would stay
    // for want of a side.
    if (pack.position == VyrSideUnknown) PlaceUnparted(*shell, pack);
    DumpPack(seed, pack, &side);
    pack.senses = seeds.Reach(pack.cells);
    if (DecideOnFaces(pack, side, keepConfusionSide, pack.isFlat, false) == kStays) {
      kept += Keep(pack, cells, orientations);
    } else {
      ReportDroppedFaces(pack.cells, ReportsConfusion());
    }
  }
  return kept;
}

// Edges of the cut that do not part it off may only touch the other body.
void VyrExtHybBoolean::PlaceUnparted(const VyrShell& shell, Pack& pack) {
  // The position stays unknown if the shell has no cuts, if the pack is not among theirs, or if
  // the cuts do part it off.
  VyrDomainCuts* const cuts = VyrDomainCuts::Get(&shell);
  VyrDomainCuts::Pack* const found = cuts ? cuts->FindPack(pack.cells[1]) : nullptr;
  if (!found || cuts->IsPartedOff(*found)) return;
  // The side is written into the record of the cuts as well, because RequireSides reads the
  // positions there and not from this pack.
  found->position = pack.position = FindSideOfUnparted(shell, pack.cells);
}

// Both lists grow in step, so an orientation stands at the place of its cell. The answer counts
// cells, not packs.
int VyrExtHybBoolean::Keep(const Pack& pack, VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  cells.Append(pack.cells);
  orientations.Append(pack.senses);
  for (VyrCell* const cell : pack.cells) StoreCell(cell, pack.position, pack.number);
  return pack.cells.Size();
}

// The sense of the cell itself goes where Keep passes the position of the pack. The choice stays
// open until SelectWithKeepRemoveCriteria settles it.
void VyrExtHybBoolean::StoreChoosable(const Pack& pack, int operand) {
  for (int i = 1; i <= pack.cells.Size(); ++i) {
    StoreCell(pack.cells[i], pack.senses[i], pack.number, operand, kNoChoice);
  }
}

bool VyrExtHybBoolean::ReportsConfusion() const {
  return VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SplitTrim_Journal_Confusion);
}

int VyrExtHybBoolean::SeparateDomainsWithDisconnect(VyrShell* shell, short mode, VyrBody* reference,
                                                    VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  if (VyrIsMissing({shell})) return 0;
  int kept = 0;
  Seeds seeds(shell);
  while (VyrCell* const seed = seeds.Next()) {
    // No pack is dropped here. A position is found only to be stored with the cells, and
    // kPacksOnly saves even that.
    Pack pack = FindPack(seed, shell, reference, mode != kPacksOnly, 0);
    DumpPack(seed, pack);
    pack.senses = seeds.Reach(pack.cells);
    kept += Keep(pack, cells, orientations);
  }
  return kept;
}

// The two lists are left alone, hence without names: cells go to the store, and TakeChosenCells
// fills the lists after the selection. The answer is the number of cells stored.
int VyrExtHybBoolean::SeparateDomainsWithKeepRemove(VyrShell* shell, int operand, VyrListPtrVyrCell&, VyrRawCollint&) {
  if (VyrIsMissing({shell})) return 0;
  int stored = 0;
  Seeds seeds(shell);
  while (VyrCell* const seed = seeds.Next()) {
    Pack pack = FindPack(seed, shell, nullptr, false, 0);
    DumpPack(seed, pack);
    pack.senses = seeds.Reach(pack.cells);
    // The first face speaks for the whole pack. KeepsConfusion runs for both operands, so confused
    // cells of operand 2 are recorded too, although they are dropped.
    const bool isConfused = GetTopoOperator()->IsConfused(static_cast<VyrFace*>(pack.cells[1])) != nullptr;
    if (isConfused && !KeepsConfusion(pack, operand == 1)) {
      ReportDroppedFaces(pack.cells, true);
      continue;
    }
    StoreChoosable(pack, operand);
    stored += pack.cells.Size();
  }
  return stored;
}

// Places the packs without keeping or dropping any. Only the seed of a flat pack enters the table,
// and SelectShell asks the table about its own seeds. Both walk the shell with Seeds, so equal
// packs are met at the same face. The numbers drawn here are not used again; SelectShell draws new
// ones.
void VyrExtHybBoolean::FinalizePositioningOfShell(VyrShell* shell, VyrBody* reference) {
  if (VyrIsMissing({shell}) || !shell->GetNbCells()) return;
  Seeds seeds(shell);
  while (VyrCell* const seed = seeds.Next()) {
    Pack pack = FindPack(seed, shell, reference, true, options_.sewingSelection);
    if (pack.isFlat) AddToInitialFlattenedFacesTable(static_cast<VyrFace*>(seed));
    DumpPack(seed, pack);
    seeds.Reach(pack.cells);
  }
}

void VyrExtHybBoolean::RequireSides(const VyrShell* shell) {
  VyrDomainCuts* const cuts = VyrDomainCuts::Get(shell);
  if (!cuts || !VyrDomainCuts::IsReached(*shell)) return;
  const auto hasSide = [](const VyrDomainCuts::Pack& pack) { return pack.position != VyrSideUnknown; };
  // Between two cuts that disagree a piece has no side, either: it stays, and a warning shows it. But where the cut
  // does not lie on the other body, none has one.
  const bool tellsSides = std::ranges::any_of(cuts->GetPacks(), hasSide);
  // If one pack has a side, an unknown pack passes when the cuts part it off and is refused when
  // they do not. If none has a side, an unknown pack is refused in both cases. A record without
  // packs passes.
  const auto isSound = [&](const VyrDomainCuts::Pack& pack) {
    return hasSide(pack) || (tellsSides && cuts->IsPartedOff(pack));
  };
  if (!std::ranges::all_of(cuts->GetPacks(), isSound)) RefuseSides();
}

void VyrExtHybBoolean::RefuseSides() {
  // An error body that is already set is kept; the cutting body fills in when there is none.
  if (!errorBodies_.Size()) SetErrorBody(duplicatedCuttingBody_);
  throw VyrInvalidPosition(kVyrOpenSide);
}

int VyrExtHybBoolean::SelectShell(VyrShell* shell, short side, short keepConfusionSide, VyrListPtrVyrCell& cells,
                                  VyrRawCollint& orientations, VyrListPtrVyrCell& deferredSeeds,
                                  VyrRawCollint& deferredPacks, unsigned char report) {
  // Looked up at the first call and kept for all later ones, whatever operator they come from.
  static const int waitingLevel = VyrGetFeatureLevel("Trim_UnknownPositionning", VyrNewestKroLevel);
  if (VyrIsMissing({shell}) || !shell->GetNbCells()) return 0;
  const bool mayWait = VyrIsAtLevel(GetSoftwareConfiguration(), waitingLevel);
  int kept = 0;
  bool hasFlatSeed = false;
  Seeds seeds(shell);
  while (VyrCell* const seed = seeds.Next()) {
    Pack pack;
    int count = 0;
    // The result of an earlier propagation is read here and none is started, so the shell has to
    // be positioned before this call.
    VyrFace** const faces = GetTopoOperator()->GetPropagationResult(static_cast<VyrFace*>(seed), count, &pack.position);
    // The sense matters only for a pack on the other body, where DecideOnFaces passes it to
    // KeepsCommon. Other packs keep the value 2.
    if (pack.position == VyrSideOn) pack.commonSense = VyrDomainCuts::Get(shell)->FindPack(seed)->confusedSense;
    pack.cells = VyrListPtrVyrCell(count);
    for (int i = 0; i < count; ++i) pack.cells.Append(faces[i]);
    std::free(faces);
    pack.number = ++nbPacks_;
    pack.senses = seeds.Reach(pack.cells);
    if (IsInInitialFlattenedFacesTable(static_cast<VyrFace*>(seed))) hasFlatSeed = true;
    const Fate fate = DecideOnFaces(pack, side, keepConfusionSide, hasFlatSeed, mayWait);
    if (fate == kStays) {
      kept += Keep(pack, cells, orientations);
    } else if (fate == kWaits) {
      // A waiting pack is neither kept nor reported. Its seed and its number go to the caller in
      // step, so that it can be decided later.
      deferredSeeds.Append(seed);
      deferredPacks.Append(pack.number);
    } else if (report == 1) {
      ReportDroppedFaces(pack.cells, ReportsConfusion());
    }
  }
  return kept;
}

// ---- Wires

int VyrExtHybBoolean::SeparateWire(VyrWire* wire, short side, short keepConfusionSide, bool stopsAtClosure,
                                   VyrKroJournalList* journal, VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  if (VyrIsMissing({wire})) return 0;
  // A wire without cuts lies wholly on one side. That side is found once, from all its edges, and
  // replaces the position of the pack below. With cuts, each pack has a position of its own.
  const short sideOfAll =
      VyrDomainCuts::Get(wire) ? VyrSideUnknown : FindSideOfUnparted(*wire, VyrCellsOf<VyrEdge>(wire));
  int kept = 0;
  Seeds seeds(wire);
  while (VyrCell* const seed = seeds.Next()) {
    // A closed wire without a side is an error.
    Pack pack = FindPack(seed, wire, stopsAtClosure || sideOfAll != VyrSideUnknown, true);
    if (sideOfAll != VyrSideUnknown) pack.position = sideOfAll;
    DumpPack(seed, pack, &side);
    pack.senses = seeds.Reach(pack.cells);
    // Other than in DecideOnFaces, a pack without a side stays in any case, and so do all packs
    // when no side is wanted. KeepsConfusion stands last, so edges are recorded as confused only
    // for a pack on the other body that no earlier test has kept.
    const bool stays = pack.position == side || pack.position == VyrSideUnknown || side == VyrSideUnknown ||
                       (pack.position == VyrSideOn && KeepsConfusion(pack, keepConfusionSide != 0));
    if (stays) {
      kept += Keep(pack, cells, orientations);
    } else {
      ReportDroppedEdges(pack.cells, journal);
    }
  }
  return kept;
}

int VyrExtHybBoolean::SeparateDomains(VyrWire* wire, short side, short keepConfusionSide, VyrBody*,
                                      VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  return SeparateWire(wire, side, keepConfusionSide, true, GetReport(), cells, orientations);
}

// Differs from SeparateDomains in two ways: the propagation is not told to stop at the closure,
// and deletions go to the journal of the current operand instead of the common report.
int VyrExtHybBoolean::SeparateDomainsWithSigns(VyrWire* wire, short side, short keepConfusionSide, VyrBody*,
                                               VyrListPtrVyrCell& cells, VyrRawCollint& orientations) {
  const int kept = SeparateWire(wire, side, keepConfusionSide, false, GetCurrentOpReport(), cells, orientations);
  DumpOperandReport("Dump apres SeparateDomainsWithSigns");
  return kept;
}

int VyrExtHybBoolean::SeparateDomainsWithDisconnect(VyrWire* wire, short mode, VyrBody*, VyrListPtrVyrCell& cells,
                                                    VyrRawCollint& orientations) {
  if (VyrIsMissing({wire})) return 0;
  int kept = 0;
  Seeds seeds(wire);
  while (VyrCell* const seed = seeds.Next()) {
    // As with shells, all packs are kept, and mode tells only whether a position is sought.
    Pack pack = FindPack(seed, wire, false, mode != kPacksOnly);
    DumpPack(seed, pack);
    pack.senses = seeds.Reach(pack.cells);
    kept += Keep(pack, cells, orientations);
  }
  DumpOperandReport("Dump apres SeparateDomainsWithSigns");
  return kept;
}

int VyrExtHybBoolean::SeparateDomainsWithKeepRemove(VyrWire* wire, int operand, VyrListPtrVyrCell& cells,
                                                    VyrRawCollint&, unsigned char) {
  if (VyrIsMissing({wire})) return 0;
  const bool mayComeRound = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_KeepMultiplePacks3);
  // Both ways of treating a closed wire exclude each other. Once mayComeRound holds, the closure
  // is not accepted beforehand but only after a first try has failed.
  bool stopsAtClosure =
      !mayComeRound &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SplitWire_StopAtClosureWithKeepRemove_IR277946);
  Seeds seeds(wire);
  while (VyrCell* const seed = seeds.Next()) {
    Pack pack;
    try {
      pack = FindPack(seed, wire, stopsAtClosure, true);
    } catch (const VyrError& error) {
      // A closed wire that nothing parts is one pack.
      const bool cameRound = error.GetIdentifier() == kVyrWireCameRound && mayComeRound && seeds.IsAtFirst();
      // The second try is for the first seed alone, before any pack of this wire is stored. If the
      // propagation already stopped at the closure, the same call would fail again, so the error
      // goes on, as do errors of another kind.
      if (!cameRound || stopsAtClosure) throw;
      stopsAtClosure = true;
      pack = FindPack(seed, wire, stopsAtClosure, true);
    }
    DumpPack(seed, pack);
    pack.senses = seeds.Reach(pack.cells);
    StoreChoosable(pack, operand);
  }
  return cells.Size();
}

// ---- Disconnection

void VyrExtHybBoolean::DumpOperandReport(const char* title) {
  if (!IsDumpLongActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (title) out << " --- " << title << " --- " << currentOperandeNumber_ << "\n";
  out << " --- Report  --- \n";
  if (VyrKroJournalList* const journal = GetCurrentOpReport()) journal->Dump(out);
}

void VyrExtHybBoolean::DumpDisconnection(const VyrDomain* domain, VyrKroJournalList* journal) {
  if (!IsDumpLongActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Body apres Disconnect du " << (domain->GetDimension() == 2 ? "Shell(" : "Wire(")
      << domain->GetPersistentTag() << ")\n";
  NewTopoProtectedUtilities::HomeMadeDump(disconnectBody_);
  out << " --- Report  --- \n";
  if (journal) journal->Dump(out);
}

VyrShell* VyrExtHybBoolean::MakeDisconnection(VyrBody*, VyrShell* shell) {
  if (VyrIsMissing({shell, operandesDuplicator_.get()})) return nullptr;
  // The disconnection changes the duplicate, not the shell passed in. A copy that the cut has not
  // touched is returned as it is; null means that something was missing.
  auto* const copy = static_cast<VyrShell*>(operandesDuplicator_->GetImage(static_cast<VyrDomain*>(shell)));
  if (VyrIsMissing({copy})) return nullptr;
  if (copy->IsTouched()) GetTopoOperator()->DisconnectShell(copy);
  DumpDisconnection(shell, GetReport());
  return copy;
}

void VyrExtHybBoolean::DisconnectWireCopy(VyrWire* copy) {
  GetTopoOperator()->DisconnectWire(copy);
  // The warnings arise in the inner operator and have to be handed on to this one to be seen with
  // its own.
  if (GetWarningMode() == VyrKroWarningOn) NewTopoProtectedUtilities::TransferWarning(GetTopoOperator(), this);
}

VyrWire* VyrExtHybBoolean::MakeDisconnection(VyrBody*, VyrWire* wire) {
  if (VyrIsMissing({wire, GetTopoOperator(), operandesDuplicator_.get()})) return nullptr;
  auto* const copy = static_cast<VyrWire*>(operandesDuplicator_->GetImage(static_cast<VyrDomain*>(wire)));
  if (VyrIsMissing({copy})) return nullptr;
  // The closing vertex is reported before the wire is opened, while vertex 0 is still the one
  // where it closes. This is done for an untouched wire too, whereas MakeDisconnectionWithSigns
  // reports it only for a touched one.
  if (copy->IsClosed()) ReportCreationOnElem(nullptr, copy->GetVertex(0), nullptr);
  if (copy->IsTouched()) DisconnectWireCopy(copy);
  DumpDisconnection(wire, GetReport());
  return copy;
}

VyrWire* VyrExtHybBoolean::MakeDisconnectionWithSigns(VyrBody*, VyrWire* wire, int mustBeCut) {
  // The duplicator of the whole operation goes first; without it the one of the current operand is
  // used.
  const VyrSmartBodyDuplicator* const duplicator =
      operandesDuplicator_ ? operandesDuplicator_.get() : GetCurrentOpDuplicator();
  if (VyrIsMissing({wire, duplicator, GetTopoOperator()})) return nullptr;
  auto* const copy = static_cast<VyrWire*>(duplicator->GetImage(static_cast<VyrDomain*>(wire)));
  if (VyrIsMissing({copy})) return nullptr;
  // The journal has to be set before DisconnectWireCopy runs, so that the disconnection is told in
  // the report of this operand.
  GetTopoOperator()->SetJournal(GetCurrentOpReport());
  if (copy->IsTouched()) {
    if (copy->IsClosed()) ReportCreationOnElem(nullptr, copy->GetVertex(0), nullptr);
    DisconnectWireCopy(copy);
  } else if (mustBeCut) {
    // Without mustBeCut an untouched wire is no error and comes back whole.
    throw VyrTopOpInError("TopOpInHybOpDomainNotIntersecting_ERR_6602");
  }
  DumpDisconnection(wire, GetCurrentOpReport());
  return copy;
}

// ---- Journal

namespace {

// Tells which old objects of a cut belong to the story of the disconnection.
class DisconnectionStory {
public:
  // Origins are sought in a copy of the cut's journal that leaves deletions out. The disconnection
  // journal is held by reference and has to outlive this object.
  DisconnectionStory(VyrKroJournalList& cut, VyrKroJournalList& disconnection, const VyrBody* body,
                     VyrSoftwareConfiguration* configuration)
      : disconnection_(disconnection),
        body_(body),
        withoutDeletions_(VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration))) {
    SuppressDeleteInJournal(&cut, withoutDeletions_.get());
  }

  // An object counts as replaced if it comes from several origins, if an origin has exactly one
  // other forerunner in the disconnection, or if an origin lies in the body. An origin that leads
  // back only to itself, outside the body, does not count.
  bool HasReplaced(VyrGeometry* object) const {
    const VyrListPtrVyrGeometry origins = GetOrigins(object);
    return origins.Size() > 1 || std::any_of(origins.begin(), origins.end(), [&](VyrGeometry* origin) {
             VyrListPtrVyrGeometry earlier;
             disconnection_.FindFirsts(origin, earlier);
             return (earlier.Size() == 1 && earlier[1] != origin) || IsInBody(origin);
           });
  }
  // Wider than HasReplaced: an origin with no forerunner, or with several, counts here as well.
  // Only origins that lead back to themselves alone and lie outside the body keep a deletion out.
  bool HasDeleted(VyrGeometry* object) const {
    const VyrListPtrVyrGeometry origins = GetOrigins(object);
    return std::any_of(origins.begin(), origins.end(), [&](VyrGeometry* origin) {
      VyrListPtrVyrGeometry earlier;
      disconnection_.FindFirsts(origin, earlier);
      return earlier.Size() != 1 || earlier[1] != origin || IsInBody(origin);
    });
  }

private:
  VyrListPtrVyrGeometry GetOrigins(VyrGeometry* object) const {
    VyrListPtrVyrGeometry origins;
    withoutDeletions_->FindFirsts(object, origins);
    // An object that the journal does not trace back is its own origin, so the callers have at
    // least one to test.
    return origins.Size() ? origins : VyrListPtrVyrGeometry{object};
  }
  bool IsInBody(const VyrGeometry* object) const {
    const auto* const cell = VyrAs<VyrCell>(object);
    return body_ && cell && cell->IsIn(body_);
  }

  const VyrKroJournalList& disconnection_;
  const VyrBody* body_;
  VyrRef<VyrKroJournalList> withoutDeletions_;
};

// From the last one to the first.
std::vector<VyrKroJournalItem*> GetItemsBackwards(VyrKroJournalList* journal) {
  // The entries are walked with a stack instead of recursion. Those of a list are pushed in order
  // and taken from the end, so a list of A, (B, C), D gives D, C, B, A. An inactive entry is
  // passed over with all that it contains.
  std::vector<VyrKroJournalItem*> items;
  std::vector<VyrKroJournal*> open{journal};
  while (!open.empty()) {
    VyrKroJournal* const entry = open.back();
    open.pop_back();
    if (!entry->IsActive()) continue;
    if (VyrKroJournalItem* const item = entry->GetItem()) {
      items.push_back(item);
    } else if (VyrKroJournalList* const list = entry->GetJournalList()) {
      for (VyrKroJournal* next = list->Next(nullptr); next; next = list->Next(next)) open.push_back(next);
    }
  }
  return items;
}

}  // namespace

void VyrExtHybBoolean::JournalDisconnectBoundary(VyrRef<VyrKroJournalList>& journal,
                                                 VyrKroJournalList* disconnectJournal, VyrBody* body) {
  if (VyrIsMissing({journal.get(), disconnectJournal})) return;
  const DisconnectionStory story(*journal, *disconnectJournal, body, GetSoftwareConfiguration());
  // The new journal is built apart and replaces the given one at the very end, because the items
  // read in the loop belong to the old one.
  const auto told = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrListPtrVyrGeometry deleted;
  for (VyrKroJournalItem* const item : GetItemsBackwards(journal.get())) {
    const VyrKroJournal::Type type = item->GetType();
    VyrListPtrVyrGeometry olds, news, kept;
    item->GetOldObjects(olds);
    if (type == VyrKroJournal::Deletion) {
      // Deletions are only gathered here, and are told together after all other items.
      for (VyrGeometry* const old : olds) {
        if (old && story.HasDeleted(old)) deleted.Append(old);
      }
    } else if (type == VyrKroJournal::Modification || type == VyrKroJournal::Subdivision ||
               type == VyrKroJournal::Absorption) {
      // Only the old objects that belong to the disconnection are carried over. If two of three
      // pass the test, the item is told with those two; if none does, it is dropped. A subdivision
      // or an absorption becomes a modification.
      for (VyrGeometry* const old : olds) {
        if (old && story.HasReplaced(old)) kept.Append(old);
      }
      if (!kept.Size()) continue;
      item->GetNewObjects(news);
      const VyrKroJournalInfo* const info = item->GetAssociatedInfo();
      // The info is copied, so that the new entry does not share it with the item of the old
      // journal.
      told->ReportModification(kept, news, info ? new VyrKroJournalInfo(*info) : nullptr);
    } else {
      item->DuplicateItem(told.get());
    }
  }
  told->ReportDeletion(deleted);
  journal = told;
}
