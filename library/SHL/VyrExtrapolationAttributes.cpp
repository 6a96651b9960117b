/*
 * Makes the attribute classes known to the attribute model, each under a name, a binder key, a
 * parent and a function that creates an empty instance. Each GetId keeps its id in a local static,
 * so a class is registered once, at the first call, and later calls return the same id. The
 * parent's GetId is an argument of that registration, so the parent is always registered first.
 * The binders table ties streaming keys to the function that makes their binder.
 */
#include "VyrExtrapolationAttributes.h"

#include "VyrFillDictionary.h"
#include "VyrIKroDomainBinder.h"

namespace {

VyrKroAttrId Register(const char* name, const char* binderKey, const VyrKroAttrId& parent,
                      VyrKroAttribute* (*creator)()) {
  VyrKroAttrId id;
  VyrKroAttributeDef* definition = nullptr;
  // SecureInit takes the parents as an array with a count; here it is the address of one id and 1.
  id.SecureInit(name, binderKey, &parent, 1, creator, 0, definition);
  return id;
}

template <class Attribute>
VyrKroAttribute* MakeEmpty() {
  // Works only for classes whose constructor can be called without arguments, which is why theirs
  // have defaults.
  return new Attribute;
}

void* MakeBinder() {
  return static_cast<VyrIKroDomainBinder*>(new VyrIKroDomainBinder);
}

// Under these keys the attributes would be streamed.
const VyrFillDictionary binders[] = {
    {"VyrTopOpSpecAttrSchmurz", IID_VyrIKroDomainBinder, &MakeBinder},
    {"VyrWireOnShellExtrSpecBorderAttrSchmurz", IID_VyrIKroDomainBinder, &MakeBinder},
    {"VyrWireOnShellExtrSpecLengthAttrSchmurz", IID_VyrIKroDomainBinder, &MakeBinder},
    {"VyrExtrapolationSpecAttrSchmurz", IID_VyrIKroDomainBinder, &MakeBinder},
    {"VyrObjectHasRepAttrSchmurz", IID_VyrIKroDomainBinder, &MakeBinder},
};

}  // namespace

const VyrKroAttrId& VyrTopOpSpecAttr::GetId() {
  static const VyrKroAttrId id =
      Register("VyrTopOpSpecAttr", "VyrTopOpSpecAttrSchmurz", VyrKroAttribute::GetId(), &MakeEmpty<VyrTopOpSpecAttr>);
  return id;
}

const VyrKroAttrId& VyrWireOnShellExtrSpecAttr::GetId() {
  // The class is abstract, so no empty instance can be made and its creator returns null.
  static const VyrKroAttrId id = Register("VyrWireOnShellExtrSpecAttr", "InternalKroAttr", VyrTopOpSpecAttr::GetId(),
                                          []() -> VyrKroAttribute* { return nullptr; });
  return id;
}

const VyrKroAttrId& VyrWireOnShellExtrSpecBorderAttr::GetId() {
  static const VyrKroAttrId id = Register("VyrWireOnShellExtrSpecBorderAttr", "VyrWireOnShellExtrSpecBorderAttrSchmurz",
                                          VyrKroAttribute::GetId(), &MakeEmpty<VyrWireOnShellExtrSpecBorderAttr>);
  return id;
}

const VyrKroAttrId& VyrWireOnShellExtrSpecLengthAttr::GetId() {
  // An instance made by the model starts without wire and shell and with length 0.
  static const VyrKroAttrId id = Register("VyrWireOnShellExtrSpecLengthAttr", "VyrWireOnShellExtrSpecLengthAttrSchmurz",
                                          VyrKroAttribute::GetId(), &MakeEmpty<VyrWireOnShellExtrSpecLengthAttr>);
  return id;
}

const VyrKroAttrId& VyrExtrapolationSpecAttr::GetId() {
  static const VyrKroAttrId id = Register("VyrExtrapolationSpecAttr", "VyrExtrapolationSpecAttrSchmurz",
                                          VyrKroAttribute::GetId(), &MakeEmpty<VyrExtrapolationSpecAttr>);
  return id;
}

const VyrKroAttrId& VyrObjectHasRepAttr::GetId() {
  static const VyrKroAttrId id = Register("VyrObjectHasRepAttr", "VyrObjectHasRepAttrSchmurz", VyrKroAttribute::GetId(),
                                          &MakeEmpty<VyrObjectHasRepAttr>);
  return id;
}
