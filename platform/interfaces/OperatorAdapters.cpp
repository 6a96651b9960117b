/*
 * Ties the base interfaces of both families to their parent interfaces and to the implementation
 * classes behind them; the two roots have no parent interface and pass nullptr.
 */
#include "OperatorAdapters.h"

VYR_ITF_META_CLASS_BELOW(VyrIKroVirtual, nullptr, VyrKroVirtual)
VYR_ITF_META_CLASS_BELOW(VyrIPGMVirtual, nullptr, VyrKroVirtual)

VYR_ITF_META_CLASS(VyrIKroTopOperator, VyrIKroVirtual, VyrTopOperator)
VYR_ITF_META_CLASS(VyrIKroDistanceTool, VyrIKroVirtual, VyrDistanceTool)
VYR_ITF_META_CLASS(VyrIPGMGeoOperator, VyrIPGMVirtual, VyrKroOperator)
VYR_ITF_META_CLASS(VyrIPGMTopOperator, VyrIPGMGeoOperator, VyrTopOperator)
VYR_ITF_META_CLASS(VyrIPGMDistanceTool, VyrIPGMVirtual, VyrDistanceTool)
VYR_ITF_META_CLASS(VyrIPGMEnhancedDistanceTool, VyrIPGMDistanceTool, VyrDistanceTool)
