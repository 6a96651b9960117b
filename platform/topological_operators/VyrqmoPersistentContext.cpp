/*
 * Sets up and tears down the run context for persistent bodies, passing factory and configuration
 * on to the base class. The operations on progress bars, chains, names and bodies throw at once
 * and leave their arguments untouched.
 */
#include "VyrqmoPersistentContext.h"

#include "VyrErrors.h"

VyrqmoPersistentContext::VyrqmoPersistentContext(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrPersistentCellInfra& infra, VyrPersistentExtTopOperator* extension)
    : VyrqmoContext(factory, configuration), infra_(infra), extension_(extension) {}

// Destroying the list of attached chains deletes each chain, which in turn deletes the elements
// recorded in it.
VyrqmoPersistentContext::~VyrqmoPersistentContext() = default;

VyrKroProgressBar* VyrqmoPersistentContext::CreateAChildProgressBar(double, double, void*) {
  VyrThrowNotImplemented();
}

void VyrqmoPersistentContext::AttachChainMaster(VyrqmoChainMaster*) {
  VyrThrowNotImplemented();
}

VyrqmoChainMaster* VyrqmoPersistentContext::GetChainMaster(const char*) {
  VyrThrowNotImplemented();
}

void VyrqmoPersistentContext::DumpChain(VyrKroOutput&) {
  VyrThrowNotImplemented();
}

void VyrqmoPersistentContext::PutNameAndColorOnInternalPBody(VyrPersistentBody*, const char*, int, int, int) {
  VyrThrowNotImplemented();
}

void VyrqmoPersistentContext::MyRemoveBodyWithCheck(const VyrListPtrVyrPersistentBody&) {
  VyrThrowNotImplemented();
}
