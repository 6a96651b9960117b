/*
 * Puts the face extraction operator behind its interface: the forwards template passes OneBody on,
 * the macros make the adapter and its record, and the creation function wraps a newly allocated
 * operator in that adapter.
 */
#include "VyrIPGMTopExtractFace.h"

#include "OperatorAdapters.h"
#include "VyrIsMissing.h"
#include "VyrTopExtractFace.h"

template <class Interface, class Implementation>
class VyrIPGMTopExtractFaceForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void OneBody() override VYR_FORWARD(OneBody());
};
VYR_ITF_ADAPTER(VyrIPGMTopExtractFace, VyrTopExtractFace);
VYR_ITF_META_CLASS(VyrIPGMTopExtractFace, VyrIPGMTopOperator, VyrTopExtractFace)

VyrIPGMTopExtractFace* VyrPGMCreateTopExtractFace(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrCell* faces,
                                                  VyrBodyFreezeMode freezeMode) {
  // Must come first, since the next statement dereferences faces.
  if (VyrIsMissing({factory, data, faces})) return nullptr;
  // The adapter's count starts at one, so a single Release by the caller ends it.
  return VyrIPGMTopExtractFaceImpl::Make(*new VyrTopExtractFace(factory, data, *faces, freezeMode),
                                         VyrKroItfDeletesObject);
}
