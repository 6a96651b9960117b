#pragma once
#include "VyrKroVirtualMetaClass.h"

class VyrKroObjectLink;

// Root of operators, tools, factory objects and helpers: a virtual destructor, a class record, and one link to the
// interfaces that stand on the object. A copy has no such link.
class VyrKroVirtual {
public:
  virtual ~VyrKroVirtual();

  static const VyrKroVirtualMetaClass* StaticMetaClass();
  virtual const VyrKroVirtualMetaClass* GetMetaClass() const { return StaticMetaClass(); }

  void SetObjectLink(VyrKroObjectLink* link);
  VyrKroObjectLink* GetObjectLink() const;
};
