#include "VyrTopData.h"

// Never deleted, since data may outlive all statics.
VyrSoftwareConfiguration* VyrTopData::GetNewestConfiguration() {
  static VyrSoftwareConfiguration* const newest = new VyrSoftwareConfiguration;
  return newest;
}
