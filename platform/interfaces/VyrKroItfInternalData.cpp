/*
 * Hangs a shared link on an object that lists the interfaces standing on it, so that one interface
 * can find the others and the last one to leave can hand the object over. The first Initialize
 * makes the link, and later ones join it through the object or through another interface. Remove
 * takes an end out, and ObjectDies clears the ends when the object goes first. Queries look
 * through the list before they turn to the records for a maker.
 */
#include "VyrKroItfInternalData.h"

#include <utility>
#include <vector>

#include "VyrKroItfMetaClass.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrKroObjectLink.h"
#include "VyrKroVirtual.h"
#include "VyrKronull.h"

// What all interfaces of one object share. It goes with the last of them or with the object.
struct VyrKroItfLink : VyrKroObjectLink {
  struct End {
    VyrKroVirtualItf* itf;
    VyrKroItfInternalData* data;
  };

  VyrKroItfLink(VyrKroVirtual& of, VyrKroItfDestrBehavior is) : object(of), behavior(is) { of.SetObjectLink(this); }
  // ObjectDies comes through here as well, so the object must still be able to take this call
  // while it dies.
  ~VyrKroItfLink() override { object.SetObjectLink(nullptr); }
  void ObjectDies() override {
    // The interfaces may live on, and their later Remove must find no link, as this one is gone by
    // then.
    for (const End& end : ends) end.data->implementation = nullptr, end.data->link_ = nullptr;
    delete this;
  }
  // The cast is unchecked: it holds only while an object's link is a VyrKroItfLink and nothing
  // else.
  static VyrKroItfLink* Of(const VyrKroVirtual& object) { return static_cast<VyrKroItfLink*>(object.GetObjectLink()); }

  VyrKroVirtual& object;
  const VyrKroItfDestrBehavior behavior;
  std::vector<End> ends;
};

VyrKroVirtual* VyrKroItfInternalData::RequireImplementation(std::source_location place) const {
  if (!implementation) VyrKronull(place);
  return implementation;
}

void VyrKroItfInternalData::Initialize(VyrKroVirtualItf& itf, VyrKroVirtual& object, VyrKroItfDestrBehavior behavior) {
  VyrKroItfLink* const link = VyrKroItfLink::Of(object);
  Join(itf, link ? link : new VyrKroItfLink(object, behavior));
}

void VyrKroItfInternalData::Initialize(VyrKroVirtualItf& itf, VyrKroVirtualItf& other) {
  if (VyrKroItfLink* const link = other.GetInternalData().link_) {
    Join(itf, link);
  } else {
    VyrKronull();
  }
}

void VyrKroItfInternalData::Join(VyrKroVirtualItf& itf, VyrKroItfLink* link) {
  link_ = link;
  implementation = &link->object;
  link->ends.push_back({&itf, this});
}

void VyrKroItfInternalData::Remove(VyrKroVirtualItf&, VyrKroVirtual*& object) {
  // The end is emptied first, so a second call stops at the null test and leaves `object` as it
  // was.
  VyrKroItfLink* const link = std::exchange(link_, nullptr);
  implementation = nullptr;
  if (!link) return;
  std::erase_if(link->ends, [this](const VyrKroItfLink::End& end) { return end.data == this; });
  if (!link->ends.empty()) return;
  // The object is handed out before the link goes. The link's destructor then takes it off the
  // object, so the caller deletes an object without a link.
  if (link->behavior == VyrKroItfDeletesObject) object = &link->object;
  delete link;
}

int VyrKroItfInternalData::OwnerQueryInterface(VyrKroVirtualItf& itf, const GUID& iid, void** out) {
  *out = nullptr;
  if (!link_) return E_NOINTERFACE;
  for (const VyrKroItfLink::End& end : link_->ends) {
    if (end.itf->GetItfMetaClass().GetIid() != iid) continue;
    // A found interface gets its reference here, while a newly made one already comes with a count
    // of 1.
    end.itf->AddRef();
    *out = end.itf;
    return S_OK;
  }
  // Join sets the link and the implementation together, and Remove and ObjectDies clear both, so
  // the implementation is there when the link is.
  const VyrKroItfMetaClass* const record = VyrKroItfMetaClass::Find(iid, *implementation);
  if (record) *out = record->makeLinked_(itf);
  return *out ? S_OK : E_NOINTERFACE;
}

VyrKroVirtual* VyrKroItfProtectedServices::GetHandledObject(VyrKroVirtualItf* itf) {
  return itf ? itf->GetInternalData().implementation : nullptr;
}

VyrKroVirtualItf* VyrKroItfProtectedServices::QueryInterface(VyrKroVirtual* object, const GUID& iid, int destruction) {
  if (!object) return nullptr;
  if (const VyrKroItfLink* const link = VyrKroItfLink::Of(*object)) {
    void* found = nullptr;
    // A link gets its first end as soon as it is made and goes with its last one, so there is a
    // front to ask.
    link->ends.front().itf->QueryInterface(iid, &found);
    return static_cast<VyrKroVirtualItf*>(found);
  }
  const VyrKroItfMetaClass* const record = VyrKroItfMetaClass::Find(iid, *object);
  return record ? record->makeRoot_(*object, static_cast<VyrKroItfDestrBehavior>(destruction)) : nullptr;
}
