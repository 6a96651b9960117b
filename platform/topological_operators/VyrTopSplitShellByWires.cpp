#include "VyrTopSplitShellByWires.h"

#include "VyrErrors.h"

VyrTopSplitShellByWires::VyrTopSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrExtrapolTool*,
                                                 const VyrListPtrVyrBody&, VyrBody*)
    : VyrTopOperator(factory, data) {}

VyrTopSplitShellByWires::~VyrTopSplitShellByWires() = default;

int VyrTopSplitShellByWires::Operation1(void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation2() {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation3(void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation4(void*, void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation5(void*, void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation6(void*, int, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation7(void*, void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation8(void*, unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation9(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation10(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation11(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation12(void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation13(void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation14(void*, void*, void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation15(void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation16(int) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::Operation17(void*) {
  VyrThrowNotImplemented();
}

int VyrTopSplitShellByWires::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrExtrapolTool*, VyrListPtrVyrBody*) {
  VyrThrowNotImplemented();
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrGeoFactory*, VyrTopData*, VyrListPtrVyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
