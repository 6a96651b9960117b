/*
 * Writes a journal as indented text. The list prints a heading and then has each entry print
 * itself two columns deeper, so a nested journal forms a block under its own heading. An item
 * takes one line: its type, the first objects, an arrow, the last objects and, if it has one, the
 * number of its info. Silent entries are printed too and marked as such.
 */
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"

namespace {
const char* GetName(VyrKroJournal::Type type) {
  switch (type) {
    case VyrKroJournal::Creation:
      return "creation";
    case VyrKroJournal::Modification:
      return "modification";
    case VyrKroJournal::Subdivision:
      return "subdivision";
    case VyrKroJournal::Absorption:
      return "absorption";
    case VyrKroJournal::Deletion:
      return "deletion";
    case VyrKroJournal::Keeping:
      return "keeping";
    case VyrKroJournal::CopyOfCutBody:
    case VyrKroJournal::CopyOfOtherBody:
      return "copy";
    default:
      return "item";
  }
}

// A null entry is written out rather than skipped, so the printed row keeps the count and order of
// the item's list.
void DumpObjects(VyrKroOutput& out, const VyrListPtrVyrGeometry& objects) {
  for (const VyrGeometry* object : objects) {
    if (object) {
      out << " " << object->GetTypeName() << "#" << object->GetTag() << (object->IsDeleted() ? " (removed)" : "");
    } else {
      out << " null";
    }
  }
}
}  // namespace

void VyrKroJournalItem::Dump(VyrKroOutput& out, int indentation) {
  VyrListPtrVyrGeometry firsts, lasts;
  GetFirstObjs(firsts);
  GetLastObjs(lasts);
  out << std::string(indentation, ' ') << type_ << " " << GetName(type_) << ":";
  DumpObjects(out, firsts);
  out << " ->";
  DumpObjects(out, lasts);
  if (info_) out << ", info " << info_->GetNumber();
  out << (IsActive() ? "\n" : ", silent\n");
}

void VyrKroJournalList::Dump(VyrKroOutput& out, int indentation) {
  out << std::string(indentation, ' ') << (IsActive() ? "journal\n" : "journal, silent\n");
  for (VyrKroJournal* entry = nullptr; (entry = Next(entry));) entry->Dump(out, indentation + 2);
}
