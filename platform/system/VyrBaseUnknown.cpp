#include "VyrBaseUnknown.h"

int VyrBaseUnknown::QueryInterface(const GUID& interface, void** out) {
  if (!out) return E_FAIL;
  *out = nullptr;
  // It has the interfaces of its class and of all bases.
  const VyrKroVirtualMetaClass* kind = GetMetaClass();
  while (kind && GUID(kind->GetName()) != interface) kind = kind->GetParent();
  if (!kind) return E_NOINTERFACE;
  AddRef();
  *out = this;
  return S_OK;
}
