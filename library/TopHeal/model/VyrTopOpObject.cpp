/*
 * Serves as the base of the topological objects: it numbers them, counts errors and passes
 * questions about body, tolerances and dump settings on to the container. Without a container
 * these questions are answered with null or zero.
 */
#include "VyrTopOpObject.h"

#include "VyrIsMissing.h"
#include "VyrTopHealErrors.h"
#include "VyrTopOpContainer.h"

namespace {
// Raised before it is used, so the first object gets tag 1, and one series runs through all kinds
// of objects.
unsigned int lastTag = 0;
}

VyrTopOpObject::VyrTopOpObject(VyrTopOpContainer* container)
    : tag_(++lastTag),
      container_(container),
      body_(container ? container->GetBody() : nullptr),
      configuration_(container ? container->GetSoftwareConfiguration() : nullptr) {
  if (!container) VyrKronull();
}

VyrTopOpObject::~VyrTopOpObject() = default;

int VyrTopOpObject::GetDumpLevel() {
  return VyrIsMissing({container_}) ? 0 : container_->GetDumpLevel();
}

void VyrTopOpObject::IncrementCounter() {
  ++counter_;
}

// Counts the error on this object, then throws through the global function of the same name;
// without the :: the member would call itself.
void VyrTopOpObject::ThrowInvalidInput(const char* reason, std::source_location place) {
  NoteError();
  ::ThrowInvalidInput(reason, place);
}

void VyrTopOpObject::ThrowBadTopology(const char* reason, std::source_location place) {
  NoteError();
  ::ThrowBadTopology(reason, place);
}

void VyrTopOpObject::NoteError() {
  ++counter_;
}

VyrBody* VyrTopOpObject::GetBody() const {
  return VyrIsMissing({container_}) ? nullptr : container_->GetBody();
}

VyrTopData* VyrTopOpObject::GetTopData() const {
  return VyrIsMissing({container_}) ? nullptr : container_->GetTopData();
}

double VyrTopOpObject::GetResolution() const {
  return VyrIsMissing({container_}) ? 0.0 : container_->GetResolution();
}

double VyrTopOpObject::GetTolerance() const {
  return VyrIsMissing({container_}) ? 0.0 : container_->GetTolerance();
}

double VyrTopOpObject::GetDefaultTolerance() const {
  return VyrIsMissing({container_}) ? 0.0 : container_->GetDefaultTolerance();
}

const char* VyrTopOpObject::GetDumpStream() const {
  return VyrIsMissing({container_}) ? nullptr : container_->GetDumpStream();
}
