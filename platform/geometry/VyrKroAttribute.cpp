/*
 * Registers attribute classes in a tree of identifiers and hands out process-wide attribute keys.
 */
#include "VyrKroAttribute.h"

#include <atomic>

void VyrKroAttrId::SecureInit(const char* name, const char*, const VyrKroAttrId* parent, int,
                              VyrKroAttribute* (*creator)(), int, VyrKroAttributeDef*& definition) {
  definition = nullptr;
  // A set parent marks the class as registered, so a null parent is replaced by the base
  // identifier.
  if (parent_) return;
  name_ = name;
  parent_ = parent ? parent : &VyrKroAttribute::GetId();
  creator_ = creator;
}

const VyrKroAttrId& VyrKroAttribute::GetId() {
  // Built at first use, so registration during static initialization can rely on it.
  static const VyrKroAttrId id;
  return id;
}

const VyrKroAttrId VyrKroAttrTangentCrvCrvWarning::_UAID;
const VyrKroAttrId VyrKroImprintAttribute::_UAID;

int VyrGiveUniqueAttributeKey() {
  static std::atomic<int> last{0};
  return ++last;
}
