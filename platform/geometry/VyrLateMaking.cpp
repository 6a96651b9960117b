/*
 * Lends the registry a reserved range of tags for the life of one scope. The constructor swaps the
 * first reserved tag in and notes the change counter; the destructor puts both back and, unless
 * the objects are kept for a living owner, removes what was made.
 */
#include "VyrLateMaking.h"

#include <utility>

#include "VyrGeometry.h"

VyrLateMaking::VyrLateMaking(const VyrGeometry& owner, unsigned int firstTag)
    : owner_(owner),
      registry_(*owner.registry_),
      firstTag_(firstTag),
      outerTag_(std::exchange(registry_.lateTag_, firstTag)),
      change_(VyrGeometry::lastChange_) {}

// Newest first, as what rests on others goes before them.
VyrLateMaking::~VyrLateMaking() {
  const unsigned int end = std::exchange(registry_.lateTag_, outerTag_);
  // The end tag is exclusive: with first tag 10 and end 13 this visits 12, 11 and 10. For kept
  // objects of a removed owner the loop runs too, but their parts are kept.
  for (unsigned int tag = end; (!isKept_ || owner_.IsDeleted()) && tag-- > firstTag_;) {
    VyrGeometry* const made = registry_.Find(tag);
    registry_.Remove(made, 0, nullptr);
    if (isKept_) VyrObjectRegistry::KeepPartsOf(made);
  }
  VyrGeometry::lastChange_ = change_;
}

VyrGeoFactory& VyrLateMaking::GetFactory() const {
  return *registry_.GetFactory();
}
