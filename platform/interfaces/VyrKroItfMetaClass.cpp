/*
 * Keeps a table from identifiers to interface records and picks the record that fits an object.
 * Records enter themselves when built and leave when destroyed; Find looks up the identifier and
 * then checks the object's class.
 */
#include "VyrKroItfMetaClass.h"

#include <map>

#include "VyrKroVirtual.h"

namespace {
// The records are static objects of several sources, so the table is made by the first one.
std::map<GUID, const VyrKroItfMetaClass*>& GetRecords() {
  // Never deleted, so that records destroyed at the end of the program still find the table.
  static auto* const records = new std::map<GUID, const VyrKroItfMetaClass*>;
  return *records;
}
}  // namespace

VyrKroItfMetaClass::VyrKroItfMetaClass(const GUID& iid, const VyrKroItfMetaClass* parent, GetClass* implementation,
                                       MakeRoot* makeRoot, MakeLinked* makeLinked)
    : iid_(iid), parent_(parent), implementation_(implementation), makeRoot_(makeRoot), makeLinked_(makeLinked) {
  // With an identifier that is already there, emplace keeps the earlier record.
  GetRecords().emplace(iid, this);
}

VyrKroItfMetaClass::~VyrKroItfMetaClass() {
  const auto entry = GetRecords().find(iid_);
  // A record that was not entered must not take out the one that holds its identifier.
  if (entry != GetRecords().end() && entry->second == this) GetRecords().erase(entry);
}

const VyrKroItfMetaClass* VyrKroItfMetaClass::Find(const GUID& iid, const VyrKroVirtual& object) {
  const auto entry = GetRecords().find(iid);
  const bool fits = entry != GetRecords().end() &&
                    object.GetMetaClass()->IsAKindOf(entry->second->GetImplementationMetaClass().GetName());
  return fits ? entry->second : nullptr;
}
