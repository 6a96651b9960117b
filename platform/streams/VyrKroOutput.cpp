/*
 * Writes texts and values to a std::ostream that can be exchanged or missing; without one, the
 * operators drop what they get. For traces and errors, each call of GetOut or GetErr decides anew
 * whether the default stream leads to the standard output or nowhere.
 */
#include "VyrKroOutput.h"

#include <fstream>
#include <iostream>

#include "VyrDevelopmentStage.h"
#include "VyrMathDirection.h"

namespace {

// An output of the process, silent until somebody gives it a stream. Developers see it on the standard one.
class ProcessOutput {
public:
  // `output_` keeps the address of `unasked_`, which must therefore be declared before it.
  explicit ProcessOutput(std::ostream& standard) : standard_(standard), unasked_(nullptr), output_(unasked_) {}
  VyrKroOutput& Get() {
    // Setting the buffer also clears the error state left by writes without one. A stream given by
    // ChangeOstream is not affected.
    unasked_.rdbuf(VyrKroDebugAvailable() ? standard_.rdbuf() : nullptr);
    return output_;
  }

private:
  std::ostream& standard_;
  std::ostream unasked_;
  VyrKroOutput output_;
};

}  // namespace

VyrKroOutput::VyrKroOutput(const char* path, int, int) : stream_(nullptr) {
  auto file = std::make_unique<std::ofstream>();
  if (path) file->open(path, std::ios::app);
  if (!file->is_open()) return;
  // Only an opened file is kept; otherwise the stream stays null.
  file_ = std::move(file);
  stream_ = file_.get();
}

VyrKroOutput::~VyrKroOutput() = default;

// Never deleted: traces are written while the process ends, too.
VyrKroOutput& VyrKroOutput::GetOut() {
  static auto* const output = new ProcessOutput(std::cout);
  return output->Get();
}

VyrKroOutput& VyrKroOutput::GetErr() {
  static auto* const output = new ProcessOutput(std::cerr);
  return output->Get();
}

VyrKroOutput& VyrKroOutput::GetStatus() {
  static VyrKroOutput* const output = new VyrKroOutput(std::clog);
  return *output;
}

std::ostream* VyrKroOutput::ChangeOstream(std::ostream* stream) {
  return std::exchange(stream_, stream);
}

std::ostream& VyrKroOutput::GetStream() {
  static thread_local std::ostream nowhere(nullptr);
  return stream_ ? *stream_ : nowhere;
}

VyrKroOutput& VyrKroOutput::operator<<(const char* text) {
  return stream_ && text ? WriteText(text) : *this;
}

VyrKroOutput& VyrKroOutput::WriteText(std::string_view text) {
  if (!stream_) return *this;
  *stream_ << text;
  // "abc" may wait in the buffer, "abc\n" goes out at once.
  if (text.find('\n') != text.npos) stream_->flush();
  return *this;
}

VyrKroOutput& VyrKroOutput::operator<<(const void* address) {
  if (stream_) *stream_ << address;
  return *this;
}

VyrKroOutput& VyrKroOutput::operator<<(std::ostream& (*manipulator)(std::ostream&)) {
  if (stream_) *stream_ << manipulator;
  return *this;
}

VyrKroOutput& VyrKroOutput::operator<<(const VyrMathPoint& point) {
  return *this << point.GetX() << " " << point.GetY() << " " << point.GetZ();
}

VyrKroOutput& VyrKroOutput::operator<<(const VyrMathVector& vector) {
  return *this << vector.GetX() << " " << vector.GetY() << " " << vector.GetZ();
}

VyrKroOutput& VyrKroOutput::operator<<(const VyrMathDirection& direction) {
  // Without the cast this operator would call itself without end.
  return *this << static_cast<const VyrMathVector&>(direction);
}
