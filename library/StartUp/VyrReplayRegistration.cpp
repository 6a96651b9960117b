// Enters the replay factory in the class dictionary from load to unload: as a stream factory under its own name, and
// through a creator that makes new ones.
#include "VyrFillDictionary.h"
#include "VyrICreateInstance.h"
#include "VyrIKroStreamFactory.h"
#include "VyrQuillonLightFactory.h"

namespace {

class VyrQuillonLightFactoryCreator : public VyrICreateInstance {
public:
  VYR_META_CLASS(VyrQuillonLightFactoryCreator, VyrICreateInstance)
  int CreateInstance(void** out) override {
    *out = new VyrQuillonLightFactory;
    return 0;
  }
};

void* MakeStreamFactory() {
  return static_cast<VyrIKroStreamFactory*>(new VyrIKroStreamFactory);
}
void* MakeCreator() {
  return static_cast<VyrICreateInstance*>(new VyrQuillonLightFactoryCreator);
}

const VyrFillDictionary streamFactory("VyrQuillonLightFactory", IID_VyrIKroStreamFactory, &MakeStreamFactory);
const VyrFillDictionary creator("VyrQuillonLightFactory", IID_VyrICreateInstance, &MakeCreator);

}  // namespace
