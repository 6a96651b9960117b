#pragma once
#include <source_location>

#include "VyrKroVirtualItf.h"

struct VyrKroItfLink;

// An interface's end of the link to its object. All interfaces of one object know of each other.
class VyrKroItfInternalData {
public:
  // Null when the link was never made, or when somebody else has deleted the object.
  VyrKroVirtual* implementation = nullptr;

  // The implementation; null after a report.
  VyrKroVirtual* RequireImplementation(std::source_location place) const;
  // Joins an interface to the object.
  void Initialize(VyrKroVirtualItf& itf, VyrKroVirtual& object, VyrKroItfDestrBehavior behavior);
  // Joins a further interface to the object for which the other one stands.
  void Initialize(VyrKroVirtualItf& itf, VyrKroVirtualItf& other);
  // Gives the object back when this was its last interface and it shall go with it: the caller deletes it.
  void Remove(VyrKroVirtualItf& itf, VyrKroVirtual*& object);
  // The interface with this identifier, found or made, with one reference for the caller.
  int OwnerQueryInterface(VyrKroVirtualItf& itf, const GUID& iid, void** out);

private:
  friend struct VyrKroItfLink;
  void Join(VyrKroVirtualItf& itf, VyrKroItfLink* link);
  VyrKroItfLink* link_ = nullptr;
};
