#include "VyrKroVirtual.h"

#include "VyrKroObjectLink.h"

VyrKroVirtual::~VyrKroVirtual() {
  if (link_) link_->ObjectDies();
}

const VyrKroVirtualMetaClass* VyrKroVirtual::StaticMetaClass() {
  static const VyrKroVirtualMetaClass* const record = new VyrKroVirtualMetaClass("VyrKroVirtual");
  return record;
}
