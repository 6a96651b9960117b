#pragma once
#include "GUID.h"
#include "VyrForward.h"
#include "VyrStatus.h"

// When an object goes whose interfaces are held. Given with the first interface; later ones do not change it.
enum VyrKroItfDestrBehavior : int { VyrKroItfLeavesObject = 0, VyrKroItfDeletesObject = 1 };

// Root of all operator interfaces. An interface belongs to those who hold references on it. Counts are plain: an object
// and its interfaces stay on one thread.
class VyrKroVirtualItf {
public:
  // Another interface of the same object: S_OK with one reference for the caller, else E_NOINTERFACE and null.
  virtual int QueryInterface(const GUID& iid, void** out) = 0;
  // Both answer the new count. A new interface has 1; at 0 it is deleted.
  virtual unsigned int AddRef() = 0;
  virtual unsigned int Release() = 0;
  virtual const VyrKroItfMetaClass& GetItfMetaClass() const = 0;

protected:
  virtual ~VyrKroVirtualItf() = default;
  virtual VyrKroItfInternalData& GetInternalData() = 0;

private:
  friend class VyrKroItfInternalData;
  friend class VyrKroItfProtectedServices;
};
