// Choice of packs by cells that the caller keeps or removes.
#include <unordered_map>

#include "PBELightLocalUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrExtHybBoolean.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

namespace {

constexpr char kInvalidInput[] = "TopOpInHybOpInvalidKeepRemoveInput_ERR_6606";
constexpr char kConflict[] = "TopOpInHybOpInvalidKeepRemoveConflict_ERR_6607";
constexpr char kAmbiguous[] = "TopOpInHybOpInvalidKeepRemoveAmbiguous_ERR_6608";

// Never returns. The same key goes into the diagnosis and into the error. A null place gives an
// error without a location, as when CreateDiagnosisBody had no cells to show.
[[noreturn]] void ThrowLocated(const char* key, VyrBody* place) {
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  if (place) diagnosis->SetLocation({place});
  VyrTopOpInError error(key);
  error.AppendDiagnosis(diagnosis.get());
  throw error;
}

}  // namespace

// ---- Chosen cells

void VyrExtHybBoolean::SetSelectedCells(const VyrListPtrVyrCell& cellsToRemove, const VyrListPtrVyrCell& cellsToKeep) {
  RefuseSelection();
  if (!cellsToRemove.Size() && !cellsToKeep.Size()) throw VyrTopOpInError(kInvalidInput);
  // Cells are added behind those already in the list. In lay-down mode the check waits, because
  // ComputeSelectedCellsThruLaydown later seeks an image on the disconnected body and refuses a
  // cell that has none.
  const auto accept = [&](const VyrListPtrVyrCell& chosen, VyrListPtrVyrCell& into) {
    for (VyrCell* const cell : chosen) {
      if (!options_.selectedCellsByLayDownMode && !CheckCellVsKeepRemove(cell)) ThrowInvalidKeepRemoveInput(cell);
      into.Append(cell);
    }
  };
  accept(cellsToKeep, keepCells_);
  accept(cellsToRemove, removeCells_);
  if (IsDumpActive()) DumpSeparateListsAndKeepRemove();
}

// Writes the image of a chosen cell over the cell itself, in both lists, so that the later search
// works with cells of the body. Cells that are keys of activatedCells_ stay as they are, since
// PackSearch translates them through that table for operand 1. A null body leaves the lists
// unchanged.
void VyrExtHybBoolean::ComputeSelectedCellsThruLaydown(VyrBody* body) {
  if (!body) return;
  for (VyrListPtrVyrCell* const chosen : {&keepCells_, &removeCells_}) {
    for (VyrCell*& cell : *chosen) {
      if (activatedCells_.contains(cell)) continue;
      VyrCell* const image = GetCellVsKeepRemoveAndLayDown(cell, body);
      if (!image) ThrowInvalidKeepRemoveInput(cell);
      cell = image;
    }
  }
}

// Works for vertices alone; a cell of another dimension gives null. The vertex is wrapped in a
// point body of its own, that body is laid down on the given one, and the image is read from the
// result. This has to happen before the return, while the laid-down body still exists.
VyrCell* VyrExtHybBoolean::GetCellThruLaydown(VyrCell* cell, VyrBody* body) {
  if (!cell || !body || cell->GetDimension() != 0) return nullptr;
  VyrTopBooleanOperator& builder = *GetTopoOperator();
  VyrBody* const point = GetFactory()->CreateBody();
  VyrVertexInVolume* const domain = point->CreateVertexDomain();
  domain->AddCell(cell);
  point->AddDomain(domain);
  // Cleans up also when the lay-down throws; laidDown is still null then. The vertex leaves the
  // domain before the point body is removed, so that the removal does not reach a cell of the
  // caller.
  struct Temporary {
    ~Temporary() {
      domain->RemoveCell(cell);  // the caller's
      builder.RemoveBody(point);
      builder.RemoveBody(laidDown);
    }
    VyrTopBooleanOperator& builder;
    VyrDomain* domain;
    VyrCell* cell;
    VyrBody *point, *laidDown;
  } temporary{builder, domain, cell, point, nullptr};
  temporary.laidDown = VyrGetCellByLayDown(point, body, GetFactory(), GetSoftwareConfiguration());
  VyrCell* const image = temporary.laidDown ? VyrGetCellWithoutLayDown(temporary.laidDown, body) : nullptr;
  if (image && IsDumpActive()) {
    VyrKroOutput::GetOut() << "              --- Input to Keep/Remove ( " << cell->GetPersistentTag()
                           << ") corresponding to (" << image->GetPersistentTag() << ") thru LayDown ---\n";
  }
  return image;
}

// ---- Search of packs

// Finds the packs of an operand that a chosen cell stands for. What it asks again and again of the stored cells is made
// once for all chosen ones.
struct VyrExtHybBoolean::PackSearch {
  // The tables hold places in separateCells_, so they are good only while nothing is erased from
  // that vector or reordered in it. SetAttributeOnPack, which runs between two searches, changes
  // nothing but choices. A cell stored twice keeps its first place in placeOf, because emplace
  // does not overwrite.
  PackSearch(VyrExtHybBoolean& user, int ofOperand) : cut(user), operand(ofOperand) {
    const std::vector<StoredCell>& stored = cut.separateCells_;
    for (std::size_t i = 0; i < stored.size(); ++i) {
      placeOf.emplace(stored[i].cell.get(), i);
      cellsOfPack[stored[i].pack].Append(stored[i].cell.get());
      VyrListPtrVyrCell parts;
      stored[i].cell->GetAllCells(parts);
      for (const VyrCell* const part : parts) boundedBy[part].push_back(i);
    }
  }

  VyrRawCollint FindPacksIncludingCell(VyrCell* cell);

private:
  VyrCell* FindImage(VyrCell* cell);
  const VyrListPtrVyrCell& GetFreeBorder(int pack);
  void AddContainingPacks(const VyrListPtrVyrCell& cells, VyrRawCollint& packs) const;
  void DumpAmbiguousCell(VyrCell* cell, const VyrListPtrVyrGeometry& images) const;

  VyrExtHybBoolean& cut;
  const int operand;
  std::unordered_map<const VyrCell*, std::size_t> placeOf;                 // first place in the store
  std::unordered_map<const VyrCell*, std::vector<std::size_t>> boundedBy;  // stored cells that have the cell
  std::unordered_map<int, VyrListPtrVyrCell> cellsOfPack;
  std::unordered_map<int, VyrListPtrVyrCell> freeBorders;
};

// Answers the numbers of the packs of this operand that the cell stands for, possibly none. The
// cell is first translated to its image in the working copy. A stored image gives its own pack and
// those that share the free border of that pack; another image, such as a bounding edge, gives the
// packs of the stored cells that have it.
VyrRawCollint VyrExtHybBoolean::PackSearch::FindPacksIncludingCell(VyrCell* cell) {
  if (!cell || !operand) throw VyrTopOpInError(kInvalidInput);
  if (cut.IsDumpActive())
    VyrKroOutput::GetOut() << " --- FindPacksIncludingCell = " << cell->GetPersistentTag() << "\n";
  VyrSoftwareConfiguration* const configuration = cut.GetSoftwareConfiguration();
  // Only operand 1 has its cells translated through activatedCells_. For the other operand the end
  // iterator stands for not found, and the cell is used as given.
  const auto activated = operand == 1 ? cut.activatedCells_.find(cell) : cut.activatedCells_.end();
  VyrCell* const image = FindImage(activated == cut.activatedCells_.end() ? cell : activated->second);
  if (cut.IsDumpActive()) VyrKroOutput::GetOut() << " ---> Cell Image = " << image->GetPersistentTag() << "\n";

  VyrRawCollint packs;
  const auto place = placeOf.find(image);
  const bool isStored = place != placeOf.end();
  if (isStored) {
    const StoredCell& stored = cut.separateCells_[place->second];
    // The image's own pack goes in first, so that packs[1] is this pack when the list is cut down
    // to one below. If the image belongs to the other operand, only packs across the free border
    // can be found.
    if (stored.operand == operand) packs.Append(stored.pack);
    AddContainingPacks(GetFreeBorder(stored.pack), packs);
  } else {
    AddContainingPacks({image}, packs);
  }

  // A cell that would choose all packs chooses one.
  const bool mayBeSeveral = VyrIsAtLevel(configuration, isStored ? VyrKroVersionLevel_Split_KeepMultiplePacks2
                                                                 : VyrKroVersionLevel_Split_KeepMultiplePacks);
  // A bounding cell that lies in the cutting body and touches several packs does not tell which
  // side of the cut is meant, so it is refused.
  if (!isStored && packs.Size() > 1 && mayBeSeveral && cut.duplicatedCuttingBody_ &&
      image->IsIn(cut.duplicatedCuttingBody_)) {
    if (cut.IsDumpActive()) VyrKroOutput::GetOut() << "Keep Cell in cutting body\n";
    cut.ThrowInvalidKeepRemoveInput(cell);
  }
  const bool isAll =
      packs.Size() == cut.nbPacks_ && VyrIsAtLevel(configuration, VyrKroVersionLevel_Split_KeepMultiplePacks4);
  if (packs.Size() && (!mayBeSeveral || isAll)) {
    // The list counts from 1. With packs 4 and 7 found in this order, a stored image keeps 4, the
    // first, and an image that is not stored keeps 7, the last. A single pack is kept without a
    // warning, since nothing is left out.
    const int kept = packs[isStored ? 1 : packs.Size()];
    if (cut.GetWarningMode() == VyrKroWarningOn && packs.Size() > 1) cut.ComputeWarningIncompleteSelection(packs, kept);
    packs.RemoveAll();
    packs.Append(kept);
  }
  if (cut.IsDumpActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << " ---> Cell = " << cell->GetPersistentTag() << " a ete trouvee dans le pack = ";
    for (const int pack : packs) out << pack << ", ";
    out << "\n";
  }
  return packs;
}

// The one cell of the working copy that the journal gives for a chosen cell.
VyrCell* VyrExtHybBoolean::PackSearch::FindImage(VyrCell* cell) {
  VyrSoftwareConfiguration* const configuration = cut.GetSoftwareConfiguration();
  const auto findImages = [&](VyrCell* of) {
    VyrListPtrVyrGeometry images;
    if (const VyrKroJournalList* const journal = cut.GetReport()) journal->FindLasts(of, images);
    return images;
  };
  VyrListPtrVyrGeometry images = findImages(cell);
  // An answer that is the cell itself shows no change of it. The duplicate of the cell may have a
  // history of its own in the journal, so that is asked for, and its images replace the answer.
  if (images.Size() == 1 && images[1] == cell &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_LayDown_EqualDuplicated)) {
    VyrCell* const copy = cut.operandesDuplicator_ ? cut.operandesDuplicator_->GetImage(cell) : nullptr;
    if (copy) images = findImages(copy);
  }
  if (images.Size() == 1) {
    if (!images[1]) throw VyrTopOpInError(kInvalidInput);
    return static_cast<VyrCell*>(images[1]);
  }
  // Without a journal, or without an entry for the cell, the cell stands for itself.
  if (!images.Size()) return cell;
  // Images of lower dimension do not compete: a face whose images are one face and two edges has a
  // single suitable one. Below the level, several images are refused even then. From the level on,
  // the cell itself is used if none is suitable.
  VyrListPtrVyrCell suitable;
  for (VyrGeometry* const image : images) {
    VyrCell* const one = VyrAs<VyrCell>(image);
    if (one && one->GetDimension() >= cell->GetDimension()) suitable.Append(one);
  }
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_AvoidSubElementInKeepRemove) || suitable.Size() > 1) {
    if (cut.IsDumpActive()) DumpAmbiguousCell(cell, images);
    cut.ThrowAmbiguousKeepRemoveError(cell);
  }
  return suitable.Size() ? suitable[1] : cell;
}

// Called only when there are several images, which the journal alone can supply, so GetReport() is
// not null here.
void VyrExtHybBoolean::PackSearch::DumpAmbiguousCell(VyrCell* cell, const VyrListPtrVyrGeometry& images) const {
  const std::string line(60, '#');
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << line.c_str()
      << "\n ---> Cell incoherente - plusieurs images via le journal topo\n      Cell initial : " << cell->GetTypeName()
      << " " << cell->GetPersistentTag() << "\n";
  for (int i = 1; i <= images.Size(); ++i) {
    if (images[i]) out << "      Cell Image[" << i << "] : " << images[i]->GetPersistentTag() << "\n";
  }
  out << "      Le journal : \n";
  cut.GetReport()->Dump(out);
  out << line.c_str() << "\n";
}

// What bounds one cell of the pack alone, and was not made by the cut.
const VyrListPtrVyrCell& VyrExtHybBoolean::PackSearch::GetFreeBorder(int pack) {
  // The border of a pack is worked out once and then answered from the table. The reference stays
  // valid while other packs are added, as unordered_map does not move its elements.
  const auto [known, isNew] = freeBorders.try_emplace(pack);
  if (!isNew) return known->second;
  const VyrBody* const cuttingBody = cut.duplicatedCuttingBody_;
  if (!cuttingBody) VyrKronull();
  std::unordered_map<const VyrCell*, int> uses;
  VyrListPtrVyrCell borders;
  for (const VyrCell* const cell : cellsOfPack[pack]) {
    VyrListPtrVyrCell parts;
    cell->GetAllCells(parts, cell->GetDimension() - 1);
    for (VyrCell* const part : parts) {
      // Two faces that share an edge count it twice, so it lies inside the pack; an edge counted
      // once is on the border. Listing the parts at first sight keeps the order of the cells,
      // which the hash table would not.
      if (++uses[part] == 1) borders.Append(part);
    }
  }
  for (VyrCell* const border : borders) {
    const bool isFree = uses[border] == 1 && !(cuttingBody && border->IsIn(cuttingBody));
    if (isFree) known->second.Append(border);
  }
  return known->second;
}

void VyrExtHybBoolean::PackSearch::AddContainingPacks(const VyrListPtrVyrCell& cells, VyrRawCollint& packs) const {
  std::vector<std::size_t> places;
  for (const VyrCell* const cell : cells) {
    const auto found = boundedBy.find(cell);
    if (found != boundedBy.end()) places.insert(places.end(), found->second.begin(), found->second.end());
  }
  // Sorting puts the places in store order, whichever cell found them. FindPacksIncludingCell may
  // keep just the first or the last pack, so this order decides which. A place may occur twice;
  // Locate lets its pack in once.
  std::sort(places.begin(), places.end());
  for (const std::size_t place : places) {
    const StoredCell& stored = cut.separateCells_[place];
    if (stored.operand != operand || packs.Locate(stored.pack)) continue;
    packs.Append(stored.pack);
    if (cut.IsDumpActive()) VyrKroOutput::GetOut() << "(From Loop over packs) Keeping Pack: " << stored.pack << "\n";
  }
}

// ---- Selection

int VyrExtHybBoolean::SelectWithKeepRemoveCriteria(int operand, VyrListPtrVyrCell& cells, VyrRawCollint& values) {
  if (IsDumpActive()) {
    VyrKroOutput::GetOut() << " --- SelectWithKeepRemoveCriteria on Operande(" << operand << ")\n";
    DumpSeparateListsAndKeepRemove();
    VyrKroOutput::GetOut() << " --- KeepRemove Cells (apres LayDown) : \n";
    DumpKeepRemoveCells();
  }
  if (options_.selectedCellsByLayDownMode) {
    if (VyrIsMissing({disconnectBody_})) return 0;
    // The lists are rewritten in the pass for operand 1, and the pass for operand 2 uses the
    // images found then. Operand 1 therefore has to come first.
    if (operand == 1) ComputeSelectedCellsThruLaydown(disconnectBody_);
  }
  // Named packs are marked first, keep before remove, then the others are settled and the result
  // is handed over. A pack named by both lists fails in SetAttributeOnPack.
  PackSearch search(*this, operand);
  bool isKept = false;
  for (VyrCell* const cell : keepCells_) {
    const VyrRawCollint packs = search.FindPacksIncludingCell(cell);
    for (const int pack : packs) SetAttributeOnPack(pack, kKeep);
    // Counts only where the cell found a pack of this operand. A keep cell that belongs to the
    // other operand leaves the unnamed packs here treated as if nothing had been kept.
    isKept = isKept || packs.Size() > 0;
  }
  for (VyrCell* const cell : removeCells_) {
    for (const int pack : search.FindPacksIncludingCell(cell)) SetAttributeOnPack(pack, kRemove);
  }
  ForceOtherPacks(operand, isKept);
  if (IsDumpActive()) {
    VyrKroOutput::GetOut() << " --- Sauvegarde des cells : \n";
    DumpSeparateListsAndKeepRemove();
  }
  TakeChosenCells(operand, cells, values);
  return 1;
}

// What nobody has named follows from what was named.
void VyrExtHybBoolean::ForceOtherPacks(int operand, bool isKept) {
  // With packs 1, 2 and 3, keep on 2 removes 1 and 3, while remove on 2 keeps them. Confused cells
  // without a choice stay open in the pass for operand 1 if nothing is kept there; the pass for
  // operand 2 settles them.
  VyrCellHashTable confusion;
  confusion.Insert(confusionCells_);
  for (StoredCell& stored : separateCells_) {
    const bool isConfused = confusion.Contains(stored.cell.get());
    const bool isAsked = stored.operand == operand || (operand == 2 && isConfused);
    if (stored.choice != kNoChoice || !isAsked) continue;
    if (isKept) {
      stored.choice = kForcedRemove;
    } else if (operand != 1 || !isConfused) {
      stored.choice = kForcedKeep;
    }
  }
}

// Cells and values are filled in step. What is not kept, including cells still without a choice,
// is reported as dropped. The dimension of the first dropped cell decides whether all are reported
// as faces or as edges.
void VyrExtHybBoolean::TakeChosenCells(int operand, VyrListPtrVyrCell& cells, VyrRawCollint& values) {
  const bool givesOrientations =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SplitTrim_KeepRemove_StabilizeOrientation);
  VyrListPtrVyrCell dropped;
  for (const StoredCell& stored : separateCells_) {
    if (stored.operand != operand) continue;
    if (stored.choice == kKeep || stored.choice == kForcedKeep) {
      cells.Append(stored.cell.get());
      values.Append(givesOrientations ? stored.orientation : stored.side);
    } else {
      dropped.Append(stored.cell.get());
    }
  }
  const int dimension = dropped.Size() ? dropped[1]->GetDimension() : 0;
  if (dimension == 2) ReportDroppedFaces(dropped, true);
  if (dimension == 1) ReportDroppedEdges(dropped, GetCurrentOpReport());
}

// Gives the choice to all cells of the pack. Asking for the same again does no harm, but a pack
// already marked the opposite way is a conflict, located by its cells. Forced choices do not count
// as opposite and are overwritten.
void VyrExtHybBoolean::SetAttributeOnPack(int pack, KeepRemove choice) {
  if (IsDumpActive()) {
    VyrKroOutput::GetOut() << (choice == kKeep ? " --- SetKeepAttributeOnPack = " : " --- SetRemoveAttributeOnPack = ")
                           << pack << "\n";
  }
  const KeepRemove opposite = choice == kKeep ? kRemove : kKeep;
  for (StoredCell& stored : separateCells_) {
    if (stored.pack != pack) continue;
    if (stored.choice == opposite) ThrowLocated(kConflict, CreateDiagnosisBody(GetCellsOfPack(pack)));
    stored.choice = choice;
  }
  if (IsDumpLongActive()) DumpSeparateListsAndKeepRemove();
}

VyrListPtrVyrCell VyrExtHybBoolean::GetCellsOfPack(int pack) const {
  VyrListPtrVyrCell cells;
  for (const StoredCell& stored : separateCells_) {
    if (stored.pack == pack) cells.Append(stored.cell.get());
  }
  return cells;
}

// Old marks have to go before a new selection: a kKeep left over would clash with a new kRemove on
// the same pack.
void VyrExtHybBoolean::InitializeKeepRemoveAttribute() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << " --- InitializeKeepRemoveAttribute : \n";
  for (StoredCell& stored : separateCells_) stored.choice = kNoChoice;
  if (IsDumpLongActive()) DumpSeparateListsAndKeepRemove();
}

// Only packs removed by name leave the store; those with kForcedRemove stay. Places shift, so a
// PackSearch made before is no longer usable.
void VyrExtHybBoolean::EliminateRemovePack() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << " --- EliminateRemovePack = \n";
  std::erase_if(separateCells_, [](const StoredCell& stored) { return stored.choice == kRemove; });
  if (IsDumpLongActive()) DumpSeparateListsAndKeepRemove();
}

// ---- Errors, warnings

VyrBody* VyrExtHybBoolean::CreateDiagnosisBody(const VyrListPtrVyrCell& cells) {
  // Null tells the callers that there is nothing to show. Otherwise Keep() comes last, after the
  // builder has run, so that no half-built body is handed out.
  if (!cells.Size()) return nullptr;
  VyrTopData data(GetSoftwareConfiguration());
  VyrUnfinishedBody body(GetFactory());
  VyrListPtrVyrDomain made;
  VyrTopToolsCreateDomains builder(body.Get(), cells, {}, made, &data);
  builder.PartAtBranches();
  builder.Run();
  return body.Keep();
}

void VyrExtHybBoolean::ThrowInvalidKeepRemoveInput(VyrCell* cell) {
  ThrowLocated(kInvalidInput, cell ? CreateDiagnosisBody({cell}) : nullptr);
}

void VyrExtHybBoolean::ThrowAmbiguousKeepRemoveError(VyrCell* cell) {
  ThrowLocated(kAmbiguous, CreateDiagnosisBody({cell}));
}

// The location shows the packs left out, not the one kept. Without a body to show, no warning is
// given.
void VyrExtHybBoolean::ComputeWarningIncompleteSelection(const VyrRawCollint& packs, int kept) {
  VyrListPtrVyrCell others;
  for (const int pack : packs) {
    if (pack != kept) others.Append(GetCellsOfPack(pack));
  }
  VyrBody* const place = CreateDiagnosisBody(others);
  if (!place) return;
  const auto warning =
      VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(GetHqtKroLevel() < VyrKroVersionLevel_Split_KeepMultiplePacks2
                                                             ? "TopOpInHybOpWarningIncompleteSelection_ERR_6626"
                                                             : "TopOpInHybOpWarningIncompleteSelection_ERR_6627"));
  warning->SetLocation({place});
  AppendWarning(warning.get());
}
