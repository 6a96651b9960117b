#pragma once
#include "OperatorInterfaces.h"
#include "VyrDistanceTool.h"
#include "VyrKroItfProtectedServices.h"

// The tool for which an interface stands; null for null.
template <class Tool>
Tool* VyrToolBehind(VyrKroVirtualItf* itf) {
  return static_cast<Tool*>(VyrKroItfProtectedServices::GetHandledObject(itf));
}
