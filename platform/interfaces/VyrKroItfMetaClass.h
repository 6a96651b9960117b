#pragma once
#include "VyrKroVirtualItf.h"
#include "VyrKroVirtualMetaClass.h"

// One for each interface, a static object: the class of objects on which the interface stands, and how it is made for
// them. The parent may be built later: it is only read when somebody asks.
class VyrKroItfMetaClass {
public:
  using MakeRoot = VyrKroVirtualItf*(VyrKroVirtual&, VyrKroItfDestrBehavior);
  using MakeLinked = VyrKroVirtualItf*(VyrKroVirtualItf&);
  // The record of the implementation's class is made on first request.
  using GetClass = const VyrKroVirtualMetaClass*();
  VyrKroItfMetaClass(const GUID& iid, const VyrKroItfMetaClass* parent, GetClass* implementation, MakeRoot* makeRoot,
                     MakeLinked* makeLinked);
  ~VyrKroItfMetaClass();
  VyrKroItfMetaClass(const VyrKroItfMetaClass&) = delete;
  VyrKroItfMetaClass& operator=(const VyrKroItfMetaClass&) = delete;

  const GUID& GetIid() const { return iid_; }
  const VyrKroItfMetaClass* GetParent() const { return parent_; }
  const VyrKroVirtualMetaClass& GetImplementationMetaClass() const { return *implementation_(); }

private:
  friend class VyrKroItfInternalData;
  friend class VyrKroItfProtectedServices;
  // The interface's record when it stands on objects of this class, else null.
  static const VyrKroItfMetaClass* Find(const GUID& iid, const VyrKroVirtual& object);

  const GUID iid_;
  const VyrKroItfMetaClass* const parent_;
  GetClass* const implementation_;
  MakeRoot* const makeRoot_;
  MakeLinked* const makeLinked_;
};
