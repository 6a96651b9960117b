/*
 * Base part of a recorded element: it takes the chain at construction, while dumping, writing and
 * reading throw unless a derived class overrides them.
 */
#include "VyrqmoStreamableAlgoElt.h"

#include "VyrErrors.h"

VyrqmoStreamableAlgoElt::VyrqmoStreamableAlgoElt(VyrqmoChainMaster* chain) : chain_(chain) {}

VyrqmoStreamableAlgoElt::~VyrqmoStreamableAlgoElt() = default;

void VyrqmoStreamableAlgoElt::DumpObj(VyrKroOutput&) {
  VyrThrowNotImplemented();
}

void VyrqmoStreamableAlgoElt::Write(VyrKroStream&) {
  VyrThrowNotImplemented();
}

int VyrqmoStreamableAlgoElt::Read(VyrKroStream&, VyrGeoFactory*, VyrPersistentOperator*) {
  VyrThrowNotImplemented();
}
