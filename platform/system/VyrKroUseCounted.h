#pragma once
#include <atomic>

#include "VyrKroVirtual.h"

// Counted object. The count starts at 1 and belongs to the maker, who releases it after handing the object over; the
// last Release deletes the object. Copies start with a count of their own.
class VyrKroUseCounted : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrKroUseCounted, VyrKroVirtual)
  VyrKroUseCounted() = default;
  VyrKroUseCounted(const VyrKroUseCounted& other) : VyrKroVirtual(other) {}
  VyrKroUseCounted& operator=(const VyrKroUseCounted&) { return *this; }

  int AddRef() { return ++count_; }
  int Release() {
    const int left = --count_;
    if (left == 0) delete this;
    return left;
  }

private:
  std::atomic<int> count_{1};
};
