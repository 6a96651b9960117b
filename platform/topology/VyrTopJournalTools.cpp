/*
 * Rewrites the journal of an operator so that it speaks of input cells and of cells that the
 * result really has, and answers questions from it. Most rewriting methods load the composed
 * journal into lines, filter or change these, and put them back with Finish. ReportRest adds what
 * no item has told yet. The lists of input bodies and of copied ones steer this work, so they must
 * be filled before the methods that read them.
 */
#include "VyrTopJournalTools.h"

#include <utility>

#include "CellHashTableAssocList.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrReportedCells.h"
#include "VyrSimplifyManager.h"
#include "VyrTagTable.h"

namespace {

using Type = VyrKroJournal::Type;

bool IsChange(Type type) {
  return type == VyrKroJournal::Modification || type == VyrKroJournal::Subdivision || type == VyrKroJournal::Absorption;
}

bool IsCell(const VyrGeometry* object) {
  return object && object->IsATypeOf(VyrCell::kTypeId);
}

// A journal names few cells of a large body: they are asked, and the body is not read.
bool IsCellOf(const VyrBody* body, const VyrGeometry* object) {
  return body && object && object->IsATypeOf(VyrCell::kTypeId) && static_cast<const VyrCell*>(object)->IsIn(body);
}

// Tells of many cells whether a body has them: what its domains use themselves is read once.
class CellsOfBody {
public:
  // Notes the tags of the cells that the domains use directly, and the highest dimension among the
  // domains. Without a body or domains the dimension stays -1, and Contains is false for every
  // cell.
  explicit CellsOfBody(const VyrBody* body) : body_(body) {
    VyrListPtrVyrDomain domains;
    if (body) body->GetAllDomains(domains);
    for (const VyrDomain* const domain : domains) {
      dimension_ = std::max(dimension_, domain->GetDimension());
      for (const VyrUse& use : domain->GetUses()) used_.Insert(use.held->GetTag());
    }
  }
  bool Contains(const VyrCell& cell) const {
    // The factory is compared first, because the set holds bare tags and these tell cells apart
    // only within one factory.
    if (!body_ || cell.GetFactory() != body_->GetFactory()) return false;
    // A cell that no domain uses itself may still bound one that is used, so the body is asked.
    // This needs a lower dimension: in a body of dimension 3 an unlisted face is asked for, an
    // unlisted volume is refused at once.
    return used_.Contains(cell.GetTag()) || (cell.GetDimension() < dimension_ && cell.IsIn(body_));
  }

private:
  const VyrBody* body_;
  VyrTagSet used_;
  int dimension_ = -1;
};

VyrCellHashTable GetCells(const VyrListPtrVyrBody& bodies) {
  VyrCellHashTable cells;
  for (const VyrBody* body : bodies) {
    if (!body) continue;
    VyrListPtrVyrCell all;
    body->GetAllCells(all);
    cells.Insert(all);
  }
  return cells;
}

}  // namespace

// The items of a journal, composed over all steps, that are filtered and changed one by one and then take the place of
// the journal's own.
class VyrTopJournalTools::Rewriting {
public:
  explicit Rewriting(VyrKroJournalList& journal) : journal_(journal) {
    // Composing changes the journal itself, even when the caller then leaves out Finish.
    journal.Tass();
    for (VyrKroJournal* entry = nullptr; (entry = journal.Next(entry));) {
      const VyrKroJournalItem& item = *entry->GetItem();
      Line line{item.GetType(), {}, {}, item.GetAssociatedInfo()};
      item.GetFirstObjs(line.firsts);
      item.GetLastObjs(line.lasts);
      lines.push_back(std::move(line));
    }
  }

  struct Line {
    Type type;
    VyrListPtrVyrGeometry firsts, lasts;
    const VyrKroJournalInfo* info = nullptr;
  };

  // Takes out last objects. What has lost them all goes, the type of the others follows the numbers. False when all
  // lines stay as they are.
  template <class Stays>
  bool FilterLasts(Stays stays) {
    bool isChanged = false;
    for (Line& line : lines) {
      // Deletions have no last objects to test, and copies of bodies name no cells. Both pass
      // unfiltered.
      if (line.type == VyrKroJournal::Deletion || IsBodyCopy(line)) continue;
      VyrListPtrVyrGeometry kept;
      for (VyrGeometry* last : line.lasts) {
        if (stays(last)) kept.Append(last);
      }
      isChanged |= kept.Size() < line.lasts.Size();
      line.lasts = std::move(kept);
      // The type is counted anew after the loss. A subdivision of one face into three that keeps
      // one part has one first and one last, and becomes a modification.
      const Type type = IsChange(line.type) ? GetChange(line) : line.type;
      isChanged |= type != line.type;
      line.type = type;
    }
    // This runs after the loop, when the lists are final. A line that had no last objects from the
    // start goes too and counts as a change.
    isChanged |= std::erase_if(lines, [](const Line& line) {
                   return line.type != VyrKroJournal::Deletion && !IsBodyCopy(line) && line.lasts.Size() == 0;
                 }) > 0;
    return isChanged;
  }
  // What the steps made of the inputs for themselves. False when there is nothing of it.
  bool DropRemovedCopies() {
    return std::erase_if(lines, [](const Line& line) {
             return IsBodyCopy(line) && line.lasts.Size() && line.lasts[1] && line.lasts[1]->IsDeleted();
           }) > 0;
  }
  void Finish() {
    // The old entries must live until the loop ends, since the lines still point to their
    // information. Each new entry gets a copy of it.
    VyrKroJournalList old;
    old.TakeEntries(journal_);
    for (const Line& line : lines) {
      journal_.Report(line.type, line.firsts, line.lasts, line.info ? new VyrKroJournalInfo(*line.info) : nullptr);
    }
  }

  static bool IsBodyCopy(const Line& line) {
    return line.type == VyrKroJournal::CopyOfCutBody || line.type == VyrKroJournal::CopyOfOtherBody;
  }

  std::vector<Line> lines;

private:
  static Type GetChange(const Line& line) {
    // Several last objects decide before several firsts do: two faces that became three are a
    // subdivision, two that became one an absorption.
    if (line.lasts.Size() > 1) return VyrKroJournal::Subdivision;
    return line.firsts.Size() > 1 ? VyrKroJournal::Absorption : VyrKroJournal::Modification;
  }

  VyrKroJournalList& journal_;
};

VyrTopJournalTools::VyrTopJournalTools(VyrKroJournalList* journal, VyrBody* result,
                                       VyrSoftwareConfiguration* configuration)
    : journal_(journal), result_(result), configuration_(configuration) {}

void VyrTopJournalTools::AddInputBodies(const VyrListPtrVyrBody& bodies) {
  inputs_.Append(bodies);
}
void VyrTopJournalTools::AddInputBody(VyrBody* body) {
  inputs_.Append(body);
}
void VyrTopJournalTools::AddInputNoCopyBody(VyrBody* body) {
  inputs_.Append(body);
}

// The body enters both lists. ReportRest tells the fate of cells of copied bodies only, while
// ImprintNewInternalEdges takes the inputs that are not among them as the cutting ones.
void VyrTopJournalTools::AddInputCopyBody(VyrBody* body) {
  inputs_.Append(body);
  copied_.Append(body);
}

// ---- Rewriting

// Composing the steps already puts input cells in the place of the working copies that were made of them.
void VyrTopJournalTools::ReplaceOperandes() {
  if (!journal_) return;
  Rewriting rewriting(*journal_);
  const auto isInResult = [&](const VyrGeometry* last) { return IsCellOf(result_, last); };
  // Finish is called only after a real change; otherwise the journal keeps its composed entries.
  if (!replacesOnlyFirsts_ && rewriting.FilterLasts(isInResult)) rewriting.Finish();
}

void VyrTopJournalTools::CorrectOutputs(const Rest& rest) {
  if (!journal_) return;
  Rewriting rewriting(*journal_);
  const bool hadCopies = rewriting.DropRemovedCopies();
  // FilterLasts stands on the left so that it runs in any case. Behind hadCopies it would be
  // skipped whenever copies were dropped.
  if (rewriting.FilterLasts([&](const VyrGeometry* last) { return IsCellOf(result_, last); }) || hadCopies) {
    rewriting.Finish();
  }
  // This comes after Finish because ReportRest reads the entries of the journal, not the lines.
  if (rest.reportsKept || rest.reportsLost) ReportRest(nullptr, rest.reportsKept, rest.reportsLost);
}

// Completes the journal with the cells of copied bodies whose fate no item tells: kept, changed or
// lost. With getImage the successor is what that function returns, without it the cell itself if
// the result has it. The answer is true when a cell treated here was already named by an item.
bool VyrTopJournalTools::ReportRest(const GetImage& getImage, bool reportsKept, bool reportsLost) {
  if (!journal_) return false;
  struct Mention {
    bool isNamed = false, isFateTold = false;
  };
  VyrObjectTable<Mention> mentions;
  VyrListPtr<VyrKroJournal> items;
  GetAllItemsWithoutTass(journal_, items);
  for (VyrKroJournal* const entry : items) {
    VyrListPtrVyrGeometry firsts, lasts;
    entry->GetItem()->GetFirstObjs(firsts);
    entry->GetItem()->GetLastObjs(lasts);
    for (const VyrGeometry* const first : firsts) {
      if (!first) continue;
      Mention& mention = mentions[first];
      mention.isNamed = true;
      // A creation names its firsts as origins only. They may live on, so their fate stays open.
      mention.isFateTold |= entry->GetType() != VyrKroJournal::Creation;
    }
    for (const VyrGeometry* const last : lasts) {
      if (last) mentions[last].isNamed = true;
    }
  }
  const auto isInResult = [&](const VyrGeometry* object) { return IsCellOf(result_, object); };
  // Reading the domains of the result is spared when getImage gives the images.
  const CellsOfBody cellsOfResult(getImage ? nullptr : result_);
  VyrListPtrVyrGeometry lost, before{nullptr}, after{nullptr};
  bool areNamed = false;
  const auto report = [&](VyrCell* cell) {
    Mention& mention = mentions[cell];
    // The fate is marked as told at the first visit, so a cell shared by two copied bodies is not
    // reported twice.
    if (std::exchange(mention.isFateTold, true)) return;
    areNamed |= mention.isNamed;
    if (VyrCell* const image = getImage ? getImage(cell) : cellsOfResult.Contains(*cell) ? cell : nullptr) {
      const Type type = image == cell ? VyrKroJournal::Keeping : VyrKroJournal::Modification;
      before[1] = cell;
      after[1] = image;
      if (reportsKept) journal_->Report(type, before, after);
    } else if (reportsLost) {
      VyrListPtrVyrGeometry images;  // a single creation may tell what it has become
      if (mention.isNamed) journal_->FindLasts(cell, images);
      if (std::none_of(images.begin(), images.end(), isInResult)) lost.Append(cell);
    }
  };
  for (const VyrBody* const body : copied_) VyrVisitReportedCells(body, report);
  // All lost cells go into one deletion, made after the visits so that FindLasts does not meet it.
  if (lost.Size()) journal_->Report(VyrKroJournal::Deletion, lost, {});
  if (!getImage) return areNamed;
  // Seams between faces, and vertices, have no fate to tell, but their copies are named by them.
  for (const VyrBody* const body : copied_) {
    VyrListPtrVyrCell inner;
    for (int dimension = body->GetDimension() - 1; dimension >= 0; --dimension) body->GetAllCells(inner, dimension);
    for (VyrCell* const cell : inner) {
      const Mention& mention = mentions[cell];
      // Cells handled above are marked as told and drop out here. For a body of dimension 3 the
      // loop has gathered faces, edges and vertices.
      VyrCell* const image = mention.isFateTold ? nullptr : getImage(cell);
      if (!image || image == cell) continue;
      journal_->ReportCreation({cell}, image);
      areNamed |= mention.isNamed;
    }
  }
  return areNamed;
}

void VyrTopJournalTools::CorrectMultiOutputs(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrKroJournal& journals,
                                             int allCells, int) {
  // Body i belongs to journal i, counted from 1, so the list of journals must be at least as long
  // as that of the bodies.
  for (int i = 1; i <= bodies.Size(); ++i) {
    if (!journals[i] || !journals[i]->GetJournalList()) continue;
    VyrCellHashTable named;
    if (allCells) {
      named = GetCells({bodies[i]});
    } else {
      VyrListPtrVyrCell cells;
      VyrGetReportedCells(bodies[i], cells);
      named.Insert(cells);
    }
    Rewriting rewriting(*journals[i]->GetJournalList());
    // Seams are told by what they were made of.
    for (const Rewriting::Line& line : rewriting.lines) {
      // The created cells that the body has are added before filtering. Without this, those
      // outside the reported cells would lose their creation items.
      if (line.type != VyrKroJournal::Creation) continue;
      for (VyrGeometry* const last : line.lasts) {
        if (IsCellOf(bodies[i], last)) named.Insert(static_cast<VyrCell*>(last));
      }
    }
    rewriting.FilterLasts([&](const VyrGeometry* last) { return named.Contains(last); });
    rewriting.Finish();
  }
}

void VyrTopJournalTools::TrimJournal(int, int) {
  if (!journal_) return;
  const VyrCellHashTable inputs = GetCells(inputs_);
  // With no input bodies known, every object counts as one of an input, and no line is dropped for
  // its origin.
  const auto isInput = [&](const VyrGeometry* object) { return inputs_.Size() == 0 || inputs.Contains(object); };
  Rewriting rewriting(*journal_);
  rewriting.FilterLasts([&](const VyrGeometry* last) { return IsCellOf(result_, last); });
  std::erase_if(rewriting.lines, [&](const Rewriting::Line& line) {
    const bool saysNothing = line.type == VyrKroJournal::Keeping || line.firsts == line.lasts;
    // A line without first objects stays; one with several needs a single input cell among them.
    const bool isOfInputs = line.firsts.Size() == 0 || std::any_of(line.firsts.begin(), line.firsts.end(), isInput);
    return saysNothing || !isOfInputs;
  });
  rewriting.Finish();
}

// Turns the creation of a cell into a change of the cells it lies on, when these belong to copied
// bodies and have its dimension. A new face on one old face becomes a modification of it, on two
// old faces an absorption. Without such carriers the creation stays as it was.
void VyrTopJournalTools::ConvertCreationToModify() {
  if (!journal_) return;
  Rewriting rewriting(*journal_);
  for (Rewriting::Line& line : rewriting.lines) {
    VyrGeometry* const created = line.lasts[1];
    if (line.type != VyrKroJournal::Creation || !IsCell(created) || !IsCellOf(result_, created)) continue;
    VyrListPtrVyrGeometry carriers;
    for (VyrBody* body : copied_) {
      VyrListPtrVyrCell cells;
      static_cast<VyrCell*>(created)->GetLyingOnCells(nullptr, cells);
      for (VyrCell* cell : cells) {
        if (cell->IsIn(body) && cell->GetDimension() == created->GetDimension()) carriers.AppendIfAbsent(cell);
      }
    }
    if (carriers.Size() == 0) continue;
    line.type = carriers.Size() > 1 ? VyrKroJournal::Absorption : VyrKroJournal::Modification;
    line.firsts = carriers;
  }
  rewriting.Finish();
}

// An inner edge of the result is new when no input has it and no item has made it, while the faces on its sides come
// from one and the same input face.
void VyrTopJournalTools::ImprintNewInternalEdges(void*) {
  if (!journal_ || !result_) return;
  const VyrCellHashTable inputs = GetCells(inputs_);
  VyrListPtrVyrCell edges;
  result_->GetAllCells(edges, 1);
  // New items are collected apart and join the journal after the loop, so the questions asked in
  // between see it unchanged.
  VyrKroJournalList found;
  for (VyrCell* edge : edges) {
    VyrListPtrVyrGeometry parents;
    journal_->FindFirsts(edge, parents, 1);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(result_, faces);
    if (inputs.Contains(edge) || parents.Size() > 0 || faces.Size() < 2) continue;
    for (int i = 1; i <= faces.Size(); ++i) {
      VyrListPtrVyrGeometry origins;
      journal_->FindFirsts(faces[i], origins);
      // The list is empty here, so the first face fills it and the others narrow it. Faces that
      // both come from A leave A; one from A and one from B leave nothing, and the edge is
      // skipped.
      i == 1 ? void(parents = origins) : origins.Intersection(parents, parents);
    }
    if (parents.Size() == 0) continue;
    // The cells of cutting inputs on which the edge lies join the common face as its origins.
    for (VyrBody* body : inputs_) {
      if (copied_.Locate(body)) continue;
      VyrListPtrVyrCell cutting;
      edge->GetLyingOnCells(nullptr, cutting);
      for (VyrCell* cell : cutting) {
        if (cell->IsIn(body)) parents.AppendIfAbsent(cell);
      }
    }
    found.ReportCreation(parents, edge);
  }
  journal_->TakeEntries(found);
}

void VyrTopJournalTools::FillJournalForCloneManager(int, CellHashTableAssocList* links, int,
                                                    VyrSimplifyManager* manager, VyrKroJournalList* journal) {
  if (VyrIsMissing({links, manager, journal})) return;
  for (const auto& [key, linked] : *links) {
    auto* const cell = static_cast<VyrCell*>(key);
    VyrGeometry* const clone = manager->ReadImage(cell);
    // A cell without an image, or that is its own image, has not changed and gets no item.
    if (clone && clone != cell) journal->Report(VyrKroJournal::Modification, {cell}, {clone});
  }
}

// ---- Questions

int VyrTopJournalTools::IsInBody(VyrCell* cell, VyrBody* body) const {
  if (!cell || !body) return 0;
  // Ownership is settled without the journal. Only a cell that the body does not own is followed
  // to its last images, one of which suffices.
  if (body->Owns(cell)) return 1;
  if (!journal_) return 0;
  VyrListPtrVyrGeometry images;
  journal_->FindLasts(cell, images);
  return std::any_of(images.begin(), images.end(), [&](const VyrGeometry* image) {
    return IsCell(image) && body->Owns(static_cast<const VyrCell*>(image));
  });
}

VyrCellHashTable VyrTopJournalTools::GetChangedEdges() const {
  VyrCellHashTable found;
  VyrListPtrVyrCell cells;
  if (!journal_ || !result_) return found;
  for (const int dimension : {1, 2}) result_->GetAllCells(cells, dimension);
  for (const VyrCell* const cell : cells) {
    VyrListPtrVyrKroJournal reports;
    if (!journal_->SearchReportsAbout(cell, reports)) continue;
    VyrListPtrVyrCell edges;
    // The edges of a reported face count as changed even when no report names them.
    cell->GetAllCells(edges, 1);
    found.Insert(edges);
  }
  return found;
}

// Appends the entries in journal order and opens nested lists in their place, without composing
// anything. The pointers lead to the journal's own entries, so they must not be used after these
// are gone.
void VyrTopJournalTools::GetAllItemsWithoutTass(VyrKroJournalList* journal, VyrListPtr<VyrKroJournal>& items) {
  if (!journal) return;
  for (VyrKroJournal* entry = nullptr; (entry = journal->Next(entry));) {
    if (VyrKroJournalList* const nested = entry->GetJournalList()) {
      GetAllItemsWithoutTass(nested, items);
    } else {
      items.Append(entry);
    }
  }
}

void VyrTopJournalTools::MoveItemJournal(VyrKroJournalList* from, VyrKroJournalList* to) {
  // The entries are moved, not copied; if either journal is null nothing happens.
  if (from && to) to->TakeEntries(*from);
}
