#pragma once
#include <memory>
#include <string>
#include <vector>

#include "VyrForward.h"
#include "VyrKroUseCounted.h"

// Replay factory of a library: names the library whose loaders read an operator's record back. An operator that can be
// recorded answers a new one to each question.
class VyrExtKroReplay : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrExtKroReplay, VyrKroUseCounted)
  VyrExtKroReplay();
  ~VyrExtKroReplay() override;

  // A fresh copy from std::malloc, which the caller frees.
  virtual void GetLibraryName(char*& name);
  // Appends the ids that can be replayed; answers 0.
  virtual int ListOperatorIds(VyrRawColl<std::string>& ids);

  // Tools that a loader has made; they die with this object, after the replayed operator. Null is allowed.
  void AddToolsToDelete(VyrKroVirtual* tool);

private:
  std::vector<std::unique_ptr<VyrKroVirtual>> tools_;
};
