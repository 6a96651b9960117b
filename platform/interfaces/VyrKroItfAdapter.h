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
    if (!data_.implementation) VyrKronull(place);
    return static_cast<Implementation*>(data_.implementation);
  }
  // Without an implementation the answer is neutral.
  template <class Call>
  auto Forward(Call call, std::source_location place = std::source_location::current()) const {
    Implementation* const implementation = GetImplementation(place);
    using Answer = std::invoke_result_t<Call, Implementation&>;
    if constexpr (std::is_void_v<Answer>) {
      if (implementation) call(*implementation);
    } else {
      return implementation ? call(*implementation) : Answer();
    }
  }

private:
  VyrKroItfInternalData data_;
  unsigned int count_ = 1;
};

// Bodies of forwarders: the same call on the implementation, the second one on its base.
#define VYR_FORWARD(...)                                                                    \
  {                                                                                         \
    return this->Forward([&](auto& implementation) { return implementation.__VA_ARGS__; }); \
  }

#define VYR_FORWARD_TO(Base, ...)                                                           \
  {                                                                                         \
    return this->Forward([&](Base& implementation) { return implementation.__VA_ARGS__; }); \
  }

#define VYR_ITF_ADAPTER(Itf, Implementation)                                                               \
  class Itf##Impl final : public Itf##Forwards<Itf, Implementation> {                                      \
  public:                                                                                                  \
    using Itf##Forwards<Itf, Implementation>::Itf##Forwards;                                               \
    static const VyrKroItfMetaClass& Itf##_MetaClass() { return metaClass_; }                              \
    const VyrKroItfMetaClass& GetItfMetaClass() const override { return metaClass_; }                      \
                                                                                                           \
  private:                                                                                                 \
    static VyrKroVirtualItf* MakeRootItf(VyrKroVirtual& implementation, VyrKroItfDestrBehavior behavior) { \
      return new Itf##Impl(static_cast<Implementation&>(implementation), behavior);                        \
    }                                                                                                      \
    static VyrKroVirtualItf* MakeLinkedItf(VyrKroVirtualItf& other) { return new Itf##Impl(other); }       \
    static const VyrKroItfMetaClass metaClass_;                                                            \
  }

#define VYR_ITF_META_CLASS(Itf, Parent, Implementation)                                                     \
  const VyrKroItfMetaClass Itf##Impl::metaClass_(IID_##Itf, &Parent##Impl::Parent##_MetaClass(),            \
                                                 &Implementation::StaticMetaClass, &Itf##Impl::MakeRootItf, \
                                                 &Itf##Impl::MakeLinkedItf);
