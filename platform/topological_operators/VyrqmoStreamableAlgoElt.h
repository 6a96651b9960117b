#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Element of a chain; may live outside any chain.
class VyrqmoStreamableAlgoElt : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrqmoStreamableAlgoElt, VyrKroVirtual)
  explicit VyrqmoStreamableAlgoElt(VyrqmoChainMaster* chain = nullptr);
  ~VyrqmoStreamableAlgoElt() override;

  virtual void DumpObj(VyrKroOutput& output);
  virtual void Write(VyrKroStream& stream);
  virtual int Read(VyrKroStream& stream, VyrGeoFactory* factory, VyrPersistentOperator* front);

private:
  VyrqmoChainMaster* chain_;
};
