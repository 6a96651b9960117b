/*
 * Builds a sewing operator from a factory and data, which go to the base class, while both bodies
 * are accepted without being stored. The setters for sew mode, tolerance and persistent mode, the
 * numbered operations and the run all lead straight to VyrThrowNotImplemented.
 */
#include "VyrTopSewSkin.h"

#include "VyrErrors.h"

VyrTopSewSkin::VyrTopSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody*)
    : VyrTopOperator(factory, data) {}

int VyrTopSewSkin::Operation1() {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation2() {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation3() {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation4(void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation5(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation6(unsigned char) {
  VyrThrowNotImplemented();
}

void VyrTopSewSkin::SetSewMode(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation8(unsigned char) {
  VyrThrowNotImplemented();
}

void VyrTopSewSkin::SetTolerance(double) {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::Operation10(void*, void*) {
  VyrThrowNotImplemented();
}

void VyrTopSewSkin::SetPersistentMode(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSewSkin::RunOperator() {
  VyrThrowNotImplemented();
}

// The object comes from plain new, so whoever receives the pointer has to dispose of it.
VyrTopSewSkin* VyrCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin) {
  return new VyrTopSewSkin(factory, data, body, skin);
}
