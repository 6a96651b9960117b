#pragma once
#include <optional>

#include "VyrKroOutput.h"

// Where the objects of a healing run print themselves: nowhere at level 0, at the end of the debug file from level 10
// on, else on the trace output. Several may write to one file by turns.
class VyrTopOpDump {
public:
  VyrTopOpDump(int level, const char* file) : isFile_(level >= 10) {
    if (isFile_ && file) out_ = &file_.emplace(file);
    if (level > 0 && !isFile_) out_ = &VyrKroOutput::GetOut();
  }

  explicit operator bool() const { return out_ != nullptr; }
  bool IsFile() const { return isFile_; }

  template <class T>
  VyrTopOpDump& operator<<(const T& value) {
    if (out_) *out_ << value;
    if (file_) file_->Flush();
    return *this;
  }

private:
  bool isFile_;
  std::optional<VyrKroOutput> file_;
  VyrKroOutput* out_ = nullptr;
};

// A list of parts, each by its short dump.
template <class List>
void VyrDumpObjects(VyrTopOpDump& out, const char* name, const List& list) {
  for (int i = 1; i <= list.Size(); ++i) {
    if (list[i]) {
      list[i]->DumpShort();
    } else {
      out << "\n  ************* Fatal : " << name << "[" << i << "] = NULL";
    }
  }
}

inline const char* VyrGetFlagText(bool flag) {
  return flag ? "TRUE" : "FALSE";
}
