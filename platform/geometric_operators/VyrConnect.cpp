/*
 * Only construction completes here: it hands the factory and configuration to the base and keeps
 * nothing of the guide, surface, senses or tool. Setting limits or initial points, running, and
 * walking the solutions all end in VyrThrowNotImplemented before any state changes, so no order of
 * calls leads to a solution.
 */
#include "VyrConnect.h"

#include "VyrErrors.h"

VyrConnect::VyrConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry*, short,
                       VyrSurface*, short, VyrIPGMConnectTool*)
    : VyrGeoOperator(factory, configuration) {}

void VyrConnect::SetLimits(const VyrCrvLimits&) {
  VyrThrowNotImplemented();
}

void VyrConnect::SetLimits(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}

void VyrConnect::SetSide(int) {
  VyrThrowNotImplemented();
}

void VyrConnect::SetInitialPoints(const VyrMathSetOfPointsND&, int) {
  VyrThrowNotImplemented();
}

void VyrConnect::AddInitialPoint(double, double) {
  VyrThrowNotImplemented();
}

// The initial point, parameter and start flag stay as the caller left them, since the throw comes
// first.
bool VyrConnect::SearchStart(VyrCurve*, int, double*, VyrCrvParam&, bool&, const VyrCrvLimits*) {
  VyrThrowNotImplemented();
}

int VyrConnect::Run() {
  VyrThrowNotImplemented();
}

int VyrConnect::GetNumberOfSolutions() {
  VyrThrowNotImplemented();
}

void VyrConnect::BeginningSolution() {
  VyrThrowNotImplemented();
}

bool VyrConnect::NextSolution() {
  VyrThrowNotImplemented();
}

VyrConnectSolution* VyrConnect::GetSolution() {
  VyrThrowNotImplemented();
}

bool VyrConnect::IsTwistedSolution() {
  VyrThrowNotImplemented();
}

// Throws before an operator is made, so there is no pointer to release.
VyrConnect* CreateConnect(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*, short, VyrSurface*, short,
                          VyrIPGMConnectTool*, VyrSkillValue) {
  VyrThrowNotImplemented();
}

VyrConnect* CreateConnect(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrGeometry*, VyrSurface*, short,
                          VyrIPGMConnectTool*, VyrSkillValue) {
  VyrThrowNotImplemented();
}
