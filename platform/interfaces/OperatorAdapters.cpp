#include "OperatorAdapters.h"

// The roots have no parent.
const VyrKroItfMetaClass VyrIKroVirtualImpl::metaClass_(IID_VyrIKroVirtual, nullptr, &VyrKroVirtual::StaticMetaClass,
                                                        &VyrIKroVirtualImpl::MakeRootItf,
                                                        &VyrIKroVirtualImpl::MakeLinkedItf);
const VyrKroItfMetaClass VyrIPGMVirtualImpl::metaClass_(IID_VyrIPGMVirtual, nullptr, &VyrKroVirtual::StaticMetaClass,
                                                        &VyrIPGMVirtualImpl::MakeRootItf,
                                                        &VyrIPGMVirtualImpl::MakeLinkedItf);

VYR_ITF_META_CLASS(VyrIKroTopOperator, VyrIKroVirtual, VyrTopOperator)
VYR_ITF_META_CLASS(VyrIKroDistanceTool, VyrIKroVirtual, VyrDistanceTool)
VYR_ITF_META_CLASS(VyrIPGMGeoOperator, VyrIPGMVirtual, VyrKroOperator)
VYR_ITF_META_CLASS(VyrIPGMTopOperator, VyrIPGMGeoOperator, VyrTopOperator)
VYR_ITF_META_CLASS(VyrIPGMDistanceTool, VyrIPGMVirtual, VyrDistanceTool)
VYR_ITF_META_CLASS(VyrIPGMEnhancedDistanceTool, VyrIPGMDistanceTool, VyrDistanceTool)
