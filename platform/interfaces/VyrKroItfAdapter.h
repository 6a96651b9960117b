#pragma once
#include <source_location>
#include <type_traits>

#include "VyrKroItfInternalData.h"
#include "VyrKroItfMetaClass.h"
#include "VyrKroVirtual.h"
#include "VyrKronull.h"

// Ends an implementation that goes with its last interface. Classes with a remover of their own specialise it.
template <class Implementation>
void VyrDeleteImplementation(Implementation* object) {
  delete object;
}

// Frame of all adapters, which stand for an interface over an implementation.
//
// The operations of an interface are forwarded once, by a class template <Interface, Implementation> named after it
// with `Forwards`, which extends that of the parent interface; VYR_ITF_ADAPTER makes the adapter from it:
//
//   template <class Interface, class Implementation>
//   class VyrIKroHybTrimForwards : public VyrIKroHybBooleanForwards<Interface, Implementation> {
//   public:
//     using VyrIKroHybBooleanForwards<Interface, Implementation>::VyrIKroHybBooleanForwards;
//     void SetSimplifyMode(int mode) override VYR_FORWARD(SetSimplifyMode(mode));
//   };
//   VYR_ITF_ADAPTER(VyrIKroHybTrim, VyrHybTrim);
//
// and one source defines its record: VYR_ITF_META_CLASS(VyrIKroHybTrim, VyrIKroHybBoolean, VyrHybTrim)
template <class Interface, class Implementation>
class VyrKroItfAdapter : public Interface {
public:
  VyrKroItfAdapter(Implementation& implementation, VyrKroItfDestrBehavior behavior) {
    data_.Initialize(*this, implementation, behavior);
  }

  int QueryInterface(const GUID& iid, void** out) override { return data_.OwnerQueryInterface(*this, iid, out); }
  unsigned int AddRef() override { return ++count_; }
  unsigned int Release() override {
    if (--count_) return count_;
    delete this;
    return 0;
  }

protected:
  explicit VyrKroItfAdapter(VyrKroVirtualItf& other) { data_.Initialize(*this, other); }
  ~VyrKroItfAdapter() override {
    VyrKroVirtual* object = nullptr;
    data_.Remove(*this, object);
    if (object) VyrDeleteImplementation(static_cast<Implementation*>(object));
  }
  VyrKroItfInternalData& GetInternalData() override { return data_; }

  // Null after a report.
  Implementation* GetImplementation(std::source_location place = std::source_location::current()) const {
    return static_cast<Implementation*>(data_.RequireImplementation(place));
  }

private:
  VyrKroItfInternalData data_;
  unsigned int count_ = 1;
};

// Bodies of forwarders: the same call on the implementation, the second one on its base. Without an implementation the
// answer is neutral. Each adapter has all forwarders of its interface, thousands in all, so they are plain functions.
#define VYR_FORWARD(...)                                                   \
  {                                                                        \
    auto* const object = this->GetImplementation();                        \
    return object ? object->__VA_ARGS__ : decltype(object->__VA_ARGS__)(); \
  }

#define VYR_FORWARD_TO(Base, ...)                                          \
  {                                                                        \
    Base* const object = this->GetImplementation();                        \
    return object ? object->__VA_ARGS__ : decltype(object->__VA_ARGS__)(); \
  }

// Who includes an adapter only learns its type; the source with the record makes its functions.
#define VYR_ITF_ADAPTER(Itf, Implementation)                                          \
  class Itf##Impl final : public Itf##Forwards<Itf, Implementation> {                 \
  public:                                                                             \
    using Itf##Forwards<Itf, Implementation>::Itf##Forwards;                          \
    static Itf##Impl* Make(Implementation& object, VyrKroItfDestrBehavior behavior);  \
    static const VyrKroItfMetaClass& Itf##_MetaClass() { return metaClass_; }         \
    const VyrKroItfMetaClass& GetItfMetaClass() const override { return metaClass_; } \
                                                                                      \
  private:                                                                            \
    static VyrKroVirtualItf* MakeRootItf(VyrKroVirtual&, VyrKroItfDestrBehavior);     \
    static VyrKroVirtualItf* MakeLinkedItf(VyrKroVirtualItf& other);                  \
    static const VyrKroItfMetaClass metaClass_;                                       \
  }

#define VYR_ITF_META_CLASS(Itf, Parent, Implementation) \
  VYR_ITF_META_CLASS_BELOW(Itf, (&Parent##Impl::Parent##_MetaClass()), Implementation)

// The parent's record; null for a root.
#define VYR_ITF_META_CLASS_BELOW(Itf, parent, Implementation)                                         \
  Itf##Impl* Itf##Impl::Make(Implementation& object, VyrKroItfDestrBehavior behavior) {               \
    return new Itf##Impl(object, behavior);                                                           \
  }                                                                                                   \
  VyrKroVirtualItf* Itf##Impl::MakeRootItf(VyrKroVirtual& object, VyrKroItfDestrBehavior behavior) {  \
    return Make(static_cast<Implementation&>(object), behavior);                                      \
  }                                                                                                   \
  VyrKroVirtualItf* Itf##Impl::MakeLinkedItf(VyrKroVirtualItf& other) {                               \
    return new Itf##Impl(other);                                                                      \
  }                                                                                                   \
  const VyrKroItfMetaClass Itf##Impl::metaClass_(IID_##Itf, parent, &Implementation::StaticMetaClass, \
                                                 &Itf##Impl::MakeRootItf, &Itf##Impl::MakeLinkedItf);
