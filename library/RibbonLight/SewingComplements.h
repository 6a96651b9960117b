#pragma once
#include <deque>
#include <memory>

#include "VyrRibForward.h"

// The record of complementary faces of a sewing: one as it was given, or several in one of its own, so that what was
// given stays as it is. Null until something is given.
class SewingComplements {
public:
  SewingComplements();
  SewingComplements(const SewingComplements&) = delete;
  SewingComplements& operator=(const SewingComplements&) = delete;
  ~SewingComplements();

  // The first and only one.
  void Use(VyrSewingCompl& given);
  // Beside those before; entries for one complementary face become one.
  void Add(const VyrSewingCompl& given);

  explicit operator bool() const { return record_ != nullptr; }
  VyrSewingCompl* operator->() const { return record_; }

private:
  struct Cuts {
    VyrListPtrVyrEdge edges;
    VyrRawCollint sides;
  };
  void CopyEntries(const VyrSewingCompl& from);

  VyrSewingCompl* record_ = nullptr;
  std::unique_ptr<VyrSewingCompl> own_;
  std::deque<Cuts> copiedCuts_;  // of the own record
};
