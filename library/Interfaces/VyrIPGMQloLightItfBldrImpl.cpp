#include "ConstructionMakers.h"
#include "DistanceMakers.h"
#include "HybridMakers.h"
#include "ParallelMakers.h"
#include "ServiceMakers.h"
#include "VyrFillDictionary.h"
#include "VyrIPGMQloLightItfBldr.h"

namespace {

class VyrIPGMQloLightItfBldrImpl final
    : public ConstructionMakers<DistanceMakers<HybridMakers<ParallelMakers<ServiceMakers<VyrIPGMQloLightItfBldr>>>>> {
public:
  VYR_META_CLASS(VyrIPGMQloLightItfBldrImpl, VyrIPGMQloLightItfBldr)
};

void* MakeQloBuilder() {
  return static_cast<VyrIPGMQloLightItfBldr*>(new VyrIPGMQloLightItfBldrImpl);
}
const VyrFillDictionary qloEntry("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &MakeQloBuilder);

}  // namespace
