#include "VyrUnfinishedBody.h"

#include "VyrBody.h"
#include "VyrCleanUp.h"
#include "VyrGeoFactory.h"
#include "VyrTopOperator.h"

VyrUnfinishedBody::VyrUnfinishedBody(VyrGeoFactory* factory) : body_(factory->CreateBody()) {}

// The loose ends go first: the search for them begins at the body.
VyrUnfinishedBody::~VyrUnfinishedBody() {
  if (!body_ || body_->IsDeleted()) return;
  VyrCleanUp([this] { VyrTopOperator::CleanNewerUnused(body_); });
  body_->GetFactory()->Remove(body_);
}

VyrBody* VyrUnfinishedBody::Keep() {
  return std::exchange(body_, nullptr);
}
