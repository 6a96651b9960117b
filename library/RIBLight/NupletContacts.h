#pragma once
#include <vector>

#include "VyrSupContact.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"

// Contacts of nuplet ends, read as values.

inline VyrSupContact GetContact(VyrTopRibNuplet& nuplet, int side, int support,
                                VyrTopRibPropagation propagation = VyrTopRibPropagationNormal) {
  VyrSupContact contact;
  nuplet.GetSupContact(side, propagation, support, &contact);
  return contact;
}

// Those of the tool, one for each support of the nuplet; 0 is the initial contact, others are exits. Empty contacts
// when the tool has none.
inline std::vector<VyrSupContact> GetToolContacts(VyrTopRibNuplet& nuplet, VyrTopRibTool& tool, int contact,
                                                  int direction) {
  std::vector<VyrSupContact> contacts(nuplet.GetDimension());
  tool.GetContacts(contact, direction, &nuplet, contacts.data());
  return contacts;
}

// The nuplet lies in the support, or as good as in it.
inline bool IsNupletIn(const VyrTopRibNuplet& nuplet, int support) {
  return nuplet.GetSolTypeOnSupport(support) & (VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused);
}
