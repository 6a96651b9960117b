/*
 * Holds one connexion per support and a summary of their statuses and gaps, extended by SetSupp
 * and rebuilt by Completed.
 */
#include "VyrTopRibNupletConnexion.h"

#include <algorithm>

#include "VyrIsMissing.h"

void VyrTopRibNupletConnexion::SetSupp(int i, VyrTopRibSuppConnexion* connexion) {
  if (VyrIsMissing({connexion})) return;
  // Resetting to the pointer already held would delete the object that is summarised next.
  if (supps_[i].get() != connexion) supps_[i].reset(connexion);
  AddToSummary(*connexion);
}

VyrTopRibSuppConnexion* VyrTopRibNupletConnexion::GetSupp(int i) const {
  return supps_[i].get();
}

void VyrTopRibNupletConnexion::RemoveSupp(int i) {
  supps_[i].reset();
  UnLock();
}

void VyrTopRibNupletConnexion::AddToSummary(const VyrTopRibSuppConnexion& connexion) {
  for (int k = 0; k < 3; ++k) {
    const int status = connexion.GetStatus(k);
    // Zero sticks: 1 followed by 4 gives 5, but a following 0 gives 0 whatever comes later.
    // Completed therefore starts again from 1.
    if (status_[k] != 0) status_[k] = status != 0 ? status_[k] | status : 0;
    gaps_[k] = std::max(gaps_[k], connexion.GetGap(k));
  }
  maxGap_ = std::max(maxGap_, connexion.GetMaxGap());
}

void VyrTopRibNupletConnexion::Completed() {
  if (completed_) return;
  status_.fill(1);
  gaps_.fill(0);
  maxGap_ = 0;
  for (const auto& connexion : supps_) {
    if (connexion) AddToSummary(*connexion);
  }
  completed_ = true;
}

bool VyrTopRibNupletConnexion::HasDefGeo() const {
  return (status_[0] | status_[1] | status_[2]) & VyrTopRibSuppConnexion::kNeedsDeformation;
}

// The caller's flags array needs room for one entry per support.
bool VyrTopRibNupletConnexion::IsHealingNeeded(unsigned char* flags) const {
  for (std::size_t i = 0; i < supps_.size(); ++i) flags[i] = supps_[i] && supps_[i]->IsHealingNeeded();
  return std::find(flags, flags + supps_.size(), 1) != flags + supps_.size();
}
