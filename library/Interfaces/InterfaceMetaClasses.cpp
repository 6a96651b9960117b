// Records of the interfaces that this library implements: from load to unload everybody can ask an operator for them.
// They are made in this order and go in the reverse one.
#include "OperatorAdapters.h"

// ---- Services that several operators share
VYR_ITF_META_CLASS(VyrIKroAdvancedOperator, VyrIKroDRepOperator, VyrAdvancedOperator)
VYR_ITF_META_CLASS(VyrIKroDRepOperator, VyrIKroTopOperator, VyrDRepOperator)
VYR_ITF_META_CLASS(VyrIKroPersistentOperator, VyrIKroAdvancedOperator, VyrPersistentOperator)
VYR_ITF_META_CLASS(VyrIKroTopMultiResult, VyrIKroTopOperator, VyrTopMultiResult)
VYR_ITF_META_CLASS(VyrIPGMAdvancedOperator, VyrIPGMDRepOperator, VyrAdvancedOperator)
VYR_ITF_META_CLASS(VyrIPGMDRepOperator, VyrIPGMTopOperator, VyrDRepOperator)
VYR_ITF_META_CLASS(VyrIPGMPersistentOperator, VyrIPGMAdvancedOperator, VyrPersistentOperator)
VYR_ITF_META_CLASS(VyrIPGMTopMultiResult, VyrIPGMTopOperator, VyrTopMultiResult)
