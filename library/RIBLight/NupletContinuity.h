#pragma once
#include "VyrTopRib.h"
#include "VyrTopRibNupletConnexion.h"

// The connexion that a continuity check makes; it goes with the holder unless it is handed over.
class VyrNewConnexion {
public:
  VyrNewConnexion() = default;
  ~VyrNewConnexion() { delete connexion_; }
  VyrNewConnexion(const VyrNewConnexion&) = delete;
  VyrNewConnexion& operator=(const VyrNewConnexion&) = delete;

  // For the check, which forgets what stands here.
  VyrTopRibNupletConnexion*& Renew() {
    delete connexion_;
    return connexion_ = nullptr;
  }
  VyrTopRibNupletConnexion* Get() const { return connexion_; }
  // Deletes what the owner had.
  void MoveTo(VyrTopRibNupletConnexion*& owner) {
    if (owner != connexion_) delete owner;
    owner = connexion_;
    connexion_ = nullptr;
  }

private:
  VyrTopRibNupletConnexion* connexion_ = nullptr;
};

// Whether two ends meet, when the way how does not matter.
inline bool AreContinuous(VyrTopRib& rib, VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                          VyrRawCollint* ignoredSupports = nullptr, bool rollingOnly = false,
                          VyrRawColldouble* gaps = nullptr) {
  VyrNewConnexion connexion;
  return rib.CheckContinuity(nuplet1, side1, nuplet2, side2, connexion.Renew(), ignoredSupports, rollingOnly, gaps);
}
