#pragma once
#include <string>

#include "VyrKroUseCounted.h"
#include "VyrRawColl.h"

class VyrBody;

// A message with a place in the model. It is no error: to throw one, throw an input error that carries it. The bodies
// that it names stay in the factory for the reader.
class VyrKroDiagnosis : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrKroDiagnosis, VyrKroUseCounted)
  VyrKroDiagnosis(const char* key, const char* catalogue = "VyrQuillon");

  // The bodies that show the trouble first, then the others; either list may be empty.
  void SetLocation(const VyrListPtr<VyrBody>& located, const VyrListPtr<VyrBody>& others = {}, int mode = 0);
  // Located body i belongs to input body i.
  void SetLocationWithInputBodies(const VyrListPtr<VyrBody>& located, const VyrListPtr<VyrBody>& inputs,
                                  const VyrListPtr<VyrBody>& third, int mode = 0);
  void GetLocation(VyrListPtr<VyrBody>& located, VyrListPtr<VyrBody>& others) const;
  // All of them but the input bodies: what was made to show the trouble.
  void GetBodiesMade(VyrListPtr<VyrBody>& made) const;

  const char* GetMsgId() const { return key_.c_str(); }
  // Key and catalogue, for dumps.
  std::string GetText() const { return key_ + " " + catalogue_; }

private:
  std::string key_, catalogue_;
  VyrListPtr<VyrBody> located_, others_, inputs_;
};
