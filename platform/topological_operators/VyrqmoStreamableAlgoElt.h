#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

class VyrqmoChainMaster;

// Recorded element of a run. It enters its chain when it is made and belongs to it from then on; one without a chain
// is its maker's.
class VyrqmoStreamableAlgoElt : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrqmoStreamableAlgoElt, VyrKroVirtual)
  explicit VyrqmoStreamableAlgoElt(VyrqmoChainMaster* chain = nullptr);

  virtual void DumpObj(VyrKroOutput&) {}
  virtual void Write(VyrKroStream&) {}
  // Reads one element and gives it to the operator; 0 when that fails.
  virtual int Read(VyrKroStream&, VyrGeoFactory*, VyrPersistentOperator*) { return 0; }

private:
  friend class VyrqmoChainMaster;
  int number_ = 0;  // in its chain
};
