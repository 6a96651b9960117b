#pragma once
#include "VyrKroOutput.h"

// Changes the stream of an output, null to silence it, and puts the previous one back on every way out.
class VyrKroOutputRedirection {
public:
  VyrKroOutputRedirection(VyrKroOutput& output, std::ostream* stream)
      : output_(output), previous_(output.ChangeOstream(stream)) {}
  ~VyrKroOutputRedirection() { output_.ChangeOstream(previous_); }
  VyrKroOutputRedirection(const VyrKroOutputRedirection&) = delete;
  VyrKroOutputRedirection& operator=(const VyrKroOutputRedirection&) = delete;

private:
  VyrKroOutput& output_;
  std::ostream* previous_;
};
