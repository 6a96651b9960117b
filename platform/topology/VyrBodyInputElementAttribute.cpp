/*
 * Ties a journal pointer to a body through an attribute stored under one id that the whole program
 * shares; lookup goes through the body, and a null body yields null.
 */
#include "VyrBodyInputElementAttribute.h"

#include "VyrBody.h"

namespace {
const VyrKroAttrId id;
}

VyrBodyInputElementAttribute::~VyrBodyInputElementAttribute() = default;

const VyrKroAttrId& VyrBodyInputElementAttribute::GetId() {
  return id;
}
const VyrKroAttrId& VyrBodyInputElementAttribute::GetAttrId() const {
  return id;
}
VyrKroAttributeDef* VyrBodyInputElementAttribute::GetAttributeDef() const {
  return nullptr;
}

VyrBodyInputElementAttribute* VyrBodyInputElementAttribute::GetInputElementAttribute(const VyrBody* body) {
  // The cast holds only while nothing but this class is stored under id.
  return body ? static_cast<VyrBodyInputElementAttribute*>(body->GetAttribute(id)) : nullptr;
}

void VyrBodyInputElementAttribute::SetJournal(VyrKroJournalList* journal) {
  journal_ = journal;
}
