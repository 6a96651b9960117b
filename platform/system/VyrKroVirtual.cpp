#include "VyrKroVirtual.h"

#include <unordered_map>

#include "VyrKroObjectLink.h"

namespace {
// Few objects have a link, while models have millions of objects. Never destroyed: objects may outlive it at the end of
// the process.
std::unordered_map<const VyrKroVirtual*, VyrKroObjectLink*>& GetLinks() {
  static auto* const links = new std::unordered_map<const VyrKroVirtual*, VyrKroObjectLink*>;
  return *links;
}
}  // namespace

VyrKroVirtual::~VyrKroVirtual() {
  if (GetLinks().empty()) return;
  if (const auto own = GetLinks().extract(this)) own.mapped()->ObjectDies();
}

void VyrKroVirtual::SetObjectLink(VyrKroObjectLink* link) {
  if (link) {
    GetLinks()[this] = link;
  } else {
    GetLinks().erase(this);
  }
}

VyrKroObjectLink* VyrKroVirtual::GetObjectLink() const {
  const auto own = GetLinks().find(this);
  return own == GetLinks().end() ? nullptr : own->second;
}

const VyrKroVirtualMetaClass* VyrKroVirtual::StaticMetaClass() {
  static const VyrKroVirtualMetaClass* const record = new VyrKroVirtualMetaClass("VyrKroVirtual");
  return record;
}
