#pragma once
#include "GUID.h"
#include "VyrKroUseCounted.h"
#include "VyrStatus.h"

// Root of the components that the class dictionary makes: one object for each request, deleted with its last reference.
class VyrBaseUnknown : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrBaseUnknown, VyrKroUseCounted)
  // S_OK with one reference for the caller, else E_NOINTERFACE and null.
  virtual int QueryInterface(const GUID& interface, void** out);

  const VyrKroVirtualMetaClass* GetMetaObject() const { return GetMetaClass(); }
  const char* IsA() const { return GetMetaClass()->GetName(); }
  bool IsAKindOf(const char* name) const { return GetMetaClass()->IsAKindOf(name); }
};

inline constexpr GUID IID_VyrBaseUnknown("VyrBaseUnknown");
