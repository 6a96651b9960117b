/*
 * Sets up an operator on a factory and its topological data, by the constructor or by the creating
 * function, which both take a body without reading it. The setters, the query for conflicts and
 * the run all go straight to VyrThrowNotImplemented and change no state.
 */
#include "VyrRecomposeShells.h"

#include "VyrErrors.h"

VyrRecomposeShells::VyrRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

void VyrRecomposeShells::SetShellsToKeep(VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::SetShellsToKeep(VyrListPtrVyrShell&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::SetShellsToRemove(VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::SetShellsToRemove(VyrListPtrVyrShell&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::SetCellsToKeep(VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::SetCellsToRemove(VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

void VyrRecomposeShells::RemoveInternalShells() {
  VyrThrowNotImplemented();
}

int VyrRecomposeShells::GetConflictingShells(VyrShell*&, VyrShell*&) const {
  VyrThrowNotImplemented();
}

int VyrRecomposeShells::RunOperator() {
  VyrThrowNotImplemented();
}

// It comes from a plain new and nothing here keeps the pointer.
VyrRecomposeShells* VyrCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrRecomposeShells(factory, data, body);
}
