/*
 * Keeps one fillet record per face, keyed by the face's tag, and hands its fields back one at a
 * time. The three getters share one lookup, which returns E_FAIL and leaves the output untouched
 * for a null face or one that was not remembered.
 */
#include "VyrRibbonsReorderTracker.h"

#include "VyrFace.h"
#include "VyrStatus.h"

void VyrRibbonsReorderTracker::Remember(const VyrFace* face, double radius, VyrFilletRadiusType radiusType,
                                        VyrFilletSectionType sectionType) {
  // Remembering the same tag again replaces its record; face must not be null.
  fillets_[face->GetTag()] = {radius, radiusType, sectionType};
}

template <class T>
int VyrRibbonsReorderTracker::Read(const VyrFace* face, T Fillet::*member, T& value) const {
  const auto found = face ? fillets_.find(face->GetTag()) : fillets_.end();
  if (found == fillets_.end()) return E_FAIL;
  value = found->second.*member;
  return 0;
}

int VyrRibbonsReorderTracker::GetRadius(VyrFace* face, double& radius) {
  return Read(face, &Fillet::radius, radius);
}

int VyrRibbonsReorderTracker::GetRadiusType(VyrFace* face, VyrFilletRadiusType& type) {
  return Read(face, &Fillet::radiusType, type);
}

int VyrRibbonsReorderTracker::GetSectionType(VyrFace* face, VyrFilletSectionType& type) {
  return Read(face, &Fillet::sectionType, type);
}
