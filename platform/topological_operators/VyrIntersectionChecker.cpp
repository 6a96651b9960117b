#include "VyrIntersectionChecker.h"

#include "VyrErrors.h"

bool VyrIntersectionChecker::GetLogicalResult() {
  VyrThrowNotImplemented();
}
