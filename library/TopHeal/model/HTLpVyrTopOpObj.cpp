/*
 * Keeps a collection of distinct objects either as a list or as a table, and reads it by position
 * from 1. The automatic mode starts with the list and moves to the table once the threshold is
 * reached; the other two modes keep their form.
 */
#include "HTLpVyrTopOpObj.h"

#include "VyrErrors.h"
#include "VyrKroOutput.h"

namespace {
enum Mode { kList = 1, kTable = 2, kAutomatic = 3 };
}

HTLpVyrTopOpObj::HTLpVyrTopOpObj(int mode, int threshold)
    : mode_(mode), representation_(mode == kAutomatic ? int(kList) : mode), threshold_(threshold) {
  if (mode < kList || mode > kAutomatic) throw VyrTopOpIntError("TopOpIntInvalidInput");
}

HTLpVyrTopOpObj::~HTLpVyrTopOpObj() = default;

void HTLpVyrTopOpObj::Append(VyrTopOpObject* object) {
  // With a threshold of 4, the fifth distinct object moves the four listed ones to the table and
  // then joins them there. A repeated object does not cause the move and is reported by the list
  // branch.
  if (mode_ == kAutomatic && representation_ == kList && list_.Size() >= threshold_ && !list_.Locate(object)) {
    representation_ = kTable;
    table_.Insert(list_);
    list_.RemoveAll();
  }
  if (representation_ == kTable) {
    table_.Insert(object);
  } else if (!list_.AppendIfAbsent(object)) {
    VyrKroOutput::GetOut() << "\nPb HTLpVyrTopOpObj: doublon detecte!!\n";
  }
}

VyrTopOpObject* HTLpVyrTopOpObj::Get(int i) const {
  if (i < 1 || i > Size()) throw VyrTopOpIntError("TopOpIntInvalidInput");
  return representation_ == kTable ? table_.Get(i) : list_[i];
}

int HTLpVyrTopOpObj::Locate(VyrTopOpObject* object) const {
  return representation_ == kTable ? table_.Locate(object) : list_.Locate(object);
}

int HTLpVyrTopOpObj::Size() const {
  return representation_ == kTable ? table_.Size() : list_.Size();
}
