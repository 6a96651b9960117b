#include "VyrBaseUnknown.h"

int VyrBaseUnknown::QueryInterface(const GUID& interface, void** out) {
  if (!out) return E_FAIL;
  *out = nullptr;
  if (interface != IID_VyrBaseUnknown) return E_NOINTERFACE;
  AddRef();
  *out = this;
  return S_OK;
}
