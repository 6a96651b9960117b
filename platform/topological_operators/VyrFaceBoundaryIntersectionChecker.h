/*
 * Holds the face and the shell for a check of borders; both are null until set, which is done
 * after construction and before RunOperator.
 */
#pragma once
#include "VyrIntersectionChecker.h"

// Finds border edges of a face that cross, inner loops included.
class VyrFaceBoundaryIntersectionChecker : public VyrIntersectionChecker {
public:
  VYR_META_CLASS(VyrFaceBoundaryIntersectionChecker, VyrIntersectionChecker)
  using VyrIntersectionChecker::VyrIntersectionChecker;

  // Only the pointer is kept: a later call replaces it, and the face must outlive its use here.
  void SetFaceToCheck(VyrFace* face) { face_ = face; }
  void SetShellToCheck(VyrShell* shell) { shell_ = shell; }
  int RunOperator() override;

private:
  VyrFace* face_ = nullptr;
  VyrShell* shell_ = nullptr;
};

VyrFaceBoundaryIntersectionChecker* VyrCreateFaceBoundaryIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data,
                                                                             VyrBody* body);
