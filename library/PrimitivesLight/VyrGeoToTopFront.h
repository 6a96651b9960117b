#pragma once
#include "VyrErrors.h"
#include "VyrGeoToTopOperator.h"
#include "VyrOperatorIds.h"

// What the fronts over the makers of cells have in common. A front is made from whatever its extension is made from,
// and forwards every call to it; without one it throws.
template <class Interface, class Extension, const VyrString& Id>
class VyrGeoToTopFront : public Interface {
public:
  template <class... Arguments>
  requires std::is_constructible_v<Extension, VyrGeoFactory*, Arguments...>
  explicit VyrGeoToTopFront(VyrGeoFactory* factory, Arguments&&... arguments)
      : VyrGeoToTopFront(std::make_unique<Extension>(factory, std::forward<Arguments>(arguments)...)) {}

  int Run() override { return VyrTopOperator::Run(); }
  int RunOperator() override { return Forward().RunOperator(); }
  const VyrString* GetOperatorId() override { return GetDefaultOperatorId(); }
  static const VyrString* GetDefaultOperatorId() { return &Id; }

protected:
  Extension& Forward() const {
    if (!this->GetExtensible()) throw VyrTopOpInError("TopOpInNull");
    return static_cast<Extension&>(*this->GetExtensible());
  }

private:
  explicit VyrGeoToTopFront(std::unique_ptr<Extension> extension)
      : Interface(extension->GetFactory(), extension->GetTopData()) {
    VyrGeoToTopOperatorExt::AssociateOperatorAndExtensible(this, extension.release());
  }
};
